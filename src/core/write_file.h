#pragma once
#include <filesystem>
#include <string_view>

enum class PowerLoss { MayCostTheFile, MustBeSurvived };

// Writes a file that only the user may read. The bytes go into a new file, which then takes the old one's name: so the
// old one stands until the new one is whole. False when that fails; the log tells it once for each path, until the path
// can be written again. Any thread may call it, but no two at once for the same path.
//
// To survive a loss of power as well, the call waits until the disk has the bytes, some milliseconds. After the loss
// either the old file is there or the new one, and it is whole.
bool WriteFile(const std::filesystem::path& path, std::string_view bytes,
               PowerLoss powerLoss = PowerLoss::MayCostTheFile);
