#include "engine/draw/atlas.h"

#include <algorithm>
#include <cmath>
#include <span>

bool RectanglePacker::Add(int width, int height, int& x, int& y) {
  // The lowest row that is high enough, unless it would waste more than half of its height.
  Row* best = nullptr;
  for (Row& row : myRows)
    if (row.height >= height && row.height <= height * 2 && row.used + width <= myWidth &&
        (!best || row.height < best->height))
      best = &row;
  if (!best) {
    if (width > myWidth || myTop + height > myHeight) return false;
    best = &myRows.emplace_back(Row{myTop, height, 0});
    myTop += height;
  }
  x = best->used;
  y = best->y;
  best->used += width;
  return true;
}

namespace {
constexpr int kLargestPage = 2048, kLargestShared = 256;

// With its edge pixels doubled outwards: what is stretched must not catch its neighbour's colours.
void Paste(const Bitmap& picture, Bitmap& page, int x, int y) {
  int width = picture.Width(), height = picture.Height();
  for (int row = -1; row <= height; ++row) {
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

// Puts as many as fit into a texture, and returns the others.
std::span<Piece> FillPage(std::span<Piece> pieces) {
  double area = 0;
  int widest = 0;
  for (auto [picture, sprite] : pieces) {
    area += (picture->Width() + 2) * (picture->Height() + 2);
    widest = std::max(widest, picture->Width() + 2);
  }
  int width = std::min(int(std::ceil(std::sqrt(area) / widest)) * widest, kLargestPage);
  RectanglePacker packer(width, kLargestPage);
  auto rest = std::ranges::find_if_not(pieces, [&](const Piece& piece) {
    int x = 0, y = 0;
    bool fits = packer.Add(piece.picture->Width() + 2, piece.picture->Height() + 2, x, y);
    piece.sprite->rect = {x + 1.f, y + 1.f, float(piece.picture->Width()), float(piece.picture->Height())};
    return fits;
  });
  std::span placed(pieces.begin(), rest);
  Bitmap page(width, packer.Top());
  for (auto [picture, sprite] : placed) Paste(*picture, page, int(sprite->rect.x), int(sprite->rect.y));
  auto texture = Texture::Page(page);
  for (auto [picture, sprite] : placed) sprite->texture = texture;
  return {rest, pieces.end()};
}
}  // namespace

std::vector<Ref<Sprite>> PackAtlas(const std::vector<Bitmap>& pictures) {
  std::vector<Ref<Sprite>> sprites;
  std::vector<Piece> shared;
  for (auto& picture : pictures) {
    auto [shorter, longer] = std::minmax({picture.Width(), picture.Height()});
    bool shares = shorter > 0 && longer <= kLargestShared;
    sprites.push_back(shares ? New<Sprite>() : New<Sprite>(New<Texture>(picture)));
    if (shares) shared.push_back({&picture, sprites.back().get()});
  }
  std::ranges::stable_sort(shared, std::greater(), [](const Piece& piece) { return piece.picture->Height(); });
  for (std::span rest(shared); !rest.empty();) rest = FillPage(rest);
  return sprites;
}
