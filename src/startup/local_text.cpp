#include "startup/local_text.h"

#include "core/language_manager.h"
#include "engine/register.h"
#include "engine/renderer.h"
#include "engine/ui/graphic.h"

REGISTER_COMPONENT(LocalText)

void LocalText::Created() {
  auto* ofWorld = node->Get<TextMesh>();
  (ofWorld ? ofWorld->text : node->Get<Label>()->text) = LanguageManager::GetText(key);
}
