#pragma once
// Runs the program: opens the window, reads the devices, and runs one frame after the other.
//
//   int main(int count, char** words) { return App::Run(App::Options::Read(count, words)); }
//
// Other sources have steps of their own run when the program opens. Nobody reads the variable; it is there so that the
// step is known before main begins:
//
//   static const bool sStarts = App::OnStart(App::Services, [] { ... });

#include <functional>
#include <string>
#include <vector>

#include "core/event.h"

struct App {
  struct Options {  // content/app/options.txt explains them to the players
    int width = 1280, height = 720;
    bool fullScreen = false;
    bool headless = false;             // runs without drawing anything
    int frames = 0;                    // The program ends after so many; 0 is without end.
    std::string picture;               // Without a window, the last frame is saved in this file.
    std::string language;              // stored for this and later runs
    std::vector<std::string> touches;  // names of buttons, touched one after the other when they appear; then it ends
    bool help = false;
    static Options Read(int count, char** words);  // throws an error for what isn't an option
  };

  static int Run(const Options& options);  // until Quit; gives the exit code of the program
  // For tools that run the frames themselves. Open is false when there is no display.
  static bool Open(const Options& options);
  static void RunFrame(double seconds);  // also draws it; Screen::Present then shows it
  static void Close();
  static void Quit();  // ends Run after this frame

  static inline int targetFrameRate = 30;
  static inline std::string title = "Arena";
  // In this order the phases of the start follow each other: all records become known; the layers below can ask for the
  // device, for accounts and the like; the first scene is loaded, together with what serves it; tools begin their work.
  enum StartPhase { Records, Services, FirstScene, Tools };
  static bool OnStart(StartPhase phase, std::function<void()> step);  // always true
  static MulAction<bool> OnFocus;  // raised when the window gets (true) or loses the focus
};
