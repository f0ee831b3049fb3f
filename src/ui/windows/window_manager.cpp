#include "ui/windows/window_manager.h"

#include <algorithm>
#include <ranges>
#include <set>

#include "engine/app.h"
#include "engine/frame_time.h"
#include "engine/input.h"
#include "engine/register_component.h"
#include "engine/ui/clicks.h"
#include "net/my_event_manager.h"
#include "ui/dialogs/message_line.h"
#include "ui/dialogs/prompts.h"
#include "ui/ui_hooks.h"
#include "ui/windows/second_tap_cover.h"
#include "ui/windows/window_parts.h"

REGISTER_COMPONENT(WindowManager)

// Put beside the PopupWindow of a window that opens by itself. It then lies below all others, also below those that the
// player had opened before.
class StaysBelowOthers : public Component {
 public:
  COMPONENT(StaysBelowOthers, Component)
};
REGISTER_COMPONENT(StaysBelowOthers)

// Put beside the PopupWindow of a window that mustn't be missed: a message, a question, or a change of the player's
// rank. A page that opens by itself meanwhile, as that of a team which the server has just made, lies below the window
// and doesn't hide it. One for which the player has tapped in the window itself comes on top.
class StaysAbovePages : public Component {
 public:
  COMPONENT(StaysAbovePages, Component)
};
REGISTER_COMPONENT(StaysAbovePages)

// Put beside the PopupWindow of a window that celebrates something. While another page lies over it, it is hidden. When
// that page is gone, the window opens anew, with its sound.
class HidesBelowOthers : public Component {
 public:
  COMPONENT(HidesBelowOthers, Component)
};
REGISTER_COMPONENT(HidesBelowOthers)

WindowManager::LoadAssetDelegate WindowManager::LoadWindowAsset;

namespace {

constexpr auto kLobbyScene = "NewLobby";

std::vector<Callback<void()>> sWaitForWindows;  // see WhenReady

bool IsGone(const Weak<PopupWindow>& window) { return !window || window->node->IsDoomed(); }

// Whether a tap on the window, or beside it, has closed it just now. In a match, the window that tells of a lost link
// closes by itself, and the player's next touch is an attack.
bool IsClosedByTap(const PopupWindow& window) {
  constexpr double kClosing = 0.5;  // seconds from the tap until the window is gone, at most
  bool isOnWindow = Clicks::lastNode && Clicks::lastNode->IsBelow(*window.node);
  return (isOnWindow || window.myAutoClose) && FrameTime::realNow - Clicks::lastTime < kClosing;
}

void Place(Node& node, Node& layer, int index) {
  node.SetParent(&layer, /*keepWorld=*/false);
  if (node.SiblingIndex() != index) node.SetSiblingIndex(index);
}

}  // namespace

// ---- templates

std::string WindowManager::NewWinName2BundlePath(std::string_view name) {
  return "Bundles/Prefabs/NewUI/" + std::string(name);
}
std::string WindowManager::WinName2BundlePath(std::string_view name) {
  return "Bundles/Prefabs/UI/" + std::string(name);
}

Node* WindowManager::LoadAssetFromResource(std::string_view name) {
  // The template lies in one of two folders, NewUI/ or UI/.
  for (auto& path : {NewWinName2BundlePath(name), WinName2BundlePath(name)})
    if (auto* found = Assets::Template(path)) return found;
  LogUtils::Error("Window Asset not exist:{}", name);
  return nullptr;
}

PopupWindow* WindowManager::CreateWindow(std::string_view name) {
  if (auto* window = FindWindow(name)) return window;
  auto* shape = LoadWindowAsset(name);
  if (!shape) {
    LogUtils::Error("WindowName has not prefab:{}", name);
    return nullptr;
  }
  if (!shape->Get<PopupWindow>()) {
    LogUtils::Error("Window has not PopupWindow component:{}", name);
    return nullptr;
  }
  shape->SetActive(false);  // what it holds is created when it is first shown
  auto* object = shape->Copy((myLayerTop ? myLayerTop : myLayerNormal).get());
  object->name = name;
  auto* window = object->Get<PopupWindow>().get();
  myWindowMap[Text(name)] = window;
  return window;
}

