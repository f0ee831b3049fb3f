#include "guilds/screens/competition_bracket.h"

#include "account/me.h"
#include "account/player_info_manager.h"
#include "engine/ui/node_rect.h"
#include "model/game_info.h"
#include "model/game_manager.h"
#include "protocol/err_code.h"
#include "protocol/player_text.h"
#include "social/screens/chat_views.h"
#include "social/screens/player_row.h"
#include "spectating/observe_requests.h"
#include "spectating/screens/game_observe_ui.h"
#include "ui/dialogs/prompts.h"
#include "ui/err_utils.h"
#include "ui/lists/pinchable_scroll_rect.h"
#include "ui/parts.h"
#include "ui/widgets/vector_graphics.h"
#include "ui/windows/panel_btn_back.h"
#include "ui/windows/window_name.h"

// Shows the error. Then the tournament's windows close, because they can no longer be filled.
static void ShowAndLeave(int32_t errCode) {
  MessageDialog::Popup(errCode, [] {
    WindowManager::Instance()->Close(WindowName::COMPETITION_GROUP_PANEL);
    WindowManager::Instance()->Close(WindowName::COMPETITION_INDEX_PANEL);
  });
}

// ---- the parts of a bracket

// A place in the bracket. It shows the name of its team, or its members when the player has zoomed in.
class CompetitionGroupItem : public Component {
 public:
  void Init(const CompGroupInfo& groupInfo, const CompNodeInfo& nodeInfo, const Ref<CompTeamInfo>& teamInfo,
            bool showDetail);
  void UpdateTeamState(bool showDetail);
  COMPONENT(CompetitionGroupItem, Component, myGroupName, myDetailGroupName, myScore, myMembers, myLoseObj, myWaitObj,
            myOutlineImgae, myNormalColor, myWinColor)

 private:
  void ShowName(const PlayerInfoManager::Infos& members);

  Weak<Label> myGroupName, myDetailGroupName, myScore;
  Weak<PlayerRows> myMembers;
  Weak<Node> myLoseObj, myWaitObj;
  Weak<Picture> myOutlineImgae;
  Color myNormalColor, myWinColor;
  bool myHasTeam = false;
};

void CompetitionGroupItem::Init(const CompGroupInfo& groupInfo, const CompNodeInfo& nodeInfo,
                                const Ref<CompTeamInfo>& teamInfo, bool showDetail) {
  myHasTeam = bool(teamInfo);
  // A slot's Status tells of the game that its team plays next, and `parent` is the slot for the winner of that game.
  // `Dead` is a team that has given up before it. The levels come from the server. As int64_t they can't overflow here.
  auto parent = GetTreeNode(groupInfo.NodeLists, int64_t{nodeInfo.Level} - 1, nodeInfo.ParentIndex);
  bool played = myHasTeam && !nodeInfo.Dead && nodeInfo.Status == CompGameStatus::End;
  bool won = played && (nodeInfo.IsRootNode() || (parent && parent->teamId == nodeInfo.teamId));

  // The mark that the game is being played which decides what team comes here.
  auto plays = [&](int32_t childIndex) {
    auto child = GetTreeNode(groupInfo.NodeLists, int64_t{nodeInfo.Level} + 1, childIndex);
    return child && child->Status == CompGameStatus::Game;
  };
  myWaitObj->SetActive(!myHasTeam && nodeInfo.Status == CompGameStatus::Wait &&
                       std::ranges::any_of(nodeInfo.Children, plays));

  myLoseObj->SetActive(myHasTeam && (nodeInfo.Dead || (played && !won)));
  myOutlineImgae->color = won ? myWinColor : myNormalColor;
  myScore->text = played ? ToText(nodeInfo.Score) : "";
  UpdateTeamState(showDetail);
  ShowName({});
  if (teamInfo) myMembers->Show(teamInfo->PlayerIds(), {this, &CompetitionGroupItem::ShowName});
}

