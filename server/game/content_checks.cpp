#include "server/game/content_checks.h"

#include "collection/weapon_kit_manager.h"
#include "core/enum_names.h"
#include "core/json_utils.h"
#include "core/my_dict.h"
#include "core/resouce_utils.h"
#include "model/game_entity_manager.h"
#include "model/skill_info.h"
#include "model/track.h"
#include "server/game/body.h"
#include "teams/game_lists.h"

namespace sim {
namespace {

constexpr std::string_view kEntityFolder = "AssetBundles/Config/Entity/";
constexpr std::string_view kGameFolder = "AssetBundles/Config/Game/";

bool EndsWithAny(std::string_view text, std::initializer_list<std::string_view> ends) {
  return std::ranges::any_of(ends, [&](auto end) { return text.ends_with(end); });
}

bool ActionExists(int32_t id) {
  try {
    NewAction(id);  // throws when there is none
    return true;
  } catch (const std::exception&) {
    return false;
  }
}

// Whether a match has a rule for this parameter of a kit. A kit with any other would promise more than it does.
bool IsHeeded(WeaponKitParamType param) {
  using enum WeaponKitParamType;
  switch (param) {
    case ComboSkill:
    case NormalSkill:
    case BrokenSkill:
    case ThrowCount:
    case ThrowSkill:
    case ThrowReturnBack:
    case ThrowReturnSkill:
    case LastBulletSkillId:
    case BulletType:
      return true;
    default:
      return false;
  }
}

// Weapon kits with parameters that change nothing in a match. No match heeds those for skills (SkillParams).
void FindVainKits(List<Text>& vainNames) {
  for (auto& [weapon, kits] : WeaponKitManager::KitsByWeapon()) {
    for (auto& kit : kits) {
      for (auto& [param, value] : kit->Params)
        if (!IsHeeded(param))
          vainNames.push_back(fmt::format("kit {}: no match heeds {}", kit->ClassId, NameOf(param)));
      for (auto& [param, value] : kit->SkillParams)
        vainNames.push_back(fmt::format("kit {}: no match heeds {}", kit->ClassId, NameOf(param)));
    }
  }
}

// The lobby has a card for each entry. A tap on it would be refused if the list of that way to play lacks the game.
void FindVainEntries(List<Text>& vainNames) {
  auto check = [&](const List<int32_t>& entryIds, GameListType type) {
    auto& games = GameListManager::GetGameListConfig(type)->GameList;
    for (int32_t id : entryIds) {
      int32_t game = GameEntryManager2::GetGameEntfyInfo(id)->GameClassId;
      if (games.contains(game)) continue;
      vainNames.push_back(fmt::format("game_list.csv: add {} to {}, as entry {} offers it", game, NameOf(type), id));
    }
  };
  check(GameEntryManager2::JoyEntryIds, GameListType::Joy);
  check(GameEntryManager2::RankingEntryIds, GameListType::Joy);  // when it isn't its turn to be ranked
  check(GameEntryManager2::RankingEntryIds, GameListType::Ranking);
}

// Reads content files one after the other, and collects the names in them for which there is nothing.
class Search {
 public:
  explicit Search(const std::function<bool(int32_t)>& effectExists) : myEffectExists(effectExists) {}

  List<Text> vainNames = Empty;

  void Read(const std::string& path) {
    myPath = path;
    Json file = Json::Parse(ResouceUtils::LoadText(path), path);
    for (auto& [name, value] : file.AsObject())
      if (name != "ClassId") Visit(name, value);  // The file's own id names nothing else.
  }

 private:
  void Visit(std::string_view name, const Json& value) {
    if (value.IsObject()) {
      for (auto& [memberName, member] : value.AsObject()) Visit(memberName, member);
    } else if (value.IsArray()) {
      for (auto& item : value.AsArray()) Visit(name, item);
    } else if (value.IsInteger() && value.AsInteger() > 0) {
      int32_t id = static_cast<int32_t>(value.AsInteger());
      // Exists is also true for numbers that are no ids, such as a duration.
      if (!Exists(name, id)) vainNames.push_back(fmt::format("{}: {} {} doesn't exist", myPath, name, id));
    } else if (value.IsString() && !value.AsString().empty()) {
      auto& text = value.AsString();
      bool isVainTrack = EndsWithAny(name, {"TrackName", "Track"}) && !AnimationManager::GetAnimationData(text);
      bool isVainScene = name == "SceneName" && Assets::read("Scenes/" + text).IsAbsent();
      if (isVainTrack || isVainScene) vainNames.push_back(fmt::format("{}: {} {} doesn't exist", myPath, name, text));
    }
  }

  // The end of a member's name tells what its number stands for. True when it is the id of something that exists, or of
  // nothing. Effects, which some members call triggers, are only checked if somebody has given a function for it.
  bool Exists(std::string_view name, int32_t id) const {
    if (EndsWithAny(name,
                    {"EffectId", "EffectID", "TriggerId", "TriggerID", "EndTrigger", "EffectTrigger", "EndEffect"}))
      return !myEffectExists || myEffectExists(id);
    if (EndsWithAny(name, {"ActionId", "ActionID", "ActionIds", "ActionList", "Actions", "ActionOnEnd", "StatusList",
                           "StatusId", "HookAction", "EndAction", "SkillAction"}))
      return ActionExists(id);
    if (EndsWithAny(name, {"SkillId", "SkillID", "SkillIds", "SkillList", "Skill"}))
      return bool(GameEntityManager::GetInfo<SkillInfo>(id));
    if (EndsWithAny(name, {"ClassId", "ClassID", "ClassIds", "EntityId", "CharacterId", "HuoqiuId", "WeaponIds",
                           "MonsterIds", "IdList", "WeaponList"}))
      return bool(GameEntityManager::GetEntityInfo(id));
    return true;
  }

  const std::function<bool(int32_t)>& myEffectExists;
  std::string myPath;
};

}  // namespace

List<Text> FindVainNames(const std::function<bool(int32_t effectId)>& effectExists) {
  Search search(effectExists);
  // A file that is missing or can't be read is an error line, and the search goes on with the next one.
  for (auto& file : ResouceUtils::LoadLines(std::string(kEntityFolder) + "entity_list.txt")) {
    Guard([&] {
      auto path = std::string(kEntityFolder) + std::string(file);
      search.Read(path);
      if (!file.starts_with("Skill_")) return;  // The steps of a skill have files of their own.
      auto folder = path.substr(0, path.rfind('.')) + "/";
      for (auto& step : JsonUtils::FromJson<MyListDict>(ResouceUtils::LoadText(folder + "trigger_list.json")).ToList())
        search.Read(folder + std::string(step.at("file")));
    });
  }
  for (auto& file : ResouceUtils::LoadLines(std::string(kGameFolder) + "game_list.txt"))
    Guard([&] { search.Read(std::string(kGameFolder) + std::string(file)); });
  Guard([&] { search.Read(std::string(kGameFolder) + "actions.json"); });
  FindVainKits(search.vainNames);
  Guard([&] { FindVainEntries(search.vainNames); });
  return search.vainNames;
}

}  // namespace sim
