// Tournaments of eight teams, which players know as cups. There is always one to sign up for: that means having a team
// of its kind. Teams of sample players, whom the server plays itself, fill the free places.
//
// A tournament is a tree of slots that lie in an array: slot 1 is the winner's, and the teams in slots 2n and 2n + 1
// play for slot n. So the eight teams begin in the slots 8 to 15. Only the games of real players and of their next
// opponents are really played; the others are decided by lot.

#include "server/tournaments.h"

#include "core/random_utils.h"
#include "guilds/competition.h"
#include "model/game_info.h"
#include "model/game_manager.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/source_operate.h"
#include "server/account.h"
#include "server/bans.h"
#include "server/child_protection.h"
#include "server/events.h"
#include "server/game/game_service.h"
#include "server/game/match.h"
#include "server/news.h"
#include "server/rewards.h"
#include "server/spectating.h"
#include "server/team_checks.h"
#include "server/teams.h"

namespace {

constexpr int32_t kTeams = 8;
// All in ms.
constexpr int64_t kTimeToGather = 30'000;  // the least time from the first team that signs up to the start
constexpr int64_t kTimeBetweenGames = 20'000;
constexpr int64_t kTimeToVote = 30'000;

int32_t DrawSide() { return static_cast<int32_t>(RandomUtils::Below(2)); }
// What is played in a tournament. This server always takes the first game of its row in the table.
int32_t GameOf(const CompetitionInfo& info) { return info.GetGameId(/*index=*/0); }

// How many games there are between the slot and the winner's: 0 for that one itself.
int32_t Depth(int32_t slot) { return std::bit_width(static_cast<uint32_t>(slot)) - 1; }
// One of the two slots whose teams play for this one; `side` is 0 or 1.
int32_t SlotBelow(int32_t slot, int32_t side) { return 2 * slot + side; }

struct Tournament {
  struct Slot {
    int32_t teamId = 0;   // the team that has reached the slot; 0 until that is decided
    int32_t score = 0;    // that team's score in its next game
    int32_t gameId = 0;   // the match that is played for the slot
    bool isReal = false;  // whether real players take part in that match
  };
  struct Entrant {  // a team
    List<int32_t> players;
    List<int32_t> robots;  // sample players who take the seats that the players leave free, the same ones in each game
    bool isReal = false;   // The team is of real players, perhaps with sample players whom they have invited.
    bool isOut = false;
    bool earnsPrize = false;       // It has won a game, or played one to the end.
    Set<int32_t> fled;             // players who have left its present match
    Ref<CompGiveupVoteInfo> vote;  // whether to give up; null while nobody has asked for it
  };

  // A copy of its row in the table: a client in the same process may load its tables anew.
  std::optional<CompetitionInfo> info;

  // When the tournament, the games of this round or the next sign-up start, or have started; as LocalServer::Now().
  int64_t startTime = 0;
  int32_t round = 0;       // the first of the slots that are played for now; 0 while no tournament runs
  bool isPlaying = false;  // whether the games of this round have begun
  bool isClosed = false;   // whether the next sign-up is still to begin
  std::array<Slot, 2 * kTeams> slots{};
  Map<int32_t, Entrant> teams;

  // Clients show a tournament as groups on one or two levels. The peak tournament's slots are a final on level 0, and
  // below it two groups on level 1.
  int32_t Levels() const { return info->Id == CompetitionManager::kPeakId ? 2 : 1; }
  // The number of games that a team must win in a group of this level.
  int32_t Height(int32_t level) const {
    if (Levels() == 1) return Depth(kTeams);
    return level == 0 ? 1 : Depth(kTeams) - 1;
  }
  // The furthest slot that the team has reached. It stands before those through which the team has come.
  int32_t SlotOf(int32_t teamId) const {
    return static_cast<int32_t>(std::ranges::find(slots, teamId, &Slot::teamId) - slots.begin());
  }
  bool HasLost(int32_t teamId) const {
    int32_t slot = SlotOf(teamId);
    return slot > 1 && slots[slot / 2].teamId != 0;  // Another team has reached the next slot.
  }
  bool IsInGame(int32_t teamId) const {
    auto& next = slots[SlotOf(teamId) / 2];
    return next.gameId != 0 && next.teamId == 0;
  }
  // The real team in which the player still takes part, or 0.
  int32_t TeamOf(int32_t playerId) const {
    for (auto& [id, team] : teams)
      if (round > 0 && team.isReal && !team.isOut && team.players.contains(playerId)) return id;
    return 0;
  }
};

class TournamentService : public Service {
 public:
  void Started() override {
    server->Get<GameService>().OnMatchFinished.Add(this, &TournamentService::MatchFinished);
    server->Get<GameService>().OnPlayerLeft.Add(this, &TournamentService::NoteFlight);
    for (auto& [id, info] : CompetitionManager::InfoDict) {
      auto& cup = myCups[id];
      cup.info = info;
      // A tournament of sample players is played at once, so that there is a last one to be shown.
      auto lastTop = saved.Tops.Get(id);
      Begin(cup, /*entered=*/{});
      while (cup.round > 0 || cup.isClosed) Advance(cup);  // up to the next sign-up
      if (lastTop) saved.Tops[id] = lastTop;  // the best of the last run, in which real players may have won
    }

    // A tournament ends with the server. Its players get the prizes of the places that they had.
    for (auto& entry : saved.Results) {
      int32_t playerId = entry.first;  // The entry itself can only be read, but the message needs the result's record.
      if (server->FindPlayer(playerId)) TellResult(playerId, saved.Results.Get(playerId), /*withPrize=*/true);
    }
    saved.Results.clear();
  }

