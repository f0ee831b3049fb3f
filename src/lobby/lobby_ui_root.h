#pragma once
// The top of the lobby screen: what is checked and shown when the player comes in, and the queue through which every
// feature shows what he has been given:
//
//   LobbyUIRoot::PopupRewardInQueue(rep.RewardList);   // also outside of the lobby

#include "engine/world.h"
#include "shop/chest_open_info.h"
#include "ui/player_ui_base.h"
#include "ui/refresh_time.h"

class Animator;
struct LimitFunction;
struct Questionnaire;

class LobbyUIRoot : public SceneInstance<LobbyUIRoot, PlayerUIBase> {
 public:
  using Rewards = List<Ref<ChestRewardData>>;

  // The player has watched a match from the spectators' hall: the next lobby opens the hall again.
  static inline bool NextOpenObserveHallPanel = false;
  Weak<Node> myCelebrationBtn;
  List<Weak<Node>> myPromotionGiftBtns;

  MulAction<> OnStarted;  // The first checks are done; the lobby's own widgets may begin.
  bool IsStarted() const { return myStarted; }
  MulAction<> OnRootUIReady;  // The player can use the lobby. It may be raised more than once a visit.
  bool RootUIReady = false;
  bool HasAnswered = false;  // No questionnaire is looked for during this visit any more.

  void FireRootUIReady();
  void ShowRootPanel();
  bool CheckServerVersion();  // False if the client is too old for the servers: a dialog then ends the program.

  // ---- rewards, one dialog after the other
  static void PopupRewardInQueue(const Rewards& rewardList);  // each title gets a dialog of its own
  static void PopupRewardInQueue2(const Rewards& rewardList);
  void DoPopupRewardInQueue(const Rewards& rewardList);  // all in one dialog
  void PopupOpenChestResultInQueue(const ChestOpenInfo& info);
  bool CheckPopupNextReward();  // Shows the next dialog that waits, unless one is open. True if it showed one.
  static void PopupCollectionRewardDialog(const Rewards& rewardList);  // shows it at once, past the queue
  // Closes all windows of the lobby. A reward that would open as one of them closes waits in the queue instead.
  static void CloseAllWindows();

  void TryCommitTitleTask();

  // ---- Windows that open by themselves. Each of these looks whether it is time for its window.
  void TryPopActivityPanel();
  void TryPopupReleaseNotes();
  void TryUpdateSeason();
  void TryPopupLastLongReturnAward();
  void ShowMissedRewards();
  void TryPopQuastionnairePannel();
  void CheckQuestionnaire();
  void PopQuastionnairePannel(const Ref<Questionnaire>& info);
  void TryPopupReviewPanel();
  void TryPopupFootballShare();
  MESSAGES(TryPopupReleaseNotes)  // sent by the animation that plays after a login

  static constexpr int kStartOrder = -1;  // before the widgets that follow its events
  void Created() override;
  void Started() override;
  void Destroyed() override;
  COMPONENT(LobbyUIRoot, PlayerUIBase, myGM, myAnimator, myInitAnim, myInitAfterLoginAnim, myPreloadAtlas,
            myCelebrationBtn, myPromotionGiftBtns)

 private:
  void Init() override;
  void HandlePlayerUpdate() override;
  void FollowMatchAndTeam();
  void FollowAwards();
  void FollowUnlocks();
  void PlayEntry();
  bool DelayUntilNamed(void (LobbyUIRoot::*step)());
  void AwaitNextSeason();
  void EndLastLongReturn();

  void Instance_OnServerVersionUpdated();
  void MyEventManager_OnReEnterGame(int32_t classId);
  void MyEventManager_OnEnterGameFailure();
  void ConnectManager_OnAnyConnectGameFailed(int32_t errCode);
  void HandleOnTeamCreate();
  void HandleOnPlayerLevelUpdate();
  void PlayerPunishHandler();
  void TellLostCredit();
  void ProtectScoreCardUsedHandler();
  void PlayerScoreChangeHandler();
  void Instance_OnFunctionOpen(const LimitFunction& function);
  void Instance_OnWindowClosed(Node& window);
  void UnlockBlackMarketHandler();

  Weak<Node> myGM;
  Weak<Animator> myAnimator;
  Text myInitAnim = "init", myInitAfterLoginAnim = "init_after_login";
  List<Text> myPreloadAtlas;
  bool myStarted = false, myIsLastLongReturning = false;
  bool myAsksForSeason = false, myHasAskedForSeason = false;
  RefreshTime myNextSeason;
  Set<int32_t> committedTitleTasks;
  bool myIsClosingAll = false;  // during CloseAllWindows
  List<Rewards> myRewardList;
  List<ChestOpenInfo> myChestOpenList;
};

// The base of lobby panels that wait until the player can use the lobby: OnRootUIReady is called then.
class LobbyUIBase : public PlayerUIBase {
 public:
  COMPONENT(LobbyUIBase, PlayerUIBase)

 protected:
  void Init() override;
  virtual void OnRootUIReady() {}
};

// The top of the screen on which a match is prepared.
class PrepareRootUI : public SceneInstance<PrepareRootUI> {
 public:
  Weak<Node> myCharacterSlot;
  void Created() override;
  COMPONENT(PrepareRootUI, Component, myCharacterSlot)
};

// The lobby's main camera, which flies in at the start. Each function plays one of its two flights.
class MainCameraUIRoot : public PlayerUIBase {
 public:
  void PlayInit();
  void PlayInitAfterLogin();
  MESSAGES(PlayInit, PlayInitAfterLogin)
  COMPONENT(MainCameraUIRoot, PlayerUIBase, myAnimator, myInitAnim, myInitAfterLoginAnim)

 private:
  Weak<Animator> myAnimator;
  Text myInitAnim, myInitAfterLoginAnim;
};
