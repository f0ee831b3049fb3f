#include "engine/draw/atlas.h"

#include <algorithm>
#include <cmath>
#include <span>

bool RectanglePacker::Add(int width, int height, int& x, int& y) {
  // The lowest row that is high enough, unless more than half of its height would be wasted.
  Row* best = nullptr;
  for (Row& row : myRows) {
    bool hasRoom = row.height >= height && row.height <= height * 2 && row.used + width <= myWidth;
    if (hasRoom && (!best || row.height < best->height)) best = &row;
  }
  if (!best) {
    if (width > myWidth || myTop + height > myHeight) return false;
    best = &myRows.emplace_back(Row{.y = myTop, .height = height, .used = 0});
    myTop += height;
  }
  x = best->used;
  y = best->y;
  best->used += width;
  return true;
}

namespace {
// In pixels on each side.
constexpr int kLargestPage = 2048;
constexpr int kLargestShared = 256;  // Larger pictures have a texture of their own.
constexpr int kEdge = 1;             // around each picture

// Copies a picture to its place, with its outermost pixels once more around it. Without these a picture that is shown
// larger would have colours of its neighbours at its edges.
void Paste(const Bitmap& picture, Bitmap& page, int x, int y) {
  int width = picture.Width(), height = picture.Height();
  for (int row = -kEdge; row < height + kEdge; ++row) {
    const Pixel* from = &picture.At(0, std::clamp(row, 0, height - 1));
    Pixel* to = &page.At(x, y + row);
    std::copy_n(from, width, to);
    to[-1] = from[0];
    to[width] = from[width - 1];
  }
}

struct Piece {
  const Bitmap* picture;
  Sprite* sprite;
};

// Makes a texture of as many pictures as fit, and returns the others.
std::span<Piece> FillPage(std::span<Piece> pieces) {
  double area = 0;
  int widest = 0;
  for (auto [picture, sprite] : pieces) {
    int width = picture->Width() + 2 * kEdge, height = picture->Height() + 2 * kEdge;
    area += width * height;
    widest = std::max(widest, width);
  }
  // About a square, and a multiple of the widest one, as many have that width.
  int width = std::min(int(std::ceil(std::sqrt(area) / widest)) * widest, kLargestPage);
  RectanglePacker packer(width, kLargestPage);
  size_t count = 0;  // of the pictures that have found room
  for (auto [picture, sprite] : pieces) {
    int x = 0, y = 0, pictureWidth = picture->Width(), pictureHeight = picture->Height();
    if (!packer.Add(pictureWidth + 2 * kEdge, pictureHeight + 2 * kEdge, x, y)) break;
    sprite->rect = {float(x + kEdge), float(y + kEdge), float(pictureWidth), float(pictureHeight)};
    ++count;
  }
  std::span placed = pieces.first(count);
  Bitmap page(width, packer.Top());
  for (auto [picture, sprite] : placed) Paste(*picture, page, int(sprite->rect.x), int(sprite->rect.y));
  auto texture = Texture::Page(page);
  for (auto [picture, sprite] : placed) sprite->texture = texture;
  return pieces.subspan(count);
}
}  // namespace

std::vector<Ref<Sprite>> PackAtlas(const std::vector<Bitmap>& pictures) {
  std::vector<Ref<Sprite>> sprites;
  std::vector<Piece> shared;  // the pictures that share textures
  for (auto& picture : pictures) {
    auto [shorter, longer] = std::minmax({picture.Width(), picture.Height()});
    bool shares = shorter > 0 && longer <= kLargestShared;  // Larger ones have a texture of their own.
    sprites.push_back(shares ? New<Sprite>() : New<Sprite>(New<Texture>(picture)));
    if (shares) shared.push_back({&picture, sprites.back().get()});
  }
  // From high to low, so that those in a row are about as high as each other.
  std::ranges::stable_sort(shared, std::greater(), [](const Piece& piece) { return piece.picture->Height(); });
  for (std::span rest(shared); !rest.empty();) rest = FillPage(rest);
  return sprites;
}
