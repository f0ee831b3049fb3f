// Tournaments of eight teams, which are always about to begin. Who has a team of that kind is signed up; sample players
// are the other teams. The slots lie in a heap: 1 is the winner's, and 2n and 2n + 1 play for n. Only the games of real
// players and of their next opponents are played; the others are drawn by lot.

#include "core/random_utils.h"
#include "guilds/competition.h"
#include "server/account.h"
#include "server/bans.h"
#include "server/child_protection.h"
#include "server/game/game_service.h"
#include "server/game/match.h"
#include "server/rewards.h"
#include "server/social.h"
#include "server/spectating.h"
#include "server/teams.h"

namespace {

constexpr int32_t kTeams = 8;
constexpr int64_t kTimeToGather = 30'000, kTimeBetweenGames = 20'000, kTimeToVote = 30'000;

int32_t Lot() { return static_cast<int32_t>(RandomUtils::Below(2)); }
int32_t Depth(int32_t slot) { return std::bit_width(static_cast<uint32_t>(slot)) - 1; }

struct Tournament {
  struct Slot {
    int32_t teamId = 0, score = 0;
    int32_t gameId = 0;   // that is played for it
    bool isReal = false;  // whether real players are in that; they come before the sample teams
  };
  struct Entrant {
    List<int32_t> players;
    bool isReal = false, isOut = false;
    Set<int32_t> fled;  // from its present game
    Ref<CompGiveupVoteInfo> vote;
  };

  // Its own: a client in the same process may load its tables anew.
  std::optional<CompetitionInfo> info;

  int64_t due = 0;    // the start, then the next games, then the next sign-up
  int32_t round = 0;  // the first slot that is played for; 0 while players sign up
  bool isPlaying = false, isClosed = false;
  std::array<Slot, 2 * kTeams> slots{};
  Map<int32_t, Entrant> teams;

  // The peak tournament shows the same slots as a final with two groups below it.
  int32_t Levels() const { return info->Id == CompetitionManager::kPeakId ? 2 : 1; }
  int32_t Height(int32_t level) const { return Levels() == 1 ? Depth(kTeams) : level == 0 ? 1 : Depth(kTeams) - 1; }
  int32_t SlotOf(int32_t teamId) const {
    return static_cast<int32_t>(std::ranges::find(slots, teamId, &Slot::teamId) - slots.begin());
  }
  bool IsInGame(int32_t teamId) const {
    auto& next = slots[SlotOf(teamId) / 2];
    return next.gameId != 0 && next.teamId == 0;
  }
  int32_t TeamOf(int32_t playerId) const {
    for (auto& [id, team] : teams)
      if (round > 0 && team.isReal && !team.isOut && team.players.contains(playerId)) return id;
    return 0;
  }
};

class TournamentService : public Service {
 public:
  void Started() override {
    server->Get<GameService>().OnMatchFinished.Add(this, &TournamentService::Finished);
    server->Get<GameService>().OnPlayerLeft.Add(this, &TournamentService::Fled);
    for (auto& [id, info] : CompetitionManager::InfoDict) {
      auto& cup = myCups[id];
      cup.info = info;
      auto last = saved.Tops.Get(id);
      Begin(cup, {});  // so that there is a last one
      while (cup.round > 0 || cup.isClosed) Advance(cup);
      if (last) saved.Tops[id] = last;
    }
  }

  // A vote ends at the latest when the next games begin.
  void Step() override {
    for (auto& [id, cup] : myCups) {
      bool isDue = LocalServer::Now() >= cup.due;
      for (auto& [teamId, team] : cup.teams)
        if (team.vote && (LocalServer::Now() >= team.vote->EndTime || (isDue && !cup.isPlaying)))
          CountVotes(cup, teamId);
      if (isDue) Advance(cup);
    }
  }

  // What has happened to him while he was away. A new lobby shows his cup by itself.
  void PlayerConnected(Player& player, bool isReconnect) override {
    if (auto* msgType = myMissed.Find(player.Id); msgType && isReconnect)
      server->PushTo(player.Id, *msgType, New<MessageData>());
    myMissed.erase(player.Id);
    if (auto result = saved.Results.Get(player.Id)) {
      saved.Results.erase(player.Id);
      TellResult(player, result);
    }
  }

