#include "guilds/screens/competition_entry.h"

#include "account/me.h"
#include "account/screens/player_icon.h"
#include "collection/screens/item_views.h"
#include "core/common_utils.h"
#include "core/string_util.h"
#include "core/value_in.h"
#include "engine/ui/node_rect.h"
#include "guilds/screens/competition_bracket.h"
#include "progression/reward_tables.h"
#include "progression/task_manager.h"
#include "protocol/err_code.h"
#include "protocol/player_text.h"
#include "social/screens/chat_views.h"
#include "social/screens/player_row.h"
#include "teams/screens/game_cards.h"
#include "teams/screens/team_hall.h"
#include "teams/team.h"
#include "teams/team_manager.h"
#include "teams/team_requests.h"
#include "ui/dialogs/prompts.h"
#include "ui/parts.h"
#include "ui/texts/time_format_util.h"
#include "ui/windows/panel_title.h"
#include "ui/windows/second_tap_cover.h"
#include "ui/windows/window_name.h"

using enum CompetitionStatus;

// Each tournament has a window of its own, whose name ends with the tournament's id.
static void Popup(std::string_view window, int32_t competitionId) {
  WindowManager::Instance()->Popup(Format("{0}{1}", window, competitionId));
}

static Ref<Team> CompetitionTeam() {
  auto team = MeManager::MainTeam();
  return team && team->GameType == GameListType::Competition ? team : nullptr;
}

// Whether the player has signed up for that tournament, which has put him into a team.
static bool IsSignedUpFor(int32_t competitionId) {
  auto team = CompetitionTeam();
  auto data = team ? team->UserData.As<TeamCompetitionData>() : nullptr;
  // Both tournaments may be open, but the player can sign up for one only. A server may leave out which one.
  return team && (!data || data->CompetitionId == competitionId);
}

// Calls `refresh` with each change of the player's team, as long as the owner is shown.
template <class T>
static void FollowTeam(T* owner, void (T::*refresh)()) {
  auto& teams = *TeamManager::Instance();
  auto changed = [=](auto&&...) {
    if (owner->IsActive()) (owner->*refresh)();
  };
  teams.OnTeamCreate.Add(owner, changed);
  teams.OnTransfer.Add(owner, changed);
  teams.OnDismissed.Add(owner, changed);
  teams.OnTeamJoin.Add(owner, changed);
  teams.OnTeamLeave.Add(owner, changed);
  teams.OnKicked.Add(owner, changed);
}

void CompetitionStatusView::Enabled() {
  // This runs each time that the view is shown. Add replaces the listener of the last time.
  Competition().OnCompetitionStatusUpdate.Add(this, [this](const CompetitionStatusData& status) {
    if (!IsActive() || status.CompetitionId != myCompetitionId) return;
    Parts::SetText(myGameType, GameName(status.GameClassId));
    Show(status);
  });
  OperPlayerCompetitionQuery::QueryPlayerStatus();  // A tournament looks different to a player who takes part.
  Run(KeepUpdating());
}

Routine CompetitionStatusView::KeepUpdating() {
  // The first time the server is asked in any case, later only when what is known is too old.
  for (bool force = true;; force = false) {
    if (myCompetitionId != 0) Competition().RefreshCompetitionStatus(myCompetitionId, force);
    co_await Seconds(1);
  }
}

// ---- the list of tournaments

class GameCompetitionItem : public CompetitionStatusView {
 public:
  void Created() override { myBtn->OnClick.Add(this, &GameCompetitionItem::Click); }
  COMPONENT(GameCompetitionItem, CompetitionStatusView, myJumpToPreparePanel, myStatusText, myBtn, myHistoryBtn)

 private:
  void Show(CompetitionStatusData status) override;
  void Click();
  bool TakesPart() const;

