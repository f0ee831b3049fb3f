// The kinds of which a lesson is put together, each in a running match.

#include "battle/control/my_control_manager.h"
#include "battle/match/follow_camera.h"
#include "battle/objects/animation_controller.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/move_agent.h"
#include "battle/objects/stores.h"
#include "battle/skills/indicate_manager.h"
#include "battle/triggers/base_trigger.h"
#include "battle_ui/hud/bubbles.h"
#include "battle_ui/hud/skill_panel.h"
#include "guides/script/guide_script.h"
#include "protocol/req_type.h"
#include "server/game/weapon_body.h"
#include "support/client_match.h"

namespace {

// Fixture whose tests build single pieces of lesson script from JSON and put them into a running
// match, with the hero, the coach and the test server at hand. Pieces find each other and the
// characters by paths that GuideManager resolves.
struct GuideScript : ClientMatchTest {
  // The cases take this as the hero's starting point and place the dummy and the runs relative to
  // it.
  static constexpr Vector3 kStart{0, 0, -13};
  // Counts the OnFire calls of whatever event was subscribed last. Watches sets it to zero, and
  // tests that subscribe by hand must do so themselves.
  int fired = 0;

  // The yard without its lessons, the coach beside the hero.
  void SetUp() override {
    ASSERT_TRUE(EnterMatchScene({.gameClassId = 9}));
    // The match's own script goes before play begins, or its lessons would run among the pieces
    // under test.
    World::Find("Script")->Destroy();
    ASSERT_TRUE(WaitUntilPlaying());
    // Pieces name the hero by the path "Hero", so he has to be registered before the first of them
    // looks him up.
    GuideManager::Instance()->AddObject("Hero", *Hero()->node);
    Does(R"("RecordProgressBehaviour": {"myEvent": "."})");
    Wait(2);
  }
  // Takes the bare members of a JSON object and adds the braces itself. The copy hangs under the
  // manager's node, and its name matters, since the error expected for a failing piece begins with
  // it.
  static Node& Piece(const std::string& json) {
    auto* piece = ReadTemplate(Json::Parse("{" + json + "}"), "piece")->Copy(GuideManager::Instance()->node);
    piece->name = "Piece";
    return *piece;
  }
  // Runs behaviours at once: a StartEvent sits on the same node, and the behaviours refer to it as
  // ".". Two steps pass before the return, so a slower effect still needs a wait. The piece stays
  // alive until the caller destroys it, which is how lasting effects are ended.
  Node& Does(const std::string& behaviours) {
    auto& piece = Piece(R"("StartEvent": {}, )" + behaviours);
    Step();
    Step();
    return piece;
  }
  // Adds an event and counts its firings. The wait at the end exposes an event that fires without
  // its condition, and gives one whose condition already holds the time to fire before the caller
  // looks.
  Node& Watches(const std::string& event) {
    auto& piece = Piece(event);
    fired = 0;
    piece.Get<GuideEventBase>()->OnFire.Add(&piece, [this] { ++fired; });
    Wait(0.3);
    return piece;
  }
  // Gives an empty pointer when nothing is known under the path. The two helpers below dereference
  // it unchecked, so they need a character that has already arrived.
  static Weak<Node> At(const Text& path) { return GuideManager::Instance()->GetObject(path); }
  static MyCharacter& Character(const Text& path) { return *At(path)->Get<MyCharacter>(); }
  // Crosses from client to server by the entity's id, so a test can change the real fighter and
  // watch the client follow. The reference cast throws if the id belongs to something other than a
  // fighter.
  sim::Fighter& OnServerAt(const Text& path) {
    return dynamic_cast<sim::Fighter&>(*MatchOnServer().Find(Character(path).myEntity->Id));
  }
  // The server spawns him, and the client knows him as "Dummy" only a little later, hence the
  // wait. A failed assertion here leaves this helper but not the test that called it.
  void BringsDummy(Vector3 place) {
    MatchOnServer().Spawn(902, place);
    ASSERT_TRUE(WaitUntil([] { return bool(At("Dummy")); }, 2));
  }
  // Presses the middle of a button, pulls by an offset on the screen and lets go. The pauses keep
  // press, move and release from falling together.
  void Drags(std::string_view button, Vector2 by) {
    Vector2 from = CenterOf(*FindVisible(button));
    Input::Press(from);
    Wait(0.2);
    Input::Move(from + by);
    Wait(0.2);
    Input::Release();
    Wait(0.2);
  }
  bool Soon(const std::function<bool()>& done) { return WaitUntil(done, 6); }
};

// Each event must stay quiet until its condition is brought about, then fire exactly once.
TEST_F(GuideScript, EachEventFiresAtItsConditionAndNotBefore) {
  // Sends the coach towards a child node "To" that the piece brings along; the type decides
  // whether he walks there or turns.
  auto drive = [&](std::string type, std::string place) {
    Does(R"("DriveAiBehaviour": {"myEvent": ".", "mySourcePath": "Coach", "myShouldRotate": false, "myType": ")" +
         type + R"(", "myTarget": "To"}, "children": [{"name": "To", "position": )" + place + "}]");
  };
  // The order matters, since each case starts from what the earlier ones left. The dummy comes 3
  // metres ahead, within the range of 4. The run 4 metres to the side makes the distance 5,
  // outside 4 but still inside 7, so the event after it stays quiet until the dummy's death leaves
  // no monster near. Later the weapon that is picked up is switched away, switched back and
  // thrown.
  const std::pair<const char*, std::function<void()>> cases[] = {
      {R"("CharacterMoveEndEvent": {"mySourcePath": "Coach"})", [&] { drive("GuideMove", "[8, 0, -10]"); }},
      {R"("CharacterTurnEndEvent": {"mySourcePath": "Coach"})", [&] { drive("GuideTurn", "[8, 0, -14]"); }},
      {R"("MoveInNearestMonsterEvent": {"myTargetRange": 4})", [&] { BringsDummy(kStart + Vector3{0, 0, 3}); }},
      {R"("CheckCharacterHpEvent": {"mySourcePath": "Dummy", "myHp": 1900, "myLess": true})",
       [&] {
         // The two blows straddle the limit: after 99 points the event must still be silent, and a
         // single point more must set it off.
         OnServerAt("Dummy").Hurt(99);
         Wait(0.2);
         EXPECT_EQ(fired, 0);
         OnServerAt("Dummy").Hurt(1);
       }},
      {R"("MoveInOutTargetEvent": {"myTargetPath": "Dummy", "myTargetRange": 4, "myOut": true})",
       [&] { RunTo(kStart - Vector3{4, 0, 0}); }},
      {R"("MoveOutNearestMonsterEvent": {"myTargetRange": 7})", [&] { OnServerAt("Dummy").Hurt(5000); }},
      {R"("WaitObjEvent": {"myPath": "Foe"})",
       [&] {
         // This spawn is what becomes known as "Foe", and the next case kills him under that path.
         MatchOnServer().Spawn(901, {8, 0, 10});
         StopRobots();
       }},
      {R"("MonsterDieEvent": {"myMonsterClassId": 901})", [&] { OnServerAt("Foe").Hurt(50000); }},
      {R"("LongAttackEvent": {})",
       [&] {
         Click("BtnB");
         Wait(1);
         Click("BtnB");
       }},
      {R"("WaitAttackButtonClickEvent": {"ClickCount": 3})",
       [&] {
         // The event asks for three clicks, so two must not be enough and the third must fire it
         // once.
         for (int i = 0; i < 3; ++i) {
           Wait(0.5);
           Click("BtnB");
         }
       }},
      {R"("ControlPickEvent": {})",
       [&] {
         // The weapon is laid at the hero's own feet and needs a moment to reach the client before
         // the button can pick it up. It stays with him for the cases that follow.
         MatchOnServer().Spawn(311, HeroOnServer().Pos());
         Wait(1);
         Click("BtnA");
       }},
      {R"("WaitWeaponEvent": {"mySpareWeapon": true, "myWeaponClassId": 311})",
       [&] {
         // Switching moves the weapon from his hand to the spare place, which is where this event
         // looks for it.
         Wait(1);
         MeManager::Instance()->TrySwitchWeapon();
       }},
      {R"("WaitWeaponEvent": {"myWeaponClassId": 311})",
       [&] {
         // The second switch brings the same weapon back into his hand, where the throw below
         // needs it.
         Wait(1);
         MeManager::Instance()->TrySwitchWeapon();
       }},
      {R"("ControlThrowEvent": {"mySourcePath": "Hero", "myTargetPath": "Coach", "myAngleRange": 30})",
       [&] {
         Wait(1);
         Drags("BtnA", {-80, 0});
         EXPECT_TRUE(fired == 0 && HeroOnServer().weapon) << "a throw that is aimed elsewhere is cancelled";
         // An event whose condition holds already: he still has the weapon, so it fires during the
         // wait inside Watches.
         Watches(R"("CheckWeaponEvent": {})");
         // Reads the count and clears it in one go, so that the aimed throw below is counted from
         // zero again.
         EXPECT_EQ(std::exchange(fired, 0), 1);
         Drags("BtnA", {80, 15});
         EXPECT_TRUE(Soon([&] { return !HeroOnServer().weapon; }));
       }},
      {R"("SpeekEvent": {"myPath": "Coach", "myMsg": "Hello", "myDisappearTime": 1})", [] {}},
  };
  for (auto& [event, bringsItAbout] : cases) {
    SCOPED_TRACE(event);
    auto& piece = Watches(event);
    // Checked before anything is done, so an event that fires merely because it was started is
    // caught here.
    EXPECT_EQ(fired, 0);
    bringsItAbout();
    // The result is not needed, because the exact count is checked next; that also catches a
    // second firing up to then.
    Soon([&] { return fired > 0; });
    EXPECT_EQ(fired, 1);
    // A piece left alive would go on counting into the same variable during the next case.
    piece.Destroy();
  }
}

