#include "guilds/competition.h"

#include "account/me.h"
#include "core/config_steps.h"
#include "core/resouce_utils.h"
#include "guilds/screens/competition_bracket.h"
#include "guilds/screens/competition_entry.h"
#include "guilds/screens/competition_results.h"
#include "model/game.h"
#include "model/game_info.h"
#include "net/my_event_manager.h"
#include "net/push.h"
#include "protocol/err_code.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "startup/my_scene_manager.h"
#include "teams/team.h"
#include "teams/team_manager.h"
#include "teams/team_requests.h"
#include "ui/dialogs/prompts.h"
#include "ui/err_utils.h"
#include "ui/windows/window_name.h"

using Query = OperPlayerCompetitionQuery;
using W = WindowName;

REGISTER_COMPONENT(CompetitionStateManager)
CONFIG_STEP(CompetitionManager)
CONFIG_STEP(CompetitionStateManager)

void CompetitionManager::Init() {
  InfoDict.Load(CsvFile, "id", [](CompetitionInfo& info, const CsvRow&) {
    info.Notice = ResouceUtils::LoadText(Format("AssetBundles/Config/competition_notice_{0}.txt", info.Id));
    info.Rule = ResouceUtils::LoadText(Format("AssetBundles/Config/competition_rule_{0}.txt", info.Id));
  });
}

Ptr<const CompetitionInfo> CompetitionManager::GetInfo(int32_t id) { return InfoDict.Find(id); }

// The games take turns: `index` is how often the tournament was held before.
int32_t CompetitionInfo::GetGameId(int32_t index) const { return GameIds[index % std::max(GameIds.Count(), 1)]; }

// The name of a stage in the table of rewards. Level 0 is the last group, whose winner is the champion; the groups that
// lead to it have higher levels.
static std::string_view StageOf(int32_t groupLevelCount, int32_t groupLevel) {
  // Only a tournament of three levels has a stage between its first groups and the last one.
  if (groupLevel == 1) return groupLevelCount == 3 ? "group1" : "group2";
  return groupLevel == 2 ? "group2" : "group0";
}

// `nodeLevel` tells how far the team has come in its group: 0 is the winner, 1 the second, 2 the last four, and so on.
// Returns 0 if the table has no reward for that.
int32_t CompetitionInfo::GetRewardId(int32_t groupLevelCount, int32_t groupLevel, int32_t nodeLevel) const {
  std::string_view stage = StageOf(groupLevelCount, groupLevel);
  auto* ids = RewardDict.Find(stage);
  if (!ids) {
    LogUtils::Error("competition {} has no reward {}", Id, stage);
    return 0;
  }
  if (ids->size() == 1) return ids->front();  // one reward for all places
  if (ids->HasIndex(nodeLevel)) return (*ids)[nodeLevel];
  LogUtils::Error("competition {} has no reward for node level {} among {}", Id, nodeLevel, ids->size());
  return 0;
}

// ---- the state of each tournament

TimeSpan CompetitionStatusData::Age() const { return {TimeManager::GetDateTime().ticks - InitTime.ticks}; }

// `Time` is what the phase had left when the server told it, and Age() is how long ago that was.
TimeSpan CompetitionStatusData::TimeLeft() const {
  constexpr double kLongest = 1e9;  // seconds; more of them would be too many ticks
  double seconds = Time > 0 ? std::min<double>(Time, kLongest) : 0;
  return {std::max<int64_t>(static_cast<int64_t>(seconds * DateTime::kTicksPerSecond) - Age().ticks, 0)};
}

void CompetitionStateManager::SetCompetitionStatus(int32_t competitionId, const CompetitionStatusResponse& status) {
  CompetitionStatusData data{.CompetitionId = competitionId,
                             .Status = status.Status,
                             .SignUpCount = status.TotalCount,
                             .Time = status.Time,
                             .GameClassId = status.GameClassId,
                             .InitTime = TimeManager::GetDateTime()};
  CompetitionStatusDict[competitionId] = data;
  OnCompetitionStatusUpdate(data);
}

void CompetitionStateManager::SetAllCompetitionStatus(const Map<int32_t, Ref<CompetitionStatusResponse>>& statusDict) {
  for (auto& [id, status] : statusDict) SetCompetitionStatus(id, *status);
}

