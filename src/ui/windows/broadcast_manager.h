#pragma once
#include "core/containers.h"
#include "core/event.h"

// Short notices from anywhere to the panels that are on the screen. Without one they are lost.
struct BroadcastManager {
  static inline MulAction<const Text&> OnGameMsg;          // about the match
  static inline MulAction<const Text&, bool> OnSystemMsg;  // with true, the panel shows it without its usual delay

  static void GameMsg(const Text& msg);
  static void SystemMsg(const Text& msg);
  static void SystemMsgImmediately(const Text& msg);
};
