#pragma once
// The top of the lobby screen: what is checked and shown when the player comes in, and the queue through which every
// feature shows what he has been given:
//
//   LobbyUIRoot::PopupRewardInQueue(rep.RewardList);   // also outside of the lobby

#include "engine/world.h"
#include "shop/chest_open_info.h"
#include "ui/player_ui_base.h"

class Animator;
struct LimitFunction;
struct Questionnaire;

class LobbyUIRoot : public SceneInstance<LobbyUIRoot, PlayerUIBase> {
 public:
  using Rewards = List<Ref<ChestRewardData>>;

  static inline bool NextOpenObserveHallPanel = false;  // he comes back from watching a match
  Weak<Node> myCelebrationBtn;
  List<Weak<Node>> myPromotionGiftBtns;

  MulAction<> OnStarted;  // the entry sequence has come to the lobby's own widgets
  bool IsStarted() const { return myStarted; }
  MulAction<> OnRootUIReady;  // the player can use the lobby; may be raised again
  bool RootUIReady = false;
  bool HasAnswered = false;  // one questionnaire a visit

  void FireRootUIReady();
  void ShowRootPanel();
  bool CheckServerVersion();

  // ---- rewards, one dialog after the other
  static void PopupRewardInQueue(const Rewards& rewardList);  // each title gets a dialog of its own
  static void PopupRewardInQueue2(const Rewards& rewardList);
  void DoPopupRewardInQueue(const Rewards& rewardList);
  void PopupOpenChestResultInQueue(const ChestOpenInfo& info);
  bool CheckPopupNextReward();                                         // whether it showed one
  static void PopupCollectionRewardDialog(const Rewards& rewardList);  // at once

  void TryCommitTitleTask();

  // ---- windows that open by themselves
  void TryPopActivityPanel();
  void TryPopupReleaseNotes();
  void TryUpdateSeason();
  void TryPopupLastLongReturnAward();
  void TryPopQuastionnairePannel();
  void CheckQuestionnaire();
  void PopQuastionnairePannel(const Ref<Questionnaire>& info);
  void TryPopupReviewPanel();
  void TryPopupFootballShare();
  MESSAGES(TryPopupReleaseNotes)  // at the end of the animation after a login

  static constexpr int kStartOrder = -1;  // before all that wait for it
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
  void EndLastLongReturn();

  void Instance_OnServerVersionUpdated();
  void MyEventManager_OnReEnterGame(int32_t classId);
  void MyEventManager_OnEnterGameFailure();
  void ConnectManager_OnAnyConnectGameFailed(int32_t errCode);
  void HandleOnTeamCreate();
  void HandleOnPlayerLevelUpdate();
  void PlayerPunishHandler();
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
  Set<int32_t> committedTitleTasks;
  List<Rewards> myRewardList;
  List<ChestOpenInfo> myChestOpenList;
};

// The base of lobby panels that don't act before the player can use the lobby.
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

// The ways in of the lobby's main camera.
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
