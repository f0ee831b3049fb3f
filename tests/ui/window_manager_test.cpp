/*
 * Drives the window manager through openings, queues and closings and checks what is shown, which
 * events come in which order, and whom taps and the Escape key reach. The Windows fixture serves
 * small templates by name through the asset delegate, each with a component that writes its open
 * and close messages to a shared log. Do plays a short script of steps and then runs a frame,
 * after which Shown lists the visible children of both layers from back to front. Since reading
 * the log empties it, tests discard what came before the part they check. The last two tests use
 * the authored windows and scenes instead.
 */
#include "support/project.h"
#include "ui/controls/ugui_event_listener.h"
#include "ui/dialogs/prompts.h"
#include "ui/ui_hooks.h"
#include "ui/windows.h"
#include "ui/windows/second_tap_cover.h"
#include "ui/windows/window_name.h"

namespace {

std::string sHeard;

// Tells what a window hears.
class Ear : public Component {
 public:
  std::function<void()> onClose;
  void OnOpen() { sHeard += "open " + node->name + ", "; }
  void OnClose() {
    sHeard += "close " + node->name + ", ";
    // The hook runs in the middle of the closing, after the entry in the log, so a test can call
    // the manager at its most delicate moment.
    if (onClose) onClose();
  }
  MESSAGES(OnOpen, OnClose)
  COMPONENT(Ear, Component)
};
REGISTER_COMPONENT(Ear)

struct Windows : WindowTest {
  Windows() {
    // The log is a global and would otherwise carry over what the windows of an earlier test said.
    sHeard.clear();
    struct Shape {
      const char* name;
      WinMaskType mask;
      bool fullscreen;
    };
    for (auto [name, mask, fullscreen] : {Shape{"W1", WinMaskType::Mask, false}, Shape{"W2", WinMaskType::Mask, false},
                                          Shape{"W3", WinMaskType::InvisibleMask, false},
                                          Shape{"W4", WinMaskType::Mask, false}, Shape{"W5", WinMaskType::Mask, false},
                                          Shape{"F", WinMaskType::None, true}, Shape{"G", WinMaskType::None, true}}) {
      auto& shape = shapes[name] = Node::MakeTemplate("shape");
      auto* window = shape->Add<PopupWindow>();
      window->myMaskType = mask;
      window->myFullscreen = fullscreen;
      shape->Add<Ear>();
      NodeRect::Of(*shape);
    }
    // An unknown name gives null, which the test of missing windows relies on. The delegate reads
    // this fixture's map, so it is of use only as long as the fixture lives.
    WindowManager::SetLoadAssetDelegate([this](std::string_view name) {
      auto found = shapes.find(name);
      return found == shapes.end() ? nullptr : found->second.get();
    });
  }

