// What single kinds do beyond their paths, and how pairs of them end each other.

#include "battle/actions/action_test.h"
#include "battle/actions/ride_manager.h"
#include "battle/match/follow_camera.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/regions.h"
#include "battle/skills/skill_scenario.h"
#include "game_server/ids.h"
#include "model/moving_entities.h"
#include "protocol/msg_type.h"

namespace {

// ---- ids of classes
constexpr int32_t kRoll = 10010;    // a skill
constexpr int32_t kMintDrop = 562;  // a thing for the bag
constexpr int32_t kHelmet = 9010;

// ---- ids of entities
constexpr int32_t kWeapon = 3;
constexpr int32_t kOther = 4;
constexpr int32_t kSkill = 5;

struct ActionKinds : ActionTest {
  // This overload would hide the one for effects in the base fixture, so that one is brought back
  // below.
  static bool Runs(int32_t id, int32_t cookie) { return ActionAgentOf(FindObject(id))->HasCookiePlaying(cookie); }
  using ActionTest::Runs;

  // Arming takes two actions: the holder's has the given cookie and the weapon's the next one. The
  // weapon's record names the holder's cookie, which ties the two together. After Arm with cookie
  // 10, ending 11 on the weapon drops it.
  static Weapon& Arm(int32_t character, int32_t weaponId, int32_t cookie, int32_t classId = kHammer) {
    auto& weapon = AddEntity<Weapon>(MakeEntity(weaponId, classId));
    StartAction<ArmWeaponActionEntity>(character, cookie, [=](auto& arm) { arm.WeaponId = weaponId; });
    StartAction<WeaponArmedActionEntity>(weaponId, cookie + 1, [=](auto& armed) {
      armed.CharacterId = character;
      armed.ArmWeaponActionCookie = cookie;
    });
    return weapon;
  }
  // Call BeRidden first: the rider's record points at the mount's action by its cookie 10.
  static void Ride(int32_t rider, int32_t seat, int32_t cookie) {
    StartAction<RideActionEntity>(rider, cookie, [=](auto& ride) {
      ride.Time = -1;
      ride.BeenRideCharacterId = kEnemy;
      ride.BeenRideActionCookie = 10;
      ride.Seat = seat;
    });
  }
  static void BeRidden() {
    StartAction<BeenRideActionEntity>(kEnemy, 10, [](auto& mount) {
      // Two seats, both empty at first. The lists of riders and of their cookies run side by side,
      // so they need the same length.
      mount.RiderIds = mount.RideActionCookies = {0, 0};
      mount.ScaleByRider = true;
    });
  }
  static Ref<StatusActionEntity> Boost(int32_t id, int32_t cookie, PropType type, int32_t value) {
    return StartAction<StatusActionEntity>(id, cookie, [=](auto& status) {
      status.ActionType = MyActionType::Status;
      status.Time = -1;
      status.PropKeys = {type};
      status.PropValues = {value};
    });
  }
  // A skill of this class begins, whose configuration is the test's to change.
  static SkillInfo& Info() { return const_cast<SkillInfo&>(*GameEntityManager::GetInfo<SkillInfo>(kRoll)); }
  static void Cast(int32_t caster, int32_t skillId, int32_t cookie, MyActionType type, int32_t weaponId = 0) {
    // The type is changed in the configuration before the skill is made, so that the skill and the
    // action agree on it. The skill has to be in the match before the action that names it starts.
    Info().ActionType = type;
    auto skill = MakeEntity<SkillEntity>(skillId, kRoll);
    skill->SourceInfo.Id = skill->SourceInfo.ExcutorId = caster;
    skill->RelativeStartTime = MainGame().GetRelativeTime();
    skill->WeaponId = weaponId;
    AddEntity(skill);
    StartAction<SkillActionEntity>(caster, cookie, [=](auto& cast) {
      cast.ActionType = type;
      cast.SkillId = skillId;
      cast.Pos = FindObject(caster)->node->Position();
    });
  }
};

TEST_F(ActionKinds, AStatusHandsItsEffectOnToItsLike) {
  struct Case {
    bool transfer;
    int32_t nextEffect;
    MyActionType nextType;
    bool handedOn;
  };
  // The effect passes on only if the old status allows it and the new one has both the same type
  // and the same effect. Each of the later cases breaks one of these conditions.
  for (auto c : {Case{true, kHeld, MyActionType::Stun, true}, Case{false, kHeld, MyActionType::Stun, false},
                 Case{true, kOtherHeld, MyActionType::Stun, false}, Case{true, kHeld, MyActionType::GameEnd, false}}) {
    StartAction<StatusActionEntity>(kEnemy, 1, [=](auto& stun) {
      stun.ActionType = MyActionType::Stun;
      stun.EffectID = kHeld;
      stun.EffectTransfer = c.transfer;
    });

    // Remembered to tell apart a run that goes on from a new run of the same effect, which would
    // look alike by number.
    auto first = Runs(kHeld).at(0);
    StartAction<StatusActionEntity>(kEnemy, 2, [=](auto& next) {
      next.ActionType = c.nextType;
      next.EffectID = c.nextEffect;
    });

    // Handed on or replaced, one effect must run: neither two at once nor a gap.
    ASSERT_EQ(Runs(kHeld).size() + Runs(kOtherHeld).size(), 1);
    EXPECT_EQ(Runs(c.nextEffect).at(0) == first, c.handedOn);
    EndAction(kEnemy, 2);
    EXPECT_EQ(Runs(c.nextEffect).size(), 0);
  }
}

TEST_F(ActionKinds, TwoWhoShareCuresCopyEachOnce) {
  // Each copies the gains of the other. If a copied gain were copied in turn, 100 would go back
  // and forth; both must stand at 1100, not higher.
  StartAction<SyncStatusActionEntity>(kHero, 1, [](auto& sync) { sync.SourceInfo.Id = kEnemy; });
  StartAction<SyncStatusActionEntity>(kEnemy, 1, [](auto& sync) { sync.SourceInfo.Id = kHero; });
  hero->myCharacterEntity()->AddHp(100, ChangeHpType::None, false);
  hero->myCharacterEntity()->AddAnger(30, true);
  for (auto& character : {hero, enemy}) {
    EXPECT_EQ(character->GetHp(), 1100);
    EXPECT_EQ(character->myCharacterEntity()->Anger, 30);
  }
  // Ends the enemy's copying, so that the hero's next 100 no longer reaches him.
  EndAction(kEnemy, 1);
  hero->myCharacterEntity()->AddHp(100, ChangeHpType::None, false);
  EXPECT_EQ(enemy->GetHp(), 1100);
}

TEST_F(ActionKinds, AWalkCatchesUpButThePlayersOwnIsUnderWayAlready) {
  for (int32_t id : {kHero, kEnemy}) {
    StartAction<MoveActionEntity>(id, 1, [=](auto& walk) {
      walk.UserMove = true;
      walk.StartPos = FindObject(id)->node->Position();
      walk.Dir = {0, 0, 5};
      walk.Speed = 20000;
      // The walk began half a second ago. A speed of 20000 is 2 units a second, so after one more
      // second the enemy has gone 1.5 s x 2 = 3 units. The length of Dir, here 5, plays no part.
      // The hero stays, as his own walk isn't driven by the record.
      walk.RelativeStartTime -= 500;
    });
  }
  Wait(1);
  EndAction(kEnemy, 1);
  Wait(0.5);
  EXPECT_TRUE(IsAt(hero->node, {}));
  EXPECT_TRUE(IsAt(enemy->node, {4, 0, 3}));

  StartAction<NavMoveActionEntity>(kEnemy, 2, [](auto& walk) {
    walk.Path = {{4, 0, 3}, {5, 0, 3}, {5, 0, 3}, {5, 0, 7}};
    walk.Speed = 20000;
    // One second late means 2 units at once: one to x = 5, none on the leg without length, one
    // more to z = 4. The whole path of 5 units takes 2.5 s, so 1.7 s more see it through.
    walk.RelativeStartTime -= 1000;
  });
  EXPECT_TRUE(IsAt(enemy->node, {5, 0, 4}));
  Wait(1.7);
  EXPECT_TRUE(IsAt(enemy->node, {5, 0, 7}));
  EXPECT_FALSE(Runs(kEnemy, 2));
}

TEST_F(ActionKinds, ALateKnockBackStillStartsAtItsPlaceAndATransferMovesAFlight) {
  StartAction<KnockBackActionEntity>(kHero, 1, [](auto& push) {
    push.Dir = {0, 0, 1};
    push.Speed = 10;
    push.Length = 2;
    push.AccelerateLength = 1;
    push.MaxLength = 4;
    // The delay is not made up for: after 0.2 s at speed 10 the hero is at 2, while a push that
    // had caught up would already be at its maximum of 4.
    push.RelativeStartTime -= 1000;
  });
  Wait(0.2);
  EXPECT_TRUE(IsAt(hero->node, {0, 0, 2}));
  Wait(0.45);
  EXPECT_TRUE(IsAt(hero->node, {0, 0, 4}));
  EXPECT_FALSE(Runs(kHero, 1));

  // Both flights carry the cookie 2, the one that the enemy runs and the one that the portal
  // lists.
  auto flight = [](Vector3 from) {
    return MakeAction<LinearFlyActionEntity>(2, [=](auto& fly) {
      fly.Pos = from;
      fly.Rot = Quaternion::Identity();
      fly.Speed = 3;
      fly.Length = 6;
    });
  };

  StartAction(kEnemy, flight({}));
  Wait(1);
  for (int32_t id : {kHero, kEnemy}) {
    // The listed flight replaces one that is running. The enemy has it and flies on from x = 20, 3
    // units in a second; the hero has none and stays where the portal put him.
    StartAction<TransferActionEntity>(id, 3, [&](auto& portal) {
      portal.ActionType = MyActionType::Status;
      portal.Pos = {9, 0, 9};
      portal.ActionList = {flight({20, 0, 0})};
    });
  }
  Wait(1);
  EXPECT_TRUE(IsAt(hero->node, {9, 0, 9}));
  EXPECT_TRUE(IsAt(enemy->node, {20, 0, 3}));
}

TEST_F(ActionKinds, OnlyThePlayersOwnFallHoldsTheCamera) {
  // The enemy falls first: after the hero's fall the camera is held anyway, and a wrong hold by
  // the enemy would no longer show.
  for (int32_t id : {kEnemy, kHero}) {
    StartAction<FallActionEntity>(id, 1, [](auto& fall) { fall.Speed = {4, 0, 0}; });
    EXPECT_EQ(FollowCameraController::Instance()->Pause, id == kHero);
  }
  Wait(3);
  // After 3 s at speed 4 he is at x = 4 and not 12, so the sideways speed doesn't last for the
  // whole fall.
  EXPECT_TRUE(IsAt(hero->node, {4, -45, 0}));
}

TEST_F(ActionKinds, ASkillCostsChangesItsTypeOnceAndCoolsDown) {
  auto& info = Info();
  // The main part takes 0.2 s: at 0.15 the action still has its first type, at 0.35 the type for
  // the end. It then goes on until the skill reports its end.
  info.MainActionLength = 0.2f;
  info.CostAnger = 30;
  info.Cd = 3;
  info.IntonateLength = 0.1f;
  hero->myCharacterEntity()->SetAnger(100);
  Cast(kHero, kSkill, 1, MyActionType::MovableSkill);
  EXPECT_EQ(hero->myCharacterEntity()->Anger, 70);
  Wait(0.15);
  EXPECT_TRUE(hero->myActionAgent->IsCurrentMovableSkill());
  Wait(0.2);
  EXPECT_TRUE(hero->myActionAgent->IsCurrentOnlyActionType(MyActionType::MovableSkillEnd));
  FindObject<SkillScenario>(kSkill)->NotifyEnd(0, false);
  Step();
  EXPECT_TRUE(hero->myActionAgent->IsCurrentIdle());
  // About 0.4 s of the 3 have passed by now, which leaves some 2.6.
  EXPECT_GT(hero->GetCdRemain(kRoll), 2.5f);

  auto& weapon = Arm(kEnemy, kWeapon, 10);
  for (double time : {0.05, 0.15}) {  // broken off while it winds up, and afterwards
    // A new skill id for each pass, since the first skill is not removed here. The settings above
    // still hold, with 0.1 s for the wind-up. Breaking off at 0.05 costs no cooldown, at 0.15 it
    // does. The early case has to come first, or the cooldown of the other would still be running.
    Cast(kEnemy, time < 0.1 ? 6 : 7, 1, MyActionType::Skill, kWeapon);
    EXPECT_TRUE(weapon.IsInSkill());
    Wait(time);
    FindObject<MyCharacter>(kEnemy)->myActionAgent->RefreshActions();  // as after a lost link: the strike goes on
    EXPECT_TRUE(weapon.IsInSkill());
    EXPECT_FALSE(weapon.IsInCd());
    EndAction(kEnemy, 1, true);
    EXPECT_FALSE(weapon.IsInSkill());
    EXPECT_EQ(weapon.IsInCd(), time > 0.1);
  }
}

TEST_F(ActionKinds, DeathPaysAngerToEnemiesOnlyAndRevivalNeverTakesHealth) {
  auto& killer = *hero->myCharacterEntity();
  auto& victim = *enemy->myCharacterEntity();
  killer.AddPassivePropDict({{PropType::KillAnger, 500}});
  std::string told;
  enemy->OnDie.Add(this, [&](MyCharacter*, MyGameObject* by) { told += hero.get() == by ? "killed " : "died "; });
  enemy->OnRelive.Add(this, [&](MyCharacter*) { told += "back "; });
  // The hero's own faction first: anger adds up, so after a paid death the unpaid one couldn't be
  // told from it.
  for (int32_t faction : {0, 1}) {
    victim.Faction = faction;
    StartAction<DieActionEntity>(kEnemy, 1, [](auto& death) { death.SourceInfo.Id = kHero; });
    EXPECT_FALSE(enemy->myMoveAgent->GetMoveEnable());
    EXPECT_EQ(killer.Anger > 0, faction == 1);
    EndAction(kEnemy, 1);
  }
  EXPECT_EQ(told, "killed back killed back ");
  // He has 1000. A revival with 500 leaves them to him, one with 1500 raises him to that.
  for (auto [hp, after] : {std::pair{500, 1000}, {1500, 1500}}) {
    StartAction<ReliveActionEntity>(kEnemy, 2, [life = hp](auto& relive) { relive.Hp = life; });
    EXPECT_EQ(victim.Hp(), after);
  }
}

TEST_F(ActionKinds, AWeaponHidesWithItsHolderAndFromTheFirstHidingToTheLast) {
  auto& weapon = Arm(kEnemy, kWeapon, 10);
  EXPECT_TRUE(weapon.node->IsBelow(*enemy->node));
  StartAction<DisableActionEntity>(kEnemy, 1, [](auto&) {});
  EXPECT_FALSE(weapon.Visible());
  EndAction(kEnemy, 1);
  EXPECT_TRUE(weapon.Visible());
  // Two hidings overlap. The end of the first must not show the weapon while the second still
  // runs, so they have to be counted.
  for (int32_t cookie : {2, 3}) StartAction<HideWeaponActionEntity>(kEnemy, cookie, [](auto& hide) { hide.Time = -1; });
  EndAction(kEnemy, 2);
  EXPECT_FALSE(weapon.Visible());
  EndAction(kEnemy, 3);
  EXPECT_TRUE(weapon.Visible());

  // Ending the weapon's half with a place drops it there. The holder's half ends along with it,
  // and both sides forget each other.
  EndAction(kWeapon, 11, false, Vector3{7, 1, 7});
  EXPECT_TRUE(IsAt(weapon.node, {7, 1, 7}));
  EXPECT_TRUE(enemy->myActionAgent->IsCurrentIdle() && !enemy->myEquipAgent->myWeapon && !weapon.myOwner);
}

TEST_F(ActionKinds, AWeaponStaysInSightWhenItsHolderShowsAnotherBody) {
  auto& weapon = Arm(kHero, kWeapon, 1);
  auto shape = ReadTemplate(Json::Parse(R"({"use": "Bundles/Models/Character/101", "name": "Cart", "active": false,
                                            "MyBody": {}, "AnimationControllerDorov": {}})"),
                            "test");
  auto cart = shape->Copy(hero->node)->Get<MyBody>();
  cart->FindMissingParts();
  auto& bodies = *hero->myBodyAgent;
  // The new body is inactive and joins the list by hand, so Init has to run again to take it in.
  bodies.myBodys.push_back(cart);
  bodies.Init();
  auto* hand = weapon.node->Parent();
  // If the weapon hung on the hero's node itself, switching the body would prove nothing about the
  // hand.
  ASSERT_NE(hand, hero->node);

