#include "account/screens/player_detail_panel.h"

#include "account/saved_logins.h"
#include "account/screens/titles.h"
#include "account/sdk_utils.h"
#include "collection/collection_manager.h"
#include "net/my_event_manager.h"
#include "ui/parts.h"
#include "ui/windows/window_buttons.h"

class PlayerDetailBtn : public WindowBtn {
 public:
  COMPONENT(PlayerDetailBtn, WindowBtn)

 private:
  void Click() override;
};

REGISTER_COMPONENT(PlayerDetailPanel)
REGISTER_COMPONENT(PlayerDetailBtn)

void PlayerDetailBtn::Click() { PlayerDetailPanel::SwitchToPanel(PlayerDetailPanel::PROFILE); }

void PlayerDetailPanel::SwitchToPanel(std::string_view panelName) {
  auto* top = WindowManager::Instance()->GetTopPage();
  Ptr<PlayerDetailPanel> panel = top ? top->node->Get<PlayerDetailPanel>() : nullptr;
  if (!panel) panel = WindowManager::Open<PlayerDetailPanel>();
  // Each panel of the window has a toggle of the same name, which opens it.
  Ptr<Node>(panel->myToggleSlot->Child(panelName))->Get<Toggle>()->SetOn(true);
}

void PlayerDetailPanel::Enabled() {
  // The player can tie another login to his account (OnBind), and then other buttons are of use.
  MyEventManager::OnBind.Add(this, &PlayerDetailPanel::RefreshButton);
  MyEventManager::OnTitleChanged.Add(this, &PlayerDetailPanel::RefreshTitleImage);
  MeManager::Instance()->OnPlayerUpdate.Add(this, &PlayerDetailPanel::RefreshTitleImage);
  RefreshButton();
  RefreshTitleImage();
}

// Shows the buttons for logging out and for the publisher's account, as far as they are of use.
void PlayerDetailPanel::RefreshButton() {
  auto& account = MeManager::Instance()->AccountData;
  bool isPublishersEdition = SDKUtils::IsOrvell();
  bool hasPublishersAccount = SDKUtils::HasPublishersAccount();
  Parts::Show(myLogoutBtn, true);  // in every edition, and with every account
  Parts::Show(myBindOrvellBtn, isPublishersEdition && account && !hasPublishersAccount);
  Parts::Show(myOrvellHelpBtn, isPublishersEdition);
  Parts::Show(myOrvellUserCenterBtn, isPublishersEdition && hasPublishersAccount);
}

void PlayerDetailPanel::RefreshTitleImage() {
  auto& player = MeManager::MainPlayer();
  if (!player) return;
  // The record can still name a title when the player has lost all that he had.
  bool ownsTitles = !player->FindCollectionsByType(CollectionType::Title).empty();
  bool wearsTitle = player->Title != 0 && ownsTitles;
  if (auto title = wearsTitle ? CollectionManager::GetCollectionInfo(player->Title) : nullptr)
    myTitleImage->Init(*title);
  else
    myTitleImage->InitNoTitle();
}
