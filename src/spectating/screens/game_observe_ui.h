#pragma once
// What a spectator has on his screen in place of the stick and the buttons. It is the same for live and recorded
// matches. Only the requests differ: GameObserveUI_Live or GameObserveUI_Video, on the same node, fills the callbacks
// that send them.

#include "core/callback.h"
#include "core/containers.h"
#include "engine/world.h"
#include "ui/controls/single_request.h"

class BulletScreen;
class Button;
class InputField;
class Label;
class MyCharacter;
class Picture;
class RankSetter;
class RemoteIcon;
class ScrollGrid;
struct CharacterEntity;
struct PlayerGetRelationResponse;

class GameObserveUI : public Component {
 public:
  Callback<void()> OnLickClickImpl;  // likes the watched player
  Callback<void()> OnExitClickImpl;
  Callback<void(int32_t playerId)> OnUnLikeClickImpl;  // takes the like back
  Callback<void(int32_t voucherId, int32_t count, int32_t targetPlayerId)> DoAwardImpl;
  Callback<void(const Text& text, Callback<void()> done)> OnSend;  // sends a comment

  void Init();  // The callbacks above are filled, and the match is in place.
  void RefreshLikeBtnAndCount();
  void RefreshRewardBtn();
  bool IsSendMsgInCD() const { return mySendMsgCDSeconds > 0; }  // The viewer must wait before his next comment.

  void Created() override;
  void EachFrame() override;
  COMPONENT(GameObserveUI, Component, myExitBtn, myLikeBtn, myUnLikeBtn, myLikeCount, myFollowBtn, myUnFollowBtn,
            myRewardBtn, myRewardImage, myName, myMale, myFemale, myIcon, myRank, mySendMsgBtn, mySendMsgBtnDark,
            mySendMsgCDText, myInput, myBulletScreen, myAwardScreen, myLeftScrollGrid, myLeftItemPrefab,
            myRightScrollGrid, myRightItemPrefab, mySelectVoucherBtn, myObserveCountText, myBulletEnableBtn,
            myBulletDisableBtn, myLiveNodes, myVideoNodes)

 private:
  // ---- the watched player
  void FindWatchedCharacter();
  void FollowSomebodyLeft();
  void WatchAnotherPlayer();
  void RefreshWatchedPlayer();  // all that is told of him, and his mark in the lists
  void RefreshCurrentPlayer();
  void RefreshLikeBtn();
  void RefreshLikeCount();
  void RefreshObserveCount();
  void RefreshFollowBtn();
  void OnUnLikeClick();
  void OnFollowClick();
  void OnUnFollowClick();
  void OnExitClick();

  // ---- vouchers that viewers give the players

  // If a viewer gives several in quick succession, one banner tells of them all.
  struct AwardMsgInfo {
    int32_t VoucherId = 0, TargetPlayerId = 0, Count = 0;
    double Time = 0;  // when the last one came, as FrameTime::realNow
  };
  void OnAwardClick();
  void OnSelectVoucherClick();
  void OnSelectVoucher(int32_t collectionId);
  void OnAwardMsg(int32_t giverId, int32_t voucherId, int32_t targetPlayerId);
  void Show1AwardMsg(int32_t giverId);

  // ---- comments
  void SwitchBullets(bool on);
  void RefreshBulletRel();
  void OnSendMsgBtnClick();
  void OnBulletMsg(int32_t playerId, const Text& msg);

  // ---- the lists of all players, in watched_players.cpp
  using Row = List<Ref<CharacterEntity>>;
  void InitShowCharacters();
  void UpdatePlayerItems();
  void FillRow(const Row& characters, Node& row);
  void OnClickCharacter(const Ref<CharacterEntity>& character, bool force);
  void Game_OnCharacterDie(MyCharacter* character);

  Weak<Button> myExitBtn, myLikeBtn, myUnLikeBtn, myFollowBtn, myUnFollowBtn, myRewardBtn, mySelectVoucherBtn;
  Weak<Button> mySendMsgBtn, mySendMsgBtnDark, myBulletEnableBtn, myBulletDisableBtn;
  Weak<Label> myName, myLikeCount, mySendMsgCDText, myObserveCountText;
  Weak<Picture> myRewardImage;
  Weak<Node> myMale, myFemale, myLeftItemPrefab, myRightItemPrefab;
  Weak<RemoteIcon> myIcon;
  Weak<RankSetter> myRank;
  Weak<InputField> myInput;
  Weak<BulletScreen> myBulletScreen, myAwardScreen;
  Weak<ScrollGrid> myLeftScrollGrid, myRightScrollGrid;
  List<Weak<Node>> myLiveNodes, myVideoNodes;

  bool myBulletEnabledClient = true;  // The viewer wants to see comments.
  bool myShowCharacters = false;      // He can choose whom to watch.
  bool needReselectObserve = false;   // The watched hero may have fallen: the camera then goes to one of his side.
  List<Row> leftCharacters, rightCharacters;
  int32_t myVoucherId = 0;                                   // the kind of voucher that the button gives
  Map<int32_t, Ref<PlayerGetRelationResponse>> myRelations;  // by player: whether the viewer follows him
  Map<int32_t, AwardMsgInfo> awardDict;                      // by giver: the vouchers that no banner has told of yet
  float mySendMsgCDSeconds = 0;
  // Until the reply to such a request has come, further taps send nothing.
  SingleRequest myExitRequest, myLikeRequest, myFollowRequest, myCommentRequest;
};

class GameObserveUI_Live : public Component {
 public:
  void Init(GameObserveUI& common);
  COMPONENT(GameObserveUI_Live, Component)
};

class GameObserveUI_Video : public Component {
 public:
  void Init(GameObserveUI& common);
  void Destroyed() override;
  COMPONENT(GameObserveUI_Video, Component)

 private:
  void StopPlayback();
  Weak<GameObserveUI> myCommon;
};

// A waiting window, shown while a match is being entered or its file comes.
class MessageDialogObserve : public SceneInstance<MessageDialogObserve> {
 public:
  static void Popup();
  static void Close();
  void Init(const Text& msg);
  void EachFrame() override;
  COMPONENT(MessageDialogObserve, Component, myText)

 private:
  Weak<Label> myText;
  double myEnd = 0;  // in game time
};
