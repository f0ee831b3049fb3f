// What opening a window costs that was open before.

#include "bench_client.h"
#include "ui/dialogs/confirm_dialog.h"

namespace {

// With the lobby's frames that stack all windows and lay out the texts, and with its closing.
void OpenCachedWindow(benchmark::State& state) {
  BenchClient session;
  if (!session.EnterLobby()) return state.SkipWithError("no lobby");
  session.Wait(2);
  session.CloseWindowsAbove();
  for (auto _ : state) {
    auto dialog = ConfirmDialog::Popup("Leave?", {});
    if (!dialog || !dialog->node->IsActive()) return state.SkipWithError("the window isn't open");
    World::RunFrame(0.03);
    session.CloseWindow();
    World::RunFrame(0.03);
  }
}
BENCHMARK(OpenCachedWindow)->Unit(benchmark::kMicrosecond)->Iterations(2000);

}  // namespace
