#include "startup/select_server_msg.h"

#include "engine/register.h"
#include "startup/channel_manager.h"

REGISTER_COMPONENT(ServerItemUI)
REGISTER_COMPONENT(ServerListPanel)
REGISTER_COMPONENT(SelectServerMsg)

void ServerItemUI::Init(const ServerConfig& config) {
  myConfig = config;
  myServerName->text = config.name;
  myPingIcon->color = myStateColors[static_cast<size_t>(config.status)];
}

void ServerListPanel::Created() {
  myCloseBtn->OnClick.Add(this, &ServerListPanel::OnClose);
  mySelectServerId = ChannelManager::Server().id;
  for (auto& server : ChannelManager::Servers().list) {
    auto* item = myServerPrefab->node->Copy(myGrid.get())->Get<ServerItemUI>();
    item->node->SetActive(true);
    item->Init(server);
    item->Select(server.id == mySelectServerId);
    item->Btn()->OnClick.Add(this, [this, item] { ClickHandler(*item); });
    myList.emplace_back(item);
  }
}

void ServerListPanel::ClickHandler(ServerItemUI& item) {
  mySelectServerId = item.Server().id;
  for (auto& one : myList) one->Select(one == &item);
}

void ServerListPanel::OnClose() {
  if (mySelectServerId != ChannelManager::Server().id) ChannelManager::SetCurrentServer(mySelectServerId);
  OnCloseEvent(this);
  node->SetActive(false);
}

void SelectServerMsg::Created() {
  myBtn->OnClick.Add(this, [this] { serverListPanel->node->SetActive(true); });
  serverListPanel->OnCloseEvent.Add(this, [this](ServerListPanel*) { ShowServer(); });
  myConfirmBtn->OnClick.Add(this, [this] {
    ChannelManager::ConfirmServer();
    OnServerConfirm();
  });
}

void SelectServerMsg::ShowServer() {
  auto& server = ChannelManager::Server();
  myServerText->text = server.name;
  myServerStatusImage->color = myStateColors[static_cast<size_t>(server.status)];
}