  // "W1" opens, "-W1" closes, "H:W1" queues at High (N, L), "-*" closes all.
  void Do(const std::string& steps) {
    std::istringstream words(steps);
    for (std::string word; words >> word;) {
      // This must be asked before the single "-", which would otherwise try to close a window
      // named "*".
      if (word == "-*")
        windows->CloseAll();
      else if (word[0] == '-')
        windows->Close(word.substr(1));
      else if (word.find(':') == 1)
        windows->PopupQueue(word.substr(2), static_cast<OrderedPopupPriority>(std::string_view("HNL").find(word[0])));
      else
        windows->Popup(word);
    }
    // The frame runs even for an empty script, so Do("") just lets things settle.
    World::RunFrame(0.1);
  }
  std::string Shown() const {
    std::string names;
    // Masks are children of the layers like the windows, so the string also shows which window
    // each mask lies under.
    for (auto* layer : {"LayerNormal", "LayerTop"})
      for (auto* child : scene->Child(layer)->Children())
        if (child->IsActiveSelf()) names += (names.empty() ? "" : " ") + child->name;
    return names;
  }
  std::string Heard() { return std::exchange(sHeard, {}); }
  // The transparent comparison lets the delegate search by string_view without building a string.
  std::map<std::string, std::unique_ptr<Node>, std::less<>> shapes;
};

TEST_F(Windows, StackUnderTheirMasks) {
  struct Case {
    const char *steps, *shown;
  };
  // Queued windows wait until none is open. After "W1 L:W3 H:W2 N:W4 W5 -W1" W5 is still there, so
  // nothing comes yet; then W2, W4 and W3 follow by priority, not in the order of queueing.
  // Opening an open window brings it to the front. A fullscreen window hides those below it until
  // it closes, and a window that is both open and queued comes once more after closing.
  const std::vector<Case> stories[] = {
      {{"W1 W2 W3 W4 W5", "W1 W2 InvisibleMask W3 W4 Mask W5"},
       {"-W5 -W4", "W1 Mask W2 InvisibleMask W3"},
       {"W4 W5 -W1 -W2", "InvisibleMask W3 W4 Mask W5"},
       {"W4", "InvisibleMask W3 W5 Mask W4"},
       {"W3", "W5 Mask W4 InvisibleMask W3"}},
      {{"H:W1", "Mask W1"}, {"-W1", ""}},
      {{"W1 L:W3 H:W2 N:W4 W5 -W1", "Mask W5"}, {"-W5", "Mask W2"}, {"-W2", "Mask W4"}, {"-W4", "InvisibleMask W3"}},
      {{"W1 N:W4 W4", "W1 Mask W4"}, {"-W1", "Mask W4"}, {"-W4", "Mask W4"}, {"-W4", ""}},
      {{"W1 W2 F W4", "F Mask W4"}, {"-F", "W1 W2 Mask W4"}, {"F", "F"}},
      {{"W1 W2 W4 F H:F N:W1", "F"}, {"-W2 -W4", "F"}, {"-W1 -F", "F"}, {"-F", "Mask W1"}, {"-*", ""}},
      {{"F G", "G"}},
      {{"W1 N:W2 -*", ""}},
  };
  for (auto& story : stories) {
    for (auto& [steps, shown] : story) {
      Do(steps);
      EXPECT_EQ(Shown(), shown) << steps;
    }
    // Each story starts without windows or a queue.
    Do("-*");
  }
  EXPECT_EQ(log.Errors(), std::vector<std::string>());
}

TEST_F(Windows, AnswerWhatIsOpen) {
  Do("W1 F");
  // W1 has not been closed, but it doesn't count as popped up while the fullscreen window hides
  // it.
  EXPECT_FALSE(windows->IsWindowPopup("W1"));
  EXPECT_TRUE(windows->IsWindowPopup("F"));
  EXPECT_TRUE(windows->HasFullscreenWindow());
  windows->PauseWaitPopupWindow();
  Do("-* H:W2");
  EXPECT_EQ(Shown(), "");
  // While the queue is paused W2 doesn't open even though nothing else is there, yet waiting alone
  // counts as having a window.
  EXPECT_TRUE(windows->IsInQueue("W2") && windows->HasWindowPopup());
  windows->ResumeWaitPopupWindow();
  // Resuming opens the waiting window at once, without a frame in between.
  EXPECT_EQ(windows->GetTopWindow()->node->name, "W2");
}

TEST_F(Windows, ComeAndGoInOrder) {
  auto say = [](const char* what) { return [what](Node& window) { sHeard += what + window.name + ", "; }; };
  windows->OnWindowClosed.Add(this, say("closed "));
  // Nothing is open, so even a window of low priority opens during the call. Its callback comes
  // after its open message.
  windows->PopupQueue("W1", OrderedPopupPriority::Low, say("filled "));
  windows->PopupQueue("W2", OrderedPopupPriority::Normal, say("A "));
  // The same window may wait twice, each time with its own callback. The later entry goes first
  // because of its priority.
  windows->PopupQueue("W2", OrderedPopupPriority::High, say("B "));
  EXPECT_EQ(Heard(), "open W1, filled W1, ");
  windows->CloseLast();
  // The next window opens before the event about the closed one is sent, so a listener of that
  // event already finds W2 open.
  EXPECT_EQ(Heard(), "close W1, open W2, B W2, closed W1, ");
  windows->CloseLast();
  EXPECT_EQ(Heard(), "close W2, open W2, A W2, closed W2, ");

  // What is withdrawn neither stays nor comes later.
  windows->CloseLast();
  Heard();
  for (auto* name : {"W1", "W2", "W1", "W3"}) windows->PopupQueue(name, OrderedPopupPriority::Low);
  // This closes the open W1 and also removes the second one waiting behind W2. That is why W3
  // follows W2 below.
  windows->Withdraw("W1");
  EXPECT_EQ(Heard(), "open W1, close W1, open W2, closed W1, ");
  windows->CloseLast();
  EXPECT_EQ(Heard(), "close W2, open W3, closed W2, ");
  windows->CloseLast();
  windows->Popup("W2");
  Heard();

  // Destroyed windows leave without a word, and are made anew.
  Weak<Node> old = windows->GetTopWindow()->node;
  windows->PopupQueue("W3", OrderedPopupPriority::Low);
  windows->DestroyWindow("W2", 0);
  // Neither the close message nor the closed event is heard, but the queue still moves on to W3.
  EXPECT_EQ(Heard(), "open W3, ");
  World::RunFrame(0.1);
  // The weak pointer is empty after a frame, so the W2 opened next must be a new copy of its
  // template.
  EXPECT_FALSE(old);
  Do("W2");
  EXPECT_EQ(Shown(), "InvisibleMask W3 Mask W2");
}

TEST_F(Windows, OneThatIsMissingHoldsUpNobody) {
  EXPECT_EQ(windows->Popup("Nothing"), nullptr);
  EXPECT_EQ(log.Errors(), std::vector<std::string>{"WindowName has not prefab:Nothing"});
  EXPECT_FALSE(windows->HasWindowPopup());
  // The missing window has the highest priority and is tried first. Its failure must not block W2
  // behind it.
  Do("W1 H:Nothing N:W2 -W1");
  EXPECT_EQ(Shown(), "Mask W2");
  WindowManager::SetLoadAssetDelegate(WindowManager::LoadAssetFromResource);
  EXPECT_EQ(windows->Popup("Hall/Nothing"), nullptr);
  // The two entries before this one come from the failed attempts with the fixture's delegate.
  EXPECT_EQ(log.Errors()[2], "Window Asset not exist:Hall/Nothing");
}

TEST_F(Windows, LateRepliesLeaveThemAlone) {
  // The closer belongs to one opening of the window, not to the window as such. A top window must
  // exist when it is made.
  auto reply = [&] { return Prompts::WindowCloser(*windows->GetTopWindow()); };
  Do("W1");
  auto afterClosing = reply();
  Do("-W1");
  Heard();
  afterClosing();
  EXPECT_EQ(Heard(), "");

  Do("W1");
  // W1 is open again, but this closer stems from the earlier opening and must leave it alone.
  afterClosing();
  auto afterReopening = reply();
  Do("-* W1");
  afterReopening();
  auto inTime = reply();
  // Another window that comes and goes on top doesn't make the closer stale.
  Do("W2 -W2");
  EXPECT_EQ(Shown(), "Mask W1");
  inTime();
  Do("");
  EXPECT_EQ(Shown(), "");
}

TEST_F(Windows, HandlersMayOpenAndCloseOthers) {
  Do("W1 W2");
  auto on = [&](const char* name, std::function<void()> step) {
    scene->Find(name)->Get<Ear>()->onClose = std::move(step);
  };
  // The handler stays in place, so W2 also comes back when it is closed from W1's handler and by
  // CloseAll below. Closing everything must still come to an end with nothing open.
  on("W2", [&] { windows->Popup("W2"); });  // opens itself again: it stays
  windows->Close("W2");
  EXPECT_EQ(windows->GetTopWindow()->node->name, "W2");
  on("W1", [&] {
    windows->PopupQueue("W4", OrderedPopupPriority::High);
    windows->Popup("W2");
    windows->Close("W2");
    windows->Popup("W3");
  });
  Heard();
  Do("-*");
  EXPECT_EQ(Heard().find("open W4"), std::string::npos);  // W4 waited, and went with the queue.
  EXPECT_EQ(Shown(), "");
  EXPECT_FALSE(windows->HasWindowPopup());
}

TEST_F(Windows, TouchesBesideAndTheEscapeKeyAreForTheTopWindow) {
  Do("W1 W3");
  TapOutside();
  EXPECT_EQ(Shown(), "Mask W1 InvisibleMask W3");
  // Only now does a tap beside the window close it, and only the top one: W1 stays.
  windows->GetTopWindow()->myAutoClose = true;
  TapOutside();
  World::RunFrame(0.1);
  EXPECT_EQ(Shown(), "Mask W1");

  int escapes = 0;
  auto* top = windows->GetTopWindow();
  // A listener takes the place of closing: the key is reported to it and the window stays open.
  top->OnEscapeClickEvent.Add(this, [&](PopupWindow&) { ++escapes; });
  Escape();
  EXPECT_EQ(escapes, 1);
  EXPECT_EQ(Shown(), "Mask W1");
  top->OnEscapeClickEvent.Clear();
  top->myEscapeClose = false;
  Escape();
  EXPECT_EQ(Shown(), "Mask W1");
  top->myEscapeClose = true;
  Escape();
  EXPECT_EQ(Shown(), "");
}

TEST_F(Windows, TheSecondOfTwoQuickTapsIsNotForANewWindow) {
  auto tapAgain = [] {
    Input::Press({5, 5});
    Input::Release();
    World::RunFrame(0.1);
  };
  Do("W1");
  TapOutside();
  windows->Popup("W3")->Get<PopupWindow>()->myAutoClose = true;
  // The protection mustn't be used up by one slow frame, or the second tap would close a window
  // the player has hardly seen.
  World::RunFrame(1);  // Its first frame takes long.
  tapAgain();
  EXPECT_EQ(windows->GetTopWindow()->node->name, "W3");
  // Once the window has come in, the same tap does close it.
  Frames(kComesIn);
  tapAgain();
  EXPECT_EQ(windows->GetTopWindow()->node->name, "W1");
}

// Rows of lists are no buttons, but open windows as well.
TEST_F(Windows, TheSecondTapOnARowIsNotForItsWindow) {
  auto shape =
      ReadTemplate(Json::Parse(R"({"rect": {"size": [99, 99]}, "Graphic": {}, "UGUIEventListener": {}})"), "test");
  auto& row = *shape->Copy(scene->Child("LayerNormal").get());
  UGUIEventListener::Get(row).onClick.Add(windows.get(), [this](Node&) { windows->Popup("W1"); });
  Tap(row);
  // Asks what a second tap in the same place would hit: the cover, not the row or the new window.
  EXPECT_EQ(Pointers::NodeUnder(Canvas::ToScreen(row.Position()))->name, "SecondTapCover");
}

// In a match, the player taps the attack button again and again, also while a window tells of a lost link.
TEST_F(Windows, OneThatClosesByItselfLeavesTheNextTapAlone) {
  Do("W1 -W1 W2");
  TapOutside();
  // Closing a window that isn't open must not bring up the cover, even right after a tap.
  windows->Close("W1");
  EXPECT_FALSE(SecondTapCover::IsThere()) << "though it wasn't open";
  windows->Close("W2");
  EXPECT_FALSE(SecondTapCover::IsThere()) << "though the tap hasn't closed it";

  windows->Popup("W3")->Get<PopupWindow>()->myAutoClose = true;
  TapOutside();
  EXPECT_EQ(windows->GetTopWindow(), nullptr);
  // Here the tap itself closed the window, so the cover must catch a second one.
  EXPECT_TRUE(SecondTapCover::IsThere());
  Do("W3");
  Frames(1);
  windows->Close("W3");
  EXPECT_FALSE(SecondTapCover::IsThere()) << "though the tap was long ago";
}

TEST_F(WindowTest, EveryAuthoredWindowOpens) {
  for (auto& file : std::filesystem::directory_iterator(ProjectPath("content/assets/Bundles/Prefabs/NewUI"))) {
    // Only files named after a known component class are tried. The windows are not closed in
    // between, and the directory is read in no fixed order, so each must open over whichever came
    // before.
    if (!ClassInfo::Find(file.path().stem().string(), ClassOf<Component>())) continue;  // a feature's window
    if (file.path().stem() == WindowName::BOTTOM_DIALOG) continue;  // so is this; the class here is a test's stand-in
    auto* window = windows->Popup(file.path().stem().string());
    ASSERT_TRUE(window) << file.path();
    World::RunFrame(0.1);
    EXPECT_TRUE(window->IsActive()) << file.path();
  }
  auto errors = log.Errors();  // the components of the features aren't known here
  std::erase_if(errors, [](auto& line) { return line.find("there is no component") != line.npos; });
  EXPECT_EQ(errors, std::vector<std::string>());
}

TEST_F(WindowTest, TheEscapeKeyLeavesTheGameFromTheLobby) {
  int quits = 0;
  // The hooks are global. Quit is replaced by a counter so that the test goes on running, and both
  // hooks are put back at the end. The checks here don't leave the function on failure, so that
  // point is reached.
  auto quit = std::exchange(UiHooks::Quit, [&](auto&&) { ++quits; });
  auto asks = UiHooks::AsksBeforeQuit;
  auto enter = [&](const char* name) {
    World::LoadScene(name, [&] { Assets::Template("Bundles/Prefabs/UI/Common/Windows")->Copy(); });
    World::RunFrame(0.1);
    // The new scene brings its own manager, so the fixture's pointer must be renewed before it is
    // used again.
    windows = WindowManager::Instance();
    Escape();
  };
  enter("NewLobby");
  // In the lobby the key first brings up a question, and the game is left only once it is
  // confirmed.
  EXPECT_EQ(quits, 0);
  Tap("ConfirmBtn");
  EXPECT_EQ(quits, 1);
  // When no question is wanted, the key quits at once.
  UiHooks::AsksBeforeQuit = [] { return false; };
  Escape();
  EXPECT_EQ(quits, 2);
  enter("Login");
  // In the login scene the key neither quits nor opens a window.
  EXPECT_EQ(quits, 2);
  EXPECT_FALSE(windows->HasWindowPopup());
  UiHooks::Quit = quit;
  UiHooks::AsksBeforeQuit = asks;
}

}  // namespace