PopupWindow* WindowManager::FindWindow(std::string_view name) const {
  auto* window = myWindowMap.Find(name);
  return window && !IsGone(*window) ? window->get() : nullptr;
}

Text WindowManager::NameOf(const Node& object) const {
  for (auto& [name, window] : myWindowMap)
    if (window && window->node == &object) return name;
  return {};
}

// ---- opening

Node* WindowManager::Show(std::string_view name) {
  if (auto manager = Instance()) return manager->Popup(name);
  LogUtils::Error("There are no windows in this scene: {}", name);
  return nullptr;
}

Node* WindowManager::Popup(std::string_view name) {
  auto* window = CreateWindow(name);
  if (!window) return nullptr;
  myWindowList.Remove(window);      // One that is open already comes to the top.
  auto above = myWindowList.end();  // the window that will lie right above this one; none as yet
  if (window->node->Get<StaysBelowOthers>()) above = myWindowList.begin();
  if (window->myFullscreen) {
    auto staysAbove = [](auto& other) {
      if (IsGone(other) || !other->node->template Get<StaysAbovePages>()) return false;
      bool wasAskedForThere = Clicks::lastNode && Clicks::lastNode->IsBelow(*other->node);
      return !wasAskedForThere;
    };
    while (above != myWindowList.begin() && staysAbove(*std::prev(above))) --above;
  }
  myWindowList.insert(above, window);
  ++window->myOpenings;  // By this number, Close sees that the window was opened again meanwhile.
  myIsDirty = true;
  auto* object = window->node;
  object->SetActive(true);
  if (TakesAllTouches(*window)) SecondTapCover::Start();  // A second quick tap isn't meant for the new window.
  object->Send("OnOpen");  // calls OnOpen() of all components on the window's root that have one
  return object;
}

Node* WindowManager::Preload(std::string_view name) {
  auto* window = CreateWindow(name);
  if (!window) return nullptr;
  window->node->SetActive(false);  // If the window is open, the next LayOut shows it again.
  return window->node;
}

void WindowManager::WhenReady(Callback<void()> open) {
  if (Instance()) return open();
  sWaitForWindows.push_back(std::move(open));
}

void WindowManager::PopupQueue(std::string_view name, OrderedPopupPriority priority, Callback<void(Node&)> callback) {
  auto firstLessUrgent = std::find_if(myWaitWindowList.begin(), myWaitWindowList.end(),
                                      [&](auto& waiting) { return waiting.myPriority > priority; });
  myWaitWindowList.insert(firstLessUrgent, WindowData{Text(name), priority, std::move(callback)});
  CheckWaitWindowList();
}

// Shows the next window of the queue once no other one is open. One without a template is passed over.
void WindowManager::CheckWaitWindowList() {
  while (!myWaitPopupPaused && myWindowList.empty() && !myWaitWindowList.empty()) {
    auto next = std::move(myWaitWindowList.front());
    myWaitWindowList.RemoveAt(0);
    if (auto* object = Popup(next.myWindowName); object && next.myCallback) Guard([&] { next.myCallback(*object); });
  }
}

void WindowManager::ResumeWaitPopupWindow() {
  myWaitPopupPaused = false;
  CheckWaitWindowList();
}

bool WindowManager::IsInQueue(std::string_view name) const {
  return std::any_of(myWaitWindowList.begin(), myWaitWindowList.end(),
                     [&](auto& waiting) { return waiting.myWindowName == name; });
}

// ---- closing

void WindowManager::Close(std::string_view name) {
  if (auto* window = FindWindow(name)) Close(*window->node);
}

