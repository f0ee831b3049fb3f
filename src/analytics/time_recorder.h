#pragma once
// Collects times that are measured during a match, and reports them to the servers. They are sorted into classes by
// their length. The match is cut into periods, which are reported with their number from 1 on; at its end follow the
// sums of the whole match, as number 0.

#include "engine/node.h"

class TimeRecorder : public Component {
 public:
  void Enabled() override;  // Hides its node if the player only watches the match: nothing is recorded then.
  void Disabled() override;
  void RecordTime(float seconds);
  COMPONENT(TimeRecorder, Component, myInterval, mySteps)

 protected:
  virtual void DoReport(int32_t, const List<int32_t>&, const List<float>&) {}  // number, counts, summed times
  int32_t GameId = 0;

 private:
  struct Times {
    List<int32_t> counts;
    List<float> totals;
    explicit Times(size_t classes = 0) {
      counts.resize(classes);
      totals.resize(classes);
    }
    void Add(size_t classIndex, float seconds) {
      ++counts[classIndex];
      totals[classIndex] += seconds;
    }
  };
  void ReportPeriod();
  Routine ReportPeriods();

  float myInterval = 0;  // length of a period in seconds
  List<float> mySteps;   // the longest time of each class; the last class, without an entry, has all longer ones
  Times myPeriod, myAll;
  int32_t myIndex = 1;
  bool myRecord = false;
};

// How long the game server takes to answer.
class DelayRecorder : public TimeRecorder {
 public:
  void Enabled() override;
  COMPONENT(DelayRecorder, TimeRecorder)

 protected:
  void DoReport(int32_t index, const List<int32_t>& counts, const List<float>& times) override;

 private:
  void MyEventManager_OnPing(int64_t delay);
};

// How long the frames take.
class FrameRateRecorder : public TimeRecorder {
 public:
  void EachFrame() override;
  COMPONENT(FrameRateRecorder, TimeRecorder)

 protected:
  void DoReport(int32_t index, const List<int32_t>& counts, const List<float>& times) override;
};
