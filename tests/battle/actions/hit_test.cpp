/*
 * Sends hits, shield wear and buffs to a match as messages and checks health, anger, sounds and
 * shields. The fixture puts a single step of its own into the configuration of the skill class
 * that the hits name, and a test changes that step before it sends. The three characters get
 * passive properties that make anger rise with damage; an id without an entity serves as a missing
 * source or target.
 */
#include "battle/actions/action_test.h"
#include "battle/match/follow_camera.h"
#include "model/formula.h"
#include "model/skill_info.h"
#include "protocol/msg_type.h"

namespace {

constexpr int32_t kSkillClass = 31100;
constexpr int32_t kFriend = 3;
constexpr int32_t kNobody = 77;

struct Hits : ActionTest {
  SkillInfo* skill = nullptr;
  Ref<HitInfo> step = New<HitInfo>();

  void SetUp() override {
    ActionTest::SetUp();
    // The configuration itself is changed, since a hit carries just the class and an index and the
    // rest is looked up there.
    skill = const_cast<SkillInfo*>(GameEntityManager::GetInfo<SkillInfo>(kSkillClass).get());
    skill->TriggerList = {step};
    AddEntity(MakeHero(kFriend, 1));
    for (int32_t id : {kHero, kEnemy, kFriend})
      Of(id).AddPassivePropDict({{PropType::DamageAnger, 10000}, {PropType::AttackAnger, 10000}});
  }
  static CharacterEntity& Of(int32_t id) { return MainGame().GetEntity(id).To<CharacterEntity>(); }
  // The index picks a step from the list of the skill, where 0 is the only one that exists.
  static void Hit(int32_t source, int32_t target, int32_t value, Vector3 pos = {}, int32_t index = 0) {
    Receive(MsgType::GAME_HIT, MakeRecord<HitMsg>([=](auto& msg) {
              msg.SkillClassId = kSkillClass;
              msg.HitIndex = index;
              msg.SourceId = source;
              msg.TargetId = target;
              msg.DamageValue = value;
              msg.Pos = pos;
            }));
  }
  static void SimpleHit(HitType type, int32_t source, int32_t target, int32_t value) {
    Receive(MsgType::GAME_SIMPLE_HIT, MakeRecord<SimpleHitMsg>([=](auto& msg) {
              msg.HitType = type;
              msg.SourceId = source;
              msg.TargetId = target;
              msg.DamageValue = value;
            }));
  }
};

TEST_F(Hits, ChangeHealthAndAnger) {
  using enum HitType;
  struct Case {
    const char* what;
    bool simple;
    HitType type;
    int32_t source, hp, value, hpAfter;
    bool targetAngry, sourceAngry;
  };
  int32_t full = Of(kEnemy).GetProp(PropType::MaxHp);
  for (auto& c : std::initializer_list<Case>{
           {"a blow", false, Damage, kHero, 1000, 300, 700, true, true},
           {"more than he has", false, Damage, kHero, 20, 300, 0, true, true},
           {"of a friend", false, Damage, kFriend, 1000, 300, 700, true, false},
           {"of nobody", false, Damage, kNobody, 1000, 300, 700, true, false},
           {"a cure", false, Cure, kHero, 20, 30, 50, false, false},
           {"a status cures", false, Status, kHero, 20, 30, 50, false, false},
           {"no more than all", false, Cure, kFriend, full - 1, 30, full, false, false},
           {"a simple blow", true, Damage, kHero, 1000, 300, 700, true, true},
           {"simple, of nobody", true, Damage, kNobody, 1000, 300, 700, true, false},
           {"a simple cure angers its giver", true, Status, kHero, 20, 300, 320, false, true},
       }) {
    SCOPED_TRACE(c.what);
    // Anger adds up from case to case, so it starts at zero each time.
    for (int32_t id : {kHero, kEnemy, kFriend}) Of(id).SetAnger(0);
    auto& target = Of(kEnemy);
    target.SetHp(c.hp);
    // A full hit takes its type from this step. A simple one brings its type along in the message
    // and doesn't need it.
    step->HitType = c.type;
    int32_t damage = 0;
    MainGame().OnDamage.Add(this, [&](SceneObject*, SceneObject*, int32_t value) { damage += value; });
    if (c.simple)
      SimpleHit(c.type, c.source, kEnemy, c.value);
    else
      Hit(c.source, kEnemy, c.value);

    // Anger follows the value of the hit and not the health really lost: 300 against a target with
    // 20 left pays as much as 300 against 1000.
    int32_t suffered = Formula::GetDamageAnger(c.value, target.PropDict);
    int32_t dealt = Formula::GetAttackAnger(c.value, target.PropDict, Of(kHero).PropDict);
    // If either amount were 0, the angry and the calm cases would look alike below.
    ASSERT_GT(std::min(suffered, dealt), 0);
    EXPECT_EQ(target.Hp(), c.hpAfter);
    EXPECT_EQ(target.Anger, c.targetAngry ? suffered : 0);
    // The sum covers a wrong receiver too: a hit by the friend must leave both at 0, not just the
    // hero.
    EXPECT_EQ(Of(kHero).Anger + Of(kFriend).Anger, c.sourceAngry ? dealt : 0);
    // The whole value is told, also the part beyond the health that was left, and nothing for a
    // cure.
    EXPECT_EQ(damage, c.type == Damage ? c.value : 0);
  }
}

TEST_F(Hits, AreHeardWithinTenUnitsAlsoWithoutATarget) {
  step->DamageSoundEffect = kHeld;
  step->DamageCharacterSoundEffect = kOtherHeld;
  int hits = 0;
  MainGame().OnHit.Add(this, [&](const Game::Hit&) { ++hits; });
  // The listener stands at the origin, so the x of a hit is its distance. At 10 nothing is heard,
  // at 9.9 the sound runs at the place of the hit, yet both hits are told to OnHit.
  MyAudioListener::Instance()->node->SetPosition({});
  Hit(kHero, kNobody, 1, {10, 0, 0});
  EXPECT_EQ(Runs(kHeld).size(), 0);
  Hit(kHero, kNobody, 1, {9.9f, 0, 0});
  ASSERT_EQ(Runs(kHeld).size(), 1);
  EXPECT_TRUE(IsAt(Runs(kHeld)[0]->mySource.get(), {9.9f, 0, 0}));
  EXPECT_EQ(Runs(kHeld)[0]->myParam->Get<Quaternion>("hit_rotation"), Quaternion::Identity());
  EXPECT_EQ(hits, 2);

  Hit(kHero, kFriend, 5000);  // the dead don't cry out
  EXPECT_EQ(Runs(kOtherHeld).size(), 0);
  Hit(kHero, kEnemy, 1);
  ASSERT_EQ(Runs(kOtherHeld).size(), 1);
  // The effect is handed the health after the hit: 1000 - 1.
  EXPECT_EQ(Runs(kOtherHeld)[0]->myParam->Get<int32_t>("hp"), 999);
}

TEST_F(Hits, OneOfNoStepChangesNothing) {
  ExpectError("");
  // The list holds one step, so -1 and 1 lie just outside it on either side. Each is logged once
  // and leaves the health alone.
  for (int32_t index : {-1, 1}) Hit(kHero, kEnemy, 300, {}, index);
  EXPECT_EQ(Of(kEnemy).Hp(), 1000);
  EXPECT_EQ(logged.Errors().size(), 2);
}

TEST_F(Hits, ShieldsAddUpWearDownAndCharge) {
  // The shield is found by its bearer and the cookie of its action, so the second one isn't
  // touched by this wear.
  auto wear = [](int32_t cookie, int32_t damage) {
    Receive(MsgType::GAME_FILTER_DAMAGE, MakeRecord<FilterDamageMsg>([=](auto& msg) {
              msg.SourceId = kEnemy;
              msg.ActionCookie = cookie;
              msg.DamageValue = damage;
            }));
  };

  StartAction<ProtectActionEntity>(kEnemy, 1, [](auto& shield) {
    shield.Time = -1;
    shield.ProtectValue = shield.CurValue = 1000;
  });
  StartAction<ChargeProtectActionEntity>(kEnemy, 2, [](auto& shield) {
    shield.Time = -1;
    shield.MaxProtectValue = 100;
    shield.ChargeTime = 2;
  });

  wear(1, 300);
  // 700 of 1000 are left, which is told as 7000 of 10000.
  EXPECT_EQ(enemy->myActionAgent->GetAction<IFilterDamageAction>()->GetShieldHp(), 7000);
  Wait(1);
  // The second shield gains 100 in 2 s, so after one second it adds 50 to the 700.
  EXPECT_EQ(Of(kEnemy).Shield(), 750);
  // Far more than is left: the first shield stops at 0 and doesn't go below. The second has
  // charged for 3 s by the end, which would make 150, but holds its maximum of 100.
  wear(1, 5000);
  Wait(2);
  EXPECT_EQ(Of(kEnemy).Shield(), 100);
}

TEST_F(Hits, ABuffTellsOnlyTheHealthThatItGives) {
  auto& target = Of(kEnemy);
  // Noted before the message. Of the 100000 health offered, the listener must hear just the part
  // that was missing up to the maximum.
  int32_t cured = 0, money = target.Money(), missing = target.GetProp(PropType::MaxHp) - target.Hp();
  enemy->OnCure.Add(this, [&](MyCharacter*, int32_t hp) { cured = hp; });
  Receive(MsgType::GAME_PASSIVE_BUFF, MakeRecord<PassiveBuffMsg>([](auto& msg) {
            msg.CharacterId = kEnemy;
            msg.Hp = 100000;
            msg.HpToExp = false;
            msg.Money = 3;
            msg.Anger = 40;
          }));
  EXPECT_EQ(cured, missing);
  EXPECT_EQ(target.Money(), money + 3);
  EXPECT_EQ(target.Anger, 40);
}

}  // namespace
