#pragma once
#include <gtest/gtest.h>

#include "battle/pch.h"
