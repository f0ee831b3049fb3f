#include "ui/err_utils.h"

#include <charconv>

#include "core/language_manager.h"
#include "core/time_manager.h"
#include "protocol/records.h"
#include "ui/message_dialog.h"

void ErrUtils::ShowBanWindow(int32_t errCode, const Ref<ResponseData>& rep) {
  auto told = rep.As<StringArrayResponse>();
  if (!told || told->List.size() < 2) return MessageDialog::Popup(errCode);
  int64_t end = 0;
  auto& time = told->List[0];
  auto read = std::from_chars(time.data(), time.data() + time.size(), end);
  if (read.ec != std::errc() || read.ptr != time.data() + time.size()) return MessageDialog::Popup(errCode);
  constexpr float kSecondsAnHour = 3600;
  Text hours = ToText(TimeManager::CalTimeRemain(end) / kSecondsAnHour, "F2");
  MessageDialog::PopupEx(LanguageManager::GetErrTextParam(errCode, {hours, told->List[1]}));
}
