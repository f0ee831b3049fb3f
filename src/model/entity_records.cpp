/*
 * Defines how a bag is encoded and registers the entity records. The codec of BagCells turns the
 * map into a list of cells and leaves the wire form, the JSON and the comparison to the list's
 * codec. Both ways of reading end in FromList, which rebuilds the map from the cells themselves.
 */
#include "model/character_entity.h"
#include "model/game_entity.h"
#include "model/item_entities.h"
#include "model/moving_entities.h"
#include "model/records.h"
#include "model/scene_entities.h"
#include "model/source_info_codec.h"
#include "model/spawn_entities.h"
#include "model/weapon_entities.h"
#include "protocol/register_records.h"

// A bag travels as a list of its cells.
template <>
struct Codec<BagCells> {
  using Cells = List<Ref<BagCell>>;
  static constexpr auto kind = ValueKind::List;
  static constexpr void Describe(ValueType& type) { type.item = TypeOf<Ref<BagCell>>; }
  static Cells ToList(const BagCells& bag) {
    Cells cells = Empty;
    // The map's key isn't sent, so each cell must be stored under its own Index. A cell kept under
    // 3 whose Index is 5 would come back under 5.
    for (auto& [index, cell] : bag) cells.push_back(cell);
    return cells;
  }
  static void FromList(const Cells& cells, BagCells& bag) {
    // What the bag held before is dropped, so an empty list gives an empty bag. Null cells are
    // skipped because they have no Index, and of two cells with the same Index the later one
    // stays.
    bag.clear();
    for (auto& cell : cells)
      if (cell) bag[cell->Index] = cell;
  }
  static void Write(WireWriter& out, const BagCells& bag) { Codec<Cells>::Write(out, ToList(bag)); }
  static void Read(WireReader& in, BagCells& bag) {
    // The cells are read into a list of their own, and the bag changes only once that is complete.
    Cells cells;
    Codec<Cells>::Read(in, cells);
    FromList(cells, bag);
  }
  static Json ToJson(const BagCells& bag) { return Codec<Cells>::ToJson(ToList(bag)); }
  static void FromJson(const Json& json, BagCells& bag) {
    Cells cells;
    Codec<Cells>::FromJson(json, cells);
    FromList(cells, bag);
  }
  // Compares the cells in the order of the maps, without looking at the keys.
  static bool Same(const BagCells& a, const BagCells& b) { return Codec<Cells>::Same(ToList(a), ToList(b)); }
};

// A record that isn't listed can't be sent or read. The order of the list doesn't matter.
void RegisterEntities() {
  RegisterRecords<
      BagCell, CharacterEntity, GameEntity, ActionHandler, ActionHandlerCharacter, ActionHandlerWeapon, ItemEntity,
      ItemSubstitueEntity, ItemBulletEntity, ItemBagActionEntity, ItemActionEntity, ItemSourceSkillEntity,
      ItemPassiveBuffEntity, ItemBagPassiveEntity, AccessoryEntity, AccessoryBulletEntity, AccessoryActionListEntity,
      AccessoryC4Entity, AccessoryC4ToolEntity, AccessoryMineEntity, ItemSkillEntity, HuoqiuEntity, SkillEntity,
      BallEntity, BubbleEntity, ArrowEntity, PatrolSkillEntity, ActionBattleEntity, SweepRobotEntity, GameToyEntity,
      GarbageEntity, FixtureEntity, FixtureSkillEntity, FallRegionEntity, C4RegionEntity, ExitEntity,
      DriftingRegionEntity, RoofRegionEntity, FactionRegionEntity, OperateEntity, OperateSkillEntity,
      MonsterSpawnEntity, PortalEntity, GrassEntity, ReduceRegionEntity, SmokeRegionEntity, FixtureBlockEntity,
      PlaneEntity, WeaponSpawnEntity, WeaponSpawnInTypeEntity, ProductGroup, StoreEntity, ManualStoreEntity,
      AutoStoreEntity, AutoStoreInTypeEntity, WeaponSpawnCatalogEntity, WeaponEntity, WeaponWithBulletEntity,
      WeaponGunEntity, WeaponAimEntity, WeaponBreakableEntity, WeaponCoverEntity, WeaponSyringeEntity, WeaponLinkEntity,
      WeaponComboEntity, WeaponCatchEntity, WeaponBallEntity, WeaponChargeEntity, WeaponShieldEntity>();
}
