// The sample skills, weapons and statuses show their effects in a match of the local server.

#include "battle/control/drag_skill_button.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/weapon.h"
#include "battle/objects/weapon_kinds.h"
#include "battle/triggers/base_trigger.h"
#include "battle/triggers/trigger_manager.h"
#include "battle_ui/hud/game_ui_root.h"
#include "battle_ui/hud/hp_bars.h"
#include "battle_ui/hud/skill_panel.h"
#include "engine/animator.h"
#include "engine/audio.h"
#include "engine/renderer.h"
#include "engine/template.h"
#include "engine/trails.h"
#include "game_server/ids.h"
#include "presentation/bgm.h"
#include "server/game/fighter.h"
#include "server/game/weapon_body.h"
#include "support/client_match.h"

namespace {

// ---- skills
constexpr int32_t kRoll = 10010;
constexpr int32_t kHammerBlow = 31101;
constexpr int32_t kBubbleShot = 31201;
constexpr int32_t kCut = 34501;
constexpr int32_t kStarShot = 31501;

// A test acts on the server's two fighters, `me` and `foe`, and then looks at what the client
// shows and plays for it. `noticed` gathers both kinds of evidence: sounds arrive through the
// listener of SetUp whenever they are played, objects are added by Expect frame by frame.
struct Fight : ClientMatchTest {
  sim::Fighter *me = nullptr, *foe = nullptr;
  std::set<std::string> noticed;  // the objects of effects, and sounds

  // The pointers come from the server's match, so they are of use only while the match that
  // EnterMatch has begun goes on.
  void SetUp() override {
    ASSERT_TRUE(EnterMatch());
    auto& match = *server.Get<GameService>().MatchOf(Me().Id);
    me = match.SeatOf(Me().Id)->fighter;
    for (auto* fighter : match.fighters) {
      // Robots would move and strike on their own and add effects that no test has asked for.
      fighter->SetRobotControl(false);
      if (fighter->IsFoeOf(*me)) foe = fighter;
    }
    // The lambda keeps `this`, which is also the key that TearDown takes the listener away by.
    // Without that the next sound would write into a fixture that is gone.
    Audio::OnPlay.Add(this, [this](const AudioClip& clip) {
      if (clip.name == "farewell") noticed.insert("ohno");  // Now and then a hero has last words in place of a cry.
      // Digits and underscores are cut from the end only: "hit_2" becomes "hit", while "hit_heavy"
      // ends with a letter and stays whole. A name made of nothing else becomes empty, since npos
      // + 1 is 0.
      noticed.insert(
          clip.name.substr(0, clip.name.find_last_not_of("_0123456789") + 1));  // "hit_2" is a kind of "hit".
    });
    Wait(5);
  }
  void TearDown() override { Audio::OnPlay.RemoveAll(this); }

  // The text is a list of members without outer braces, put behind "TriggerInfo" and a comma, so
  // it must not be empty. The caller owns the template and keeps it while its run is in use.
  static std::unique_ptr<Node> Effect(const std::string& triggers) {
    return ReadTemplate(Json::Parse(R"({"TriggerInfo": {}, )" + triggers + "}"), "test");
  }
  // The pieces are the children of the running effects' nodes; those nodes themselves are not in
  // the list.
  static std::vector<Node*> Shown() {
    std::vector<Node*> objects;
    for (auto* effect : TriggerManager::Instance()->node->GetAll<TriggerInfo>())
      objects.insert(objects.end(), effect->node->Children().begin(), effect->node->Children().end());
    return objects;
  }

