#include "collection/weapon_kit_manager.h"

#include <tuple>

#include "account/player.h"
#include "core/codec.h"
#include "core/config_steps.h"
#include "core/value_in.h"
#include "protocol/err_code.h"

CONFIG_STEP(WeaponKitManager)

static Table<int32_t, WeaponKitInfo> sKits;
static Map<int32_t, List<Ptr<const WeaponKitInfo>>> sKitsByWeapon;

void WeaponKitManager::Init() {
  sKits.Load("AssetBundles/Config/weapon_kits.csv", "id");
  sKitsByWeapon.clear();
  for (auto& [id, kit] : sKits) {
    CollectionManager::Attach(id, kit);
    sKitsByWeapon[kit.FitWeapon].push_back(&kit);
  }
}

Ptr<const WeaponKitInfo> WeaponKitManager::GetInfo(int32_t id) { return std::as_const(sKits).Find(id); }
const Map<int32_t, List<Ptr<const WeaponKitInfo>>>& WeaponKitManager::KitsByWeapon() { return sKitsByWeapon; }
const List<Ptr<const WeaponKitInfo>>& WeaponKitManager::GetKitsByWeapon(int32_t weaponId) {
  return ValueIn(sKitsByWeapon, weaponId);
}

int32_t WeaponKitManager::CanWear2(const Player& player, int32_t weaponId, const WeaponKitInfo& kit) {
  if (weaponId != kit.FitWeapon) return ErrCode::PLAYER_KIT_WEAPON_NO_FIT;
  if (!kit.Unique) return 0;
  for (int32_t index : player.GetWearedKitsByWeapon(weaponId)) {
    auto data = player.GetCollectionData(index);
    auto worn = data ? GetInfo(data->Id) : nullptr;
    if (worn && worn->Unique) return ErrCode::PLAYER_KIT_UNIQUE;
  }
  return 0;
}

bool WeaponKitManager::IsBefore(int32_t x, int32_t y) {
  auto rank = [](int32_t id) {
    auto info = CollectionManager::GetCollectionInfo(id);
    return std::tuple(id != -1, bool(info), info ? -static_cast<int32_t>(info->Quality) : 0, id);
  };
  return rank(x) < rank(y);
}
List<int32_t> WeaponKitManager::BreakKits(const Map<int32_t, int32_t>& counts) {
  List<int32_t> ids = Empty;
  for (auto& [id, count] : counts)
    for (int32_t i = 0; i < count; ++i) ids.push_back(id);
  Sort(ids, IsBefore);
  return ids;
}