void CompetitionGroupItem::ShowName(const PlayerInfoManager::Infos& members) {
  bool own = std::ranges::any_of(members, [](auto& member) { return member->Id == Me().Id; });
  for (auto& name : {myGroupName, myDetailGroupName}) {
    // "Team {0}", with the name of its leader, who is its first member.
    name->text = members.empty() ? "" : LanguageManager::GetText("{0}的队伍", PlayerText::CleanName(members[0]->Name));
    name->color = own ? Color{0.45f, 1, 0.4f, 1} : Color();  // green for the player's own team, else white
  }
}

// With `showDetail` the tree is enlarged, so that there is room for the team's members.
void CompetitionGroupItem::UpdateTeamState(bool showDetail) {
  Parts::Show(myGroupName, myHasTeam && !showDetail);
  Parts::Show(myDetailGroupName, myHasTeam && showDetail);
  Parts::Show(myMembers, myHasTeam && showDetail);
}

void CompetitionGameVideoBtn::Created() { node->Get<Button>()->OnClick.Add(this, &CompetitionGameVideoBtn::OnClick); }

void CompetitionGameVideoBtn::OnClick() {
  // The player hasn't come from the hall of matches, so that doesn't open when he is back in the lobby.
  IsWatchingCompetitionVideoFromCompetition = true;
  myRequest.Run([this] {
    if (isVideo)
      OperPlayerEnterVideo::EnterCompetitionVideo(rowId);
    else
      OperPlayerEnterLiveGame::DoOperation(gameId, MessageDialogObserve::Popup);
  });
}

// The player's own team, beside the bracket.
class CompetitionTeamUI : public Component {
 public:
  void Init(const CompTeamInfo& teamInfo, bool isInGame);
  void Created() override;
  COMPONENT(CompetitionTeamUI, Component, myMembers, myChatBtn, myExitBtn, mySwitchToggle, myFoldSize, myExtendSize)

 private:
  Weak<PlayerRows> myMembers;
  Weak<ChatBtn> myChatBtn;
  Weak<Button> myExitBtn;
  Weak<Toggle> mySwitchToggle;
  Vector2 myFoldSize, myExtendSize;
  bool myIsInGame = false;  // The team's game is on. This player may have left it.
};

// The player can't give up alone: the button starts a vote of his team. The toggle folds the list of its members.
void CompetitionTeamUI::Created() {
  myExitBtn->OnClick.Add(this, [this] {
    if (myIsInGame) return ShowError(ErrCode::PLAYER_COMPETITION_TEAM_STATUS_NOT_WAIT);  // The server would refuse.
    Prompts::Ask([] { OperPlayerCompetitionGiveup::StartVote(); }, "确定让队伍退出挑战赛？");
  });
  auto extend = [this](bool on) {
    node->rect->SetSizeBeyondAnchors(on ? myExtendSize : myFoldSize);
    myMembers->Switch(on);
  };
  mySwitchToggle->OnValueChanged.Add(this, extend);
  extend(mySwitchToggle->IsOn());
}

void CompetitionTeamUI::Init(const CompTeamInfo& teamInfo, bool isInGame) {
  myIsInGame = isInGame;
  myMembers->Show(teamInfo.PlayerIds());
  myChatBtn->myChannel = ChatChannelManager::GenerateChannelId(ChatChannelType::CompetitionTeam, teamInfo.TeamId);
}

// ---- the bracket

void CompetitionGroupPanel::Created() {
  myIndexBtn->OnClick.Add(
      this, [this] { WindowManager::Open<CompetitionIndexPanel>()->Init(myCompId, /*level=*/0, /*index=*/0); });
  myScrollRect->OnPinch.Add(this, [this](float zoom) {
    // From the normal size on there is room for the members of each team.
    for (auto& box : myGroupItemPool.AllGetItems()) box->UpdateTeamState(zoom >= 1);
  });
}

