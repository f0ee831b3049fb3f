/*
 * Checks the two ways in which grass hides characters, a grid of cells and separate patches, and
 * then the tools that fill a map with markers. The grass tests share one pattern: characters enter
 * and leave through calls, and the GrassState seen by the player's faction decides whether an
 * enemy's object is visible. Meadow supplies the managers and the grid's settings, with the player
 * in faction 0 and enemies in faction 1. The tool tests build small scenes and read back the
 * markers that appear in them.
 */
#include "battle/objects/arena.h"
#include "battle/objects/regions.h"
#include "battle/terrain/grid_terrain_entity.h"
#include "battle/terrain/grid_terrain_objects.h"
#include "battle/terrain/map_editor_tools.h"
#include "engine/camera.h"
#include "engine/draw/screen.h"
#include "engine/input.h"
#include "engine/renderer.h"
#include "model/game_complete.h"
#include "model/robot_info.h"

namespace {

TEST(GridKeys, NameTheCellThatHoldsAPlace) {
  GameGridTerrainInfo info;
  info.GridSize = 2;
  info.GridPositionOffset = {1, 0};
  // A cell is found by adding the offset, dividing by the size and rounding, halves away from
  // zero. For x = 5 that is (5 + 1) / 2 = 3; z = -4 gives -2. The key holds x in its upper 16 bits
  // and z in its lower, a negative number as its amount with 0x4000 set, hence 0x0003'4002. Height
  // plays no part.
  GridMath grid{&info};
  struct {
    Vector3 place;
    int32_t key;
    Vector3 centre;
  } rows[] = {{{-1, 0, 0}, 0, {-1, 0, 0}},
              {{-0.1f, 5, 0.9f}, 0, {-1, 0, 0}},
              {{0, 0, 1}, 0x0001'0001, {1, 0, 2}},
              {{5, 0, -4}, 0x0003'4002, {5, 0, -4}},
              {{-2, 0, -1}, 0x4001'4001, {-3, 0, -2}}};
  for (auto& row : rows) {
    EXPECT_EQ(grid.Vector2Grid(row.place), row.key);
    EXPECT_EQ(grid.Grid2Vector(row.key), row.centre);
  }
}

struct Meadow : ArenaTest {
  static constexpr int32_t kGrass = 1;
  static constexpr int32_t kBurning = 5;
  static constexpr int32_t kAsh = 6;
  GameGridTerrainInfo info;
  GameGridTerrain& Grid() { return *game->GridTerrain; }
  // Takes the number of a cell, not a place in the world, so neither size nor offset of the grid
  // enters into it.
  static int32_t Key(int x) { return GridMath::Coordinate2Grid({static_cast<float>(x), 0, 0}); }
  // Null where the cell holds something other than grass, so callers that change cells have to
  // expect that.
  Ref<GridTerrainGrassEntity> Cell(int x) { return Grid().GetTerrain(Key(x)).As<GridTerrainGrassEntity>(); }

  void SetUp() override {
    ArenaTest::SetUp();
    Make(R"({"GrassManager": {}, "GameGridTerrainObjectManager": {}})");
    MeManager::Instance()->MeFaction = 0;
  }
  void TearDown() override { Restart(); }  // before its settings go

  void GrowARow(int cells) {
    game->GridTerrain = New<GameGridTerrain>();
    Grid().Info = &info;
    for (int x = 0; x < cells; ++x) Grid().UpdateGrid(Key(x), kGrass);
    Grid().Apply();
  }
  // One character a cell: 'o' can be seen through, '#' hides what is in it, '-' is no grass.
  std::string SeenThrough(int cells) {
    std::string row;
    for (int x = 0; x < cells; ++x) {
      char seen = Cell(x) && Cell(x)->IsSeenThrough() ? 'o' : '#';
      row += Cell(x) ? seen : '-';
    }
    return row;
  }
};

TEST_F(Meadow, OneSeesTwoCellsFarThroughGrassThatHangsTogether) {
  GrowARow(7);
  auto me = AddOwnHero()->myCharacterEntity();
  auto enemy = AddHero({4, 0, 0}, 1)->myCharacterEntity();
  Cell(4)->Enter(enemy);
  EXPECT_EQ(SeenThrough(7), "#######");
  EXPECT_EQ(Cell(4)->GetState(enemy), GrassState::Hide);
  EXPECT_FALSE(enemy->ObjectAs<MyCharacter>()->Visible());
  Cell(1)->Enter(me);
  // From cell 1 sight reaches two cells on, up to 3, so the enemy in 4 stays hidden. One step
  // further, from cell 2, it reaches him.
  EXPECT_EQ(SeenThrough(7), "oooo###");
  EXPECT_EQ(Cell(1)->GetState(me), GrassState::Fade);
  Cell(1)->Leave(me);
  Cell(2)->Enter(me);
  EXPECT_EQ(SeenThrough(7), "ooooo##");
  EXPECT_EQ(Cell(4)->GetState(enemy), GrassState::Fade);
  EXPECT_TRUE(enemy->ObjectAs<MyCharacter>()->Visible());
  Wait(1);
  SavePicture("high_grass");

  // Cell 4 is still two away from cell 2, but ash now parts them, and sight passes only through
  // grass that is connected.
  Grid().UpdateGrid(Key(3), kAsh);
  EXPECT_EQ(SeenThrough(7), "ooo-###");
  EXPECT_FALSE(enemy->ObjectAs<MyCharacter>()->Visible());
  // Burning grass hides nobody, however far away the player is.
  Grid().UpdateGrid(Key(4), kBurning);
  EXPECT_TRUE(enemy->ObjectAs<MyCharacter>()->Visible());
}

TEST_F(Meadow, TheSameBladesBurnAndGrowAgain) {
  GrowARow(1);
  // Held on to so that the object after regrowth can be compared with it: the cell's kind changes
  // while the blades stay the same object.
  auto blades = Grid().GetTerrain(Key(0))->GridTerrain;
  auto shown = [&] { return blades->node->Get<Renderer>()->IsActive(); };
  Grid().UpdateGrid(Key(0), kBurning);
  // The blades outlast the start of the fire: still there after 2 seconds, gone after 4. Turning
  // to ash must not bring them back.
  Wait(2);
  EXPECT_TRUE(shown());
  Wait(2);
  EXPECT_FALSE(shown());
  Grid().UpdateGrid(Key(0), kAsh);
  EXPECT_FALSE(shown());
  Grid().UpdateGrid(Key(0), kGrass);
  EXPECT_EQ(Grid().GetTerrain(Key(0))->GridTerrain, blades);
  EXPECT_TRUE(shown());
  Grid().ClearGrid(List{Key(0)});
  EXPECT_FALSE(Grid().GetTerrain(Key(0)));
}

TEST_F(Meadow, APatchHidesEnemiesUntilAFriendIsInIt) {
  auto here = Add<Grass>(1800);
  auto there = Add<Grass>(1800, {6, 0, 0});
  auto me = AddOwnHero()->myCharacterEntity();
  auto mate = AddHero()->myCharacterEntity();
  auto enemy = AddHero({}, 1)->myCharacterEntity();
  auto& grass = *GrassManager::Instance();

  using enum GrassState;
  struct {
    bool enters;
    Ref<CharacterEntity> who;
    Weak<Grass> patch;
    GrassState mine, his;
  } rows[] = {{true, enemy, here, Show, Hide},  {true, me, there, Fade, Hide},    {true, mate, here, Fade, Fade},
              {false, mate, here, Fade, Hide},  {true, enemy, there, Fade, Fade}, {false, me, there, Show, Hide},
              {false, enemy, here, Show, Hide}, {false, enemy, there, Show, Show}};

  for (auto& row : rows) {
    SCOPED_TRACE(&row - rows);
    if (row.enters)
      grass.Enter(row.who, row.patch);
    else
      grass.Leave(row.who, row.patch);
    EXPECT_EQ(grass.GetState(me), row.mine);
    EXPECT_EQ(grass.GetState(enemy), row.his);
    // Fade counts as visible; only Hide takes the enemy out of sight.
    EXPECT_EQ(enemy->ObjectAs<MyCharacter>()->Visible(), row.his != Hide);
  }
}

TEST_F(Meadow, WhoIsOutEarlySeesTheOthersLeaveAPatch) {
  game = GameManager::CreateGame(kRoyale);
  game->InitTime = TimeManager::GetTime();
  // The fixture and the MeManager must both refer to the new game, as the grass asks for the
  // player's game there.
  MeManager::Instance()->SetGame(game);
  auto patch = Add<Grass>(1800);
  auto enemy = AddHero({}, 1)->myCharacterEntity();
  auto& grass = *GrassManager::Instance();
  game->End = true;  // for the player
  // A winning faction of -1 means that others still play on, so an enemy who leaves the patch is
  // shown. From 0 up the match is decided, and leaving no longer brings him back into sight.
  for (int32_t winner : {-1, 1}) {
    GameCompleteManager::WinFaction = winner;
    grass.Enter(enemy, patch);
    grass.Leave(enemy, patch);
    bool isOver = winner >= 0;
    EXPECT_EQ(enemy->ObjectAs<MyCharacter>()->Visible(), !isOver);
  }
}

TEST_F(Meadow, ScatteredPlacesKeepTheirDistance) {
  auto group = Make(R"({"AutoSpawnGroup": {"myWidth": 30, "myHeight": 30}})")->Get<AutoSpawnGroup>();
  // From 20 a width of 12 ends at 32, outside the group's 30, and the answer is an absent list
  // rather than an empty one.
  EXPECT_TRUE(group->Random({.first = {20, 20}, .width = 12, .height = 12, .density = 1}).IsAbsent());
  // The places are drawn at random, so only their least number and their distances can be checked,
  // not where they are.
  auto places = group->Random({.first = {2, 2}, .width = 20, .height = 20, .density = 1, .spacing = 2});
  EXPECT_GE(places.size(), 4u);
  // Comparing addresses skips each place's distance to itself, which is 0.
  for (auto& place : places)
    for (auto& other : places) EXPECT_TRUE(&place == &other || Vector3::Distance(place, other) > 2);
}

TEST_F(Meadow, ARectangleIsFilledWithMarkersAlongAWall) {
  Node* group = Make(R"({"AutoSpawnGroup": {"myWidth": 30, "myHeight": 30}, "children": [
    {"name": "Wall", "MyPhyRectInfo": {"myInfo": {"Hx": 1, "Hy": 9}}},
    {"name": "Marker", "active": false, "EditorSpawnPos": {}},
    {"name": "Area", "AutoSpawnPos": {"myWidth": 12, "myHeight": 12, "myMinSpace": 1, "myCloseWall": true, "myDensity": 1,
      "myPosPrefab": "../Marker"}}]})");
  group->Get<AutoSpawnGroup>()->Generate();
  auto markers = group->Child("Area")->GetAll<EditorSpawnPos>();
  EXPECT_GE(markers.size(), 4u);
  // All markers stand in two lines at the same distance on either side of the wall, none in the
  // open part of the area.
  for (auto* marker : markers) EXPECT_EQ(std::abs(marker->node->Position().x), 2.5f);
}

TEST_F(Meadow, TheMousePaintsOneMarkerACellAndTheyMoveWithTheGrid) {
  Node& tool = *Make(R"({"layer": "GridTerrain", "BoxCollider": {"size": [60, 0.1, 60]}, "GridTerrainTouchPlane": {},
    "MyGameGridTerrainInfo": {"myInfo": {"GridSize": 4}},
    "GridTerrainConfig": {"mySlot": "Slot", "myGridPrefab": "Marker", "gridHeight": 1, "gridClassId": 2},
    "children": [{"name": "Slot"}, {"name": "Marker", "active": false, "EditorGridTerrain": {}}]})");
  auto markers = [&] { return tool.Child("Slot")->GetAll<EditorGridTerrain>(); };
  // The button stays down for several frames over the same cell, which must still yield a single
  // marker.
  auto paint = [&] {
    Input::Press({Screen::Width() / 2.f, Screen::Height() / 2.f});
    Wait(0.2);
    Input::Release();
    Wait(0.1);
  };

  paint();
  ASSERT_EQ(markers().size(), 1u);
  EXPECT_EQ(markers()[0]->myIndex, static_cast<int32_t>(GridTerrainType::Water));

  Input::SetKeyHeld(KeyCode::D, true);
  // Long enough to bring the next cell under the middle of the screen. The two markers then lie
  // exactly one grid size of 4 apart, as both sit at the centre of their cells.
  Wait(0.8);
  Input::SetKeyHeld(KeyCode::D, false);
  paint();
  ASSERT_EQ(markers().size(), 2u);
  EXPECT_EQ(markers()[1]->node->Position() - markers()[0]->node->Position(), (Vector3{4, 0, 0}));

  tool.Get<GridTerrainConfig>()->gridHeight = 3;
  // Class 0 erases: painting the second cell again removes its marker. The one that is left was
  // never touched, yet it moves to the new height.
  tool.Get<GridTerrainConfig>()->gridClassId = 0;
  paint();
  ASSERT_EQ(markers().size(), 1u);
  EXPECT_EQ(markers()[0]->node->Position().y, 3);
}

TEST_F(Meadow, RobotsAreThoseOfTheHighestRankReached) {
  // Turns the absence of an info into -1, which no real count can be mistaken for.
  auto robots = [](GameListType list, int32_t rank) {
    auto info = GameRobotManager::GetInfo(1, list, GameStyle::Normal, rank, 0);
    return info ? info->AllRobotCount : -1;
  };
  EXPECT_EQ(robots(GameListType::Ranking, -1), -1);
  // Rank 9 still gets the robots of a lower step and rank 10 already those of the next, so a step
  // begins at its own rank. Below the lowest step there is no info at all.
  EXPECT_EQ(robots(GameListType::Ranking, 9), 2);
  EXPECT_EQ(robots(GameListType::Ranking, 10), 1);
  EXPECT_EQ(robots(GameListType::Joy, 99), 3);
}

}  // namespace
