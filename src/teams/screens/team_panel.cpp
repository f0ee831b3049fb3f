#include "teams/screens/team_panel.h"

#include "account/me.h"
#include "account/screens/player_icon.h"
#include "engine/frame_time.h"
#include "engine/ui/node_rect.h"
#include "engine/ui/scroll_view.h"
#include "protocol/err_code.h"
#include "protocol/player_text.h"
#include "protocol/text_utils.h"
#include "social/screens/chat_views.h"
#include "social/screens/friends_screens.h"
#include "teams/game_lists.h"
#include "teams/screens/game_cards.h"
#include "teams/screens/invitations.h"
#include "teams/screens/team_hall.h"
#include "teams/team.h"
#include "teams/team_manager.h"
#include "teams/team_requests.h"
#include "ui/controls/ugui_event_listener.h"
#include "ui/dialogs/prompts.h"
#include "ui/layout/free_size.h"
#include "ui/parts.h"
#include "ui/windows/panel_btn_back.h"
#include "ui/windows/panel_title.h"
#include "ui/windows/second_tap_cover.h"
#include "ui/windows/window_name.h"

REGISTER_COMPONENT(TeamCharacterItem)
REGISTER_COMPONENT(TeamPosTitle)
REGISTER_COMPONENT(TeamBubble)
REGISTER_COMPONENT(TeamSubMenu)
REGISTER_COMPONENT(TeamAddAudienceBtn)
REGISTER_COMPONENT(TeamPanelAudience)
REGISTER_COMPONENT(UIPosConfig)
REGISTER_COMPONENT(UIPosManager)
REGISTER_COMPONENT(TeamPanel)

namespace {

constexpr double kReadDelay = 3;  // seconds that a result stays before the window follows it

int32_t MyId() { return Me().Id; }
Team::Seat MySeat(const Team& team) { return team.FindSeat(MyId()); }
bool SidesHaveLeaders(const Team& team) { return team.GameListConfig()->TeamLeaderType == TeamLeaderType::RowLeader; }
bool LeadsTeam(const Team& team) { return team.TeamLeaderId == MyId(); }
bool LeadsOwnSide(const Team& team) {
  auto row = MySeat(team).row;
  return row && row->RowLeaderId == MyId();
}

// How many sides play. The audience has a row, too, which is the last one.
int SideCount(const Team& team) { return team.RowList.Count() - team.HasAudienceRow(); }

// While the team's match goes on, the server changes no seats, and doesn't say why. In that case this tells the player,
// and returns true.
bool RefuseDuringMatch(const Team& team) {
  if (team.Status == TeamStatus::Idle) return false;
  ShowError(ErrCode::TEAM_NOT_IDLE);
  return true;
}

void PlaceOver(Node& node, const TeamCharacterItem& seat, Vector3 offset) {
  node.SetPosition(seat.node->Position());
  node.SetLocalPosition(node.LocalPosition() + offset);
}

}  // namespace

// ---- seats

void TeamCharacterItem::Init(int32_t faction, int32_t index, const Ref<TeamPlayerInfo>& playerInfo) {
  bool isSame = myPlayerInfo && playerInfo && myPlayerInfo->PlayerId == playerInfo->PlayerId;
  if (!isSame) myPlayerImage->ClearIconTexture();  // It would stay until the new member's picture is there.
  myFaction = faction;
  myIndex = index;
  myPlayerInfo = playerInfo;
  SetTitle();
  bool taken = bool(playerInfo), isMe = taken && playerInfo->PlayerId == MyId();
  Parts::Show(myEmpytObj, !taken);
  Parts::Show(myPlayerImage, taken);
  Parts::Show(myFigure, taken);
  Parts::Show(mySelfNameText, isMe);
  Parts::Show(myNameText, taken && !isMe);
  Parts::Show(myMeObj, isMe);
  Parts::Show(myRobotObj, taken && playerInfo->IsRobot);
  Parts::Show(myInGameObj, taken && playerInfo->InGame);
  if (!taken) return Parts::Show(List{myLeaderObj, myReadyObj, myReadCover}, false);

  myPlayerImage->Init(playerInfo->Icon);
  Text name = PlayerText::CleanName(playerInfo->Name);
  constexpr int kShortName = 3;  // characters that stay of a name that is too long
  bool isTooLong = myShowDotLen > 0 && TextUtils::Length(name) > myShowDotLen;
  if (isTooLong) name = Format("{0}...", TextUtils::Shorten(name, kShortName));
  Parts::SetText(isMe ? mySelfNameText : myNameText, name);
  auto& team = *MeManager::MainTeam();
  int32_t leader = SidesHaveLeaders(team) ? team.GetRow(faction)->RowLeaderId : team.TeamLeaderId;
  Parts::Show(myLeaderObj, playerInfo->PlayerId == leader);
  RefreshReady();
}

