// The pages that list some of the player's tasks.

#include <ranges>

#include "collection/screens/character_detail.h"
#include "collection/screens/item_parts.h"
#include "core/to_number.h"
#include "events/screens/event_page.h"
#include "net/my_event_manager.h"
#include "progression/task_manager.h"
#include "ui/widgets/item_widgets.h"

using namespace event_page;

// ---- one task

class CelebrationTaskItem : public CelebrationItem {
 public:
  Ref<TaskData> myTaskData;
  // its place in the list, the lowest first: what can be claimed, then the rest, then what is claimed
  int32_t mySortScore = 0;

  void Created() override;
  virtual void Init(const Ref<TaskData>& task);
  COMPONENT(CelebrationTaskItem, CelebrationItem, myName, myDesc, myProgress, myGetRewardBtn, myCannotGetRewardGo,
            myFinishGo, myShareBtn, myBg, myNormalBgColor, myFinishBgColor, myHideColBgs, Optional, myRewarParent,
            myRewardParentEx, myAmounts)

 protected:
  const TaskInfo& Info() const;
  virtual void RefreshBasic();
  virtual void RefreshProgress(int32_t times, bool rewardGot, bool canGet);

 private:
  void InitItemEx(Node& slot, int32_t id, int32_t amount);
  void Claim(OnRewards done) override;
  void OnButtonShare();

  Weak<Label> myName, myDesc, myProgress;
  Weak<Button> myGetRewardBtn, myShareBtn;
  Weak<Node> myCannotGetRewardGo, myFinishGo;
  // A template has one of these two.
  Weak<Node> myRewarParent;     // shows the rewards in small cells
  Weak<Node> myRewardParentEx;  // shows them as large pictures
  Weak<Picture> myBg;
  Color myNormalBgColor, myFinishBgColor;
  List<Weak<Label>> myAmounts;
  bool myHideColBgs = false;
};
REGISTER_COMPONENT(CelebrationTaskItem)

void CelebrationTaskItem::Created() {
  BindClaim(myGetRewardBtn);
  myShareBtn->OnClick.Add(this, &CelebrationTaskItem::OnButtonShare);
}

void CelebrationTaskItem::Init(const Ref<TaskData>& task) {
  myTaskData = task;
  // The task can stand for another one, which it names. What is to be done comes from there. The reward remains this
  // task's, and so do the types, by which a page chooses its tasks and RefreshProgress shows the share button.
  auto wrappedId = ToNumber<int32_t>(task->AdditionParams.Get(TaskManager::WrapTaskClassIdKey));
  if (auto wrapped = wrappedId ? TaskManager::GetTaskInfo(*wrappedId) : nullptr) {
    TaskInfo info = wrapped->Clone();
    info.TaskType = Info().TaskType;
    info.ContentType = Info().ContentType;
    info.Reward = Info().Reward;
    task->SetInfo(info);  // It stays so in the player's record.
  }
  RefreshBasic();
  RefreshProgress(task->CompletedTimes, task->TaskState == TaskState::Received, task->CanGetReward());
}

const TaskInfo& CelebrationTaskItem::Info() const { return *myTaskData->Info(); }

void CelebrationTaskItem::RefreshBasic() {
  Parts::SetText(myName, LanguageManager::GetText(Info().Name));
  myDesc->text = TextOrItself(Info().Desc);
  auto& parent = myRewardParentEx ? myRewardParentEx : myRewarParent;
  UIUtils::FillList(ChildAt(parent, 0), Info().Reward, [&](Node& slot, auto& reward) {
    auto& [itemId, amount] = reward;
    if (myRewardParentEx)
      InitItemEx(slot, itemId, amount);
    else
      slot.Get<RewardItem>()->SetReward(itemId, amount);
  });
}

void CelebrationTaskItem::RefreshProgress(int32_t times, bool rewardGot, bool canGet) {
  int32_t neededTimes = Info().CompleteTimes();
  myProgress->text = OutOf(rewardGot ? neededTimes : times, neededTimes);  // Once claimed, it is shown as complete.

  int32_t status = RewardStatus::Locked;
  if (rewardGot)
    status = RewardStatus::Claimed;
  else if (canGet)
    status = RewardStatus::Claimable;
  ShowStatus(status, myCannotGetRewardGo, myGetRewardBtn, myFinishGo);
  myBg->color = rewardGot ? myFinishBgColor : myNormalBgColor;

  // As long as something is still to be shared, a button for that takes the place of the mark "not yet".
  bool isToBeShared = Info().ContentType == "Share" && status == RewardStatus::Locked;
  Parts::Show(myShareBtn, isToBeShared);
  if (isToBeShared) Parts::Show(myCannotGetRewardGo, false);

  // What can be claimed comes first, then what is still to be done. Within these groups the tasks stand in the order of
  // their ids, which are all lower than the numbers added here.
  mySortScore = myTaskData->TaskClassId;
  if (rewardGot)
    mySortScore += 1'000'000;
  else if (!canGet)
    mySortScore += 100'000;
}

