// The daily and weekly tasks, which earn the experience of the battle pass.

#include "account/me.h"
#include "lobby/red_points.h"
#include "net/my_event_manager.h"
#include "progression/screens/battle_pass_panel.h"
#include "progression/season_manager.h"
#include "progression/task_manager.h"
#include "protocol/err_code.h"
#include "startup/channel_manager.h"
#include "ui/dialogs/prompts.h"
#include "ui/parts.h"
#include "ui/texts/time_format_util.h"
#include "ui/windows/window_buttons.h"
#include "ui/windows/window_name.h"

static DateTime Now() { return TimeManager::GetDateTime(); }
static Text TimeUntil(DateTime then) { return TimeFormatUtil::GetTimeSpanFormat({then.ticks - Now().ticks}); }
static DateTime StartOfWeek(int32_t week) { return SeasonManager::GetPlayerSeason().StartTime.AddDays(7 * (week - 1)); }

static bool AnyClaimable(TaskType type, auto fits) {
  return std::ranges::any_of(TaskManager::TasksOf(Me(), type),
                             [&](auto& task) { return task->CanGetReward() && fits(*task->Info()); });
}

class BattleTaskItem : public Component {
 public:
  Callback<void(int32_t exp, Vector3 from)> OnGetBattleExp;
  void Init(const Ref<TaskData>& task);
  void Created() override;
  COMPONENT(BattleTaskItem, Component, myTaskName, myTaskContent, myTaskCount, myTaskExp, myTaskState, myProgress,
            myGetBtn, myRefreshBtn, myNormalColor, myReceivedColor, myExpiredColor, myBgImage)

 private:
  // What the table promises. Some servers give a multiple of it.
  int32_t Exp() const { return myTask->Info()->Reward.Get(static_cast<int32_t>(PlayerItemType::BattleExp)); }
  void OnGetBtnClick();
  void OnRefreshBtnClick();
  Weak<Label> myTaskName, myTaskContent, myTaskCount, myTaskExp, myTaskState;
  Weak<Slider> myProgress;
  Weak<Button> myGetBtn, myRefreshBtn;
  Color myNormalColor, myReceivedColor, myExpiredColor;
  Weak<Graphic> myBgImage;
  Ref<TaskData> myTask;
  SingleRequest myRequest;
};
REGISTER_COMPONENT(BattleTaskItem)

void BattleTaskItem::Created() {
  myGetBtn->OnClick.Add(this, &BattleTaskItem::OnGetBtnClick);
  myRefreshBtn->OnClick.Add(this, &BattleTaskItem::OnRefreshBtnClick);
}

void BattleTaskItem::Init(const Ref<TaskData>& task) {
  myTask = task;
  auto& info = *task->Info();
  myTaskName->text = LanguageManager::GetText(info.Name);

  int32_t timesNeeded = info.CompleteTimes();
  myTaskContent->text = LanguageManager::GetText(info.Desc, timesNeeded);
  myTaskCount->text = Format("{0}/{1}", task->CompletedTimes, timesNeeded);
  myProgress->SetValue(static_cast<float>(task->CompletedTimes) / static_cast<float>(std::max(1, timesNeeded)));
  myTaskExp->text = ToText(Exp() * ChannelManager::CurrentServer().taskRewardFactor);

  std::string_view stateKey = "battle_task_working";
  Color color = myNormalColor;
  if (task->TaskState == TaskState::Received) {
    stateKey = "battle_task_received";
    color = myReceivedColor;
  } else if (task->TaskState == TaskState::Expired) {
    stateKey = "battle_task_expired";
    color = myExpiredColor;
  }
  myTaskState->text = LanguageManager::GetText(stateKey);
  myBgImage->color = color;

  Parts::Show(myGetBtn, task->CanGetReward());
  Parts::Show(myTaskState, !task->CanGetReward());
  // Only daily tasks can be replaced. A finished one would take its reward with it.
  Parts::Show(myRefreshBtn, info.TaskType == TaskType::BattleDaily && !task->CanGetReward());
}

