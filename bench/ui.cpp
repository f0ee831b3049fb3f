// What opening a window costs that was open before.

#include <benchmark/benchmark.h>

#include "engine/draw/screen.h"
#include "engine/files.h"
#include "engine/template.h"
#include "engine/ui/widgets.h"
#include "engine/world.h"
#include "ui/dialogs/confirm_dialog.h"
#include "ui/windows/window_manager.h"
#include "support/project.h"

namespace {

// Serves content files as templates to both benchmarks, which open and close the same dialog over
// and over. Each file is read and parsed once. The static map owns the nodes and outlives
// World::ShutDown, so callers must not delete them, and later runs find them again.
Node* ReadContent(std::string_view path) {
  static std::map<std::string, std::unique_ptr<Node>, std::less<>> read;
  auto found = read.find(path);
  if (found != read.end()) return found->second.get();
  Text text = Files::Read(ProjectPath("content/assets/") + std::string(path) + ".json");
  auto node = text.IsAbsent() ? nullptr : ReadTemplate(Json::Parse(text, path), path);
  // A missing file is stored as null, so it isn't looked for again.
  return (read[std::string(path)] = std::move(node)).get();
}

void OpenCachedWindow(benchmark::State& state) {
  Screen::Resize(1280, 720);
  // Must be set before the first Assets::Template call.
  Assets::findTemplate = ReadContent;
  Assets::Template("Bundles/Prefabs/UI/Common/Windows")->Copy();
  World::Frame(0.03);
  auto windows = WindowManager::Instance();
  // Opened once before the timing, so that the loop doesn't measure the first load.
  for (auto* name : {"MessageDialog", "ConfirmDialog"}) windows->Popup(name);
  for (auto _ : state) {
    auto dialog = ConfirmDialog::Popup("Leave?", {});
    // Only Popup is timed; the check, the closing and both frames aren't.
    state.PauseTiming();
    if (!dialog || !dialog->node->IsActive()) state.SkipWithError("the window isn't open");
    World::Frame(0.03);
    windows->CloseLast();
    World::Frame(0.03);
    state.ResumeTiming();
  }
  World::ShutDown();
}
BENCHMARK(OpenCachedWindow)->Unit(benchmark::kMicrosecond);

// With the frame that stacks all windows and lays out the texts.
void OpenCachedWindowAndLayOut(benchmark::State& state) {
  Screen::Resize(1280, 720);
  Assets::findTemplate = ReadContent;
  Assets::Template("Bundles/Prefabs/UI/Common/Windows")->Copy();
  for (auto _ : state) {
    auto dialog = ConfirmDialog::Popup("Leave?", {});
    if (!dialog || !dialog->node->IsActive()) state.SkipWithError("the window isn't open");
    World::Frame(0.03);
    // Here the closing and its frame count too.
    WindowManager::Instance()->CloseLast();
    World::Frame(0.03);
  }
  World::ShutDown();
}
BENCHMARK(OpenCachedWindowAndLayOut)->Unit(benchmark::kMicrosecond);

}  // namespace
