#pragma once
// Reads pictures that strangers have made.

#include "engine/draw/bitmap.h"

// As Bitmap::Decode, but a picture with a longer side throws before it takes any memory.
Bitmap DecodeForeignPicture(std::string_view bytes, int longestSide);
