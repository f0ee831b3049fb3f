#pragma once
#include "core/callback.h"

class Node;
struct CameraView;

// What windows ask of the parts above them. Their owners fill in their lines when the client starts.
struct UiHooks {
  // presentation: more frames a second while a window comes in, wanted by the window of that id
  static inline Callback<void(int32_t id)> RaiseFrameRate, RestoreFrameRate;
  // presentation: what the player sees of the world; none without a camera
  static inline Callback<const CameraView*()> MainCamera;

  // account: the publisher's way to quit, and whether the client itself asks before
  static inline Callback<void(std::function<void()> quit)> Quit = [](auto quit) { quit(); };
  static inline Callback<bool()> AsksToQuit = [] { return true; };
  // account: the session has ended; logs out at the publisher where the login went through it
  static inline Callback<void()> Logout;

  // collection: shows an item of it, with its number, in a node made for one
  static inline Callback<void(Node& slot, int32_t id, int32_t count)> ShowCollectionItem;
  // spectating: vouchers are given without a question from now on
  static inline Callback<void()> SetObserveAwardQuiet;
};
