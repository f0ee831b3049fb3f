#pragma once
// The window of a boss. From it the player founds a team against that boss.

#include "battle/modes/boss_manager.h"
#include "ui/player_ui_base.h"

class BossLevelSelector;
class Button;
class Label;
class Picture;
struct GameCompleteData;

class BossPanel : public PlayerUIBase {
 public:
  void Init(const BossInfo& info);
  // After a fight: shows its boss, and over it the window in which all roll dice for the prize.
  void Init(const Ref<GameCompleteData>& data);
  void SwitchBoss(Ptr<const BossInfo> info);  // null: the boss doesn't have the chosen level
  virtual void UpdateUI();

  void Created() override;
  void Enabled() override;
  void Started() override;
  COMPONENT(BossPanel, PlayerUIBase, myNameText, myIcon, myStartBtn, myStartText, myStartTextKey, myLevelSelector)

 private:
  using PlayerUIBase::Init;
  void HandlePlayerUpdate() override;
  void StartTeam();
  Weak<Label> myNameText, myStartText;
  Weak<Picture> myIcon;
  Weak<Button> myStartBtn;
  Text myStartTextKey;
  Weak<BossLevelSelector> myLevelSelector;
  Ptr<const BossInfo> myInfo;
  int32_t myBaseId = 0;  // the same for all levels of one boss
  bool myInfoInited = false;
};