  Ref<ResponseData> SignUp(Call& call, Player& player, TeamService& teams, const IntArrayRequest& req) {
    auto& cup = RequireTournament(req.ValArray[0]);
    Require(cup.round == 0 && !cup.isClosed, ErrCode::COMPETITION_NOT_PREPAREING);
    Require(StatusOf(player)->Status == PlayerCompetitionStatus::None, ErrCode::COMPETITION_SIGN_UP_DUPLICATE);
    if (server->Get<AccountService>().NeedsLesson(player.Id)) {  // the lobby after it asks for his status again
      server->Get<GameService>().CreateMatch(AccountService::LessonFor(player.Id));
      teams.RemovePlayer(player.Id);
      return New<ResponseData>();
    }
    Require(player.Rank >= cup.info->Rank, ErrCode::PLAYER_COMPETITION_SIGNUP_RANK_ERROR);
    if (req.ValArray[1] != 0 && player.CPLevel != ChildProtectLevel::Adult) {
      call.Fail(ErrCode::PLAYER_COMPETITION_SIGNUP_CP_WARNING);
      return WithValue<FloatResponse>(server->Get<ChildProtectionService>().TimeLeft(player) / 1000);
    }
    auto team = teams.Make(cup.info->GetGameId(0), GameListType::Competition);
    auto data = New<TeamCompetitionData>();
    data->CompetitionId = cup.info->Id;
    team->UserData = data;
    teams.AddLeader(team, player);
    if (CountSignedUp(cup) == 1) cup.due = std::max(cup.due, LocalServer::Now() + kTimeToGather);
    return New<ResponseData>();
  }

  void Cancel(Player& player, TeamService& teams) {
    Require(SignedUpFor(player.Id) != 0, ErrCode::PLAYER_NOT_IN_COMPETITION);
    teams.RemovePlayer(player.Id);
  }

  Ref<ResponseData> Query(Player& player, const IntArrayRequest& req) {
    auto& words = req.ValArray;
    auto kind = static_cast<CompQueryType>(words[0]);
    if (kind == CompQueryType::PlayerStatus) return StatusOf(player);
    if (kind == CompQueryType::CompetitionStatusAll) {
      auto rep = New<CompetitionStatusAllResponse>();
      for (auto& [id, cup] : myCups) rep->StatusDict[id] = StatusOf(cup);
      return rep;
    }
    auto& cup = RequireTournament(words[1] != 0 ? words[1] : StatusOf(player)->CompetitionId);
    if (kind == CompQueryType::CompetitionStatus) return StatusOf(cup);
    if (kind == CompQueryType::CompetitionSubGroup) return Group(cup, words[3], words[4]);
    return Index(cup, cup.TeamOf(player.Id), words[3] != 0);
  }

  auto QueryTop(const IntRequest& req) {
    RequireTournament(req.Val);
    return saved.Tops.at(req.Val);
  }

  auto GiveUp(Player& player, const IntArrayRequest& req) {
    using Giveup = OperPlayerCompetitionGiveup;
    auto& cup = RequireTournament(StatusOf(player)->CompetitionId);
    int32_t teamId = cup.TeamOf(player.Id);
    Require(teamId != 0 && !cup.IsInGame(teamId), ErrCode::PLAYER_COMPETITION_TEAM_STATUS_NOT_WAIT);
    auto& team = cup.teams.at(teamId);
    if (req.ValArray[0] == Giveup::kStartVote) {
      Require(!team.vote, ErrCode::PLAYER_COMPETITION_TEAM_GIVEUP_DUPLICATE);
      int64_t end = LocalServer::Now() + kTimeToVote;
      (team.vote = New<CompGiveupVoteInfo>())->EndTime = cup.isPlaying ? end : std::min(end, cup.due);
    }
    Require(bool(team.vote), ErrCode::PLAYER_COMPETITION_TEAM_NOT_VOTING);
    if (req.ValArray[0] == Giveup::kQueryVote) return team.vote;
    Require(!team.vote->Votes.contains(player.Id), ErrCode::PLAYER_COMPETITION_TEAM_VOTE_DUPLICATE);
    team.vote->Votes[player.Id] = req.ValArray[0] == Giveup::kStartVote || req.ValArray[1] != 0;
    for (int32_t id : team.players)
      if (LocalServer::IsSamplePlayer(id)) team.vote->Votes[id] = true;
    if (team.vote->Votes.size() == team.players.size()) team.vote->EndTime = LocalServer::Now() + 3000;
    auto msg = New<CompGiveupVoteInfoMsg>();
    msg->Info = team.vote;
    Tell(team, MsgType::PLAYER_COMPETITION_VOTE_INFO, msg);
    return team.vote;
  }

