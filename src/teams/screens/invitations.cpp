#include "teams/screens/invitations.h"

#include "account/me.h"
#include "account/player_requests.h"
#include "account/screens/player_icon.h"
#include "battle/match/lobby_manager.h"
#include "core/to_number.h"
#include "lobby/lobby_ui_root.h"
#include "net/my_event_manager.h"
#include "progression/screens/rank_setter.h"
#include "protocol/player_text.h"
#include "social/chat.h"
#include "sprays/screens/draw_panel.h"
#include "teams/records.h"
#include "teams/screens/game_cards.h"
#include "teams/screens/team_panel.h"
#include "teams/team.h"
#include "teams/team_manager.h"
#include "teams/team_requests.h"
#include "ui/dialogs/confirm_panel.h"
#include "ui/dialogs/mini_dialog.h"
#include "ui/dialogs/prompts.h"
#include "ui/effects/tween_kinds.h"
#include "ui/parts.h"
#include "ui/widgets/countdown_ui.h"
#include "ui/windows/second_tap_cover.h"
#include "ui/windows/window_buttons.h"
#include "ui/windows/window_parts.h"

class EnterTeamBtn : public WindowBtn {
 public:
  COMPONENT(EnterTeamBtn, WindowBtn)

 private:
  void Click() override;
};

class EnterTeamIDPanel : public ConfirmPanel {
 public:
  void ConfirmBtnClickHandler() override;
  void Enabled() override;
  void OnClose() { myInputField->SetText(""); }  // The next number is typed anew.
  COMPONENT(EnterTeamIDPanel, ConfirmPanel, myInputField, myBlinkTween)
  MESSAGES(OnClose)

 private:
  Weak<InputField> myInputField;
  Weak<UGUITweenController> myBlinkTween;
};

// A player by his id.
class TeamPlayerItem : public Component {
 public:
  void Init(int32_t playerId);
  MESSAGES(Init)
  COMPONENT(TeamPlayerItem, Component, myPlayerImage, myNameText)

 private:
  Weak<RemoteIcon> myPlayerImage;
  Weak<Label> myNameText;
  CallbackOwner myShown;  // the owner of callbacks about the player who is shown now
};

// The older way into a team.
class TeamGamePanel : public Component {
 public:
  void HandleTeamCreated();
  void Started() override;
  COMPONENT(TeamGamePanel, Component, myCreateTeamBtn, myJoinTeamBtn)

 private:
  Weak<Button> myCreateTeamBtn, myJoinTeamBtn;
};

REGISTER_COMPONENT(InvitePanel)
REGISTER_COMPONENT(InviteBtn)
REGISTER_COMPONENT(MiniDialogManager)
REGISTER_COMPONENT(EnterTeamBtn)
REGISTER_COMPONENT(EnterTeamIDPanel)
REGISTER_COMPONENT(TeamPlayerItem)
REGISTER_COMPONENT(TeamGamePanel)

static std::string_view AnnouncementKey(const Team& team) {
  if (team.GameType == GameListType::Guild) return "publish_guild_room_id";
  if (team.RankingGame()) return "publish_ranking_room_id";
  return team.IsPrivate() ? "publish_private_room_id" : "publish_match_room_id";
}

void AnnounceToGuild(const Team& team) {
  auto& player = Me();
  if (player.GuildId == 0) return;  // The player may have been removed from his guild meanwhile.
  OperPlayerChatSendMessage::SendQuietly(
      ChatChannelManager::GetGuildChannel(player.GuildId),
      LanguageManager::GetText(AnnouncementKey(team), team.Id, team.FindSeat(player.Id).row->Faction));
}

void ShowTeamInLobby() {
  LobbyUIRoot::NextOpenObserveHallPanel = false;  // It would cover the team.
  LobbyManager::ExitToLobby();
}

Ptr<TeamPanel> ShowJoinedTeam() {
  LobbyUIRoot::CloseAllWindows();
  if (!TeamManager::Instance()) {
    ShowTeamInLobby();
    return nullptr;
  }
  auto* window = TeamManager::Instance()->PopupTeamPanel();
  // CloseAllWindows has also closed the window of a prize that the player was looking at, and has held back the prizes
  // that wait. The next one can come now, above the team's window. Without such a window it must not: a duel begins at
  // once, and the window for a tournament opens later, and then brings the prizes itself.
  if (auto lobby = LobbyUIRoot::Instance(); lobby && window) lobby->CheckPopupNextReward();
  return window ? window->Get<TeamPanel>() : nullptr;
}

