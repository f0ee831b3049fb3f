// What the settings of entities and matches make of their lists once a file is read, and the list of all their classes.

#include "model/character_info.h"
#include "model/game_mode_info.h"
#include "model/item_info.h"
#include "model/records.h"
#include "model/scenery_info.h"
#include "model/skill_info.h"
#include "model/store_info.h"
#include "model/weapon_info.h"

PropMap ToPropDict(const List<PropType>& keys, const List<int32_t>& values) {
  PropMap props = Empty;
  for (size_t i = 0; i < keys.size(); ++i) props.Add(keys[i], values[i]);
  return props;
}

// The same for the steps of skills, whose files may repeat a key or lack a value. The last value of a key counts.
PropMap StepProps(const List<PropType>& keys, const List<int32_t>& values) {
  PropMap props = Empty;
  for (size_t i = 0; i < std::min(keys.size(), values.size()); ++i) props[keys[i]] = values[i];
  return props;
}

bool EntityInfo::ByVisualField() const {
  // Some weapons and stores. The server can tell the mini-map where these are, even if the player doesn't see them.
  static const Set<int32_t> ids = {310, 311, 318, 1600, 1601, 1602, 1620};
  return ids.contains(ClassId);
}

void CharacterInfo::Init() {
  PropDict = ToPropDict(PropKeys, PropValues);
  // This is the order of the buttons: the great skill, which anger pays for, comes first.
  AllSkillList.clear();
  for (int32_t skill : {AngerSkillId, NormalSkillId})
    if (skill > 0) AllSkillList.push_back(skill);
  for (int32_t skill : ExtraSkillList) AllSkillList.push_back(skill);
}

// -1 for a hero who hasn't so many skills.
int32_t CharacterInfo::GetSkill(int32_t index) const {
  return AllSkillList.HasIndex(index) ? AllSkillList[static_cast<size_t>(index)] : -1;
}

void WeaponInfo::Init() {
  PropDict = ToPropDict(PropKeys, PropValues);
  BattlePropDict = ToPropDict(BattlePropKeys, BattlePropValues);
  BaseKitPropDict = ToPropDict(BaseKitPropKeys, BaseKitPropValues);
}

// The file of a store lists its goods in groups, and the names of the groups that each tab shows. From this come the
// list of all goods, and the groups of each tab (ProductDict).
void ManualStoreInfo::Init() {
  if (Groups.empty()) return;
  if (GroupParent.IsAbsent()) throw AccessError("a store has groups, but no tabs");
  Map<Text, Ref<ProductGroup>> byName = Empty;
  for (auto& group : Groups) {
    for (int32_t id : group->IdList) EntityIdList.push_back(id);
    for (int32_t price : group->PriceList) EntityPriceList.push_back(price);
    byName.Add(group->Name, group);
  }
  for (auto& tab : GroupParent) {
    List<Ref<ProductGroup>> groups = Empty;
    for (auto& name : tab.Groups) groups.push_back(byName.at(name));
    ProductDict.Add(tab.Name, groups);
  }
}

// ---- matches

void GameInfo::Init() {
  MaxPlayerCount = 0;
  for (int32_t count : FactionPlayerCount) MaxPlayerCount += count;
}

// What knocking out somebody of this level brings. Levels that aren't listed count as the last one in the list.
int32_t GameInfoTeamNormal::GetScore(int32_t level) const {
  if (ScoreList.empty()) return 1;
  int index = LevelList.IndexOf(level);
  return ScoreList.HasIndex(index) ? ScoreList[static_cast<size_t>(index)] : ScoreList.back();
}

void GameGridTerrainInfo::Init() {
  GridTerrainTypeDict.clear();
  for (size_t i = 0; i < GridTerrainTypes.size(); ++i)
    GridTerrainTypeDict.Add(GridTerrainTypes[i], GridTerrainTypeIds[i]);
}

// ---- the classes that files can name