  void Step() override {
    for (auto& [id, cup] : myCups) {
      bool isDue = LocalServer::Now() >= cup.startTime;
      bool beginsNextGame = isDue && !cup.isPlaying;  // It doesn't wait for a vote about giving up.
      for (auto& [teamId, team] : cup.teams) {
        if (team.vote && (LocalServer::Now() >= team.vote->EndTime || beginsNextGame)) CountVotes(cup, teamId);
      }
      if (isDue) Advance(cup);
    }
  }

  // Founds a team for the player, which waits for the tournament. The request lists the tournament's id, and whether he
  // wants a warning.
  Ref<ResponseData> SignUp(Call& call, Player& player, TeamService& teams, const IntArrayRequest& req) {
    auto& cup = RequireTournament(req.ValArray[0]);
    Require(cup.round == 0 && !cup.isClosed, ErrCode::COMPETITION_NOT_PREPAREING);
    auto status = StatusOf(player);
    bool isInThisCup = status->CompetitionId == cup.info->Id;
    Require(status->Status == PlayerCompetitionStatus::None,
            isInThisCup ? ErrCode::COMPETITION_SIGN_UP_DUPLICATE : ErrCode::COMPETITION_STATUS_NOT_NONE);
    RequireNotGathering(teams, player);
    if (server->Get<AccountService>().StartLessonInstead(player)) return New<ResponseData>();  // a newcomer
    Require(player.Rank >= cup.info->Rank, ErrCode::PLAYER_COMPETITION_SIGNUP_RANK_ERROR);

    // A minor is warned that his play time may end before the tournament, and reads how many seconds he has left. If he
    // agrees, the client asks again without wanting a warning.
    bool wantsWarning = req.ValArray[1] != 0;
    if (wantsWarning && ChildProtectionService::IsMinor(player)) {
      call.errCode = ErrCode::PLAYER_COMPETITION_SIGNUP_CP_WARNING;
      return WithValue<FloatResponse>(server->Get<ChildProtectionService>().TimeLeft(player) / 1000);
    }

    auto team = teams.Make(GameOf(*cup.info), GameListType::Competition);
    auto data = New<TeamCompetitionData>();
    data->CompetitionId = cup.info->Id;
    team->UserData = data;
    teams.AddLeader(team, player);
    if (CountSignedUp(cup) == 1) cup.startTime = std::max(cup.startTime, LocalServer::Now() + kTimeToGather);
    return New<ResponseData>();
  }

  // Only scripts of a client ask for this. A player leaves the cup by leaving his team.
  void Cancel(Player& player, TeamService& teams) {
    Require(SignedUpFor(player.Id) != 0, ErrCode::PLAYER_NOT_IN_COMPETITION);
    teams.RemovePlayer(player.Id);
  }

  // The client asks for all that it shows of tournaments by this one request.
  Ref<ResponseData> Query(Player& player, const IntArrayRequest& req) {
    // The places of the values. The fourth means something else for a group than for the overview.
    enum Value { Kind, CompetitionId, SubCompetitionId, GroupLevel, GroupIndex, WithTree = GroupLevel };
    auto& values = req.ValArray;
    auto kind = static_cast<CompQueryType>(values[Kind]);
    if (kind == CompQueryType::PlayerStatus) return StatusOf(player);
    if (kind == CompQueryType::CompetitionStatusAll) {
      auto rep = New<CompetitionStatusAllResponse>();
      for (auto& [id, cup] : myCups) rep->StatusDict[id] = StatusOf(cup);
      return rep;
    }
    // Without an id the player means his own tournament.
    int32_t id = values[CompetitionId] != 0 ? values[CompetitionId] : StatusOf(player)->CompetitionId;
    auto& cup = RequireTournament(id);
    if (kind == CompQueryType::CompetitionStatus) return StatusOf(cup);
    if (kind == CompQueryType::CompetitionSubGroup) return Group(cup, values[GroupLevel], values[GroupIndex]);
    return Overview(cup, cup.TeamOf(player.Id), values[WithTree] != 0);  // CompQueryType::CompetitionSubIndex
  }

  auto QueryTop(const IntRequest& req) {
    RequireTournament(req.Val);
    return saved.Tops.at(req.Val);
  }

