#include "engine/draw/texture.h"

#include <span>

#include "engine/draw/gpu.h"

namespace {
// Colours are multiplied by their opacity before they are filtered, so that transparent neighbours
// leave no fringe. Everything that reads a texture counts on it.
// The result is whether all pixels are opaque.
bool MultiplyByOpacity(Bitmap& image) {
  bool opaque = true;
  for (Pixel& p : std::span(image.Data(), static_cast<size_t>(image.Width()) * image.Height())) {
    if (p.a == 255) continue;
    p = Pixel(static_cast<uint8_t>(p.r * p.a / 255), static_cast<uint8_t>(p.g * p.a / 255),
              static_cast<uint8_t>(p.b * p.a / 255), p.a);
    opaque = false;
  }
  return opaque;
}

// Half as wide and high: each pixel is the mean of four.
Bitmap Halved(const Bitmap& image) {
  Bitmap half(std::max(1, image.Width() / 2), std::max(1, image.Height() / 2));
  // In a picture of one column or row, that counts twice.
  int right = image.Width() > 1 ? 1 : 0, above = image.Height() > 1 ? image.Width() : 0;
  for (int y = 0; y < half.Height(); ++y) {
    const Pixel* from = image.Data() + static_cast<size_t>(2 * y) * image.Width();
    Pixel* row = half.Data() + static_cast<size_t>(y) * half.Width();
    for (int x = 0; x < half.Width(); ++x, from += 2) {
      auto mean = [&](uint8_t Pixel::* channel) {
        int sum = from->*channel + from[right].*channel + from[above].*channel + from[above + right].*channel;
        return static_cast<uint8_t>((sum + 2) / 4);  // rounded
      };
      row[x] = Pixel(mean(&Pixel::r), mean(&Pixel::g), mean(&Pixel::b), mean(&Pixel::a));
    }
  }
  return half;
}

// Those that can be read again.
auto& Rereadable() {
  static auto& all = *new std::vector<Texture*>;  // the last textures go when the program ends
  return all;
}
}  // namespace

Texture::Texture(int width, int height, Sampling sampling, Format format)
    : myWidth(width), myHeight(height), mySampling(sampling), myFormat(format) {
  if (Screen::HasGraphics()) Allocate();
}

// The texture itself and its smaller copies.
int Texture::Levels() const {
  int levels = 1;
  while (myFormat == Format::ColorMipmaps && std::max(myWidth, myHeight) >> levels) ++levels;
  return levels;
}

void Texture::Allocate() {
  glGenTextures(1, &myName);
  glBindTexture(GL_TEXTURE_2D, myName);
  bool coverage = myFormat == Format::Coverage;
  int levels = Levels();
  glTexStorage2D(GL_TEXTURE_2D, levels, coverage ? GL_R8 : GL_RGBA8, std::max(myWidth, 1), std::max(myHeight, 1));
  auto set = [](GLenum what, int value) { glTexParameteri(GL_TEXTURE_2D, what, value); };
  bool smooth = mySampling == Sampling::Smooth || mySampling == Sampling::SmoothRepeat;
  bool repeat = mySampling == Sampling::SmoothRepeat || mySampling == Sampling::PixelatedRepeat;
  // What is shown smaller is read from the smaller copies: from the two that are nearest in size, whose colours are
  // mixed. Without a graphics card the nearer one must do.
  int withCopies = Screen::IsSoftware() ? GL_LINEAR_MIPMAP_NEAREST : GL_LINEAR_MIPMAP_LINEAR;
  int smoothFilter = levels > 1 ? withCopies : GL_LINEAR;
  set(GL_TEXTURE_MIN_FILTER, smooth ? smoothFilter : GL_NEAREST);
  set(GL_TEXTURE_MAG_FILTER, smooth ? GL_LINEAR : GL_NEAREST);
  set(GL_TEXTURE_WRAP_S, repeat ? GL_REPEAT : GL_CLAMP_TO_EDGE);
  set(GL_TEXTURE_WRAP_T, repeat ? GL_REPEAT : GL_CLAMP_TO_EDGE);
  if (!coverage) return;
  // Its only channel is read as all four.
  for (GLenum channel : {GL_TEXTURE_SWIZZLE_R, GL_TEXTURE_SWIZZLE_G, GL_TEXTURE_SWIZZLE_B, GL_TEXTURE_SWIZZLE_A})
    set(channel, GL_RED);
}

