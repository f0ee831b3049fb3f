#pragma once
// Fingers, mouse and keyboard. The App hands on what the devices do by the first group of calls, and
// tests make the same ones; widgets hear of it at once (engine/ui/pointer.h), the rest of the game asks
// by the second group what happened since the last frame.

#include <string_view>
#include <vector>

#include "core/event.h"
#include "engine/ui/pointer.h"

// Letters and digits have their character's code.
ENUM(KeyCode, None = 0, Backspace = 8, Tab = 9, Return = 13, Escape = 27, Space = 32, Alpha0 = 48, Alpha1 = 49,
     Alpha2 = 50, Alpha3 = 51, Alpha4 = 52, Alpha5 = 53, Alpha6 = 54, Alpha7 = 55, Alpha8 = 56, Alpha9 = 57, A = 97,
     B = 98, C = 99, D = 100, E = 101, F = 102, G = 103, H = 104, I = 105, J = 106, K = 107, L = 108, M = 109, N = 110,
     O = 111, P = 112, Q = 113, R = 114, S = 115, T = 116, U = 117, V = 118, W = 119, X = 120, Y = 121, Z = 122,
     Delete = 127, F1 = 0x4000003A, F2, F3, F4, F5, F6, F7, F8, F9, F10, F11, F12, Home = 0x4000004A,
     PageUp = 0x4000004B, End = 0x4000004D, PageDown = 0x4000004E, RightArrow = 0x4000004F, LeftArrow = 0x40000050,
     DownArrow = 0x40000051, UpArrow = 0x40000052, LeftControl = 0x400000E0, LeftShift = 0x400000E1,
     LeftAlt = 0x400000E2, RightControl = 0x400000E4, RightShift = 0x400000E5, RightAlt = 0x400000E6)

struct Touch {
  enum Phase { Began, Moved, Stationary, Ended, Cancelled };
  int finger;
  Phase phase;
  Vector2 position, pressPosition;  // pixels of the screen, from its lower left corner
  Vector2 delta;                    // in this frame
};

struct Input {
  // ---- what the devices do
  // Places are pixels of the screen, counted from its lower left corner. The mouse is finger 0.
  static void Press(Vector2 place, int finger = 0, PointerEvent::Button button = PointerEvent::Left);
  static void Move(Vector2 place, int finger = 0);
  static void Release(int finger = 0, PointerEvent::Button button = PointerEvent::Left);
  static void Cancel(int finger = 0);  // The system has taken the touch away: it is lifted, but nothing is clicked.
  static void Scroll(Vector2 notches);
  static void SetKeyHeld(KeyCode key, bool down);
  static void Type(std::string_view text);     // text that was typed, for the selected field
  static void Compose(std::string_view text);  // text that may still change, as of Chinese input
  static void ReleaseAll();                    // lets go of all keys, buttons and fingers

  // ---- what the game asks
  static bool IsKeyHeld(KeyCode key);
  static bool KeyWentDown(KeyCode key);  // went down in this frame
  static bool KeyWentUp(KeyCode key);
  static Vector2 PointerPosition();  // of the pointer that moved last
  static bool IsPointerHeld();       // the first finger or the left button, anywhere on the screen
  static bool IsRightButtonHeld();
  static bool PointerWentDown();
  static bool PointerWentUp();
  static inline MulAction<> OnMouseUp;         // raised when the last finger was lifted, after widgets have heard of it
  static const std::vector<Touch>& Touches();  // a mouse with its left button down is one, too

 private:
  static void End(int finger, PointerEvent::Button button, bool isCancelled);
};
