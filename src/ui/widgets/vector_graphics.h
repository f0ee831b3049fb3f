#pragma once
// Graphics that draw shapes of their own in place of pictures.

#include "engine/ui/graphic.h"

struct PaintMesh {
  std::vector<PaintPoint> points;
  std::vector<uint16_t> indices;
};

// A ring within the rectangle, with the space inside and outside of it filled on demand.
class ImageCircle : public Graphic {
 public:
  PaintMesh Build(const Rect& area) const;
  void Paint(Painter& painter, const Rect& area) override;
  COMPONENT(ImageCircle, Graphic, myDrawLine, myLineWidth, mySegCount, myFillOut, myOutColor, myOutSize, myFillIn,
            myInColor)

 private:
  void DrawCircle(PaintMesh& mesh, int count, float innerRadius, float outerRadius, Color c) const;
  void FillCircle(PaintMesh& mesh, int count, float r, Color c) const;
  bool myDrawLine = true;
  float myLineWidth = 0;
  int32_t mySegCount = 32;  // 3 to 256
  bool myFillOut = false;
  Color myOutColor;
  float myOutSize = 2000;  // how far the outside reaches
  bool myFillIn = false;
  Color myInColor;
};

// A line from the upper left to the lower right corner that steps down in the middle, with a round and a
// square bend. Flipped it steps up.
class ImagePolyLine : public Graphic {
 public:
  float CornerLength = 10;  // size of the round bend
  float CornerStep = 0.1f;  // between two points of the round bend, as a part of its curve
  float lineWidth = 0;
  bool flip = false;
  PaintMesh Build(const Rect& area) const;
  void Paint(Painter& painter, const Rect& area) override;
  COMPONENT(ImagePolyLine, Graphic, CornerLength, CornerStep, lineWidth, flip)
};

// Lays its rectangle along a line between two points of the parent.
class ImageLine : public Component {
 public:
  void SetLine(Vector3 start, Vector3 end);
  void UpdateLine();
  void Enabled() override;
  COMPONENT(ImageLine, Component, myWidth, myStart, myEnd)

 private:
  float myWidth = 1;
  Vector3 myStart, myEnd;
};

// Any textured quads, each by four points in turn. The first one lies on top.
class UIVertexImage : public Graphic {
 public:
  Ref<Texture> MyTexture;
  std::vector<PaintPoint> MyVertices;  // drawn in the graphic's own colour
  void Paint(Painter& painter, const Rect& area) override;
  COMPONENT(UIVertexImage, Graphic, MyTexture)
};
