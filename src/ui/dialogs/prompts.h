#pragma once
// The few words that screens have with the player, by the key of their text.

#include "core/language_manager.h"
#include "ui/dialogs/confirm_dialog.h"
#include "ui/dialogs/message_dialog.h"
#include "ui/windows/broadcast_manager.h"

struct Prompts {
  static void Tell(std::string_view key, const auto&... values) {
    MessageDialog::Popup(LanguageManager::GetText(key, values...));
  }
  static void Ask(Callback<void()> yes, std::string_view key, const auto&... values) {
    ConfirmDialog::Popup(LanguageManager::GetText(key, values...), std::move(yes));
  }
  static void Toast(std::string_view key, const auto&... values) {
    BroadcastManager::SystemMsg(LanguageManager::GetText(key, values...));
  }
  static bool ToastError(int32_t errCode);  // and toasts why

  static void CloseWindowOf(const Component& part);             // the window that it lies in
  static Callback<void()> WindowCloser(const Component& part);  // the same, later
};
