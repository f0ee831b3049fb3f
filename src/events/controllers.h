#pragma once
// How the lobby presents the events. Each event that it lists has a controller, which answers three questions: whether
// the event is listed now, whether its page may open by itself after a login, and whether it has a red point. Each type
// of event overrides the answers in which it differs:
//
//   void CelebrationRollDiceController::Started() { UpdateRedOnItemChange(); }  // when to ask for the red point again
//   bool CelebrationRollDiceController::ShouldPopupPanel(DateTime) { return false; }
//   bool CelebrationRollDiceController::IsRed(DateTime now) { return … Owns(Config<RollDiceConfig>().DiceId); }

#include "engine/world.h"
#include "events/celebration_manager.h"
#include "lobby/red_points.h"
#include "ui/refresh_time.h"

// Why the lobby's button is brought up to date: an event begins or ends, the lobby opens, or the events' window closes.
ENUM(RefreshCBtnReason, ByTime, LobbyUIInited, TotalPanelClose)

class CelebrationControllerBase : public Component {
 public:
  int32_t myCelebrationId = 0;
  Ref<CelebrationInfo> myInfo;
  List<RedPointTrigger> myRedTriggers;
  bool myNewFlag = false;  // The player has never opened the event's page on this device.

  void Started() override;
  void Destroyed() override;
  // All controllers are there, and each knows its event's id.
  virtual void Init();
  virtual void OnRefreshCelebrationBtnVisibility(RefreshCBtnReason reason);
  virtual void OnLobbyUIInited();
  virtual void PlayerUpdateHandler();  // The session has a new player record.
  // These are asked only while somebody is logged in, so that they can use Me().
  virtual bool ShouldShowPanel(DateTime now);
  virtual bool ShouldPopupPanel(DateTime now);
  virtual bool IsRed(DateTime now);
  // Whether the page has something new for the player. Without that it doesn't open by itself, whatever
  // ShouldPopupPanel says.
  virtual bool HasNews(DateTime now);
  virtual void UpdateRed();  // Asks IsRed again, and lights or clears the red point.

  void SetRed(bool b);
  bool CancelNewFlag();  // false if it was cancelled before
  static bool GetNewFlag(int32_t celId);
  static void SaveNewFlag(int32_t celId, bool flag);
  COMPONENT(CelebrationControllerBase, Component, myCelebrationId, myInfo, myNewFlag)

 protected:
  void UpdateRedOn(Event<>& changed) { changed.Add(this, &CelebrationControllerBase::UpdateRed); }
  void UpdateRedOnStateChange();  // whenever the server sends the player's new state in this event
  void UpdateRedOnItemChange();   // whenever the player gets or spends an event item, such as a die or a coin
  bool IsRunning(DateTime now) const { return CelebrationManager::IsActive(*myInfo, now); }
  template <class T>
  const T& Config() const {
    return myInfo->Config<T>();
  }

 private:
  bool myFollowsItems = false;  // UpdateRedOnItemChange was called.
};

struct CelebrationControllerFactory {
  // Adds the controller of that class to the node. Null, and logged, for an unknown name.
  static CelebrationControllerBase* AddControllerComponent(Node& object, std::string_view name);
  // Adds the controller that the event's row names. For three types the row may leave it out.
  static CelebrationControllerBase* AddControllerComponent(Node& object, const CelebrationInfo& cel);
};

// Has all controllers. Shows and hides the lobby's button by them, and opens the events' window after a login.
class CelebrationTotalController : public SceneInstance<CelebrationTotalController> {
 public:
  using Controllers = List<Weak<CelebrationControllerBase>>;
  static inline bool PopsUpAfterLogin = true;  // Tools and tests that don't want the window switch it off.
  Event<> OnCelNewFlagRefresh;                 // An event may have become new or lost its "new" mark.

  Controllers GetShowControllers() const;   // those of the events that are listed now
  Celebrations FindAllNiuDanCeles() const;  // the active capsule machines; absent when there is none
  bool ShouldShowNewFlagOnPageBtn(int32_t celId) const;
  void CancelNewFlag(int32_t celId);
  void RefreshCelebrationBtnVisibility(RefreshCBtnReason reason);
  void OnCelebrationTotalPanelClose();
  void OnCelebrationBtnClick();  // opens the events' window

  void Created() override;
  COMPONENT(CelebrationTotalController, Component, myWindowName)

 private:
  void MyEventManager_OnLobbyUIInited();
  void LobbyUIRoot_OnRootUIReady();
  void CheckPopupCelebrationPanel();
  Routine AutoRefresh();
  void AwaitNextDay();
  Text myWindowName;
  Controllers myControllers;  // by DisplayOrder
  RoutineSlot myAutoRefresh;
  RefreshTime myNextDay;
  bool myPopupChecked = false;  // The window has had its chance to open by itself.
};
