#pragma once
#include <fstream>

#include "core/resouce_utils.h"

// While it lives, text assets are those that come with the project.
struct ProjectContent {
  ProjectContent() {
    ResouceUtils::AssetLoader = [](std::string_view path) -> Text {
      std::ifstream file(std::string(PROJECT_DIR "/content/assets/").append(path), std::ios::binary);
      return file ? Text(std::string(std::istreambuf_iterator<char>(file), {})) : Text();
    };
  }
  ProjectContent(const ProjectContent&) = delete;
  ~ProjectContent() { ResouceUtils::AssetLoader = nullptr; }
};
