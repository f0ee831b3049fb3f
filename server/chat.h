#pragma once
// What other services write into the chat.

#include "account/player.h"

class LocalServer;

// Writes a line about a player into a channel, as if he had said it. `key` names its text, so that each reader sees it
// in his own language.
void AnnounceInChat(LocalServer& server, uint32_t channel, const Player& player, const Text& key);