Texture::Texture(const Bitmap& image, Sampling sampling)
    : Texture(
          image.Width(), image.Height(), sampling,
          sampling == Sampling::Smooth || sampling == Sampling::SmoothRepeat ? Format::ColorMipmaps : Format::Color) {
  Update(image);
}

Texture::Texture(int width, int height, Sampling sampling) : Texture(width, height, sampling, Format::Color) {
  if (Screen::HasGraphics()) Update(Bitmap(width, height));
}

// A texture for many pictures. It has no smaller copies of itself, in which neighbours would mix.
Ref<Texture> Texture::Page(const Bitmap& image) {
  Ref<Texture> texture(new Texture(image.Width(), image.Height(), Sampling::Smooth, Format::Color));
  texture->Update(image);
  return texture;
}

Ref<Texture> Texture::Coverage(int width, int height) {
  Ref<Texture> texture(new Texture(width, height, Sampling::Smooth, Format::Coverage));
  std::vector<uint8_t> empty(static_cast<size_t>(width) * height);
  texture->UpdateCoverage(/*x=*/0, /*y=*/0, width, height, empty.data());
  return texture;
}

Ref<Texture> Texture::Target(int width, int height, int samples) {
  Ref<Texture> texture(new Texture(width, height, Sampling::Smooth, Format::Color));
  if (!texture->myName) return texture;  // There are no graphics.

  // Makes a buffer for the frame buffer that was bound last.
  auto addBuffer = [&](uint32_t& name, GLenum format, GLenum use) {
    glGenRenderbuffers(1, &name);
    glBindRenderbuffer(GL_RENDERBUFFER, name);
    glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, format, width, height);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, use, GL_RENDERBUFFER, name);
  };
  glGenFramebuffers(1, &texture->myFrame);
  glBindFramebuffer(GL_FRAMEBUFFER, texture->myFrame);
  glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture->myName, 0);
  texture->myDrawFrame = texture->myFrame;
  if (samples > 0) {  // Smooth edges: each pixel is drawn several times, and Gpu::Resolve mixes them.
    glGenFramebuffers(1, &texture->myDrawFrame);
    glBindFramebuffer(GL_FRAMEBUFFER, texture->myDrawFrame);
    addBuffer(texture->myColorBuffer, GL_RGBA8, GL_COLOR_ATTACHMENT0);
  }
  addBuffer(texture->myDepthBuffer, GL_DEPTH_COMPONENT24, GL_DEPTH_ATTACHMENT);
  Gpu::Point(texture.get(), {0, 0, static_cast<float>(width), static_cast<float>(height)});
  glClearColor(0, 0, 0, 0);
  glClear(GL_COLOR_BUFFER_BIT);
  return texture;
}

Texture::~Texture() {
  if (myReadAgain) std::erase(Rereadable(), this);
  Gpu::Forget(this);
  if (!myName) return;
  glDeleteTextures(1, &myName);
  glDeleteFramebuffers(1, &myFrame);
  glDeleteFramebuffers(1, &myDrawFrame);  // Without smooth edges it is the same one, and this does nothing.
  glDeleteRenderbuffers(1, &myColorBuffer);
  glDeleteRenderbuffers(1, &myDepthBuffer);
}

void Texture::Update(const Bitmap& image) {
  if (!NameToDraw()) return;  // There are no graphics.
  Gpu::NoteChange(*this);
  Fill(image);
}

