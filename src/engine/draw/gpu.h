#pragma once
// The graphics interface as the classes of this folder share it; nobody else includes it.

#include <GLES3/gl3.h>

#include <initializer_list>
#include <string>

#include "engine/draw/screen.h"

struct Sheet;

struct Gpu {
  // What is drawn from now on goes into this part of a texture's pixels, or of the screen's when it is null.
  static void SetTarget(Texture* target, const Rect& part);
  static void SetTarget(Texture* target) { SetTarget(target, {0, 0, SizeOf(target).x, SizeOf(target).y}); }
  static Vector2 SizeOf(const Texture* target);
  // Takes over what is on the sheet. It is drawn on the screen when something else is about to be drawn, or at the end
  // of the frame.
  static void QueueSheet(Sheet& sheet);
  // The same sheets may look different from before, as a texture or the window has changed.
  static inline bool needsRedraw = true;
  static void Resolve();                               // To be called before the present target is read.
  static void Forget(Texture* target);                 // To be called when a target is destroyed.
  static void Bind(int unit, const Texture* texture);  // null stands for a white one

  // Compiles a program, and returns its name for OpenGL. The attributes get the numbers 0, 1 and so on. An error has
  // what the compiler says.
  static uint32_t Program(const std::string& vertex, const std::string& fragment,
                          std::initializer_list<const char*> attributes);

 private:
  friend struct Screen;
  static void Point(Texture* target, const Rect& part);  // SetTarget, without drawing what is waiting
  static void ShowPicture();                             // copies ourPicture to the window
  static Texture* ourTarget;
  static Ref<Texture>& ourPicture;  // what the screen shows, when it isn't drawn straight into a window
};
