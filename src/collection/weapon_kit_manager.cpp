#include "collection/weapon_kit_manager.h"

#include "account/me.h"
#include "account/player.h"
#include "core/codec.h"
#include "core/config_steps.h"
#include "core/value_in.h"
#include "model/formula.h"
#include "model/game_entity_manager.h"
#include "model/match_hooks.h"
#include "protocol/err_code.h"

CONFIG_STEP(WeaponKitManager)
CONFIG_STEP(WeaponKitComposeManager)

static Table<int32_t, WeaponKitInfo> sKits;
static Map<int32_t, List<Ptr<const WeaponKitInfo>>> sKitsByWeapon;
static Table<int32_t, KitComposeFormula> sFormulas;

// ---- the table

template <class T>
static T Read(const Json& json) {
  T value{};
  Codec<T>::FromJson(json, value);
  return value;
}

// The members of the JSON object in a cell of that column, each named after a Type.
template <class Type, class Value>
static Map<Type, Value> ReadParams(const CsvRow& cells, std::string_view column, Value (*convert)(Type, const Json&)) {
  if (!cells.Has(column)) return Absent;
  Map<Type, Value> params = Empty;
  auto json = Json::Parse(cells.At<Text>(column));
  for (auto& [name, value] : json.AsObject()) {
    auto type = Read<Type>(name);
    params[type] = convert(type, value);
  }
  return params;
}

// Reads a parameter in the form that belongs to its type. Each type has a case, so the last line is never reached.
static WeaponKitParam ConvertParam(WeaponKitParamType type, const Json& value) {
  switch (type) {
    using enum WeaponKitParamType;
    case ComboSkill: {
      List<WeaponComboSkillInfo> combo = Empty;
      for (auto& step : value.AsArray())
        combo.push_back({Read<float>(step.at("Time")), Read<int32_t>(step.at("SkillID"))});
      return combo;
    }
    case NormalSkill:
    case AimSkill:
    case ShieldBrokenSkill:
    case BrokenSkill:
    case ThrowCount:
    case ArmedBrokenSkill:
    case EnemyCatchedAction:
    case LastBulletSkillId:
    case SyringeFullSkill:
    case SyringeFullSpurtSkill:
    case SyringeFullAction:
    case ThrowSkill:
    case ThrowReturnSkill:
      if (!value.IsInteger()) value.ThrowExpected("a whole number");
      return ClampTo<int32_t>(value.AsInteger());
    case SyringePoison:
    case TakeoverBullet:
    case AutoThrowByBullet:
    case SyringeSprayAttack:
    case ThrowReturnBack:
    case ThrowOneAction:
      return value.AsBool();
    case AutoAimType:
      return Read<::AutoAimType>(value);
    case BulletType:
      return Text(value.AsString());
    case ThrowAngle:
    case ThrowInterval:
      return Read<float>(value);
  }
  return {};
}

// Reads a parameter that changes the weapon's skill, in the form that belongs to its type.
static SkillParam ConvertSkillParam(SkillParamType type, const Json& value) {
  switch (type) {
    case SkillParamType::StatusRate:
      return Read<Map<int32_t, int32_t>>(value);
    case SkillParamType::TriggerStartTime:
      return Read<Map<int32_t, Map<int32_t, float>>>(value);
    case SkillParamType::ChargeSkill: {
      List<StepSkill> steps = Empty;
      for (auto& step : value.AsArray()) {
        auto *time = step.Find("Time"), *skill = step.Find("Skill");
        steps.push_back({.Time = time ? Read<float>(*time) : 0, .Skill = skill ? Read<int32_t>(*skill) : 0});
      }
      return steps;
    }
  }
  return {};
}

void WeaponKitManager::Init() {
  sKits.Load("AssetBundles/Config/weapon_kits.csv", "id", [](WeaponKitInfo& kit, const CsvRow& cells) {
    kit.Params = ReadParams(cells, "param", ConvertParam);
    kit.SkillParams = ReadParams(cells, "skill_param", ConvertSkillParam);
    kit.PropDesc = Format("{0},{1}", cells.Get<Text>("prop"), cells.Get<Text>("param"));
    // Most kits have only one shown value, which then has columns of its own. It follows the kit's first property.
    if (!cells.Has("view_props") && cells.Has("view_prop_key")) {
      kit.ViewProps = {{.PropType = kit.Props.empty() ? PropType::Attack : kit.Props.begin()->first,
                        .Type = cells.At<ViewPropType>("view_prop_key"),
                        .Factor = cells.At<float>("view_prop_factor")}};
    }
  });
  sKitsByWeapon.clear();
  for (auto& [id, kit] : sKits) {
    CollectionManager::Attach(id, kit);
    sKitsByWeapon[kit.FitWeapon].push_back(&kit);
  }
  MatchHooks::FindWeaponKit = [](int32_t id) { return Ptr<const WeaponKit>(GetInfo(id).get()); };
}

