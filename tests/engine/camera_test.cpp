/*
 * Builds small scenes, draws them and reads single pixels back, covering cameras, materials,
 * models, canvases, trails, shadows and whether renderers are seen. Look() makes a camera, Put() a
 * coloured box, and Frame() runs the world for one frame, has the cameras draw and takes the
 * picture. For a camera left where Look() puts it, the origin lies at pixel (100, 50) and y counts
 * upwards, so a point (x, y) is found at (100 + 10x, 50 + 10y).
 */
#include "engine/camera.h"

#include "engine/draw/quality.h"
#include "engine/draw_fixture.h"
#include "engine/layers.h"
#include "engine/renderer.h"
#include "engine/trails.h"
#include "engine/ui/widgets.h"
#include "engine/world.h"

namespace {

struct Cameras : Drawing {
  // 20 x 10 units are seen, ten pixels each.
  static Camera* Look(const char* layer, float depth) {
    auto* camera = (new Node("Camera"))->Add<Camera>();
    camera->node->SetPosition({0, 0, -10});
    camera->orthographic = true;
    camera->depth = depth;
    // Leaves the colours of earlier cameras in place; a test that wants a background sets
    // ClearFlags::Color.
    camera->clear = ClearFlags::Depth;
    camera->layers = {layer};
    return camera;
  }
  static MeshRenderer* Put(const char* layer, Vector3 at, Vector3 size, Color color) {
    auto* body = (new Node("Body"))->Add<MeshRenderer>();
    body->node->SetPosition(at);
    body->node->SetLocalScale(size);
    body->node->layer = Layers::NumberOf(layer);
    body->mesh = Mesh::Box();
    body->materials = {New<Material>("Unlit", color)};
    return body;
  }
  static Bitmap Frame() {
    World::RunFrame(0.03);
    Camera::DrawAll();
    return Screen::TakeScreenshot();
  }
};

TEST_F(Cameras, DrawTheirLayersInTheirOrder) {
  Camera* world = Look("Default", 0);
  world->clear = ClearFlags::Color;
  world->background = kBlue;
  Camera* marks = Look("Marks", 1);
  Put("Default", {0, 0, -2}, {4, 4, 1}, kRed);
  Put("Marks", {1, 0, 5}, {4, 2, 1}, kGreen);  // further away, and yet over it
  Bitmap image = Frame();
  ExpectColor(image, 20, 50, kBlue);
  ExpectColor(image, 85, 50, kRed);
  ExpectColor(image, 100, 50, kGreen);
  // Now world draws last and clears the colours, green box included. Pixel 125 is x = 2.5, beyond
  // the red box, which ends at 2.
  world->depth = 2;
  ExpectColor(Frame(), 125, 50, kBlue);  // wiped away
  marks->depth = 3;
  ExpectColor(Frame(), 125, 50, kGreen);
  marks->SetEnabled(false);
  ExpectColor(Frame(), 125, 50, kBlue);

  EXPECT_FALSE(Camera::Main());
  // Camera::Main() goes by this tag and passes over a camera whose node is inactive.
  world->node->tag = "MainCamera";
  EXPECT_TRUE(Camera::Main() == world);
  world->node->SetActive(false);
  EXPECT_FALSE(Camera::Main());
}

TEST_F(Cameras, OwnMaterialsLeaveTheSharedOnesAlone) {
  Look("Default", 0);
  auto *left = Put("Default", {-5, 0, 0}, {4, 4, 1}, kWhite), *right = Put("Default", {5, 0, 0}, {4, 4, 1}, kWhite);
  // Both now share one material. The colour set on left belongs to its renderer, while
  // OwnMaterial() gives right a material of its own and hands out the same one later, so red
  // doesn't reach left.
  right->materials = left->materials;
  left->color = kGreen;
  right->OwnMaterial()->SetColor("_Color", kRed);
  EXPECT_TRUE(right->OwnMaterial() == right->OwnMaterial());
  Bitmap image = Frame();
  ExpectColor(image, 50, 50, kGreen);
  ExpectColor(image, 150, 50, kRed);
}

TEST_F(Cameras, ModelsOfAnyColourShareTheirDrawCallsAndHaveOutlines) {
  Look("Default", 0);
  auto shape = ReadTemplate(Json::Parse(R"({
    "ModelRenderer": {"palette": ["#FF0000"], "materials": [{"shader": {"like": "Toon", "lit": false}, "_OutLineColor": "#0000FF", "_Outline": 1}]},
    "children": [{"ModelPart": {"mesh": "Box", "tone": 0, "size": [2, 2, 2]}},
                 {"name": "Hat", "position": [0, 3, 0], "ModelPart": {"mesh": "Box", "color": "#00FF00"}}]})"),
                            "test");
  // The 0.02 moves the edges off the pixel borders: the right box ends at 170.2, so pixel 170 has
  // its centre just outside, in the outline.
  for (float x : {-6.f, 0.f, 6.f}) shape->Copy()->SetPosition({x + 0.02f, 0, 0});
  // This finds the hat of the leftmost copy, which is why pixel (40, 80) stays black and (160, 80)
  // is green.
  World::Find("Hat")->SetActive(false);
  Bitmap image = Frame();
  EXPECT_EQ(DrawQuality::drawCalls, 2);
  ExpectColor(image, 160, 50, kRed);
  ExpectColor(image, 170, 50, kBlue);
  ExpectColor(image, 160, 80, kGreen);
  ExpectColor(image, 40, 80, kBlack);
}

