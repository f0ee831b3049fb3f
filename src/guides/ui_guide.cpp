#include "guides/ui_guide.h"

#include "account/me.h"
#include "battle_ui/hud/game_ui_root.h"
#include "guides/bottom_dialog.h"
#include "lobby/lobby_ui_root.h"
#include "net/my_event_manager.h"
#include "teams/lesson.h"
#include "ui/controls/press_buttons.h"
#include "ui/controls/ugui_event_listener.h"

// ---- the manager

REGISTER_COMPONENT(UIGuideManager)

static bool IsBattleScreenUp() { return GameUIRoot::Instance() && GameUIRoot::Instance()->myInited; }

void UIGuideManager::Created() {
  using Table = Common::GuideManager;
  SetInstance();
  Table::OnResetGuide.Add(this, &UIGuideManager::Reset);
  Table::OnStartGuide.Add(this, &UIGuideManager::Play);
  Table::OnStartRepeatGuide.Add(this, &UIGuideManager::PlayRepeat);
  // The guide doesn't come again. If it is on the screen now, it goes on to its end.
  Table::OnEndRepeatGuide.Add(this, [this](const Guide& ended) {
    auto guides = std::exchange(myRepeatGuideList, {});
    for (auto& guide : guides)
      if (guide.Id != ended.Id) myRepeatGuideList.push_back(guide);
  });
  Table::ListenTo(*MeManager::Instance());
  MyEventManager::OnLobbyUIInited.Add(this, [this] { RunRepeatGuides(GuideScene::Lobby); });
  MyEventManager::OnGameUIInited.Add(this, [this] {
    // The other parts of the HUD still start in this frame, and a guide must find them ready.
    After(0, [this] {
      Lesson::ExplainUnlessWanted();  // if the lesson has taken the place of the match that the player wanted
      RunDelayGuides(GuideScene::Game);
      RunRepeatGuides(GuideScene::Game);
    });
  });
}

void UIGuideManager::Destroyed() { Reset(); }

void UIGuideManager::Reset() {
  auto guides = std::exchange(myGuideList, {});
  for (auto& guide : guides)
    if (guide) guide->node->Destroy();
  myDelayGuideList.clear();
  myRepeatGuideList.clear();
}

bool UIGuideManager::CheckCanRunLobbyGuide() {
  auto lobby = LobbyUIRoot::Instance();
  auto windows = WindowManager::Instance();
  return lobby && lobby->RootUIReady && windows && !windows->HasWindowPopup();
}

// For a guide that comes once: it runs now, or as soon as its screen is ready.
void UIGuideManager::Play(const Guide& guide) {
  bool isForLobby = guide.Scene == GuideScene::Lobby;
  bool isScreenReady = isForLobby ? CheckCanRunLobbyGuide() : IsBattleScreenUp();
  if (isScreenReady) return RunGuide(guide);
  myDelayGuideList.push_back(guide);
  if (isForLobby) Run(WaitRunLobbyGuide());
}

Routine UIGuideManager::WaitRunLobbyGuide() {
  co_await Until(CheckCanRunLobbyGuide);
  RunDelayGuides(GuideScene::Lobby);
}

// For a guide that comes each time its screen does. Unlike one that comes once, it doesn't wait for windows to close.
void UIGuideManager::PlayRepeat(const Guide& guide) {
  myRepeatGuideList.push_back(guide);
  // If its screen isn't there yet, RunRepeatGuides runs it when the screen comes.
  auto lobby = LobbyUIRoot::Instance();
  bool isLobbyUp = lobby && lobby->IsStarted();
  bool isScreenUp = guide.Scene == GuideScene::Lobby ? isLobbyUp : IsBattleScreenUp();
  if (isScreenUp) RunGuide(guide);
}

void UIGuideManager::RunDelayGuides(GuideScene scene) {
  List<Guide> due, others;
  for (auto& guide : myDelayGuideList) {
    if (guide.Scene == scene)
      due.push_back(guide);
    else
      others.push_back(guide);
  }
  myDelayGuideList = others;
  // The newest comes first. Guides of the same priority wake in this order.
  for (int i = due.Count() - 1; i >= 0; --i) RunGuide(due[i]);
}

void UIGuideManager::RunRepeatGuides(GuideScene scene) {
  for (auto& guide : myRepeatGuideList)
    if (guide.Scene == scene) RunGuide(guide);
}

