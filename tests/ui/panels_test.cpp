/*
 * Drives panels, buttons, popups and notices in the fixture's scene and checks what they report.
 * Handlers append words to one global string, and Heard hands it over and empties it, so each
 * check sees just what came since the last one. Components start and delays run out as frames run,
 * hence the frames between building, acting and checking. The logout hook, the failure flag and
 * the broadcast listener are static and outlive a scene, so the tests that set them put them back.
 */
#include "net/connect_manager.h"
#include "net/me_session.h"
#include "net/my_event_manager.h"
#include "startup/my_scene_manager.h"
#include "ui/controls/press_buttons.h"
#include "ui/controls/single_request.h"
#include "ui/controls/ugui_event_listener.h"
#include "ui/dialogs/mini_dialog.h"
#include "ui/player_ui_base.h"
#include "ui/texts/link_image_text.h"
#include "ui/ui_hooks.h"
#include "ui/widgets/grid_values.h"
#include "ui/windows.h"
#include "ui/windows/bottom_dialog_manager.h"
#include "ui/windows/broadcast_manager.h"
#include "ui/windows/global_ui_manager.h"
#include "ui/windows/panel_btn_back.h"
#include "ui/windows/panel_title.h"
#include "ui/windows/user_operate_block_manager.h"
#include "ui/windows/window_parts.h"

