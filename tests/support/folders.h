#pragma once

#include <unistd.h>

#include <filesystem>

#include "engine/files.h"

// Folders of the test's own in place of the app's and its data's, removed with it.
struct TestFolders {
  const std::filesystem::path folder =
      std::filesystem::temp_directory_path() / ("client_test_" + std::to_string(getpid()));

  TestFolders() {
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder / "app");
    Files::SetFolders(folder / "app", folder / "data");
  }
  TestFolders(const TestFolders&) = delete;
  ~TestFolders() {
    Files::SetFolders({}, {});
    std::filesystem::remove_all(folder);
  }
};
