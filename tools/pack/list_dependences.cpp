/*
 * Works out which entities and effects each game, weapon, kit, skin and character needs, and
 * returns these lists as JSON files by path. The constructor first reads all assets into maps by
 * id, since settings may name things from files that come later. Write then starts from each game,
 * entity and kit with a fresh Needs and follows the numbers in its settings: AddAll, AddEntity and
 * AddAction call each other until nothing new turns up. Only entities that have a template are
 * listed, but those without one are still followed.
 */
#include "tools/pack/list_dependences.h"

#include <fmt/format.h>

#include <regex>
#include <set>

#include "core/codec.h"
#include "core/csv.h"
#include "core/json.h"

namespace {

using Files = std::map<std::string_view, std::string_view>;  // bytes by path

constexpr std::string_view kConfig = "AssetBundles/Config/";
constexpr std::string_view kLists = "AssetBundles/Config/ScriptableConfig/DependenceConfig.asset";

// What a number in the settings names is told by its member.
enum class Names { Nothing, Effect, Action, Entity, Catalog };
// The order of the tests decides, as the patterns overlap: "EffectId" and "StatusId" also end in
// "Id", so entities come last. "Id" alone and "DropRateList" are sorted out first, or they would
// count as entities. The empty name, used for the root of a settings file, gives Nothing.
Names NamedBy(const std::string& member) {
  static const std::regex effect("(Effect|Trigger)(ID|Id)?$");
  static const std::regex action("(Action|Actions|Status)(Id|ID|Ids|List|OnEnd)?$");
  static const std::regex entity("(Id|ID|Ids|List|Skill|Bullet)$");
  static const std::regex other("^(Id|IndicateId|MiniMapClassIds|.*RateList)$");
  if (std::regex_search(member, other)) return Names::Nothing;
  if (member.starts_with("Catalog")) return Names::Catalog;
  if (std::regex_search(member, effect)) return Names::Effect;
  if (std::regex_search(member, action)) return Names::Action;
  return std::regex_search(member, entity) ? Names::Entity : Names::Nothing;
}

// The number at the end of a file's name, as in "Weapon_311.json"; 0 without one.
int64_t NumberOf(std::string_view name) {
  // Without a dot the whole name stays, so "Weapon_311" gives 311 as well.
  name = name.substr(0, name.rfind('.'));
  size_t underscore = name.rfind('_');
  return underscore == name.npos ? 0 : std::atoll(std::string(name.substr(underscore + 1)).c_str());
}

// The ids of what something needs, with all that this needs in turn.
struct Needs {
  // Entities and actions also serve as marks of what was visited, which ends circles. Actions
  // don't appear in the written lists.
  std::set<int64_t> entities;
  std::set<int64_t> effects;
  std::set<int64_t> actions;
};

class Lister {
 public:
  // Keeps views into the assets' paths and bytes, so the assets must outlive the Lister.
  explicit Lister(const Files& assets);
  std::map<std::string, std::string> Write() const;

 private:
  void NoteTemplate(const std::string& path);
  void ReadSettings(std::string_view path, std::string_view bytes);
  void ReadTables(const Files& assets);

  void AddAll(const Json& value, const std::string& member, const std::string& source, Needs& needs) const;
  void AddEntity(int64_t id, Needs& needs) const;
  void AddAction(int64_t id, const std::string& source, Needs& needs) const;
  Json Entry(int64_t id, const std::string& name, const Needs& needs) const;
  Json GameEntry(const std::string& name, const Json& game) const;
  Json::Array Templates(const Needs& needs) const;

