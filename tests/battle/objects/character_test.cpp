/*
 * Drives characters, and a few things around them, through their agents and checks what can be
 * seen: node positions, animator states, active renderers, sounds played. Most tests add a hero to
 * the arena, give an order straight to one of its agents, let frames pass with Step or Wait, and
 * then compare. The order matters, as many effects show only after a frame. Expected numbers
 * follow from a frame of 0.033 seconds and from properties counted in ten-thousandths. Fields of
 * the agents are read directly where the outside doesn't tell enough.
 */
#include "arena.h"
#include "battle/objects/animation_controller.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/character_face.h"
#include "battle/objects/character_voice.h"
#include "battle/objects/move_agent.h"
#include "battle/objects/move_prophet.h"
#include "battle/objects/nav_object.h"
#include "battle/objects/object_effects.h"
#include "battle/objects/stores.h"
#include "engine/animator.h"
#include "engine/audio.h"
#include "engine/renderer.h"
#include "model/character_actions.h"
#include "model/skill_info.h"
#include "model/status_actions.h"
#include "presentation/bone_parts.h"

namespace {

struct CharacterObject : ArenaTest {
  static constexpr Vector3 kEast{1, 0, 0};
  static constexpr Vector3 kNorth{0, 0, 1};
  static int64_t Now() { return TimeManager::GetTime(); }
  static float Yaw(const Weak<MyCharacter>& hero) { return hero->node->Rotation().EulerAngles().y; }
  // The 4 is the speed in units per second. The default for since is worked out anew at each call,
  // so a walk without it begins at the moment of the call.
  static void Walk(const Weak<MyCharacter>& hero, Vector3 from, Vector3 dir, float dist, int64_t since = Now()) {
    hero->myMoveAgent->Move(from, dir, dist, 4, 0, 0, 0, 0, {}, since, -1);
  }
};

TEST_F(CharacterObject, ShowsOnlyWhenNoReasonIsLeft) {
  auto hero = AddHero();
  auto model = hero->myRenderers[0];
  int told = 0;
  hero->OnVisibleUpdated.Add(&told, [&](MyGameObject*) { ++told; });
  hero->SetVisible(false, VisibleFlag::FADE);
  hero->SetVisible(false, VisibleFlag::HIDE);
  // FADE is lifted but HIDE still holds, so the hero must stay hidden. Reasons are kept apart by
  // flag and don't cancel one another.
  hero->SetVisible(true, VisibleFlag::FADE);
  EXPECT_FALSE(model->IsEnabled() || hero->CNVisible());

  auto body = ReadTemplate(Json::Parse(R"({"use": "Bundles/Models/Character/901", "MyBody": {},
                                           "AnimationControllerFlat": {}})"),
                           "test");
  hero->myAnimationController->SetParamBool("has_bullet", true);
  // The same body is put on twice while the hero is hidden. The new renderer must take over the
  // hidden state, and the animator parameter set before must carry over to the new body's
  // controller.
  for (int twice = 0; twice < 2; ++twice) hero->myBodyAgent->ChangeBody(body.get());
  auto other = hero->myBodyAgent->GetCurrentRenderers()[0];
  EXPECT_FALSE(other->IsEnabled());
  EXPECT_TRUE(hero->myAnimationController->GetParamBool("has_bullet"));
  hero->SetVisible(true, VisibleFlag::HIDE);
  EXPECT_TRUE(other->IsActive() && !model->IsActive());
  // Four calls of SetVisible, but listeners hear only of the two that changed the outcome: the
  // first hide and the last show.
  EXPECT_EQ(told, 2);

  hero->myBodyAgent->ResetBody();
  // The replaced body goes away only with the next frame, so its renderer can be tested for null
  // after this step.
  Step();
  EXPECT_TRUE(model->IsActive() && !other);
  // Switches off the hero's own renderer and leaves Visible() true, unlike SetVisible.
  hero->SetSelfVisible(false, VisibleFlag::COVERED);
  EXPECT_TRUE(hero->Visible() && !model->IsEnabled());
}

