#pragma once
// The client's own events, by which its parts hear of each other without knowing each other:
//
//   MyEventManager::OnPlayerConnect.Add(this, &LoginPanel::MyEventManager_OnPlayerConnect);
//   MyEventManager::OnPlayerConnect(true);
//
// Those of the match scene are in net/local_event_manager.h.

#include "core/containers.h"
#include "core/event.h"

class MyCharacter;
struct CelebrationInfo;
struct FriendItem;
struct Guild;
struct SnowBallAreaInfoResponse;
enum class FriendState : int32_t;
enum class MailState : int32_t;
enum class ShareType : int32_t;

// The events are never destroyed. Else each source that includes this would be compiled with code for it.
#pragma clang attribute push([[clang::no_destroy]], apply_to = variable)
struct MyEventManager {
  // ---- sessions, links and requests
  static inline Event<bool> OnPlayerConnect;   // enterLobby; the player record is in place
  static inline Event<> OnLoginReplace;        // the account was logged in elsewhere
  static inline Event<> OnPlayerKickout;       // also after a logout
  static inline Event<int32_t> OnReEnterGame;  // classId of a match that the player can go back to
  static inline Event<const std::string&, int32_t, int32_t> OnConnectGame;  // ip, port, game id: a match is applied
  static inline Event<const std::string&, int32_t> OnDisconnectGame;        // ip, port: it is about to be left
  static inline Event<> OnGameKickout, OnGameDestroy;
  static inline Event<int32_t> OnRpc, OnRpcResponse;  // reqType; between the two the player's input waits
  static inline Event<int64_t> OnPing;                // milliseconds that a request to the game server has taken
  static inline Event<int64_t> OnSmoothPing;          // their mean, for the display of the delay; only scripts raise it

  // ---- into a match and out of it
  static inline Event<> OnSplashShow, BeforeGameApply, OnEnterGame, OnEnterGameFailed, OnExitAfterGameEnd;
  static inline Event<int32_t, int32_t> OnGameEndLike;  // targetPlayerId, srcPlayerId

  // ---- screens
  static inline Event<> OnWindowManagerReady, OnLobbyUIInited, OnGameUIInited;
  static inline Event<const Text&, const Text&> OnShowActionBtn;  // the button's template path, its caption
  static inline Event<> OnHideActionBtn;
  static inline Event<MyCharacter*> OnClickCharacter;

  // ---- account and profile
  static inline Event<> OnBind, OnIDVerifySuccess, OnTitleChanged, OnDecorationChanged;

  // ---- social, mail and sharing
  static inline Event<const Ref<FriendItem>&, FriendState> OnFriendAdd;  // the other player, the relation gained
  static inline Event<int32_t, FriendState> OnFriendRemove;              // playerId, the relation lost
  static inline Event<> OnMailUpdate;
  static inline Event<int64_t, MailState> OnMailStateUpdate;  // mailId, its new state
  static inline Event<> OnCommonEmotionUpdate;
  static inline Event<const Text&, ShareType, const Text&> OnShareSuccess;  // shareChannel, shareType, data
  static inline Event<const Text&> OnImageReview;                           // the image's file name

  // ---- guild
  static inline Event<const Ref<Guild>&> OnGuildUpdate;  // none when the player has left it
  static inline Event<> OnGuildInviteUpdate;

  // ---- progression
  static inline Event<> OnTaskUpdate, OnBattleRewardRecived;

  // ---- shop, chests and gifts
  static inline Event<> OnUnlockBlackMarket;
  static inline Event<bool> OnBlackMarketOpen, OnChestVoucherShow, OnChestVoucherShow_Coin;  // whether it is shown
  static inline Event<> OnPromotionGiftUpdate, OnOpenChestSuccess, OnNiuDanRewardPanelClose, OnPlayerGrowthFundUpdate;

  // ---- seasonal events
  static inline Event<const Ref<CelebrationInfo>&> OnPlayerCelebrationInfoUpdate;  // may be none
  static inline Event<const Ref<CelebrationInfo>&> OnExchangeItemSuc;
  static inline Event<> OnCelebrationSignInChanged, OnCelebrationSignInOldChanged;
  static inline Event<> OnCelebrationShareChanged, OnPlayerReturnCallbackListUpdate, OnCarnivalUpdate;
  // The error code, the throws asked for (0 on failure) and the reply (none on failure).
  static inline Event<int32_t, int32_t, const Ref<SnowBallAreaInfoResponse>&> OnSnowBallThrowBallResult;

  // ---- for scripts: nothing else raises or hears them
  static inline Event<> OnWeaponRedPointUpdate, OnWeaponManualRedPointUpdate, OnCharacterRedPointUpdate;
  static inline Event<int32_t> OnCollectionRedPointUpdate;  // id
  static inline Event<int32_t> OnDrawingComplete;           // drawingId
  static inline Event<int32_t> OnBattleTaskComplete;        // taskClassId
  static inline Event<> OnCelebrationTaskChanged;

  static void Print();  // does nothing; a script may put in its place what shows the events
};
#pragma clang attribute pop
