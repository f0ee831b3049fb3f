// Effects of the world: a burst, a fountain that never ends, and a ring that fills.

#include <numbers>

#include "engine/renderer.h"
#include "engine/template.h"
#include "engine/world.h"
#include "pictures.h"

// Shows three effects in the world at once: running water, a single burst, and a ring whose colour
// border travels round it. The particles are declared in JSON, while the ring's mesh and texture
// are made in code and put into the copied node. Ring() lays 65 pairs of vertices, the inner at i
// * 2 and the outer at i * 2 + 1, with two triangles between neighbours. The last pair lies on the
// first but has u = 1 instead of 0, so the texture goes round once without running back.
static Ref<Mesh> Ring() {
  auto mesh = New<Mesh>();
  constexpr uint32_t kPieces = 64;
  for (uint32_t i = 0; i <= kPieces; ++i) {
    float part = float(i) / kPieces, angle = part * 2 * std::numbers::pi_v<float>;
    for (float radius : {0.75f, 1.f})
      mesh->vertices.push_back({{std::sin(angle) * radius, 0, std::cos(angle) * radius}, {0, 1, 0}, {part, radius}});
    if (i < kPieces)
      for (uint32_t corner : {0, 1, 3, 0, 3, 2}) mesh->indices.push_back(i * 2 + corner);
  }
  mesh->ApplyChanges();
  return mesh;
}

PICTURE(Effects) {
  World::Find("Canvas")->Destroy();  // the backdrop
  Assets::Template("Bundles/Prefabs/Battle/Stage")->Copy();
  Assets::Template("Bundles/Models/Maps/Garden")->Copy();
  // TakePicture() lets about 0.67 s pass after this, less than the shortest life in the burst (0.8
  // s), so its particles are still in the picture.
  auto* effects = ReadTemplate(Json::Parse(R"({
    "name": "Effects",
    "children": [
      {"name": "Water", "position": [0, 1, 0], "rotation": [-90, 0, 0],
       "ParticleSystem": {"rate": 250, "prewarm": true, "lifetime": [1.2, 1.4], "speed": [7, 8], "angle": 14,
                          "gravity": 11, "size": [0.15, 0.3], "colors": ["#E8F8FF", "#8CCBF2C0", "#5AA6E600"]}},
      {"name": "Burst", "position": [-8, 1.5, 0], "rotation": [-90, 0, 0],
       "ParticleSystem": {"loop": false, "rate": 0, "bursts": [{"count": 80}], "lifetime": [0.8, 1.4], "speed": [2, 5],
                          "angle": 180, "gravity": 3, "size": [0.3, 0.7], "sizes": [1, 0.8, 0],
                          "colors": ["#FFF0A0", "#FF9020", "#E0201080"]},
       "ParticleRenderer": {"materials": [{"shader": "Additive"}]}},
      {"name": "Progress", "position": [8, 0.1, 0], "scale": 3,
       "MeshRenderer": {"materials": [{"shader": "Unlit", "_MainTex_ST": [0.5, 1, 0.5, 0]}]},
       "UVAnimation": {"myRenderer": ".", "myRangeX": [0.5, 0]}}
    ]})"),
                               "Effects")
                      ->Copy();
  auto progress = effects->Find("Progress")->Get<MeshRenderer>();
  progress->mesh = Ring();
  // The scale of 0.5 spreads half the texture over the ring: offset 0.5 gives only the second
  // pixel, 0 only the first, and 0.25 puts the border halfway round. Pixelated sampling keeps that
  // border sharp.
  Bitmap halves(2, 1, Pixel(255, 210, 60));
  halves.At(1, 0) = Pixel(70, 90, 60);
  progress->materials[0]->SetTexture("_MainTex", New<Texture>(halves, Sampling::Pixelated));
}
