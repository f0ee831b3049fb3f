#include "battle/match/lobby_manager.h"

#include "account/me.h"
#include "account/player.h"
#include "battle_ui/hud/battle_msg.h"
#include "guilds/competition.h"
#include "model/game_complete.h"
#include "model/match_hooks.h"
#include "net/connect_manager.h"
#include "net/my_event_manager.h"
#include "net/my_tav_network.h"
#include "net/push.h"
#include "protocol/err_code.h"
#include "protocol/req_type.h"
#include "spectating/observe_requests.h"
#include "startup/my_scene_manager.h"
#include "teams/team_manager.h"
#include "teams/team_requests.h"
#include "ui/dialogs/prompts.h"
#include "ui/err_utils.h"
#include "ui/windows/user_operate_block_manager.h"
#include "ui/windows/window_manager.h"

// What the scene flow asks of the match, and the match of the player.
[[maybe_unused]] static const bool sHooks = [] {
  MySceneManager::GameScene = [] { return MeManager::MainGame()->Info()->SceneName; };
  MySceneManager::EndedGame = [] {
    using enum MySceneManager::Ended;
    auto info = GameCompleteManager::CompleteGameInfo;
    if (!info) return None;
    if (info->GameType == GameType::Guide) return Guide;
    return Other;
  };
  MatchHooks::MainPlayerLevel = [] { return Me().Level; };
  MatchHooks::NotifyCommonEmoji = [](int32_t id) { Me().NotifyCommonEmoji(id); };
  return true;
}();

// ---- The player can do nothing while a match is on its way. Whatever ends that way gives him his input back.

static Weak<UserOperateBlockManager> sInputBlocker;

static void UnblockInput() {
  auto blocker = std::exchange(sInputBlocker, nullptr);
  if (blocker) blocker->RemoveBlock();
}

static void BlockInput() {
  UnblockInput();  // Only one block is ever to be taken back.
  sInputBlocker = UserOperateBlockManager::Instance();
  if (sInputBlocker) sInputBlocker->AddBlock();
}

// The client leaves the match, without a word to the server.
static void ForgetGame() {
  UnblockInput();
  ConnectManager::Instance()->EndGame();
}

// ---- lost links. The server still keeps the player's seat, and gives him no other one while it does.

static int32_t sUnreadFailure = 0;  // error code that the player hasn't read yet; 0: none
static bool sMayResume = false;     // the player has a seat in the match, and may go back to it

static bool IsLinkError(int32_t errCode) {
  return errCode == ErrCode::GAME_LINK_ERROR || errCode == NetCore::ErrCode::ERR_UNCONNECTED ||
         errCode == NetCore::ErrCode::ERR_DISCONNECT || errCode == NetCore::ErrCode::ERR_TIME_OUT;
}

// While the player is on his way back into the match, no news may open by itself in the lobby: he would see it for a
// moment only. The lobby that he enters after the match has a queue of its own.
static void HoldNews() {
  if (auto windows = WindowManager::Instance()) windows->PauseWaitPopupWindow();
}
static void ShowNews() {
  if (auto windows = WindowManager::Instance()) windows->ResumeWaitPopupWindow();
}

// The player isn't going back, so the lobby shows him the team to which he still belongs, and his tournament. Other
// windows open in `then`, as these pages would cover them.
static void StayInLobby(Callback<void()> then) {
  if (TeamManager::Instance() && MeManager::MainTeam()) TeamManager::Instance()->PopupNewTeamPanel();
  Competition().StayInLobby(std::move(then));
}

// Whether the server has been told that the player gives his place up, and hasn't answered yet.
static bool sIsGivingUp = false;

// Gives up the player's place in a match that he has lost. If the player link breaks before the answer, the server may
// still keep the place, and let him into no other match. So it is told again with the next link.
static void GiveUpPlace() {
  sIsGivingUp = true;
  LobbyManager::ExitGame([](int32_t errCode) {
    sIsGivingUp = false;
    auto& linkIsBack = ConnectManager::Instance()->OnReConnectPlayerSuccess;
    if (ErrUtils::IsOffline(errCode))
      linkIsBack.Add(GiveUpPlace);
    else
      linkIsBack.Remove(GiveUpPlace);
  });
}

static void StopGivingUp() {
  sIsGivingUp = false;
  ConnectManager::Instance()->OnReConnectPlayerSuccess.Remove(GiveUpPlace);
}

