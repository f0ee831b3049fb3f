#pragma once
// The rules of numbers that the game server computes as well: both must give the same to the last bit.
// Fixed point is 10,000 for 1; fractions are 32-bit floats, and whole numbers are cut toward zero.

#include <optional>

#include "core/date_time.h"
#include "model/action_type.h"
#include "model/prop_dict.h"
#include "protocol/enums.h"

struct CharacterEntity;
struct WeaponEntity;
struct Vector3;

ENUM(BossLevel, Normal = 1, Nightmare, Hell)
ENUM(DropType, Exp, Hp)

struct Formula {
  static constexpr int32_t FLOAT_SCALE = 10000;

  // ---- properties
  static float Int2Float(int32_t i);
  static int32_t Float2Int(float f);
  static int32_t F2A(float f);  // cuts the fraction off, but makes 3 of 2.995: what lacks less than 0.01 is rounded up
  static bool Int2Bool(int32_t i);
  static int32_t Bool2Int(bool b);  // 1 or -1

  static int32_t GetDefaultProp(PropType type);
  static bool IsScaleProp(PropType type);
  static int32_t GetProp(const PropMap& props, PropType key);
  static float GetFloatProp(const PropMap& props, PropType key);
  static bool GetBoolProp(const PropMap& props, PropType key);
  // These two give 0 for a property that isn't there, and not its default.
  static int32_t GetOriProp(const PropMap& props, PropType key);
  static float GetOriFloatProp(const PropMap& props, PropType key);
  static int32_t GetWeaponKitProp(const WeaponEntity* weapon, PropType type);

  // Both do the same: they add up the two. A property that only `target` has is added to its default.
  static PropMap MergeProp(const PropMap& source, const PropMap& target);
  static PropMap MergeKitProp(const PropMap& source, const PropMap& target);
  static void AddProp(PropLayers& character, const PropMap& props);
  static void ReplaceProp(PropLayers& character, const PropMap& props);
  static void AddAdditionAttenuationProp(PropLayers& character, const Map<Text, Map<int32_t, PropMap>>& props);
  static void CALC_PROP(CharacterEntity& entity);  // keeps the share of its health
  static void CALC_WEAPON_PROP(WeaponEntity& weapon);

  static PropMap GetStatusProp(const PropMap& props, const PropMap& sourceProps);
  static float GetTime(const PropMap& props, MyActionType actionType, float time, float stunWeakFactor);  // seconds
  static bool CanEffectByStunWeakFactor(MyActionType actionType);
  static bool CanChangeStunWeakFactor(MyActionType actionType);

  // The property named after a type and a suffix, if there is one. Init finds them all, before anything else.
  static void Init();
  static std::optional<PropType> TryParsePropType(std::string_view name);
  static std::optional<PropType> SkillType2PropType(SkillType type, PropExt ext);
  static std::optional<PropType> DamageType2PropType(DamageType type, PropExt ext);
  static std::optional<PropType> ChangeHpType2PropType(ChangeHpType type, PropExt ext);
  static float GetScaleByString(const PropMap& props, SkillType type, PropExt ext);
  static int32_t GetDamageTypePropByString(const PropMap& props, DamageType type, PropExt ext);
  static float GetChangeHpTypePropByString(const PropMap& props, ChangeHpType type, PropExt ext);

  // ---- damage and healing
  // `distDamp` weighs the source's extra attack near the centre. Below 0 when the defence is too strong.
  static int32_t ATTACK(int32_t attack, float distDamp, const PropMap& source, const PropMap& target, SkillType type);
  static int32_t DAMAGE(int32_t attack, const PropMap& target);
  static float ProtectPercent(float protect);
  static int32_t TO_DAMAGE_PERCENT(int32_t attack, const PropMap& target);  // fixed point of its MaxHp
  static int32_t CALC_VALUE_BASE_ON_ATTACK(int32_t value, const PropMap& source);
  static int32_t CURE(int32_t attack, const PropMap& source, SkillType type);
  static int32_t SHIELD_DAMAGE(int32_t damage, const PropMap& source, DamageType type);
  static int32_t DAMAGE_SCALE_BY_SYRINGE_CAPACITY(int32_t capacityScale);