  // The hand goes out with the old body, and a weapon left below it would vanish too. It has to
  // move elsewhere meanwhile and find the same hand again on the way back.
  bodies.SwitchBody("Cart", /*resetWeapon=*/false);
  EXPECT_FALSE(hand->IsActive());
  EXPECT_TRUE(weapon.node->IsActive());
  bodies.SwitchBody("Body", /*resetWeapon=*/false);
  EXPECT_EQ(weapon.node->Parent(), hand);
}

TEST_F(ActionKinds, AWeaponOutlivesItsHolderAndComesBackFromAnAimAtItsSize) {
  // Weak, because the question below is whether the weapon survives its holder.
  Weak weapon = &Arm(kEnemy, kWeapon, 10, kLongGun);
  Vector3 size = weapon->node->Scale();
  StartAction<AimActionEntity>(kEnemy, 1, [](auto& aim) { aim.WeaponId = kWeapon; });
  StartAction<WeaponAimActionEntity>(kWeapon, 2, [](auto& aim) { aim.CharacterId = kEnemy; });
  // While he aims the weapon stands free in the scene, so it no longer hides with its parent. His
  // visibility has to be passed on to it, as the loop checks.
  EXPECT_FALSE(weapon->node->Parent());
  for (bool isSeen : {false, true}) {  // He goes into the grass, and is seen again when he fires.
    enemy->SetVisible(isSeen, VisibleFlag::FADE);
    EXPECT_EQ(weapon->Visible(), isSeen);
  }
  // Spoils the size on purpose: the way back to the hand must restore the one from before the aim
  // and not keep what it finds. Ending the holder's aim ends the weapon's too.
  weapon->node->SetLocalScale(0);
  EndAction(kEnemy, 1);
  EXPECT_FALSE(Runs(kWeapon, 2));
  EXPECT_TRUE(weapon->node->IsBelow(*enemy->node));
  EXPECT_NEAR(weapon->node->Scale().x, size.x, 0.001f);
  // The weapon hangs below his node again, so it has to be taken off before that node is
  // destroyed. Its own action is still there and must end without a holder.
  RemoveEntity(kEnemy);
  Step();
  ASSERT_TRUE(weapon);
  EndAction(kWeapon, 11);
}

