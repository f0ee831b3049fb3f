#pragma once
// The window that shows a chest which the player has just been given, with a button that opens it. Its static functions
// serve all who open chests:
//
//   ChestRewardDialog::Open(chestId);                                     // asks the server, and shows what was in it
//   ChestRewardDialog::ShowChestOpenResult(chestId, rep->RewardList, 1);  // only shows it

#include "engine/component.h"
#include "ui/controls/single_request.h"

class Button;
class CollectionItemUI;
class Label;

class ChestRewardDialog : public Component {
 public:
  using Rewards = List<Ref<ChestRewardData>>;

  // Shows what was in so many chests, as soon as the lobby shows no other news.
  static void ShowChestOpenResult(int32_t chestId, const Rewards& rewardList, int32_t count);
  // The same at once. Only the lobby calls it, when it is the chest's turn.
  static void DoShowChestOpenResult(int32_t chestId, const Rewards& rewardList, int32_t count);
  static Text GetChestOpenBtnText(int32_t chestId, bool isBag);  // what the button says, in the bag or in this window
  // Opens chests, and shows what was in them or why that was refused. `count` is how many the player buys in the shop
  // for that; 0: he opens one that he has.
  static void Open(int32_t chestId, int32_t count = 0, Callback<void()> opened = {});

  void Init(int32_t chest, int32_t count = 1);  // `count`: how many of this chest the player has been given

  void Created() override;
  COMPONENT(ChestRewardDialog, Component, myChestUI, myCountText, myLaterBtn, myOpenBtn, myOpenBtnText)

 private:
  void HandleOpen();

  int32_t myChest = 0;
  Weak<CollectionItemUI> myChestUI;
  Weak<Label> myCountText, myOpenBtnText;
  Weak<Button> myLaterBtn, myOpenBtn;
  SingleRequest myRequest;
};
