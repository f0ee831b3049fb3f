#pragma once
// The picture that the player sees: a window, or a picture in memory for tests and tools. Unless one
// is opened there are no graphics: everything keeps working, and drawing does nothing.

#include <string>

#include "engine/draw/texture.h"

struct SDL_Window;

struct Screen {
  static bool OpenWindow(const std::string& title, int width, int height, bool fullScreen = false);
  static bool OpenInMemory(int width, int height);
  static void Close();
  static bool HasGraphics() { return ourOpen; }
  static inline bool paused = false;  // frames then go on as without graphics
  static bool IsDrawing() { return ourOpen && !paused; }
  static SDL_Window* Window() { return ourWindow; }

  // Pixels. A window follows its own size at each Present; elsewhere Resize sets them.
  static int Width() { return ourWidth; }
  static int Height() { return ourHeight; }
  static float Aspect() { return static_cast<float>(ourWidth) / static_cast<float>(ourHeight); }
  static void Resize(int width, int height);

  static bool IsSoftware();             // the processor draws, for want of a graphics card
  static void SetSamples(int samples);  // a pixel, for smooth edges; 0 at first

  static void Clear(Color color);
  static void Present();           // a picture that is the same as the last one is neither drawn nor sent again
  static void RequestRedraw();     // the next one is, as the window may have lost it
  static Bitmap TakeScreenshot();  // what has been drawn since the last Present

 private:
  friend struct Gpu;
  static void DrawWaiting();
  static bool ourOpen;
  static int ourWidth, ourHeight;
  static SDL_Window* ourWindow;
};
