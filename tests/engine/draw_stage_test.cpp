/*
 * Draws small scenes with SceneDrawer into a picture in memory and compares pixels. A Staging test
 * sets up the camera, calls stage.Begin, adds meshes and paintings, and gets the picture from
 * Result, which calls End. The longest test gives the same scenes to a second drawer, to show that
 * drawing only what has changed looks the same. The plain tests check the camera's sums, the
 * smoothing of edges and the reading of meshes without opening a screen.
 */
#include "engine/draw/quality.h"
#include "engine/draw/scene_drawer.h"
#include "engine/draw/shader_program.h"
#include "engine/draw/smooth_edges.h"
#include "engine/draw_fixture.h"
#include "engine/renderer.h"
#include "engine/template.h"

namespace {
struct Staging : Drawing {
  SceneDrawer stage;
  CameraView camera;
  // The directed light is black and the light from all around is white, so no side is brighter
  // than another.
  Lighting flat{{0, -1, 0}, {0, 0, 0, 1}, {1, 1, 1, 1}};
  Bitmap Result() {
    stage.End();
    return Screen::TakeScreenshot();
  }
  // The span points at the parameter itself, so it is valid only until this call returns.
  void Draw(const Ref<Mesh>& mesh, Vector3 at, Vector3 size, Ref<Material> material) {
    stage.Draw(mesh, Matrix4::Transform(at, Quaternion::Identity(), size),
               std::span<const Ref<Material>>(&material, 1));
  }
  static Ref<Material> Paint(const char* shader, Color color) { return New<Material>(shader, color); }
};

TEST(CameraView, LeadsFromTheWorldToPixelsAndBack) {
  Screen::Resize(200, 100);
  CameraView camera;
  camera.position = {1, 2, 3};
  camera.rotation = Quaternion::Euler(0, 90, 0);  // looks along +x, so that -z is at the right
  camera.fieldOfView = 90;
  for (bool orthographic : {false, true}) {
    camera.orthographic = orthographic;
    // The point is 10 ahead and 5 to the right. At 90 degrees, 50 pixels span 10 units there, so 5
    // units are 25 pixels from the middle at 100. Without perspective a unit has 10 pixels, which
    // gives 150.
    Vector3 right = camera.WorldToScreen({11, 2, -2});
    EXPECT_NEAR(right.x, orthographic ? 150 : 125, 0.01f);
    EXPECT_NEAR(right.y, 50, 0.01f);
    EXPECT_NEAR(right.z, 10, 0.01f);
    Vector3 back = camera.ScreenToWorld(right);
    EXPECT_LT(Vector3::Distance(back, {11, 2, -2}), 0.01f);
    Ray ray = camera.ScreenRay({right.x, right.y});
    EXPECT_LT(Vector3::Distance(ray.At(Vector3::Dot(Vector3{11, 2, -2} - ray.origin, ray.direction)), {11, 2, -2}),
              0.01f);
  }
  EXPECT_TRUE(camera.Sees({{11, 2, 3}, {1, 1, 1}}));
  EXPECT_FALSE(camera.Sees({{-9, 2, 3}, {1, 1, 1}}));
  EXPECT_FALSE(camera.Sees({{11, 2, 30}, {1, 1, 1}}));
  // The loop leaves the camera orthographic, seeing z from -7 to 13. The second vector holds half
  // sizes: 30 - 25 = 5 is in view, while 30 - 1 = 29 was not.
  EXPECT_TRUE(camera.Sees({{11, 2, 30}, {1, 1, 25}}));
}

TEST_F(Staging, NearBodiesHideFarOnesAndClearOnesMix) {
  camera.position = {0, 0, -10};
  camera.background = kBlue;
  camera.orthographic = true;  // 20 x 10 around the middle: ten pixels a unit
  stage.Begin(camera, flat);
  Draw(Mesh::Box(), {-5, 0, 0}, {4, 4, 1}, Paint("Unlit", kRed));
  Draw(Mesh::Box(), {-5, 0, 3}, {8, 2, 1}, Paint("Unlit", kGreen));
  // The far pane is given last, and yet drawn first.
  Draw(Mesh::Quad(), {5, 0, 0}, {4, 4, 1}, Paint("TransparentUnlit", Color(kRed).WithAlpha(0.5f)));
  // Green first and half of red over it make (128, 127, 0). In the order given, green would cover
  // the red.
  Draw(Mesh::Quad(), {5, 0, 1}, {4, 4, 1}, Paint("TransparentUnlit", kGreen));
  stage.Paint(Matrix4::Transform({5, 0, -1}), [](Painter& painter) { painter.Box({-1, -1, 2, 2}, {kWhite}); });
  // This lies between the two boxes: it covers the green one at x 20 and is hidden by the red one
  // at x 50.
  stage.Paint(Matrix4::Transform({-5, 0, 1}), [](Painter& painter) { painter.Box({-4, -1, 8, 2}, {kWhite}); });
  Bitmap image = Result();
  ExpectColor(image, 50, 50, kRed);
  ExpectColor(image, 20, 50, kWhite);
  ExpectColor(image, 50, 75, kBlue);
  // The panes begin at x 130 and the white box before them at 140, so here only the panes mix.
  ExpectColor(image, 135, 50, Pixel(128, 127, 0));
  ExpectColor(image, 150, 50, kWhite);
}

TEST_F(Staging, ProgramsThatWereFreedAreBuiltAgain) {
  camera.orthographic = true;
  auto red = Paint("Unlit", kRed), green = Paint("Unlit", kGreen);
  for (int scene = 0; scene < 3; ++scene) {
    stage.Begin(camera, flat);
    Draw(Mesh::Box(), {-5, 0, 5}, {4, 4, 1}, red);
    Draw(Mesh::Box(), {5, 0, 5}, {4, 4, 1}, green);
    Bitmap image = Result();
    ExpectColor(image, 50, 50, kRed);
    ExpectColor(image, 150, 50, kGreen);
    // The materials live on, so the next scene has to build their program anew.
    ShaderProgram::FreeAll();
  }
}

TEST_F(Staging, EveryBodyShowsItsOutside) {
  camera.orthographic = true;
  // Four units fill the height of 100, so a unit has 25 pixels.
  camera.orthographicSize = 2;
  Lighting light{{0, 0, 1}, {1, 1, 1, 1}, {0, 0, 0, 1}};
  struct Body {
    Ref<Mesh> mesh;
    Vector3 from;  // where the camera stands
    float height;
  } bodies[] = {{Mesh::Box(), {0, 0, -5}, 1},      {Mesh::Box(), {3, 3, -3}, 1.73f}, {Mesh::Sphere(), {-2, 1, 4}, 1},
                {Mesh::Capsule(), {4, 0, 4}, 2},   {Mesh::Cylinder(), {0, 0, 5}, 2}, {Mesh::Quad(), {0, 0, -5}, 1},
                {Mesh::Plane(), {0, 5, -0.01f}, 1}};
  for (const Body& body : bodies) {
    camera.position = body.from;
    // The plane's -0.01 keeps the view from going straight down, where it would be parallel to the
    // upward direction.
    camera.rotation = Quaternion::LookRotation(-body.from);
    light.direction = -body.from;
    stage.Begin(camera, light);
    Draw(body.mesh, {}, {1, 1, 1}, Paint("Lit", kWhite));
    Bitmap image = Result();
    EXPECT_GT(image.At(100, 50).r, 120);  // lit from the camera: an inner side would be dark
    // Counts the lit pixels in the middle column. A capsule 2 units high should give about 50, and
    // 46 are enough.
    int height = 0;
    for (int y = 0; y < 100; ++y) height += image.At(100, y).r > 60 && image.At(100, y).b >= image.At(100, y).r - 60;
    EXPECT_GE(height, int(body.height * 25) - 4);
  }
}

// The nearest value wins: the object's own, then the material's, then the global one, then the
// shader's default.
TEST_F(Staging, MaterialsTakeValuesFromTheObjectTheMaterialOrEverywhere) {
  auto shader = New<Shader>();
  shader->name = "Glow";
  shader->lit = false;
  shader->defaults.SetFloat("_Amount", 0.25f);
  shader->defaults.SetColor("_GlowColor", kWhite);
  shader->defaults.SetTexture("_MainTex", {});
  shader->surface = "color = _GlowColor * Read_MainTex(uv) * _Amount;";
  // This has to come before the material is made, which finds the shader by name.
  Shader::Add(shader);
  auto material = New<Material>("Glow");
  EXPECT_TRUE(material->HasProperty("_Amount"));
  EXPECT_FALSE(material->HasProperty("_Outline"));
  EXPECT_EQ(material->GetFloat("_Amount"), 0.25f);

  camera.orthographic = true;
  camera.position = {0, 0, -5};
  auto draw = [&](const ShaderValues* own = nullptr) {
    stage.Begin(camera);
    stage.Draw(Mesh::Quad(), Matrix4::Transform({}, Quaternion::Identity(), {20, 10, 1}), std::span(&material, 1), own);
    return Result();
  };
  // 0.25 * 255 = 64: a texture that isn't given counts as white.
  ExpectColor(draw(), 50, 50, Pixel(64, 64, 64));
  Shader::Globals().SetFloat("_Amount", 0.5f);
  ExpectColor(draw(), 50, 50, Pixel(128, 128, 128));
  material->SetFloat("_Amount", 1);
  Bitmap halves(2, 1, kRed);
  halves.At(1, 0) = kGreen;
  material->SetTexture("_MainTex", New<Texture>(halves, Sampling::PixelatedRepeat));
  // The quad fills the picture, so x 50 is a quarter of the way across, in the red half. The
  // offset of 0.5 then moves the reading to 0.75, in the green half.
  ExpectColor(draw(), 50, 50, kRed);
  material->SetTextureOffset("_MainTex", {0.5f, 0});
  ExpectColor(draw(), 50, 50, kGreen);
  ShaderValues own;
  own.SetColor("_GlowColor", {0, 0.5f, 0, 1});
  ExpectColor(draw(&own), 50, 50, Pixel(0, 128, 0));

  auto broken = New<Shader>();
  broken->lit = false;
  broken->surface = "color = nonsense;";
  material->shader = broken;
  // A shader that can't be built shows as magenta.
  ExpectColor(draw(), 50, 50, Pixel(255, 0, 255));
}

TEST_F(Staging, ACameraFillsItsPartOfItsTarget) {
  auto target = Texture::Target(40, 40);
  camera.target = target;
  // This is the right half, x 20 to 39 of the target. The left half keeps its empty pixels, and
  // the screen stays as SetUp cleared it.
  camera.viewport = {0.5f, 0, 0.5f, 1};
  camera.background = kRed;
  stage.Begin(camera);
  stage.End();
  Bitmap image = target->Read();
  ExpectColor(image, 10, 20, Pixel());
  ExpectColor(image, 30, 20, kRed);
  ExpectColor(Screen::TakeScreenshot(), 30, 20, kBlack);
}

TEST_F(Staging, WhileTheCameraStandsStillOnlyWhatChangesIsDrawnAndLooksTheSame) {
  camera.position = {0, 6, -9};
  camera.rotation = Quaternion::Euler(35, 0, 0);
  camera.background = kBlue;
  camera.smoothEdges = true;
  Lighting sun{.shadowSize = 512};
  auto toon = Paint("Toon", kRed), ground = Paint("Lit", kGreen),
       glass = Paint("Transparent", Color(kWhite).WithAlpha(0.5f));
  SceneDrawer reference;
  CameraView toTexture = camera;
  toTexture.target = Texture::Target(200, 100, /*samples=*/0);
  int fewestCalls = 1000, mostCalls = 0;
  for (int frame = 0; frame < 60; ++frame) {
    auto drawAll = [&](SceneDrawer& drawer, const CameraView& view) {
      auto draw = [&](const Ref<Mesh>& mesh, Vector3 at, Vector3 size, const Ref<Material>& material) {
        drawer.Draw(mesh, Matrix4::Transform(at, Quaternion::Identity(), size), {&material, 1});
      };
      drawer.Begin(view, sun);
      draw(Mesh::Plane(), {}, {30, 1, 30}, ground);
      bool isMoving = frame > 10 && frame < 30;
      // Grows from 0 in frame 10 to 3 in frame 30, so the sphere stands still, moves, and stands
      // still again.
      float moved = 0.15f * float(std::clamp(frame - 10, 0, 20));
      draw(Mesh::Sphere(), {moved - 3, 1 + moved, 0}, {1, 1, 1}, toon);
      if (frame > 35 && frame < 40) draw(Mesh::Box(), {2, 0.5f, -1}, {1, 1, 1}, toon);  // comes and goes
      draw(Mesh::Capsule(), {3, 1, 2}, {1, 1, 1}, frame < 45 ? toon : glass);
      MeshLook losesShadow{.castsShadow = frame < 52};
      drawer.Draw(Mesh::Box(), Matrix4::Transform({-3, 1, 3}, Quaternion::Identity(), {2, 2, 2}), {&toon, 1},
                  /*own=*/nullptr, losesShadow);
      auto dot = [](Painter& painter) { painter.Box({-0.5f, -0.5f, 1, 1}, {kWhite, 0.5f}); };
      // The dot is gone from frame 30 on, and what was behind it has to come back.
      if (isMoving) drawer.Paint(Matrix4::Transform({moved, 2, 0}), dot);
      drawer.End();
    };
    // The colour changes before either drawer starts, so both show it in the same frame.
    if (frame == 50) ground->SetColor("_Color", kWhite);
    drawAll(reference, toTexture);
    for (int time = 0; time < 2; ++time) {  // What moves slowly may be one frame behind.
      Screen::Clear({0, 0, 0, 1});
      // Set back after the reference has drawn, so that its calls don't count.
      DrawQuality::drawCalls = 0;
      drawAll(stage, camera);
      fewestCalls = std::min(fewestCalls, DrawQuality::drawCalls);
      mostCalls = std::max(mostCalls, DrawQuality::drawCalls);
      Screen::Present();
    }
    Bitmap wanted = toTexture.target->Read(), image = Screen::TakeScreenshot();
    bool isKept = Screen::IsSoftware() && frame >= 2;  // Before that the camera isn't taken to stand still.
    // The kept picture has its edges smoothed, so the reference needs the same, or edges would
    // count as different.
    if (isKept) SmoothEdges({wanted.Data(), 200 * 100}, /*width=*/200);
    int different = 0;
    for (int y = 0; y < 100; ++y) {
      for (int x = 0; x < 200; ++x) {
        Pixel a = wanted.At(x, y), b = image.At(x, y);
        // Three channels may be off by 12 together. Of the 20000 pixels 20 may differ by more.
        different += std::abs(a.r - b.r) + std::abs(a.g - b.g) + std::abs(a.b - b.b) > 12;
      }
    }
    EXPECT_LE(different, 20) << "in frame " << frame;
  }
  EXPECT_GT(mostCalls, 5);
  // In software the second drawing of an unchanged scene costs no call, so 0 must have occurred;
  // on a card it must not.
  EXPECT_EQ(fewestCalls == 0, Screen::IsSoftware()) << "a graphics card draws all of it each time";
}

TEST(SmoothEdges, MixColoursAlongSlantedLinesAndLeaveBoxesAlone) {
  constexpr int kSize = 40;
  Bitmap slanted(kSize, kSize, kWhite), box(kSize, kSize, kWhite);
  for (int y = 0; y < kSize; ++y) {
    for (int x = 0; x < kSize; ++x) {
      // x / 4 is a whole number, so row 12 turns black at x 12 in a single jump before it is
      // smoothed.
      if (y < 10 + x / 4) slanted.At(x, y) = Pixel(0, 0, 0);
      if (x >= 10 && x < 30 && y >= 10 && y < 30) box.At(x, y) = Pixel(0, 0, 0);
    }
  }
  for (Bitmap* picture : {&slanted, &box}) SmoothEdges({picture->Data(), kSize * kSize}, kSize);
  // The line rises by one pixel in four, and so it takes a row as long to go from white to black.
  for (int x = 9; x < 14; ++x) EXPECT_GT(slanted.At(x, 12).r, slanted.At(x + 1, 12).r) << x;
  for (int y = 0; y < kSize; ++y) {
    for (int x = 0; x < kSize; ++x) EXPECT_TRUE(box.At(x, y).r == 0 || box.At(x, y).r == 255) << x << ", " << y;
  }
}

TEST(Mesh, AFlatOutlineMayRunEitherWay) {
  // Both name the same triangle in opposite orders. If the order were simply kept, one of them
  // would face down.
  for (auto* outline : {"[[0, 0], [1, 0], [0, 1]]", "[[0, 0], [0, 1], [1, 0]]"}) {
    auto mesh = Mesh::Read(Json::Parse(fmt::format(R"({{"flat": [{}]}})", outline)));
    ASSERT_EQ(mesh->indices.size(), 3u);
    auto corner = [&](size_t i) { return mesh->vertices[mesh->indices[i]].position; };
    EXPECT_GT(Vector3::Cross(corner(1) - corner(0), corner(2) - corner(0)).y, 0) << "It is seen from above.";
  }
}

// The ring of fog around a safe circle is 40 times as wide as that. The ground within stays free.
TEST(Mesh, TheOpeningOfAWideRingIsRound) {
  auto ring = Mesh::Read(Json::Parse(R"({"turn": [[40, 0], [1, 0]], "sides": 64})"));
  auto& corners = ring->vertices;
  // Without triangles the loop below would check nothing.
  ASSERT_FALSE(ring->indices.empty());
  for (size_t i = 0; i < ring->indices.size(); i += 3) {
    Vector3 middle;
    for (size_t corner = 0; corner < 3; ++corner) middle += corners[ring->indices[i + corner]].position * (1.0f / 3);
    // A triangle of the ring has a corner at 40, which puts its middle at about 14 or farther out.
    // One that joined inner corners across the opening would have its middle well within 1.
    EXPECT_GT(middle.Length(), 0.99f);
  }
}
}  // namespace
