#pragma once
#include <fstream>

#include "core/resouce_utils.h"

// While it lives, text assets and the app's own files are those that come with the project.
struct ProjectContent {
  ProjectContent() {
    ResouceUtils::AssetLoader = [](std::string_view path) { return Read("assets/", path); };
    ResouceUtils::AppFileLoader = [](std::string_view path) { return Read("app/", path); };
  }
  ProjectContent(const ProjectContent&) = delete;
  ~ProjectContent() { ResouceUtils::AssetLoader = ResouceUtils::AppFileLoader = nullptr; }

 private:
  static Text Read(std::string folder, std::string_view path) {
    std::ifstream file(PROJECT_DIR "/content/" + folder.append(path), std::ios::binary);
    return file ? Text(std::string(std::istreambuf_iterator<char>(file), {})) : Text();
  }
};
