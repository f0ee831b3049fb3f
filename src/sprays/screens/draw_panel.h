#pragma once
// The window in which the player draws a spray. One finger pushes the pen about. The pen paints while another finger
// holds the pen's button; with a mouse the space bar does that, and the X key holds the eraser.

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

// Saves a picture with its palette. Returns false if that fails.
using IDrawSaver = std::function<bool(const Bitmap& picture, const List<int32_t>& colors)>;
IDrawSaver DrawSaver(const Text& fileName);  // saves it on the device, as the drawing of that name

class DrawPanel : public Component {
 public:
  void Init(const Bitmap& picture, const List<int32_t>& colors, IDrawSaver saver);
  void Init(int width, int height, IDrawSaver saver);  // begins with an empty picture
  // Calls `then` at once, or after the player has been asked whether he wants to save his changes.
  void Leave(Callback<void()> then);
  void OnOpen();
  void OnClose();
  void Created() override;
  void Disabled() override;
  void Destroyed() override;
  MESSAGES(OnOpen, OnClose)
  COMPONENT(DrawPanel, Component, myToolBar, myDrawPad, myPen, myPreview, myPreivewBG, myColorPicker, myBG)

 private:
  void EndOpenRecord();  // Ends a stroke or a change of colour that is under way, so that another step can begin.
  void SetPenDown(bool eraser, bool down);
  Routine DrawPenPath(bool eraser);
  void MoveHandler(bool starts);
  void ToggleGridHandler();
  void ClearHandler();
  void CancelHandler();
  bool Save();
  void KeepUnsaved();

  Weak<DrawToolBar> myToolBar;
  Weak<DrawPad> myDrawPad;
  Weak<DrawPen> myPen;
  Weak<RawImage> myPreview;
  Weak<TransparentBG> myPreivewBG;
  Weak<ColorPicker> myColorPicker;
  List<Weak<Node>> myBG;  // grids over the picture; the player's button shows one after the other, and then none
  size_t myBGIndex = 0;   // the one that is shown; myBG.size(): none
  DrawHistroy myHistory{Const::DRAW_HISTORY_SIZE};
  RoutineSlot myStroke;
  bool myStrokeErases = false;  // which tool the last stroke was begun with
  IDrawSaver mySaver;
};

// Asks how large a new spray shall be.
class ImageResulutionDialog : public Component {
 public:
  static void Open(Callback<void(int32_t side)> callback);  // `side` in pixels
  void Created() override;
  COMPONENT(ImageResulutionDialog, Component, myCancelBtn, myButtonPrefab)

 private:
  Weak<Button> myCancelBtn, myButtonPrefab;
  Callback<void(int32_t)> myCallback;
};
