#pragma once
// Sample data for the pictures of windows, in the files of tools/pictures/:
//
//   PICTURE(QuitDialog) { QuitDialog::Popup("Leave the match?", nullptr); }

#include <functional>
#include <map>
#include <string>

struct Pictures {
  using Show = std::function<void()>;
  static std::map<std::string, Show>& All() {
    static std::map<std::string, Show> all;
    return all;
  }
  static bool Add(const char* name, Show show) { return All().emplace(name, show).second; }
};

// Logs in as Ann, to a local server of the sample's own. It answers while RunFor or Click lets time pass.
class LocalServer;
LocalServer& EnterLobbyOnline();
void RunFor(double seconds);
void Click(std::string_view path);  // a button or toggle, as soon as it is seen: "ShopPanel/BuyBtn"
void LeaveServer();                 // Called after each picture.

// Puts ground, light and a camera in place of the canvas, for pictures of things of the world.
void ShowFloor();

#define PICTURE(name)                                                   \
  static void Show##name();                                             \
  static const bool sPicture##name = Pictures::Add(#name, &Show##name); \
  static void Show##name()
