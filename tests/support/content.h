#pragma once
#include "core/resouce_utils.h"
#include "support/project.h"
#include "tools/content/content_files.h"

// While it lives, text assets and the app's own files are those that come with the project.
struct ProjectContent {
  ProjectContent() {
    ResouceUtils::AssetLoader = [](std::string_view path) { return Read("assets/", path); };
    ResouceUtils::AppFileLoader = [](std::string_view path) { return Read("app/", path); };
  }
  ProjectContent(const ProjectContent&) = delete;
  ~ProjectContent() { ResouceUtils::AssetLoader = ResouceUtils::AppFileLoader = nullptr; }

 private:
  static Text Read(const std::string& folder, std::string_view path) {
    auto file = ProjectPath("content/" + folder + std::string(path));
    return std::filesystem::exists(file) ? Text(ReadContent(file)) : Text();
  }
};