  // Between two games the members of a team can vote for giving up. Whoever asks for the vote has agreed. The sample
  // players vote last, and agree if all others have. The request lists the operation, and for a vote that is cast
  // whether the player agrees.
  auto GiveUp(Player& player, const IntArrayRequest& req) {
    using Giveup = OperPlayerCompetitionGiveup;
    constexpr int64_t kTimeToSeeVotes = 3000;  // The result stands for so long once all have voted.
    int32_t operation = req.ValArray[0];
    auto& cup = RequireTournament(StatusOf(player)->CompetitionId);
    int32_t teamId = cup.TeamOf(player.Id);
    Require(teamId != 0 && !cup.IsInGame(teamId), ErrCode::PLAYER_COMPETITION_TEAM_STATUS_NOT_WAIT);
    auto& team = cup.teams.at(teamId);

    if (operation == Giveup::kStartVote) {
      Require(!team.vote, ErrCode::PLAYER_COMPETITION_TEAM_GIVEUP_DUPLICATE);
      team.vote = New<CompGiveupVoteInfo>();
      team.vote->TeamId = teamId;
      auto place = MakeResult(cup, teamId, CompTeamChangeReason::Lose_Giveup);
      team.vote->GroupLevel = place->GroupLevel;
      team.vote->GroupIndex = place->GroupIndex;
      team.vote->NodeLevel = place->NodeLevel;
      team.vote->NodeIndex = place->NodeIndex;
      team.vote->EndTime = LocalServer::Now() + kTimeToVote;
      // The next game doesn't wait for the vote. While the others still play, nobody knows yet when that begins.
      if (!cup.isPlaying) team.vote->EndTime = std::min(team.vote->EndTime, cup.startTime);
    }
    Require(bool(team.vote), ErrCode::PLAYER_COMPETITION_TEAM_NOT_VOTING);
    if (operation == Giveup::kQueryVote) return team.vote;

    Require(!team.vote->Votes.contains(player.Id), ErrCode::PLAYER_COMPETITION_TEAM_VOTE_DUPLICATE);
    bool agrees = operation == Giveup::kStartVote || req.ValArray[1] != 0;
    auto& votes = team.vote->Votes;
    votes[player.Id] = agrees;
    auto hasVoted = [&](int32_t id) { return LocalServer::IsSamplePlayer(id) || votes.contains(id); };
    if (std::ranges::all_of(team.players, hasVoted)) {
      bool allAgree = std::ranges::all_of(votes, [](auto& vote) { return vote.second; });
      for (int32_t id : team.players)
        if (LocalServer::IsSamplePlayer(id)) votes[id] = allAgree;
      team.vote->EndTime = LocalServer::Now() + kTimeToSeeVotes;
    }

    auto msg = New<CompGiveupVoteInfoMsg>();
    msg->Info = team.vote;
    Tell(team, MsgType::PLAYER_COMPETITION_VOTE_INFO, msg);
    return team.vote;
  }

  // Empty when no tournament has such a team.
  List<int32_t> Members(int32_t teamId) const {
    for (auto& [id, cup] : myCups)
      if (auto* team = cup.teams.Find(teamId)) return team->players;
    return {};
  }

  bool IsPlaying(int32_t playerId) const {
    return std::ranges::any_of(myCups, [&](auto& cup) { return cup.second.TeamOf(playerId) != 0; });
  }

  struct Saved {
    // By player of a running tournament: the result that he would have if his team lost now.
    SavedMap<int32_t, Ref<PlayerCompetitonResult>> Results;
    Map<int32_t, Ref<CompGroupResult>> Tops;  // by tournament: how the last one of its kind ended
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

  // Tells a team whether its tournament has begun. A client that logs in anew asks for that by itself.
  void TellStart(const Team& team, int32_t msgType) {
    for (auto& member : team.Members()) server->Get<NewsService>().TellUntilLogin(member->PlayerId, msgType);
  }

  // ---- what is asked

  // The tournament for which the player has a team, or 0.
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
    rep->CompetitionId = SignedUpFor(player.Id);
    if (rep->CompetitionId != 0) rep->Status = PlayerCompetitionStatus::SignUp;
    // Who plays in a tournament can't sign up for another, so this is the only one.
    for (auto& [id, cup] : myCups) {
      if (cup.TeamOf(player.Id) != 0) {
        rep->Status = PlayerCompetitionStatus::Started;
        rep->CompetitionId = id;
        // When his next game begins; 0 while those of this round are played.
        rep->EnterGameTime = cup.isPlaying ? 0 : cup.startTime;
      }
    }
    return rep;
  }

  // When the sign-up or the pause ends. While a tournament is played, clients show when the next sign-up begins. This
  // is the latest time at which it can.
  static int64_t NextStatusAt(const Tournament& cup) {
    if (cup.round == 0) return cup.startTime;  // No tournament runs.
    int32_t rounds = Depth(cup.round) + 1;     // the present one and those to come
    auto longestGame = static_cast<int64_t>(GameManager::GetGameInfo(GameOf(*cup.info))->GameOvertime * 1000);
    return cup.startTime + rounds * longestGame + (rounds - 1) * kTimeBetweenGames + cup.info->DelayEnd * 1000;
  }

