#pragma once
// What is seen of a user interface: texts, pictures and shapes. Their members are plain data: change
// them at any time, and the next frame shows it and lays out anew what it moves.
//
//   myTitle->text = "Victory";
//   myIcon->sprite = sprite;
//   myBar->fillAmount = 0.4f;

#include "core/containers.h"
#include "engine/draw/material.h"
#include "engine/draw/painter.h"
#include "engine/draw/text_layout.h"
#include "engine/ui/layout_groups.h"
#include "engine/ui/theme.h"

class Graphic : public UIElement {
 public:
  Color color;
  bool touchable = true;   // catches touches; otherwise they go to what lies behind
  Ref<Material> material;  // its "_Color", "_AddColor" and "_Grey" change the look

  virtual void Paint(Painter&, const Rect&) {}        // into that rectangle of the node's own space
  virtual bool IsHit(Vector2) const { return true; }  // whether it catches a touch at that place of its rectangle
  virtual bool IsOpaque() const { return false; }     // whether nothing shows through its rectangle
  Graphic* AsGraphic() override { return this; }
  COMPONENT(Graphic, UIElement, color, touchable, material)
};

// A text. On a node with a picture it is the picture's caption, and layouts give it no room of its own.
class Label : public Graphic {
 public:
  Text text;
  TextRole role = TextRole::Body;  // The theme says how it looks. The next members replace what it says:
  float size = 0;                  // above 0
  float outlineWidth = -1;         // 0 or more
  Color outline{0, 0, 0, 0};       // one that isn't transparent
  Text font;
  TextAnchor alignment = TextAnchor::MiddleCenter;
  TextExcess excess = TextExcess::Show;
  bool wrap = true, bold = false, italic = false;
  float lineSpacing = 1;
  float fitMin = 0;      // above 0: the text shrinks down to this size to fit its rectangle
  Padding padding;       // between the rectangle and the text
  bool markup = false;   // <b>, <color=#RRGGBB> and so on; never for what players write
  bool growing = false;  // The player types it in an InputField, which sets this.

  float PreferredWidth() const;              // of the longest line, without wrapping
  float PreferredHeight(float width) const;  // wrapped to that width
  TextStyle Style(Vector2 box) const;        // with the theme's values filled in
  Ref<const TextLayout> GetLayout() const;   // as it is drawn, from the upper left corner of TextArea
  Rect TextArea() const;
  LayoutRoom RequestedRoom(int axis) override;
  void Paint(Painter& painter, const Rect& area) override;

  static constexpr LateStep kLateStep = LateStep::Widgets;
  void LateFrame() override;
  COMPONENT(Label, Graphic, text, role, size, outlineWidth, outline, font, alignment, excess, wrap, bold, italic,
            lineSpacing, fitMin, padding, markup)

 private:
  mutable Ref<const TextLayout> myLayout;  // as it was drawn last
  size_t myLaidOutFor = 0;                 // hash of the members that decide how much room it needs
};

ENUM(PictureMode, Simple, Sliced, Tiled, Filled)
ENUM(FillMethod, Horizontal, Vertical, Radial360)
ENUM(FillOrigin, Bottom, Right, Top, Left)

class Picture : public Graphic {
 public:
  Ref<Sprite> sprite;
  BoxStyle box = BoxStyle::None;  // a shape of the theme, drawn where there is no sprite
  PictureMode mode = PictureMode::Simple;
  FillMethod fillMethod = FillMethod::Horizontal;
  FillOrigin fillOrigin = FillOrigin::Left;
  float fillAmount = 1;  // 0..1: the part that is shown of a box, or in the mode Filled
  bool clockwise = true;
  bool keepAspect = false;
  float hitAlpha = 0;  // 0..1: it catches touches only where the sprite is at least that opaque

  void SetNativeSize();
  void Paint(Painter& painter, const Rect& area) override;
  bool IsHit(Vector2 local) const override;
  bool IsOpaque() const override;
  COMPONENT(Picture, Graphic, sprite, box, mode, fillMethod, fillOrigin, fillAmount, clockwise, keepAspect, hitAlpha)
};

class RawImage : public Graphic {
 public:
  Ref<Texture> texture;
  Rect uv{0, 0, 1, 1};
  void SetNativeSize();
  void Paint(Painter& painter, const Rect& area) override;
  bool IsOpaque() const override;
  COMPONENT(RawImage, Graphic, texture)
};
