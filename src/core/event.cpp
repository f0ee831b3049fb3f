#include "core/event.h"

#include <algorithm>

EventListeners::List& EventListeners::ListToChange() const {
  if (!myList)
    myList = std::make_shared<List>();
  else if (myList.use_count() > 1)  // A call walks over it, and keeps the old one.
    myList = std::make_shared<List>(*myList);
  // Dead listeners are dropped at the end of a call. An event that is never raised would keep them, so they also go
  // before the list needs more memory.
  if (myList->size() == myList->capacity()) std::erase_if(*myList, [](auto& listener) { return listener.IsDead(); });
  return *myList;
}

void EventListeners::RemoveAll(const void* owner) {
  if (myList) std::erase_if(ListToChange(), [&](auto& listener) { return listener.owner == owner; });
}

void EventListeners::RemoveListener(const void* owner, const Operation& operation) {
  if (!myList) return;
  auto& list = ListToChange();
  auto isWanted = [&](auto& listener) { return listener.owner == owner && listener.operation == operation; };
  auto last = std::find_if(list.rbegin(), list.rend(), isWanted);
  if (last != list.rend()) list.erase(last.base() - 1);  // base() is the item behind it
}

const EventListeners::Listener* EventListeners::Walk::Next() {
  while (myNext < myList->size()) {
    const Listener& listener = (*myList)[myNext];
    ++myNext;
    if (!listener.IsDead()) return &listener;
    myFoundDead = true;  // The destructor drops it from the list.
  }
  return nullptr;
}

// Drops the listeners that were found dead. One of them may have destroyed the event, so this touches only the list. A
// call within another one leaves it alone: the outer call counts its way through the list.
EventListeners::Walk::~Walk() {
  if (myFoundDead && myIsOutermost) std::erase_if(*myList, [](auto& listener) { return listener.IsDead(); });
}
