#pragma once
// The graphics interface as the classes of this folder share it; nobody else includes it.

#include <GLES3/gl3.h>

#include <initializer_list>
#include <optional>
#include <span>
#include <string>

#include "engine/draw/changed_parts.h"
#include "engine/draw/screen.h"

struct Sheet;

struct Gpu {
  // What is drawn from now on goes into this part of a texture's pixels, or of the screen's when it is null.
  static void SetTarget(Texture* target, const Rect& part);
  static void SetTarget(Texture* target) { SetTarget(target, {0, 0, SizeOf(target).x, SizeOf(target).y}); }
  static void Point(Texture* target, const Rect& part);  // SetTarget, without drawing what is waiting for the screen
  static Vector2 SizeOf(const Texture* target);
  // Takes over what is on the sheet. It is drawn on the screen when something else is about to be drawn, or at the end
  // of the frame.
  static void QueueSheet(Sheet& sheet);
  // Draws only these parts of the target, in pixels. For sheets that aren't in the world.
  static void DrawParts(const Sheet& sheet, std::span<const Rect> parts);
  // The upright box around the shapes between two indices of such a sheet, in pixels of the target, with smooth edges.
  static Rect AreaOf(const Sheet& sheet, size_t firstIndex, size_t endIndex);
  // A picture that stands behind all sheets of this frame, and what is new in it since the last one. It saves time only
  // without a graphics card, and comes before anything else is drawn in a frame; TakesBackground tells whether it is
  // so.
  static void SetBackground(const Ref<Texture>& picture, const ChangedParts& changed);
  static bool TakesBackground();
  // Without a graphics card slow movement is drawn in every second frame only, when this is true. `kSlow` is the number
  // of pixels by which something slow may be behind.
  static inline bool drawsSlow = true;
  static constexpr float kSlow = 3;
  static inline bool needsRedraw = true;  // The same sheets may look different from before, as the window has changed.
  static void Resolve();                  // To be called before the present target is read.
  // For the scissor test, which the caller switches on: wipes the depth of a rectangle, and its colours when there is
  // one. Nothing outside of the rectangle is drawn from then on.
  static void Clear(const Rect& part, const std::optional<Color>& color);
  // Copies a part of a target without smooth edges to the same place of the present one.
  static void Copy(const Texture& picture, const Rect& part);
  // Copies a part of a target without smooth edges to the same place of another one, and smooths the edges there. It is
  // fast only without a graphics card, as the processor has to read the pixels.
  static void CopySmoothed(const Texture& from, const Rect& part, const Texture& to);
  // A target without smooth edges into which only the user interface draws needs no depth. NeedDepth gives the present
  // target one, and is called before anything else is drawn.
  static void DropDepth(Texture& target);
  static void NeedDepth();
  static void Forget(Texture* texture);            // To be called when a texture is destroyed.
  static void NoteChange(const Texture& texture);  // To be called when its pixels change.
  // Another number after each change of the texture's pixels. 0 for null.
  static uint64_t LastChange(const Texture* texture);
  static void Bind(int unit, Texture* texture);  // null stands for a white one

  // Compiles a program, and returns its name for OpenGL. The attributes get the numbers 0, 1 and so on. An error has
  // what the compiler says.
  static uint32_t Program(const std::string& vertex, const std::string& fragment,
                          std::initializer_list<const char*> attributes);
  // To be called after each frame. When something was built or loaded, this soon gives the system what that has left:
  // the compiler of programs with its 7 MB, which is set up again within a few milliseconds, and gaps in the heap. Else
  // it does nothing, as drawing fills the other gaps again in the next frame. To give them back each time would make a
  // frame up to twice as dear.
  static void GiveMemoryBack();
  static inline bool hasLeftGaps = false;  // To be set whenever something was built or loaded.
  // Without a graphics card this waits until all that was asked for is drawn. The software rasteriser keeps each
  // triangle until then, so that a whole frame would take 20 MB and more, and the textures that it has read.
  static void FinishPart();
  // To be called with the number of triangles after a draw call. When many are waiting, it finishes the part.
  static void NoteTriangles(size_t count);

 private:
  friend struct Screen;
  static void ShowPicture();  // copies ourPicture to the window
  static Texture* ourTarget;
  static Ref<Texture>& ourPicture;  // what the screen shows, when it isn't drawn straight into a window
};
