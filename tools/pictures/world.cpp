// The models, as a sheet of each kind.

#include "engine/world.h"

#include "engine/camera.h"
#include "engine/template.h"
#include "pictures.h"
#include "presentation/visual_field.h"

// Photographs models under one camera and sun, in sheets of eight to a row or in whole scenes.
// Each picture places the camera first, which also removes the backdrop, and then copies its
// models in. Sheets hand an index and a position to a callback, so the picture alone decides what
// stands there.
static void PlaceCamera(Vector3 from, float pitch, float fieldOfView) {
  World::Find("Canvas")->Destroy();  // the backdrop
  auto* eye = new Node("Eye");
  eye->SetLocalPosition(from);
  eye->SetLocalRotation(Quaternion::Euler({pitch, 0, 0}));
  auto* camera = eye->Add<Camera>();
  camera->fieldOfView = fieldOfView;
  camera->near = 3;
  camera->background = Color::Hex(0x8FD0F5);
  auto* sun = new Node("Sun");
  sun->SetLocalRotation(Quaternion::Euler({50, 35, 0}));
  sun->Add<Light>()->shadowSize = 2048;
}

static Node* PlaceModel(const std::string& model, Vector3 position = {}, float yaw = 0) {
  auto* node = Assets::Template("Bundles/Models/" + model)->Copy();
  node->SetLocalPosition(position);
  node->SetLocalRotation(Quaternion::Euler({0, yaw, 0}));
  return node;
}

// Rows of eight, the first one at the top.
static void Sheet(size_t count, const std::function<void(size_t, Vector3)>& put) {
  // A narrow view from 40 units away keeps perspective weak, so models at the edges look much like
  // those in the middle. Index 10 is column 2 of row 1: x = 2.1 * (2 - 3.5) = -3.15, y = 3 - 2.35
  // = 0.65.
  PlaceCamera({0, 0.5f, -40}, 0, 14.5f);
  for (size_t i = 0; i < count; ++i)
    put(i, {2.1f * (static_cast<float>(i % 8) - 3.5f), 3 - 2.35f * static_cast<float>(i / 8), 0});
}

PICTURE(Poses) {
  // Each pose is a state and the time to show it at. There must be eight, as the column picks the
  // pose: index 19 is hero 102 with weapon 313 in "attack" at 0.42.
  const std::pair<const char*, float> poses[] = {{"idle", 0},        {"run", 0.25f},   {"punch", 0.3f},
                                                 {"attack", 0.42f},  {"skill", 0.44f}, {"throw", 0.3f},
                                                 {"dieBack1", 0.9f}, {"lose", 0}};
  Sheet(32, [&](size_t i, Vector3 pos) {
    auto* hero = PlaceModel(fmt::format("Character/{}", 100 + i / 8), pos, 155);
    // The weapon has to take on the hand's place and turn; keeping its world placement would leave
    // it at the origin.
    PlaceModel(fmt::format("Weapon/{}", 311 + i / 8))->SetParent(hero->Find("Weapon_R").get(), /*keepWorld=*/false);
    auto animator = hero->Get<Animator>();
    auto [pose, time] = poses[i % 8];
    constexpr int kBlows = 4;  // the layer of what only the upper body does
    // A state missing from the animator's HasState check is played on the blows' layer instead.
    animator->Play(pose, animator->HasState(pose) ? 0 : kBlows, time);
    // Stops the animation at the chosen time, so frames run later don't move the pose on.
    animator->speed = 0;
  });
}

PICTURE(Models) {
  const char* models[] = {"Character/2000", "Character/2010", "Character/2020", "Character/2030", "Character/901",
                          "Character/902",  "Character/903",  "Lobby/LuckyCat", "Weapon/6700",    "Weapon/332",
                          "Item/560",       "Item/561",       "Item/562",       "Item/500",       "Item/563",
                          "Accessory/1009", "Accessory/1010", "Accessory/1020", "Accessory/9001", "Accessory/9002",
                          "Fixture/1900",   "Other/700",      "Store/1600",     "Store/1610",     "Character/904"};
  // The count follows the array. Its 25 names leave the last one alone in the fourth row, and a
  // 33rd would start a fifth at y -6.4, so check the view when adding many.
  Sheet(std::size(models), [&](size_t i, Vector3 pos) { PlaceModel(models[i], pos, 160); });
}

PICTURE(Plaza) {
  PlaceCamera({0, 3, -10}, 5, 40);
  PlaceModel("Lobby/Plaza");
  PlaceModel("Lobby/Robot");
  PlaceModel("Character/100", {-3.5f, 0, -1}, 160);
  PlaceModel("Character/900", {4.5f, 0, 1}, 200);
}

// Height also sets the distance back, so a larger value moves the camera out along the same line.
// At 36 it stands at z -28.8, and its middle meets the ground near z -1.7. The hero gives the map
// a scale.
static void ShowMap(const char* name, float height) {
  PlaceCamera({0, height, -height * 0.8f}, 53, 40);
  (new Node("Field"))->Add<VisualFieldManager>();  // a large map shows its small things by it
  PlaceModel(std::string("Maps/") + name);
  PlaceModel("Character/100", {3, 0, -3}, 180);
}
PICTURE(MapGarden) { ShowMap("Garden", 36); }
PICTURE(MapYard) { ShowMap("Yard", 36); }
PICTURE(MapFair) { ShowMap("Fair", 38); }
PICTURE(MapObservatory) { ShowMap("Observatory", 38); }
PICTURE(MapHarbor) { ShowMap("Harbor", 38); }
PICTURE(MapPitch) { ShowMap("Pitch", 44); }
PICTURE(MapBeach) { ShowMap("Beach", 36); }
PICTURE(MapIsland) { ShowMap("Island", 76); }
