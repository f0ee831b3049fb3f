#pragma once
// Draws flat things in the order in which they are called: pictures, boxes, shapes and texts, for the
// UI and, through SceneDrawer, in the world. Everything lands on one sheet, so that they cost
// one draw call for each change of texture.

#include <span>
#include <vector>

#include "engine/draw/sheet.h"

class Material;
class TextLayout;

struct BoxLook {
  Color top, bottom;  // a gradient when they differ
  float radius = 0;   // of the corners
  float border = 0;   // above 0 only a frame of this width is drawn
  float blur = 0;     // width of a soft edge, half of it inside and half outside, for shadows and glows
  Rect hidden;        // A part that needn't be drawn, as something will lie on it.
  BoxLook(Color color, float radius = 0) : top(color), bottom(color), radius(radius) {}
  BoxLook(Color top, Color bottom, float radius) : top(top), bottom(bottom), radius(radius) {}
  static BoxLook Frame(Color color, float width, float radius = 0);
  static BoxLook Shadow(Color color, float blur, float radius = 0);
};

struct FillLook {
  enum Kind { Horizontal, Vertical, Radial360 } kind = Horizontal;  // Radial360 turns like the hand of a clock
  enum Origin { Bottom, Right, Top, Left };
  float amount = 1;       // 0..1: the part that is shown
  Origin origin = Left;   // the side where it begins
  bool clockwise = true;  // radial only
};

struct TextLook {
  Color color;
  Color outline{0, 0, 0, 1};  // The layout says how wide it is.
  Color shadow{0, 0, 0, 0};   // transparent for none
  Vector2 shadowOffset{1, -1};
  TextLook(Color color = {}) : color(color) {}
};

struct PaintPoint {
  Vector3 position;
  Vector2 uv;
  Color color;
};

class Painter {
 public:
  // State for what is drawn next; set it freely.
  Matrix4 transform;                   // leads to the area given to Begin, or to the world
  Color tint;                          // multiplied with all colours
  Color addedLight{0, 0, 0, 0};        // added to all colours
  float grey = 0;                      // 1 takes all colour out
  bool additive = false;               // adds light instead of covering
  void Use(const Material& material);  // takes these from its _Color, _AddColor, _Grey and its shader's blending

  // Begins to paint on the target, or on the screen. Whatever its size, `area` is what all of it shows.
  void Begin(const Rect& area, const Ref<Texture>& target = {});
  void End();

  // Only what lies inside all pushed rectangles is seen. Turned ones clip by their outer bounds.
  void PushClip(const Rect& rect);
  void PopClip();

  void Box(const Rect& rect, const BoxLook& look);
  // What a box certainly covers: a rectangle that touches neither its round corners nor its smooth edge.
  Rect InsideOf(const Rect& rect, float radius) const;
  // Without a texture or sprite the rectangle is plain. `uv` is 0..1.
  void Picture(const Rect& rect, const Ref<Texture>& texture, const Rect& uv, Color color = {}, float radius = 0);
  void Picture(const Rect& rect, const Ref<Sprite>& sprite, Color color = {}, float radius = 0);
  // These keep the sprite's size: its borders, or the sprite itself, which is repeated. `scale` is the size of one of
  // its pixels. Without `center` only the borders are drawn.
  void SlicedPicture(const Rect& rect, const Ref<Sprite>& sprite, Color color = {}, float scale = 1,
                     bool center = true);
  void TiledPicture(const Rect& rect, const Ref<Sprite>& sprite, Color color = {}, float scale = 1);
  void FilledPicture(const Rect& rect, const Ref<Sprite>& sprite, const FillLook& fill, Color color = {});
  void Line(std::span<const Vector2> points, float width, Color color, bool closed = false);
  void Triangles(std::span<const PaintPoint> points, std::span<const uint16_t> indices,
                 const Ref<Texture>& texture = {});
  // `topLeft` is where the upper left corner of the layout's box comes. The text is sharp as long as `transform`
  // doesn't turn or stretch it.
  void Text(Vector2 topLeft, const TextLayout& text, const TextLook& look = {});

  // A square around a place in the world that turns to the camera; without a texture a round dot.
  void FacingPicture(Vector3 at, float size, const Ref<Texture>& texture, const Rect& uv, Color color);

  Vector3 CameraForward() const { return Vector3::Cross(myRight, myUp); }  // the way the camera looks

  int DrawCalls() const { return myDrawCalls; }  // since Begin

 private:
  friend class SceneDrawer;
  using Vertex = Sheet::Vertex;
  void Start(const Matrix4& projection, const Ref<Texture>& target, const Rect& part, bool inWorld);
  void Reset(const Matrix4& to);
  void Flush();
  Rect OuterBox(const Rect& rect) const;  // the upright box around a rectangle, once it is transformed
  float PixelWidth() const;               // in the units of the area
  Vertex MakePen(const Ref<Texture>& texture, Color color);
  void BoxAround(const Rect& hole, const Rect& whole, const Vertex& pen);
  void Quad(const Rect& rect, const Rect& uv, const Vertex& pen, Pixel bottomColor);
  void Emit(const Vertex* corners, size_t count);  // a convex shape of up to four corners

  Sheet mySheet;
  Ref<Texture> myTexture;                   // of the shapes that come next
  std::vector<Rect> myClips;                // Each lies within the one before.
  Vector3 myRight{1, 0, 0}, myUp{0, 1, 0};  // as the camera sees them
  int myDrawCalls = 0;
};