  Ref<CompetitionStatusResponse> StatusOf(const Tournament& cup) {
    auto rep = New<CompetitionStatusResponse>();
    if (cup.round > 0)
      rep->Status = CompetitionStatus::Started;
    else if (cup.isClosed)
      rep->Status = CompetitionStatus::Close;
    else
      rep->Status = CompetitionStatus::SignUp;
    rep->Time = static_cast<float>(NextStatusAt(cup) - LocalServer::Now()) / 1000;
    rep->GameClassId = GameOf(*cup.info);
    // How many players have signed up. Clients show that only during the sign-up.
    constexpr int32_t kSamplePlayers = 2 * (kTeams - 1);  // two for each of the seven other teams
    rep->TotalCount = kSamplePlayers + CountSignedUp(cup);
    return rep;
  }

  // Which of the two groups below the final the slot belongs to: that of slot 2 or that of slot 3.
  static int32_t GroupIndexOf(int32_t slot) { return (slot >> (Depth(slot) - 1)) - 2; }

  // The state of all groups, and those through which the team goes; 0 is no team.
  static Ref<CompetitionIndexResponse> Overview(const Tournament& cup, int32_t teamId, bool withTree) {
    auto rep = New<CompetitionIndexResponse>();
    rep->TeamId = teamId;
    for (int32_t level = 0; level < cup.Levels(); ++level) {
      auto& states = rep->GroupStatusLists.emplace_back();
      List<Ref<CompGroupBriefInfo>> groups;
      int32_t groupCount = 1 << level;  // the final on level 0, and the two groups below it on level 1
      for (int32_t index = 0; index < groupCount; ++index) {
        auto& group = *groups.emplace_back(New<CompGroupBriefInfo>());
        group.Level = level;
        group.Index = index;
        if (level + 1 < cup.Levels()) group.Children = {0, 1};  // the indexes of the two groups on the next level
        bool isDecided = cup.slots[(1 << level) + index].teamId != 0;  // the slot of the group's winner
        // A group waits until the round of its first games. Those are played for the slots of this depth.
        int32_t firstGames = level + cup.Height(level) - 1;
        bool waits = Depth(cup.round) > firstGames;
        auto undecided = waits ? CompGroupStatus::Wait : CompGroupStatus::Game;
        states.push_back(isDecided ? CompGroupStatus::End : undecided);
      }
      if (withTree) rep->GroupBriefLists.push_back(groups);
    }
    if (teamId != 0) rep->BelongGroups = GroupsOf(cup, teamId);
    return rep;
  }

  // The groups of a team that still plays, from its first one to the present one. Each takes two numbers of the list:
  // its level and its index.
  static List<int32_t> GroupsOf(const Tournament& cup, int32_t teamId) {
    if (cup.Levels() == 1) return {0, 0};
    int32_t slot = cup.SlotOf(teamId);
    bool isInFinal = Depth(slot) <= 1;
    if (isInFinal) return {1, GroupIndexOf(slot), 0, 0};
    return {1, GroupIndexOf(slot)};
  }

  // A slot as a node of a group's tree. `depth` tells how many rows it stands below the group's winner.
  static Ref<CompNodeInfo> NodeOf(const Tournament& cup, int32_t slotIndex, int32_t depth) {
    auto& slot = cup.slots[slotIndex];
    auto node = New<CompNodeInfo>();
    node->Level = depth;
    node->teamId = slot.teamId;
    node->ChildGameId = slot.gameId;
    node->ChildGameStarted = slot.gameId != 0;
    if (depth == 0) {  // The group's winner plays no more games in it.
      node->Score = ScoreOfWinner(cup, slotIndex);
      node->Status = slot.teamId != 0 ? CompGameStatus::End : CompGameStatus::Wait;
      return node;
    }

    auto& next = cup.slots[slotIndex / 2];  // the slot for which the node's team plays its next game
    node->Score = slot.score;
    bool hasGivenUp = slot.teamId != 0 && cup.teams.at(slot.teamId).isOut && next.teamId == 0;
    node->Dead = hasGivenUp;
    auto undecided = next.gameId != 0 ? CompGameStatus::Game : CompGameStatus::Wait;
    node->Status = next.teamId != 0 ? CompGameStatus::End : undecided;
    return node;
  }

  // One group with its teams and games, as a tree of nodes.
  Ref<CompetitionGroupResponse> Group(const Tournament& cup, int32_t level, int32_t index) {
    Require(level >= 0 && level < cup.Levels() && index >= 0 && index < 1 << level, ErrCode::COMPETITION_INDEX_WRONG);
    auto rep = New<CompetitionGroupResponse>();
    rep->Group = New<CompGroupInfo>();
    auto& group = *rep->Group;
    group.Level = level;
    group.Index = index;

    // The group's tree, row by row from its winner down to the teams that begin.
    for (int32_t depth = 0; depth <= cup.Height(level); ++depth) {
      auto& nodes = group.NodeLists.emplace_back();
      for (int32_t i = 0; i < 1 << depth; ++i) {
        int32_t slotIndex = (((1 << level) + index) << depth) + i;  // Each row further down doubles the index.
        auto node = NodeOf(cup, slotIndex, depth);
        node->Index = i;
        node->ParentIndex = i / 2;
        if (depth < cup.Height(level)) node->Children = {2 * i, 2 * i + 1};
        nodes.push_back(node);
        if (node->teamId != 0) rep->TeamDict[node->teamId] = Describe(cup, node->teamId);
        int32_t gameId = cup.slots[slotIndex].gameId;
        if (int64_t rowId = VideoRowIdOf(*server, gameId)) rep->GameVideos[gameId] = rowId;
      }
    }
    return rep;
  }

