// The slots of a player's emote panel, which he opens in matches.

#include "collection/collection_manager.h"
#include "protocol/err_code.h"
#include "server/service.h"

// The requests that change the emote panel carry a pair of numbers, as a dictionary with one entry.
static std::pair<int32_t, int32_t> RequirePair(const IntDictRequest& req) {
  Require(req.Dict.size() == 1, ErrCode::PLAYER_PARAM_ID_ERROR);
  return *req.Dict.begin();
}

// Whether the item is of a kind that the emote panel can hold.
static bool FitsIntoPanel(int32_t id) {
  auto info = CollectionManager::GetCollectionInfo(id);
  return info && (info->CollectionType == CollectionType::Emotion || info->CollectionType == CollectionType::GameToy);
}

// Puts an item into a slot of the emote panel. An id of 0 empties the slot.
static void SelectCommonEmotion(Player& player, const IntDictRequest& req) {
  auto [slot, id] = RequirePair(req);
  Require(id == 0 || (FitsIntoPanel(id) && player.ExistCollection(id)), ErrCode::PLAYER_PARAM_ID_ERROR);
  Require(player.SetCommonEmotion(slot, id), ErrCode::PLAYER_PARAM_ID_ERROR);
}
ANSWER(PLAYER_SELECT_COMMON_EMOTION, SelectCommonEmotion)

// Two slots of the emote panel exchange what they hold.
static void SwitchCommonEmotion(Player& player, const IntDictRequest& req) {
  auto [slot, otherSlot] = RequirePair(req);
  Require(player.SwitchCommonEmotion(slot, otherSlot), ErrCode::PLAYER_PARAM_ID_ERROR);
}
ANSWER(PLAYER_SWITCH_COMMON_EMOTION, SwitchCommonEmotion)
