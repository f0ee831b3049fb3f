#include "engine/draw/screen.h"

#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <SDL.h>

#include <algorithm>
#include <cmath>
#include <optional>

#include "core/log.h"
#include "engine/draw/gpu.h"
#include "engine/draw/quality.h"
#include "engine/draw/sheet.h"

std::atomic<bool> Screen::ourOpen = false;
int Screen::ourWidth = 1280, Screen::ourHeight = 720;
SDL_Window* Screen::ourWindow = nullptr;

namespace {
// The context lives as long as the process, so that pictures may outlive the screen.
bool ourContext = false;    // whether there is one
bool ourSoftware = false;   // see IsSoftware
int ourSamples = 0;         // see SetSamples
int ourPictureSamples = 0;  // with which the picture in memory was made

// The sheets of the user interface. Those beyond `count` aren't used, but keep their memory for the next frame.
struct Sheets {
  std::vector<Sheet> all;
  size_t count = 0;
  std::vector<uint64_t> textureChanges;  // Gpu::LastChange for each batch of each sheet
  // Takes over what is on the sheet, which is then empty and goes on where it was. Only sheets of the user interface
  // come here, so that `target` and `inWorld` are the same for all.
  void Add(Sheet& sheet) {
    if (count == all.size()) all.emplace_back();
    Sheet& taken = all[count];
    ++count;
    std::swap(taken, sheet);
    sheet.projection = taken.projection;
    sheet.part = taken.part;
    sheet.pixelsPerUnit = taken.pixelsPerUnit;
    sheet.Clear();
  }
  // To be called before these sheets are compared with those of the last frame.
  void NoteTextures() {
    textureChanges.clear();
    for (size_t i = 0; i < count; ++i)
      for (auto& batch : all[i].batches) textureChanges.push_back(Gpu::LastChange(batch.texture.get()));
  }
  bool operator==(const Sheets& other) const {
    return count == other.count && textureChanges == other.textureChanges &&
           std::equal(all.begin(), all.begin() + ptrdiff_t(count), other.all.begin());
  }
};
// These are never destroyed, as the context isn't.
Sheets& ourWaiting = *new Sheets;  // to be drawn
Sheets& ourShown = *new Sheets;    // drawn last

// How two pictures differ.
struct Difference {
  ChangedParts parts;
  bool isSlow = true;  // All that differs has only moved or changed its colour a little.
};

// The place where the last picture had what a corner shows now. The corners' own places don't tell it: where the edge
// of a list cuts a turning picture, they slide along that edge. In `before.indices` the corner stands at `index`, and
// the first corner of its triangle at `triangle`.
Vector3 PlaceBefore(const Sheet& before, size_t triangle, size_t index, const Sheet::Vertex& corner) {
  auto vertex = [&](size_t i) -> const Sheet::Vertex& { return before.vertices[before.indices[i]]; };
  const Sheet::Vertex &a = vertex(triangle), &b = vertex(triangle + 1), &c = vertex(triangle + 2);
  // Its place in the texture tells where it was in the triangle.
  Vector2 toB = b.uv - a.uv, toC = c.uv - a.uv, toCorner = corner.uv - a.uv;
  auto area = [](Vector2 one, Vector2 other) { return one.x * other.y - one.y * other.x; };
  float whole = area(toB, toC);
  bool isTextured = corner.textured && std::abs(whole) > 1e-7f;
  if (!isTextured) return vertex(index).position;
  return a.position + (b.position - a.position) * (area(toCorner, toC) / whole) +
         (c.position - a.position) * (area(toB, toCorner) / whole);
}

// Whether nobody notices when the change from one to the other is drawn a frame later.
bool HasSimilarColor(Pixel a, Pixel b) {
  constexpr int kSlightly = 24;  // of 255
  auto isNear = [](uint8_t one, uint8_t other) { return std::abs(one - other) <= kSlightly; };
  return isNear(a.r, b.r) && isNear(a.g, b.g) && isNear(a.b, b.b) && isNear(a.a, b.a);
}

// How the sheets of two frames differ. Nothing when shapes have come or gone, so that they can't be compared.
std::optional<Difference> Compare(const Sheets& before, const Sheets& now, Vector2 screenSize) {
  if (before.count != now.count) return {};
  Difference difference{.parts = ChangedParts(screenSize)};
  size_t batchesBefore = 0;  // on the sheets that have been compared
  for (size_t i = 0; i < before.count; ++i) {
    const Sheet &a = before.all[i], &b = now.all[i];
    bool hasSameShapes = a.projection == b.projection && a.batches == b.batches && a.indices == b.indices &&
                         a.vertices.size() == b.vertices.size();
    if (!hasSameShapes) return {};
    size_t batch = 0;
    for (size_t first = 0; first + 2 < a.indices.size(); first += 3) {  // triangle by triangle
      while (batch + 1 < b.batches.size() && b.batches[batch + 1].firstIndex <= first) ++batch;
      size_t batchOfAll = batchesBefore + batch;
      bool hasNewTexture = before.textureChanges[batchOfAll] != now.textureChanges[batchOfAll];
      bool isSame = true;
      for (size_t index = first; index < first + 3; ++index) {
        const Sheet::Vertex &old = a.vertices[a.indices[index]], &corner = b.vertices[b.indices[index]];
        if (old == corner) continue;
        isSame = false;
        Vector3 moved = corner.position - PlaceBefore(a, first, index, corner);
        float pixels = std::max(std::abs(moved.x) * b.pixelsPerUnit.x, std::abs(moved.y) * b.pixelsPerUnit.y);
        difference.isSlow &= pixels <= Gpu::kSlow && HasSimilarColor(old.color, corner.color);
      }
      if (isSame && !hasNewTexture) continue;
      difference.isSlow &= !hasNewTexture;
      for (auto* sheet : {&a, &b}) difference.parts.Add(Gpu::AreaOf(*sheet, first, first + 3));
    }
    batchesBefore += a.batches.size();
  }
  return difference;
}

// Behind the sheets of this frame, see Gpu::SetBackground, and behind those of the last one. Empty for a plain colour.
Ref<Texture>& ourBackground = *new Ref<Texture>;
Ref<Texture>& ourShownBackground = *new Ref<Texture>;
ChangedParts& ourBackgroundChanges = *new ChangedParts;  // since it was last shown

std::optional<Color> ourClearColor;  // to which the screen still has to be cleared
bool ourHasOthers = false;           // In this frame not only the user interface has drawn on the screen.
bool ourWasInterfaceOnly = false;    // In the last frame only the user interface had.

// Without a graphics card as many threads draw as there are processors. More than four only wait for each other, which
// costs time, too. To be called before there is a context.
void LimitDrawingThreads() { setenv("LP_NUM_THREADS", "4", /*overwrite=*/false); }

// To be called once there is a context.
void Start() {
  ourContext = true;
  std::string_view renderer = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
  // These draw without a graphics card.
  for (auto known : {"llvmpipe", "softpipe", "SwiftShader"}) ourSoftware |= renderer.find(known) != renderer.npos;
  LogUtils::Info("Graphics: {}, {}", renderer, reinterpret_cast<const char*>(glGetString(GL_VERSION)));
}

// Makes a context that needs no window. False when the driver can only draw into windows.
bool StartWithoutWindow() {
  LimitDrawingThreads();
  auto getDisplay = reinterpret_cast<PFNEGLGETPLATFORMDISPLAYEXTPROC>(eglGetProcAddress("eglGetPlatformDisplayEXT"));
  EGLDisplay display = getDisplay ? getDisplay(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr)
                                  : eglGetDisplay(EGL_DEFAULT_DISPLAY);
  const EGLint wanted[] = {EGL_SURFACE_TYPE, EGL_PBUFFER_BIT, EGL_RENDERABLE_TYPE, EGL_OPENGL_ES3_BIT, EGL_NONE};
  const EGLint version[] = {EGL_CONTEXT_CLIENT_VERSION, 3, EGL_NONE};
  EGLConfig config;
  EGLint count = 0;
  if (!eglInitialize(display, nullptr, nullptr) || !eglBindAPI(EGL_OPENGL_ES_API) ||
      !eglChooseConfig(display, wanted, &config, 1, &count) || count == 0)
    return false;
  EGLContext context = eglCreateContext(display, config, EGL_NO_CONTEXT, version);
  return context && eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, context);
}
}  // namespace

