#include "battle/match/follow_camera.h"

#include "battle/control/me_manager.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/my_character.h"
#include "battle_ui/mini_map/mini_map.h"
#include "core/math_utils.h"
#include "device/setting_manager.h"
#include "engine/register_component.h"
#include "model/character_entity.h"
#include "model/game_modes.h"
#include "ui/layout/free_size.h"
#include "ui/layout/screen_fit.h"

REGISTER_COMPONENT(FollowCameraController)
REGISTER_COMPONENT(MapCameraController)
REGISTER_COMPONENT(FollowCameraControllerFootball)
REGISTER_COMPONENT(MyAudioListener)

CameraSetting CameraSetting::Lerp(const CameraSetting& start, const CameraSetting& end, float t) {
  CameraSetting mixed{.offset = Vector3::Lerp(start.offset, end.offset, t)};
  using S = CameraSetting;
  for (auto member : {&S::roll, &S::dist, &S::fov, &S::yaw, &S::distScale, &S::maxDist})
    mixed.*member = std::lerp(start.*member, end.*member, std::clamp(t, 0.f, 1.f));
  return mixed;
}

void FollowCameraController::Created() {
  SetInstance();
  myCamera = node->Get<::Camera>();
  myIsPad = IpadSpecialUI::IsTablet();
}

void FollowCameraController::Started() {
  auto me = MeManager::Instance();
  if (!me) return;
  me->OnCharacterUpdated.Add(this, [this](auto&, auto&) { UpdateFollow(); });
  for (auto* changed : {&me->OnMoveCharacterUpdated, &me->OnObCharacterUpdated, &me->OnFollowEntityUpdated})
    changed->Add(this, &FollowCameraController::UpdateFollow);
  UpdateFollow();
}

// ---- whom it follows, and how

void FollowCameraController::UpdateFollow() {
  auto me = MeManager::Instance();
  if (!me || (myKeepsFollow && myFollow)) return;
  // MyObCharacter is the one whom the player watches.
  auto character = me->MyObCharacter() ? me->MyObCharacter() : me->MyMoveCharacter();
  if (!character) return;
  Weak<Node> old = std::exchange(myFollow, character->node);
  auto entity = character->myCharacterEntity();
  // Another object may be followed in his place, such as his mount.
  if (int32_t other = entity ? me->GetFollowEntity(entity->PlayerID) : 0; other >= 1)
    if (auto object = GameObjectManager::Find<MyGameObject>(other)) myFollow = object->node;
  if (!(myFollow == old)) myPreFollowPos = (old ? old : myFollow)->Position();  // It glides over from there.
  UpdateSetting();
  myComplete = true;  // From now on there is a setting that listeners can read.
  OnSettingUpdate();
}

const CameraSetting& FollowCameraController::SettingAt(int32_t index) const {
  return mySettingList[static_cast<size_t>(index) < mySettingList.size() ? static_cast<size_t>(index) : 0];
}

void FollowCameraController::UpdateSetting() {
  mySetting = SettingAt(MeManager::Instance() ? MeManager::Faction() : 0);
}

CameraSetting FollowCameraController::GetCurrentSetting() const {
  return myTempSetting && myTempSetting->dist > 0 ? *myTempSetting : mySetting;
}

void FollowCameraController::Observe(const Weak<Node>& object, std::optional<CameraSetting> setting) {
  myObserve = object;
  if (setting)
    mySetting = *setting;
  else
    UpdateSetting();
  OnObserve(myObserve);
}

void FollowCameraController::StopObserve() { Observe(nullptr); }

// ---- its place

Vector3 FollowCameraController::GetFollowPos() { return FollowObj()->Position(); }

float FollowCameraController::CalCameraDist() {
  auto setting = GetCurrentSetting();
  float distance = setting.dist;
  // The template of the player's hero can ask for another distance. Besides, the setting can say that a followed object
  // is seen from farther away when it has grown.
  if (auto own = MeManager::MainCharacter()) distance *= own->myCameraDistScale;
  if (setting.distScale != 0) distance *= 1 + setting.distScale * (FollowObj()->Scale().x - 1);
  return myIsPad ? distance * myPadViewScale : distance;
}

static float Glided(double start, float seconds) {
  return seconds > 0 ? MathUtils::SmoothPercent(static_cast<float>(FrameTime::now - start) / seconds, /*smooth=*/1) : 1;
}