// 0 stands for the tournament that the player is in.
int32_t CompetitionGroupPanel::EffectiveId() const { return myCompId != 0 ? myCompId : Competition().CompetitionId; }

void CompetitionGroupPanel::Init(int32_t compId, int32_t subCompId, int32_t level, int32_t index) {
  myCompId = compId;
  mySubCompId = subCompId;
  myLevel = level;
  myIndex = index;
  // Only the Peak Cup has several groups, among which this button lets the player choose.
  Parts::Show(myIndexBtn, EffectiveId() == CompetitionManager::kPeakId);
  Query(/*first=*/true);
}

void CompetitionGroupPanel::EachFrame() {
  constexpr float kInterval = 5;  // seconds
  if (!myPolls) return;           // The server hasn't answered the last question yet.
  myUpdateTime += FrameTime::delta;
  if (myUpdateTime >= kInterval) Query(/*first=*/false);
}

void CompetitionGroupPanel::Query(bool first) {
  myUpdateTime = 0;
  myPolls = false;
  auto answered = [this, first](const Ref<CompetitionGroupResponse>& rep, int32_t errCode) {
    if (errCode == 0) {
      myPolls = true;
      Refresh(rep);
      if (first) myScrollRect->SetCurrentZoom(myScrollRect->_minZoom);  // shows the whole tree
    } else if (first) {
      MessageDialog::Popup(errCode, Prompts::WindowCloser(*this));
    } else if (ErrUtils::IsOffline(errCode)) {
      // The reconnection tells the player that the link is lost. The next question makes up for this one.
      myPolls = true;
    } else {
      ShowAndLeave(errCode);
    }
  };
  // An answer about the group that was shown before is dropped.
  OperPlayerCompetitionQuery::QueryCompetitionSubGroup(myCompId, mySubCompId, myLevel, myIndex,
                                                       {myShown.NewOwner(), answered});
}

void CompetitionGroupPanel::Refresh(const Ref<CompetitionGroupResponse>& rep) {
  myReply = rep;
  myTitle->text = Title();
  List<int32_t> players = Empty;
  for (auto& [id, team] : rep->TeamDict)
    for (auto& player : team->Players) players.push_back(player->PlayerId);
  // All players are fetched by one request. So each box knows its members when it is drawn.
  auto draw = [this] {
    ShowOwnTeam();
    DrawMatchMap();
  };
  PlayerInfoManager::GetInfosWithStatus(players, {myShown.CurrentOwner(), draw});
}

static bool IsInGame(const CompGroupInfo& group, int32_t teamId) {
  auto isPlaying = [=](auto& slot) { return slot && slot->teamId == teamId && slot->Status == CompGameStatus::Game; };
  return std::ranges::any_of(group.NodeLists, [&](auto& level) { return std::ranges::any_of(level, isPlaying); });
}

void CompetitionGroupPanel::ShowOwnTeam() {
  bool plays = Competition().PlayerStatus == PlayerCompetitionStatus::Started;
  // No two teams have the same id, also not in different tournaments.
  auto own = plays ? myReply->TeamDict.Get(Competition().CompetitionTeamId) : nullptr;
  Parts::Show(myTeamUI, bool(own));
  if (own) myTeamUI->Init(*own, IsInGame(*myReply->Group, own->TeamId));
}

// Level 0 is the final, and the last level has the first groups. In the texts {0} is the number of the group, {1} that
// of the group above it.
Text CompetitionGroupPanel::Title() const {
  int32_t levels = Competition().GroupBriefLists.Count();
  auto text = [this](const char* key) {
    return LanguageManager::GetText(key, int64_t{myIndex} + 1, int64_t{myReply->Group->ParentIndex} + 1);
  };
  if (EffectiveId() == CompetitionManager::kRegularId) return text("常规赛");  // "Regular Cup"
  if (levels == 0) return text("巅峰赛");         // "Peak Cup": the server has yet to tell which groups there are.
  if (myLevel == 0) return text("巅峰赛总决赛");  // "Peak Cup: final"
  if (myLevel + 1 != levels) return text("巅峰赛{0:D2}分区决赛");  // "Peak Cup: division {0}"
  if (levels >= 3) return text("巅峰赛{1:D2}分区{0:D2}小组");      // "Peak Cup: division {1}, group {0}"
  return text("巅峰赛{0:D2}小组");                                 // "Peak Cup: group {0}"
}

