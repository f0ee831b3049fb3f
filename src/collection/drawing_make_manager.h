#pragma once
// Tells when the drawings that the player is making in the institute are ready:
//
//   DrawingMakeManager::Instance()->OnDrawingReady.Add(this, &DrawingReadyMark::Refresh);

#include "core/containers.h"
#include "engine/world.h"
#include "ui/player_ui_base.h"

struct DrawingInfo;
struct Player;

// It goes by the servers' clock, which runs on while the app sleeps.
class DrawingMakeManager : public SceneInstance<DrawingMakeManager, PlayerUIBase> {
 public:
  MulAction<int32_t> OnDrawingReady;     // The drawing with this id has become ready.
  MulAction<int32_t> OnDrawingReadyEnd;  // The player has taken what a ready one has made.
  MulAction<> OnDrawingReadyReset;       // Another record of the player has come, and the list begins anew.
  List<int32_t> myReadyList;             // ids in the order in which they became ready; only to be read

  bool IsDrawingReady(int32_t drawingId) const { return myReadyList.contains(drawingId); }
  // Seconds until it is ready, below 0 for one that has been ready for a while. 0 when the player isn't making it.
  static float CalcRemainTime(const DrawingInfo& info);
  static float CalcRemainTime(int32_t drawingId);

  void Created() override;
  COMPONENT(DrawingMakeManager, PlayerUIBase)

 private:
  void HandlePlayerUpdate() override;
  void MainPlayer_OnAddDrawingTime(Player& player, int32_t id);
  void MainPlayer_OnRemoveDrawingTime(Player& player, int32_t id);
  Routine WaitFor(int32_t id);
  Map<int32_t, RoutineSlot> myCoroDict;  // by drawing: what waits until it is ready
};
