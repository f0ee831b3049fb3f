#include "social/mail.h"

#include "account/me.h"
#include "lobby/lobby_ui_root.h"
#include "net/my_event_manager.h"
#include "net/push.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"

bool MailUtils::IsPending(const Player& player, const Mail& mail) {
  auto info = player.MailInfoDict.Get(mail.Id);
  return info && info->State != (mail.ItemDict.empty() ? MailState::Read : MailState::Reward);
}

bool MailUtils::HasPending(const Player& player) {
  return std::any_of(player.MailDict.begin(), player.MailDict.end(),
                     [&](auto& entry) { return IsPending(player, *entry.second); });
}

// The newest come first, by whole minutes. Within a minute the higher id does.
List<Ref<Mail>> MailUtils::GetMails(const Player& player) {
  List<Ref<Mail>> mails = Empty;
  for (auto& [id, mail] : player.MailDict) mails.push_back(mail);
  auto minuteAndId = [](auto& mail) {
    constexpr int64_t kMillisecondsAMinute = 60'000;
    int64_t time = mail->StartTime != 0 ? mail->StartTime : mail->SendTime;  // 0: not set
    return std::pair(time / kMillisecondsAMinute, mail->Id);
  };
  std::ranges::sort(mails, std::greater(), minuteAndId);
  return mails;
}

void MailUtils::GiveRewards(const PlayerOperateMailResponse& rep) {
  if (rep.RewardList.empty()) return;
  Me().Award(rep.RewardList, DCSourceOperate::MailReward);
  LobbyUIRoot::PopupRewardInQueue(rep.RewardList);
}

static Ref<PlayerOperateMailRequest> Request(int64_t mailId, MailState state) {
  auto request = New<PlayerOperateMailRequest>();
  request->MailId = mailId;
  request->MailState = state;
  return request;
}

void OperPlayerOperateMail::DoOperation(int64_t mailId, MailState state,
                                        Callback<void(const PlayerOperateMailResponse&)> callback,
                                        Callback<void(int32_t)> errCallback) {
  auto done = [=](const Ref<PlayerOperateMailResponse>& rep) {
    auto& player = Me();
    auto before = player.MailInfoDict.Get(mailId);
    // When the reply to a first request was lost, the player asks again, and the server repeats the rewards. His record
    // has come anew since then, with the items in it, so they must not be given a second time.
    bool canBringRewards = before && before->State != MailState::Reward;
    player.ChangeMailState(mailId, state);
    MyEventManager::OnMailStateUpdate(mailId, state);
    callback(rep && canBringRewards ? *rep : PlayerOperateMailResponse());
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_OPERATE_MAIL, Request(mailId, state), errCallback, done);
}

void OperPlayerOperateMailList::DoOperation(MailState state, Callback<void(const PlayerOperateMailResponse&)> callback,
                                            Callback<void(int32_t)> errCallback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_OPERATE_MAIL_LIST, Request(0, state), errCallback, callback);
}

static void MsgPlayerMailList(Player& player, const PlayerMailListMsg& msg) { player.MailInfoDict = msg.MailInfoDict; }
PLAYER_PUSH(PLAYER_MAIL_LIST, MsgPlayerMailList)

static void MsgPlayerReceiveMail(Player& player, const PlayerReceiveMailMsg& msg) {
  player.AddNewMail(msg.Mail);
  // Refresh is false while the server sends the mail that was there before.
  if (msg.Refresh) MyEventManager::OnMailUpdate();
}
PLAYER_PUSH(PLAYER_RECEIVE_MAIL, MsgPlayerReceiveMail)

// The mail has expired. A mail that is Invalid leaves the player's list.
static void MsgPlayerMailDelete(Player& player, const LongMsg& msg) {
  player.ChangeMailState(msg.Val, MailState::Invalid);
  MyEventManager::OnMailUpdate();
}
PLAYER_PUSH(PLAYER_MAIL_DELETE, MsgPlayerMailDelete)

static void MsgPlayerMailListEnd(Player&) { MyEventManager::OnMailUpdate(); }
PLAYER_PUSH(PLAYER_MAIL_LIST_END, MsgPlayerMailListEnd)