// The point to follow. When it leaps, as at a return, the camera glides there within mySmoothMoveTime seconds.
Vector3 FollowCameraController::GlideTarget(Vector3 target) {
  constexpr float kLeapSpeed = 20;  // world units a second
  if (myMoveStart && FrameTime::now - myMoveStartTime >= mySmoothMoveTime) {
    myMoveStart = false;
  } else if (!myMoveStart && myAllowSmoothMove &&
             Vector3::Distance(target, myPreFollowPos) > kLeapSpeed * FrameTime::delta) {
    myMoveStart = true;
    myMoveStartTime = FrameTime::now - FrameTime::delta;  // This frame is already a part of the way.
    myMoveStartPos = myPreFollowPos;
  }
  if (myMoveStart) target = Vector3::Lerp(myMoveStartPos, target, Glided(myMoveStartTime, mySmoothMoveTime));
  myPreFollowPos = target;
  return target;
}

// The camera's distance from what it follows. When another one is wanted, it glides there within myDistMoveTime
// seconds.
float FollowCameraController::GlideDistance(float wanted) {
  constexpr float kSame = 0.1f;  // Distances that differ by no more count as the same.
  bool isOnItsWay = myDistStart && std::abs(myTargetDist - wanted) <= kSame;
  if (!isOnItsWay) {
    bool hasDistance = myCurDist != 0;  // There is nothing to glide from before the first frame.
    myDistStart = myAllowSmoothMove && hasDistance && std::abs(wanted - myCurDist) > kSame;
    if (!myDistStart) {
      myCurDist = wanted;
      return wanted;
    }
    myPreDist = myCurDist;
    myTargetDist = wanted;
    myDistStartTime = FrameTime::now - FrameTime::delta;  // This frame is already a part of the way.
  }
  float part = Glided(myDistStartTime, myDistMoveTime);
  myDistStart = part < 1;
  myCurDist = myPreDist + (myTargetDist - myPreDist) * part;
  return myCurDist;
}

void FollowCameraController::CalcCameraPos(Vector3& position, Quaternion& rotation) {
  auto setting = GetCurrentSetting();
  rotation = Quaternion::Euler(setting.roll, setting.yaw, 0);
  Vector3 target = GlideTarget(GetFollowPos() + setting.offset);
  position = target + rotation * (Vector3{0, 0, -GlideDistance(CalCameraDist())} + myOffset);
  if (setting.minPosX != 0) position.x = std::max(setting.minPosX, position.x);
  if (setting.maxPosX != 0) position.x = std::min(setting.maxPosX, position.x);
}

void FollowCameraController::ApplyCameraPose() {
  Vector3 position;
  Quaternion rotation;
  CalcCameraPos(position, rotation);
  node->SetRotation(rotation);
  node->SetPosition(position);
  myCamera->fieldOfView = GetCurrentSetting().fov;
}

void FollowCameraController::SetCamera() {
  myAllowSmoothMove = myMoveStart = myDistStart = false;
  myTempSetting.reset();
  myCamera = node->Get<::Camera>();
  if (FollowObj()) ApplyCameraPose();
}

void FollowCameraController::LateFrame() {
  if (!FollowObj() || Pause) return;
  ApplyCameraPose();
  OnAfterUpdate();
}

// ---- on a map

// Finds out where the camera looks ahead to: where the followed character runs.
void MapCameraController::LateFrame() {
  constexpr float kLeanSpeed = 2;  // In a hundredth of a second it goes 2 % of the way that is left.
  constexpr float kRunning = 1;    // world units per second from which on the camera looks ahead
  constexpr float kLeap = 20;      // A character that is faster than this doesn't run: it has been put elsewhere.
  if (FollowObj() && !Pause && FrameTime::delta > 0) {
    Vector3 position = FollowObj()->Position();
    Vector3 moved = position - myPreviousPos;
    myPreviousPos = position;
    moved.y = 0;
    float speed = moved.Length() / FrameTime::delta;
    Vector3 wanted = speed > kRunning && speed < kLeap ? moved.Normalized() * myLead : Vector3();
    myLean = Vector3::Lerp(myLean, wanted, std::min(kLeanSpeed * FrameTime::delta, 1.f));
  }
  FollowCameraController::LateFrame();
}

// How far a place must be shifted towards the middle of the map, as the picture would otherwise show what lies beyond
// the map's edge.
static float Inwards(float place, float min, float max, float halfView, float maxShift) {
  float inside = max - min < 2 * halfView ? (min + max) / 2 : std::clamp(place, min + halfView, max - halfView);
  return std::clamp(inside - place, -maxShift, maxShift);
}

