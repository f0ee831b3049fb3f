#pragma once
// The last match's result, which outlives it.

#include "model/character_info.h"
#include "model/match_types.h"
#include "protocol/enums.h"

struct ChestRewardData;
struct GameInfo;
struct GamePlayerData;
struct GamePlayerInfo;

// Two win moves that make one heart, when two mates stand side by side.
inline constexpr int32_t kLeftHalfOfHeart = 6002;
inline constexpr int32_t kRightHalfOfHeart = 6003;

// A player's line on the result screens.
struct CharacterCompleteInfo : RefCounted {
  CharacterCompleteInfo() = default;
  CharacterCompleteInfo(const GamePlayerInfo& player, ::GameType gameType);  // before the match, without counts
  CharacterCompleteInfo(const GamePlayerInfo& player, const GamePlayerData& data, ::GameType gameType);

  ::GameType GameType{};  // the match's game type
  int32_t Id = 0;         // the entity id of his character
  int32_t Faction = 0;
  Text Name, Icon;
  GenderType Gender{};
  bool IsRobot = false;
  int32_t WinActionId = 0, LoseActionId = 0, MVPActionId = 0, PlayerId = 0;
  int32_t KillCount = 0, HelpCount = 0, DieCount = 0, KillFriendCount = 0, Score = 0;
  int32_t CoinCount = 0, TotalCoinCount = 0;     // gems held at the end and gathered in all; in the star mode the stars
  int32_t PlaceC4Count = 0, DisposeC4Count = 0;  // of the bomb mode
  int32_t BallPointCount = 0, BallAssistCount = 0, BallStealCount = 0, BallOlongCount = 0;
  // Of his hero. Null if he has none.
  Ptr<const ::CharacterInfo> CharacterInfo;
  bool Accused = false;                         // the player has reported him
  bool HasLeft = false;                         // He has left the match before its end.
  int32_t Rank = 0, RankScore = 0, Season = 0;  // as they were when the match began
  int32_t GuildId = 0;
};

struct GameCompleteManager {
  static inline int32_t GameId = 0;
  static inline int32_t GameCookie = 0;  // by which the session was let into that match; the next match has another
  static inline Text GameFingerprint;
  static inline bool Win = false;
  static inline int32_t WinFaction = 0;
  static inline List<Ref<CharacterCompleteInfo>> EndCharacterList = Empty, StartGameCharacterList = Empty;
  static inline List<Ref<ChestRewardData>> RewardList;
  static inline Map<::KeyReason, int32_t> KeyReason;
  static inline Ref<CharacterCompleteInfo> MeCharacter;  // the player's own line in EndCharacterList
  static inline List<int32_t> Mvp;
  static constexpr int32_t kNoRank = 12;  // while there is no result
  static inline int32_t Rank = kNoRank;   // the player's place, from 0
  static inline int16_t GameScore = 0;
  static inline GameCompleteType CompleteType{};
  static inline Ptr<const GameInfo> CompleteGameInfo;
  static inline Map<int32_t, int32_t> FactionScore;
  static inline bool IsPrivate = false;
  static inline Map<int32_t, int32_t> LikeCountDict = Empty;  // by player, on the result screen
  static inline List<int32_t> LikePlayers = Empty;            // that the player has liked
  static inline Ref<MySerializable> OtherData;                // of the mode; shown once in the lobby
  static inline ::GameListType GameListType{};
  static inline Map<int32_t, List<int32_t>> PlayerCharacterIdsDict;  // the line-ups of a match in turns
  static inline Map<int32_t, int32_t> PlayerEndBatchDict;            // who ended together

  static void Clear();
  static void ClearData() { OtherData = nullptr; }
  static int32_t GetPlayerEndBatch(int32_t playerId) { return PlayerEndBatchDict.Get(playerId); }
};