void TeamCharacterItem::SetTitle() {
  if (!myTitleText) return;
  // Some teams have names for their seats, such as "Captain".
  auto titles = node->GetAbove<TeamPosTitle>();
  int title = titles ? titles->IndexList.IndexOf(myIndex) : -1;
  Parts::Show(myTitleText, title >= 0);
  if (title >= 0) myTitleText->text = LanguageManager::TextOrItself(titles->PosList[title]);
}

void TeamCharacterItem::RefreshReady() {
  auto team = MeManager::MainTeam();
  if (!myPlayerInfo || !team) return;
  if (myFaction == Team::AUDIENCE_FACTION)
    Parts::Show(List{myReadyObj, myReadCover}, false);
  else if (SidesHaveLeaders(*team))
    Parts::Show(List{myReadyObj, myReadCover}, team->GetRow(myFaction)->RowComplete);  // for the whole side
  else
    Parts::Show(myReadyObj, myPlayerInfo->Ready && myPlayerInfo->PlayerId != team->TeamLeaderId);
  if (!myFigure) return;
  bool cheers = myReadyObj && myReadyObj->IsActiveSelf();
  myFigure->sprite = HeroFigureOf(*myPlayerInfo, cheers);
}

void TeamBubble::Set(int32_t playerId, const Text& text) {
  myText->text = PlayerText::CleanUp(text, PlayerText::kMaxTitleLength);
  node->SetActive(true);
  node->SetAsLastSibling();
  if (myBg) myBg->color = playerId == MyId() ? myMeColor : myOtherColor;
  if (myFreeSizeText) myFreeSizeText->ResizeTree();  // first the text, as the background follows its size
  if (myFreeSizeText && myFreeSizeBg) myFreeSizeBg->ResizeTree();
  StopRoutines();
  After(myDelayDeactiveSeconds, [this] { Hide(); });
  if (myAnimator) myAnimator->Step(0);  // so that its animation has begun when the bubble is drawn
}

void TeamBubble::Hide() { node->SetActive(false); }

// ---- the menu over a seat

void TeamSubMenu::Created() {
  myKickBtn->OnClick.Add(this, &TeamSubMenu::KickBtnClickHandler);
  myExchangeBtn->OnClick.Add(this, &TeamSubMenu::ExchangeBtnClickHandler);
  myAddFriendBtn->OnClick.Add(this, &TeamSubMenu::AddFriendBtnHandler);
}

void TeamSubMenu::Init(TeamPanel& teamPanel, TeamCharacterItem& item) {
  myTeamPanel = &teamPanel;
  myItem = &item;
  auto& team = *MeManager::MainTeam();
  auto myRow = MySeat(team).row;
  bool taken = bool(item.myPlayerInfo), human = taken && !item.myPlayerInfo->IsRobot;
  bool ownSide = item.myFaction == myRow->Faction;
  bool canChange = !myRow->RowComplete;  // The leader of the player's side hasn't confirmed yet who plays.
  bool canKick = SidesHaveLeaders(team) ? LeadsOwnSide(team) && canChange && ownSide : LeadsTeam(team);
  Parts::Show(myKickBtn, taken && canKick);
  // A robot can't be asked for its seat.
  Parts::Show(myExchangeBtn, human && canChange && (ownSide || team.GameListConfig()->TeamAllowSwitchFaction));
  Parts::Show(myAddFriendBtn, human);
}

bool TeamSubMenu::OffersAnything() const {
  return std::ranges::any_of(List{myKickBtn, myExchangeBtn, myAddFriendBtn},
                             [](auto& button) { return button && button->node->IsActiveSelf(); });
}

void TeamSubMenu::KickBtnClickHandler() {
  myTeamPanel->CloseSubMenu();
  if (RefuseDuringMatch(*myTeamPanel->myTeam)) return;
  if (myItem && myItem->myPlayerInfo) OperPlayerTeamKick::DoOperation(myItem->myPlayerInfo->PlayerId);
  SecondTapCover::Start();  // The free seat lies there now, which a tap takes.
}

void TeamSubMenu::ExchangeBtnClickHandler() {
  constexpr double kAskInterval = 2;  // seconds
  if (RefuseDuringMatch(*myTeamPanel->myTeam)) return myTeamPanel->CloseSubMenu();
  if (myItem->myPlayerInfo) {
    ShowSwitchMsg();
    // The player reads each time that he has asked, but the same member isn't asked so often. The menu then stays open.
    int32_t memberId = myItem->myPlayerInfo->PlayerId;
    if (memberId == myAskedId && FrameTime::now - myLastSwitchTime < kAskInterval) return;
    myAskedId = memberId;
    myLastSwitchTime = FrameTime::now;
    OperPlayerTeamAskSit::DoOperation(myItem->myIndex, myItem->myFaction);
  } else {  // The member has left the seat while the menu was open.
    OperPlayerTeamSit::DoOperation(myItem->myIndex, myItem->myFaction);
  }
  myTeamPanel->CloseSubMenu();
}