  List<int32_t> Members(int32_t teamId) const {
    for (auto& [id, cup] : myCups)
      if (auto* team = cup.teams.Find(teamId)) return team->players;
    return {};
  }

  bool IsPlaying(int32_t playerId) const {
    return std::ranges::any_of(myCups, [&](auto& cup) { return cup.second.TeamOf(playerId) != 0; });
  }

  struct Saved {
    SavedMap<int32_t, Ref<PlayerCompetitonResult>> Results;  // by player, of who is away
    Map<int32_t, Ref<CompGroupResult>> Tops;                 // how the last of each cup ended
    DESCRIBE(Saved, Results, Tops)
  } saved;

 private:
  Tournament& RequireTournament(int32_t id) {
    Require(myCups.contains(id), id == 0 ? ErrCode::PLAYER_NOT_IN_COMPETITION : ErrCode::COMPETITION_NOT_EXIST);
    return myCups.at(id);
  }

  void Tell(const Tournament::Entrant& team, int32_t msgType, const Ref<GSerializable>& msg) {
    for (int32_t id : team.players) server->PushTo(id, msgType, msg);
  }

  // Whether his cup has begun, which he also hears later.
  void TellStart(const Team& team, int32_t msgType) {
    for (auto& member : team.Members())
      server->IsOnline(member->PlayerId) ? server->PushTo(member->PlayerId, msgType, New<MessageData>())
                                         : void(myMissed[member->PlayerId] = msgType);
  }

  // ---- what is asked

  int32_t SignedUpFor(int32_t playerId) {
    auto team = server->Get<TeamService>().TeamOf(playerId);
    auto data = team ? team->UserData.As<TeamCompetitionData>() : nullptr;
    return data ? data->CompetitionId : 0;
  }

  int32_t CountSignedUp(const Tournament& cup) {
    return static_cast<int32_t>(std::ranges::count_if(
        server->Players(), [&](auto& player) { return SignedUpFor(player.first) == cup.info->Id; }));
  }

  Ref<CompetitionPlayerStatusResponse> StatusOf(const Player& player) {
    auto rep = New<CompetitionPlayerStatusResponse>();
    if ((rep->CompetitionId = SignedUpFor(player.Id)) != 0) rep->Status = PlayerCompetitionStatus::SignUp;
    for (auto& [id, cup] : myCups) {
      if (cup.TeamOf(player.Id) != 0) {
        rep->Status = PlayerCompetitionStatus::Started;
        rep->CompetitionId = id;
        rep->EnterGameTime = cup.isPlaying ? 0 : cup.due;
      }
    }
    return rep;
  }

  Ref<CompetitionStatusResponse> StatusOf(const Tournament& cup) {
    auto rep = New<CompetitionStatusResponse>();
    rep->Status = cup.round > 0  ? CompetitionStatus::Started
                  : cup.isClosed ? CompetitionStatus::Close
                                 : CompetitionStatus::SignUp;
    rep->Time = static_cast<float>(cup.due - LocalServer::Now()) / 1000;
    rep->GameClassId = cup.info->GetGameId(0);
    rep->TotalCount = 2 * (kTeams - 1) + CountSignedUp(cup);
    return rep;
  }