void CompetitionStateManager::RefreshCompetitionStatus(int32_t competitionId, bool force) {
  auto kept = GetCompetitionStatus(competitionId);
  // When the time of a sign-up or a pause has run out, the next phase has begun, and what is kept is wrong.
  bool fresh = kept && kept->Age().ticks <= CompetitionStatusDataExpireTime * DateTime::kTicksPerSecond &&
               (kept->Status == CompetitionStatus::Started || kept->TimeLeft().ticks > 0);
  if (!fresh || force) return Query::QueryCompetitionStatus(competitionId);
  // The listeners get a copy, as one of them may change what is kept.
  OnCompetitionStatusUpdate(CompetitionStatusData(*kept));
}

// ---- the player's own

// A step of the client's start. The first call of Instance makes the manager, which listens from then on.
void CompetitionStateManager::Init() { Instance(); }

void CompetitionStateManager::Started() {
  MyEventManager::OnLobbyUIInited.Add(this, &CompetitionStateManager::MyEventManager_OnLobbyUIInited);
  MyEventManager::BeforeGameApply.Add(this, &CompetitionStateManager::MyEventManager_BeforeGameApply);
  MyEventManager::OnEnterGame.Add(this, [this] { myIsOnWayBack = false; });  // The player has got back into his match.
  if (auto me = MeManager::Instance()) me->OnPlayerUpdate.Add(this, &CompetitionStateManager::UpdateAllState);
  UpdateAllState();
}

// The team votes on giving up, or without `vote` that is over.
static void ShowVote(const Ref<CompGiveupVoteInfo>& vote) {
  if (vote)
    WindowManager::Open<CompetitionExitVotePanel>()->Init(vote);
  else
    WindowManager::Instance()->Close(W::COMPETITION_EXITVOTE_PANEL);
}

// There is a new player record, or none yet. What was known of tournaments may have been about another player.
void CompetitionStateManager::UpdateAllState() {
  // A result that waits for the lobby still counts if the player has only lost his link: the server doesn't repeat it.
  int32_t playerId = MeManager::MainPlayer() ? Me().Id : 0;
  if (playerId != myPlayerId) Result = nullptr;
  myPlayerId = playerId;
  myIsWithdrawing = false;

  PlayerStatus = PlayerCompetitionStatus::None;  // The bar at the top follows with the server's answer.
  EnterGameTime = CompetitionId = CompetitionTeamId = 0;
  GroupBriefLists = Absent;
  GroupsOf = 0;
  CompetitionStatusDict.clear();
  if (MeManager::MainPlayer()) {
    Query::QueryPlayerStatus({this, [this] {
                                OnPlayerUpdate();
                                CatchUp();
                              }});
  }
}

// The player is connected again. What the server has told while the link was lost never came. A result that had come
// before is shown now. How the tournament and a vote on giving up stand, the server is asked.
void CompetitionStateManager::CatchUp() {
  // The new record has cleared the player's statuses, and so the bar that counts down the last minute of his match.
  MyEventManager_BeforeGameApply();
  auto windows = WindowManager::Instance();
  if (!windows || World::SceneName() != MySceneManager::Instance()->LobbyScene()) return;
  PopResult();
  // An open bracket marks the player's own team, and its title names the group. Both were forgotten with his old
  // record. The request itself keeps them when the answer comes.
  if (PlayerStatus == PlayerCompetitionStatus::Started)
    Query::QueryCompetitionSubIndex(/*compId=*/0, /*subComId=*/0, /*includeHierarchy=*/true,
                                    [](auto& /*rep*/, int32_t /*errCode*/) {});
  // An open window of a vote closes if that is over by now.
  if (PlayerStatus == PlayerCompetitionStatus::Started || windows->IsWindowPopup(W::COMPETITION_EXITVOTE_PANEL))
    OperPlayerCompetitionGiveup::Query(/*groupLevel=*/0, /*groupIndex=*/0, {this, ShowVote});
}