  static Ref<CompTeamInfo> Describe(const Tournament& cup, int32_t teamId) {
    auto team = New<CompTeamInfo>();
    team->TeamId = teamId;
    for (int32_t playerId : cup.teams.at(teamId).players)
      team->Players.emplace_back(New<CompPlayerInfo>())->PlayerId = playerId;
    return team;
  }

  // What the team in this slot scored in the game that led it there; 0 before that is decided.
  static int32_t ScoreOfWinner(const Tournament& cup, int32_t slotIndex) {
    auto& first = cup.slots[SlotBelow(slotIndex, /*side=*/0)];
    auto& second = cup.slots[SlotBelow(slotIndex, /*side=*/1)];
    int32_t winnerId = cup.slots[slotIndex].teamId;
    if (winnerId == 0) return 0;
    return winnerId == first.teamId ? first.score : second.score;
  }

  // ---- its course

  // Called again and again from `startTime` on, until what starts then is done. The games of a round are those for the
  // slots from `round` to `2 * round - 1`.
  void Advance(Tournament& cup) {
    if (cup.round == 0) return EndSignUpOrPause(cup);
    if (!cup.isPlaying) {
      cup.isPlaying = true;
      for (int32_t slot = cup.round; slot < 2 * cup.round; ++slot) Play(cup, slot);
    }
    for (int32_t slot = cup.round; slot < 2 * cup.round; ++slot) {
      if (cup.slots[slot].teamId != 0) continue;
      if (server->Get<GameService>().Find(cup.slots[slot].gameId)) return;  // This game is still played.
      DecideWithoutMatch(cup, slot);
    }

    cup.isPlaying = false;
    cup.round /= 2;  // 0 after the final
    // Without a real team nobody needs a pause before the next round.
    bool isAwaited = std::any_of(cup.teams.begin(), cup.teams.end(),
                                 [](auto& team) { return team.second.isReal && !team.second.isOut; });
    cup.startTime = LocalServer::Now() + (isAwaited ? kTimeBetweenGames : 0);
    if (cup.round == 0) End(cup);
  }

  // The match has gone before it began, as a side has left it. The other one wins. Who has left was noted in `fled`:
  // HasFled can't tell it, as that needs a match's result. If both sides have gone, lots are drawn.
  void DecideWithoutMatch(Tournament& cup, int32_t slot) {
    constexpr int32_t kWinnersScore = 3;  // what the winner of a game gets that wasn't played
    auto hasLeftEarly = [&](int32_t side) {
      auto& team = cup.teams.at(cup.slots[SlotBelow(slot, side)].teamId);
      // Sample players never leave. So they don't count, and a team has fled when its real players have.
      auto isGone = [&](int32_t id) { return LocalServer::IsSamplePlayer(id) || team.fled.contains(id); };
      return team.isReal && std::ranges::all_of(team.players, isGone);
    };
    bool firstHasFled = hasLeftEarly(0);
    bool secondHasFled = hasLeftEarly(1);
    int32_t winner = firstHasFled ? 1 : 0;
    if (firstHasFled == secondHasFled) winner = DrawSide();
    Decide(cup, slot, winner, kWinnersScore, /*loserScore=*/0);
  }

  // After the pause the next sign-up begins. After the sign-up the tournament does, if anybody has come; the first
  // eight teams have their places.
  void EndSignUpOrPause(Tournament& cup) {
    // In both cases a sign-up follows, unless the tournament begins below.
    cup.startTime = LocalServer::Now() + cup.info->SignUpDuration * 1000;
    bool wasPause = std::exchange(cup.isClosed, false);
    if (wasPause) return;

    auto& teams = server->Get<TeamService>();
    List<Ref<Team>> entered;
    for (auto& [id, player] : server->Players())
      if (SignedUpFor(id) == cup.info->Id && teams.TeamOf(id)->TeamLeaderId == id) entered.push_back(teams.TeamOf(id));
    std::ranges::sort(entered, {}, [](auto& team) { return team->Id; });
    for (; entered.Count() > kTeams; entered.pop_back()) {
      TellStart(*entered.back(), MsgType::PLAYER_COMPETITION_START_FAILED);
      teams.Dismiss(entered.back());
    }
    if (!entered.empty()) Begin(cup, entered);  // else the sign-up goes on
  }

