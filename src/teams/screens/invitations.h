#pragma once
// The ways by which players come together in a team.

#include "account/records.h"
#include "engine/world.h"

class Button;
class Label;
class Picture;
class PlayerIcon;
class RankSetter;
class RankStar;
class TeamPanel;
struct PlayerInviteJoinTeamMsg;
struct Sprite;
struct Team;
struct TeamPlayerInfo;

// For a player who watches a match or reads a result: takes him to the lobby, which opens the window of his team.
void ShowTeamInLobby();
// The player has joined a team: closes all windows and opens that of the team. Null if it isn't open yet, as when the
// player comes from a match and the lobby has to load first.
Ptr<TeamPanel> ShowJoinedTeam();
// Runs `join`, which takes the player into the team with this id. If that ends his own team, in which others wait, or
// costs him his seat in his guild's match, he is asked first. `inviterId` is 0 when he comes by himself.
void ConfirmTeamChange(int32_t teamId, int32_t inviterId, Callback<void()> join);
// Writes a line in the chat of the player's guild. By a tap on it the other members join the team.
void AnnounceToGuild(const Team& team);

// Another player asks this one into his team. The player reads it at once if he can, or else within a minute.
void ReceiveInvitation(const PlayerInviteJoinTeamMsg& msg);

// The window of an invitation.
class InvitePanel : public Component {
 public:
  void Fill(int32_t gameClassId, GameListType gameType, const TeamPlayerInfo& playerInfo, int32_t teamID,
            int32_t faction);
  int32_t InviterId() const { return myInviterId; }
  void Created() override;
  COMPONENT(InvitePanel, Component, myAcceptBtn, myRejectBtn, mySexIcon, myFemaleIcon, myMaleIcon, myNameText,
            myGameText, myGameType, myIcon, myRank, myRankStar)

 private:
  void AcceptBtnClickHandler();
  void RejectBtnClickHandler();
  Weak<Button> myAcceptBtn, myRejectBtn;
  Weak<Picture> mySexIcon;
  Ref<Sprite> myFemaleIcon, myMaleIcon;
  Weak<Label> myNameText, myGameText, myGameType;
  Weak<PlayerIcon> myIcon;
  Weak<RankSetter> myRank;
  Weak<RankStar> myRankStar;
  int32_t myTeamID = 0, myFaction = -1, myInviterId = 0;
};

// The button "Invite" on a player's row. After an invitation it counts down until the next one is allowed. The time is
// stored, so it also goes on after a restart.
class InviteBtn : public Component {
 public:
  void Init(int32_t playerId, const Ref<PlayerBriefStatus>& status);
  void RefreshButtonState();
  void Created() override;
  void Enabled() override;
  COMPONENT(InviteBtn, Component, myInviteBtn, myHasInviteObj, myInviteTime)

 private:
  void InviteBtnClickHandler();
  Weak<Button> myInviteBtn;
  Weak<Node> myHasInviteObj;
  int32_t myInviteTime = 15;  // seconds
  int32_t myPlayerId = 0;
  Ref<PlayerBriefStatus> myStatus;
};

// When another member of the team wants the player's seat, asks him whether he gives it up. The question goes when one
// of the two leaves his seat.
class MiniDialogManager : public SceneInstance<MiniDialogManager> {
 public:
  static constexpr std::string_view ASKED_TEAM_SIT_TEXT = "asked_team_sit";
  void Created() override;
  void Started() override;
  COMPONENT(MiniDialogManager, Component)

 private:
  void HandleOnAskTeamSit(int32_t playerId);
  void WithdrawIfMoved();
  int32_t myAskerId = 0;  // of the open question; 0 for none
  Text mySeats;           // where the asker and the player sat then
};