  // He stands so far to the right of the player's hero, who faces him, while `deed` is done.
  void Expect(float distance, const std::function<void()>& deed, const std::vector<std::string>& wanted) {
    // Death and return give each deed a foe in fresh condition at a known place, whatever the deed
    // before has done to him.
    foe->Hurt(1'000'000);
    Wait(1);
    foe->Relive({me->Pos() + Vector3{distance, 0, 0}});
    // As long as he is invincible after his return a blow might show nothing. An ASSERT that fails
    // here leaves this function but not the test that called it.
    ASSERT_TRUE(WaitUntil([&] { return !foe->Doing(MyActionType::Invincible); }));
    Wait(1);
    // Cleared after the return, so that its own sounds do not count for the deed.
    noticed.clear();
    deed();
    // Objects are looked up in each frame because some are gone again before the last one. What
    // appears and vanishes during a Wait inside the deed is missed here, while sounds of that time
    // are still noted by the listener.
    for (int frame = 0; frame < 60; ++frame) {
      Step();
      for (auto* object : Shown()) noticed.insert(object->name);
      // The trail hangs below the hero and not below an effect, so Shown does not find it. It is
      // looked for on the player's own hero alone.
      if (auto trail = Hero()->node->GetBelow<WeaponTrail>(); trail && trail->IsRunning()) noticed.insert("Trail");
      // Six pictures are taken, at frames 3, 7, 11, 15, 19 and 23, and named after the first
      // wanted name, which should therefore differ between calls.
      if (frame % 4 == 3 && frame < 24) SavePicture(fmt::format("fight_{}_{:02}", wanted[0], frame));
    }
    // More may be noticed than is wanted; only what is lacking fails.
    for (auto& name : wanted) EXPECT_TRUE(noticed.contains(name)) << name << " beside " << wanted[0];
  }
  // The turn by 90 degrees points along +x, where Expect has put the foe. The weapon is read at
  // the moment of the call, so gear has to be received before.
  void Use(int32_t skill) {
    me->StartCast(sim::SkillOf(skill), {Quaternion::Euler(0, 90, 0), true, foe->Pos()}, me->weapon);
  }
};

// Gear stays with the hero from one Expect to the next, so the order of these calls matters: the
// later ones drop what an earlier one has given.
TEST_F(Fight, SkillsAndWeaponsAreSeenAndHeard) {
  EXPECT_EQ(BgmManager::Instance()->node->Get<AudioSource>()->clip->name, "match");
  Expect(1, [&] { Use(kPunch); }, {"Punch", "swing", "Sparks", "Hit", "hit"});
  Expect(1.3f, [&] { Use(kWhirl); }, {"Whirl", "whirl", "Anger", "Hit", "roar"});
  Expect(1.3f,
         [&] {
           me->ReceiveGear(kHammer);
           Use(kHammerBlow);
         },
         {"Pound", "Trail", "HeavyHit", "hit_heavy"});
  Expect(1.3f,
         [&] {
           // The hammer of the step before is still his, and the cut is to be made with the sword.
           me->DropAll();
           me->ReceiveGear(kShortSword);
           Wait(0.5);
           Use(kCut);
         },
         {"Swing", "swing", "Trail"});
  Expect(4,
         [&] {
           me->DropAll();
           me->ReceiveGear(kBubbleGun);
           Use(kBubbleShot);
         },
         {"Muzzle", "shot", "Bubble", "BulletHit"});
  Expect(4, [&] { Use(kDelivery); }, {"Parcel", "Dash", "Explosion", "explosion"});
  Expect(4,
         [&] {
           me->DropAll();
           me->ReceiveGear(kStarWand);
           Use(kStarShot);
         },
         {"Star", "star", "Target", "Hit"});
  Expect(3, [&] { Use(kRoll); }, {"Dust"});
}

TEST_F(Fight, StatusesShowWhileTheyLastAndSoDoDeathAndReturn) {
  for (auto [status, look] :
       {std::pair{kStun, "Stun"}, {kSlow, "Slow"}, {kPoison, "Burning"}, {kGuard, "Shield"}, {kHaste, "Fast"}}) {
    // The status is copied into the lambda by name, because older compilers do not let a lambda
    // capture a structured binding.
    Expect(2, [&, status = status] { foe->ApplyAction(status, *me, me->Pos()); }, {look});
    // Expect has already watched for 60 frames. After four more seconds the status has run out,
    // and no object of its look may be left.
    Wait(4);
    for (auto* object : Shown()) EXPECT_NE(object->name, look);
  }
  Expect(2, [&] { foe->Hurt(1'000'000); }, {"Death", "die"});
  EXPECT_TRUE(noticed.contains("ohno") || noticed.contains("farewell")) << "one time in five he says more";
  // Expect revives him too, but forgets what it noticed then. Death and return are therefore done
  // once more inside the deed.
  Expect(2,
         [&] {
           foe->Hurt(1'000'000);
           Wait(1);
           foe->Relive({me->Pos() + Vector3{2, 0, 0}});
         },
         {"Appear", "relive"});
}

// Covers effects that concern someone other than their maker, or an object he holds, such as a
// weapon lent for a time.
TEST_F(Fight, EffectsReachWhomTheyConcern) {
  constexpr int32_t kTie = 199;              // id of an action
  constexpr int32_t kWandOnLoan = 188;       // id of an action
  constexpr int32_t kCrabsFireball = 10906;  // id of a skill
  constexpr int32_t kHelper = 12004;         // id of a skill
  Expect(3, [&] { me->ApplyAction(kTie, *foe, me->Pos()); }, {"Beam"});
  Expect(1.3f, [&] { Use(kCrabsFireball); }, {"Rock"});
  Expect(3, [&] { Use(kHelper); }, {"OurRing"});
  // The ring has to outlast the frames that Expect has watched and this second as well.
  Wait(1);
  auto isRing = [](Node* object) { return object->name == "OurRing"; };
  EXPECT_TRUE(std::ranges::any_of(Shown(), isRing)) << "as long as he steers it";

  me->ReceiveGear(kHammer);
  Wait(0.5);
  // Looked up anew at each call, since the loan changes the weapon in his hand and a kept
  // reference could belong to the former one.
  auto material = [] { return Hero()->myEquipAgent->myWeapon->node->GetBelow<Renderer>()->materials[0]; };
  me->ApplyAction(kWandOnLoan, *me, me->Pos());
  // The weapon is exchanged first and its material checked after that; otherwise the material of
  // the hammer could be the one that is looked at.
  ASSERT_TRUE(WaitUntil([] { return Hero()->myEquipAgent->myWeapon->myClassId() == kStarWand; }, 1));
  EXPECT_TRUE(WaitUntil([&] { return material()->name == "Gold"; }, 0.5));
}

TEST_F(Fight, SmokeHidesARivalWhileItLasts) {
  constexpr int32_t kSmoke = 1045;
  foe->Place(me->Pos() + Vector3{5, 0, 0});
  // The client learns where he stands before the smoke is spawned on the same spot.
  foe->AnnouncePose();
  MatchOnServer().Spawn(kSmoke, foe->Pos());
  auto isSeen = [&] { return GameObjectManager::Find<MyCharacter>(foe->Id())->Visible(); };
  EXPECT_TRUE(WaitUntil([&] { return !isSeen(); }, 1));
  // These effects are started on a hero who is already hidden, so they have to take his state into
  // account at their start and not only when it changes.
  for (auto* effect : {"1110", "Common/Shout", "Piece/Heart"}) {
    auto run = TriggerManager::ExecuteTrigger(Assets::Template("Bundles/Prefabs/Trigger/" + std::string(effect)),
                                              GameObjectManager::Find(foe->Id())->node, /*target=*/{}, /*parentObj=*/{},
                                              TriggerParams::Of({{"stringContent", Text("!")}}));
    Step();
    // Without a run there would be no node to search for renderers.
    ASSERT_TRUE(run) << effect;
    for (auto* renderer : run.GetNode()->GetAll<Renderer>())
      EXPECT_FALSE(renderer->IsEnabled()) << effect << " shows where he is";
  }
  // Nothing here removes the smoke. He must come back into sight by himself within eight seconds.
  EXPECT_TRUE(WaitUntil(isSeen, 8));
}

TEST_F(Fight, NoTrailShowsWhereAnInvisibleRivalRuns) {
  constexpr int32_t kVanish = 10004;  // id of a skill
  foe->Place(me->Pos() + Vector3{5, 0, 0});
  foe->StartCast(sim::SkillOf(kVanish), {Quaternion::Identity()});
  // The match is asked whether he hides, as the client's picture of him is what the test is about.
  ASSERT_TRUE(WaitUntil([&] { return foe->Doing(MyActionType::Hide); }, 1));
  Wait(1.5);
  EXPECT_GT(foe->self.GetProp(PropType::SpeedScale), 10000) << "he is faster meanwhile";
  // An object within 2 units of his place on the server would tell where he is.
  for (auto* object : Shown()) EXPECT_GT(Vector3::Distance(object->Position(), foe->Pos()), 2) << object->name;
}

TEST_F(Fight, WhoThrowsOnTheRunIsSeenToDoSoTooFarAwayToBeHeard) {
  constexpr int kUpperBody = 4;  // a layer of his animator
  // The goal differs from his place in z only, so he keeps at least 9.5 units away from the hero
  // while he runs.
  Vector3 goal = me->Pos() + Vector3{9.5f, 0, 5};
  foe->Place(me->Pos() + Vector3{9.5f, 0, 0});
  foe->ReceiveGear(kHammer);
  Wait(1);
  foe->GoTo(goal);
  // He must be on his way when he throws: the throw is then looked for on the upper body's layer
  // and not on the base layer.
  Wait(0.2);
  // Sounds of the gear and of the first steps do not count.
  noticed.clear();
  foe->ThrowOrPickUp({.rot = Quaternion::Identity(), .exact = true});
  auto& animator = *GameObjectManager::Find(foe->Id())->node->GetBelow<Animator>();
  EXPECT_TRUE(WaitUntil([&] { return animator.CurrentState(kUpperBody).name == "throw"; }, 0.3));
  EXPECT_FALSE(noticed.contains("throw"));
}

TEST_F(Fight, NoEffectThatEndsRaisesTheDead) {
  // Once an effect from someone else is running when he dies, once one of his own skill.
  for (bool stunned : {true, false}) {
    Expect(5,
           [&] {
             if (stunned)
               foe->ApplyAction(kStun, *me, me->Pos());
             else
               foe->StartCast(sim::SkillOf(kWhirl), {Quaternion::Identity()});
             // Long enough for the effect to run, short enough that its end falls after his death.
             Wait(0.4);
             foe->Hurt(1'000'000);
           },
           {"Death"});
    // Expect has let 60 frames pass since the blow, so an effect that resets the animation at its
    // end would show here as another state.
    auto state = GameObjectManager::Find(foe->Id())->node->GetBelow<Animator>()->CurrentState().name;
    EXPECT_TRUE(state.starts_with("die")) << state << (stunned ? " after a stun" : " after a spin");
  }
}

TEST_F(Fight, WhoIsHiddenStaysSoWithAShieldACutOrAnItem) {
  constexpr int32_t kBush = 1800;        // class id
  constexpr int32_t kShieldAll = 10012;  // id of a skill
  constexpr int32_t kLayTrap = 57401;    // id of a skill
  constexpr int32_t kSowGrass = 57601;   // id of a skill
  constexpr int32_t kCutBySword = 200;   // id of an action
  foe->Place(me->Pos() + Vector3{5, 0, 0});
  foe->AnnouncePose();
  MatchOnServer().Spawn(kBush, foe->Pos());
  auto isHidden = [&] { return !GameObjectManager::Find<MyCharacter>(foe->Id())->Visible(); };
  ASSERT_TRUE(WaitUntil(isHidden, 1));

  // An effect may exist beside someone hidden as long as it draws nothing, so only objects with an
  // active renderer are named.
  auto drawn = [] {
    std::set<std::string> names;
    for (auto* object : Shown())
      if (std::ranges::any_of(object->GetAll<Renderer>(), &Renderer::IsActive)) names.insert(object->name);
    return names;
  };
  // Whatever is drawn before the first deed, the bush for instance if it has an effect, is no
  // fault of the deeds.
  auto before = drawn();
  // Both things are checked in each of 30 frames, as a flash of a single frame would be enough to
  // betray him. A failing ASSERT leaves this lambda only, and the next deed still follows.
  auto expectNothing = [&](int32_t deed) {
    for (int frame = 0; frame < 30; ++frame) {
      Step();
      ASSERT_TRUE(isHidden()) << deed;
      ASSERT_EQ(drawn(), before) << deed;
    }
  };
  foe->ApplyAction(kCutBySword, *me, me->Pos());
  expectNothing(kCutBySword);
  for (int32_t skill : {kShieldAll, kLayTrap, kSowGrass}) {
    foe->StartCast(sim::SkillOf(skill), {Quaternion::Identity()});
    expectNothing(skill);
  }
}

TEST_F(Fight, EffectsChangeTheScreenWhileTheyLast) {
  // All the triggers sit in one template, so that one run starts and ends them together.
  auto prefab = ReadTemplate(Json::Parse(R"({"TriggerInfo": {},
      "HideSkillBtnTrigger": {"myHideWeaponBtn": true}, "HideJoystickTrigger": {}, "HideAttachUITrigger": {},
      "AttachUITrigger": {"myUIPrefab": "@Bundles/Prefabs/UI/Battle/Over/Taken"},
      "ShowUITrigger": {"myUIPrefab": "@Bundles/Prefabs/UI/Battle/MiniMap/Exit", "myParent": "JoystickPanel"},
      "CountdownTrigger": {"myIsUI": true, "myDuration": 9, "myPrefab": "@Bundles/Prefabs/UI/Battle/Over/Taken"},
      "SpeekTrigger": {"myContent": "confirm"},
      "AttachMiniMapPointTrigger": {"myPointPrefeb": "@Bundles/Prefabs/UI/Battle/MiniMap/Mark", "RemovePointByEnd": true}})"),
                             "test");