void CelebrationTaskItem::InitItemEx(Node& slot, int32_t id, int32_t amount) {
  auto& view = ShowItem(slot, id, amount);
  if (myHideColBgs) view.HideBgAndBorder();
  if (!myAmounts.empty()) view.HideCount();
  for (auto& label : myAmounts) label->text = ToText(amount);
  Parts::Show(myAmounts, amount != 1);
}

void CelebrationTaskItem::Claim(OnRewards done) { OperPlayerReceiveTaskReward::DoOperation(myTaskData->TaskId, done); }

// Heroes are shared on their own page. Other things to be shared have no page to which the button could lead.
void CelebrationTaskItem::OnButtonShare() {
  auto params = JsonUtils::FromJson<Map<Text, List<Text>>>(Info().EventParams);
  if (Info().ContentType == "Share" && params.Get("ShareTypes").contains("Hero") && !Info().CharacterIds.empty())
    CharacterDetailPanel::Open(Info().CharacterIds[0]);
}

// A riddle about a hero, for event 850. The player solves it by playing a match as that hero, and then reads the
// answer.
class CelebrationTaskItem850 : public CelebrationTaskItem {
  void Init(const Ref<TaskData>& task) override;
  Weak<Label> myAnswer;

 public:
  COMPONENT(CelebrationTaskItem850, CelebrationTaskItem, myAnswer)
};
REGISTER_COMPONENT(CelebrationTaskItem850)

void CelebrationTaskItem850::Init(const Ref<TaskData>& task) {
  CelebrationTaskItem::Init(task);
  auto& heroes = Info().CharacterIds;
  if (!task->IsComplete())
    myAnswer->text = LanguageManager::GetText("答案：？？？");
  else if (heroes.empty())
    myAnswer->text = LanguageManager::GetText("答案：全部英雄");
  else
    myAnswer->text = LanguageManager::GetText("答案：") + ItemParts::Name(heroes[0]);
}

// A saying, each word of which is an item. The words that the player owns are lit.
class CelebrationTaskItemCollectItem : public CelebrationTaskItem {
  struct WordInfo {
    int32_t collectionId = 0;
    Weak<Picture> bg, word;
    DESCRIBE(WordInfo, collectionId, bg, word)
  };
  void RefreshProgress(int32_t times, bool rewardGot, bool canGet) override;
  void RefreshWords(bool rewardGot);
  Color myEnableBgColor, myDisableBgColor, myEnableWordColor, myDisableWordColor;
  List<WordInfo> myWordInfos;

 public:
  COMPONENT(CelebrationTaskItemCollectItem, CelebrationTaskItem, myEnableBgColor, myDisableBgColor, myEnableWordColor,
            myDisableWordColor, myWordInfos)
};
REGISTER_COMPONENT(CelebrationTaskItemCollectItem)

void CelebrationTaskItemCollectItem::RefreshProgress(int32_t times, bool rewardGot, bool canGet) {
  CelebrationTaskItem::RefreshProgress(times, rewardGot, canGet);
  RefreshWords(rewardGot);  // Lights the words that the player owns, or all once he has the reward.
}

void CelebrationTaskItemCollectItem::RefreshWords(bool rewardGot) {
  Map<int32_t, int32_t> shown;  // by item: in how many places of the saying it has stood so far
  for (auto& slot : myWordInfos) {
    ++shown[slot.collectionId];
    bool lit = rewardGot || shown[slot.collectionId] <= Me().GetCollectionAmount(slot.collectionId);
    slot.bg->color = lit ? myEnableBgColor : myDisableBgColor;
    slot.word->color = lit ? myEnableWordColor : myDisableWordColor;
  }
}

class CelebrationTaskItemDesc2 : public CelebrationTaskItem {
  Weak<Label> myDesc2;

 public:
  COMPONENT(CelebrationTaskItemDesc2, CelebrationTaskItem, myDesc2)
};
REGISTER_COMPONENT(CelebrationTaskItemDesc2)

// A small window with the details ("XQ") of a task: it lists all heroes, and marks those with whom the player has done
// the task already.
class CelebrationTaskXQPanel : public Component {
 public:
  void Set(int32_t taskId, const Node& alignTarget);
  COMPONENT(CelebrationTaskXQPanel, Component, myProgressText, myParent)

 private:
  Weak<Label> myProgressText;
  Weak<Node> myParent;
};
REGISTER_COMPONENT(CelebrationTaskXQPanel)

