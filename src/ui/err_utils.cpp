/*
 * Turns error codes of servers into popups and texts. Replies or codes that don't fit the special
 * cases fall back to the plain text for the code.
 */
#include "ui/err_utils.h"

#include "core/language_manager.h"
#include "core/time_manager.h"
#include "core/to_number.h"
#include "net/net_core.h"
#include "protocol/records.h"
#include "ui/dialogs/message_dialog.h"

void ErrUtils::ShowBanWindow(int32_t errCode, const Ref<ResponseData>& rep) {
  auto told = rep.As<StringArrayResponse>();  // the end of the ban, and its reason
  // Without both entries, or with an end that isn't a number, the player still gets the plain
  // window.
  if (!told || told->List.size() < 2) return MessageDialog::Popup(errCode);
  auto end = ToNumber<int64_t>(told->List[0]);
  if (!end) return MessageDialog::Popup(errCode);
  constexpr float kSecondsAnHour = 3600;
  // 5400 seconds left give "1.50".
  Text hours = ToText(TimeManager::CalTimeRemain(*end) / kSecondsAnHour, "F2");
  MessageDialog::PopupEx(
      LanguageManager::GetErrTextParam(errCode, {hours, LanguageManager::TextOrItself(told->List[1])}));
}

Text ErrUtils::GetErrorText(int32_t errCode, std::string_view family) {
  // The first entry that matches both wins; an empty `family` fits every name, so the code alone
  // decides.
  for (auto& [name, code] : EnumNames::Of(LanguageManager::ErrorCodes).Entries())
    if (code == errCode && name.starts_with(family)) return LanguageManager::GetText(name);
  return LanguageManager::GetErrText(errCode);
}

bool ErrUtils::IsOffline(int32_t errCode) {
  return errCode == NetCore::ErrCode::ERR_UNCONNECTED || errCode == NetCore::ErrCode::ERR_DISCONNECT;
}

void ErrUtils::ShowErrorUnlessOffline(int32_t errCode) {
  if (!IsOffline(errCode)) MessageDialog::Popup(errCode);
}
