/*
 * Fetches leaderboards in two steps: the server first gives the ids on a board, then the briefs of
 * those players who aren't in myInfoDict yet. Both replies are kept, so a board that is asked for
 * again needs no request of its own until MarkAsDirty empties the maps. The static helpers further
 * down turn the player's own record into such a brief and order briefs by score.
 */
#include "progression/leaderboards.h"

#include "account/player_requests.h"
#include "protocol/req_type.h"

REGISTER_COMPONENT(TopManager)

static Ref<PlayerTopGetRequst> MakeBoardRequest(TopType topType, int32_t gameId) {
  auto req = New<PlayerTopGetRequst>();
  req->TopType = topType;
  req->GameId = gameId;
  return req;
}

void OperPlayerTopGet::DoOperation(TopType topType, int32_t gameId, Callback<void(const IntArrayResponse&)> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_TOP_GET, MakeBoardRequest(topType, gameId), IgnoreError, callback);
}

void OperPlayerTopGetRanking::DoOperation(TopType topType, int32_t gameId,
                                          Callback<void(const IntResponse&)> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_TOP_GET_RANKING, MakeBoardRequest(topType, gameId), IgnoreError, callback);
}

void TopManager::Created() { SetInstance(); }

void TopManager::GetTop(TopType topType, int32_t gameId, OnBriefs callback) {
  // If all players of the kept board are known as well, the callback runs before GetTop returns.
  // Otherwise it waits for their briefs.
  if (auto* kept = myTopDict[topType].Find(gameId)) return GetPlayerBriefList(*kept, callback);
  auto arrived = [=, this](const IntArrayResponse& rep) {
    // An empty board is kept too, and isn't asked for again.
    myTopDict[topType][gameId] = rep.Val;
    GetPlayerBriefList(rep.Val, callback);
  };
  // The owner ties the reply to myRequests, through which MarkAsDirty cuts it off. Without it a
  // late reply would fill the emptied maps again.
  OperPlayerTopGet::DoOperation(topType, gameId, {myRequests.CurrentOwner(), arrived});
}

// Only asks the server for players who haven't been fetched yet. Those whom it doesn't know are left out.
void TopManager::GetPlayerBriefList(const List<int32_t>& list, OnBriefs callback) {
  auto tell = [=, this](const Briefs& fetched) {
    for (auto& brief : fetched) myInfoDict[brief->Id] = brief;
    Briefs briefs;
    // Goes by `list`, not by `fetched`, which keeps the order of the board and brings in the
    // players known before. With the list 7, 3, 9 and only 3 known, the server is asked for 7 and
    // 9, and the callback gets 7, 3, 9.
    for (int32_t id : list)
      if (auto brief = myInfoDict.Get(id)) briefs.push_back(brief);
    callback(briefs);
  };
  auto missing = GetQueryList(list);
  if (missing.empty())
    tell(/*fetched=*/{});
  else
    OperPlayerGetInfo::DoOperation(missing, OnBriefs(myRequests.CurrentOwner(), tell));
}

List<int32_t> TopManager::GetQueryList(const List<int32_t>& list) const {
  List<int32_t> missing;
  for (int32_t id : list)
    if (!myInfoDict.contains(id)) missing.push_back(id);
  return missing;
}

void TopManager::GetMeRanking(TopType topType, int32_t gameId, Callback<void(int32_t)> callback) {
  // The place isn't kept: each call asks the server again.
  OperPlayerTopGetRanking::DoOperation(topType, gameId, [=](const IntResponse& rep) { callback(rep.Val); });
}

// The window has closed: when it opens again, the boards are fetched anew.
void TopManager::MarkAsDirty() {
  myTopDict.clear();
  myInfoDict.clear();
  myRequests.DropCallbacks();
}

Ref<PlayerBriefInfo> TopManager::ConvertPlayer(const Player& player) {
  auto brief = New<PlayerBriefInfo>();
  brief->Id = player.Id;
  brief->Name = player.Name;
  brief->Icon = player.Icon;
  brief->Male = player.Gender == GenderType::Male;
  brief->Rank = player.Rank;
  brief->Score = player.Score();
  brief->FansCount = player.FansCount;
  brief->FollowersCount = player.FollowersCount;
  brief->Level = player.Level;
  brief->LikedCount = player.LikedCount;
  brief->CreditScore = player.CreditScore();
  brief->LastConnectTime = player.LastConnectTime;
  brief->IsLastLongReturning = player.IsLastLongReturning;
  brief->GuildId = player.GuildId;
  brief->Season = player.Season;
  for (auto& [gameClassId, data] : player.DataGameRecord) {
    auto scores = New<PlayerGameScoreData>();
    scores->GameClassId = gameClassId;
    scores->GameScore = data->GameScore;
    scores->WeekGameScore = data->WeekGameScore;
    brief->GameScores.push_back(scores);
  }
  return brief;
}

int32_t TopManager::GetScore(const PlayerBriefInfo& info, TopType topType, int32_t gameId) {
  auto scores = info.GameScoreDict().Get(gameId);
  if (!scores) return 0;
  if (topType == TopType::GameScoreTop) return scores->GameScore;
  if (topType == TopType::GameScoreWeekTop) return scores->WeekGameScore;
  // For RankTop and BossChallengeTop everybody has 0 here, so Sort takes all players as equal.
  return 0;
}

// The highest score comes first. The comparison has to stay a strict one, so that of two equal
// scores neither goes before the other.
void TopManager::Sort(Briefs& list, TopType topType, int32_t gameId) {
  ::Sort(list, [&](auto& a, auto& b) { return GetScore(*a, topType, gameId) > GetScore(*b, topType, gameId); });
}

// A help in the search for a fault, which nothing calls by itself: logs the ids on a board, and those of `other` to
// compare them with. In spite of its name it checks nothing.
void TopManager::AssertList(const Briefs& list, const List<int32_t>& other, const Text& assertObj) {
  Text listed, others;
  for (auto& brief : list) listed += Format("{0},", brief->Id);
  for (int32_t id : other) others += Format("{0},", id);
  for (auto& ids : {listed, others}) LogUtils::Debug("{}:{}", assertObj, ids);
}
