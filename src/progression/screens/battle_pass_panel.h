#pragma once
// The track of the battle pass, and the pieces that show its rewards.

#include "ui/controls/single_request.h"
#include "ui/player_ui_base.h"
#include "ui/refresh_time.h"

class AttractEffect;
class Button;
class CollectionItemUI;
class Label;
class RewardModel;
class ScrollGrid;
class Slider;
class Toggle;
class UGUITweenScale;
struct CollectionInfo;
enum class DCSourceOperate : int32_t;

using RewardEntries = List<std::pair<int32_t, int32_t>>;  // collection id and count

class BattleRewardItemUI : public Component {
 public:
  // `index` is the reward's place among those of its level. The first one (0) is for everybody.
  void Init(int32_t collectionId, int32_t count, int32_t index);
  COMPONENT(BattleRewardItemUI, Component, myItemUI, myPurpleEffect, myGoldEffect, Optional, myNormalEffect,
            myHeroExperienceCardUI)

 private:
  Weak<CollectionItemUI> myItemUI;
  Weak<Node> myNormalEffect, myPurpleEffect, myGoldEffect, myHeroExperienceCardUI;
};

// One level of the track.
class BattleRewardItem : public Component {
 public:
  Callback<void(int32_t level, int32_t index)> OnSelectReward;
  Callback<void()> OnStateUpdate;  // a claim has ended

  static RewardEntries EntriesOf(int32_t level);  // by unit; an empty slot is an id of 0
  void Init(int32_t battleLevel, int32_t selectLevel, int32_t selectIndex);
  bool UpdateState();  // whether something can be claimed
  void UpdateSelectReward(int32_t level, int32_t index);
  void SelectReward();  // its first

  void Created() override;
  COMPONENT(BattleRewardItem, Component, myLevelText, myBaseLock, myAdditionLock, myBaseGetFlag, myAdditionGetFlag,
            myGetBtn, myRewardUnits)

 private:
  Weak<Label> myLevelText;
  Weak<Node> myBaseLock, myAdditionLock, myBaseGetFlag, myAdditionGetFlag;
  Weak<Button> myGetBtn;
  List<Weak<BattleRewardItemUI>> myRewardUnits;  // each with a Toggle
  int32_t myBattleLevel = 0;
  bool myShowing = false;  // the toggles are set by the panel, not by the player
  SingleRequest myRequest;
};

class BattleRewardPreview : public Component {
 public:
  void Init(const CollectionInfo& info, int32_t count);
  COMPONENT(BattleRewardPreview, Component, myItemSlot, mySelectRewardName, mySelectRewardDesc, myModel)

 private:
  Weak<Node> myItemSlot;
  Weak<Label> mySelectRewardName, mySelectRewardDesc;
  Weak<RewardModel> myModel;
};

class BattlePassPanel : public PlayerUIBase {
 public:
  void RefreshScrollGrid();
  void UpdateState();
  void OnSelectReward(int32_t level, int32_t index);
  void OnGetBattleTaskExp(int32_t exp, Vector3 pos);

  void Created() override;
  void Enabled() override;
  COMPONENT(BattlePassPanel, PlayerUIBase, myBattleLevelText, myBattleExpText, myBattleExpSlider, myBuyLevelBtn,
            myBuyPassBtn, myItemPrefab, myScrollGrid, myNextRewardItem, myRewardPreview, myGetAllBtn, myCrossNextBtn,
            myCrossPreviouBtn, myAdditionRewardLock, myBattleToggle, AnimationDuration, myEffect, myArrivedEffect,
            myScale, myLevelsBetween)

 private:
  void HandlePlayerUpdate() override;
  void OnPlayerItemUpdate(Player& player, PlayerItemType type, DCSourceOperate source, int32_t delta);
  void ShowExp(int32_t exp);
  Routine AddBattleExp();
  void FitLevelsIntoView();
  void ShowPage(bool second, float position);
  int32_t LevelAt(int index) const;
  void Connect(BattleRewardItem& row);
  void OnVisibleItemUpdate();
  void OnArrived();

  Weak<Label> myBattleLevelText, myBattleExpText;
  Weak<Slider> myBattleExpSlider;
  Weak<Button> myGetAllBtn, myCrossNextBtn, myCrossPreviouBtn;
  Weak<Node> myBuyLevelBtn, myBuyPassBtn, myItemPrefab, myAdditionRewardLock, myArrivedEffect;
  Weak<ScrollGrid> myScrollGrid;
  float myLeastLevelWidth = 0;              // the width that the template gives a level; 0 before it was read
  Weak<BattleRewardItem> myNextRewardItem;  // the next milestone, which stands beside the grid
  Weak<Node> myLevelsBetween;               // tells that there are levels between the grid's last one and the milestone
  Weak<BattleRewardPreview> myRewardPreview;
  Weak<Toggle> myBattleToggle;  // the tab that shows the track; another one shows the tasks
  float AnimationDuration = 2;
  Weak<AttractEffect> myEffect;
  Weak<UGUITweenScale> myScale;
  bool myReady = false, myCrossSplitLevel = false;
  int32_t mySelectLevel = 0, mySelectIndex = 0, myBattleLevel = 0, myBattleExp = 0;
  RoutineSlot myAnimation;
  RefreshTime mySeasonEnd;
  SingleRequest myRequest;
};
