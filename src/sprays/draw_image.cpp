#include "sprays/draw_image.h"

static bool IsWithin(const Bitmap& tex, PixelPos pos) {
  return pos.x >= 0 && pos.y >= 0 && pos.x < tex.Width() && pos.y < tex.Height();
}
static std::span<Pixel> All(Bitmap& tex) { return {tex.Data(), static_cast<size_t>(tex.Width() * tex.Height())}; }

// ---- pixels

void TextureUtils::DrawRect(Bitmap& tex, int minx, int miny, int maxx, int maxy, Color color) {
  Pixel pixel = color;
  for (int y = std::max(miny, 0); y <= std::min(maxy, tex.Height() - 1); ++y)
    for (int x = std::max(minx, 0); x <= std::min(maxx, tex.Width() - 1); ++x) tex.At(x, y) = pixel;
}

// The frame goes from (minx, miny) to (minx + width, miny + height), both included. So it covers one column and one row
// more than `width` and `height` say.
void TextureUtils::DrawRectBorder(Bitmap& tex, int minx, int miny, int width, int height, Color color) {
  for (int y : {miny, miny + height}) DrawRect(tex, minx, y, minx + width, y, color);
  for (int x : {minx, minx + width}) DrawRect(tex, x, miny, x, miny + height, color);
}

void TextureUtils::DrawLine(Bitmap& tex, int x0, int y0, int x1, int y1, Color color) {
  // One pixel for each x. For that a line that is steeper than 45° is drawn with x and y exchanged, and all lines go
  // from left to right. `err` tells when y must take a step.
  bool steep = std::abs(y1 - y0) > std::abs(x1 - x0);
  if (steep) {
    std::swap(x0, y0);
    std::swap(x1, y1);
  }
  if (x0 > x1) {
    std::swap(x0, x1);
    std::swap(y0, y1);
  }
  int dx = x1 - x0, dy = std::abs(y1 - y0), err = dx / 2;
  for (int x = x0, y = y0; x <= x1; ++x) {
    (steep ? tex.At(y, x) : tex.At(x, y)) = color;
    err -= dy;
    if (err < 0) {
      y += y0 < y1 ? 1 : -1;
      err += dx;
    }
  }
}

void TextureUtils::ReplaceColor(Bitmap& tex, Color source, Color target) {
  for (Pixel& pixel : All(tex))
    if (IsEqual(pixel, source)) pixel = target;
}

void TextureUtils::Move(Bitmap& tex, Vector2 dir) {
  // Moves these pixels on by some places; those beyond the end come in at the beginning.
  auto moveOn = [](std::span<Pixel> pixels, int by) {
    std::rotate(pixels.begin(), by > 0 ? pixels.end() - by : pixels.begin() - by, pixels.end());
  };
  int width = tex.Width();
  if (std::abs(dir.x) == 1) {
    for (int y = 0; y < tex.Height(); ++y) moveOn(All(tex).subspan(y * width, width), static_cast<int>(dir.x));
  } else if (std::abs(dir.y) == 1) {
    moveOn(All(tex), static_cast<int>(dir.y) * width);  // All rows lie one behind the other.
  }
}

// ---- colours

bool TextureUtils::IsEqual(Color a, Color b) {
  constexpr float kOneOfAByte = 0.004f;  // Channels go from 0 to 1, and pixels store them as bytes.
  return std::max({std::abs(a.r - b.r), std::abs(a.g - b.g), std::abs(a.b - b.b), std::abs(a.a - b.a)}) < kOneOfAByte;
}

int32_t TextureUtils::Color2Int(Color color) {
  auto byte = [](float channel) { return static_cast<uint32_t>(255 * std::clamp(channel, 0.f, 1.f)); };
  return static_cast<int32_t>(byte(color.r) << 24 | byte(color.g) << 16 | byte(color.b) << 8 | byte(color.a));
}

Color TextureUtils::Int2Color(int32_t value) {
  auto byte = [&](int shift) { return static_cast<uint8_t>(value >> shift); };
  return Pixel(byte(24), byte(16), byte(8), byte(0));
}

// `h` is the hue in degrees. The palette's slider gives 0 to 359. Other callers may get white for a hue below 0.
Color TextureUtils::Convert2RGB(int h, float s, float v) {
  // In each sixth of the circle of hues one channel has the highest value (v) and one the lowest (p), while the third
  // falls (q) or rises (t) from one to the other.
  int sixth = h / 60 % 6;
  if (sixth < 0) return {};                                          // white
  float f = static_cast<float>(h) / 60 - static_cast<float>(sixth);  // how far the hue lies in its sixth, 0 to 1
  float p = v * (1 - s), q = v * (1 - f * s), t = v * (1 - (1 - f) * s);
  const Color bySixth[] = {{v, t, p, 1}, {q, v, p, 1}, {p, v, t, 1}, {p, q, v, 1}, {t, p, v, 1}, {v, p, q, 1}};
  return bySixth[sixth];
}

TextureUtils::Hsv TextureUtils::Convert2HSV(Color color) {
  float r = color.r, g = color.g, b = color.b;
  float max = std::max({r, g, b});
  float range = max - std::min({r, g, b});
  float hue = 0;  // Red lies at 0 degrees, green at 120 and blue at 240.
  if (range != 0) {
    if (r == max)
      hue = 60 * (g - b) / range + (g < b ? 360 : 0);
    else if (g == max)
      hue = 60 * (b - r) / range + 120;
    else
      hue = 60 * (r - g) / range + 240;
  }
  return {static_cast<int>(hue), max == 0 ? 0 : range / max, max};
}