// The link is lost, but the match goes on. Asks the player whether to go back or to give his place up.
static void AskToResume() {
  HoldNews();
  auto goBack = [] {
    sUnreadFailure = 0;
    LobbyManager::ResumeGame();
  };
  auto giveUp = [] {
    sUnreadFailure = 0;
    GiveUpPlace();
    StayInLobby(ShowNews);
  };
  ConfirmDialog::Popup(LanguageManager::GetText("msg_resume_game"), goBack, giveUp);
}

// Tells why the match was lost. If only the link has failed, the player may go back.
void LobbyManager::ShowFailure(int32_t errCode) {
  if (sMayResume && IsLinkError(errCode)) return AskToResume();
  StayInLobby([errCode] {
    MessageDialog::Popup(errCode, [] { sUnreadFailure = 0; });
    ShowNews();
  });
}

void LobbyManager::ShowUnseenFailure() {
  if (sUnreadFailure != 0) ShowFailure(sUnreadFailure);
}

// The link is lost, and no other will be tried: the match hadn't arrived yet, or its rules let nobody come back.
static void GameLinkDropped(bool /*hadStood*/) {
  auto game = MeManager::MainGame();
  if (game && game->End) return;  // The player looks at its result.
  // The rules let nobody back, so sMayResume only tells here that the player has a seat and doesn't just watch.
  if (game && sMayResume) {
    sMayResume = false;
    GiveUpPlace();  // The server needn't keep the place.
  }
  ForgetGame();
  // Brings the player to the lobby, which tells him why.
  ConnectManager::Instance()->OnAnyConnectGameFailed(ErrCode::GAME_LINK_ERROR);
}

// Ends the wait for the match when a link fails, and keeps the reason for the lobby. Each match calls this, and the
// same listeners replace those of the last one.
static void WatchLinks() {
  auto& links = *ConnectManager::Instance();
  links.OnGameLinkDropped.Add(GameLinkDropped);
  links.OnAnyConnectGameFailed.Add(&links, [](int32_t errCode) {
    UnblockInput();
    sUnreadFailure = errCode;
  });
  links.OnAnyLoginFailed.Add(&links, [](int32_t, const Ref<ResponseData>&) {
    UnblockInput();
    StopGivingUp();
    sUnreadFailure = 0;  // The whole session is over, and the login screen tells why.
  });
}

// Switches the game link to TCP while the player watches a live match, and back to what it was before.
static void ChooseTransport(bool live) {
  static std::optional<int32_t> before;
  auto& mode = MyTavNetwork::Instance()->GameNetwork->ModeOverride;
  if (before) mode = *before;
  before.reset();
  if (!live) return;
  LogUtils::Debug("enter live, change game network to TCP!");
  before = mode;
  mode = TavNetwork::Tcp;
}

// The client brings the player into a match that runs already, and nobody has told him so yet.
static bool sMustExplainReturn = false;

void LobbyManager::ExplainReturn() {
  bool mustExplain = std::exchange(sMustExplainReturn, false);
  auto& game = MeManager::MainGame();  // null if the session has ended since
  if (!mustExplain || !game || game->End || MeManager::Instance()->IsObserve) return;
  if (game->Info()->GameType == GameType::Guide) return;  // The lesson begins anew, with words of its own.

  // While he chooses his hero, that page covers the match and its messages.
  if (WindowManager::Instance()->HasFullscreenWindow())
    Prompts::Toast("msg_match_goes_on");
  else
    BattleMsgManager::Instance()->ShowMsg(LanguageManager::GetText("msg_match_goes_on"));
}

// How many matches the player server has told the client to enter.
static int32_t sMatchesToEnter = 0;

// The player server tells which game server has the match. The client links to it, and is then sent the match.
void LobbyManager::MsgStartGame(const LobbyStartGameMsg& msg) {
  auto& me = *MeManager::Instance();
  ++sMatchesToEnter;
  ChooseTransport(me.IsObserve && me.IsWatchingLive);
  UnblockInput();
  StopGivingUp();
  sUnreadFailure = 0;
  sMayResume = !me.IsObserve;
  bool isInLogin = World::SceneName() == MySceneManager::Instance()->LoginScene();
  sMustExplainReturn = isInLogin || me.ReEnterGameClassId >= 1;
  me.ResetGame();  // forgets the last match and its server, but not whether the player only watches

  me.GameServerIp = msg.Ip;
  me.GameServerPort = msg.Port;
  me.GameManagerHandle = msg.ManagerHandle;
  me.GameCookie = msg.Cookie;
  me.GameNodeId = msg.NodeId;

  WatchLinks();
  // In the login scene the login button begins the link.
  if (isInLogin) return;
  ConnectManager::Instance()->LinkGame(/*isRelink=*/false);
  if (!me.IsObserve) BlockInput();  // until the match has been received
}

