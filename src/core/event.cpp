#include "core/event.h"

#include <algorithm>

EventListeners::List& EventListeners::ListToChange() const {
  if (!myList)
    myList = std::make_shared<List>();
  else if (myList.use_count() > 1)
    myList = std::make_shared<List>(*myList);
  // Before it grows: an event that is seldom raised would keep all who ever listened.
  if (myList->size() == myList->capacity()) std::erase_if(*myList, [](auto& listener) { return listener.IsDead(); });
  return *myList;
}

void EventListeners::RemoveAll(const void* owner) {
  if (myList) std::erase_if(ListToChange(), [&](auto& listener) { return listener.owner == owner; });
}

void EventListeners::RemoveListener(const void* owner, const Operation& operation) {
  if (!myList) return;
  auto is = [&](auto& listener) { return listener.owner == owner && listener.operation == operation; };
  auto& list = ListToChange();
  if (auto found = std::find_if(list.rbegin(), list.rend(), is); found != list.rend()) list.erase(found.base() - 1);
}

const EventListeners::Listener* EventListeners::Walk::Next() {
  for (; myNext < myList->size(); myDead = true)
    if (auto& listener = (*myList)[myNext++]; !listener.IsDead()) return &listener;
  return nullptr;
}

EventListeners::Walk::~Walk() {
  myList.reset();
  if (myDead && myEvent.myList) std::erase_if(myEvent.ListToChange(), [](auto& listener) { return listener.IsDead(); });
}
