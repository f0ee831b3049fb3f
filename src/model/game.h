#pragma once
// The match as the game server keeps it: its clock, its entities by id, and what is counted of its players. On
// the client it is received, applied once its scene stands, and completed.

#include "core/event.h"
#include "model/game_entity.h"
#include "model/game_parts.h"
#include "model/game_player.h"
#include "model/match_types.h"
#include "protocol/enums.h"

struct CharacterCompleteInfo;
struct GameCompleteMsg;
struct GameGridTerrain;
struct GameInfo;
struct PlayerGameCompleteMsg;
class MatchScene;
class MyCharacter;
class SceneObject;

// Areas that have the same number in the navigation meshes of all maps, as bits of a mask of areas.
constexpr uint32_t kNeverWalkedArea = 1 << 3;  // Nobody can ever walk there, but the marks of shots go on over it.
constexpr uint32_t kPrepareArea = 1 << 4;      // Players await the start there. The match closes it to walks and shots.

struct MiniMapEntity : RefCounted {
  int32_t ClassId = 0, Id = 0;
  Vector3 Pos;
};

struct Game : MySerializable {
  int32_t _ClassID = 0;               // the kind of match: class id of its settings
  int32_t Id = 0;                     // id of the match; by it the client knows whether it is the one that puts it out
  int32_t RelativeWaitCountTime = 0;  // when the count-down to the start began; 0 while there is none
  bool Started = false;               // the match has started (after the wait phase)
  int64_t InitTime = 0;               // ms; all relative times of the match count from here
  int32_t RelativeStartTime = 0;      // ms after InitTime at which the match started
  Ref<GamePlayerDataHandler> PlayerDataHandler = New<GamePlayerDataHandler>();  // per-player statistics of the match
  Ref<FactionScore> FactionScoreRecorder = New<FactionScore>();                 // score of each side
  Ref<GameGridTerrain> GridTerrain;  // cells over the ground; null in matches without them
  Ref<::GameToyRecorder> GameToyRecorder = New<::GameToyRecorder>();  // when players last used their toys
  List<int32_t> WeaponLimitList = Empty;                              // class ids of this match's weapons
  Map<int32_t, Ref<MySerializable>> ReservedFields;
  // Kind of game list the match was entered from (Ranking 0, Joy 1, Private 2, Boss 3, Activity 4, Novice 5, Solo 6,
  // Guild 7, Competition 8).
  ::GameListType GameListType{};
  int32_t CostId = 0;  // what was paid to enter
  Text Fingerprint;    // text identity of the match's record
  RECORD_BASE(Game, MySerializable, _ClassID, Id, RelativeWaitCountTime, Started, InitTime, RelativeStartTime,
              PlayerDataHandler, FactionScoreRecorder, GridTerrain, GameToyRecorder, WeaponLimitList, ReservedFields,
              GameListType, CostId, Fingerprint)

  Game();
  Game(const Game&) = delete;
  ~Game() override;
  // Throws for a match that can't be played, so that none is received.
  void OnAfterDeserialize() override;

  Ptr<const GameInfo> Info() const;
  bool RankingGame() const { return GameListType == ::GameListType::Ranking; }
  bool IsBossGame() const { return GameListType == ::GameListType::Boss; }
  bool IsCompetition() const { return GameListType == ::GameListType::Competition; }
  bool IsPrivate() const;
  bool LendsHeroes() const { return !IsPrivate() && !RankingGame() && !IsCompetition(); }  // by cards
  // Only the session's match reaches the client's scene, players and result; any other runs unseen.
  bool IsMainGame() const;
  MatchScene* Scene() const;  // that shows it, or none

  // The part of exactly that type among the record's members, or none.
  template <class T>
  Ref<T> GetPart() const {
    return GetPart(ClassOf<T>()).template As<T>();
  }

  // ---- its clock: ms, by the servers'
  int64_t ToAbsoluteTime(int32_t relTime) const;
  int32_t GetRelativeTime() const;  // now
  int64_t WaitCountTime() const { return ToAbsoluteTime(RelativeWaitCountTime); }
  int64_t StartTime() const { return ToAbsoluteTime(RelativeStartTime); }
  int64_t ChangeCharacterTime = 0;  // when the players may change their characters; 0: not yet

