#include "account/screens/titles.h"

#include "account/me.h"
#include "account/player_requests.h"
#include "collection/new_marks.h"
#include "engine/animator.h"
#include "model/game_player.h"
#include "net/my_event_manager.h"
#include "progression/task_manager.h"
#include "ui/parts.h"

class PlayerTitlePanelItem : public Component {
 public:
  void Init(const CollectionInfo& title, Ptr<const TaskInfo> taskInfo);
  void Created() override;
  void Disabled() override { MarkSeen(); }
  COMPONENT(PlayerTitlePanelItem, Component, myQualities, myColors, myNameR, myProgress, myNotGainObjs, myGainTime,
            myEquippedObjs, myButton, myDesc, myTitleImage, myNew)

 private:
  Color GetColor(CollectionQuality quality) const;
  void ShowProgress(const Player& player, const TaskInfo& taskInfo);
  void RefreshEquippedRelativeStuff();
  void OnClick();
  void MarkSeen();
  List<CollectionQuality> myQualities;
  List<Color> myColors;
  Weak<Label> myNameR, myProgress, myGainTime, myDesc;
  List<Weak<Node>> myNotGainObjs, myEquippedObjs;
  Weak<Button> myButton;
  Weak<PlayerTitleImage> myTitleImage;
  Weak<Node> myNew;
  Ptr<const CollectionInfo> myTitleInfo;
  bool myGain = false, myEquipped = false, myIsNew = false;
};

// The titles that the player has, and those that he can win.
class PlayerTitlePanel : public SceneInstance<PlayerTitlePanel> {
 public:
  void RefreshList();
  void Created() override;
  void Enabled() override;
  COMPONENT(PlayerTitlePanel, Component, myItemsParent)

 private:
  struct TitleObj {
    Ptr<const CollectionInfo> title;
    Ptr<const TaskInfo> task;  // the task that brings the title; null if there is none
  };
  Weak<Node> myItemsParent;
};

REGISTER_COMPONENT(PlayerTitleImageConfig)
REGISTER_COMPONENT(PlayerTitleImage)
REGISTER_COMPONENT(StrangerTitlePanel)
REGISTER_COMPONENT(TitleRewardDialog)
REGISTER_COMPONENT(PlayerTitlePanelItem)
REGISTER_COMPONENT(PlayerTitlePanel)

// The template of the title's picture. A few titles have one of their own, and the others that of their quality.
Weak<Node> PlayerTitleImageConfig::GetPrefab(const CollectionInfo& titleInfo) const {
  if (int own = myTitleIds.IndexOf(titleInfo.Id); own >= 0) return myTitleImagePrefabs2[own];
  if (int usual = myQualities.IndexOf(titleInfo.Quality); usual >= 0) return myTitleImagePrefabs[usual];
  LogUtils::Error("title prefab is null");
  return nullptr;
}

// An empty `prefab` leaves the place empty.
void PlayerTitleImage::Show(const Weak<Node>& prefab) {
  node->DestroyChildren();
  myGo = prefab ? prefab->Copy(node) : nullptr;
  Parts::Show(myGo, true);
}

void PlayerTitleImage::Init(const CollectionInfo& titleInfo) {
  Show(myConfig->GetPrefab(titleInfo));
  for (auto path : {"Name/Name", "Name/Name_2"}) {  // A picture can have the name twice, as for its shadow.
    if (auto name = myGo ? myGo->Child(path) : nullptr)
      name->Get<Label>()->text = LanguageManager::GetText(titleInfo.Name);
  }
}

void PlayerTitleImage::InitNoTitle() { Show(myConfig->myNoTitlePrefab); }
void PlayerTitleImage::PlayStart() { Play("start"); }
void PlayerTitleImage::PlayEnd() { Play("end"); }

void PlayerTitleImage::Play(std::string_view trigger) {
  auto animator = myGo ? myGo->Get<Animator>() : nullptr;
  if (!animator) return;
  animator->SetEnabled(true);  // The template has it off, so that a title stands still where nobody plays it.
  animator->SetTrigger(trigger);
}

void StrangerTitlePanel::Init(int32_t /*wornTitle*/, const List<int32_t>& titles) {
  Collections known;
  for (int32_t id : titles)
    if (auto title = CollectionManager::GetCollectionInfo(id)) known.push_back(title);
  myEmpty->SetActive(known.empty());
  // The first child is the hidden template of all others.
  UIUtils::FillList(*myTitleImageParent->Children().at(0)->Get<PlayerTitleImage>(), known,
                    [](PlayerTitleImage& image, auto title) { image.Init(*title); });
}

void TitleRewardDialog::Init(int32_t titleId) {
  myImage->Init(*CollectionManager::GetCollectionInfo(titleId));
  myImage->PlayStart();
}

// ---- the player's own

void PlayerTitlePanel::Created() {
  SetInstance();
  // After an outage the player may wear another title, or have won one. Enabled also listens to the new record.
  MeManager::Instance()->OnPlayerUpdate.Add(this, [this] {
    if (IsActive() && MeManager::MainPlayer()) Enabled();
  });
}