TEST_F(GuideScript, TimersGatesAndPathsKeepTheirRules) {
  // The child event starts when its parent's has fired. Once with and once without repetition, the
  // same delays must give one firing or two.
  for (bool once : {true, false}) {
    auto& chain =
        Piece(std::string(R"("StartEvent": {}, "children": [{"name": "Next", "StartEvent": {"myPreEvent": "..",
        "myForceFireDelay": 1, "myFireDelay": 0.5, "myTriggerOnce": )") +
              (once ? "true" : "false") + "}}]");
    fired = 0;
    chain.Child("Next")->Get<GuideEventBase>()->OnFire.Add(&chain, [this] { ++fired; });
    // The seconds are waits that add up, so the looks come at about 0.3, 0.8 and 2.0. With a delay
    // of 0.5 there is nothing at the first look and one firing at the second; by the third, a
    // repeating event has fired again.
    for (auto [seconds, count] : {std::pair{0.3, 0}, {0.5, 1}, {1.2, once ? 1 : 2}}) {
      Wait(seconds);
      EXPECT_EQ(fired, count) << once;
    }
  }

  // The parent is a plain event that the test fires by hand, which lets it start the throw event
  // twice. A range of 180 degrees accepts any direction, so what counts is whether there was an
  // aim at all.
  auto& lesson = Piece(R"("GuideEventBase": {}, "children": [{"name": "Throw", "ControlThrowEvent": {"myPreEvent": "..",
      "mySourcePath": "Hero", "myTargetPath": "Coach", "myAngleRange": 180}}])");
  fired = 0;
  lesson.Child("Throw")->Get<GuideEventBase>()->OnFire.Add(&lesson, [this] { ++fired; });
  lesson.Get<GuideEventBase>()->Fire();
  Drags("BtnA", {80, 0});
  EXPECT_EQ(fired, 1);
  Wait(1);
  lesson.Get<GuideEventBase>()->Fire();
  // A click without a drag gives no aim, and the aim of the first throw must not be remembered.
  Click("BtnA");
  EXPECT_EQ(fired, 1) << "a throw must be aimed each time that the event starts";
  lesson.Destroy();

  auto& manager = *GuideManager::Instance();
  // The coach's name is replaced only where it is the whole first part of the path: "Coach/Hat"
  // changes, while "Coach2/Hat", which merely begins alike, stays.
  EXPECT_EQ(manager.CheckReplacePath("Coach/Hat"), "Character102/Hat");
  EXPECT_EQ(manager.CheckReplacePath("Coach2/Hat"), "Coach2/Hat");

  // Both messages are announced beforehand, and the count below demands that these two errors are
  // all that is logged.
  ExpectError("Piece excute err");
  ExpectError("go is null at path: Nobody");
  // "Nobody" stands before "Attack" in the list, so the button is hidden only if the behaviour
  // passes over the missing entry.
  Does(R"("FocusUIBehaviour": {"myEvent": ".", "myPath": "Nobody"},
          "ActiveObjBehaviour": {"myEvent": ".", "myPaths": ["Nobody", "Attack"]})");
  EXPECT_EQ(logged.Errors().size(), 2u);
  EXPECT_FALSE(At("Attack")->IsActive()) << "the script goes on, and what is hidden stays known";
}

