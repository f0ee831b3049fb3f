#pragma once
// The match objects of the modes that have rules of their own on the client. Each stands only in its mode's scenes.
// "Posion" means the poison. Templates and scripts know the names with it.

#include "battle/match/follow_camera.h"
#include "battle/match/my_game.h"
#include "battle/triggers/effect_handle.h"
#include "model/game_modes.h"

class Animator;
class FixtureFactionObject;
class Weapon;

// Shows the safe band, which narrows in each round.
class MyGameTeamArena : public MyGame {
 public:
  // Size of the safe band `time` seconds after the round's start. `started` becomes true once the band narrows.
  Vector2 CalcPosionSize(float time, bool& started) const;
  void EachFrame() override;
  COMPONENT(MyGameTeamArena, MyGame, myPosionStart, myPosionEnd, myPosionAll)

 private:
  void InitImpl() override;
  void ShowPoison(bool edges, bool all);
  Weak<Node> myPosionStart, myPosionEnd, myPosionAll;
};

// Marks the side that has enough gems to win: its characters and its things on the field.
class MyGameTeamMine : public MyGame {
 public:
  COMPONENT(MyGameTeamMine, MyGame, myCompleteEffectTrigger)

 private:
  void InitImpl() override;
  void Game_OnMineCompleteUpdate(int32_t faction);
  void ShowComplete(const Character& character);  // plays the effect if the character's side is about to win
  Weak<Node> myCompleteEffectTrigger;
  List<Weak<FixtureFactionObject>> myFixtures;
  int32_t myPreCompleteFaction = -1;  // has enough gems; -1: no side has
  EffectHandle myPreCompleteEffectList;
};

// The ball mode: marks the ball, and shows goals, cheering spectators and the way to the rival's gate.
class MyGameBall : public MyGame {
 public:
  bool MiniMapCanShow(const Character&) const override { return true; }
  void Started() override;
  void EachFrame() override;
  void Destroyed() override;
  COMPONENT(MyGameBall, MyGame, myBallPrefab, myCelebrateCamera2, myAttackArrowPrefab, myBallGoalTrigger,
            myWinScreenAnimPrefab, myGameStartTrigger, myGoalTrigger, myOwnGoalTrigger, myEnterFootballTrigger, myBgm1,
            myBgm2, Optional, myGateGoalAnimation, myHideWhenEnterGame, myMonsterGroup)

 private:
  void InitImpl() override;
  Routine PlayBGM();
  void AddBall(const Ref<GameEntity>& entity);
  Routine MarkBall(Ref<GameEntity> entity);
  void RemoveBall(int32_t entityId);
  bool IsBall(const Ref<GameEntity>& entity) const;
  void OnWindowClosed(Node& window);
  void OnStartMatch(int32_t relativeStartTime);
  void OnGoal(int32_t characterId, int32_t cheerActionId, int32_t winner);
  void OnMatchEnd(int32_t winner);
  void OnDefenceSuccess(int32_t characterId);
  void LetFansCheer();
  void ShowWinScreenAim();
  void HideEntrance();

  Weak<Node> myBallPrefab, myAttackArrowPrefab, myWinScreenAnimPrefab, myBgm1, myBgm2;  // myBallPrefab marks the ball
  Weak<Node> myBallGoalTrigger, myGameStartTrigger, myGoalTrigger, myOwnGoalTrigger, myEnterFootballTrigger;
  List<CameraSetting> myCelebrateCamera2;  // one for each faction that can score
  List<Weak<Animator>> myGateGoalAnimation;
  List<Weak<Node>> myHideWhenEnterGame;
  List<Weak<Node>> myMonsterGroup;  // the spectators, by quarter of the field
  Weak<Weapon> myBall;
  bool myHasChosen = false;  // the player has chosen his hero before the match
  float myUsualShadows = 0;  // distance of shadows outside of this mode, which returns at the end
};

// The bomb mode, in which attackers and defenders see the field with different cameras.
class MyGameC4 : public MyGame {
 public:
  void UpdateCamera();  // takes the camera of the player's role
  COMPONENT(MyGameC4, MyGame, myCTCameraSetting, myTCameraSetting)

 private:
  void InitImpl() override;
  CameraSetting myCTCameraSetting, myTCameraSetting;
};

// Shows the circle within which there is no poison.
class MyGameChiji : public MyGame {
 public:
  float Radius = 0;
  Vector3 Center;
  Weak<Node> myPosionObj;
  Event<> OnStepUpdate;
  static bool IsDecided();  // Somebody has won, so the poison stands still. A player who is out early still looks on.
  int32_t CalcExpMaxExp() const;
  bool IsBoss(const Character& character) const override;
  void EachFrame() override;
  COMPONENT(MyGameChiji, MyGame, myBossLevel, myPosionObj, myEndObj)

 protected:
  void InitImpl() override;

 private:
  void UpdatePosionObj();
  int32_t myBossLevel = 10;
  Weak<Node> myEndObj;
  bool myEnd = false;
  List<int32_t> myShownLeaders;  // the entities whom the mini-map marks as the strongest
};

// The battle royale in which the dead come back at first, and players are ranked by their score.
class MyGameChijiRelive : public MyGameChiji {
 public:
  bool IsBoss(const Character& character) const override;
  int32_t GetRank(const Character& character) const override;
  COMPONENT(MyGameChijiRelive, MyGameChiji)

 private:
  void InitImpl() override;
  void RankPlayers();
  List<int32_t> myPlayerList;  // player ids, the best score first
};

// This mode and the next one keep the assets of all chosen characters loaded.
class MyGameSoloInTurn : public MyGame {
 public:
  bool ShouldCharacterUnload(int32_t classId) const override;
  COMPONENT(MyGameSoloInTurn, MyGame)

 private:
  void InitImpl() override;
  void Instance_OnGamePlayerAdd(const Ref<GamePlayerInfo>& player);
  void Instance_OnSelectCharacterStart(const Ref<GamePlayerInfo>& player);
  void Instance_OnSelectCharacterEnd(const Ref<GamePlayerInfo>& player);
  Map<int32_t, List<int32_t>>& LineUps() const;
  // The line-ups that players had before they began to choose anew, by player id.
  Map<int32_t, List<int32_t>> PreSelectCharacterIds;
};

class MyGameGuildInTurn : public MyGame {
 public:
  bool MiniMapCanShow(const Character& character) const override;
  bool ShouldCharacterUnload(int32_t classId) const override;
  Weak<Node> myStartPos0, myStartPos1;  // where the fighters of each side enter
  COMPONENT(MyGameGuildInTurn, MyGame, myWaitUI, myStartPos0, myStartPos1)

 private:
  void InitImpl() override;
  void CheckShouldLeave() override;
  void OnSelectCharacterEnd(const Ref<GamePlayerInfo>& player);
  Text myWaitUI;
  Map<int32_t, int32_t> SelectCharacters;  // chosen characters: class id by player id
};

class MyGameBoss : public MyGame {
 public:
  COMPONENT(MyGameBoss, MyGame, Optional, myBossSpawnerRoot)

 private:
  Weak<Node> myBossSpawnerRoot;
};