  static Ref<CompetitionIndexResponse> Index(const Tournament& cup, int32_t teamId, bool withTree) {
    auto rep = New<CompetitionIndexResponse>();
    rep->TeamId = teamId;
    for (int32_t level = 0; level < cup.Levels(); ++level) {
      auto& states = rep->GroupStatusLists.emplace_back();
      List<Ref<CompGroupBriefInfo>> groups;
      for (int32_t index = 0; index < 1 << level; ++index) {
        auto& group = *groups.emplace_back(New<CompGroupBriefInfo>());
        group.Level = level;
        group.Index = index;
        if (level + 1 < cup.Levels()) group.Children = {0, 1};
        bool waits = Depth(cup.round) >= level + cup.Height(level);
        states.push_back(cup.slots[(1 << level) + index].teamId != 0 ? CompGroupStatus::End
                         : waits                                     ? CompGroupStatus::Wait
                                                                     : CompGroupStatus::Game);
      }
      if (withTree) rep->GroupBriefLists.push_back(groups);
    }
    if (teamId == 0) return rep;
    int32_t slot = cup.SlotOf(teamId);
    if (cup.Levels() == 2 && slot > 1) rep->BelongGroups = {1, (slot >> (Depth(slot) - 1)) - 2};
    if (cup.Levels() == 1 || Depth(slot) <= 1) {
      rep->BelongGroups.push_back(0);
      rep->BelongGroups.push_back(0);
    }
    return rep;
  }

  Ref<CompetitionGroupResponse> Group(const Tournament& cup, int32_t level, int32_t index) {
    Require(level >= 0 && level < cup.Levels() && index >= 0 && index < 1 << level, ErrCode::COMPETITION_INDEX_WRONG);
    auto rep = New<CompetitionGroupResponse>();
    auto& group = *(rep->Group = New<CompGroupInfo>());
    group.Level = level;
    group.Index = index;
    for (int32_t depth = 0; depth <= cup.Height(level); ++depth) {
      auto& nodes = group.NodeLists.emplace_back();
      for (int32_t i = 0; i < 1 << depth; ++i) {
        int32_t slotIndex = (((1 << level) + index) << depth) + i;
        auto& slot = cup.slots[slotIndex];
        auto& parent = depth == 0 ? slot : cup.slots[slotIndex / 2];  // the last slot is its group's goal
        auto& node = *nodes.emplace_back(New<CompNodeInfo>());
        node.Level = depth;
        node.Index = i;
        node.ParentIndex = i / 2;
        node.teamId = slot.teamId;
        node.Score = depth == 0 ? ScoreOfWinner(cup, slotIndex) : slot.score;
        node.Dead = parent.teamId == 0 && slot.teamId != 0 && cup.teams.at(slot.teamId).isOut;
        if (int64_t rowId = VideoRowIdOf(*server, slot.gameId)) rep->GameVideos[slot.gameId] = rowId;
        node.ChildGameId = slot.gameId;
        node.ChildGameStarted = slot.gameId != 0;
        node.Status = parent.teamId != 0                ? CompGameStatus::End
                      : depth > 0 && parent.gameId != 0 ? CompGameStatus::Game
                                                        : CompGameStatus::Wait;
        if (depth < cup.Height(level)) node.Children = {2 * i, 2 * i + 1};
      }
    }
    for (auto& [id, entrant] : cup.teams) {
      auto& team = *(rep->TeamDict[id] = New<CompTeamInfo>());
      team.TeamId = id;
      for (int32_t playerId : entrant.players) team.Players.emplace_back(New<CompPlayerInfo>())->PlayerId = playerId;
    }
    return rep;
  }

  // In the game for that slot; its own score is that of the next one.
  static int32_t ScoreOfWinner(const Tournament& cup, int32_t slotIndex) {
    auto &one = cup.slots[2 * slotIndex], &other = cup.slots[2 * slotIndex + 1];
    return cup.slots[slotIndex].teamId == 0 ? 0 : cup.slots[slotIndex].teamId == one.teamId ? one.score : other.score;
  }

  // ---- its course

