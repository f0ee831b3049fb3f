// What weapons and their kits do in a running match, in numbers that the tables give.

#include "battle/actions/action_kit.h"
#include "battle/control/command_requests.h"
#include "battle/objects/weapon_kinds.h"
#include "collection/view_props.h"
#include "game_server/duel.h"
#include "model/game_entity_manager.h"
#include "model/weapon_actions.h"
#include "model/weapon_info.h"
#include "protocol/err_code.h"
#include "protocol/req_type.h"
#include "server/game/cast.h"

namespace {

using enum MyActionType;

struct Weapons : Duel {
  // Mika has no factors of her own.
  void Arm(int32_t weapon, float gap, const List<int32_t>& kits = Empty, int32_t hero = kMika) {
    Wait(1);  // What the last weapon has shot has landed by then.
    // The kits are written both to the match's seat and to the client's player info, and before
    // LineUp puts the weapon into his hand. An empty list is written too, so a round of a loop
    // does not inherit the kits of the one before.
    for (auto* player : {Mine().seats[0].player.get(), GamePlayerInfo::Find(Me().Id).get()})
      player->WeaponKits[weapon] = kits;
    LineUp(hero, gap, weapon);
  }
  // Holds the button for the given seconds, lets go and gives the shot or blow two seconds to
  // land. It returns all that the foe has lost by then, not just this blow's share, so a test arms
  // anew before each measured strike.
  int32_t Strikes(double held = 0) {
    me->PressAttack(aim);
    Watch(held);
    me->ReleaseAttack(aim, /*canceled=*/false);
    Watch(2);
    return Lost(*foe);
  }
  // The client's picture of the weapon, whereas me->weapon is the match's own. It is looked up by
  // the id of what he holds, so it needs a weapon in his hand.
  Weapon& Seen() { return *GameObjectManager::Find<Weapon>(me->weapon->Id()); }
  // Begins the attack without the button and steps once, so that the client has heard of the cast
  // when its entity is looked up. The result is the client's entity, not the match's cast.
  const SkillEntity& Shot() {
    auto& cast = me->StartCast(me->AttackSkill(), aim, me->weapon);
    Step();
    return MainGame().GetEntity(cast.Id()).To<SkillEntity>();
  }
};

TEST_F(Weapons, EachKitChangesWhatItsPageSays) {
  // The hammer's blows and their reach.
  for (auto& [kits, damage] : std::vector<std::pair<List<int32_t>, int32_t>>{{{}, 600},
                                                                             {{kIronHead}, 630},
                                                                             {{kSteelHead}, 660},
                                                                             {{kTwinHammer}, 648},
                                                                             {{kShockHead}, 690},
                                                                             {{kIronHead, kSteelHead}, 690}}) {
    // Kits add their shares of the bare 600: 5 % makes 630, 10 % makes 660, and both together are
    // 15 %, so 690. Multiplied one after the other they would give 693.
    Arm(kHammer, 1.5f, kits);
    EXPECT_EQ(Strikes(), damage) << (kits.empty() ? 0 : kits[0]);
  }
  // 2.2 m and the foe's 0.35; the long handle adds a twentieth.
  for (auto& [kits, hits] : std::vector<std::pair<List<int32_t>, bool>>{{{}, false}, {{kLongHandle}, true}}) {
    // At 2.6 m the bare hammer ends at 2.2 + 0.35 = 2.55 and misses. With the handle it is 2.2 *
    // 1.05 + 0.35 = 2.66, which hits.
    Arm(kHammer, 2.6f, kits);
    auto& swing = me->StartCast(me->AttackSkill(), aim, me->weapon);
    EXPECT_FLOAT_EQ(swing.self.Scale, hits ? 1.05f : 1);
    EXPECT_FLOAT_EQ(Seen().GetScale(), swing.self.Scale) << "it is drawn as large";
    sim::Blow blow{
        .source = *me, .skill = swing.info, .from = me->Pos(), .weapon = me->weapon, .size = swing.self.Scale};
    EXPECT_EQ(sim::Strike(blow, me->Pos(), aim.rot).size(), hits ? 1u : 0u);
  }

  // The bubble gun: how far and how fast it shoots, and what its magazine holds.
  Arm(kBubbleGun, 9.9f);
  EXPECT_EQ(Strikes(), 0);
  EXPECT_FLOAT_EQ(Shot().GunFlySpeedScale, 0.75f);
  Arm(kBubbleGun, 9.9f, {kLongBarrel});  // 8.4 m from the muzzle become 8.9
  EXPECT_EQ(Strikes(), 150);
  Arm(kBubbleGun, 4, {kGoldenSuds});
  EXPECT_EQ(Strikes(), 168);
  EXPECT_FLOAT_EQ(Shot().GunFlySpeedScale, 0.9f);
  for (auto& [kits, left] : std::vector<std::pair<List<int32_t>, int32_t>>{{{}, 9584}, {{kSoapBox}, 9616}}) {
    Arm(kBubbleGun, 12, kits);  // 24 and 26 to a magazine
    Shot();
    // Bullet counts a full magazine as 10000, and a shot costs its whole-number share: 10000 / 24
    // gives 416 and leaves 9584, 10000 / 26 gives 384 and leaves 9616.
    EXPECT_EQ(me->weapon->entity.To<WeaponGunEntity>().Bullet, left);
  }

  // How often the hammer can be thrown.
  for (auto& [kits, throws] : std::vector<std::pair<List<int32_t>, int>>{{{}, 3}, {{kTwinHammer}, 6}}) {
    Arm(kHammer, 20, kits);
    auto& hammer = *me->weapon;
    int count = 0;
    // The limit of ten ends the loop for a hammer that does not wear out, and the count then fails
    // the check.
    while (!hammer.gone && count < 10) {
      // From the second round on his hands are empty. The hammer is put back into them so that the
      // next call throws it and does not look for something to pick up.
      if (!me->weapon) hammer.GiveTo(*me, /*picked=*/true);
      me->ThrowOrPickUp(aim);
      Watch(1.5);
      ++count;
    }
    EXPECT_EQ(count, throws);
  }

  // The pot lid: how far it flies, and how many blows it takes.
  for (auto& [kits, dist] : std::vector<std::pair<List<int32_t>, float>>{{{}, 7}, {{kSpringGrip}, 7.7f}}) {
    Arm(kPotLid, 20, kits);
    Vector3 from = me->Pos();
    float furthest = 0;
    auto& lid = *me->weapon;
    me->ThrowOrPickUp(aim);
    for (int i = 0; i < 60; ++i) {
      Step();
      furthest = std::max(furthest, sim::Distance(lid.Pos(), from));
    }
    EXPECT_NEAR(furthest, dist, 0.3f);
  }
  for (auto& [kits, holds] : std::vector<std::pair<List<int32_t>, int32_t>>{{{}, 900}, {{kThickLid}, 960}}) {
    Arm(kPotLid, 4, kits);
    Wait(1.5);
    auto& lid = dynamic_cast<WeaponShield&>(Seen());
    EXPECT_EQ(lid.GetShieldQuality(), holds);
    EXPECT_TRUE(me->weapon->TryBlock({.source = *foe, .skill = sim::SkillOf(kPunch), .from = foe->Pos()}, 500));
    Wait(0.3);
    // In 0.3 s about 18 come back: 900 - 500 + 18 = 418, within 9 of the expected 410, and 478
    // against 470 with the thicker lid.
    EXPECT_NEAR(lid.GetShieldQuality(), holds - 490, 9);  // The lid mends by 60 a second.
  }

  // The rocket glove is fully charged after 0.8 s. One kit takes 0.12 s off it, both together 0.184 s.
  struct {
    List<int32_t> kits;
    int32_t hero;
    // Each time lies clearly on one side of its threshold. The second stage lowers 0.8 s to 0.68
    // s, so 0.74 s is enough with it and too short without. Both kits lower it to 0.616 s, under
    // the 0.67 s held.
    double held;
    bool full;
  } charges[] = {{{}, kMika, 0.74, false},
                 {{}, kMika, 0.86, true},
                 {{kSecondStage}, kMika, 0.74, true},
                 {{kLightShell}, kMika, 0.70, false},
                 {{kLightShell}, kMika, 0.79, true},
                 {{kSecondStage, kLightShell}, kMika, 0.67, true},
                 {{}, kSuri, 0.64, false},
                 {{}, kSuri, 0.75, true}};  // Suri is quicker by 15 %.
  for (auto& charge : charges) {
    Arm(kRocketGlove, 3, charge.kits, charge.hero);
    EXPECT_EQ(Strikes(charge.held), charge.full ? 820 : 420) << charge.hero << " after " << charge.held;
  }
}

TEST_F(Weapons, AChargeCanBeGivenUpAndBegunAnewAtOnce) {
  Arm(kRocketGlove, 3);
  me->PressAttack(aim);
  Watch(0.3);
  // Over a bad link both messages can come within one step of the match.
  me->ReleaseAttack(aim, /*canceled=*/true);
  // Strikes presses again with no step between, so the match gets the giving up and the new press
  // together. The 0.9 s must count from the second press and pass the 0.8 s of a full charge.
  EXPECT_EQ(Strikes(/*held=*/0.9), 820);
}

// Compares the pages with the infos of weapon and skill, so a number changed in one table alone
// shows here. Reach and charge stay 0 for a weapon whose first trigger fits neither branch, and
// the page must then show 0 as well.
TEST_F(Weapons, ThePagesShowTheFightsFigures) {
  for (int32_t id : {kHammer, kBubbleGun, kPotLid, kRocketGlove}) {
    SCOPED_TRACE(id);
    auto weapon = GameEntityManager::GetInfo<WeaponInfo>(id);
    auto shown = [&](ViewPropType type) { return ViewPropsManager::GetInfo(id)->PropDict.Get(type); };
    // Pages keep lengths, times and speeds in ten-thousandths, so 22000 stands for 2.2.
    auto meters = [&](ViewPropType type) { return static_cast<float>(shown(type)) / 10000; };
    auto* skill = &sim::SkillOf(weapon->SkillId);
    float reach = 0;
    float charge = 0;
    if (auto held = skill->TriggerList[0].As<StInfoWeaponChargeSkill>()) {
      auto& full = sim::SkillOf(held->Skill.back().Skill);
      EXPECT_EQ(shown(ViewPropType::DamageCharge), full.AttackValue);
      charge = held->Skill.back().Time;
      reach = full.TriggerList[0].To<HitInfoWeaponPart>().TargePos.z;
      skill = &sim::SkillOf(held->Skill[0].Skill);
    } else if (auto blow = skill->TriggerList[0].As<HitInfoPhy>()) {
      auto& arc = blow->PhyInfo.To<PhyRectInfo>();
      reach = arc.Center.y + arc.Hy;
      // The index is negative for a blow that does not stun. The rates run parallel to the
      // statuses, so they are read only at an index that was found.
      int index = blow->StatusList.IndexOf(kShortStun);
      EXPECT_EQ(shown(ViewPropType::StunRate), index < 0 ? 0 : blow->StatusRateList[static_cast<size_t>(index)]);
    }
    EXPECT_EQ(shown(ViewPropType::Damage), skill->AttackValue);
    EXPECT_NEAR(meters(ViewPropType::Range), reach, 0.001f);
    EXPECT_NEAR(meters(ViewPropType::ChargeTime), charge, 0.001f);
    EXPECT_NEAR(meters(ViewPropType::AttackInterval), skill->ActionLength + skill->Cd, 0.001f);
    EXPECT_EQ(meters(ViewPropType::ThrowDist), weapon->ThrowInfo.Dist);
    if (auto gun = GameEntityManager::GetInfo<WeaponGunInfo>(id)) {
      auto& bullet = skill->TriggerList[1].To<HitInfoTrack>();
      EXPECT_EQ(shown(ViewPropType::Clip), gun->Bullet);
      EXPECT_EQ(meters(ViewPropType::CD), gun->ReloadCd);
      EXPECT_EQ(meters(ViewPropType::BulletDist), bullet.TargetPos.z);
      EXPECT_EQ(meters(ViewPropType::BulletSpd), bullet.Speed * 0.75f);
    }
    if (auto glove = GameEntityManager::GetInfo<WeaponChargeInfo>(id)) {
      // Say the glove holds energy for 4 blows and fills up in 6 s: one blow's worth is then back
      // after 6 / 4 = 1.5 s.
      float blowsWhenFull = static_cast<float>(glove->MaxEnegy) / static_cast<float>(glove->SkillEnegy);
      EXPECT_EQ(meters(ViewPropType::CD), glove->EnegyRecoverTime / blowsWhenFull) << "the time until the next blow";
    }
    if (auto lid = GameEntityManager::GetInfo<WeaponShieldInfo>(id))
      EXPECT_EQ(shown(ViewPropType::Shield), lid->ShieldQuality);
  }
}

TEST_F(Weapons, ABeltHoldsMoreBulletsUntilSkatesTakeItsPlace) {
  constexpr int32_t kBelt = 9001;
  constexpr int32_t kSkates = 9002;
  Arm(kBubbleGun, 12);
  me->ReceiveGear(kBelt);
  Shot();
  // The belt makes 36 bullets of 24, and a shot then costs 10000 / 36 = 277 of the 10000.
  EXPECT_EQ(me->weapon->entity.To<WeaponGunEntity>().Bullet, 9723);  // one of 36
  me->ReceiveGear(kSkates);
  Watch(1.5);
  auto& worn = Shown(*me).AccessoryList;
  ASSERT_EQ(worn.size(), 1u);
  EXPECT_EQ(MainGame().GetEntity(worn[0])->_ClassID, kSkates);
}

TEST_F(Weapons, TheLastShotsReloadIsSeenUntilTheGunIsReady) {
  Arm(kBubbleGun, 12);
  // -1000 ten-thousandths are a tenth less, so the reload takes 1.6 * 0.9 = 1.44 s. The match's
  // fighter and the client's entity both get it, as the test reads the time on both sides.
  me->self.AddPassivePropDict({{PropType::CdScale, -1000}});
  Shown(*me).AddPassivePropDict({{PropType::CdScale, -1000}});
  auto& gun = me->weapon->entity.To<WeaponGunEntity>();
  // 500 of 10000 is 1.2 of 24 bullets, which counts as one, so the shot empties the gun and the
  // reload begins.
  gun.Bullet = 500;  // one of 24
  me->PressAttack(aim);
  Watch(0.1);
  me->ReleaseAttack(aim, /*canceled=*/false);
  Watch(0.25);
  EXPECT_TRUE(Seen().IsInCd());
  EXPECT_NEAR(Seen().GetCDRemain(), 1.6f * 0.9f, 0.001f);
  double waited = 0;
  // The loop ends when the match refills the gun, or after 3 s if that does not happen.
  while (gun.Bullet == 0 && waited < 3) {
    Step();
    waited += kFrameMs / 1000.0;
  }
  // About 0.15 s of the reload has passed when the count begins, so some 1.29 s are left.
  EXPECT_NEAR(waited, 1.44 - 0.15, 0.1);
  Watch(0.1);
  EXPECT_TRUE(me->weapon->IsReady() && !Seen().IsInCd());

  gun.Bullet = 500;
  me->PressAttack(aim);
  Watch(0.1);
  me->ReleaseAttack(aim, /*canceled=*/false);
  ASSERT_TRUE(WaitUntil([&] { return me->Doing(MyActionType::MovableSkillEnd); }, 1));
  me->AddStatus(MyActionType::Halt, 0.1f);  // cuts the reload short
  Watch(0.2);
  EXPECT_NEAR(Seen().GetCDRemain(), 1.6f * 0.9f, 0.001f);
}

TEST_F(Weapons, ASyringeLooksFullForTwoSecondsAfterAStab) {
  constexpr int32_t kSyringe = 343;
  Arm(kSyringe, 1.2f);
  auto looksFull = [&] { return Seen().GetAnimator()->GetParameter("full") != 0; };
  EXPECT_FALSE(looksFull());
  me->PressAttack(aim);
  me->ReleaseAttack(aim, /*canceled=*/false);
  // The looks fall at 0.6, 2.0 and 2.6 s after the stab. Filled at 0.3 s and full for 2 s, the
  // syringe empties at 2.3 s, between the last two.
  Watch(0.6);  // It fills after 0.3 s.
  EXPECT_TRUE(looksFull());
  Watch(1.4);
  EXPECT_TRUE(looksFull());
  Watch(0.6);
  EXPECT_FALSE(looksFull());
}

TEST_F(Weapons, AStrikeBrokenOffWhileItWindsUpCostsNoCoolDown) {
  // The wand's first star comes after 0.2 s, and it needs 2.5 s then.
  for (double brokenOffAfter : {0.1, 0.4}) {
    Arm(kStarWand, 12);
    me->PressAttack(aim);
    ASSERT_EQ(me->ReleaseAttack(aim, /*canceled=*/false), 0);
    Watch(brokenOffAfter);
    me->AddStatus(Halt, 0.1f);
    Watch(0.3);
    EXPECT_EQ(me->weapon->IsReady(), brokenOffAfter < 0.2);
    EXPECT_EQ(Seen().IsInCd(), brokenOffAfter > 0.2);
  }
}

TEST_F(Weapons, AFoeWhoIsPulledInCostsTheHookACoolDownAndAFriendNone) {
  // The foe's round comes first because the friend's changes the faction and this test does not
  // change it back.
  for (bool isFriend : {false, true}) {
    Arm(kPlungerGun, 5);
    if (isFriend) {
      foe->self.Faction = me->Faction();
      Shown(*foe).Faction = me->Faction();
    }
    Strikes();  // He has been there for a second of the 1.5 that it takes.
    EXPECT_LT(sim::Distance(me->Pos(), foe->Pos()), 1.5f);
    EXPECT_EQ(me->weapon->IsReady(), isFriend);
    EXPECT_EQ(Seen().IsInCd(), !isFriend);
  }
}

TEST_F(Weapons, AGunWhosePartStaysOutDrainsAllTheWhile) {
  constexpr int32_t kNurseBee = 347;  // 45 bullets, 2 a second after the first 0.2 s
  Arm(kNurseBee, 12);
  auto& bee = dynamic_cast<WeaponWithBullet&>(Seen());
  EXPECT_EQ(bee.GetBulletCount(), 45);
  me->PressAttack(aim);
  me->ReleaseAttack(aim, /*canceled=*/false);
  Watch(1);
  int32_t afterOne = bee.GetBulletCount();
  Watch(2);
  // One second less the first 0.2, at 2 a second, uses 1.6 bullets and leaves about 43; three
  // seconds use 5.6 and leave about 39.
  EXPECT_NEAR(afterOne, 43, 1);
  EXPECT_NEAR(bee.GetBulletCount(), 39, 1);
  Watch(3);
  EXPECT_NEAR(me->weapon->entity.To<WeaponWithBulletEntity>().Bullet * 45 / 10000, bee.GetBulletCount(), 1);
}

TEST_F(Weapons, APartThatCuresComesToItsPatientAsFastAsItIsSeenToFlyHoweverFastTheSkillIs) {
  constexpr int32_t kNurseBee = 347;  // Its part flies 10 m a second.
  Arm(kNurseBee, 6);
  foe->self.Faction = me->Faction();
  Shown(*foe).Faction = me->Faction();
  foe->Hurt(500, {});
  me->self.SetActionProp(/*cookie=*/-1, {{PropType::SkillSpeedScale, 10000}});  // twice as fast
  me->PressAttack(aim);
  me->ReleaseAttack(aim, /*canceled=*/false);
  // At 10 m a second the 6 m take 0.6 s. After 0.45 s nothing is cured yet, though a part sped up
  // with the skill would have been there in 0.3 s; after 0.8 s it has arrived.
  Watch(0.45);
  EXPECT_EQ(Lost(*foe), 500);
  Watch(0.35);
  EXPECT_LT(Lost(*foe), 500);
}

TEST_F(Weapons, AGunThatIsDroppedWhileItsPartIsOutIsWholeForItsNextOwner) {
  constexpr int32_t kNurseBee = 347;
  for (double dropsAfter : {0.2, 2.0}) {  // while the part is on its way to a friend, and while it cures him
    Arm(kNurseBee, 6);
    foe->self.Faction = me->Faction();
    foe->Hurt(500, {});
    auto& bee = *me->weapon;
    me->PressAttack(aim);
    me->ReleaseAttack(aim, /*canceled=*/false);
    Watch(dropsAfter);
    EXPECT_FALSE(bee.IsWhole());
    // The gun is dropped with its part still out. A second and a half later it must have it back,
    // wherever the part was.
    me->DropAll();
    Watch(1.5);
    EXPECT_TRUE(bee.IsWhole());
  }
}

TEST_F(Weapons, AKickThatGoesOffByItselfIsFollowedByNoPunch) {
  Arm(kBall, 1);
  me->PressAttack(aim);
  Watch(2.8);  // longer than a kick can be held
  EXPECT_FALSE(me->weapon);
  // The ball's own damage is taken down first, so that a punch after the release would show as a
  // difference.
  int32_t lost = Lost(*foe);
  me->ReleaseAttack(aim, /*canceled=*/false);
  Watch(1);
  EXPECT_EQ(Lost(*foe), lost);
}

TEST_F(Weapons, AFoeInHisArmsIsThrownWhenTheButtonIsLetGoWhateverHisWeapon) {
  for (int32_t weapon : {kBubbleGun, kLongGun}) {
    SCOPED_TRACE(weapon);
    Arm(weapon, 1, /*kits=*/{}, kOtto);
    ASSERT_EQ(me->Catch(*foe), 0);
    me->PressAttack(aim);
    Watch(0.2);
    EXPECT_TRUE(foe->Doing(Catched));
    me->ReleaseAttack(aim, /*canceled=*/false);
    EXPECT_FALSE(foe->Doing(Catched) || me->Doing(Aim));
  }
  Arm(kBubbleGun, 1, /*kits=*/{}, kOtto);
  me->PressAttack(aim);
  ASSERT_EQ(me->Catch(*foe), 0);
  Watch(0.2);
  EXPECT_TRUE(foe->Doing(Catched)) << "though the gun's button is still held";
}

TEST_F(Weapons, APunchThatCameTooEarlyNeitherThrowsWhoIsCaughtNorKicksOrFires) {
  // 0 stands for catching the foe instead of receiving gear.
  for (int32_t gear : {0, kBall, kLongGun}) {
    SCOPED_TRACE(gear);
    LineUp(kMika, 3);
    for (int tap = 0; tap < 2; ++tap) {
      me->PressAttack(aim);
      me->ReleaseAttack(aim, /*canceled=*/false);
      // The second tap comes 0.2 s after the first, and 0.12 s later his hands fill. A punch still
      // waiting for its turn would now use what he has got.
      Watch(tap == 0 ? 0.2 : 0.12);
    }
    if (gear)
      me->ReceiveGear(gear);
    else
      ASSERT_EQ(me->Catch(*foe), 0);
    Watch(0.3);
    EXPECT_EQ(bool(foe->Doing(Catched)), gear == 0);
    EXPECT_FALSE(me->Doing(MyActionType::MovableSkill));
    if (gear == kLongGun) EXPECT_EQ(me->weapon->entity.To<WeaponGunEntity>().Bullet, 10000) << "no shot was lost";
  }
}

TEST_F(Weapons, ABagsBulletsAreKeptForAGun) {
  constexpr int32_t kBullets = 561;
  LineUp(kMika, 12);
  int32_t cell = me->self.AddToBag(*Mine().Spawn(kBullets, {}).entity, 0);
  auto use = [&] {
    // -1 remains if no answer comes in time, so silence is not taken for the 0 of success.
    int32_t refusal = -1;
    GameNetUtils::GameRPC(ReqType::GAME_BAG_CLICK, cell, [&](int32_t code) { refusal = code; });
    Wait(0.5);
    return refusal;
  };
  // The refused click must leave the bullets in the bag, since the second click uses the same
  // cell.
  EXPECT_EQ(use(), ErrCode::ITEM_CANNOT_TOUCH);
  me->ReceiveGear(kBubbleGun);
  me->weapon->entity.To<WeaponGunEntity>().Bullet = 500;
  EXPECT_EQ(use(), 0);
  EXPECT_EQ(me->weapon->entity.To<WeaponGunEntity>().Bullet, 10000);
}

TEST_F(Weapons, WhatFallsFromAHandHopsToItsPlaceAndKeepsItsLook) {
  constexpr int32_t kCandyHammer = 6700;
  Mine().seats[0].player->WeaponSkins[kHammer] = kCandyHammer;
  Arm(kHammer, 6);
  me->ApplyAction(kGrow, *me, me->Pos());  // He and his weapon become 1.6 times as large.
  Step();
  auto& hammer = *me->weapon;
  hammer.Drop(me->Pos() + Vector3{0, 0, 1.5f});
  Step();
  auto& shown = *GameObjectManager::Find(hammer.Id())->node;
  // One step after the drop it is still near him, though its place is 1.5 m off: it hops there and
  // is not set down at once.
  EXPECT_LT(sim::Distance(shown.Position(), me->Pos()), 0.8f);
  Wait(0.6);
  EXPECT_LT(Vector3::Distance(shown.Position(), hammer.Pos()), 0.1f);
  EXPECT_FLOAT_EQ(shown.Scale().x, 1.6f);
  EXPECT_FLOAT_EQ(hammer.self.Scale, 1.6f) << "for who comes later";
  EXPECT_EQ(hammer.self.WeaponSkinId, kCandyHammer) << "likewise";
}

TEST_F(Weapons, ASidesWeaponIsForAllOnceSomebodyHasHadItOnHisBack) {
  LineUp(kMika, 6);
  auto& hammer = dynamic_cast<sim::WeaponBody&>(Mine().Spawn(kHammer, foe->Pos()));
  hammer.StartAction<WeaponBelongFactionActionEntity>([&](auto& it) { it.BelongFaction = foe->Faction(); });
  // Without this the last check would prove nothing, as the hammer would have been free from the
  // start.
  ASSERT_FALSE(hammer.CanBeTakenBy(*me));
  ASSERT_EQ(foe->PickSpare(hammer), 0);
  hammer.Drop(foe->Pos());
  EXPECT_TRUE(hammer.CanBeTakenBy(*me));
}

TEST_F(Weapons, WhatFallsOutOfANetLiesOnTheGround) {
  Arm(kButterflyNet, 6);
  auto& hammer = dynamic_cast<sim::WeaponBody&>(Mine().Spawn(kHammer, me->Pos()));
  // Taken before the net gets the hammer, this is the height to which both the match's and the
  // client's hammer must return.
  float height = hammer.Pos().y;
  me->weapon->Catch(hammer);
  Wait(0.3);
  me->weapon->Drop(me->Pos() + Vector3{0, 0, 1});
  Wait(0.6);
  EXPECT_NEAR(GameObjectManager::Find(hammer.Id())->node->Position().y, height, 0.01f);
  EXPECT_NEAR(hammer.Pos().y, height, 0.01f);
}

TEST_F(Weapons, WhoHoldsOutHisEmptyHandsCatchesWhatFliesAtHim) {
  for (bool catches : {true, false}) {
    Arm(kHammer, 5);
    auto& hammer = *me->weapon;
    if (catches) foe->StartAction(New<CatchWeaponActionEntity>(), 1);
    me->ThrowOrPickUp(aim);
    Wait(1);
    EXPECT_EQ(foe->weapon == &hammer, catches);
    EXPECT_EQ(Lost(*foe) == 0, catches);
    EXPECT_EQ(Shown(*foe).Weapon == hammer.Id(), catches);
  }
}

TEST_F(Weapons, WhatStrikesNearTheEndOfItsWayIsSeenWhereItLies) {
  // With 200 ms of delay the client hears of the hit late, when the hammer it shows may already
  // have flown on.
  server.gameDelayMs = 200;
  Arm(kHammer, 7);
  auto& hammer = *me->weapon;
  me->ThrowOrPickUp(aim);
  Wait(2);
  EXPECT_GT(Lost(*foe), 0);
  EXPECT_LT(Vector3::Distance(GameObjectManager::Find(hammer.Id())->node->Position(), hammer.Pos()), 0.1f);
}

TEST_F(Weapons, WhoWearsAnotherBodyThrowsHisWeaponAllTheSame) {
  constexpr int32_t kSurpriseBox = 570;
  // He changes his body either with the hammer in hand or before he gets it back, and must be able
  // to throw it both times.
  for (bool changesFirst : {true, false}) {
    Arm(kHammer, 20);
    auto& hammer = *me->weapon;
    if (!changesFirst) hammer.Drop(me->Pos());
    me->ReceiveGear(kSurpriseBox);
    Watch(0.5);
    if (!changesFirst) {
      hammer.GiveTo(*me, /*picked=*/true);
      Watch(0.5);
    }
    me->ThrowOrPickUp(aim);
    Watch(2);
    EXPECT_GT(sim::Distance(hammer.Pos(), me->Pos()), 8);
    EXPECT_LT(Vector3::Distance(GameObjectManager::Find(hammer.Id())->node->Position(), hammer.Pos()), 0.1f);
  }
}

TEST_F(Weapons, TheAttackButtonLeavesTheBarrel) {
  Arm(kBarrel, 6);
  // The same tap goes in and comes out, so three presses must give in, out, in.
  auto press = [&] {
    me->PressAttack(aim);
    me->ReleaseAttack(aim, /*canceled=*/false);
    Wait(1.5);
  };
  press();
  EXPECT_TRUE(me->Doing(Covered));
  press();
  EXPECT_FALSE(me->Doing(Covered));
  press();
  EXPECT_TRUE(me->Doing(Covered));

  for (float pause : {0.05f, 0.2f}) {  // The second tap comes before he is inside, and just after it.
    Arm(kBarrel, 6);
    for (int tap = 0; tap < 2; ++tap) {
      me->PressAttack(aim);
      me->ReleaseAttack(aim, /*canceled=*/false);
      Wait(pause);
    }
    Wait(1);
    EXPECT_TRUE(me->Doing(Covered)) << pause;
  }
}

TEST_F(Weapons, WhatFliesComesOutOfAPortal) {
  for (int32_t weapon : {kHammer, kBubbleGun}) {
    SCOPED_TRACE(weapon);
    Arm(weapon, 4);
    auto& portal = Mine().Spawn(1100, me->Pos() + Vector3{3, 0, 0});  // a portal to (12, -12)
    // The foe stands 2 m past the portal's far end at (12, -12), so a hit on him shows that the
    // throw or shot came through.
    foe->Place({14, 0, -12});
    foe->AnnouncePose();
    if (weapon == kHammer)
      me->ThrowOrPickUp(aim);
    else
      me->StartCast(me->AttackSkill(), aim, me->weapon);
    Watch(0.4);
    SavePicture("portal_" + std::to_string(weapon));
    Watch(1.5);
    EXPECT_GT(Lost(*foe), 0);
    if (weapon == kHammer) {
      auto& arm = *Mine().All<sim::WeaponBody>()[0];
      EXPECT_GT(arm.Pos().x, 12);
      auto* object = FindObject<Weapon>(arm.Id());
      EXPECT_LT(sim::Distance(object->node->Position(), arm.Pos()), 0.3f);
      EXPECT_TRUE(object->myActionAgent->Actions().empty());
    }
    Mine().Remove(portal);
  }
}

TEST_F(Weapons, AnAimedShotFliesOverWhoStandsBetweenAndTheNextOneMustWait) {
  Arm(kLongGun, 6);
  me->weapon->StartAiming();
  auto& between = dynamic_cast<sim::Fighter&>(Mine().Spawn(kDummy, me->Pos() + Vector3{3, 0, 0}));
  std::vector<int32_t> answers;
  GameCallback answered = [&](const Ref<GameResponseData>&, int32_t err) { answers.push_back(err); };
  // The shots are 0.4 s apart, which is within the gun's cooldown: the first is answered with 0,
  // the second with SKILL_CD, and the foe loses one shot's 520.
  for (int i = 0; i < 2; ++i) {
    OperBtnAimAttackUp::DoOperation(me->Pos(), aim.rot, foe->Pos(), answered);
    Wait(0.4);
  }
  EXPECT_EQ(answers, (std::vector<int32_t>{0, ErrCode::SKILL_CD}));
  EXPECT_EQ(Lost(*foe), 520);
  EXPECT_EQ(Lost(between), 0);

  Arm(kLongGun, 14);
  me->Gain([](auto& gain) { gain.Props = {{PropType::GunDistanceScale, 3000}}; });
  me->weapon->StartAiming();
  me->AimedShot({.rot = aim.rot, .exact = true, .target = foe->Pos()});
  Wait(1);
  EXPECT_EQ(Lost(*foe), 520) << "as far as his marker goes";
}

TEST_F(Weapons, ADoubleTapThatEndsAnAimDoesNotThrowTheGun) {
  Arm(kLongGun, 6);
  me->weapon->StartAiming();
  auto tapThrow = [&] { OperBtnThrowUp::DoOperation(me->Pos(), aim.rot, /*drag=*/false, /*canceled=*/false); };
  OperBtnAimExit::DoOperation();
  // The first throw tap comes 0.2 s after the aim ended and counts as the rest of a double tap.
  // The next comes half a second after that and is meant.
  Wait(0.2);
  EXPECT_FALSE(me->Doing(Aim));
  tapThrow();
  Wait(0.5);
  EXPECT_TRUE(me->weapon);
  tapThrow();
  Wait(0.5);
  EXPECT_FALSE(me->weapon) << "a tap on purpose";
}

}  // namespace