namespace {

std::string sHeard;
std::string Heard() { return std::exchange(sHeard, {}); }

class PlayerPanel : public PlayerUIBase {
 public:
  // Static, so Init can be made to throw without a panel at hand. It holds for all panels until it
  // is set back.
  static inline bool fails = false;
  void Init() override {
    sHeard += "init ";
    if (fails) throw std::runtime_error("not yet");
  }
  void HandlePlayerUpdate() override { sHeard += "update "; }
  COMPONENT(PlayerPanel, PlayerUIBase)
};
REGISTER_COMPONENT(PlayerPanel)

struct Panels : WindowTest {
  // The node belongs to the scene and goes with it. A test that needs it longer has to move it out
  // first.
  Node* Make(const char* json) {
    auto* node = ReadTemplate(Json::Parse(json), "test")->Copy(scene);
    World::RunFrame(0.1);
    return node;
  }
};

TEST_F(Panels, FollowThePlayerRecord) {
  auto* me = (new Node("Session"))->Add<MeSession>();
  (new Node("Early"))->Add<PlayerPanel>();
  World::RunFrame(0.1);
  // Without a player record the panel isn't even initialized.
  EXPECT_EQ(Heard(), "");
  PlayerPanel::fails = true;
  me->SetPlayer(Ref<Player>::FromBase(New<RefCounted>().get()));
  // The exception is logged and goes no further, and the update still follows the failed Init.
  EXPECT_EQ(Heard(), "init update ");
  EXPECT_EQ(log.Errors(), std::vector<std::string>{"exception while PlayerUIBase Init: not yet"});
  PlayerPanel::fails = false;
  me->OnPlayerUpdate();
  me->OnPlayerUpdate();
  // Init counts as done when it returns without throwing. The first update tries it again, the
  // second finds it done.
  EXPECT_EQ(Heard(), "init update update ");
  auto* late = new Node("Late");
  late->Add<PlayerPanel>();
  // A panel that comes after the record doesn't wait for the next change; its first frame brings
  // both calls.
  World::RunFrame(0.1);
  EXPECT_EQ(Heard(), "init update ");
  late->Destroy();
  World::RunFrame(0.1);
  // The destroyed panel no longer listens, so one update is heard and not two.
  me->OnPlayerUpdate();
  EXPECT_EQ(Heard(), "update ");
}

TEST_F(Panels, ALoginElsewhereEndsTheSession) {
  (new Node("Session"))->Add<MySceneManager>();
  UiHooks::Logout = [] { sHeard += "logout "; };
  MyEventManager::OnLoginReplace();
  // While a scene can show the message, logging out waits for its close button.
  EXPECT_EQ(Heard(), "");
  Tap("CloseBtn");
  EXPECT_EQ(Heard(), "logout ");

  scene->Destroy();  // Between two scenes there are no windows, so nobody can read the message first.
  World::RunFrame(0.1);
  ReadTemplate(Json::Parse(R"({"GlobalWindowManager": {}})"), "test")->Copy();
  MyEventManager::OnLoginReplace();
  EXPECT_EQ(Heard(), "logout ");
  // The hook would otherwise stay set for the tests that follow.
  UiHooks::Logout = {};
}

TEST_F(Panels, TouchesWaitForTheServers) {
  auto blocker = scene->Find("Blocker");
  auto& links = *ConnectManager::Instance();
  auto manager = UserOperateBlockManager::Instance();
  World::RunFrame(0.1);
  MyEventManager::OnRpc(1);
  MyEventManager::OnRpc(2);
  // Two calls are out and one reply is in, so 2 - 1 = 1 keeps the blocker up.
  MyEventManager::OnRpcResponse(1);
  EXPECT_TRUE(blocker->IsActive());
  MyEventManager::OnRpcResponse(2);
  EXPECT_FALSE(blocker->IsActive());
  // A reply that nobody waited for must not leave a debt: the next reason to block still has to
  // count.
  MyEventManager::OnRpcResponse(3);

  links.OnLinkAAA(0);
  links.OnLinkAAA(1);  // a second attempt is no second reason
  EXPECT_TRUE(manager->Block());
  // One success clears both attempts. Were they counted, 2 - 1 would still block.
  links.OnAAALinked();
  EXPECT_FALSE(manager->Block());

  // Nobody removes this block. It is on after 4 s and off after 4 + 1.2 = 5.2 s, so it runs out by
  // itself in between.
  manager->AddBlock();
  Frames(4);
  EXPECT_TRUE(blocker->IsActive());
  Frames(1.2);
  EXPECT_FALSE(blocker->IsActive() || manager->Block());

  // One that appears meanwhile takes part.
  manager->AddBlock();
  auto* second = Make(R"({"UserOperateBlocker": {}, "children": [{"name": "Blocker", "active": false}]})");
  World::RunFrame(0.1);
  EXPECT_TRUE(second->Child("Blocker")->IsActive());
  // Hiding is immediate: no frame runs between this call and the check.
  manager->RemoveBlock();
  EXPECT_FALSE(second->Child("Blocker")->IsActive());
}

TEST_F(Panels, ATapWhileTheGameWaitsIsHeardAfterwards) {
  auto* panel = Make(R"({"rect": {"fill": 0}, "children": [
    {"name": "Buy", "rect": {"size": [100, 100], "position": [-200, 0]}, "Graphic": {}, "Button": {}},
    {"name": "Bag", "rect": {"size": [100, 100], "position": [200, 0]}, "Graphic": {}, "Button": {}}]})");
  panel->SetParent(scene->Child("LayerNormal").get());
  for (auto* name : {"Buy", "Bag"})
    panel->Child(name)->Get<Button>()->OnClick.Add(this, [name] { sHeard += std::string(name) + " "; });
  // Taps Buy while nothing blocks, then taps the named button under a block and waits before
  // lifting it. What became of the held tap shows after RemoveBlock, so the caller reads Heard
  // itself.
  auto waitAfterTapOn = [&](const char* name, double seconds) {
    Tap(*panel->Child("Buy"));
    EXPECT_EQ(Heard(), "Buy ");
    UserOperateBlockManager::Instance()->AddBlock();
    World::RunFrame(0.1);
    Tap(*panel->Child(name));
    EXPECT_EQ(Heard(), "");
    Frames(seconds);
    UserOperateBlockManager::Instance()->RemoveBlock();
  };
  World::RunFrame(0.1);
  // The held tap is on another button than the tap before it and still recent, so it is passed on.
  waitAfterTapOn("Bag", 0.3);
  EXPECT_EQ(Heard(), "Bag ");
  waitAfterTapOn("Buy", 0.3);  // A second tap on the same place means the first one.
  EXPECT_EQ(Heard(), "");
  // A tap is still kept after 0.3 s but not after 3 s, so the limit lies in between.
  waitAfterTapOn("Bag", 3);  // Nobody remembers that tap.
  EXPECT_EQ(Heard(), "");

  UserOperateBlockManager::Instance()->AddBlock();
  World::RunFrame(0.1);
  Tap(*panel->Child("Bag"));
  panel->SetParent(nullptr);  // It stays when the cover goes with its scene.
  // The cover leaves here without a RemoveBlock. That must not pass the held tap on, though Bag
  // still exists and would hear it.
  scene->Destroy();
  World::RunFrame(0.1);
  EXPECT_EQ(Heard(), "");
}