  bool myJumpToPreparePanel = false;
  Weak<Label> myStatusText;
  Weak<Button> myBtn;
  Weak<Node> myHistoryBtn;  // opens the player's results of earlier times
  std::optional<CompetitionStatus> myStatus;
};

bool GameCompetitionItem::TakesPart() const {
  return Competition().PlayerStatus == PlayerCompetitionStatus::Started &&
         Competition().CompetitionId == myCompetitionId;
}

// A player who hasn't signed up can't do anything with the daily cup once it has begun: it is shown as closed.
void GameCompetitionItem::Show(CompetitionStatusData status) {
  bool missed =
      status.Status == CompetitionStatus::Started && myCompetitionId == CompetitionManager::kRegularId && !TakesPart();
  myStatus = missed ? Close : status.Status;
  myStatusText->text = LanguageManager::GetEnumName(*myStatus);
  myTime->text = myStatus == Close ? TimeFormatUtil::GetTimeSpanFormat(status.TimeLeft()) : "";
  // A closed tournament can only show the player's results of earlier times.
  bool onlyShowsResults = myStatus == Close;
  Parts::Show(myHistoryBtn, !onlyShowsResults);  // Otherwise the large button does the same.
  myBtn->node->Get<Label>()->text =
      LanguageManager::GetText(onlyShowsResults ? "competition_history" : "competition_enter");
  // A card with `myJumpToPreparePanel` leads on by itself as soon as the player can sign up.
  if (myStatus != SignUp || !myJumpToPreparePanel) return;
  Prompts::CloseWindowOf(*this);
  Click();
}

void GameCompetitionItem::Click() {
  if (!myStatus) return;  // The server hasn't told yet how the tournament stands.
  if (myStatus == SignUp) return WindowManager::Open<CompetitionPreparePanel>()->Init(myCompetitionId);
  if (myStatus == Close) return Popup("CompetitionHistroyPanel", myCompetitionId);
  if (TakesPart()) return CompetitionStateManager::OpenOwnGroup(/*withHierarchy=*/false, ShowError);
  // Everybody can follow the running Peak Cup.
  WindowManager::Open<CompetitionIndexPanel>()->Init(CompetitionManager::kPeakId, /*level=*/0, /*index=*/0);
}

// The window of all tournaments. Its cards do everything by themselves.
class GameListCompetitionPanel : public Component {
 public:
  COMPONENT(GameListCompetitionPanel, Component, myItems)

 private:
  List<Weak<GameCompetitionItem>> myItems;
};

// ---- signing up

void CompetitionPreparePanel::Created() {
  FollowTeam(this, &CompetitionPreparePanel::TeamChanged);
  mySignUpBtn->OnClick.Add(this, [this] {
    Callback<void()> done{this, &CompetitionPreparePanel::Refresh};
    auto signUp = [&] {
      // `needConfirm`: a minor is asked first if his play time may end before the tournament does.
      OperPlayerCompetitionSignUp::DoOperation(myCompetitionId, /*competitionIndex=*/0, /*needConfirm=*/true, done);
    };
    myRequest.Run(signUp, mySignUpBtn);  // calls it at once, and keeps the button switched off until the server's reply
  });
  myCancelSignUpBtn->OnClick.Add(this, [] { Competition().Withdraw(); });
  myRuleBtn->OnClick.Add(this, [this] { Popup("CompetitionRulePanel", myCompetitionId); });
}

void CompetitionPreparePanel::Init(int32_t competitionId) {
  myCompetitionId = competitionId;
  myTitleItem->SetTitle(LanguageManager::GetText(competitionId == CompetitionManager::kPeakId ? "巅峰赛" : "常规赛"));
  if (auto info = CompetitionManager::GetInfo(competitionId))
    myNoticeText->text = LanguageManager::TextOrItself(PlayerText::Trim(info->Notice));
  Refresh();
}

