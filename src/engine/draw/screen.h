#pragma once
// The picture that the player sees: a window, or a picture in memory for tests and tools. Unless one
// is opened there are no graphics: everything keeps working, and drawing does nothing.

#include <atomic>
#include <string>

#include "engine/draw/texture.h"

struct SDL_Window;

struct Screen {
  // False, with the reason in the log, when there is no display or no graphics.
  static bool OpenWindow(const std::string& title, int width, int height, bool fullScreen = false);
  static bool OpenInMemory(int width, int height);
  static void Close();
  static bool HasGraphics() { return ourOpen; }  // any thread
  static inline bool paused = false;             // While it is true, frames go on without being drawn.
  static bool IsDrawing() { return ourOpen && !paused; }
  static SDL_Window* Window() { return ourWindow; }  // null for a picture in memory

  // Pixels. A window follows its own size at each Present; elsewhere Resize sets them.
  static int Width() { return ourWidth; }
  static int Height() { return ourHeight; }
  static float Aspect() { return static_cast<float>(ourWidth) / static_cast<float>(ourHeight); }
  static void Resize(int width, int height);

  static bool IsSoftware();             // Whether the processor draws, as there is no graphics card.
  static void SetSamples(int samples);  // How often each pixel is drawn, for smooth edges. 0 at first, for once.

  static void Clear(Color color);  // begins a new picture
  static void Present();           // Shows it. One that is the same as the last isn't even drawn.
  static void RequestRedraw();     // The next picture is shown even if it is the same, as the window may have lost it.
  static Bitmap TakeScreenshot();  // what has been drawn since the last Clear

 private:
  friend struct Gpu;
  static void DrawWaiting();  // the sheets that Gpu::QueueSheet has taken
  static bool DrawChanges();  // since the last frame; false when the screen stays as it is
  static std::atomic<bool> ourOpen;
  static int ourWidth, ourHeight;
  static SDL_Window* ourWindow;
};