void Texture::Fill(const Bitmap& image) {
  Gpu::hasLeftGaps = true;  // The picture leaves a gap in the memory when the caller frees it.
  glBindTexture(GL_TEXTURE_2D, myName);
  myOpaque = true;
  int width = std::max(myWidth, 1), height = std::max(myHeight, 1);  // as large as Allocate made it
  auto put = [&](int number, int bottom, const Bitmap& rows) {
    glTexSubImage2D(GL_TEXTURE_2D, number, 0, bottom, rows.Width(), rows.Height(), GL_RGBA, GL_UNSIGNED_BYTE,
                    rows.Data());
  };
  // Pages are the largest of all textures, and have no smaller copies. They are put in piece by piece, as a copy of the
  // whole picture would take up to 16 MB.
  int rowsAtOnce = Levels() > 1 ? height : 64;
  Bitmap level;
  for (int bottom = 0; bottom < height; bottom += rowsAtOnce) {
    level = image.Part(0, bottom, width, std::min(rowsAtOnce, height - bottom));
    myOpaque &= MultiplyByOpacity(level);
    put(/*number=*/0, bottom, level);
  }
  // glGenerateMipmap draws the smaller copies. Without a graphics card that costs memory: the driver holds what each
  // pass has read until as many passes wait at once again.
  for (int number = 1; number < Levels(); ++number) {
    level = Halved(level);
    put(number, /*bottom=*/0, level);
  }
}

void Texture::ReadAgainBy(std::function<Bitmap()> read) {
  if (!myReadAgain) Rereadable().push_back(this);
  myReadAgain = std::move(read);
}

void Texture::FreeReadable() {
  for (auto* texture : Rereadable()) {
    if (!texture->myName) continue;
    glDeleteTextures(1, &texture->myName);
    texture->myName = 0;  // NameToDraw reads the picture again because of that.
  }
}

uint32_t Texture::NameToDraw() {
  if (!myName && myReadAgain && Screen::HasGraphics()) {  // FreeReadable has deleted it.
    Bitmap image = myReadAgain();  // It may throw, and then there must be no empty texture in its place.
    Allocate();
    Fill(image);
  }
  return myName;  // 0 without graphics
}

void Texture::UpdateCoverage(int x, int y, int width, int height, const uint8_t* rows) {
  if (!myName) return;  // There are no graphics.
  Gpu::NoteChange(*this);
  glBindTexture(GL_TEXTURE_2D, myName);
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);  // Rows of one byte a pixel may have any length.
  glTexSubImage2D(GL_TEXTURE_2D, 0, x, y, width, height, GL_RED, GL_UNSIGNED_BYTE, rows);
  glPixelStorei(GL_UNPACK_ALIGNMENT, 4);  // the default
}

Bitmap Texture::Read() {
  Bitmap image(myWidth, myHeight);
  if (!NameToDraw()) return image;  // Without graphics it is transparent.
  Gpu::Resolve();                   // Something may just have been drawn into this texture.
  uint32_t frame = myFrame;         // Only targets have one. Other textures get one for this moment.
  if (!frame) glGenFramebuffers(1, &frame);
  glBindFramebuffer(GL_READ_FRAMEBUFFER, frame);
  if (!myFrame) glFramebufferTexture2D(GL_READ_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, myName, 0);
  glReadPixels(0, 0, myWidth, myHeight, GL_RGBA, GL_UNSIGNED_BYTE, image.Data());
  if (!myFrame) glDeleteFramebuffers(1, &frame);
  Gpu::SetTarget(nullptr);  // What is drawn next goes to the screen again.
  // Textures hold colours multiplied by their opacity, which is taken back here.
  for (Pixel* p = image.Data(); p != image.Data() + static_cast<size_t>(myWidth) * myHeight; ++p) {
    auto divided = [&](int value) {
      return static_cast<uint8_t>(std::min(255, (value * 255 + p->a / 2) / p->a));
    };  // rounded
    if (p->a != 0 && p->a != 255) *p = Pixel(divided(p->r), divided(p->g), divided(p->b), p->a);
  }
  return image;
}

Sprite::Sprite(Ref<Texture> texture, SpriteBorder border) : texture(std::move(texture)), border(border) {
  rect = {0, 0, static_cast<float>(this->texture->Width()), static_cast<float>(this->texture->Height())};
}

Rect Sprite::TextureRect() const {
  float x = 1.f / static_cast<float>(texture->Width()), y = 1.f / static_cast<float>(texture->Height());
  return {rect.x * x, rect.y * y, rect.width * x, rect.height * y};
}

Rect Sprite::WorldRect() const {
  Vector2 size = rect.Size() * (1 / pixelsPerUnit);
  return {-pivot.x * size.x, -pivot.y * size.y, size.x, size.y};
}
