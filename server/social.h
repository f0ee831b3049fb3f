#pragma once

#include "server/service.h"
#include "social/records.h"

// The players' mailboxes.
class MailService : public Service {
 public:
  void Send(int32_t playerId, MailSender sender, const Text& title, const Text& content,
            const Map<int32_t, int32_t>& items = {});
  void SendMailbox(Player& player);
  Ref<PlayerOperateMailResponse> Operate(Player& player, const PlayerOperateMailRequest& req);
  void PlayerCreated(Player& player) override;
  void Step() override;

  struct Letter {
    Ref<Mail> mail;
    MailState state{};
    List<Ref<ChestRewardData>> given;  // told again to who asks again
    DESCRIBE(Letter, mail, state, given)
  };
  struct Saved {
    SavedMap<int32_t, List<Letter>> Boxes;
    int64_t LastId = 0;
    DESCRIBE(Saved, Boxes, LastId)
  } saved;

 private:
  Set<int32_t> myReaders;  // who have asked for their mail hear of new one
};

// Who follows and blocks whom. Sample players follow back.
class RelationService : public Service {
 public:
  bool Follows(int32_t who, int32_t whom) const;
  bool Blocks(int32_t who, int32_t whom) const;
  bool SetFollow(int32_t who, int32_t whom, bool follows);  // whether the other follows him
  List<Ref<FriendItem>> FriendsOf(int32_t playerId, FriendState state);
  void AnnounceStatusAgain(int32_t playerId) { myTold.erase(playerId); }  // his fans: he has another name
  void PlayerCreated(Player& player) override;
  void PlayerConnecting(Player& player) override { UpdateFollowCounts(player); }
  void Step() override;

  struct Saved {
    SavedMap<int32_t, Map<int32_t, int64_t>> Followed;  // since when
    SavedMap<int32_t, Set<int32_t>> Blocked;
    DESCRIBE(Saved, Followed, Blocked)
  } saved;
  Map<int32_t, Ref<PlayerLocation>> locations;

 private:
  void UpdateFollowCounts(Player& player);
  Map<int32_t, std::pair<bool, PlayerStatus>> myTold;  // what fans know of a player
  int64_t myNextLook = 0;
};

// Steps that sample players take after a moment.
class DelayService : public Service {
 public:
  void RunSoon(std::function<void()> step) { mySteps.emplace_back(LocalServer::Now() + 2000, std::move(step)); }
  void Step() override;

 private:
  std::deque<std::pair<int64_t, std::function<void()>>> mySteps;
};

template <class Msg = ObjMsg>
Ref<Msg> WithRecord(const Ref<MySerializable>& record) {
  auto msg = New<Msg>();
  if constexpr (requires { msg->Obj; })
    msg->Obj = record;
  else
    msg->myVal = record;
  return msg;
}

// By its number, or by a part of its name in any case.
bool MatchesSearch(const Text& key, int32_t id, const Text& name);

// A line of the chat that the server writes about somebody; `key` is its text.
void AnnounceInChat(LocalServer& server, uint32_t channel, const Player& who, const Text& key);

// Of other services, for the chat and the cards.
Ref<Guild> GuildOf(LocalServer& server, const Player& player);
List<int32_t> CompetitionTeamMembers(LocalServer& server, int32_t teamId);
