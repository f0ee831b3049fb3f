// Pictures of windows, to look at what a player will see; kHelp below tells how.
// Of matches there is one on each map (matches.cpp). What else is seen in them is saved by the tests that play one
// (`SavePicture`, with PICTURES set).

#include <cstdio>
#include <filesystem>

#include "core/key_value_store.h"
#include "core/language_manager.h"
#include "core/log.h"
#include "engine/app.h"
#include "engine/draw/painter.h"
#include "engine/draw/screen.h"
#include "engine/renderer.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphic.h"
#include "engine/ui/node_rect.h"
#include "engine/world.h"
#include "pictures.h"
#include "startup/console_initializer.h"

namespace {

constexpr auto kHelp = R"(Saves pictures of windows in the folder "pictures".

  pictures ConfirmDialog RulePanel          pictures/ConfirmDialog.png and so on
  pictures --size 2400x1080 --language zh_CN ConfirmDialog
  pictures --all                            every sample on sheets, pictures/all_1.png
  pictures --sheets ShopPanel RulePanel     only these on sheets

A name is that of a sample (tools/pictures/), else of a window, else the path of a template.
)";

constexpr double kSettling = 0.6;  // seconds, until everything has come in
constexpr int kDrawnFrames = 2;    // a window may show what a camera drew in the frame before

// Shows a sample, a window or a thing of the world, by its name.
void Show(const std::string& name) {
  auto* canvas = new Node("Canvas");
  canvas->Add<Canvas>();
  auto* back = new Node("Backdrop", canvas);
  back->Add<Picture>()->box = BoxStyle::Backdrop;
  back->rect->Attach(Anchor::Fill);
  if (auto sample = Pictures::All().find(name); sample != Pictures::All().end()) return sample->second();
  Node* shape = nullptr;
  for (auto* folder : {"", "Bundles/Prefabs/NewUI/", "Bundles/Prefabs/UI/"})
    if (!shape && Assets::findPackageTemplate) shape = Assets::findPackageTemplate(folder + name);
  if (!shape) throw AccessError("there is neither a sample nor a template " + name);
  if (!shape->rect && shape->GetBelow<Renderer>(/*includeInactive=*/true)) {  // a thing of the world
    ShowFloor();
    return shape->Copy()->SetActive(true);
  }
  auto* window = shape->Copy(canvas);
  window->SetActive(true);
  window->Send("OnOpen");
}

Bitmap TakePicture(const std::string& name) {
  LogUtils::Info("picture: {}", name);
  bool shown = Guard([&] { Show(name); });
  RunFor(kSettling);
  for (int i = 0; i < kDrawnFrames; ++i) App::RunFrame(1.0 / 30);
  Bitmap image = Screen::TakeScreenshot();
  Screen::Present();
  World::ShutDown();
  LeaveServer();
  if (!shown) throw AccessError("the sample " + name + " has failed");
  return image;
}

// ---- sheets: small pictures side by side, with their names below

constexpr size_t kColumns = 4;
constexpr size_t kLines = 5;
constexpr float kCellWidth = 480;
constexpr float kNameHeight = 36;

struct Cell {
  std::string name;
  Ref<Texture> picture;
};

// Returns false when the file can't be written.
bool SaveSheet(const std::vector<Cell>& cells, float cellHeight, const std::string& path) {
  size_t lines = (cells.size() + kColumns - 1) / kColumns;
  Rect area{0, 0, kCellWidth * kColumns, cellHeight * static_cast<float>(lines)};
  auto target = Texture::Target(static_cast<int>(area.width), static_cast<int>(area.height));
  Painter painter;
  painter.Begin(area, target);
  painter.Box(area, {Color{0.1f, 0.1f, 0.12f, 1}});
  for (size_t i = 0; i < cells.size(); ++i) {
    constexpr float kGap = 4;
    float left = kCellWidth * static_cast<float>(i % kColumns);
    float bottom = area.height - cellHeight * static_cast<float>(i / kColumns + 1);
    Rect place{left + kGap, bottom + kNameHeight, kCellWidth - 2 * kGap, cellHeight - kNameHeight - kGap};
    painter.Picture(place, cells[i].picture, {0, 0, 1, 1});
    TextStyle style;
    style.size = 20;
    painter.Text({left + 2 * kGap, bottom + kNameHeight - kGap}, *TextLayout::Of(cells[i].name, style));
  }
  painter.End();
  return target->Read().SavePng(path);
}

// `width` and `height` are those of a whole picture. Returns how many pictures and sheets have failed.
int SaveSheets(const std::vector<std::string>& names, int width, int height) {
  float pictureHeight = kCellWidth * static_cast<float>(height) / static_cast<float>(width);
  int failed = 0;
  int sheetNumber = 0;
  std::vector<Cell> cells;
  auto finishSheet = [&] {
    ++sheetNumber;
    if (!SaveSheet(cells, pictureHeight + kNameHeight, fmt::format("pictures/all_{}.png", sheetNumber))) ++failed;
    cells.clear();
  };

  for (auto& name : names) {
    bool works = Guard([&] {
      auto small = TakePicture(name).Scaled(static_cast<int>(kCellWidth), static_cast<int>(pictureHeight));
      cells.push_back({name, New<Texture>(small)});
    });
    if (!works) ++failed;
    if (cells.size() == kColumns * kLines) finishSheet();
  }
  if (!cells.empty()) finishSheet();
  return failed;
}

// Each picture as a file of its own. Returns how many have failed.
int SavePictures(const std::vector<std::string>& names) {
  int failed = 0;
  for (auto& name : names) {
    auto file = std::filesystem::path(name).filename().string() + ".png";
    bool isSaved = false;
    Guard([&] { isSaved = TakePicture(name).SavePng("pictures/" + file); });
    if (!isSaved) ++failed;
  }
  return failed;
}

}  // namespace

int main(int count, char** words) {
  App::Options options;
  options.language = "en_US";
  std::vector<std::string> names;
  bool onSheets = false;
  bool isClear = true;  // false for a size that isn't one
  for (int i = 1; i < count; ++i) {
    std::string word = words[i];
    bool hasValue = i + 1 < count;
    if (word == "--all") {
      onSheets = true;
      for (auto& [name, show] : Pictures::All()) names.push_back(name);
    } else if (word == "--sheets") {
      onSheets = true;
    } else if (word == "--language" && hasValue) {
      ++i;
      options.language = words[i];
    } else if (word == "--size" && hasValue) {
      ++i;
      if (std::sscanf(words[i], "%dx%d", &options.width, &options.height) != 2) isClear = false;
    } else {
      names.push_back(word);
    }
  }
  if (!isClear || names.empty() || names[0].starts_with('-')) {
    std::fputs(kHelp, stdout);
    bool wantsHelp = !names.empty() && names[0] == "--help";
    return wantsHelp ? 0 : 1;
  }

  if (std::filesystem::exists("pictures") && !std::filesystem::is_directory("pictures")) {
    std::fputs("Run this in another folder: here a file has the name of the folder for the pictures.\n", stderr);
    return 1;
  }
  std::filesystem::create_directory("pictures");

  options.picture = "pictures";
  KeyValueStore::Open({});
  KeyValueStore::SetText(LanguageManager::LANGUAGE, options.language);
  if (!App::Open(options)) return 1;
  World::ShutDown();
  TimeManager::HandleServerTime(DateTime::Now().TotalMilliseconds(), true);
  LoadBuiltInContent();
  int failed = onSheets ? SaveSheets(names, options.width, options.height) : SavePictures(names);
  App::Close();
  return failed > 0;
}