  void Advance(Tournament& cup) {
    if (cup.round == 0) return EndPhase(cup);
    bool started = std::exchange(cup.isPlaying, true);
    for (int32_t slot = cup.round; slot < 2 * cup.round && !started; ++slot) Play(cup, slot);
    for (int32_t slot = cup.round; slot < 2 * cup.round; ++slot) {
      if (cup.slots[slot].teamId != 0) continue;
      if (server->Get<GameService>().Find(cup.slots[slot].gameId)) return;
      auto fled = [&](int32_t side) {  // nobody real is left of it; the match hasn't even begun
        auto& team = cup.teams.at(cup.slots[2 * slot + side].teamId);
        return team.isReal && std::ranges::all_of(team.players, [&](int32_t id) {
                 return LocalServer::IsSamplePlayer(id) || team.fled.contains(id);
               });
      };
      Decide(cup, slot, fled(0) != fled(1) ? fled(0) : Lot(), 3, 0);
    }
    cup.isPlaying = false;
    cup.round /= 2;
    bool watched = std::any_of(cup.teams.begin(), cup.teams.end(),
                               [](auto& team) { return team.second.isReal && !team.second.isOut; });
    cup.due = LocalServer::Now() + (watched ? kTimeBetweenGames : 0);
    if (cup.round == 0) End(cup);
  }

  // Of the sign-up, or of the pause before it. Those who came first have their places.
  void EndPhase(Tournament& cup) {
    cup.due = LocalServer::Now() + cup.info->SignUpDuration * 1000;
    if (std::exchange(cup.isClosed, false)) return;
    auto& teams = server->Get<TeamService>();
    List<Ref<Team>> entered;
    for (auto& [id, player] : server->Players())
      if (SignedUpFor(id) == cup.info->Id && teams.TeamOf(id)->TeamLeaderId == id) entered.push_back(teams.TeamOf(id));
    std::ranges::sort(entered, {}, [](auto& team) { return team->Id; });
    for (; entered.Count() > kTeams; entered.pop_back()) {
      TellStart(*entered.back(), MsgType::PLAYER_COMPETITION_START_FAILED);
      teams.Dismiss(entered.back());
    }
    if (!entered.empty()) Begin(cup, entered);
  }

  void Begin(Tournament& cup, const List<Ref<Team>>& entered) {
    cup.slots = {};
    cup.teams.clear();
    cup.round = kTeams / 2;
    cup.due = LocalServer::Now() + kTimeBetweenGames;
    List<int32_t> samples;  // that no real team has invited
    for (int32_t id = LocalServer::kFirstSampleId; LocalServer::IsSamplePlayer(id); ++id)
      if (SignedUpFor(id) != cup.info->Id) samples.push_back(id);
    for (int32_t n = 0; n < kTeams; ++n) {
      auto& team = cup.teams[cup.slots[kTeams + n].teamId = ++myLastTeamId];
      if (!(team.isReal = entered.HasIndex(n))) {
        team.players = {samples[samples.Count() - 2 * (kTeams - n)], samples[samples.Count() - 2 * (kTeams - n) + 1]};
        continue;
      }
      team.players = {entered[n]->TeamLeaderId};
      for (auto& member : entered[n]->Members(false))
        if (!member->IsRobot && !team.players.contains(member->PlayerId)) team.players.push_back(member->PlayerId);
      TellStart(*entered[n], MsgType::PLAYER_COMPETITION_START);
      server->Get<TeamService>().Dismiss(entered[n]);
    }
  }

