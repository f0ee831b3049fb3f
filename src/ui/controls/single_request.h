#pragma once

#include <functional>

#include "core/event.h"
#include "engine/ui/buttons.h"

// Keeps a second press from asking again while the first request is on its way.
class SingleRequest : public Object {
 public:
  bool IsBusy() const { return myReqType != 0; }
  void Run(const std::function<void()>& request, Weak<Button> button = {});  // unless it is busy, as the button then is

 private:
  int32_t myReqType = 0;
  Weak<Button> myButton;
};
