#pragma once

#include <string_view>

// Tells the player that he has refused the permission for `subject` ("photo", "location" …). With `showReason` it also
// tells why that is needed, and leads to the device's settings.
void ExplainMissingPermission(std::string_view subject, bool showReason);
