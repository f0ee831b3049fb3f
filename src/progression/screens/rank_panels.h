#pragma once
// The player's rank: where he stands, how that has moved, and what it earns him.

#include "engine/node.h"
#include "progression/rank_rewards.h"
#include "ui/controls/single_request.h"
#include "ui/refresh_time.h"

class Button;
class GridGroup;
class Label;
class RankSetter;
class ScrollView;
class Slider;
class WidgetSound;
enum class OrderedPopupPriority : int32_t;

// The stars of a rank in a layout with a place for each of them.
class RankStarComplex : public Component {
 public:
  void Init(int32_t rank, int32_t allScore);
  COMPONENT(RankStarComplex, Component, myStarParent5, myStarSlots5, myStarParent4, myStarSlots4, myStarParent3,
            myStarSlots3, myStarPrefab, myStarCountText, myHugeStar, myMaxStar)

 private:
  Weak<Node> myStarParent5, myStarParent4, myStarParent3, myStarPrefab, myHugeStar;
  List<Weak<Node>> myStarSlots5, myStarSlots4, myStarSlots3;
  Weak<Label> myStarCountText;
  int32_t myMaxStar = 5;
};

// Shows how the player's stars and rank change, from the old standing to the new one. If both are the same, he would
// have lost a star, but a card has saved it.
class RankChangePanel : public Component {
 public:
  static void PopupIfChanged(int32_t preScore, int32_t curScore, int32_t preRank, int32_t curRank,
                             OrderedPopupPriority priority);
  static void PopupOnProtectScoreCardUsed(int32_t preScore, int32_t curScore, int32_t preRank, int32_t curRank,
                                          OrderedPopupPriority priority);
  void Init(int32_t preRank, int32_t curRank, int32_t preScore, int32_t curScore);
  void HandleOnClose();

  void OnClose();
  MESSAGES(OnClose)
  void Created() override;
  void Enabled() override;
  COMPONENT(RankChangePanel, Component, RankEffectDelay, RankImgChangeDelay, RankDownImgChangeDelay,
            myShowCloseBtnDelay, myUpSoundDelay, myDownSoundDelay, myScoreUpSoundDelay, myScoreDownSoundDelay,
            myStarAppearEffectDelay, myStarAppearDelay, myStarDisappearEffectDelay, myStarDisappearDelay,
            myRankUpStarDisappearEffectDelay, myRankUpStarDisappearDelay, myRankDownStarAppearEffectDelay,
            myRankDownStarAppearDelay, myBadge, RankUp, EffectSlot, Title, myUpSound, myDownSound, myScoreUpSound,
            myScoreDownSound, myStarsRoot, myStars, myStarBgs, myBigStar, myBigStarCount, myStarAppearEffectPrefab,
            myStarDisappearEffectPrefab, myRankUpStarDisappearEffectPrefab, myRankDownStarAppearEffectPrefab,
            myCloseBtn, myCloseText, myProtectObj, myHalo)

 private:
  void PlayEffects();
  void UpdateStarBg(int32_t rank);
  void ShowStars(int32_t before, int32_t after);
  void SetBigStar(bool lit, int32_t count);
  Routine ChangeEmblem();
  // `count` is the number of stars in the new rank.
  Routine GainStar(int32_t count);
  Routine LoseStar(int32_t count);
  Routine DropSurplusStars(int32_t count);
  Routine FillStars(int32_t count);
  Routine Sound(Weak<WidgetSound> sound, float delay);
  Routine AllowClose();

