#pragma once
// Changes the parts of a screen (engine/component.h). A part that its template lacks is passed over: only those behind
// `Optional` can be missing.

#include "core/callback.h"
#include "engine/node.h"
#include "engine/ui/buttons.h"

class Animator;

struct Parts {
  static void Show(const Weak<Node>& part, bool shown) {
    if (part) part->SetActive(shown);
  }
  template <std::derived_from<Component> T>
  static void Show(const Weak<T>& part, bool shown) {
    if (part) part->node->SetActive(shown);
  }
  template <class T>
  static void Show(const List<Weak<T>>& parts, bool shown) {
    for (auto& part : parts) Show(part, shown);
  }
  // Shows an effect from its beginning, also if it is still playing.
  static void Replay(const auto& effects) {
    Show(effects, false);
    Show(effects, true);
  }
  // Shows one of them and hides the others; an index outside of the list hides all.
  template <class T>
  static void ShowOnly(const List<Weak<T>>& parts, int shownIndex) {
    for (int i = 0; i < parts.Count(); ++i) Show(parts[i], i == shownIndex);
  }
  // Its own switch; a node above it may still be hidden.
  static bool IsShown(const Weak<Node>& part) { return part && part->IsActiveSelf(); }
  static void SetText(const Weak<Label>& label, const Text& text) {
    if (label) label->text = text;
  }
  static void SetColor(const Weak<Graphic>& part, Color color) {
    if (part) part->color = color;
  }
  static void SetSprite(const Weak<Picture>& part, const Text& sprite);
  static void Play(const Weak<Animator>& part, const Text& state, int layer = 0);  // nothing for an empty state
};
