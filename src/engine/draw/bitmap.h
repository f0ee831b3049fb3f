#pragma once
// A picture in memory: 32-bit pixels, row by row from the bottom row up.

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "core/vector.h"

struct Pixel {
  uint8_t r = 0, g = 0, b = 0, a = 0;
  bool operator==(const Pixel&) const = default;
  Pixel() = default;
  constexpr Pixel(uint8_t r, uint8_t g, uint8_t b, uint8_t a = 255) : r(r), g(g), b(b), a(a) {}
  Pixel(Color color);  // each channel is clamped and rounded
  operator Color() const { return {r / 255.f, g / 255.f, b / 255.f, a / 255.f}; }
};

class Bitmap {
 public:
  Bitmap() = default;
  Bitmap(int width, int height, Pixel fill = {});  // throws for a size that no texture can have
  static constexpr int kLongestSide = 16384;
  // Reads PNG and JPEG; throws when the bytes are neither or broken, or when the picture has a longer side. Pictures
  // that strangers have made should be given a small limit: they are refused before they take any memory, and also when
  // they would take long to read.
  static Bitmap Decode(std::string_view bytes, int longestSide = kLongestSide);
  // For a picture that nobody will see: reads only its size, which costs little. The result has no pixels. At throws,
  // any part of it is transparent, and it can be neither encoded nor shown.
  static Bitmap DecodeSize(std::string_view bytes);

  int Width() const { return myWidth; }
  int Height() const { return myHeight; }
  Pixel* Data() { return myPixels.data(); }
  const Pixel* Data() const { return myPixels.data(); }
  Pixel& At(int x, int y);  // checked
  const Pixel& At(int x, int y) const { return const_cast<Bitmap*>(this)->At(x, y); }

  Bitmap Part(int x, int y, int width, int height) const;  // transparent where it reaches outside
  Bitmap Scaled(int width, int height) const;              // bilinear, without holes when it shrinks
  std::string Png() const;
  std::string Jpeg(int quality = 75) const;
  bool SavePng(const std::string& path) const;  // false and logged when it can't be written

 private:
  int myWidth = 0, myHeight = 0;
  std::vector<Pixel> myPixels;
};
