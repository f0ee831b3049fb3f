#pragma once
// The camera of a match: it stands behind whom the player moves or watches, and glides where that one leaps. The ear is
// here, too: a match is heard from where that one stands.

#include <optional>

#include "engine/camera.h"
#include "engine/world.h"

struct CameraSetting {
  float roll = 0;  // degrees by which the camera looks down
  float dist = 0, fov = 0, yaw = 0;
  Vector3 offset;                  // from the followed object to the point that it looks at
  float maxPosX = 0, minPosX = 0;  // bounds of the camera's x; 0: none
  float distScale = 0;             // how much the followed object's size stretches the distance
  float maxDist = 0;
  // The result has no bounds: as 0 stands for none, there is nothing between a bound and none.
  static CameraSetting Lerp(const CameraSetting& start, const CameraSetting& end, float t);
  DESCRIBE(CameraSetting, roll, dist, fov, yaw, offset, maxPosX, minPosX, distScale, maxDist)
};

class FollowCameraController : public SceneInstance<FollowCameraController> {
 public:
  MulAction<const Weak<Node>&> OnObserve;  // whom the player watches; null when he no longer watches anybody
  // Raised when the camera has chosen anew whom it follows, and by which setting. Observe only raises OnObserve.
  MulAction<> OnSettingUpdate;
  MulAction<> OnAfterUpdate;  // raised in each frame, once the camera has taken its place
  bool myComplete = false;    // OnSettingUpdate has been raised before

  Weak<Node> myFollow, myObserve;
  bool myKeepsFollow = false;                  // UpdateFollow changes nothing while myFollow is there
  std::optional<CameraSetting> myTempSetting;  // replaces the setting while its distance is above 0
  Vector3 myOffset;                            // shifts the camera along its own axes, for shakes
  bool myAllowSmoothMove = true;
  bool Pause = false;

  CameraSetting CurrentSetting() const { return mySetting; }         // the setting without myTempSetting
  CameraSetting GetCurrentSetting() const;                           // the setting in force
  virtual CameraSetting SettingInPlay() const { return mySetting; }  // the setting once the match runs
  Weak<Node> FollowObj() const { return myObserve ? myObserve : myFollow; }
  Weak<::Camera> Camera() const { return myCamera; }

  void UpdateFollow();
  virtual void UpdateSetting();
  virtual Vector3 GetFollowPos();
  virtual float CalCameraDist();
  void CalcCameraPos(Vector3& position, Quaternion& rotation);  // also moves the camera's glides on by a frame
  // `setting` holds until the next UpdateSetting.
  void Observe(const Weak<Node>& object, std::optional<CameraSetting> setting = {});
  void StopObserve();
  // Puts the camera to its place at once. It glides no more until somebody sets myAllowSmoothMove.
  void SetCamera();

  static constexpr LateStep kLateStep = LateStep::Camera;
  void Created() override;
  void Started() override;
  void LateFrame() override;
  List<CameraSetting> mySettingList;  // one setting for each faction
  COMPONENT(FollowCameraController, Component, mySettingList, myPadViewScale, mySmoothMoveTime, myDistMoveTime)

 protected:
  const CameraSetting& SettingAt(int32_t index) const;  // the first setting if there is none with this index
  CameraSetting mySetting;

 private:
  Vector3 GlideTarget(Vector3 target);
  float GlideDistance(float wanted);
  void ApplyCameraPose();

  float myPadViewScale = 1.2f, mySmoothMoveTime = 0.5f, myDistMoveTime = 0.5f;
  Vector3 myPreFollowPos, myMoveStartPos;
  bool myMoveStart = false, myDistStart = false, myIsPad = false;
  double myMoveStartTime = 0, myDistStartTime = 0;
  float myPreDist = 0, myCurDist = 0, myTargetDist = 0;
  Weak<::Camera> myCamera;
};

// Keeps the map in the picture: the camera looks ahead to where the followed character runs, and holds back at the
// map's edges. The character never leaves the middle by more than `myMaxShift`, so that he stays clear of the buttons.
// Only a setting with an offset may move him farther up.
class MapCameraController : public FollowCameraController {
 public:
  Vector3 GetFollowPos() override;
  void LateFrame() override;
  COMPONENT(MapCameraController, FollowCameraController, myHalfViewSize, myMaxShift, myMaxShiftToButtons, myMaxRise,
            myLead)

 private:
  Vector2 myHalfViewSize{11, 7};  // half of the ground that the camera shows, in world units along x and z
  Vector2 myMaxShift{4, 1.5f};    // Further up, the news of the match would cover the name of the character.
  // The same towards the right edge, where the skill buttons would cover a fight.
  float myMaxShiftToButtons = 2;
  float myMaxRise = 1;  // the same towards the lower edge, where stick and buttons would cover the followed character
  float myLead = 1.5f;  // world units by which the camera looks ahead
  Vector3 myLean, myPreviousPos;
};

// The camera of football. mySettingList has a setting for each of the two factions in the first camera mode, then for
// each in the next one. The player chooses the mode in the settings.
class FollowCameraControllerFootball : public FollowCameraController {
 public:
  void UpdateSetting() override;
  CameraSetting SettingInPlay() const override;
  // Lies between the followed character and the ball, so that no button covers the ball.
  Vector3 GetFollowPos() override;
  void Started() override;
  COMPONENT(FollowCameraControllerFootball, FollowCameraController, myPrepareCamera, myMaxLean)

 private:
  Weak<Node> myBall;
  float myMaxLean = 4;  // world units. With more, the skill buttons would cover a player whose ball is far to the left.
  void GameStartHandler();
  void SettingChangedHandler(const Text& key);
  CameraSetting myPrepareCamera;  // until the match starts
};

// Stays with whom the camera follows, and turns with the camera.
class MyAudioListener : public SceneInstance<MyAudioListener> {
 public:
  Vector3 Offset;
  void Created() override;
  void LateFrame() override;
  COMPONENT(MyAudioListener, Component, Offset)
};
