// Widgets for screens other than ours: no template has them, so they are put together here.

#include "battle/objects/character_agents.h"
#include "battle/objects/weapon.h"
#include "battle_ui/hud/attach_ui.h"
#include "battle_ui/hud/button_gauges.h"
#include "battle_ui/hud/cancel_skill_region.h"
#include "battle_ui/hud/emote_lists.h"
#include "battle_ui/hud/game_ui_root.h"
#include "battle_ui/hud/hp_bars.h"
#include "battle_ui/hud/score_panels.h"
#include "battle_ui/hud_utils.h"
#include "battle_ui/mini_map/mini_map_points.h"
#include "battle_ui/results/award_panel.h"
#include "engine/camera.h"
#include "engine/template.h"
#include "game_server/ids.h"
#include "game_server/modes.h"
#include "server/game/fighter.h"
#include "support/client_match.h"

namespace {

// Puts widgets together from inline JSON inside a live match, drives them through their handlers
// and checks what they then show. SetUp goes through the lobby into a team match with a fixed
// seed, confirms a hero and waits until play has begun, so the tests can rely on Hero() and the
// game UI. Most widgets are copied under the UI root, while map points go to the mini map as
// templates and are set up in a callback. The waits between a change and its check let the running
// scene catch up.
struct SpareWidgets : ClientMatchTest {
  void SetUp() override {
    ASSERT_TRUE(EnterLobby());
    ASSERT_TRUE(EnterMatchScene({.gameClassId = kTeamMatch, .seed = 3}));
    Click("ChangeCharacterPanel/Hero");
    Wait(0.3);
    Click("ConfirmBtn");
    ASSERT_TRUE(WaitUntilPlaying());
    StopRobots();
    Wait(3);
  }
  static auto Template(std::string_view text) { return ReadTemplate(Json::Parse(text), "test"); }
  // The parsed template is a temporary that ends with this statement, so the reference handed out
  // is to the copy under the UI root. That root is read at the call, so the match scene must be
  // there first.
  static Node& Make(std::string_view text) { return *Template(text)->Copy(GameUIRoot::Instance()->node); }
};

TEST_F(SpareWidgets, BarsAndMarksFollowTheHero) {
  auto& bar = Make(R"({"use": "Widgets/Progress", "HpSlider": {"mySlider": "."}, "rect": {"position": [0, 200]}})");
  auto& over = Make(R"({"name": "Over", "rect": {}, "AttachCountDownCharacterUI": {},
    "AttachHpUI": {"mySlider": "Bar", "myHPImg": "Sign", "myHPColor": ["#00FF00", "#0000FF", "#FF0000"]}, "children": [
      {"use": "Widgets/Progress", "name": "Bar"}, {"name": "Sign", "rect": {"size": [9, 9]}, "Picture": {}}]})");
  over.Get<AttachToObjUI>()->SetAttachObject(Hero()->node);
  over.Get<AttachHpUI>()->Init(*Hero());
  // Both members name the same child, which carries the slider as well as the AttachToObjUI.
  auto& thing = Make(R"({"name": "Thing", "rect": {}, "AttachEntityHpUI": {"myAttachUI": "Bar", "mySlider": "Bar"},
    "children": [{"use": "Widgets/Progress", "name": "Bar", "AttachToObjUI": {}}]})");
  thing.Get<AttachEntityHpUI>()->Init(*Hero());
  Make(R"({"name": "Weapons", "rect": {}, "WeaponModelHandler": {"myWeaponCamera": "A", "mySpareWeaponCamera": "B"},
    "children": [{"use": "Bundles/Prefabs/UI/Common/ModelView", "name": "A", "rect": {"position": [-300, 0]}},
                 {"use": "Bundles/Prefabs/UI/Common/ModelView", "name": "B", "rect": {"position": [300, 0]}}]})");
  // With autoPlay off the fade to 0 doesn't start by itself, and the point can be expected to be
  // visible below.
  auto monster = Template(R"({"name": "Monster", "rect": {"size": [20, 20]}, "Picture": {},
    "UGUITweenAlpha": {"from": 1, "to": 0, "autoPlay": false}, "MiniMapMonsterPoint": {"myTweener": "."}})");
  // AddPoint takes the template, so the point itself is reached only in the callback. The cast is
  // to a reference and throws if the template holds another kind of point.
  MiniMapUI::Instance()->AddPoint(*monster, [](MiniMapPoint& point) {
    dynamic_cast<MiniMapMonsterPoint&>(point).Init(*Hero()->myCharacterEntity());
  });
  // Load starts 50 units off on both axes. The check below wants it within 0.01 of Carrier, so it
  // passes only if the offset is gone by then.
  auto carrier = Template(R"({"name": "Carrier", "rect": {}, "GlobalMiniMapPointWithObject": {"MyObject": "Load"},
    "children": [{"name": "Load", "rect": {"position": [50, 50]}}]})");
  MiniMapUI::Instance()->AddPoint(
      *carrier, [](MiniMapPoint& point) { dynamic_cast<GlobalMiniMapPoint&>(point).Init(*Hero()->node); });
  // The gear is given on the server, and the client needs a moment to hear of it. The gun's
  // callback below reads the weapon in the hero's hand, so it must come after the wait.
  HeroOnServer().ReceiveGear(kBubbleGun);
  Wait(1);
  auto weapon = Template(R"({"name": "Gun", "rect": {}, "Picture": {}, "MiniMapWeaponPoint": {"myImage": "."}})");
  MiniMapUI::Instance()->AddPoint(*weapon, [](MiniMapPoint& point) {
    dynamic_cast<MiniMapWeaponPoint&>(point).Init(Hero()->myEquipAgent->myWeapon->myEntity->Id);
  });

  Hero()->SetHp(Hero()->GetHp() / 2, ChangeHpType::None);
  Wait(0.2);
  SavePicture("spare_bars");
  // The first bar is itself the slider's node, while the other two keep theirs in a child. Half of
  // full health is 0.5 on each.
  for (Ptr<Node> shown : {Ptr(&bar), over.Find("Bar"), thing.Find("Bar")})
    EXPECT_NEAR(shown->Get<Slider>()->Value(), 0.5, 0.01);
  EXPECT_EQ(over.Position(), GameUIRoot::Instance()->GetAttachTopUIMainNode(*Hero())->Position());
  EXPECT_TRUE(FindVisible("Monster"));
  EXPECT_FALSE(FindVisible("Gun")) << "it is held";
  EXPECT_LT(Vector3::Distance(FindVisible("Carrier/Load")->Position(), FindVisible("Carrier")->Position()), 0.01);
}