  // ---- its course
  bool Applyed = false;  // pushes run at once from then on
  // Set by GameComplete; client parts test it to skip work after the end (leaving grass, the spray button, the relive
  // count-down of the relive mode).
  bool End = false;
  void AddDelayMessage(std::function<void()> message) { myDelayMessageList.push_back(std::move(message)); }
  void Apply();  // gives every entity its scene object and runs the pushes that have waited; once
  void GameStart();
  // The outcome from the game server, and the player's whole result from his own. They come in any order: the
  // outcome never replaces a result, and the match ends with the first.
  void GameComplete(const GameCompleteMsg& outcome);
  void GameComplete(const PlayerGameCompleteMsg& result);
  virtual void OnGameStarted() {}
  virtual Ref<CharacterCompleteInfo> GetCompleteInfo(const GamePlayerInfo& player,
                                                     const Ref<MySerializable>& otherData) const;
  virtual List<VoiceMsgType> GetVoiceMsgTypes(int32_t faction) const;  // that a player of it can send
  virtual void ClearListener();

  MulAction<> OnWaitCountdown;        // wait count-down began
  MulAction<> OnWaitCountdownEnd;     // wait count-down ended
  MulAction<> OnGameStart;            // the match started
  MulAction<> OnAfterGameStart;       // raised right after OnGameStart
  MulAction<int32_t> OnGameComplete;  // the winning faction
  // OnGameComplete comes once. A player who is out early hears by it that nobody has won yet, and later by this which
  // faction has won.
  MulAction<int32_t> OnWinnerKnown;

  // ---- its entities, in the order in which they came
  const Map<int32_t, Ref<GameEntity>>& EntityDict() const { return myEntityDict; }
  Ref<GameEntity> GetEntity(int32_t id) const { return myEntityDict.Get(id); }
  bool HasEntity(int32_t id) const { return myEntityDict.contains(id); }
  virtual void AddEntity(const Ref<GameEntity>& entity);  // its id must be new
  virtual void RemoveEntity(int32_t entityId) { myEntityDict.erase(entityId); }

  Event<const Ref<GameEntity>&> OnBeforeAddEntity;  // an entity is about to be added
  Event<const Ref<GameEntity>&> OnAddEntity;        // it has its scene object and its state
  Event<int32_t> OnRemoveEntity;                    // an entity is about to be removed
  Event<int32_t> OnAfterRemoveEntity;               // an entity was removed

  // ---- the areas that nobody may walk on, one a bit
  uint32_t NavMask() const { return myNavMask; }
  void SetNavMask(uint32_t mask);
  MulAction<> OnNavMaskUpdated;  // raised when NavMask changes

  // ---- the marks on the mini-map
  void AddMiniMapEnt(int32_t id, int32_t classid, const Vector3& pos);  // the id must be new
  void RemoveMiniMapEnt(int32_t id);
  const Map<int32_t, Ref<MiniMapEntity>>& MiniMapEntDict() const { return myMiniMapEntDict; }
  Ref<MiniMapEntity> GetMiniMapEnt(int32_t id) const { return myMiniMapEntDict.Get(id); }  // it moves in place
  Event<const Ref<MiniMapEntity>&> OnMiniMapEntAdd;
  Event<int32_t> OnMiniMapEntRemove;

  // ---- what is to be seen and heard of it
  struct Hit {
    int32_t sourceId = 0, targetId = 0, skillId = 0, skillClassId = 0, hitIndex = 0;
    Vector3 pos, dir;
    int32_t damageValue = 0;
  };
  Event<const Hit&> OnHit;
  Event<SceneObject*, SceneObject*, int32_t> OnDamage;  // target, source, damageValue
  Event<MyCharacter*, SceneObject*> OnCharacterDie;     // character, killer

  // ---- and from those who watch it live
  Event<int32_t, const Text&> OnBulletMsg;          // playerId, text
  Event<int32_t, int32_t, int32_t> OnObserveAward;  // playerId, collectionId, targetPlayerId
  Event<int32_t> OnObserveCountChanged;             // only scripts raise and hear it
  Event<int32_t, const Text&> OnLiveGameLike;       // playerId, sourceName
  Event<> OnLiveGameLikeCountChanged;               // how often the live match is liked
  Event<> OnLiveGameObserveCountChanged, OnLiveOrVideoEnableBullet;

 private:
  Ref<GSerializable> GetPart(const ClassInfo& type) const;
  void BindObject(const Ref<GameEntity>& entity, MatchScene& scene);
  void Complete(const PlayerGameCompleteMsg& result);
  void CopyResult(const PlayerGameCompleteMsg& result) const;
  void StartGameEndActions();

  Map<int32_t, Ref<GameEntity>> myEntityDict = Empty;
  Ref<GamePointer> myPointer = New<GamePointer>();
  List<std::function<void()>> myDelayMessageList;
  Map<int32_t, Ref<MiniMapEntity>> myMiniMapEntDict = Empty;
  uint32_t myNavMask = 0;
  bool myStartAnnounced = false, myHasResult = false;
};
