#pragma once
// Tells players what has happened to them: a cup's result, a new level, a prize. A push alone gets lost when the player
// is offline, or when his link has just died and nobody knows it yet. News are kept until his client has been heard
// again after they went out, and sent anew with each connect until then. They go out in the next step, after the reply
// to the request that has led to them:
//
//   server.Get<NewsService>().Tell(player.Id, MsgType::PLAYER_LEVEL_UP, msg, awards, DCSourceOperate::LevelUp);
//
// What merely changes the player's record needs no more than ServerFront::PushTo, as he gets the whole record with each
// connect.

#include "model/records.h"
#include "progression/reward_tables.h"
#include "protocol/source_operate.h"
#include "server/service.h"

class NewsService : public Service {
 public:
  // The items are given when the news first goes out, not before; the message then lists them, and the client books
  // them from there. Only the types of messages that RewardRowsIn knows can bring items.
  void Tell(int32_t playerId, int32_t msgType, const Ref<MessageData>& msg = New<MessageData>(),
            const Reward& items = {}, DCSourceOperate source = {});
  // Gives items to the player, and has his client show them in a window.
  void TellReward(int32_t playerId, const Reward& items, DCSourceOperate source);
  // Called with each reply. A reply can be lost with the link, and the player then doesn't know what he has got for his
  // keys or diamonds. So the rewards in it count as news that have just gone out, until he logs in anew.
  void NoteReply(int32_t playerId, const GSerializable& reply);
  // For news of what a client that logs in anew finds out by itself. They are kept over a broken link only.
  void TellUntilLogin(int32_t playerId, int32_t msgType);
  // Gives up news of this type that the player may not have heard. Returns whether there were any.
  bool TakeBack(int32_t playerId, int32_t msgType);

  void PlayerReconnecting(Player& player) override { myReconnectingId = player.Id; }
  void PlayerConnecting(Player& player) override;
  void PlayerConnected(Player& player, bool isReconnect) override;
  void Step() override;

  struct News {
    int32_t Type = 0;
    Ref<MessageData> Message;
    Reward Items;  // the items that come with the news
    DCSourceOperate Source{};
    bool EndsWithLogin = false;
    bool AreItemsGiven = false;
    bool WasInReply = false;  // NoteReply has noted them.
    DESCRIBE(News, Type, Message, Items, Source, EndsWithLogin, AreItemsGiven, WasInReply)

    std::optional<double> sentAt;  // by NetClock; empty until they go out over the player's present link
  };
  struct Saved {
    SavedMap<int32_t, List<News>> Unheard;  // by player, the oldest first
    DESCRIBE(Saved, Unheard)
  } saved;

 private:
  void Add(int32_t playerId, const News& news);
  void Send(Player& player, News& news);
  int32_t myReconnectingId = 0;  // the player whose client is just back after a lost link
};