// Makes the guide from its template. It begins when UpdateGuideActive wakes it.
void UIGuideManager::RunGuide(const Guide& guide) {
  auto* guideTemplate = Assets::Template(Format("Bundles/Prefabs/{0}{1}", GUIDE_PATH, guide.Prefab));
  if (!guideTemplate) return;
  guideTemplate->SetActive(false);  // UpdateGuideActive wakes the guide, if none of a higher priority is there.
  Ptr instance = guideTemplate->Copy()->Get<UIGuide>();
  instance->myGuide = guide;
  instance->OnDestroyEvent.Add(this, [this](UIGuide& ended) {
    for (auto& running : myGuideList)
      if (running.get() == &ended) running = nullptr;  // UpdateGuideActive drops the empty entry.
    UpdateGuideActive();
    OnGuideUpdate();
  });
  myGuideList.push_back(&*instance);
  myDirty = true;
  OnGuideUpdate();
}

void UIGuideManager::EachFrame() {
  if (!myDirty) return;
  myDirty = false;
  UpdateGuideActive();
}

// Wakes the guides of the highest priority that is there. The others wait until these have gone, but one that is awake
// already goes on beside them.
void UIGuideManager::UpdateGuideActive() {
  int32_t highest = 0;
  auto guides = std::exchange(myGuideList, {});
  for (auto& guide : guides) {
    if (!guide || guide->node->IsDoomed()) continue;
    myGuideList.push_back(guide);
    highest = std::max(highest, guide->myGuide.Priority);
  }
  for (auto& guide : List(myGuideList))  // A guide that wakes may change the list.
    if (guide && guide->myGuide.Priority >= highest) guide->node->SetActive(true);
}

// ---- the bases

REGISTER_COMPONENT(UIGuide)
REGISTER_COMPONENT(UIGuideCondition)
REGISTER_COMPONENT(UIGuideEvent)
REGISTER_COMPONENT(UIGuideBehaviour)

void UIGuide::Created() {
  if (myMainBehaiour) myMainBehaiour->OnClose.Add(this, [this](UIGuideBehaviour&) { node->Destroy(); });
}

void UIGuide::Destroyed() { OnDestroyEvent(*this); }

void UIGuideEvent::Started() {
  if (!myCondition || myCondition->Check())
    StartImpl();
  else
    OnCancel();  // The event won't happen, so the steps that wait for it are skipped.
}

void UIGuideEvent::Fire() {
  ++myFireCount;
  // With `myFireTimes` 0 the event fires without limit. Its end takes effect after the frame.
  if (myFireCount == myFireTimes) Destroy();
  OnFire();
}

void UIGuideEvent::DoFire() {
  // First the one who has raised the event ends his work, such as a window that closes.
  if (IsActive()) After(0, [this] { Fire(); });
}

void UIGuideBehaviour::Created() {
  if (!myEvent) return;
  myEvent->OnFire.Add(this, &UIGuideBehaviour::Do);
  myEvent->OnCancel.Add(this, &UIGuideBehaviour::Cancel);
}

void UIGuideBehaviour::Destroyed() { Close(); }

// Begins the step. Once it has begun myRunTimes times, its event doesn't start it any more; 0 is without limit.
void UIGuideBehaviour::Do() {
  if (myRunning) return;
  myRunning = true;
  ++myRunCount;
  if (myRunCount >= myRunTimes && myRunTimes > 0 && myEvent) myEvent->OnFire.Remove(this, &UIGuideBehaviour::Do);
  if (myCondition && !myCondition->Check()) return Close();
  if (myDelay > 0)
    Run(myWait, DelayDo());
  else
    DoImpl();
}

Routine UIGuideBehaviour::DelayDo() {
  co_await Seconds(myDelay);
  DoImpl();
}

// Closes a step that hasn't begun as if it were done, so that what waits for it goes on. A step that runs is left
// alone.
void UIGuideBehaviour::Cancel() {
  if (myRunning) return;
  myRunning = true;  // Otherwise Close would do nothing.
  ++myRunCount;
  Close();
}

// Ends the step, even while it still waits for its delay. Does nothing if it isn't running.
void UIGuideBehaviour::Close() {
  myWait.Stop();
  if (!myRunning) return;
  myRunning = false;
  OnClose(*this);
}

// ---- conditions

class UIGuideConditionChestFull : public UIGuideCondition {
 public:
  COMPONENT(UIGuideConditionChestFull, UIGuideCondition)

 private:
  bool CheckImpl() override { return Me().Medal() >= Const::CHEST_NEED_MEDAL; }
};
REGISTER_COMPONENT(UIGuideConditionChestFull)

