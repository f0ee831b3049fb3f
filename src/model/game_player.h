#pragma once
// The players of a match and their counts.

#include "core/event.h"
#include "protocol/enums.h"
#include "protocol/message_bases.h"

struct CharacterEntity;
struct PlayerWeaponData;
struct TaskData;

struct GamePlayerInfo : MySerializable {
  int32_t PlayerId = 0;     // the player's id; every lookup of a player in a match goes by it
  int32_t NodeId = 0;       // the server node of the player
  int32_t Handle = 0;       // the player's handle on the server side
  int32_t PlayerConn = -1;  // the player's connection on the player server
  int32_t GameConn = -1;    // the player's connection to the game server
  Text Name = "";           // display name
  Text Icon = "";           // avatar icon key, copied into the result record
  GenderType Gender{};
  int32_t CharacterClassId = 0;  // entity class id of the character the player plays
  int32_t ExperienceCardId = 0;  // the experience card under which the player uses that character
  int32_t WeaponClassId = 0;     // class id of the player's chosen weapon
  bool IsRobot = false;          // the player is a robot
  int32_t Level = 0;             // the player's level
  int32_t Rank = 0;              // the player's rank (as in the player record), copied into the result record
  int32_t Score = 0;             // the score behind this rank
  GameStyle Style{};
  int32_t Faction = -1;                      // the side the player fights on (0, 1, ...)
  int32_t TeamId = 0;                        // the team the player came with
  int32_t WinActionId = 0;                   // celebration action played for the player on a won result screen
  int32_t LoseActionId = 0;                  // action played on a lost result screen
  int32_t MVPActionId = 0;                   // action played when the player is the match's best player
  List<int32_t> ActiveCharacterIds = Empty;  // character class ids
  List<int32_t> ActiveCharacterSkinIds = Empty;
  Map<int32_t, List<int32_t>> WeaponKits = Empty;  // weapon class id to ids of the kits worn on that weapon
  int32_t ObservePlayerId = -1;
  bool SelectingCharacter = false;  // the player is choosing a character now
  bool IsGM = false;                // staff account
  bool IsLimitUniqueSkill = false, IsLimitSwitch = false;
  bool IsLimitRoll = false;
  Text Channel = "";                          // the player's distribution channel
  Map<int32_t, int32_t> HeroExpDict = Empty;  // character class id to experience
  Map<int32_t, int32_t> SkillLevelDict = Empty;
  Map<int32_t, Text> TaskExtraInfo = Empty;
  List<Ref<TaskData>> BattleTasks = Empty;  // the player's battle tasks
  Map<int32_t, int32_t> HeroExperienceCardDict = Empty;
  int32_t CreditScore = 0;
  // The player's title; when above 0 the battle screen puts a title bar with it over the player's character.
  int32_t Title = 0;
  int32_t GuildId = 0;     // the player's guild, copied into the result record
  bool Simulator = false;  // the player runs on an emulator
  int32_t Season = 0;      // the current season, copied into the result record and the live-match list
  Map<int32_t, int32_t> GameConWinCount = Empty;    // copied into the live-match list
  Map<int32_t, int32_t> GameWeeklyTopRank = Empty;  // copied into the live-match list
  bool IsTeamLeader = false, RefuseObserve = false;
  bool SelectedCharacter = false;  // the player has a character for this match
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

  int32_t CharacterId = 0;                   // the entity id of his character
  bool Leave = false;                        // he left after the start
  Event<GamePlayerInfo&> OnGameConnChanged;  // GameConn has changed

  static Ref<GamePlayerInfo> Find(int32_t playerId);  // among those of the session's match, or none
};
struct GamePlayerData : MySerializable {
  int32_t PlayerId = 0;  // the player these statistics belong to
  int32_t Faction = 0;   // the player's side; score boards split friends and enemies by it
  int32_t KillCount = 0;
  int32_t HelpCount = 0;  // assists
  int32_t OnceKillCount = 0, LastKillerId = 0;
  int32_t LastKillId = 0;
  int32_t Score = 0;            // score shown on the battle score board
  int32_t KillFriendCount = 0;  // copied into the result record as KillFriendCount
  int32_t DieCount = 0;         // deaths
  int32_t GameScore = 0;
  Map<int32_t, Ref<PlayerWeaponData>> WeaponData = Empty;  // weapon class id to that weapon's counts
  int32_t Goal = 0;                                        // ball mode: goals scored (result BallPointCount)
  int32_t Assistant = 0;                                   // ball mode: assists (result BallAssistCount)
  int32_t Steal = 0;                                       // ball mode: steals (result BallStealCount)
  int32_t OlongGoal = 0;                                   // ball mode: own goals (result BallOlongCount)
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