void BattleTaskItem::OnGetBtnClick() {
  // Here `exp` is only the number of pieces that fly to the level, so the server's factor doesn't matter.
  auto claimed = [tell = OnGetBattleExp, exp = Exp(), from = myGetBtn->node->Position()](auto&) { tell(exp, from); };
  myRequest.Run([&] { OperPlayerReceiveTaskReward::DoOperation(myTask->TaskId, claimed); });
}

void BattleTaskItem::OnRefreshBtnClick() {
  int32_t replaced = TaskManager::CountReplacedToday(Me());
  if (replaced >= TaskManager::kReplacementsADay) return MessageDialog::Popup(ErrCode::PLAYER_BATTLE_TASK_REPLACE_ONCE);
  auto replace = [id = myTask->TaskId] { OperPlayerReplaceBattleTask::DoOperation(id); };
  // Run keeps the button switched off until the reply comes.
  Prompts::Ask({this, [=, this] { myRequest.Run(replace, myRefreshBtn); }}, "battle_task_replace_confirm", replaced);
}

class BattleTaskPanel : public Component {
 public:
  void Created() override;
  void Enabled() override { Refresh(); }
  COMPONENT(BattleTaskPanel, Component, myItemPrefab, myDailyTipItem, myDailyNewTaskObj, myDailyNextRefreshObj,
            myDailyFullObj, myDailyNewTaskCount, myDailyNextRefreshTime, myDailyTaskToggle, myWeekObj, myWeekText,
            myWeekLockText, myNextWeekBtn, myPreWeekBtn, myNextRedPoint, myPreRedPoint, myBattlePanel)

 private:
  void Refresh();
  void ShowWeek(int32_t week);
  void RefreshDailyTipItem();
  Routine CountDown();
  Weak<BattleTaskItem> myItemPrefab;
  Weak<Node> myDailyTipItem, myDailyNewTaskObj, myDailyNextRefreshObj, myDailyFullObj, myWeekObj, myNextRedPoint,
      myPreRedPoint;
  Weak<Label> myDailyNewTaskCount, myDailyNextRefreshTime, myWeekText, myWeekLockText;
  Weak<Toggle> myDailyTaskToggle;
  Weak<Button> myNextWeekBtn, myPreWeekBtn;
  Weak<BattlePassPanel> myBattlePanel;
  int32_t Week = 0;  // the week whose tasks are shown; 0 shows the daily ones
  RoutineSlot myCountdown;
};
REGISTER_COMPONENT(BattleTaskPanel)

void BattleTaskPanel::Created() {
  myDailyTaskToggle->OnValueChanged.Add(this, [this](bool daily) {
    if (daily) {
      Week = 0;  // stands for the daily tasks
      return Refresh();
    }
    int32_t presentWeek = TimeSpan{Now().ticks - StartOfWeek(1).ticks}.Days() / 7 + 1;
    ShowWeek(presentWeek);
  });
  myNextWeekBtn->OnClick.Add(this, [this] { ShowWeek(Week + 1); });
  myPreWeekBtn->OnClick.Add(this, [this] { ShowWeek(Week - 1); });
  MyEventManager::OnTaskUpdate.Add(this, &BattleTaskPanel::Refresh);
  MeManager::Instance()->OnPlayerUpdate.Add(this, &BattleTaskPanel::Refresh);
}

void BattleTaskPanel::ShowWeek(int32_t week) {
  Week = std::clamp(week, 1, TaskManager::GetSeasonMaxWeek(Me().Season));
  Refresh();
}

