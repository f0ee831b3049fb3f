#pragma once
// The components of the templates by which skills mark their aim on the ground, and the unit that shows one aim by
// several such marks.

#include "battle/skills/indicate_info.h"
#include "battle/triggers/time_triggers.h"
#include "engine/curve.h"
#include "engine/node.h"
#include "model/prop_dict.h"

class Animator;
class CancelSkillRegion;
class MyCharacter;
class Renderer;
class UGUITweenScale;
struct SkillInfo;

enum class SkillIndicateState { Normal, CancelOrDisable, Enemy };

class SkillIndicate : public Component {
 public:
  // `cancelRegion` may be null. While the finger is in it, the mark looks cancelled, whatever SetState says.
  virtual void Init(const Weak<CancelSkillRegion>& cancelRegion, Ptr<const SkillIndicateInfo> indicateInfo);
  void SetState(SkillIndicateState state);
  void SetOffset(const Vector3& offset);
  void SetScale(const Vector3& scale);
  void SetGlobalScale(float scale);
  SkillIndicateState State() const { return myState; }
  bool CancelOrDisable() const { return myState == SkillIndicateState::CancelOrDisable; }
  COMPONENT(SkillIndicate, Component, myRoot, myIndicate)

 protected:
  Weak<Node> myRoot;  // the part of the mark that is scaled and moved

 private:
  void HandleCancel(bool cancel);
  void ShowState(SkillIndicateState state);

  List<Weak<Node>> myIndicate;  // a look for each state; the last one serves the rest
  Ptr<const SkillIndicateInfo> myIndicateInfo;
  SkillIndicateState myState = SkillIndicateState::Normal;
  bool myCanceled = false;
  float myGlobalScale = 1;
  Vector3 myScale, myOffset;
};

// A line that grows, as far as one can walk in its direction. It may fade while it isn't turned.
class RaycastIndicate : public SkillIndicate, public ITimeScaleObject {
 public:
  void SetTimeScale(float timeScale) override;
  float Length() const { return myLength * Size(); }
  void Started() override { myStartTime = FrameTime::now; }
  void EachFrame() override;
  COMPONENT(RaycastIndicate, SkillIndicate, myMaxLength, myMinLength, myDuration, myAnimation, mySampleObj,
            myStaticFadeout, myStaticFadeoutCurve, myStaticFadeoutStartTime, myShaderColorName, Optional, myRenderers)

 private:
  float Size() const { return (myRoot ? *myRoot : *node).Scale().x; }  // a weapon may grow while it charges
  void Trace();
  void Fade(bool turned);

  float myMaxLength = 0, myMinLength = 0, myDuration = 0;
  Text myAnimation;  // the state of these animators that goes from the least length to the greatest
  List<Weak<Animator>> mySampleObj;
  bool myStaticFadeout = false;
  AnimationCurve myStaticFadeoutCurve;  // alpha over the seconds of standing still
  float myStaticFadeoutStartTime = 0;
  List<Weak<Renderer>> myRenderers;
  Text myShaderColorName = "_Color";

  Quaternion myLastRot;
  float myRaycastLimitLength = 0, myLength = 0, myTimeScale = 1, myLastTime = 0, myFadeoutTime = 0, myPreAlpha = -1;
  double myStartTime = 0;
};

// Grows for as long as the weapon takes to charge.
class BowIndicate : public SkillIndicate {
 public:
  void Init(const Weak<CancelSkillRegion>& cancelRegion, Ptr<const SkillIndicateInfo> indicateInfo) override;
  COMPONENT(BowIndicate, SkillIndicate, myTween)

 private:
  Weak<UGUITweenScale> myTween;
};

// A component on a mark's root that scales the mark in its own way.
struct IIndicateScaler {
  virtual ~IIndicateScaler() = default;
  virtual void SetScale(const Vector3& scale) = 0;
};

class MultiIndicateScaler : public Component, public IIndicateScaler {
 public:
  void SetScale(const Vector3& scale) override;
  COMPONENT(MultiIndicateScaler, Component, myScaleObjs)

 private:
  List<Weak<Node>> myScaleObjs;
};

// Stretches several segments. Each begins at its own place, and all of them end at the same point.
class MultiIndicateTrackScaler : public Component, public IIndicateScaler {
 public:
  void SetScale(const Vector3& scale) override;
  COMPONENT(MultiIndicateTrackScaler, Component, myScaleObjs, myOffsets, myLength)

 private:
  List<Weak<Node>> myScaleObjs;
  List<Vector3> myOffsets;
  Vector3 myLength{0, 0, 1};
};

// All marks of one character's aim. They are made from the templates of the IndicateManager, and vanish with this
// object.
class IndicateUnit : public RefCounted {
 public:
  IndicateUnit(MyCharacter& character, const SkillInfo& skillInfo, const SkillIndicateInfo& indicateInfo,
               const Weak<CancelSkillRegion>& region);
  ~IndicateUnit() override;

  int32_t SkillId() const;
  int32_t IndicateId() const { return myInfo.ClassId; }
  Weak<SkillIndicate> myMain, myTrack, myRange, myMinRange;  // each may be null

  void UpdateIndicateState(SkillIndicateState state);
  // Position and rotation of the aim; `smooth`: the marks glide there.
  void UpdateIndicatePos(const Vector3& pos, const Quaternion& rot, bool smooth);
  void UpdateIndicatePos(bool smooth);  // by the last aim; `smooth`: a step of a frame on the way there
  void UpdateIndicateScale();           // takes the size of the character or of his weapon
  void UpdateIndicateScale(float scale);
  void RemoveAllWithoutIndicate();  // removes all marks but the main one
  bool IsRefused() const;           // the main mark looks as if the skill can't be used

 private:
  Weak<SkillIndicate> Make(const Weak<Node>& prefab, const Weak<CancelSkillRegion>& region) const;
  PropMap Props() const;
  Vector3 TrackStart() const;

  const Weak<MyCharacter> myCharacter;
  const SkillInfo& mySkill;
  const SkillIndicateInfo& myInfo;
  Vector3 myTargetPos, myPrePos;
  Quaternion myTargetRot, myPreRot;
};