class UIGuideConditionFirstLevel : public UIGuideCondition {
 public:
  COMPONENT(UIGuideConditionFirstLevel, UIGuideCondition)

 private:
  bool CheckImpl() override { return Lesson::IsDue(); }
};
REGISTER_COMPONENT(UIGuideConditionFirstLevel)

// ---- events

class UIGuideLobbyReadyEvent : public UIGuideEvent {
 public:
  COMPONENT(UIGuideLobbyReadyEvent, UIGuideEvent)

 private:
  void StartImpl() override {
    auto lobby = LobbyUIRoot::Instance();
    if (lobby->RootUIReady)
      DoFire();
    else
      lobby->OnRootUIReady.Add(this, [this] { DoFire(); });
  }
};
REGISTER_COMPONENT(UIGuideLobbyReadyEvent)

// Fires when the window of that name is on top. Without a name it fires when no window is open.
class UIGuideWindowEvent : public UIGuideEvent {
 public:
  COMPONENT(UIGuideWindowEvent, UIGuideEvent, myWindowName)

 private:
  void StartImpl() override {
    CheckTopWindow();
    WindowManager::Instance()->OnWindowChanged.Add(this, &UIGuideWindowEvent::CheckTopWindow);
  }
  void CheckTopWindow() {
    auto* top = WindowManager::Instance()->GetTopWindow();
    if (top ? myWindowName == top->node->name : myWindowName.empty()) DoFire();
  }
  Text myWindowName;
};
REGISTER_COMPONENT(UIGuideWindowEvent)

class UIGuideWindowCloseEvent : public UIGuideEvent {
 public:
  COMPONENT(UIGuideWindowCloseEvent, UIGuideEvent, myWindowName)

 private:
  void StartImpl() override {
    WindowManager::Instance()->OnWindowClosed.Add(this, [this](Node& window) {
      if (myWindowName == window.name) DoFire();
    });
  }
  Text myWindowName;
};
REGISTER_COMPONENT(UIGuideWindowCloseEvent)

// ---- steps

class UIGuideSequenceBehaviour : public UIGuideBehaviour {
 public:
  COMPONENT(UIGuideSequenceBehaviour, UIGuideBehaviour, Optional, myBehaviourList)

 private:
  void DoImpl() override;
  void Close() override;
  List<Weak<UIGuideBehaviour>> myBehaviourList;
  int32_t myIndex = 0;  // of the present step. It never goes back: done a second time, the sequence closes at once.
};
REGISTER_COMPONENT(UIGuideSequenceBehaviour)

// Does the present step. When that closes the next one follows, and after the last one the sequence closes.
void UIGuideSequenceBehaviour::DoImpl() {
  if (myIndex >= myBehaviourList.Count()) return Close();
  auto& step = *myBehaviourList[myIndex];
  step.OnClose.Add(this, [this](UIGuideBehaviour& done) {
    done.OnClose.RemoveAll(this);
    ++myIndex;
    if (IsActive()) DoImpl();  // A guide that is being destroyed begins no further step.
  });
  step.Do();
}

// Closes the step that is going on, and cancels those that haven't begun.
void UIGuideSequenceBehaviour::Close() {
  UIGuideBehaviour::Close();
  for (int32_t i = myIndex; i < myBehaviourList.Count(); ++i) {
    auto& step = myBehaviourList[i];
    if (!step) continue;
    step->OnClose.RemoveAll(this);
    if (i == myIndex)
      step->Close();
    else
      step->Cancel();
  }
}

// Waits until no window is open in the lobby, and none is about to open.
class UIGuideWaitBehaviour : public UIGuideBehaviour {
 public:
  COMPONENT(UIGuideWaitBehaviour, UIGuideBehaviour)

 private:
  void DoImpl() override { Run(Wait()); }
  Routine Wait() {
    co_await Until(UIGuideManager::CheckCanRunLobbyGuide);
    Close();
  }
};
REGISTER_COMPONENT(UIGuideWaitBehaviour)

// Points at the control with a tag. The player can still do anything else.
class UIGuideHighlightBehaviour : public UIGuideBehaviour {
 public:
  COMPONENT(UIGuideHighlightBehaviour, UIGuideBehaviour, myTag, myEffectPrefab, myCloseWhileClick, AttachToParentWindow,
            myCloseWithParentWindow, myHideWithParent)