  // The four named things must be visible exactly while the effect lasts, the pad and the button
  // exactly while it does not. "Taken" is counted twice because both AttachUITrigger and
  // CountdownTrigger put one into the slot.
  auto expect = [](bool lasts) {
    for (auto* name : {"Taken", "Exit", "Speech", "Mark"}) EXPECT_EQ(FindVisible(name) != nullptr, lasts) << name;
    EXPECT_EQ(std::ranges::count(GameUIRoot::Instance()->myAttachSlot->Children(), "Taken", &Node::name),
              lasts ? 2 : 0);
    EXPECT_EQ(FindVisible("Pad/Background") == nullptr, lasts);
    EXPECT_EQ(FindVisible(SkillPanel::Instance()->myBtnB->node->name) == nullptr, lasts);
  };

  // Shows that none of the names is visible beforehand, which would make the second check
  // worthless.
  expect(false);
  auto run = TriggerManager::ExecuteTrigger(prefab.get(), Hero()->node);
  Wait(0.5);
  SavePicture("effects_on_screen");
  expect(true);
  run.End();
  Wait(3);
  expect(false);
}

TEST_F(Fight, AShieldHasItsBar) {
  // Counted over the whole user interface, so a bar left over from an earlier shield would be
  // found as well.
  auto bars = [] { return GameUIRoot::Instance()->node->GetAll<AttachActionShieldHpSpriteUI>().size(); };
  me->ApplyAction(kGuard, *me, me->Pos());
  Wait(0.5);
  SavePicture("shield_bar");
  EXPECT_EQ(bars(), 1u);
  // No call takes the guard away: the bar has to go when the guard runs out.
  EXPECT_TRUE(WaitUntil([&] { return bars() == 0; }));
}