// Draws the tree anew. Its parts go back to their pools first, and are used again.
void CompetitionGroupPanel::DrawMatchMap() {
  myGroupItemPool.CacheAllGetItems();
  myPolyLinePool.CacheAllGetItems();
  myVideoBtnPool.CacheAllGetItems();
  auto& levels = myReply->Group->NodeLists;
  // Each slot that no games lead to takes a line of its own. Their number gives the height of the tree.
  float leaves = 0;
  for (auto& level : levels)
    for (auto& slot : level) leaves += slot && slot->Children.empty() ? 1.f : 0.f;
  myScrollRect->Content()->rect->SetSize(Vector2{static_cast<float>(levels.size()), leaves} * myNodeSize +
                                         myPadding * 2);
  float leafY = (leaves - 1) * myNodeSize.y / 2;  // the uppermost line; the middle of the tree is at 0
  Set<int64_t> drawn;
  constexpr size_t kDeepest = 16;  // No tournament has more rounds. The server's tree isn't trusted further.
  if (levels.empty() || levels.size() > kDeepest) return;
  for (auto& slot : levels[0])
    if (slot) DrawNode(*slot, 0, leafY, drawn);
}

// Draws the slot with everything that leads to it, and returns the slot's position. Children that the bracket lacks, or
// has drawn already, are left out. `leafY` is the height of the next slot without children.
Vector2 CompetitionGroupPanel::DrawNode(const CompNodeInfo& slot, int32_t level, float& leafY, Set<int64_t>& drawn) {
  auto& group = *myReply->Group;
  struct Child {
    Vector2 position;
    Ref<CompNodeInfo> slot;
  };
  List<Child> children;
  for (int32_t index : slot.Children) {
    auto child = GetTreeNode(group.NodeLists, level + 1, index);
    int64_t levelAndIndex = int64_t{level} << 32 | index;
    if (!child || !drawn.Add(levelAndIndex)) continue;
    children.push_back({DrawNode(*child, level + 1, leafY, drawn), child});
  }

  Vector2 nodePosition{myNodeSize.x * (static_cast<float>(group.TotalLevel() - 1) / 2 - static_cast<float>(level)),
                       leafY};
  if (children.empty())
    leafY -= myNodeSize.y;
  else
    nodePosition.y = (children.front().position.y + children.back().position.y) / 2;
  // Only an enlarged tree shows the members at once. At exactly the normal size it begins with the names of the teams,
  // and a pinch that ends there adds the members (see Created).
  auto& box = *myGroupItemPool.GetItem();
  box.node->rect->SetPosition(nodePosition);
  box.Init(group, slot, slot.teamId >= 1 ? myReply->TeamDict.Get(slot.teamId) : nullptr,
           myScrollRect->CurrentZoom() > 1);
  for (auto& [from, child] : children) DrawLine(from, nodePosition, child->teamId > 0 && child->teamId == slot.teamId);
  // The children have played against each other, so each of them tells how that game stands.
  if (!children.empty()) DrawWatchButton(slot, children.back().slot->Status, nodePosition);
  return nodePosition;
}

