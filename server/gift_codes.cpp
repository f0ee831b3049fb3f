// The gift codes of the sample: TUMBLE and GARDEN, also in small letters. Both stand for the same gift, and a player
// gets it once.

#include "protocol/err_code.h"
#include "protocol/source_operate.h"
#include "server/news.h"
#include "shop/records.h"
#include "shop/shop_manager.h"

namespace {

class GiftCodeService : public Service {
 public:
  struct Saved {
    SavedMap<int32_t, Text> used;  // by player: the code that he has redeemed
    DESCRIBE(Saved, used)
  } saved;

  // The reply is the gift's id, also for a player who has had it.
  int32_t Redeem(Player& player, Call& call, const PlayerGiftCodeRequest& req) {
    std::string code(req.GiftCode);
    for (char& letter : code) letter = static_cast<char>(std::toupper(static_cast<unsigned char>(letter)));
    Require(code == "TUMBLE" || code == "GARDEN", ErrCode::GIFT_CODE_INVALID);
    auto gift = GiftManager::GetGiftByType(GiftType::GiftCode);
    Require(!!gift, ErrCode::GIFT_CODE_GIFT_NOT_EXIST);
    if (auto* usedCode = saved.used.Find(player.Id)) {
      // Both codes bring the same gift, and a player gets it once.
      call.errCode = *usedCode == code ? ErrCode::GIFT_CODE_USED : ErrCode::GIFT_CODE_MUTEX;
    } else {
      saved.used[player.Id] = std::string_view(code);
      // TellReward also gives him what it tells of.
      server->Get<NewsService>().TellReward(player.Id, gift->Collection, DCSourceOperate::Gift);
    }
    return gift->Id;
  }
};

}  // namespace

SERVICE(GiftCodeService)
ANSWER(PLAYER_REDEEM_GIFT_CODE, &GiftCodeService::Redeem)