// While the player takes part in a tournament, a bar at the top of the screen tells how that goes on.
void CompetitionStateManager::SetPlayerStatus(PlayerCompetitionStatus status, int32_t competitionId) {
  PlayerStatus = status;
  CompetitionId = competitionId;
  auto& me = *MeManager::Instance();
  if (status == PlayerCompetitionStatus::None)
    me.CancelPlayerStatus(::PlayerStatus::InCompetition);
  else
    me.SetPlayerStatus(::PlayerStatus::InCompetition, /*param=*/nullptr);
}

// `BelongGroups` has a level and an index for each group that the player's team has come through. The last pair is the
// group in which it plays now.
static void ShowOwnGroup(const CompetitionIndexResponse& rep) {
  auto& groups = rep.BelongGroups;
  if (groups.empty() || groups.size() % 2 != 0) return LogUtils::Error("rep.BelongGroups err!!!");
  WindowManager::Open<CompetitionGroupPanel>()->Init(/*compId=*/0, /*subCompId=*/0, groups[groups.size() - 2],
                                                     groups.back());
}

void CompetitionStateManager::OpenOwnGroup(bool withHierarchy, Callback<void(int32_t)> onError, Callback<void()> then) {
  auto answered = [=](const Ref<CompetitionIndexResponse>& rep, int32_t errCode) {
    if (errCode != 0) return onError(errCode);
    ShowOwnGroup(*rep);
    then();
  };
  // The ids 0 stand for the player's own tournament and group. The window manager ends with its scene, so a reply that
  // comes in another scene is dropped.
  bool knowsGroups = Instance()->GroupsOf == Instance()->CompetitionId;
  Query::QueryCompetitionSubIndex(/*compId=*/0, /*subComId=*/0, withHierarchy && !knowsGroups,
                                  {WindowManager::Instance().get(), answered});
}

// The player comes into the lobby: he goes on where his tournament stands.
void CompetitionStateManager::MyEventManager_OnLobbyUIInited() {
  Query::QueryCompetitionStatusAll();
  // Each lobby has a TeamManager of its own.
  TeamManager::Instance()->OnBeforeKicked.Add(this, &CompetitionStateManager::Instance_OnBeforeKicked);
  // Somebody who is on his way back into a match would see the window for a moment only.
  myIsOnWayBack = MeManager::Instance()->ReEnterGameClassId >= 1;
  if (!myIsOnWayBack) ShowWhereItStands();
}

void CompetitionStateManager::StayInLobby(Callback<void()> then) {
  if (!myIsOnWayBack) return then();
  myIsOnWayBack = false;
  ShowWhereItStands(then);
}

void CompetitionStateManager::ShowWhereItStands(Callback<void()> then) {
  Callback<void()> finish{this, [this, then] {
                            PopResult();
                            then();
                          }};
  // The result shall lie above the window of the group, so it waits for that one, also if that fails.
  if (PlayerStatus == PlayerCompetitionStatus::Started)
    return OpenOwnGroup(/*withHierarchy=*/true, [finish](int32_t /*errCode*/) { finish(); }, finish);
  if (PlayerStatus == PlayerCompetitionStatus::SignUp)
    WindowManager::Open<CompetitionPreparePanel>()->Init(CompetitionId);
  finish();
}

// The tournament for which the player has signed up begins. `suc` is false if his team can't take part.
void CompetitionStateManager::CompetitionStart(bool suc) {
  auto windows = WindowManager::Instance();  // It ends with the scene.
  bool wasPreparing = windows && windows->IsWindowPopup(W::COMPETITION_PREPARE_PANEL);
  if (windows) windows->Close("TeamFriendsPanel");  // Nobody can be invited any more.
  Query::QueryPlayerStatus();
  if (!suc) {
    if (wasPreparing) windows->Close(W::COMPETITION_PREPARE_PANEL);
    return Prompts::Tell("挑战赛报名失败");
  }
  auto answered = [this, windows, wasPreparing](const Ref<CompetitionIndexResponse>& rep, int32_t errCode) {
    if (errCode != 0) return;
    SetPlayerStatus(PlayerCompetitionStatus::Started, CompetitionId);
    bool isSameScene = bool(windows);
    if (wasPreparing && isSameScene) {
      windows->Close(W::COMPETITION_PREPARE_PANEL);
      ShowOwnGroup(*rep);
    } else if (auto windowsNow = WindowManager::Instance()) {
      // The player is busy elsewhere, so he is asked whether he comes.
      windowsNow->Close(W::COMPETITION_PREPARE_PANEL);  // Another page may cover it.
      windowsNow->Popup(W::COMPETITION_START_DIALOG);
    }
    // The result of a game may have come before this reply, and still waits to be shown. If it has ended the tournament
    // for the team, the player must be told. Otherwise it is dropped: the tournament goes on, as the new window tells.
    if (Result && Result->Result->IsEnd) PopResult();
    Result = nullptr;
  };
  Query::QueryCompetitionSubIndex(/*compId=*/0, /*subComId=*/0, /*includeHierarchy=*/true, {this, answered});
}

