/*
 * Tests parts that tie cameras, sprites and a test panel to the UI. Each test builds its nodes
 * from JSON on top of the windows scene, lets frames pass or taps, and then reads the components.
 * Only the picture test draws, so it alone opens a screen in memory.
 */
#include "ui/widgets/world_parts.h"

#include "engine/camera.h"
#include "engine/renderer.h"
#include "ui/widgets/debug_parts.h"
#include "ui/windows.h"

namespace {

struct WorldParts : WindowTest {
  // Without a parent the copy stands outside the windows scene.
  Node* Make(const char* text, Node* parent = nullptr) {
    shapes.push_back(ReadTemplate(Json::Parse(text), "shape"));
    return shapes.back()->Copy(parent);
  }
  std::vector<std::unique_ptr<Node>> shapes;  // windows open them again
};

TEST_F(WorldParts, TheCameraOfAWindowStaysAboveItsCanvas) {
  std::vector<std::string> lines;
  auto listening = LogUtils::Listen([&](LogType, std::string_view line) {
    if (line.find("Adjust Camera") != line.npos) lines.emplace_back(line);
  });
  auto* inside = Make(R"({"name": "Model", "Camera": {}, "WindowCameraAdjuster": {"myCamera": "."}})", scene);
  auto* outside = Make(R"({"name": "Model", "Camera": {}, "WindowCameraAdjuster": {"myCamera": "."}})");
  World::RunFrame(0.1);
  windows->OnWindowChanged();
  // Nothing has changed since the first call, so this one must not log again: one line is expected
  // for both calls and both cameras.
  windows->OnWindowChanged();
  EXPECT_EQ(inside->Get<Camera>()->depth, UGUICamera::mainCamera->depth + 1);
  EXPECT_EQ(outside->Get<Camera>()->depth, 0);
  ASSERT_EQ(lines.size(), 1u);
  // The main camera's depth of 100, plus one.
  EXPECT_TRUE(lines[0].ends_with("Adjust Camera Depth:101")) << lines[0];
}

TEST_F(WorldParts, APictureShowsWhatACameraSees) {
  ASSERT_TRUE(Screen::OpenInMemory(1280, 720));
  auto* panel = Make(R"({"rect": {"size": [200, 200]}, "RawImage": {}, "children": [{"name": "Eye",
    "Camera": {"background": "#FF0000"}, "RTTCamera": {"myImage": "..", "myTextureWidth": 64, "myTextureHeigh": 32}}]})",
                     scene);
  Make(R"({"position": [0, 900, 0], "rotation": [0, 45, 0], "MeshRenderer": {"mesh": "Box", "color": "#00FF00"}})");
  auto image = panel->Get<RawImage>();
  auto eye = panel->Child("Eye");
  // From z = -5, at the box's own height of 900, the camera has it in the middle of its picture.
  eye->SetPosition({0, 900, -5});
  auto first = image->texture;
  World::RunFrame(0.1);
  Camera::DrawAll();
  Bitmap screen = Screen::TakeScreenshot();
  EXPECT_GT(screen.At(640, 360).g, 100);
  EXPECT_EQ(screen.At(640, 360).r, 0);
  // 80 pixels left of the middle the panel still shows, but the box doesn't: this is the camera's
  // red background.
  EXPECT_EQ(screen.At(560, 360).r, 255);
  EXPECT_EQ(first->Width(), 64);
  // Switching the camera off empties the panel; switching it on must make another texture, not
  // bring back the first.
  eye->SetActive(false);
  EXPECT_FALSE(image->texture);
  eye->SetActive(true);
  EXPECT_NE(image->texture, first);
  Screen::Close();
}

TEST_F(WorldParts, EffectsTakeTheirPlaceInTheOrder) {
  auto* canvas = Make(R"({"rect": {}, "Canvas": {"sortingLayer": "Front"}})");
  auto* effect = Make(R"({"SortOrderSetter": {"mySortOrder": 7, "myLayer": "Back"}, "children": [
    {"active": false, "children": [{"name": "Spark", "SpriteRenderer": {}}]}, {"name": "Glow", "SpriteRenderer": {}}]})");
  World::RunFrame(0.1);
  auto spark = effect->Find("Spark")->Get<SpriteRenderer>();
  auto glow = effect->Find("Glow")->Get<SpriteRenderer>();
  EXPECT_EQ(spark->sortingOrder, 7);
  EXPECT_EQ(spark->sortingLayer, "Back");
  effect->SetParent(canvas);
  // No frame runs after this, so the layer has to change at once. The order of 7 stays.
  effect->Add<AutoSortLayer>();
  EXPECT_EQ(glow->sortingLayer, "Front");
  EXPECT_EQ(spark->sortingLayer, "Back");  // hidden when it was looked for
  EXPECT_EQ(glow->sortingOrder, 7);
}

TEST_F(WorldParts, EverySecondClickPutsTheTestWindowAway) {
  auto* panel = Make(R"({"rect": {"size": [300, 300]}, "Graphic": {}, "TestWindow": {"w1": "Window"}, "children": [
    {"name": "TopLayer", "rect": {}}, {"name": "Window", "rect": {"position": [50, 50]}}]})",
                     scene);
  auto window = panel->Child("Window");
  Tap(*panel);
  EXPECT_TRUE(window->IsActive());
  // The window began at (50, 50), so its zero position under TopLayer shows that it was moved as
  // well as hidden.
  Tap(*panel);
  EXPECT_FALSE(window->IsActive());
  EXPECT_EQ(window->Parent()->name, "TopLayer");
  EXPECT_EQ(window->LocalPosition(), Vector3());
}

}  // namespace
