// The market of sprays: the wall on which all can be seen, their prices and their likes.

#include "core/to_number.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/source_operate.h"
#include "server/images.h"
#include "server/rewards.h"
#include "server/staff.h"
#include "sprays/spray_score.h"

using Source = DCSourceOperate;

// The author's record of a spray that can be seen and bought. Refuses the request when there is none.
static Ref<ImageInfo> RequireOriginal(LocalServer& server, const Text& name) {
  for (auto& [id, player] : server.Players()) {
    auto image = player->GetImageInfo(name);
    bool isOriginal = image && image->PlayerId == id && image->State == ImageState::Pass;
    if (isOriginal) return server.GetPlayerToChange(id).GetImageInfo(name);  // `image` itself can only be read.
  }
  Refuse(ErrCode::PLAYER_BUY_SPRAY_CLOSE);
}

// The best sprays, without those that the staff has taken off.
static auto Wall(LocalServer& server) {
  auto rep = New<SprayListResponse>();
  for (auto& [id, player] : server.Players()) {
    for (auto& image : player->GetPasswdImageList(ImageType::Spray)) {  // those that have passed their review
      if (image->PlayerId == id && !IsOffWall(server, image->FileName)) rep->List.push_back(image);
    }
  }
  std::ranges::stable_sort(rep->List, std::greater(), [](auto& image) { return SprayScore(*image).total; });
  rep->List.resize(std::min(rep->List.Count(), Const::SPRAY_WALL_MAX));
  return rep;
}
ANSWER_ANYBODY(PLAYER_SPRAY_WALL, Wall)

static void SetPrice(Player& player, const PlayerSprayPriceRequest& req) {
  auto& image = RequirePassedSpray(player, req.FileName);
  Require(image.PlayerId == player.Id, ErrCode::PLAYER_BUY_SPRAY_CLOSE);  // Bought sprays can't be sold again.
  Require(!req.ForSale || (req.Price >= Const::SPRAY_MIN_PRICE && req.Price <= Const::SPRAY_MAX_PRICE));
  image.ForSale = req.ForSale;
  if (req.ForSale) image.Price = req.Price;
}
ANSWER(PLAYER_MODIFY_SPRAY_PRICE, SetPrice)

// Refuses the request when the player has as many sprays of others as he can have. Those of nobody (0) come with the
// game.
static void RequireRoom(const Player& player) {
  auto bought = std::ranges::count_if(player.GetImageList(ImageType::Spray),
                                      [&](auto& it) { return it->PlayerId > 0 && it->PlayerId != player.Id; });
  Require(bought < Const::MAX_OTHERS_SPARY, ErrCode::PLAYER_BUY_SPRAY_LIMIT);
}

// Brings back a spray that the player has bought once, and deleted. If he still has it, it is only replaced by a copy
// of how it is now.
static auto FetchSpray(LocalServer& server, Player& player, const StringRequest& req) {
  Require(player.BuySprayHistory.contains(req.Val));
  if (!player.GetImageInfo(req.Val)) RequireRoom(player);
  player.AddImage(New<ImageInfo>(*RequireOriginal(server, req.Val)));
  return ImageReply(player.GetImageInfo(req.Val));
}
ANSWER(PLAYER_FETCH_SPRAY, FetchSpray)

// The request names the spray, and the price that the player has seen.
static auto BuySpray(LocalServer& server, SprayService& sprays, Player& player, const IntStringRequest& req) {
  RequireMayPassOn(player);
  auto image = RequireOriginal(server, req.Str);
  Require(image->ForSale && image->PlayerId != player.Id && !player.HasBuySpray(req.Str),
          ErrCode::PLAYER_BUY_SPRAY_CLOSE);
  Require(image->Price == req.Int, ErrCode::PLAYER_SPRAY_PRICE_NEED_UPDATE);
  RequireRoom(player);
  sprays.Charge(player, PlayerItemType::Diamond, image->Price, Source::BuySpray);
  sprays.Credit(server.GetPlayerToChange(image->PlayerId), PlayerItemType::Diamond, image->Price, Source::SellSpray);
  ++image->SellCount;
  server.PushTo(image->PlayerId, MsgType::PLAYER_SPRAY_SELL_ADDED, WithValue<StringMsg>(req.Str));
  player.AddImage(New<ImageInfo>(*image));
  player.AddBuySprayHistory(req.Str);
  return ImageReply(image);
}
ANSWER(PLAYER_BUY_SPRAY, BuySpray)

// The request lists the id of the spray's author, and its name.
static void LikeSpray(LocalServer& server, SprayService& sprays, Player& player, const StringArrayRequest& req) {
  Require(req.List.size() == 2);
  auto& author = server.GetPlayerToChange(ToNumber<int32_t>(req.List[0]).value_or(0));
  Require(bool(author.GetImageInfo(req.List[1])), ErrCode::PLAYER_BUY_SPRAY_CLOSE);  // Its author has deleted it.
  auto& image = RequirePassedSpray(author, req.List[1]);
  Require(image.PlayerId == author.Id, ErrCode::PLAYER_SPRAY_NOT_PASS);  // Likes must not go to a buyer's copy.
  auto& fans = sprays.saved.Fans[image.FileName];
  Require(author.Id != player.Id && !fans.contains(player.Id), ErrCode::PLAYER_SPRAY_LIKE_TIME_ERROR);
  fans.push_back(player.Id);
  ++image.Like;
  server.PushTo(author.Id, MsgType::PLAYER_SPRAY_LIKE_ADDED, WithValue<StringMsg>(image.FileName));
}
ANSWER(PLAYER_LIKE_SPRAY, LikeSpray)
