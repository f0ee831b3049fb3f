#include <gtest/gtest.h>

#include <filesystem>

#include "core/json_utils.h"
#include "core/key_value_store.h"
#include "engine/app.h"
#include "engine/draw/screen.h"
#include "engine/files.h"
#include "engine/world.h"
#include "startup/launch_ui_root.h"
#include "startup/signature.h"
#include "support/core.h"
#include "tools/pack_content.h"

namespace fs = std::filesystem;

namespace {

TEST(Launch, Picture) {
  fs::path folder = fs::temp_directory_path() / ("launch_test_" + std::to_string(getpid()));
  PackContent(PROJECT_DIR "/content", folder / "app", Signature::NewKey());
  Files::SetFolders(folder / "app", folder / "data");
  KeyValueStore::Open({});
  App::Options options;
  options.picture = "x";
  ASSERT_TRUE(App::Open(options));
  for (int i = 0; i < 3; ++i) App::Frame(0.03);
  Screen::Read().SavePng("/tmp/st/launch1.png");
  App::Close();
  fs::remove_all(folder);
}

}  // namespace
