#include "events/controllers.h"

#include "account/me.h"
#include "collection/collection_manager.h"
#include "events/screens/event_panel.h"
#include "lobby/lobby_ui_root.h"
#include "lobby/notices.h"
#include "net/my_event_manager.h"
#include "startup/my_scene_manager.h"

REGISTER_COMPONENT(CelebrationControllerBase)
REGISTER_COMPONENT(CelebrationTotalController)

// ---- one event

// These two stand here for scripts, which can't replace what the engine defines.
void CelebrationControllerBase::Started() {}
void CelebrationControllerBase::Destroyed() {}

void CelebrationControllerBase::Init() {
  myRedTriggers = {static_cast<RedPointTrigger>(myCelebrationId)};  // An event's id is also its trigger.
  myInfo = CelebrationManager::GetInfo(myCelebrationId);
  if (!myInfo) LogUtils::Error("CelebrationControllerBase.Awake myCelebrationId({}) myInfo == null", myCelebrationId);
  if (auto me = MeManager::Instance()) me->OnPlayerUpdate.Add(this, &CelebrationControllerBase::PlayerUpdateHandler);
  myNewFlag = GetNewFlag(myCelebrationId);
}

// When the lobby opens, OnLobbyUIInited updates the red point. Closing the events' window doesn't change it.
void CelebrationControllerBase::OnRefreshCelebrationBtnVisibility(RefreshCBtnReason reason) {
  if (reason == RefreshCBtnReason::ByTime) UpdateRed();
}

void CelebrationControllerBase::OnLobbyUIInited() { UpdateRed(); }

void CelebrationControllerBase::PlayerUpdateHandler() {
  UpdateRed();
  if (myFollowsItems) UpdateRedOnItemChange();
}

bool CelebrationControllerBase::ShouldShowPanel(DateTime now) { return CelebrationManager::IsShow(*myInfo, now); }
bool CelebrationControllerBase::ShouldPopupPanel(DateTime now) { return IsRunning(now); }
bool CelebrationControllerBase::IsRed(DateTime) { return false; }
bool CelebrationControllerBase::HasNews(DateTime now) { return myNewFlag || IsRed(now); }

void CelebrationControllerBase::UpdateRed() {
  Guard([&] { SetRed(MeManager::MainPlayer() && myInfo && IsRed(Celebration_Common::Now())); });
}

void CelebrationControllerBase::SetRed(bool b) {
  for (auto trigger : myRedTriggers) RedPointManager::Instance()->SetTrigger(trigger, b, /*save=*/false);
}

void CelebrationControllerBase::UpdateRedOnStateChange() {
  MyEventManager::OnPlayerCelebrationInfoUpdate.Add(this, [this](const Ref<CelebrationInfo>& cel) {
    if (cel && cel->ID == myCelebrationId) UpdateRed();
  });
}

void CelebrationControllerBase::UpdateRedOnItemChange() {
  myFollowsItems = true;  // PlayerUpdateHandler then calls this again for each new player record.
  auto& player = MeManager::MainPlayer();
  if (!player) return;
  for (auto* changed : {&player->OnCollectionActive, &player->OnCollectionRemove}) {
    changed->Add(this, [this](Player&, int32_t, const CollectionInfo& item, int32_t) {
      if (item.CollectionType == CollectionType::Celebration) UpdateRed();
    });
  }
}

static Text NewFlagKey(int32_t celId) { return Format("celnew_{0}_{1}", Me().Id, celId); }

bool CelebrationControllerBase::GetNewFlag(int32_t celId) {
  constexpr int32_t kNew = 1;  // The device stores a 0 once the player has opened the event's page.
  return MeManager::MainPlayer() && KeyValueStore::GetInt(NewFlagKey(celId), kNew) == kNew;
}

void CelebrationControllerBase::SaveNewFlag(int32_t celId, bool flag) {
  if (!MeManager::MainPlayer()) return;
  KeyValueStore::SetInt(NewFlagKey(celId), flag);
  KeyValueStore::Save();
}

