#pragma once
#include "core/pch.h"
