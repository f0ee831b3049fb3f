#pragma once
// The screen of the battle royale.

#include "battle/modes/screens/mode_parts.h"

class Button;

class ChijiUI : public SurvivalUI {
 public:
  static constexpr int32_t WAIT_RESCUE_TIME = 30;  // seconds that a dead player waits for his team before he may leave
  Event<> OnCountStart;
  bool myCountDownStart = false;  // from then on the next safe circle is told

  void Created() override;
  void Init() override;
  virtual void DoInit();  // once the mini-map is there
  void EachFrame() override;
  void HandleOnGameComplete(int32_t winFaction) override;
  COMPONENT(ChijiUI, SurvivalUI, mySafeCount, mySafeCountText, myCountDelay, myPosionUIPrefab, mySafeUIPrefab,
            mySafeLineUIPrefab, myExitBtn)

 private:
  int32_t FactionsLeft() const;
  void CharacterDieHandler(MyCharacter* character, MyGameObject* killer) override;
  void CharacterReliveHandler(MyCharacter* character) override;
  void HandleOnFactionEnd(int32_t faction);
  void HandleOnGamePlayerLeave(const Ref<GamePlayerInfo>& player);
  Routine StartShowExitBtn(int64_t deathTime);
  void StopShowExitBtn();
  void OnExitBtnClick();
  void LeaveEarly();

  Weak<Node> mySafeCount, myPosionUIPrefab, mySafeUIPrefab, mySafeLineUIPrefab;
  Weak<Label> mySafeCountText;
  float myCountDelay = 30;
  Weak<Button> myExitBtn;
  Ref<GameChiji> myGame;
  RoutineSlot ieWS;
};
