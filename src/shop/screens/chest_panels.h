#pragma once
// The windows in which the player sees what was in a chest. ChestRewardPanel shows one reward at each tap,
// ChestMultiRewardPanel waves of cards, and NiuDanRewardPanel the balls that roll out of the machine. Others don't open
// them, but call ChestRewardDialog::ShowChestOpenResult.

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

// What they share: the rewards, and a card for each.
class RewardCardsPanel : public Component {
 public:
  using Rewards = List<Ref<ChestRewardData>>;

  void Disabled() override;
  COMPONENT(RewardCardsPanel, Component, myTypeList, myDefItemPrefab, myOpenSound, Optional, myItemPrefabs)

 protected:
  Node* MakeCard(const ChestRewardData& reward, Node& slot);  // null, and logged, when its type has no template
  void RemoveCards();

  Rewards myRewardList;
  List<Weak<Node>> myObjs;  // the cards and effects that are on the screen
  Weak<UISound> myOpenSound;

 private:
  List<CollectionType> myTypeList;  // types of items whose cards have templates of their own, and these templates
  List<Weak<Node>> myItemPrefabs;
  Weak<Node> myDefItemPrefab;  // the card's template for all other types
};

// A chest that the first tap opens; the next ones show what was in it, and the last one closes the window.
class ChestOpeningPanel : public RewardCardsPanel {
 public:
  void Created() override;
  void Enabled() override;
  void Disabled() override;
  COMPONENT(ChestOpeningPanel, RewardCardsPanel, myBtn, myOpenAnim, myOpenTime, myChestOpenAnims, myChestOpenAnimLayers,
            myChestSlot, mySlot)

 protected:
  void Begin(int32_t chestId);               // brings the chest; myRewardList must be filled
  virtual void OnChestReady() {}             // The chest stands there and waits for the first tap.
  virtual void OpenChest(bool multi);        // `multi`: there are several chests, and they open faster
  virtual Routine ShowNext() { co_return; }  // shows the next rewards; ends when the player may tap again

  int32_t myNextReward = 0;  // its index in myRewardList; rises when the player has seen the reward
  Weak<Node> mySlot;
  Weak<Button> myBtn;

 private:
  Routine BringChest(Text model);
  Routine Advance();
  void Tapped();

  int32_t myChestId = 0;
  Text myOpenAnim;
  float myOpenTime = 0;         // seconds until the first reward comes out
  List<Text> myChestOpenAnims;  // animations, and their layers, for a chest without a ChestRewardModel
  List<int32_t> myChestOpenAnimLayers;
  Weak<ModelView> myChestSlot;
  Weak<Node> myChest;
};

class ChestRewardPanel : public ChestOpeningPanel {
 public:
  void Init(int32_t chestId, const Rewards& rewardList);
  // The order in which they are shown: by chance, but the first stays first and the second comes last.
  static Rewards Shuffled(const Rewards& rewardList);
  COMPONENT(ChestRewardPanel, ChestOpeningPanel, myShowItemDelay, myShowTime, myShowItemEffect, myShowItemEffectDelay,
            myShowItemSound, myQualityList, myEffectPrefabs, myEffectSlot, myMoney, Optional, myViewer)

 private:
  Routine ShowNext() override;
  void ShowCard(const ChestRewardData& reward);

  // Seconds from the tap until a reward is seen, and until the next tap counts. The first value is for the first reward
  // and so on; the last one is for all further ones.
  List<float> myShowItemDelay, myShowTime;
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
  void Init(int32_t chestId, const Rewards& rewardList, int32_t chestCount);
  // The order in which they are shown: by chance, but currencies keep their places.
  static Rewards Shuffled(const Rewards& rewardList);
  COMPONENT(ChestMultiRewardPanel, ChestOpeningPanel, myChestCountText, myChestCountObj, myItemSource, myPosSlot,
            myItemTrackName, myRandom, myQuality, myQualityItemEffectTrigger, myItemSound, myShowCountOnce,
            myShowItemDelay, myShowItemInterval, Optional, myQualityFlyTrigger)

 private:
  void OnChestReady() override;
  void OpenChest(bool) override;
  Routine ShowNext() override;
  // Lets a reward fly out of the chest to the place of its card. `quality` is its index in myQuality.
  void Fly(int quality, int cardIndex);
  Routine Reveal(Weak<ChestMultiRewardItem> card, float delay);  // turns a card over after so many seconds

  Weak<Label> myChestCountText;
  Weak<Node> myChestCountObj;
  Weak<Node> myItemSource;     // from where the rewards fly
  Weak<Node> myPosSlot;        // Its children are put where the cards will lie, as the targets of the flight.
  List<Text> myItemTrackName;  // the paths on which they fly
  bool myRandom = true;        // Each reward takes any path. Otherwise the first card takes the first one, and so on.
  List<CollectionQuality> myQuality;
  // For each of myQuality: what carries a reward to its card, and the effect on that.
  List<Weak<Node>> myQualityItemEffectTrigger, myQualityFlyTrigger;
  Weak<UISound> myItemSound;
  int32_t myShowCountOnce = 10;  // the most cards in a wave
  int32_t myChestCount = 0;
  float myShowItemDelay = 0.5f;     // seconds that the rewards fly
  float myShowItemInterval = 0.5f;  // seconds from one card that is turned over to the next
};

class NiuDanRewardPanel : public RewardCardsPanel {
 public:
  void Init(int32_t chestId, const Rewards& rewardList);
  void OnClose();
  MESSAGES(OnClose)

  void Enabled() override;
  void Disabled() override;
  COMPONENT(NiuDanRewardPanel, RewardCardsPanel, myClickToCloseText, myClickToCloseBtn, myRewardParent,
            myStartAnimationDuration, myBallInterval, myBallShowItemTime, myBallDestroyTime, myBallExit, myQualities,
            myBallSprites, myQuality, myItemSound, Optional, myOkBtn, myEffectParent, myShines)

 private:
  void Begin();                  // to show the rewards
  void LetClose(bool canClose);  // whether a tap or the Escape key closes the window
  Routine Show();
  Routine RollBallAndShowItem(Ref<ChestRewardData> reward, Weak<Node> itemParent);
  void ShowItem(const ChestRewardData& data, Node& itemParent);

  Weak<Node> myOkBtn, myClickToCloseText, myClickToCloseBtn, myRewardParent, myEffectParent, myBallExit;
  // In seconds: until the first ball comes, and from one to the next; how long a ball rolls before its reward is shown,
  // and how long it stays after that.
  float myStartAnimationDuration = 0, myBallInterval = 0, myBallShowItemTime = 0, myBallDestroyTime = 0;
  List<CollectionQuality> myQualities;  // the qualities of myBallSprites
  List<CollectionQuality> myQuality;    // the qualities for which there is a card
  List<Weak<Node>> myShines;            // the light behind a single reward, one for each of myQuality
  List<Ref<Sprite>> myBallSprites;
  Weak<UISound> myItemSound;
};
