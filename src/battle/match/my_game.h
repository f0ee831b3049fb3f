#pragma once
// The match in its scene. It applies the session's match when the scene starts, and keeps the characters of players
// and robots by side. Modes with rules of their own carry a variant of it (mode_games.h).

#include "engine/world.h"
#include "model/match_types.h"

class MiniMapInfo;
class UISound;
struct CharacterEntity;
struct Game;
struct GameEntity;

class MyGame : public SceneInstance<MyGame> {
 public:
  using Character = Ref<CharacterEntity>;

  bool myInited = false;  // the match has been applied: its objects stand in the scene
  MulAction<> OnInit;

  List<Character> myCharacters = Empty;  // in the order in which they joined
  List<Character> myFriendCharacters = Empty, myEnemyCharacters = Empty;
  MulAction<const Character&> OnCharacterAppear, OnCharacterDisappear;
  MulAction<const Character&> OnFriendAppear, OnFriendDisappear, OnEnemyAppear, OnEnemyDisappear;

  // ---- what the scene asks of the HUD, the grass and the terrain
  Weak<MiniMapInfo> myMiniMapInfo;
  bool ShowMonsterName = false, ShowLevel = false, ShowTargetPanel = true;
  bool UseSeparateEnemyColor = false, UseSeparateEnemyEffect = false, UseSeparateEnemyGrassColor = false;
  bool UseLocalVisualField = false;  // terrain has its objects only within the camera's view

  virtual bool MiniMapCanShow(const Character& character) const;
  virtual bool IsBoss(const Character& character) const;
  // The character's place among all players, from 0. Below 0: the mode has no ranks.
  virtual int32_t GetRank(const Character& character) const;
  virtual bool ShouldCharacterUnload(int32_t classId) const;
  bool AllFriendDie() const;

  // What the player's hero does. Who does nothing for too long is warned.
  void PlayerBehaviourRecord(int32_t playerId, RecordPlayerBehaviour behaviour);
  void DoOnWaitEnd();
  // Marks where the server has the characters, by entity id. Who isn't listed any more loses his marker.
  void UpdateDebugCharacterPos(const Map<int32_t, Vector3>& posDict, const Map<int32_t, Quaternion>& rotDict);

  void Created() override;
  void Started() override;
  COMPONENT(MyGame, Component, ShowMonsterName, ShowLevel, ShowTargetPanel, UseSeparateEnemyColor,
            UseSeparateEnemyEffect, UseSeparateEnemyGrassColor, UseLocalVisualField, myWaitEndSound, Optional,
            myMiniMapInfo, myGridTerrainObj, myDebugCharacterPrefab)

 protected:
  virtual void InitImpl() {}  // called when the match has been applied; the lists of characters are still empty
  virtual void CheckShouldLeave();
  // If only one side is left before the start, the match won't take place. The player reads this text, and is sent back
  // to the lobby.
  void LeaveIfUnopposed(const char* textKey);
  bool IsSeenByFriend(const Character& character) const;
  Ref<Game> myMatch;  // keeps the match as long as its objects, even if the session has given it up

 private:
  void InitGame();
  void CopyCameraSetting();
  void HandleAddEntity(const Ref<GameEntity>& entity);
  void HandleRemoveEntity(int32_t entityId);
  Routine NoOperateTickTime();
  void WithdrawNoOperateWarning();

  Weak<Node> myGridTerrainObj, myDebugCharacterPrefab;
  Weak<UISound> myWaitEndSound;
  Map<int32_t, Weak<Node>> myDebugCharacters;
  float myNoOperateTime = 0;
  Text myNoOperateWarning;  // the line that warns the player, until he does something; else empty
  RoutineSlot myOperateCoroutine;
};