// The area of the team asks for the player's status by itself while it is shown. When the player cancels his sign-up,
// this panel hides it first, so the question must come from here.
void CompetitionPreparePanel::TeamChanged() {
  OperPlayerCompetitionQuery::QueryPlayerStatus();
  Refresh();
}

void CompetitionPreparePanel::Refresh() {
  Competition().RefreshCompetitionStatus(myCompetitionId, /*force=*/true);
  bool signedUp = IsSignedUpFor(myCompetitionId);
  Parts::Show(myTeamUI, signedUp);
  Parts::Show(myNoticeObj, !signedUp);
  // One button lies where the other did. A second quick tap must not take back what the first has done.
  SecondTapCover::ShowInSamePlace(*mySignUpBtn->node, !signedUp, *myCancelSignUpBtn->node, signedUp);
}

void CompetitionPreparePanel::Show(CompetitionStatusData status) {
  constexpr int64_t kSecond = DateTime::kTicksPerSecond;
  constexpr int64_t kMinute = 60 * kSecond;
  mySignUpCount->text = ToText(status.SignUpCount);
  // The minutes are rounded up. Whoever has signed up also sees the seconds of the last one.
  int64_t left = status.TimeLeft().ticks;
  Parts::Show(mySecondsLeft, status.Status == SignUp && IsSignedUpFor(myCompetitionId) && left > 0 && left < kMinute);
  mySecondsLeft->text = LanguageManager::GetText("competition_seconds", (left + kSecond - 1) / kSecond);
  if (status.Status == SignUp)
    myTime->text = ToText((left + kMinute - 1) / kMinute);
  else if (status.Status == Close || Competition().PlayerStatus == PlayerCompetitionStatus::None ||
           Competition().CompetitionId != myCompetitionId)
    Prompts::CloseWindowOf(*this);  // The tournament is over, or has begun without the player.
}

class CompetitionPrepareTeamItem : public PlayerRow {
 public:
  void Init(const Team& team, const TeamPlayerInfo& playerInfo, bool extended);
  COMPONENT(CompetitionPrepareTeamItem, PlayerRow, myKickoutBtn, Optional, myFigure)

 private:
  Weak<Button> myKickoutBtn;
  Weak<Picture> myFigure;  // the hero who stands there for the player
};

// An `extended` item also shows the player's name.
void CompetitionPrepareTeamItem::Init(const Team& team, const TeamPlayerInfo& playerInfo, bool extended) {
  auto brief = New<PlayerBriefInfo>();
  brief->Id = playerInfo.PlayerId;
  brief->Name = playerInfo.Name;
  brief->Icon = playerInfo.Icon;
  brief->Status->Online = true;  // The team doesn't tell. Who is offline would be shown in grey.
  Show(brief, brief->Id == team.TeamLeaderId, extended);
  if (myFigure) myFigure->sprite = HeroFigureOf(playerInfo, /*cheers=*/false);
  Parts::Show(myKickoutBtn, team.TeamLeaderId == Me().Id && !IsMe());
  // Add replaces the listener for the member who was shown here before.
  myKickoutBtn->OnClick.Add(this, [id = brief->Id] {
    OperPlayerTeamKick::DoOperation(id);
    SecondTapCover::Start();  // The next member moves up to this place.
  });
}

class CompetitionPrepareTeamUI : public Component {
 public:
  void Created() override;
  void Enabled() override;
  COMPONENT(CompetitionPrepareTeamUI, Component, myItem, myChatBtn, myPublishBtn, myExitBtn, mySwitchToggle, myFoldSize,
            myExtendSize, Optional, myFreePlace)

 private:
  void Refresh();

  Weak<CompetitionPrepareTeamItem> myItem;
  Weak<Node> myFreePlace;  // the hidden row of a list that shows how many can still join
  Weak<ChatBtn> myChatBtn;
  Weak<Button> myPublishBtn, myExitBtn;
  Weak<Toggle> mySwitchToggle;
  Vector2 myFoldSize, myExtendSize;
};

