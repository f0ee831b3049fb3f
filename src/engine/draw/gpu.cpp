#include "engine/draw/gpu.h"

#include <malloc.h>

#include <unordered_map>

#include "core/error.h"
#include "engine/draw/smooth_edges.h"

Texture* Gpu::ourTarget = nullptr;
Ref<Texture>& Gpu::ourPicture = *new Ref<Texture>;  // never destroyed, as the context may end before it

Vector2 Gpu::SizeOf(const Texture* target) {
  if (!target) return {static_cast<float>(Screen::Width()), static_cast<float>(Screen::Height())};
  return {static_cast<float>(target->Width()), static_cast<float>(target->Height())};
}

void Gpu::SetTarget(Texture* target, const Rect& part) {
  if (target)
    NoteChange(*target);
  else
    Screen::DrawWaiting();  // The sheets that are queued for the screen lie below what comes now.
  Point(target, part);
}

void Gpu::Point(Texture* target, const Rect& part) {
  if (!target) target = ourPicture.get();  // null when the screen is drawn straight into the window
  if (target != ourTarget) {
    Resolve();  // The old target's texture may be read from now on.
    ourTarget = target;
    FinishPart();  // Without a graphics card the old target's triangles would take memory until the frame ends.
  }
  glBindFramebuffer(GL_FRAMEBUFFER, target ? target->myDrawFrame : 0);
  glViewport(static_cast<int>(part.x), static_cast<int>(part.y), static_cast<int>(part.width),
             static_cast<int>(part.height));
}

// A target with smooth edges has two frame buffers: one in which each pixel is drawn several times, and its texture,
// into which that is copied here.
void Gpu::Resolve() {
  bool hasSmoothEdges = ourTarget && ourTarget->myDrawFrame != ourTarget->myFrame;
  if (!hasSmoothEdges) return;
  int width = ourTarget->Width(), height = ourTarget->Height();
  glBindFramebuffer(GL_READ_FRAMEBUFFER, ourTarget->myDrawFrame);
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, ourTarget->myFrame);
  glBlitFramebuffer(0, 0, width, height, 0, 0, width, height, GL_COLOR_BUFFER_BIT, GL_NEAREST);
  glBindFramebuffer(GL_FRAMEBUFFER, ourTarget->myDrawFrame);  // What is drawn next goes there again.
}

void Gpu::DropDepth(Texture& target) {
  glDeleteRenderbuffers(1, &target.myDepthBuffer);
  target.myDepthBuffer = 0;
}

void Gpu::NeedDepth() {
  if (!ourTarget || ourTarget->myDepthBuffer) return;  // A window has its own.
  uint32_t& buffer = ourTarget->myDepthBuffer;
  glGenRenderbuffers(1, &buffer);
  glBindRenderbuffer(GL_RENDERBUFFER, buffer);
  glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH_COMPONENT24, ourTarget->Width(), ourTarget->Height());
  glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, buffer);
}

void Gpu::ShowPicture() {
  SetTarget(nullptr);  // The screen stands for ourPicture here, on which Resolve then works.
  Resolve();
  int width = ourPicture->Width(), height = ourPicture->Height();
  glBindFramebuffer(GL_READ_FRAMEBUFFER, ourPicture->myFrame);
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
  glBlitFramebuffer(0, 0, width, height, 0, 0, width, height, GL_COLOR_BUFFER_BIT, GL_NEAREST);
}

// The caller has switched the scissor test on. Without a colour only the depth is wiped.
void Gpu::Clear(const Rect& part, const std::optional<Color>& color) {
  glScissor(static_cast<int>(part.x), static_cast<int>(part.y), static_cast<int>(part.width),
            static_cast<int>(part.height));
  glDepthMask(true);  // Otherwise the depth would stay.
  if (color) glClearColor(color->r * color->a, color->g * color->a, color->b * color->a, color->a);
  glClear(GL_DEPTH_BUFFER_BIT | (color ? GL_COLOR_BUFFER_BIT : 0));
}

// Copies a part of the picture to the same place of the present target.
void Gpu::Copy(const Texture& picture, const Rect& part) {
  int left = static_cast<int>(part.x), bottom = static_cast<int>(part.y), right = static_cast<int>(part.Right()),
      top = static_cast<int>(part.Top());
  glBindFramebuffer(GL_READ_FRAMEBUFFER, picture.myFrame);
  glBlitFramebuffer(left, bottom, right, top, left, bottom, right, top, GL_COLOR_BUFFER_BIT, GL_NEAREST);
  glBindFramebuffer(GL_READ_FRAMEBUFFER, ourTarget ? ourTarget->myDrawFrame : 0);  // as it was before
}

