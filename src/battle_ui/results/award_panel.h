#pragma once
// What a match has earned the player, shown step by step: experience, keys or other rewards, medals.

#include "core/containers.h"
#include "core/vector.h"
#include "engine/component.h"
#include "model/match_types.h"
#include "protocol/enums.h"

class Animator;
class Button;
class FreeSizeBase;
class Label;
class Picture;
class RankSetter;
class RankStar;
class Slider;
class WidgetSound;
struct ChestRewardData;
struct Sprite;

using RewardList = List<Ref<ChestRewardData>>;
using KeyReasons = Map<KeyReason, int32_t>;

// Leads from a result screen to the lobby. If the session still holds the match, it leaves that first.
void LeaveResultScreen();

// A line of the list: what the player gets something for, how much, and an icon.
class AwardMoneyItem : public Component {
 public:
  void Init(KeyReason reason, int32_t val, const Text& icon);  // an empty icon leaves that of the template
  void Init(const Text& what, int32_t val, const Text& icon);
  COMPONENT(AwardMoneyItem, Component, myMoneyText, myIcon, myReasonText)

 private:
  Weak<Label> myMoneyText, myReasonText;
  Weak<Picture> myIcon;
};

// The sum of the keys, which open chests. Beside those that the match itself gives, some come from the player's pool,
// which fills by the hour, and some from a carnival. The sum grows before the player's eyes: its animation moves Value
// from 0 to 1, which adds the keys from the pool, and then CarnivalValue, which adds those of the carnival.
class AwardTotalMoney : public Component {
 public:
  void Init(int32_t normalKey, int32_t poolKey, int32_t carnivalKey);
  void EachFrame() override;
  COMPONENT(AwardTotalMoney, Component, myPreColor, myPostColor, myMoneyText, myTimesObj, myTimesCountText,
            myTimesFullObj, myTimesEmptyObj, myMoneyTotalSound, myAnimator, myStatName, myCarnivalObj, myCarnivalText,
            Value, CarnivalValue)

 private:
  void ShowCount();
  Color myPreColor, myPostColor;
  Weak<Label> myMoneyText, myTimesCountText, myCarnivalText;
  Weak<Node> myTimesObj, myTimesFullObj, myTimesEmptyObj, myCarnivalObj;
  Weak<WidgetSound> myMoneyTotalSound;
  Weak<Animator> myAnimator;
  Text myStatName;
  float Value = 0, CarnivalValue = 0;      // written by the animation
  float myValue = 0, myCarnivalValue = 0;  // those for which the label was filled last
  int32_t myNormalKey = 0, myPoolKey = 0, myCarnivalKey = 0;
  bool mySoundPlay = false;
};

// An icon and an amount of one of the player's currencies or counters.
class AwardItem : public Component {
 public:
  void Init(PlayerItemType type, int32_t amount);
  COMPONENT(AwardItem, Component, TypeImage, AmountText, Optional, ExpUnit)

 private:
  Weak<Picture> TypeImage;
  Weak<Label> AmountText;
  Weak<Node> ExpUnit;  // stands for experience in place of an icon
};

// The icon that stands for the score in the matches of one mode.
struct GameScoreSprite {
  ::GameType GameType{};
  Ref<::Sprite> Sprite;
  DESCRIBE(GameScoreSprite, GameType, Sprite)
};

// The panel itself. It plays once, as soon as it is both filled and shown; all its delays are seconds from then on. At
// last it shows the button that leads to the lobby.
class AwardPanel : public Component {
 public:
  void Created() override;
  void Enabled() override;
  void Init(const RewardList& list, const KeyReasons& moneyReason);
  void Play();
  static Text Int2String(int32_t value);  // "+5", "0", "-5"
  COMPONENT(AwardPanel, Component, myNameText, myExpObj, myExpDelay, myExpSlider, myAwardExpText, myLevelText,
            myExpFillDelay, myExpFillTime, myExpSound, myExpEffect, myExpEffectDelay, myMoneyStartTime, myMoneyInterval,
            myMoneySlot, myMoneyPrefab, myMoneyTotalInterval, myMoneyTotalObj, myNoRewardObj, myMedals, myMedalDelays,
            myMedalEffects, myMedalEffectDelays, myMedalSound, myCloseBtn, myCloseBtnDelay, myDataBtn, myScoreParent,
            myGameScoreText, myScoreImage, myGameScoreSprits, Optional, myFreeSize, myFigure)

 private:
  int32_t AmountOf(PlayerItemType type) const;  // in this reward; 0 for none
  void ShowExp(int32_t exp);
  void ShowGameScore();
  void ListRewards();
  void PlayMedals();
  void ShowRest();
  Routine FillExp();
  Routine ShowKeys();
  Routine ShowRewards();
  void HandleOnCloseClick();

  Weak<Label> myNameText, myAwardExpText, myLevelText, myGameScoreText;
  Weak<Node> myExpObj, myExpEffect, myMoneySlot, myMoneyPrefab, myMoneyTotalObj, myNoRewardObj, myDataBtn,
      myScoreParent;
  Weak<Slider> myExpSlider;
  float myExpDelay = 0, myExpFillDelay = 2, myExpFillTime = 1, myExpEffectDelay = 2;
  float myMoneyStartTime = 0, myMoneyInterval = 0, myMoneyTotalInterval = 0, myCloseBtnDelay = 0;
  Weak<WidgetSound> myExpSound, myMedalSound;
  List<Weak<Node>> myMedals, myMedalEffects;
  List<float> myMedalDelays, myMedalEffectDelays;
  Weak<Button> myCloseBtn;
  Weak<Picture> myScoreImage;
  Weak<Picture> myFigure;  // the player's hero
  List<GameScoreSprite> myGameScoreSprits;
  Weak<FreeSizeBase> myFreeSize;

  Map<int32_t, int32_t> myDict;     // the reward: amounts by collection id
  KeyReasons myKeyReason;           // for what the player has got how many keys
  int32_t PreExp = 0, PostExp = 0;  // the player's experience before and after the match
  bool myInited = false, myPlayed = false;
  bool myHasListedAll = false;  // The last line of the reward stands there.
};

// The player has lost stars for poor conduct: his rank and stars before that, and after it. Only scripts open this
// window, as the lobby tells of all lost stars by its RankChangePanel.
class PunishPanel : public Component {
 public:
  void Init(int32_t preRank, int32_t preScore, int32_t curRank, int32_t curScore);
  COMPONENT(PunishPanel, Component, myRankPre, myRankCur, myPreRankStar, myCurRankStar)

 private:
  Weak<RankSetter> myRankPre, myRankCur;
  Weak<RankStar> myPreRankStar, myCurRankStar;
};
