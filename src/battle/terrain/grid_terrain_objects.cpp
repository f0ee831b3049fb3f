#include "battle/terrain/grid_terrain_objects.h"

#include "battle/actions/action_agent.h"
#include "battle/objects/my_character.h"
#include "battle/terrain/game_grid_terrain.h"
#include "battle/terrain/map_editor_tools.h"
#include "battle/triggers/trigger_manager.h"
#include "device/setting_manager.h"
#include "engine/particles.h"
#include "presentation/shader_effect.h"

REGISTER_COMPONENT(MyGridTerrain)
REGISTER_COMPONENT(GridTerrainGrass)
REGISTER_COMPONENT(GridTerrainGrassArena)
REGISTER_COMPONENT(MyGridTerrainObject)
REGISTER_COMPONENT(GameGridTerrainObjectManager)
REGISTER_COMPONENT(GridTerrainGrassManager)

// Objects of terrain other than grass do nothing by themselves. Their templates hold all that is seen.
#define PLAIN_TERRAIN(Kind)           \
  class Kind : public MyGridTerrain { \
   public:                            \
    COMPONENT(Kind, MyGridTerrain)    \
  };                                  \
  REGISTER_COMPONENT(Kind)
PLAIN_TERRAIN(GridTerrainFall)
PLAIN_TERRAIN(GridTerrainFire)
PLAIN_TERRAIN(GridTerrainIce)
PLAIN_TERRAIN(GridTerrainOil)
PLAIN_TERRAIN(GridTerrainWater)
PLAIN_TERRAIN(GridTerrainGrassFire)
PLAIN_TERRAIN(GridTerrainGrassAsh)

// The grid of the match; null if it has none.
static Ptr<GameGridTerrain> MainTerrain() {
  auto& game = MeManager::MainGame();
  return game && game->GridTerrain && game->GridTerrain->Info ? game->GridTerrain.get() : nullptr;
}

static List<Weak<Renderer>> RenderersOf(const Node& root) {
  auto all = root.GetAll<Renderer>();
  return {all.begin(), all.end()};
}

Ptr<const GridTerrainInfo> MyGridTerrain::GetInfo() const { return GridTerrainManager::GetGridTerrainInfo(myClassId); }

void MyGridTerrainObject::GenerateRenderers() { myRenderers = RenderersOf(*node); }

// ---- grass

GridTerrainGrass::GridTerrainGrass() = default;
GridTerrainGrass::~GridTerrainGrass() = default;
void GridTerrainGrass::Created() { myRenderers = RenderersOf(*node); }

// Tufts would stand in exact rows. So each is turned, and moved a little within its cell, always the same way for the
// same cell.
void GridTerrainGrass::LoadObject(int32_t grid) {
  constexpr float kMostOffset = 0.25f;  // metres
  constexpr float kGoldenAngle = 137.5f;
  if (node->Children().empty()) return;
  auto& tuft = *node->Children()[0];
  auto turn = Quaternion::Euler(0, std::fmod(static_cast<float>(std::abs(grid % 1000)) * kGoldenAngle, 360.f), 0);
  tuft.SetLocalRotation(turn);
  tuft.SetLocalPosition(turn * Vector3{kMostOffset, 0, 0});
}

void GridTerrainGrassArena::LoadObject(int32_t grid) {
  auto holder = GameGridTerrainObjectManager::Instance()->GetGridTerrainObject(grid);
  myRenderers = holder ? RenderersOf(*holder->node) : Empty;
}

void GridTerrainGrass::Fade() { SetFade(true); }
void GridTerrainGrass::Show() { SetFade(false); }

// Begins to turn the grass transparent, or solid again.
void GridTerrainGrass::SetFade(bool fade) {
  if (!myCanFade || myFade == fade) return;
  myFade = fade;
  if (myTransparentList.empty()) {
    for (auto& renderer : myRenderers)
      if (renderer && !renderer->node->Get<ParticleSystem>())
        myTransparentList.push_back(TransparentObject::Create(renderer));
  }
  Run(myFading, DoFade());
}

// Fades the grass to minAlpha or, if myFade is false again, back until it is solid.
Routine GridTerrainGrass::DoFade() {
  while (myFade ? myPreAlpha > minAlpha : myPreAlpha < 1) {
    float step = myFadeSpeed * FrameTime::delta;
    myPreAlpha = myFade ? std::max(minAlpha, myPreAlpha - step) : std::min(1.f, myPreAlpha + step);
    for (auto& effect : myTransparentList) effect->SetColor(myColor.WithAlpha(myColor.a * myPreAlpha));
    co_await NextFrame();
  }
  if (!myFade) DeleteFadeObject();
}

