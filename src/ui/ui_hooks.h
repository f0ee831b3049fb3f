#pragma once
// What the windows and widgets of `ui` need of the features above them.

#include <optional>

#include "core/callback.h"
#include "core/containers.h"

class Node;
enum class PlayerItemType : int32_t;

// What small widgets show of an item of the collection.
struct CollectionLook {
  Text name, desc;  // keys
  Text icon;
  int32_t quality = 0;
  Text underName;       // a line of its own in the tooltip: what the item is for
  bool unique = false;  // of a weapon kit
};
struct PriceLook {
  int32_t list = -1, current = -1;  // without and with discount; -1 is none
  float discount = 1;               // the part of the list price that is to be paid
};

// What windows ask of the parts above them. Their owners fill in their lines when the client starts.
struct UiHooks {
  // presentation: more frames a second while a window comes in, wanted by the window of that id
  static inline Callback<void(int32_t id)> RaiseFrameRate, RestoreFrameRate;

  // account: the publisher's way to quit, and whether the client itself asks before
  static inline Callback<void(std::function<void()> quit)> Quit = [](auto quit) { quit(); };
  static inline Callback<bool()> AsksBeforeQuit = [] { return true; };
  // lobby: closes what the player has opened there last, a menu or the robot's console; false if nothing was open
  static inline Callback<bool()> CloseInLobby;
  // account: the session has ended; logs out at the publisher where the login went through it
  static inline Callback<void()> Logout;

  // collection: an item by its id; none for an unknown one
  static inline Callback<std::optional<CollectionLook>(int32_t id)> FindCollection;
  // collection: what it costs; once there are activities, they put their discount on it
  static inline Callback<PriceLook(int32_t id, PlayerItemType currency)> FindPrice;
  // collection: the picture of a skill
  static inline Callback<Text(int32_t id)> FindSkillIcon;
  // collection: shows an item of it, with its number, in a node made for one
  static inline Callback<void(Node& slot, int32_t id, int32_t count)> ShowCollectionItem;
  // spectating: vouchers are given without a question from now on
  static inline Callback<void()> SetObserveAwardQuiet;
};
