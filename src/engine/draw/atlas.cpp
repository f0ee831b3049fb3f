#include "engine/draw/atlas.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "engine/draw/screen.h"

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

// A picture that shares a texture with others.
struct Piece {
  size_t index;  // in the list of all pictures
  int width, height;
  int x = 0, y = 0;  // where it lies in the texture, without its edge
};

// `pictureOf` gives the picture of a piece.
Bitmap DrawPage(int width, int height, std::span<const Piece> pieces, const auto& pictureOf) {
  Bitmap page(width, height);
  for (auto& piece : pieces) Paste(pictureOf(piece), page, piece.x, piece.y);
  return page;
}

// Finds places in a page for the first pieces, up to one that doesn't fit, and returns their number. The others go to
// the next page.
size_t Place(std::span<Piece> pieces, RectanglePacker& packer) {
  size_t count = 0;
  for (auto& piece : pieces) {
    if (!packer.Add(piece.width + 2 * kEdge, piece.height + 2 * kEdge, piece.x, piece.y)) break;
    piece.x += kEdge;
    piece.y += kEdge;
    ++count;
  }
  return count;
}

// How wide the page for these pieces becomes: about as wide as high. Many pieces are as wide as the widest one, so the
// page is a multiple of that, and a row of them leaves no gap.
int PageWidth(std::span<const Piece> pieces) {
  double area = 0;
  int widest = 0;
  for (auto& piece : pieces) {
    int width = piece.width + 2 * kEdge, height = piece.height + 2 * kEdge;
    area += width * height;
    widest = std::max(widest, width);
  }
  return std::min(static_cast<int>(std::ceil(std::sqrt(area) / widest)) * widest, kLargestPage);
}
}  // namespace

std::vector<Ref<Sprite>> PackAtlas(std::vector<Bitmap> pictures, const std::function<Bitmap(size_t index)>& readAgain) {
  std::vector<Ref<Sprite>> sprites;
  std::vector<Piece> shared;
  for (size_t i = 0; i < pictures.size(); ++i) {
    int width = pictures[i].Width(), height = pictures[i].Height();
    bool isEmpty = width == 0 || height == 0;  // It gets a texture of its own, which shows nothing.
    if (!isEmpty && std::max(width, height) <= kLargestShared) {
      shared.push_back({.index = i, .width = width, .height = height});
      sprites.push_back(New<Sprite>());
      continue;
    }
    auto texture = New<Texture>(std::exchange(pictures[i], {}));  // Each picture is freed as soon as it isn't needed.
    if (readAgain) texture->ReadAgainBy([readAgain, i] { return readAgain(i); });
    sprites.push_back(New<Sprite>(texture));
  }

  // From high to low, so that those in a row are about as high as each other.
  std::ranges::stable_sort(shared, std::greater(), &Piece::height);
  for (std::span rest(shared); !rest.empty();) {
    int width = PageWidth(rest);
    RectanglePacker packer(width, kLargestPage);
    size_t count = Place(rest, packer);
    std::vector<Piece> placed(rest.begin(), rest.begin() + static_cast<ptrdiff_t>(count));
    rest = rest.subspan(placed.size());
    int height = packer.Top();
    auto takePicture = [&](const Piece& piece) { return std::exchange(pictures[piece.index], {}); };
    // Without graphics nobody sees the page, and the pictures may have no pixels.
    auto texture = Screen::HasGraphics() ? Texture::Page(DrawPage(width, height, placed, takePicture))
                                         : New<Texture>(width, height);
    for (auto& piece : placed) {
      sprites[piece.index]->texture = texture;
      sprites[piece.index]->rect = {static_cast<float>(piece.x), static_cast<float>(piece.y),
                                    static_cast<float>(piece.width), static_cast<float>(piece.height)};
    }
    if (!readAgain) continue;
    texture->ReadAgainBy([=] {
      // A picture whose file was replaced meanwhile still has to keep to its place.
      auto readPicture = [&](const Piece& piece) {
        return readAgain(piece.index).Part(0, 0, piece.width, piece.height);
      };
      return DrawPage(width, height, placed, readPicture);
    });
  }
  return sprites;
}
