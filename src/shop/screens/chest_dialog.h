#pragma once
// Whoever opens a chest hands what came out to ShowChestOpenResult, which chooses how it is shown:
//
//   ChestRewardDialog::ShowChestOpenResult(chestId, rep->RewardList, 1);
//
// The dialog itself shows a chest that the player has just been given.

#include "engine/component.h"
#include "ui/controls/single_request.h"

class Button;
class CollectionItemUI;
class Label;

class ChestRewardDialog : public Component {
 public:
  using Rewards = List<Ref<ChestRewardData>>;

  static void ShowChestOpenResult(int32_t chestId, const Rewards& rewardList, int32_t count);    // in its turn
  static void DoShowChestOpenResult(int32_t chestId, const Rewards& rewardList, int32_t count);  // at once
  static Text GetChestOpenBtnText(int32_t chestId, bool isBag);
  // Asks for it, and shows the result or the refusal. A count of 0 is one chest.
  static void Open(int32_t chestId, int32_t count = 0, Callback<void()> opened = {});

  void Init(int32_t chest);

  void Created() override;
  COMPONENT(ChestRewardDialog, Component, myChestUI, myOpenBtn, myOpenBtnText)

 private:
  void HandleOpen();

  int32_t myChest = 0;
  Weak<CollectionItemUI> myChestUI;
  Weak<Button> myOpenBtn;
  Weak<Label> myOpenBtnText;
  SingleRequest myRequest;
};
