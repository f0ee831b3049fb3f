#pragma once
#include "core/containers.h"
#include "engine/world.h"

struct TeamPlayerInfo;

// The lobby's news of the player's team, MeManager::MainTeam(), each told after the team has changed.
class TeamManager : public SceneInstance<TeamManager> {
 public:
  Event<> OnTeamCreate, OnTransfer;                                // the session has another team
  Event<const Ref<TeamPlayerInfo>&, int32_t, int32_t> OnTeamJoin;  // faction, seat
  Event<int32_t> OnTeamLeave;                                      // another player's id
  Event<int32_t, int32_t> OnTeamSit;                               // playerId, seat
  Event<int32_t, int32_t> OnTeamSwitch;                            // playerId, targetPlayerId
  Event<int32_t> OnAskTeamSit;                                     // who asks for the player's seat
  Event<> OnBeforeKicked, OnKicked;                                // the first while he still has the team
  Event<bool, int32_t, int32_t> OnReadyChanged;                    // of all at once, or faction and seat
  Event<const Text&, bool> OnDismissed;                            // the reason's key; whether screens close at once
  Event<int32_t, bool> OnRowComplete;                              // faction
  Event<bool> OnAudienceFactionChange;                             // whether there is an audience now

  Node* PopupTeamPanel();  // the window that fits the team; none when none opens at once
  void HandleQRCode(std::string_view content);
  void JoinTeamSuccess();

  void Created() override;
  COMPONENT(TeamManager, Component, myClassIdList, myTeamPanelNameList)

 private:
  List<int32_t> myClassIdList;  // games with a window of their own
  List<Text> myTeamPanelNameList;
};
