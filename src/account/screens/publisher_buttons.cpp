// Buttons that lead to the publisher and to the stores. Each is on a node with a Button.

#include "account/me.h"
#include "account/sdk_utils.h"
#include "device/device_manager.h"
#include "engine/ui/buttons.h"
#include "engine/web.h"
#include "ui/dialogs/prompts.h"
#include "ui/windows/window_name.h"

class LogoutBtn : public Component {
 public:
  void Created() override;
  COMPONENT(LogoutBtn, Component)
};

class OrvellHelpBtn : public Component {
 public:
  void Created() override;
  COMPONENT(OrvellHelpBtn, Component)
};

class OrvellUserCenterBtn : public Component {
 public:
  void Created() override;
  COMPONENT(OrvellUserCenterBtn, Component)
};

// Leads to where the store takes reviews of the app.
class AppReviewBtn : public Component {
 public:
  void Created() override;
  COMPONENT(AppReviewBtn, Component)
};

// Opens the store's forum.
class TapTapBtn : public Component {
 public:
  void Created() override;
  COMPONENT(TapTapBtn, Component)
};

REGISTER_COMPONENT(LogoutBtn)
REGISTER_COMPONENT(OrvellHelpBtn)
REGISTER_COMPONENT(OrvellUserCenterBtn)
REGISTER_COMPONENT(AppReviewBtn)
REGISTER_COMPONENT(TapTapBtn)

static constexpr const char* kTapTapReview = "https://www.taptap.com/";
static constexpr const char* kTapTapForum = "https://www.taptap.com/";

static Button& ButtonOf(const Component& component) { return *component.node->Get<Button>(); }

void LogoutBtn::Created() {
  ButtonOf(*this).OnClick.Add(this, [] { Prompts::Ask([] { OrvellSdk::Instance().Logout(); }, "logout_confirm"); });
}

void OrvellHelpBtn::Created() {
  ButtonOf(*this).OnClick.Add(this, [] {
    auto& player = Me();
    OrvellSdk::Instance().Helper(std::to_string(player.Level), player.Name, /*zone=*/"0");
  });
}

void OrvellUserCenterBtn::Created() {
  ButtonOf(*this).OnClick.Add(this, [] { OrvellSdk::Instance().AccountCenter(); });
}

void AppReviewBtn::Created() {
  ButtonOf(*this).OnClick.Add(this, [] {
    auto& device = DeviceManager::Instance();
    // Absent if no store's app takes reviews. The lobby offers this window only if there is one, or in TapTap's
    // edition.
    Text storeApp = SDKUtils::CanPopupReview();
    if (SDKUtils::IsTapTap())
      OpenInBrowser(device.IsTapTapInstalled() ? SDKUtils::kTapTapApp : kTapTapReview);
    else if (!storeApp.IsAbsent())
      device.OpenMarketReview(SDKUtils::AppIdentifier, storeApp);
    WindowManager::Instance()->Close(WindowName::APP_REVIEW_PANEL);
  });
}

void TapTapBtn::Created() {
  ButtonOf(*this).OnClick.Add(this, [] { OpenInBrowser(kTapTapForum); });
}