void WindowManager::Close(Node& object) {
  myIsDirty = true;
  auto window = object.Get<PopupWindow>();
  if (!window) {  // It is no window, so there is nothing to close.
    RemoveNullWindow();
    return CheckWaitWindowList();
  }
  int openings = window->myOpenings;
  object.Send("OnClose");
  if (window->myOpenings != openings) return;  // one of its components has opened the window again
  bool wasOpen = myWindowList.Remove(window);
  Hide(object);

  // Two quick taps on "back" may close two pages. All else is closed by one.
  bool uncoversPage = window->myFullscreen && !myWindowList.empty();
  if (wasOpen && IsClosedByTap(*window) && TakesAllTouches(*window) && !uncoversPage) SecondTapCover::Start();

  CheckWaitWindowList();
  OnWindowClosed(object);  // The next window of the queue is open by now, so a listener sees whether there was one.
}

// Keeps a closed window for its next opening. But if another one of its name was left open, that one is known by the
// name from now on. A window that isn't known would never be shown again.
void WindowManager::Hide(Node& window) {
  Text name = NameOf(window);
  auto hasItsName = [&](auto& other) { return !IsGone(other) && other->node->name == name; };
  auto topFirst = std::views::reverse(myWindowList);
  auto leftOpen = std::ranges::find_if(topFirst, hasItsName);
  bool isReplaced = !name.empty() && leftOpen != topFirst.end();
  if (isReplaced) myWindowMap[name] = *leftOpen;
  if (name.empty() || isReplaced)
    window.Destroy();
  else
    window.SetActive(false);
}

void WindowManager::LeaveOpen(std::string_view name) {
  if (FindOpen(name)) myWindowMap.erase(name);
}

void WindowManager::Withdraw(std::string_view name) {
  auto dropped = std::ranges::remove(myWaitWindowList, name, &WindowData::myWindowName);
  myWaitWindowList.erase(dropped.begin(), dropped.end());
  Close(name);
}

void WindowManager::CloseLast() {
  if (auto* window = GetTopWindow()) Close(*window->node);
}

void WindowManager::CloseAll() {
  // A window that hears "OnClose" may open a window again. That one is hidden without hearing it a second time.
  std::set<PopupWindow*> told;
  for (RemoveNullWindow(); !myWindowList.empty(); RemoveNullWindow()) {
    auto window = myWindowList.back();
    if (told.insert(window.get()).second) window->node->Send("OnClose");
    myWindowList.Remove(window);
    Hide(*window->node);
  }
  myWaitWindowList.clear();
  myIsDirty = true;
}

// Removes a window for good, without telling it "OnClose". It counts as closed from now on, but is seen for `delay`
// more seconds.
void WindowManager::DestroyWindow(std::string_view name, double delay) {
  if (!myWindowMap.contains(name)) return;
  if (auto* window = FindWindow(name)) {
    myWindowList.Remove(window);
    window->node->Destroy(delay);
  }
  RemoveNullWindow();
  myWindowMap.erase(name);
  CheckWaitWindowList();
  myIsDirty = true;
}

void WindowManager::DestroyWindow(Node& object, double delay) {
  Text name = NameOf(object);
  if (name.empty()) return LogUtils::Error("Destroy Window Not Exist:{}", object.name);
  DestroyWindow(name, delay);
}

// ---- questions

PopupWindow* WindowManager::FindOpen(std::string_view name) const {
  auto* window = FindWindow(name);
  return window && myWindowList.contains(window) ? window : nullptr;
}

bool WindowManager::IsWindowPopup(std::string_view name) const {
  auto* window = FindWindow(name);
  return window && window->node->IsActiveSelf();
}

bool WindowManager::HasFullscreenWindow() const {
  return std::any_of(myWindowList.begin(), myWindowList.end(),
                     [](auto& window) { return window && window->myFullscreen; });
}

PopupWindow* WindowManager::GetTopWindow() const {
  return myWindowList.empty() || IsGone(myWindowList.back()) ? nullptr : myWindowList.back().get();
}

PopupWindow* WindowManager::GetTopPage() const {
  for (auto& window : std::views::reverse(myWindowList))
    if (!IsGone(window) && !MessageLine::IsShownIn(*window)) return window.get();
  return nullptr;
}

// ---- each frame

