#pragma once
// The graphics interface as the classes of this folder share it; nobody else includes it.

#include <GLES3/gl3.h>

#include <initializer_list>
#include <string>

#include "engine/draw/screen.h"

struct Sheet;

struct Gpu {
  // What is drawn from now on goes there (none is the screen), into this part of its pixels.
  static void SetTarget(Texture* target, const Rect& part);
  static void SetTarget(Texture* target) { SetTarget(target, {0, 0, SizeOf(target).x, SizeOf(target).y}); }
  static Vector2 SizeOf(const Texture* target);
  // Takes what is on the sheet, for the screen. It waits there until something else is drawn or the frame ends.
  static void QueueSheet(Sheet& sheet);
  static inline bool needsRedraw = true;  // a texture or the window has, so that the same sheets may look different
  static void Resolve();                  // makes what was drawn into the current target readable
  static void Forget(Texture* target);    // it is destroyed
  static void Bind(int unit, const Texture* texture);  // white without one

  // Attributes get the numbers of their places in the list. Throws what the compiler says.
  static uint32_t Program(const std::string& vertex, const std::string& fragment,
                          std::initializer_list<const char*> attributes);

 private:
  friend struct Screen;
  static void Point(Texture* target, const Rect& part);
  static void ShowPicture();  // in the window
  static Texture* ourTarget;
  static Ref<Texture>& ourPicture;  // the screen's, when it has no window or smooth edges
};
