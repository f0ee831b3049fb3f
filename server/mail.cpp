#include "server/mail.h"

#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/source_operate.h"
#include "server/rewards.h"

SERVICE(MailService)

static constexpr int64_t kLifetime = 30 * int64_t{86'400'000};  // 30 days

// `isNew` has the client show at once that there is new mail.
static void PushMail(LocalServer& server, int32_t playerId, const Ref<Mail>& mail, bool isNew) {
  auto msg = New<PlayerReceiveMailMsg>();
  msg->Mail = mail;
  msg->Refresh = isNew;
  server.PushTo(playerId, MsgType::PLAYER_RECEIVE_MAIL, msg);
}

static bool HasExpired(const MailService::Letter& letter) {
  return letter.mail->ExpireTime != 0 && LocalServer::Now() >= letter.mail->ExpireTime;
}

void MailService::Send(int32_t playerId, MailSender sender, const Text& title, const Text& content,
                       const Reward& items) {
  if (LocalServer::IsSamplePlayer(playerId)) return;  // Nobody would ever open it.
  auto& box = saved.Boxes[playerId];
  if (items.empty()) {  // Other players can cause such mail, and mustn't fill his mailbox without end.
    constexpr int kMostWithoutItems = 200;
    auto counts = [](auto& letter) { return letter.mail->ItemDict.empty() && !HasExpired(letter); };
    bool isFull = std::ranges::count_if(box, counts) >= kMostWithoutItems;
    if (isFull) std::ranges::find_if(box, counts)->mail->ExpireTime = LocalServer::Now();  // Step removes it.
  }

  auto mail = New<Mail>();
  mail->ExpireTime = items.empty() ? LocalServer::Now() + kLifetime : 0;  // 0: It waits until the items are claimed.
  mail->Id = ++saved.LastId;
  mail->Sender = sender;
  mail->SendTime = LocalServer::Now();
  mail->Title = title;
  mail->Content = content;
  mail->ItemDict = items;
  box.push_back({mail});
  if (myReaders.contains(playerId)) PushMail(*server, playerId, mail, /*isNew=*/true);
}

void MailService::PlayerCreated(Player& player) {
  constexpr int32_t kChestId = 5000;
  if (LocalServer::IsSamplePlayer(player.Id)) return;
  // The client looks up each line of a mail as the key of a text.
  Send(player.Id, MailSender::System, "notice_fair_play", "notice_fair_play_text\n\nmail_rules");
  const Reward welcomeGift{{static_cast<int32_t>(PlayerItemType::Money), 100},
                           {static_cast<int32_t>(PlayerItemType::Diamond), 20},
                           {kChestId, 1}};
  Send(player.Id, MailSender::System, "mail_welcome", "mail_welcome_text", welcomeGift);
}

void MailService::Step() {
  auto isGone = [](const Letter& letter) { return !Player::KeepInMailList(letter.state); };  // deleted or expired
  for (auto& [playerId, letters] : saved.Boxes) {
    // `letters` is only to read. What `at` gives out is saved again, so it is asked only if something changes.
    if (std::ranges::none_of(letters, [&](auto& letter) { return isGone(letter) || HasExpired(letter); })) continue;
    auto& box = saved.Boxes.at(playerId);
    for (auto& letter : box) {
      if (isGone(letter) || !HasExpired(letter)) continue;
      letter.state = MailState::Invalid;
      server->PushTo(playerId, MsgType::PLAYER_MAIL_DELETE, WithValue<LongMsg>(letter.mail->Id));
    }
    auto gone = std::ranges::remove_if(box, isGone);
    box.erase(gone.begin(), gone.end());
  }
}

void MailService::SendMailbox(Player& player) {
  myReaders.Add(player.Id);  // From now on his client is also told of each new mail.
  // All states come before the first letter, as the client takes a letter without a state for a new one.
  auto list = New<PlayerMailListMsg>();
  for (auto& letter : saved.Boxes[player.Id]) {
    auto info = New<MailInfo>();
    info->State = letter.state;
    info->ReceiveTime = letter.mail->SendTime;
    list->MailInfoDict[letter.mail->Id] = info;
  }
  server->PushTo(player.Id, MsgType::PLAYER_MAIL_LIST, list);
  for (auto& letter : saved.Boxes[player.Id])
    if (Player::KeepInMailList(letter.state)) PushMail(*server, player.Id, letter.mail, /*isNew=*/false);
  server->PushTo(player.Id, MsgType::PLAYER_MAIL_LIST_END);
}
ANSWER(PLAYER_MAIL, &MailService::SendMailbox)

// Whether the letter can come into the wanted state. Only one whose items are claimed can be deleted. Who deletes all
// letters at once keeps those that he hasn't read.
static bool CanBecome(const MailService::Letter& letter, MailState wanted, bool forAll) {
  bool hasUnclaimedItems = !letter.mail->ItemDict.empty() && letter.state != MailState::Reward;
  if (wanted == MailState::Read) return letter.state == MailState::None;
  if (wanted == MailState::Reward) return hasUnclaimedItems;
  return wanted == MailState::Delete && !hasUnclaimedItems && (!forAll || letter.state != MailState::None);
}

Ref<PlayerOperateMailResponse> MailService::Operate(Player& player, const PlayerOperateMailRequest& req) {
  auto rep = New<PlayerOperateMailResponse>();
  bool forAll = req.MailId == 0;
  for (auto& letter : saved.Boxes[player.Id]) {
    bool isMeant = forAll || letter.mail->Id == req.MailId;
    if (!isMeant || !Player::KeepInMailList(letter.state)) continue;
    bool isChange = CanBecome(letter, req.MailState, forAll);
    // The reply to the player's first request was lost. He gets the same one again, but the items only once. There is
    // no second deletion: with its new link his client has got the letters that are left.
    bool isRepeated = !forAll && letter.state == req.MailState;
    if (!isChange && !isRepeated) continue;

    bool claimsItems = req.MailState == MailState::Reward;
    if (claimsItems && isChange) {
      letter.given = Give(player, letter.mail->ItemDict, DCSourceOperate::MailReward);
      // The letter has waited for this without an end. Now it expires like one without items.
      letter.mail->ExpireTime = LocalServer::Now() + kLifetime;
    }
    if (claimsItems) AddRows(rep->RewardList, letter.given);
    letter.state = req.MailState;
    rep->MailStateDict[letter.mail->Id] = req.MailState;
  }
  Require(forAll || !rep->MailStateDict.empty(), ErrCode::PLAYER_MAIL_STATE_ERROR);
  return rep;
}
ANSWER(PLAYER_OPERATE_MAIL, &MailService::Operate)
ANSWER(PLAYER_OPERATE_MAIL_LIST, &MailService::Operate)
