#include "engine/draw/changed_parts.h"

#include <algorithm>
#include <bit>
#include <cmath>

constexpr float kSmallestSquare = 32, kColumns = 64;
constexpr size_t kMostRects = 8;  // as all that is drawn costs time again for each of them

ChangedParts::ChangedParts(Vector2 pictureSize)
    : mySize(pictureSize), mySquare(std::max(kSmallestSquare, std::ceil(pictureSize.x / kColumns))) {
  myRows.resize(static_cast<size_t>(std::ceil(mySize.y / mySquare)));
}

ChangedParts::Squares ChangedParts::SquaresOf(const Rect& pixels) const {
  Rect inside = pixels.Intersection({0, 0, mySize.x, mySize.y});
  if (inside.width <= 0 || inside.height <= 0) return {0, 0, 0};
  auto first = [&](float pixel) { return static_cast<size_t>(pixel / mySquare); };
  auto end = [&](float pixel) { return static_cast<size_t>(std::ceil(pixel / mySquare)); };
  size_t firstColumn = first(inside.x), endColumn = end(inside.Right());
  // One bit for each column, from the first one on.
  uint64_t columns = (~uint64_t{0} >> (64 - (endColumn - firstColumn))) << firstColumn;
  return {first(inside.y), end(inside.Top()), columns};
}

// The pixels of some squares. Each bit of `columns` that is set stands for a column of them; these lie side by side.
Rect ChangedParts::RectOf(const Squares& squares) const {
  auto left = static_cast<float>(std::countr_zero(squares.columns));
  auto right = static_cast<float>(64 - std::countl_zero(squares.columns));
  auto bottom = static_cast<float>(squares.firstRow), top = static_cast<float>(squares.endRow);
  Rect rect{left * mySquare, bottom * mySquare, (right - left) * mySquare, (top - bottom) * mySquare};
  return rect.Intersection({0, 0, mySize.x, mySize.y});
}

void ChangedParts::Add(const Rect& pixels) {
  Squares squares = SquaresOf(pixels);
  for (size_t row = squares.firstRow; row < squares.endRow; ++row) myRows[row] |= squares.columns;
}

void ChangedParts::Add(const ChangedParts& others) {
  if (myRows.size() < others.myRows.size()) *this = ChangedParts(others.mySize);  // It was made without a size.
  for (size_t row = 0; row < others.myRows.size(); ++row) myRows[row] |= others.myRows[row];
}

bool ChangedParts::IsEmpty() const {
  return std::ranges::all_of(myRows, [](uint64_t row) { return row == 0; });
}

static float AreaOf(const Rect& rect) { return rect.width * rect.height; }

static Rect Around(const Rect& a, const Rect& b) {
  return Rect::Between({std::min(a.x, b.x), std::min(a.y, b.y)},
                       {std::max(a.Right(), b.Right()), std::max(a.Top(), b.Top())});
}

// Puts one rectangle around the two that need the least room besides their own.
static void MergeClosest(std::vector<Rect>& rects) {
  size_t first = 0, second = 1;
  float least = INFINITY;
  for (size_t i = 0; i < rects.size(); ++i) {
    for (size_t j = i + 1; j < rects.size(); ++j) {
      float added = AreaOf(Around(rects[i], rects[j])) - AreaOf(rects[i]) - AreaOf(rects[j]);
      if (added >= least) continue;
      least = added;
      first = i;
      second = j;
    }
  }
  rects[first] = Around(rects[first], rects[second]);
  rects.erase(rects.begin() + static_cast<ptrdiff_t>(second));
}

// Adds what is left of a rectangle without another one: up to four pieces around that.
static void AddWithout(const Rect& rect, const Rect& hole, std::vector<Rect>& pieces) {
  Rect inner = rect.Intersection(hole);
  if (AreaOf(inner) <= 0) {
    pieces.push_back(rect);
    return;
  }
  // Below and above the hole over the whole width, then to its left and right.
  const Rect around[] = {Rect::Between(rect.Min(), {rect.Right(), inner.y}),
                         Rect::Between({rect.x, inner.Top()}, {rect.Right(), rect.Top()}),
                         Rect::Between({rect.x, inner.y}, {inner.x, inner.Top()}),
                         Rect::Between({inner.Right(), inner.y}, {rect.Right(), inner.Top()})};
  for (const Rect& piece : around)
    if (AreaOf(piece) > 0) pieces.push_back(piece);
}

// Rectangles that cover the same as these, but none of them lies over another.
static std::vector<Rect> WithoutOverlaps(const std::vector<Rect>& rects) {
  std::vector<Rect> separate;
  for (const Rect& rect : rects) {
    std::vector<Rect> rest{rect};
    for (const Rect& other : separate) {
      std::vector<Rect> pieces;
      for (const Rect& piece : rest) AddWithout(piece, other, pieces);
      rest = std::move(pieces);
    }
    separate.insert(separate.end(), rest.begin(), rest.end());
  }
  return separate;
}

std::vector<Rect> ChangedParts::Rects() const {
  std::vector<Rect> rects;
  std::vector<uint64_t> left = myRows;  // the squares that aren't in a rectangle yet
  for (size_t row = 0; row < left.size(); ++row) {
    while (left[row]) {
      // A rectangle of the first squares that lie side by side in this row. It grows upwards for as long as the next
      // row has all of these columns, too.
      int start = std::countr_zero(left[row]), count = std::countr_one(left[row] >> start);
      uint64_t columns = (~uint64_t{0} >> (64 - count)) << start;
      size_t end = row;
      for (; end < left.size() && (left[end] & columns) == columns; ++end) left[end] &= ~columns;
      rects.push_back(RectOf({row, end, columns}));
    }
  }
  // A shape is drawn once for each rectangle that it touches, so a few large ones cost less than many small ones.
  while (rects.size() > kMostRects) MergeClosest(rects);
  return WithoutOverlaps(rects);  // A merged one may lie over others.
}

bool ChangedParts::Touch(std::span<const Rect> rects, const Rect& other) {
  return std::ranges::any_of(rects, [&](const Rect& rect) { return AreaOf(rect.Intersection(other)) > 0; });
}
