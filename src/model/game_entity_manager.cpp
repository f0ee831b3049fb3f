#include "model/game_entity_manager.h"

#include <iostream>

#include "core/config_steps.h"
#include "core/json_utils.h"
#include "core/log.h"
#include "core/my_dict.h"
#include "core/resouce_utils.h"
#include "model/game_entity.h"
#include "model/skill_info.h"

CONFIG_STEP(GameEntityManager)  // lets the start of the program call its Init

static constexpr std::string_view kFolder = "AssetBundles/Config/Entity/";
static Map<int32_t, Ref<EntityInfo>> sInfos;

void GameEntityManager::Clear() {
  sInfos.clear();
  for (auto* list : {&CharacterIdList, &WeaponIdList, &ItemIdList, &SkillIdList, &WeaponSkinIdList}) list->clear();
}

Ptr<const EntityInfo> GameEntityManager::GetEntityInfo(int32_t classId) {
  auto* info = sInfos.Find(classId);
  return info ? info->get() : nullptr;
}

// ---- kinds: their files, infos and entities are named after them

// Some files are read as another kind's; a few kinds are only bases and have none.
static std::string_view InfoName(EntityType type) {
  switch (type) {
    case EntityType::ItemBagPassive:
      return "ItemPassiveBuff";
    case EntityType::SkillOperate:
      return "OperateSkill";
    case EntityType::Item:
    case EntityType::WeaponClaw:
    case EntityType::Store:
    case EntityType::MatterRegion:
    case EntityType::Operate:
      return "";
    default:
      return NameOf(type);
  }
}

// The name of the record for such an entity, but for "Entity" at its end. Empty for a kind that is only a base.
static std::string_view EntityName(EntityType type) {
  switch (type) {
    case EntityType::SkillOperate:
      return "OperateSkill";
    case EntityType::Store:
    case EntityType::Operate:
    case EntityType::WeaponWithBullet:
      return "";
    default:
      return NameOf(type);
  }
}

// The list that names all classes of this kind; null for a kind that nobody asks for as a whole.
static List<int32_t>* IdList(EntityType type) {
  auto name = NameOf(type);
  if (type == EntityType::Character) return &GameEntityManager::CharacterIdList;
  if (type == EntityType::Skill) return &GameEntityManager::SkillIdList;
  if (type == EntityType::WeaponSkin) return &GameEntityManager::WeaponSkinIdList;
  if (type == EntityType::AccessoryMine || name.starts_with("Item")) return &GameEntityManager::ItemIdList;
  if (name.starts_with("Weapon") && !name.starts_with("WeaponSpawn")) return &GameEntityManager::WeaponIdList;
  return nullptr;
}

// On purpose, what can't be made is told on the process's error stream and not in the log.
Ref<GameEntity> GameEntityManager::CreateGameEntity(int32_t classId) {
  auto info = GetEntityInfo(classId);
  if (!info) {
    std::cerr << "Unknown GameEntity ClassId: " << classId << '\n';
    return nullptr;
  }
  auto* entityClass = ClassInfo::Find(std::string(EntityName(info->EntityType)) + "Entity", ClassOf<GameEntity>());
  if (!entityClass) {
    auto name = NameOf(info->EntityType);
    std::cerr << "Unknown GameEntity type: "
              << (name.empty() ? std::to_string(static_cast<int>(info->EntityType)) : std::string(name)) << '\n';
    return nullptr;
  }
  auto entity = Ref<GSerializable>(static_cast<GSerializable*>(entityClass->create())).As<GameEntity>();
  entity->_ClassID = classId;
  return entity;
}

// ---- files

// A record of the class of that name, filled from a text. `prepare` sets what most texts leave out. It comes first, so
// that a text can say something else.
template <class T, class F>
static Ref<T> ReadAs(std::string_view text, const std::string& className, F prepare) {
  auto* info = ClassInfo::Find(className, ClassOf<T>());
  if (!info) throw AccessError("no class is called " + className);
  auto record = Ref<GSerializable>(static_cast<GSerializable*>(info->create())).As<T>();
  prepare(*record);
  SkipMapsInJson skipMaps;  // They are built from lists afterwards.
  MembersFromJson(Json::Parse(text), info->Members(), record.get());
  return record;
}

