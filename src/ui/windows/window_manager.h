#pragma once
// All screens that open over the scene. A window is a template with a PopupWindow on its root:
//
//   WindowManager::Open<MailPanel>()->Init(mail);               // the window "MailPanel", on top of the others
//   WindowManager::Open<TeamPanel>(WindowName::TEAM_PANEL_GUILD);
//   WindowManager::Queue<AwardPanel>(OrderedPopupPriority::High, [=](AwardPanel& panel) { panel.Init(award); });
//   WindowManager::Instance()->Close(*node);
//
// Closed windows are hidden and shown again later. A window is made from its template when it is first opened, or by
// Preload.

#include <functional>

#include "core/callback.h"
#include "core/containers.h"
#include "engine/world.h"
#include "ui/windows/popup_window.h"

enum class OrderedPopupPriority : int32_t { High, Normal, Low };

class WindowManager : public SceneInstance<WindowManager> {
 public:
  Event<> OnWindowChanged;               // all windows are in their places; at most once a frame
  MulAction<Node&> OnWindowClosed;       // the next one of the queue is shown already
  List<Weak<PopupWindow>> myWindowList;  // the open ones, the top one last; for reading

  // ---- A name for which there is no window gives null, and is logged.
  Node* Popup(std::string_view name);
  Node* Preload(std::string_view name);  // creates the window without showing it
  template <class T>
  static Ptr<T> Open(std::string_view name = T::DescribedName) {
    auto* window = Show(name);
    return window ? window->Get<T>() : nullptr;
  }

  // Calls `open` now, or when there are windows again: the scene between two others has none.
  static void WhenReady(Callback<void()> open);

  // Shown one at a time, each once no window is open. The callback fills it; a missing window is passed over.
  void PopupQueue(std::string_view name, OrderedPopupPriority priority, Callback<void(Node&)> callback = {});
  template <class T>
  static void Queue(OrderedPopupPriority priority, Callback<void(T&)> fill, std::string_view name = T::DescribedName) {
    Instance()->PopupQueue(name, priority, [fill = std::move(fill)](Node& window) { fill(*Ptr<T>(window.Get<T>())); });
  }
  void PauseWaitPopupWindow() { myWaitPopupPaused = true; }
  void ResumeWaitPopupWindow();
  bool IsInQueue(std::string_view name) const;

  // A window that opens again while it hears "OnClose" stays open.
  void Close(std::string_view name);
  void Close(Node& window);
  void CloseLast();
  void CloseAll();                       // the queue as well
  void Withdraw(std::string_view name);  // closes the window, and drops it from the queue
  // If the window is open, it stays so until it is closed, and the next Popup of its name makes another one above it.
  void LeaveOpen(std::string_view name);
  void DestroyWindow(std::string_view name, double delay = 0);  // without "OnClose"
  void DestroyWindow(Node& window, double delay = 0);

  PopupWindow* FindOpen(std::string_view name) const;  // null if it isn't open; the others may cover it
  bool IsWindowPopup(std::string_view name) const;     // and not hidden by a fullscreen one
  bool HasWindowPopup() const { return !myWindowList.empty() || !myWaitWindowList.empty(); }
  bool HasFullscreenWindow() const;
  PopupWindow* GetTopWindow() const;
  // The same without a short message that passes in its line: that one covers nothing, and nobody has to leave it.
  PopupWindow* GetTopPage() const;
  bool HasPage() const { return GetTopPage() || !myWaitWindowList.empty(); }

  // Where templates come from, for this window manager.
  using LoadAssetDelegate = std::function<Node*(std::string_view name)>;
  static void SetLoadAssetDelegate(LoadAssetDelegate load) { LoadWindowAsset = std::move(load); }
  static Node* LoadAssetFromResource(std::string_view name);
  static std::string NewWinName2BundlePath(std::string_view name);
  static std::string WinName2BundlePath(std::string_view name);

  static constexpr LateStep kLateStep = LateStep::Windows;
  void Created() override;
  void Started() override;
  void LateFrame() override;
  COMPONENT(WindowManager, Component, myLayerNormal, myLayerTop, myMaskList, myPreloadWindowList)

 private:
  struct WindowData {
    Text myWindowName;
    OrderedPopupPriority myPriority;
    Callback<void(Node&)> myCallback;
  };
  static Node* Show(std::string_view name);
  PopupWindow* CreateWindow(std::string_view name);
  PopupWindow* FindWindow(std::string_view name) const;  // a live one of the cache
  Text NameOf(const Node& window) const;                 // in the cache; empty when it isn't there
  void CheckWaitWindowList();
  void Hide(Node& window);
  void RemoveNullWindow();
  void HandleEscape();
  void LayOut();

  static LoadAssetDelegate LoadWindowAsset;
  Weak<Node> myLayerNormal, myLayerTop;
  List<Weak<WindowMask>> myMaskList;  // children of the normal layer
  List<Text> myPreloadWindowList;
  List<WindowData> myWaitWindowList;
  Map<Text, Weak<PopupWindow>> myWindowMap;
  bool myWaitPopupPaused = false, myIsDirty = false;
};
