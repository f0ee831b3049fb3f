// Camera, looks and visual field of a match, as the sample content sets them up.

#include "battle/match/follow_camera.h"
#include "battle/objects/arena.h"
#include "device/setting_manager.h"
#include "engine/draw/screen.h"
#include "engine/navigation.h"
#include "engine/particles.h"
#include "presentation/camera_parts.h"
#include "presentation/lighting.h"
#include "presentation/pre_cull_scene.h"
#include "presentation/quality_adjust.h"
#include "presentation/shader_effect.h"
#include "presentation/shadows.h"
#include "presentation/visual_field.h"
#include "support/client.h"

namespace {

struct Staging : ClientTest {
  Node *stage = nullptr, *hero = nullptr;
  void SetUp() override {
    ASSERT_TRUE(WaitForScene("Login"));
    // Without a lead, the expected places of the camera follow from the hero's alone.
    stage = Make(R"({"use": "Bundles/Prefabs/Battle/Stage", "children": [
      {"edit": "Eye", "MapCameraController": {"myLead": 0}}]})");
    // Two materials, because effects treat them differently: Toon counts as the material of a
    // model, Unlit doesn't.
    hero = Make(
        R"({"use": "Bundles/Models/Character/100", "ModelRenderer": {"materials": [{"shader": "Toon"}, {"shader": "Unlit"}]}})");
    Step();
  }
  static Node* Make(std::string_view text) { return ReadTemplate(Json::Parse(text), "test")->Copy(); }
  static FollowCameraController& Eye() { return *FollowCameraController::Instance(); }
  // Its angles keep their defaults, so the camera looks along z: with the hero at the origin it
  // stands at z = -10.
  static constexpr CameraSetting kLevel{.dist = 10, .fov = 30};
  // Runs a single frame of this length, so that a glide advances by a known time, and tells where
  // the camera is then.
  static Vector3 After(double seconds) {
    World::RunFrame(seconds);
    return Eye().node->Position();
  }
};

// ---- cameras

TEST_F(Staging, TheCameraGlidesOnlyAfterALeap) {
  Eye().Observe(hero, kLevel);
  EXPECT_EQ(After(1 / 60.), (Vector3{0, 0, -10}));
  // A small step is followed within the same frame.
  hero->SetPosition({0.3f, 0, 0});
  EXPECT_FLOAT_EQ(After(1 / 60.).x, 0.3f);
  // A leap of 8 is glided over. The numbers fit half a second that is slow at both ends: after a
  // quarter of it an eighth of the way, 0.3 + 1, and after half of it half the way, 0.3 + 4.
  hero->SetPosition({8.3f, 0, 0});
  EXPECT_NEAR(After(0.125).x, 1.3f, 1e-3);
  EXPECT_NEAR(After(0.125).x, 4.3f, 1e-3);
  EXPECT_NEAR(After(0.3).x, 8.3f, 1e-3);
  // The listener goes with the hero and doesn't stay behind at the camera.
  EXPECT_EQ(MyAudioListener::Instance()->node->Position(), hero->Position());
  EXPECT_EQ(Eye().Camera()->fieldOfView, 30);
}

TEST_F(Staging, ATemporarySettingGlidesToItsDistanceAndKeepsItsBounds) {
  Eye().Observe(hero, kLevel);
  Eye().myTempSetting = CameraSetting();  // without a distance it doesn't count
  EXPECT_EQ(After(0.1).z, -10);
  Eye().myTempSetting = {.dist = 12, .fov = 30, .minPosX = 2};
  // Half of the glide from 10 to 12 is done, hence 11. The bound on x doesn't glide but counts at
  // once.
  EXPECT_EQ(After(0.25), (Vector3{2, 0, -11}));
  Eye().myTempSetting->dist = 12.05f;  // too near to begin anew
  // The glide has run for 0.375 of its 0.5 seconds and goes on towards 12. Seven eighths of the 2
  // are done, hence 11.75; a new glide would have started over from 11.
  EXPECT_NEAR(After(0.125).z, -11.75f, 1e-3);
  Eye().Pause = true;
  EXPECT_NEAR(After(0.05).z, -11.75f, 1e-3);
  // Takes the camera to the level's setting at once, even during the pause, and the temporary
  // bound on x no longer holds.
  Eye().SetCamera();
  EXPECT_EQ(Eye().node->Position(), (Vector3{0, 0, -10}));
  Eye().StopObserve();
  // The observed setting had no roll, so one above 0 shows that it has gone together with the
  // observing.
  EXPECT_GT(Eye().CurrentSetting().roll, 0);
}