  // Puts the teams that have signed up into the lowest slots of the tree, and sample teams into those that are left.
  void Begin(Tournament& cup, const List<Ref<Team>>& entered) {
    cup.slots = {};
    cup.teams.clear();
    cup.round = kTeams / 2;  // the first of the slots for which the first games are played
    cup.startTime = LocalServer::Now() + kTimeBetweenGames;

    List<int32_t> samples;  // sample players whom no real team has invited
    for (int32_t id = LocalServer::kFirstSampleId; LocalServer::IsSamplePlayer(id); ++id)
      if (SignedUpFor(id) != cup.info->Id) samples.push_back(id);

    for (int32_t n = 0; n < kTeams; ++n) {
      ++myLastTeamId;
      cup.slots[kTeams + n].teamId = myLastTeamId;
      auto& team = cup.teams[myLastTeamId];
      team.isReal = entered.HasIndex(n);
      if (!team.isReal) {
        // Two players each. With many guests in the real teams, the last of these teams may find fewer.
        for (int i = 0; i < 2 && !samples.empty(); ++i) {
          team.players.push_back(samples.back());
          samples.pop_back();
        }
        continue;
      }

      team.players = {entered[n]->TeamLeaderId};
      for (auto& member : entered[n]->Members(/*includeAudience=*/false))
        if (!member->IsRobot && !team.players.contains(member->PlayerId)) team.players.push_back(member->PlayerId);
      TellStart(*entered[n], MsgType::PLAYER_COMPETITION_START);
      server->Get<TeamService>().Dismiss(entered[n]);
      SaveResultOfLosing(cup, myLastTeamId);  // They get at least that if the server ends before the tournament.
    }
  }

  // A sample player who can join a team for the rest of the tournament: one without a team, or else one whose team has
  // lost. 0 when there is none.
  static int32_t FindRobot(const Tournament& cup) {
    int32_t found = 0;
    for (int32_t id = LocalServer::kFirstSampleId; LocalServer::IsSamplePlayer(id); ++id) {
      bool hasTeam = false;
      bool stillPlays = false;
      for (auto& [teamId, team] : cup.teams) {
        if (!team.players.contains(id) && !team.robots.contains(id)) continue;
        hasTeam = true;
        stillPlays |= !cup.HasLost(teamId);
      }
      if (!hasTeam) return id;
      if (!stillPlays) found = id;
    }
    return found;
  }

  // Fills the seats that the players of a side leave free. Without this the match would take any sample players, also
  // those of other teams.
  static void AddRobots(const Tournament& cup, Tournament::Entrant& team, int32_t side, MatchOrder& order) {
    int32_t seats = GameManager::GetGameInfo(order.gameClassId)->FactionPlayerCount[side];
    auto taken = static_cast<int32_t>(std::ranges::count(order.seats, side, &MatchOrder::OrderedSeat::faction));
    for (int32_t n = 0; n < seats - taken; ++n) {
      if (!team.robots.HasIndex(n)) {
        int32_t robot = FindRobot(cup);
        if (robot == 0) return;  // The match finds one itself.
        team.robots.push_back(robot);
      }
      order.seats.push_back({team.robots[n], side});
    }
  }

  // Begins the match for a slot, or decides it by lot when nobody real would see it. Players without a link are waited
  // for, as in any match. A real team loses when none of its players can come, or when it has given up.
  void Play(Tournament& cup, int32_t slot) {
    auto& games = server->Get<GameService>();
    MatchOrder order{.gameClassId = GameOf(*cup.info), .listType = GameListType::Competition};
    for (int32_t side : {0, 1}) {
      auto& team = cup.teams.at(cup.slots[SlotBelow(slot, side)].teamId);
      bool hasRealPlayer = false;
      for (int32_t id : team.players) {
        bool isSample = LocalServer::IsSamplePlayer(id);
        bool canCome = !team.isOut && games.ResumableClassId(id) == 0 && !IsBannedFromMatches(*server, id);
        if (isSample || canCome) order.seats.push_back({id, side});
        hasRealPlayer |= !isSample && canCome;
      }
      if (team.isReal && !hasRealPlayer) {
        return Decide(cup, slot, /*winner=*/1 - side, /*winnerScore=*/0, /*loserScore=*/0);
      }
      cup.slots[slot].isReal |= hasRealPlayer;
    }

    // The winners of two neighbouring slots meet next. So real players can watch whom they will meet. Teams of real
    // players begin in the lowest slots. So if the neighbour's turn is still to come, it has some only if this slot
    // has.
    int32_t neighbour = slot ^ 1;
    bool isWatched = cup.slots[slot].isReal || (slot > 1 && cup.slots[neighbour].isReal);
    if (!isWatched) {
      // Scores as in a real game. That of the loser differs from slot to slot.
      constexpr int32_t kWinnersScore = 30;
      int32_t winner = (slot + myLastTeamId / kTeams) % 2;  // differs from one tournament to the next
      return Decide(cup, slot, winner, kWinnersScore, /*loserScore=*/19 + slot);
    }
    for (int32_t side : {0, 1}) AddRobots(cup, cup.teams.at(cup.slots[SlotBelow(slot, side)].teamId), side, order);
    cup.slots[slot].gameId = games.CreateMatch(order).game->Id;
    for (int32_t side : {0, 1}) cup.teams.at(cup.slots[SlotBelow(slot, side)].teamId).fled.clear();
    SetTournamentLevel(*server, cup.slots[slot].gameId, Depth(slot));
  }

