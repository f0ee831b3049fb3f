/*
 * Checks weapons on their own and in a hero's hand: skin, shadows, idle effects, cooldown,
 * magazine, shield and the special kinds. A weapon is added to the arena, often given to a hero
 * through SetOwner, and then driven by the calls that the game would make. What depends on the
 * owner, such as his skin or his properties, is prepared on the hero before SetOwner. Fill levels
 * and property scales count in ten-thousandths, so 10000 is a full magazine and -2000 a fifth
 * less.
 */
#include "arena.h"
#include "battle/objects/animation_controller.h"
#include "battle/objects/weapon_kinds.h"
#include "battle/triggers/base_trigger.h"
#include "battle/triggers/trigger_manager.h"
#include "device/setting_manager.h"
#include "engine/renderer.h"
#include "game_server/ids.h"
#include "model/weapon_actions.h"

namespace {

constexpr int32_t kNurseBee = 347;      // a gun that fires as long as its button is held
constexpr int32_t kCandyHammer = 6700;  // a skin of the hammer

struct WeaponObject : ArenaTest {
  // The weapon finds its skin by way of the hero's PlayerID and the player list. The list is
  // replaced on each call, so only the skin of the latest call is on record, even for heroes added
  // earlier.
  Weak<MyCharacter> AddHeroWithSkin(int32_t weapon, int32_t skin) {
    auto player = New<GamePlayerInfo>();
    player->PlayerId = 7;
    player->WeaponSkins[weapon] = skin;
    MeManager::Instance()->GamePlayerList = {player};
    auto hero = AddHero();
    hero->myCharacterEntity()->PlayerID = 7;
    return hero;
  }
};

TEST_F(WeaponObject, TakesItsOwnersSkinAndKeepsIt) {
  auto hammer = Add<Weapon>(kHammer);
  auto plain = hammer->myRenderers[0];
  // An unknown skin id falls back to the weapon's own class.
  hammer->SetOwner(AddHeroWithSkin(kHammer, 100));  // no skin at all
  EXPECT_EQ(hammer->CurrentSkinId(), kHammer);
  EXPECT_TRUE(plain->IsActive());

  // Hidden before the skin changes: the new skin's renderers must take over the hidden state, and
  // showing the weapon again must not bring the plain model back.
  hammer->SetVisible(false, VisibleFlag::FADE);
  hammer->SetOwner(AddHeroWithSkin(kHammer, kCandyHammer));
  hammer->SetOwner(nullptr);
  EXPECT_EQ(hammer->CurrentSkinId(), kCandyHammer);
  EXPECT_FALSE(hammer->myRenderers[0]->IsActive());
  hammer->SetVisible(true, VisibleFlag::FADE);
  EXPECT_TRUE(hammer->myRenderers[0]->IsActive() && !plain->IsActive());
}

TEST_F(WeaponObject, CastsAShadowOnlyInAHandAtTheMiddleLevel) {
  SettingManager::SetShadowLevel(ShadowLevelEnum::Mid);
  auto hammer = Add<Weapon>(kHammer);
  auto hero = AddHeroWithSkin(kHammer, kCandyHammer);
  auto casts = [](const auto& object) { return object->myRenderers[0]->castShadows; };
  // At the middle level the hero casts a shadow but a weapon on the ground does not. The low level
  // takes it away and the high one grants it without an owner.
  EXPECT_TRUE(casts(hero) && !casts(hammer));
  hammer->SetOwner(hero);
  EXPECT_TRUE(casts(hammer));
  hammer->SetOwner(nullptr);
  SettingManager::SetShadowLevel(ShadowLevelEnum::Low);
  EXPECT_FALSE(casts(hammer));
  SettingManager::SetShadowLevel(ShadowLevelEnum::High);
  EXPECT_TRUE(casts(hammer));
}

TEST_F(WeaponObject, ShadowsComeBackAsAuthoredThoughARendererIsMissing) {
  auto lid = Add<Weapon>(kPotLid);
  auto solid = lid->myRenderers[0];
  auto glow = lid->myRenderers[1];
  ASSERT_TRUE(solid->castShadows && !glow->castShadows);
  SettingManager::SetShadowLevel(ShadowLevelEnum::Mid);
  // With the first renderer gone, the second moves up in any list. Were the authored settings kept
  // by position, glow would now receive the shadow that belonged to solid.
  solid->Destroy();
  Step();
  SettingManager::SetShadowLevel(ShadowLevelEnum::High);
  EXPECT_FALSE(glow->castShadows);
}

TEST_F(WeaponObject, NoIdleEffectOutlivesItsCause) {
  // Waits before it counts, so short effects have ended and only the lasting ones are left. Each
  // call therefore moves time on by 1.5 seconds.
  auto effects = [&] {
    Wait(1.5);
    return World::FindComponents<TriggerInfo>().size();
  };
  auto hammer = Add<Weapon>(kHammer);
  size_t idle = effects();
  ASSERT_GT(idle, 0u);
  hammer->myGrassIdleEffect = Assets::Template("Bundles/Prefabs/Trigger/1202");
  TriggerManager::Instance()->myWeaponGrassIdleTrigger = Assets::Template("Bundles/Prefabs/Trigger/1204");
  hammer->DoGrassIdleEffect();
  EXPECT_GT(effects(), idle);
  hammer->RemoveGrassIdleEffect();
  EXPECT_EQ(effects(), idle);

  hammer->DoGrassIdleEffect();
  // The object would stay for a long while after its removal, so an empty count after two seconds
  // shows that the removal itself ends the effects, not the destruction of the node.
  hammer->myDestroyDelay = 60;
  Remove(lastId);
  Wait(2);
  EXPECT_EQ(effects(), 0u);
}

TEST_F(WeaponObject, ANetHoldsWhatItHasCaught) {
  auto net = Add<WeaponCatch>(kButterflyNet);
  auto first = Add<Weapon>(kHammer);
  auto second = Add<Weapon>(kBubbleGun);
  auto hero = AddHero();
  auto catches = [&](const auto& object, MyActionType type) {
    auto action = New<WeaponCatchActionEntity>();
    // The caught object's id doubles as the cookie, which lets a single catch be ended while the
    // others go on.
    action->Cookie = action->CatchedEntityId = object->myEntity->Id;
    action->ActionType = type;
    action->Time = -1;
    net->DoAction(action);
  };
  catches(first, MyActionType::WeaponCatchOther);
  catches(second, MyActionType::WeaponCatchOther);
  // The first catch ends before the second, so the net has to drop the right weapon and not simply
  // the last.
  net->myActionAgent->EndActionByCookie(first->myEntity->Id, false);
  EXPECT_EQ(net->myCatchWeaponList, (List<Weak<Weapon>>{second}));

  catches(hero, MyActionType::WeaponCatchCharacter);
  // A caught character gives the net another attack skill; letting him go brings the usual one
  // back.
  EXPECT_EQ(net->GetAttackSkill(), 10020);
  net->myActionAgent->EndActionByCookie(hero->myEntity->Id, false);
  EXPECT_EQ(net->GetAttackSkill(), 34601);
}

TEST_F(WeaponObject, CoolsDownByItsOwnersProperty) {
  auto hammer = Add<Weapon>(kHammer);
  auto hero = AddHero();
  hero->myCharacterEntity()->AddActionProp(1, {{PropType::CdScale, -2000}});
  hammer->SetOwner(hero);
  hammer->DoCd(5);
  // The scale makes 5 * 0.8 = 4 seconds of it, and a later cooldown of 0 must not cut that short.
  hammer->DoCd(0);
  Wait(3.9);
  // The value does not count down: 3.9 seconds in it is still the full scaled 4, and only IsInCd
  // tells when the time is over.
  EXPECT_FLOAT_EQ(hammer->GetCDRemain(), 4);
  Wait(0.2);
  EXPECT_FALSE(hammer->IsInCd());
}

TEST_F(WeaponObject, ContinuousFireIsForeseen) {  // 45 bullets, 2 a second after 0.2 s
  auto gun = Add<WeaponWithBullet, WeaponWithBulletEntity>(kNurseBee, {}, [](auto& full) { full.Bullet = 10000; });
  auto hero = AddHero();
  gun->SetOwner(hero);
  gun->StartShoot();
  // The frames add up to 3, 8, 38 and 738. Shots fall at 0.2, 0.7 and 1.2 seconds, so none, one
  // and three are gone by the first three checks. Fills are rounded up: 44 of 45 is 9777.8, so
  // 9778, and 42 of 45 is 9333.3, so 9334.
  for (auto [frames, fill] : {std::pair{3, 10000}, {5, 9778}, {30, 9334}, {700, 0}}) {
    for (int frame = 0; frame < frames; ++frame) Step();
    EXPECT_EQ(gun->GetBullet(), fill);
  }
  // With an empty magazine the attack button throws the gun.
  EXPECT_EQ(gun->GetAttackSkill(), gun->myWeaponEntity()->GetThrowSkillId());

  // The scale takes the whole capacity away, and a fill of 0 out of 0 must read as full.
  hero->myCharacterEntity()->AddActionProp(1, {{PropType::GunBulletCountScale, -10000}});
  EXPECT_EQ(gun->GetBullet(), 10000);  // a magazine without room
}

TEST_F(WeaponObject, AnEmptyGunReloadsAndShowsIt) {
  auto gun = Add<WeaponWithBullet, WeaponWithBulletEntity>(kBubbleGun, {}, [](auto& gun) { gun.Bullet = 5000; });
  gun->SetOwner(AddOwnHero());
  Step();
  // Half of three bullets is 1.5, and a started bullet is still shown.
  EXPECT_EQ(gun->node->Find("List")->GetAll<Renderer>().size(), 2u) << "of three bullets";
  // Without a clip in reserve there is nothing to reload from, so no cooldown starts. With one
  // clip, running empty starts it.
  gun->SetBullet(0, 0);
  EXPECT_FALSE(gun->IsInCd());
  gun->SetBullet(1, 10000);
  gun->SetBullet(1, 0);
  EXPECT_TRUE(gun->IsInCd());
}

TEST_F(WeaponObject, ASpareGunThatIsReloadedDoesNotCountAsTheOneInTheHand) {
  auto hero = AddHero();
  auto isShownLoaded = [&] { return hero->myAnimationController->GetParamBool("has_bullet"); };
  auto gun = Add<WeaponWithBullet, WeaponWithBulletEntity>(kNurseBee);
  gun->SetOwner(hero);
  gun->SetBullet(/*clip=*/1, /*bullet=*/10000);
  // Having an owner is not enough: the animator's parameter belongs to the gun in the hand, and
  // only OnArmed makes this one that gun.
  EXPECT_FALSE(isShownLoaded());
  gun->OnArmed(/*isPick=*/false);
  EXPECT_TRUE(isShownLoaded());
}

TEST_F(WeaponObject, AFilledReserveIsTold) {
  auto gun = Add<WeaponWithBullet, WeaponWithBulletEntity>(kBubbleGun, {}, [](auto& gun) { gun.Bullet = 10000; });
  int told = 0;
  gun->BulletChangedEvent.Add(&told, [&] { ++told; });
  // The magazine was full already, so the event can only come from the change in the reserve.
  gun->SetBullet(/*clip=*/10000, /*bullet=*/10000);
  EXPECT_EQ(told, 1);
}

TEST_F(WeaponObject, AShieldGrowsBack) {
  auto shield = Add<WeaponShield>(kPotLid);
  auto info = shield->myShieldEntity()->ShieldInfo();
  ASSERT_GT(info->RepairSpeedPerSecond, 0);
  shield->OnBreakShield(1, 0);
  Color worn = shield->ShieldNextColor;
  Wait(1);
  // One point of quality is left, and a second of repair adds one second's worth. The tolerance is
  // a twentieth of that plus 1: at a rate of 200, 201 give or take 11.
  EXPECT_NEAR(shield->GetShieldQuality(), 1 + info->RepairSpeedPerSecond, info->RepairSpeedPerSecond / 20 + 1);
  EXPECT_NE(shield->ShieldNextColor, worn);
  // A shield broken down to 0 is back at full quality at once, but cannot be used until its
  // cooldown ends.
  shield->OnBreakShield(0, 3);
  EXPECT_EQ(shield->GetShieldQuality(), info->ShieldQuality);
  EXPECT_TRUE(shield->IsInCd());
}

TEST_F(WeaponObject, TheBallMarksWhereItLies) {
  auto ball = Add<WeaponBall>(kBall, {1, 0, 1});
  Wait(0.3);
  ball->ShowBallArrow({5, 3, 5});
  Wait(0.3);
  EXPECT_FALSE(World::Find("BallMark"));
  Wait(0.3);
  // The mark appears between 0.3 and 0.6 seconds after the call and lies on the ground, whatever
  // height was given.
  EXPECT_EQ(World::Find("BallMark")->Position(), (Vector3{5, 0, 5}));
}

}  // namespace