TEST_F(Staging, TheCameraHoldsBackAtTheMapsEdgeUnlessItShowsSomebodyFromNearby) {
  auto game = New<Game>();
  game->_ClassID = 1;
  MeManager::Instance()->SetGame(game);
  hero->SetPosition({-24, 0, 0});
  Eye().Observe(hero, kLevel);
  // The hero is equally far out on both sides, but the camera stops at -20 on the one and at 22 on
  // the other.
  EXPECT_NEAR(After(1).x, -20, 1e-3);
  hero->SetPosition({24, 0, 0});
  EXPECT_NEAR(After(1).x, 22, 1e-3) << "there the buttons would cover him";
  // At a distance of 7 instead of 10 the edge doesn't hold the camera back, and it goes all the
  // way to him.
  Eye().myTempSetting = {.dist = 7, .fov = 30};
  EXPECT_NEAR(After(1).x, 24, 1e-3);
  // Takes the game away again, so that the manager doesn't keep it beyond this test.
  MeManager::Instance()->SetGame(nullptr);
}

TEST_F(Staging, TheFootballCameraFollowsTheStoredMode) {
  // Must go first, so that Eye() finds the camera of the stage that is copied next.
  stage->Destroy();
  Assets::Template("Scenes/Pitch")->Find("Stage")->Copy();
  World::RunFrame(0.1);
  SettingManager::SetCameraMode(CameraMode::OBLIQUE);
  // No match has started yet, and the camera shows its setting for that time.
  EXPECT_EQ(Eye().CurrentSetting().dist, 15);
  auto game = New<Game>();
  game->Started = true;
  auto me = MeManager::Instance();
  me->SetGame(game);
  me->MeFaction = 1;
  for (auto [mode, yaw] : {std::pair{0, 180}, {2, 135}, {7, 0}, {1, 90}, {-1, 0}}) {
    // No frame runs between storing the mode and reading the yaw, so a new mode must count at
    // once.
    SettingManager::SetCameraMode(mode);
    EXPECT_EQ(Eye().CurrentSetting().yaw, yaw) << mode;
  }
  me->SetGame(nullptr);
}

TEST_F(Staging, CamerasFitTheScreen) {
  // The view widens as the screen gets narrower than 16:9. At 960 x 720, which is 4:3, it is 40 *
  // (16/9) / (4/3) = 53.33. A longer screen keeps the 40 unless myFitLongNarrow is set: 40 *
  // (16/9) / (1560/720) = 32.82. The height runs evenly from 1.36 at 4:3 to 1.07 at 16:9; 1120 x
  // 720 lies halfway, at 1.215.
  for (auto [width, longNarrow, view, height] : {std::tuple{960, false, 53.33f, 1.36f},
                                                 {1120, false, 45.71f, 1.215f},
                                                 {1560, false, 40.f, 1.07f},
                                                 {1560, true, 32.82f, 1.07f}}) {
    Screen::Resize(width, 720);
    Node* eye = Make(fmt::format(
        R"({{"Camera": {{}}, "FitScreenSize": {{}}, "FitScreenFOV": {{"myBaseFOV": 40, "myFitLongNarrow": {}}}}})",
        longNarrow));
    EXPECT_NEAR(eye->Get<Camera>()->fieldOfView, view, 0.01f);
    EXPECT_NEAR(eye->Position().y, height, 0.001f);
  }
}