// The words for the kinds of steps, one of which is part of a file's name. They are looked for in this order, so a word
// stands before those that it contains, such as HitTrackPenetrate before HitTrack.
static constexpr std::string_view kSteps[] = {"HitDefaultPick",
                                              "FollowSource",
                                              "HitDefaultKillStatus",
                                              "HitDefault",
                                              "StInfoThrowWeapon",
                                              "StInfoThrowCharacter",
                                              "StInfoDestroyAssistant",
                                              "HitTrackPenetrate",
                                              "HitTrack",
                                              "LoopChildren",
                                              "HitAssistantPeriod",
                                              "HitAssistant",
                                              "HitAnimation",
                                              "HitTargetPos",
                                              "HitWeaponPartPull2",
                                              "HitWeaponPartPull",
                                              "HitWeaponPartPeriod",
                                              "HitWeaponPartStay",
                                              "HitWeaponPart",
                                              "HitMultiTargetPos",
                                              "HitAttract",
                                              "DestroyWeapon",
                                              "AssistantAction",
                                              "HitPeriodScale",
                                              "HitPeriod",
                                              "EndOnSourceActionStart",
                                              "DestroySource",
                                              "SourceAction",
                                              "SourceWeaponAction",
                                              "SubSkill",
                                              "WeaponChargeSkill",
                                              "ChargeSkill",
                                              "SourceRandomRotate",
                                              "SourceMoveToTarget",
                                              "SourceMove",
                                              "CreateEntity",
                                              "ShootBubble",
                                              "MoveAround",
                                              "AimSkill",
                                              "Huoqiu",
                                              "CountDown",
                                              "CreateMatterRegion",
                                              "HitGridTerrainPeriod",
                                              "HitGridTerrainTargetPos",
                                              "HitGridTerrain",
                                              "HitSelf",
                                              "HitTarget",
                                              "HitDistanceStatus",
                                              "SwitchSkill",
                                              "EndOnWeaponSkillUp",
                                              "SkillUp",
                                              "SummonCharacter",
                                              "SummonRide",
                                              "SummonControl",
                                              "SummonDemon",
                                              "StInfoChargeShoot",
                                              "StInfoShootArrow",
                                              "StInfoWeaponCatchThrow",
                                              "HitMultiPhyDefault",
                                              "HitPhyHighSpeed",
                                              "HitHighSpeedAssistant",
                                              "SkillTriggerPike",
                                              "TransferStart",
                                              "TransferEnd",
                                              "Transfer",
                                              "TargetFriendPos",
                                              "TargetFriend",
                                              "CostBullet",
                                              "SyncStatus",
                                              "HitCharacterPart",
                                              "Attach",
                                              "CatchBall",
                                              "TrackMoveToTarget",
                                              "SummonWeapon",
                                              "Shield",
                                              "Dash",
                                              "UseToy",
                                              "EndWhileActionEnd",
                                              "SourceRestrictTurn",
                                              "SubTrigger",
                                              "AssistantMove",
                                              "SourceRotate"};

// The class of a skill's step, by the word for it in its file's name: HitSelf is a HitInfoSelf, and Dash a StInfoDash.
// The first four don't follow this rule.
static std::string StepClass(std::string_view step) {
  if (step == "FollowSource") return "HitInfoFollowSource";
  if (step == "HitDistanceStatus") return "StInfoHitDistanceStatus";
  if (step == "SkillTriggerPike") return "StInfoPike";
  if (step == "SourceWeaponAction") return "StInfoSourceAction";
  constexpr std::string_view grid = "HitGridTerrain";
  if (step.starts_with(grid)) return std::string(grid) + "Info" + std::string(step.substr(grid.size()));
  if (step.starts_with("Hit")) return "HitInfo" + std::string(step.substr(3));
  return step.starts_with("StInfo") ? std::string(step) : "StInfo" + std::string(step);
}

// Reads a skill's step. `dict` is its entry in the skill's list, which names the file. Null, and an error line, if the
// file's name has no known kind of step in it.
static Ref<SkillTriggerInfo> ToSkillTriggerInfo(const Map<Text, Text>& dict, const std::string& folder) {
  auto& file = dict.at("file");
  auto text = ResouceUtils::LoadText(folder + file);
  for (auto step : kSteps) {
    if (file.find(step) == file.npos) continue;
    return ReadAs<SkillTriggerInfo>(text, StepClass(step), [&](auto& made) {
      // It shares its class with SourceAction, which would give the weapon's status to its owner.
      if (step == "SourceWeaponAction") made.TriggerType = SkillTriggerType::SourceWeaponAction;
    });
  }
  LogUtils::Error("unsupported hitInfo file: {}", file);
  return nullptr;
}

// Loads a class from its file, which is named after its kind and id: Skill_34802.json. The steps of a skill lie in a
// folder of the same name, Skill_34802.
static void Load(const Text& name) {
  auto end = name.rfind('.');
  if (end == name.npos) throw AccessError("a file without an ending: " + name);
  auto kindEnd = name.find('_');
  auto type = ValueOf<EntityType>(std::string_view(name).substr(0, kindEnd));
  auto infoName = type && kindEnd != name.npos ? InfoName(*type) : "";
  if (infoName.empty()) return LogUtils::Error("unsupported file: {}", name);

  std::string path(kFolder);
  auto info = ReadAs<EntityInfo>(ResouceUtils::LoadText(path + name), std::string(infoName) + "Info",
                                 [&](auto& made) { made.EntityType = *type; });
  // The lists name every class that has a file, also a skill whose steps can't be read.
  if (auto* ids = IdList(*type)) ids->push_back(info->ClassId);
  if (auto skill = info.As<SkillInfo>()) {
    auto folder = path + name.substr(0, end) + "/";
    // A step that can't be read stays in the list as null, because messages name the steps by their index.
    for (auto& step : JsonUtils::FromJson<MyListDict>(ResouceUtils::LoadText(folder + "trigger_list.json")).ToList())
      skill->TriggerList.push_back(ToSkillTriggerInfo(step, folder));
  }
  info->Init();
  sInfos.Add(info->ClassId, info);
}

void GameEntityManager::Init() {
  Clear();
  for (auto& name : ResouceUtils::LoadLines(std::string(kFolder) + "entity_list.txt")) {
    try {
      Load(name);
    } catch (const std::exception& error) {
      LogUtils::Error("{}: {}", name, error.what());
    }
  }
}
