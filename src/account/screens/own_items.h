#pragma once
// What the player owns, in counters that follow his record. "Bundles/Prefabs/UI/Common/Currencies" is a bar of them.

#include <optional>

#include "core/containers.h"
#include "core/vector.h"
#include "protocol/enums.h"
#include "ui/player_ui_base.h"

class Animator;
class AttractEffect;
class Label;
class Picture;
struct Player;

class MePlayerItemUI : public PlayerUIBase {
 public:
  PlayerItemType myType = PlayerItemType::Money;
  static Weak<MePlayerItemUI> GetInstance(PlayerItemType type);  // the one shown last; may be none
  // Shows what would be left after a cost, until the real amount changes or the preview ends.
  void TempChangeValue(int32_t value, DCSourceOperate sourceOper);
  // Takes back a gain that it has just shown, until the preview ends: the player is yet to see what brings it.
  void TempHideGain(int32_t gain);
  void TempChangeEnd();
  void Test();
  MESSAGES(Test)

  void Enabled() override;
  void Disabled() override;
  COMPONENT(MePlayerItemUI, PlayerUIBase, myImage, myMoneyText, myChangeText, myChangeTextAddColor,
            myChangeTextMinusColor, myType, myAttract, mySources, myAnimator, myAddAnim, Optional, myIconEffect)

 private:
  // How a change from one source is shown; those of others show at once.
  struct Source {
    DCSourceOperate mySourceOperate{};
    float myDelay = 0, myAttractCountPerVal = 0;  // seconds; icons that fly for each unit
    Text myFlySourceTag, myFlyTargetTag;
    bool myPlayChangeEffect = true;
    DESCRIBE(Source, mySourceOperate, myDelay, myAttractCountPerVal, myFlySourceTag, myFlyTargetTag, myPlayChangeEffect)
  };
  void HandlePlayerUpdate() override;
  void MainPlayer_OnPlayerItemUpdate(Player& player, PlayerItemType type, DCSourceOperate sourceOperate, int32_t delta);
  void DoChangeValue(int32_t value, DCSourceOperate sourceOperate);
  Source SourceOf(DCSourceOperate sourceOperate) const;
  void Show(int32_t value);
  void PlayChangeEffect(int32_t add, const Source& source);
  void Fly(int icons, const Source& source);
  void MyAttract_OnArrived();

  Weak<Picture> myImage;
  Weak<Label> myMoneyText, myChangeText;
  Color myChangeTextAddColor, myChangeTextMinusColor;
  Weak<AttractEffect> myAttract;
  Weak<Node> myIconEffect;
  List<Source> mySources;
  Weak<Animator> myAnimator;
  Text myAddAnim;
  int32_t myShownAmount = 0;
  std::optional<DCSourceOperate> myTmp;  // the source of a preview
};

// The credit score in its three bands: the player's own, or one that is handed in.
class CreditScorePanel : public Component {
 public:
  void Init(int32_t score);
  void Enabled() override;
  COMPONENT(CreditScorePanel, Component, myScoreTexts, myHighScoreObjs, myNormalScoreObjs, myLowScoreObjs,
            myRewardTextKey, myRewardText, myBanTextKey, myBanText, myWarnTextKey, myWarnText)

 private:
  void OnPlayerUpdate();
  void RefreshUI(int32_t score);
  Routine CountDownBanTime();
  List<Weak<Label>> myScoreTexts;
  List<Weak<Node>> myHighScoreObjs, myNormalScoreObjs, myLowScoreObjs;
  Text myRewardTextKey, myBanTextKey, myWarnTextKey;
  Weak<Label> myRewardText, myBanText, myWarnText;
  bool myOutsideScore = false;
};
