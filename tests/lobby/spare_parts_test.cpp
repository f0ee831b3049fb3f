// Widgets and windows of the lobby and the collection that none of the present screens uses.

#include "collection/drawing_manager.h"
#include "collection/screens/collection_panel.h"
#include "collection/screens/item_views.h"
#include "device/native_plugin_manager.h"
#include "engine/animator.h"
#include "engine/input.h"
#include "engine/template.h"
#include "protocol/source_operate.h"
#include "startup/channel_manager.h"
#include "support/client.h"
#include "ui/effects/attract_effect.h"
#include "ui/windows/window_name.h"

namespace {

struct SpareParts : ClientTest {
  void SetUp() override { ASSERT_TRUE(EnterLobby()); }
  // Builds a node from a template given as JSON, in which the keys name components and "." as a
  // reference means the node itself. It hangs below the lobby's root, and one step runs so that
  // the components have started when the caller gets it.
  Node& Make(std::string_view json) {
    auto& made = *ReadTemplate(Json::Parse(json), "test")->Copy(FindVisible("LobbyUIRoot"));
    Step();
    return made;
  }
};

TEST_F(SpareParts, TextsFollowTheRecord) {
  using enum PlayerItemType;
  for (auto [widget, item] :
       {std::pair("PlayerMoneyText", Money), {"PlayerDiamondText", Diamond}, {"PlayerCreditScoreText", CreditScore}}) {
    // The doubled braces are how fmt writes single ones. For the first pair the template becomes
    // {"Label": {}, "PlayerMoneyText": {}}.
    auto& label = *Make(fmt::format(R"({{"Label": {{}}, "{}": {{}}}})", widget)).Get<Label>();
    int32_t before = Me().GetPlayerItem(item);
    Me().PlayerItemMinus(item, 3, DCSourceOperate::Debug);
    // No step runs between the change and this check, so the text has to follow the record's own
    // notice and not a later frame.
    EXPECT_EQ(label.text, ToText(before - 3)) << widget;
  }
}

TEST_F(SpareParts, ACounterListensOnceAndNoLongerThanItLives) {
  auto counter = [&]() -> Node& {
    return Make(R"({"use": "Bundles/Prefabs/UI/Common/Currency", "MePlayerItemUI": {"myIconEffect": "ChangeText"}})");
  };
  auto& stays = counter();
  // The second counter is gone before the money changes. If it still listened, the change below
  // would reach a destroyed node.
  counter().Destroy();
  Step();
  MeManager::Instance()->OnPlayerUpdate();  // as after a new login
  // One arrival must add exactly one child to the picture. If the repeated player update had made
  // the counter listen a second time, there would be two.
  size_t before = stays.Find("Image")->Children().size();
  stays.GetBelow<AttractEffect>()->OnArrived();
  EXPECT_EQ(stays.Find("Image")->Children().size(), before + 1);
  Me().PlayerItemMinus(PlayerItemType::Money, 3, DCSourceOperate::Debug);
  EXPECT_EQ(stays.Find("MoneyText")->Get<Label>()->text, ToText(Me().GetPlayerItem(PlayerItemType::Money)));
}

TEST_F(SpareParts, DevelopersTextsAreShownAndEdited) {
  Make(R"({"name": "showMsgText", "Label": {}, "FeedBackMsg": {"myGroupNumber": "42"}})").Send("OnFeedBack");
  EXPECT_TRUE(FindVisible("MessageDialog"));
  CloseWindow();
  // The text lands in the node made above, which is found by its name.
  DebugUtil::ShowMsg("seen");
  EXPECT_EQ(TextOf("showMsgText"), "seen");

  Make(R"({"name": "Ip", "rect": {"anchor": "Center", "size": [200, 50]}, "Label": {}, "IpEditorText": {"myText": "."},
    "children": [{"use": "Widgets/InputField", "name": "InputField", "active": false}]})");
  // The field starts inactive. The click on the label has to bring it up, already filled with the
  // current address; the end of editing writes the new one back to the label.
  Click("Ip");
  auto& field = *FindVisible("Ip/InputField")->Get<InputField>();
  EXPECT_EQ(field.GetText(), ChannelManager::CurrentServer().ip);
  field.SetText("10.0.0.1");
  field.StopEditing();
  EXPECT_EQ(TextOf("Ip"), "10.0.0.1");
}

TEST_F(SpareParts, ThingsSlideLockAndFlyIn) {
  auto& slider = Make(R"({"name": "Handle", "rect": {"anchor": "Center", "size": [80, 80]}, "Graphic": {}, "Button": {},
    "InOutUI": {"myBtn": ".", "myInEffect": "Thing"}, "children": [{"name": "Thing", "UIEffectList": {"myTweenerList": ["."]},
    "UGUITweenScale": {"from": [1, 1, 1], "to": [2, 2, 2], "duration": 0.2, "autoPlay": false}}]})");
  // The first click plays the effect forwards to 2, the second backwards to 1. The wait of 0.4
  // seconds is longer than the 0.2 that the tween takes.
  for (float scale : {2, 1}) {
    Click("Handle");
    Wait(0.4);
    EXPECT_EQ(slider.Child("Thing")->LocalScale().x, scale);
  }

  // The two lists belong together by position: level 99 has the lock Lock99. That one must show in
  // place of the general Lock, and the picture for an unlocked game stays hidden.
  auto& light = Make(R"({"RobotScreenGameLight": {"myLevelList": [99], "myLockList": ["Lock99"]},
    "children": [{"name": "Lock"}, {"name": "Lock99"}, {"name": "UnlockPic"}]})");
  light.Send("TestLock");
  EXPECT_TRUE(FindVisible("Lock99") && !light.Child("Lock")->IsActive() && !FindVisible("UnlockPic"));

  auto& camera = Make(R"({"MainCameraUIRoot": {"myAnimator": ".", "myInitAnim": "in"},
    "Animator": {"table": {"states": {"rest": {}, "in": {"length": 1}}}}})");
  camera.Send("PlayInit");
  Step();
  EXPECT_EQ(camera.Get<Animator>()->CurrentState().name, "in");
}

