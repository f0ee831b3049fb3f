#include "gm/hidden_debug_menu.h"

#include "account/log_viewer_msg.h"
#include "account/sdk_utils.h"
#include "core/config_steps.h"
#include "device/device_manager.h"
#include "engine/register_component.h"
#include "engine/template.h"
#include "gm/crazy_key_inputer.h"
#include "gm/debug_requests.h"
#include "ui/windows/window_manager.h"
#include "ui/windows/window_name.h"

REGISTER_COMPONENT(HiddenDebugMenu)
CONFIG_STEP(HiddenDebugMenu)  // calls Init when the program starts and loads its tables

static void OpenStorePage() {
  DeviceManager::Instance().OpenMarketReview(SDKUtils::AppIdentifier, SDKUtils::CanPopupReview());
}

struct DebugEntry {
  std::string_view caption;
  void (*run)();
};
static constexpr DebugEntry kEntries[] = {
    {"打开应用商店", OpenStorePage},
    {"随机销毁武器", OperDebugRandomDestroy::DestroyWeapon},
    {"随机销毁角色", OperDebugRandomDestroy::DestroyCharacter},
    {"销毁我的武器", OperDebugRandomDestroy::DestroyMyWeapon},
    {"销毁我的角色", OperDebugRandomDestroy::DestroyMyCharacter},
    {"查看日志", LogViewerMsg::OpenNow},
    {"接管账号", [] { WindowManager::Instance()->Popup(WindowName::GM_TAKEOVER_ACCOUNT); }},
};

// The numbers are slots of the wheel of emotes, on which the finger is let go one after the other.
void HiddenDebugMenu::Init() { CrazyKeyInputer::Register("4,2,3,4,2,3,2,4", Show); }

void HiddenDebugMenu::Show() { WindowManager::Open<HiddenDebugMenu>(); }

void HiddenDebugMenu::Created() {
  for (auto& entry : kEntries) {
    auto* row = Assets::Template("Widgets/Button")->Copy(myEntryList.get());
    row->Get<Label>()->text = LanguageManager::GetText(entry.caption);
    row->Get<Button>()->OnClick.Add(this, entry.run);
  }
}