// The leader can publish the team, so that others join it. If the player leaves a team of several, he stays signed up
// alone; if he is alone, that ends his sign-up.
void CompetitionPrepareTeamUI::Created() {
  FollowTeam(this, &CompetitionPrepareTeamUI::Enabled);
  mySwitchToggle->OnValueChanged.Add(this, [this](bool /*on*/) { Refresh(); });
  myPublishBtn->OnClick.Add(this, [] {
    auto team = CompetitionTeam();
    if (!team) return;
    if (team->GetPlayerCount(/*includeAudience=*/true, /*includeRobot=*/true) >=
        team->GetMaxPlayerCount(/*includeAudience=*/true))
      return ShowError(ErrCode::TEAM_FULL);
    WindowManager::Open<TeamPublishSettingPanel>(WindowName::TEAM_PUBLISH_SETTING_PANEL)->Init(*team);
  });
  myExitBtn->OnClick.Add(this, [] {
    if (!CompetitionTeam()) return;
    bool hasMates = CompetitionTeam()->GetPlayerCount(/*includeAudience=*/false, /*includeRobot=*/true) > 1;
    // The question goes if the player loses this team before he has answered.
    TeamManager::Ask([] { OperPlayerTeamLeave::DoOperation(); },
                     LanguageManager::GetText(hasMates ? "确定退出当前队伍？" : "确定退出队伍并取消报名？"));
  });
}

void CompetitionPrepareTeamUI::Enabled() {
  OperPlayerCompetitionQuery::QueryPlayerStatus();
  Refresh();
}

void CompetitionPrepareTeamUI::Refresh() {
  auto team = CompetitionTeam();
  if (!team) return;
  bool extended = mySwitchToggle->IsOn();
  node->rect->SetSizeBeyondAnchors(extended ? myExtendSize : myFoldSize);
  myChatBtn->myChannel = ChatChannelManager::GetTeamChannel(team->Id);
  Parts::Show(myPublishBtn, team->TeamLeaderId == Me().Id);
  UIUtils::FillList(*myItem, team->Members(),
                    [&](CompetitionPrepareTeamItem& item, auto& member) { item.Init(*team, *member, extended); });
  if (!myFreePlace) return;
  // The list gets an empty row for each place that is still free. Only their number counts, not the values.
  List<int32_t> freePlaces;
  freePlaces.resize(
      static_cast<size_t>(std::max(0, team->GetMaxPlayerCount(/*includeAudience=*/false) - team->Members().Count())));
  UIUtils::FillList(*myFreePlace, freePlaces, [](Node&, int32_t) {});
}

// ---- the rules

// The rules of a tournament, with its rewards below them.
class CompetitionRulePanel : public Component {
 public:
  void Started() override;
  COMPONENT(CompetitionRulePanel, Component, myCompetitionId, myTitle, myParagraph, myLine, myReward)

 private:
  Node& Add(const Node& shape, std::string_view text = {});
  void AddRule(std::string_view rule);
  void AddReward(std::string_view label, int32_t rewardId, int32_t taskId);

  int32_t myCompetitionId = 0;
  Weak<Node> myTitle, myParagraph, myLine, myReward;
};

void CompetitionRulePanel::Started() {
  constexpr std::string_view kPlaces[] = {"第1名", "第2名", "第3、4名", "第5到8名", "第9到16名", "第17到32名"};
  auto info = CompetitionManager::GetInfo(myCompetitionId);
  if (!info) return;
  AddRule(info->Rule);
  // The first stage of the table is the final group, with a reward for each place. The others have one reward each.
  int stage = 0;
  for (auto& [name, ids] : info->RewardDict) {
    ++stage;
    if (stage == 1) {
      auto& tasks = ValueIn(info->TaskDict, name);
      for (int place = 0; place < ids.Count(); ++place) {
        std::string_view label = place < std::ssize(kPlaces) ? kPlaces[place] : "";
        AddReward(label, ids[place], tasks.HasIndex(place) ? tasks[place] : 0);
      }
    } else if (!ids.empty()) {
      bool hasFirstGroups = stage == info->RewardDict.Count();  // Those in between are divisions.
      AddReward(hasFirstGroups ? "小组赛" : "分区赛", ids[0], /*taskId=*/0);
    }
  }
}

