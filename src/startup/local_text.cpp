#include "startup/local_text.h"

#include "core/language_manager.h"
#include "engine/register_component.h"
#include "engine/renderer.h"
#include "engine/template.h"
#include "engine/ui/graphic.h"
#include "engine/world.h"

REGISTER_COMPONENT(LocalText)
REGISTER_COMPONENT(LocalPicture)

Text& LocalText::LabelText() const {
  auto ofWorld = node->Get<TextMesh>();
  return ofWorld ? ofWorld->text : node->Get<Label>()->text;
}

void LocalText::Created() { LabelText() = myWritten = LanguageManager::GetText(key); }
void LocalText::SetKey(const Text& value) {
  key = value;
  Created();
}

void LocalText::RewriteAll() {
  for (auto* root : World::Roots()) {
    for (auto* text : root->GetAll<LocalText>(/*includeInactive=*/true))
      if (text->LabelText() == text->myWritten) text->Created();
    for (auto* picture : root->GetAll<LocalPicture>(/*includeInactive=*/true)) picture->Created();
  }
}

void LocalPicture::Created() { node->Get<Picture>()->sprite = Assets::find<Sprite>(LanguageManager::GetText(key)); }