void WindowManager::Created() {
  SetInstance();
  LoadWindowAsset = LoadAssetFromResource;  // until SetLoadAssetDelegate names another source
  MyEventManager::OnWindowManagerReady();
}

void WindowManager::Started() {
  for (auto& name : myPreloadWindowList) Preload(name);
  for (auto& open : std::exchange(sWaitForWindows, {})) Guard(open);
}

void WindowManager::LateFrame() {
  if (Input::KeyWentDown(KeyCode::Escape)) HandleEscape();
  if (!myIsDirty) return;
  myIsDirty = false;
  LayOut();
}

void WindowManager::HandleEscape() {
  if (HidesOnEscape::HideLast()) return;
  if (auto* window = GetTopWindow()) return window->OnEscapeClick();
  // Without an open window the key ends the game, but only in the lobby.
  if (World::SceneName() != kLobbyScene) return;
  bool hasClosedSomething = UiHooks::CloseInLobby();
  if (hasClosedSomething) return;  // The key was meant for that.

  auto quit = [] { UiHooks::Quit(&App::Quit); };
  if (UiHooks::AsksBeforeQuit())
    Prompts::Ask(quit, "exit_confirm");
  else
    quit();
}

void WindowManager::RemoveNullWindow() {
  myWindowList.erase(std::remove_if(myWindowList.begin(), myWindowList.end(), IsGone), myWindowList.end());
}

// Shows the windows down to the topmost fullscreen one, and hides those below that.
static void ShowUncovered(const WindowManager& manager, const List<Weak<PopupWindow>>& windows) {
  bool isUncovered = true;
  for (auto& window : std::views::reverse(windows)) {
    if (!window) continue;
    // A window with this component is hidden while another page lies over it, and opens anew afterwards.
    bool hidesBelowOthers = bool(window->node->Get<HidesBelowOthers>());
    bool isShown = isUncovered && (!hidesBelowOthers || window.get() == manager.GetTopPage());
    bool opensAnew = hidesBelowOthers && isShown && !window->node->IsActiveSelf();
    window->node->SetActive(isShown);
    if (opensAnew) {
      SecondTapCover::Start();  // The tap that closed what lay over the window may be a double one.
      window->node->Send("OnOpen");
    }
    if (window->myFullscreen) isUncovered = false;
  }
}

void WindowManager::LayOut() {
  if (!myLayerNormal) return LogUtils::Error("WindowManager Layer Normal is Null");
  RemoveNullWindow();
  auto windows = myWindowList;  // whatever opens meanwhile has its turn in the next frame

  ShowUncovered(*this, windows);

  std::vector<Node*> layer;  // what will lie in myLayerNormal, the highest first
  // A mask keeps touches from what lies behind its window. There is one of each type, so the topmost window that asks
  // for a type gets it.
  auto spareMasks = myMaskList;
  for (auto& window : std::views::reverse(windows)) {
    if (!window) continue;
    bool isTop = window == windows.back();  // It has a layer of its own, if the scene has one for it.
    if (isTop && myLayerTop)
      window->node->SetParent(myLayerTop.get(), /*keepWorld=*/false);
    else
      layer.push_back(window->node);
    if (!window->node->IsActive()) continue;
    auto mask = std::find_if(spareMasks.begin(), spareMasks.end(),
                             [&](auto& mask) { return mask && mask->myMaskType == window->myMaskType; });
    if (mask == spareMasks.end()) continue;
    (*mask)->node->SetActive(true);
    layer.push_back((*mask)->node);
    spareMasks.erase(mask);
  }
  for (auto& mask : spareMasks)
    if (mask) mask->node->SetActive(false);
  int siblingIndex = 0;  // The lowest is the first child, as later ones are drawn over it.
  for (auto* node : std::views::reverse(layer)) {
    Place(*node, *myLayerNormal, siblingIndex);
    ++siblingIndex;
  }

  try {
    OnWindowChanged();
  } catch (const std::exception& error) {
    LogUtils::Error("OnWindowChangeError:{}", error.what());
  }
}
