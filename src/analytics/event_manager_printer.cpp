// Has the listeners of the client's events printed by the script that knows how. For developers.

#include "engine/component.h"
#include "engine/register_component.h"
#include "net/my_event_manager.h"

class EventManagerPrinter : public Component {
 public:
  void Created() override;
  COMPONENT(EventManagerPrinter, Component)
};

REGISTER_COMPONENT(EventManagerPrinter)

void EventManagerPrinter::Created() { MyEventManager::Print(); }
