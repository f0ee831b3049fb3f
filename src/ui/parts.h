#pragma once
// The parts of a screen, any of which a template may leave out.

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
  template <class T>
  static void ShowOnly(const List<Weak<T>>& parts, int at) {
    for (int i = 0; i < parts.Count(); ++i) Show(parts[i], i == at);
  }
  static bool IsShown(const Weak<Node>& part) { return part && part->IsActiveSelf(); }
  static void SetText(const Weak<Label>& label, const Text& text) {
    if (label) label->text = text;
  }
  static void SetColor(const Weak<Graphic>& part, Color color) {
    if (part) part->color = color;
  }
  static void SetSprite(const Weak<Picture>& part, const Text& sprite);
  static void Play(const Weak<Animator>& part, const Text& state, int layer = 0);  // unless no state is named
  template <class T, class F>
  static void Bind(const Weak<Button>& button, T* owner, F operation) {
    if (button) button->OnClick.Add(owner, std::move(operation));
  }
};
