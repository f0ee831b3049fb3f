// The simple bodies, and the heroes under each shader effect.

#include "engine/camera.h"
#include "engine/template.h"
#include "pictures.h"
#include "presentation/shader_effect.h"

// Lays out numbered bodies or heroes on a lit floor, six to a row, for two pictures. Both clear
// the backdrop and build the floor first, then turn a running number into a place for each copy.
void ShowFloor() {
  World::Find("Canvas")->Destroy();  // the backdrop
  Assets::Template("Bundles/Prefabs/Stage/Shared")->Copy();
  // Pitched down 35 degrees from height 8, the camera's middle meets the floor near z 0.4, between
  // the two rows.
  ReadTemplate(Json::Parse(R"({"children": [
    {"tag": "MainCamera", "position": [0, 8, -11], "rotation": [35, 0, 0], "Camera": {"fieldOfView": 32}},
    {"rotation": [55, 35, 0], "Light": {"shadowSize": 2048}},
    {"scale": 60, "MeshRenderer": {"mesh": "Plane", "color": "#8DB65B"}}]})"),
               "floor")
      ->Copy();
}

namespace {

// Number 7 is the second place of the second row: x = 1 * 2 - 5 = -3, z = 2.2 - 4 = -1.8.
Vector3 PositionOf(int number) {
  return {static_cast<float>(number % 6) * 2 - 5, 0, 2.2f - static_cast<float>(number / 6) * 4};
}

}  // namespace

PICTURE(Bodies) {
  ShowFloor();
  int number = 0;
  // Each entry is itself JSON, so a mesh name keeps its inner quotes and a described shape can
  // fill the same slot.
  for (auto* mesh :
       {R"("Box")", R"("RoundedBox")", R"("Sphere")", R"("Hemisphere")", R"("Cone")", R"("Cylinder")", R"("Capsule")",
        R"("Torus")", R"("Disc")", R"("Ring")",
        R"({"turn": [[0, -0.5], [0.3, -0.5], [0.5, -0.1], [0.4, 0.2], [0.15, 0.5], [0.3, 0.8], [0, 0.8]]})",
        R"({"extrude": [[-0.6, 0], [0, 0.6], [0.6, 0], [0.2, 0], [0.2, -0.5], [-0.2, -0.5], [-0.2, 0]]})"}) {
    auto text = fmt::format(R"({{"ModelRenderer": {{}}, "ModelPart": {{"color": "#FFB238", "mesh": {}}}}})", mesh);
    ReadTemplate(Json::Parse(text), "body")->Copy()->SetPosition(PositionOf(number) + Vector3{0, 1, 0});
    ++number;
  }
}

PICTURE(ShaderEffects) {
  ShowFloor();
  // The lambda keeps its own number between calls, so the order of the calls below decides who
  // stands where. Models 100 to 103 repeat: the sixth call has number 5 and copies 101.
  auto next = [number = 0]() mutable {
    Node& hero = *Assets::Template(fmt::format("Bundles/Models/Character/{}", 100 + number % 4))->Copy();
    hero.SetPosition(PositionOf(number));
    hero.SetRotation(Quaternion::Euler(0, 180, 0));
    ++number;
    return Weak<Renderer>(hero.Get<Renderer>());
  };
  // The first hero gets no effect, to compare the others with.
  next();
  StateColorObject::Create(next(), Color::Hex(0x70A0FF));
  StateColorObjectAdd::CreateStateColorAdd(next(), Color::Hex(0x808080));
  GrayObject::Create(next());
  HideObject::Create(next());
  DissolveObject::Create(next(), 0.45f, 0.1f, Color::Hex(0xFF8020), 0);
  FadeObject::Create(next())->SetColor(FadeObject::FriendColor);
  FlashObject::Create(next())->myRender->shaderValues.SetFloat("_Flash", 0.5f);
  FlatObject::Create(next())->SetDir({0.3f, -1, 1});
  TransparentObject::Create(next());
  OutlineObject::Create(next(), 0.03f, OutlineObject::EnemyColor);
  ReplaceMatObject::Create(next(), {0}, {New<Material>("Additive")});
}