Ptr<const WeaponKitInfo> WeaponKitManager::GetInfo(int32_t id) { return std::as_const(sKits).Find(id); }
const Map<int32_t, List<Ptr<const WeaponKitInfo>>>& WeaponKitManager::KitsByWeapon() { return sKitsByWeapon; }
const List<Ptr<const WeaponKitInfo>>& WeaponKitManager::GetKitsByWeapon(int32_t weaponId) {
  return ValueIn(sKitsByWeapon, weaponId);
}

Ptr<const WeaponKitInfo> WeaponKitManager::KitAt(const Player& player, int32_t index) {
  auto data = player.GetCollectionData(index);
  return data ? GetInfo(data->Id) : nullptr;
}

Text WeaponKitManager::GetFitWeapons(int32_t kitId) {
  auto kit = GetInfo(kitId);
  return kit ? LanguageManager::GetText(GameEntityManager::GetEntityInfo(kit->FitWeapon)->Name) : "";
}

// The kit's own text, or else a line for each value that it changes, such as "Damage+5%".
Text WeaponKitInfo::GetDesc() const {
  if (!Desc.empty()) return LanguageManager::GetText(Desc);
  Text lines = Empty;
  for (auto& shown : ViewProps) {
    auto change = ClampTo<int32_t>(static_cast<float>(Props.Get(shown.PropType)) * shown.Factor);
    bool isShare = Formula::IsScaleProp(shown.PropType);  // of the weapon's own value
    if (!lines.empty()) lines += "\n";
    lines += LanguageManager::GetEnumName(shown.Type);
    if (change > 0) lines += "+";  // A negative number brings its own sign.
    lines += isShare ? ViewPropCfgManager::GetPercentText(change) : ViewPropCfgManager::GetText(shown.Type, change);
  }
  return lines;
}

// ---- wearing and order

bool WeaponKitManager::HasUniqueKitAlready(const Player& player, int32_t weaponId) {
  return std::ranges::any_of(player.GetWearedKitsByWeapon(weaponId), [&](int32_t index) {
    auto worn = KitAt(player, index);
    return worn && worn->Unique;
  });
}

int32_t WeaponKitManager::CanWear2(const Player& player, int32_t weaponId, const WeaponKitInfo& kit) {
  if (weaponId != kit.FitWeapon) return ErrCode::PLAYER_KIT_WEAPON_NO_FIT;
  return kit.Unique && HasUniqueKitAlready(player, weaponId) ? ErrCode::PLAYER_KIT_UNIQUE : 0;
}
int32_t WeaponKitManager::CanWear2(const Player& player, int32_t weaponId, int32_t kitId) {
  auto kit = GetInfo(kitId);
  return kit ? CanWear2(player, weaponId, *kit) : ErrCode::PLAYER_KIT_NOT_EXIST;
}
bool WeaponKitManager::CanWear(const Player& player, int32_t weaponId, int32_t kitId) {
  return CanWear2(player, weaponId, kitId) == 0;
}

int32_t WeaponKitManager::Compare(int32_t x, int32_t y) {
  constexpr int32_t kXFirst = -1;
  constexpr int32_t kYFirst = 1;
  constexpr int32_t kEmptyPlace = -1;
  if (x == kEmptyPlace) return kXFirst;
  if (y == kEmptyPlace) return kYFirst;
  auto infoX = CollectionManager::GetCollectionInfo(x);
  auto infoY = CollectionManager::GetCollectionInfo(y);
  if (!infoX) return kXFirst;
  if (!infoY) return kYFirst;
  if (infoX->Quality != infoY->Quality) return infoX->Quality > infoY->Quality ? kXFirst : kYFirst;
  if (x == y) return 0;
  return x < y ? kXFirst : kYFirst;
}

List<int32_t> WeaponKitManager::BreakKits(const Map<int32_t, int32_t>& counts) {
  List<int32_t> ids = Empty;
  for (auto& [id, count] : counts)
    if (count > 0) ids.insert(std::upper_bound(ids.begin(), ids.end(), id, IsBefore), count, id);
  return ids;
}

// ---- the shown values of a weapon with kits

Ptr<const ViewPropMap> WeaponKitInfo::GetReplaceViewProps() const {
  auto row = ViewPropReplaceId > 0 ? ViewPropsManager::GetInfo(ViewPropReplaceId) : nullptr;
  return row ? &row->PropDict : nullptr;
}