TEST_F(Panels, ATapWhileTheGameWaitsCanAskByTheSameRequest) {
  auto* panel = Make(R"({"rect": {"fill": 0}, "children": [
    {"name": "Buy", "rect": {"size": [100, 100], "position": [-200, 0]}, "Graphic": {}, "Button": {}},
    {"name": "Bag", "rect": {"size": [100, 100], "position": [200, 0]}, "Graphic": {}, "Button": {}}]})");
  panel->SetParent(scene->Child("LayerNormal").get());
  SingleRequest request;
  for (auto* name : {"Buy", "Bag"}) {
    auto ask = [name] {
      sHeard += std::string(name) + " ";
      MyEventManager::OnRpc(5);
    };
    // ask ends with the loop pass, so it is copied. request is shared by reference, so both
    // buttons compete for the same one.
    panel->Child(name)->Get<Button>()->OnClick.Add(this, [&request, ask] { request.Run(ask); });
  }
  World::RunFrame(0.1);
  // Buy sends call 5, which raises the block, and so the tap on Bag is held.
  for (auto* name : {"Buy", "Bag"}) {
    Tap(*panel->Child(name));
    World::RunFrame(0.1);
  }
  EXPECT_EQ(Heard(), "Buy ");
  // The reply lifts the block, and the held tap is passed on within this call. The request has to
  // be free again by then, or Bag's question would not be heard.
  MyEventManager::OnRpcResponse(5);
  EXPECT_EQ(Heard(), "Bag ");
}

// What is held would go on until the reply comes.
TEST_F(Panels, ATapWhileTheGameWaitsHoldsNothing) {
  auto* panel = Make(R"({"rect": {"fill": 0}, "children": [
    {"name": "Cast", "rect": {"size": [100, 100], "position": [-200, 0]}, "Graphic": {}, "DownUpButton": {}},
    {"name": "Pour", "rect": {"size": [100, 100], "position": [200, 0]}, "Graphic": {}, "Button": {}}]})");
  panel->SetParent(scene->Child("LayerNormal").get());
  panel->Child("Cast")->Get<DownUpButton>()->OnDown.Add(this, [](PointerEvent&) { sHeard += "cast "; });
  UGUIEventListener::Get(*panel->Child("Pour")).onDown.Add(this, [](Node&) { sHeard += "pour "; });
  World::RunFrame(0.1);
  UserOperateBlockManager::Instance()->AddBlock();
  World::RunFrame(0.1);
  for (auto* name : {"Cast", "Pour"}) Tap(*panel->Child(name));
  UserOperateBlockManager::Instance()->RemoveBlock();
  EXPECT_EQ(Heard(), "");
  // The same taps are heard without a block, so the silence above came from the block and not from
  // the listeners.
  for (auto* name : {"Cast", "Pour"}) Tap(*panel->Child(name));
  EXPECT_EQ(Heard(), "cast pour ");
}

TEST_F(Panels, ChromeIsMadeWhenItIsNeeded) {
  auto* panel = Make(R"({"active": false, "Canvas": {"order": 200}, "children": [
    {"name": "Title", "rect": {}, "PanelTitleItem": {"myTitlePrefab": "@Bundles/Prefabs/UI/Common/PanelTitle"}},
    {"name": "Back", "rect": {}, "PanelBtnBackItem": {"myBtnBackPrefab": "@Bundles/Prefabs/UI/Common/PanelBtnBack"}}]})");
  auto title = panel->Child("Title");
  // The panel is still inactive. The item has to keep the text until activation and show it then.
  title->Get<PanelTitleItem>()->SetTitle("New mail");
  panel->SetActive(true);
  EXPECT_EQ(title->Find("TitleText")->Get<Label>()->text, "New mail");
  // Setting the title and activating the panel must build the prefab once between them, not once
  // each.
  ASSERT_EQ(title->Children().size(), 1u);

  auto back = panel->Child("Back")->Get<PanelBtnBackItem>();
  auto button = panel->Find("BtnBack");
  auto listener = [] { sHeard += "back "; };
  windows->Popup("MessageBlock");
  // A listener takes the place of the button's own action: the tap says back and the popup stays
  // open. Once the listener is removed, the same tap closes the popup.
  back->AddListener(this, listener);
  Tap(*button);
  EXPECT_EQ(Heard(), "back ");
  back->RemoveListener(this, listener);
  EXPECT_TRUE(windows->HasWindowPopup());
  Tap(*button);
  EXPECT_FALSE(windows->HasWindowPopup());
}