bool Screen::OpenWindow(const std::string& title, int width, int height, bool fullScreen) {
  if (!ourWindow) {
    if (ourContext || SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) {
      LogUtils::Error("No window: {}", ourContext ? "the graphics began without one" : SDL_GetError());
      return false;
    }
    LimitDrawingThreads();
    // Without a display SDL may choose one that nobody sees. That is right only when somebody has asked for it.
    std::string_view driver = SDL_GetCurrentVideoDriver();
    bool isUnseen = driver == "offscreen" || driver == "dummy";
    if (isUnseen && !std::getenv("SDL_VIDEODRIVER")) {
      LogUtils::Error("No window: there is no display");
      SDL_QuitSubSystem(SDL_INIT_VIDEO);
      return false;
    }
    const std::pair<SDL_GLattr, int> wanted[] = {{SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES},
                                                 {SDL_GL_CONTEXT_MAJOR_VERSION, 3},
                                                 {SDL_GL_CONTEXT_MINOR_VERSION, 0},
                                                 {SDL_GL_DEPTH_SIZE, 24}};
    for (auto [name, value] : wanted) SDL_GL_SetAttribute(name, value);
    ourWindow = SDL_CreateWindow(title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width, height,
                                 SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI);
    if (!ourWindow || !SDL_GL_CreateContext(ourWindow)) {
      LogUtils::Error("No window: {}", SDL_GetError());
      if (ourWindow) SDL_DestroyWindow(std::exchange(ourWindow, nullptr));
      return false;
    }
    SDL_GL_SetSwapInterval(1);  // Each picture waits for the display.
    Start();
  }
  SDL_SetWindowTitle(ourWindow, title.c_str());
  SDL_SetWindowSize(ourWindow, width, height);
  SDL_SetWindowFullscreen(ourWindow, fullScreen ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
  SDL_ShowWindow(ourWindow);
  SDL_GL_GetDrawableSize(ourWindow, &ourWidth, &ourHeight);
  ourOpen = true;
  return true;
}

bool Screen::OpenInMemory(int width, int height) {
  if (ourWindow) {
    LogUtils::Error("No picture in memory: there is a window");
    return false;
  }
  if (!ourContext) {
    if (!StartWithoutWindow()) {
      LogUtils::Error("No graphics: EGL error {}", eglGetError());
      return false;
    }
    Start();
  }
  ourOpen = true;
  Resize(width, height);
  return true;
}

void Screen::Close() {
  if (ourWindow) SDL_HideWindow(ourWindow);  // It isn't destroyed, as textures live on with it.
  ourWaiting = ourShown = {};
  ourBackground = ourShownBackground = nullptr;
  ourClearColor = {};
  Gpu::ourPicture = nullptr;
  ourOpen = false;
}

void Screen::Resize(int width, int height) {
  if (ourWindow) return SDL_SetWindowSize(ourWindow, width, height);  // Present asks the window for its new size.
  ourWidth = width;
  ourHeight = height;
  if (!ourOpen) return;
  Gpu::ourPicture = nullptr;  // frees the old one before the new one takes memory
  ourPictureSamples = ourSamples;
  Gpu::ourPicture = Texture::Target(width, height, ourSamples);
  RequestRedraw();
}

bool Screen::IsSoftware() { return ourSoftware; }
void Screen::SetSamples(int samples) { ourSamples = samples; }

void Screen::Clear(Color color) {
  if (!ourOpen) return;
  DrawQuality::drawCalls = 0;
  Gpu::drawsSlow = !ourSoftware || !Gpu::drawsSlow;  // Without a graphics card it is true in every second frame.
  // Nothing of the last frame waits any more.
  ourWaiting.count = 0;
  ourClearColor = {};

  // A window with smooth edges is drawn in memory first, so that they can be switched at any time. So is a window in
  // which only the user interface draws, when there is no graphics card: with the last picture at hand, only what has
  // changed is drawn anew.
  auto& picture = Gpu::ourPicture;
  bool inMemory = !ourWindow || ourSamples > 0 || (ourSoftware && ourWasInterfaceOnly);
  bool fits =
      picture && ourPictureSamples == ourSamples && picture->Width() == ourWidth && picture->Height() == ourHeight;
  if (picture && !(inMemory && fits)) {
    picture = nullptr;
    RequestRedraw();
  }
  if (!picture && inMemory) {
    ourPictureSamples = ourSamples;
    picture = Texture::Target(ourWidth, ourHeight, ourSamples);
    if (ourSamples == 0) Gpu::DropDepth(*picture);
    RequestRedraw();
  }
  ourClearColor = color;
  ourBackground = nullptr;
  ourHasOthers = false;
}

void Screen::RequestRedraw() { Gpu::needsRedraw = true; }

void Gpu::QueueSheet(Sheet& sheet) { ourWaiting.Add(sheet); }

bool Gpu::TakesBackground() {
  return ourSoftware && ourSamples == 0 && ourClearColor && !ourBackground && ourWaiting.count == 0 && !ourHasOthers;
}

void Gpu::SetBackground(const Ref<Texture>& picture, const ChangedParts& changed) {
  ourBackground = picture;
  ourBackgroundChanges.Add(changed);
}

static Rect WholeScreen() { return {0, 0, static_cast<float>(Screen::Width()), static_cast<float>(Screen::Height())}; }

static void DrawBackground(std::span<const Rect> parts) {
  if (!ourClearColor) return;  // It was drawn earlier in this frame.
  for (const Rect& part : parts) {
    if (ourBackground) {
      Gpu::Copy(*ourBackground, part);
    } else {
      glEnable(GL_SCISSOR_TEST);
      Gpu::Clear(part, ourClearColor);
      glDisable(GL_SCISSOR_TEST);
    }
  }
}

// Draws parts of the background and of the sheets.
static void DrawFrame(std::span<const Rect> parts) {
  DrawBackground(parts);
  for (size_t i = 0; i < ourWaiting.count; ++i) Gpu::DrawParts(ourWaiting.all[i], parts);
}

// What has been waiting is now what the screen shows.
static void FinishFrame() {
  ourClearColor = {};
  std::swap(ourWaiting, ourShown);
  ourWaiting.count = 0;
  ourShownBackground = ourBackground;
  ourBackgroundChanges = ChangedParts();
}

static void DrawWhole() {
  if (!ourClearColor && ourWaiting.count == 0) return;  // Nothing is new since it was drawn last.
  Gpu::Point(/*target=*/nullptr, WholeScreen());
  DrawFrame({{WholeScreen()}});
  FinishFrame();
}

// Draws them at once, as something else is about to draw over them, or as the picture is read.
void Screen::DrawWaiting() {
  ourHasOthers = true;
  DrawWhole();
}

bool Screen::DrawChanges() {
  // What others have drawn isn't known, so that only frames of the user interface alone can be compared.
  bool canCompare = !Gpu::needsRedraw && !ourHasOthers && ourBackground == ourShownBackground;
  if (canCompare && ourBackgroundChanges.IsEmpty() && ourWaiting == ourShown) return false;

  // With the last picture at hand, only what has changed is drawn anew.
  std::optional<Difference> difference;
  if (canCompare && Gpu::ourPicture) difference = Compare(ourShown, ourWaiting, WholeScreen().Size());
  if (!difference) {
    Gpu::needsRedraw = ourHasOthers;  // What others draw isn't known, so that the next frame can't be compared with it.
    DrawWhole();
    return true;
  }
  bool canWait = difference->isSlow && ourBackgroundChanges.IsEmpty();
  if (canWait && !Gpu::drawsSlow) return false;
  difference->parts.Add(ourBackgroundChanges);
  Gpu::Point(/*target=*/nullptr, WholeScreen());
  DrawFrame(difference->parts.Rects());
  FinishFrame();
  return true;
}

void Screen::Present() {
  if (!ourOpen) return;
  // The next Clear must know whether anything but the user interface has drawn on the screen.
  ourWasInterfaceOnly = !ourHasOthers;
  ourWaiting.NoteTextures();  // DrawChanges compares them with those of the last frame.
  if (DrawChanges()) {
    if (ourWindow && Gpu::ourPicture) Gpu::ShowPicture();
    if (ourWindow) SDL_GL_SwapWindow(ourWindow);
  }
  if (ourWindow) SDL_GL_GetDrawableSize(ourWindow, &ourWidth, &ourHeight);
  Gpu::GiveMemoryBack();
}

Bitmap Screen::TakeScreenshot() {
  if (ourOpen) DrawWaiting();
  if (Gpu::ourPicture) return Gpu::ourPicture->Read();  // The screen is drawn in memory first, see Clear.
  Bitmap image(ourWidth, ourHeight);
  if (!ourOpen) return image;
  Gpu::Point(/*target=*/nullptr, {0, 0, static_cast<float>(ourWidth), static_cast<float>(ourHeight)});
  glReadPixels(0, 0, ourWidth, ourHeight, GL_RGBA, GL_UNSIGNED_BYTE, image.Data());
  return image;
}