// Makes the grass solid at once.
void GridTerrainGrass::DeleteFadeObject() {
  myFading.Stop();
  myFade = false;
  myPreAlpha = 1;
  auto fades = std::exchange(myTransparentList, {});
  for (auto& fade : fades) ShaderEffect::Destroy(fade);
}

// Does a step after some seconds; at once if they have passed already.
void GridTerrainGrass::Later(float seconds, void (GridTerrainGrass::*step)()) {
  if (seconds <= 0)
    (this->*step)();
  else
    After(seconds, [=, this] { (this->*step)(); });
}

// The grass burns. After FireTime seconds only its ash is seen.
void GridTerrainGrass::Fire(float fastForward) {
  myState = GridGrassState::Fire;
  StopRoutines();
  DeleteFadeObject();
  myFireTrigger = TriggerManager::ExecuteTrigger(FireTriggerPrefab, node, /*target=*/{}, /*parentObj=*/{}, /*param=*/{},
                                                 /*parentTrigger=*/nullptr, fastForward);
  myAshTrigger = TriggerManager::ExecuteTrigger(AshTriggerPrefab, node, /*target=*/{}, /*parentObj=*/{}, /*param=*/{},
                                                /*parentTrigger=*/nullptr, fastForward);
  Later(FireTime - fastForward, &GridTerrainGrass::Invisible);
}

// The grass lies as ash. If it can grow again, it begins to do so after GrowDelay seconds.
void GridTerrainGrass::Grow(float fastForward) {
  myState = GridGrassState::Ash;
  if (GrowTriggerPrefab) Later(GrowDelay - fastForward, &GridTerrainGrass::DoGrow);
}

// The ash goes, and after VisibleDelay seconds the grass is seen again.
void GridTerrainGrass::DoGrow() {
  myState = GridGrassState::Grass;
  StopRoutines();  // If the fire hasn't hidden the grass yet, it must not do so now.
  myAshTrigger.End();
  Later(VisibleDelay, &GridTerrainGrass::Visible);
  TriggerManager::ExecuteTrigger(GrowTriggerPrefab, node);
}

// Makes the grass whole and solid, whatever state it was in.
void GridTerrainGrass::ResetState() {
  myState = GridGrassState::Grass;
  StopRoutines();
  DeleteFadeObject();
  myFireTrigger.End();
  myAshTrigger.End();
  Visible();
}

void GridTerrainGrass::Reset() { ResetState(); }

template <class F>
static void EachOf(const List<Weak<Renderer>>& renderers, F step) {
  for (auto& renderer : renderers)
    if (renderer) step(*renderer);
}

void GridTerrainGrass::Visible() {
  EachOf(myRenderers, [](Renderer& renderer) { renderer.SetEnabled(true); });
}

void GridTerrainGrass::Invisible() {
  EachOf(myRenderers, [](Renderer& renderer) { renderer.SetEnabled(false); });
}

void GridTerrainGrass::OpenShadow() {
  EachOf(myRenderers, [](Renderer& renderer) { renderer.castShadows = true; });
}

void GridTerrainGrass::CloseShadow() {
  EachOf(myRenderers, [](Renderer& renderer) { renderer.castShadows = false; });
}

// ---- the objects of all cells

GameGridTerrainObjectManager::GameGridTerrainObjectManager() = default;
GameGridTerrainObjectManager::~GameGridTerrainObjectManager() = default;
void GameGridTerrainObjectManager::Created() { SetInstance(); }

// What was placed in the scene for a cell; null if nothing was.
template <class T>
static Weak<T> Placed(const List<int32_t>& grids, const List<Weak<T>>& objects, int32_t grid) {
  int index = grids.IndexOf(grid);
  return objects.HasIndex(index) ? objects[static_cast<size_t>(index)] : nullptr;
}

// The object that shows the terrain of a cell, from the scene or made in the match; null if there is none.
Weak<MyGridTerrain> GameGridTerrainObjectManager::GetGridTerrain(int32_t grid) const {
  auto placed = Placed(GridList, GridTerrainObjectList, grid);
  return placed ? placed : myGridTerrainDict.Get(grid);
}

