#pragma once
// What a player gives to another one: the window for up to four things, and the slider for many of one kind.

#include "core/event.h"
#include "engine/ui/buttons.h"
#include "engine/ui/slider.h"

class ScrollGrid;
struct Player;

// The window in which the player gives another player up to four things from his bag, one of each.
class SendGiftPanel : public Component {
 public:
  void Init(int32_t playerId, const Text& playerName);
  static List<int32_t> GetCanSendCollections(const Player& player);  // an entry's index for each of its copies
  void OnOpen();
  MESSAGES(OnOpen)
  void Created() override;
  COMPONENT(SendGiftPanel, Component, myScrollGrid, myItemPrefab, mySendBtn, myReceiver, myEmptyObj)

 private:
  bool SelectFull() const { return selectIndexes.size() > 3; }
  void OnFillItem(int index, Node& row);
  void OnItemClick(int32_t index);
  void OnSendBtnClick();

  Weak<ScrollGrid> myScrollGrid;
  Weak<Node> myItemPrefab, myEmptyObj;
  Weak<Button> mySendBtn;
  Weak<Label> myReceiver;
  List<int32_t> canSendCollections;  // as GetCanSendCollections gives them
  List<int32_t> selectIndexes;       // positions in canSendCollections
  int32_t myPlayerId = 0;
};

// The slider that chooses how many things of one kind are given.
class SelectGiveCount : public Component {
 public:
  void Init(int32_t colIndex);
  int32_t SelectedCount() const;
  void Created() override;
  COMPONENT(SelectGiveCount, Component, myItemSlot, myItemName, myOwnCount, mySlider, myLeftBtn, myRightBtn,
            myCountText)

 private:
  void UpdateContent();

  Weak<Node> myItemSlot;
  Weak<Label> myItemName, myOwnCount, myCountText;
  Weak<Slider> mySlider;
  Weak<Button> myLeftBtn, myRightBtn;
};
