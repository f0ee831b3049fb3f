// What is counted of the players' matches, and the lesson: the training match that every newcomer plays first.

#include "account/player_level_manager.h"
#include "collection/item_state.h"
#include "model/game_info.h"
#include "protocol/msg_type.h"
#include "protocol/source_operate.h"
#include "server/account.h"
#include "server/game/match.h"
#include "server/rewards.h"
#include "server/teams.h"

// ---- the lesson

// Its list is that of matches for beginners, in which nobody can lose stars or credit.
MatchOrder AccountService::LessonFor(int32_t playerId) {
  return {.gameClassId = kLesson, .seats = {{playerId}}, .listType = GameListType::Novice};
}

bool AccountService::StartLessonInstead(const Player& player) {
  if (!NeedsLesson(player.Id)) return false;
  server->Get<GameService>().CreateMatch(LessonFor(player.Id));
  server->Get<TeamService>().RemovePlayer(player.Id);  // So his team can't take him into its match.
  return true;
}

// Nearly all buttons and modes are locked until a player has reached this level and finished so many matches. The last
// ones follow soon after (function_limit.csv), so that not everything is told at once.
static constexpr int32_t kOpenLevel = 5;
static constexpr int32_t kOpenMatchCount = 2;

// Gives a player who was a newcomer what he lacks, so that hardly anything is locked for him any more.
static void OpenEverything(PlayerResult& result) {
  auto& player = result.player;
  player.DataEndCount = std::max(player.DataEndCount, kOpenMatchCount - 1);  // This match is still to be counted.
  Reward lacking = Empty;
  int32_t exp = PlayerLevelManager::GetLevelExp(kOpenLevel) - player.Exp();
  if (exp > 0) lacking[static_cast<int32_t>(PlayerItemType::Exp)] = exp;
  // The lobby then leads him to his first chest, so he must have the medals that open it.
  int32_t medals = Const::CHEST_NEED_MEDAL - player.Medal();
  if (medals > 0) lacking[static_cast<int32_t>(PlayerItemType::Medal)] = medals;
  for (auto& row : Give(player, lacking, DCSourceOperate::GameEnd)) result.msg.RewardList.push_back(row);
}

// ---- counting

// `DailyDataEndCount` is the number of matches that the player has finished today.
void AccountService::ForgetEarlierDaysCount(Player& player) {
  bool isToday = TimeManager::CalcDaysUtc(TimeManager::ToDateTime(player.DailyDataRecordTime), DateTime::Now()) == 0;
  if (!isToday) player.DailyDataEndCount = 0;
  player.DailyDataRecordTime = LocalServer::Now();
}

void AccountService::SendMatchRecords(const Player& player) {
  auto records = New<PlayerGameRecordDataMsg>();
  for (auto& [game, record] : player.DataGameRecord) records->PlayerGameData.push_back(record);
  records->PlayerCharacterData = player.DataCharacterRecord;
  records->PlayerWeaponData = player.DataWeaponRecord;
  server->PushTo(player.Id, MsgType::PLAYER_GAME_RECORD_DATA_UPDATE, records);
}

// How the player has done, which decides how strong robots are in his next match of that game.
// His `GameScore` is 60 when he was as good as the average of the match, and at most 120.
static GameStyleRate RateOf(const MatchResult::Line& line) {
  constexpr int32_t kGoodScore = 55;
  constexpr int32_t kExcellentScore = 85;
  if (line.data->GameScore >= kExcellentScore) return GameStyleRate::Excellent;
  return line.data->GameScore >= kGoodScore || line.win ? GameStyleRate::Good : GameStyleRate::Bad;
}

// How many matches the player has ended, in all and today.
static void SendEndCounts(LocalServer& server, const Player& player) {
  auto counts = New<DoubleIntMsg>();
  counts->Val1 = player.DataEndCount;
  counts->Val2 = player.DailyDataEndCount;
  server.PushTo(player.Id, MsgType::PLAYER_GAME_DATA_UPDATE, counts);
}

// Counts the match in the records of the player's games, heroes and weapons. He is then seen with the hero whom he has
// played.
static void CountInRecords(PlayerResult& result) {
  auto& [player, match, line, msg] = result;
  auto& data = *line.data;
  int32_t knockOuts = HasRivals(*match.info) ? data.KillCount : 0;  // Monsters don't count.
  Player::MatchResult counts{.win = line.win,
                             .mvp = line.mvp,
                             .ranking = line.rank - 1,  // from 0 on in the player's record
                             .kill = knockOuts,
                             .die = data.DieCount,
                             .gameScore = data.GameScore,
                             .goal = data.Goal,
                             .assistant = data.Assistant,
                             .steal = data.Steal};
  // The leaderboards show the records of games, so friendly matches don't count there.
  if (match.IsCounted()) player.RecordGameData(match.info->ClassId, counts);

  int32_t look = line.player->CharacterClassId;
  int32_t hero = ItemState::HeroOf(look);
  player.RecordCharacterData(look, counts);  // Each look of a hero has a record of its own.
  bool ownsHero = player.ExistCollection(hero, CollectionType::Character);  // He may have played a hero on trial.
  // Of a line-up this is only the hero who has fought last, and not the one whom he would choose.
  bool choseThisHero = match.info->GameType != GameType::SoloInTurn;
  if (ownsHero && choseThisHero) player.CharacterClassId = hero;
  player.RecordWeaponData(data.WeaponData);
}

void AccountService::RecordMatch(PlayerResult& result) {
  auto& player = result.player;
  auto& line = result.line;
  auto& info = *result.match.info;
  bool isLesson = info.ClassId == kLesson;
  if (!isLesson && !info.InGameRecord) return;  // Other training leaves no trace.

  if (isLesson && NeedsLesson(player.Id)) {
    // Whoever was away at its end hasn't seen what it teaches. It still waits for him.
    auto* match = server->Get<GameService>().MatchOf(player.Id);
    if (!match || !match->SeatOf(player.Id)->link) return;
  }

  if (info.InGameRecord) {  // The lesson doesn't say how well somebody plays.
    CountInRecords(result);
    SendMatchRecords(player);
  }

  // A newcomer can play with friends before the lesson. After a few such matches he needs it no more.
  bool hasPlayedEnough = player.DataEndCount + 1 >= kOpenMatchCount;
  if (NeedsLesson(player.Id) && (isLesson || hasPlayedEnough)) {
    saved.Untaught.erase(player.Id);
    OpenEverything(result);
  }

  if (result.match.IsCounted()) {
    player.RecordGameStyleInfo(info.ClassId, line.player->Style, RateOf(line), line.win);
    saved.Styles[player.Id] = player.GameStyleInfo;  // The player's record doesn't save this itself.
  }

  ForgetEarlierDaysCount(player);
  ++player.DataEndCount;
  ++player.DailyDataEndCount;
  SendEndCounts(*server, player);
}

static auto GetGameRecords(Player& player, const PlayerGetGameRecordRequest& req) {
  auto rep = New<PlayerGetGameRecordResponse>();
  for (int32_t classId : req.GameClassId) {
    auto record = player.GetGameRecordData(classId);
    rep->PlayerGameData.push_back(record ? record : New<PlayerGameData>());  // empty: he has never played this game
  }
  return rep;
}
ANSWER(PLAYER_GET_GAME_RECORD, GetGameRecords)