// What the kit adds to a shown value of its weapon: a number, or a share of the weapon's own value in `baseProps`. The
// kit's table has shares in ten-thousandths. If the weapon lacks the value, a share of it is 0.
float WeaponKitInfo::CalcViewPropValue(const ViewPropMap& baseProps, PropType propType, ViewPropType viewType,
                                       float factor) const {
  if (factor == 0) return 0;
  float value = static_cast<float>(Props.Get(propType)) * factor;
  auto shown = ViewPropCfgManager::GetInfo(viewType);
  bool isAddedAsItIs = !Formula::IsScaleProp(propType) || (shown && shown->IsScale);
  if (isAddedAsItIs) return value;
  if (auto* base = baseProps.Find(viewType))
    return static_cast<float>(*base) * Formula::Int2Float(ClampTo<int32_t>(value));
  LogUtils::Error("ViewPropKey {} not exist in weapon propDict, weaponId:{}", NameOf(viewType), FitWeapon);
  return 0;
}

Map<ViewPropType, float> WeaponKitInfo::CalcAdditionViewProps(const ViewPropMap& baseProps) const {
  Map<ViewPropType, float> additions = Empty;
  for (auto& shown : ViewProps) {
    if (shown.Type != ViewPropType::Attack) {
      if (float value = CalcViewPropValue(baseProps, shown.PropType, shown.Type, shown.Factor); value != 0)
        additions[shown.Type] += value;
      continue;
    }
    // "Attack" stands for all values of the weapon that tell how hard it strikes.
    for (auto type : ViewPropCfgManager::AttackPropTypes) {
      if (baseProps.Get(type) != 0) additions[type] += CalcViewPropValue(baseProps, shown.PropType, type, shown.Factor);
    }
  }
  return additions;
}

// The kits that the player has under these indexes, without the empty slots.
static List<Ptr<const WeaponKitInfo>> KitsOf(const List<int32_t>& indexes) {
  List<Ptr<const WeaponKitInfo>> kits;
  for (int32_t index : indexes)
    if (auto kit = WeaponKitManager::KitAt(Me(), index)) kits.push_back(kit);
  return kits;
}

ViewPropMap WeaponKitManager::CalcWeaponFinalProps(int32_t weaponId, const List<int32_t>& kitList) {
  auto kits = KitsOf(kitList);

  // It begins with the weapon's own values. A kit can replace them all by others; if several do, the first one counts.
  ViewPropMap props = Empty;
  if (auto own = ViewPropsManager::GetInfo(weaponId)) props = own->PropDict;
  auto replacing = std::ranges::find_if(kits, [](auto& kit) { return bool(kit->GetReplaceViewProps()); });
  if (replacing != kits.end()) props = *(*replacing)->GetReplaceViewProps();

  // All kits add to these, and not to what other kits have added.
  Map<ViewPropType, float> sums;
  for (auto& kit : kits)
    for (auto& [type, value] : kit->CalcAdditionViewProps(props)) sums[type] += value;
  for (auto& [type, sum] : sums) props[type] += ClampTo<int32_t>(sum);
  return props;
}

// Some kits do what no value tells. A sentence below the weapon's values tells it; there is room for the first only.
Text WeaponKitManager::CalcViewPropStr(const List<int32_t>& kitList) {
  for (auto& kit : KitsOf(kitList))
    if (!kit->ViewPropStr.empty()) return LanguageManager::GetText(kit->ViewPropStr);
  return {};
}

// ---- composing

void WeaponKitComposeManager::Init() {
  sFormulas.Load("AssetBundles/Config/weapon_kit_compose.csv", "id", [](auto& formula, const CsvRow& cells) {
    for (int i = 1; i <= KitComposeFormula::kMaterialCount; ++i)
      formula.Materials.push_back(cells.At<int32_t>(Format("material{0}", i)));
    Sort(formula.Materials);
  });
}

Ptr<const KitComposeFormula> WeaponKitComposeManager::GetFormula(int32_t id) { return sFormulas.Find(id); }

Ptr<const KitComposeFormula> WeaponKitComposeManager::FindFormula(const List<int32_t>& mats) {
  for (auto& [id, formula] : sFormulas)
    if (formula.Materials == mats) return &formula;
  return nullptr;
}

// `indexes` are those of the player's entries.
Ptr<const KitComposeFormula> WeaponKitComposeManager::FindFormula(const Player& player, const List<int32_t>& indexes) {
  List<int32_t> ids;
  for (int32_t index : indexes)
    if (auto entry = player.GetCollectionData(index)) ids.push_back(entry->Id);
  Sort(ids);
  return FindFormula(ids);
}
