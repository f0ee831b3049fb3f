#pragma once
// The window of a boss, from which a team for it is founded.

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
  void Init(const Ref<GameCompleteData>& data);  // after a challenge: its boss, and the roll over it
  void SwitchBoss(Ptr<const BossInfo> info);     // none for a level that it doesn't have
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
  int32_t myBaseId = 0;
  bool myInfoInited = false;
};