void TeamSubMenu::ShowSwitchMsg() { Prompts::Toast("ask_team_sit", PlayerText::CleanName(myItem->myPlayerInfo->Name)); }

void TeamSubMenu::AddFriendBtnHandler() {
  // The button doesn't add the member itself. It opens his card, from which the player can do so.
  if (myItem && myItem->myPlayerInfo) PlayerIcon::OpenCard(myItem->myPlayerInfo->PlayerId);
  myTeamPanel->CloseSubMenu();
}

// ---- the audience

// The leader's button lets an audience in or sends it away. To the others it only tells that there is one.
void TeamAddAudienceBtn::Init(const Team& team) {
  node->SetActive(team.CanHasAudience());
  bool leads = LeadsTeam(team), open = team.HasAudienceRow();
  // One button lies where the other did. A second quick tap must not take back what the first has done.
  SecondTapCover::ShowInSamePlace(*myLeaderOpen, leads && !open, *myLeaderClose, leads && open);
  Parts::Show(myTeamView, !leads && open);
}

void TeamPanelAudience::Created() {
  if (myAddAudienceBtn) {
    auto button = myAddAudienceBtn->node->Get<Button>();
    if (button) button->OnClick.Add(this, &TeamPanelAudience::AudienceBtnClickHandler);
  }
  myAudienceSR->OnValueChanged.Add(this, &TeamPanelAudience::OnScrollRectValueChanged);
}

void TeamPanelAudience::Refresh() {
  UpdateAudienceBtn();
  node->SetActive(myTeamPanel->myTeam->CanHasAudience());
  myAudienceListGo->SetActive(myTeamPanel->myTeam->HasAudienceRow());
}

void TeamPanelAudience::UpdateAudienceBtn() {
  if (myAddAudienceBtn) myAddAudienceBtn->Init(*myTeamPanel->myTeam);
}

void TeamPanelAudience::AudienceBtnClickHandler() {
  if (LeadsTeam(*myTeamPanel->myTeam)) myTeamPanel->AudienceBtnClickHandler();
}

void TeamPanelAudience::OnScrollRectValueChanged(Vector2 position) {
  Parts::Show(myLeftArrow, position.x > 0.05f);
  Parts::Show(myRightArrow, position.x < 0.95f);
}

void UIPosConfig::SetPos(std::string_view name) {
  for (auto& info : myList)
    if (info.name == name) node->rect->SetPosition({info.pos.x, info.pos.y});
}

// Moves all nodes of the window to their places in the layout of that name.
void UIPosManager::SetPos(std::string_view name) {
  if (myList.IsAbsent()) {
    auto all = node->GetAll<UIPosConfig>(/*includeInactive=*/true);
    myList = {all.begin(), all.end()};
  }
  for (auto& config : myList)
    if (config) config->SetPos(name);
}

// ---- the window

void TeamPanel::Created() {
  myBtnBackItem->AddListener(this, &TeamPanel::HandleOnClose);
  node->Get<PopupWindow>()->OnEscapeClickEvent.Add(this, [this](PopupWindow&) { HandleOnClose(); });
  UGUIEventListener::Get(*node).onClick.Add(this, [this](Node&) { CloseSubMenu(); });
  myStartBtn->OnClick.Add(this, &TeamPanel::HandleOnStart);
  myReadyBtn->OnClick.Add(this, [] { OperPlayerTeamReady::DoOperation(/*ready=*/true); });
  myUnreadyBtn->OnClick.Add(this, [] { OperPlayerTeamReady::DoOperation(/*ready=*/false); });
  myPublishRoomIDBtn->OnClick.Add(this, &TeamPanel::PublishRoomIDBtnClickHandler);
  myInviteBtn->OnClick.Add(this, &TeamPanel::InviteBtnClickHandler);
  myExitBtn->OnClick.Add(this, &TeamPanel::OnExitClick);
  myRowCompleteBtn->OnClick.Add(this, &TeamPanel::OnRowCompleteClick);
  myRowUnCompleteBtn->OnClick.Add(this, [] { OperPlayerTeamRowComplete::DoOperation(/*complete=*/false); });
  for (auto& button : {myStartBtn, myReadyBtn, myUnreadyBtn, myRowCompleteBtn, myRowUnCompleteBtn})
    button->OnClick.Add(this, &TeamPanel::CloseSubMenu);
  for (size_t i = 0; i < myAddRobotBtnList.size(); ++i)
    if (myAddRobotBtnList[i]) myAddRobotBtnList[i]->OnClick.Add(this, [this, i] { AddRobot(i); });
}

void TeamPanel::Enabled() {
  Listen();
  if (myStarted) Refresh();
  if (myAnimator) myAnimator->Step(0.01f);  // so that its animation has begun when the window is drawn
}

