#include "engine/app.h"

#include <SDL.h>

#include <algorithm>
#include <chrono>
#include <thread>

#include "core/key_value_store.h"
#include "core/log.h"
#include "core/to_number.h"
#include "engine/audio.h"
#include "engine/camera.h"
#include "engine/draw/screen.h"
#include "engine/input.h"
#include "engine/ui/canvas.h"
#include "engine/ui/node_rect.h"
#include "engine/ui/selectable.h"
#include "engine/world.h"

namespace {

struct Step {
  int order;
  std::function<void()> call;
};
std::vector<Step>& Starts() {
  static std::vector<Step> steps;
  return steps;
}

bool sRuns = false, sTyping = false;

// SDL counts from the upper left corner of the window, in its own units.
float PixelsAUnit() {
  int width = 0, height = Screen::Height();
  if (Screen::Window()) SDL_GetWindowSize(Screen::Window(), &width, &height);
  return static_cast<float>(Screen::Height()) / static_cast<float>(std::max(1, height));
}
Vector2 Pixel(int x, int y) {
  float scale = PixelsAUnit();
  return {static_cast<float>(x) * scale, static_cast<float>(Screen::Height()) - static_cast<float>(y) * scale};
}

// The mouse is finger 0; touches get the lowest numbers that are free.
int FingerOf(SDL_FingerID id, bool lifted) {
  static std::vector<SDL_FingerID> fingers;  // -1: free
  auto found = std::find(fingers.begin(), fingers.end(), id);
  if (found == fingers.end()) found = std::find(fingers.begin(), fingers.end(), -1);
  if (found == fingers.end()) found = fingers.insert(found, -1);
  *found = lifted ? -1 : id;
  return static_cast<int>(found - fingers.begin());
}

void Handle(const SDL_Event& event) {
  auto button = [&] {
    return event.button.button == SDL_BUTTON_RIGHT    ? PointerEvent::Right
           : event.button.button == SDL_BUTTON_MIDDLE ? PointerEvent::Middle
                                                      : PointerEvent::Left;
  };
  auto touch = [&] {
    return Vector2{event.tfinger.x * static_cast<float>(Screen::Width()),
                   (1 - event.tfinger.y) * static_cast<float>(Screen::Height())};
  };
  switch (event.type) {
    case SDL_QUIT:
      return App::Quit();
    case SDL_WINDOWEVENT:
      Screen::RequestRedraw();
      if (event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED || event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) {
        bool focus = event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED;
        if (!focus) {
          Input::ReleaseAll();
          KeyValueStore::Save();
        }
        App::OnFocus(focus);
      }
      return;
    case SDL_MOUSEBUTTONDOWN:
      if (event.button.which != SDL_TOUCH_MOUSEID) Input::Press(Pixel(event.button.x, event.button.y), 0, button());
      return;
    case SDL_MOUSEBUTTONUP:
      if (event.button.which != SDL_TOUCH_MOUSEID) Input::Release(0, button());
      return;
    case SDL_MOUSEMOTION:
      if (event.motion.which != SDL_TOUCH_MOUSEID) Input::Move(Pixel(event.motion.x, event.motion.y));
      return;
    case SDL_MOUSEWHEEL:
      return Input::Scroll({event.wheel.preciseX, event.wheel.preciseY});
    case SDL_FINGERDOWN:
      return Input::Press(touch(), FingerOf(event.tfinger.fingerId, false));
    case SDL_FINGERMOTION:
      return Input::Move(touch(), FingerOf(event.tfinger.fingerId, false));
    case SDL_FINGERUP:
      return Input::Release(FingerOf(event.tfinger.fingerId, true));
    case SDL_KEYDOWN:
    case SDL_KEYUP: {
      int key = event.key.keysym.sym == SDLK_AC_BACK ? static_cast<int>(KeyCode::Escape) : event.key.keysym.sym;
      return Input::SetKeyHeld(static_cast<KeyCode>(key), event.type == SDL_KEYDOWN);
    }
    case SDL_TEXTINPUT:
      return Input::Type(event.text.text);
    case SDL_TEXTEDITING:
      return Input::Compose(event.edit.text);
    default:
      return;
  }
}

// The keyboard of the device shows while a field is being written to.
void ShowKeyboard() {
  auto* field = InputField::Focused();
  if (std::exchange(sTyping, field != nullptr) != sTyping) sTyping ? SDL_StartTextInput() : SDL_StopTextInput();
  if (!field) return;
  Vector2 caret = field->CaretOnScreen() * (1 / PixelsAUnit());
  int height = static_cast<int>(static_cast<float>(Screen::Height()) / PixelsAUnit());
  SDL_Rect place{static_cast<int>(caret.x), height - static_cast<int>(caret.y), 1, 30};
  SDL_SetTextInputRect(&place);
}

// Whether the button could be touched. What covers it is sent away by the back key.
bool TryTouch(std::string_view name) {
  for (auto* button : World::FindComponents<Selectable>()) {
    if (button->node->name != name || !button->IsInteractable()) continue;
    auto corners = button->node->rect->WorldCorners();
    Vector2 middle = Canvas::ToScreen((corners[0] + corners[2]) * 0.5f);
    if (auto* top = Pointers::NodeUnder(middle); !top || !top->IsBelow(*button->node)) {
      Input::SetKeyHeld(KeyCode::Escape, true);
      Input::SetKeyHeld(KeyCode::Escape, false);
      return false;
    }
    LogUtils::Info("touching {} in the scene {}", name, World::SceneName());
    Input::Press(middle);
    Input::Release();
    return true;
  }
  return false;
}

}  // namespace