void ConfirmTeamChange(int32_t teamId, int32_t inviterId, Callback<void()> join) {
  auto team = MeManager::MainTeam();
  bool staysInTeam = IsInTeamOrWithInviter(teamId, inviterId);
  // His guild's match begins by itself, and without him if he leaves its team.
  if (team && !staysInTeam && (EndsForOthers(*team) || team->GameType == GameListType::Guild))
    AskToLeave(*team, std::move(join), "msg_leave_team");
  else
    join();
}

// ---- the invitation of another player

// An invitation that can't be shown yet, as the player isn't in the lobby or reads another one.
struct WaitingInvitation {
  int32_t playerId = 0;  // who is invited
  int64_t time = 0;      // when, by TimeManager::GetTime
  PlayerInviteJoinTeamMsg msg;
};
static std::optional<WaitingInvitation> sWaitingInvitation;  // the last one

static void ShowInvitation(const PlayerInviteJoinTeamMsg& msg) {
  WindowManager::Open<InvitePanel>()->Fill(msg.GameClassId, msg.GameType, *msg.PlayerInfo, msg.TeamId, msg.Faction);
}

// While the player reads an invitation, that of somebody else must not take its place: he would accept the wrong one.
static bool ReadsAnotherInvitation(const PlayerInviteJoinTeamMsg& msg) {
  auto* window = WindowManager::Instance()->FindOpen(InvitePanel::DescribedName);
  return window && window->node->Get<InvitePanel>()->InviterId() != msg.PlayerInfo->PlayerId;
}

// Friends invite each other right after a match, when one of them still reads his result. So the lobby that he enters
// next shows him the invitation, unless he comes so late that nobody waits for him any more. Dialogs come first: they
// tell what the match has brought, and go for good when he accepts.
static void ShowWaitingInvitation() {
  constexpr float kTimeToCome = 60;  // seconds
  if (!sWaitingInvitation || !MeManager::MainPlayer()) return;
  if (ClearOfDialogs::IsDialogSeen()) return;  // This is called again when it is closed.
  if (ReadsAnotherInvitation(sWaitingInvitation->msg)) return;
  auto waiting = std::exchange(sWaitingInvitation, std::nullopt);
  if (waiting->playerId != Me().Id || TimeManager::CalcTimeElapsed(waiting->time) > kTimeToCome) return;
  if (!IsInTeamOrWithInviter(waiting->msg.TeamId, waiting->msg.PlayerInfo->PlayerId)) ShowInvitation(waiting->msg);
}

static void HandleLobbyInited() {
  if (!sWaitingInvitation) return;
  // A frame later: a question closes before what the player has answered is done, which may take him into a team.
  auto showSoon = [](Node&) { WindowManager::Instance()->After(0, ShowWaitingInvitation); };
  WindowManager::Instance()->OnWindowClosed.Add(+showSoon);
  ShowWaitingInvitation();
}

void ReceiveInvitation(const PlayerInviteJoinTeamMsg& msg) {
  bool isInLobby = bool(LobbyUIRoot::Instance());
  if (isInLobby && !ReadsAnotherInvitation(msg)) return ShowInvitation(msg);
  sWaitingInvitation = {Me().Id, TimeManager::GetTime(), msg};
  MyEventManager::OnLobbyUIInited.Add(HandleLobbyInited);  // A second Add replaces the first.
  if (isInLobby) HandleLobbyInited();
}

void InvitePanel::Created() {
  myAcceptBtn->OnClick.Add(this, &InvitePanel::AcceptBtnClickHandler);
  myRejectBtn->OnClick.Add(this, &InvitePanel::RejectBtnClickHandler);
}