void TeamPanel::Started() {
  myStarted = true;  // Even if the team can't be shown, the window must hear when it ends.
  Refresh();
}

void TeamPanel::Disabled() {
  myShown.DropCallbacks();
  for (auto& [playerId, bubble] : myBubbleDict) bubble->Hide();
  myOpenTeamHallPanelOnClose = false;  // The hall sets it anew each time that it opens this window.
}

void TeamPanel::Listen() {
  // Listeners of the last time that the window was open are dropped.
  auto* shown = myShown.NewOwner();
  auto& teams = *TeamManager::Instance();
  // News that come before Started are dropped: it shows the team as it is by then.
  auto on = [&](auto& event, auto step) {
    event.Add(shown, [this, step](const auto&... values) {
      if (myStarted) std::invoke(step, this, values...);
    });
  };
  on(teams.OnTeamJoin, &TeamPanel::HandleOnTeamJoin);
  on(teams.OnTeamLeave, &TeamPanel::HandleOnTeamLeave);
  on(teams.OnTeamSit, [](TeamPanel* panel, int32_t who, int32_t /*index*/) { panel->HandleOnSeatsChanged({who}); });
  on(teams.OnTeamSwitch, [](TeamPanel* panel, int32_t who, int32_t with) { panel->HandleOnSeatsChanged({who, with}); });
  on(teams.OnKicked, &TeamPanel::Close);
  on(teams.OnTransfer, &TeamPanel::Refresh);
  on(teams.OnTeamCreate, &TeamPanel::HandleOnTeamCreate);
  on(teams.OnReadyChanged, &TeamPanel::TeamReadyChanged);
  on(teams.OnDismissed, &TeamPanel::HandleOnDismissed);
  on(teams.OnRowComplete, [](TeamPanel* panel, int32_t /*faction*/, bool /*complete*/) {
    panel->UpdateRowBtns();
    panel->UpdateAddRobotBtn();
    panel->RefreshAllReadyFlag();
  });
  on(teams.OnAudienceFactionChange, &TeamPanel::HandleOnAudienceFactionChange);
  on(ChatManager::Instance()->OnMessageUpdate, &TeamPanel::MessageUpdateHandler);
}

void TeamPanel::Refresh() {
  myTeam = MeManager::MainTeam();
  if (!myTeam) return Close();
  ShowTeam();
  ShowChat();
}

// The player has a new team; or the same team has come anew, after a lost link or when a member has changed his name or
// hero. For the same team ShowChat isn't called again, as it would call the members of the guild a second time.
void TeamPanel::HandleOnTeamCreate() {
  auto before = myTeam;
  myTeam = MeManager::MainTeam();
  if (before == myTeam) return;  // The window has just opened for this team, and shows it already.
  ShowTeam();
  bool isSameRoom = before && before->Id == myTeam->Id && before->GameClassId == myTeam->GameClassId;
  if (!isSameRoom) ShowChat();
  // As in HandleOnTeamLeave: the clients may have taken another member for the new leader until now.
  if (isSameRoom && !LeadsTeam(*before) && LeadsTeam(*myTeam)) myStartCameAt = FrameTime::realNow;
}

void TeamPanel::ShowTeam() {
  myTitleItem->SetTitle(GameName(myTeam->GameClassId));
  Parts::SetText(myTeamIDText, LanguageManager::GetText("team_id", myTeam->Id));
  UpdateStartBtn();
  UpdateReadyBtn();
  UpdateRowBtns();
  UpdateAddRobotBtn();
  UpdateBG();
  CloseSubMenu();
  PlaceRows();
  ShowLayout();
}

void TeamPanel::ShowChat() {
  uint32_t channel = myChannelId = ChatChannelManager::GetTeamChannel(myTeam->Id);
  if (myChatSenderUI) myChatSenderUI->myChannel = channel;
  if (myChatBtn) myChatBtn->myChannel = channel;
  if (myChatMonitorPanel) {
    auto heading = New<ChatMessageInfo>();
    heading->ChannelId = myChatMonitorPanel->myChannel = channel;
    heading->Name = LanguageManager::GetText("TeamPanel.chat_system");
    Text mode = LanguageManager::GetText("TeamPanel.chat_mode", GameName(myTeam->GameClassId),
                                         LanguageManager::GetEnumName(myTeam->GameType));
    heading->Content = Format("{0}{1} ", LanguageManager::GetText("TeamPanel.chat_game"), mode);
    myChatMonitorPanel->ClearAdditionMsg();
    myChatMonitorPanel->AddAdditionMsg(heading);
  }
  // A guild's team calls the other members by the guild's chat, each time that its leader opens the window.
  if (myTeam->GameType == GameListType::Guild && LeadsOwnSide(*myTeam)) AnnounceToGuild(*myTeam);
}