TEST_F(Cameras, WhatAnOpaqueScreenCoversIsNotDrawn) {
  Look("Default", 0);
  auto* body = Put("Default", {}, {4, 4, 1}, kRed);
  auto* canvas = new Node("Canvas");
  canvas->Add<Canvas>();
  auto* cover = (new Node("Cover", canvas))->Add<RawImage>();
  cover->texture = New<Texture>(Bitmap(2, 2, kGreen));
  cover->node->rect->Set({.size = {3000, 3000}});
  // The cover is opaque over the whole screen, so the body's draw call is saved, but the body
  // still counts as seen.
  ExpectColor(Frame(), 100, 50, kGreen);
  EXPECT_EQ(DrawQuality::drawCalls, 1);
  EXPECT_TRUE(body->IsSeen());
  // Half transparent, it lets the body through again, and red and green meet at 128.
  cover->color.a = 0.5f;
  ExpectColor(Frame(), 100, 50, Pixel(128, 128, 0));
  cover->texture = nullptr;
  ExpectColor(Frame(), 100, 50, kRed);  // A picture that hasn't come yet is no white box.

  cover->node->SetActive(false);
  auto* picture = (new Node("Picture", canvas))->Add<Picture>();
  picture->node->rect->Set({.size = {3000, 3000}});
  ExpectColor(Frame(), 100, 50, kRed);  // Without a sprite and a box it shows nothing.
  picture->box = BoxStyle::Plain;
  ExpectColor(Frame(), 100, 50, kWhite);
}

TEST_F(Cameras, TrailsShowTheLatestWayOnly) {
  Look("Default", 0);
  auto* trail = (new Node("Trail"))->Add<TrailRenderer>();
  trail->startWidth = trail->endWidth = 1;
  // A point lives for 0.1 seconds, about three frames here. x = 5 (pixel 150) is recent enough at
  // the end, x = -5 (pixel 50) long gone.
  trail->time = 0.1f;
  trail->color = kRed;
  auto* blade = trail->node->Add<WeaponTrail>();
  blade->base = {0, 1, 0};
  blade->tip = {0, 4, 0};
  blade->maxFrame = 4;
  blade->Start();
  for (float x = -9; x < 9; x += 2) {
    trail->node->SetPosition({x, 0, 0});
    World::RunFrame(0.03);
  }
  Bitmap image = Frame();
  ExpectColor(image, 150, 50, kRed);
  ExpectColor(image, 50, 50, kBlack);
  EXPECT_GT(image.At(160, 85).g, 40);
  ExpectColor(image, 100, 85, kBlack);
  blade->StopSmoothly(0.05f);
  World::RunFrame(0.03);
  EXPECT_TRUE(blade->IsRunning());
  World::RunFrame(0.03);
  EXPECT_FALSE(blade->IsRunning());

  // A portal puts it elsewhere.
  for (float x : {5.f, 7.f, -9.f}) {
    // The jump from 7 to -9 would draw a band across x = 0 if it were taken for movement.
    trail->node->SetPosition({x, 0, 0});
    World::RunFrame(0.03);
  }
  ExpectColor(Frame(), 100, 50, kBlack);
}

TEST_F(Cameras, APictureForOthersIsReadyInTheSameFrame) {
  Camera* late = Look("Default", 50);
  late->background = kGreen;
  late->clear = ClearFlags::Color;
  // However late its depth puts this camera, its target has to be filled before the canvas that
  // shows it is drawn.
  late->target = Texture::Target(16, 16);
  auto* canvas = new Node("Canvas");
  canvas->Add<Canvas>();
  auto* picture = (new Node("Picture", canvas))->Add<RawImage>();
  picture->texture = late->target;
  ExpectColor(Frame(), 100, 50, kGreen);
}