  // ---- speeds, times, sizes and distances
  static int32_t SPEED(const PropMap& props);  // fixed point
  static float SKILL_SPEED(const PropMap& props, SkillType type);
  static float GetSkillSpeedScale(const PropMap& props, SkillType type);
  static float GetSkillDamageScale(const PropMap& props, SkillType type);
  static float GetSkillScale(const PropMap& props, SkillType type);
  static float SKILL_SCALE(const PropMap& props, SkillType type);
  static float GetSkillRangeScale(const PropMap& props, SkillType type);
  static float GetChangeHpScale(const PropMap& props, ChangeHpType type);
  static float CD(const PropMap& props, float cd);  // seconds
  static float CATCH_CD(const PropMap& props);
  static float CATCH_RANGE_SCALE(const PropMap& props);
  static float PICK_RANGE_SCALE(const PropMap& props);
  static float GUN_DISTANCE_SCALE(const PropMap& props);
  static float GUN_FLY_SPEED_SCALE(const PropMap& props);
  static float GUN_BULLET_SIZE_SCALE(const PropMap& props);
  static float COUNT_DOWN_SCALE(const PropMap& props);
  static float COUNT_DOWN_CRAZY_SCALE(const PropMap& props);  // what is above 1
  static float WEAPON_SCALE(const PropMap& props, SkillType type);
  static float THROW_DIST(const PropMap& props, float dist);
  static float MAX_AIM_DIST(const PropMap& props, float maxAimDist);
  static float THROW_SPEED(const PropMap& props, float speed);
  static float THROW_WEAPON_SCALE(const PropMap& props, float scale);
  static int32_t THROW_REBOUND_COUNT(const PropMap& props);
  static int32_t ADDITION_COUNT_DOWN(const PropMap& props);
  static bool PENETRATE(const PropMap& props, bool penetrate);
  static Vector3 SKILL_ATTACK_RANGE_SCALE(const PropMap& props);

  // ---- magazines, whose fill is fixed point, and charged skills
  static int32_t MAX_BULLET(int32_t maxBullet, const PropMap& props);
  static int32_t BULLET_COST(int32_t bullet, int32_t curBullet, int32_t maxBullet, const PropMap& props);
  static int32_t CLIP_COST(int32_t clip, int32_t curClip, int32_t maxClip);
  static void GUN_ATTACK_SCALE_BY_BULLET_SPEED_SCALE(PropMap& props);
  static PropMap CHARGE_SKILL_PROP(const PropMap& source, const PropMap& add, float chargePercent);

  // ---- anger
  static int32_t GetDamageAnger(int32_t damage, const PropMap& props);
  static int32_t GetAttackAnger(int32_t damage, const PropMap& target, const PropMap& props);
  static int32_t GetKillAnger(const PropMap& props, const PropMap& target);
  static int32_t GetDieAnger(const PropMap& props);

  // ---- the reach of aimed skills, from the control table
  struct AttackRange {
    float radius = 0, minRange = 0, maxRange = 0;
    DESCRIBE(AttackRange, radius, minRange, maxRange)
  };
  struct DistScale {
    float min = 1, max = 1;
    DESCRIBE(DistScale, min, max)
  };
  static AttackRange GetControlAttackRange(int32_t skillId, const PropMap& props);
  static DistScale GetControlDistScale(int32_t skillId, const PropMap& props);
  static DistScale GetControlWeaponKitDistScale(int32_t skillId, const PropMap& kitProps);

