#pragma once
#include <algorithm>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/containers.h"
#include "core/log.h"
#include "core/ref.h"
