#pragma once

#include <functional>

#include "core/event.h"
#include "engine/ui/buttons.h"

// Keeps a second press from asking again while the first request is on its way.
class SingleRequest : public Object {
 public:
  bool IsBusy() const { return myReqType != 0; }
  // Calls `request`, which sends one, and switches the button off until the reply. Does nothing while busy.
  void Run(const std::function<void()>& request, Weak<Button> button = {});

 private:
  int32_t myReqType = 0;  // the code of the request that is on its way; 0 for none
  Weak<Button> myButton;
};