TEST_F(Staging, ThePanelAddsACaptureAndTakesItAway) {
  Eye().node->Add<ScreenCaptureControl>();
  auto& scale = *World::Find("Scale")->Get<InputField>();
  // The second text is no number, and must not keep the capture from being added.
  for (auto* typed : {"4", "four"}) scale.SetText(typed);
  Click("AddCapture");
  Step();
  SavePicture("capture");
  EXPECT_EQ(TextOf("Column/State"), "Capture: true");
  // This refers to the component itself, so it must not be used after the capture is removed
  // below.
  auto& capture = *Eye().node->Get<ScreenCapture>();
  capture.Init(/*scale=*/0, /*readback=*/true, /*encode=*/true, /*save=*/true);
  EXPECT_EQ(capture.myFrameBuffer.Width(), Screen::Width() / 4);
  // The number in the name rises from call to call. The first path is dropped, and the second one
  // ends in 1.
  capture.NextImgFilePath();
  EXPECT_TRUE(capture.NextImgFilePath().ends_with("RecordingCash/1_Frame.jpg"));
  Click("RemoveCapture");
  Step();
  EXPECT_EQ(TextOf("Column/State"), "Capture: false");
}

// The camera looks straight down from a distance of 10, so it shares the hero's x, and its height
// is that distance. This is just where myMaxDis lets the shadows begin to fade.
struct Following : ArenaTest {
  void SetUp() override {
    ArenaTest::SetUp();
    Make(R"({"use": "Bundles/Prefabs/Battle/Stage", "FadeShadowCam": {"myMaxDis": 10, "myFadeDis": 0.5}, "children": [
      {"edit": "Eye", "FollowCameraController": {"mySettingList": [{"roll": 90, "dist": 10, "fov": 40}]}}]})");
    Step();
  }
};

TEST_F(Following, TheCameraGoesWithWhomThePlayerMovesRidesOrWatches) {
  auto eye = FollowCameraController::Instance();
  auto me = MeManager::Instance();
  EXPECT_FALSE(eye->myComplete);
  auto own = AddOwnHero({3, 0, 0}), mount = AddHero({-5, 0, 0}), watched = AddHero({0, 0, 7}, 1);
  Step();
  EXPECT_NEAR(eye->node->Position().x, 3, 0.01f);
  auto ride = me->FollowEntity(own->myCharacterEntity()->PlayerID, mount->myCharacterEntity()->Id);
  Wait(0.2);
  // The camera is still on its way from 3 to -5, so this takes it anywhere near the middle, -1.
  EXPECT_NEAR(eye->node->Position().x, -1, 1.5f);
  me->UnfollowEntity(ride);
  // Without the ride the camera falls back to the player's own character.
  EXPECT_TRUE(eye->FollowObj() == own->node);
  me->SetMyObCharacter(watched);
  EXPECT_TRUE(eye->FollowObj() == watched->node);
}

TEST_F(Following, ShadowsFadeAsTheCameraRises) {
  auto own = AddOwnHero();
  auto sun = LightWeightRoot::Instance()->myMainLight;
  auto rise = [&](float scale) {
    own->myCameraDistScale = scale;
    Wait(0.6);
  };
  // The scale multiplies the distance of 10. At 10.25 half of the fade of 0.5 is done, at 10.6 it
  // is over and the shadows are off, and at 10.2 they are back.
  rise(1.025f);
  EXPECT_NEAR(sun->shadowStrength, 0.5f, 0.01f);
  rise(1.06f);
  EXPECT_FALSE(sun->shadows);
  rise(1.02f);
  EXPECT_TRUE(sun->shadows);
  // The camera still stands where shadows are shown, so it is the level that switches them off.
  QualityAdjust::Instance()->SetShadowLevel(ShadowLevelEnum::Low);
  Step();
  EXPECT_FALSE(sun->shadows);
}

