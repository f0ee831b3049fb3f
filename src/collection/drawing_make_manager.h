#pragma once
#include "core/containers.h"
#include "engine/world.h"
#include "ui/player_ui_base.h"

struct DrawingInfo;
struct Player;

// Tells when the blueprints that the player makes are ready. It goes by the servers' clock, which runs on while the
// app sleeps.
class DrawingMakeManager : public SceneInstance<DrawingMakeManager, PlayerUIBase> {
 public:
  MulAction<int32_t> OnDrawingReady, OnDrawingReadyEnd;
  MulAction<> OnDrawingReadyReset;
  List<int32_t> myReadyList;  // in the order in which they became ready; for reading

  bool IsDrawingReady(int32_t drawingId) const { return myReadyList.contains(drawingId); }
  static float CalcRemainTime(const DrawingInfo& info);  // seconds, below 0 once it is over; 0 when it isn't being made
  static float CalcRemainTime(int32_t drawingId);

  void Created() override;
  COMPONENT(DrawingMakeManager, PlayerUIBase)

 private:
  void HandlePlayerUpdate() override;
  void MainPlayer_OnAddDrawingTime(Player& player, int32_t id);
  void MainPlayer_OnRemoveDrawingTime(Player& player, int32_t id);
  Routine WaitFor(int32_t id);
  Map<int32_t, RoutineSlot> myCoroDict;
};