TEST_F(SpareWidgets, ListsHoldWhatHeOwns) {
  // The three handlers take the same members, so only the component's name is filled in. Braces
  // that belong to the JSON are doubled for fmt.
  auto list = [](std::string_view kind) -> Node& {
    return Make(fmt::format(R"({{"name": "List", "rect": {{}}, "{}": {{"myPanel": "Wheel", "mySlot": "Items",
      "myEmotionItemPrefab": "@Bundles/Prefabs/UI/Battle/Emotes/Emote",
      "myGameToyItemPrefab": "@Bundles/Prefabs/UI/Battle/Emotes/Toy",
      "myNewGameToyItemPrefab": "@Bundles/Prefabs/UI/Battle/Emotes/WeaponToy"}}, "children": [
        {{"name": "Items", "rect": {{}}}}, {{"use": "Bundles/Prefabs/UI/Battle/Emotes/Wheel", "active": false}}]}})",
                            kind));
  };
  // Counts the first child's children, so Items must stay ahead of the wheel in the template.
  auto count = [](Node& list) { return list.Children()[0]->Children().size(); };
  Node& emotes = list("EmotionHandler");
  Node& toys = list("GameToyHandler");
  Node& rings = list("CommonEmojiHandler");
  Node& row = list("CommonEmojiHandler");
  emotes.Get<EmotionHandler>()->Init();
  toys.Get<GameToyHandler>()->Init();
  rings.Get<CommonEmojiHandler>()->Init();
  // This list is filled by Refresh alone. If the second call added to the first, it would hold
  // twice as many items as the one filled by Init.
  for (int times = 0; times < 2; ++times) row.Get<CommonEmojiHandler>()->Refresh();
  Wait(0.2);
  EXPECT_GT(count(emotes), 0u);
  EXPECT_EQ(count(toys), 1u);
  EXPECT_EQ(count(rings), count(emotes) + 1);
  EXPECT_EQ(count(row), count(rings));
}

TEST_F(SpareWidgets, TheFrontButtonsReturnWithTheLastThatHidThem) {
  auto hider = R"({"name": "Hider", "HideGameFrontBtns": {}})";
  Node& first = Make(hider);
  Node& second = Make(hider);
  // One hider is switched off and the other destroyed, so both ways of letting go are covered.
  // After this one the second still keeps the buttons hidden.
  first.SetActive(false);
  Wait(0.5);
  EXPECT_FALSE(FindVisible("BtnB"));
  second.Destroy();
  Wait(0.5);
  EXPECT_TRUE(FindVisible("BtnB"));
}