TEST_F(Staging, AQuadIsDrawnOverItsCamerasTexture) {
  ASSERT_TRUE(Screen::OpenInMemory(64, 64));
  Screen::paused = false;
  auto camera =
      Make(R"({"Camera": {}, "DrawQua": {"myMat": {"shader": "Unlit", "_Color": "#FF0000"}}})")->Get<Camera>();
  // Set before the step, so that the frame goes into this small texture. Red in two opposite
  // corners shows that the quad covers all of it.
  camera->target = Texture::Target(8, 8);
  Step();
  Bitmap drawn = camera->target->Read();
  EXPECT_TRUE(drawn.At(0, 0) == Pixel(255, 0, 0) && drawn.At(7, 7) == Pixel(255, 0, 0));
}

// ---- light

TEST_F(Staging, LightsAndCirclesFollowTheirSwitches) {
  auto lights = GlobalLightManager::Instance();
  // The calls are counted: after two of them the first ShutdownEnd leaves the light off, and the
  // second brings it back.
  lights->Shutdown();
  lights->Shutdown();
  lights->ShutdownEnd();
  EXPECT_FALSE(Light::Main());
  lights->ShutdownEnd();
  EXPECT_TRUE(Light::Main());
  EXPECT_EQ(GlobalShaderSetting::LightFactor({1, 0, 0}), (Color{0, 0, 0, 0}));

  auto* circle = (new Node("Feet", hero))->Add<CircleNode>();
  // Hidden before there is a shadow, so the one made by the switch below must start out hidden,
  // too. Switching it off removes the child altogether.
  circle->SetVisible(false);
  Step();
  CircleShadowSystem::SetEnableShadow(true);
  EXPECT_FALSE(circle->node->Children().at(0)->IsActive());
  CircleShadowSystem::SetEnableShadow(false);
  EXPECT_TRUE(circle->node->Children().empty());
}

TEST_F(Staging, AThingHasALightOfItsOwnAndAProxyCastsItsShadow) {
  Node& thing = *Make(R"({"MeshRenderer": {"mesh": "Box"}, "ShadowCastSource": {"myProxyCaster": "Proxy"},
    "LightingCollection": {"mySkyBox": "robot/eyes", "myAdaptedLum": 0.25,
      "mySHs": ["#000000", "#000000", "#000000", "#000000", "#000000", "#000000", "#FF0000"]},
    "UIGlobalShaderSetting": {}, "SceneShadowSetting": {}, "SmartCamera": {},
    "children": [{"name": "Proxy", "active": false, "MeshRenderer": {"mesh": "Box"}}]})");
  // C++ doesn't fix which of the two frames runs first, so the direction of the difference is
  // open; just its length and the unchanged height are checked.
  Vector3 drift = After(0.1) - After(0.1);
  EXPECT_TRUE(std::abs(drift.Length() - 0.04f) < 1e-4f && drift.y == 0);
  auto& own = *thing.Get<MeshRenderer>();
  EXPECT_EQ(own.shaderValues.Find("_AdaptedLum")->vector.r, 0.25f);
  // This is the red of the seventh and last of mySHs.
  EXPECT_EQ(own.shaderValues.Find("_SHC")->vector.r, 1);
  EXPECT_EQ(Shader::Globals().Find("__SpecCube0_HDR_x")->vector.r, 2);
  // The thing stops casting a shadow itself, and its proxy, inactive in the template, is switched
  // on to do it.
  EXPECT_TRUE(!own.castShadows && thing.Child("Proxy")->IsActive() &&
              thing.Child("Proxy")->Get<Renderer>()->castShadows);
}

