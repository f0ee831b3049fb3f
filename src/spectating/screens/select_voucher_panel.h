#pragma once
// The window in which a spectator chooses the kind of voucher that he gives to players.

#include "core/callback.h"
#include "engine/node.h"

class ScrollGrid;

class SelectVoucherPanel : public Component {
 public:
  Callback<void(int32_t collectionId)> OnClick;
  void Init(int32_t currentVoucherId);
  COMPONENT(SelectVoucherPanel, Component, myScrollGrid, myItemPrefab)

 private:
  void OnFillItem(int index, Node& row);
  void OnItemClick(int32_t id);
  Weak<ScrollGrid> myScrollGrid;
  Weak<Node> myItemPrefab;
  int32_t myCurrentVoucherId = 0;
};
