// The slots of a player's emote panel.

#include "server/service.h"

class EmotionService : public Service {
  void PlayerCreated(Player& player) override {
    constexpr int32_t kSmile = 1100;
    player.CommonEmotions = {kSmile, 0, 0, 0, 0, 0, 0, 0};
  }
};
SERVICE(EmotionService)

static std::pair<int32_t, int32_t> OnlyEntry(const IntDictRequest& req) {
  Require(req.Dict.size() == 1, ErrCode::PLAYER_PARAM_ID_ERROR);
  return *req.Dict.begin();
}

static void SelectCommonEmotion(Player& player, const IntDictRequest& req) {
  auto [slot, id] = OnlyEntry(req);
  Require((id == 0 || player.ExistCollection(id)) && player.SetCommonEmotion(slot, id), ErrCode::PLAYER_PARAM_ID_ERROR);
}
ANSWER(PLAYER_SELECT_COMMON_EMOTION, SelectCommonEmotion)

static void SwitchCommonEmotion(Player& player, const IntDictRequest& req) {
  auto [first, second] = OnlyEntry(req);
  Require(player.SwitchCommonEmotion(first, second), ErrCode::PLAYER_PARAM_ID_ERROR);
}
ANSWER(PLAYER_SWITCH_COMMON_EMOTION, SwitchCommonEmotion)
