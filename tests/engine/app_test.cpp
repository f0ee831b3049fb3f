/*
 * Feeds SDL events into a headless application and checks that they arrive at the widgets and at
 * Input, then that command-line options are read or refused. Pushed events wait in SDL's queue
 * until the next App::RunFrame(), so a frame has to run before their effect is checked. The window
 * has half the canvas's size, and the pixel positions used for pressing follow from that.
 */
#include "engine/app.h"

#include <SDL.h>
#include <gtest/gtest.h>

#include "core/error.h"
#include "engine/input.h"
#include "engine/ui/widgets.h"
#include "engine/world.h"

namespace {

TEST(Application, WhatTheWindowHearsReachesTheWidgets) {
  ASSERT_EQ(SDL_InitSubSystem(SDL_INIT_EVENTS), 0);
  App::Options options;
  options.headless = true;
  options.width = 640;
  options.height = 360;  // half the canvas
  ASSERT_TRUE(App::Open(options));
  auto* canvas = new Node("Canvas");
  canvas->Add<Canvas>();
  auto field = Theme::Widget("InputField")->Copy(canvas)->Get<InputField>();
  // From the canvas's centre to pixels: 320 - 400 / 2 = 120 and 180 - 200 / 2 = 80, the spot
  // pressed below. The button lands on 520, 280 in the same way.
  field->node->rect->SetPosition({-400, 200});
  int clicks = 0;
  auto button = Theme::Widget("Button")->Copy(canvas)->Get<Button>();
  button->node->rect->SetPosition({400, -200});
  button->OnClick.Add(button.get(), [&] { ++clicks; });
  App::RunFrame(0.03);

  auto push = [](uint32_t type, auto set) {
    SDL_Event event{};
    event.type = type;
    set(event);
    SDL_PushEvent(&event);
  };
  auto press = [&](int x, int y, uint8_t mouseButton = SDL_BUTTON_LEFT) {
    for (auto type : {SDL_MOUSEBUTTONDOWN, SDL_MOUSEBUTTONUP}) {
      push(type, [&](SDL_Event& event) {
        event.button.button = mouseButton;
        event.button.x = x;
        event.button.y = y;
      });
    }
  };
  press(120, 80);
  push(SDL_TEXTINPUT, [](SDL_Event& event) { std::strcpy(event.text.text, "好"); });
  App::RunFrame(0.03);
  EXPECT_EQ(field->GetText(), "好");
  SDL_StopTextInput();  // as a phone does when the player puts its keyboard away
  App::RunFrame(0.03);
  EXPECT_FALSE(SDL_IsTextInputActive());
  press(120, 80);
  App::RunFrame(0.03);
  EXPECT_TRUE(SDL_IsTextInputActive()) << "he taps the field for it";
  press(520, 280);
  press(520, 280, SDL_BUTTON_X1);  // at the side of the mouse
  push(SDL_FINGERDOWN, [](SDL_Event& event) {
    event.tfinger.fingerId = 77;
    // In shares of the window: 0.8125 * 640 = 520 and 0.7778 * 360 = 280, on the button. The
    // finger stays down over the next check, so the button is pressed but not clicked again.
    event.tfinger.x = 0.8125f;
    event.tfinger.y = 0.7778f;
  });
  push(SDL_KEYDOWN, [](SDL_Event& event) { event.key.keysym.sym = SDLK_w; });
  App::RunFrame(0.03);
  EXPECT_EQ(clicks, 1);
  EXPECT_TRUE(button->IsPressed());
  EXPECT_TRUE(Input::KeyWentDown(KeyCode::W));
  push(SDL_FINGERUP, [](SDL_Event& event) { event.tfinger.fingerId = 77; });
  // A window without focus may not hear of a key's release, so losing it has to let go of W.
  push(SDL_WINDOWEVENT, [](SDL_Event& event) { event.window.event = SDL_WINDOWEVENT_FOCUS_LOST; });
  App::RunFrame(0.03);
  EXPECT_EQ(clicks, 2);
  EXPECT_FALSE(Input::IsKeyHeld(KeyCode::W));
  App::Close();
  SDL_QuitSubSystem(SDL_INIT_EVENTS);
}

TEST(Application, OptionsAreReadWhole) {
  auto read = [](std::vector<const char*> words) {
    // Takes the place of the program's own name, which comes first in argv.
    words.insert(words.begin(), "arena");
    return App::Options::Read(static_cast<int>(words.size()), const_cast<char**>(words.data()));
  };
  auto options = read({"--size", "2400x1080", "--headless", "--frames", "5"});
  EXPECT_EQ(options.width, 2400);
  EXPECT_EQ(options.height, 1080);
  EXPECT_TRUE(options.headless);
  EXPECT_EQ(options.frames, 5);
  // A missing value, a missing height, a height of zero, no number, and an option that isn't
  // known.
  for (auto words : {std::vector{"--size"}, {"--size", "12"}, {"--size", "12x0"}, {"--frames", "x"}, {"--what"}})
    EXPECT_THROW(read(words), AccessError) << words[0];
}

}  // namespace
