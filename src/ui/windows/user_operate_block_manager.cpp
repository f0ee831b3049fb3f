#include "ui/windows/user_operate_block_manager.h"

#include "engine/register_component.h"
#include "net/connect_manager.h"
#include "net/my_event_manager.h"

REGISTER_COMPONENT(UserOperateBlockManager)
REGISTER_COMPONENT(UserOperateBlocker)
REGISTER_COMPONENT(WaitingDots)

void UserOperateBlockManager::Created() {
  SetInstance();
  MyEventManager::OnRpc.Add(this, [this](int32_t) {
    AddBlock();
    // Adding it again only moves this listener to the end, and so behind that of the SingleRequest which has sent the
    // request. RemoveBlock clicks what was tapped meanwhile, and that button may ask by the same SingleRequest.
    MyEventManager::OnRpcResponse.Add(this, [this](int32_t) { RemoveBlock(); });
  });
  auto& links = *ConnectManager::Instance();
  for (auto* event : {&links.OnLinkAAA, &links.OnLinkPlayer, &links.OnLinkGame})
    event->Add(this, &UserOperateBlockManager::HandleOnLinkAttempt);
  for (auto* event : {&links.OnAAALinked, &links.OnPlayerLinked, &links.OnGameLinked, &links.OnAAALinkFailed,
                      &links.OnPlayerLinkFailed, &links.OnGameLinkFailed})
    event->Add(this, &UserOperateBlockManager::RemoveBlock);
  links.OnGameLinkDropped.Add(this, [this](bool hadStood) {
    if (!hadStood) RemoveBlock();  // When a link stands, the reason for its attempt has gone already.
  });
}

// All attempts to make a link are one reason together, from the first one until there is a link or the last one has
// failed. `count` is how many attempts there were before this one.
void UserOperateBlockManager::HandleOnLinkAttempt(int32_t count) {
  if (count < 1) AddBlock();
}

void UserOperateBlockManager::AddBlock() {
  ++myBlockCount;
  if (myBlockCount == 1) OnBlockerStart();
}
void UserOperateBlockManager::RemoveBlock() {
  if (myBlockCount == 0) return;  // The reason is older than this manager, or ResetBlock has dropped it.
  --myBlockCount;
  if (myBlockCount == 0) OnBlockerEnd();
}
void UserOperateBlockManager::ResetBlock() {
  myBlockCount = 0;
  OnBlockerEnd();
}

// ---- the blocker

void UserOperateBlocker::Enabled() { Run(myTimer, Begin()); }

void UserOperateBlocker::Disabled() {
  if (auto manager = UserOperateBlockManager::Instance()) {
    manager->OnBlockerStart.RemoveAll(this);
    manager->OnBlockerEnd.RemoveAll(this);
  }
}

Routine UserOperateBlocker::Begin() {
  co_await NextFrame();  // The manager may be made in the same frame.
  auto manager = UserOperateBlockManager::Instance();
  if (!manager) co_return HandleBlockerEnd();
  manager->OnBlockerStart.Add(this, &UserOperateBlocker::HandleBlockerStart);
  manager->OnBlockerEnd.Add(this, &UserOperateBlocker::HandleBlockerEnd);
  if (manager->Block())
    HandleBlockerStart();
  else
    HandleBlockerEnd();
}

void UserOperateBlocker::HandleBlockerStart() {
  myBlocker->SetActive(true);
  Run(myTimer, UnblockAfterOverTime());
}

void UserOperateBlocker::HandleBlockerEnd() {
  myTimer.Stop();
  myBlocker->SetActive(false);
}

Routine UserOperateBlocker::UnblockAfterOverTime() {
  co_await Seconds(myOverTime);
  LogUtils::LogToServer("UserOperateBlocker overTime");
  UserOperateBlockManager::Instance()->ResetBlock();
}

// ---- the dots

void WaitingDots::Enabled() {
  if (!myYields) ++ourTurningCount;
}
void WaitingDots::Disabled() {
  if (!myYields) --ourTurningCount;
}
// Dots that yield are hidden by a scale of 0. If their node were switched off, this would no longer be called.
void WaitingDots::EachFrame() {
  if (myYields) node->SetLocalScale(ourTurningCount > 0 ? Vector3() : Vector3{1, 1, 1});
}
