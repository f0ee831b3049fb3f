#pragma once
// Scenes as templates: "Scenes/Login" is the scene Login. Its nodes with the tag "Survivor" outlive it; on a
// second visit those that are still there stay the only ones of their name.

#include <string>

struct Scenes {
  static void Init();                         // makes the app's files and assets known to the engine
  static void Load(const std::string& name);  // at the end of the frame; one that is missing is logged
  static void GiveMemoryBack();  // to the system, when much of it has just been freed. Takes some milliseconds.
};
