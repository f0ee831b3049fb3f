#pragma once
// The windows in which chests open: with one reward a tap, with waves of cards, or as the balls of a gacha.

#include "collection/collection_manager.h"
#include "engine/component.h"

class Animator;
class Button;
class ChestMultiRewardItem;
class ChestRewardModel;
class ChestRewardMoney;
class Label;
class ModelView;
class ModelViewer;
class NiuDanRewardPanelBallExit;
class UISound;
struct ChestRewardData;
struct Sprite;

// What they share: the rewards, and a card for each by its type.
class RewardCardsPanel : public Component {
 public:
  using Rewards = List<Ref<ChestRewardData>>;

  void Disabled() override;
  COMPONENT(RewardCardsPanel, Component, myTypeList, myDefItemPrefab, myOpenSound, Optional, myItemPrefabs)

 protected:
  Node* MakeCard(const ChestRewardData& reward, Node& slot);  // none without a template
  void RemoveCards();

  Rewards myRewardList;
  List<Weak<Node>> myObjs;  // on the screen
  Weak<UISound> myOpenSound;

 private:
  List<CollectionType> myTypeList;
  List<Weak<Node>> myItemPrefabs;
  Weak<Node> myDefItemPrefab;
};

// A chest that the first tap opens; the next ones show what was in it, and the last one closes the window.
class ChestOpeningPanel : public RewardCardsPanel {
 public:
  void Created() override;
  void Disabled() override;
  COMPONENT(ChestOpeningPanel, RewardCardsPanel, myBtn, myOpenAnim, myOpenTime, myChestOpenAnims, myChestOpenAnimLayers,
            myChestSlot, mySlot)

 protected:
  void Begin(int32_t chestIndex);
  virtual void OnChestReady() {}
  virtual void OpenChest(bool multi);
  virtual Routine ShowNext() { co_return; }  // ends when the next tap may come

  int32_t myIndex = 0;  // of the next reward
  Weak<Node> mySlot;
  Weak<Button> myBtn;

 private:
  Routine BringChest(Text model);
  Routine Advance();
  void Tapped();

  Text myOpenAnim;
  float myOpenTime = 0;
  List<Text> myChestOpenAnims;  // for a model without a ChestRewardModel
  List<int32_t> myChestOpenAnimLayers;
  Weak<ModelView> myChestSlot;
  Weak<Node> myChest;
};

class ChestRewardPanel : public ChestOpeningPanel {
 public:
  void Init(int32_t chestIndex, const Rewards& rewardList);
  static Rewards Shuffled(const Rewards& rewardList);  // the first stays first, the second comes last
  COMPONENT(ChestRewardPanel, ChestOpeningPanel, myShowItemDelay, myShowTime, myShowItemEffect, myShowItemEffectDelay,
            myShowItemSound, myQualityList, myEffectPrefabs, myEffectSlot, myMoney, Optional, myViewer)

 private:
  Routine ShowNext() override;
  void ShowCard(const ChestRewardData& reward);

  List<float> myShowItemDelay, myShowTime;  // by the reward's place; the last ones count for those behind
  Weak<Node> myShowItemEffect, myEffectSlot;
  float myShowItemEffectDelay = 0.5f;
  Weak<UISound> myShowItemSound;
  Weak<ModelViewer> myViewer;
  List<CollectionQuality> myQualityList;
  List<Weak<Node>> myEffectPrefabs;
  Weak<ChestRewardMoney> myMoney;
};

class ChestMultiRewardPanel : public ChestOpeningPanel {
 public:
  void Init(int32_t chestIndex, const Rewards& rewardList, int32_t chestCount);
  static Rewards Shuffled(const Rewards& rewardList);  // currencies keep their places among the rest
  COMPONENT(ChestMultiRewardPanel, ChestOpeningPanel, myChestCountText, myChestCountObj, myItemSource, myPosSlot,
            myItemTrackName, myRandom, myQuality, myQualityItemEffectTrigger, myItemSound, myShowCountOnce,
            myShowItemDelay, myShowItemInterval, Optional, myQualityFlyTrigger)

 private:
  void OnChestReady() override;
  void OpenChest(bool) override;
  Routine ShowNext() override;
  bool Fly(const ChestRewardData& reward, int place);
  Routine Reveal(Weak<ChestMultiRewardItem> card, float delay);

  Weak<Label> myChestCountText;
  Weak<Node> myChestCountObj, myItemSource, myPosSlot;
  List<Text> myItemTrackName;
  bool myRandom = true;
  List<CollectionQuality> myQuality;
  List<Weak<Node>> myQualityItemEffectTrigger, myQualityFlyTrigger;
  Weak<UISound> myItemSound;
  int32_t myShowCountOnce = 10, myChestCount = 0;
  float myShowItemDelay = 0.5f, myShowItemInterval = 0.5f;
};

class NiuDanRewardPanel : public RewardCardsPanel {
 public:
  void Init(int32_t chestIndex, const Rewards& rewardList);

  void Disabled() override;
  COMPONENT(NiuDanRewardPanel, RewardCardsPanel, myClickToCloseText, myClickToCloseBtn, myRewardParent,
            myStartAnimationDuration, myBallInterval, myBallShowItemTime, myBallDestroyTime, myBallExit, myQualities,
            myBallSprites, myQuality, myItemSound, Optional, myOkBtn, myEffectParent)

 private:
  Routine Show();
  Routine RollBallAndShowItem(Ref<ChestRewardData> d, Weak<Node> itemParent);
  void ShowItem(const ChestRewardData& data, Node& itemParent);

  Weak<Node> myOkBtn, myClickToCloseText, myClickToCloseBtn, myRewardParent, myEffectParent, myBallExit;
  float myStartAnimationDuration = 0, myBallInterval = 0, myBallShowItemTime = 0, myBallDestroyTime = 0;
  List<CollectionQuality> myQualities, myQuality;  // those that have a ball, and those that have a card
  List<Ref<Sprite>> myBallSprites;
  Weak<UISound> myItemSound;
};
