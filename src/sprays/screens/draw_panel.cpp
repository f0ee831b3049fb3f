#include "sprays/screens/draw_panel.h"

#include "engine/input.h"
#include "engine/register_component.h"
#include "sprays/local_image_manager.h"
#include "sprays/screens/color_picker.h"
#include "sprays/screens/draw_pad.h"
#include "ui/controls/ugui_event_listener.h"
#include "ui/dialogs/button3_dialog.h"
#include "ui/dialogs/prompts.h"
#include "ui/parts.h"
#include "ui/windows/popup_window.h"
#include "ui/windows/window_buttons.h"

IDrawSaver DrawSaver(const Text& fileName) {
  return [=](const Bitmap& picture, const List<int32_t>& colors) {
    return LocalImageManager::Instance()->SaveImage(fileName, picture.Png(), colors);
  };
}

// ---- the pen. It moves as far as the finger moves, but doesn't jump to the finger, which would cover it.

class DrawPen : public Component, public IDragHandler {
 public:
  Vector3 PenPos() const { return myPen->Position(); }
  void SetPenColor(Color color);
  void Change2Eraser(bool value);
  void Show(bool shown) { myPen->SetActive(shown); }
  void OnDrag(PointerEvent& event) override;
  COMPONENT(DrawPen, Component, myPen, myPenImage, myEraserObj, myPad)

 private:
  Weak<Node> myPen, myEraserObj;
  Weak<Picture> myPenImage;
  Weak<DrawPad> myPad;
};
REGISTER_COMPONENT(DrawPen)

// With a transparent colour the pen is shown white, since one must see it.
void DrawPen::SetPenColor(Color color) { myPenImage->color = color.a == 0 ? Color() : color; }
void DrawPen::Change2Eraser(bool value) {
  Parts::Show(myPenImage, !value);
  Parts::Show(myEraserObj, value);
}

void DrawPen::OnDrag(PointerEvent& event) {
  Vector3 pos =
      myPad->World2PadPos(PenPos() + Vector3{event.delta.x, event.delta.y, 0} * (1 / Canvas::PixelsPerUnit()));
  auto within = [](float padPos, int padSize) {
    float half = static_cast<float>(padSize) / 2;
    return std::clamp(padPos, -half, half);
  };
  myPen->SetPosition(myPad->Pad2WorldPos({within(pos.x, myPad->PadWidth()), within(pos.y, myPad->PadHeight()), 0}));
}

// One of the four arrows that move the picture by a pixel.
class MoveImageBtn : public WindowBtn {
 public:
  COMPONENT(MoveImageBtn, WindowBtn, myPad, myDir)

 private:
  void Click() override { myPad->Move(myDir); }
  Weak<DrawPad> myPad;
  Vector2 myDir;
};
REGISTER_COMPONENT(MoveImageBtn)

// ---- the tools. While the player moves the picture, only the buttons for the grid and for saving work.

class DrawToolBar : public Component {
 public:
  Event<bool> OnPen, OnEraser, OnMove;  // with true when the player begins, with false when he ends
  Event<> OnUndo, OnRedo, OnFill, OnToggleGrid, OnSave, OnCancel, OnClear;
  Event<int> OnScale;
  int ScaleRate() const { return 1 << myScaleIndex; }  // 1, 2, 4 or 8

  void Cancel() {
    if (!myIsMoveMode) OnCancel();
  }
  void Created() override;
  void EachFrame() override;
  void Disabled() override;
  COMPONENT(DrawToolBar, Component, myPenBtn, myEraserBtn, myUndoBtn, myRedoBtn, myScaleBtn, myFillBtn, myShowGridBtn,
            mySaveBtn, myCancelBtn, myClearBtn, myMoveBtn, myScaleRateText, myMoveModeBG, myMoveMask, myMoveArrow)

