#pragma once
#include "core/event.h"
#include "engine/world.h"

// Counts the reasons for which the player has to wait for a server: requests on their way, links that are being made,
// and what others add by AddBlock.
class UserOperateBlockManager : public SceneInstance<UserOperateBlockManager> {
 public:
  Event<> OnBlockerStart, OnBlockerEnd;  // The first reason has come. The last one has gone.
  void AddBlock();
  void RemoveBlock();
  void ResetBlock();
  bool Block() const { return myBlockCount > 0; }

  void Created() override;
  COMPONENT(UserOperateBlockManager, Component)

 private:
  void HandleOnLinkAttempt(int32_t count);
  int32_t myBlockCount = 0;
};

// Keeps touches from a screen while there is a reason to, but never for longer than `myOverTime`. The node that it
// shows meanwhile is a TouchCover.
class UserOperateBlocker : public Component {
 public:
  float myOverTime = 5;  // seconds
  void Enabled() override;
  void Disabled() override;
  COMPONENT(UserOperateBlocker, Component, myOverTime, myBlocker)

 private:
  Routine Begin();
  Routine UnblockAfterOverTime();
  void HandleBlockerStart();
  void HandleBlockerEnd();
  Weak<Node> myBlocker;
  RoutineSlot myTimer;
};

// The dots that turn while the player waits. Those that yield are hidden while others turn: a dialog that tells what is
// waited for has its own.
class WaitingDots : public Component {
 public:
  void Enabled() override;
  void Disabled() override;
  void EachFrame() override;
  COMPONENT(WaitingDots, Component, myYields)

 private:
  bool myYields = false;
  static inline int ourTurningCount = 0;  // without those that yield
};
