#include "sprays/screens/draw_pad.h"

#include "engine/register_component.h"
#include "protocol/const.h"

// Gives a checkerboard the size that its template names.
class TransparentBGWrap : public Component {
 public:
  void Started() override;
  COMPONENT(TransparentBGWrap, Component, myWidth, myHeight, myBG)

 private:
  int32_t myWidth = 2, myHeight = 2;
  Weak<TransparentBG> myBG;
};

REGISTER_COMPONENT(TransparentBG)
REGISTER_COMPONENT(TransparentBGWrap)
REGISTER_COMPONENT(DrawGrid)
REGISTER_COMPONENT(DrawPad)

// ---- what lies below and over the picture

void TransparentBG::Init(int gridWidth, int gridHeight) {
  constexpr Color WHITE{0.7f, 0.7f, 0.7f, 1}, GRAY{0.55f, 0.55f, 0.55f, 1};
  auto& image = *node->Get<RawImage>();
  if (!image.texture) {
    Bitmap checkers(2, 2, GRAY);
    checkers.At(0, 0) = checkers.At(1, 1) = WHITE;
    image.texture = New<Texture>(checkers, Sampling::PixelatedRepeat);
  }
  // The texture has two squares in each direction, and is repeated.
  image.uv.width = static_cast<float>(gridWidth / 2);
  image.uv.height = static_cast<float>(gridHeight / 2);
}

void TransparentBGWrap::Started() { myBG->Init(myWidth, myHeight); }

void DrawGrid::Init(int gridCountX, int gridCountY) {
  // The border lies around the pad, so the grid is larger than that.
  auto withBorder = [&](int textureSize, int padSize) {
    return static_cast<float>((textureSize + 2 * myBorderSize) * padSize) / static_cast<float>(textureSize);
  };
  myRawImage->node->rect->SetSize(
      {withBorder(myTextureWidth, myDrawPad->PadWidth()), withBorder(myTextureHeight, myDrawPad->PadHeight())});
  Redraw(gridCountX, gridCountY);
}

void DrawGrid::Redraw(int gridCountX, int gridCountY) {
  if (gridCountX < 1 || gridCountY < 1) return;
  int border = myBorderSize, width = myTextureWidth + 2 * border, height = myTextureHeight + 2 * border;
  Bitmap grid(width, height);
  // Where a line begins, so that its middle lies between two pixels of the picture.
  auto beginOfLine = [&](int line, int inner, int count) {
    return border + line * inner / count - (myLineSize - 1) / 2;
  };
  for (int i = 0; i < gridCountY; ++i) {
    int y = beginOfLine(i, myTextureHeight, gridCountY);
    TextureUtils::DrawRect(grid, 0, y, width, y + myLineSize - 1, myLineColor);
  }
  for (int i = 0; i < gridCountX; ++i) {
    int x = beginOfLine(i, myTextureWidth, gridCountX);
    TextureUtils::DrawRect(grid, x, 0, x + myLineSize - 1, height, myLineColor);
  }
  // DrawRect also fills the row or column at which it ends. So the border is one pixel thicker at the left and at the
  // bottom, where it hides the first grid lines.
  for (int y : {0, height - border}) TextureUtils::DrawRect(grid, 0, y, width, y + border, myBorderColor);
  for (int x : {0, width - border}) TextureUtils::DrawRect(grid, x, 0, x + border, height, myBorderColor);
  myRawImage->texture = New<Texture>(grid);
}

// ---- the pad

bool DrawPad::CheckSize(int width, int height) { return width == height && Const::SUPPORT_RESULUTION.contains(width); }

bool DrawPad::Init(const Bitmap& picture, DrawHistroy& history) {
  if (!CheckSize(picture.Width(), picture.Height())) {
    LogUtils::Error("Unsupport image size, width:{}, height:{}", picture.Width(), picture.Height());
    return false;
  }
  myDrawImage = New<DrawImage>(picture);
  myHistory = &history;
  mySide = picture.Width();  // CheckSize lets only squares pass.
  mySpacing =
      Vector2{static_cast<float>(PadWidth()), static_cast<float>(PadHeight())} * (1.f / static_cast<float>(mySide));
  myRawImage->texture = myDrawImage->GetTexture();
  myDrawGrid->Init(mySide, mySide);
  myTransparentBG->Init(mySide, mySide);
  return true;
}

void DrawPad::StartRecord() { myDrawImage->StartRecord(); }

void DrawPad::EndRecord() {
  if (auto before = myDrawImage->EndRecord()) myHistory->PushUndo({myDrawImage, std::move(*before)});
}

void DrawPad::DoPaint(Color color, Vector3 penPos, Vector3 lastPos) {
  myDrawImage->DoPaint(color, World2ImagePos(penPos), World2ImagePos(lastPos));
}

void DrawPad::Move(Vector2 dir) { myDrawImage->Move(dir); }
void DrawPad::Fill(Color color, Vector3 penPos) {
  StartRecord();
  myDrawImage->Fill(color, World2ImagePos(penPos));
  EndRecord();
}
void DrawPad::Clear() {
  StartRecord();
  myDrawImage->Clear();
  EndRecord();
}

void DrawPad::EndReplaceColor(bool isConfirm) {
  if (isConfirm) return EndRecord();
  if (auto before = myDrawImage->EndRecord()) myDrawImage->SwapBuffer(*before);
}

void DrawPad::Scale(int scale, Vector3 scaleCenter) {
  int visiblePixels = mySide / scale;  // in each direction
  myDrawGrid->Redraw(visiblePixels, visiblePixels);
  myTransparentBG->Init(visiblePixels, visiblePixels);

  // The pad shows the part around that place, but nothing beyond the picture's edges.
  int half = visiblePixels / 2;
  auto [x, y] = World2ImagePos(scaleCenter);
  PixelPos middle{std::clamp(x, half, mySide - half), std::clamp(y, half, mySide - half)};
  myRawImage->node->SetLocalPosition(Image2PadPos(middle) * static_cast<float>(-scale));
  myRawImage->node->SetLocalScale(static_cast<float>(scale));
}

int DrawPad::PadWidth() const { return static_cast<int>(myRawImage->node->rect->Width()); }
int DrawPad::PadHeight() const { return static_cast<int>(myRawImage->node->rect->Height()); }
Vector3 DrawPad::World2PadPos(Vector3 pos) const { return myRawImage->node->ToLocal(pos); }
Vector3 DrawPad::Pad2WorldPos(Vector3 pos) const { return myRawImage->node->ToWorld(pos); }

// Places on the pad count from its middle, pixels of the picture from its lower left corner.
PixelPos DrawPad::Pad2ImagePos(Vector3 pos) const {
  auto pixel = [&](float padPos, int padSize, float spacing) {
    return std::clamp(static_cast<int>((padPos + static_cast<float>(padSize / 2)) / spacing), 0, mySide - 1);
  };
  return {pixel(pos.x, PadWidth(), mySpacing.x), pixel(pos.y, PadHeight(), mySpacing.y)};
}

Vector3 DrawPad::Image2PadPos(PixelPos pos) const {
  return {static_cast<float>(pos.x) * mySpacing.x - static_cast<float>(PadWidth() / 2),
          static_cast<float>(pos.y) * mySpacing.y - static_cast<float>(PadHeight() / 2), 0};
}