void InvitePanel::Fill(int32_t gameClassId, GameListType gameType, const TeamPlayerInfo& playerInfo, int32_t teamID,
                       int32_t faction) {
  myTeamID = teamID;
  myFaction = faction;
  myInviterId = playerInfo.PlayerId;
  myNameText->text = PlayerText::CleanName(playerInfo.Name);
  mySexIcon->sprite = playerInfo.Gender == GenderType::Male ? myMaleIcon : myFemaleIcon;
  myIcon->Fill(playerInfo.PlayerId, playerInfo.Icon);
  myRank->SetRank(playerInfo.Rank, playerInfo.Season);
  myRankStar->Init(playerInfo.Rank, playerInfo.Score, playerInfo.Season);
  myGameText->text = GameName(gameClassId);
  myGameType->text = LanguageManager::GetEnumName(gameType);
}

void InvitePanel::AcceptBtnClickHandler() {
  Prompts::CloseWindowOf(*this);
  auto join = [team = myTeamID, faction = myFaction, inviter = myInviterId] {
    // Another one that waits would open now, over the team that the player has chosen. It comes back if he can't join.
    auto waiting = std::exchange(sWaitingInvitation, std::nullopt);
    auto failed = [waiting](int32_t) {
      if (!sWaitingInvitation) sWaitingInvitation = waiting;
      ShowWaitingInvitation();
    };
    // The other team may refuse the player. If he has a team already, he must go on seeing it then.
    if (!MeManager::MainTeam()) LobbyUIRoot::CloseAllWindows();
    auto joined = [] { ShowJoinedTeam(); };
    OperPlayerTeamJoin::DoOperation(team, faction, /*condition=*/nullptr, joined, failed, inviter);
  };
  auto confirm = [=, team = myTeamID, inviter = myInviterId] { ConfirmTeamChange(team, inviter, join); };
  // The player decides what becomes of a drawing that he hasn't saved.
  auto* drawing = WindowManager::Instance()->FindOpen(DrawPanel::DescribedName);
  if (drawing)
    drawing->node->Get<DrawPanel>()->Leave(confirm);
  else
    confirm();
}

void InvitePanel::RejectBtnClickHandler() { Prompts::CloseWindowOf(*this); }

static Text LastInviteKey(int32_t playerId) { return Format("LastInvite:{0}", playerId); }

void InviteBtn::Created() {
  myInviteBtn->OnClick.Add(this, &InviteBtn::InviteBtnClickHandler);
  if (!TeamManager::Instance()) return;  // There is one in the lobby only.
  // A player who sits in the team can't be invited, so the button follows the members.
  auto changed = [this](auto&&...) {
    if (IsActive()) Enabled();
  };
  TeamManager::Instance()->OnTeamJoin.Add(this, changed);
  TeamManager::Instance()->OnTeamLeave.Add(this, changed);
}

void InviteBtn::Enabled() {
  if (myStatus) RefreshButtonState();
}

void InviteBtn::Init(int32_t playerId, const Ref<PlayerBriefStatus>& status) {
  myPlayerId = playerId;
  myStatus = status;
  RefreshButtonState();
}

// Shows the button for a player who can be invited now, or the seconds until he can be invited again, or neither.
void InviteBtn::RefreshButtonState() {
  StopRoutines();  // ends the wait from the last call
  auto team = MeManager::MainTeam();
  bool isFree = myStatus->Online && !myStatus->InGame() && !(team && team->FindPlayerInfo(myPlayerId));
  // When the player was last invited. 0 stands for never, and so does a number below it, as of a damaged store.
  auto stored = ToNumber<int64_t>(KeyValueStore::GetText(LastInviteKey(myPlayerId)));
  int64_t last = std::max<int64_t>(stored.value_or(0), 0);
  float left = static_cast<float>(myInviteTime) - TimeManager::CalcTimeElapsed(last);
  Parts::Show(myInviteBtn, isFree && left <= 0);
  myHasInviteObj->SetActive(isFree && left > 0);
  if (!myHasInviteObj->IsActive()) return;
  auto seconds = static_cast<int32_t>(left);
  myHasInviteObj->GetBelow<CountdownUI>()->StartCountdown(seconds);
  After(seconds, [this] {
    Parts::Show(myInviteBtn, true);
    myHasInviteObj->SetActive(false);
  });
}

