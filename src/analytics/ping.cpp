/*
 * Shows two delays in two labels, which are written by events of MyEventManager and, for one of
 * them, by the answer to DoPing.
 */
#include "analytics/ping.h"

#include "core/format.h"
#include "core/time_manager.h"
#include "engine/register_component.h"
#include "engine/ui/graphic.h"
#include "net/connection_requests.h"
#include "net/my_event_manager.h"

REGISTER_COMPONENT(Ping)

void Ping::Started() {
  MyEventManager::OnPing.Add(this, &Ping::MyEventManager_OnPing);
  MyEventManager::OnSmoothPing.Add(this, &Ping::MyEventManager_OnSmoothPing);
  DoPing();
}

void Ping::DoPing() {
  auto answered = [this, sent = TimeManager::GetTime()](auto&, int32_t errCode) {
    // A failed request leaves the label as it was. Sent at 1000 and answered at 1045, it shows 45.
    if (errCode == 0) MyEventManager_OnPing(TimeManager::GetTime() - sent);
  };
  OperPing::DoOperation({this, answered});
}

void Ping::MyEventManager_OnPing(int64_t delay) { myPingText->text = ToText(delay); }
void Ping::MyEventManager_OnSmoothPing(int64_t delay) { mySmoothPingText->text = ToText(delay); }
