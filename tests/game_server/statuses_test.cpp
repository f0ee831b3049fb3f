// What statuses and the things of the map do to a fighter, by the numbers of their tables, as the client sees it.

#include "battle/objects/animation_controller.h"
#include "battle/skills/indicate_manager.h"
#include "battle/skills/skill_scenario.h"
#include "battle/triggers/base_trigger.h"
#include "battle/triggers/trigger_manager.h"
#include "engine/audio.h"
#include "game_server/duel.h"
#include "model/action_path.h"
#include "model/item_entities.h"
#include "model/scenery_info.h"
#include "net/local_event_manager.h"
#include "protocol/err_code.h"
#include "protocol/req_type.h"
#include "server/game/cast.h"
#include "server/game/content_ids.h"
#include "server/game/pickup.h"
#include "support/other_match_client.h"

namespace {

using enum MyActionType;

// Puts statuses and blows on the server's fighters and compares the outcome with what the client
// shows. In a duel the fighters are lined up anew for each case, `me` or `foe` is acted on, and
// after a wait their health, actions, marks, effects and sounds are read. Shown gives the client's
// view of a server fighter, so a check of it also needs time for the news to arrive. The later
// tests leave the duel and enter matches of their own, one of them with a second client.
struct Statuses : Duel {
  std::multiset<std::string> heard;

  void SetUp() override {
    Duel::SetUp();
    // Only the tail is cut: "hit_heavy_2" becomes "hit_heavy", with its inner underscore kept.
    Audio::OnPlay.Add(this, [this](const AudioClip& clip) {  // "hit_2" is another form of "hit".
      heard.insert(clip.name.substr(0, clip.name.find_last_not_of("_0123456789") + 1));
    });
  }
  // The handler writes into this fixture, so it must be gone before the fixture is.
  void TearDown() override { Audio::OnPlay.RemoveAll(this); }