 private:
  void SetMoveMode(bool on);
  void ScaleClick();
  Weak<Node> myPenBtn, myEraserBtn, myMoveModeBG, myMoveMask, myMoveArrow;
  Weak<Button> myUndoBtn, myRedoBtn, myScaleBtn, myFillBtn, myShowGridBtn, mySaveBtn, myCancelBtn, myClearBtn,
      myMoveBtn;
  Weak<Label> myScaleRateText;
  int myScaleIndex = 0;
  bool myIsMoveMode = false;
};
REGISTER_COMPONENT(DrawToolBar)

// Pen and eraser work for as long as their button is held. Most buttons rest while the player moves the picture.
void DrawToolBar::Created() {
  for (auto [button, event] : {std::pair(myPenBtn, &OnPen), std::pair(myEraserBtn, &OnEraser)}) {
    UGUIEventListener::Get(*button).onPress.Add(this, [=, this](Node&, bool down, PointerEvent&) {
      if (!myIsMoveMode) (*event)(down);
    });
  }
  for (auto [button, event] :
       {std::pair(myUndoBtn, &OnUndo), std::pair(myRedoBtn, &OnRedo), std::pair(myFillBtn, &OnFill),
        std::pair(myCancelBtn, &OnCancel), std::pair(myClearBtn, &OnClear)}) {
    button->OnClick.Add(this, [=, this] {
      if (!myIsMoveMode) (*event)();
    });
  }
  myScaleBtn->OnClick.Add(this, &DrawToolBar::ScaleClick);
  myShowGridBtn->OnClick.Add(this, [this] { OnToggleGrid(); });
  mySaveBtn->OnClick.Add(this, [this] { OnSave(); });
  myMoveBtn->OnClick.Add(this, [this] {
    bool starts = !myIsMoveMode;
    OnMove(starts);
    SetMoveMode(starts);
  });
}

void DrawToolBar::EachFrame() {
  // Keys count only while no other window lies over this one. A key may come up at any time.
  auto* top = WindowManager::Instance()->GetTopPage();
  bool listens = top && node->IsBelow(*top->node);
  for (auto [key, event] : {std::pair(KeyCode::Space, &OnPen), std::pair(KeyCode::X, &OnEraser)}) {
    if (!myIsMoveMode && listens && Input::KeyWentDown(key)) (*event)(/*down=*/true);
    if (!myIsMoveMode && Input::KeyWentUp(key)) (*event)(/*down=*/false);
  }
}

void DrawToolBar::Disabled() { SetMoveMode(false); }

void DrawToolBar::SetMoveMode(bool on) {
  myIsMoveMode = on;
  for (auto& part : {myMoveModeBG, myMoveMask, myMoveArrow}) Parts::Show(part, on);
}

void DrawToolBar::ScaleClick() {
  constexpr int kRates = 4;
  if (myIsMoveMode) return;
  myScaleIndex = (myScaleIndex + 1) % kRates;
  myScaleRateText->text = Format("x{0}", ScaleRate());
  Parts::Show(myScaleRateText, ScaleRate() > 1);
  OnScale(ScaleRate());
}

// ---- the window

REGISTER_COMPONENT(DrawPanel)

