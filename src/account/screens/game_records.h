#pragma once
// How a player has done in each game mode: the request, and the rows that show it.

#include "account/records.h"
#include "core/callback.h"
#include "engine/node.h"

class GameRecordItem;

// Fetches the player's own results, which replace DataGameRecord of his record. After a failure nobody is called.
struct OperPlayerGetGameRecord {
  static void DoOperation(const List<int32_t>& gameClassId,
                          Callback<void(const PlayerGetGameRecordResponse&)> callback);
};

// The page with a row for each game mode whose results are counted. It shows what Init is given: another player's
// results on his card, or the player's own, with a GameRecordPanel on the same node.
class StrangerGameRecordPanel : public Component {
 public:
  void Init(const Map<int32_t, Ref<PlayerGameData>>& gameDatas);  // results by the game's class id
  // The rows by the game's class id. They are made by the first call, which may come before the page is shown.
  const Map<int32_t, Weak<GameRecordItem>>& Rows();
  COMPONENT(StrangerGameRecordPanel, Component, myGameIdList, myRecordItemPrefab, mySlot)

 private:
  Map<int32_t, Weak<GameRecordItem>> myItemList;
  List<int32_t> myGameIdList;           // the games' class ids
  List<Weak<Node>> myRecordItemPrefab;  // the template of each game's row, in the same order
  Weak<Node> mySlot;
};
