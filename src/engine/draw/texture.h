#pragma once
// Pictures as the graphics processor holds them, and sprites cut out of them.
// Without graphics all of them keep their sizes and draw nothing.

#include <functional>

#include "core/ref.h"
#include "engine/draw/bitmap.h"
#include "engine/draw/geometry.h"

enum class Sampling { Smooth, Pixelated, SmoothRepeat, PixelatedRepeat };

class Texture : public RefCounted {
 public:
  explicit Texture(const Bitmap& image, Sampling sampling = Sampling::Smooth);
  Texture(int width, int height, Sampling sampling = Sampling::Smooth);  // transparent
  ~Texture() override;
  Texture(const Texture&) = delete;
  Texture& operator=(const Texture&) = delete;
  // A texture that cameras and painters can draw into, with depth and smooth edges.
  static Ref<Texture> Target(int width, int height, int samples = 4);
  // Without the smaller copies that other textures have for when they are shrunk. In an atlas neighbours would mix
  // there.
  static Ref<Texture> Page(const Bitmap& image);
  // Holds only opacity, and is read as white: for letters.
  static Ref<Texture> Coverage(int width, int height);

  int Width() const { return myWidth; }
  int Height() const { return myHeight; }
  bool IsOpaque() const { return myOpaque; }                                      // false also when it isn't known
  void Update(const Bitmap& image);                                               // replaces the whole of it
  void UpdateCoverage(int x, int y, int width, int height, const uint8_t* rows);  // top row first
  Bitmap Read();  // takes long, as the graphics processor must finish its work
  // For a picture that can be read from its file at any time: FreeReadable takes it out of the graphics memory, and it
  // is read again when it is next drawn.
  void ReadAgainBy(std::function<Bitmap()> read);
  static void FreeReadable();  // all such textures

 private:
  friend struct Gpu;
  enum class Format { Color, ColorMipmaps, Coverage };
  Texture(int width, int height, Sampling sampling, Format format);
  int Levels() const;
  void Allocate();
  void Fill(const Bitmap& image);
  uint32_t NameToDraw();
  int myWidth, myHeight;
  Sampling mySampling;
  Format myFormat;
  bool myOpaque = false;
  std::function<Bitmap()> myReadAgain;
  // Names for OpenGL, 0 for none.
  uint32_t myName = 0;  // of the texture
  uint32_t myFrame = 0,
           myDrawFrame = 0;  // frame buffers of a target: the texture, and what is drawn into; see Gpu::Resolve
  uint32_t myColorBuffer = 0, myDepthBuffer = 0;
};

// A picture of its own or a part of a texture, with the borders that keep their size when it is
// stretched (nine-slice).
struct SpriteBorder {
  float left = 0, bottom = 0, right = 0, top = 0;
  bool operator==(const SpriteBorder&) const = default;
};
struct Sprite : RefCounted {
  Ref<Texture> texture;
  Rect rect;  // pixels of the texture
  SpriteBorder border;
  float pixelsPerUnit = 100;  // in the world
  Vector2 pivot{0.5f, 0.5f};  // 0..1

  Sprite() = default;
  explicit Sprite(Ref<Texture> texture, SpriteBorder border = {});
  Sprite(Ref<Texture> texture, Rect rect, SpriteBorder border = {})
      : texture(std::move(texture)), rect(rect), border(border) {}
  Rect TextureRect() const;  // 0..1
  Rect WorldRect() const;    // in units, around its pivot
};