// Runs the behaviours one after another in the same match and looks for the effect of each on
// client or server.
TEST_F(GuideScript, EachBehaviourHasItsEffect) {
  BringsDummy(kStart + Vector3{-2, 0, 0});
  // Judges by the requests that reach the server, so a button that still moves but sends nothing
  // counts as switched off.
  auto attacks = [&] {
    server.receivedRequests.clear();
    Click("BtnB");
    Wait(0.8);
    return std::ranges::count(server.receivedRequests, ReqType::GAME_BTN_ATTACK_DOWN) > 0;
  };
  // A dot product above 0.95 allows about 18 degrees to either side.
  auto faces = [](Vector3 dir) { return Vector3::Dot(Hero()->node->Forward(), dir) > 0.95f; };
  auto coachAway = [] { return Vector3::Distance(At("Coach")->Position(), At("Dummy")->Position()); };
  auto markers = [] { return std::ranges::count(At("Coach")->Children(), "Marker", &Node::name); };
  // Read before any piece changes it, as the measure for the borrowed speed further down.
  const int32_t speed = Hero()->myCharacterEntity()->GetProp(PropType::Speed);
  const std::string marks =
      R"("mySourcePath": "Coach", "myPrefab": "@Bundles/Prefabs/Guide/Marker", "myOnlyOne": true)";

  // The order matters here too. What one case switches off, the next switches on again; the second
  // marker request must find the first marker and add none; and the coach gets weapon 312 before
  // the renaming, whose list pairs that weapon with the second name, "Other".
  const struct {
    std::string kind, members;
    std::function<bool()> holds;
  } cases[] = {
      {"ActiveControlEventBehaviour", R"("myActive": false)", [&] { return !attacks(); }},
      {"ActiveControlEventBehaviour", R"("myActive": true)", attacks},
      {"ActiveSkillEventBehaviour", R"("myActive": false)", [&] { return !attacks(); }},
      {"ActiveSkillEventBehaviour", R"("myActive": true)", attacks},
      {"FocusUIBehaviour", R"("myPath": "Attack", "myFocus": true)", [] { return FindVisible("FocusMask"); }},
      {"FocusUIBehaviour", R"("myPath": "Attack")", [] { return !FindVisible("FocusMask"); }},
      {"CreateObjBehaviour", marks, [&] { return markers() == 1; }},
      {"CreateObjBehaviour", marks + R"(, "myWaitParent": true)", [&] { return markers() == 1; }},
      {"DestroyObjBehaviour", R"("mySourcePath": "Coach/Marker")", [&] { return markers() == 0; }},
      {"DestroyObjBehaviour", R"("mySourcePath": "Coach/Marker", "myWaitSource": true, "myLoop": true)",
       [&] {
         // The destroying piece started when no marker was left, so this new one shows that it
         // waits for its object.
         Does(R"("CreateObjBehaviour": {"myEvent": ".", )" + marks + "}");
         Wait(0.2);
         return markers() == 0;
       }},
      {"CameraObserveBehaviour", R"("myPath": "Coach")",
       [] { return FollowCameraController::Instance()->FollowObj() == At("Coach"); }},
      {"ChangeAnimationControllerBehaviour", R"("mySourcePath": "Coach", "myExplosiveDiePercent": 1)",
       [] { return Character("Coach").myAnimationController->myExplosiveDieLocalPercent == 1; }},
      {"PauseAnimatorBehaviour",
       R"("mySourcePath": "Dummy", "myAnimSpeed": 0.5, "myAnim": "fall", "myAnimParam": "held")",
       [] {
         auto& animator = *Character("Dummy").myAnimationController->myAnimator;
         return animator.speed == 0.5f && animator.GetParameter("held") != 0;
       }},
      {"MonsterBubbleBehaviour",
       R"("myMonsterClassId": 902, "myContent": ["guide_dummy"], "myAttackTriggerPrefab": "@Bundles/Prefabs/Trigger/1313")",
       [&] {
         auto speaks = [] { return BubbleDialogManager::Instance()->GetDialog(*At("Dummy")) != nullptr; };
         // The blow falls only once the bubble has been seen, so a bubble that comes late is
         // simply looked for again. One point of damage must then end it.
         return speaks() && (OnServerAt("Dummy").Hurt(1), Wait(0.5), !speaks());
       }},
      {"MeTurnBehaviour", R"("myTarget": "Ahead")", [&] { return faces({1, 0, 0}); }},
      {"CharacterMoveAroundBehaviour",
       R"("mySourcePath": "Coach", "myTargetPath": "Dummy", "myNear": true, "myMaxDist": 3)",
       [&] {
         // The coach needs time to walk. This case draws him in to 3 metres, and the next, without
         // the near flag, sends him out to 6.
         Wait(2);
         return std::abs(coachAway() - 3) < 0.3f;
       }},
      {"CharacterMoveAroundBehaviour", R"("mySourcePath": "Coach", "myTargetPath": "Dummy", "myMaxDist": 6)",
       [&] {
         Wait(2);
         return std::abs(coachAway() - 6) < 0.3f;
       }},
      {"SpawnEntityBehaviour", R"("mySourcePath": "Coach", "myEntityClassId": 312, "myArm": true)",
       [] { return bool(Character("Coach").myEquipAgent->myWeapon); }},
      {"RenameEnemyBehaviour", R"("myClassId": 102, "myWeaponClassId": [311, 312], "myNames": ["One", "Other"])",
       [] { return !At("One") && At("Other") == At("Coach"); }},
      {"CharacterMoveBehaviour", R"("myPath": "Coach", "myStart": "Ahead", "myTarget": "Ahead")",
       [] { return Vector3::Distance(At("Coach")->Position(), {5, 0, -8}) < 0.1f; }},
      {"CharacterMoveBehaviour", R"("myPath": "Coach", "myStart": "Ahead", "myTarget": "Ahead/Further")",
       [] { return std::abs(Vector3::Distance(At("Coach")->Position(), {5, 0, -8}) - 2.25f) < 0.05f; }},
  };
  // Added to each piece, whether it uses the places or not. "Ahead" is turned by 90 degrees, so
  // its forward is +x. The hero is expected to take over that direction; the line from his start
  // to the place would be a diagonal.
  const std::string places = R"(, "children": [{"name": "Ahead", "position": [5, 0, -8], "rotation": [0, 90, 0],
                                                "children": [{"name": "Further", "position": [0, 0, 1.5]}]}])";
  for (auto& [kind, members, holds] : cases) {
    Does("\"" + kind + R"(": {"myEvent": ".", )" + members + "}" + places);
    bool held = false;
    // Up to four looks, half a second apart, so quick effects pass early and slow ones still get
    // their time.
    for (int looks = 0; looks < 4 && !held; ++looks) {
      Wait(0.5);
      held = holds();
    }
    EXPECT_TRUE(held) << kind << ' ' << members;
  }

  // ---- what lasts until something ends it

  auto& lent = Does(R"("CharacterPropBehaviour": {"myEvent": ".", "myPath": "Hero", "Cookie": -7,
                       "PropTypes": ["Speed"], "PropValues": [500]},
                       "CreateObjBehaviour": {"myEvent": ".", "mySourcePath": "Coach", "myIsTrigger": true,
                       "myPrefab": "@Bundles/Prefabs/Trigger/1201", "myDestroyObjectWhenDestroy": true})");
  EXPECT_EQ(Hero()->myCharacterEntity()->GetProp(PropType::Speed), speed + 500);
  // The added speed belongs to the piece, so destroying it must give back exactly the old value.
  lent.Destroy();
  Step();
  EXPECT_EQ(Hero()->myCharacterEntity()->GetProp(PropType::Speed), speed);

  auto& aids = Does(R"("AutoTurnBehaviour": {"myEvent": "."},
      "CharacterPropBehaviour": {"myEvent": ".", "myPath": "Hero", "PropTypes": ["TurnSpeed"], "PropValues": [5000]},
      "LongAttackBehaviour": {"myEvent": ".", "mySkillId": 10011, "myEndEvent": "End"}, "children": [
      {"name": "End", "GuideEventBase": {}, "DisableAutoTurnBehaviour": {"myEvent": ".", "myBehaviour": ".."}}])");
  // The first pass has the aids at work; firing "End" when it closes switches them off, and the
  // second pass expects neither.
  for (bool helped : {true, false}) {
    Does(R"("MeTurnBehaviour": {"myEvent": "."})");
    Wait(0.3);
    // Turns him to +x, away from the dummy on his other side, so that facing -x afterwards can
    // only come from the automatic turn.
    Hero()->myMoveAgent->SetRotation(Quaternion::Euler(0, 90, 0));
    Click("BtnA");
    Wait(1);
    EXPECT_EQ(faces({-1, 0, 0}), helped);
    // Held rather than clicked, because the indicator has to be seen while the button is down.
    Input::Press(CenterOf(*FindVisible("BtnB")));
    Step();
    EXPECT_EQ(bool(IndicateManager::Instance()->ShownIndicate()), helped);
    Input::Release();
    Wait(1);
    // Clears what the first pass showed, which would otherwise spoil the second pass's check.
    IndicateManager::Instance()->HideIndicate(/*force=*/true);
    aids.Child("End")->Get<GuideEventBase>()->Fire();
  }

  // The spawn point must have arrived on the client before the behaviour can name it by its path.
  // The weapon itself is then looked for on the server.
  MatchOnServer().Spawn(1500, {-8, 0, -8});
  ASSERT_TRUE(Soon([] { return World::FindComponent<WeaponSpawnObject>() != nullptr; }));
  Does(R"("SpawnWeaponBehaviour": {"myEvent": ".", "myWeapon": 314, "mySpawnPath": "WeaponSpawn1500"})");
  EXPECT_TRUE(Soon(
      [&] { return std::ranges::count(MatchOnServer().All<sim::WeaponBody>(), 314, &sim::WeaponBody::ClassId) > 0; }));
}

// Both hints have the same name under the same button, and the second is attached without a pause
// after the first is told to go. The removal must not take the new one with it.
TEST_F(GuideScript, AButtonGetsItsNextHintWhileTheLastOneFades) {
  auto hint = [&](const std::string& text) {
    Does(R"("AttachBtnMessageBehaviour": {"myEvent": ".", "myPath": "Attack",
            "myPrefab": "@Bundles/Prefabs/UI/Battle/ButtonHint", "myMsg": ")" +
         text + "\"}");
  };
  hint("guide_attack");
  Does(R"("DestroyBtnMessageBehaviour": {"myEvent": ".", "myPath": "Attack/ButtonHint"})");
  hint("guide_throw");
  Wait(1);
  ASSERT_TRUE(FindVisible("ButtonHint"));
  EXPECT_EQ(TextOf("ButtonHint/Text"), LanguageManager::GetText("guide_throw"));
}

}  // namespace
