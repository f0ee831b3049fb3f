#pragma once
#include "core/pch.h"
#include "engine/register.h"