// Takes away the mark that the event is new to the player. False if it has none.
bool CelebrationControllerBase::CancelNewFlag() {
  if (!myNewFlag) return false;
  myNewFlag = false;
  SaveNewFlag(myCelebrationId, /*flag=*/false);
  return true;
}

// ---- all of them

void CelebrationTotalController::Created() {
  SetInstance();
  for (auto& [id, cel] : CelebrationManager::GetAll()) {
    if (cel->DisplayOrder < 1) continue;  // The lobby doesn't list it.
    auto* controller = CelebrationControllerFactory::AddControllerComponent(*node, *cel);
    if (!controller) continue;  // The row names an unknown controller, which was logged.
    controller->myCelebrationId = id;
    myControllers.push_back(controller);
  }
  for (auto& controller : myControllers) Guard([&] { controller->Init(); });
  // This comes after Init, which sets myInfo.
  std::ranges::stable_sort(myControllers, {}, [](auto& controller) { return controller->myInfo->DisplayOrder; });
  MyEventManager::OnLobbyUIInited.Add(this, &CelebrationTotalController::MyEventManager_OnLobbyUIInited);
}

// Asks a controller one of its questions, such as ShouldShowPanel. The answer is false if the function throws, so that
// one broken event doesn't hide the others, and while nobody is logged in.
static bool Ask(CelebrationControllerBase& controller, bool (CelebrationControllerBase::*question)(DateTime)) {
  bool answer = false;
  if (MeManager::MainPlayer()) Guard([&] { answer = (controller.*question)(Celebration_Common::Now()); });
  return answer;
}

CelebrationTotalController::Controllers CelebrationTotalController::GetShowControllers() const {
  Controllers shown = Empty;
  for (auto& controller : myControllers)
    if (Ask(*controller, &CelebrationControllerBase::ShouldShowPanel)) shown.push_back(controller);
  return shown;
}

// NiuDan are capsule machines. The class of their controllers is private to its file, so it is known by name here.
Celebrations CelebrationTotalController::FindAllNiuDanCeles() const {
  Celebrations found;
  for (auto& controller : myControllers) {
    if (controller->GetClass().name == "CelebrationNiuDanController" &&
        CelebrationManager::IsActive(*controller->myInfo, Celebration_Common::Now()))
      found.push_back(controller->myInfo);
  }
  return found;
}

bool CelebrationTotalController::ShouldShowNewFlagOnPageBtn(int32_t celId) const {
  return std::ranges::any_of(
      myControllers, [&](auto& controller) { return controller->myCelebrationId == celId && controller->myNewFlag; });
}

void CelebrationTotalController::CancelNewFlag(int32_t celId) {
  for (auto& controller : myControllers)
    if (controller->myCelebrationId == celId && controller->CancelNewFlag()) OnCelNewFlagRefresh();
}

// ---- the lobby's button

void CelebrationTotalController::MyEventManager_OnLobbyUIInited() {
  auto& root = *LobbyUIRoot::Instance();
  RefreshCelebrationBtnVisibility(RefreshCBtnReason::LobbyUIInited);

  // The lobby's button opens the window and does nothing else. It has a red point while any event has one.
  auto& clicked = root.myCelebrationBtn->Get<Button>()->OnClick;
  clicked.Clear();
  clicked.Add(this, &CelebrationTotalController::OnCelebrationBtnClick);
  auto& redPoint = *root.myCelebrationBtn->GetBelow<MultiRedPointMsg>(/*includeInactive=*/true);
  auto& triggers = redPoint.myTriggers;
  triggers.clear();
  for (auto& controller : myControllers)
    triggers.insert(triggers.end(), controller->myRedTriggers.begin(), controller->myRedTriggers.end());
  redPoint.CheckEnable();  // Some of the triggers may have been set before the button knew them.

  for (auto& controller : myControllers) Guard([&] { controller->OnLobbyUIInited(); });
  if (root.RootUIReady) return LobbyUIRoot_OnRootUIReady();
  root.OnRootUIReady.Add(this, &CelebrationTotalController::LobbyUIRoot_OnRootUIReady);
}

