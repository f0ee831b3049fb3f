/*
 * Fills two windows with an amount and a reward icon, and hands their actions to Dialog. In the
 * confirm window both buttons go through RunAndClose, so their action runs while the window is
 * still open; closing it in another way runs the cancel action through OnClose.
 */
#include "ui/dialogs/watch_ad_dialogs.h"

#include "core/language_manager.h"
#include "ui/sprite_utils.h"
#include "ui/windows/window_manager.h"

REGISTER_COMPONENT(WatchAdConfirmDialog)
REGISTER_COMPONENT(WatchAdRewardDialog)

void WatchAdConfirmDialog::ConfirmBtnClickHandler() { RunAndClose(myCallback); }
// RunAndClose marks the question as answered first, so the closing that follows doesn't run
// myCancelCallback a second time.
void WatchAdConfirmDialog::CancelBtnClickHandler() { RunAndClose(myCancelCallback); }

void WatchAdConfirmDialog::Popup(AdRewardItemType type, int32_t amount, Action callback, Action cancelCallback) {
  if (auto dialog = WindowManager::Open<WatchAdConfirmDialog>())
    dialog->Init(type, amount, std::move(callback), std::move(cancelCallback));
}

void WatchAdConfirmDialog::Created() {
  myConfirmBtn->OnClick.Add(this, &WatchAdConfirmDialog::ConfirmBtnClickHandler);
  myCancelBtn->OnClick.Add(this, &WatchAdConfirmDialog::CancelBtnClickHandler);
}

void WatchAdConfirmDialog::Init(AdRewardItemType type, int32_t amount, Action callback, Action cancelCallback) {
  SetActions(std::move(callback), std::move(cancelCallback));
  SetText(myContent, LanguageManager::GetText("watch_ad_confirm_text", amount));
  myIcon->sprite = SpriteUtils::GetAdRewardItemTypeSprite(type);
}

void WatchAdRewardDialog::Popup(AdRewardItemType type, int32_t amount, Action callback) {
  if (auto dialog = WindowManager::Open<WatchAdRewardDialog>()) dialog->Init(type, amount, std::move(callback));
}

void WatchAdRewardDialog::Init(AdRewardItemType type, int32_t amount, Action callback) {
  // No button here answers the question, so OnClose finds it open and runs the cancel action,
  // once.
  SetActions(/*callback=*/{}, /*cancelCallback=*/std::move(callback));  // The window can only be closed.
  SetText(myContent, LanguageManager::GetText("watch_ad_reward_text", amount));
  myIcon->sprite = SpriteUtils::GetAdRewardItemTypeSprite(type);
}
