#pragma once
// The lobby's chests, which keys and medals open.

#include "battle/triggers/effect_handle.h"
#include "engine/world.h"
#include "ui/controls/single_request.h"
#include "ui/player_ui_base.h"

class Animator;
class IButton;
class MemoObj;
class ParticleProgress;

// Follows the player's counters.
class ChestWidget : public PlayerUIBase {
 public:
  COMPONENT(ChestWidget, PlayerUIBase)

 protected:
  virtual bool Watches(PlayerItemType type) const;  // medals and chests
  virtual void UpdateStatus() {}
  virtual void ItemChanged() { UpdateStatus(); }
  void HandlePlayerUpdate() override;
};

// Disabled, filling or ready. The medals of a match fly into it one by one.
class PlayerChestModel : public SceneInstance<PlayerChestModel, ChestWidget> {
 public:
  static constexpr auto REPEAT_ANIM_POSTFIX = " 0";
  Weak<IButton> myOpenBtn;

  void Refresh(int32_t medal);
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
  Routine DoPlay(int32_t preMedal, int32_t medal);
  Routine DelayRefreshUI(int32_t medal, int index);

  Weak<MemoObj> myMemoObj;
  Text myClickAnim, myIdleAnim, myIdleFullAnim, myMedalChangeAnim, myOpenParam;
  Weak<Node> myShowOpen, myShowProgress, myShowDisable, myMedalSource, myMedalTarget, myMedalChangeEffect, myEffectSlot;
  Weak<ParticleProgress> myProgress;
  Weak<Animator> myAnimator;
  Weak<IButton> myDisableBtn, myProgressBtn;
  List<Weak<Node>> myMedalEffectTriggers, myMedalProgressEffect;
  List<int32_t> myMedalProgress;  // rising; with more medals than one of them, its effect shows
  float myChestMedalEffectDelay = 0, myMedalInterval = 0;

  EffectHandle myTriggerList;
  int myStage = -1;
  Weak<Node> myCurrentMedalProgressEffect;
  SingleRequest myRequest;
};
