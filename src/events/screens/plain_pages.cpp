// The pages that are little more than their template: posters, links, and those that a script drives.

#include "collection/screens/character_detail.h"
#include "core/to_number.h"
#include "device/device_manager.h"
#include "engine/web.h"
#include "events/screens/event_page.h"
#include "events/screens/event_panel.h"
#include "startup/client_config_manager.h"
#include "ui/lists/scroll_grid.h"

using namespace event_page;

// A page that a script drives. The script finds nodes and names that the template lists for it, and can keep its own
// values in the three dictionaries.
class CelebrationScriptedPanel : public CelebrationPanelBase {
 public:
  COMPONENT(CelebrationScriptedPanel, CelebrationPanelBase, myNames, IntDict, StrDict, ObjDict, Optional, myObjs)

 protected:
  List<Text> myNames;
  List<Weak<Node>> myObjs;
  Map<Text, int32_t> IntDict = Empty;
  Map<Text, Text> StrDict = Empty;
  Map<Text, Weak<Node>> ObjDict = Empty;
};
REGISTER_COMPONENT(CelebrationScriptedPanel)

// A poster without any behaviour, but for three events: 913 has buttons that lead elsewhere, 915 shares a link, and 918
// lists some texts. Where they lead and what they say stands in the settings of the event's row.
class CelebrationSimplePanel : public CelebrationScriptedPanel {
 public:
  void Started() override;
  void Enabled() override;  // This and the next two do nothing: scripts can replace them.
  void Disabled() override;
  void Destroyed() override;
  COMPONENT(CelebrationSimplePanel, CelebrationScriptedPanel)

 private:
  void RefreshImpl() override;
  void BindButtons(void (CelebrationSimplePanel::*go)(const Text& name));
  void Start913();
  void Start915();
  void Start918();
  void Refresh913();
  void Goto913(const Text& name);
  void Goto915(const Text& name);
  Map<Text, Text> myLinks;  // by the names of the buttons
};
REGISTER_COMPONENT(CelebrationSimplePanel)

// The numbers are ids of events. Their pages have buttons or texts to fill; any other shows only its poster.
void CelebrationSimplePanel::Started() {
  if (myCelebrationId == 913) Start913();
  if (myCelebrationId == 915) Start915();
  if (myCelebrationId == 918) Start918();
}

void CelebrationSimplePanel::Enabled() {}
void CelebrationSimplePanel::Disabled() {}
void CelebrationSimplePanel::Destroyed() {}

void CelebrationSimplePanel::RefreshImpl() {
  if (myCelebrationId == 913) Refresh913();
}

// The event's row tells by the name of each button where it leads. A press calls `go` with that name.
void CelebrationSimplePanel::BindButtons(void (CelebrationSimplePanel::*go)(const Text& name)) {
  myLinks = JsonUtils::FromJson<Map<Text, Text>>(myInfo->InfoText);
  for (auto& part : myObjs) {
    if (auto button = part->Get<Button>())
      button->OnClick.Add(this, [this, go, name = Text(part->name)] { (this->*go)(name); });
  }
}

void CelebrationSimplePanel::Start913() { BindButtons(&CelebrationSimplePanel::Goto913); }
void CelebrationSimplePanel::Start915() { BindButtons(&CelebrationSimplePanel::Goto915); }

void CelebrationSimplePanel::Start918() {
  auto texts = JsonUtils::FromJson<List<Text>>(myInfo->InfoText);
  for (auto* line : myObjs[0]->Children()) LabelOf(line).text = TextOrItself(texts[line->SiblingIndex()]);
}

// A node named after an event, such as "Cel_654", is shown only while that event runs.
void CelebrationSimplePanel::Refresh913() {
  constexpr std::string_view kOfEvent = "Cel_";
  for (auto& part : myObjs) {
    if (!part->name.starts_with(kOfEvent)) continue;
    auto cel = CelebrationManager::GetInfo(ToNumber<int32_t>(part->name.substr(kOfEvent.size())).value_or(0));
    part->SetActive(cel && CelebrationManager::IsActive(*cel, Celebration_Common::Now()));
  }
}

// For the buttons of event 913. Each link is the id of a hero, that of another event, or an address.
void CelebrationSimplePanel::Goto913(const Text& name) {
  auto panel = CelebrationTotalPanel::Instance();
  if (name == "NewHero") CharacterDetailPanel::Open(ToNumber<int32_t>(myLinks.at(name)).value());
  if ((name == "Task" || name == "GongZhongHao") && panel) panel->SwitchTo(ToNumber<int32_t>(myLinks.at(name)).value());
  if (name == "Bilibili" || name == "Weibo") OpenInBrowser(myLinks.at(name));
}