TEST_F(ActionKinds, AThrownWeaponLandsOnceAndWears) {
  auto& weapon = AddEntity<Weapon>(MakeEntity(kWeapon, kHammer));
  weapon.myWeaponEntity()->Quality = 10;
  StartAction<WeaponFlyActionEntity>(kWeapon, 1, [](auto& fly) {
    fly.StartPos = {0, 1, 0};
    fly.Speed = 4;
    fly.Dist = 4;
    fly.Cost = 3;
    fly.TargetId = kEnemy;
    // 250 ms at speed 4 make one unit, so the weapon starts at x = 1. The other 3 units take 0.75
    // s, and the wait of 1 s goes past the landing. The cost of 3 is taken once: 10 - 3 = 7.
    fly.RelativeStartTime -= 250;
  });
  EXPECT_TRUE(IsAt(weapon.node, {1, 1, 0}));
  Wait(1);
  EXPECT_FALSE(Runs(kWeapon, 1));
  EXPECT_TRUE(IsAt(weapon.node, weapon.ToGround({4, 1, 0}, Quaternion::Euler(0, 90, 0))));
  EXPECT_EQ(weapon.myWeaponEntity()->Quality, 7);
}

TEST_F(ActionKinds, TheDriverSteersAndGrowsHisMountWhichIsFreeWithTheLastRider) {
  auto& passenger = AddEntity<MyCharacter>(MakeHero(kOther, 0));
  Boost(kHero, 5, PropType::Scale, 2000);
  // Taken before anyone sits down. A mount gains what its driver has above 10000, the normal size,
  // and loses exactly that when he gets off; the passenger on seat 1 adds nothing.
  int32_t scale = enemy->GetBattleProp(PropType::Scale);
  BeRidden();
  Ride(kHero, 0, 1);
  Ride(kOther, 1, 2);
  EXPECT_EQ(MeManager::MainMoveCharacter(), enemy);
  EXPECT_EQ(MeManager::Instance()->GetFollowEntity(kHero), kEnemy);
  EXPECT_EQ(enemy->GetBattleProp(PropType::Scale), scale + hero->GetBattleProp(PropType::Scale) - 10000);
  EXPECT_TRUE(passenger.node->IsBelow(*enemy->node));

  // The driver is put down at the given place and steers himself again. The mount's action lasts,
  // since seat 1 is still taken, and ends with that rider.
  EndAction(kHero, 1, false, Vector3{1, 0, 1});
  EXPECT_TRUE(IsAt(hero->node, {1, 0, 1}));
  EXPECT_EQ(MeManager::MainMoveCharacter(), hero);
  EXPECT_EQ(enemy->GetBattleProp(PropType::Scale), scale);
  EXPECT_TRUE(Runs(kEnemy, 10));
  EndAction(kOther, 2);
  EXPECT_FALSE(Runs(kEnemy, 10));

  BeRidden();
  Ride(kHero, 0, 3);
  // The rider's node is below the mount's and must be freed before the mount goes. He then has to
  // be able to walk again without any record that ends his ride.
  RemoveEntity(kEnemy);
  Step();
  ASSERT_TRUE(hero);
  EXPECT_TRUE(!Runs(kHero, 3) && hero->myMoveAgent->GetMoveEnable());
}