void Gpu::CopySmoothed(const Texture& from, const Rect& part, const Texture& to) {
  Rect area = part.Grown(kEdgeReach).Intersection({0, 0, SizeOf(&from).x, SizeOf(&from).y});
  int left = static_cast<int>(area.x), bottom = static_cast<int>(area.y);
  int width = static_cast<int>(area.width), height = static_cast<int>(area.height);
  static std::vector<Pixel> pixels;  // It never shrinks, as it takes time to grow again.
  size_t count = static_cast<size_t>(width) * static_cast<size_t>(height);
  if (pixels.size() < count) pixels.resize(count);
  glBindFramebuffer(GL_READ_FRAMEBUFFER, from.myFrame);
  glReadPixels(left, bottom, width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
  glBindFramebuffer(GL_READ_FRAMEBUFFER, ourTarget ? ourTarget->myDrawFrame : 0);  // as it was before

  SmoothEdges({pixels.data(), count}, width);

  int x = static_cast<int>(part.x), y = static_cast<int>(part.y);
  glBindTexture(GL_TEXTURE_2D, to.myName);
  glPixelStorei(GL_UNPACK_ROW_LENGTH, width);
  glTexSubImage2D(GL_TEXTURE_2D, 0, x, y, static_cast<int>(part.width), static_cast<int>(part.height), GL_RGBA,
                  GL_UNSIGNED_BYTE, &pixels[static_cast<size_t>((y - bottom) * width + x - left)]);
  glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);  // the default: as wide as the part itself
}

static auto& LastChanges() {
  static auto& changes = *new std::unordered_map<const Texture*, uint64_t>;
  return changes;
}
void Gpu::NoteChange(const Texture& texture) {
  static uint64_t last = 0;
  LastChanges()[&texture] = ++last;
}
uint64_t Gpu::LastChange(const Texture* texture) {
  auto found = LastChanges().find(texture);
  return found == LastChanges().end() ? 0 : found->second;
}

void Gpu::Forget(Texture* texture) {
  LastChanges().erase(texture);
  if (ourTarget != texture) return;
  ourTarget = nullptr;  // Nothing can be drawn into a texture that goes.
  glBindFramebuffer(GL_FRAMEBUFFER, 0);
}

void Gpu::Bind(int unit, Texture* texture) {
  static uint32_t white = 0;  // stands in for a missing texture
  glActiveTexture(GL_TEXTURE0 + static_cast<uint32_t>(unit));
  if (!white) {
    glGenTextures(1, &white);
    glBindTexture(GL_TEXTURE_2D, white);
    Pixel pixel(255, 255, 255);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, 1, 1, 0, GL_RGBA, GL_UNSIGNED_BYTE, &pixel);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
  }
  glBindTexture(GL_TEXTURE_2D, texture ? texture->NameToDraw() : white);
}

uint32_t Gpu::Program(const std::string& vertex, const std::string& fragment,
                      std::initializer_list<const char*> attributes) {
  hasLeftGaps = true;  // by what the compiler needs for a moment; see GiveMemoryBack
  uint32_t program = glCreateProgram();
  auto throwUnlessDone = [&](int isDone, auto getLog, uint32_t object) {
    if (isDone) return;
    std::string message(4000, 0);
    GLsizei length = 0;
    getLog(object, static_cast<GLsizei>(message.size()), &length, message.data());
    throw AccessError("shader: " + message.substr(0, static_cast<size_t>(length)));
  };
  for (auto [kind, code] : {std::pair{GL_VERTEX_SHADER, &vertex}, {GL_FRAGMENT_SHADER, &fragment}}) {
    std::string source = "#version 300 es\nprecision highp float;\nprecision highp int;\n" + *code;
    const char* text = source.c_str();
    uint32_t shader = glCreateShader(GLenum(kind));
    glShaderSource(shader, 1, &text, nullptr);
    glCompileShader(shader);
    int done = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &done);
    throwUnlessDone(done, glGetShaderInfoLog, shader);
    glAttachShader(program, shader);
    glDeleteShader(shader);
  }
  uint32_t number = 0;
  for (const char* name : attributes) {
    glBindAttribLocation(program, number, name);
    ++number;
  }
  glLinkProgram(program);
  int done = 0;
  glGetProgramiv(program, GL_LINK_STATUS, &done);
  throwUnlessDone(done, glGetProgramInfoLog, program);
  // The program needs its shaders no more, and they hold memory as long as they are attached.
  uint32_t shaders[2];
  GLsizei count = 0;
  glGetAttachedShaders(program, 2, &count, shaders);
  for (GLsizei i = 0; i < count; ++i) glDetachShader(program, shaders[i]);
  return program;
}

void Gpu::GiveMemoryBack() {
  constexpr int kFramesBetween = 15;  // a quarter of a second, or half of one at 30 frames a second
  static int frames = 0;
  ++frames;
  if (!hasLeftGaps || frames % kFramesBetween != 0) return;
  hasLeftGaps = false;
  glReleaseShaderCompiler();  // It comes back by itself when a shader is compiled.
  malloc_trim(0);
}

static size_t ourWaitingTriangles = 0;  // asked for since the last FinishPart

void Gpu::FinishPart() {
  ourWaitingTriangles = 0;
  if (Screen::IsSoftware()) glFinish();
}

void Gpu::NoteTriangles(size_t count) {
  constexpr size_t kMostWaiting = 6000;  // So they never take more than a few megabytes.
  ourWaitingTriangles += count;
  if (ourWaitingTriangles > kMostWaiting) FinishPart();
}
