#pragma once
// How a running action meets a new one on the same object.

#include "model/action_type.h"

ENUM(ActionBehaviour,
     Immediate,  // the running one ends
     Paral,      // both run: the rule where the tables say nothing
     Discard,    // the running one refuses the new one; when that comes from the server all the same, it ends
     Merge,      // as Immediate
     Pause)      // the running one waits until the new one has ended

struct StateMutexManager {
  static void Init();
  static ActionBehaviour GetBehaviour(MyActionType curType, MyActionType targetType);
  static ActionBehaviour GetBehaviour(MySubActionType curType, MySubActionType targetType);
};