TEST(Harmonics, PackedTheyGiveWhatTheirCoefficientsSay) {
  // Red has nine different coefficients, so that a mix-up of two would show. Green has none, and
  // blue just the constant one, which must come out as 1 in this direction as well.
  auto packed = LightWeightUtility::Pack({{1, 2, 3, 4, 5, 6, 7, 8, 9}, {}, {1}});
  // A direction of length 1: 0.2304 + 0.36 + 0.4096.
  float x = 0.48f, y = 0.6f, z = 0.64f;
  Vector3 light = LightWeightUtility::ShadeSH9({x, y, z, 1}, packed);
  EXPECT_NEAR(light.x,
              1 + 2 * y + 3 * z + 4 * x + 5 * x * y + 6 * y * z + 7 * (3 * z * z - 1) + 8 * z * x + 9 * (x * x - y * y),
              1e-4);
  EXPECT_EQ(light.z, 1);
}

// ---- shader effects

TEST_F(Staging, TheNewestEffectIsSeenAndTheOwnMaterialsComeBack) {
  Renderer* body = hero->Get<Renderer>().get();
  auto own = body->materials;
  auto tint = StateColorObject::Create(body, Color::Hex(0xFF0000));
  EXPECT_TRUE(body->materials[1] == own[1]);  // no material of a model
  auto gray = GrayObject::Create(body);
  // The tint is hidden beneath the gray at this time. Its new color must be kept and appear when
  // the gray goes.
  tint->SetParams(Color::Hex(0x0000FF));
  // Gray, the newest, is what is seen. Unlike the tint, it also replaces the second material.
  EXPECT_FALSE(body->materials[0]->HasProperty("_StateColor") || body->materials[1] == own[1]);
  ShaderEffect::Destroy(gray);
  // A second call for the same effect must do nothing, above all not end the tint below it.
  ShaderEffect::Destroy(gray);
  EXPECT_EQ(body->materials[0]->GetColor("_StateColor"), Color::Hex(0x0000FF));
  EXPECT_TRUE(body->materials[1] == own[1]);

  auto shown = body->materials[0];
  auto second = StateColorObject::Create(body, Color::Hex(0x00FF00));
  // The new tint writes into the material that is already shown, so the one taken before changes
  // with it.
  EXPECT_EQ(shown->GetColor("_StateColor"), Color::Hex(0x00FF00));
  // Someone else puts a material into the slot. It isn't the effect's own, so the effect must not
  // write into it.
  auto shared = body->materials[0] = Material::Plain("Toon");
  second->SetParams({});
  EXPECT_FALSE(shared->HasProperty("_StateColor"));
  ShaderEffect::Destroy(tint);
  ShaderEffect::Destroy(second);
  EXPECT_TRUE(body->materials == own);

  // A destroyed effect can be started again. The second call meets a running one and just logs an
  // error.
  tint->Recreate();
  ExpectError("已经起效");
  tint->Recreate();
  EXPECT_EQ(logged.Errors().size(), 1u);
  // The model goes while the effect is running. Destroying the effect afterwards must still work.
  hero->Destroy();
  Step();
  ShaderEffect::Destroy(tint);
  EXPECT_FALSE(tint->IsValid());
}

TEST_F(Staging, AnOutlineThatComesWhileAnEffectRunsStaysAfterIt) {
  Renderer* body = hero->Get<Renderer>().get();
  auto tint = StateColorObject::Create(body, Color::Hex(0xFF0000));
  auto outlined = body->materials[0]->Copy();
  // The outline goes into the list of materials that the helper keeps for the time after the
  // effects, not onto the renderer, which shows the tint.
  ShaderEffectHelper::Instance()->FindOwnMaterials(*body)->front() = outlined;
  ShaderEffect::Destroy(tint);
  EXPECT_TRUE(body->materials[0] == outlined);
}

TEST_F(Staging, ASecondDissolveEndsTheFirst) {
  Renderer* body = hero->Get<Renderer>().get();
  auto first = DissolveObject::Create(body, 0.2f, 0, {}, 0), second = DissolveObject::Create(body, 0.7f, 0, {}, 4);
  // The first ended when the second began, so this must leave the second's 0.7 alone.
  ShaderEffect::Destroy(first);
  EXPECT_TRUE(first->myDestroyed);
  EXPECT_EQ(body->materials[1]->GetFloat("_Amount"), 0.7f);
  ShaderEffect::Destroy(second);
  EXPECT_FALSE(body->materials[0]->HasProperty("_Amount"));
}