void TeamPanel::MessageUpdateHandler(uint32_t channelId, const List<Ref<ChatMessageInfo>>& messages) {
  constexpr int64_t kNews = 5000;  // milliseconds. After a lost link all that was said comes again.
  if (channelId != myChannelId) return;
  for (auto& line : messages)
    if (TimeManager::GetTime() - line->Time < kNews) ShowBubble(line->PlayerId, line->Content);
}

// Shows a grid for each side, or for a single side the one in the middle.
void TeamPanel::ShowGrids() {
  int playing = SideCount(*myTeam);
  auto showGrid = [&](Node& grid, int row, bool shown) {
    grid.SetActive(shown);
    if (!myTeam->RowList.HasIndex(row)) return;
    auto seats = static_cast<float>(myTeam->RowList[row]->PlayerCount);
    // The more seats a side has, the smaller they are drawn: by `y` if it has fewer than `x`.
    auto fits = std::ranges::find_if(myCoutScaleList, [&](Vector2 scale) { return scale.x > seats; });
    if (fits != myCoutScaleList.end()) grid.SetLocalScale(fits->y);
  };
  for (int i = 0; i < myGridList.Count(); ++i) showGrid(*myGridList[i], i, playing > 1 && i < playing);
  showGrid(*myCenterGrid, 0, playing == 1);
}

// Makes the seats of all sides and of the audience anew.
void TeamPanel::PlaceRows() {
  ShowGrids();
  for (auto& [faction, items] : myCharacterItemList)
    for (auto& item : items) item->node->Destroy();
  myCharacterItemList.clear();
  for (int i = 0; i < myTeam->RowList.Count(); ++i) {
    auto& row = myTeam->RowList[i];
    Weak<Node> grid = myCenterGrid;
    if (row->IsAudience())
      grid = myAudienceStuff->myAudienceGrid;
    else if (myTeam->GameType == GameListType::Guild)
      grid = myGridList[row == MySeat(*myTeam).row ? 0 : 1];  // Guilds see their own side first, whatever its faction.
    else if (SideCount(*myTeam) > 1)
      grid = myGridList[std::min(i, myGridList.Count() - 1)];
    CreateItemForTeamRow(*row, *grid);
  }
}

void TeamPanel::CreateItemForTeamRow(const TeamRow& row, Node& grid) {
  constexpr int32_t kMostSeats = 100;  // No side has as many. A wrong number of the server's must not fill the memory.
  Node& shape = row.IsAudience() ? *myAudienceStuff->myCharacterItemPrefab : GetPrefab(row.Faction);
  auto& items = myCharacterItemList[row.Faction];
  for (int32_t index = 0; index < std::min(row.PlayerCount, kMostSeats); ++index) {
    auto item = UIUtils::Instantiate(shape, grid)->Get<TeamCharacterItem>();
    item->Init(row.Faction, index, row.PlayerDict.Get(index));
    items.push_back(item);
    if (auto button = item->node->Get<Button>())
      button->OnClick.Add(this, [this, item] { TeamItemClickHandler(*item); });
    else
      UGUIEventListener::Get(*item->node).onClick.Add(this, [this, item](Node&) { TeamItemClickHandler(*item); });
  }
}

// The template of a side's seats. A side without one of its own has that of the first side.
Node& TeamPanel::GetPrefab(int32_t faction) const {
  return *myTeamCharacterItemPrefabList[myTeamCharacterItemPrefabList.HasIndex(faction) ? faction : 0];
}

void TeamPanel::ShowLayout() {
  if (myAudienceStuff) myAudienceStuff->Refresh();
  if (myUIPosMgr) myUIPosMgr->SetPos(myTeam->HasAudienceRow() ? UIPosManager::WITH_AUDIENCE : UIPosManager::DEFAULT);
}

TeamCharacterItem* TeamPanel::FindCharacterItem(int32_t playerId) const {
  for (auto& [faction, items] : myCharacterItemList) {
    for (auto& item : items)
      if (item->myPlayerInfo && item->myPlayerInfo->PlayerId == playerId) return item.get();
  }
  return nullptr;
}

// ---- what its parts show

void TeamPanel::UpdateItemList() {
  CloseSubMenu();
  for (auto& [faction, items] : myCharacterItemList) {
    if (auto row = myTeam->GetRow(faction))
      for (auto& item : items) item->Init(faction, item->myIndex, row->PlayerDict.Get(item->myIndex));
  }
}

// Where each side has a leader there is no start button: the match begins when both sides are complete.
void TeamPanel::UpdateStartBtn() {
  bool sidesHaveLeaders = SidesHaveLeaders(*myTeam);
  Parts::Show(myStartObj, !sidesHaveLeaders && LeadsTeam(*myTeam));
  Parts::Show(myPublishRoomIDBtn, sidesHaveLeaders ? LeadsOwnSide(*myTeam) : LeadsTeam(*myTeam));
  Parts::Show(myInviteBtn, myTeam->GetMaxPlayerCount(/*includeAudience=*/true) > 1);
  if (myAudienceStuff) myAudienceStuff->UpdateAudienceBtn();
}