// ---- the picture

DrawImage::DrawImage(Bitmap pixels)
    : myPixels(std::move(pixels)), myTexture(New<Texture>(myPixels.Width(), myPixels.Height(), Sampling::Pixelated)) {
  myTexture->Update(myPixels);
}

void DrawImage::StartRecord() {
  myBackupPixels = myPixels;
  // The rectangle of what has changed is empty, and widens with each changed pixel.
  myDirtyMin = {INT32_MAX, INT32_MAX};
  myDirtyMax = {-1, -1};
}

std::optional<DrawImage::Patch> DrawImage::EndRecord() {
  auto before = std::exchange(myBackupPixels, std::nullopt);
  if (!before || myDirtyMax.x < myDirtyMin.x) return {};  // No pixel was touched.
  auto [x, y] = myDirtyMin;
  return Patch{myDirtyMin, before->Part(x, y, myDirtyMax.x - x + 1, myDirtyMax.y - y + 1)};
}

void DrawImage::SwapBuffer(Patch& patch) {
  for (int y = 0; y < patch.pixels.Height(); ++y) {
    for (int x = 0; x < patch.pixels.Width(); ++x)
      std::swap(patch.pixels.At(x, y), myPixels.At(patch.corner.x + x, patch.corner.y + y));
  }
  myTexture->Update(myPixels);
}

void DrawImage::UpdateDirtyRect(PixelPos pos) {
  myDirtyMin = {std::min(myDirtyMin.x, pos.x), std::min(myDirtyMin.y, pos.y)};
  myDirtyMax = {std::max(myDirtyMax.x, pos.x), std::max(myDirtyMax.y, pos.y)};
}

void DrawImage::ChangedAll() {
  myDirtyMin = {};
  myDirtyMax = {myPixels.Width() - 1, myPixels.Height() - 1};
  myTexture->Update(myPixels);
}

void DrawImage::DoPaint(Color color, PixelPos pos, PixelPos lastPos) {
  // Mostly the pen stands still then. If it has come to a pixel that had the colour before, the way there stays
  // unpainted.
  if (TextureUtils::IsEqual(GetPixel(pos), color)) return;
  TextureUtils::DrawLine(myPixels, lastPos.x, lastPos.y, pos.x, pos.y, color);
  UpdateDirtyRect(pos);
  UpdateDirtyRect(lastPos);
  myTexture->Update(myPixels);
}

void DrawImage::Fill(Color color, PixelPos pos) {
  if (!IsWithin(myPixels, pos)) return;
  Color oldColor = GetPixel(pos);
  // The new colour is compared as the picture will store it, rounded to bytes. If that equals the old one, painted
  // pixels would be found again and again.
  if (TextureUtils::IsEqual(Pixel(color), oldColor)) return;
  std::vector<PixelPos> toVisit{pos};
  while (!toVisit.empty()) {
    PixelPos pixel = toVisit.back();
    toVisit.pop_back();
    if (!IsWithin(myPixels, pixel) || !TextureUtils::IsEqual(GetPixel(pixel), oldColor)) continue;
    myPixels.At(pixel.x, pixel.y) = color;
    UpdateDirtyRect(pixel);
    toVisit.insert(toVisit.end(),
                   {{pixel.x, pixel.y + 1}, {pixel.x, pixel.y - 1}, {pixel.x - 1, pixel.y}, {pixel.x + 1, pixel.y}});
  }
  myTexture->Update(myPixels);
}

void DrawImage::SetPixel(Color color, PixelPos pos) {
  myPixels.At(pos.x, pos.y) = color;
  myTexture->Update(myPixels);
}

void DrawImage::ReplaceColor(Color source, Color target) {
  if (myBackupPixels) myPixels = *myBackupPixels;
  TextureUtils::ReplaceColor(myPixels, source, target);
  ChangedAll();
}
void DrawImage::Move(Vector2 dir) {
  TextureUtils::Move(myPixels, dir);
  ChangedAll();
}
void DrawImage::Clear() {
  std::ranges::fill(All(myPixels), Pixel());
  ChangedAll();
}

// ---- its history

void DrawHistroy::PushUndo(PaintUndoItem undoItem) {
  if (myUndoStack.size() == myMaxStep) myUndoStack.erase(myUndoStack.begin());
  undoItem.myOpTime = ++myClock;  // Steps are counted, to know which have come after the last save.
  myUndoStack.push_back(std::move(undoItem));
}

void DrawHistroy::Undo() { PopStack(myUndoStack, myRedoStack); }
void DrawHistroy::Redo() { PopStack(myRedoStack, myUndoStack); }
void DrawHistroy::Clear() {
  myUndoStack.clear();
  myRedoStack.clear();
}

void DrawHistroy::PopStack(Stack& fromStack, Stack& toStack) {
  if (fromStack.empty()) return;
  auto& step = toStack.emplace_back(std::move(fromStack.back()));
  fromStack.pop_back();
  step.Pop();
}

bool DrawHistroy::DirtySinceLastSave() const {
  return std::ranges::any_of(myUndoStack, [&](auto& step) { return step.myOpTime > myLastSaveTime; });
}