TEST_F(CharacterObject, KeepsItsPlaceRatherThanGoAstray) {
  auto hero = AddHero({1, 0, 2});
  // Announced before the call that logs it. A position that isn't a number is refused as a whole,
  // so both the node and the move agent keep the old one.
  ExpectError("can't be at");
  hero->SetPosition({NAN, 0, 0});
  EXPECT_EQ(hero->node->Position(), (Vector3{1, 0, 2}));
  EXPECT_EQ(hero->myMoveAgent->GetMoveCurrentPos(), (Vector3{1, 0, 2}));

  auto walker = hero->myMoveAgent->myMoveObj;
  // Applying the entity again replaces the helper object of the move agent. The move below has to
  // work with the new one: from x 1 by 5 to 6.
  hero->myEntity->Apply();
  Step();
  EXPECT_FALSE(walker);
  hero->myMoveAgent->mySplitMoveDist = 0;
  hero->myMoveAgent->DoMove({5, 0, 0});
  EXPECT_NEAR(hero->node->Position().x, 6, 0.001f);
}

TEST_F(CharacterObject, GrowsByPropertiesAndEffects) {
  auto hero = AddHero();
  // 5000 ten-thousandths on top of 1 make a scale of 1.5. The hero grows into it over time: after
  // 0.3 seconds it is on its way, and only later is it there.
  hero->myCharacterEntity()->AddActionProp(1, {{PropType::Scale, 5000}});
  Wait(0.3);
  EXPECT_TRUE(hero->node->LocalScale().x > 1.05f && hero->node->LocalScale().x < 1.4f);
  Wait(3);
  EXPECT_NEAR(hero->node->LocalScale().x, 1.5f, 0.002f);

  auto& bones = *hero->myAttachAgent;
  // Scales on one bone multiply: 2 * 1.5 = 3, and the one on Tail has no part in it. AddBoneScale
  // returns the id by which a single factor is taken back, which leaves 1.5.
  int32_t first = bones.AddBoneScale("Weapon_R", 2);
  bones.AddBoneScale("Weapon_R", 1.5f);
  bones.AddBoneScale("Tail", 2);
  EXPECT_EQ(bones.getBone("Weapon_R")->Get<BoneScaler>()->myScale, 3);
  bones.RemoveBoneScale("Weapon_R", first);
  EXPECT_EQ(bones.getBone("Weapon_R")->Get<BoneScaler>()->myScale, 1.5f);
}

TEST_F(CharacterObject, CoolsDownByItsProperty) {
  auto hero = AddHero();
  float cd = GameEntityManager::GetInfo<SkillInfo>(10010)->Cd;
  ASSERT_GT(cd, 1);
  // Minus 5000 ten-thousandths halves the cooldown. The property must be there before DoCd, after
  // which the remaining time is read at once.
  hero->myCharacterEntity()->AddActionProp(1, {{PropType::CdScale, -5000}});
  hero->DoCd(10010);
  EXPECT_FLOAT_EQ(hero->GetCdRemain(10010), cd / 2);
  EXPECT_FALSE(hero->CanDoSkill(10010));
  Wait(cd / 2 + 0.1);
  EXPECT_TRUE(hero->CanDoSkill(10010));
}

// A step is 4 * 0.033 = 0.132. A move begun 500 ms ago has 2 units behind it, hence 2.132. With
// its start 0.5 away, the hero isn't set there but walks one and a half steps per frame, 0.198,
// until it has caught up. At 1.5 away it is put at the start and takes its step from there: 1.632.
TEST_F(CharacterObject, MovesAreJoinedWhereTheyAre) {
  struct {
    const char* what;
    float startX;
    int64_t msAgo;
    float afterOneFrame;
  } const cases[] = {{"just begun", 0, 0, 0.132f},
                     {"begun half a second ago", 0, 500, 2.132f},
                     {"near by: it catches up by half a step", 0.5f, 0, 0.198f},
                     {"far off: it jumps", 1.5f, 0, 1.632f}};
  for (auto& [what, startX, msAgo, afterOneFrame] : cases) {
    auto hero = AddHero();
    Walk(hero, {startX, 0, 0}, kEast, 3, Now() - msAgo);
    Step();
    EXPECT_NEAR(hero->node->Position().x, afterOneFrame, 0.005f) << what;
    // 3 units at speed 4 take 0.75 seconds, so by now each walk is over, and however it was joined
    // it ends where the order said.
    Wait(1);
    EXPECT_FALSE(hero->myMoveAgent->myMoving) << what;
    EXPECT_NEAR(hero->node->Position().x, startX + 3, 0.011f) << what;
  }
}