TEST_F(SpareWidgets, TheSmallOnesShowWhatTheyAreGiven) {
  auto& dial = Make(R"({"use": "Widgets/Progress", "CDSlider": {"mySlider": "."}})");
  dial.Get<CDSlider>()->SetValue(0.25f);
  EXPECT_EQ(dial.Get<Slider>()->Value(), 0.25f);

  auto& line = Make(R"({"rect": {}, "Picture": {}, "Label": {}, "AwardItem": {"TypeImage": ".", "AmountText": "."}})");
  line.Get<AwardItem>()->Init(PlayerItemType::Diamond, 40);
  EXPECT_TRUE(line.Get<Picture>()->sprite && line.Get<Label>()->text == "40");

  for (bool left : {false, true}) {
    auto& half =
        Make(fmt::format(R"({{"rect": {{}}, "CancelSkillRegionRect": {{"myLeft": {}, "myOffset": 20}}}})", left));
    // The border lies at 20 and belongs to the right side: x = 19 is inside only when myLeft is
    // true, x = 20 only when it is false.
    for (float x : {19.f, 20.f}) EXPECT_EQ(half.Get<CancelSkillRegion>()->IsInRegion({x, 500}), left == (x == 19));
  }

  auto& skills = Make(R"({"AttachAngerSkillUI": {"mySkillUIPrefabs": ["Icon", "Icon"], "myShowInterval": 0.1,
    "mySkillUIOffsets": [[-1, 0, 0], [1, 0, 0]], "mySelectedAnim": "on", "myUnselectedAnim": "off"}, "children": [
      {"name": "Icon", "active": false, "Animator": {"table": {"states": {
        "off": {"tracks": {"scale": [[0, 1]]}}, "on": {"tracks": {"scale": [[0, 2]]}}}}}}]})");
  auto sizes = [&] {
    Wait(0.4);
    // Child 0 is the inactive Icon that serves as the prefab, so its two copies are children 1 and
    // 2. A scale of 2 marks the selected one.
    return std::pair(skills.Children()[1]->LocalScale().x, skills.Children()[2]->LocalScale().x);
  };
  EXPECT_EQ(sizes(), std::pair(2.f, 1.f));
  Hero()->OnSkillSelected(1);
  EXPECT_EQ(sizes(), std::pair(1.f, 2.f));

  auto& score = Make(R"({"name": "Score", "rect": {}, "ObliqueScoreSlider": {"myRoot": ".", "mySlider": "Fill",
    "myGrid": "Grid", "mySegmentPrefab": "Segment", "myMax": 3, "myExtendSize": 10}, "children": [
      {"name": "Fill", "rect": {}, "Picture": {"sprite": "hud/exit"}}, {"name": "Grid", "rect": {}},
      {"name": "Segment", "rect": {}}]})");
  auto widthAt = [&](int32_t points) {
    score.Get<ObliqueScoreSlider>()->SetScore(points);
    return score.Find("Fill")->rect->Width();
  };
  score.Get<ObliqueScoreSlider>()->SetMax();
  EXPECT_EQ(score.Find("Grid")->Children().size(), 3u);
  // The score stops at myMax: 9 counts as 3, and (3 - 1) * 10 = 20. Without that limit it would be
  // 80. Taking the difference leaves out the width that the fill has at no points.
  EXPECT_EQ(widthAt(9) - widthAt(1), 20);

  auto& sign = Make(R"({"name": "Sign", "rect": {}, "TweenInOutObject": {"myTweenIn": "In", "myTweenOut": "Out"},
    "children": [
      {"name": "In", "rect": {}, "Picture": {}, "UGUITweenAlpha": {"from": 0, "to": 1, "duration": 0.2, "autoPlay": false}},
      {"name": "Out", "rect": {}, "Picture": {}, "UGUITweenAlpha": {"from": 1, "to": 0, "duration": 0.2, "autoPlay": false}}]})");
  // Both start at once, and the wait is twice their duration. Out must not undo In: each picture
  // ends at the final value of its own tween.
  sign.Get<InOutObject>()->In();
  sign.Get<InOutObject>()->Out();
  Wait(0.4);
  EXPECT_EQ(sign.Find("In")->Get<Picture>()->color.a, 1);
  EXPECT_EQ(sign.Find("Out")->Get<Picture>()->color.a, 0);

  // Copied without a parent, since it belongs in the world and not in the UI. The shader divides
  // pixel coordinates by 1280 and 720, so the reflection fits a view of that size.
  auto& mirror = *Template(R"json({"name": "Pool", "scale": 7, "ReflectPlane": {"myReflectMask": ["Default"]},
    "MeshRenderer": {"mesh": "Plane", "materials": [{"shader": {"like": "Unlit", "_ReflectionTex": null,
      "surface": "color = Read_ReflectionTex(gl_FragCoord.xy / vec2(1280.0, 720.0));"}}]}})json")
                      ->Copy();
  for (auto* widget : {&dial, &line, &score, &sign}) widget->Destroy();
  mirror.SetPosition(Hero()->node->Position() + Vector3{0, 0.05f, 0});
  Wait(0.1);
  SavePicture("spare_mirror");
  // Kept in a variable because the iterator found next points into it.
  auto roots = World::Roots();
  auto below = std::ranges::find(roots, "Pool_ReflectCamera", [](auto* root) { return root->name; });
  // A camera at height c, mirrored in a plane at height p, lands at 2p - c. With the hero at
  // height 0 the plane is at 0.05, so a camera at 5 gives -4.9.
  EXPECT_NEAR((*below)->Position().y, 0.1 - Camera::Main()->node->Position().y, 0.01);
  mirror.Destroy();
  // Lets the scene run on without the mirror, so that its removal is exercised too.
  Wait(0.1);
}

}  // namespace
