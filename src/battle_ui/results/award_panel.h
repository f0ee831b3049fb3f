#pragma once
// What a match has earned the player, told step by step.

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

// From a result screen to the lobby; a match that the session still holds is left first.
void LeaveResultScreen();

class AwardMoneyItem : public Component {
 public:
  void Init(KeyReason reason, int32_t val, const Text& icon);
  void Init(const Text& what, int32_t val, const Text& icon);
  COMPONENT(AwardMoneyItem, Component, myMoneyText, myIcon, myReasonText)

 private:
  Weak<Label> myMoneyText, myReasonText;
  Weak<Picture> myIcon;
};

// The sum of the keys. Its animation moves Value and then CarnivalValue from 0 to 1, which count in the bonuses.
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
  float Value = 0, CarnivalValue = 0, myValue = 0, myCarnivalValue = 0;
  int32_t myNormalKey = 0, myPoolKey = 0, myCarnivalKey = 0;
  bool mySoundPlay = false;
};

class AwardItem : public Component {
 public:
  void Init(PlayerItemType type, int32_t amount);
  COMPONENT(AwardItem, Component, TypeImage, AmountText)

 private:
  Weak<Picture> TypeImage;
  Weak<Label> AmountText;
};

struct GameScoreSprite {
  ::GameType GameType{};
  Ref<::Sprite> Sprite;
  DESCRIBE(GameScoreSprite, GameType, Sprite)
};

// It plays once, as soon as it is filled and shown; all delays count from then. Its last step is the way out.
class AwardPanel : public Component {
 public:
  void Created() override;
  void Enabled() override;
  void Init(const RewardList& list, const KeyReasons& moneyReason);
  void Play();
  static Text Int2String(int32_t value);  // with a plus from 1 on
  COMPONENT(AwardPanel, Component, myNameText, myExpObj, myExpDelay, myExpSlider, myAwardExpText, myLevelText,
            myExpFillDelay, myExpFillTime, myExpSound, myExpEffect, myExpEffectDelay, myMoneyStartTime, myMoneyInterval,
            myMoneySlot, myMoneyPrefab, myMoneyTotalInterval, myMoneyTotalObj, myNoRewardObj, myMedals, myMedalDelays,
            myMedalEffects, myMedalEffectDelays, myMedalSound, myCloseBtn, myCloseBtnDelay, myDataBtn, myScoreParent,
            myGameScoreText, myScoreImage, myGameScoreSprits, Optional, myFreeSize)

 private:
  int32_t AmountOf(PlayerItemType type) const;
  void ShowExp(int32_t exp);
  void ShowGameScore();
  void PlayMedals();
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
  List<GameScoreSprite> myGameScoreSprits;
  Weak<FreeSizeBase> myFreeSize;

  Map<int32_t, int32_t> myDict;  // amounts by collection id
  KeyReasons myKeyReason;
  int32_t PreExp = 0, PostExp = 0;
  bool myInited = false, myPlayed = false;
};

// The player's rank before and after a penalty.
class PunishPanel : public Component {
 public:
  void Init();
  COMPONENT(PunishPanel, Component, myRankPre, myRankCur, myPreRankStar, myCurRankStar)

 private:
  Weak<RankSetter> myRankPre, myRankCur;
  Weak<RankStar> myPreRankStar, myCurRankStar;
};
