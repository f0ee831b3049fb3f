// Pictures of windows, to look at what a player will see; kHelp below tells how.
// The windows of a running match have no samples: the tests that play one save them (`SavePicture`, with PICTURES set).

#include <cstdio>
#include <filesystem>

#include "core/key_value_store.h"
#include "core/language_manager.h"
#include "core/log.h"
#include "engine/app.h"
#include "engine/draw/painter.h"
#include "engine/draw/screen.h"
#include "engine/register_component.h"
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
constexpr int kColumns = 4, kLines = 5;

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
  if (!shape->rect && shape->GetBelow<Renderer>(true)) {  // a thing of the world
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

// Small pictures side by side, with their names below. Tells how many have failed.
int DrawSheets(const std::vector<std::string>& names, int width, int height) {
  constexpr float kCell = 480, kText = 36;
  float high = kCell * static_cast<float>(height) / static_cast<float>(width) + kText;
  int failed = 0;
  auto name = names.begin();
  for (int sheet = 1; name != names.end(); ++sheet) {
    std::vector<std::pair<std::string, Ref<Texture>>> cells;
    for (; cells.size() < kColumns * kLines && name != names.end(); ++name) {
      failed += !Guard([&] {
        cells.emplace_back(
            *name, New<Texture>(TakePicture(*name).Scaled(static_cast<int>(kCell), static_cast<int>(high - kText))));
      });
    }
    auto lines = static_cast<float>((cells.size() + kColumns - 1) / kColumns);
    Rect area{0, 0, kCell * kColumns, high * lines};
    auto target = Texture::Target(static_cast<int>(area.width), static_cast<int>(area.height));
    Painter painter;
    painter.Begin(area, target);
    painter.Box(area, {Color{0.1f, 0.1f, 0.12f, 1}});
    for (size_t i = 0; i < cells.size(); ++i) {
      float x = kCell * static_cast<float>(i % kColumns), top = area.height - high * static_cast<float>(i / kColumns);
      painter.Picture({x + 4, top - high + kText, kCell - 8, high - kText - 4}, cells[i].second, {0, 0, 1, 1});
      TextStyle style;
      style.size = 20;
      auto text = TextLayout::Of(cells[i].first, style);
      painter.Text({x + 8, top - high + kText - 4}, *text);
    }
    painter.End();
    failed += !target->Read().SavePng("pictures/all_" + std::to_string(sheet) + ".png");
  }
  return failed;
}

}  // namespace

int main(int count, char** words) {
  App::Options options;
  options.language = "en_US";
  std::vector<std::string> names;
  bool sheets = false;
  for (int i = 1; i < count; ++i) {
    std::string word = words[i];
    if (word == "--all") {
      sheets = true;
      for (auto& [name, show] : Pictures::All()) names.push_back(name);
    } else if (word == "--sheets")
      sheets = true;
    else if (word == "--language" && i + 1 < count)
      options.language = words[++i];
    else if (word == "--size" && i + 1 < count &&
             std::sscanf(words[++i], "%dx%d", &options.width, &options.height) == 2) {
    } else
      names.push_back(word);
  }
  if (names.empty() || names[0].starts_with('-')) {
    std::fputs(kHelp, stdout);
    return names.empty() || names[0] != "--help";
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
  int failed = 0;
  if (sheets) {
    failed = DrawSheets(names, options.width, options.height);
  } else {
    for (auto& name : names) {
      failed += !Guard([&] {
        failed += !TakePicture(name).SavePng("pictures/" + std::filesystem::path(name).filename().string() + ".png");
      });
    }
  }
  App::Close();
  return failed > 0;
}
