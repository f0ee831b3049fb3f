/*
 * Shows the current server in a row and lets the player mark another one in a list. A mark changes
 * nothing yet: closing the list hands it to ChannelManager, and the close event then makes the row
 * read the current server again. Confirming is a step of its own.
 */
#include "startup/select_server_msg.h"

#include "engine/register_component.h"
#include "startup/channel_manager.h"

REGISTER_COMPONENT(ServerItemUI)
REGISTER_COMPONENT(ServerListPanel)
REGISTER_COMPONENT(SelectServerMsg)

// A status that this client doesn't know looks like the last one, maintenance.
static Color ColorOf(ServerStatus status, const List<Color>& colors) {
  // With four colors, status 2 takes the third, and a status of 7 takes the last. The list needs
  // at least one color.
  auto index = static_cast<int64_t>(status);
  return colors.HasIndex(index) ? colors[static_cast<size_t>(index)] : colors.back();
}

void ServerItemUI::Select(bool value) { mySelectObj->SetActive(value); }

void ServerItemUI::Init(const ServerConfig& config) {
  myConfig = config;
  myServerName->text = config.name;
  myPingIcon->color = ColorOf(config.status, myStateColors);
}

void ServerListPanel::Created() {
  myCloseBtn->OnClick.Add(this, &ServerListPanel::OnClose);
  mySelectServerId = ChannelManager::CurrentServer().id;
  for (auto& server : ChannelManager::Servers().list) {
    auto item = myServerPrefab->node->Copy(myGrid.get())->Get<ServerItemUI>();
    item->node->SetActive(true);
    item->Init(server);
    item->Select(server.id == mySelectServerId);
    item->Btn().OnClick.Add(this, [this, item] { ClickHandler(*item); });
    myList.emplace_back(item);
  }
}

void ServerListPanel::ClickHandler(ServerItemUI& item) {
  mySelectServerId = item.Server().id;
  // Marks the clicked row and clears the others, so one choice at most is shown.
  for (auto& shownItem : myList) shownItem->Select(shownItem == &item);
}

void ServerListPanel::OnClose() {
  // This comes before OnCloseEvent, as ShowServer reads the current server there.
  if (mySelectServerId != ChannelManager::CurrentServer().id) ChannelManager::SetCurrentServer(mySelectServerId);
  OnCloseEvent(this);
  node->SetActive(false);
}

void SelectServerMsg::Enabled() { ShowServer(); }
void SelectServerMsg::Disabled() { serverListPanel->node->SetActive(false); }

void SelectServerMsg::Created() {
  myBtn->OnClick.Add(this, [this] { serverListPanel->node->SetActive(true); });
  serverListPanel->OnCloseEvent.Add(this, [this](ServerListPanel*) { ShowServer(); });
  myConfirmBtn->OnClick.Add(this, [this] {
    // Confirmed first, so that listeners find the choice already made.
    ChannelManager::ConfirmServer();
    OnServerConfirm();
  });
}

void SelectServerMsg::ShowServer() {
  auto& server = ChannelManager::CurrentServer();
  myServerText->text = server.name;
  myServerStatusImage->color = ColorOf(server.status, myStateColors);
}
