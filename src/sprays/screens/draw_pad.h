#pragma once
// Shows the picture that the player draws, zooms into it, and makes a step that can be undone of each change.
//
// There are three kinds of places: the pen's in the world ("World"), those on the pad, counted from its middle in the
// units of the window without zoom ("Pad"), and pixels of the picture ("Image").

#include "engine/node.h"
#include "sprays/draw_image.h"

class DrawPad;
class RawImage;

// A checkerboard with a square for each pixel. It shows where the picture is transparent.
class TransparentBG : public Component {
 public:
  void Init(int gridWidth, int gridHeight);
  COMPONENT(TransparentBG, Component)
};

// The lines between the pixels.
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
  static bool CheckSize(int width, int height);            // whether sprays can have this size
  bool Init(const Bitmap& picture, DrawHistroy& history);  // False, and logged, for a picture of another size.
  DrawImage& Image() const { return *myDrawImage; }

  // DoPaint and Move are to be called between StartRecord and EndRecord: all that happens there is one step. Fill and
  // Clear are steps of their own.
  void StartRecord();
  void EndRecord();  // does nothing if no record has been started
  void DoPaint(Color color, Vector3 penPos, Vector3 lastPos);
  void Move(Vector2 dir);
  void Fill(Color color, Vector3 penPos);
  void Clear();
  void EndReplaceColor(bool isConfirm);  // like EndRecord; if `isConfirm` is false, takes the changes back
  // Shows a part of the picture, `scale` times as large, around that place.
  void Scale(int scale, Vector3 scaleCenter);

  int PadWidth() const;
  int PadHeight() const;
  Vector3 World2PadPos(Vector3 pos) const;
  Vector3 Pad2WorldPos(Vector3 pos) const;
  PixelPos Pad2ImagePos(Vector3 pos) const;  // For a place beside the picture, the nearest pixel.
  Vector3 Image2PadPos(PixelPos pos) const;  // the pixel's lower left corner
  PixelPos World2ImagePos(Vector3 pos) const { return Pad2ImagePos(World2PadPos(pos)); }
  COMPONENT(DrawPad, Component, myRawImage, myTransparentBG, myDrawGrid)

 private:
  Weak<RawImage> myRawImage;
  Weak<TransparentBG> myTransparentBG;
  Weak<DrawGrid> myDrawGrid;
  Ref<DrawImage> myDrawImage;
  Ptr<DrawHistroy> myHistory;
  int mySide = 0;     // width and height of the picture, in pixels
  Vector2 mySpacing;  // size of a pixel on the pad
};