void PlayerTitlePanel::Enabled() {
  RefreshList();
  Me().OnCollectionActive.Add(this, [this](Player&, int32_t, const CollectionInfo& item, int32_t) {
    if (IsActive() && item.CollectionType == CollectionType::Title) RefreshList();
  });
}

void PlayerTitlePanel::RefreshList() {
  auto& player = Me();
  auto& held = player.FindCollectionsByType(CollectionType::Title);
  List<TitleObj> titleObjs;
  // Without a task, only a title that isn't listed yet is added.
  auto add = [&](int32_t id, Ptr<const TaskInfo> task) {
    auto title = CollectionManager::GetCollectionInfo(id);
    if (title && (task || std::ranges::find(titleObjs, title, &TitleObj::title) == titleObjs.end()))
      titleObjs.push_back({title, task});
  };
  for (auto& [taskId, task] : TaskManager::GetAllTasks()) {
    if (task.TaskType != TaskType::Title) continue;
    int32_t id = TaskManager::GetTitleTaskTitleId(task);
    // -1: the title can be won in each season. One of an earlier season is only shown if the player has won it.
    if (task.Season == -1 || task.Season == player.Season || (task.Season < player.Season && held.contains(id)))
      add(id, &task);
  }
  for (auto& [id, entries] : held) add(id, nullptr);
  // The titles that the player has come first. Among these, and among the others, those with a task do.
  std::ranges::stable_sort(titleObjs, {}, [&](auto& one) {
    return std::tuple(!held.contains(one.title->Id), !one.task, one.task ? one.task->Id : one.title->Id);
  });
  UIUtils::FillList(*myItemsParent->Children().at(0)->Get<PlayerTitlePanelItem>(), titleObjs,
                    [](PlayerTitlePanelItem& row, auto& one) { row.Init(*one.title, one.task); });
}

void PlayerTitlePanelItem::Created() {
  myButton->OnClick.Add(this, &PlayerTitlePanelItem::OnClick);
  MyEventManager::OnTitleChanged.Add(this, &PlayerTitlePanelItem::RefreshEquippedRelativeStuff);
}

Color PlayerTitlePanelItem::GetColor(CollectionQuality quality) const {
  return myQualities.contains(quality) ? myColors[myQualities.IndexOf(quality)] : Color();
}

// `taskInfo` is the task by which the title is won; null for one that is given otherwise.
void PlayerTitlePanelItem::Init(const CollectionInfo& title, Ptr<const TaskInfo> taskInfo) {
  auto& player = Me();
  myTitleInfo = &title;
  myGain = player.ExistCollection(title.Id, title.CollectionType);
  myTitleImage->Init(title);
  myNameR->text = LanguageManager::GetText(title.Name);
  myNameR->color = GetColor(title.Quality);
  myDesc->text = LanguageManager::GetText(title.Desc);
  Parts::Show(myNotGainObjs, !myGain);
  Parts::Show(myGainTime, myGain);
  Parts::Show(myProgress, !myGain);
  auto* held = player.FindCollectionsByType(CollectionType::Title).Find(title.Id);
  myIsNew = held && CollectionNewMarkManager::Instance()->IsNewCollection(held->front());
  Parts::Show(myNew, myIsNew);
  if (auto* time = player.TitleTime.Find(title.Id))
    myGainTime->text = TimeManager::ToDateTime(TimeManager::ToClientLocalTime(*time))
                           .ToString(LanguageManager::GetText("PlayerTitlePanel.gaintime"));
  else
    myGainTime->text = LanguageManager::GetText("未知时间获得");
  if (taskInfo && !myGain) ShowProgress(player, *taskInfo);
  myButton->interactable = myGain;
  RefreshEquippedRelativeStuff();
}

void PlayerTitlePanelItem::ShowProgress(const Player& player, const TaskInfo& taskInfo) {
  auto task = std::ranges::find_if(player.Tasks, [&](auto& one) { return one->TaskClassId == taskInfo.Id; });
  bool has = task != player.Tasks.end();
  if (!has) LogUtils::Warn("称号任务 {} 没有在 Player 身上找到对应的任务", taskInfo.Id);
  myProgress->text = Format("{0}/{1}", has ? (*task)->CompletedTimes : 0, taskInfo.CompleteTimes());
}

void PlayerTitlePanelItem::RefreshEquippedRelativeStuff() {
  myEquipped = myGain && Me().Title == myTitleInfo->Id;
  Parts::Show(myEquippedObjs, myEquipped);
}

void PlayerTitlePanelItem::MarkSeen() {
  if (!myIsNew) return;
  myIsNew = false;
  Parts::Show(myNew, false);
  if (auto marks = CollectionNewMarkManager::Instance(); marks && MeManager::MainPlayer())
    marks->RemoveNewCollectionsById(myTitleInfo->Id);
}

void PlayerTitlePanelItem::OnClick() {
  MarkSeen();
  OperPlayerChangeTitle::DoOperation(myEquipped ? 0 : myTitleInfo->Id);  // 0 takes the title off.
}
