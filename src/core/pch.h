#pragma once
#include <algorithm>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/callback.h"
#include "core/event.h"
#include "core/register_class.h"