  // ---- what a match gives
  static constexpr int32_t BUY_KEY_POOL_AMOUNT = 300;        // keys that a player gets for one purchase
  static constexpr int32_t BUY_KEY_POOL_COST = 20;           // diamonds for it
  static constexpr int32_t BUY_KEY_POOL_TIMES = 3;           // purchases a day
  static constexpr int32_t MAX_KIT_SLOT = 4;                 // kits that a weapon can wear
  static constexpr int32_t MAX_WEAPN_EXP_GAIN_PER_GAME = 4;  // experience of one weapon
  // The weapon level that opens each slot.
  static inline const List<int32_t> KIT_WEAPON_EXP_LIMIT = {1, 1, 1, 1};
  // Dropped items with what each is worth, the least first.
  static inline const List<int32_t> ExpItemIds = {500, 501}, ExpItemValues = {1, 5};
  static inline const List<int32_t> HpItemIds = {503, 504}, HpItemValues = {20, 100};

  static int32_t KILL_MONEY(int32_t level, bool killer, float hp);
  static int32_t KILL_MONEY_ARENA(int32_t level, bool killer, float hp);
  static int32_t KILL_MONEY_C4(int32_t level, bool killer, float hp);
  static int32_t KILL_MONEY_FREEFIGHT(int32_t level, bool killer, float hp);

  struct Keys {
    int32_t total = 0;
    Map<KeyReason, int32_t> reason = Empty;
    DESCRIBE(Keys, total, reason)
  };
  static Keys AWARD_KEY(int32_t rank, bool end, bool win, bool mvp, int32_t gameScore, int32_t maxRankOffset,
                        int32_t averRankOffset, int32_t creditScore);
  static Keys AWARD_KEY_CHIJI(int32_t rank, bool end, bool win, bool mvp, int32_t factionCount, int32_t creditScore);
  static int32_t AWARD_SCORE(int32_t rank, bool end, bool win);
  static int32_t AWARD_HIDE_SCORE(int32_t rank, bool end, bool win, bool mvp);
  static int32_t AWARD_EXP(int32_t rank, bool end, bool win);
  static int32_t AWARD_MEDAL(int32_t rank, bool end, bool win, bool mvp);
  struct BossItems {
    int32_t money = 0, diamond = 0, essences = 0;
    DESCRIBE(BossItems, money, diamond, essences)
    bool operator==(const BossItems&) const = default;
  };
  static BossItems AWARD_ITEM_BOSS(bool end, bool win, bool mvp, int32_t gameScore, BossLevel level);
  static int32_t RANK_TO_FIRST_RANK_AWARD_ID(int32_t rank);
  static int32_t RANK_TO_SEASON_RANK_AWARD_ID(int32_t rank);
  static int32_t RANK_TO_SEASON_AWARD_ID(int32_t rank);
  static inline int32_t (*CalcGradeByRank)(int32_t rank) = [](int32_t) { return 0; };  // set by who knows the ranks
  static int32_t GRADE_TO_SEASON_AWARD_ID(int32_t grade);
  static int32_t GET_KIT_WEAPON_LEVEL_LIMIT(int32_t slot);
  static Map<int32_t, int32_t> CalcDrop(const Map<DropType, int32_t>& drops);  // counts by item; absent on an error
  static int16_t CALC_KDA(int32_t kill, int32_t help, int32_t die, int32_t killFriend, int32_t avgKill,
                          int32_t maxKill);  // 0 to 120
  static float CalcKdaKill(int32_t kill, int32_t help);
  static float CalcKdaDie(int32_t die, int32_t killFriend);
  static int32_t CalcMaxHeroLevel(int32_t grade);
  static int32_t CalcReliveExp(int32_t level);

  // ---- prices and calendar
  enum class TimeKind : int32_t { Unspecified, Utc, Local };
  static int64_t GET_PRODUCT_REFRESH_TIME(int64_t now, int32_t refreshTime);  // ms, the hour of a day in UTC
  static int32_t DRAWING_COMPLETE_DIAMOND(float leftTime);                    // seconds
  static DateTime GET_TIME_OF_DAY_OUT(DateTime time, TimeKind kind);
  static bool IsEntry2(int32_t entryId);
  static bool UseEntry2();
};