  // The player has left his match. If all of his team do, it loses.
  void NoteFlight(int32_t playerId) {
    for (auto& [id, cup] : myCups)
      if (int32_t teamId = cup.TeamOf(playerId)) cup.teams.at(teamId).fled.Add(playerId);
  }

  // Any match has ended. If it was played for a slot, its winner gets that.
  void MatchFinished(const MatchResult& result) {
    for (auto& [id, cup] : myCups) {
      for (int32_t slot = 1; slot < kTeams; ++slot) {
        if (cup.slots[slot].gameId != result.gameId || cup.slots[slot].teamId != 0) continue;
        int32_t winner = WinnerOf(cup, slot, result);
        auto& loser = cup.teams.at(cup.slots[SlotBelow(slot, 1 - winner)].teamId);
        loser.earnsPrize |= !HasFled(cup, slot, 1 - winner, result);
        Decide(cup, slot, winner, result.factionScores.Get(winner), result.factionScores.Get(1 - winner));
      }
    }
  }

  // Whether the real players of this side, if it had any, have all left the match before its end.
  static bool HasFled(const Tournament& cup, int32_t slot, int32_t side, const MatchResult& result) {
    auto& team = cup.teams.at(cup.slots[SlotBelow(slot, side)].teamId);
    // Sample players never leave. So only the real ones tell whether the team is still there.
    auto isThere = [&](const MatchResult::Line& line) {
      int32_t playerId = line.player->PlayerId;
      return !line.hasLeft && !LocalServer::IsSamplePlayer(playerId) && team.players.contains(playerId);
    };
    return team.isReal && std::ranges::none_of(result.lines, isThere);
  }

  // 0 or 1. A side that has fled loses, whatever the score was. A draw goes to the side that has played better.
  static int32_t WinnerOf(const Tournament& cup, int32_t slot, const MatchResult& result) {
    bool firstHasFled = HasFled(cup, slot, /*side=*/0, result);
    bool secondHasFled = HasFled(cup, slot, /*side=*/1, result);
    if (firstHasFled != secondHasFled) return firstHasFled ? 1 : 0;
    if (result.winFaction >= 0) return result.winFaction;

    int32_t leadOfSecond = 0;
    for (auto& line : result.lines)
      leadOfSecond += line.player->Faction == 1 ? line.data->GameScore : -line.data->GameScore;
    if (leadOfSecond == 0) return DrawSide();
    return leadOfSecond > 0 ? 1 : 0;
  }

  // The game for a slot is over. `winner` is 0 or 1: which of the two slots below it has won.
  void Decide(Tournament& cup, int32_t slot, int32_t winner, int32_t winnerScore, int32_t loserScore) {
    auto& won = cup.slots[SlotBelow(slot, winner)];
    auto& lost = cup.slots[SlotBelow(slot, 1 - winner)];
    won.score = winnerScore;
    lost.score = loserScore;
    cup.slots[slot].teamId = won.teamId;
    cup.teams.at(won.teamId).earnsPrize = true;
    Report(cup, won.teamId, CompTeamChangeReason::Win_GameEnd);
    Report(cup, lost.teamId, CompTeamChangeReason::Lose_GameEnd);
    SaveResultOfLosing(cup, won.teamId);  // It has come further now than was saved for it.
  }

  // The time to vote for giving up is over. The team does so if more than half of its players have agreed.
  void CountVotes(Tournament& cup, int32_t teamId) {
    auto& team = cup.teams.at(teamId);
    auto votes = team.vote->Votes;
    team.vote = nullptr;
    auto agreed = std::count_if(votes.begin(), votes.end(), [](auto& vote) { return vote.second; });
    bool givesUp = 2 * agreed > team.players.Count();
    Tell(team, MsgType::PLAYER_COMPETITION_VOTE_END, WithValue<IntMsg>(givesUp));
    if (givesUp) Report(cup, teamId, CompTeamChangeReason::Lose_Giveup);
  }

  // ---- results

  // How far the team has come.
  Ref<PlayerCompetitonResult> MakeResult(const Tournament& cup, int32_t teamId, CompTeamChangeReason reason) {
    auto& team = cup.teams.at(teamId);
    auto made = New<PlayerCompetitonResult>();
    auto& result = *made;
    int32_t slot = cup.SlotOf(teamId);
    int32_t depth = Depth(slot);
    result.CompetitionId = cup.info->Id;
    result.GroupLevelCount = cup.Levels();
    result.ChangeReason = reason;
    bool hasWon = result.IsWin();  // by the reason
    // A team that has just come to the final has won its group. One that loses there was in the final.
    bool isBelowFinal = cup.Levels() == 2 && (depth > 1 || (depth == 1 && hasWon));
    result.GroupLevel = isBelowFinal ? 1 : 0;
    result.NodeLevel = depth - result.GroupLevel;  // how many games the team lacks to win this group
    result.GroupIndex = result.GroupLevel == 0 ? 0 : GroupIndexOf(slot);
    result.NodeIndex = slot % (1 << result.NodeLevel);  // within its row of the group
    result.Players = team.players;
    result.PlayerCharacterIds = Heroes(team.players);
    result.IsEnd = !hasWon || slot == 1;
    return made;
  }

