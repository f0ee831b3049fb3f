#include "device/permissions.h"

#include "core/language_manager.h"
#include "device/device_manager.h"
#include "ui/dialogs/confirm_dialog.h"
#include "ui/dialogs/message_dialog.h"

// With `showReason` the player may still grant the permission: the dialog leads to the settings of the device.
void ExplainMissingPermission(std::string_view subject, bool showReason) {
  Text text = LanguageManager::GetText((showReason ? "permission_reason_" : "permission_deny_") + std::string(subject));
  if (!showReason) return MessageDialog::PopupEx(text);
  auto dialog = ConfirmDialog::Popup(text, [] { DeviceManager::Instance().OpenPackageSetting(); });
  dialog->SetConfirmText(LanguageManager::GetText("设置"));  // the key of "Settings"
}
