#include "startup/local_text.h"

#include "core/language_manager.h"
#include "engine/register.h"
#include "engine/ui/graphic.h"

REGISTER_COMPONENT(LocalText)

void LocalText::Created() { node->Get<Label>()->text = LanguageManager::GetText(key); }
