// Paints the cells of a game's grid, over its map:
//
//   build/play/paint_cells content/assets/AssetBundles/Config/Game/TeamMine_7
//
// The left button paints cells of the chosen class, the right one erases them. 1 to 9 choose the class (those of
// Config/GridTerrain/), and W, A, S and D move the view. Each stroke is written to the folder's grid_terrain.json.

#include <cstdio>
#include <filesystem>
#include <map>

#include "battle/terrain/map_editor_tools.h"
#include "core/enum_names.h"
#include "core/log.h"
#include "engine/app.h"
#include "engine/files.h"
#include "engine/input.h"
#include "engine/register_component.h"
#include "engine/renderer.h"
#include "engine/template.h"
#include "engine/world.h"
#include "model/game_info.h"
#include "model/game_manager.h"
#include "model/grid_terrain_info.h"
#include "startup/console_initializer.h"

namespace {

// Set once in main before the app starts, without a slash at the end. OpenMap takes the game's
// number from it and Save the place of the file.
std::string sFolder;

// One member on a line, or on several if it is long.
std::string ToWrappedText(const Json& object) {
  // Counts the characters of the items on a line. The name is taken into account only when
  // choosing between one line and several: for GridTerrainConfigIds, with 20 letters, a list
  // longer than 98 gets lines of its own.
  constexpr size_t kWidth = 118;
  std::string text = "{";
  for (auto& [name, value] : object.AsObject()) {
    text += (text == "{" ? "\n  \"" : ",\n  \"") + name + "\": ";
    if (!value.IsArray()) {
      text += value.ToString();
      continue;
    }
    std::string list;
    for (auto& item : value.AsArray()) {
      std::string next = (list.empty() ? "" : ", ") + item.ToString();
      // Without a line break yet, rfind gives npos, and npos + 1 is 0, so the first line is
      // measured from its start. substr(2) drops the ", " because the break brings its own comma.
      if (list.size() - (list.rfind('\n') + 1) + next.size() > kWidth)
        list += ",\n    " + next.substr(2);
      else
        list += next;
    }
    text += list.size() > kWidth - name.size() ? "[\n    " + list + "\n  ]" : '[' + list + ']';
  }
  return text + "\n}\n";
}

// Sits on the painter's node beside the components that do the painting. It chooses the class,
// colours the markers and saves. It keeps no list of cells: Save gathers them from the markers.
class CellEditor : public Component {
 public:
  // Draws the stored cells through the same touch plane as a stroke, so that they have markers
  // too. Without this the first Save would write only the newly painted cells. DrawTerrain isn't
  // told a class, so the config must be set before each call.
  void Started() override {
    auto& config = *node->Get<GridTerrainConfig>();
    auto info = node->Get<MyGameGridTerrainInfo>();
    for (size_t i = 0; i < info->myInfo->GridTerrainConfigGrids.size(); ++i) {
      config.gridClassId = info->myInfo->GridTerrainConfigIds[i];
      node->Get<GridTerrainTouchPlane>()->DrawTerrain(
          info->Grid().Grid2Vector(info->myInfo->GridTerrainConfigGrids[i]));
    }
    config.gridClassId = 1;
  }
  void EachFrame() override {
    // The key codes of the digits follow one another, so Alpha0 + 3 is the key 3. If several go
    // down in one frame, the highest counts.
    for (int32_t id = 1; id <= 9; ++id)
      if (Input::KeyWentDown(static_cast<KeyCode>(static_cast<int>(KeyCode::Alpha0) + id)))
        node->Get<GridTerrainConfig>()->gridClassId = id;
    for (auto* marker : node->GetAll<EditorGridTerrain>())
      marker->node->Get<MeshRenderer>()->color = marker->GetGizmo().color;
    // A stroke ends in the first frame without either button. Changing from one button to the
    // other without a gap is still the same stroke, and the file is written once at its end.
    bool paints = Input::IsPointerHeld() || Input::IsRightButtonHeld();
    bool hasFinishedStroke = myPaints && !paints;
    myPaints = paints;
    if (hasFinishedStroke) Save();
  }
  COMPONENT(CellEditor, Component)

 private:
  void Save() const {
    // Keyed by cell, so several markers on one cell count once, with the class of the last one
    // visited. It also puts the cells in ascending order in the file.
    std::map<int32_t, int32_t> cells;
    for (auto* marker : node->Child("Slot")->GetAll<EditorGridTerrain>())
      cells[node->Get<MyGameGridTerrainInfo>()->Grid().Vector2Grid(marker->node->Position())] = marker->myClassId;

    Json::Array grids, ids, types, typeIds;
    std::map<std::string_view, int32_t> classes;  // one for each type, as the file asks for
    for (auto& [grid, id] : cells) {
      grids.emplace_back(grid);
      ids.emplace_back(id);
      // emplace keeps the first entry. If cell 3 has class 2 and cell 8 has class 1, both of one
      // type, the type is listed with class 2.
      classes.emplace(NameOf(GridTerrainManager::GetGridTerrainInfo(id)->Type), id);
    }
    for (auto& [type, id] : classes) {
      types.emplace_back(type);
      typeIds.emplace_back(id);
    }

    std::string path = sFolder + "/grid_terrain.json";
    // The file is read anew and only four members are replaced, so whatever else it holds is kept.
    auto file = Json::Parse(Files::Read(path), path);
    file["GridTerrainTypes"] = types;
    file["GridTerrainTypeIds"] = typeIds;
    file["GridTerrainConfigGrids"] = grids;
    file["GridTerrainConfigIds"] = ids;
    Files::Write(path, ToWrappedText(file));
  }
  bool myPaints = false;
};
REGISTER_COMPONENT(CellEditor)

void OpenMap() {
  World::ShutDown();  // the client has begun to start
  LoadBuiltInContent();
  // The number after the last underscore is the game: TeamMine_7 gives 7.
  int32_t game = std::stoi(sFolder.substr(sFolder.rfind('_') + 1));
  auto cells = GameManager::GetGameGridTerrainInfo(game);
  if (!cells) throw AccessError(sFolder + " is of no game that has cells");
  Assets::Template("Bundles/Models/Maps/" + GameManager::GetGameInfo(game)->SceneName)->Copy();
  auto* painter = Assets::Template("Bundles/Prefabs/Objects/CellPainter")->Copy();
  // The painter gets its own copy of the settings. It has to be in place by the time CellEditor
  // starts, which reads the cells from it.
  painter->Get<MyGameGridTerrainInfo>()->myInfo = New<GameGridTerrainInfo>(*cells);
  painter->Add<CellEditor>();
}

}  // namespace

int main(int count, char** words) {
  if (count < 2 || !std::filesystem::is_regular_file(std::string(words[1]) + "/grid_terrain.json")) {
    std::puts("paint_cells FOLDER [options], with the folder of a game that has a grid_terrain.json");
    return 1;
  }
  sFolder = std::filesystem::path(words[1]).lexically_normal().string();
  // lexically_normal keeps a slash at the end, and the paths made from sFolder add their own.
  if (sFolder.ends_with('/')) sFolder.pop_back();
  App::OnStart(App::Tools, OpenMap);
  // The options are read from the folder on, so it stands where the program's name stands in a
  // full list of arguments.
  return App::Run(App::Options::Read(count - 1, words + 1));
}
