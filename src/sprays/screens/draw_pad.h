#pragma once
// Shows the picture that is drawn, zooms into it, and makes one step of the history out of each thing done to it.
// Places are those of the world; the pad's own count from its middle, whatever the zoom.

#include "engine/node.h"
#include "sprays/draw_image.h"

class DrawPad;
class RawImage;

// A checker for each pixel, to be seen where the picture is transparent.
class TransparentBG : public Component {
 public:
  void Init(int gridWidth, int gridHeight);
  COMPONENT(TransparentBG, Component)
};

class DrawGrid : public Component {
 public:
  void Init(int gridCountX, int gridCountY);
  void Redraw(int gridCountX, int gridCountY);
  COMPONENT(DrawGrid, Component, myDrawPad, myBorderSize, myLineSize, myLineColor, myBorderColor, myTextureWidth,
            myTextureHeight, myRawImage)

 private:
  Weak<DrawPad> myDrawPad;
  Weak<RawImage> myRawImage;
  int32_t myBorderSize = 2, myLineSize = 1, myTextureWidth = 512, myTextureHeight = 512;
  Color myLineColor{0.5f, 0.5f, 0.5f, 1}, myBorderColor{0, 0, 0, 1};
};

class DrawPad : public Component {
 public:
  static bool CheckSize(int width, int height);
  bool Init(const Bitmap& picture, DrawHistroy& history);  // false, and logged, for a size that it doesn't take
  DrawImage& Image() const { return *myDrawImage; }

  void StartRecord();
  void EndRecord();
  void DoPaint(Color color, Vector3 penPos, Vector3 lastPos);  // these two within a record
  void Move(Vector2 dir);
  void Fill(Color color, Vector3 penPos);
  void Clear();
  void EndReplaceColor(bool isConfirm);  // ends its record; what isn't confirmed is taken back
  void Scale(int scale, Vector3 scaleCenter);

  int PadWidth() const;
  int PadHeight() const;
  Vector3 World2PadPos(Vector3 pos) const;
  Vector3 Pad2WorldPos(Vector3 pos) const;
  PixelPos Pad2ImagePos(Vector3 pos) const;  // the nearest one
  Vector3 Image2PadPos(PixelPos pos) const;  // its lower left corner
  PixelPos World2ImagePos(Vector3 pos) const { return Pad2ImagePos(World2PadPos(pos)); }
  COMPONENT(DrawPad, Component, myRawImage, myTransparentBG, myDrawGrid)

 private:
  Weak<RawImage> myRawImage;
  Weak<TransparentBG> myTransparentBG;
  Weak<DrawGrid> myDrawGrid;
  Ref<DrawImage> myDrawImage;
  Ptr<DrawHistroy> myHistory;
  int mySide = 0;  // in pixels
  Vector2 mySpacing;
};
