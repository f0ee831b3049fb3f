#pragma once

#include <string_view>

// Tells the player why `subject` ("photo", "location" …) needs a permission that he has refused, and leads to the
// settings where it can.
void ExplainMissingPermission(std::string_view subject, bool showReason);