 private:
  void DoImpl() override;
  void Close() override;
  void ShowIfOnTop();
  Text myTag;
  Weak<Node> myEffectPrefab, myEffect;
  bool myCloseWhileClick = false, AttachToParentWindow = false, myCloseWithParentWindow = true, myHideWithParent = true;
  Weak<PopupWindow> myParentWnd;
  Subscriptions myListening;
};
REGISTER_COMPONENT(UIGuideHighlightBehaviour)

void UIGuideHighlightBehaviour::DoImpl() {
  auto target = World::FindWithTag(myTag);
  if (!target) return Close();  // There is nothing to point at, so the guide goes on.
  myParentWnd = target->GetAbove<PopupWindow>();
  myEffect = UIUtils::Instantiate(*myEffectPrefab, AttachToParentWindow && myParentWnd ? *myParentWnd->node : *target);
  Rect area = target->rect ? target->rect->Area() : Rect{};
  // The effect goes to the middle of the control, wherever that has its pivot.
  myEffect->SetPosition(target->ToWorld({area.x + area.width / 2, area.y + area.height / 2, 0}));
  myEffect->SetRotation(target->Rotation());

  auto closeAt = [this](auto& event) { myListening.Add(event, this, [this] { Close(); }); };
  if (myCloseWithParentWindow && myParentWnd) closeAt(myParentWnd->OnCloseEvent);
  if (myHideWithParent) {
    myListening.Add(WindowManager::Instance()->OnWindowChanged, this, &UIGuideHighlightBehaviour::ShowIfOnTop);
    ShowIfOnTop();
  }
  if (!myCloseWhileClick) return;
  if (auto button = target->Get<Button>())
    closeAt(button->OnClick);
  else if (auto listener = target->Get<UGUIEventListener>())
    closeAt(listener->onClick);
  else if (auto other = target->Get<IButton>())
    closeAt(other->OnClick);
}

// Hides the pointer while another window covers the one in which the control lies. For a control that lies in no window
// both sides are null as long as none is open.
void UIGuideHighlightBehaviour::ShowIfOnTop() {
  if (myEffect) myEffect->SetActive(WindowManager::Instance()->GetTopPage() == myParentWnd.get());
}

void UIGuideHighlightBehaviour::Close() {
  myListening.Clear();
  if (myEffect) myEffect->Destroy();
  myEffect = nullptr;
  UIGuideBehaviour::Close();
}

// Lasts as long as the window that it opens.
class UIGuideWindowBehaviour : public UIGuideBehaviour {
 public:
  COMPONENT(UIGuideWindowBehaviour, UIGuideBehaviour, myWindowName)

 private:
  void DoImpl() override;
  void Close() override;
  Routine WaitForEnd();
  Text myWindowName;
  Weak<PopupWindow> myWindow;
};
REGISTER_COMPONENT(UIGuideWindowBehaviour)

void UIGuideWindowBehaviour::DoImpl() {
  auto* window = WindowManager::Instance()->Popup(myWindowName);
  if (!window) return Close();
  myWindow = window->Get<PopupWindow>();
  myWindow->OnCloseEvent.Add(this, [this](PopupWindow& closed) {
    closed.OnCloseEvent.RemoveAll(this);
    myWindow = nullptr;
    Close();
  });
  Run(WaitForEnd());
}

// A window that is destroyed doesn't raise its OnCloseEvent, so this looks whether it is still there.
Routine UIGuideWindowBehaviour::WaitForEnd() {
  co_await Until([&] { return !myWindow; });
  Close();
}

void UIGuideWindowBehaviour::Close() {
  auto window = std::exchange(myWindow, nullptr);
  if (window && WindowManager::Instance()) {
    window->OnCloseEvent.RemoveAll(this);
    WindowManager::Instance()->Close(*window->node);
  }
  UIGuideBehaviour::Close();
}

// Lasts as long as the dialog that it opens. If the guide ends before, the player can still read the dialog to its end.
class UIGuideDialogBehaviour : public UIGuideBehaviour {
 public:
  COMPONENT(UIGuideDialogBehaviour, UIGuideBehaviour, myDialogId)

 private:
  void DoImpl() override {
    auto* window = BottomDialogManager::Popup(myDialogId);
    if (!window) return Close();
    window->Get<BottomDialog>()->OnCloseEvent.Add(this, [this](BottomDialog& dialog) {
      dialog.OnCloseEvent.RemoveAll(this);
      Close();
    });
  }
  int32_t myDialogId = 0;
};
REGISTER_COMPONENT(UIGuideDialogBehaviour)