MulAction<bool> App::OnFocus;

App::Options App::Options::Read(int count, char** words) {
  Options options;
  auto fail = [] { throw AccessError(kUsage); };
  for (int i = 1; i < count; ++i) {
    std::string_view word = words[i];
    auto value = [&]() -> std::string_view { return i + 1 < count ? words[++i] : (fail(), ""); };
    auto number = [&](std::string_view text) {
      int read = ToNumber<int>(text).value_or(0);
      if (read < 1) fail();
      return read;
    };
    if (word == "--headless")
      options.headless = true;
    else if (word == "--help")
      options.help = true;
    else if (word == "--language")
      options.language = value();
    else if (word == "--fullscreen")
      options.fullScreen = true;
    else if (word == "--frames")
      options.frames = number(value());
    else if (word == "--picture")
      options.picture = value();
    else if (word == "--touch")
      options.touches.emplace_back(value());
    else if (word == "--size") {
      auto size = value();
      size_t by = std::min(size.find('x'), size.size());
      options.width = number(size.substr(0, by));
      options.height = number(size.substr(std::min(by + 1, size.size())));
    } else
      fail();
  }
  return options;
}

bool App::OnStart(int order, std::function<void()> call) {
  auto after = [](int order, auto& step) { return order < step.order; };
  Starts().insert(std::upper_bound(Starts().begin(), Starts().end(), order, after), {order, std::move(call)});
  return true;
}
void App::Quit() { sRuns = false; }

bool App::Open(const Options& options) {
  bool open = true;
  if (!options.picture.empty())
    open = Screen::OpenInMemory(options.width, options.height);
  else if (!options.headless)
    open = Screen::OpenWindow(title, options.width, options.height, options.fullScreen);
  if (options.headless) Screen::Resize(options.width, options.height);
  if (!open) return false;
  if (Screen::Window()) Audio::Open();
  for (auto& step : Starts()) Guard([&] { step.call(); });
  return true;
}

void App::RunFrame(double seconds) {
  if (SDL_WasInit(SDL_INIT_EVENTS)) {
    SDL_Event event;
    while (SDL_PollEvent(&event)) Guard([&] { Handle(event); });
    ShowKeyboard();
  }
  World::RunFrame(seconds);
  Audio::RunFrame();
  if (Screen::IsDrawing()) Screen::Clear({0, 0, 0, 1});
  Guard(Camera::DrawAll);  // without graphics they only find what is seen
  World::ResumeAfterDrawing();
}

void App::Close() {
  World::ShutDown();
  KeyValueStore::Save();
  Audio::Close();
  Screen::Close();
}

int App::Run(const Options& options) {
  if (!Open(options)) {
    LogUtils::Error("the client can't start without a window; with --headless it needs none");
    return 1;
  }
  using Clock = std::chrono::steady_clock;
  auto last = Clock::now();
  auto touch = options.touches.begin();
  bool saved = true;
  sRuns = true;
  for (int frames = 1; sRuns; ++frames) {
    auto due = last + std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double>(1.0 / targetFrameRate));
    std::this_thread::sleep_until(due);
    auto now = Clock::now();
    RunFrame(std::chrono::duration<double>(now - std::exchange(last, now)).count());
    bool touches = touch != options.touches.end() && frames % targetFrameRate == 0;
    if (touches && TryTouch(*touch) && ++touch == options.touches.end()) Quit();
    if (options.frames > 0 && frames >= options.frames) Quit();
    if (!sRuns && !options.picture.empty()) saved = Screen::TakeScreenshot().SavePng(options.picture);
    if (Screen::HasGraphics()) Screen::Present();
  }
  Close();
  if (touch != options.touches.end()) LogUtils::Error("{} was never reached", *touch);
  return touch != options.touches.end() || !saved;
}
