#pragma once
// The parts of a picture that have to be drawn anew, as small squares.

#include <cstdint>
#include <span>
#include <vector>

#include "engine/draw/geometry.h"

class ChangedParts {
 public:
  explicit ChangedParts(Vector2 pictureSize = {});
  void Add(const Rect& pixels);
  void Add(const ChangedParts& others);  // of a picture of the same size
  bool IsEmpty() const;
  // A few rectangles that hold all of the squares, and some others between them. None lies over another, so that
  // nothing is drawn twice.
  std::vector<Rect> Rects() const;
  // Whether some of these have a pixel in common with another one.
  static bool Touch(std::span<const Rect> rects, const Rect& other);

 private:
  struct Squares {  // that a rectangle touches
    size_t firstRow, endRow;
    uint64_t columns;  // a bit for each
  };
  Squares SquaresOf(const Rect& pixels) const;
  Rect RectOf(const Squares& squares) const;

  Vector2 mySize;
  float mySquare;                // pixels on each side of a square
  std::vector<uint64_t> myRows;  // from the lowest; a bit for each square that has changed
};