// The button beside a slot, by which one watches the game that decides which team comes there. There is none while that
// game hasn't started, and after it if it wasn't recorded.
void CompetitionGroupPanel::DrawWatchButton(const CompNodeInfo& slot, CompGameStatus gameStatus, Vector2 position) {
  if (slot.ChildGameId <= 0) return;
  bool isRecorded = gameStatus == CompGameStatus::End && myReply->GameVideos.contains(slot.ChildGameId);
  bool isLive = gameStatus == CompGameStatus::Game && slot.ChildGameStarted;
  if (!isRecorded && !isLive) return;
  auto& button = *myVideoBtnPool.GetItem();
  button.isVideo = isRecorded;
  button.gameId = slot.ChildGameId;
  button.rowId = myReply->GameVideos.Get(slot.ChildGameId);
  button.node->rect->SetPosition({position.x - myNodeSize.x / 2, position.y});
}

// Joins two slots. `outLine` marks the way of the team that has won.
void CompetitionGroupPanel::DrawLine(Vector2 start, Vector2 end, bool outLine) {
  auto& line = *myPolyLinePool.GetItem();
  line.node->rect->SetPosition((start + end) * 0.5f);
  line.node->rect->SetSize({std::abs(end.x - start.x), std::abs(end.y - start.y)});
  line.flip = start.y < end.y;
  line.lineWidth = outLine ? myOutLineWidth : myNormalLineWidth;
  line.color = outLine ? myOutLineColor : myNormalLineColor;
  // The winners' lines lie above the others.
  line.node->SetSiblingIndex(outLine ? INT32_MAX : 0);
}

// ---- the tree of groups

class CompetitionIndexItem : public Component {
 public:
  void Init(int32_t competitionId, int32_t level, int32_t index, bool top, const CompetitionIndexResponse& rep,
            Callback<void()> onClick);
  COMPONENT(CompetitionIndexItem, Component, mySelfObj, myTitile, myTitileBg, myStatusText, myGameImage, myStartedObj,
            myBtn, myStatusColors, myTitleColors, myTitleBgColors, myTopTitleBgColor)

 private:
  Weak<Node> mySelfObj, myStartedObj;
  Weak<Label> myTitile, myStatusText;
  Weak<Picture> myTitileBg;
  Weak<RawImage> myGameImage;
  Weak<Button> myBtn;
  List<Color> myStatusColors, myTitleColors, myTitleBgColors;  // for a group that waits, plays, and is over
  Color myTopTitleBgColor;
};

// The key of a group's title, in which {0} is the group's number. Level 0 is the final, the last level has the first
// groups, and those between them are divisions. A division on the upper tile (`top`) is the final of those below it.
static std::string_view TitleKey(int32_t level, bool top) {
  if (level == 0) return "总决赛";
  bool isFirstGroup = level + 1 == Competition().GroupBriefLists.Count();
  if (isFirstGroup) return "小组赛{0:D2}";
  return top ? "分区赛决赛" : "分区赛{0:D2}";
}

// `belongGroups` has a level and an index for each group that the player's team has come through.
static bool HasBeenIn(const List<int32_t>& belongGroups, int32_t level, int32_t index) {
  for (size_t i = 0; i + 1 < belongGroups.size(); i += 2)
    if (belongGroups[i] == level && belongGroups[i + 1] == index) return true;
  return false;
}

// `top` is true for the group of which the window tells, and false for those whose winners come into it.
void CompetitionIndexItem::Init(int32_t competitionId, int32_t level, int32_t index, bool top,
                                const CompetitionIndexResponse& rep, Callback<void()> onClick) {
  myTitile->text = LanguageManager::GetText(TitleKey(level, top), int64_t{index} + 1);
  auto status = GetTreeNode(rep.GroupStatusLists, level, index);
  enum Phase { Waits, Plays, IsOver };  // in the order of the texts and of the lists of colours
  Phase phase = Plays;
  if (status == CompGroupStatus::Wait) phase = Waits;
  if (status == CompGroupStatus::End) phase = IsOver;
  myStatusText->text = LanguageManager::GetText(std::array{"等待中", "比赛中", "已结束"}[phase]);
  myStatusText->color = myStatusColors[phase];
  myTitile->color = myTitleColors[top ? Plays : phase];
  myTitileBg->color = top ? myTopTitleBgColor : myTitleBgColors[phase];
  myStartedObj->SetActive(phase != Waits);
  if (auto known = Competition().GetCompetitionStatus(competitionId)) {
    if (auto game = GameManager::GetGameInfo(known->GameClassId))
      myGameImage->texture = ResourceManager::LoadTexture(game->GameImage);
  }
  mySelfObj->SetActive(HasBeenIn(rep.BelongGroups, level, index));
  myBtn->OnClick.Add(this, std::move(onClick));  // in place of the one for the group that the tile showed before
}

