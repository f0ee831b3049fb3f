#pragma once
// The screen of the battle royale. Its other parts stand in the source file, and those of the player's team in
// royale_team.cpp.

#include "battle/modes/screens/mode_parts.h"

class Button;

class ChijiUI : public SurvivalUI {
 public:
  // Seconds that a dead player waits for his team to bring him back. Then he may leave.
  static constexpr int32_t WAIT_RESCUE_TIME = 30;
  Event<> OnCountStart;
  bool myCountDownStart = false;  // the first circle has been announced, so screen and mini-map show the next one

  void Created() override;
  void Init() override;
  virtual void DoInit();  // the second half of Init, once the mini-map is there
  void EachFrame() override;
  void HandleOnGameComplete(int32_t winFaction) override;
  COMPONENT(ChijiUI, SurvivalUI, mySafeCount, mySafeCountText, myCountDelay, myPosionUIPrefab, mySafeUIPrefab,
            mySafeLineUIPrefab, myExitBtn, myTarget)

 protected:
  void ShowTarget(std::string_view key);  // what the match is about, below the count of those who are left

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
  Weak<Label> mySafeCountText, myTarget;
  float myCountDelay = 30;  // seconds from the start to the announcement of the first circle
  Weak<Button> myExitBtn;
  Ref<GameChiji> myGame;
  RoutineSlot ieWS;  // shows the exit button once nobody can bring the dead player back any more
};
