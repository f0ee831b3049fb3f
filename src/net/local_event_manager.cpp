/*
 * Registers the match's event hub, which becomes the instance on creation.
 */
#include "net/local_event_manager.h"

#include "engine/register_component.h"

REGISTER_COMPONENT(LocalEventManager)

void LocalEventManager::Created() { SetInstance(); }
