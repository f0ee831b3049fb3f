#pragma once
// The small picture that a player draws, and the steps that he can undo and redo. (0, 0) is the lower left pixel.
//
//   image->StartRecord();
//   image->DoPaint(color, pos, lastPos);
//   if (auto before = image->EndRecord()) history.PushUndo({image, std::move(*before)});

#include <memory>
#include <optional>

#include "engine/draw/texture.h"

struct PixelPos {
  int x = 0, y = 0;
  bool operator==(const PixelPos&) const = default;
};

struct TextureUtils {
  // Fills all pixels from min to max, both included. What lies outside of the picture is left out.
  static void DrawRect(Bitmap& tex, int minx, int miny, int maxx, int maxy, Color color);
  static void DrawRectBorder(Bitmap& tex, int minx, int miny, int width, int height, Color color);
  static void DrawLine(Bitmap& tex, int x0, int y0, int x1, int y1, Color color);
  static void ReplaceColor(Bitmap& tex, Color source, Color target);
  // Moves the picture by one pixel: `dir` is one to a side, up or down. What leaves it comes in at the opposite edge.
  static void Move(Bitmap& tex, Vector2 dir);

  static bool IsEqual(Color a, Color b);  // Also true for colours whose bytes differ by one at most.
  static int32_t Color2Int(Color color);  // Red is the highest byte, alpha the lowest.
  static Color Int2Color(int32_t value);
  struct Hsv {
    int h = 0;           // hue in degrees
    float s = 0, v = 0;  // saturation and brightness, 0 to 1
  };
  static Color Convert2RGB(int h, float s, float v);
  static Hsv Convert2HSV(Color color);
};

class DrawImage : public RefCounted {
 public:
  static constexpr Color kTransparent{0, 0, 0, 0};
  struct Patch {      // a part of the picture as it was at some time
    PixelPos corner;  // the lower left one
    Bitmap pixels;
  };

  explicit DrawImage(Bitmap pixels);
  const Bitmap& Pixels() const { return myPixels; }
  const Ref<Texture>& GetTexture() const { return myTexture; }  // follows every change

  // All changes between these two make one step that can be undone. EndRecord returns the changed part as it was
  // before, or nothing if no pixel was touched.
  void StartRecord();
  std::optional<Patch> EndRecord();
  void SwapBuffer(Patch& patch);  // Exchanges the patch with what the picture shows in its place.

  void DoPaint(Color color, PixelPos pos, PixelPos lastPos);  // a line between the two
  void Fill(Color color, PixelPos pos);  // that pixel, and all of the same colour that are joined to it
  // Begins with the picture as it was at StartRecord, so that the player can try one target after another. Otherwise
  // what looks like a target for a moment would go on with it.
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

// One step. `myBuffer` is the changed part as it was before the step or, once that is undone, as it was after it. So
// undoing and redoing are the same: the picture and the buffer exchange that part.
struct PaintUndoItem {
  Ref<DrawImage> myImage;
  DrawImage::Patch myBuffer;
  int64_t myOpTime = 0;  // number of the step since the history began; set by PushUndo
  void Pop() { myImage->SwapBuffer(myBuffer); }
};

class DrawHistroy {
 public:
  explicit DrawHistroy(size_t maxStep) : myMaxStep(maxStep) {}  // It forgets the oldest step when there are more.
  void PushUndo(PaintUndoItem undoItem);                        // Undone steps can still be redone afterwards.
  void Undo();
  void Redo();
  void Clear();
  void Save() { myLastSaveTime = myClock; }  // The picture was saved as it is.
  bool DirtySinceLastSave() const;           // False if the player has only undone steps since.

 private:
  using Stack = std::vector<PaintUndoItem>;
  static void PopStack(Stack& fromStack, Stack& toStack);
  Stack myUndoStack, myRedoStack;
  size_t myMaxStep;
  int64_t myClock = 0, myLastSaveTime = 0;
};
