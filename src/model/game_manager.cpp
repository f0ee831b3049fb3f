#include "model/game_manager.h"

#include <iostream>

#include "core/config_steps.h"
#include "core/json_utils.h"
#include "core/resouce_utils.h"
#include "model/game.h"
#include "model/game_info.h"
#include "model/match_hooks.h"

CONFIG_STEP(GameManager)  // lets the start of the program call its Init

static Map<int32_t, Ref<GameInfo>> sInfos;
static Map<int32_t, Ref<GameGridTerrainInfo>> sTerrains;
static List<Ptr<const GameInfo>> sShown;

// Null when no class derived from T has this name.
template <class T>
static Ref<T> CreateByClassName(const std::string& className) {
  auto* info = ClassInfo::Find(className, ClassOf<T>());
  return info ? Ref<GSerializable>(static_cast<GSerializable*>(info->create())).As<T>() : nullptr;
}

static Text ReadText(const std::string& path) {
  auto text = ResouceUtils::LoadText(path);
  if (text.IsAbsent()) throw AccessError(path + " is missing");
  return text;
}

// Loads the settings of one kind of match, and those of its terrain. The file is named after the mode:
// TeamNormal_1.json.
static void LoadGame(const std::string& folder, const std::string& name) {
  auto mode = ValueOf<GameType>(std::string_view(name).substr(0, name.find('_')));
  if (!mode || name.find('_') == name.npos) throw AccessError("a match of no known mode");
  auto info = CreateByClassName<GameInfo>("GameInfo" + std::string(NameOf(*mode)));
  info->GameType = *mode;  // throws if the mode has no class for its settings, as `info` is null then
  {
    SkipMapsInJson skipMaps;  // They are built from lists afterwards.
    MembersFromJson(Json::Parse(ReadText(folder + name), name), info->GetClass().Members(), info.get());
  }
  info->Init();

  Ref<GameGridTerrainInfo> terrain;
  if (info->EnableGridTerrain) {
    terrain = JsonUtils::FromJsonFast<GameGridTerrainInfo>(
        ReadText(folder + name.substr(0, name.rfind('.')) + "/grid_terrain.json"));
    terrain->Init();
  }
  sInfos.Add(info->ClassId, info);
  if (terrain) sTerrains.Add(info->ClassId, terrain);
}

// A file that can't be read costs only its own kind of match.
void GameManager::Init() {
  const std::string folder = "AssetBundles/Config/Game/";
  sInfos.clear();
  sTerrains.clear();
  sShown = Absent;
  for (auto& name : ResouceUtils::LoadLines(folder + "game_list.txt")) {
    try {
      LoadGame(folder, name);
    } catch (const std::exception& error) {
      LogUtils::Error("{}{} isn't loaded: {}", folder, name, error.what());
    }
  }
}

Ptr<const GameInfo> GameManager::GetGameInfo(int32_t classId) {
  auto* info = sInfos.Find(classId);
  return info ? info->get() : nullptr;
}

Ptr<const GameGridTerrainInfo> GameManager::GetGameGridTerrainInfo(int32_t gameClassId) {
  auto* info = sTerrains.Find(gameClassId);
  return info ? info->get() : nullptr;
}

const List<Ptr<const GameInfo>>& GameManager::GameInfoList() {
  if (!sShown.IsAbsent()) return sShown;
  sShown = Empty;
  for (auto& [id, info] : sInfos)
    if (info->NormalGame) sShown.push_back(info.get());
  auto orderOf = [](const Ptr<const GameInfo>& info) {
    // Of modes with the same order, the one that opens at the lower level comes first.
    return info->ShowOrder * 100 + MatchHooks::GetGameLimit(info->ClassId);
  };
  std::stable_sort(sShown.begin(), sShown.end(), [&](auto& a, auto& b) { return orderOf(a) < orderOf(b); });
  return sShown;
}

// On purpose, what can't be made is told on the process's error stream and not in the log.
Ref<Game> GameManager::CreateGame(int32_t classId) {
  auto info = GetGameInfo(classId);
  if (!info) {
    std::cerr << "Unknown Game classId: " << classId << '\n';
    return nullptr;
  }
  auto game = CreateByClassName<Game>("Game" + std::string(NameOf(info->GameType)));
  if (!game)
    std::cerr << "Unknown Game type: " << static_cast<int>(info->GameType) << '\n';
  else
    game->_ClassID = classId;
  return game;
}
