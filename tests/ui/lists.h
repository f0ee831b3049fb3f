/*
 * Gives tests a 1280 by 720 screen with one canvas and tears the world down again. Make builds
 * nodes from JSON below that canvas. Drag and Middle turn node places into screen coordinates, and
 * Drag leaves the finger down for the test to release.
 */
#pragma once
// A canvas with one list on it, moved by fingers.

#include <gtest/gtest.h>

#include "core/json.h"
#include "engine/draw/screen.h"
#include "engine/input.h"
#include "engine/ui/widgets.h"
#include "engine/world.h"
#include "support/core.h"

struct ListTest : testing::Test {
  ListTest() {
    Screen::Resize(1280, 720);
    canvas->Add<Canvas>();
  }
  ~ListTest() override {
    Input::ReleaseAll();
    World::RunFrame(0.02);
    World::ShutDown();
  }
  Node* Make(std::string text) { return ReadTemplate(Json::Parse(text), "test")->Copy(canvas); }
  static void Frames(int count) {
    for (int i = 0; i < count; ++i) World::RunFrame(0.02);
  }
  static Vector2 Middle(const Node& node) {
    Vector2 middle = node.rect->Area().Center();
    return Canvas::ToScreen(node.ToWorld({middle.x, middle.y, 0}));
  }
  // Begins in the middle of the node. The finger stays down.
  static void Drag(const Node& node, Vector2 by, int steps = 5) {
    Vector2 start = Middle(node);
    Input::Press(start);
    // One full drag threshold is spent first, so the finger ends that far plus by from the start.
    // by must not be zero, since its length divides here.
    Vector2 dragStart = start + by * (Pointers::DragThreshold() / by.Length());
    Input::Move(dragStart);
    for (int i = 1; i <= steps; ++i) {
      Input::Move(dragStart + by * (static_cast<float>(i) / static_cast<float>(steps)));
      World::RunFrame(0.02);
    }
  }

  LogLines log;
  Node* canvas = new Node("Canvas");
};
