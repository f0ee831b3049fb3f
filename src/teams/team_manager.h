#pragma once
#include "core/callback.h"
#include "core/containers.h"
#include "engine/world.h"

struct TeamPlayerInfo;

// Tells the lobby's windows what happens to the player's team, MeManager::MainTeam(). Each event is raised after the
// team has changed, except OnBeforeKicked.
class TeamManager : public SceneInstance<TeamManager> {
 public:
  Event<> OnTeamCreate;  // The player has a team, or after a lost link the server has sent it anew.
  Event<> OnTransfer;    // The team has changed as a whole: it plays another game.
  Event<const Ref<TeamPlayerInfo>&, int32_t, int32_t> OnTeamJoin;  // a new member, his faction and seat
  Event<int32_t> OnTeamLeave;                                      // id of another member who has left
  Event<int32_t, int32_t> OnTeamSit;                               // a member's id, and his new seat
  Event<int32_t, int32_t> OnTeamSwitch;                            // ids of two members who have changed seats
  Event<int32_t> OnAskTeamSit;                                     // id of the member who wants the player's seat
  Event<> OnBeforeKicked;  // The player is about to lose his team, by leaving it as well: it is still there.
  Event<> OnKicked;        // The player no longer has a team.
  Event<bool, int32_t, int32_t>
      OnReadyChanged;                    // True: several members at once. False: the one of this faction and seat.
  Event<const Text&, bool> OnDismissed;  // key of the reason; whether the team's window closes at once
  Event<int32_t, bool> OnRowComplete;    // a side's faction, and whether it is ready to start
  Event<bool> OnAudienceFactionChange;   // whether the team has seats for an audience now

  Node* PopupTeamPanel();  // Opens the window that fits the team. Null if it has none, or if that opens later.
  // The same for a team that the server has sent. After a lost link that is the same one again: its window is then as
  // the player has left it, open or closed.
  void PopupNewTeamPanel();
  // For a player who leaves his team and closes its window. If the request is lost with the link, he is still a member:
  // the window then opens again with the team that the server sends.
  void LeaveTeam();
  // Asks the player something that only makes sense while his team is as it is now. The question goes when he loses the
  // team, or when another member leaves it.
  static void Ask(Callback<void()> yes, std::string_view question);
  void HandleQRCode(std::string_view content);
  void JoinTeamSuccess();

  void Created() override;
  COMPONENT(TeamManager, Component, myClassIdList, myTeamPanelNameList)

 private:
  void Ended();
  Callback<void()> myCloseQuestion;  // closes the question of Ask, if it is still open
  int32_t myShownTeamId = 0;         // the player's team, if this lobby has opened its window; 0 for none
  List<int32_t> myClassIdList;       // class ids of games whose teams have a window of their own
  List<Text> myTeamPanelNameList;    // the names of those windows, in the same order
};
