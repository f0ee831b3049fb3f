#include "ui/controls/single_request.h"

#include "net/game_rpc_events.h"
#include "net/my_event_manager.h"

// Each request is announced when it leaves and when it has its outcome, whatever that is.
void SingleRequest::Run(const std::function<void()>& request, Weak<Button> button) {
  if (IsBusy()) return;  // The last request has no reply yet.
  Object whileAsking;    // lives until the end of this call, so only what `request` itself sends is noted
  auto answered = [this](int32_t reqType) {
    if (reqType != myReqType) return;
    myReqType = 0;
    if (myButton) myButton->interactable = true;
  };
  for (auto* leaves : {&MyEventManager::OnRpc, &GameRpcEvents::OnSent})
    leaves->Add(&whileAsking, [this](int32_t reqType) { myReqType = reqType; });
  // These replace the listeners of the last call.
  for (auto* hasOutcome : {&MyEventManager::OnRpcResponse, &GameRpcEvents::OnAnswered}) hasOutcome->Add(this, answered);
  request();
  if (!IsBusy()) return;  // `request` has sent nothing, or has its reply already.
  myButton = std::move(button);
  if (myButton) myButton->interactable = false;
}
