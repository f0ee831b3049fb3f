#include "presentation/camera_parts.h"

#include <filesystem>
#include <numbers>

#include "core/random_utils.h"
#include "core/to_number.h"
#include "engine/draw/scene_drawer.h"
#include "engine/draw/screen.h"
#include "engine/files.h"
#include "engine/register_component.h"

REGISTER_COMPONENT(FitScreenFOV)
REGISTER_COMPONENT(FitScreenSize)
REGISTER_COMPONENT(SmartCamera)
REGISTER_COMPONENT(DrawQua)
REGISTER_COMPONENT(ScreenCapture)
REGISTER_COMPONENT(ScreenCaptureControl)

void FitScreenFOV::Created() {
  myCamera = node->Get<Camera>();
  ApplyFitScreenFOV();
  After(0.5, [this] { ApplyFitScreenFOV(); });  // The window may still change its size just after the start.
}

void FitScreenFOV::Enabled() { ApplyFitScreenFOV(); }

void FitScreenFOV::ApplyFitScreenFOV() {
  if (myPreWidth == Screen::Width() && myPreHeight == Screen::Height()) return;
  myPreWidth = Screen::Width();
  myPreHeight = Screen::Height();
  float factor = myBaseRatio / Screen::Aspect();  // above 1 on a narrower screen, below 1 on a wider one
  if (!myFitLongNarrow) factor = std::max(factor, 1.f);
  if (myCamera->orthographic)
    myCamera->orthographicSize = factor * myBaseFOV;
  else
    myCamera->fieldOfView = factor * myBaseFOV;
}

void FitScreenSize::Created() { ApplyFitScreenSize(); }

void FitScreenSize::ApplyFitScreenSize() {
  float part = (Screen::Aspect() - myMinRatio) / (myMaxRatio - myMinRatio);
  node->SetPosition(Vector3::Lerp(myMinRatioCameraPos, myMaxRatioCameraPos, part));
}

void SmartCamera::Enabled() {
  float angle = RandomUtils::Range(0.f, 2 * std::numbers::pi_v<float>);
  dir = {std::cos(angle), 0, std::sin(angle)};
}

void SmartCamera::EachFrame() {
  if (auto camera = Camera::Main())
    camera->node->SetPosition(camera->node->Position() + dir * 0.04f);  // world units a frame
}

// The camera raises OnDrawn when its own picture is ready, so the material is drawn over that.
void DrawQua::Created() { node->Get<Camera>()->OnDrawn.Add(this, &DrawQua::Draw); }

void DrawQua::Draw() {
  auto& texture = node->Get<Camera>()->target;
  if (!IsActive() || !texture) return;
  static SceneDrawer stage;
  CameraView flat;
  flat.target = texture;
  flat.clear = ClearFlags::Depth;
  flat.ownProjection = Matrix4::Orthographic({-0.5f, -0.5f, 1, 1}, -1, 1);  // The quad fills the whole picture.
  stage.Begin(flat);
  stage.Draw(Mesh::Quad(), {}, {&myMat, 1});
  stage.End();
}

// ---- capture

void ScreenCapture::Created() { node->Get<Camera>()->OnDrawn.Add(this, &ScreenCapture::OnRenderImage); }

// With a `scale` of 2 the pictures have half the width and height of the screen. `readback` and `save` have no effect:
// each picture is read back, and none is saved.
void ScreenCapture::Init(int32_t scale, bool readback, bool encode, bool save) {
  if (scale < 1) return;
  myReadback = readback;
  myEncode = encode;
  mySave = save;
  myWidth = std::max(1, Screen::Width() / scale);
  myHeight = std::max(1, Screen::Height() / scale);
  myFrameBuffer = Bitmap(myWidth, myHeight);
  cashDir = Files::DataFolder() + "/cache/RecordingCash";
  std::filesystem::create_directories(cashDir);
  framesCount = 0;
}

std::string ScreenCapture::NextImgFilePath() { return cashDir + "/" + fmt::format(FILE_FORMAT, framesCount++); }

void ScreenCapture::OnRenderImage() {
  if (!IsActive() || myWidth == 0) return;
  frameTimer += FrameTime::delta;
  if (frameTimer <= myFrameInterval) return;
  frameTimer -= myFrameInterval;
  auto& target = node->Get<Camera>()->target;
  myFrameBuffer = (target ? target->Read() : Screen::TakeScreenshot()).Scaled(myWidth, myHeight);
  if (myEncode) myFrameBuffer.Jpeg(20);  // only to measure what that costs
}

// Builds the panel by which developers measure what it costs to read back and encode the picture. Its switches
// "FileIO", "Readback" and "Copy" and its field "DummyWork" have no effect.
void ScreenCaptureControl::Created() {
  Node& panel = *(myPanel = Assets::Template("Bundles/Prefabs/Stage/ScreenCapturePanel")->Copy());
  for (auto [name, number] : {std::pair{"Scale", &myScale}, {"DummyWork", &myDummyWork}}) {
    auto& field = *panel.Find(name)->Get<InputField>();
    field.SetText(std::to_string(*number));
    field.OnValueChanged.Add(this, [number](const Text& text) { *number = ToNumber<int32_t>(text).value_or(*number); });
  }
  for (auto [name, flag] :
       {std::pair{"Encode", &myEncode}, {"FileIO", &myFileIO}, {"Readback", &myReadback}, {"Copy", &myCopyEnabled}}) {
    auto& toggle = *panel.Find(name)->Get<Toggle>();
    toggle.SetOn(*flag);
    toggle.OnValueChanged.Add(this, [flag](bool on) { *flag = on; });
  }
  panel.Find("AddCapture")->Get<Button>()->OnClick.Add(this, [this] {
    node->GetOrAdd<ScreenCapture>()->Init(myScale, myReadback, myEncode, myFileIO);
  });
  panel.Find("RemoveCapture")->Get<Button>()->OnClick.Add(this, [this] {
    if (auto capture = node->Get<ScreenCapture>()) capture->Destroy();
  });
  myState = panel.Find("State")->Get<Label>();
}

void ScreenCaptureControl::Destroyed() {
  if (myPanel) myPanel->Destroy();
}

void ScreenCaptureControl::EachFrame() {
  myState->text = node->Get<ScreenCapture>() ? "Capture: true" : "Capture: false";
}