void InviteBtn::InviteBtnClickHandler() {
  auto invited = [row = Weak<InviteBtn>(this), id = myPlayerId] {
    // RefreshButtonState counts from this time until the same player can be invited again.
    KeyValueStore::SetText(LastInviteKey(id), ToText(TimeManager::GetTime()));
    if (row) row->RefreshButtonState();
    SecondTapCover::Start();  // The button has gone, and below it lies the friend's row.
  };
  OperPlayerTeamInvite::DoOperation(myPlayerId, invited);
}

void MiniDialogManager::Created() { SetInstance(); }

void MiniDialogManager::Started() {
  auto& teams = *TeamManager::Instance();
  teams.OnAskTeamSit.Add(this, &MiniDialogManager::HandleOnAskTeamSit);
  // All of these may move the asker or the player, or end their team.
  auto follow = [this](auto&... events) { (events.Add(this, [this](auto&&...) { WithdrawIfMoved(); }), ...); };
  follow(teams.OnTeamLeave, teams.OnTeamSit, teams.OnTeamSwitch, teams.OnKicked, teams.OnDismissed, teams.OnTransfer,
         teams.OnTeamCreate);
}

// Tells in which team, on which side and on which seat the two sit. Empty when one of them isn't in the player's team.
static Text SeatsOf(int32_t askerId) {
  auto team = MeManager::MainTeam();
  if (!team) return {};
  auto asker = team->FindSeat(askerId), own = team->FindSeat(Me().Id);
  if (!asker.row || !own.row) return {};
  return Format("{0}: {1}.{2}, {3}.{4}", team->Id, asker.row->Faction, asker.index, own.row->Faction, own.index);
}

// Another member wants the player's seat. A small dialog beside all windows asks him for it.
void MiniDialogManager::HandleOnAskTeamSit(int32_t playerId) {
  Text seats = SeatsOf(playerId);
  if (seats.empty()) return;
  myAskerId = playerId;
  mySeats = seats;
  auto answer = [this, playerId](bool yes) {
    // The dialog can still be pressed while it disappears. But a question that another one has replaced isn't answered.
    bool isOpen = myAskerId == playerId;
    myAskerId = 0;
    if (yes && isOpen) OperPlayerTeamSwitch::DoOperation(playerId);
  };
  Text name = PlayerText::CleanName(MeManager::MainTeam()->FindPlayerInfo(playerId)->Name);
  MiniDialog::Instance()->Show(LanguageManager::GetText(ASKED_TEAM_SIT_TEXT, name), {this, answer});
}

// Somebody has moved. If it was one of the two, the question makes no sense any more.
void MiniDialogManager::WithdrawIfMoved() {
  if (myAskerId == 0 || SeatsOf(myAskerId) == mySeats) return;
  myAskerId = 0;
  MiniDialog::Instance()->Close();
}

void EnterTeamBtn::Click() { WindowManager::Open<EnterTeamIDPanel>(); }

void EnterTeamIDPanel::Enabled() {
  // In the next frame: the field becomes active only after the window.
  After(0, [this] { myInputField->StartEditing(); });
}

void EnterTeamIDPanel::ConfirmBtnClickHandler() {
  if (myInputField->GetText().empty()) return myBlinkTween->BeginPlay();
  auto teamId = ToNumber<int32_t>(myInputField->GetText());
  if (!teamId) return Prompts::Tell("team_id_error");
  ConfirmTeamChange(*teamId, /*inviterId=*/0, [id = *teamId] {
    OperPlayerTeamJoin::DoOperation(id, kAnyFaction, /*condition=*/nullptr, [] { ShowJoinedTeam(); });
  });
}

void TeamPlayerItem::Init(int32_t playerId) {
  // An answer about the player who was shown before is dropped.
  OperPlayerGetInfo::DoOperation(playerId, {myShown.NewOwner(), [this](const Ref<PlayerBriefInfo>& info) {
                                              if (!info) return;
                                              myPlayerImage->Init(info->Icon);
                                              myNameText->text = PlayerText::CleanName(info->Name);
                                            }});
}

void TeamGamePanel::Started() {
  myJoinTeamBtn->OnClick.Add(this, [] { WindowManager::Open<EnterTeamIDPanel>(); });
}

void TeamGamePanel::HandleTeamCreated() {
  Prompts::CloseWindowOf(*this);
  TeamManager::Instance()->PopupTeamPanel();
}