// Shows the result of the team's last game, if it wasn't shown yet.
void CompetitionStateManager::PopResult() {
  auto shown = std::exchange(Result, nullptr);
  if (!shown) return;
  auto& result = *shown->Result;
  std::string_view window = result.IsWin() ? W::COMPETITION_WIN_PANEL : W::COMPETITION_LOSE_PANEL;
  // The last group of the Peak Cup has a window of its own for the champion, the second and the others.
  if (result.CompetitionId == CompetitionManager::kPeakId && result.GroupLevel == 0 && result.IsEnd) {
    if (result.NodeLevel == 0)
      window = W::COMPETITION_CHAPION_PANEL;
    else if (result.NodeLevel == 1)
      window = W::COMPETITION_RUNNERUP_PANEL;
    else
      window = W::COMPETITION_RESULTTOP_PANEL;
  }
  auto panel = WindowManager::Open<CompetitionResultPanel>(window);
  panel->Init(result, shown->RewardList);
  if (auto finalists = panel->node->GetBelow<CompetitionResultUI>())
    finalists->Init(result.Players, result.PlayerCharacterIds);
  if (!result.IsEnd) return;
  // The tournament is over for the team, and with it the windows that follow it.
  for (auto over : {W::COMPETITION_GROUP_PANEL, W::COMPETITION_INDEX_PANEL, W::GAME_LIST_COMPETITION_PANEL})
    WindowManager::Instance()->Close(over);
  // The bar at the top still says that the round is on. It asks the server every 5 seconds only, so this asks now.
  Query::QueryPlayerStatus();
}

// Signing up has put the player into a team, by which the server knows that he takes part. It never refuses to let him
// leave. If the link is lost before its answer, UpdateAllState ends the withdrawal.
void CompetitionStateManager::Withdraw() {
  myIsWithdrawing = true;
  OperPlayerTeamLeave::DoOperation([] { Competition().myIsWithdrawing = false; });
}

// A player who leaves his team, or is put out of it, stays signed up for the tournament alone.
void CompetitionStateManager::Instance_OnBeforeKicked() {
  if (myIsWithdrawing) return;
  auto team = MeManager::MainTeam();
  bool hasMates = team && team->GetPlayerCount(/*includeAudience=*/false, /*includeRobot=*/true) >= 2;
  if (hasMates && team->GameType == GameListType::Competition)
    OperPlayerCompetitionSignUp::DoOperation(CompetitionId, /*competitionIndex=*/0, /*needConfirm=*/false);
}

// The player's match is about to be shown. In some games a tournament's match lasts 8 minutes at most. The player's new
// status shows a bar that counts down the last minute. A second call replaces the listener of the first.
void CompetitionStateManager::MyEventManager_BeforeGameApply() {
  auto& game = MeManager::MainGame();
  if (PlayerStatus != PlayerCompetitionStatus::Started || !game || game->End || MeManager::Instance()->IsObserve ||
      !Const::COMPETITION_GAME_END_ADVANCE_GAME_ID.contains(game->Info()->ClassId))
    return;
  game->OnGameComplete.Add(this, &CompetitionStateManager::OnGameComplete);
  MeManager::Instance()->SetPlayerStatus(::PlayerStatus::InCompetitionGameCountDown, /*param=*/nullptr);
}

void CompetitionStateManager::OnGameComplete(int32_t /*winFaction*/) {
  if (auto& game = MeManager::MainGame()) game->OnGameComplete.Remove(this, &CompetitionStateManager::OnGameComplete);
  MeManager::Instance()->CancelPlayerStatus(::PlayerStatus::InCompetitionGameCountDown);
}

// ---- requests

