#include "engine/app.h"

#include <SDL.h>

#include <algorithm>
#include <chrono>
#include <thread>

#include "core/date_time.h"
#include "core/key_value_store.h"
#include "core/log.h"
#include "core/to_number.h"
#include "engine/audio.h"
#include "engine/camera.h"
#include "engine/draw/screen.h"
#include "engine/input.h"
#include "engine/last_picture.h"
#include "engine/ui/buttons.h"
#include "engine/ui/canvas.h"
#include "engine/ui/input_field.h"
#include "engine/ui/node_rect.h"
#include "engine/world.h"

namespace {

struct StartStep {
  App::StartPhase phase;
  std::function<void()> call;
};
std::vector<StartStep>& StartSteps() {  // by phase
  static std::vector<StartStep> steps;
  return steps;
}

bool sRuns = false;  // until Quit
// The field for which the device's keyboard was asked for, which may be gone; null while no keyboard is needed.
const InputField* sTypedField = nullptr;

// SDL counts from the upper left corner of the window, in units that may be larger than pixels. We count pixels from
// the lower left corner.
float PixelsPerWindowUnit() {
  int width = 0, height = Screen::Height();
  if (Screen::Window()) SDL_GetWindowSize(Screen::Window(), &width, &height);
  return static_cast<float>(Screen::Height()) / static_cast<float>(std::max(1, height));
}
Vector2 Pixel(int x, int y) {
  float scale = PixelsPerWindowUnit();
  return {static_cast<float>(x) * scale, static_cast<float>(Screen::Height()) - static_cast<float>(y) * scale};
}

// SDL's fingers have any numbers. Ours have the lowest that are free; the mouse is finger 0, too.
int FingerOf(SDL_FingerID id, bool isLifted) {
  constexpr SDL_FingerID kFree = -1;
  static std::vector<SDL_FingerID> fingers;  // SDL's number for each of ours
  auto found = std::find(fingers.begin(), fingers.end(), id);
  if (found == fingers.end()) found = std::find(fingers.begin(), fingers.end(), kFree);
  if (found == fingers.end()) found = fingers.insert(found, kFree);
  *found = isLifted ? kFree : id;
  return static_cast<int>(found - fingers.begin());
}

// False for touches, which SDL also reports as those of a mouse, and for the buttons at the side of a mouse. Whoever
// presses "back" there doesn't want to buy what lies under the pointer.
bool IsClick(const SDL_MouseButtonEvent& event) {
  return event.which != SDL_TOUCH_MOUSEID && event.button <= SDL_BUTTON_RIGHT;
}

PointerEvent::Button ButtonOf(const SDL_MouseButtonEvent& event) {
  if (event.button == SDL_BUTTON_RIGHT) return PointerEvent::Right;
  return event.button == SDL_BUTTON_MIDDLE ? PointerEvent::Middle : PointerEvent::Left;
}

Vector2 PixelOf(const SDL_TouchFingerEvent& event) {  // SDL gives parts of the window
  return {event.x * static_cast<float>(Screen::Width()), (1 - event.y) * static_cast<float>(Screen::Height())};
}

void HandleFocus(bool hasFocus) {
  if (!hasFocus) {
    Input::ReleaseAll();    // What is let go of elsewhere isn't reported.
    KeyValueStore::Save();  // The system may end the app before the player is back.
  }
  App::OnFocus(hasFocus);
}

// Lifts a finger or a button of the mouse. The player may have put the keyboard away by a key of the device. If a field
// is still being edited after his next tap, he has tapped that field, and wants the keyboard back.
void Release(int finger, PointerEvent::Button button = PointerEvent::Left) {
  Input::Release(finger, button);
  if (!SDL_IsTextInputActive()) sTypedField = nullptr;
}

// Hands on what a device has done.
void Handle(const SDL_Event& event) {
  switch (event.type) {
    case SDL_QUIT:
      return App::Quit();
    case SDL_WINDOWEVENT:
      Screen::RequestRedraw();  // Whatever has happened to the window, it may have lost its picture.
      if (event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED) HandleFocus(true);
      if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) HandleFocus(false);
      return;
    case SDL_MOUSEBUTTONDOWN:
      if (IsClick(event.button))
        Input::Press(Pixel(event.button.x, event.button.y), /*finger=*/0, ButtonOf(event.button));
      return;
    case SDL_MOUSEBUTTONUP:
      if (IsClick(event.button)) Release(/*finger=*/0, ButtonOf(event.button));
      return;
    case SDL_MOUSEMOTION:
      if (event.motion.which != SDL_TOUCH_MOUSEID) Input::Move(Pixel(event.motion.x, event.motion.y));
      return;
    case SDL_MOUSEWHEEL:
      return Input::Scroll({event.wheel.preciseX, event.wheel.preciseY});
    case SDL_FINGERDOWN:
      return Input::Press(PixelOf(event.tfinger), FingerOf(event.tfinger.fingerId, /*isLifted=*/false));
    case SDL_FINGERMOTION:
      return Input::Move(PixelOf(event.tfinger), FingerOf(event.tfinger.fingerId, /*isLifted=*/false));
    case SDL_FINGERUP:
      return Release(FingerOf(event.tfinger.fingerId, /*isLifted=*/true));
    case SDL_KEYDOWN:
    case SDL_KEYUP: {
      bool isPhonesBack = event.key.keysym.sym == SDLK_AC_BACK;
      int key = isPhonesBack ? static_cast<int>(KeyCode::Escape) : event.key.keysym.sym;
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

// The device shows its keyboard while a field is being written to, beside the place of the caret.
void UpdateKeyboard() {
  auto* field = InputField::Focused();
  bool hasChanged = field != sTypedField;
  sTypedField = field;
  if (!field) {
    if (hasChanged) SDL_StopTextInput();
    return;
  }
  Vector2 caret = field->CaretOnScreen() * (1 / PixelsPerWindowUnit());
  int windowHeight = static_cast<int>(static_cast<float>(Screen::Height()) / PixelsPerWindowUnit());
  constexpr int kCaretHeight = 30;  // in units of the window, as all that SDL is told
  SDL_Rect area{static_cast<int>(caret.x), windowHeight - static_cast<int>(caret.y), 1, kCaretHeight};
  SDL_SetTextInputRect(&area);  // before the keyboard comes, so that it doesn't cover the field
  if (hasChanged) SDL_StartTextInput();
}

// Touches a button for the option --touch. False while there is no such button, or something covers it. To close what
// covers it, the back key is pressed.
bool TryTouch(std::string_view name) {
  for (auto* button : World::FindComponents<Selectable>()) {
    if (button->node->name != name || !button->IsInteractable()) continue;
    auto corners = button->node->rect->WorldCorners();
    Vector2 middle = Canvas::ToScreen((corners[0] + corners[2]) * 0.5f);
    auto* top = Pointers::NodeUnder(middle);
    bool isCovered = !top || !top->IsBelow(*button->node);
    if (isCovered) {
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
  int index = 1;  // words[0] is the program itself
  auto fail = [&] { throw AccessError(fmt::format("{} isn't clear; --help lists the options", words[index])); };
  auto takeValue = [&]() -> std::string_view {
    if (index + 1 >= count) fail();
    return words[++index];
  };
  auto toNumber = [&](std::string_view text) {
    int number = ToNumber<int>(text).value_or(0);
    if (number < 1) fail();
    return number;
  };
  for (; index < count; ++index) {
    std::string_view word = words[index];
    if (word == "--headless") {
      options.headless = true;
    } else if (word == "--help") {
      options.help = true;
    } else if (word == "--language") {
      options.language = takeValue();
    } else if (word == "--fullscreen") {
      options.fullScreen = true;
    } else if (word == "--frames") {
      options.frames = toNumber(takeValue());
    } else if (word == "--picture") {
      options.picture = takeValue();
    } else if (word == "--touch") {
      options.touches.emplace_back(takeValue());  // Each button has a --touch of its own.
    } else if (word == "--size") {
      auto size = takeValue();
      size_t x = std::min(size.find('x'), size.size());
      options.width = toNumber(size.substr(0, x));
      options.height = toNumber(size.substr(std::min(x + 1, size.size())));
    } else {
      fail();
    }
  }
  return options;
}

bool App::OnStart(StartPhase phase, std::function<void()> call) {
  auto& steps = StartSteps();
  // Within a phase the steps run in the order in which they are added.
  auto isBefore = [](StartPhase phase, auto& step) { return phase < step.phase; };
  steps.insert(std::upper_bound(steps.begin(), steps.end(), phase, isBefore), {phase, std::move(call)});
  return true;  // So a global variable can be initialized by this call, which then comes before main.
}
void App::Quit() { sRuns = false; }

bool App::Open(const Options& options) {
  bool open = true;
  if (!options.picture.empty())
    open = Screen::OpenInMemory(options.width, options.height);
  else if (!options.headless)
    open = Screen::OpenWindow(title, options.width, options.height, options.fullScreen);
  if (options.headless) Screen::Resize(options.width, options.height);  // Layouts need a size without a window, too.
  if (!open) return false;
  // Tests and tools have no window, and stay silent.
  if (Screen::Window() && !Audio::Open()) LogUtils::Info("Sound: no device");
  for (auto& step : StartSteps()) Guard([&] { step.call(); });
  return true;
}

void App::RunFrame(double seconds) {
  if (SDL_WasInit(SDL_INIT_EVENTS)) {
    SDL_Event event;
    while (SDL_PollEvent(&event)) Guard([&] { Handle(event); });
    UpdateKeyboard();
  }
  World::RunFrame(seconds);
  Audio::RunFrame();
  if (Screen::IsDrawing()) Screen::Clear(/*black*/ {0, 0, 0, 1});
  Guard(Camera::DrawAll);       // Without graphics the cameras only find out what they see.
  World::ResumeAfterDrawing();  // the routines that wait for FrameDrawn
}

void App::Close() {
  World::ShutDown();  // first, as components may change settings when they are destroyed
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
  auto frameDue = Clock::now();
  auto lastTime = DateTime::Now();
  auto nextTouch = options.touches.begin();
  bool isPictureSaved = options.picture.empty();  // If none is wanted, none will be missing.
  sRuns = true;
  // A scene is built at the end of a frame, and its components start with the next one. Until then it has nothing to
  // show, and the start can take long. So the last picture stays on the screen, where a black one would be seen.
  Object run;  // owns the listener, which ends with this function
  bool isSceneNew = false;
  World::OnSceneLoaded.Add(&run, [&](auto&) { isSceneNew = true; });
  for (int frames = 1; sRuns; ++frames) {
    std::chrono::duration<double> frameLength(1.0 / targetFrameRate);
    // A frame is due one frame's length after the last one was due, and not after that one began. Otherwise each sleep
    // that ends late would delay all later frames. At most one such length is made up for after a slow frame.
    auto step = std::chrono::duration_cast<Clock::duration>(frameLength);
    frameDue = std::max(frameDue + step, Clock::now() - step);
    std::this_thread::sleep_until(frameDue);
    // DateTime goes on while the device sleeps. By the other clock, which doesn't, all counts would end too late.
    auto time = DateTime::Now();
    auto passed = static_cast<double>(time.ticks - lastTime.ticks) / DateTime::kTicksPerSecond;
    lastTime = time;
    // Animations that have just begun are moved on only by that part of a slow frame in which they were seen.
    LastPicture::seenShare = passed > frameLength.count() ? static_cast<float>(frameLength.count() / passed) : 1;
    RunFrame(passed);

    bool triesTouch = nextTouch != options.touches.end() && frames % targetFrameRate == 0;  // once a second
    if (triesTouch && TryTouch(*nextTouch)) {
      ++nextTouch;
      if (nextTouch == options.touches.end()) Quit();
    }
    if (options.frames > 0 && frames >= options.frames) Quit();
    if (!sRuns && !options.picture.empty()) isPictureSaved = Screen::TakeScreenshot().SavePng(options.picture);
    bool hasNothingToShow = std::exchange(isSceneNew, false);
    if (hasNothingToShow)
      Screen::RequestRedraw();  // Nobody sees this picture, so the next one is drawn even if it is the same.
    else if (Screen::HasGraphics())
      Screen::Present();
  }
  Close();
  bool isTouchMissing = nextTouch != options.touches.end();
  if (isTouchMissing) LogUtils::Error("{} was never reached", *nextTouch);
  return isTouchMissing || !isPictureSaved ? 1 : 0;
}
