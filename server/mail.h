#pragma once
// The players' mailboxes.
//
//   server.Get<MailService>().Send(player.Id, MailSender::System, "mail_season", "mail_season_text", {{id, count}});
//
// Title and content are keys of texts, as no request tells the player's language. Lines behind the key are shown as
// they are.

#include "server/service.h"
#include "social/records.h"

class MailService : public Service {
 public:
  // The player claims the items from the open mail. Until he has, the mail is kept. It ends 30 days later, and one
  // without items 30 days after it was sent.
  void Send(int32_t playerId, MailSender sender, const Text& title, const Text& content,
            const Map<int32_t, int32_t>& items = {});
  // Answers the request for the whole mailbox. From then on the player's client hears of new mail.
  void SendMailbox(Player& player);
  // Answers the requests to read, claim and delete one mail, or all.
  Ref<PlayerOperateMailResponse> Operate(Player& player, const PlayerOperateMailRequest& req);

  void PlayerCreated(Player& player) override;
  void Step() override;

  struct Letter {
    Ref<Mail> mail;
    MailState state{};
    List<Ref<ChestRewardData>> given;  // what the player has claimed; told again if he asks again after a lost link
    DESCRIBE(Letter, mail, state, given)
  };
  struct Saved {
    SavedMap<int32_t, List<Letter>> Boxes;  // by player, the oldest letter first
    int64_t LastId = 0;
    DESCRIBE(Saved, Boxes, LastId)
  } saved;

 private:
  Set<int32_t> myReaders;  // the players who have asked for their mailbox since the server was started
};
