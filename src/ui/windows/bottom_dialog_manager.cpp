#include "ui/windows/bottom_dialog_manager.h"

#include "core/config_steps.h"
#include "ui/windows/window_manager.h"
#include "ui/windows/window_name.h"

CONFIG_STEP(BottomDialogManager)

Map<int32_t, List<DialogText>> BottomDialogManager::myTexts;

void BottomDialogManager::Init() {
  myTexts.clear();
  ReadRows<DialogText>(CsvFile, [](DialogText& line, const CsvRow& cells) {
    myTexts[cells.At<int32_t>("id")].push_back(std::move(line));
  });
}

// A figure at the lower edge of the screen says the lines of the table that have this id. Null if there are none.
Node* BottomDialogManager::Popup(int32_t id) {
  auto windows = WindowManager::Instance();
  auto* lines = myTexts.Find(id);
  if (!windows || !lines) return nullptr;
  auto* window = windows->Popup(WindowName::BOTTOM_DIALOG);
  if (window) window->Get<IBottomDialog>()->Init(*lines);
  return window;
}
