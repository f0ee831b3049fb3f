// What the settings screens ask for. The gift codes of the sample: TUMBLE and GARDEN give the same gift, once.

#include "server/game/game_service.h"
#include "server/game/match.h"
#include "server/rewards.h"
#include "shop/records.h"
#include "shop/shop_manager.h"

namespace {

// It comes on both links: the player's record and the running match each take it.
void SetAutoAim(Player& player, GameService& games, const BoolRequest& req) {
  player.AutoAim = req.Val;
  if (auto match = games.MatchOf(player.Id))
    if (auto* seat = match->SeatOf(player.Id)) seat->player->AutoAim = req.Val;
}

class GiftCodeService : public Service {
 public:
  struct Saved {
    SavedMap<int32_t, Text> used;  // by each player
    DESCRIBE(Saved, used)
  } saved;

  int32_t Redeem(Player& player, Call& call, const PlayerGiftCodeRequest& req) {
    Require(req.GiftCode == "TUMBLE" || req.GiftCode == "GARDEN", ErrCode::GIFT_CODE_INVALID);
    auto gift = GiftManager::GetGiftByType(GiftType::GiftCode);
    Require(!!gift, ErrCode::GIFT_CODE_GIFT_NOT_EXIST);
    if (auto* code = saved.used.Find(player.Id)) {
      call.errCode = *code == req.GiftCode ? ErrCode::GIFT_CODE_USED : ErrCode::GIFT_CODE_MUTEX;
    } else {
      saved.used[player.Id] = req.GiftCode;
      auto msg = New<PlayerRewardMsg>();
      msg->CollectionList = Give(player, gift->Collection, DCSourceOperate::Gift);
      msg->SourceOperate = DCSourceOperate::Gift;
      call.AfterReply([this, id = player.Id, msg] { server->PushTo(id, MsgType::PLAYER_REWARD, msg); });
    }
    return gift->Id;
  }
};

}  // namespace

SERVICE(GiftCodeService)
ANSWER(PLAYER_SET_AUTO_AIM, SetAutoAim)
ANSWER(PLAYER_FEEDBACK, DoNothing)
ANSWER(PLAYER_REDEEM_GIFT_CODE, &GiftCodeService::Redeem)
