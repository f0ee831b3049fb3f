// What each hero's skills and each weapon do to a foe who stands still, as the client sees it.

#include "game_server/duel.h"

#include <fmt/format.h>

#include <set>

#include "battle/control/my_control_manager.h"
#include "battle/skills/indicate_info.h"
#include "battle/skills/indicate_manager.h"
#include "battle/skills/skill_indicate.h"
#include "battle/skills/skill_scenario.h"
#include "collection/hero_level_manager.h"
#include "engine/renderer.h"
#include "model/action_path.h"
#include "model/game_entity_manager.h"
#include "net/local_event_manager.h"
#include "server/game/bubble.h"
#include "server/game/cast.h"

namespace {

using enum MyActionType;

// Each row gets fresh fighters, so losses and shown actions never carry over to the next. The
// damage is written as a sum of its blows: 4 * 353 means that all four strikes of the skill must
// land, 1412 in total.
TEST_F(Duel, EachSkillHasItsOwnEffect) {
  struct {
    int32_t hero;
    int32_t slot;
    float gap;
    MyActionType onMe;
    std::optional<MyActionType> onFoe;
    int32_t lost;  // the foe's health
  } skills[] = {{kBran, 0, 1.5f, ForceMovableSkill, Knockback, 4 * 353},
                {kBran, 1, 6, Roll, {}, 0},
                {kMika, 0, 6, SkillMove, Poison, 750 + 3 * 110},
                {kMika, 1, 1, Ride, Knockback, 240},
                {kOtto, 0, 2.5f, CatchCharacter, Catched, 750 + 520},
                {kOtto, 1, 3, Shield, {}, 0},
                {kSuri, 0, 2, Hide, Stun, 900},
                {kSuri, 1, 4, MovableSkill, CoveredByBubble, 300}};
  for (auto& skill : skills) {
    auto name = fmt::format("skill_{}_{}", skill.hero, skill.slot);
    SCOPED_TRACE(name);
    LineUp(skill.hero, skill.gap);
    ASSERT_EQ(me->UseSkill(skill.slot, {.rot = aim.rot, .exact = true, .target = foe->Pos()}), 0);
    // A result of 0 means that the skill has begun. Asking again in the same frame must be
    // refused, although LineUp filled his anger.
    EXPECT_NE(me->UseSkill(skill.slot, aim), 0);
    Watch(0.7);
    SavePicture(name);
    // This second Watch adds to the same two sets, so an action counts whether it showed before or
    // after the picture. The five seconds also leave time for damage that comes bit by bit, such
    // as the poison's 3 * 110.
    Watch(5);
    EXPECT_TRUE(onMe.contains(skill.onMe));
    // An empty onFoe only means that nothing is asked of the foe's actions. It doesn't demand that
    // he shows none.
    EXPECT_TRUE(!skill.onFoe || onFoe.contains(*skill.onFoe));
    EXPECT_EQ(Lost(*foe), skill.lost);
    ExpectInPlace(*me);
    ExpectInPlace(*foe);
  }
}

TEST_F(Duel, WhatThePlayerHasEarnedMakesHisHeroStronger) {
  constexpr int32_t kMikasSkin = 2010;
  constexpr int32_t kScooter = 10011;  // her other skill
  constexpr int32_t kMikasBlueprint = 5204;
  constexpr int32_t kBlueprintForAll = 5200;
  // Spawns the hero anew on each call, because what the player has earned since then has to show
  // in a fresh fighter. It returns the health the client shows, the amounts of two blows and the
  // cooldown scale, after checking that both ends hold the same properties.
  auto strength = [&](int32_t hero) {
    LineUp(hero, 6);
    auto& shown = Shown(*me);
    EXPECT_EQ(shown.PropDict, me->self.PropDict);
    auto value = [&](int32_t skill) {
      return sim::Blow{*me, sim::SkillOf(skill), skill == kDelivery}.DamageOrCure({});
    };
    return std::tuple(shown.Hp(), value(kPunch), value(kDelivery), shown.GetProp(PropType::CdScale));
  };
  EXPECT_EQ(strength(kMika), std::tuple(2700, 260, 750, 10000));
  auto& player = MeOnServer();
  player.SetHeroExp(kMika, HeroLevelManager::GetLevelExp(kMika, 11));
  // At level 11 both blows are a tenth stronger, 260 to 286 and 750 to 825, while health grows by
  // 400. The cooldown scale stays as it was.
  EXPECT_EQ(strength(kMika), std::tuple(3100, 286, 825, 10000));
  player.SetSkillLevel(kDelivery, 3);
  player.SetSkillLevel(kScooter, 2);
  player.AddCompleteDrawing(kMikasBlueprint);
  player.AddCompleteDrawing(kBlueprintForAll);
  // The skin is spawned instead of Mika herself, yet the punch still does 286, so her level counts
  // for it too. The skill levels and blueprints don't touch the punch, but the delivery rises from
  // 825 to 900 and the cooldown scale falls by 500.
  EXPECT_EQ(strength(kMikasSkin), std::tuple(3250, 286, 900, 9500));
  Mine().seats[0].player->ExperienceCardId = 1;
  EXPECT_EQ(std::get<0>(strength(kSuri)), 2800 + 1160);
}

TEST_F(Duel, TheStickSteersTheWandsStarsWithinTheirRing) {
  LineUp(kBran, 4, kStarWand);
  // LineUp put him at z = 3, straight ahead. Moved 4 m aside, he can only be hurt if the stars are
  // really steered, which the check of his health relies on. The pose must be announced after
  // Place so that the client has him there too.
  foe->Place({-14, 0, -1});
  foe->AnnouncePose();
  PressKey(KeyCode::K);
  ASSERT_TRUE(WaitUntil([&] { return !Mine().All<sim::Cast>().empty(); }, 1));
  auto& cast = *Mine().All<sim::Cast>()[0];
  auto shown = [&] { return MainGame().GetEntity(cast.Id()).To<SkillEntity>().TargetPos; };
  // A copy, since the target itself moves from here on. It is the middle of the ring that the
  // later distances are measured from.
  Vector3 first = cast.self.TargetPos;
  Steer({0, 0, -1});
  Wait(0.6);
  SavePicture("wand");
  EXPECT_LT(shown().z, first.z - 2);
  Wait(0.7);
  EXPECT_NEAR(Vector3::Distance(shown(), first), 5, 0.05f);
  EXPECT_LT(Vector3::Distance(shown(), cast.self.TargetPos), 0.2f);
  // Goes past the client and its stick straight to the server. The hero's id merely serves as a
  // far x coordinate, and the server itself has to pull the target back to 5 m from the middle.
  cast.Steer({kBran, 0, 0});
  EXPECT_NEAR(Vector3::Distance(cast.self.TargetPos, first), 5, 0.01f) << "whatever a client asks for";
  Steer({});
  Wait(2);
  EXPECT_GT(Lost(*foe), 0);

  foe->ReceiveGear(kStarWand);
  // Started on the server for a foe whom no stick steers. The target must wander by more than a
  // metre all the same, and the client must follow it to within 0.3 m.
  auto& theirs = foe->StartCast(foe->AttackSkill(), {aim.rot, true}, foe->weapon);
  first = theirs.self.TargetPos;
  Wait(1);
  SavePicture("wand_of_another");
  EXPECT_GT(Vector3::Distance(theirs.self.TargetPos, first), 1);
  EXPECT_LT(Vector3::Distance(MainGame().GetEntity(theirs.Id()).To<SkillEntity>().TargetPos, theirs.self.TargetPos),
            0.3f);
}

// The lucky potion may give a hero another skill for a while: a thundercloud that follows the finger on its button.
TEST_F(Duel, ASkillThatIsAimedWhileItRunsFollowsItsButton) {
  constexpr int32_t kOtherSkill = 189;  // the status that gives it
  constexpr int32_t kThundercloud = 10014;
  constexpr float kReach = 6 - 0.02f;
  LineUp(kBran, 4);
  // Six metres to the side, where the cloud ends up when the finger is dragged down. The later
  // check of his health depends on this place.
  foe->Place(me->Pos() - Vector3{0, 0, 6});
  foe->AnnouncePose();
  me->ApplyAction(kOtherSkill, *me, me->Pos());
  int releases = 0;
  LocalEventManager::Instance()->OnSkillAimUp.Add(this, [&](SkillScenario*, bool) { ++releases; });
  Wait(0.2);

  auto icon = [] { return FindVisible("NormalSkillBtn/Image")->Get<Picture>()->sprite; };
  EXPECT_EQ(icon(), ResourceManager::LoadSprite("skill/10014"));
  EXPECT_TRUE(FindVisible("NormalBtnParent/OtherSkill")) << "the mark moves with the player's buttons";
  Vector2 button = CenterOf(*FindVisible("NormalSkillBtn"));
  Input::Press(button);
  Wait(0.4);
  ASSERT_EQ(Mine().All<sim::Cast>().size(), 1u) << "it begins with the press";
  auto& cast = *Mine().All<sim::Cast>()[0];
  EXPECT_EQ(cast.ClassId(), kThundercloud);
  EXPECT_LT(sim::Distance(cast.self.TargetPos, me->Pos()), 0.1f) << "and above his own head";
  // The hero stands at z = 3, so dragging up must bring the cloud to 3 + 5.98 = 8.98 and dragging
  // down to 3 - 5.98 = -2.98. Down comes last because the foe stands at z = -3 and should be under
  // the cloud when the finger is let go.
  for (float side : {1.f, -1.f}) {
    Input::Move(button + Vector2{0, 300 * side});
    Wait(0.3);
    EXPECT_NEAR(cast.self.TargetPos.z, me->Pos().z + kReach * side, 0.05f) << "it follows one move of the finger";
    EXPECT_EQ(MainGame().GetEntity(cast.Id()).To<SkillEntity>().TargetPos.z, cast.self.TargetPos.z);
  }
  SavePicture("thundercloud");
  Vector3 place = me->Pos();
  Vector3 target = cast.self.TargetPos;
  // Moves him on the server without announcing it. The old target is now more than 15 m away, far
  // beyond the reach, and must still be accepted. He is put back afterwards so that the rest of
  // the test goes on as before.
  me->Place(place + Vector3{15, 0, 0});
  cast.Steer(target);
  EXPECT_LT(sim::Distance(cast.self.TargetPos, target), 0.01f) << "his client doesn't know yet where a portal took him";
  me->Place(place);
  Input::Release();
  Wait(2.5);
  EXPECT_EQ(releases, 1);
  EXPECT_GT(Lost(*foe), 0);
  EXPECT_TRUE(Mine().All<sim::Cast>().empty()) << "letting go doesn't begin another";
  // By now more than ten seconds have passed since the status was applied, so it has run out and
  // the button must show his own skill.
  Wait(7);
  EXPECT_EQ(icon(), ResourceManager::LoadSprite("skill/10010")) << "his own again";
}

TEST_F(Duel, RageStrikesHarderAndWearsOff) {
  constexpr int32_t kRage = 186;
  LineUp(kMika, 4);
  me->ApplyAction(kRage, *me, me->Pos());
  auto attack = [&] { return me->self.GetProp(PropType::AttackScale); };
  // Only a moment, because the bonus shrinks all the time: from 5000 to 2500 within five seconds
  // is about 500 a second, or 25 in this wait. The tolerances of 60 and 120 leave room for that.
  Wait(0.05);
  EXPECT_NEAR(attack(), 10000 + 4000 * 1.25, 60) << "the fifth level's 4000, times the rage's own 1.25";
  Wait(5);
  EXPECT_NEAR(attack(), 10000 + 2000 * 1.25, 120);
  Wait(5.2);
  EXPECT_EQ(attack(), 10000);
}

// The finger stays down over the whole course: nothing is cast at 5.8 s, one cast runs at 6.25 s,
// and the mark is gone 0.6 s later. Only then is the finger lifted, which must not cast a second
// time.
TEST_F(Duel, AnAimThatLastsTooLongIsCastByItselfAndItsMarkStaysUntilThen) {
  LineUp(kMika, 6);
  // Searches the world on every call instead of keeping the node, since the mark may come and go
  // between two calls.
  auto mark = [] { return World::FindActive("Circle/Middle") != nullptr; };
  auto casts = [&] { return Mine().All<sim::Cast>().size(); };
  Input::Press(CenterOf(*FindVisible("CharacterSkillBtn")));
  Wait(5.8);
  EXPECT_EQ(casts(), 0u);
  EXPECT_TRUE(mark());
  SavePicture("long_aim");
  Wait(0.45);
  ASSERT_EQ(casts(), 1u) << "after six seconds";
  EXPECT_EQ(Mine().All<sim::Cast>()[0]->ClassId(), kDelivery);
  EXPECT_TRUE(mark()) << "until the parcel lands";
  SavePicture("long_aim_cast");
  Wait(0.6);
  EXPECT_FALSE(mark());
  Input::Release();
  Wait(2);
  EXPECT_EQ(casts(), 0u);
}

TEST_F(Duel, APatrolHurtsAndIsBeatenAndASweeperRacesWhenItIsStruck) {
  LineUp(kBran, 9);
  // Measuring takes time itself: the match runs on for the given seconds. The calls therefore
  // belong to the timeline of the test and can't be reordered or repeated freely.
  auto ahead = [&](sim::Body& rover, float seconds) {  // how far it gets, the same on the client
    Vector3 from = rover.Pos();
    Wait(seconds);
    EXPECT_LT(Vector3::Distance(GameObjectManager::Find(rover.Id())->node->Position(), rover.Pos()), 0.6f);
    return Vector3::Distance(from, rover.Pos());
  };
  // Hands the blow to the rover directly, so neither the hero's distance nor his own cooldown
  // matters.
  auto strike = [&](sim::Body& rover, int32_t skill) {
    rover.TakeBlow({.source = *me, .skill = sim::SkillOf(skill), .from = me->Pos()});
  };
  auto& patrol = Mine().Spawn(kPatrol, {});
  me->Place({4, 0, 0});
  me->AnnouncePose();
  Watch(4);
  SavePicture("patrol");
  EXPECT_EQ(Lost(*me), 200);
  EXPECT_TRUE(onMe.contains(Knockback));
  float usual = ahead(patrol, 0.5f);
  for (int i = 0; i < 3; ++i) strike(patrol, kWhirl);
  // Exactly 0, for three blows stop it completely. The stop lasts about five seconds: it still
  // stands after 4.9 s, and 0.2 s later it goes more than twice as fast as before.
  EXPECT_EQ(ahead(patrol, 4.9f), 0);
  Wait(0.2);
  EXPECT_GT(ahead(patrol, 0.5f), 2 * usual);
  Mine().Remove(patrol);

  auto& sweeper = Mine().Spawn(kSweeper, {});
  Step();
  usual = ahead(sweeper, 0.5f);
  strike(sweeper, kPunch);
  EXPECT_GT(ahead(sweeper, 0.5f), 3 * usual);
  // Together with the half second just measured this makes 4.5 s since the punch, after which the
  // sweeper must be back at its usual pace.
  Wait(4);
  EXPECT_NEAR(ahead(sweeper, 0.5f), usual, 0.1f);
}

TEST_F(Duel, NothingLosesMoreHealthThanItHas) {
  constexpr int32_t kCrate = 1900;
  constexpr int kMoreThanEnough = 20;
  LineUp(kBran, 9);
  int32_t shown = 0;
  // Adds up what the client shows as damage. Twenty blows are more than enough to destroy each
  // thing, so the sum equals its health only if the last blow shows no more than was left and
  // later ones show nothing.
  MainGame().OnDamage.Add(this, [&](SceneObject*, SceneObject*, int32_t damage) { shown += damage; });
  for (auto [thing, health] : {std::pair(kCrate, 500), std::pair(kPatrol, 900), std::pair(kSweeper, 4000)}) {
    shown = 0;
    auto& body = Mine().Spawn(thing, {});
    Step();
    for (int i = 0; i < kMoreThanEnough; ++i)
      body.TakeBlow({.source = *me, .skill = sim::SkillOf(kWhirl), .from = me->Pos()});
    Wait(0.2);
    EXPECT_EQ(shown, health) << thing;
    Mine().Remove(body);
  }
  // The callback refers to a local variable of this test, so it must be gone before the test
  // returns.
  MainGame().OnDamage.RemoveAll(this);
}

TEST_F(Duel, ARobotDoesntStrikeWhatItOnlyHasToTouch) {
  constexpr int32_t kSkates = 9002;
  LineUp(kBran, 20);  // out of the robot's sight
  Mine().Spawn(kSkates, foe->Pos());
  // LineUp gave the robot an empty script that keeps him still. Without a script he acts by
  // himself again, which is what this test watches.
  foe->robot->script = nullptr;
  for (int i = 0; i < 15; ++i) {  // For this half of a second nobody can take them yet.
    Step();
    EXPECT_TRUE(Mine().All<sim::Cast>().empty());
  }
}

TEST_F(Duel, EachWeaponHasItsOwnReach) {
  struct {
    int32_t weapon;  // 0 for empty hands
    float gap;
    double held;  // how many seconds the attack button is held
    bool hurts;
  } strikes[] = {{0, 1.2f, 0, true},
                 {0, 2, 0, true},  // The swing ends at his body.
                 {0, 2.3f, 0, false},
                 {kHammer, 2.3f, 0, true},
                 {kPotLid, 1.2f, 0, true},
                 {kBubbleGun, 8, 0.5, true},
                 {kRocketGlove, 4, 0.1, true},
                 {kRocketGlove, 8, 0.1, false},
                 {kRocketGlove, 7.5f, 0.7, true},  // By then its mark is 8 m long.
                 {kRocketGlove, 8, 1, true}};
  for (auto& strike : strikes) {
    auto name = fmt::format("weapon_{}_{}_{}", strike.weapon, strike.gap, strike.held);
    SCOPED_TRACE(name);
    LineUp(kBran, strike.gap, strike.weapon);
    me->PressAttack(aim);
    // With 0 seconds Watch takes no step at all, so press and release fall into the same frame: a
    // mere tap. Longer times let the glove's reach grow, which is why 8 m is missed after 0.1 s
    // but hit after a full second.
    Watch(strike.held);
    me->ReleaseAttack(aim, /*canceled=*/false);
    Watch(0.3);
    SavePicture(name);
    Watch(2);
    EXPECT_EQ(Lost(*foe) > 0, strike.hurts);
    ExpectInPlace(*foe);
  }
}

// How far ahead a skill strikes, if it does so around the hero or by an arrow; else 0.
float ReachOf(int32_t skill) {
  // The first arrow or hit in the list decides, and other steps are passed over. A hit reaches
  // from the hero to the far edge of its shape: a circle whose centre is 1 m ahead and whose
  // radius is 0.5 m reaches 1.5 m. Any shape that isn't a circle is taken for a rectangle.
  for (auto& step : sim::SkillOf(skill).TriggerList) {
    if (auto arrow = step.As<StInfoShootArrow>()) {
      return static_cast<float>(arrow->MaxDist);
    } else if (auto hit = step.As<HitInfoDefault>()) {
      if (auto circle = hit->PhyInfo.As<PhyCircleInfo>()) return circle->Center.y + circle->Radius;
      return hit->PhyInfo.To<PhyRectInfo>().Center.y + hit->PhyInfo.To<PhyRectInfo>().Hy;
    }
  }
  return 0;
}

// How far to the east of `from` the bodies on and below the node are drawn.
float DrawnReach(const Node& node, Vector3 from) {
  // Starting from 0 means that whatever lies behind `from` is ignored, and a node without a mesh
  // adds nothing.
  float farthest = 0;
  auto* part = node.Get<ModelPart>().get();
  if (part && part->mesh) {
    // The part has its own offset, turn and size within its node, so both transforms are needed to
    // find where a vertex is really drawn.
    Matrix4 toWorld = Matrix4::Transform(node.Position(), node.Rotation(), node.Scale()) *
                      Matrix4::Transform(part->offset, Quaternion::Euler(part->turn), part->size);
    for (auto& vertex : part->mesh->vertices)
      farthest = std::max(farthest, toWorld.TransformPoint(vertex.position).x - from.x);
  }
  // Parts that are switched off aren't drawn and mustn't lengthen the reach, for instance a weapon
  // that is hidden.
  for (auto* child : node.Children())
    if (child->IsActiveSelf()) farthest = std::max(farthest, DrawnReach(*child, from));
  return farthest;
}

TEST_F(Duel, NoBlowTouchesWhomItDoesntStrike) {
  constexpr int32_t kSyringe = 343;
  constexpr float kDrawnBeyondBody = 0.1f;  // A hero is drawn about so much wider than the body that can be hit.
  for (int32_t hero : {kBran, kOtto}) {
    for (int32_t weapon : {0, kHammer, kPotLid, kSyringe, kShortSword, kButterflyNet}) {
      SCOPED_TRACE(fmt::format("hero {}, weapon {}", hero, weapon));
      LineUp(hero, 8, weapon);
      auto& skill = me->AttackSkill();
      // ReachOf gives the length from the skill's data. The scale for this hero and weapon must be
      // applied to compare it with what is drawn.
      float strikes = ReachOf(skill.ClassId) * sim::SkillScale(*me, skill, me->weapon);
      auto& shown = *GameObjectManager::Find(me->Id())->node;
      // Taken before the blow, as the reach counts from where he stood when he struck, even if the
      // blow moves him.
      Vector3 start = shown.Position();
      me->ReleaseAttack(aim, /*canceled=*/false);
      float touches = 0;
      for (double time = 0; time < 0.5; time += kFrameMs / 1000.0) {
        Step();
        touches = std::max(touches, DrawnReach(shown, start));  // The hammer carries him on after its blow.
      }
      // The two limits form a narrow band. For a blow that strikes 2 m ahead, the drawn arm or
      // weapon must get beyond 1.5 m but not beyond 1.9 m.
      EXPECT_LE(touches, strikes - kDrawnBeyondBody);
      EXPECT_GT(touches, strikes - 0.5f) << "nor does it strike whom it is far from touching";
      Wait(1);
    }
  }
}

TEST_F(Duel, APunchOnTheRunStrikesAsLongAsTheFistIsOut) {
  // Too far for a standing punch, which already misses at 2.3 m. He has to run into reach while
  // the punch lasts, so a hit that was tested only at its first moment would fail here.
  LineUp(kBran, 3.6f);
  Steer({1, 0, 0});
  Wait(0.13);
  me->ReleaseAttack(aim, /*canceled=*/false);
  Wait(0.4);
  Steer({});
  EXPECT_GT(Lost(*foe), 0);
}

TEST_F(Duel, TheMarkOnTheGroundIsAsLongAsTheBlow) {
  // Tells whether the skill has a mark, so that the caller can count those that were compared. A
  // skill without one passes silently.
  auto expect = [](int32_t skill, float reach) {
    auto mark = IndicateInfoManager::GetIndicateInfo(sim::SkillOf(skill).IndicateId);
    if (mark) EXPECT_NEAR(mark->Size.y, reach, 0.25f) << skill;
    return bool(mark);
  };
  int marks = expect(kPunch, ReachOf(kPunch));
  for (int32_t id : GameEntityManager::WeaponIdList) {
    auto& weapon = *GameEntityManager::GetInfo<WeaponInfo>(id);
    if (weapon.SkillId <= 0) continue;
    // A reach of 0 stands for skills that ReachOf can't measure, and these are left out.
    if (float reach = ReachOf(weapon.SkillId); reach > 0) marks += expect(weapon.SkillId, reach);
  }
  // Keeps the test from passing without having compared anything, if marks or reaches were no
  // longer found.
  EXPECT_GE(marks, 6);
  auto& flight = GameEntityManager::GetInfo<WeaponInfo>(kHammer)->ThrowInfo;
  // A thrown hammer strikes where it comes to rest, so its mark must cover the flight, the braking
  // and the reach of the blow at the end.
  EXPECT_TRUE(expect(flight.SkillId, flight.Dist + flight.BrakingDist + ReachOf(flight.SkillId)));
}

TEST_F(Duel, AShieldGuardsTheFrontAndComesBackWhenItIsThrown) {
  LineUp(kBran, 1.2f, kPotLid);
  auto punch = [&] {
    foe->ReleaseAttack({.rot = RotationTo(foe->Pos(), me->Pos()), .exact = true}, /*canceled=*/false);
    Watch(1);
  };
  punch();
  EXPECT_EQ(Lost(*me), 0);
  // Turns his back to the foe. The same punch that cost nothing from the front must now hurt,
  // although he still has the lid.
  me->Face(Quaternion::Euler(0, -90, 0));
  punch();
  EXPECT_GT(Lost(*me), 0);

  for (int32_t weapon : {kPotLid, kHammer}) {
    LineUp(kBran, 4, weapon);
    ASSERT_EQ(me->ThrowOrPickUp(aim), 0);
    Watch(2);
    EXPECT_GT(Lost(*foe), 0);
    // Both throws hurt, but only the lid is in his hand again after two seconds. The hammer stays
    // gone.
    EXPECT_EQ(Shown(*me).Weapon > 0, weapon == kPotLid);
  }
}

TEST_F(Duel, ABubbleBurstsAtTheLidThatStopsIt) {
  LineUp(kBran, 3, kBubbleGun);
  foe->ReceiveGear(kPotLid);
  me->PressAttack(aim);
  Step();
  me->ReleaseAttack(aim, /*canceled=*/false);
  ASSERT_TRUE(WaitUntil([&] { return !Mine().All<sim::Cast>().empty(); }, 0.5));
  // Keeps the id and not the object, and looks it up on each call, because the shot may be gone
  // from the client by then. A missing shot counts as no bubble.
  auto bubble = [id = Mine().All<sim::Cast>()[0]->Id()] {
    auto* shot = GameObjectManager::Find<SkillScenario>(id).get();
    return shot && shot->GetNamedTrigger("bullet");
  };
  EXPECT_TRUE(WaitUntil(bubble, 0.1));
  auto& lid = foe->weapon->entity.To<WeaponShieldEntity>();
  ASSERT_TRUE(WaitUntil([&] { return lid.RelativeLastDamageTime > 0; }, 0.5));
  // One more frame after the server has noted the hit on the lid, so that the client can take the
  // bubble away.
  Step();
  SavePicture("bubble_at_lid");
  EXPECT_FALSE(bubble());
  EXPECT_EQ(Lost(*foe), 0);
}

TEST_F(Duel, EmptyHandsCarryAFoeAndThrowHim) {
  LineUp(kBran, 1);
  ASSERT_EQ(me->ThrowOrPickUp(aim), 0);
  Watch(0.6);
  SavePicture("caught");
  EXPECT_TRUE(onFoe.contains(Catched));
  // The same call as before: with empty hands it grips the foe, and while he is held it throws
  // him.
  ASSERT_EQ(me->ThrowOrPickUp(aim), 0);
  Watch(2);
  EXPECT_GT(Lost(*foe), 0);
  EXPECT_GT(foe->Pos().x - me->Pos().x, 4);
  ExpectInPlace(*foe);
  Vector3 seenAhead = GameObjectManager::Find(foe->Id())->node->Forward();
  EXPECT_GT(Vector3::Dot(seenAhead, sim::Ahead(foe->Rot())), 0.99f) << "he looks the same way at both ends";
}

TEST_F(Duel, AGreatSkillEndsAGripAndARide) {
  constexpr int32_t kBlow = 353;
  LineUp(kBran, 1);
  ASSERT_EQ(me->ThrowOrPickUp(aim), 0);
  Watch(0.3);
  ASSERT_TRUE(me->Doing(CatchCharacter));
  ASSERT_EQ(me->UseSkill(0, {.rot = aim.rot, .exact = true, .target = foe->Pos()}), 0);
  // Checked without a step in between: the grip must end within UseSkill itself, or it would get
  // in the way of the four blows that follow.
  EXPECT_FALSE(me->Doing(CatchCharacter));
  Watch(3);
  EXPECT_EQ(Lost(*foe), 4 * kBlow) << "also the last one";

  LineUp(kBran, 1.5f);
  constexpr int32_t kScooter = 903;
  auto& scooter = Mine().Add<sim::Fighter>(kScooter, Pose{me->Pos(), me->Rot()}, me->Faction());
  // Twenty seconds is far longer than this part takes, so the ride can't have ended by itself when
  // the mount is checked.
  ASSERT_EQ(me->Ride(scooter, 0, /*seconds=*/20), 0);
  ASSERT_EQ(me->UseSkill(0, {.rot = aim.rot, .exact = true, .target = foe->Pos()}), 0);
  EXPECT_FALSE(me->mount);
  ExpectInPlace(*me);
}

TEST_F(Duel, AQuickTapLetsTheSwordSpinToItsEnd) {
  LineUp(kBran, 6, kShortSword);
  auto tap = [&] {
    me->PressAttack(aim);
    me->ReleaseAttack(aim, /*canceled=*/false);
  };
  // Taps anew each time WaitUntil asks, as the first strike doesn't spin and further taps are
  // needed to get to the second.
  auto spins = [&] {
    tap();
    return bool(me->Doing(Turn));
  };
  ASSERT_TRUE(WaitUntil(spins, 3)) << "with the second strike";
  Wait(0.1);
  tap();
  EXPECT_TRUE(me->Doing(Turn));
  Wait(0.3);
  EXPECT_GT(Vector3::Dot(sim::Ahead(me->Rot()), sim::Ahead(aim.rot)), 0.99f);
}

TEST_F(Duel, WhatIsTappedDuringABlowOrThrowFollowsIt) {
  for (int32_t arm : {0, kHammer}) {
    SCOPED_TRACE(arm);
    LineUp(kOtto, 3, arm);
    PressKey(KeyCode::K);
    // Waits until the blow really blocks the skill. A key pressed earlier would act at once and
    // prove nothing about keeping it for later.
    ASSERT_TRUE(WaitUntil([&] { return !me->Can(MovableSkill); }, 0.5)) << "He strikes.";
    PressKey(KeyCode::U);
    EXPECT_TRUE(WaitUntil([&] { return me->Doing(Shield); }, 1));
  }
  for (auto before : {KeyCode::K, KeyCode::J}) {
    SCOPED_TRACE(before == KeyCode::J ? "after a throw" : "after a blow");
    LineUp(kOtto, 3, kBubbleGun);
    me->ReceiveGear(kHammer);
    ASSERT_TRUE(me->spareWeapon);
    Wait(0.5);
    PressKey(before);
    ASSERT_TRUE(WaitUntil([&] { return !me->Can(Pick); }, 0.5));
    PressKey(KeyCode::I);
    EXPECT_TRUE(WaitUntil([&] { return me->weapon && me->weapon->ClassId() == kBubbleGun; }, 1));
  }
}

TEST_F(Duel, AnAttackThatIsTappedALittleTooEarlyFollows) {
  struct {
    int32_t arm;
    KeyCode before;
    double later;  // seconds
  } cases[] = {{kRocketGlove, KeyCode::K, 0.45}, {kBubbleGun, KeyCode::U, 0.2}};
  for (auto [arm, before, later] : cases) {
    SCOPED_TRACE(arm);
    LineUp(kBran, 6, arm);
    Wait(0.5);
    auto newest = [&] {
      int32_t id = 0;
      // Takes the highest id as the latest cast, and 0 if none is running. A cast that has ended
      // drops out of the list, so counting them wouldn't show a new one.
      for (auto* cast : Mine().All<sim::Cast>()) id = std::max(id, cast->Id());
      return id;
    };
    PressKey(before);
    ASSERT_TRUE(WaitUntil([&] { return !me->Can(MovableSkill); }, 0.5));
    Wait(later);
    int32_t first = newest();
    // Guards the premise: if the weapon were ready and he free to act, the tap wouldn't be early
    // and the test would mean nothing.
    ASSERT_TRUE(!me->weapon->IsReady() || !me->Can(MovableSkill)) << "too early";
    PressKey(KeyCode::K);
    EXPECT_TRUE(WaitUntil([&] { return newest() > first; }, 0.5));
  }
}

TEST_F(Duel, AHeldGunStopsWhenTheButtonIsLetGo) {
  // Slightly different times let the button go at different points between two shots.
  for (double seconds : {0.7, 0.75, 0.8, 0.85}) {
    SCOPED_TRACE(seconds);
    LineUp(kBran, 6, kBubbleGun);
    Wait(0.5);
    PressKey(KeyCode::U);
    PressKey(KeyCode::K, seconds);
    Wait(0.1);
    int32_t bullets = me->weapon->entity.To<WeaponGunEntity>().Bullet;
    // The full magazine is 10000, so this proves that he fired at all. The count must then stay
    // the same for another 0.4 s.
    EXPECT_LT(bullets, 10000);
    Wait(0.4);
    EXPECT_EQ(me->weapon->entity.To<WeaponGunEntity>().Bullet, bullets);
  }
}

TEST_F(Duel, QuickTapsSendTheRocketGloveAgainAndAgain) {
  LineUp(kBran, 6, kRocketGlove);
  std::set<int32_t> shots;
  for (double seconds = 0; seconds < 4; seconds += 0.2) {
    PressKey(KeyCode::K);
    Wait(0.14);
    // Collected on every round because a shot is gone once it has ended. The set counts each one
    // once, however often it is seen.
    for (auto* cast : Mine().All<sim::Cast>()) shots.insert(cast->Id());
  }
  EXPECT_GE(shots.size(), 4u);
}

TEST_F(Duel, TheWeaponThatComesWhileTheButtonIsHeldAttacks) {
  LineUp(kBran, 6, kBubbleGun);
  me->ReceiveGear(kHammer);
  Wait(0.5);
  PressKey(KeyCode::K);
  Wait(0.1);
  PressKey(KeyCode::I);
  PressKey(KeyCode::K, 1.2);
  ASSERT_EQ(me->weapon->ClassId(), kBubbleGun);
  EXPECT_LT(me->weapon->entity.To<WeaponGunEntity>().Bullet, 10000);
}

TEST_F(Duel, AKeyThatIsLetGoWhileHeAimsIsNotHeldAnyMore) {
  LineUp(kBran, 6, kBubbleGun);
  me->ReceiveGear(kLongGun);
  Wait(0.5);
  PressKey(KeyCode::U);
  PressKey(KeyCode::K);
  PressKey(KeyCode::K, 0.6);
  ASSERT_TRUE(me->Doing(MyActionType::Aim));
  PressKey(KeyCode::J);
  Wait(0.5);
  PressKey(KeyCode::I);
  Wait(1);
  ASSERT_EQ(me->weapon->ClassId(), kBubbleGun);
  // Still full: the gun must not fire on its arrival, since K was let go while the other weapon
  // was aiming.
  EXPECT_EQ(me->weapon->entity.To<WeaponGunEntity>().Bullet, 10000);
}

TEST_F(Duel, AnEarlyTapDoesNotBeginToAimWithTheNextWeapon) {
  LineUp(kBran, 6, kLongGun);
  me->ReceiveGear(kRocketGlove);
  ASSERT_TRUE(me->spareWeapon);
  Wait(0.5);
  PressKey(KeyCode::K);
  Wait(0.4);
  PressKey(KeyCode::K);
  PressKey(KeyCode::I);
  ASSERT_TRUE(WaitUntil([&] { return me->weapon && me->weapon->ClassId() == kLongGun; }, 1));
  Wait(0.5);
  EXPECT_FALSE(me->Doing(MyActionType::Aim));
  EXPECT_TRUE(me->Can(Move));
}

TEST_F(Duel, OttosHugPassesACrateBesideHisWay) {
  constexpr int32_t kCrate = 1900;
  LineUp(kOtto, 2.5f);
  // Halfway between them at x = -16.75, but 1.2 m beside the line at z = 3 along which he runs.
  Mine().Spawn(kCrate, (me->Pos() + foe->Pos()) * 0.5f + Vector3{0, 0, 1.2f});
  PressKey(KeyCode::H);
  EXPECT_TRUE(WaitUntil([&] { return foe->Doing(Catched); }, 1.5));
}

TEST_F(Duel, TheGreatSkillIsKeptForTheNextRound) {
  LineUp(kBran, 2);
  // In peace the key must neither start the skill nor use up the anger that LineUp filled. The
  // second press shows that it works once peace is over.
  Mine().peace = true;
  int32_t anger = me->self.Anger;
  PressKey(KeyCode::H);
  Wait(0.5);
  EXPECT_EQ(me->self.Anger, anger);
  Mine().peace = false;
  PressKey(KeyCode::H);
  EXPECT_TRUE(WaitUntil([&] { return me->self.Anger < anger; }, 0.5));
}

TEST_F(Duel, WhoGoesOnFiringAfterAPushStillLooksWhereHeShoots) {
  constexpr int32_t kPush = 102;
  LineUp(kBran, 5, kBubbleGun);
  me->PressAttack(aim);
  ASSERT_TRUE(me->Doing(Turn));
  me->ApplyAction(kPush, *foe, foe->Pos());
  EXPECT_FALSE(me->Doing(Turn));
  // The attack button is still held, so he must turn to his aim again without a new press.
  EXPECT_TRUE(WaitUntil([&] { return me->Doing(Turn); }, 1));
  me->ReleaseAttack(aim, /*canceled=*/false);
  Wait(0.3);
  EXPECT_FALSE(me->Doing(Turn));
}

TEST_F(Duel, WhoThrowsOnTheRunLooksAheadAgain) {
  LineUp(kBran, 12, kHammer);
  auto looksAlong = [&](Vector3 dir) {
    return Vector3::Dot(GameObjectManager::Find(me->Id())->node->Forward(), dir) > 0.95f;
  };
  Steer({1, 0, 0});
  ASSERT_TRUE(WaitUntil([&] { return looksAlong({1, 0, 0}); }, 1));
  // Thrown to the north while the stick keeps pointing east, so he has to look away from his way
  // and then back to it.
  ASSERT_EQ(me->ThrowOrPickUp({.rot = Quaternion::Identity(), .exact = true}), 0);
  EXPECT_TRUE(WaitUntil([&] { return looksAlong({0, 0, 1}); }, 0.3)) << "along his throw";
  EXPECT_TRUE(WaitUntil([&] { return looksAlong({1, 0, 0}); }, 0.8)) << "and then his way";
  Steer({});
}

TEST_F(Duel, WhoTapsSeveralTimesToPickUpSomethingKeepsIt) {
  auto tap = [&](int times) {
    for (int i = 0; i < times; ++i) {
      PressKey(KeyCode::J);
      Wait(0.04);
    }
  };
  LineUp(kBran, 12);
  Mine().Spawn(kHammer, me->Pos() + Vector3{2.5f, 0, 0});
  Steer({1, 0, 0});
  while (!me->weapon && me->Pos().x < foe->Pos().x) tap(1);  // while he runs over it
  // He has the hammer now, and these taps come too soon after it to count as a wish to throw it.
  // After 0.4 s one tap does.
  tap(2);
  Steer({});
  EXPECT_TRUE(me->weapon);
  Wait(0.4);
  tap(1);
  EXPECT_FALSE(me->weapon) << "now he means it";

  LineUp(kBran, 0.8f);
  tap(3);
  EXPECT_TRUE(me->Doing(CatchCharacter));
  Wait(0.4);
  tap(1);
  EXPECT_FALSE(me->Doing(CatchCharacter));
}

TEST_F(Duel, WhoAimsForTooLongThrowsAlongTheArrowAndKeepsHisWeapon) {
  constexpr int kThumb = 2;
  // A failed assertion in the helper only leaves the helper. This wrapper ends the test as well,
  // before it goes on without a grip.
  ASSERT_NO_FATAL_FAILURE(GripWithHammer());
  Vector2 button = CenterOf(*FindVisible("BtnA"));
  Input::Press(button, kThumb);
  Wait(0.2);
  // Up on the screen is north, while he faces east. A foe who flies along z with hardly any x has
  // therefore followed the arrow and not the hero's gaze.
  Input::Move(button + Vector2{0, 80}, kThumb);
  Wait(0.4);
  SavePicture("aims");
  ASSERT_TRUE(WaitUntil([&] { return !me->Doing(CatchCharacter); }, 3));
  Wait(0.8);
  Vector3 flight = foe->Pos() - me->Pos();
  EXPECT_GT(flight.z, 2) << flight.x;
  EXPECT_LT(std::abs(flight.x), 0.5f);

  // The thumb has been down since before the throw. Moving and lifting it now belongs to that
  // spent press and must neither aim nor throw the hammer.
  Input::Move(button + Vector2{10, 80}, kThumb);
  Wait(0.2);
  SavePicture("has_thrown");
  Input::Release(kThumb);
  Wait(0.5);
  EXPECT_TRUE(me->weapon);
  EXPECT_FALSE(me->Doing(Turn));
  PressKey(KeyCode::J);
  Wait(0.5);
  EXPECT_FALSE(me->weapon) << "now he means it";
}

TEST_F(Duel, WhoHoldsAFoeInHisNetAimsHimAsWell) {
  constexpr int kThumb = 2;
  LineUp(kOtto, 1.5f, kButterflyNet);
  me->PressAttack(aim);
  me->ReleaseAttack(aim, /*canceled=*/false);
  ASSERT_TRUE(WaitUntil([&] { return foe->Doing(Catched); }, 2));
  Wait(0.2);
  Vector2 button = CenterOf(*FindVisible("BtnA"));
  Input::Press(button, kThumb);
  Step();
  Input::Move(button + Vector2{0, 80}, kThumb);
  ASSERT_TRUE(WaitUntil([&] { return !foe->Doing(Catched); }, 3));
  Wait(0.8);
  Vector3 flight = foe->Pos() - me->Pos();
  EXPECT_GT(flight.z, 2) << flight.x;
  EXPECT_LT(std::abs(flight.x), 0.5f);
  EXPECT_EQ(Lost(*foe), 100 + 350) << "by the net and its throw, which isn't Otto's own";
  Input::Move(button + Vector2{10, 80}, kThumb);
  Step();
  // The press has done its work with the throw, so moving the thumb further must not bring up a
  // mark for throwing the net.
  EXPECT_FALSE(IndicateManager::Instance()->ShownIndicate());
  Input::Release(kThumb);
  Wait(0.5);
  EXPECT_TRUE(me->weapon);
}

TEST_F(Duel, APressThatOutlastsTheGripMarksNoThrowOfTheWeapon) {
  constexpr int kThumb = 2;
  ASSERT_NO_FATAL_FAILURE(GripWithHammer());
  Vector2 button = CenterOf(*FindVisible("BtnA"));
  Input::Press(button, kThumb);
  ASSERT_TRUE(WaitUntil([&] { return !me->Doing(CatchCharacter); }, 3));
  Wait(0.2);
  EXPECT_FALSE(IndicateManager::Instance()->ShownIndicate());
  // The finger only moves after the grip has ended by itself. Even this late aiming must show no
  // mark, and lifting it must leave the hammer in his hand.
  Input::Move(button + Vector2{0, 80}, kThumb);
  Wait(0.2);
  EXPECT_FALSE(IndicateManager::Instance()->ShownIndicate());
  Input::Release(kThumb);
  Wait(0.5);
  EXPECT_TRUE(me->weapon);
}

TEST_F(Duel, ABubbleFliesOnFromWhereItWasBlownOnTheRun) {
  LineUp(kSuri, 14);
  Steer({1, 0, 0});
  Wait(0.3);
  ASSERT_EQ(me->UseSkill(1, aim), 0);
  ASSERT_TRUE(WaitUntil([&] { return !Mine().All<sim::Bubble>().empty(); }, 1));
  auto& bubble = *Mine().All<sim::Bubble>()[0];
  Step();
  auto& shown = *GameObjectManager::Find(bubble.Id())->node;
  // Compares the drawn place frame by frame until the bubble is 4 m ahead of the running hero. A
  // centimetre of tolerance allows for rounding, but not for a jump back to where it was blown.
  for (float last = shown.Position().x; bubble.Pos().x < me->Pos().x + 4; last = shown.Position().x) {
    Step();
    ASSERT_GT(shown.Position().x, last - 0.01f) << "it never jumps back";
  }
  ExpectInPlace(bubble);
  Steer({});
}

TEST_F(Duel, ARobotIsSeenWhereItHalts) {
  constexpr int32_t kScooter = 903;
  LineUp(kMika, 6);
  auto& scooter = Mine().Add<sim::Fighter>(kScooter, Pose{foe->Pos(), foe->Rot()}, foe->Faction());
  ASSERT_EQ(foe->Ride(scooter, 0, /*seconds=*/20), 0);
  EXPECT_NE(me->Ride(scooter, /*seatIndex=*/-1), 0) << "Foes never share a mount.";
  Wait(0.3);
  // The goal is 18 m away, so after 0.7 s he is still on the move and Halt has to stop him midway.
  foe->GoTo({6, 0, 3});
  Wait(0.7);
  foe->Halt();
  Wait(0.3);
  EXPECT_FALSE(scooter.Doing(NavMove));
  EXPECT_LT(Vector3::Distance(GameObjectManager::Find(scooter.Id())->node->Position(), scooter.Pos()), 0.1f);
}

TEST_F(Duel, WhoIsPulledToAWallStaysThereThoughHeWantsToWalk) {
  LineUp(kBran, 14, kPlungerGun);
  // A wall that is farther away than he gets while the skill lasts.
  sim::Aim toWall{Quaternion::Identity(), true};
  auto wayAhead = [&] {
    return sim::Distance(me->Pos(), Mine().ground.Reach(me->Pos(), me->Pos() + sim::Ahead(toWall.rot) * 12));
  };
  // Turns in steps of 2 degrees until the ground ends about 7 m ahead. The ray is 12 m long, so
  // open ground gives a larger value and is passed over.
  for (float angle = 0; angle < 360 && (wayAhead() < 6.5f || wayAhead() > 7.5f); angle += 2)
    toWall.rot = Quaternion::Euler(0, angle, 0);
  me->PressAttack(toWall);
  me->ReleaseAttack(toWall, /*canceled=*/false);
  ASSERT_TRUE(WaitUntil([&] { return me->Doing(OwnerMoveByWeaponPart); }, 1));
  // Measured again once the pull has begun, from where he is at that moment.
  Vector3 wall = Mine().ground.Reach(me->Pos(), me->Pos() + sim::Ahead(toWall.rot) * 12);
  Steer(sim::Ahead(toWall.rot) * -1);  // He would rather walk back.
  ASSERT_TRUE(WaitUntil([&] { return !me->Doing(OwnerMoveByWeaponPart); }, 2));
  EXPECT_LT(sim::Distance(me->Pos(), wall), 1);
  Steer({});
  Wait(0.1);
  ExpectInPlace(*me);
}

TEST_F(Duel, AKillScoresAndTheDeadComeBack) {
  LineUp(kBran, 1.2f);
  // Leaves him a single point of health, so that one punch kills and the score can rise by exactly
  // one.
  foe->Hurt(foe->self.Hp() - 1);
  me->ReleaseAttack(aim, /*canceled=*/false);
  Watch(1);
  EXPECT_TRUE(onFoe.contains(Die));
  EXPECT_EQ(MainGame().FactionScoreRecorder->GetFactionScore(0), 1);
  EXPECT_EQ(Shown(*me).Level, 1);
  Watch(4);
  EXPECT_EQ(Lost(*foe), 0);
  // He fell near x = -16.8, so this shows that he came back at another place, and not merely
  // healed where he lay.
  EXPECT_GT(foe->Pos().x, 10);
  ExpectInPlace(*foe);
}

}  // namespace
