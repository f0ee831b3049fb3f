// Daily products, payments, advertisements and mail.

#include "account/player.h"
#include "core/enum_names.h"
#include "core/time_manager.h"
#include "protocol/source_operate.h"
#include "social/records.h"

int32_t Player::GetDailyProductManualRefreshCountToday(const Text& type) const {
  // The servers compare the day of the month only.
  int day = TimeManager::ToServerLocalDateTime(DailyProductLastManualRefreshTime.Get(type)).Day();
  return day == TimeManager::GetServerLocalDateTime().Day() ? DailyProductManualRefreshCount.Get(type) : 0;
}
void Player::SetDailyProductManualRefreshCountToday(const Text& type, int32_t count) {
  DailyProductManualRefreshCount[type] = count;
  DailyProductLastManualRefreshTime[type] = TimeManager::GetTime();
}

void Player::SetDailyPromotionLastBuyTime(int64_t time) {
  DailyPromotionLastBuyTime = time;
  OnDailyPromotionBuyTimeUpdate();
}
void Player::SetPayAmount(const Decimal& amount) {
  PayAmount = amount;
  OnPayAmountUpdate();
}
// Notes that the player has had the reward for sharing the game, which is given only once.
void Player::SetShare() {
  HasShareGame = true;
  OnShare();
}
Text Player::GetShareKey(GiftType shareType, const Text& key) {
  return std::string(NameOf(shareType)).append("_").append(key);
}
void Player::UpdateAdReward(const Map<AdPlacement, Ref<AdRewardItem>>& rewards) {
  for (auto& [placement, reward] : rewards) AdRewardDict[placement] = reward;
  OnPlayerAdRewardUpdate(*this);
}

// ---- mail

void Player::AddNewMail(const Ref<Mail>& mail) {
  AddNewMailInfo(mail->Id);
  AddMail(mail);
}
void Player::AddNewMailInfo(int64_t mailId) {
  if (MailInfoDict.contains(mailId)) return;
  auto info = New<MailInfo>();
  info->ReceiveTime = TimeManager::GetTime();
  MailInfoDict[mailId] = info;
}
void Player::AddMail(const Ref<Mail>& mail) {
  if (!MailDict.contains(mail->Id)) MailDict[mail->Id] = mail;
}
// A mail that has left the list can't come back, so its state is final.
void Player::ChangeMailState(int64_t mailId, MailState state) {
  auto info = MailInfoDict.Get(mailId);
  if (!info || !KeepInMailList(info->State)) return;
  info->State = state;
  if (!KeepInMailList(state)) MailDict.erase(mailId);
}
bool Player::KeepInMailList(MailState state) {
  return state != MailState::Delete && state != MailState::Invalid && state != MailState::Exceed;
}
// A mail without a state is new.
bool Player::KeepInMailList(const Ref<MailInfo>& info) { return !info || KeepInMailList(info->State); }

// Where the items in a mail count as coming from.
DCSourceOperate Player::MailSender2SourceOperate(MailSender sender) {
  switch (sender) {
    case MailSender::System:
    case MailSender::GM:
      return DCSourceOperate::Official;
    case MailSender::Gift:
      return DCSourceOperate::Gift;
  }
  return DCSourceOperate::Receive;  // for a sender that this client doesn't know
}
