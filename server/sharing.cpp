// The gifts for sharing the game, and each hero, for the first time.

#include "core/to_number.h"
#include "progression/records.h"
#include "server/rewards.h"
#include "shop/shop_manager.h"

static void Thank(LocalServer& server, Player& player, GiftType gift) {
  auto msg = New<PlayerRewardMsg>();
  msg->SourceOperate = DCSourceOperate::Gift;
  msg->CollectionList = Give(player, GiftManager::GetGiftByType(gift)->Collection, msg->SourceOperate);
  server.PushTo(player.Id, MsgType::PLAYER_REWARD, msg);
}

static void GameShared(LocalServer& server, Player& player) {
  Require(!player.HasShareGame);
  player.SetShare();
  Thank(server, player, GiftType::ShareGift);
}
ANSWER(PLAYER_GET_SHARE_GAME_REWARD, GameShared)

// The kind of gift, and the hero.
static void HeroShared(LocalServer& server, Player& player, const StringArrayRequest& req) {
  Require(req.List.size() == 2 && req.List[0] == NameOf(GiftType::ShareHeroGift));
  int32_t hero = ToNumber<int32_t>(req.List[1]).value_or(0);
  Text key = Player::GetShareKey(GiftType::ShareHeroGift, std::to_string(hero));
  auto info = CollectionManager::GetCollectionInfo(hero);
  Require(info && info->CollectionType == CollectionType::Character);
  Require(player.ExistCollection(hero) && !player.HasShare(key));
  player.SetShare(key);
  Thank(server, player, GiftType::ShareHeroGift);
}
ANSWER(PLAYER_GET_SHARE_REWARD, HeroShared)
