#pragma once
// The matches of each mode, with what they record of the players.

#include "model/game.h"
#include "model/game_mode_info.h"
#include "model/match_types.h"
#include "protocol/message_bases.h"

class AccessoryC4;
struct AccessoryC4Entity;
struct AccessoryEntity;
struct CharacterEntity;
struct GamePlayerMineData;
struct GamePlayerStarData;
struct MonsterKillData;

// The settings of a match as those of a mode; none when it is of another.
template <class T>
Ptr<const T> InfoOf(const Game& game) {
  return dynamic_cast<const T*>(game.Info().get());
}

// Of a tally with one entry a player or character. It has changed already when they are raised.
template <class Data>
struct RecorderEvents {
  MulAction<Data&> OnDataAdd, OnDataUpdate;
  MulAction<int32_t> OnDataRemove;  // the key; also when it had no entry
};

// ---- team matches

// Played in rounds.
struct GameTeamMatch : Game {
  bool IsStarted = false;  // a round runs
  // Start of the current (or last) round, in milliseconds relative to the game's InitTime.
  int32_t RelativeMatchStartTime = 0;
  RECORD_BASE(GameTeamMatch, Game, IsStarted, RelativeMatchStartTime)

  Ptr<const GameInfoTeamMatch> InfoTeamMatch() const { return InfoOf<GameInfoTeamMatch>(*this); }
  int64_t MatchStartTime() const { return ToAbsoluteTime(RelativeMatchStartTime); }  // of this round, or the last
  virtual void StartMatch(int32_t relativeStartTime);
  virtual void EndMatch(int32_t winner);
  Event<int32_t> StartMatchEvent;  // raised by StartMatch
  Event<int32_t> MatchEndEvent;    // raised by EndMatch
};
struct GameTeamNormal : Game {
  RECORD(GameTeamNormal, Game)
};
struct GameTeamArena : GameTeamMatch {
  RECORD(GameTeamArena, GameTeamMatch)

  Ptr<const GameInfoTeamArena> ArenaInfo() const { return InfoOf<GameInfoTeamArena>(*this); }
};

// ---- bomb mode

struct GameTeamC4 : GameTeamMatch {
  // Character entity id to extra relive seconds gathered in the current match.
  Map<int32_t, float> ReliveTimeDict = Empty;
  Map<int32_t, RoleType> Faction2RoleDict = Empty;   // faction to its current role
  Map<int32_t, int32_t> DisposeC4CountDict = Empty;  // player id to bombs this player disposed of
  Map<int32_t, int32_t> PlaceC4CountDict = Empty;    // player id to bombs this player placed
  RECORD(GameTeamC4, GameTeamMatch, ReliveTimeDict, Faction2RoleDict, DisposeC4CountDict, PlaceC4CountDict)

  Ptr<const GameInfoTeamC4> InfoTeamC4() const { return InfoOf<GameInfoTeamC4>(*this); }
  RoleType GetRoleType(int32_t faction) const { return Faction2RoleDict.Get(faction); }
  int32_t GetRoleFaction(RoleType role) const;  // -1 for none
  void SetRoleFaction(RoleType role, int32_t faction) { Faction2RoleDict[faction] = role; }
  void ExchangeRole();  // their stores change places, too

  Ref<AccessoryC4Entity> GetBomb(const CharacterEntity& character) const;  // that he carries, or none
  Ref<AccessoryEntity> GetTool(const CharacterEntity& character) const;
  bool CanFactionTake(int32_t faction, int32_t classId) const;  // only attackers the bomb, only defenders the tool

  // Seconds; each return within a round makes the next one take longer.
  float GetReliveTime(const CharacterEntity& character) const;
  void AddReliveTime(const CharacterEntity& character);
  void ClearReliveTime() { ReliveTimeDict.clear(); }

  void StartMatch(int32_t relativeStartTime) override;
  void BeforeStartMatch() { OnMatchBeforeStart(); }                             // all stand still
  void RealStartMatch();                                                        // and now they play
  void FirePlaceC4(AccessoryC4* bomb, int32_t relativeTime, int32_t playerId);  // these two count
  void FireDisposeC4(int32_t playerId);
  List<VoiceMsgType> GetVoiceMsgTypes(int32_t faction) const override;
  Ref<CharacterCompleteInfo> GetCompleteInfo(const GamePlayerInfo& player,
                                             const Ref<MySerializable>& otherData) const override;

  Event<> OnMatchBeforeStart;                           // the freeze before the match's play begins
  Event<> OnMatchRealStart;                             // the match's play begins (after the freeze)
  Event<> OnExchangeRole;                               // the factions exchanged roles
  Event<AccessoryC4*, int32_t, int32_t> OnPlaceC4;      // the relative time, the player
  Event<int32_t> OnDisposeC4, OnExplodeC4, OnPickupC4;  // the player
  Event<int32_t> OnDropC4;                              // the bomb's entity id
};

// ---- ball mode