TEST_F(ActionKinds, EitherHalfOfAPairEndsTheOther) {
  // A pair is started, ended from the other side, started again and ended from the hero's side.
  // The first way always stops both halves; whether the second does is up to heroEndsOther.
  struct Pair {
    const char* name;
    std::function<void()> start;  // the hero's half has the cookie 1, the other's 2
    int32_t other;
    bool heroEndsOther;
  };
  AddEntity(MakeEntity(kWeapon, kHammer));
  AddEntity(MakeEntity(kOther, kHelmet));
  Pair pairs[] = {
      {"control",
       [] {
         // The controlled half starts first here and the catching one further down starts with the
         // hero's. Each names the cookie of the other, so a half may point at an action that
         // doesn't exist yet.
         StartAction<BeenControlActionEntity>(kEnemy, 2, [](auto& record) {
           record.ControllerId = kHero;
           record.ControlActionCookie = 1;
         });
         StartAction<ControlActionEntity>(kHero, 1, [](auto& record) {
           record.BeenControlCharacterId = kEnemy;
           record.BeenControlActionCookie = 2;
         });
         EXPECT_EQ(MeManager::MainControlCharacter()->myEntity->Id, kEnemy);
       },
       kEnemy, true},
      {"attach",
       [] {
         StartAction<AttachedActionEntity>(kEnemy, 2, [](auto& record) {
           record.SourceInfo.Id = kHero;
           record.AttachActionCookie = 1;
         });
         StartAction<AttachActionEntity>(kHero, 1, [](auto& record) {
           record.TargetId = kEnemy;
           record.AttachedActionCookie = 2;
         });
       },
       kEnemy, true},
      {"catch",
       [] {
         StartAction<CatchCharacterActionEntity>(kHero, 1, [](auto& record) { record.CatchedCharacterId = kEnemy; });
         StartAction<CatchedActionEntity>(kEnemy, 2, [](auto& record) {
           record.CatchCharacterId = kHero;
           record.CatchCookie = 1;
         });
       },
       kEnemy, false},
      {"spare",
       [] {
         StartAction<SpareWeaponActionEntity>(kHero, 1, [](auto& record) { record.WeaponId = kWeapon; });
         StartAction<WeaponSparedActionEntity>(kWeapon, 2, [](auto& record) { record.CharacterId = kHero; });
       },
       kWeapon, true},
      {"cover",
       [] {
         StartAction<CoveredActionEntity>(kHero, 1, [](auto& record) { record.WeaponId = kWeapon; });
         StartAction<WeaponCoverActionEntity>(kWeapon, 2, [](auto& record) { record.CharacterId = kHero; });
       },
       kWeapon, true},
      {"accessory",
       [] {
         StartAction<WearAccessoryActionEntity>(kHero, 1, [](auto& record) { record.AccessoryId = kOther; });
         StartAction<AccessoryWearedActionEntity>(kOther, 2, [](auto& record) {
           record.CharacterId = kHero;
           record.WearCookie = 1;
         });
       },
       kOther, false}};
  for (auto& pair : pairs) {
    SCOPED_TRACE(pair.name);
    pair.start();
    // Both halves must run before one is ended, or the checks below would pass for a pair that
    // never formed.
    ASSERT_TRUE(Runs(kHero, 1) && Runs(pair.other, 2));
    EndAction(pair.other, 2);
    EXPECT_FALSE(Runs(kHero, 1));
    pair.start();
    EndAction(kHero, 1);
    EXPECT_EQ(Runs(pair.other, 2), !pair.heroEndsOther);
    // Clears a half that outlived the hero's, so that the next pair starts from nothing. If it has
    // ended already, this changes nothing.
    EndAction(pair.other, 2);
    EXPECT_TRUE(hero->Visible() && hero->SelfVisible() && MeManager::MainControlCharacter() == hero);
  }
}

