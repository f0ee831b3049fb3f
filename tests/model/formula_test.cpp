/*
 * Checks the arithmetic of fights, levels, aiming and awards against fixed numbers. The fixture
 * lays down small tables and loads them through the managers' Init, and Formula and
 * NumericalManager then draw on them; the awards need no tables and are tested without it. Scales
 * are whole numbers in ten-thousandths, so 10000 means 1, and most expectations follow from that
 * and from how a fraction is cut.
 */
#include "model/formula.h"

#include <gtest/gtest.h>

#include "core/vector.h"
#include "model/aim_range_table.h"
#include "model/level_tables.h"
#include "support/core.h"

namespace {

using enum PropType;
const PropMap none;

// Tables of levels, additions "_up" and "_soft", and one aimed skill.
struct Formulas : testing::Test {
  // The lists name the tables to load, and later calls pick one by the ending of its name. An
  // empty cell leaves the property out instead of setting it to 0, so level 1 has an Attack but no
  // MaxHp.
  TextFiles files{
      {"AssetBundles/Config/level_exp_list.txt", "level_exp.csv\r\n"},
      {"AssetBundles/Config/level_exp.csv", "int,int\nlevel,exp\n1,0\n2,100\n3,250\n4,450\n5,700\n"},
      {"AssetBundles/Config/level_prop_list.txt", "level_prop.csv\n\nlevel_prop_up.csv\nlevel_prop_soft.csv\n"},
      {"AssetBundles/Config/level_prop.csv", "int,int,int\nlevel,Attack,MaxHp\n1,0,\n2,10,100\n3,20,200\n"},
      {"AssetBundles/Config/level_prop_up.csv", "int,int,int\nlevel,Scale,Attack\n1,0,10\n5,4000,50\n"},
      {"AssetBundles/Config/level_prop_soft.csv",
       "int,int,int\nlevel,AttenuationScaleBase,Attenuation\n1,10000,5000\n"},
      {"AssetBundles/Config/weapon_exp.csv", "int,int\nlevel,exp\n1,100\n2,200\n"},
      {"AssetBundles/Config/control_prop.csv",
       "int,int,int,int,string,string,string\nid,radius,min_range,max_range,radius_scale,min_range_scale,"
       "max_range_scale\n7,5000,10000,60000,,,\"[\"\"AimMaxDistScale\"\"]\"\n8,5000,10000,60000,,,[155]\n"}};
  LogLines log;
  // The members are built before this body runs, so Init already finds the files and errors are
  // already recorded.
  Formulas() {
    Formula::Init();
    NumericalManager::Init();
    ControlPropManager::Init();
  }
};

TEST_F(Formulas, ReadsAndAddsProperties) {
  struct {
    PropType type;
    int32_t value;
  } defaults[] = {{MaxHp, 3000}, {BagCapacity, 8}, {ThrowSpeedScale, 7500},        {SwimSpeedScale, 10000},
                  {Attack, 0},   {Penetrate, 0},   {static_cast<PropType>(99), 0}, {static_cast<PropType>(300), 10000}};
  for (auto [type, value] : defaults) EXPECT_EQ(Formula::GetProp(none, type), value) << int(type);
  // GetOriProp reads what is stored, without a default. MergeProp does start from the default
  // where the first map has no entry: 10000 + 2000 gives 12000.
  EXPECT_EQ(Formula::GetOriProp(none, SpeedScale), 0);
  EXPECT_EQ(Formula::MergeProp({{SpeedScale, 12000}}, {{SpeedScale, 2000}, {Attack, 5}}),
            (PropMap{{SpeedScale, 14000}, {Attack, 5}}));
  EXPECT_EQ(Formula::MergeProp(none, {{SpeedScale, 2000}}), (PropMap{{SpeedScale, 12000}}));
  // F2A cuts towards zero but forgives a tiny shortfall: 2.995 counts as 3 and 2.99 as 2, while
  // -2.995 becomes -2.
  EXPECT_EQ(Formula::F2A(2.995f), 3);
  EXPECT_EQ(Formula::F2A(2.99f), 2);
  EXPECT_EQ(Formula::F2A(0.995f), 1);
  EXPECT_EQ(Formula::F2A(-2.995f), -2);
  EXPECT_EQ(Formula::Float2Int(0.33333f), 3333);
}

TEST_F(Formulas, StackedAdditionsCountLessAndLess) {
  // Up to AttenuationScaleBase the total counts in full. Beyond it the sum is base * (1 - 0.5^n) /
  // (1 - 0.5) with n = total / base: 25000 gives n = 2.5 and 16464, 30000 gives 17500. Negative
  // totals mirror this. It is the sum of both entries that is weakened, not each by itself.
  for (auto [total, scale] : {std::pair{5000, 5000}, {25000, 16464}, {30000, 17500}, {-25000, -16464}}) {
    PropLayers character;
    Formula::AddAdditionAttenuationProp(
        character, {{"soft", {{1, {{AttenuationScale, total - 1000}}}, {2, {{AttenuationScale, 1000}}}}}});
    EXPECT_EQ(character.PropDict.at(Scale), 10000 + scale) << total;
    EXPECT_EQ(character.PropDict.at(AttenuationScale), total);
  }
  PropLayers character;
  // Without its table an addition is dropped: Scale keeps its default, and the error is logged
  // once.
  Formula::AddAdditionAttenuationProp(character, {{"gone", {{1, {{AttenuationScale, 9}}}}}});
  EXPECT_EQ(character.PropDict.at(Scale), 10000);
  EXPECT_EQ(log.Errors(), std::vector<std::string>{"Level Prop Cfg file not exist: level_prop_gone.csv"});
}

TEST_F(Formulas, StatusesGrowWithTheirSource) {
  // The buff multiplies the status: -3000 * 1.5 = -4500. A status without the property gets an
  // entry of 0, and 7 * 0.9994 = 6.9958 is still 7 by the rounding of F2A.
  EXPECT_EQ(Formula::GetStatusProp({{SpeedScale, -3000}}, {{BuffSpeedScale, 15000}}), (PropMap{{SpeedScale, -4500}}));
  EXPECT_EQ(Formula::GetStatusProp(none, {{BuffSpeedScale, 15000}}), (PropMap{{SpeedScale, 0}}));
  EXPECT_EQ(Formula::GetStatusProp({{MaxHp, 7}}, {{BuffMaxHP, 9994}}), (PropMap{{MaxHp, 7}}));
  EXPECT_EQ(Formula::GetTime(none, MyActionType::Stun, 2, 0.5f), 1);
  EXPECT_EQ(Formula::GetTime({{FlatDuration, 5000}}, MyActionType::Flat, 1, 0.5f), 1.5f);
  EXPECT_EQ(Formula::GetTime({{CountDownScale, 5000}}, MyActionType::WeaponTimeBoom, 4, 0.5f), 2);
}

TEST_F(Formulas, TypesNameTheirProperties) {
  struct {
    std::optional<PropType> found, expected;
  } cases[] = {{Formula::SkillType2PropType(SkillType::Melee, PropExt::DamageScale), MeleeDamageScale},
               {Formula::SkillType2PropType(SkillType::WeaponHook, PropExt::RangeScale), WeaponHookRangeScale},
               {Formula::SkillType2PropType(SkillType::Throw, PropExt::Scale), {}},
               {Formula::SkillType2PropType(SkillType::Status, PropExt::DamageScale), {}},
               {Formula::DamageType2PropType(DamageType::Fire, PropExt::ShieldDamageScale), FireShieldDamageScale},
               {Formula::DamageType2PropType(DamageType::Ice, PropExt::ShieldDamageScale), {}},
               {Formula::ChangeHpType2PropType(ChangeHpType::HPItem, PropExt::Scale), HPItemScale}};
  for (auto& [found, expected] : cases) EXPECT_EQ(found, expected);
}

TEST_F(Formulas, FightsGiveTheServersNumbers) {
  // Protection weakens a blow exponentially: 10000 leaves 100 * e^-1 = 36.8, cut to 36, and 20000
  // leaves 13. Defence is subtracted and may take the result below 0, which DAMAGE then raises to
  // 0.
  auto attack = [](const PropMap& source, const PropMap& target) {
    return Formula::ATTACK(100, 0, source, target, SkillType::Melee);
  };
  // Speeds have a floor of 0.2, and a doubled action time halves them. The floor is compared as
  // double(0.2f), because the float value differs from the double 0.2.
  auto speed = [](const PropMap& props, SkillType type) { return Formula::SKILL_SPEED(props, type); };
  // Two cases turn on small remainders. One shot of 30 costs 10000 / 30 = 333, which leaves 9667;
  // with 400 left the next would leave 67, less than another shot, and the result is 0. A target
  // without health or a gun without a magazine also gives 0.
  struct {
    const char* rule;
    double value, expected;
  } cases[] = {
      {"plain", double(attack(none, none)), 100},
      {"protected", double(attack(none, {{Protection, 10000}})), 36},
      {"protected twice", double(attack(none, {{Protection, 20000}})), 13},
      {"defended", double(attack(none, {{Defence, 20}})), 80},
      {"defended too well", double(attack(none, {{Defence, 150}})), -50},
      {"faster skills hit harder", double(attack({{SkillSpeedScale, 20000}, {DamageScaleBySpeed, 5000}}, none)), 150},
      {"never below 0", double(Formula::DAMAGE(-50, none)), 0},
      {"share of health", double(Formula::TO_DAMAGE_PERCENT(30, {{MaxHp, 100}})), 3000},
      {"share of none", double(Formula::TO_DAMAGE_PERCENT(30, {{MaxHp, 0}})), 0},
      {"cure", double(Formula::CURE(100, none, SkillType::Status)), 100},
      {"gun at half speed", speed({{GunSpeedScale, 5000}}, SkillType::Gun), 0.5},
      {"least speed", speed({{GunSpeedScale, 1000}}, SkillType::Gun), double(0.2f)},
      {"longer action", speed({{SkillActionTimeScale, 20000}}, SkillType::Melee), 0.5},
      {"statuses have one speed", speed({{SkillSpeedScale, 20000}}, SkillType::Status), 1},
      {"walk", double(Formula::SPEED(none)), 20000},
      {"slowest walk", double(Formula::SPEED({{SpeedScale, 500}})), 2000},
      {"fire on shields", double(Formula::SHIELD_DAMAGE(100, {{FireShieldDamageScale, 3000}}, DamageType::Fire)), 70},
      {"ice on shields", double(Formula::SHIELD_DAMAGE(100, {{FireShieldDamageScale, 3000}}, DamageType::Ice)), 100},
      {"shields proof", double(Formula::SHIELD_DAMAGE(100, {{FireShieldDamageScale, 15000}}, DamageType::Fire)), 0},
      {"magazine", double(Formula::MAX_BULLET(30, none)), 30},
      {"one shot", double(Formula::BULLET_COST(1, 10000, 30, none)), 9667},
      {"last shot", double(Formula::BULLET_COST(1, 400, 30, none)), 0},
      {"no magazine", double(Formula::BULLET_COST(1, 400, 0, none)), 0},
      {"hit", double(Formula::GetDamageAnger(300, none)), 99},
      {"hitting", double(Formula::GetAttackAnger(300, none, none)), 249},
      {"hitting without force", double(Formula::GetAttackAnger(300, none, {{AttackScale, 0}})), 0},
      {"killing", double(Formula::GetKillAnger(none, none)), 1500},
      {"dying", double(Formula::GetDieAnger(none)), 1000},
      {"count-down", double(Formula::ADDITION_COUNT_DOWN({{AddictionCountDown, 25000}})), 2},
  };
  for (auto& [rule, value, expected] : cases) EXPECT_EQ(value, expected) << rule;
  // At half charge half of each addition counts, on top of the default: 0 + 500 for Attack, 10000
  // + 500 for AttackScale.
  EXPECT_EQ(Formula::CHARGE_SKILL_PROP(none, {{Attack, 1000}, {AttackScale, 1000}}, 0.5f),
            (PropMap{{Attack, 500}, {AttackScale, 10500}}));
  PropMap gun = {{GunFlySpeedScale, 15000}, {DamageScaleByBulletSpeedScale, 5000}};
  // The result is written into the same map. Bullets are faster by 0.5, and half of that counts as
  // damage: 1 + 0.25 = 12500.
  Formula::GUN_ATTACK_SCALE_BY_BULLET_SPEED_SCALE(gun);
  EXPECT_EQ(gun.at(AttackScaleScale), 12500);
}

TEST_F(Formulas, PropertiesScaleTheReachOfSkills) {
  for (int32_t skill : {7, 8}) {  // the table names properties or numbers them
    // The table's 60000 means 6, so a scale of 12000 gives 7.2. A kit brings an addition instead:
    // 2000 on top of 1 makes 1.2.
    auto range = Formula::GetControlAttackRange(skill, {{AimMaxDistScale, 12000}});
    EXPECT_FLOAT_EQ(range.radius, 0.5f);
    EXPECT_FLOAT_EQ(range.minRange, 1);
    EXPECT_FLOAT_EQ(range.maxRange, 7.2f);
    auto kit = Formula::GetControlWeaponKitDistScale(skill, {{AimMaxDistScale, 2000}});
    EXPECT_FLOAT_EQ(kit.min, 1);
    EXPECT_FLOAT_EQ(kit.max, 1.2f);
  }
  EXPECT_EQ(Formula::GetControlAttackRange(9, none).maxRange, 0);
  EXPECT_EQ(Formula::GetControlDistScale(9, none).max, 1);
}

TEST_F(Formulas, LevelsFollowExperience) {
  constexpr int32_t kHighest = std::numeric_limits<int32_t>::max();
  constexpr int32_t kLowest = std::numeric_limits<int32_t>::min();
  struct {
    int32_t exp, level, next;
  } cases[] = {{0, 1, 100},        {99, 1, 1},          {100, 2, 150}, {699, 4, 1},
               {700, 5, kHighest}, {5000, 5, kHighest}, {-5, 1, 105}};
  // next is what is missing to the next level: 99 lacks 1, and -5 lacks 105 although it already
  // counts as level 1. At the highest level it is the largest int32_t.
  for (auto& [exp, level, next] : cases) {
    auto found = NumericalManager::CalcLevelByExp(exp, "");
    EXPECT_EQ(found.level, level) << exp;
    EXPECT_EQ(found.nextLevelExp, next) << exp;
  }
  EXPECT_EQ(NumericalManager::GetLevelExp(3, ""), 250);
  EXPECT_EQ(NumericalManager::GetLevelExp(0, ""), kLowest);
  EXPECT_EQ(NumericalManager::GetLevelExp(6, ""), kHighest);
  EXPECT_EQ(NumericalManager::GetWeaponUpgradeExp(3), 9999999);
  // Levels outside the table take the nearest row, without an error: -5 reads level 1 and 99 reads
  // level 3.
  EXPECT_EQ(*NumericalManager::GetLevelProp(-5, ""), (PropMap{{Attack, 0}}));
  EXPECT_EQ(NumericalManager::GetLevelProp(99, "")->at(MaxHp), 200);
  EXPECT_TRUE(log.Errors().empty());
  EXPECT_EQ(NumericalManager::CalcLevelByExp(9, "_x").level, 1);
  EXPECT_EQ(log.Errors(), std::vector<std::string>{"Level exp Cfg file not exist: level_exp_x.csv"});
}

TEST_F(Formulas, AdditionsGrowBetweenLevels) {
  struct {
    int32_t from, to;
    float percent;
    int32_t scale, attack;
  } cases[] = {{1, 5, 0.5f, 2000, 30}, {1, 5, 1.5f, 4000, 50}, {1, 5, -1, 0, 10}, {5, 1, 0.25f, 1000, 20}};
  // The percentage is held between 0 and 1 and runs from the lower level to the higher, whichever
  // comes first: 5 to 1 at 0.25 gives Scale 0 + 1000 and Attack 10 + 10. What props held before is
  // dropped, here Defence.
  for (auto& [from, to, percent, scale, attack] : cases) {
    PropMap props = {{Defence, 1}};
    NumericalManager::CalcPercentProp("up", from, to, percent, props);
    EXPECT_EQ(props, (PropMap{{Scale, scale}, {Attack, attack}})) << percent;
  }
}

TEST_F(Formulas, AWrongPropertyEndsTheLoading) {
  files["AssetBundles/Config/level_prop.csv"] = "int,int\nlevel,Atack\n1,0\n";
  EXPECT_THROW(NumericalManager::Init(), AccessError);
}

TEST(Awards, FollowTheOutcomeOfAMatch) {
  using enum KeyReason;
  // total is the sum of the reasons, as in 15 + 2 + 6 = 23. The last case has a score and a win,
  // but the match hasn't ended, so it brings nothing.
  struct {
    int32_t score, max, average, credit;
    bool win, end;
    int32_t total;
    Map<KeyReason, int32_t> reason;
  } cases[] = {{100, 0, 0, 50, true, true, 17, {{GameScore, 15}, {Win, 2}}},
               {100, 0, 6, 50, true, true, 23, {{GameScore, 15}, {Win, 2}, {RankOffset, 6}}},
               {0, 5, 1, 90, false, true, 5, {{RankOffset, 3}, {HighCreditScore, 2}}},
               {0, 10, 2, 0, false, true, 6, {{RankOffset, 6}}},
               {0, 0, 0, 0, false, true, 0, Empty},
               {100, 0, 6, 90, true, false, 0, Empty}};
  for (auto& c : cases) {
    auto keys = Formula::AWARD_KEY(1, c.end, c.win, false, c.score, c.max, c.average, c.credit);
    EXPECT_EQ(keys.total, c.total);
    EXPECT_EQ(keys.reason, c.reason);
  }
  EXPECT_EQ(Formula::AWARD_KEY_CHIJI(1, true, true, true, 10, 0).total, 20);
  EXPECT_EQ(Formula::AWARD_KEY_CHIJI(10, true, true, false, 10, 0).reason, (Map<KeyReason, int32_t>{{Ranking, 0}}));
  EXPECT_EQ(Formula::AWARD_KEY_CHIJI(1, true, true, true, 0, 0).total, 0);
  EXPECT_EQ(Formula::AWARD_ITEM_BOSS(true, true, true, 10, BossLevel::Hell), (Formula::BossItems{1000, 0, 1600}));
  EXPECT_EQ(Formula::AWARD_MEDAL(1, true, true, true), 4);
  EXPECT_EQ(Formula::AWARD_SCORE(1, false, true), -1);
  EXPECT_EQ(Formula::GET_KIT_WEAPON_LEVEL_LIMIT(0), 1);
  EXPECT_EQ(Formula::GET_KIT_WEAPON_LEVEL_LIMIT(-1), 9999);
  EXPECT_EQ(Formula::CalcDrop({{DropType::Exp, 12}, {DropType::Hp, 250}}),
            (Map<int32_t, int32_t>{{501, 2}, {500, 2}, {504, 2}, {503, 2}}));
  EXPECT_TRUE(Formula::CalcDrop({{static_cast<DropType>(7), 12}}).IsAbsent());
}

TEST(Awards, RateAPlayer) {
  // A rating isn't negative: 20 deaths without a kill give 0. The last case has 9 kills but an
  // average and a highest value of 0, and gets 0 as well.
  struct {
    int32_t kill, help, die, friends, average, highest, rating;
  } cases[] = {{5, 2, 3, 0, 4, 10, 62}, {4, 4, 4, 0, 4, 10, 60}, {10, 0, 0, 0, 4, 10, 120}, {0, 0, 5, 0, 4, 10, 7},
               {0, 0, 20, 0, 4, 10, 0}, {6, 0, 2, 5, 4, 10, 44}, {9, 9, 0, 0, 0, 0, 0}};
  for (auto& c : cases)
    EXPECT_EQ(Formula::CALC_KDA(c.kill, c.help, c.die, c.friends, c.average, c.highest), c.rating) << c.kill;
}

TEST(Awards, KnowTheCalendar) {
  auto inMay = [](int day, int hour, int minute = 0) {
    return DateTime::Of(2030, 5, day, hour, minute).TotalMilliseconds();
  };
  EXPECT_EQ(Formula::GET_PRODUCT_REFRESH_TIME(inMay(3, 10, 30), 12), inMay(3, 12));
  // The refresh lies strictly later: asked exactly at 12, it gives the next day.
  EXPECT_EQ(Formula::GET_PRODUCT_REFRESH_TIME(inMay(3, 12), 12), inMay(4, 12));
  EXPECT_EQ(Formula::GET_TIME_OF_DAY_OUT(DateTime::Of(2030, 5, 3, 20), Formula::TimeKind::Utc),
            DateTime::Of(2030, 5, 3, 15, 59, 59));
  // Any time above 0 gives one diamond, and each full 300 seconds adds another.
  for (auto [seconds, diamonds] : {std::pair{0.f, 0}, {0.5f, 1}, {299.f, 1}, {300.f, 2}, {600.f, 3}})
    EXPECT_EQ(Formula::DRAWING_COMPLETE_DIAMOND(seconds), diamonds);
}

}  // namespace
