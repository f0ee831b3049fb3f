#pragma once
// For the engine and everything above it.
#include "core/pch.h"
#include "engine/register_component.h"
#include "engine/world.h"