// Asks the player server for the way back into the match.
void LobbyManager::ResumeGame() {
  HoldNews();
  OperResumeGame::DoOperation([before = sMatchesToEnter](int32_t errCode) {
    // The match can come although the answer to this request is lost. Nobody may be asked during the match whether he
    // goes back to it.
    bool hasMatchCome = sMatchesToEnter != before;
    if (errCode == 0 || hasMatchCome) return;
    MeManager::Instance()->ReEnterGameClassId = 0;   // The client doesn't try again by itself.
    if (IsLinkError(errCode)) return AskToResume();  // the match goes on
    StayInLobby([] {
      MyEventManager::OnEnterGameFailed();  // The lobby tells the player.
      ShowNews();
    });
  });
}

// The game server has sent the match. The session takes it, and waits for its scene and players.
void LobbyManager::ApplyStartGame(const Ref<Game>& game, int32_t gameHandle, int32_t faction, bool isObserve) {
  auto& me = *MeManager::Instance();
  bool isSentAgain = bool(me.Game());  // after a lost link
  me.ResetGameContent();
  me.SetGame(game);
  me.GameHandle = gameHandle;
  me.IsObserve = isObserve;
  if (!isObserve) me.MeFaction = faction;  // A spectator has no side of his own.
  // Without a match HandleStartGameComplete, which comes next, brings the player back to the lobby.
  if (!game) return LogUtils::Error("ApplyStartGame, Game == null");
  // The event starts what speeds up the link to this server. When the match is sent again, that still runs.
  auto& server = MyTavNetwork::Instance()->GameNetwork->Config();
  if (!isSentAgain) MyEventManager::OnConnectGame(server.ip, server.port, game->Id);
}

// The character of a player: the first one that lives, otherwise the last one. Null if there is none. He has several
// where his heroes fight one after another.
static Ref<CharacterEntity> CharacterOf(const Game& game, int32_t playerId) {
  Ref<CharacterEntity> found;
  for (auto& [id, entity] : game.EntityDict()) {
    auto character = entity.As<CharacterEntity>();
    if (!character || character->PlayerID != playerId) continue;
    found = character;
    if (!found->ActionHandler || !found->ActionHandler->IsCurrentActionType(MyActionType::Die)) break;
  }
  return found;
}

// The whole match has been received, and its scene is entered. `playerId` is 0 for a spectator.
void LobbyManager::HandleStartGameComplete(int32_t playerId) {
  auto& me = *MeManager::Instance();
  UnblockInput();
  if (!me.Game()) {  // The match itself should have come before.
    ForgetGame();
    sMayResume = false;  // Otherwise the lobby would take this for a lost link, and offer the way back.
    MyEventManager::OnEnterGameFailed();
    return ConnectManager::Instance()->OnAnyConnectGameFailed(ErrCode::GAME_LINK_ERROR);
  }
  if (playerId > 0 && !me.IsObserve) me.CharacterEntity = CharacterOf(*me.Game(), playerId);
  bool isStaff = me.IsObserve && !me.IsWatchingLive;
  if (isStaff) OperPlayerObserveGame::OnMatchReady();  // chooses whom the member of the staff watches
  MyEventManager::OnEnterGame();
  me.GuildChannelSubscribed = false;  // Back in the lobby, the client asks for the guild's chat again.
}

void LobbyManager::ExitGame(Callback<void(int32_t)> callback) { OperExitGame::DoOperation(std::move(callback)); }

static void EnterLobby(int32_t) {
  // Unless the session has ended, or the match couldn't be left.
  if (MeManager::MainPlayer() && !MeManager::MainGame()) MySceneManager::Instance()->EnterLobbyScene();
}

void LobbyManager::ExitToLobby(Callback<void()> answered) {
  // Called with the server's answer.
  auto left = [=](int32_t errCode) {
    answered();
    EnterLobby(errCode);
  };
  if (MeManager::Instance()->IsObserve)
    OperExitObserveGame::DoOperation(left);
  else
    ExitGame(left);
}