void RegisterInfos() {
  RegisterClasses<EntityInfo, PhyInfo, PhyCircleInfo, PhyPolygonInfo, PhyRectInfo, CharacterInfo, ToyInfo, WeaponInfo,
                  WeaponSkinInfo, WeaponWithBulletInfo, WeaponGunInfo, WeaponAimInfo, WeaponLinkInfo,
                  WeaponBreakableInfo, WeaponCoverInfo, WeaponBallInfo, WeaponCatchInfo, WeaponChargeInfo,
                  WeaponComboInfo, WeaponShieldInfo, WeaponSyringeInfo, WeaponSpawnInfo, WeaponSpawnInTypeInfo,
                  WeaponSpawnCatalogInfo, ItemInfo, ItemActionInfo, ItemBagActionInfo, ItemBulletInfo,
                  ItemPassiveBuffInfo, ItemSkillInfo, ItemSourceSkillInfo, ItemSubstitueInfo, AccessoryInfo,
                  AccessoryActionListInfo, AccessoryBulletInfo, AccessoryC4Info, AccessoryC4ToolInfo, AccessoryMineInfo,
                  StoreInfo, ManualStoreInfo, AutoStoreInfo, AutoStoreInTypeInfo, GameToyInfo, DriftingRegionInfo,
                  ExitInfo, FactionRegionInfo, FallRegionInfo, ReduceRegionInfo, RoofRegionInfo, SmokeRegionInfo,
                  C4RegionInfo, GrassInfo, PortalInfo, FixtureInfo, FixtureBlockInfo, FixtureSkillInfo, GarbageInfo,
                  OperateInfo, OperateSkillInfo, MonsterSpawnInfo, PlaneInfo, PatrolSkillInfo, ActionBattleInfo,
                  SweepRobotInfo, ArrowInfo, BallInfo, BubbleInfo, HuoqiuInfo, SkillInfo>();
  RegisterClasses<GameGridTerrainInfo, GameInfo, GameInfoTeamMatch, GameInfoTeamArena, GameInfoTeamC4, GameInfoTeamBall,
                  GameInfoTeamNormal, GameInfoTeamStar, GameInfoTeamMine, GameInfoFreeFight, GameInfoChiji,
                  GameInfoChijiRelive, GameInfoMonsterDefence, GameInfoBoss, GameInfoSoloInTurn, GameInfoGuildInTurn,
                  GameInfoTrainingNovice, GameInfoGuide>();
  RegisterClasses<
      SkillTriggerInfo, HitInfo, HitInfoPhy, HitInfoDefault, HitInfoDefaultPick, HitInfoFollowSource,
      HitInfoDefaultKillStatus, HitInfoAttract, HitInfoMultiPhy, HitInfoMultiPhyDefault, HitInfoPhyHighSpeed,
      HitInfoHighSpeedAssistant, HitInfoSelf, HitInfoTarget, HitInfoTargetPos, HitInfoMultiTargetPos, HitInfoAnimation,
      HitInfoAssistant, HitInfoTrack, HitInfoTrackPenetrate, HitInfoPeriod, HitInfoAssistantPeriod, HitInfoPeriodScale,
      HitInfoWeaponPartPeriod, HitInfoWeaponPart, HitInfoWeaponPartPull, HitInfoWeaponPartPull2, HitInfoWeaponPartStay,
      HitInfoCharacterPart, HitGridTerrainInfo, HitGridTerrainInfoPeriod, HitGridTerrainInfoTargetPos, StInfoAimSkill,
      StInfoAssistantAction, StInfoAssistantMove, StInfoAttach, StInfoCatchBall, StInfoChargeShoot, StInfoChargeSkill,
      StInfoCostBullet, StInfoCountDown, StInfoCreateEntity, StInfoCreateMatterRegion, StInfoDash,
      StInfoDestroyAssistant, StInfoDestroySource, StInfoDestroyWeapon, StInfoEndOnSourceActionStart,
      StInfoEndOnWeaponSkillUp, StInfoEndWhileActionEnd, StInfoHitDistanceStatus, StInfoHuoqiu, StInfoLoopChildren,
      StInfoMoveAround, StInfoPike, StInfoShield, StInfoShootArrow, StInfoShootBubble, StInfoSkillUp,
      StInfoSourceAction, StInfoSourceMove, StInfoSourceMoveToTarget, StInfoSourceRandomRotate,
      StInfoSourceRestrictTurn, StInfoSourceRotate, StInfoSourceWeaponAction, StInfoSubSkill, StInfoSubTrigger,
      StInfoSummonCharacter, StInfoSummonControl, StInfoSummonDemon, StInfoSummonRide, StInfoSummonWeapon,
      StInfoSwitchSkill, StInfoSyncStatus, StInfoTargetFriend, StInfoTargetFriendPos, StInfoThrowCharacter,
      StInfoThrowWeapon, StInfoTrackMoveToTarget, StInfoTransfer, StInfoTransferEnd, StInfoTransferStart, StInfoUseToy,
      StInfoWeaponCatchThrow, StInfoWeaponChargeSkill>();
}