  struct Entity {
    std::string name;  // the name of its file, without extension
    std::vector<std::pair<std::string, Json>> settings;
    bool hasTemplate = false;
  };
  // An entry is made by the template or by the settings, whichever comes first. With a template
  // alone, the name stays empty.
  std::map<int64_t, Entity> myEntities;
  std::set<int64_t> myEffects;
  std::map<std::string, Json, std::less<>> myActions;
  std::map<int64_t, std::vector<int64_t>> myCatalogs;  // class ids
  std::vector<std::pair<std::string, Json>> myGames;
  std::map<int64_t, std::string_view> myGrids;                      // the cells' settings by game
  std::map<int64_t, std::pair<std::string_view, Json>> myTerrains;  // by class id
  std::set<int64_t> myDrawnTerrains;                                // the terrains that have a template
  std::vector<std::pair<int64_t, Json>> myKits;
  std::vector<int64_t> myStatusEffects;  // the effects that every match may show
  std::vector<int64_t> myServerIds;      // effects and things that the server may bring into every match
  Json myOwn;                            // what the lists' own file says
};

// ---- reading

Lister::Lister(const Files& assets) {
  for (auto& [path, bytes] : assets) {
    NoteTemplate(std::string(path));
    if (path.starts_with(kConfig) && path.ends_with(".json")) ReadSettings(path, bytes);
  }
  ReadTables(assets);
}

// If this is the template of an entity, a terrain or an effect, notes that it has one.
void Lister::NoteTemplate(const std::string& path) {
  static const std::regex entity("Bundles/Prefabs/(?!Trigger/|GridTerrain/|UI)\\w+/(\\d+)(/_skill)?");
  constexpr std::string_view kTerrains = "Bundles/Prefabs/GridTerrain/";
  constexpr std::string_view kEffects = "Bundles/Prefabs/Trigger/";
  std::smatch found;
  // The whole path must match: both "Bundles/Prefabs/Weapon/311" and
  // "Bundles/Prefabs/Weapon/311/_skill" mark entity 311.
  if (std::regex_match(path, found, entity)) myEntities[std::stoll(found[1])].hasTemplate = true;
  if (path.starts_with(kTerrains)) myDrawnTerrains.insert(std::atoll(path.c_str() + kTerrains.size()));
  // Parts of effects lie in folders below it.
  bool isEffect = path.starts_with(kEffects) && path.find('/', kEffects.size()) == path.npos;
  if (isEffect) myEffects.insert(std::atoll(path.c_str() + kEffects.size()));
}

// `path` is that of a JSON file below Config/.
void Lister::ReadSettings(std::string_view path, std::string_view bytes) {
  std::string name(path);
  std::string below = name.substr(kConfig.size());
  std::string folder = below.substr(0, below.find('/'));
  // For "Entity/Weapon_311/skill.json" the folder is "Entity", the file "Weapon_311/skill.json"
  // and the stem below "Weapon_311". "Entity/Weapon_311.json" leads to the same stem, so both add
  // to the settings of entity 311.
  std::string file = below.substr(below.find('/') + 1);
  bool isInSubfolder = file.find('/') != file.npos;

  if (folder == "Entity") {
    if (file.ends_with("/obj.json") || file.ends_with("/trigger.json")) return;  // Write makes these anew.
    std::string stem = file.substr(0, file.find_first_of("/."));
    auto& entity = myEntities[NumberOf(stem)];
    entity.name = stem;
    entity.settings.emplace_back(name, Json::Parse(bytes, name));
  } else if (below == "Game/actions.json") {
    // This file and the server's ids are tested for ahead of the general "Game" case, which would
    // take them for games.
    Json actions = Json::Parse(bytes, name);
    for (auto& [id, action] : actions.AsObject()) myActions[id] = action;
  } else if (below == "Game/server_ids.json") {
    Json ids = Json::Parse(bytes, name);
    for (auto& [use, id] : ids.AsObject()) myServerIds.push_back(id.AsInteger());
  } else if (folder == "Game" && isInSubfolder) {
    // The number of the subfolder must equal the game's ClassId, since GameEntry looks the grid up
    // by that.
    myGrids[NumberOf(file.substr(0, file.find('/')))] = bytes;
  } else if (folder == "Game") {
    myGames.emplace_back(file.substr(0, file.find('.')), Json::Parse(bytes, name));
  } else if (folder == "GridTerrain" && !isInSubfolder) {
    myTerrains[NumberOf(file)] = {path, Json::Parse(bytes, name)};
  }
}

void Lister::ReadTables(const Files& assets) {
  auto read = [&](std::string_view path) {
    auto found = assets.find(path);
    return found == assets.end() ? std::string_view() : found->second;
  };
  for (auto& row : CsvUtils::Parse(read("AssetBundles/Config/entity_weight.csv"), "entity_weight.csv"))
    myCatalogs[row.At<int32_t>("catalog")].push_back(row.At<int32_t>("class_id"));
  for (auto& row : CsvUtils::Parse(read("AssetBundles/Config/weapon_kits.csv"), "weapon_kits.csv")) {
    // A kit can bring several entries, one for each column and row; Write joins them by id.
    for (auto* column : {"param", "skill_param"})
      if (row.Has(column))
        myKits.emplace_back(row.At<int32_t>("id"), Json::Parse(row.CellText(column), "weapon_kits.csv"));
  }
  if (auto text = read("Bundles/Prefabs/TriggerManager"); !text.empty()) {
    Json manager = Json::Parse(text, "TriggerManager");
    for (auto& id : manager.at("TriggerManager").at("myStatusTriggerList").AsArray())
      myStatusEffects.push_back(id.AsInteger());
  }
  myOwn = Json::Parse(read(kLists), kLists);
}

// ---- following what names what

// Adds what the value names. `member` is the name under which it stands, and `source` the file, for errors.
void Lister::AddAll(const Json& value, const std::string& member, const std::string& source, Needs& needs) const {
  // A member's name passes through arrays to their elements: in {"EffectId": [5, 6]} both 5 and 6
  // are effects. An object inside gives its own names instead.
  if (value.IsObject())
    for (auto& [name, inner] : value.AsObject()) AddAll(inner, name, source, needs);
  if (value.IsArray())
    for (auto& inner : value.AsArray()) AddAll(inner, member, source, needs);
  // Zero and negative numbers name nothing, nor do texts and fractions.
  if (!value.IsInteger() || value.AsInteger() <= 0) return;

  int64_t id = value.AsInteger();
  switch (NamedBy(member)) {
    case Names::Nothing:
      break;
    case Names::Effect:
      // An effect that has no template is an error, while an unknown entity or catalog is passed
      // over. Effects have no settings here, so they aren't followed further.
      if (!myEffects.contains(id)) throw AccessError(fmt::format("{}: there is no effect {} ({})", source, id, member));
      needs.effects.insert(id);
      break;
    case Names::Action:
      AddAction(id, source, needs);
      break;
    case Names::Entity:
      AddEntity(id, needs);
      break;
    case Names::Catalog:
      if (auto catalog = myCatalogs.find(id); catalog != myCatalogs.end())
        for (int64_t classId : catalog->second) AddEntity(classId, needs);
      break;
  }
}

void Lister::AddEntity(int64_t id, Needs& needs) const {
  auto entity = myEntities.find(id);
  if (entity == myEntities.end() || needs.entities.contains(id)) return;
  // Noted before its settings are followed. If 311 names 312 and 312 names 311, the second visit
  // to 311 returns at once; noted afterwards, the two would call each other without end.
  needs.entities.insert(id);
  for (auto& [source, settings] : entity->second.settings) AddAll(settings, "", source, needs);
}

void Lister::AddAction(int64_t id, const std::string& source, Needs& needs) const {
  // Actions are kept under their JSON keys, which are texts, so the number is turned into one.
  auto action = myActions.find(std::to_string(id));
  if (action == myActions.end()) throw AccessError(fmt::format("{}: there is no action {}", source, id));
  if (needs.actions.contains(id)) return;
  needs.actions.insert(id);
  AddAll(action->second, "", "action " + action->first, needs);
}

// ---- writing the lists

Json::Array Lister::Templates(const Needs& needs) const {
  // Each id here is known to myEntities, because AddEntity alone inserts them and checks first;
  // at() relies on that.
  Json::Array ids;
  for (int64_t id : needs.entities)
    if (myEntities.at(id).hasTemplate) ids.emplace_back(id);
  return ids;
}

Json Lister::Entry(int64_t id, const std::string& name, const Needs& needs) const {
  return Json::Object{{"Name", name},
                      {"ClassId", id},
                      {"EntityList", Templates(needs)},
                      {"TriggerList", Json::Array(needs.effects.begin(), needs.effects.end())}};
}

Json Lister::GameEntry(const std::string& name, const Json& game) const {
  Needs needs;
  AddAll(game, "", name, needs);
  needs.effects.insert(myStatusEffects.begin(), myStatusEffects.end());
  for (int64_t served : myServerIds) {
    // An id may be an effect or an entity, so both are tried; one that is neither adds nothing.
    if (myEffects.contains(served)) needs.effects.insert(served);
    AddEntity(served, needs);
  }

  Json::Array terrains;
  int64_t id = game.at("ClassId").AsInteger();
  // A game with a grid gets all terrains, whichever its cells use. A terrain without a template
  // isn't listed, but what its settings name is still needed.
  if (myGrids.contains(id)) {
    for (auto& [classId, terrain] : myTerrains) {
      AddAll(terrain.second, "", std::string(terrain.first), needs);
      if (myDrawnTerrains.contains(classId)) terrains.emplace_back(classId);
    }
  }
  // Entry copies the needs, so it has to come after the terrains have added theirs.
  auto entry = Entry(id, name, needs);
  entry["GridTerrainList"] = terrains;
  return entry;
}

std::map<std::string, std::string> Lister::Write() const {
  std::map<std::string, std::string> files;
  Json::Array games, weapons, kits, skins, characters;
  for (auto& [name, game] : myGames) games.push_back(GameEntry(name, game));

  for (auto& [id, entity] : myEntities) {
    Needs needs;
    // This adds the entity itself too, so a weapon's own template stands in its EntityList.
    AddEntity(id, needs);
    bool isSkin = entity.name.starts_with("WeaponSkin_");
    if (entity.name.starts_with("Character_")) characters.push_back(Entry(id, entity.name, needs));
    if (isSkin) skins.push_back(Entry(id, entity.name, needs));
    // "WeaponSkin_5" also starts with "Weapon" and passes, so skins get files of their own too,
    // but stay out of the weapons' list. Entities without a name end here.
    if (!entity.name.starts_with("Weapon") || entity.name.starts_with("WeaponSpawn")) continue;

    // Each weapon also has its lists in files of its own.
    auto entry = Entry(id, entity.name, needs);
    std::string folder = std::string(kConfig) + "Entity/" + entity.name;
    files[folder + "/obj.json"] = entry.at("EntityList").ToString();
    files[folder + "/trigger.json"] = entry.at("TriggerList").ToString();
    if (!isSkin) weapons.push_back(entry);
  }

  std::map<int64_t, Needs> ofKits;
  // Entries with the same id share one Needs, so each kit gets a single entry with everything its
  // rows name.
  for (auto& [id, params] : myKits) AddAll(params, "", fmt::format("weapon kit {}", id), ofKits[id]);
  for (auto& [id, needs] : ofKits) kits.push_back(Entry(id, fmt::format("kit {}", id), needs));

  // Some weapons are loaded for every match, as the file itself says.
  for (auto& always : myOwn.at("AlwaysInclude").AsArray())
    for (auto& weapon : weapons)
      if (weapon.at("ClassId") == always) weapon["AlwaysInlude"] = true;

  // The weapons are copied here, so the marks above must be set by now. The result takes the path
  // of the file that was read.
  files[std::string(kLists)] = Json(Json::Object{{"GameDependenceList", games},
                                                 {"WeaponDependenceList", weapons},
                                                 {"WeaponKitDependenceList", kits},
                                                 {"WeaponSkinDependenceList", skins},
                                                 {"CharacterDependenceList", characters}})
                                   .ToString();
  return files;
}

}  // namespace

std::map<std::string, std::string> ListDependences(const std::map<std::string_view, std::string_view>& assets) {
  // The constructor parses this file and Write reads its AlwaysInclude, so neither may run without
  // it.
  if (!assets.contains(kLists)) return {};  // content without matches
  return Lister(assets).Write();
}