  // Tells a real team's players how far they have come.
  void Report(Tournament& cup, int32_t teamId, CompTeamChangeReason reason) {
    auto& team = cup.teams.at(teamId);
    if (!team.isReal || team.isOut) return;
    auto result = MakeResult(cup, teamId, reason);
    team.isOut = result->IsEnd;
    for (int32_t id : team.players) {
      if (team.isOut) saved.Results.erase(id);  // That was for the case that the server ends before the tournament.
      TellResult(id, result, team.earnsPrize);
    }
  }

  // If the server ends before the tournament does, this is what the team's players get.
  void SaveResultOfLosing(const Tournament& cup, int32_t teamId) {
    auto& team = cup.teams.at(teamId);
    if (!team.isReal || team.isOut) return;
    auto result = MakeResult(cup, teamId, CompTeamChangeReason::Lose_GameEnd);
    for (int32_t id : team.players)
      if (!LocalServer::IsSamplePlayer(id)) saved.Results[id] = result;
  }

  // The end of a tournament brings the rewards of the place that the player's team has reached. Without a prize he only
  // hears of the place.
  void TellResult(int32_t playerId, const Ref<PlayerCompetitonResult>& result, bool withPrize) {
    auto msg = New<PlayerCompetitionResultMsg>();
    msg->Result = result;
    Reward items;
    if (result->IsEnd) {
      RecordResult(server->GetPlayerToChange(playerId), *result);
      auto& info = *CompetitionManager::GetInfo(result->CompetitionId);
      int32_t rewardId = info.GetRewardId(result->GroupLevelCount, result->GroupLevel, result->NodeLevel);
      if (withPrize) AddFixedReward(items, rewardId);
    }
    server->Get<NewsService>().Tell(playerId, MsgType::PLAYER_COMPETITION_RESULT, msg, items,
                                    DCSourceOperate::Competition);
  }

  // The player's record shows his last result in each tournament, and his best one.
  void RecordResult(Player& player, const PlayerCompetitonResult& result) {
    auto& info = *CompetitionManager::GetInfo(result.CompetitionId);
    auto last = New<PlayerCompResult>();
    last->CompId = info.Id;
    last->GameClassId = GameOf(info);
    last->Players = result.Players;
    last->GroupLevel = result.GroupLevel;
    last->GroupLevelCount = result.GroupLevelCount;
    last->NodeLevel = result.NodeLevel;

    auto& data = *player.CompetitionData;
    // The sum of the levels is the number of games that were missing to the victory, so less is better.
    auto& best = data.BestDict[last->CompId];
    if (!best || last->GroupLevel + last->NodeLevel <= best->GroupLevel + best->NodeLevel) best = last;
    data.LastDict[last->CompId] = last;

    auto msg = New<PlayerCompetitionDataUpdateMsg>();
    msg->CompetitionData = player.CompetitionData;
    server->PushTo(player.Id, MsgType::PLAYER_COMPETITION_DATA_UPDATE, msg);
  }

  // By player: the hero that he plays, in the look that he wears.
  Map<int32_t, int32_t> Heroes(const List<int32_t>& players) {
    Map<int32_t, int32_t> heroes;
    for (int32_t id : players) {
      auto& player = server->GetPlayer(id);
      heroes[id] = player.GetSelectedSkin(player.CharacterClassId);
    }
    return heroes;
  }

  // Notes how the tournament has ended, for who looks at the last one.
  void End(Tournament& cup) {
    cup.isClosed = true;  // The tournament stays closed until the next sign-up begins.
    cup.startTime = LocalServer::Now() + cup.info->DelayEnd * 1000;
    auto top = New<CompGroupResult>();
    top->CompId = cup.info->Id;
    top->GameClassId = GameOf(*cup.info);
    top->NodeLists.resize(Depth(kTeams) + 1);
    for (int32_t slot = 1; slot < 2 * kTeams; ++slot) {
      auto& team = *top->NodeLists[Depth(slot)].emplace_back(New<CompTeamInfoShort>());
      team.TeamId = cup.slots[slot].teamId;
      team.Players = cup.teams.at(team.TeamId).players;
      team.Chars = Heroes(team.Players);
    }
    saved.Tops[cup.info->Id] = top;
  }

  Map<int32_t, Tournament> myCups;  // by the tournament's id in the table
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
ANSWER_ANYBODY(PLAYER_COMPETITION_QUERY_TOP, &TournamentService::QueryTop)
ANSWER(PLAYER_COMPETITION_GIVEUP, &TournamentService::GiveUp)
