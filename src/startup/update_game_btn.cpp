/*
 * Opens the store link, asked for anew at each click, in the browser.
 */
#include "startup/update_game_btn.h"

#include "engine/register_component.h"
#include "engine/ui/buttons.h"
#include "engine/web.h"

REGISTER_COMPONENT(UpdateGameBtn)

void UpdateGameBtn::Created() {
  node->Get<Button>()->OnClick.Add(this, [] { OpenInBrowser(StoreUrl()); });
}
