#pragma once
// For the layers between the engine and the features.
#include "core/config_steps.h"
#include "core/format.h"
#include "core/script_hooks.h"
#include "core/table.h"
#include "engine/pch.h"
#include "engine/ui/widgets.h"
#include "protocol/records.h"