  // Who is away is waited for, as in any match. A real team that has given up loses.
  void Play(Tournament& cup, int32_t slot) {
    auto& games = server->Get<GameService>();
    MatchOrder order{.gameClassId = cup.info->GetGameId(0), .listType = GameListType::Competition};
    bool played = slot > 1 && cup.slots[slot ^ 1].isReal;
    for (int32_t side : {0, 1}) {
      auto& team = cup.teams.at(cup.slots[2 * slot + side].teamId);
      bool there = false;
      for (int32_t id : team.players) {
        bool comes = !LocalServer::IsSamplePlayer(id) && !team.isOut && games.ResumableClassId(id) == 0 &&
                     !IsBannedFromMatches(*server, id);
        if (comes || LocalServer::IsSamplePlayer(id)) order.seats.push_back({id, side});
        there |= comes;
      }
      if (team.isReal && !there) return Decide(cup, slot, 1 - side, 0, 0);
      played |= cup.slots[slot].isReal |= there;
    }
    if (!played) return Decide(cup, slot, (slot + myLastTeamId / kTeams) % 2, 30, 19 + slot);
    cup.slots[slot].gameId = games.CreateMatch(order).game->Id;
    for (int32_t side : {0, 1}) cup.teams.at(cup.slots[2 * slot + side].teamId).fled.clear();
    SetTournamentLevel(*server, cup.slots[slot].gameId, Depth(slot));
  }

  void Fled(int32_t playerId) {
    for (auto& [id, cup] : myCups)
      if (int32_t teamId = cup.TeamOf(playerId)) cup.teams.at(teamId).fled.Add(playerId);
  }

  // A side loses when its real players have all left, whatever the score was. A draw goes to who has played better.
  void Finished(const MatchResult& result) {
    for (auto& [id, cup] : myCups)
      for (int32_t slot = 1; slot < kTeams; ++slot) {
        if (cup.slots[slot].gameId != result.gameId || cup.slots[slot].teamId != 0) continue;
        auto fled = [&](int32_t side) {
          auto& team = cup.teams.at(cup.slots[2 * slot + side].teamId);
          return team.isReal && std::ranges::none_of(result.lines, [&](auto& line) {
                   int32_t playerId = line.player->PlayerId;
                   return !line.hasLeft && !LocalServer::IsSamplePlayer(playerId) && team.players.contains(playerId);
                 });
        };
        int32_t lead = 0;  // of the second side
        for (auto& line : result.lines)
          lead += line.player->Faction == 1 ? line.data->GameScore : -line.data->GameScore;
        int32_t winner = fled(0) != fled(1)       ? fled(0)
                         : result.winFaction >= 0 ? result.winFaction
                         : lead != 0              ? lead > 0
                                                  : Lot();
        Decide(cup, slot, winner, result.factionScores.Get(winner), result.factionScores.Get(1 - winner));
      }
  }

  void Decide(Tournament& cup, int32_t slot, int32_t winner, int32_t score, int32_t loserScore) {
    auto &won = cup.slots[2 * slot + winner], &lost = cup.slots[2 * slot + 1 - winner];
    won.score = score;
    lost.score = loserScore;
    cup.slots[slot].teamId = won.teamId;
    cup.slots[slot].score = score;
    Report(cup, won.teamId, CompTeamChangeReason::Win_GameEnd);
    Report(cup, lost.teamId, CompTeamChangeReason::Lose_GameEnd);
  }

  void CountVotes(Tournament& cup, int32_t teamId) {
    auto& team = cup.teams.at(teamId);
    auto votes = std::exchange(team.vote, nullptr)->Votes;
    bool passed =
        2 * std::count_if(votes.begin(), votes.end(), [](auto& vote) { return vote.second; }) > team.players.Count();
    Tell(team, MsgType::PLAYER_COMPETITION_VOTE_END, WithValue<IntMsg>(passed));
    if (passed) Report(cup, teamId, CompTeamChangeReason::Lose_Giveup);
  }

  void Report(Tournament& cup, int32_t teamId, CompTeamChangeReason reason) {
    auto& team = cup.teams.at(teamId);
    if (!team.isReal || team.isOut) return;
    auto told = New<PlayerCompetitonResult>();
    auto& result = *told;
    int32_t slot = cup.SlotOf(teamId), depth = Depth(slot);
    result.CompetitionId = cup.info->Id;
    result.GroupLevelCount = cup.Levels();
    result.ChangeReason = reason;
    // Who comes to the final has won his group; who loses there was in the final.
    result.GroupLevel = cup.Levels() == 2 && (depth > 1 || (depth == 1 && result.IsWin()));
    result.NodeLevel = depth - result.GroupLevel;
    result.GroupIndex = result.GroupLevel == 0 ? 0 : (slot >> (depth - 1)) - 2;
    result.Players = team.players;
    result.PlayerCharacterIds = Heroes(team.players);
    team.isOut = result.IsEnd = !result.IsWin() || slot == 1;
    for (int32_t id : team.players)
      server->IsOnline(id) || LocalServer::IsSamplePlayer(id) ? TellResult(server->GetPlayer(id), told)
                                                              : void(saved.Results[id] = told);
  }

