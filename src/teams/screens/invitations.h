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
struct Sprite;
struct Team;
struct TeamPlayerInfo;

// After a join: the team's window in place of all others. May be none.
Ptr<TeamPanel> ShowJoinedTeam();
// A line in the chat of his guild, by which the others can join.
void AnnounceToGuild(const Team& team);

// Another player asks him into a team.
class InvitePanel : public Component {
 public:
  void Fill(int32_t gameClassId, GameListType gameType, const TeamPlayerInfo& playerInfo, int32_t teamID,
            int32_t faction);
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
  int32_t myTeamID = 0, myFaction = -1;
};

// On the row of a player. Once he is invited it counts down, also over a restart.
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

// Asks the player when another member wants his seat.
class MiniDialogManager : public SceneInstance<MiniDialogManager> {
 public:
  static constexpr std::string_view ASKED_TEAM_SIT_TEXT = "asked_team_sit";
  void Created() override;
  void Started() override;
  COMPONENT(MiniDialogManager, Component)

 private:
  void HandleOnAskTeamSit(int32_t playerId);
};