  void Learns(PropType prop, int32_t more) {
    me->Gain([&](auto& gain) { gain.Props = {{prop, more}}; });
  }
  // The player's fighter is the source, so what Learns has given him can alter the status.
  void Suffers(int32_t status) { foe->ApplyAction(status, *me, me->Pos()); }
  // Looks only at direct children of the effects' nodes. The result is weak: it turns false once
  // the node is destroyed, which lets a test tell a kept effect from a new one.
  static Weak<Node> Effect(std::string_view object) {
    for (auto* effect : TriggerManager::Instance()->node->GetAll<TriggerInfo>())
      for (auto* child : effect->node->Children())
        if (child->name == object) return child;
    return nullptr;
  }
};

TEST_F(Statuses, EachHasItsNumbers) {
  // Slow leaves 60 % of this, 25200, and haste makes it 130 %, 54600. The other statuses leave the
  // number alone, even those that stop a fighter.
  constexpr int32_t kSpeed = 42000;
  struct {
    int32_t status;
    MyActionType type;
    float seconds;
    int32_t speed;  // how fast a fighter with the status is, in fixed point
    int32_t lost;   // the health that it has cost
  } statuses[] = {{kSlow, FreezeSpeed, 2.5f, 25200, 0}, {kHaste, BuffStatus, 4, 54600, 0},
                  {kPoison, Poison, 3.1f, kSpeed, 330}, {kStun, Stun, 1.2f, kSpeed, 0},
                  {kFreeze, Freeze, 2, kSpeed, 0},      {kFlatten, Flat, 2, kSpeed, 0}};
  for (auto& [status, type, seconds, speed, lost] : statuses) {
    SCOPED_TRACE(status);
    LineUp(kMika, 4);
    // Taken before the status begins, so that the waits below count as part of its duration.
    int32_t begin = Mine().Now();
    Suffers(status);
    Wait(0.1);
    EXPECT_NEAR(Shown(*foe).GetSpeed(), speed, 1);
    EXPECT_TRUE(WaitUntil([&, type = type] { return !foe->Doing(type); }, 20));
    EXPECT_NEAR(Mine().SecondsSince(begin), seconds, 0.1f);
    Wait(0.1);
    EXPECT_EQ(Shown(*foe).GetSpeed(), kSpeed);
    EXPECT_EQ(Lost(*foe), lost);
  }
}

TEST_F(Statuses, WhatIsRenewedGoesOn) {
  LineUp(kMika, 4);
  Suffers(kStun);
  Wait(0.4);
  auto stars = Effect("Stun");
  ASSERT_TRUE(stars);
  // The first stun would end at 1.2 s, the renewed one ends at 1.6 s. So he is still stunned at
  // 1.4 s, and the weak handle shows that the effect was not replaced. One sound in all means that
  // the renewal is silent.
  Suffers(kStun);
  Wait(1);
  EXPECT_TRUE(stars) << "the same ones";
  EXPECT_TRUE(foe->Doing(Stun));
  Wait(0.5);
  EXPECT_EQ(heard.count("stun"), 1u);

  for (int strike = 0; strike < 5; ++strike) {  // as the syringe does
    Suffers(kSyringePoison);
    // Shorter than the second between two losses. If each strike started that second anew, he
    // would lose nothing, and if each strike cost health at once, he would lose too much.
    Wait(0.75);
  }
  EXPECT_EQ(Lost(*foe), 330) << "one in each second, all the same";
}

TEST_F(Statuses, AShortStunDoesntEndALongerOne) {
  LineUp(kMika, 4);
  Suffers(kStun);  // for 1.2 s
  Wait(0.2);
  Suffers(kShortStun);  // for 0.6 s
  // Now it is 0.9 s. The short stun alone would have ended at 0.8 s, the long one lasts until 1.2
  // s.
  Wait(0.7);
  Watch(0.1);
  EXPECT_TRUE(foe->Doing(Stun));
  EXPECT_TRUE(onFoe.contains(Stun));
  // Given at 1.0 s, it lasts until 1.6 s, past the end of the first. He is still held at 1.5 s and
  // free at 1.7 s.
  Suffers(kShortStun);
  Wait(0.5);
  EXPECT_TRUE(foe->Doing(Stun)) << "The last one holds him longer than the first.";
  Wait(0.2);
  EXPECT_FALSE(foe->Doing(Stun));
}

TEST_F(Statuses, AShieldTakesWhatItHolds) {
  LineUp(kMika, 4);
  Suffers(kGuard);
  // Each blow costs 330 and the shield holds 700. Two leave 40 of it, and the third takes these 40
  // and 290 of his health.
  auto strike = [&] {
    foe->TakeBlow({.source = *me, .skill = sim::SkillOf(kWhirl), .from = me->Pos()});
    Wait(0.3);
  };
  strike();
  strike();
  EXPECT_EQ(Lost(*foe), 0);
  EXPECT_EQ(Shown(*foe).Shield(), 40);
  strike();
  EXPECT_EQ(Lost(*foe), 290);
}

TEST_F(Statuses, ShieldsStandInForEachOtherAndThatOfSkatesChargesAgain) {
  constexpr int32_t kSkatesShield = 204;  // grows by 20 points a second, up to 400
  LineUp(kMika, 4);
  auto expectShield = [&](int32_t points) {
    // What the skates add in 0.6 s, as the shield goes on growing during the short waits.
    constexpr int32_t kGrowsMeanwhile = 12;
    EXPECT_NEAR(Shown(*foe).Shield(), points, kGrowsMeanwhile);
    EXPECT_NEAR(foe->self.Shield(), points, kGrowsMeanwhile);
  };
  auto strike = [&] {
    foe->TakeBlow({.source = *me, .skill = sim::SkillOf(kWhirl), .from = me->Pos()});  // 330
    Wait(0.1);
  };
  Suffers(kSkatesShield);
  // Ten seconds at 20 points make 200, and the guard adds 700.
  Wait(10);
  Suffers(kGuard);
  Wait(0.1);
  expectShield(200 + 700);
  strike();
  strike();
  // The two blows, 660, came out of the guard alone, and the 200 of the skates are untouched. The
  // third takes the remaining 240 and 90 of his health.
  expectShield(200 + 40);
  EXPECT_EQ(Lost(*foe), 0);
  strike();
  expectShield(0);
  EXPECT_NEAR(Lost(*foe), 3 * 330 - 900, 12);

  Wait(5);
  expectShield(100);
  // 100 and another 500 would make 600, but it stops at 400, so a blow of 330 leaves 70.
  Wait(25);
  strike();
  expectShield(70);  // What it would have charged while it was full is lost.

  foe->Place({15, 0, -15});
  foe->AnnouncePose();
  // Long enough to be full again: the missing 330 points take 16.5 s.
  Wait(30);
  // The new client has seen none of this and must learn the shield from the server. expectShield
  // compares both sides, so a client that began at zero or went on past 400 would fail.
  Restart();
  Click("EnterBtn");
  ASSERT_TRUE(WaitUntil([] { return bool(Hero()); }));
  Wait(20);
  strike();
  expectShield(70);
}

TEST_F(Statuses, WhoOnlySeemsToDieKeepsHisWeaponAndHisArmour) {
  constexpr int32_t kArmour = 141;
  LineUp(kMika, 4, kHammer);
  for (int32_t status : {kArmour, kReborn}) me->ApplyAction(status, *me, me->Pos());
  // Exactly all his health, which would kill him but for the status that lets him rise again.
  me->Hurt(me->self.Hp());
  Wait(0.5);
  EXPECT_TRUE(me->Doing(FakeDieStart));
  auto& looks = *dynamic_cast<MyCharacter&>(*Shown(*me).GameObject).myAnimationController;
  EXPECT_TRUE(looks.GetParamBool("die"));
  Wait(3.5);
  EXPECT_FALSE(looks.GetParamBool("die")) << "he stands again";
  EXPECT_TRUE(me->Alive());
  EXPECT_EQ(me->self.Hp(), Shown(*me).Hp());
  ASSERT_TRUE(me->weapon);
  EXPECT_EQ(Shown(*me).Weapon, me->weapon->Id());
  EXPECT_TRUE(Shown(*me).ActionHandler->IsCurrentActionType(ArmWeapon));
  // Both get the same stun. That it takes hold of the foe shows that it works, and that it fails
  // on the other shows that his armour is still there.
  Suffers(kStun);
  me->ApplyAction(kStun, *foe, foe->Pos());
  EXPECT_TRUE(foe->Doing(Stun) && !me->Doing(Stun));
}

TEST_F(Statuses, AShieldHelpsAgainstWhatRoamsTheMapButNotAgainstGas) {
  LineUp(kBran, 9);
  me->ApplyAction(kGuard, *me, me->Pos());
  auto& patrol = Mine().Spawn(kPatrol, {15, 0, 15});
  auto& skill = sim::SkillOf(dynamic_cast<const PatrolSkillInfo&>(*patrol.entity->Info()).SkillId);
  // The guard holds 700, so the three hits must be soaked up whole for the health to stay
  // untouched.
  for (int i = 0; i < 3; ++i) me->Hurt(skill.AttackValue, {.body = &patrol, .skill = &skill});
  Watch(0.2);
  EXPECT_EQ(Lost(*me), 0);
  // Here an effect is the cause in place of a body and its skill, and the damage goes straight to
  // his health.
  me->Hurt(100, {.effectId = sim::Ids().GasHit});
  Watch(0.2);
  EXPECT_EQ(Lost(*me), 100);
}

TEST_F(Statuses, WhoIsTiedToAnotherGivesHimHisAnger) {
  LineUp(kMika, 4);
  // The anger is set directly on the server's and the client's side, so that both count from zero.
  for (auto* hero : {&me->self, &Shown(*me)}) hero->SetAnger(0);
  Suffers(kTie);
  foe->Gain([](auto& gain) { gain.Anger = 500; });
  Wait(0.1);
  EXPECT_EQ(me->self.Anger, 500);
  EXPECT_EQ(Shown(*me).Anger, 500);
}

TEST_F(Statuses, WhoIsRootedWhileHeWalksCanStop) {
  LineUp(kMika, 4);
  Steer({0, 0, 1});
  Wait(0.3);
  // The root takes hold while the stick is still pushed, and it is let go only afterwards. Were
  // that release lost, he would walk on once the root ends, so his place is watched for four
  // seconds.
  me->ApplyAction(kRoot, *foe, foe->Pos());
  Wait(0.2);
  Steer({});
  Wait(0.2);
  Vector3 before = me->Pos();
  Wait(4);
  EXPECT_LT(Vector3::Distance(me->Pos(), before), 0.01f);
  ExpectInPlace(*me);
}

TEST_F(Statuses, WhoIsStunnedNeitherDancesNorUsesHisBag) {
  constexpr int32_t kPotion = 572;
  LineUp(kMika, 4);
  int32_t cell = me->self.AddToBag(*Mine().Spawn(kPotion, {}).entity, 0);
  auto ask = [&](int32_t reqType, const auto& req) {
    // Stays -1 if no answer comes within the wait, so an expected 0 is a real consent. The answer
    // must arrive before `ask` returns, as the callback writes to this local.
    int32_t refusal = -1;
    GameNetUtils::GameRPC(reqType, req, [&](int32_t code) { refusal = code; });
    Wait(0.2);
    return refusal;
  };
  auto dance = New<ExtraAnimationRequest>();
  dance->AnimationId = 1200;
  EXPECT_EQ(ask(ReqType::GAME_EXTRA_ANIMATION, dance), 0);
  me->ApplyAction(kStun, *foe, foe->Pos());
  EXPECT_EQ(ask(ReqType::GAME_EXTRA_ANIMATION, dance), ErrCode::ACTION_DISCARD);
  EXPECT_EQ(ask(ReqType::GAME_BAG_CLICK, cell), ErrCode::ACTION_DISCARD);
  EXPECT_TRUE(me->Doing(Stun));
  Wait(1.2);
  // The same cell is accepted now, so it was the stun that refused it.
  EXPECT_EQ(ask(ReqType::GAME_BAG_CLICK, cell), 0);
}

TEST_F(Statuses, NobodyIsGrabbedOutOfARoll) {
  LineUp(kBran, 1);
  foe->UseSkill(1, {Quaternion::Identity(), true});
  EXPECT_EQ(me->Catch(*foe), ErrCode::CHARACTER_CANNOT_BE_PICKED);
  // The roll is over by now. The same grab succeeds, so it was the roll that prevented it.
  Wait(1);
  foe->Place(me->Pos());
  EXPECT_EQ(me->Catch(*foe), 0);

  for (int32_t weapon : {kPlungerGun, kButterflyNet}) {
    SCOPED_TRACE(weapon);
    LineUp(kBran, weapon == kButterflyNet ? 2.5f : 4, weapon);
    foe->ReceiveGear(kHammer);
    foe->FillAnger();
    // He rolls towards the shooter, so he comes to the net or the plunger instead of getting away.
    foe->UseSkill(1, {RotationTo(foe->Pos(), me->Pos()), true});
    me->PressAttack(aim);
    me->ReleaseAttack(aim, /*canceled=*/false);
    Watch(0.35);
    EXPECT_FALSE(onFoe.contains(Catched));
    // A net can take the weapon of somebody it can't hold, but a roll protects that as well.
    EXPECT_TRUE(foe->weapon);
  }
}

TEST_F(Statuses, WhoGrabsAFoeIsSeenAgain) {
  LineUp(kSuri, 2);
  ASSERT_EQ(me->UseSkill(0, aim), 0);
  // All three must hold at once: he is still hidden, the foe is stunned and a grab is allowed.
  // Otherwise the check below would prove nothing.
  ASSERT_TRUE(WaitUntil([&] { return me->Doing(Hide) && foe->Doing(Stun) && me->Can(CatchCharacter); }, 2));
  ASSERT_EQ(me->Catch(*foe), 0);
  EXPECT_FALSE(me->Hidden());
}

TEST_F(Statuses, WhoHidesInACarrierIsFreeWhenItFalls) {
  LineUp(kMika, 4);
  me->Attach(*foe, 60);
  Wait(0.5);
  ASSERT_FALSE(me->Can(Move));
  ASSERT_TRUE(Shown(*me).ActionHandler->IsCurrentActionType(Attach));

  // The carrier falls with the other still inside. He must be free on the server and on the
  // client, and both must agree where he stands.
  foe->Hurt(foe->self.Hp());
  Wait(0.3);
  EXPECT_TRUE(me->Can(Move));
  EXPECT_FALSE(Shown(*me).ActionHandler->IsCurrentActionType(Attach));
  ExpectInPlace(*me);
}

TEST_F(Statuses, ANetTakesTheWeaponOfWhomItCantHoldButNoBall) {
  for (int32_t held : {kHammer, kBall}) {
    SCOPED_TRACE(held);
    LineUp(kBran, 2.5f, kButterflyNet);
    foe->ReceiveGear(held);
    // Makes him impossible to hold for longer than the swing takes, so that only his weapon is at
    // stake.
    foe->AddStatus(SuperArmor, 5);
    me->PressAttack(aim);
    me->ReleaseAttack(aim, /*canceled=*/false);
    Watch(0.35);
    EXPECT_EQ(bool(foe->weapon), held == kBall);
  }
}

TEST_F(Statuses, WhoSwingsANetInVainReadsWhy) {
  LineUp(kBran, 8, kButterflyNet);
  Text words;
  LocalEventManager::Instance()->OnSpeek.Add(this, [&](Node*, const Text& text, float) { words = text; });
  // Returns the last words heard. If the second swing brought none, the first message would still
  // be there and fail the second check.
  auto swing = [&] {
    me->PressAttack(aim);
    me->ReleaseAttack(aim, /*canceled=*/false);
    Watch(0.8);
    return words;
  };
  EXPECT_EQ(swing(), LanguageManager::GetText("game_message_4"));  // nothing there
  Wait(1);
  // On the line to the foe, at the distance from which the net reaches in the other tests.
  Mine().Spawn(kBall, me->Pos() + (foe->Pos() - me->Pos()).Normalized() * 2.5f);
  EXPECT_EQ(swing(), LanguageManager::GetText("game_message_2"));  // too big
}

TEST_F(Statuses, ASkillThatABlowInterruptsIsBrokenOff) {
  for (bool hit : {true, false}) {
    LineUp(kOtto, 4);
    me->UseSkill(0, aim);
    Wait(0.15);
    auto skill = GameObjectManager::Find<SkillScenario>(Mine().All<sim::Cast>().at(0)->Id());
    ASSERT_TRUE(skill);
    if (hit) me->ApplyAction(kKnock, *foe, foe->Pos());
    // The client's skill ends in either case, and only IsBreak tells whether it was cut short. The
    // round without a blow shows that the mark isn't always set.
    ASSERT_TRUE(WaitUntil([&] { return skill->myActionEnd; }, 2));
    EXPECT_EQ(skill->IsBreak, hit);
  }
}

TEST_F(Statuses, WhatRollsOverPeopleIsHeardAndNamed) {
  LineUp(kMika, 4);
  auto& boulder = Mine().Spawn(kBoulder, {-14, 0, -3});
  me->Place({-14, 0, 4});
  me->AnnouncePose();
  auto roll = [&] { boulder.TakeBlow({.source = *foe, .skill = sim::SkillOf(kPunch), .from = foe->Pos()}); };
  roll();
  Wait(1.2);
  EXPECT_EQ(Lost(*me), 400);
  EXPECT_TRUE(me->Doing(Flat));
  EXPECT_TRUE(heard.contains("hit"));
  Wait(8);
  // Leaves one point of health, so that the next pass of the boulder kills him.
  me->Hurt(me->self.Hp() - 1);
  // The first pass made sounds, too, and only those of the deadly one may count below.
  heard.clear();
  roll();
  ASSERT_TRUE(WaitUntil([&] { return IsOpen("MeRelivePanel"); }, 5));
  Wait(1);
  SavePicture("boulder");
  EXPECT_EQ(TextOf("MeRelivePanel/Text"), LanguageManager::GetText("killer_741"));
  EXPECT_FALSE(heard.contains("puff")) << "the dead stay flat";
}

TEST_F(Statuses, WhoHasGrownStrikesAndAimsAsFarAsHisMarks) {
  auto aimsAt = [&](int32_t hero, int32_t weapon, bool grown) {
    LineUp(hero, 4, weapon);
    if (grown) me->ApplyAction(kGrow, *me, me->Pos());
    // Far beyond any reach here, so the cast has to pull the target in to its own range, and that
    // distance is what gets measured.
    sim::Aim far{.rot = aim.rot, .exact = true, .target = me->Pos() + Vector3{50, 0, 0}};
    auto& cast = me->StartCast(weapon ? me->AttackSkill() : sim::SkillOf(me->info.GetSkill(0)), far, me->weapon);
    return Vector3::Distance(cast.self.TargetPos, me->Pos());
  };
  EXPECT_NEAR(aimsAt(kMika, 0, /*grown=*/false), 8, 0.05f);
  // Grown to 1.6 times his size: 8 becomes 12.8.
  EXPECT_NEAR(aimsAt(kMika, 0, /*grown=*/true), 12.8f, 0.05f);
  EXPECT_NEAR(aimsAt(kOtto, kStarWand, /*grown=*/false), 6.9f, 0.05f);

  auto whirlHits = [&](const std::function<void()>& grow) {
    // The nearest point of the foe is 3.15 away, just out of the whirl's usual reach.
    LineUp(kBran, 3.2f + 0.3f);  // the foe's body has a radius of 0.35
    // Comes after LineUp, so that the distance is the same in each case and only the reach
    // differs.
    grow();
    Wait(0.1);
    me->UseSkill(0, aim);
    Wait(0.4);
    return Lost(*foe) > 0;
  };
  EXPECT_FALSE(whirlHits([] {}));
  EXPECT_TRUE(whirlHits([&] { me->ApplyAction(kGrow, *me, me->Pos()); }));
  EXPECT_TRUE(whirlHits([&] { Learns(PropType::AttackRangeScaleZ, 6000); }));
}

TEST_F(Statuses, WhoStandsInTheMiddleOfABlowMayBeHurtMore) {
  LineUp(kMika, 1);
  Learns(PropType::CenterRangeAttackScale, 5000);
  me->StartCast(sim::SkillOf(kWhirl), aim);  // 330 within 2 m
  Wait(0.3);
  // A quarter more than 330 is 412.5, and the fraction is dropped.
  EXPECT_EQ(Lost(*foe), 412);
}

TEST_F(Statuses, AThrownWeaponGoesThroughPeopleOrBouncesIfItsThrowerCan) {
  struct {
    PropType skill;
    // The first two rows share a place and differ only in the property. More health does nothing
    // for a throw, so that row shows that the second foe isn't hit anyway.
    Vector3 second;  // where a second foe stands
  } throws[] = {
      {PropType::MaxHp, {-13, 0, 3}}, {PropType::Penetrate, {-13, 0, 3}}, {PropType::ThrowReboundCount, {-15, 0, -1}}};
  for (auto& [skill, second] : throws) {
    LineUp(kMika, 3, kHammer);
    auto& dummy = static_cast<sim::Fighter&>(Mine().Spawn(kDummy, second));
    Learns(skill, 1);
    me->ThrowOrPickUp(aim);
    Wait(1.5);
    EXPECT_GT(Lost(*foe), 0);
    EXPECT_EQ(Lost(dummy) > 0, skill != PropType::MaxHp);
    // Otherwise it would still stand there in the next round and could stop that throw.
    Mine().Remove(dummy);
  }
}

TEST_F(Statuses, WhatTheirSourceHasMakesThemStronger) {
  LineUp(kMika, 4);
  Learns(PropType::BuffSpeedScale, 5000);
  Suffers(kSlow);
  Wait(0.1);
  // 5000 adds half to the effect: 40 % becomes 60 %, and 40 % of 42000 is 16800.
  EXPECT_NEAR(Shown(*foe).GetSpeed(), 16800, 1);  // 60 % slower in place of 40 %
}

TEST_F(Statuses, TheGroundTheGasAndAFallAreHeard) {
  LineUp(kMika, 4);
  for (auto [effect, sound] : {std::pair{1006, "bubble"}, {1007, "fire"}, {1008, "hit_heavy"}}) {
    heard.clear();
    me->Hurt(10, {.effectId = effect});
    Wait(0.3);
    EXPECT_TRUE(heard.contains(sound)) << sound;
  }
}

TEST_F(Statuses, WhoLosesHisBarrelIsNotCoveredByIt) {
  LineUp(kMika, 4);
  auto& bin = Mine().Spawn(1043, {-18, 0, 9});
  me->ReceiveGear(kBarrel);
  me->ReleaseAttack(aim, /*canceled=*/false);
  // Single steps, as he has to stand on the bin around the moment when the barrel leaves his
  // hands.
  Mine().Step();
  Mine().Step();
  me->Place(bin.Pos());
  Mine().Step();
  EXPECT_FALSE(me->weapon);
  Wait(0.3);
  EXPECT_FALSE(me->Doing(Covered));
}

TEST_F(Statuses, AStepsOwnEffectEndsWithItOrWithAHit) {
  // The skill's content is edited in place, and later tests may use it, so the copy below is put
  // back at the end. An ASSERT in the loop would return before that.
  auto& flight = const_cast<HitInfoTrack&>(sim::SkillOf(31201).TriggerList[1].To<HitInfoTrack>());
  auto authored = flight;
  flight.ClientTriggerId = 1208;
  // The flight goes on past the foe and far beyond him, so there is time between the hit and its
  // end in which the effect can be seen.
  flight.EndWhileHit = false;
  flight.TargetPos.z = 16;
  for (bool byHit : {false, true}) {
    flight.HandleEndClientTrigger = byHit;
    LineUp(kMika, 3, kBubbleGun);
    me->PressAttack(aim);
    Step();
    me->ReleaseAttack(aim, /*canceled=*/false);
    EXPECT_TRUE(WaitUntil([] { return bool(Effect("Fast")); }, 0.3));
    EXPECT_TRUE(WaitUntil([&] { return Lost(*foe) > 0; }, 0.5));
    Wait(0.3);
    // Shortly after the hit, the effect is gone only if the hit is to end it. A second later the
    // flight is over and it is gone in both rounds.
    EXPECT_EQ(bool(Effect("Fast")), !byHit);
    Wait(1);
    EXPECT_FALSE(Effect("Fast"));
  }
  flight = authored;
}

// A content's author makes mistakes; the match goes on.
TEST_F(Statuses, NoStepOfASkillEndsTheMatch) {
  LineUp(kBran, 1);
  auto& steps = const_cast<SkillInfo&>(sim::SkillOf(kPunch)).TriggerList;
  auto good = steps;
  // Builds a bare step: it names a type but has none of the fields that a step of this type
  // brings.
  auto odd = [&](SkillTriggerType type) {
    return sim::Filled<SkillTriggerInfo>([&](auto& step) {
      step.TriggerType = type;
      step.StartTime = 0.05f;
    });
  };
  // The good step comes last, so the foe is hurt only if the three bad ones before it are passed
  // over.
  steps = {nullptr, odd(SkillTriggerType::HitSelf), odd(SkillTriggerType::CostBullet), good[0]};
  // Announced before the attack, as the errors appear while it runs.
  for (auto* error : {"has no step HitSelf", "cast", "empty reference"}) ExpectError(error);
  me->ReleaseAttack(aim, /*canceled=*/false);
  Wait(1);
  EXPECT_FALSE(result);
  EXPECT_GT(Lost(*foe), 0);
  steps = good;
}

struct Bystanders : GameServerTest {};

TEST_F(Bystanders, ATrapSparesWhoHasLaidItAndCatchesHisFoes) {
  ASSERT_TRUE(EnterMatch(5));
  MyFighter().ReceiveGear(574);
  Wait(0.5);
  SavePicture("trap_in_the_bag");
  Click("ItemSlot/Content");
  Wait(1);
  sim::Body* trap = nullptr;
  for (auto* item : Mine().All<sim::Pickup>())
    if (item->ClassId() == 571 && Vector3::Distance(item->Pos(), MyFighter().Pos()) < 0.5f) trap = item;
  ASSERT_TRUE(trap);
  EXPECT_EQ(MainGame().GetEntity(trap->Id()).To<ItemEntity>().SourceInfo.Id, MyFighter().Id());
  // He stands right on his own trap and isn't frozen.
  EXPECT_FALSE(MyFighter().Doing(Freeze));
  Steer({0, 0, -1});
  Wait(0.8);
  Steer({});
  SavePicture("trap");
  // Put down right on the trap, so that it must react without anybody walking.
  auto& dummy = static_cast<sim::Fighter&>(Mine().Spawn(kDummy, trap->Pos()));
  Wait(0.3);
  EXPECT_TRUE(dummy.Doing(Freeze));
  EXPECT_TRUE(trap->gone);
  Wait(2);
  EXPECT_TRUE(dummy.Doing(FreezeSpeed)) << "his limbs are stiff afterwards";
}

TEST_F(Bystanders, WhoHoldsAToyInTheCampBoardsThePlaneWithoutIt) {
  ASSERT_TRUE(EnterLobby());
  ASSERT_TRUE(EnterMatchScene({.gameClassId = 8}));
  ASSERT_TRUE(WaitUntil([] { return bool(Hero()); }));
  MyFighter().ReceiveGear(kBarrel);
  ASSERT_TRUE(WaitUntil([&] { return MyFighter().Doing(RidePlane); }));
  Wait(0.3);
  EXPECT_FALSE(MyFighter().weapon);
  EXPECT_LE(Shown(MyFighter()).Weapon, 0);
  // The barrel isn't just out of his hands: it lies nowhere in the match either.
  EXPECT_EQ(std::ranges::count(Mine().All<sim::WeaponBody>(), kBarrel, &sim::WeaponBody::ClassId), 0);
}

TEST_F(Bystanders, OnlyFriendsSeeWhereWhoHidesAims) {
  ASSERT_TRUE(EnterLobby());
  OtherMatchClient other(*this, "other");
  // On opposite sides and without robots, so the rival is a foe of the one who watches.
  ASSERT_TRUE(EnterMatchScene({.gameClassId = 1, .seats = {{Me().Id, 0}, {other.id, 1}}, .fillWithRobots = false}));
  ASSERT_TRUE(other.JoinMatch());
  ASSERT_TRUE(WaitUntilPlaying());
  auto& rival = *Mine().SeatOf(other.id)->fighter;
  auto marked = [&] { return bool(BroadcastIndicateManager::Instance()->ShownIndicate(rival.Id())); };
  // The other client sends the request, while `marked` reads this client's view, so the mark has
  // to pass through the server. The wait gives it time to arrive.
  auto aims = [&] {
    other.SendCommand(ReqType::GAME_SKILL_INDICATE, sim::Filled<SkillIndicateRequest>([&](auto& req) {
                        req.SkillId = req.IndicateId = 31501;
                        req.TargetPos = rival.Pos();
                        req.TargetRot = rival.Rot();
                      }));
    Wait(0.1);
  };
  aims();
  EXPECT_TRUE(marked());
  rival.AddStatus(Hide, 1);
  aims();
  EXPECT_FALSE(marked());
  // Longer than the hiding lasts, so the next aim is shown again.
  Wait(1.5);
  aims();
  EXPECT_TRUE(marked());

  // The marks of a helper, whom the player steers meanwhile, end with his aim, too.
  constexpr int32_t kHelper = 901;
  auto& helper = dynamic_cast<sim::Fighter&>(Mine().Spawn(kHelper, rival.Pos() + Vector3{1, 0, 0}));
  // While he steers the helper, his aim is marked at the helper and not at himself.
  rival.Control(helper, 5);
  aims();
  auto isHelperMarked = [&] { return bool(BroadcastIndicateManager::Instance()->ShownIndicate(helper.Id())); };
  EXPECT_TRUE(isHelperMarked());
  EXPECT_FALSE(marked());
  other.SendCommand(ReqType::GAME_SKILL_INDICATE_END, New<GameRequestData>());
  Wait(0.1);
  EXPECT_FALSE(isHelperMarked());
  // Control is ended early here, and the same request marks him again.
  rival.EndAction(Control);
  aims();
  EXPECT_TRUE(marked());
  // No message ends this aim. The fall itself must remove the mark, and after his return it takes
  // a new aim to bring it back.
  rival.Hurt(9999, {});
  Wait(0.1);
  EXPECT_FALSE(marked()) << "he has fallen";
  EXPECT_TRUE(WaitUntil([&] { return rival.Alive(); }, 10));
  aims();
  EXPECT_TRUE(marked());

  // The same holds for a rival who drops out, and below for the end of the match: a mark must not
  // outlast whoever aimed.
  Mine().Disconnect(*Mine().SeatOf(other.id));
  Wait(0.1);
  EXPECT_FALSE(marked());

  ASSERT_TRUE(other.JoinMatch());
  aims();
  EXPECT_TRUE(marked());
  Mine().Finish(0);
  Wait(0.1);
  EXPECT_FALSE(marked()) << "the match is over";
}

}  // namespace
