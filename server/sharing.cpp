// The gifts for sharing the game, and each hero, for the first time.

#include "core/to_number.h"
#include "protocol/source_operate.h"
#include "server/news.h"
#include "shop/shop_manager.h"

static void GiveGift(LocalServer& server, const Player& player, GiftType type) {
  auto gift = GiftManager::GetGiftByType(type);
  server.Get<NewsService>().TellReward(player.Id, gift->Collection, DCSourceOperate::Gift);
}

static void GameShared(LocalServer& server, Player& player) {
  Require(!player.HasShareGame);  // true once he has had the gift; SetShare notes that
  player.SetShare();
  GiveGift(server, player, GiftType::ShareGift);
}
ANSWER(PLAYER_GET_SHARE_GAME_REWARD, GameShared)

// The request lists the type of the gift, and the id of the hero.
static void HeroShared(LocalServer& server, Player& player, const StringArrayRequest& req) {
  Require(req.List.size() == 2 && req.List[0] == NameOf(GiftType::ShareHeroGift));
  int32_t hero = ToNumber<int32_t>(req.List[1]).value_or(0);
  Text key = Player::GetShareKey(GiftType::ShareHeroGift, std::to_string(hero));  // by which the record notes this gift
  auto info = CollectionManager::GetCollectionInfo(hero);
  Require(info && info->CollectionType == CollectionType::Character);
  Require(player.ExistCollection(hero) && !player.HasShare(key));
  player.SetShare(key);
  GiveGift(server, player, GiftType::ShareHeroGift);
}
ANSWER(PLAYER_GET_SHARE_REWARD, HeroShared)
