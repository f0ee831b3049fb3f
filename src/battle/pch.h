#pragma once
// For the features of the match, and the local server.
#include "client/pch.h"
#include "model/character_entity.h"
#include "model/game.h"
#include "model/records.h"
