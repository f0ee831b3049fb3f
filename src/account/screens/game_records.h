#pragma once
// How a player has done in each game.

#include "account/records.h"
#include "core/callback.h"
#include "engine/node.h"

class GameRecordItem;

struct OperPlayerGetGameRecord {  // they replace those of the player's record; a failure is silent
  static void DoOperation(const List<int32_t>& gameClassId,
                          Callback<void(const PlayerGetGameRecordResponse&)> callback);
};

// A row for each game that is kept count of, as another player's card shows them.
class StrangerGameRecordPanel : public Component {
 public:
  void Init(const Map<int32_t, Ref<PlayerGameData>>& gameDatas);  // by class id
  // By class id, in their order. They are made when first needed, which may be before the page is shown.
  const Map<int32_t, Weak<GameRecordItem>>& Rows();
  COMPONENT(StrangerGameRecordPanel, Component, myGameIdList, myRecordItemPrefab, mySlot)

 private:
  Map<int32_t, Weak<GameRecordItem>> myItemList;
  List<int32_t> myGameIdList;  // each with the template of its row
  List<Weak<Node>> myRecordItemPrefab;
  Weak<Node> mySlot;
};