void CelebrationTaskXQPanel::Set(int32_t taskId, const Node& alignTarget) {
  List<int32_t> counted, allList;
  Text ids = Me().GetTaskExtraInfo(taskId);  // "101,103": the heroes with whom the player has done it
  for (auto part : std::views::split(std::string_view(ids), ','))
    if (auto id = ToNumber<int32_t>({part.begin(), part.end()})) counted.push_back(*id);
  for (auto& hero : CollectionManager::GetCollectionsByType(CollectionType::Character)) allList.push_back(hero->Id);
  std::ranges::sort(allList);

  myProgressText->text = OutOf(counted.Count(), allList.Count());
  UIUtils::FillList(ChildAt(myParent, 0), allList, [&](Node& entry, int32_t id) {
    // Each entry has the name twice, in two colours.
    for (bool isDone : {false, true}) {
      Node* name = entry.Child(isDone ? "Name1" : "Name0").get();
      LabelOf(name).text = ItemParts::Name(id);
      name->SetActive(isDone == counted.contains(id));
    }
  });
  UIUtils::Align(*node, alignTarget, UIUtils::PosType::Above, /*distance=*/14);
}

// A task to be done with many heroes. Its button opens the list of them.
class CelebrationTaskItemXQ : public CelebrationTaskItem {
 public:
  void Created() override;
  COMPONENT(CelebrationTaskItemXQ, CelebrationTaskItem, myInfoBtn)

 private:
  void OnInfoBtnClick();
  Weak<Button> myInfoBtn;
};
REGISTER_COMPONENT(CelebrationTaskItemXQ)

void CelebrationTaskItemXQ::Created() {
  CelebrationTaskItem::Created();
  myInfoBtn->OnClick.Add(this, &CelebrationTaskItemXQ::OnInfoBtnClick);
}

void CelebrationTaskItemXQ::OnInfoBtnClick() {
  WindowManager::Open<CelebrationTaskXQPanel>("Celebration/CelebrationTaskXQPanel")
      ->Set(myTaskData->TaskClassId, *node);
}

// ---- their lists

// The tasks that its event names.
class CelebrationTaskPanel : public CelebrationPanelBase {
 public:
  void Enabled() override;
  void Disabled() override;
  COMPONENT(CelebrationTaskPanel, CelebrationPanelBase, myTaskParent, myTaskItemPrefab, myOrderType)

 private:
  virtual bool Lists(const TaskData& task);  // whether the task belongs on the page
  void RefreshImpl() override;
  Weak<Node> myTaskParent, myTaskItemPrefab;
  Text myOrderType;  // "order_by_task_class_id"; with any other text, what can be claimed comes first
};
REGISTER_COMPONENT(CelebrationTaskPanel)

void CelebrationTaskPanel::Enabled() { MyEventManager::OnTaskUpdate.Add(this, &CelebrationTaskPanel::Refresh); }
void CelebrationTaskPanel::Disabled() { MyEventManager::OnTaskUpdate.RemoveAll(this); }

bool CelebrationTaskPanel::Lists(const TaskData& task) {
  return Config<TaskRewardConfig>().TaskIds.contains(task.TaskClassId);
}

void CelebrationTaskPanel::RefreshImpl() {
  List<Ref<TaskData>> tasks;
  for (auto& task : Me().Tasks)
    if (task->Info() && Lists(*task)) tasks.push_back(task);
  List<CelebrationTaskItem*> items;
  UIUtils::InitListItems(tasks, *myTaskParent, *myTaskItemPrefab, /*deleteRedundantChildren=*/true,
                         [&](Node& child, int index, auto& task) {
                           auto& item = *items.emplace_back(&*child.Get<CelebrationTaskItem>());
                           item.SetPanel(*this, index);  // A task is claimed by its id, so nothing needs the index.
                           item.Init(task);
                         });
  bool byClass = myOrderType == "order_by_task_class_id";
  std::ranges::sort(items, {}, [&](auto* item) { return byClass ? item->myTaskData->TaskClassId : item->mySortScore; });
  for (auto* item : items) item->node->SetAsLastSibling();
}

// All tasks of one type.
class CelebrationNoviceTaskPanel : public CelebrationTaskPanel {
  bool Lists(const TaskData& task) override;
  TaskType myTaskType = TaskType::PlayerNovice;

 public:
  COMPONENT(CelebrationNoviceTaskPanel, CelebrationTaskPanel, myTaskType)
};
REGISTER_COMPONENT(CelebrationNoviceTaskPanel)

bool CelebrationNoviceTaskPanel::Lists(const TaskData& task) { return task.Info()->TaskType == myTaskType; }
