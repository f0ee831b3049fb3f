/*
 * Raises the event for each kind of notice, for the panels that listen to it.
 */
#include "ui/windows/broadcast_manager.h"

void BroadcastManager::GameMsg(const Text& msg) { OnGameMsg(msg); }
void BroadcastManager::SystemMsg(const Text& msg) { OnSystemMsg(msg, /*immediately=*/false); }
void BroadcastManager::SystemMsgImmediately(const Text& msg) { OnSystemMsg(msg, /*immediately=*/true); }