TEST_F(Fight, EnergyAndAShieldsQualityShowAsAShield) {
  me->ReceiveGear(kPotLid);
  Wait(0.5);
  int32_t shown = 0;
  // Keeps the last value that the hero has announced, so a value that is never announced stays 0.
  Hero()->OnLocalShieldUpdated.Add(this, [&](int32_t shield) { shown = shield; });
  // With 0.5 as share an energy of 10000 has to show as 5000. The quality is read from the
  // weapon's entity, which is why the pot lid is received before.
  for (auto [kind, amount] :
       {std::pair{"Energy", 10000}, {"ShieldQuality", me->weapon->entity.To<WeaponShieldEntity>().ShieldQuality}}) {
    auto prefab = Effect(fmt::format(R"("Show{}AsShieldTrigger": {{"myShieldPercent": 0.5}})", kind));
    auto run = TriggerManager::ExecuteTrigger(prefab.get(), Hero()->node);
    Wait(0.2);
    SavePicture(fmt::format("as_shield_{}", kind));
    EXPECT_EQ(shown, amount / 2);
    run.End();
    // The end takes the value back at once; no frame passes between the two lines.
    EXPECT_EQ(shown, 0);
  }
}

// It mends by 60 a second.
TEST_F(Fight, TheBarOfAStruckShieldGrowsBack) {
  me->ReceiveGear(kPotLid);
  Wait(0.5);
  int32_t shown = 0;
  Hero()->OnLocalShieldUpdated.Add(this, [&](int32_t shield) { shown = shield; });
  auto prefab = Effect(R"("ShowShieldQualityAsShieldTrigger": {})");
  TriggerManager::ExecuteTrigger(prefab.get(), Hero()->node);
  auto lid = Hero()->myEquipAgent->myWeapon->node->Get<WeaponShield>();
  // From 100 on, two seconds at 60 make 220. The margin of 6 is what it mends in a tenth of a
  // second.
  lid->SetShieldQuality(100);
  Wait(2);
  EXPECT_NEAR(shown, 220, 6);
  lid->OnBreakShield(/*quality=*/0, /*cd=*/4);
  // At its usual pace it would have mended 60 by now, so the 0 shows that mending waits too.
  Wait(1);
  EXPECT_EQ(shown, 0) << "It stops nothing for four seconds.";
}