// Adds a copy of `shape` to the page, with that text if there is one.
Node& CompetitionRulePanel::Add(const Node& shape, std::string_view text) {
  auto& block = *shape.Copy(myTitle->Parent());
  block.SetActive(true);
  if (!text.empty()) block.GetBelow<Label>()->text = LanguageManager::TextOrItself(text);
  return block;
}

// The rules are one text. A line in brackets is a heading, and lines that begin with "-" are numbered from 1 under each
// heading; a "-" alone gets no number. All other lines in between form a paragraph.
void CompetitionRulePanel::AddRule(std::string_view rule) {
  std::string paragraph;
  int number = 0;
  auto endParagraph = [&] {
    if (!paragraph.empty()) Add(*myParagraph, std::exchange(paragraph, {}));
  };
  ForEachLine(rule, [&](std::string_view line) {
    if (line.starts_with('[') && line.ends_with(']')) {
      endParagraph();
      Add(*myTitle, line.substr(1, line.size() - 2));
      number = 0;
    } else if (line.starts_with('-')) {
      endParagraph();
      ++number;
      Add(*myLine, line.substr(1)).Child("Num")->Get<Label>()->text = line.size() > 1 ? Format("{0}.", number) : "";
    } else if (!line.empty()) {
      paragraph += LanguageManager::TextOrItself(line) + '\n';
    }
  });
  // Only the last paragraph needs no line break at its end. After the others that is the gap to the next block.
  if (!paragraph.empty()) paragraph.pop_back();
  endParagraph();
}

// Shows what a place gives: the reward, and that of a task which the place fulfils. `taskId` 0 is no task.
void CompetitionRulePanel::AddReward(std::string_view label, int32_t rewardId, int32_t taskId) {
  Reward items = Empty;
  if (auto reward = RewardConfigManager::GetReward(rewardId)) items = *reward;
  if (auto task = taskId > 0 ? TaskManager::GetTaskInfo(taskId) : nullptr)
    CommonUtils::MergeIntDict(items, task->Reward);
  auto& firstSlot = *Add(*myReward, label).Child("grid")->Children()[0];
  UIUtils::FillList(firstSlot, items, [](Node& slot, auto& item) {
    CollectionItemManager::Instance()->ShowIn(slot, item.first, item.second);
  });
}

// Tells the player that his tournament has begun while he was elsewhere.
class CompetitionStartDialog : public Component {
 public:
  void Created() override;
  COMPONENT(CompetitionStartDialog, Component, myLateBtn, myGoBtn)

 private:
  Weak<Button> myLateBtn, myGoBtn;
};

void CompetitionStartDialog::Created() {
  myLateBtn->OnClick.Add(this, [this] { Prompts::CloseWindowOf(*this); });
  myGoBtn->OnClick.Add(this, [this] {
    Prompts::CloseWindowOf(*this);
    CompetitionStateManager::OpenOwnGroup(/*withHierarchy=*/true, ShowError);
  });
}

REGISTER_COMPONENT(CompetitionStatusView)
REGISTER_COMPONENT(CompetitionPreparePanel)
REGISTER_COMPONENT(GameCompetitionItem)
REGISTER_COMPONENT(GameListCompetitionPanel)
REGISTER_COMPONENT(CompetitionPrepareTeamItem)
REGISTER_COMPONENT(CompetitionPrepareTeamUI)
REGISTER_COMPONENT(CompetitionRulePanel)
REGISTER_COMPONENT(CompetitionStartDialog)
