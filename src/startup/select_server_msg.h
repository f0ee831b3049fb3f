#pragma once
// The launch screen's row with the server that will be used, and the list to choose another one from.

#include "engine/ui/buttons.h"
#include "startup/server_list.h"

class ServerItemUI : public Component {
 public:
  void Init(const ServerConfig& config);
  void Select(bool value);
  const ServerConfig& Server() const { return myConfig; }
  Button& Btn() const { return *node->Get<Button>(); }
  COMPONENT(ServerItemUI, Component, mySelectObj, myServerName, myPingIcon, myStateColors)

 private:
  Weak<Node> mySelectObj;
  Weak<Label> myServerName;
  Weak<Picture> myPingIcon;
  List<Color> myStateColors;  // by ServerStatus
  ServerConfig myConfig;
};

// Its rows are made when it is first shown. They stay as they are when the server list is fetched anew.
class ServerListPanel : public Component {
 public:
  Event<ServerListPanel*> OnCloseEvent;
  void Created() override;
  COMPONENT(ServerListPanel, Component, myServerPrefab, myGrid, myCloseBtn)

 private:
  void ClickHandler(ServerItemUI& item);
  void OnClose();
  Weak<ServerItemUI> myServerPrefab;
  Weak<Node> myGrid;
  Weak<Button> myCloseBtn;
  int32_t mySelectServerId = 0;
  std::vector<Weak<ServerItemUI>> myList;
};

class SelectServerMsg : public Component {
 public:
  Event<> OnServerConfirm;  // The player has confirmed the current server, which is remembered for the next start.

  void Created() override;
  void Enabled() override;
  void Disabled() override;
  COMPONENT(SelectServerMsg, Component, myBtn, myServerText, myServerStatusImage, myConfirmBtn, serverListPanel,
            myStateColors)

 private:
  void ShowServer();
  Weak<Button> myBtn, myConfirmBtn;
  Weak<Label> myServerText;
  Weak<Picture> myServerStatusImage;
  Weak<ServerListPanel> serverListPanel;
  List<Color> myStateColors;
};
