#pragma once
// The small picture that a player draws, and the steps that can be taken back. (0, 0) is its lower left pixel.

#include <memory>
#include <optional>

#include "engine/draw/texture.h"

struct PixelPos {
  int x = 0, y = 0;
  bool operator==(const PixelPos&) const = default;
};

struct TextureUtils {
  static void DrawRect(Bitmap& tex, int minx, int miny, int maxx, int maxy, Color color);  // with both ends, clipped
  static void DrawRectBorder(Bitmap& tex, int minx, int miny, int width, int height, Color color);
  static void DrawLine(Bitmap& tex, int x0, int y0, int x1, int y1, Color color);
  static void ReplaceColor(Bitmap& tex, Color source, Color target);
  static void Move(Bitmap& tex, Vector2 dir);  // by one pixel; what leaves comes back at the other edge

  static bool IsEqual(Color a, Color b);  // or one step of eight bits apart
  static int32_t Color2Int(Color color);  // red in the top byte
  static Color Int2Color(int32_t value);
  struct Hsv {
    int h = 0;  // degrees
    float s = 0, v = 0;
  };
  static Color Convert2RGB(int h, float s, float v);
  static Hsv Convert2HSV(Color color);
};

class DrawImage : public RefCounted {
 public:
  static constexpr Color kTransparent{0, 0, 0, 0};
  struct Patch {
    PixelPos at;
    Bitmap pixels;
  };

  explicit DrawImage(Bitmap pixels);
  const Bitmap& Pixels() const { return myPixels; }
  const Ref<Texture>& GetTexture() const { return myTexture; }  // shows every change

  // What happens between these two is one step. It gives what was there before, if anything was touched.
  void StartRecord();
  std::optional<Patch> EndRecord();
  void SwapBuffer(Patch& patch);

  void DoPaint(Color color, PixelPos pos, PixelPos lastPos);
  void Fill(Color color, PixelPos pos);
  void ReplaceColor(Color source, Color target);
  void Move(Vector2 dir);
  void Clear();
  Color GetPixel(PixelPos pos) const { return myPixels.At(pos.x, pos.y); }
  void SetPixel(Color color, PixelPos pos);
  bool IsEmpty(PixelPos pos) const { return TextureUtils::IsEqual(GetPixel(pos), kTransparent); }

 private:
  void UpdateDirtyRect(PixelPos pos);
  void ChangedAll();
  Bitmap myPixels;
  Ref<Texture> myTexture;
  std::optional<Bitmap> myBackupPixels;
  PixelPos myDirtyMin, myDirtyMax;
};

// Holds the other state of a part of the picture, so that undoing and redoing are the same.
struct PaintUndoItem {
  Ref<DrawImage> myImage;
  DrawImage::Patch myBuffer;
  int64_t myOpTime = 0;  // counts the steps of its history
  void Pop() { myImage->SwapBuffer(myBuffer); }
};

class DrawHistroy {
 public:
  explicit DrawHistroy(size_t maxStep) : myMaxStep(maxStep) {}
  void PushUndo(PaintUndoItem undoItem);  // what was undone can still be redone
  void Undo();
  void Redo();
  void Clear();
  void Save() { myLastSaveTime = myClock; }
  bool DirtySinceLastSave() const;

 private:
  using Stack = std::vector<PaintUndoItem>;
  static void PopStack(Stack& fromStack, Stack& toStack);
  Stack myUndoStack, myRedoStack;
  size_t myMaxStep;
  int64_t myClock = 0, myLastSaveTime = 0;
};