void TeamPanel::UpdateReadyBtn() {
  auto seat = MySeat(*myTeam);
  // The leader needn't say that he is ready: he starts the match.
  bool isAsked = seat.row && !seat.row->IsAudience() && !SidesHaveLeaders(*myTeam) && !LeadsTeam(*myTeam);
  bool isReady = isAsked && seat.playerInfo->Ready;
  SecondTapCover::ShowInSamePlace(*myReadyObj, isAsked && !isReady, *myUnreadyObj, isReady);
}

// In some teams each side has a leader, who confirms that it is complete. The match begins once both have done so.
void TeamPanel::UpdateRowBtns() {
  bool sidesHaveLeaders = SidesHaveLeaders(*myTeam), leads = sidesHaveLeaders && LeadsOwnSide(*myTeam);
  bool complete = leads && MySeat(*myTeam).row->RowComplete;
  Parts::Show(myExitBtn, sidesHaveLeaders && !leads);
  SecondTapCover::ShowInSamePlace(*myRowCompleteBtn->node, leads && !complete, *myRowUnCompleteBtn->node, complete);
}

// In private rooms the leader can fill each side with robots. A side's own leader can do so on his side only, and no
// longer once he has confirmed that it is complete.
void TeamPanel::UpdateAddRobotBtn() {
  int sides = SideCount(*myTeam);
  bool sidesHaveLeaders = SidesHaveLeaders(*myTeam);
  bool leads = sidesHaveLeaders ? LeadsOwnSide(*myTeam) && !MySeat(*myTeam).row->RowComplete : LeadsTeam(*myTeam);
  bool isOnlyForMe = sides == 1 && myTeam->RowList[0]->PlayerCount <= 1;
  bool canAdd = myTeam->IsPrivate() && leads && !isOnlyForMe;
  for (int i = 0; i < std::min(myGridList.Count(), myAddRobotBtnList.Count()); ++i) {
    // Only in matches of guilds do sides have leaders, and there PlaceRows puts the player's own side first.
    bool isRivals = i > 0 && sidesHaveLeaders;
    Parts::Show(myAddRobotBtnList[i], canAdd && i < sides && !isRivals);
    // Each button stands below its side. With a single side it stands in the middle.
    auto& buttonRect = *myAddRobotBtnList[i]->node->rect;
    buttonRect.SetPosition({sides > 1 ? myGridList[i]->rect->Position().x : 0, buttonRect.Position().y});
  }
}

void TeamPanel::UpdateBG() {
  // myPrivateBG shows two sides with a "VS" between them. A private room with a single side gets the background of
  // all other teams.
  bool versus = myTeam->IsPrivate() && SideCount(*myTeam) > 1;
  Parts::Show(myPrivateBG, versus);
  Parts::Show(mySearchBG, !versus);
}

void TeamPanel::RefreshAllReadyFlag() {
  for (auto& [faction, items] : myCharacterItemList)
    for (auto& item : items) item->RefreshReady();
  UpdateReadyBtn();
}

void TeamPanel::ShowBubble(int32_t playerId, const Text& content) {
  if (!FindCharacterItem(playerId)) return;
  auto& bubble = myBubbleDict[playerId];
  if (!bubble) bubble = myBubblePrefab->Copy(myBubbleParent.get())->Get<TeamBubble>();
  UpdateBubblePos(playerId);
  bubble->Set(playerId, content);
}

// Moves a member's speech bubble to the seat on which he sits now. The bubble of one who has left goes.
void TeamPanel::UpdateBubblePos(int32_t playerId) {
  auto* item = FindCharacterItem(playerId);
  if (!item) return RemoveBubble(playerId);
  auto bubble = myBubbleDict.Get(playerId);
  if (!bubble) return;
  PlaceOver(*bubble->node, *item, bubble->myOffset);
  RaiseAboveOthers(*bubble);
}

// Neighbours may sit closer together than their bubbles are wide. One that would cover another one stands above it, if
// that place is free. Any higher it would leave the window.
void TeamPanel::RaiseAboveOthers(const TeamBubble& bubble) {
  constexpr float kGap = 4;
  Vector2 size = bubble.node->rect->Size();
  auto coversOthers = [&](Vector3 position) {
    return std::ranges::any_of(myBubbleDict, [&](auto& entry) {
      auto& other = entry.second;
      if (!other || other == &bubble || !other->node->IsActiveSelf()) return false;
      Vector3 distance = other->node->LocalPosition() - position;
      return std::abs(distance.x) < size.x && std::abs(distance.y) < size.y;
    });
  };
  Vector3 usual = bubble.node->LocalPosition();
  Vector3 raised = usual + Vector3{0, size.y + kGap, 0};
  if (coversOthers(usual) && !coversOthers(raised)) bubble.node->SetLocalPosition(raised);
}

