#pragma once
// The running program: window or picture in memory, devices, and one frame after the other.
//
//   int main(int count, char** words) { return App::Run(App::Options::Read(count, words)); }
//
// Parts of the client take part by their hooks:
//   static const bool sStarts = App::OnStart(100, [] { ... });

#include <functional>
#include <string>

struct App {
  struct Options {
    int width = 1280, height = 720;
    bool headless = false;    // neither window nor picture
    bool inMemory = false;    // a picture without window
    bool fullScreen = false;
    int frames = 0;           // ends after so many; 0 runs on
    std::string picture;      // saved at the end
    static Options Read(int count, char** words);  // throws with the list of options when one isn't known
  };

  static int Run(const Options& options);
  static bool Open(const Options& options);  // for tools that step the frames themselves
  static void Frame(double seconds);         // devices, scene, picture
  static void Close();
  static void Quit();  // after this frame

  static inline int targetFrameRate = 30;
  static inline std::string title = "Arena";
  // Steps run once at the start, lower orders first.
  static bool OnStart(int order, std::function<void()> step);
  // What is drawn each frame, lower orders first; user interfaces have 100.
  static bool OnDraw(int order, std::function<void()> step);
  static bool HasFocus();
};
