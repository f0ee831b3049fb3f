// Likes on players' cards and after matches, and items that players give each other.

#include <map>
#include <set>

#include "collection/collection_manager.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/source_operate.h"
#include "server/game/game_service.h"
#include "server/mail.h"
#include "server/relations.h"
#include "server/rewards.h"

// `likes` is -1 when one is taken back. Nothing happens for a robot.
static void AddLikes(LocalServer& server, int32_t playerId, int32_t likes) {
  auto liked = server.FindPlayerToChange(playerId);
  if (!liked) return;
  liked->LikedCount += likes;
  server.PushTo(playerId, MsgType::PLAYER_LIKED_COUNT_CHANGED, WithValue<GameIntMsg>(liked->LikedCount));
}

static void Like(LocalServer& server, Player& player, const IntRequest& req) {
  // GetPlayer refuses an id that nobody has. LikePlayer returns false when he has liked this player today.
  Require(server.GetPlayer(req.Val).Id != player.Id && player.LikePlayer(req.Val), ErrCode::PLAYER_LIKE_ONCE_A_DAY);
  AddLikes(server, req.Val, 1);
}
ANSWER(PLAYER_LIKE, Like)

// LikedPlayers keeps the time of the last like for each player, so one of an earlier day can be taken back, too.
static void UnLike(LocalServer& server, Player& player, const IntRequest& req) {
  Require(player.LikedPlayers.erase(req.Val));
  AddLikes(server, req.Val, -1);
}
ANSWER(PLAYER_UNLIKE, UnLike)

namespace {

// Likes on the result screens. Each player of the match may like each other one once, and all of them see it.
class ResultLikes : public Service {
 public:
  void Started() override {
    // Notes who has played in each match, as only these may like each other.
    server->Get<GameService>().OnPlayerResult.Add(this, [this](PlayerResult& result) {
      constexpr size_t kMostMatches = 100;
      for (auto& line : result.match.lines) myMatches[result.match.gameId].players.Add(line.player->PlayerId);
      if (myMatches.size() > kMostMatches) myMatches.erase(myMatches.begin());  // the oldest
    });
  }

  void Like(Player& player, const IntArrayRequest& req) {
    Require(req.ValArray.size() == 2);
    int32_t gameId = req.ValArray[0];
    int32_t liked = req.ValArray[1];
    auto match = myMatches.find(gameId);
    Require(match != myMatches.end() && liked != player.Id, ErrCode::GAME_NOT_EXISTS);
    auto& [players, likes] = match->second;
    Require(players.contains(player.Id) && players.contains(liked), ErrCode::GAME_PLAYER_NOT_EXIST);
    Require(likes.emplace(player.Id, liked).second, ErrCode::PLAYER_GAME_END_LIKE_DUPLICATE);
    AddLikes(*server, liked, 1);
    auto msg = New<IntListMsg>();
    msg->ValList = {gameId, liked, player.Id};
    for (int32_t id : players) server->PushTo(id, MsgType::PLAYER_GAME_END_LIKE, msg);
  }

 private:
  struct Likes {
    Set<int32_t> players;
    std::set<std::pair<int32_t, int32_t>> given;  // pairs of the player who likes, and the liked one
  };
  std::map<int32_t, Likes> myMatches;  // by id; only the latest
};

}  // namespace
SERVICE(ResultLikes)
ANSWER(PLAYER_GAME_END_LIKE, &ResultLikes::Like)

// Whether the player may give this entry of his bag away.
static bool IsGift(const Player& player, const PlayerCollectionData& entry) {
  using enum CollectionType;
  auto& info = *CollectionManager::GetCollectionInfo(entry.Id);
  bool isOfKind =
      info.CollectionType == Chest || info.CollectionType == Celebration || info.CollectionType == Decoration;
  bool isLent = entry.CanExpire();  // The mail would bring it for good.
  return info.CanGive && isOfKind && !isLent && !player.DecorationsInUse.contains(entry.Id);
}

// The items come to the other player by mail. The request lists them by their indexes in the bag.
static void GiveItems(LocalServer& server, RelationService& relations, MailService& mails, Player& player,
                      const PlayerGiveRequest& req) {
  RequireMayPassOn(player);
  bool isToHimself = server.GetPlayer(req.PlayerId).Id == player.Id;  // GetPlayer refuses an id that nobody has.
  Require(!req.Collections.empty() && !isToHimself, ErrCode::PLAYER_GIFT_EMPTY);
  Require(!relations.Blocks(req.PlayerId, player.Id), ErrCode::PLAYER_BE_SHIELD);
  Reward items;
  for (auto [index, count] : req.Collections) {
    auto entry = player.CollectionDict.Get(index);
    Require(entry && count > 0 && count <= entry->Count && IsGift(player, *entry), ErrCode::COLLECTION_CANNOT_GIVE);
    items[entry->Id] += count;
  }
  for (auto [index, count] : req.Collections) player.RemoveCollectionByIndex(index, count, DCSourceOperate::Give);
  // The text is a key, which the client looks up, and a line with who signs it.
  mails.Send(req.PlayerId, MailSender::Gift, "mail_gift", Format("mail_gift_text\n— {0}", player.Name), items);
}
ANSWER(PLAYER_GIVE, GiveItems)