  // The client books the rewards when it hears of them.
  void TellResult(Player& player, const Ref<PlayerCompetitonResult>& result) {
    auto msg = New<PlayerCompetitionResultMsg>();
    msg->Result = result;
    if (result->IsEnd) msg->RewardList = Honour(player, *result);
    server->PushTo(player.Id, MsgType::PLAYER_COMPETITION_RESULT, msg);
  }

  RewardRows Honour(Player& player, const PlayerCompetitonResult& result) {
    auto& info = *CompetitionManager::GetInfo(result.CompetitionId);
    auto last = New<PlayerCompResult>();
    last->CompId = info.Id;
    last->GameClassId = info.GetGameId(0);
    last->Players = result.Players;
    last->GroupLevel = result.GroupLevel;
    last->GroupLevelCount = result.GroupLevelCount;
    last->NodeLevel = result.NodeLevel;
    auto msg = New<PlayerCompetitionDataUpdateMsg>();
    auto& data = *(msg->CompetitionData = player.CompetitionData);
    auto& best = data.BestDict[last->CompId];
    if (!best || last->GroupLevel + last->NodeLevel <= best->GroupLevel + best->NodeLevel) best = last;
    data.LastDict[last->CompId] = last;
    server->PushTo(player.Id, MsgType::PLAYER_COMPETITION_DATA_UPDATE, msg);
    return GiveFixedReward(player, info.GetRewardId(result.GroupLevelCount, result.GroupLevel, result.NodeLevel),
                           DCSourceOperate::Competition);
  }

  Map<int32_t, int32_t> Heroes(const List<int32_t>& players) {
    Map<int32_t, int32_t> heroes;
    for (int32_t id : players) heroes[id] = server->GetPlayer(id).CharacterClassId;
    return heroes;
  }

  void End(Tournament& cup) {
    cup.isClosed = true;
    cup.due = LocalServer::Now() + cup.info->DelayEnd * 1000;
    auto& top = *(saved.Tops[cup.info->Id] = New<CompGroupResult>());
    top.CompId = cup.info->Id;
    top.GameClassId = cup.info->GetGameId(0);
    top.NodeLists.resize(Depth(kTeams) + 1);
    for (int32_t slot = 1; slot < 2 * kTeams; ++slot) {
      auto& team = *top.NodeLists[Depth(slot)].emplace_back(New<CompTeamInfoShort>());
      team.TeamId = cup.slots[slot].teamId;
      team.Players = cup.teams.at(team.TeamId).players;
      team.Chars = Heroes(team.Players);
    }
  }

  Map<int32_t, Tournament> myCups;
  Map<int32_t, int32_t> myMissed;  // by player: the type of a push
  int32_t myLastTeamId = 0;
};

}  // namespace

List<int32_t> CompetitionTeamMembers(LocalServer& server, int32_t teamId) {
  return server.Get<TournamentService>().Members(teamId);
}

bool PlaysInTournament(LocalServer& server, int32_t playerId) {
  return server.Get<TournamentService>().IsPlaying(playerId);
}

SERVICE(TournamentService)
ANSWER(PLAYER_COMPETITION_SIGN_UP, &TournamentService::SignUp)
ANSWER(PLAYER_COMPETITION_SIGN_UP_CANCEL, &TournamentService::Cancel)
ANSWER(PLAYER_COMPETITION_QUERY, &TournamentService::Query)
ANSWER(PLAYER_COMPETITION_QUERY_TOP, &TournamentService::QueryTop)
ANSWER(PLAYER_COMPETITION_GIVEUP, &TournamentService::GiveUp)