void CelebrationTotalController::LobbyUIRoot_OnRootUIReady() {
  if (PopsUpAfterLogin && MySceneManager::Instance()->IsJustLogin() && !myPopupChecked) {
    myPopupChecked = true;
    CheckPopupCelebrationPanel();
  }
  Run(myAutoRefresh, AutoRefresh());
  AwaitNextDay();
}

void CelebrationTotalController::RefreshCelebrationBtnVisibility(RefreshCBtnReason reason) {
  bool show = !GetShowControllers().empty() || !NoticeManager::Instance()->GetValidLobbyNotice().empty();
  LobbyUIRoot::Instance()->myCelebrationBtn->SetActive(show);
  for (auto& controller : myControllers) controller->OnRefreshCelebrationBtnVisibility(reason);
  OnCelNewFlagRefresh();  // Only listed events count for the "new" mark, and these may be others now.
}

// Brings the button up to date whenever an event is listed from now on or no longer. If that is more than a day ahead,
// the routine ends: by then the lobby will have been opened again.
Routine CelebrationTotalController::AutoRefresh() {
  for (;;) {
    DateTime now = Celebration_Common::Now();
    int64_t ticksToWait = INT64_MAX;
    for (auto& [id, cel] : CelebrationManager::GetAll()) {
      DateTime change = cel->StartTimeShow > now ? cel->StartTimeShow : cel->EndTimeShow;
      if (change > now) ticksToWait = std::min(ticksToWait, change.ticks - now.ticks);
    }
    if (ticksToWait > DateTime::kTicksPerDay) co_return;
    // A second more, so that the event's time has surely come by then.
    co_await Seconds(static_cast<double>(ticksToWait) / DateTime::kTicksPerSecond + 1);
    RefreshCelebrationBtnVisibility(RefreshCBtnReason::ByTime);
  }
}

// With a new day there is something to claim again. The server tells of it, too, but that may come a moment before
// midnight by the client's clock, and then changes nothing.
void CelebrationTotalController::AwaitNextDay() {
  myNextDay.Set(*this, RefreshTime::NextDay(), [this] {
    RefreshCelebrationBtnVisibility(RefreshCBtnReason::ByTime);
    AwaitNextDay();
  });
}

// ---- the panel

void CelebrationTotalController::OnCelebrationBtnClick() {
  WindowManager::Open<CelebrationTotalPanel>(myWindowName)->Init(/*showNotice=*/false);
}

void CelebrationTotalController::OnCelebrationTotalPanelClose() {
  auto root = LobbyUIRoot::Instance();
  if (IsActive() && root && root->IsActive()) RefreshCelebrationBtnVisibility(RefreshCBtnReason::TotalPanelClose);
}

void CelebrationTotalController::CheckPopupCelebrationPanel() {
  LogUtils::Debug("CheckPopupCelebrationPanel...");
  // The first event that may pop up. It must have something new, as otherwise the player would see the same page at
  // each login.
  auto first = std::ranges::find_if(myControllers, [](auto& controller) {
    return Ask(*controller, &CelebrationControllerBase::ShouldPopupPanel) &&
           Ask(*controller, &CelebrationControllerBase::HasNews);
  });
  int32_t eventId = first == myControllers.end() ? 0 : (*first)->myCelebrationId;
  int32_t exp = Me().Exp();
  LogUtils::Debug("CheckPopupCelebrationPanel...{}...exp:{}", eventId, exp);

  // Without such an event the notices are shown, if there is a new one. Newcomers without any experience see no event.
  bool showsEvent = eventId >= 1 && exp >= 1;
  auto isNew = [](auto& notice) { return NoticeManager::IsNewNotice(notice->Id); };
  if (!showsEvent && std::ranges::none_of(NoticeManager::Instance()->GetValidLobbyNotice(), isNew)) return;

  bool isAmongNotices = !showsEvent || (*first)->myInfo->IsNotice;
  auto fill = [=](CelebrationTotalPanel& panel) {
    if (showsEvent) CelebrationTotalPanel::SwitchToCelebrationId = eventId;
    panel.Init(/*showNotice=*/isAmongNotices);
  };
  WindowManager::Queue<CelebrationTotalPanel>(OrderedPopupPriority::Low, fill, myWindowName);
}