void BattleTaskPanel::Refresh() {
  if (!IsActive() || !MeManager::MainPlayer()) return;
  auto tasks = TaskManager::TasksOf(Me(), Week == 0 ? TaskType::BattleDaily : TaskType::BattleWeekly);
  List<Ref<TaskData>> shown;
  for (auto& task : tasks)
    if (Week == 0 || task->Info()->Week == Week) shown.push_back(task);

  // Open tasks come first, then those whose reward was claimed, and last the expired ones.
  auto order = [](auto& task) {
    return std::pair(task->TaskState == TaskState::Expired, task->TaskState == TaskState::Received);
  };
  Sort(shown, [&](auto& a, auto& b) { return order(a) < order(b); });
  UIUtils::FillList(*myItemPrefab, shown, [&](BattleTaskItem& row, auto& task) {
    row.OnGetBattleExp = {myBattlePanel.get(), &BattlePassPanel::OnGetBattleTaskExp};
    row.Init(task);
  });

  myDailyTipItem->SetActive(Week == 0);
  myWeekObj->SetActive(Week != 0);
  myWeekText->text = LanguageManager::GetText("battle_pass_week", Week);
  myNextRedPoint->SetActive(AnyClaimable(TaskType::BattleWeekly, [&](auto& info) { return info.Week > Week; }));
  myPreRedPoint->SetActive(AnyClaimable(TaskType::BattleWeekly, [&](auto& info) { return info.Week < Week; }));
  Run(myCountdown, CountDown());
}

Routine BattleTaskPanel::CountDown() {
  for (;;) {
    RefreshDailyTipItem();
    // The tasks of a week are locked until it begins. For the daily ones, week 0, that is never so.
    Parts::Show(myWeekLockText, Now() < StartOfWeek(Week));
    if (myWeekLockText->IsActive())
      myWeekLockText->text = LanguageManager::GetText("battle_pass_week_lock", Week, TimeUntil(StartOfWeek(Week)));
    co_await RealSeconds(1);
  }
}

// New daily tasks fall due all the time. While the player's list is full they wait, and the server adds them as soon as
// there is a place. This shows how many wait, and when the next one falls due.
void BattleTaskPanel::RefreshDailyTipItem() {
  constexpr int64_t kTaskPeriod = 8 * 3'600'000;  // ms from one task to the next
  constexpr int64_t kMostWaiting = 16;            // More tasks don't gather.
  auto since = Me().LastDailyBattleTaskRefreshTime;
  int64_t waiting =
      std::clamp<int64_t>((Now().TotalMilliseconds() - since.TotalMilliseconds()) / kTaskPeriod, 0, kMostWaiting);
  myDailyNewTaskObj->SetActive(waiting > 0);
  myDailyNextRefreshObj->SetActive(waiting < kMostWaiting);
  myDailyFullObj->SetActive(waiting == kMostWaiting);
  myDailyNewTaskCount->text = ToText(waiting);
  if (waiting < kMostWaiting)
    myDailyNextRefreshTime->text = TimeUntil(since.AddMilliseconds((waiting + 1) * kTaskPeriod));
}

// The dot on a button that tells of tasks whose reward waits.
class BattleTaskRedPoint : public RedPoint {
  // Called when the player's record has come, and for each new one. Add replaces the listener of the last call.
  void HandlePlayerUpdate() override {
    MyEventManager::OnTaskUpdate.Add(this, &BattleTaskRedPoint::Refresh);
    Refresh();
  }
  void Refresh() {
    Show(std::ranges::any_of(myBattleTaskTypes,
                             [](TaskType type) { return AnyClaimable(type, [](auto&) { return true; }); }));
  }
  List<TaskType> myBattleTaskTypes{TaskType::BattleDaily, TaskType::BattleWeekly};

 public:
  COMPONENT(BattleTaskRedPoint, RedPoint, myBattleTaskTypes)
};
REGISTER_COMPONENT(BattleTaskRedPoint)

// Opens the window of the battle pass on one of its tabs.
class BattlePassBtn : public WindowBtn {
  void Click() override {
    WindowManager::Instance()->Popup(WindowName::BATTLE_PASS__PANEL)->Find(myTab)->Get<Toggle>()->SetOn(true);
  }
  Text myTab;

 public:
  COMPONENT(BattlePassBtn, WindowBtn, myTab)
};
REGISTER_COMPONENT(BattlePassBtn)
