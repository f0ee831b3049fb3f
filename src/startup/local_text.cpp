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

// A label whose text was set by code since stays as it is.
void LocalText::RewriteAll() {
  for (auto* root : World::Roots()) {
    for (auto* one : root->GetAll<LocalText>(/*includeInactive=*/true))
      if (one->LabelText() == one->myWritten) one->Created();
    for (auto* one : root->GetAll<LocalPicture>(/*includeInactive=*/true)) one->Created();
  }
}

void LocalPicture::Created() { node->Get<Picture>()->sprite = Assets::find<Sprite>(LanguageManager::GetText(key)); }