TEST_F(CharacterObject, KeepsItsMomentumAndSlidesToRest) {
  auto hero = AddOwnHero();
  auto& agent = *hero->myMoveAgent;
  auto entity = hero->myCharacterEntity();
  // Adds just what is missing to 80'000, whatever the hero has by itself. That is 8 units per
  // second squared, so speed v runs out over v * v / 16; a speed of 4 would carry it 1 unit.
  entity->AddActionProp(1, {{PropType::Acceleration, 80'000 - entity->GetProp(PropType::Acceleration)},
                            {PropType::Deceleration, 80'000 - entity->GetProp(PropType::Deceleration)}});
  float speed = agent.GetSpeed();
  agent.Move({}, kEast, 10000, Now(), -1);
  Wait(1);
  agent.Move(hero->node->Position(), kNorth, 10000, Now(), -1);
  // After a right-angled turn the old speed is all sideways to the new direction and nothing is
  // left along it. The sideways part then wears off while the hero speeds up to the north, which
  // shows as drift in x.
  EXPECT_NEAR(agent.myStartNSpd, speed, 0.001f);
  EXPECT_NEAR(agent.myStartSpd, 0, 0.001f);
  Vector3 turned = hero->node->Position();
  Wait(1);
  EXPECT_NEAR(hero->node->Position().x - turned.x, speed * speed / 16, 0.01f);

  Vector3 stopped = hero->node->Position();
  // With true the hero slides to rest from where it was stopped, over the same distance as the
  // drift above.
  agent.Stop(stopped, true);
  Wait(1);
  EXPECT_FALSE(agent.mySliding);
  EXPECT_NEAR(hero->node->Position().z - stopped.z, speed * speed / 16, 0.01f);

  agent.Move(hero->node->Position(), kEast, 10000, Now(), -1);
  Wait(1);
  agent.Stop(hero->node->Position(), false);  // as by a stun
  agent.Move(hero->node->Position(), kNorth, 10000, Now(), -1);
  EXPECT_EQ(agent.myStartNSpd, 0) << "who has stood starts from rest";
}

TEST_F(CharacterObject, SlidesAlongWallsAndStaysWhileHeld) {
  // The ground reaches to x 5, and the mesh ends a little short of it, near 4.7. Of the 8 units on
  // the diagonal, 8 * 0.707 = 5.65 go along z. The wall takes the rest of x but must not slow z.
  NavMesh::SetCurrent(NavMesh::Read(NavMesh::Bake(*Make(R"({"NavGround": {"size": [10, 0, 30]}})"))));
  auto hero = AddHero({3, 0, 0});
  Walk(hero, {3, 0, 0}, Vector3{1, 0, 1}.Normalized(), 8);
  Wait(2.5);
  EXPECT_NEAR(hero->node->Position().x, 4.7f, 0.2f);
  EXPECT_NEAR(hero->node->Position().z, 5.65f, 0.1f);

  // Holding stops moves, not placement: SetPosition still puts the hero off the mesh, and DoMove
  // does nothing. FixOnNav works even now and brings it back to the nearest edge.
  hero->myMoveAgent->SetMoveEnable(false);
  hero->SetPosition({20, 0, 0});
  hero->myMoveAgent->DoMove(kNorth);
  EXPECT_EQ(hero->node->Position(), (Vector3{20, 0, 0}));
  hero->myMoveAgent->FixOnNav();
  EXPECT_NEAR(hero->node->Position().x, 4.7f, 0.2f);
}

TEST_F(CharacterObject, TurnsTheShortWayAndOthersMoreSlowly) {
  auto own = AddOwnHero();
  auto other = AddHero();
  // From yaw 0 to 270 the short way leads down from 360, so a yaw below 270 would mean the long
  // way. Both get the same order, and the player's own hero must be ahead after one frame and done
  // after two, with the other still turning.
  for (auto& hero : {own, other}) hero->myMoveAgent->Turn(-kEast, 1000);
  Step();
  EXPECT_TRUE(Yaw(own) > 270 && Yaw(own) < Yaw(other));
  Step();
  EXPECT_FALSE(own->myMoveAgent->myTurning);
  EXPECT_TRUE(other->myMoveAgent->myTurning);
  Wait(0.1);
  EXPECT_NEAR(Yaw(other), 270, 0.1f);

  // 270 + 180 = 450, which reads as 90.
  own->myMoveAgent->Rotate(180, 180, RotateDirection::CW);
  Wait(2);
  EXPECT_NEAR(Yaw(own), 90, 0.1f);
}

TEST_F(CharacterObject, RunsAndDiesInItsDirection) {
  auto controller = AddHero()->myAnimationController;
  auto shown = [&] {
    Wait(0.3);
    return controller->myAnimator->CurrentState().name;
  };

  // The hero faces north throughout, so the state depends on the angle between moving and facing:
  // moving east is to its right, south is backwards.
  for (auto [moveDir, state] :
       {std::pair{kEast, "run_right"}, {-kEast, "run_left"}, {-kNorth, "run_back"}, {kNorth, "run"}}) {
    controller->OnRun(moveDir, kNorth, 4);
    EXPECT_EQ(shown(), state);
  }
  // The suffix stays on the state names until ResetAnimatorState takes it off, so run becomes
  // run_gun.
  controller->UpdateAnimatorState("gun", 60);
  controller->OnRun(kNorth, kNorth, 4);
  EXPECT_EQ(shown(), "run_gun");
  controller->ResetAnimatorState();
  controller->OnStop();
  EXPECT_EQ(shown(), "idle");

  controller->OnDie(kEast, false);
  // Long enough for the fall to be over: the dead hero must stay in its last state until OnRelive,
  // not drift back to idle.
  Wait(3);
  EXPECT_EQ(shown(), "dieRight");
  controller->OnRelive();
  EXPECT_EQ(shown(), "idle");
}

TEST_F(CharacterObject, ATurnIsSeenWhileTheRunGetsALittleFaster) {
  auto hero = AddHero();
  auto runs = [&](const Vector3& moveDir, float speed) { hero->myMoveAgent->SetRunAnim(moveDir, kNorth, speed); };
  auto shown = [&] {
    Wait(0.8);
    return hero->myAnimationController->myAnimator->CurrentState().name;
  };

  // Speeds that differ by 0.05 count as a slight change, yet the direction turns round twice
  // meanwhile. The last direction has to win, though it comes with the same speed as the call
  // before.
  runs(kNorth, 4);
  runs(-kNorth, 4.05f);
  Wait(0.2);
  runs(kNorth, 4.05f);
  EXPECT_EQ(shown(), "run");

  runs(kNorth, 4.1f);
  Wait(0.2);
  runs(kNorth, 6);
  runs(kNorth, 4.1f);
  runs(kEast, 4.1f);
  EXPECT_EQ(shown(), "run_right") << "a jump of the speed ends the first change";
}

TEST_F(CharacterObject, ABlowPushesItAwayFromWhoStrikes) {
  constexpr int kRecoils = 5;
  auto hero = AddHero();
  auto foe = AddHero();
  // Facing east, the hero has north on its left and south on its right. The states are named by
  // where the foe stands, seen from the hero, and not by the compass.
  hero->SetRotation(Quaternion::LookRotation(kEast));
  Step();
  for (auto [place, state] :
       {std::pair{kEast, "fromFront"}, {-kEast, "fromBack"}, {kNorth, "fromLeft"}, {-kNorth, "fromRight"}}) {
    foe->SetPosition(hero->node->Position() + place);
    hero->HandleOnDamage(foe.get(), /*damageValue=*/10, /*playDamageAnimation=*/true);
    Step();
    EXPECT_EQ(hero->node->GetBelow<Animator>()->CurrentState(kRecoils).name, state);
  }
  // Recoils have an animator layer of their own, which must be empty again once the blow is over.
  Wait(0.5);
  EXPECT_EQ(hero->node->GetBelow<Animator>()->CurrentState(kRecoils).name, "none");
}

TEST_F(CharacterObject, TheMarkOfItsSideHidesForEachReason) {
  auto hero = AddHero();
  auto* mark = Make(R"({"FactionEffect": {}, "children": [{"name": "Content"}]})");
  mark->SetParent(hero->node);
  auto shown = [&] {
    Step();
    return mark->Child("Content")->IsActive();
  };

  EXPECT_TRUE(shown());
  // Reasons to hide are told apart by the pointer given, here the mark and the test itself. Taking
  // back one leaves the other in force.
  hero->HideAttachUI(mark, true);
  hero->HideAttachUI(this, true);
  hero->HideAttachUI(mark, false);
  EXPECT_FALSE(shown());

  // Death hides the mark as well, apart from those pointers. So it stays hidden when the last of
  // them is taken back, and shows only once the action with cookie 1 has ended.
  auto death = New<DieActionEntity>();
  death->Cookie = 1;
  death->RelativeStartTime = game->GetRelativeTime();
  hero->DoAction(death);
  hero->HideAttachUI(this, false);
  EXPECT_FALSE(shown());
  hero->myActionAgent->EndActionByCookie(1, false);
  EXPECT_TRUE(shown());
}

TEST_F(CharacterObject, SoundsYieldToVoicesAndDoNotRepeat) {
  using enum CharacterSoundType;
  using enum CharacterSoundPriority;
  auto& voice = *AddHero()->mySoundAgent;
  int played = 0;
  Audio::OnPlay.Add(&voice, [&](const AudioClip&) { ++played; });
  auto plays = [&](CharacterSoundType type, CharacterSoundPriority priority) {
    // Counted anew for each call, so the answer is about this sound alone.
    played = 0;
    voice.PlaySound(type, -1, false, priority);
    return played == 1;
  };

  EXPECT_TRUE(plays(Damage, Normal));
  Wait(1.5);
  // The same sound is refused 1.5 seconds after it was played and allowed after 2.1. The refused
  // try in between must not start the wait again.
  EXPECT_FALSE(plays(Damage, Normal));
  Wait(0.6);
  EXPECT_TRUE(plays(Damage, Normal));
  // A skill voice cuts in on the damage sound at equal priority, but death at that priority has to
  // yield to the voice. Only High gets through.
  EXPECT_TRUE(plays(MeSkill, Normal));
  EXPECT_FALSE(plays(Die, Normal));
  EXPECT_TRUE(plays(Die, High));
  EXPECT_FLOAT_EQ(voice.myAudioSource->volume, 0.7f);
}

TEST_F(CharacterObject, BlinksUnlessItPullsAFace) {
  auto face = Add<MyCharacter>(902)->node->Get<FaceAgent>();
  auto blinksIn = [&](int frames) {
    int blinks = 0;
    for (int frame = 0; frame < frames; ++frame) {
      // Taken before the frame, so that a blink counts once, when it begins, however many frames
      // it lasts.
      Text before = face->myCurrentFace;
      Step();
      if (before == "normal" && face->myCurrentFace == "blink") ++blinks;
    }
    return blinks;
  };
  // Asking for the same face again must not start further blinking: five calls still give one
  // blink in 200 frames, about 6.6 seconds.
  for (int again = 0; again < 5; ++again) face->ChangeFace("normal");
  EXPECT_EQ(blinksIn(200), 1);
  face->ChangeFace("hurt");
  // A face the model doesn't know changes nothing, so hurt stays, and with it the pause in
  // blinking.
  face->ChangeFace("unknown");
  EXPECT_EQ(blinksIn(200), 0);
  EXPECT_EQ(face->myCurrentFace, "hurt");
  face->ChangeFace("normal");
  EXPECT_EQ(blinksIn(200), 1);
}

TEST_F(CharacterObject, FollowsTheNearestThingToPickUp) {
  auto hero = AddOwnHero();
  GameObjectManager::Instance()->SetPickable(99, true);  // which has no object
  auto agent = hero->myPickAgent;
  auto far = Add<MyGameObject>(561, {3, 0, 0});
  auto near = Add<MyGameObject>(561, {1, 0, 0});
  int told = 0;
  agent->OnPickableUpdate.Add(&told, [&] { ++told; });
  // The hero has id 1, so 2 is the far thing and 3 the near one. Both are added before a frame
  // passes, and the near one is chosen straight away.
  for (int32_t id : {2, 3}) agent->AddPickable(id);
  Wait(0.1);
  EXPECT_EQ(agent->myPickableObj, near);
  agent->RemovePickable(3);
  Step();
  EXPECT_EQ(agent->myPickableObj, far);
  Remove(2, true);
  Wait(0.1);
  // Told once for the near thing, once for the change to the far one, and once when that is gone
  // and nothing is left to pick up.
  EXPECT_EQ(told, 3);
}

TEST_F(CharacterObject, ItsGhostWalksAheadUntilItCannotMove) {
  auto hero = AddHero();
  auto ghost = Make(R"({"use": "Bundles/Prefabs/Objects/MoveProphet"})")->Get<MoveProphet>();
  ghost->Init(hero.get());
  ghost->Move(kEast, 1, 2);
  Wait(1);
  EXPECT_NEAR(ghost->node->Position().x, 1, 0.011f);

  // A skill turns into a kind that allows moves before it ends. The ghost is free again all the same.
  auto skill = New<StatusActionEntity>();
  skill->Cookie = 7;
  skill->ActionType = MyActionType::Skill;
  skill->Time = -1;
  hero->DoAction(skill);
  // While the skill runs, the ghost is held and stands at the hero's own place, not where its last
  // walk ended.
  ghost->Move(kEast, 1, 2);
  Wait(0.2);
  EXPECT_EQ(ghost->node->Position(), hero->node->Position());
  // The type changes in place while the action is running. What was blocked at its start must be
  // released at its end, even though the type by then would not block.
  skill->ActionType = MyActionType::SkillEnd;
  hero->myActionAgent->EndActionByCookie(7, false);
  ghost->Move(kEast, 1, 2);
  Wait(1);
  EXPECT_NEAR(ghost->node->Position().x, 1, 0.011f);

  auto stun = New<StatusActionEntity>();
  stun->ActionType = MyActionType::Stun;
  stun->Time = -1;
  hero->DoAction(stun);
  ghost->Move(kEast, 1, 2);
  Wait(0.2);
  EXPECT_EQ(ghost->node->Position(), hero->node->Position());
}

TEST_F(CharacterObject, ItsSlotsTellEachChange) {
  auto& slots = *Make(R"({"ItemAgent": {"myMaxItemCount": 3}})")->Get<ItemAgent>();
  std::string told;
  // The listener reads the slot itself, so the new item must be in place before the event is
  // raised. An empty slot reads as -1.
  slots.OnItemUpdated.Add(
      this, [&](MyCharacter*, int32_t slot) { told += fmt::format("{}={} ", slot, slots.GetItem(slot)); });
  slots.TakeItem(2, 560);
  slots.TakeItem(0, 561);
  slots.ConsumeItem(2);
  // Only slot 0 still holds something, so only it is told; slots already empty stay silent. With
  // three slots, 3 is the first index out of range.
  slots.ResetItem();
  EXPECT_EQ(told, "2=560 0=561 2=-1 0=-1 ");
  EXPECT_THROW(slots.TakeItem(3, 560), AccessError);
}

TEST_F(CharacterObject, WhatHangsOnItsBonesIsReplacedAndHidesWithIt) {
  auto demon = Add<MyCharacter>(905);
  auto glows = [&] {
    // A frame has to pass before counting, so that what was deleted or hidden is really gone.
    Step();
    return std::ranges::count_if(demon->myAttachAgent->getBone("Head")->Children(),
                                 [](auto* child) { return child->name == "SpawnGlow" && child->IsActive(); });
  };
  auto& effects = *demon->node->Get<AttachEffect>();
  // Attaching again must replace the glow and not add a second one to the bone.
  effects.Attach();
  EXPECT_EQ(glows(), 1);
  demon->SetVisible(false, VisibleFlag::HIDE);
  EXPECT_EQ(glows(), 0);
  demon->SetVisible(true, VisibleFlag::HIDE);
  EXPECT_EQ(glows(), 1);
  effects.Delete();
  EXPECT_EQ(glows(), 0);
}

TEST_F(CharacterObject, AnotherOwnBodyIsShownUntilItReturns) {
  auto hero = AddHero();
  auto& bodies = *hero->myBodyAgent;
  Node* other = Make(
      R"({"use": "Bundles/Models/Character/101", "name": "Cart", "active": false, "MyBody": {}, "AnimationControllerDorov": {}})");
  other->SetParent(hero->node);
  // The body is built by hand, so its parts are looked up first, then it joins the list, and Init
  // runs over the complete list. SwitchBody finds it by the name of its node.
  other->Get<MyBody>()->FindMissingParts();
  bodies.myBodys.push_back(other->Get<MyBody>());
  bodies.Init();
  bodies.SwitchBody("Cart", false);
  EXPECT_TRUE(other->IsActive() && !hero->node->Child("Body")->IsActive());
  // Taken only after the switch, because the hero's controller is now that of the body shown.
  auto& cart = *hero->myAnimationController;
  ASSERT_EQ(cart.node, other);
  cart.OnSwim();
  EXPECT_TRUE(cart.GetParamBool("block_move"));
  cart.OnSwimEnd();
  EXPECT_FALSE(cart.GetParamBool("block_move"));
  // Reviving brings back the usual body, whichever was shown before.
  bodies.OnRelive();
  EXPECT_TRUE(!other->IsActive() && hero->node->Child("Body")->IsActive());
}

TEST_F(CharacterObject, AStoreTurnsToWhomItFollows) {
  auto hero = AddOwnHero({3, 0, 0});
  auto store = Add<ManualStore>(1600);

  store->StartFollow(hero->node);
  Wait(1.5);
  // From here on the store must keep its last direction, east, although the hero moves over to the
  // west side.
  store->StopFollow();
  hero->SetPosition({-3, 0, 0});
  Wait(0.5);
  EXPECT_GT(store->node->Forward().x, 0.99f);
}

TEST_F(CharacterObject, ABodyWithoutHitsAndDeathsPlaysNone) {
  auto hero = AddHero();
  // With empty lists there is nothing to choose from. Hits, plain deaths and explosive ones must
  // all pass without a change of state, so the body stays idle.
  hero->myBodyAgent->ChangeBody(Make(R"({"use": "Bundles/Models/Character/101", "MyBody": {}, "AnimationController": {
    "myDamageAnimations": [], "myForwardDieAnimations": [], "myBackDieAnimations": [], "myExplosiveDieAnimations": []}})"));
  auto& body = *hero->myAnimationController;
  body.OnDamage();
  body.OnDie({0, 0, 1}, false);
  body.OnDie({0, 0, -1}, true);
  Wait(0.3);
  EXPECT_TRUE(body.myAnimator->CurrentState().Is("idle"));
}

}  // namespace