void OperPlayerCompetitionSignUp::DoOperation(int32_t competitionId, int32_t competitionIndex, bool needConfirm,
                                              Callback<void()> callback) {
  // `competitionIndex` isn't sent: the tournament's id is enough.
  // With `needConfirm` the server warns a minor whose play time may end before the tournament does. He reads how many
  // minutes he has left, and is asked whether he signs up all the same.
  auto refused = [=](const Ref<ResponseData>& rep, int32_t errCode) {
    auto secondsLeft = rep.As<FloatResponse>();
    if (errCode != ErrCode::PLAYER_COMPETITION_SIGNUP_CP_WARNING || !secondsLeft)
      return ErrUtils::ShowBanWindow(errCode, rep);
    ConfirmDialog::Popup(LanguageManager::GetErrTextParam(errCode, {ToText(std::trunc(secondsLeft->Val / 60))}),
                         [=] { DoOperation(competitionId, competitionIndex, /*needConfirm=*/false, callback); });
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_COMPETITION_SIGN_UP, List<int32_t>{competitionId, needConfirm}, refused, [=] {
    Competition().SetPlayerStatus(PlayerCompetitionStatus::SignUp, competitionId);
    callback();
  });
}

// The server knows for which tournament the player has signed up, so the two numbers are not sent.
void OperPlayerCompetitionSignUpCancel::DoOperation(int32_t, int32_t, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_COMPETITION_SIGN_UP_CANCEL, nullptr, ShowError, [=] {
    Competition().SetPlayerStatus(PlayerCompetitionStatus::None, /*competitionId=*/0);
    callback();
  });
}

// The first of the `words` tells what is asked for: to start a vote on giving up, to cast a vote, or how it stands.
static void SendGiveUpRequest(const List<int32_t>& words, const OperPlayerCompetitionGiveup::VoteCallback& callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_COMPETITION_GIVEUP, words, ShowError, callback);
}

void OperPlayerCompetitionGiveup::StartVote(VoteCallback callback) { SendGiveUpRequest({kStartVote}, callback); }
void OperPlayerCompetitionGiveup::Vote(bool agree, VoteCallback callback) {
  SendGiveUpRequest({kCastVote, agree}, callback);
}
// The server knows the player's group, so its level and index aren't sent. After an error there is no vote to be shown.
void OperPlayerCompetitionGiveup::Query(int32_t, int32_t, VoteCallback callback) {
  GameNetUtils::PlayerRPC(
      ReqType::PLAYER_COMPETITION_GIVEUP, List<int32_t>{kQueryVote}, [=](int32_t) { callback(nullptr); }, callback);
}

static List<int32_t> MakeQuery(CompQueryType kind, auto... arguments) {
  return {static_cast<int32_t>(kind), arguments...};
}

void OperPlayerCompetitionQuery::QueryPlayerStatus(Callback<void(const CompetitionPlayerStatusResponse&)> callback) {
  auto answered = [=](const CompetitionPlayerStatusResponse& rep) {
    Competition().EnterGameTime = rep.EnterGameTime;
    Competition().SetPlayerStatus(rep.Status, rep.CompetitionId);
    callback(rep);
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_COMPETITION_QUERY, MakeQuery(CompQueryType::PlayerStatus),
                          ErrUtils::ShowErrorUnlessOffline, answered);
}

void OperPlayerCompetitionQuery::QueryCompetitionStatus(int32_t competitionId,
                                                        Callback<void(const CompetitionStatusResponse&)> callback) {
  auto answered = [=](const CompetitionStatusResponse& rep) {
    Competition().SetCompetitionStatus(competitionId, rep);
    callback(rep);
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_COMPETITION_QUERY, MakeQuery(CompQueryType::CompetitionStatus, competitionId),
                          ErrUtils::ShowErrorUnlessOffline, answered);
}

void OperPlayerCompetitionQuery::QueryCompetitionStatusAll(
    Callback<void(const CompetitionStatusAllResponse&)> callback) {
  auto answered = [=](const CompetitionStatusAllResponse& rep) {
    Competition().SetAllCompetitionStatus(rep.StatusDict);
    callback(rep);
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_COMPETITION_QUERY, MakeQuery(CompQueryType::CompetitionStatusAll),
                          ErrUtils::ShowErrorUnlessOffline, answered);
}