void DrawPanel::Created() {
  auto& tools = *myToolBar;
  // The player may take the other tool before he lets go of the first one. Then the other one goes on drawing, and it
  // doesn't matter any more when he lets go of the first.
  auto use = [this](bool eraser, bool down) {
    bool isToolInUse = myStrokeErases == eraser;
    if (down || isToolInUse) SetPenDown(eraser, down);
  };
  tools.OnPen.Add(this, [=](bool down) { use(/*eraser=*/false, down); });
  tools.OnEraser.Add(this, [=](bool down) { use(/*eraser=*/true, down); });
  tools.OnUndo.Add(this, [this] {
    EndOpenRecord();
    myHistory.Undo();
  });
  tools.OnRedo.Add(this, [this] {
    EndOpenRecord();
    myHistory.Redo();
  });
  tools.OnScale.Add(this, [this](int scale) { myDrawPad->Scale(scale, myPen->PenPos()); });
  tools.OnFill.Add(this, [this] {
    EndOpenRecord();
    myDrawPad->Fill(myColorPicker->CurrentColor(), myPen->PenPos());
  });
  tools.OnToggleGrid.Add(this, &DrawPanel::ToggleGridHandler);
  tools.OnSave.Add(this, &DrawPanel::Save);
  tools.OnCancel.Add(this, &DrawPanel::CancelHandler);
  node->Get<PopupWindow>()->OnEscapeClickEvent.Add(this, [this](PopupWindow&) {
    if (myColorPicker->IsEditing()) return myColorPicker->FinishEdit();
    myToolBar->Cancel();
  });
  tools.OnClear.Add(this, &DrawPanel::ClearHandler);
  tools.OnMove.Add(this, &DrawPanel::MoveHandler);

  auto& picker = *myColorPicker;
  picker.OnColorChanged.Add(myPen.get(), &DrawPen::SetPenColor);
  picker.OnColorReplaceStart.Add(this, [this] {
    SetPenDown(/*eraser=*/false, /*down=*/false);
    myDrawPad->StartRecord();
  });
  picker.OnColorReplace.Add(this, [this](Color old, Color color) { myDrawPad->Image().ReplaceColor(old, color); });
  picker.OnColorReplaceEnd.Add(myDrawPad.get(), &DrawPad::EndReplaceColor);
}

void DrawPanel::OnOpen() {
  myPen->Show(true);
  myPen->Change2Eraser(false);
}

// Another window covers this one, and the tools forget what is held. A stroke or a move that is under way ends here.
void DrawPanel::Disabled() { MoveHandler(/*starts=*/false); }

void DrawPanel::Init(int width, int height, IDrawSaver saver) {
  Init(Bitmap(width, height), /*colors=*/{}, std::move(saver));
}

void DrawPanel::Init(const Bitmap& picture, const List<int32_t>& colors, IDrawSaver saver) {
  myHistory.Clear();
  // If the pad doesn't take the picture, the last one is still there, and would be saved under the new name.
  if (!myDrawPad->Init(picture, myHistory)) return Prompts::CloseWindowOf(*this);
  myDrawPad->Scale(myToolBar->ScaleRate(), myPen->PenPos());  // The tool bar keeps the last picture's zoom.
  myPreview->texture = myDrawPad->Image().GetTexture();
  myPreivewBG->Init(picture.Width(), picture.Height());
  myColorPicker->LoadColors(colors);
  mySaver = std::move(saver);
}

void DrawPanel::EndOpenRecord() {
  SetPenDown(/*eraser=*/false, /*down=*/false);
  myColorPicker->FinishEdit();
}

// From pen down to pen up is one step that the player can undo.
void DrawPanel::SetPenDown(bool eraser, bool down) {
  if (myStroke.IsRunning()) {
    myStroke.Stop();
    myDrawPad->EndRecord();
  }
  myPen->Change2Eraser(eraser && down);
  if (!down) return;
  myColorPicker->FinishEdit();
  myDrawPad->StartRecord();
  myStrokeErases = eraser;
  Run(myStroke, DrawPenPath(eraser));
}

// Draws a line in each frame, from where the pen was in the last one. This never ends by itself: SetPenDown stops it
// when the pen is lifted.
Routine DrawPanel::DrawPenPath(bool eraser) {
  for (Vector3 lastPos = myPen->PenPos();;) {
    myDrawPad->DoPaint(eraser ? DrawImage::kTransparent : myColorPicker->CurrentColor(), myPen->PenPos(), lastPos);
    lastPos = myPen->PenPos();
    co_await NextFrame();
  }
}

// All moves until the end are one step that the player can undo. The end may also be called when none has begun:
// EndRecord does nothing without an open step.
void DrawPanel::MoveHandler(bool starts) {
  EndOpenRecord();
  myPen->Show(!starts);
  if (starts)
    myDrawPad->StartRecord();
  else
    myDrawPad->EndRecord();
}