void TeamPanel::RemoveBubble(int32_t playerId) {
  if (auto bubble = myBubbleDict.Get(playerId)) bubble->node->Destroy();
  myBubbleDict.erase(playerId);
}

// ---- controls

// A tap on a free seat takes it. On another member it opens a menu, and on the player himself it does nothing.
void TeamPanel::TeamItemClickHandler(TeamCharacterItem& item) {
  if (!item.myPlayerInfo) {
    CloseSubMenu();
    if (!RefuseDuringMatch(*myTeam)) OperPlayerTeamSit::DoOperation(item.myIndex, item.myFaction);
  } else if (item.myPlayerInfo->PlayerId != MyId()) {
    ShowSubMenu(item);
  }
}

void TeamPanel::ShowSubMenu(TeamCharacterItem& item) {
  mySubMenu->Init(*this, item);
  Parts::Show(mySubMenu, mySubMenu->OffersAnything());
  // The audience sits at the lower edge, so its menu stands above the seat instead of below it.
  bool isAudience = item.myFaction == Team::AUDIENCE_FACTION;
  PlaceOver(*mySubMenu->node, item, mySubMenu->myOffset * (isAudience ? -1.f : 1.f));
}

void TeamPanel::CloseSubMenu() { Parts::Show(mySubMenu, false); }

void TeamPanel::HandleOnStart() {
  // Just now another button lay in this place, for which the tap was meant.
  constexpr double kTimeToNotice = 1;  // seconds
  if (FrameTime::realNow - myStartCameAt < kTimeToNotice) return;

  // The server knows which game the team plays, so the id is just -1.
  Callback<void()> start{this,
                         [this] { myStartRequest.Run([] { OperPlayerTeamStartGame::DoOperation(/*gameId=*/-1); }); }};
  // Only in private rooms do free seats stay free, for which those of an audience count, too. In all others the server
  // puts robots on them.
  bool staysIncomplete = myTeam->GameType == GameListType::Private && !myTeam->IsFull();
  if (!staysIncomplete || myNotFullStartText.empty()) return start();
  TeamManager::Ask(start, LanguageManager::GetText(myNotFullStartText));
}

// Adds a robot to the side below which the button stands. If that side is full, the next one with a free seat gets it.
void TeamPanel::AddRobot(size_t button) {
  CloseSubMenu();
  if (RefuseDuringMatch(*myTeam)) return;
  auto& rows = myTeam->RowList;
  // The leader of a side can only fill that one.
  auto onlyRow = SidesHaveLeaders(*myTeam) ? MySeat(*myTeam).row : nullptr;
  for (size_t i = 0; i < rows.size(); ++i) {
    auto& row = rows[(button + i) % rows.size()];
    if (row->IsAudience() || row->IsFull() || (onlyRow && row != onlyRow)) continue;
    return OperPlayerTeamAddRobot::DoOperation(row->Faction);
  }
  ShowError(onlyRow ? ErrCode::TEAM_ROW_FULL : ErrCode::TEAM_FULL);
}

void TeamPanel::PublishRoomIDBtnClickHandler() {
  int32_t players = myTeam->GetPlayerCount(/*includeAudience=*/true, /*includeRobot=*/true);
  if (players >= myTeam->GetMaxPlayerCount(/*includeAudience=*/true)) return MessageDialog::Popup(ErrCode::TEAM_FULL);
  WindowManager::Open<TeamPublishSettingPanel>(WindowName::TEAM_PUBLISH_SETTING_PANEL)->Init(*myTeam);
}

void TeamPanel::InviteBtnClickHandler() {
  auto friends = WindowManager::Open<FriendsPanel>(WindowName::TEAM_INVITE_PANEL);
  if (myTeam->GameType == GameListType::Guild) friends->ShowOnlyGuild();
}

void TeamPanel::AudienceBtnClickHandler() {
  if (myTeam->HasAudienceRow())
    TeamManager::Ask([] { OperPlayerTeamRemoveAudienceFaction::DoOperation(); },
                     LanguageManager::GetText("team_confirm_remove_audience"));
  else
    TeamManager::Ask([] { OperPlayerTeamAddAudienceFaction::DoOperation(); },
                     LanguageManager::GetText("team_confirm_add_audience"));
}

bool EndsForOthers(const Team& team) {
  bool hasOthers = team.GetPlayerCount(/*includeAudience=*/true, /*includeRobot=*/false) > 1;
  return hasOthers && team.EndsWithout(Me().Id);
}

void AskToLeave(const Team& team, Callback<void()> leave, std::string_view key) {
  Text question = LanguageManager::GetText(key);
  if (EndsForOthers(team)) question += "\n" + LanguageManager::GetText("msg_leave_ends_team");
  TeamManager::Ask(leave, question);
}

