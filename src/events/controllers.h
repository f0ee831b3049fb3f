#pragma once
// The lobby's side of the events. Each row that it presents has a controller, which is three rules: whether the event
// is listed, pops up, and has its red point. A kind replaces those in which it differs:
//
//   void CelebrationRollDiceController::Started() { UpdateRedOnItemChange(); }  // what can change its red point
//   bool CelebrationRollDiceController::ShouldPopupPanel(DateTime) { return false; }
//   bool CelebrationRollDiceController::IsRed(DateTime now) { return … Owns(Config<RollDiceConfig>().DiceId); }

#include "engine/world.h"
#include "events/celebration_manager.h"
#include "lobby/red_points.h"

ENUM(RefreshCBtnReason, ByTime, LobbyUIInited, TotalPanelClose)

class CelebrationControllerBase : public Component {
 public:
  int32_t myCelebrationId = 0;
  Ref<CelebrationInfo> myInfo;
  List<RedPointTrigger> myRedTriggers;
  bool myNewFlag = false;  // until its page is first opened

  virtual void Init();
  virtual void OnRefreshCelebrationBtnVisibility(RefreshCBtnReason reason);
  virtual void OnLobbyUIInited();
  virtual void PlayerUpdateHandler();
  // The rules are asked only while there is a player.
  virtual bool ShouldShowPanel(DateTime now);
  virtual bool ShouldPopupPanel(DateTime now);
  virtual bool IsRed(DateTime now);
  virtual void UpdateRed();

  void SetRed(bool b);
  bool CancelNewFlag();  // whether it had one
  static bool GetNewFlag(int32_t celId);
  static void SaveNewFlag(int32_t celId, bool flag);
  COMPONENT(CelebrationControllerBase, Component, myCelebrationId, myInfo, myNewFlag)

 protected:
  void UpdateRedOn(Event<>& changed) { changed.Add(this, &CelebrationControllerBase::UpdateRed); }
  void UpdateRedOnStateChange();  // of its event
  void UpdateRedOnItemChange();   // of all events, also in the player's later records
  bool IsRunning(DateTime now) const { return CelebrationManager::IsActive(*myInfo, now); }
  template <class T>
  const T& Config() const {
    return myInfo->Config<T>();
  }

 private:
  bool myFollowsItems = false;
};

struct CelebrationControllerFactory {
  static CelebrationControllerBase* AddControllerComponent(Node& object, std::string_view name);  // logs an unknown one
  // By the row's name for it. Three kinds have no such name: theirs comes by itself while the cell is empty.
  static CelebrationControllerBase* AddControllerComponent(Node& object, const CelebrationInfo& cel);
};

// Keeps the controllers, and by them the lobby's button and the panel that opens by itself after a login.
class CelebrationTotalController : public SceneInstance<CelebrationTotalController> {
 public:
  using Controllers = List<Weak<CelebrationControllerBase>>;
  static inline bool PopsUpAfterLogin = true;  // off for tools and tests that are about something else
  Event<> OnCelNewFlagRefresh;

  Controllers GetShowControllers() const;
  Celebrations FindAllNiuDanCeles() const;  // the active ones; absent when there is none
  bool ShouldShowNewFlagOnPageBtn(int32_t celId) const;
  void CancelNewFlag(int32_t celId);
  void RefreshCelebrationBtnVisibility(RefreshCBtnReason reason);
  void OnCelebrationTotalPanelClose();
  void OnCelebrationBtnClick();

  void Created() override;
  COMPONENT(CelebrationTotalController, Component, myWindowName)

 private:
  void MyEventManager_OnLobbyUIInited();
  void LobbyUIRoot_OnRootUIReady();
  void CheckPopupCelebrationPanel();
  Routine AutoRefresh();
  Text myWindowName;
  Controllers myControllers;  // by DisplayOrder
  RoutineSlot myAutoRefresh;
  bool myPopupChecked = false;
};