TEST_F(ActionKinds, ACatchRestartsTheOneOfWhomItCatchesEvenInACircle) {
  auto grab = [](int32_t id, int32_t caught) {
    StartAction<CatchCharacterActionEntity>(id, 1, [=](auto& grip) {
      grip.Time = 1;
      grip.CatchedCharacterId = caught;
      // With this flag a catch restarts the catch that its own victim holds. The enemy's lasts 1 s
      // and would be over at 1.0; restarted at 0.8 it still runs at 1.6. The two hold each other,
      // so a restart must not set off the next one without end.
      grip.UpdateCatchState = true;
    });
  };
  grab(kEnemy, kHero);
  Wait(0.8);
  grab(kHero, kEnemy);
  Wait(0.8);
  EXPECT_TRUE(Runs(kEnemy, 1));
}

TEST_F(ActionKinds, AnItemFliesOnToWhereItsTargetWasLastSeen) {
  auto& item = AddEntity(MakeEntity(kOther, kMintDrop));
  StartAction<ItemMoveActionEntity>(kOther, 1, [](auto& move) {
    move.StartPos = {4, 0, 4};
    move.TargetObj = kEnemy;
    // From z = 4 to the enemy at z = 0 at 2 units a second takes 2 s. He is removed halfway, and
    // the item still has to arrive at the place where he stood and end there.
    move.Speed = 2;
    move.StartScale = 1;
  });
  Wait(1);
  RemoveEntity(kEnemy);
  Wait(1.1);
  EXPECT_TRUE(IsAt(item.node, {4, 0, 0}));
  EXPECT_FALSE(Runs(kOther, 1));
}