TEST_F(SpareParts, SmallViewsShowWhatTheyAreGiven) {
  auto& mate =
      Make(R"({"TeamPlayerItem": {"myPlayerImage": ".", "myNameText": "Mate"}, "RawImage": {}, "RemoteIcon": {},
    "children": [{"name": "Mate", "Label": {}}]})");
  // Asked for two players in a row, the view must end with the second, even if the data of the
  // first arrive later.
  mate.Send("Init", LocalServer::kFirstSampleId + 1);
  mate.Send("Init", LocalServer::kFirstSampleId);
  Wait(0.3);
  EXPECT_EQ(TextOf("Mate"), "Ben");

  auto& drawing = *DrawingManager::GetDrawingInfo(5200);
  Make(
      R"({"CharacterDrawingInfo": {"myName": ".", "myDesc": "Gives"}, "Label": {}, "children": [{"name": "Gives", "Label": {}}]})")
      .Send("Init", drawing);
  EXPECT_TRUE(TextOf("Gives").ends_with("+100"));

  // Types and objects are matched by position, so a drawing, second in the one list, shows the
  // second object of the other and hides the first.
  auto& icon =
      *Make(R"({"CollectionTypeIcon": {"myCollectionTypes": ["Title", "Drawing"], "myObjs": ["IsTitle", "IsDrawing"]},
    "children": [{"name": "IsTitle"}, {"name": "IsDrawing"}]})")
           .Get<CollectionTypeIcon>();
  icon.Init(drawing.Id);
  EXPECT_TRUE(FindVisible("IsDrawing") && !FindVisible("IsTitle"));

  auto& cell = *Make(R"({"CollectionItemCharacter": {"myBtn": ".", "myImage": ["."]}, "Picture": {}, "Button": {}})")
                    .Get<CollectionItem>();
  cell.Init(*CollectionManager::GetCollectionInfo(102), {});
  EXPECT_FALSE(cell.IsNewCollection());
  // The cell was set up before the player owned the item. It must see the new one by itself, as
  // Init isn't called again.
  Me().ActiveCollection(++Me().CollectionIndex, 102, 1, {}, DCSourceOperate::Debug);
  EXPECT_TRUE(cell.IsNewCollection() && cell.node->Get<Picture>()->sprite);

  auto& unlocked = *WindowManager::Instance()->Popup(WindowName::ENTITY_UNLOCK_PANEL);
  unlocked.Send("Init", List{311, 312});
  // The second call replaces the rows of the first, and the unknown id 77777 gets none. That
  // leaves one child, where adding up would give three.
  unlocked.Send("Init", List{311, 77777});
  Step();
  EXPECT_EQ(FindVisible("EntityUnlockPanel/Slot")->Children().size(), 1u);
}

TEST_F(SpareParts, AnAnimatedLineEndsWithItsState) {
  Make(R"({"Label": {}, "RobotInputText": {"myInputField": "InputField", "myContent": "{0}"},
    "Animator": {"table": {"states": {"input": {},
      "talk": {"length": 0.5, "behaviours": {"LobbyRobotScreenTalkState": {}}, "next": [{"to": "input", "atEnd": true}]}}}},
    "children": [{"use": "Widgets/InputField", "name": "InputField"}]})")
      .Get<Animator>()
      ->Play("talk");
  // At 0.3 seconds the line of 0.5 still runs, so the field may not have the focus yet. After
  // another 0.5 the state has ended and must have passed the focus on.
  Wait(0.3);
  EXPECT_FALSE(InputField::Focused());
  Wait(0.5);
  EXPECT_TRUE(InputField::Focused());
}

TEST_F(SpareParts, TheOlderWindowsNameThePlayerAndLeadIntoATeam) {
  // Emptied on both sides, so that the name checked at the end can only come from this window.
  Me().Name = MeOnServer().Name = "";
  auto& windows = *WindowManager::Instance();
  windows.Popup(WindowName::ENTER_NAME_PANEL);
  Click("GenderSelector/Male");
  Click("EnterNamePanel/InputField");
  Input::Type("Otto");
  Click("ConfirmBtn");
  ASSERT_TRUE(WaitUntil([] { return !FindVisible("EnterNamePanel"); }, 5));
  EXPECT_EQ(std::pair(MeOnServer().Name, MeOnServer().Gender), std::pair(Text("Otto"), GenderType::Male));

  windows.Popup(WindowName::TEAM_GAME_PANEL);
  Step();
  Click("JoinTeamBtn");
  EXPECT_TRUE(FindVisible("EnterTeamIDPanel"));
  // Nobody clicks the field before typing, so the panel has to focus it by itself; this gives it
  // the time.
  Wait(0.1);
  Input::Type("1004");
  Click("EnterTeamIDPanel/Panel/CloseBtn");
  Click("JoinTeamBtn");
  EXPECT_EQ(FindVisible("EnterTeamIDPanel/Panel/InputField")->Get<InputField>()->GetText(), "")
      << "the last number is gone";
  windows.CloseAll();
  windows.Popup(WindowName::GAME_ENTRY_PANEL);
  Click("GameEntryPanel/Game1");
  EXPECT_TRUE(WaitFor("TeamPanel"));
}

}  // namespace