TEST_F(Staging, GroupsThatAreSeenFlashInTurn) {
  auto other = [&](float x) {
    Node* copy = hero->Copy();
    copy->SetPosition({x, 0, 0});
    return copy->Get<Renderer>();
  };
  Renderer *first = other(1).get(), *away = other(500).get(), *second = other(2).get();
  Renderer* sparks = Make(R"({"ParticleSystem": {}})")->Get<Renderer>().get();
  auto flashes = FlashObjectManager::Instance();
  auto shines = [](Renderer* one) { return one->materials[0]->HasProperty("_Flash"); };
  // Particles may be in a group, but they get no Animator and so don't flash.
  int32_t handle = flashes->CreateNode({first, sparks});
  flashes->CreateNode({away});
  flashes->CreateNode({second});
  // The looks are 3 seconds apart, at 1.5, 4.5 and 7.5, and find the first group, the second and
  // the first again. The one at x = 500 is out of sight and gets no turn, though it was added
  // between them.
  Wait(1.5);
  EXPECT_TRUE(shines(first) && !shines(second) && !sparks->node->Get<Animator>());
  EXPECT_GT(first->shaderValues.Find("_Flash")->vector.r, 0);
  Wait(3);
  EXPECT_TRUE(!shines(first) && !shines(away) && shines(second));
  Wait(3);
  EXPECT_TRUE(shines(first));
  // Ends the flash at once, in the middle of the group's turn; the other group must still get its
  // own.
  flashes->DestroyNode(handle);
  EXPECT_FALSE(shines(first));
  Wait(3);
  EXPECT_TRUE(shines(second));
}

// ---- the visual field

struct Seeing : Staging {
  VisualFieldManager* field = nullptr;
  void SetUp() override {
    Staging::SetUp();
    field = Make(R"({"VisualFieldManager": {"mySceneGroundHeight": 0}})")->Get<VisualFieldManager>().get();
  }
  // Looks straight down from this height. With a standard distance of 10 and the camera's own
  // angle as standard, a height of 10 is the normal scale, and 20 sees twice as far.
  void Look(float x, float height) {
    field->myCameraStandardDist = 10;
    field->myCameraStandardFov = Eye().Camera()->fieldOfView;
    Eye().node->SetPosition({x, height, 0});
    Eye().node->SetRotation(Quaternion::Euler(90, 0, 0));
    World::RunFrame(0.1);
  }
};

TEST_F(Seeing, CellsComeAndGoWithTheCamera) {
  // Halves are rounded away from zero: -0.5 to -1, 0.5 to 1. The key holds x in its upper 16 bits
  // and z in the lower ones; -1 is written as 16384 + 1, so a bit of its own marks it as negative.
  EXPECT_EQ(field->Vector2Grid({-0.5f, 0, 2.49f}), 16385 << 16 | 2);
  EXPECT_EQ(field->Vector2GridPos({-0.5f, 0, 0.5f}), (Vector3{-1, 0, 1}));
  std::string told;
  auto teller = [&](const char* what) {
    return [&told, what](const Set<int32_t>& ids) {
      for (int32_t id : ids) told += fmt::format("{}{} ", what, id);
    };
  };
  int32_t wide = field->RegisterVisualSystem(teller("+"), teller("-"));
  int32_t plain = field->RegisterVisualSystem(teller("in"), teller("out"), {VisualFieldOption::IgnoreVisualScale});
  for (int32_t x : {-5, 6, 9}) {
    field->AddVisualObj(wide, {float(x), 0, 4}, std::abs(x));
    field->AddVisualObj(plain, {float(x), 0, 4}, std::abs(x));
  }
  World::RunFrame(0.1);
  EXPECT_EQ(told, "");
  // Normally 5 to each side is seen and 6 isn't: from x = 1, -5 is out and 6 is in. Twice the
  // height brings -5 and 9 into the wide field, while the plain one ignores it. Half the height
  // sees no less than the normal one, so 6 stays.
  for (auto [x, height, wanted] :
       {std::tuple{0.f, 10.f, "+5 in5 "}, {1, 10, "-5 +6 out5 in6 "}, {1, 20, "+5 +9 "}, {1, 5, "-5 -9 "}}) {
    Look(x, height);
    EXPECT_EQ(std::exchange(told, ""), wanted);
  }
  // The result tells whether the place is seen right now: from x = 1, 0 is near enough and 7
  // isn't.
  EXPECT_TRUE(field->AddVisualObj(wide, {}, 1) && !field->AddVisualObj(wide, {7, 0, 0}, 2));
}