TEST_F(ActionKinds, ThePlayerSeesUnderHisOwnRoofOnly) {
  auto& roof = *AddEntity<RoofRegionObject>(MakeEntity(kOther, 1044)).myRoof;
  auto enter = [](int32_t id) { StartAction<HideRoofActionEntity>(id, 1, [](auto& under) { under.RoofId = kOther; }); };
  // The enemy enters first, while the roof is still shown; after the hero has gone in, a wrong
  // reaction to the enemy couldn't be seen.
  enter(kEnemy);
  EXPECT_TRUE(roof.IsActive());
  enter(kHero);
  EXPECT_FALSE(roof.IsActive());
  EndAction(kHero, 1);
  EXPECT_TRUE(roof.IsActive());
}

TEST_F(ActionKinds, AHookDragsItsCatchHomeAndCoolsDownForEnemiesOnly) {
  auto& hook = Arm(kHero, kWeapon, 10, kPlungerGun);
  ASSERT_TRUE(hook.myFlyPart);
  Node* part = hook.myFlyPart.get();
  Node* slot = part->Parent();
  // The catch is carried by the flying part itself, so its place can be read from the part.
  hook.myCatchSlot = part;
  // The friend comes first, because the cooldown that an enemy causes would still be there in a
  // second pass.
  for (int32_t faction : {0, 1}) {
    enemy->myCharacterEntity()->Faction = faction;
    StartAction<WeaponPartFlyActionEntity>(kWeapon, 1, [](auto& fly) {
      fly.Rot = Quaternion::Euler(0, 90, 0);
      fly.Speed = 10;
      fly.MaxLength = 4;
    });
    // 4 units at speed 10 take 0.4 s; the rest shows that the part waits at its full length.
    Wait(0.6);
    EXPECT_TRUE(IsAt(part, {4, 0, 0}));

    StartAction<WeaponPartBackActionEntity>(kWeapon, 2, [](auto& back) {
      back.StartPos = {4, 0, 0};
      back.Speed = 10;
      back.StartDelay = 0.5f;
    });
    StartAction<CatchedByWeaponPartActionEntity>(kEnemy, 1, [](auto& caught) {
      caught.SourceInfo.Id = kHero;
      caught.CatchWeaponId = kWeapon;
      caught.DropDelay = 0.2f;
      caught.Cd = 5;
    });

    // Just short of the delay of 0.5 s, so neither has moved yet. The way back takes 0.4 s more,
    // and after another second the part is in its slot with the enemy beside it.
    Wait(0.45);
    EXPECT_TRUE(IsAt(enemy->node, {4, 0, 0}));
    Wait(1);
    EXPECT_EQ(part->Parent(), slot);
    EXPECT_TRUE(IsAt(enemy->node, hook.GetPartPos()));
    EndAction(kEnemy, 1);
    EXPECT_EQ(hook.IsInCd(), faction == 1);
  }

  // An action that leaves the part out and then ends must not leave it outside the weapon: it has
  // to be below its slot when the weapon is removed, or it would stay behind in the scene.
  StartAction<WeaponPartStayActionEntity>(kWeapon, 3, [](auto& stay) { stay.CureCharacterId = kEnemy; });
  EndAction(kWeapon, 3);
  hook.DoRemove(false);
  EXPECT_EQ(part->Parent(), slot) << "it goes with its weapon";
}

