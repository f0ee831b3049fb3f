/*
 * Defines only the empty Print; the events are inline in the header.
 */
#include "net/my_event_manager.h"

void MyEventManager::Print() {}