TEST_F(Seeing, WhoIsCalledMayEmptyTheCell) {
  // The callback needs the index, which exists only after the registration has returned, hence the
  // capture by reference.
  int32_t index = 0, gone = 0;
  index = field->RegisterVisualSystem(
      [&](const Set<int32_t>& ids) {
        for (int32_t id : ids) {
          // Changes the cell while its ids are being told. The loop must still get through all
          // three.
          field->RemoveVisualObj(index, {}, id);
          ++gone;
        }
      },
      {});
  for (int32_t id : {1, 2, 3}) field->AddVisualObj(index, {}, id);
  Look(0, 10);
  EXPECT_EQ(gone, 3);
}

TEST_F(Seeing, PlacedThingsShareTheObjectsOfTheirPool) {
  // Both items use one prefab and lie too far apart to be seen together. Each look must find a
  // single renderer, with the place and the lightmap of its own item, and the number of children
  // mustn't grow from one to the other.
  Node* scene = Make(R"({"PreCullSceneLm": {"myItemDatas": {"Prefabs": ["@Bundles/Models/Kit/Rock"], "Items": [
    {"prefab": "@Bundles/Models/Kit/Rock", "pos": [1, 0, 0], "lmIdx": 3},
    {"prefab": "@Bundles/Models/Kit/Rock", "pos": [30, 0, 0], "lmIdx": 4}]}}})");
  for (auto [x, index] : {std::pair{1.f, 3}, {30.f, 4}}) {
    Look(x, 10);
    auto shown = scene->GetAll<Renderer>();
    ASSERT_EQ(shown.size(), 1u);
    EXPECT_TRUE(shown[0]->node->Position().x == x && shown[0]->lightmapIndex == index);
    EXPECT_EQ(scene->Children().size(), 5u);
  }
}

// ---- content

TEST_F(Staging, TheGardenHasItsBakedMesh) {
  auto mesh = NavMesh::Load("Garden");
  // The middle isn't walkable, so a path from one side to the other has to bend and needs more
  // than its two ends.
  EXPECT_TRUE(mesh->Contains({18, 0, 0}) && !mesh->Contains({0, 0, 0}));
  EXPECT_GT(mesh->Path({-18, 0, 0}, {18, 0, 0}).size(), 2u);
  EXPECT_FALSE(NavMesh::Load("Login"));
}

TEST_F(Staging, AssetsByPathAreSharedAndMissingOnesAreLogged) {
  ExpectError("no/such");
  Node* node = Make(R"({"MeshRenderer": {"mesh": "no/such/mesh", "materials": ["Bundles/Materials/Dissolve"]},
    "AudioSource": {"clip": "no/such/sound"}, "Animator": {"table": "no/such/table"},
    "children": [{"edit": "no/such/node"}]})");
  // One each for the mesh, the sound, the table and the child; the node is made in spite of them.
  EXPECT_EQ(logged.Errors().size(), 4u);
  // The same path gives the same object that the effects use, not a second copy.
  EXPECT_TRUE(node->Get<Renderer>()->materials[0] == ShaderEffectHelper::Instance()->Materials[0]);
  EXPECT_EQ(node->Get<Renderer>()->materials[0]->name, "Dissolve");
}

}  // namespace
