#pragma once
// The player's own page: his profile, records, titles and settings.

#include "core/containers.h"
#include "engine/node.h"

class PlayerTitleImage;

class PlayerDetailPanel : public Component {
 public:
  // The names of its tabs.
  static constexpr std::string_view PROFILE = "Profile", RECORD = "Record", SETTING = "Setting", REVEZA = "Reveza";
  static void SwitchToPanel(std::string_view panelName);  // Shows that tab, and opens the window if it isn't open.
  void RefreshButton();
  void RefreshTitleImage();
  void Enabled() override;
  COMPONENT(PlayerDetailPanel, Component, myToggleSlot, myTitleImage, myLogoutBtn, myBindOrvellBtn,
            myOrvellUserCenterBtn, myOrvellHelpBtn)

 private:
  Weak<Node> myToggleSlot, myLogoutBtn, myBindOrvellBtn, myOrvellUserCenterBtn, myOrvellHelpBtn;
  Weak<PlayerTitleImage> myTitleImage;
};
