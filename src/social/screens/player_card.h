#pragma once

#include "core/event.h"
#include "social/screens/player_row.h"

struct PlayerGetRelationResponse;

// A player's card, with all that can be done about him.
class PlayerInfoPanel : public PlayerRow {
 public:
  using PanelCallback = Callback<void(PlayerInfoPanel&)>;
  MulAction<int32_t, bool> OnFollowStatusChanged;  // Its listeners are dropped when the card closes.

  // Asks the server how the two players stand to each other, then opens the card and calls `then`.
  static void Open(int32_t playerId, PanelCallback then = {});
  static void Open(const Ref<PlayerBriefInfo>& info, PanelCallback then = {});

  void Fill(const Ref<PlayerBriefInfo>& playerInfo, const PlayerGetRelationResponse& relation);
  // These replace what the card shows by what the player was seen with in a match.
  void OverrideName(const Text& name);
  void OverrideIcon(const Text& icon);
  void OverrideRank(int32_t rank, int32_t score, int32_t season) { ShowRank(rank, score, season); }

  void Created() override;
  void Disabled() override;
  COMPONENT(PlayerInfoPanel, PlayerRow, myId, myLikedCount, myCounts, myGuildMark, myFollowMark, myFansMark,
            myFollowBtn, myRemoveFollowBtn, myDetailBtn, myLikeBtn, myUnLikeBtn, myShieldBtn, myUnShieldBtn, myGiveBtn,
            myGiveDisableBtn, myChallengeBtn, myAccusationBtn, myGuildInviteBtn, myShieldMark, myLikedMark)

 private:
  void RefreshBtns();
  void SetFollowed(bool followed);
  void SetBlocked(bool blocked);
  void SetLiked(bool liked);
  void FollowBtnClickHandler();
  void RemoveFollowBtnClickhandler();
  void GetDetailBtnClickHandler();
  void OnLikeBtnClick();
  void OnUnLikeBtnClick();
  void OnShieldeBtnClick();
  void OnUnShieldBtnClick();
  void OnChallengeClick();
  void OnGuildInviteClick();

  Weak<Label> myId, myLikedCount;
  Weak<Node> myCounts, myGuildMark, myFollowMark, myFansMark, myShieldMark;
  Weak<Node> myLikedMark;  // on the like button, once the player has used it today
  Weak<Button> myFollowBtn, myRemoveFollowBtn, myDetailBtn, myLikeBtn, myUnLikeBtn, myShieldBtn, myUnShieldBtn,
      myGiveBtn, myGiveDisableBtn, myChallengeBtn, myAccusationBtn, myGuildInviteBtn;
  bool isShield = false, isFollow = false, isFans = false, myCanGive = true;
};