struct GameTeamBall : GameTeamMatch {
  // Length of the current match's play, as the last start or overtime push set it (also on the wire).
  float TotalTime = 0;
  RECORD(GameTeamBall, GameTeamMatch, TotalTime)

  Ptr<const GameInfoTeamBall> InfoTeamBall() const { return InfoOf<GameInfoTeamBall>(*this); }
  Event<int64_t, float> OnStart, OnOvertime;  // when, and for how many seconds
  Event<int32_t> OnDefenceSuccess;            // the character's id
  Event<int32_t, int32_t, int32_t> OnGoal;    // the character's id, the action that he cheers with, who scores
};
struct GamePlayerBallData : MySerializable {
  int32_t BallPoints = 0, BallAssists = 0, BallSteal = 0, BallOolongPoint = 0;
  RECORD(GamePlayerBallData, MySerializable, BallPoints, BallAssists, BallSteal, BallOolongPoint)
};

// ---- battle royale and free fight

ENUM(ChijiReliveMode, Normal, Death)

struct GameFreeFight : Game {
  RECORD(GameFreeFight, Game)

  Ptr<const GameInfoFreeFight> InfoFreeFight() const { return InfoOf<GameInfoFreeFight>(*this); }
};
struct GameChiji : Game {
  int32_t Step = 0;                   // the current step of the poison circle
  int32_t RelativeStepStartTime = 0;  // when the current step started
  Vector3 PreCenter;                  // the circle's centre at the start of the current step
  Vector3 Center;                     // the circle's centre at the end of the current step's shrink
  List<int32_t> EndFactions = Empty;  // the factions that have ended, in the order of their end pushes
  int32_t FactionCount = 0;           // the number of factions in the match, fixed when the match starts
  RECORD_BASE(GameChiji, Game, Step, RelativeStepStartTime, PreCenter, Center, EndFactions, FactionCount)

  Ptr<const GameInfoChiji> InfoChiji() const { return InfoOf<GameInfoChiji>(*this); }
  int64_t StepStartTime() const { return ToAbsoluteTime(RelativeStepStartTime); }
  struct Circle {  // within which there is no poison
    Vector3 center;
    float radius = 0;
    bool shown = false;  // from the moment that the first one begins to close
    bool final = false;
    DESCRIBE(Circle, center, radius, shown, final)

    bool IsPoisonAt(const Vector3& place) const {  // The height doesn't count.
      return shown && Vector3{place.x - center.x, 0, place.z - center.z}.Length() > radius;
    }
  };
  Circle GetSafeCircle() const;               // now
  Circle GetSafeCircle(float seconds) const;  // since the step began

  void OnGameStarted() override;
  int32_t CalcTotalFactionCount() const;  // among the session's players
  int32_t GetFactionCount() const { return Started ? FactionCount : CalcTotalFactionCount(); }
  void NotifyFactionEnd(int32_t faction);
  Event<int32_t> OnFactionEnd;  // raised after a faction has ended
};
struct GameChijiRelive : GameChiji {
  ChijiReliveMode Mode{};
  RECORD(GameChijiRelive, GameChiji, Mode)

  Ptr<const GameInfoChijiRelive> InfoChijiRelive() const { return InfoOf<GameInfoChijiRelive>(*this); }
  Event<> OnModeUpdate;                      // raised after Mode has changed
  Event<const List<int32_t>&> OnSelectItem;  // the class ids that the player may choose from
  List<int32_t> OfferedItemIds;              // the same, for a screen that comes later
};

// ---- monster defence

struct MonsterKillRecorder : MySerializable {
  Map<int32_t, Ref<MonsterKillData>> DataDict = Empty;
  RECORD(MonsterKillRecorder, MySerializable, DataDict)

  Ref<MonsterKillData> GetGameData(int32_t characterId) const { return DataDict.Get(characterId); }
  Ref<MonsterKillData> GetGameData(const CharacterEntity& character) const;
};
struct GameMonsterDefence : Game {
  int32_t BatchIndex = 0;  // index of the present wave
  // The kill tally.
  Ref<::MonsterKillRecorder> MonsterKillRecorder = New<::MonsterKillRecorder>();
  RECORD(GameMonsterDefence, Game, BatchIndex, MonsterKillRecorder)

  void OnAfterDeserialize() override;
  MulAction<int32_t> OnBatchStart, OnBatchEnd;
  MulAction<MonsterKillData&> OnMonsterKillDataAdd, OnMonsterKillDataUpdate;
  MulAction<int32_t> OnMonsterKillDataRemove;  // the character's id
};
struct MonsterKillData : MySerializable {
  int32_t CharacterId = 0, KillCount = 0, BossKillCount = 0;
  RECORD(MonsterKillData, MySerializable, CharacterId, KillCount, BossKillCount)

  Ref<CharacterEntity> GetCharacter(const Game& game) const;
};

// ---- mine mode

struct PlayerMineRecorder : MySerializable, RecorderEvents<GamePlayerMineData> {
  Map<int32_t, Ref<GamePlayerMineData>> MineDataDict = Empty;  // the entries
  RECORD(PlayerMineRecorder, MySerializable, MineDataDict)