// The meshes that were placed in the scene for a cell; null if there are none.
Weak<MyGridTerrainObject> GameGridTerrainObjectManager::GetGridTerrainObject(int32_t grid) const {
  return Placed(PreloadGridList, PreloadGridTerrainObjectList, grid);
}

// The object for a cell's terrain: the one that stands there already, else one from the pool or a new one.
Weak<MyGridTerrain> GameGridTerrainObjectManager::InstantiateGridTerrainObject(int32_t grid, int32_t classId) {
  if (auto placed = Placed(GridList, GridTerrainObjectList, grid)) return placed;
  if (auto there = myGridTerrainDict.Get(grid)) {
    auto info = there->GetInfo();
    // The object serves if it is of this class, or if its class is shown by objects of this one.
    if (there->myClassId == classId || (info && info->TerrainObjectClassId == classId)) return there;
    LogUtils::Error(
        "GameGridTerrainObjectManager --- InstantiateGridTerrainObject --- exist invalid terrain {} ({}) which should "
        "be {}",
        there->node->name, there->GetClass().name, classId);
    DestroyGridTerrainObject(grid);
  }

  auto object = PoolGetGridTerrain(classId);
  if (!object) {
    auto* prefab = GetRawObject(classId);
    if (!prefab || !prefab->Get<MyGridTerrain>()) return nullptr;
    object = prefab->Copy()->Get<MyGridTerrain>();
    object->myClassId = classId;
  }

  myGridTerrainDict[grid] = object;
  return object;
}

// Takes the object of a cell away, and keeps it for another cell. One that was placed in the scene stays,
// as myGridTerrainDict doesn't hold it.
void GameGridTerrainObjectManager::DestroyGridTerrainObject(int32_t grid) {
  auto object = myGridTerrainDict.Get(grid);
  myGridTerrainDict.erase(grid);
  if (object) PoolReturnGridTerrain(*object);
}

// An object of this class that no cell uses any more; null if there is none.
Weak<MyGridTerrain> GameGridTerrainObjectManager::PoolGetGridTerrain(int32_t classId) {
  auto& pool = myGridTerrainPoolDict[classId];
  if (pool.empty()) return nullptr;
  auto object = pool.front();
  pool.pop_front();
  object->node->SetActive(true);
  object->Reuse();
  return object;
}

// Keeps an object that no cell uses any more for another one, unless there are enough of its class already.
void GameGridTerrainObjectManager::PoolReturnGridTerrain(MyGridTerrain& mgt) {
  mgt.Reset();
  mgt.node->SetActive(false);
  auto& pool = myGridTerrainPoolDict[mgt.myClassId];
  if (pool.size() < MAX_POOL_COUNT)
    pool.push_back(&mgt);
  else
    mgt.node->Destroy();
}

// The template of the cells of a class; null if it can't be loaded, which is tried and logged only once.
Node* GameGridTerrainObjectManager::GetRawObject(int32_t classID) {
  if (!myObjectPrefabMap.contains(classID)) {
    myObjectPrefabMap[classID] = Template::Find(Format(GRID_TERRAIN_PATH, classID));
    if (!myObjectPrefabMap[classID]) LogUtils::Error("load object failed!!!{}", classID);
  }
  auto& prefab = myObjectPrefabMap[classID];
  return prefab ? prefab->Root() : nullptr;
}

// For who builds a map: logs the cells that only the scene has, or only the settings of the match.
void GameGridTerrainObjectManager::CheckPreloadGridList() const {
  auto& configured = node->Get<MyGameGridTerrainInfo>()->myInfo->GridTerrainConfigGrids;
  for (int32_t grid : PreloadGridList)
    if (!configured.contains(grid)) LogUtils::Debug("Id not in TerrainInfo:{}", grid);
  for (int32_t grid : configured)
    if (!PreloadGridList.contains(grid)) LogUtils::Debug("Id not in GridList:{}", grid);
  LogUtils::Debug("check done");
}

// The cells cast shadows at the highest level; the lowest one, which has none at all, leaves them as they are.
class GameGridTerrainObjectShadowManager : public Component {
 public:
  void Started() override;
  COMPONENT(GameGridTerrainObjectShadowManager, Component)

 private:
  static void Cast(bool shadows);
};
REGISTER_COMPONENT(GameGridTerrainObjectShadowManager)