TEST_F(ActionKinds, AnItemIsInTheBagOnceAndHopsOutOfIt) {
  auto& item = AddEntity(MakeEntity(kOther, kMintDrop));
  auto& bag = hero->myCharacterEntity()->Bag;
  StartAction<InBagActionEntity>(kOther, 1, [](auto& in) {
    in.CharacterId = kHero;
    in.BagIndex = 2;
  });
  // A refresh runs the record again, and the item must not be entered in slot 2 a second time.
  ActionAgentOf(&item)->RefreshActions();
  EXPECT_EQ(bag.at(2)->Entities, List<int32_t>{kOther});
  EXPECT_FALSE(item.node->IsActive());
  // Taken out with a place to go to: the slot is empty at once, while the item takes a moment to
  // land. The helper node that it flew towards must be gone afterwards.
  EndAction(kOther, 1, false, Vector3{2, 0, 2});
  EXPECT_EQ(hero->myCharacterEntity()->SelectInBag(2), -1);
  Wait(1.2);
  EXPECT_TRUE(item.node->IsActive());
  EXPECT_TRUE(IsAt(item.node, {2, 0, 2}));
  EXPECT_FALSE(World::Find("tmpDropTarget"));
}

TEST_F(ActionKinds, AMountIsOfferedWhileItCanBeRidden) {
  PlayAs(nullptr);  // or the server would be asked
  auto& rides = *(new Node)->Add<RideManager>();
  std::string told;
  rides.OnUsableAmountUpdate.Add(this, [&] { told += std::to_string(rides.UsableAmountSet.size()); });
  Receive(MsgType::GAME_ADD_RIDE, MakeRecord<GameIntMsg>([](auto& msg) { msg.Val = kEnemy; }));
  // A boost changes the mount's state but not whether it can be ridden, so nothing is told. Of the
  // four numbers, the first 1 comes from the message, 0 from being caught, 1 from the end of that
  // after 0.2 s and 0 from the removal.
  Boost(kEnemy, 1, PropType::Scale, 1);
  Step();
  StartAction<StatusActionEntity>(kEnemy, 2, [](auto& held) {
    held.ActionType = MyActionType::Catched;
    held.Time = 0.2f;
  });
  Wait(0.5);
  RemoveEntity(kEnemy);
  EXPECT_EQ(told, "1010");
}

// ---- joining

TEST_F(ActionKinds, APushThatEndsAsAClientJoinsHasLedAsFarAsOthersSawIt) {
  StartAction<KnockBackActionEntity>(kEnemy, 1, [](auto& record) {
    record.Dir = {0, 0, 1};
    record.Speed = 3;
    record.MaxLength = 9;
  });
  Wait(1);
  // The refresh starts the push anew in the middle, as for a client that has just joined. An end
  // in the same frame must leave the enemy near 3, after 1 s at speed 3, and not back at his
  // start.
  ActionAgentOf(FindObject(kEnemy))->RefreshActions();
  EndAction(kEnemy, 1);
  Wait(0.5);
  EXPECT_NEAR(FindObject(kEnemy)->node->Position().z, 3, 0.2f);
}

// The parameter tells whether the client joins in a newly loaded scene or keeps the one it has.
struct Joining : ActionKinds, testing::WithParamInterface<bool> {
  struct Look {
    Vector3 pos;
    size_t actions;
    std::vector<int32_t> numbers;
  };
  // What a player could notice about each object: its place, the count of its actions and, as
  // numbers, its visibility and for characters their health, anger, shield and gear. Entities
  // without an object for actions are left out.
  static Map<int32_t, Look> Looks() {
    Map<int32_t, Look> looks;
    for (auto& [id, entity] : MainGame().EntityDict()) {
      auto* object = FindObject<ActionObject>(id);
      if (!object) continue;
      auto& look = looks[id] = {object->node->Position(), object->myActionAgent->Actions().size(), {object->Visible()}};
      if (auto c = entity.As<CharacterEntity>()) {
        look.numbers.insert(look.numbers.end(),
                            {c->Hp(), c->GetProp(PropType::MaxHp), c->Anger, c->GetEnegy(), c->AdditionLevel,
                             c->Shield(), c->Weapon, c->AccessoryList.Count(), c->GetProp(PropType::AttackScale)});
      }
    }
    return looks;
  }
};

