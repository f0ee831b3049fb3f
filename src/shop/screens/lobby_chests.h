#pragma once
// The lobby's chests. The player opens one for keys and one for medals, both of which matches earn him. For the medal
// chest he also needs a chest of his own ("PlayerItemType::Chest"), of which he gets one each day.

#include "battle/triggers/effect_handle.h"
#include "engine/world.h"
#include "ui/controls/single_request.h"
#include "ui/player_ui_base.h"

class Animator;
class IButton;
class MemoObj;
class ParticleProgress;

// A base for what shows some of the player's counters.
class ChestWidget : public PlayerUIBase {
 public:
  COMPONENT(ChestWidget, PlayerUIBase)

 protected:
  virtual bool Watches(PlayerItemType type) const;  // whether it shows this counter; here medals and chests
  virtual void UpdateStatus() {}                    // draws the counters
  virtual void ItemChanged() { UpdateStatus(); }    // A counter that it watches has changed.
  void HandlePlayerUpdate() override;
};

// The medal chest as a thing in the lobby. It is switched off (the player has no chest), filling, or ready to be
// opened. When he comes from a match, the medals that it has earned him fly into the chest one by one.
class PlayerChestModel : public SceneInstance<PlayerChestModel, ChestWidget> {
 public:
  // An animation that is already playing starts anew by its twin, whose name has this at its end.
  static constexpr auto REPEAT_ANIM_POSTFIX = " 0";
  Weak<IButton> myOpenBtn;

  void Refresh(int32_t medal);  // shows the chest with so many medals
  void PlayAnimation(const Text& animName, int layer = 0);
  void StopPlay();

  void Created() override;
  void Started() override;
  COMPONENT(PlayerChestModel, ChestWidget, myClickAnim, myIdleAnim, myIdleFullAnim, myMedalChangeAnim, myOpenParam,
            myShowOpen, myShowProgress, myShowDisable, myProgress, myAnimator, myOpenBtn, myDisableBtn, myProgressBtn,
            myMedalEffectTriggers, myMedalSource, myMedalTarget, myChestMedalEffectDelay, myMedalInterval,
            myMedalChangeEffect, myEffectSlot, myMedalProgress, myMedalProgressEffect, Optional, myMemoObj)

 private:
  void UpdateStatus() override;
  void ItemChanged() override {
    StopPlay();
    UpdateStatus();
  }
  void HandleOnOpenClick();
  void HandleOnChestRewrad() { UpdateStatus(); }
  Routine DoPlay(int32_t preMedal, int32_t medal);   // lets the medals fly, from the first number up to the second
  Routine DelayRefreshUI(int32_t medal, int index);  // one of them: the flight's number `index`, from 0

  Weak<MemoObj> myMemoObj;
  Text myClickAnim, myIdleAnim, myIdleFullAnim, myMedalChangeAnim, myOpenParam;
  Weak<Node> myShowOpen, myShowProgress, myShowDisable, myMedalSource, myMedalTarget, myMedalChangeEffect, myEffectSlot;
  Weak<ParticleProgress> myProgress;
  Weak<Animator> myAnimator;
  Weak<IButton> myDisableBtn, myProgressBtn;
  List<Weak<Node>> myMedalEffectTriggers, myMedalProgressEffect;
  // Rising numbers of medals, each with its effect in myMedalProgressEffect. The effect of the highest number that the
  // player has passed is shown.
  List<int32_t> myMedalProgress;
  float myChestMedalEffectDelay = 0;  // seconds that a medal flies
  float myMedalInterval = 0;          // seconds between two medals

  EffectHandle myTriggerList;
  int myStage = -1;  // the shown effect's place in that list; -1 for none
  Weak<Node> myCurrentMedalProgressEffect;
  SingleRequest myRequest;
};