// For the button of event 915. The event's row has only the link, so the title and the description are sent as they
// stand here.
void CelebrationSimplePanel::Goto915(const Text& name) {
  if (name == "Share")
    DeviceManager::Instance().ShareURL(ShareChannel::WX_TIMELINE, "~title~", "~desc~", myLinks.at(name),
                                       /*userData=*/"", /*callback=*/{});
}

// A page for scripts, mostly with a list: they replace its empty functions. See HotFixLua/event_calendar.lua.
class CelebrationLuaPanel : public CelebrationScriptedPanel {
 public:
  void Created() override;
  void OnFillItem(int index, Node& item);
  void Started() override;
  void Enabled() override;
  void Disabled() override;
  void Destroyed() override;
  COMPONENT(CelebrationLuaPanel, CelebrationScriptedPanel, Optional, myItemPrefab, myScrollGrid)

 private:
  Weak<Node> myItemPrefab;
  Weak<ScrollGrid> myScrollGrid;
};
REGISTER_COMPONENT(CelebrationLuaPanel)

void CelebrationLuaPanel::Created() {
  if (myScrollGrid) myScrollGrid->OnFillItem.Add(this, &CelebrationLuaPanel::OnFillItem);  // which a script replaces
}

void CelebrationLuaPanel::OnFillItem(int, Node&) {}
void CelebrationLuaPanel::Started() {}
void CelebrationLuaPanel::Enabled() {}
void CelebrationLuaPanel::Disabled() {}
void CelebrationLuaPanel::Destroyed() {}

class CelebrationLuaPanelItem : public Component {
 public:
  void Init(CelebrationLuaPanel& panel);
  COMPONENT(CelebrationLuaPanelItem, Component, Optional, myPanel)

 private:
  Weak<CelebrationLuaPanel> myPanel;
};
REGISTER_COMPONENT(CelebrationLuaPanelItem)

void CelebrationLuaPanelItem::Init(CelebrationLuaPanel& panel) { myPanel = &panel; }

// ---- links

class CelebrationDirectLinkPanel : public CelebrationPanelBase {
 public:
  void Created() override;
  COMPONENT(CelebrationDirectLinkPanel, CelebrationPanelBase, myBtn)

 private:
  void ClickHandler();
  Weak<Button> myBtn;
};
REGISTER_COMPONENT(CelebrationDirectLinkPanel)

void CelebrationDirectLinkPanel::Created() { myBtn->OnClick.Add(this, &CelebrationDirectLinkPanel::ClickHandler); }

void CelebrationDirectLinkPanel::ClickHandler() {
  auto cfg = myInfo->FindConfig<DirectLinkConfig>();
  if (!cfg) return;
  OpenInBrowser(cfg->Link);
  OperPlayerClickCelebractionLink::DoOperation(myCelebrationId, cfg->Link);
}

// Leads to another game in the store that this one came from.
class CelebrationMorveshPanel : public CelebrationPanelBase {
 public:
  void Created() override;
  COMPONENT(CelebrationMorveshPanel, CelebrationPanelBase, myGotoButton, myStores)

 private:
  struct Store {
    Text channelId;    // the store; empty for the entry that serves all stores without one of their own
    Text qrcode, url;  // name of the picture's node, and the game's address in that store
    DESCRIBE(Store, channelId, qrcode, url)
  };
  Store getMorveshInfo() const;
  void OnGotoButtonClick();
  Weak<Button> myGotoButton;
  List<Store> myStores;
};
REGISTER_COMPONENT(CelebrationMorveshPanel)

void CelebrationMorveshPanel::Created() {
  myGotoButton->OnClick.Add(this, &CelebrationMorveshPanel::OnGotoButtonClick);
  Text picture = getMorveshInfo().qrcode;
  if (picture.empty()) return;            // The other game isn't in this store, so there is nothing to lead to.
  node->Child("anniu")->SetActive(true);  // the button that opens the store
  node->Child("QRCode/" + picture)->SetActive(true);
}

CelebrationMorveshPanel::Store CelebrationMorveshPanel::getMorveshInfo() const {
  Text channel = ClientConfigManager::Channel();
  auto store = std::ranges::find(myStores, channel, &Store::channelId);
  if (store == myStores.end()) store = std::ranges::find(myStores, Text(), &Store::channelId);  // that of all others
  Store found = store == myStores.end() ? Store() : *store;
  LogUtils::Debug("channelId:{} qrcode:{} url:{}", channel, found.qrcode, found.url);
  return found;
}

void CelebrationMorveshPanel::OnGotoButtonClick() {
  Text url = getMorveshInfo().url;
  if (url.empty()) return;
  OpenInBrowser(url);
  OperPlayerClickMorvesh::DoOperation();
}
