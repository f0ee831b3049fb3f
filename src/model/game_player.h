#pragma once
// The players of a match and their counts.

#include "core/event.h"
#include "protocol/enums.h"
#include "protocol/message_bases.h"

struct CharacterEntity;
struct PlayerWeaponData;
struct TaskData;

struct GamePlayerInfo : MySerializable {
  int32_t PlayerId = 0, NodeId = 0, Handle = 0, PlayerConn = -1, GameConn = -1;
  Text Name = "", Icon = "";
  GenderType Gender{};
  int32_t CharacterClassId = 0;  // entity class id of the character the player plays
  int32_t ExperienceCardId = 0;
  int32_t WeaponClassId = 0;  // class id of the player's chosen weapon
  bool IsRobot = false;
  int32_t Level = 0, Rank = 0, Score = 0;
  GameStyle Style{};
  int32_t Faction = -1, TeamId = 0, WinActionId = 0, LoseActionId = 0, MVPActionId = 0;
  List<int32_t> ActiveCharacterIds = Empty, ActiveCharacterSkinIds = Empty;
  Map<int32_t, List<int32_t>> WeaponKits = Empty;  // weapon class id to ids of the kits worn on that weapon
  int32_t ObservePlayerId = -1;
  bool SelectingCharacter = false, IsGM = false, IsLimitUniqueSkill = false, IsLimitSwitch = false;
  bool IsLimitRoll = false;
  Text Channel = "";
  Map<int32_t, int32_t> HeroExpDict = Empty;  // character class id to experience
  Map<int32_t, int32_t> SkillLevelDict = Empty;
  Map<int32_t, Text> TaskExtraInfo = Empty;
  List<Ref<TaskData>> BattleTasks = Empty;
  Map<int32_t, int32_t> HeroExperienceCardDict = Empty;
  int32_t CreditScore = 0, Title = 0, GuildId = 0;
  bool Simulator = false;
  int32_t Season = 0;
  Map<int32_t, int32_t> GameConWinCount = Empty, GameWeeklyTopRank = Empty;
  bool IsTeamLeader = false, RefuseObserve = false, SelectedCharacter = false;
  Map<int32_t, Text> TmpInfo = Empty;
  Text Media = "";
  bool DoubleKeyReward = false;
  Map<int32_t, int32_t> GameScoreDict = Empty;
  bool AutoAim = false;
  Map<int32_t, int32_t> WeaponSkins = Empty;  // weapon class id to skin id chosen for that weapon
  RECORD_BASE(GamePlayerInfo, MySerializable, PlayerId, NodeId, Handle, PlayerConn, GameConn, Name, Icon, Gender,
              CharacterClassId, ExperienceCardId, WeaponClassId, IsRobot, Level, Rank, Score, Style, Faction, TeamId,
              WinActionId, LoseActionId, MVPActionId, ActiveCharacterIds, ActiveCharacterSkinIds, WeaponKits,
              ObservePlayerId, SelectingCharacter, IsGM, IsLimitUniqueSkill, IsLimitSwitch, IsLimitRoll, Channel,
              HeroExpDict, SkillLevelDict, TaskExtraInfo, BattleTasks, HeroExperienceCardDict, CreditScore, Title,
              GuildId, Simulator, Season, GameConWinCount, GameWeeklyTopRank, IsTeamLeader, RefuseObserve,
              SelectedCharacter, TmpInfo, Media, DoubleKeyReward, GameScoreDict, AutoAim, WeaponSkins)

  int32_t CharacterId = 0;  // the entity id of his character
  bool Leave = false;       // he left after the start
  Event<GamePlayerInfo&> OnGameConnChanged;

  static Ref<GamePlayerInfo> Find(int32_t playerId);  // among those of the session's match, or none
};
struct GamePlayerData : MySerializable {
  int32_t PlayerId = 0, Faction = 0, KillCount = 0, HelpCount = 0, OnceKillCount = 0, LastKillerId = 0;
  int32_t LastKillId = 0, Score = 0, KillFriendCount = 0, DieCount = 0, GameScore = 0;
  Map<int32_t, Ref<PlayerWeaponData>> WeaponData = Empty;  // weapon class id to that weapon's counts
  int32_t Goal = 0, Assistant = 0, Steal = 0, OlongGoal = 0;
  RECORD(GamePlayerData, MySerializable, PlayerId, Faction, KillCount, HelpCount, OnceKillCount, LastKillerId,
         LastKillId, Score, KillFriendCount, DieCount, GameScore, WeaponData, Goal, Assistant, Steal, OlongGoal)

  void RecordWeaponKill(int32_t weapon);
  void RecordWeaponPick(int32_t weapon);
};
struct GamePlayerDataHandler : MySerializable {
  Map<int32_t, Ref<GamePlayerData>> GamePlayerDataDict = Empty;  // player id to that player's statistics
  RECORD(GamePlayerDataHandler, MySerializable, GamePlayerDataDict)

  Ref<GamePlayerData> GetGameData(int32_t playerId) const { return GamePlayerDataDict.Get(playerId); }
  Ref<GamePlayerData> GetGameData(const CharacterEntity& character) const;
  List<int32_t> GettSortIdList() const;               // the best first
  void AddGameData(const Ref<GamePlayerData>& data);  // of a player who has none yet
  void RemoveGameData(int32_t id);
  void UpdateGameData(const Ref<GamePlayerData>& data);  // adds it, or takes the place of the old one
  void ClearListener();
  Event<GamePlayerData&> OnGameDataAdd;
  Event<int32_t> OnGameDataRemove;                            // the player's id
  Event<GamePlayerData&, GamePlayerData&> OnGameDataUpdated;  // the old, the new
};
struct PlayerWeaponData : MySerializable {
  int32_t WeaponClassId = 0, PickCount = 0, KillCount = 0;
  RECORD(PlayerWeaponData, MySerializable, WeaponClassId, PickCount, KillCount)
};
struct TaskInfo;

// What needs its row in the table of tasks is in progression/task_manager.cpp.
struct TaskData : MySerializable {
  int32_t TaskId = 0, TaskClassId = 0, CompletedTimes = 0;
  ::TaskState TaskState{};
  Map<Text, Text> AdditionParams;
  RECORD(TaskData, MySerializable, TaskId, TaskClassId, CompletedTimes, TaskState, AdditionParams)

  Ptr<const TaskInfo> Info() const;    // none for a class that the table lacks
  void SetInfo(const TaskInfo& info);  // a copy of it, in place of the table's
  bool CanGetReward() const;
  bool IsComplete() const;  // claimed or not
  bool TryGetAddtionParam(const Text& key, Text& param) const;
  void SetAdditionParam(const Text& key, const Text& value) { AdditionParams[key] = value; }

 private:
  std::shared_ptr<const TaskInfo> _Info;
};
