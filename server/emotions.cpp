// The slots of a player's emote panel, which he opens in matches.

#include "collection/collection_manager.h"
#include "server/service.h"

class EmotionService : public Service {
  void PlayerCreated(Player& player) override {
    constexpr int32_t kSmile = 1100;
    player.CommonEmotions = {kSmile, 0, 0, 0, 0, 0, 0, 0};
  }
};
SERVICE(EmotionService)

// Both requests carry a pair of numbers as a dictionary with one entry.
static std::pair<int32_t, int32_t> RequirePair(const IntDictRequest& req) {
  Require(req.Dict.size() == 1, ErrCode::PLAYER_PARAM_ID_ERROR);
  return *req.Dict.begin();
}

static bool FitsIntoPanel(int32_t id) {
  auto info = CollectionManager::GetCollectionInfo(id);
  return info &&
         (info->CollectionType == CollectionType::Emotion || info->CollectionType == CollectionType::ExtraAnimation ||
          info->CollectionType == CollectionType::GameToy);
}

// An id of 0 empties the slot.
static void SelectCommonEmotion(Player& player, const IntDictRequest& req) {
  auto [slot, id] = RequirePair(req);
  Require(id == 0 || (FitsIntoPanel(id) && player.ExistCollection(id)), ErrCode::PLAYER_PARAM_ID_ERROR);
  Require(player.SetCommonEmotion(slot, id), ErrCode::PLAYER_PARAM_ID_ERROR);
}
ANSWER(PLAYER_SELECT_COMMON_EMOTION, SelectCommonEmotion)

static void SwitchCommonEmotion(Player& player, const IntDictRequest& req) {
  auto [first, second] = RequirePair(req);
  Require(player.SwitchCommonEmotion(first, second), ErrCode::PLAYER_PARAM_ID_ERROR);
}
ANSWER(PLAYER_SWITCH_COMMON_EMOTION, SwitchCommonEmotion)