void TeamPanel::OnExitClick() { AskToLeave(*myTeam, {this, &TeamPanel::DoClose}, "msg_leave_team"); }

void TeamPanel::OnRowCompleteClick() {
  TeamManager::Ask([] { OperPlayerTeamRowComplete::DoOperation(/*complete=*/true); },
                   LanguageManager::GetText("msg_team_row_complete"));
}

// The back button and the escape key. Alone the player just leaves, and doesn't come back to the hall either; in
// company he is mostly asked first.
void TeamPanel::HandleOnClose() {
  if (!myTeam || myTeam->GetPlayerCount(/*includeAudience=*/true, /*includeRobot=*/true) <= 1) return DoClose();
  bool ofGuild = myTeam->GameType == GameListType::Guild;
  // DoClose leaves the team, but Close only shuts the window: the player stays in the team, and a bar at the top leads
  // back to it.
  if (ofGuild && !LeadsOwnSide(*myTeam)) return Close();
  AskToLeave(*myTeam, {this, ofGuild ? &TeamPanel::DoClose : &TeamPanel::DoCloseAndCheckOpenTeamHallPanel},
             myCloseText);
}

void TeamPanel::DoClose() {
  TeamManager::Instance()->LeaveTeam();
  CloseSubMenu();
  Close();
}

void TeamPanel::DoCloseAndCheckOpenTeamHallPanel() {
  bool toHall = myOpenTeamHallPanelOnClose;  // DoClose hides the window, and that resets it.
  DoClose();
  if (toHall) WindowManager::Instance()->Popup(WindowName::TEAM_HALL_PANEL);
}

// Only scripts call this. The window closes in the next frame.
void TeamPanel::DelayDoClose() {
  TeamManager::Instance()->LeaveTeam();
  CloseSubMenu();
  After(0, [this] { Close(); });
}

void TeamPanel::Close() {
  WindowManager::Instance()->Close(WindowName::TEAM_COMPLETE_BLOCK);  // which the player can't leave
  Prompts::CloseWindowOf(*this);
}

// ---- news of the team

// Shows the new member on his seat. If the window has no such side, it and the team don't match, which is an error.
void TeamPanel::HandleOnTeamJoin(const Ref<TeamPlayerInfo>& info, int32_t faction, int32_t index) {
  auto* items = myCharacterItemList.Find(faction);
  if (!items) {
    std::string known;
    for (auto& [other, seats] : myCharacterItemList) known += Format("{0},", other);
    return LogUtils::Error("TeamPanel.HandleOnTeamJoin(): faction={} not in ({})", faction, known);
  }
  if (items->HasIndex(index)) (*items)[index]->Init(faction, index, info);
}

void TeamPanel::HandleOnTeamLeave(int32_t playerId) {
  bool couldStart = myStartObj && myStartObj->IsActiveSelf();
  HandleOnSeatsChanged({playerId});
  // When the leader has left, the player may lead now. "Start" has then taken the place of "Ready" or "Not ready".
  if (!couldStart && LeadsTeam(*myTeam)) myStartCameAt = FrameTime::realNow;
  UpdateAddRobotBtn();
}

void TeamPanel::HandleOnSeatsChanged(std::initializer_list<int32_t> playerIds) {
  UpdateItemList();
  for (int32_t playerId : playerIds) UpdateBubblePos(playerId);
  UpdateStartBtn();
  UpdateReadyBtn();
}

void TeamPanel::TeamReadyChanged(bool allChanged, int32_t faction, int32_t index) {
  // What the members had declared until now can still be read for a moment.
  if (allChanged) return After(kReadDelay, [this] { RefreshAllReadyFlag(); });
  if (auto* items = myCharacterItemList.Find(faction); items && items->HasIndex(index)) (*items)[index]->RefreshReady();
  UpdateReadyBtn();
}

// The team has ended, and the TeamManager tells why.
void TeamPanel::HandleOnDismissed(const Text&, bool immediate) {
  if (immediate)
    Close();
  else
    Run(CloseUnlessCovered());
}

// The team's match begins. Its scene covers the window, however long that takes; otherwise the list of modes would show
// up in between. If the match doesn't come, the window closes.
Routine TeamPanel::CloseUnlessCovered() {
  co_await Seconds(kReadDelay);
  co_await Until([] { return MeManager::Instance()->GameServerPort == 0; });  // 0: the player has no match.
  Close();
}

void TeamPanel::HandleOnAudienceFactionChange(bool isAdd) {
  ShowLayout();
  if (!isAdd) return;
  auto row = myTeam->GetRow(Team::AUDIENCE_FACTION);
  if (!row) return LogUtils::Error("HandleOnAudienceFactionChange index<0");
  if (myCharacterItemList.contains(row->Faction))
    UpdateItemList();  // The seats are still there from an earlier audience, and show its members.
  else
    CreateItemForTeamRow(*row, *myAudienceStuff->myAudienceGrid);
}
