// What each hero's skills and each weapon do to a foe who stands still, as the client sees it.

#include <fmt/format.h>

#include "game_server/fixture.h"
#include "model/action_path.h"
#include "server/game/gear.h"

namespace {

using enum MyActionType;
constexpr int32_t kMallet = 311, kGun = 312, kShield = 313, kGlove = 314;

struct Duel : GameServerTest {
  sim::Fighter *me = nullptr, *foe = nullptr;
  std::set<MyActionType> onMe, onFoe;
  const sim::Aim aim{Quaternion::Euler(0, 90, 0), true};

  void SetUp() override {
    ASSERT_TRUE(EntersLobby());
    ASSERT_TRUE(EntersMatch(DuelIn(1)));
  }

  void Line(int32_t hero, float gap, int32_t weapon = 0) {
    auto& match = Mine();
    me = &match.Enter(match.seats[0], hero, {{-18, 0, 3}, aim.rot});
    foe = &match.Enter(match.seats[1], 100, {{-18 + gap, 0, 3}, Quaternion::Euler(0, -90, 0)});
    foe->robot->script = [] {};
    for (auto* arm : match.All<sim::Arm>()) match.Remove(*arm);
    me->FillAnger();
    if (weapon) me->Receive(weapon);
    Wait(0.5);
    onMe.clear(), onFoe.clear();
  }
  void Watch(double seconds) {
    for (double time = 0; time < seconds; time += kFrameMs / 1000.0) {
      Step();
      for (auto& action : Shown(*me).ActionHandler->Actions) onMe.insert(action->ActionType);
      for (auto& action : Shown(*foe).ActionHandler->Actions) onFoe.insert(action->ActionType);
    }
  }
  static int32_t Lost(const sim::Fighter& fighter) {
    EXPECT_EQ(Shown(fighter).Hp(), fighter.self.Hp());
    return fighter.self.GetProp(PropType::MaxHp) - fighter.self.Hp();
  }
  static void ExpectInPlace(const sim::Fighter& fighter) {
    EXPECT_LT(Vector3::Distance(GameObjectManager::Find(fighter.Id())->node->Position(), fighter.Pos()), 0.5f);
  }
};

TEST_F(Duel, EachSkillHasItsOwnEffect) {
  struct {
    int32_t hero, slot;
    float gap;
    MyActionType onMe;
    std::optional<MyActionType> onFoe;
    bool hurts;
  } skills[] = {{100, 0, 1.5f, ForceMovableSkill, Knockback, true},
                {100, 1, 6, Roll, {}, false},
                {101, 0, 6, SkillMove, Poison, true},
                {101, 1, 1, Ride, Knockback, true},
                {102, 0, 2.5f, CatchCharacter, Catched, true},
                {102, 1, 3, Shield, {}, false},
                {103, 0, 2, Hide, Stun, true},
                {103, 1, 4, MovableSkill, CoveredByBubble, true}};
  for (auto& skill : skills) {
    auto name = fmt::format("skill_{}_{}", skill.hero, skill.slot);
    SCOPED_TRACE(name);
    Line(skill.hero, skill.gap);
    ASSERT_EQ(me->UseSkill(skill.slot, {aim.rot, true, foe->Pos()}), 0);
    EXPECT_NE(me->UseSkill(skill.slot, aim), 0);
    Watch(0.7), Snap(name), Watch(5);
    EXPECT_TRUE(onMe.contains(skill.onMe));
    EXPECT_TRUE(!skill.onFoe || onFoe.contains(*skill.onFoe));
    EXPECT_EQ(Lost(*foe) > 0, skill.hurts);
    ExpectInPlace(*me), ExpectInPlace(*foe);
  }
}

TEST_F(Duel, EachWeaponHasItsOwnReach) {
  struct {
    int32_t weapon;
    float gap;
    double held;
    bool hurts;
  } strikes[] = {{0, 1.2f, 0, true},   {0, 2.3f, 0, false},    {kMallet, 2.3f, 0, true}, {kShield, 1.2f, 0, true},
                 {kGun, 8, 0.5, true}, {kGlove, 4, 0.1, true}, {kGlove, 8, 0.1, false},  {kGlove, 8, 1, true}};
  for (auto& strike : strikes) {
    auto name = fmt::format("weapon_{}_{}_{}", strike.weapon, strike.gap, strike.held);
    SCOPED_TRACE(name);
    Line(100, strike.gap, strike.weapon);
    me->PressAttack(aim), Watch(strike.held), me->ReleaseAttack(aim, false);
    Watch(0.3), Snap(name), Watch(2);
    EXPECT_EQ(Lost(*foe) > 0, strike.hurts);
    ExpectInPlace(*foe);
  }
}

TEST_F(Duel, AShieldGuardsTheFrontAndComesBackWhenItIsThrown) {
  Line(100, 1.2f, kShield);
  auto punch = [&] { foe->ReleaseAttack({FaceTo(foe->Pos(), me->Pos()), true}, false), Watch(1); };
  punch();
  EXPECT_EQ(Lost(*me), 0);
  me->Face(Quaternion::Euler(0, -90, 0));
  punch();
  EXPECT_GT(Lost(*me), 0);

  for (int32_t weapon : {kShield, kMallet}) {
    Line(100, 4, weapon);
    ASSERT_EQ(me->Throw(aim), 0);
    Watch(2);
    EXPECT_GT(Lost(*foe), 0);
    EXPECT_EQ(Shown(*me).Weapon > 0, weapon == kShield);
  }
}

TEST_F(Duel, EmptyHandsCarryAFoeAndThrowHim) {
  Line(100, 1);
  ASSERT_EQ(me->Throw(aim), 0);
  Watch(0.6), Snap("caught");
  EXPECT_TRUE(onFoe.contains(Catched));
  ASSERT_EQ(me->Throw(aim), 0);
  Watch(2);
  EXPECT_GT(Lost(*foe), 0);
  EXPECT_GT(foe->Pos().x - me->Pos().x, 4);
  ExpectInPlace(*foe);
}

TEST_F(Duel, AKillScoresAndTheDeadComeBack) {
  Line(100, 1.2f);
  foe->Hurt(foe->self.Hp() - 1);
  me->ReleaseAttack(aim, false);
  Watch(1);
  EXPECT_TRUE(onFoe.contains(Die));
  EXPECT_EQ(TheGame().FactionScoreRecorder->GetFactionScore(0), 1);
  EXPECT_EQ(Shown(*me).Level, 1);
  Watch(4);
  EXPECT_EQ(Lost(*foe), 0);
  EXPECT_GT(foe->Pos().x, 10);
  ExpectInPlace(*foe);
}

}  // namespace