// Asks for one group with its teams and games. `compId` 0 is the player's own tournament, `groupLevel` 0 the final.
void OperPlayerCompetitionQuery::QueryCompetitionSubGroup(
    int32_t compId, int32_t subComId, int32_t groupLevel, int32_t groupIndex,
    Callback<void(const Ref<CompetitionGroupResponse>&, int32_t)> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_COMPETITION_QUERY,
                          MakeQuery(CompQueryType::CompetitionSubGroup, compId, subComId, groupLevel, groupIndex),
                          callback);
}

// Asks in which groups the player's team plays. The tree of all groups comes only with `includeHierarchy`, and is kept.
void OperPlayerCompetitionQuery::QueryCompetitionSubIndex(
    int32_t compId, int32_t subComId, bool includeHierarchy,
    Callback<void(const Ref<CompetitionIndexResponse>&, int32_t)> callback) {
  auto answered = [=](const Ref<CompetitionIndexResponse>& rep) {
    auto& competition = Competition();
    int32_t askedId = compId != 0 ? compId : competition.CompetitionId;  // 0 stands for the player's own
    if (askedId == competition.CompetitionId) competition.CompetitionTeamId = rep->TeamId;
    if (!rep->GroupBriefLists.IsAbsent()) {
      competition.GroupBriefLists = rep->GroupBriefLists;
      competition.GroupsOf = askedId;
    }
    callback(rep, /*errCode=*/0);
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_COMPETITION_QUERY,
                          MakeQuery(CompQueryType::CompetitionSubIndex, compId, subComId, includeHierarchy),
                          /*onError=*/callback, /*onSuccess=*/answered);
}

void OperPlayerCompetitionQuery::QueryTop(int32_t competitionId, Callback<void(const Ref<CompGroupResult>&)> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_COMPETITION_QUERY_TOP, competitionId, ShowError, callback);
}

// ---- pushes

static void MsgPlayerCompetitionDataUpdate(Player& player, const PlayerCompetitionDataUpdateMsg& msg) {
  player.CompetitionData = msg.CompetitionData;
}
PLAYER_PUSH(PLAYER_COMPETITION_DATA_UPDATE, MsgPlayerCompetitionDataUpdate)

static void MsgPlayerCompetitionStart(Player&) { Competition().CompetitionStart(/*suc=*/true); }
PLAYER_PUSH(PLAYER_COMPETITION_START, MsgPlayerCompetitionStart)

static void MsgPlayerCompetitionStartFailed(Player&) { Competition().CompetitionStart(/*suc=*/false); }
PLAYER_PUSH(PLAYER_COMPETITION_START_FAILED, MsgPlayerCompetitionStartFailed)

static void MsgPlayerCompetitionResult(Player& player, const Ref<PlayerCompetitionResultMsg>& msg) {
  player.Award(msg->RewardList, DCSourceOperate::Competition);
  Competition().Result = msg;
  // Elsewhere the result waits until the player is back in the lobby. Before the status is Started, it waits for
  // CompetitionStart, which is still asking the server for the tournament.
  if (Competition().PlayerStatus == PlayerCompetitionStatus::Started &&
      World::SceneName() == MySceneManager::Instance()->LobbyScene())
    Competition().PopResult();
}
PLAYER_PUSH(PLAYER_COMPETITION_RESULT, MsgPlayerCompetitionResult)

// The player may be between two scenes, where there are no windows.
static void MsgPlayerCompetitionVote(Player&, const CompGiveupVoteInfoMsg& msg) {
  WindowManager::WhenReady([vote = msg.Info] { ShowVote(vote); });
}
PLAYER_PUSH(PLAYER_COMPETITION_VOTE_INFO, MsgPlayerCompetitionVote)

static void MsgPlayerCompetitionVoteEnd(Player&, const IntMsg& passed) {
  WindowManager::WhenReady([] { WindowManager::Instance()->Close(W::COMPETITION_EXITVOTE_PANEL); });
  Prompts::Tell(passed.Val >= 1 ? "退赛投票通过,已退出挑战赛" : "退赛投票未通过");
}
PLAYER_PUSH(PLAYER_COMPETITION_VOTE_END, MsgPlayerCompetitionVoteEnd)
