#pragma once
#include <gtest/gtest.h>

#include "engine/pch.h"
