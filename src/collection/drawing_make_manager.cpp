#include "collection/drawing_make_manager.h"

#include "account/me.h"
#include "collection/drawing_manager.h"

REGISTER_COMPONENT(DrawingMakeManager)

void DrawingMakeManager::Created() { SetInstance(); }

float DrawingMakeManager::CalcRemainTime(const DrawingInfo& info) {
  auto& me = MeManager::MainPlayer();
  auto* start = me ? me->DrawingTimeDict.Find(info.Id) : nullptr;
  return start ? info.Time - TimeManager::CalcTimeElapsed(*start) : 0;
}

float DrawingMakeManager::CalcRemainTime(int32_t drawingId) {
  return CalcRemainTime(*DrawingManager::GetDrawingInfo(drawingId));
}

// A new record of the player has come: after a login, or when the link is back. All waiting begins anew.
void DrawingMakeManager::HandlePlayerUpdate() {
  StopRoutines();
  myCoroDict.clear();
  myReadyList.clear();
  OnDrawingReadyReset();
  auto& me = Me();
  me.OnAddDrawingTime.Add(this, &DrawingMakeManager::MainPlayer_OnAddDrawingTime);
  me.OnRemoveDrawingTime.Add(this, &DrawingMakeManager::MainPlayer_OnRemoveDrawingTime);
  for (auto& [id, start] : me.DrawingTimeDict) MainPlayer_OnAddDrawingTime(me, id);
}

void DrawingMakeManager::MainPlayer_OnAddDrawingTime(Player&, int32_t id) { Run(myCoroDict[id], WaitFor(id)); }

void DrawingMakeManager::MainPlayer_OnRemoveDrawingTime(Player&, int32_t id) {
  if (myReadyList.Remove(id)) OnDrawingReadyEnd(id);
  myCoroDict.Get(id).Stop();
  myCoroDict.erase(id);
}

Routine DrawingMakeManager::WaitFor(int32_t id) {
  co_await NextFrame();  // Listeners are told outside of the call that has begun this.
  while (CalcRemainTime(id) > 0) co_await NextFrame();
  myCoroDict.erase(id);
  myReadyList.push_back(id);
  OnDrawingReady(id);
}
