/*
 * Feeds measured times to a recorder and compares the reports that it makes for a period, for an
 * unfinished one and for the whole. The reports gather in one shared string, which a check empties
 * as it reads, so the next one sees just what came later.
 */
#include "analytics/time_recorder.h"

#include <gtest/gtest.h>

#include "battle/control/me_manager.h"
#include "core/codec.h"
#include "engine/register_component.h"
#include "engine/world.h"
#include "model/game.h"

namespace {

std::string sReports;

class WrittenDown : public TimeRecorder {
  void DoReport(int32_t index, const List<int32_t>& counts, const List<float>& times) override {
    sReports += fmt::format("{}: {} {:.2f}; ", index, fmt::join(counts, ","), fmt::join(times, ","));
  }

 public:
  COMPONENT(WrittenDown, TimeRecorder)
};
REGISTER_COMPONENT(WrittenDown)

TEST(TimeRecorder, ReportsEachPeriodAndThenTheWholeMatch) {
  auto* me = (new Node("Session"))->Add<MeManager>();
  me->SetGame(New<Game>());
  auto make = [] {
    auto* node = new Node("Recorder");
    // Kept inactive until its members are filled, so that activation already finds the interval
    // and the steps.
    node->SetActive(false);
    auto* made = node->Add<WrittenDown>();
    MembersFromJson(Json::Parse(R"({"myInterval": 10, "mySteps": [0.1, 0.5]})"), made->GetClass().Members(), made);
    node->SetActive(true);
    return made;
  };
  auto* recorder = make();
  for (float seconds : {0.1f, 0.2f, 3.f, 0.3f}) recorder->RecordTime(seconds);
  World::RunFrame(10.1);
  recorder->RecordTime(0.05f);
  // 0.1 still falls in the first step, 0.2 and 0.3 share the second with a sum of 0.50, and 3 lies
  // past the last.
  EXPECT_EQ(std::exchange(sReports, {}), "1: 1,2,1 0.10,0.50,3.00; ");
  // Switching off closes the unfinished period, then reports the sum under index 0: 0.1 + 0.05
  // gives 0.15.
  recorder->node->SetActive(false);
  EXPECT_EQ(std::exchange(sReports, {}), "2: 1,0,0 0.05,0.00,0.00; 0: 2,2,1 0.15,0.50,3.00; ");

  me->IsObserve = true;  // those who only watch measure nothing
  recorder = make();
  recorder->RecordTime(1);
  EXPECT_FALSE(recorder->node->IsActive());
  World::ShutDown();
  EXPECT_EQ(sReports, "");
}

}  // namespace