TEST_F(Cameras, ThingsOfTheWorldStandAmongTheCanvasesOfTheirOrder) {
  Camera* interface = Look("UI", 10);
  Canvas::camera = interface;
  auto canvas = [](int order, Anchor anchor, Pixel color) {
    auto* node = new Node("Canvas");
    node->Add<Canvas>()->order = order;
    auto* box = (new Node("Box", node))->Add<RawImage>();
    box->texture = New<Texture>(Bitmap(1, 1, color));
    box->node->rect->Attach(anchor, 600);  // 83 pixels
  };
  canvas(0, Anchor::FillBottom, kRed);
  canvas(5, Anchor::FillLeft, kBlue);
  // 400 canvas units are 56 pixels, so the box spans 72 to 128. Its order is 0: it stands over the
  // red canvas of the same order, but behind the blue one of order 5, which wins at pixel 78.
  auto* body = Put("UI", {0, 0, 0}, {400, 400, 1}, kGreen);
  Bitmap image = Frame();
  ExpectColor(image, 110, 40, kGreen);
  ExpectColor(image, 150, 20, kRed);
  ExpectColor(image, 40, 50, kBlue);
  ExpectColor(image, 78, 40, kBlue);
  canvas(6, Anchor::Fill, kWhite);
  ExpectColor(Frame(), 110, 40, kWhite);
  body->sortingOrder = 6;
  ExpectColor(Frame(), 110, 40, kGreen);
  interface->layers = Empty;
  // The camera clears only depth, so the old picture has to be wiped by hand to show that without
  // layers it draws neither body nor canvases.
  Screen::Clear(kBlack);
  ExpectColor(Frame(), 110, 40, kBlack);
}

TEST_F(Cameras, TheSunCastsShadows) {
  Camera* above = Look("Default", 0);
  above->node->SetPosition({0, 30, 0});
  above->node->SetRotation(Quaternion::Euler(90, 0, 0));
  auto* sun = (new Node("Sun"))->Add<Light>();
  // Light moves one unit sideways for each unit down. From the cloud at 4.5 to the ground's top at
  // 0.5 that is 4, so the shadow is centred at x = 4 and reaches from 2.5 to 5.5.
  sun->node->SetRotation(Quaternion::LookRotation({1, -1, 0}));
  auto* ground = Put("Default", {}, {20, 1, 10}, kWhite);
  auto* cloud = Put("Default", {0, 4.5f, 0}, {2, 1, 2}, kWhite);
  ground->materials = cloud->materials = {New<Material>("Lit")};
  auto shade = [&](float x) {  // compared with the same place on the other side
    Bitmap image = Frame();
    return int(image.At(100 - int(x * 10), 50).r) - int(image.At(100 + int(x * 10), 50).r);
  };
  EXPECT_NEAR(shade(4), 0, 2);
  sun->shadowSize = 1024;
  EXPECT_GT(shade(4), 60);
  EXPECT_NEAR(shade(7), 0, 2);
  int dark = shade(4);
  sun->shadowStrength = 0.5f;
  EXPECT_NEAR(shade(4), dark / 2, 4);
  // The shadow is now centred at -7.5, on the other side of the comparison, so the difference
  // turns negative.
  cloud->node->SetPosition({-11.5f, 4.5f, 0});  // out of the picture, its shadow isn't
  EXPECT_LT(shade(7.5f), -30);
  cloud->node->SetActive(false);
  EXPECT_NEAR(shade(7.5f), 0, 2);
}

TEST_F(Cameras, TellRenderersWhetherTheyAreSeen) {
  Camera* near = Look("Default", 0);
  Camera* far = Look("Default", 1);
  far->node->SetPosition({50, 0, -10});
  auto* body = Put("Default", {0, 0, 0}, {2, 2, 2}, kRed);
  std::string heard;
  body->OnSeen.Add(body, [&](bool seen) { heard += seen ? "+" : "-"; });
  auto look = [&] {
    World::RunFrame(0.03);
    Camera::DrawAll();
    // Gives the events since the last call, then the present state; without a change there is no
    // event.
    return std::exchange(heard, "") + (body->IsSeen() ? " seen" : " unseen");
  };
  EXPECT_EQ(look(), "+ seen");
  // The left edge is at 9.9, just within the 10 units seen to each side.
  body->node->SetPosition({10.9f, 0, 0});  // its edge still is
  EXPECT_EQ(look(), " seen");
  body->node->SetPosition({20, 0, 0});
  EXPECT_EQ(look(), "- unseen");
  body->node->SetPosition({50, 0, 0});  // by the other one
  EXPECT_EQ(look(), "+ seen");
  far->layers = {"Marks"};
  EXPECT_EQ(look(), "- unseen");
  near->node->SetPosition({50, 0, -10});
  Screen::Close();  // without graphics, too
  EXPECT_EQ(look(), "+ seen");
  body->SetEnabled(false);
  EXPECT_EQ(look(), "- unseen");
}

TEST_F(Cameras, ARendererThatAListenerSwitchesOffAndOnIsNotTakenForSeen) {
  Look("Default", 0);
  auto* first = Put("Default", {0, 0, 0}, {1, 1, 1}, kRed);
  auto* second = Put("Default", {2, 0, 0}, {1, 1, 1}, kRed);
  Frame();
  EXPECT_TRUE(second->IsSeen());
  // Switches second off and on while first is being told of its change. Both are out of view by
  // then, so second must not come out of this with the state it had before.
  first->OnSeen.Add(first, [&](bool) {
    second->SetEnabled(false);
    second->SetEnabled(true);
  });
  first->node->SetPosition({50, 0, 0});
  second->node->SetPosition({50, 0, 0});
  Frame();
  EXPECT_FALSE(second->IsSeen());
}

}  // namespace