void DrawPanel::ToggleGridHandler() {
  myBGIndex = (myBGIndex + 1) % (myBG.size() + 1);
  for (size_t i = 0; i < myBG.size(); ++i) myBG[i]->SetActive(i == myBGIndex);
}

void DrawPanel::ClearHandler() {
  EndOpenRecord();
  Prompts::Ask({myDrawPad.get(), &DrawPad::Clear}, "确定要清空画板？");
}

bool DrawPanel::Save() {
  EndOpenRecord();
  // The player may be moving the picture. What he has moved so far is saved, too, so a new step begins here.
  myDrawPad->EndRecord();
  myDrawPad->StartRecord();
  bool saved = mySaver(myDrawPad->Image().Pixels(), myColorPicker->GetColors());
  if (saved) myHistory.Save();
  Prompts::Tell(saved ? "保存成功" : "SaveFileFailed");
  return saved;
}

void DrawPanel::Leave(Callback<void()> then) {
  EndOpenRecord();
  if (!myHistory.DirtySinceLastSave()) return then();
  auto saveFirst = [=, this] {
    if (Save()) then();
  };
  auto giveUp = [=, this] {
    MoveHandler(/*starts=*/false);  // What he has just moved is given up, too.
    myHistory.Save();               // There is nothing left that should be saved.
    then();
  };
  Button3Dialog::Popup(LanguageManager::GetText("退出以前需要保存吗？"), {this, saveFirst}, {this, giveUp});
}

// A match that begins by itself, such as one of a cup, takes the window away without asking. So does a challenge that
// the player accepts for his guild. What he hasn't saved becomes a drawing of its own, so that the one that he was
// changing stays as it was. If his list is full already, he sees the new drawing once he has deleted another.
void DrawPanel::KeepUnsaved() {
  // When the program ends, what is needed for saving may be gone before this window.
  if (World::IsShuttingDown() || !LocalImageManager::Instance()) return;
  if (!myHistory.DirtySinceLastSave()) return;
  DrawSaver(LocalImageManager::GetNewSpray())(myDrawPad->Image().Pixels(), myColorPicker->GetColors());
  myHistory.Save();
}

void DrawPanel::OnClose() {
  MoveHandler(/*starts=*/false);  // A stroke or a move that is under way belongs to the drawing, too.
  KeepUnsaved();
}

void DrawPanel::Destroyed() { KeepUnsaved(); }

void DrawPanel::CancelHandler() {
  Leave({this, [this] { Prompts::CloseWindowOf(*this); }});
}

// ---- the size of a new one

REGISTER_COMPONENT(ImageResulutionDialog)

void ImageResulutionDialog::Open(Callback<void(int32_t)> callback) {
  WindowManager::Open<ImageResulutionDialog>()->myCallback = std::move(callback);
}

void ImageResulutionDialog::Created() {
  // Closes the window, and gives back the callback, which is then called with the chosen size.
  auto close = [this] {
    Prompts::CloseWindowOf(*this);
    return std::exchange(myCallback, {});
  };
  myCancelBtn->OnClick.Add(this, close);
  UIUtils::FillList(*myButtonPrefab, Const::SUPPORT_RESULUTION, [&](Button& button, int32_t side) {
    // Each button shows a checkerboard (TransparentBG), which is finer for a larger drawing. With a square for each
    // pixel of the drawing, the squares would be too small to be seen.
    constexpr int32_t kPixelsPerSquare = 4;  // in each direction
    button.node->name = button.node->Get<Label>()->text = Format("{0}x{0}", side);
    button.node->GetBelow<TransparentBG>(/*includeInactive=*/true)
        ->Init(side / kPixelsPerSquare, side / kPixelsPerSquare);
    button.OnClick.Add(this, [=] { close()(side); });
  });
}