TEST_F(Fight, MarksOfTheMiniMapCrossItOrStayUntilTheyAreRemoved) {
  auto crosses = Effect(R"("CrossMapTrigger": {"myObjPrefab": "@Bundles/Models/Other/710", "FlyTime": 2,
    "myMiniMapPointPrefeb": "@Bundles/Prefabs/UI/Battle/MiniMap/Mark"})");
  auto run = TriggerManager::ExecuteTrigger(crosses.get(), Hero()->node);
  Wait(1.8);
  // The place is taken twice, 0.3 seconds apart, as a mark that merely exists would not prove that
  // it moves.
  auto from = CenterOf(*Ptr(FindVisible("Mark")));
  Wait(0.3);
  EXPECT_GT((CenterOf(*Ptr(FindVisible("Mark"))) - from).Length(), 5);
  run.End();
  Step();
  EXPECT_FALSE(FindVisible("Mark"));

  auto marks = Effect(R"("AttachMiniMapPointTrigger": {"myPointPrefeb": "@Bundles/Prefabs/UI/Battle/MiniMap/Mark"})");
  auto removes = Effect(R"("RemoveMiniMapPointTrigger": {})");
  // Without "RemovePointByEnd" the mark outlives the run that made it, and only the second
  // template takes it away.
  TriggerManager::ExecuteTrigger(marks.get(), Hero()->node).End();
  Wait(0.2);
  EXPECT_TRUE(FindVisible("Mark"));
  TriggerManager::ExecuteTrigger(removes.get(), Hero()->node).End();
  Step();
  EXPECT_FALSE(FindVisible("Mark"));
}

}  // namespace
