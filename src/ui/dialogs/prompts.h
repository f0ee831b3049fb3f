#pragma once
// The few words that screens have with the player, each by the key of its text. `values` fill its places {0}, {1} …

#include "core/language_manager.h"
#include "ui/dialogs/confirm_dialog.h"
#include "ui/dialogs/message_dialog.h"
#include "ui/windows/broadcast_manager.h"

struct Prompts {
  // In a window with one button.
  static void Tell(std::string_view key, const auto&... values) {
    MessageDialog::Popup(LanguageManager::GetText(key, values...));
  }
  // In a window with two buttons; `yes` runs when the player confirms.
  static void Ask(Callback<void()> yes, std::string_view key, const auto&... values) {
    ConfirmDialog::Popup(LanguageManager::GetText(key, values...), std::move(yes));
  }
  // In a line that fades by itself.
  static void Toast(std::string_view key, const auto&... values) {
    BroadcastManager::SystemMsg(LanguageManager::GetText(key, values...));
  }
  // Returns whether the code is an error. If so, its text is toasted.
  static bool ToastError(int32_t errCode);

  // Closes the window in which the component lies.
  static void CloseWindowOf(const Component& part);
  // Gives a callback that does the same, for a reply to what the player does in the window. It leaves the window alone
  // if that has been closed meanwhile, or opened again for something else.
  static Callback<void()> WindowCloser(const Component& part);
};