TEST_F(Panels, ShowAndHideTheirParts) {
  auto* node = Make(R"({"children": [
    {"name": "Pips", "GridSlider": {"mySlot": "."}, "children": [{}, {}, {}, {"active": false}, {"active": false}]},
    {"name": "Choice", "GridSelector": {}, "children": [{}, {}, {}]},
    {"name": "Fold", "DeActiveObject": {"myInDelay": 0.5, "myOutDelay": 0.5}, "children": [{"name": "Object", "active": false}]},
    {"name": "Overlap", "DisableIfOverlap": {}, "children": [
      {"name": "DisableIfPopup", "children": [{}]}, {"name": "DisableIfPopupFullscreen", "children": [{}]}]}]})");
  // One digit per child, in child order. IsActiveSelf ignores hidden parents, so a 0 means that
  // the child itself is switched off.
  auto shown = [&](const char* name) {
    std::string all;
    for (auto* child : node->Find(name)->Children()) all += child->IsActiveSelf() ? '1' : '0';
    return all;
  };
  auto pips = node->Find("Pips")->Get<GridSlider>();
  // The start value is read from the children: three of the five are active.
  EXPECT_EQ(pips->Value(), 3);
  // Values beyond the ends are clamped: 9 lights five pips just as 5 does, and -1 lights none.
  for (auto [value, expected] : {std::pair{1, "10000"}, {5, "11111"}, {9, "11111"}, {-1, "00000"}}) {
    pips->SetValue(value);
    EXPECT_EQ(shown("Pips"), expected) << value;
  }
  auto choice = node->Find("Choice")->Get<GridSelector>();
  EXPECT_EQ(shown("Choice"), "000");
  // Choosing 0 twice must not switch it off, and an index outside 0 to 2 shows nothing.
  for (auto [value, expected] : {std::pair{2, "001"}, {0, "100"}, {0, "100"}, {7, "000"}, {-1, "000"}}) {
    choice->SetValue(value);
    EXPECT_EQ(shown("Choice"), expected) << value;
  }

  auto fold = node->Find("Fold")->Get<DeActiveObject>();
  fold->SetActive(true);
  Frames(0.3);
  fold->SetActive(false);
  Frames(0.3);
  // The show was asked for 0.6 s ago, longer than its delay of 0.5 s, but the hide after 0.3 s has
  // cancelled it.
  EXPECT_EQ(shown("Fold"), "0");
  fold->SetActive(true);
  Frames(0.6);
  EXPECT_EQ(shown("Fold"), "1");
  fold->SetActive(false);
  // The hide would take another 0.5 s. When the page itself is switched off, it has to be carried
  // out right then.
  fold->node->SetActive(false);
  EXPECT_FALSE(fold->node->Child("Object")->IsActiveSelf()) << "a page that opens meanwhile must not leave it open";

  struct Case {
    std::function<void()> step;
    const char *popup, *fullscreen;
  } cases[] = {{[&] { windows->Popup("MessageBlock"); }, "0", "1"},
               {[&] {
                  windows->GetTopWindow()->myFullscreen = true;
                  windows->Popup("MessageBlock");
                },
                "0", "0"},
               {[&] {
                  windows->GetTopWindow()->myFullscreen = false;
                  // One CloseLast brings both groups back, although MessageBlock was popped up
                  // twice.
                  windows->CloseLast();
                },
                "1", "1"}};
  for (auto& [step, popup, fullscreen] : cases) {
    step();
    World::RunFrame(0.1);
    EXPECT_EQ(shown("DisableIfPopup"), popup);
    EXPECT_EQ(shown("DisableIfPopupFullscreen"), fullscreen);
  }
}

TEST_F(Panels, TheFocusIsOverEverythingElse) {
  auto* bar = Make(R"({"rect": {"fill": 0}, "children": [
    {"name": "Target", "rect": {"size": [100, 50]}, "Picture": {}},
    {"name": "Other", "rect": {"size": [100, 50], "position": [0, 100]}, "Picture": {}}]})");
  auto target = bar->Child("Target"), other = bar->Child("Other");
  // Asks which node a finger at this node's position would touch. The pictures are 50 high and 100
  // apart, so neither covers the other by itself.
  auto under = [](Ptr<Node> node) { return Pointers::NodeUnder(Canvas::ToScreen(node->Position())) == node; };
  auto looks = GlobalUIManager::Instance();
  looks->FocusUI(*target);
  World::RunFrame(0.1);
  EXPECT_TRUE(under(target));
  EXPECT_FALSE(under(other));
  EXPECT_GT(target->Get<Picture>()->material->GetColor("_AddColor").r, 0);
  looks->UnfocusUI(*target);
  World::RunFrame(0.1);
  EXPECT_TRUE(under(target) && under(other));
  // bar has no picture of its own; the grey has to reach the pictures below it.
  looks->SetUIGray(*bar, true);
  EXPECT_EQ(other->Get<Picture>()->material->GetFloat("_Grey"), 1);
  looks->SetUIGray(*bar, false);
  // Switching the grey off drops the material altogether instead of setting _Grey to 0.
  EXPECT_FALSE(other->Get<Picture>()->material);
}

