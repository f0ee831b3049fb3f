#pragma once
// Draws something anew when a time comes: the end of a season or an offer, or the next day. All that shows or offers
// something for a time keeps one:
//
//   void DealRow::Refresh() {
//     …
//     myNextRefresh.Set(*this, deal.EndTime, [this] { Refresh(); });
//   }
//   RefreshTime myNextRefresh;

#include <functional>

#include "core/date_time.h"
#include "engine/component.h"

class RefreshTime {
 public:
  // Runs `step` once, in the second after `time` has come on the servers' clock (TimeManager::GetDateTime). A time that
  // has passed already is ignored, and a second call replaces the first. Nothing runs while `owner` is switched off:
  // what was hidden meanwhile draws itself anew in Enabled.
  void Set(Component& owner, DateTime time, std::function<void()> step);

  // The instant at which the servers' calendar turns to the next day. Daily things change then, unless they are said to
  // follow the device's calendar.
  static DateTime NextDay();

 private:
  RoutineSlot myWait;
};