void CompetitionIndexPanel::Created() {
  myBackItem->AddListener(this, &CompetitionIndexPanel::OnBackClick);
  myGameBtn->OnClick.Add(this, [this] {
    CompetitionStateManager::OpenOwnGroup(
        /*withHierarchy=*/true,
        [close = Prompts::WindowCloser(*this)](int32_t errCode) { MessageDialog::Popup(errCode, close); });
  });
}

void CompetitionIndexPanel::Init(int32_t competitionId, int32_t level, int32_t index) {
  Parts::Show(myGameBtn, Competition().PlayerStatus == PlayerCompetitionStatus::Started);
  myCompId = competitionId != 0 ? competitionId : Competition().CompetitionId;
  myLevel = level;
  myIndex = index;
  // Competition() keeps the groups of one tournament. Those of this one are fetched if it has others, and anew when the
  // window opens, which it does at level 0: the tournament may be held again by then, with more groups or fewer.
  bool fetch = level == 0 || Competition().GroupsOf != myCompId;
  // An answer about the groups that were shown before is dropped.
  OperPlayerCompetitionQuery::QueryCompetitionSubIndex(
      myCompId, /*subComId=*/0, fetch,
      {myShown.NewOwner(), [this](auto& rep, int32_t errCode) { Show(rep, errCode); }});
}

// Shows the group on the upper tile, and below it those whose winners come into it.
void CompetitionIndexPanel::Show(const Ref<CompetitionIndexResponse>& rep, int32_t errCode) {
  myGroups = Competition().GroupBriefLists;
  auto group = GetTreeNode(myGroups, myLevel, myIndex);
  if (errCode != 0 || !group) return ShowAndLeave(errCode != 0 ? errCode : ErrCode::COMPETITION_INDEX_WRONG);
  auto fill = [&](CompetitionIndexItem& tile, int32_t level, int32_t index) {
    tile.Init(myCompId, level, index, level == myLevel, *rep, {this, [=, this] { OnItemClick(level, index); }});
  };
  fill(*myTopItem, myLevel, myIndex);
  UIUtils::FillList(*myItem, group->Children,
                    [&](CompetitionIndexItem& tile, int32_t child) { fill(tile, myLevel + 1, child); });
}

void CompetitionIndexPanel::OnItemClick(int32_t level, int32_t index) {
  auto group = GetTreeNode(myGroups, level, index);
  // A group below leads on to those below it. The top one, and one that has none, shows its games.
  if (level != myLevel && group && !group->Children.empty()) return Init(myCompId, level, index);
  WindowManager::Open<CompetitionGroupPanel>()->Init(myCompId, /*subCompId=*/0, level, index);
}

// Goes one level up in the tree of groups. From the top the window closes.
void CompetitionIndexPanel::OnBackClick() {
  auto group = GetTreeNode(myGroups, myLevel, myIndex);
  if (myLevel > 0 && group)
    Init(myCompId, myLevel - 1, group->ParentIndex);
  else
    Prompts::CloseWindowOf(*this);
}

REGISTER_COMPONENT(CompetitionGroupPanel)
REGISTER_COMPONENT(CompetitionIndexPanel)
REGISTER_COMPONENT(CompetitionGameVideoBtn)
REGISTER_COMPONENT(CompetitionGroupItem)
REGISTER_COMPONENT(CompetitionTeamUI)
REGISTER_COMPONENT(CompetitionIndexItem)