Vector3 MapCameraController::GetFollowPos() {
  Vector3 position = FollowCameraController::GetFollowPos() + myLean;
  auto& game = MeManager::MainGame();
  // The size of the view is that of a camera that isn't turned.
  if (!game || GetCurrentSetting().yaw != 0) return position;
  auto &low = game->Info()->SceneMin, &high = game->Info()->SceneMax;
  if (low == high) return position;  // The match doesn't tell how large its map is.

  // In a close-up the followed character stands in the middle of the picture, also at the map's edge. The farther away
  // the camera is, the more it holds back there.
  constexpr float kCloseUp = 0.7f;  // part of the usual distance
  float distance = GetCurrentSetting().dist / mySetting.dist;
  float share = std::clamp((distance - kCloseUp) / (1 - kCloseUp), 0.f, 1.f);
  float inwards = Inwards(position.x, low.x, high.x, myHalfViewSize.x, myMaxShift.x);
  position.x += share * std::max(inwards, -myMaxShiftToButtons);

  // The offset of a side that plays down the screen is below 0, so that it sees what lies before it. Like all else it
  // holds back where the map ends. At the upper edge it does so, too: the news of the start would cover the heroes
  // there.
  float offset = GetCurrentSetting().offset.z;
  float roomAbove = high.z - position.z;
  float maxDown = std::max(myMaxShift.y, std::min(-offset, roomAbove / 2));
  float shift = offset + Inwards(position.z + offset, low.z, high.z, myHalfViewSize.y, high.z - low.z);
  // Towards the lower edge it shifts less: the stick and the buttons would cover the character.
  position.z += share * std::clamp(shift, -maxDown, myMaxRise) - offset;  // CalcCameraPos adds the offset.
  return position;
}

// ---- football

void FollowCameraControllerFootball::Started() {
  FollowCameraController::Started();
  SettingManager::OnSettingChanged.Add(this, &FollowCameraControllerFootball::SettingChangedHandler);
  if (auto game = MeManager::MainGame()) game->OnGameStart.Add(this, &FollowCameraControllerFootball::GameStartHandler);
}

void FollowCameraControllerFootball::GameStartHandler() {
  UpdateSetting();
  OnSettingUpdate();
}

Vector3 FollowCameraControllerFootball::GetFollowPos() {
  Vector3 position = FollowCameraController::GetFollowPos();
  auto game = MeManager::MainGame().As<GameTeamBall>();
  // The camera leans towards the ball only in play, and not while an effect gives it a view of its own (myTempSetting).
  if (!game || !game->Started || myTempSetting) return position;
  if (!myBall) {
    for (auto& [id, entity] : game->EntityDict())
      if (entity->_ClassID == game->InfoTeamBall()->BallClassID)
        if (auto ball = entity->ObjectAs<MyGameObject>()) myBall = ball->node;
  }
  if (!myBall || !myBall->IsActive()) return position;
  // Half of the way to the ball, but no farther than myMaxLean.
  Vector3 towardsBall = (myBall->Position() - position) * 0.5f;
  towardsBall.y = 0;
  return position + towardsBall * std::min(1.f, myMaxLean / std::max(towardsBall.Length(), 0.01f));
}

void FollowCameraControllerFootball::SettingChangedHandler(const Text& key) {
  if (key != SettingManager::CAMERA_MODE && key != SettingManager::CAMERA_DIST) return;
  UpdateSetting();
  OnSettingUpdate();
}

// mySettingList has one setting for each of the two factions in the first mode, then those of the next mode. The player
// also sets how far away the camera is.
CameraSetting FollowCameraControllerFootball::SettingInPlay() const {
  int32_t faction = MeManager::Faction();
  int32_t mode = SettingManager::CameraMode();
  // A spectator who watches nobody has no faction.
  if (faction < 0 || faction >= mySettingList.Count()) return SettingAt(0);
  CameraSetting setting = SettingAt(mode >= 0 && mode <= CameraMode::OBLIQUE ? faction + 2 * mode : 0);
  setting.dist *= SettingManager::CameraDist() / SettingManager::GetDefaultValue<float>(SettingManager::CAMERA_DIST);
  return setting;
}

void FollowCameraControllerFootball::UpdateSetting() {
  auto game = MeManager::MainGame();
  if (!game || !game->Started) {
    mySetting = myPrepareCamera;
    return;
  }
  mySetting = SettingInPlay();
  // There is no mini-map in the vertical mode. A spectator without a faction always sees the field by the first
  // setting, and keeps his map.
  if (auto map = MiniMapUI::Instance(); map && MeManager::Faction() >= 0) {
    map->node->SetActive(SettingManager::CameraMode() != CameraMode::VERTICAL);
    if (auto layout = map->node->GetAbove<FreeSizeBase>()) layout->ResizeTree();
  }
}

// ---- the ear

void MyAudioListener::Created() { SetInstance(); }

void MyAudioListener::LateFrame() {
  auto camera = FollowCameraController::Instance();
  if (!camera) return;
  auto followed = camera->FollowObj();
  node->SetPosition(followed ? followed->Position() + followed->Rotation() * Offset : camera->node->Position());
  node->SetRotation(camera->node->Rotation());
}
