/*
 * Gives tests a running UI world: the constructor sizes the screen, points the asset lookups at
 * the project's files, copies the windows scene and runs a first frame. Tests then feed Input
 * through the helpers, which let frames pass. The lookups are global, so the destructor resets
 * them, but only once the world is shut down.
 */
#pragma once
// A scene with the standard windows, whose templates come straight from content/. Everything is pressed
// by pointers and keys.

#include <gtest/gtest.h>

#include <filesystem>

#include "core/json.h"
#include "engine/draw/screen.h"
#include "engine/files.h"
#include "engine/input.h"
#include "engine/ui/widgets.h"
#include "engine/world.h"
#include "support/core.h"
#include "support/project.h"
#include "ui/windows/window_manager.h"

struct WindowTest : testing::Test {
  WindowTest() {
    Screen::Resize(1280, 720);
    Assets::findPackageTemplate = [](std::string_view path) -> Node* {
      // These outlive a single test, so a file is parsed once per process and the pointers handed
      // out stay valid. A path without a file gives null.
      static std::map<std::string, std::unique_ptr<Node>, std::less<>> read;
      static auto nothing = Node::MakeTemplate("Overlays");
      if (path.ends_with("/Overlays")) return nothing.get();  // they are the features'
      std::string file = ProjectPath("content/assets/") + std::string(path) + ".json";
      if (!std::filesystem::exists(file)) file.replace(file.find("/assets/"), 8, "/resources/");
      if (!read.contains(path) && std::filesystem::exists(file))
        read[std::string(path)] = ReadTemplate(Json::Parse(Files::Read(file), file), file);
      return read.contains(path) ? read.find(path)->second.get() : nullptr;
    };
    Assets::find<Sprite> = [](std::string_view) { return New<Sprite>(); };  // No pictures are packed for these tests.
    scene = Assets::Template("Bundles/Prefabs/UI/Common/Windows")->Copy();
    windows = WindowManager::Instance();
    World::RunFrame(0.1);
  }
  ~WindowTest() override {
    Input::ReleaseAll();
    World::RunFrame(0.1);
    World::ShutDown();
    Assets::findPackageTemplate = nullptr;
    Assets::find<Sprite> = nullptr;
  }

  // Ten equal steps: 0.6 seconds become frames of 0.06.
  static void Frames(double seconds) {
    for (int i = 0; i < 10; ++i) World::RunFrame(seconds / 10);
  }
  static constexpr double kComesIn = 0.6;  // seconds after which a new window takes every touch
  static void Tap(const Node& node) {
    Frames(kComesIn);
    // Taken after the wait, so that a node that moves while its window comes in is hit where it
    // has arrived.
    Vector2 middle = node.rect->Area().Center();
    Input::Press(Canvas::ToScreen(node.ToWorld({middle.x, middle.y, 0})));
    Input::Release();
  }
  void Tap(std::string_view name) { Tap(*Ptr(windows->GetTopWindow()->node->Find(name))); }  // of the top window
  static void TapOutside() {
    Frames(kComesIn);
    Input::Press({5, 5});
    Input::Release();
  }
  static void Escape() {
    Input::SetKeyHeld(KeyCode::Escape, true);
    World::RunFrame(0.1);
    Input::SetKeyHeld(KeyCode::Escape, false);
    // A frame with the key up, so that the next Escape is a new press.
    World::RunFrame(0.1);
  }

  LogLines log;
  Node* scene;
  Weak<WindowManager> windows;
};