// In a scene of his own, or in the one that he had before his link was lost.
TEST_P(Joining, ShowsWhatHavingBeenThereDoes) {
  enum { kPushed = 10, kDashing, kFlying, kDead, kRider, kThrown, kAccessory };
  // The id is also the x of each, which keeps them apart and lets the records below name their
  // starting places.
  for (int32_t id : {kPushed, kDashing, kFlying, kDead, kRider}) AddEntity(MakeHero(id, 1, {float(id), 0, 0}));
  AddEntity(MakeEntity(kThrown, kHammer));
  AddEntity(MakeEntity(kAccessory, kHelmet));
  auto& own = *hero->myCharacterEntity();
  // Kill anger, the skill's cost and the buff are one-time changes. The joining client gets
  // entities that already include them together with the actions that caused them, and must not
  // apply them again.
  own.AddPassivePropDict({{PropType::KillAnger, 500}});
  own.SetAnger(100);
  Info().MainActionLength = 0.2f;
  Info().CostAnger = 30;

  Arm(kHero, kWeapon, 10);
  Cast(kHero, kSkill, 1, MyActionType::MovableSkill);
  Boost(kHero, 2, PropType::MaxHp, 1000);
  StartAction<ScaleActionEntity>(kHero, 3, [](auto& record) {
    record.Time = 9;
    record.ScaleLevel = 2;
  });
  StartAction<PassiveBuffActionEntity>(kHero, 4, [](auto& record) {
    record.ActionType = MyActionType::Status;
    record.Hp = 50;
    record.Anger = 7;
  });
  StartAction<ChargeProtectActionEntity>(kHero, 5, [](auto& record) {
    record.Time = 9;
    record.MaxProtectValue = 400;
    // 400 in 4 s, so the shield grows by 100 a second. A joining client has to work out its state
    // from the start time, not begin at zero.
    record.ChargeTime = 4;
  });
  StartAction<WearAccessoryActionEntity>(kHero, 6, [](auto& record) { record.AccessoryId = kAccessory; });
  StartAction<AccessoryWearedActionEntity>(kAccessory, 1, [](auto& record) {
    record.CharacterId = kHero;
    record.WearCookie = 6;
  });

  StartAction<KnockBackActionEntity>(kPushed, 1, [](auto& record) {
    record.Pos = {kPushed, 0, 0};
    record.Dir = {0, 0, 1};
    record.Speed = 3;
    record.MaxLength = 9;
  });
  StartAction<SkillMoveActionEntity>(kDashing, 1, [](auto& record) {
    record.StartPos = {kDashing, 0, 0};
    record.Pos = {0, 0, 9};
    record.Time = 3;
  });
  StartAction<LinearFlyActionEntity>(kFlying, 1, [](auto& record) {
    record.Rot = Quaternion::Identity();
    record.Speed = 3;
    record.Length = 9;
  });
  StartAction<DieActionEntity>(kDead, 1, [](auto& record) { record.SourceInfo.Id = kHero; });
  StartAction<WeaponFlyActionEntity>(kThrown, 1, [](auto& record) {
    record.Rot = Quaternion::Identity();
    record.Speed = 3;
    record.Dist = 9;
  });

  // The mount walks with its rider, so the rider's place depends on two objects whose actions both
  // have to be taken up again.
  BeRidden();
  Ride(kRider, 0, 1);
  StartAction<MoveActionEntity>(kEnemy, 2, [](auto& record) {
    record.StartPos = {4, 0, 0};
    record.Dir = {0, 0, 1};
    record.Speed = 30000;
  });
  Wait(1);

  List<Ref<GameEntity>> sent;
  for (auto& [id, entity] : MainGame().EntityDict()) {
    // Copies, because the originals go on changing in the half second below. The place is taken
    // from the node, where the running movement has brought the object.
    sent.push_back(Clone(entity));
    sent.back()->_Pos = FindObject(id)->node->Position();
  }
  auto before = MeManager::MainGame();
  auto joinedAt = DateTime::Now();
  // The same half second is lived twice: here by the client that was there all along, and later by
  // the one that joins. Their looks must agree.
  Wait(0.5);
  auto expected = Looks();

  PlayAs(nullptr);
  if (GetParam()) {
    LoadScene();
    Step();
  }
  // Back to the moment of the copies. The last time seen lies half a second ahead of that, so it
  // is reset too.
  clock.Set(joinedAt);
  TimeManager::PreTime = 0;
  // The old start of the match is passed on, since the start times in the records count from it.
  // With another one, the actions would be at a different point of their course.
  Begin(sent, before->InitTime);
  Wait(0.5);

  auto looks = Looks();
  ASSERT_EQ(looks.size(), expected.size());
  for (auto& [id, look] : expected) {
    SCOPED_TRACE(id);
    EXPECT_TRUE(IsAt(FindObject(id)->node, look.pos, id == kWeapon ? 1 : 0.05f));  // a hand moves with its animation
    EXPECT_EQ(looks.at(id).actions, look.actions);
    EXPECT_EQ(looks.at(id).numbers, look.numbers);
  }
}
INSTANTIATE_TEST_SUITE_P(Actions, Joining, testing::Bool());

}  // namespace
