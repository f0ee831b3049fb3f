#include "engine/draw/smooth_edges.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace {

// Bits for a pixel: whether it differs from the one above it, and from the one to its right.
enum Edge : uint8_t { kAbove = 1, kRight = 2 };

bool Differ(uint8_t brightness, uint8_t other) {
  constexpr uint8_t kContrast = 24;
  return static_cast<uint8_t>(std::max(brightness, other) - std::min(brightness, other)) > kContrast;
}

// Gives each pixel its bits. Pixels at the border of the picture get none, so that each piece ends within it.
void FindEdges(const Pixel* pixels, int width, int height, uint8_t* edges) {
  // At first `edges` holds how bright each pixel is. These loops are so simple that the compiler does many pixels at
  // once.
  for (int i = 0; i < width * height; ++i)
    edges[i] = static_cast<uint8_t>((pixels[i].r + 2 * pixels[i].g + pixels[i].b) / 4);
  for (int i = 0; i < width * (height - 1); ++i) {
    bool isAbove = Differ(edges[i], edges[i + width]), isRight = Differ(edges[i], edges[i + 1]);
    edges[i] = static_cast<uint8_t>(isAbove * kAbove | isRight * kRight);
  }
  for (int y = 0; y < height; ++y) {
    uint8_t* row = edges + y * width;
    if (y == 0 || y >= height - 2) std::fill_n(row, width, 0);
    row[0] = row[width - 2] = row[width - 1] = 0;
  }
}

// Marks the left or lower end of each piece. A piece of a single pixel has nothing to smooth, and isn't marked.
void FindPieces(const uint8_t* edges, int width, int height, uint8_t* starts) {
  for (int i = width; i < width * (height - 1); ++i) {
    int flat = edges[i] & ~edges[i - 1] & edges[i + 1] & kAbove;
    int steep = edges[i] & ~edges[i - width] & edges[i + width] & kRight;
    starts[i] = static_cast<uint8_t>(flat | steep);
  }
}

// How pieces of one kind lie in the picture.
struct Direction {
  Edge edge;      // The pixels of a piece have this bit,
  Edge crossing;  // and where the edge goes on beside it, there is this one.
  int along;      // what to add to the index of a pixel for the next one of the piece
  int across;     // and for its neighbour on the other side of the edge
};

// Smooths one end of a piece. `pixel` is the last one there, and `inwards` leads from it into the piece.
void SmoothEnd(Pixel* pixels, const uint8_t* edges, const Direction& direction, int pixel, int inwards, int length) {
  // Beyond its end the edge goes on one pixel beside the piece, on this side of it or on the other.
  int across = direction.across;
  int end = pixel - std::max(inwards, 0);  // Of the two pixels at the end the left or lower one has the bit.
  bool turnsHere = edges[end] & direction.crossing, turnsThere = edges[end + across] & direction.crossing;
  if (turnsHere == turnsThere) return;
  if (turnsThere) {
    pixel += across;
    end += across;
    across = -across;
  }
  bool isCorner = length > 2 && edges[end - across] & direction.crossing;  // It turns for more than one pixel.
  if (isCorner) return;

  // The other side's share of the colour, of 256. It falls from a half at the end to nothing in the middle of the
  // piece.
  constexpr int kLongest = kEdgeReach - 2;  // In the middle of longer pieces more pixels stay as they are.
  int fall = 256 / std::min(length, kLongest);
  for (int share = 128 - fall / 2; share > 0; share -= fall) {
    Pixel& own = pixels[pixel];
    const Pixel& other = pixels[pixel + across];
    auto mix = [&](int a, int b) { return static_cast<uint8_t>(a + (b - a) * share / 256); };
    own = Pixel(mix(own.r, other.r), mix(own.g, other.g), mix(own.b, other.b), own.a);
    pixel += inwards;
  }
}

void SmoothPiece(Pixel* pixels, const uint8_t* edges, const Direction& direction, int first) {
  int length = 2;
  while (edges[first + length * direction.along] & direction.edge) ++length;
  int last = first + (length - 1) * direction.along;
  SmoothEnd(pixels, edges, direction, first, direction.along, length);
  SmoothEnd(pixels, edges, direction, last, -direction.along, length);
}

}  // namespace

void SmoothEdges(std::span<Pixel> picture, int width) {
  static std::vector<uint8_t> edges, starts;  // They never shrink, as it takes time to grow again.
  if (edges.size() < picture.size()) {
    edges.resize(picture.size());
    starts.resize(picture.size());
  }
  int height = static_cast<int>(picture.size()) / width;
  FindEdges(picture.data(), width, height, edges.data());
  FindPieces(edges.data(), width, height, starts.data());

  const Direction flat{.edge = kAbove, .crossing = kRight, .along = 1, .across = width};
  const Direction steep{.edge = kRight, .crossing = kAbove, .along = width, .across = 1};
  for (int i = width; i < width * (height - 2); i += 8) {
    uint64_t eightStarts;
    std::memcpy(&eightStarts, &starts[i], 8);
    if (eightStarts == 0) continue;  // as nearly everywhere
    for (int first = i; first < i + 8; ++first) {
      if (starts[first] & kAbove) SmoothPiece(picture.data(), edges.data(), flat, first);
      if (starts[first] & kRight) SmoothPiece(picture.data(), edges.data(), steep, first);
    }
  }
}
