#pragma once
// The parts of a screen, any of which a template may leave out.

#include "core/callback.h"
#include "engine/node.h"
#include "engine/ui/selectable.h"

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
  static void Write(const Weak<Label>& label, const Text& text) {
    if (label) label->text = text;
  }
  template <class T, class F>
  static void Bind(const Weak<Button>& button, T* owner, F operation) {
    if (button) button->OnClick.Add(owner, std::move(operation));
  }
};
