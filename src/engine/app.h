#pragma once
// The running program: window or picture in memory, devices, and one frame after the other.
//
//   int main(int count, char** words) { return App::Run(App::Options::Read(count, words)); }
//
// Parts of the client take part by their hooks:
//   static const bool sStarts = App::OnStart(100, [] { ... });

#include <functional>
#include <string>
#include <vector>

#include "core/event.h"

struct App {
  struct Options {
    int width = 1280, height = 720;
    bool fullScreen = false;
    bool headless = false;             // neither window nor picture
    int frames = 0;                    // ends after so many; 0 runs on
    std::string picture;               // drawn without a window, and saved there at the end
    std::string language;              // is stored for this and later runs
    std::vector<std::string> touches;  // buttons to touch in turn, each once it is reached; then it ends
    bool help = false;
    static Options Read(int count, char** words);  // throws with kUsage when one isn't known
    static constexpr auto kUsage =
        "options: --language zh_CN|en_US --size WIDTHxHEIGHT --fullscreen --headless --frames COUNT --picture FILE.png"
        " --touch BUTTON ...";
  };

  static int Run(const Options& options);
  // For tools that step the frames themselves.
  static bool Open(const Options& options);
  static void RunFrame(double seconds);  // devices, scene, picture; Screen::Present shows it
  static void Close();
  static void Quit();  // after this frame

  static inline int targetFrameRate = 30;
  static inline std::string title = "Arena";
  // Steps run once at the start, lower orders first.
  static bool OnStart(int order, std::function<void()> step);
  static MulAction<bool> OnFocus;
};