  float RankEffectDelay = 0.5f, RankImgChangeDelay = 0.2f, RankDownImgChangeDelay = 0.5f, myShowCloseBtnDelay = 3;
  float myUpSoundDelay = 0.5f, myDownSoundDelay = 0.5f, myScoreUpSoundDelay = 0.7f, myScoreDownSoundDelay = 0.7f;
  // In each pair, the first is the time until the effect begins, the second the time from there until the stars change.
  float myStarAppearEffectDelay = 0.7f, myStarAppearDelay = 0.2f;
  float myStarDisappearEffectDelay = 0.7f, myStarDisappearDelay = 0.2f;
  float myRankUpStarDisappearEffectDelay = 0.5f, myRankUpStarDisappearDelay = 0.2f;
  float myRankDownStarAppearEffectDelay = 1, myRankDownStarAppearDelay = 0.2f;
  Weak<RankSetter> myBadge;
  List<Weak<Node>> RankUp;  // the effect of each grade; higher grades have the last one
  List<Weak<Node>> myStars, myStarBgs;
  Weak<Node> EffectSlot, myStarsRoot, myBigStar, myCloseText, myProtectObj, myEffect;
  Weak<Node> myHalo;  // the light behind the badge, unless something is lost
  Weak<Node> myStarAppearEffectPrefab, myStarDisappearEffectPrefab, myRankUpStarDisappearEffectPrefab,
      myRankDownStarAppearEffectPrefab;
  Weak<Label> Title, myBigStarCount;
  Weak<WidgetSound> myUpSound, myDownSound, myScoreUpSound, myScoreDownSound;
  Weak<Button> myCloseBtn;
  bool myInited = false;
  int32_t PreRank = 0, CurRank = 0, PreScore = 0, CurScore = 0;
};

class RankAwardPillar : public Component {
 public:
  void Init(int32_t rank);
  void UpdateUI();
  COMPONENT(RankAwardPillar, Component, mySlot, myBadge, myRankText, myActiveObj, myNotActiveObj, myGotObj, myFirstObj)

 private:
  Weak<Node> mySlot, myActiveObj, myNotActiveObj, myGotObj, myFirstObj;
  Weak<RankSetter> myBadge;
  Weak<Label> myRankText;
  int32_t myRank = 0;
};

// A pillar for each rank that has a reward.
class RankAwardPanel : public Component {
 public:
  void Init();
  static bool IsFirrstRankReward(int32_t rank);
  // Brings a cell of a row into the middle of the view, as far as the ends allow.
  static void ScrollToCell(ScrollView& scroll, GridGroup& row, int cell);
  COMPONENT(RankAwardPanel, Component, myScroll, mySlot, mySlider, myPillarSmallPrefab, myPillarBigPrefab)

 private:
  Weak<ScrollView> myScroll;
  Weak<GridGroup> mySlot;
  Weak<Slider> mySlider;
  Weak<Node> myPillarSmallPrefab, myPillarBigPrefab;  // the big one begins a grade
  Map<int32_t, Weak<RankAwardPillar>> myRankAwardPillars;
};

class RankingPanel : public Component {
 public:
  void UpdateSeasonAward();
  void UpdateRankAward();

  void Created() override;
  void Enabled() override;
  COMPONENT(RankingPanel, Component, mySeasonTimeText, myRankSetter, myRankStar, myRankAwardBtn, myRankAwardRankText,
            myRankAwardParent, myHasAwardObj, myRankAwardItemSlot, myFirstAwardObj, mySeasonAwardBtn,
            mySeasonAwardRankText, mySeasonAwardItemSlot, Optional, myNoAwardObj)

 private:
  void ShowTimeLeft();
  void HandleOnRankAwardClick();
  void HandleOnSeasonAwardClick();

  Weak<Label> mySeasonTimeText, myRankAwardRankText, mySeasonAwardRankText;
  Weak<RankSetter> myRankSetter;
  Weak<RankStarComplex> myRankStar;
  Weak<Button> myRankAwardBtn, mySeasonAwardBtn;
  Weak<Node> myRankAwardParent, myHasAwardObj, myNoAwardObj, myRankAwardItemSlot, myFirstAwardObj,
      mySeasonAwardItemSlot;
  SingleRequest myRequest;
  RefreshTime myNextDay;
};
