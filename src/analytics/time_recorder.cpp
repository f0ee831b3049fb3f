#include "analytics/time_recorder.h"

#include <algorithm>

#include "account/player.h"
#include "battle/control/me_manager.h"
#include "engine/frame_time.h"
#include "engine/register_component.h"
#include "model/game.h"
#include "net/connection_requests.h"
#include "net/my_event_manager.h"

REGISTER_COMPONENT(TimeRecorder)
REGISTER_COMPONENT(DelayRecorder)
REGISTER_COMPONENT(FrameRateRecorder)

void TimeRecorder::ReportPeriod() { DoReport(myIndex, myPeriod.counts, myPeriod.totals); }

void TimeRecorder::Enabled() {
  if (auto me = MeManager::Instance(); me && me->IsObserve) return node->SetActive(false);
  auto& game = MeManager::MainGame();
  GameId = game->Id;
  game->OnGameComplete.Add(this, [this](int32_t) { SetEnabled(false); });  // while the game server still listens
  myPeriod = myAll = Times(mySteps.size() + 1);
  myRecord = true;
  if (myInterval > 0) Run(ReportPeriods());
}

void TimeRecorder::Disabled() {
  if (!myRecord) return;
  myRecord = false;
  ReportPeriod();
  DoReport(/*index=*/0, myAll.counts, myAll.totals);  // 0 is the whole match; its periods count from 1.
}

// Counts the time in its class. Class i has the times up to mySteps[i].
void TimeRecorder::RecordTime(float seconds) {
  if (!myRecord) return;
  auto fits = std::find_if(mySteps.begin(), mySteps.end(), [&](float step) { return step >= seconds; });
  auto classIndex = static_cast<size_t>(fits - mySteps.begin());  // The last class is for what exceeds all steps.
  myPeriod.Add(classIndex, seconds);
  myAll.Add(classIndex, seconds);
}

// The match is reported period by period, and once more as a whole at its end (Disabled).
Routine TimeRecorder::ReportPeriods() {
  while (true) {
    co_await Seconds(myInterval);
    ReportPeriod();
    ++myIndex;
    myPeriod = Times(mySteps.size() + 1);
  }
}

void DelayRecorder::MyEventManager_OnPing(int64_t delay) { RecordTime(static_cast<float>(delay) / 1000); }

void DelayRecorder::Enabled() {
  TimeRecorder::Enabled();
  MyEventManager::OnPing.Add(this, &DelayRecorder::MyEventManager_OnPing);
}

void DelayRecorder::DoReport(int32_t index, const List<int32_t>& counts, const List<float>& times) {
  if (auto& me = MeManager::MainPlayer()) OperPingReport::DoOperation(me->Id, GameId, index, counts, times);
}

void FrameRateRecorder::EachFrame() { RecordTime(FrameTime::realDelta); }

void FrameRateRecorder::DoReport(int32_t index, const List<int32_t>& counts, const List<float>& times) {
  if (auto& me = MeManager::MainPlayer()) OperPlayerFrameRateReport::DoOperation(me->Id, GameId, index, counts, times);
}