void LobbyManager::ExitObserveGame() { OperExitObserveGame::DoOperation(EnterLobby); }

void OperExitObserveGame::DoOperation(Callback<void(int32_t)> callback) {
  auto answered = [=, left = MeManager::Instance()->GameCookie](int32_t errCode) {
    // `left` is the number of the match that the viewer leaves. With another number he is on his way into a new match,
    // which must not be forgotten.
    if (MeManager::Instance()->GameCookie != left) return;
    ForgetGame();  // After an error, too: nobody in the match waits for a spectator.
    callback(errCode);
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_EXIT_OBSERVE_GAME, New<PlayerRequestData>(), answered);
}

// ---- the pushes on the road into a match and out of it. None of them waits for the match.

// The player gets a match in which he plays himself.
static void MsgLobbyStartGame(const LobbyStartGameMsg& msg) {
  auto& me = *MeManager::Instance();
  me.IsObserve = false;
  me.IsWatchingLive = false;
  me.IsWatchingVideo = false;
  LobbyManager::MsgStartGame(msg);
}
PLAYER_PUSH(LOBBY_GAME_START, MsgLobbyStartGame)

// The player has logged in, and a match that he has left still goes on. The lobby takes him back into it.
static void MsgReEnterGame(const LobbyReEnterMsg& msg) {
  if (!MeManager::MainPlayer()) return LogUtils::Error("MsgReEnterGame while MainPlayer is null");
  if (sIsGivingUp) return;  // The server hasn't read yet that he doesn't want to go back.
  MeManager::Instance()->ReEnterGameClassId = msg.ClassId;
  MyEventManager::OnReEnterGame(msg.ClassId);
  // Who watches another match isn't in the lobby, and leaving that match would forget his own.
  if (MeManager::Instance()->IsObserve && MeManager::MainGame()) OperResumeGame::DoOperation({});
}
PLAYER_PUSH(GAME_RE_ENTER, MsgReEnterGame)

static void MsgGameStart(const GameStartMsg& msg) {
  // The clock jumps to the game server's time. But a recorded match has the time of its own day.
  if (!MeManager::Instance()->IsWatchingVideo && msg.Time != 0)
    TimeManager::HandleServerTime(msg.Time, /*forceReset=*/true);
  LobbyManager::ApplyStartGame(msg.TargetGame, msg.Handle, msg.Faction, msg.IsObserve);
}
GAME_PUSH(GAME_START, MsgGameStart)

static void MsgGameStartComplete(const GameIntMsg& msg) { LobbyManager::HandleStartGameComplete(msg.Val); }
GAME_PUSH(GAME_START_COMPLETE, MsgGameStartComplete)

// The game server has closed the match, and the event brings the player to the lobby.
static void MsgGameDestroy() {
  UnblockInput();
  if (!MeManager::MainGame()) return;
  ForgetGame();
  MyEventManager::OnGameDestroy();
}
GAME_PUSH(GAME_DESTROY, MsgGameDestroy)

// The server has put the player out of a match, and the event brings him to the lobby. If that wasn't the match in
// which he is now, the session keeps the present one and its link.
static void MsgGameKickOut(const GameKickOutMsg& msg) {
  UnblockInput();
  if (MeManager::MainGame() && MeManager::MainGame()->Id == msg.GameId) ForgetGame();
  MyEventManager::OnGameKickout();
}
GAME_PUSH(GAME_KICK_OUT, MsgGameKickOut)

// After a match one player has given another one a like. Only likes for the last match are counted.
static void MsgPlayerGameEndLike(const IntListMsg& msg) {
  if (!MeManager::MainPlayer()) return LogUtils::Error("MsgPlayerGameEndLike while MainPlayer is null");
  int32_t matchId = msg.ValList[0];
  int32_t likedPlayerId = msg.ValList[1];
  int32_t likingPlayerId = msg.ValList[2];
  if (matchId != GameCompleteManager::GameId) return;
  ++GameCompleteManager::LikeCountDict[likedPlayerId];
  MyEventManager::OnGameEndLike(likedPlayerId, likingPlayerId);
}
PLAYER_PUSH(PLAYER_GAME_END_LIKE, MsgPlayerGameEndLike)
