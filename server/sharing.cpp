// The gifts for sharing the game, and each hero, for the first time.

#include "core/to_number.h"
#include "progression/records.h"
#include "server/rewards.h"

static void Thank(LocalServer& server, Player& player) {
  constexpr int32_t kDiamonds = 10;
  auto msg = New<PlayerAwardItemMsg>();
  msg->AwardDict = {{PlayerItemType::Diamond, kDiamonds}}, msg->Notify = true,
  msg->SourceOperate = DCSourceOperate::Gift;
  Give(player, {{static_cast<int32_t>(PlayerItemType::Diamond), kDiamonds}}, msg->SourceOperate);
  server.PushTo(player.Id, MsgType::PLAYER_AWARD_ITEM, msg);
}

static void GameShared(LocalServer& server, Player& player) {
  Require(!player.HasShareGame);
  player.SetShare();
  Thank(server, player);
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
  Thank(server, player);
}
ANSWER(PLAYER_GET_SHARE_REWARD, HeroShared)
ANSWER(PLAYER_DC_OPERATE_SHARE, Accept)
