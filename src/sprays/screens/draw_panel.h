#pragma once
// Where a spray is drawn. One finger pushes the pen about, and it paints while another holds its button; with a
// mouse, the space bar and the X key hold pen and eraser.

#include "core/callback.h"
#include "core/event.h"
#include "engine/node.h"
#include "protocol/const.h"
#include "sprays/draw_image.h"

class Button;
class ColorPicker;
class DrawPad;
class DrawPen;
class DrawToolBar;
class RawImage;
class TransparentBG;

// Keeps a picture with its palette; false when it couldn't.
using IDrawSaver = std::function<bool(const Bitmap& picture, const List<int32_t>& colors)>;
IDrawSaver DrawSaver(const Text& fileName);  // as that local spray

class DrawPanel : public Component {
 public:
  void Init(const Bitmap& picture, const List<int32_t>& colors, IDrawSaver saver);
  void Init(int width, int height, IDrawSaver saver);
  void OnOpen();
  void Created() override;
  MESSAGES(OnOpen)
  COMPONENT(DrawPanel, Component, myToolBar, myDrawPad, myPen, myPreview, myPreivewBG, myColorPicker, myBG)

 private:
  void EndOpenRecord();  // ends what still has a record open
  void SetPenDown(bool eraser, bool down);
  Routine DrawPenPath(bool eraser);
  void MoveHandler(bool starts);
  void ToggleGridHandler();
  void ClearHandler();
  bool Save();
  void CancelHandler();

  Weak<DrawToolBar> myToolBar;
  Weak<DrawPad> myDrawPad;
  Weak<DrawPen> myPen;
  Weak<RawImage> myPreview;
  Weak<TransparentBG> myPreivewBG;
  Weak<ColorPicker> myColorPicker;
  List<Weak<Node>> myBG;  // overlays, of which one or none is shown
  size_t myBGIndex = 0;
  DrawHistroy myHistory{Const::DRAW_HISTORY_SIZE};
  RoutineSlot myStroke;
  IDrawSaver mySaver;
};

class ImageResulutionDialog : public Component {
 public:
  static void Open(Callback<void(int32_t side)> callback);
  void Created() override;
  COMPONENT(ImageResulutionDialog, Component, myCancelBtn, myButtonPrefab)

 private:
  Weak<Button> myCancelBtn, myButtonPrefab;
  Callback<void(int32_t)> myCallback;
};