void GameGridTerrainObjectShadowManager::Started() {
  // At the level Low no shadows are drawn at all, so it doesn't matter whether the cells cast any.
  Cast(SettingManager::ShadowLevel() != ShadowLevelEnum::Mid);
  SettingManager::OnShadowLevelChanged.Add(this, [] {
    if (auto level = SettingManager::ShadowLevel(); level != ShadowLevelEnum::Low) Cast(level == ShadowLevelEnum::High);
  });
}

void GameGridTerrainObjectShadowManager::Cast(bool shadows) {
  auto terrain = MainTerrain();
  if (!terrain) return;
  if (shadows)
    terrain->OpenShadow();
  else
    terrain->CloseShadow();
}

// ---- things that lie in the grass

void GridTerrainGrassManager::Created() { SetInstance(); }

void GridTerrainGrassManager::Init() {
  auto terrain = MainTerrain();
  if (!terrain) return;
  terrain->OnGridTerrainUpdated.Add(this, &GridTerrainGrassManager::UpdateCell);
  // The things in the grass show their idle effect once the player's character is there, which DelayCheckAppear finds
  // out. If his appearance is animated, it is asked again at the end of that (MainCharacter_OnActionEnd).
  MeManager::MainGame()->OnGameStart.Add(this, [this] { Run(myCheck, DelayCheckAppear()); });
}

// The player has another character. When he has appeared, things that lie in the grass show their idle effect.
void GridTerrainGrassManager::MeUpdate(MyCharacter* preChar, MyCharacter* postChar) {
  if (!MainTerrain()) return;
  if (preChar) preChar->myActionAgent->OnActionEnd.RemoveAll(this);
  if (!postChar) return;
  postChar->myActionAgent->OnActionEnd.Add(this, &GridTerrainGrassManager::MainCharacter_OnActionEnd);
  if (MeManager::MainGame()->Started) Run(myCheck, DelayCheckAppear());  // the character may have appeared long ago
}

void GridTerrainGrassManager::MainCharacter_OnActionEnd(Node*, BaseAction& action, bool) {
  if (action.myType() == MyActionType::AppearAnimation && !myShowGrassIdle && MeManager::MainGame()->Started)
    Run(myCheck, DelayCheckAppear());
}

// Lets the things in the grass show their idle effect, once the player's character has appeared.
Routine GridTerrainGrassManager::DelayCheckAppear() {
  // The character may begin to appear within this second. Then nothing is done now, as MainCharacter_OnActionEnd runs
  // this routine again when he has appeared.
  co_await Seconds(1);
  auto me = MeManager::MainCharacter();
  if (myShowGrassIdle || !me || me->myActionAgent->IsCurrentActionType(MyActionType::AppearAnimation)) co_return;
  myShowGrassIdle = true;
  for (auto idle : std::vector(myGrassIdleObject)) UpdateIdle(idle);
}

void GridTerrainGrassManager::UpdateCell(int32_t grid) {
  for (auto idle : std::vector(myGrassIdleObject))
    if (idle.grid == grid) UpdateIdle(idle);
}

// Starts or ends the idle effect of a thing that lies on a cell, by whether that is grass now.
void GridTerrainGrassManager::UpdateIdle(const Idle& idle) const {
  auto* loose = dynamic_cast<LooseObject*>(idle.object.get());
  if (!loose || !myShowGrassIdle) return;
  // In grass of the type GrassNoFade things show no idle effect.
  bool inGrass = MainTerrain()->GetTerrainType(idle.grid) == GridTerrainType::Grass;
  if (inGrass)
    loose->DoGrassIdleEffect();
  else
    loose->RemoveGrassIdleEffect();
}

// A thing has come to lie on the ground. If its cell is grass, now or later, it shows its idle effect.
void GridTerrainGrassManager::RegisterGrassIdle(const Weak<MyGameObject>& mgo) {
  auto terrain = MainTerrain();
  if (!terrain) return;
  UnregisterGrassIdle(mgo);
  UpdateIdle(myGrassIdleObject.emplace_back(mgo, terrain->Vector2Grid(mgo->node->Position())));
}

void GridTerrainGrassManager::UnregisterGrassIdle(const Weak<MyGameObject>& mgo) {
  if (!std::erase_if(myGrassIdleObject, [&](const Idle& idle) { return idle.object == mgo; })) return;
  if (auto* loose = dynamic_cast<LooseObject*>(mgo.get())) loose->RemoveGrassIdleEffect();
}
