#pragma once

#include "engine/draw/bitmap.h"

// Bitmap::Decode for what strangers have made: one with a longer side is refused before it takes any memory.
Bitmap DecodeForeignPicture(std::string_view bytes, int longestSide);
