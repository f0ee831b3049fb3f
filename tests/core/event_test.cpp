/*
 * Checks how events and callbacks treat listeners whose owners die, and lists that change during a
 * call. Listeners append to a shared string, so its content shows both who was called and in what
 * order. A listener is tied to an Object, and once that is destroyed the entry is passed over
 * instead of called.
 */
#include "core/event.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// Writes its name and the value into the test's string, which it doesn't own and which must
// outlive it.
struct Panel : Object {
  std::string* heard;
  char name;
  Panel(std::string* heard, char name) : heard(heard), name(name) {}
  void OnValue(int value) { *heard += name + std::to_string(value) + ' '; }
  void OnFail(int) { throw AccessError("broken"); }
};

// Adding a's method again moves it behind b instead of calling it twice. AddWithoutReplacing keeps
// the earlier entry, so b is heard twice for the value 2.
TEST(Event, CallsInOrderAndHoldsAListenerOnce) {
  std::string heard;
  Panel a(&heard, 'a'), b(&heard, 'b');
  Event<int> event;
  event.Add(&a, &Panel::OnValue);
  event.Add(&b, &Panel::OnValue);
  event.Add(&a, &Panel::OnValue);
  event(1);
  EXPECT_EQ(heard, "b1 a1 ");
  event.AddWithoutReplacing(&b, &Panel::OnValue);
  event.Remove(&a, &Panel::OnValue);
  event(2);
  EXPECT_EQ(heard, "b1 a1 b2 b2 ");
}

// In the first call the method added for a is too late and b is already gone, so nothing is heard.
// The second call reaches a, though the lambda replaces that entry meanwhile. The final count of 2
// is the lambda and a's method, without b.
TEST(Event, ChangesMadeByAListenerCountFromTheNextCall) {
  std::string heard;
  Panel a(&heard, 'a');
  auto b = std::make_unique<Panel>(&heard, 'b');
  Event<int> event;
  event.Add(&a, [&](int) {
    event.Add(&a, &Panel::OnValue);
    b.reset();  // is skipped though the snapshot still holds it
  });
  event.Add(b.get(), &Panel::OnValue);
  event(1);
  EXPECT_EQ(heard, "");
  event(2);
  EXPECT_EQ(heard, "a2 ");
  EXPECT_EQ(event.Count(), 2u);
}

// The first listener destroys the event, yet a's method still hears 1. The running call therefore
// can't depend on the event object to keep its list alive.
TEST(Event, AListenerMayDestroyIt) {
  std::string heard;
  Panel a(&heard, 'a');
  auto gone = std::make_unique<Panel>(&heard, 'g');
  auto event = std::make_unique<Event<int>>();
  event->Add(&a, [&](int) { event.reset(); });
  event->Add(gone.get(), &Panel::OnValue);
  event->Add(&a, &Panel::OnValue);
  gone.reset();
  (*event)(1);
  EXPECT_EQ(heard, "a1 ");
}

// The dead listener stands first on purpose. If the inner call dropped it from the list that the
// outer call is walking, b would move from index 2 to 1 and the outer call would miss it.
TEST(Event, ACallWithinACallMakesTheOuterOneSkipNobody) {
  std::string heard;
  Panel a(&heard, 'a'), b(&heard, 'b');
  auto gone = std::make_unique<Panel>(&heard, 'g');
  Event<int> event;
  event.Add(gone.get(), &Panel::OnValue);
  event.Add(&a, [&](int value) {
    if (value == 1)
      event(2);
    else
      event.Add(&a, &Panel::OnValue);  // The event gets a new list, and only the two calls hold the old one.
  });
  event.Add(&b, &Panel::OnValue);
  gone.reset();
  event(1);
  EXPECT_EQ(heard, "b2 b1 ");
}

// An exception in a plain event reaches the caller and the later listeners aren't called, so 1 is
// never heard. MulAction goes on to the next one, which hears 2.
TEST(Event, OnlyMulActionGoesOnAfterAFailure) {
  std::string heard;
  Panel a(&heard, 'a');
  Event<int> plain;
  MulAction<int> guarded;
  plain.Add(&a, &Panel::OnFail);
  plain.Add(&a, &Panel::OnValue);
  guarded.Add(&a, &Panel::OnFail);
  guarded.Add(&a, &Panel::OnValue);
  EXPECT_THROW(plain(1), AccessError);
  guarded(2);
  EXPECT_EQ(heard, "a2 ");
}

TEST(Callback, EndsWithItsOwnerOrWithWhatARowShows) {
  struct Panel : Object {
    int sum = 0;
    void Add(int value) { sum += value; }
    void Count() { ++sum; }
  };
  auto panel = std::make_unique<Panel>();
  CallbackOwner shown;
  int late = 0;
  // Callbacks may ignore the argument, as Count does. The braces are evaluated from left to right,
  // so the second NewOwner ends the callback made with the first, and 1000 is never added.
  std::vector<Callback<void(int)>> waiting{{panel.get(), &Panel::Add},
                                           {panel.get(), &Panel::Count},
                                           {panel.get(), [&](int value) { late += value; }},
                                           {shown.NewOwner(), [&] { late += 1000; }},
                                           {shown.NewOwner(), [&] { late += 100; }}};
  for (auto& call : waiting) call(5);
  // The sum is 5 from Add and 1 from Count; late is 5 from the lambda and 100 from the newest
  // owner.
  EXPECT_EQ(std::pair(panel->sum, late), std::pair(6, 105));
  // Once the panel is destroyed and the callbacks are dropped, calling them all again must do
  // nothing.
  panel.reset();
  shown.DropCallbacks();
  for (auto& call : waiting) call(5);
  EXPECT_EQ(late, 105);
}

}  // namespace