  Ref<GamePlayerMineData> GetGameData(int32_t playerId) const { return MineDataDict.Get(playerId); }
  Ref<GamePlayerMineData> GetGameData(const CharacterEntity& character) const;
  int32_t GetFactionMine(int32_t faction) const;
  void AddData(const Ref<GamePlayerMineData>& data);  // of a player who has none yet
  void UpdateData(const Ref<GamePlayerMineData>& data);
  void RemoveData(int32_t playerId);
  void ClearListener();
};
struct GameTeamMine : Game {
  int32_t CompleteFactionId = -1;                                    // the faction that currently completes the goal
  Ref<PlayerMineRecorder> MineRecorder = New<PlayerMineRecorder>();  // the per-player mine tally
  RECORD(GameTeamMine, Game, CompleteFactionId, MineRecorder)

  void OnAfterDeserialize() override;
  void UpdateMineComplete(int32_t faction);  // that wins unless it is stopped; -1 for none
  MulAction<int32_t> OnMineCompleteUpdate;   // the completing faction was set, or to -1
  Ref<CharacterCompleteInfo> GetCompleteInfo(const GamePlayerInfo& player,
                                             const Ref<MySerializable>& otherData) const override;
  void ClearListener() override;
};
struct GamePlayerMineData : MySerializable {
  int32_t PlayerId = 0, MineCount = 0, TotalMineCount = 0, Faction = 0;
  RECORD(GamePlayerMineData, MySerializable, PlayerId, MineCount, TotalMineCount, Faction)
};

// ---- novice training

struct GameTrainingNovice : Game {
  RECORD(GameTrainingNovice, Game)

  void ShowExitTip(int32_t killCount) { OnShowExitTip(killCount); }
  MulAction<int32_t> OnShowExitTip;
};
struct GameGuide : Game {
  RECORD(GameGuide, Game)
};

// ---- boss and in turn

struct GameBoss : Game {
  RECORD(GameBoss, Game)
};
inline constexpr int32_t kSecondsToEnter = 3;  // from a fall until the next fighter of a turn is there

struct GameSoloInTurn : Game {
  Map<int32_t, List<int32_t>> PlayerCharacterIdsDict = Empty;
  RECORD(GameSoloInTurn, Game, PlayerCharacterIdsDict)

  Ptr<const GameInfoSoloInTurn> InfoSoloInTurn() const { return InfoOf<GameInfoSoloInTurn>(*this); }
  // A player's line-up has a character's class for each turn, 0 where he has chosen none.
  void AddLineUp(int32_t playerId);                                     // an empty one, unless he has one
  void SetLineUp(int32_t playerId, int32_t slot, int32_t characterId);  // where he has that slot
  void RemoveLineUp(int32_t playerId) { PlayerCharacterIdsDict.erase(playerId); }
};
struct GameGuildInTurn : Game {
  RECORD(GameGuildInTurn, Game)

  Ptr<const GameInfoGuildInTurn> InfoGuildInTurn() const { return InfoOf<GameInfoGuildInTurn>(*this); }
};

// ---- star mode

struct PlayerStarRecorder : MySerializable, RecorderEvents<GamePlayerStarData> {
  Map<int32_t, Ref<GamePlayerStarData>> CharacterStarDataDict = Empty;  // the entries
  RECORD(PlayerStarRecorder, MySerializable, CharacterStarDataDict)

  Ref<GamePlayerStarData> GetGameData(int32_t characterId) const { return CharacterStarDataDict.Get(characterId); }
  Ref<GamePlayerStarData> GetGameData(const CharacterEntity& character) const;
  void AddData(const Ref<GamePlayerStarData>& data);  // of a character that has none yet
  void UpdateData(const Ref<GamePlayerStarData>& data);
  void RemoveData(int32_t characterId);
};
struct GameTeamStar : Game {
  Ref<PlayerStarRecorder> StarRecorder = New<PlayerStarRecorder>();  // the per-character star tally
  int32_t CompleteCharacterId = 0;  // entity id of the character that currently completes
  RECORD(GameTeamStar, Game, StarRecorder, CompleteCharacterId)

  void OnAfterDeserialize() override;
  void UpdateStarComplete(int32_t characterId);  // that wins unless it is stopped; 0 for none
  Ref<CharacterCompleteInfo> GetCompleteInfo(const GamePlayerInfo& player,
                                             const Ref<MySerializable>& otherData) const override;
  MulAction<int32_t> OnStarCompleteUpdate;  // the completing character was set, or to 0
};
struct GamePlayerStarData : MySerializable {
  int32_t CharacterId = 0;  // entity id of the character; the key of the entry
  int32_t StarCount = 0;    // the stars the character carries now; shown by the star bar and the star counter
  int32_t TotalStarCount = 0;
  RECORD(GamePlayerStarData, MySerializable, CharacterId, StarCount, TotalStarCount)

  Ref<CharacterEntity> GetCharacter(const Game& game) const;
};