TEST_F(Panels, LinksAreWhereTheyAreWritten) {
  auto* node = Make(R"({"rect": {"size": [300, 200]}, "LinkImageText": {"alignment": "UpperLeft"}})");
  auto text = node->Get<LinkImageText>();
  // Line one begins with a picture outside the link, line two has a lone < and a tab, and the link
  // of line three holds just a picture. Each could shift the places where links are found.
  text->onHrefClick.Add(this, [](const Text& target) { sHeard += target + " "; });
  text->text =
      "<quad name=a size=40 width=1 /><a href=one>first</a> and\n"
      "< <a href=two>second\tlink</a>\n<a href=three><quad name=b size=40 width=1 /></a>";
  World::RunFrame(0.1);
  auto tap = [&](float x, float y) {
    // x and y count from the upper left corner of the 300 by 200 rectangle: tap(20, 20) becomes
    // (-150 + 20, 100 - 20) = (-130, 80) from its centre.
    Input::Press(Canvas::ToScreen(node->ToWorld({-150 + x, 100 - y, 0})));
    Input::Release();
    return Heard();
  };
  EXPECT_EQ(tap(20, 20), "");
  EXPECT_EQ(tap(50, 30), "one ");
  EXPECT_EQ(tap(60, 65), "two ");
  EXPECT_EQ(tap(290, 65), "");
  EXPECT_EQ(tap(20, 100), "three ");  // a picture
}

TEST_F(Panels, ShortQuestionsLeaveByThemselves) {
  auto* node = Assets::Template("Bundles/Prefabs/UI/Common/MiniDialog")->Copy();
  auto content = node->Child("Content");
  // The question closes after 3 s. The callback isn't called then, neither with yes nor with no.
  auto ask = [] { MiniDialog::Instance()->Show("?", [](bool yes) { sHeard += yes ? "yes " : "no "; }, 3); };
  ask();
  Tap(*content->Child("YesBtn"));  // after 0.6 s
  EXPECT_EQ(Heard(), "") << "The tap was meant for what lay there before.";
  Tap(*content->Child("YesBtn"));
  Frames(0.5);
  EXPECT_EQ(Heard(), "yes ");
  EXPECT_FALSE(content->IsActive());
  ask();
  Frames(2);
  EXPECT_TRUE(content->IsActive());
  ask();  // the time starts anew
  Frames(2);
  EXPECT_TRUE(content->IsActive());
  // 2 + 1.5 = 3.5 s since the second question, so its 3 s are over.
  Frames(1.5);
  EXPECT_FALSE(content->IsActive());
  EXPECT_EQ(Heard(), "");
}

class BottomDialog : public Component, public IBottomDialog {
 public:
  void Init(const List<DialogText>& lines) override {
    for (auto& line : lines) sHeard += line.myText + " ";
  }
  COMPONENT(BottomDialog, Component)
};
REGISTER_COMPONENT(BottomDialog)

TEST_F(Panels, NoticesAndGuidesSpeak) {
  // Types come first, then column names, then rows. Id 7 has two rows with id 9 between them, and
  // one popup collects both in file order.
  TextFiles files{{"AssetBundles/Config/bottom_dialog.csv",
                   "int,string,string,string,int\nid,icon_prefab,icon_anim,text,trigger\n"
                   "7,cat,wave,a,0\n9,cat,,x,0\n7,cat,,b,3\n"}};
  BottomDialogManager::Init();
  // If a second Init added to what the first has read, the popup would say a b a b.
  BottomDialogManager::Init();
  EXPECT_TRUE(BottomDialogManager::Popup(7));
  EXPECT_EQ(Heard(), "a b ");
  EXPECT_FALSE(BottomDialogManager::Popup(8));

  BroadcastManager::OnSystemMsg.Add(this, [](const Text& msg, bool now) { sHeard += msg + (now ? "! " : " "); });
  BroadcastManager::SystemMsg("soon");
  BroadcastManager::SystemMsgImmediately("now");
  EXPECT_EQ(Heard(), "soon now! ");
  // The event is static, but this listener belongs to a fixture that ends with the test.
  BroadcastManager::OnSystemMsg.RemoveAll(this);
}

}  // namespace
