#pragma once
// A guide is a template "Guide/NAME" of events, steps and conditions. Its root names the main step, and goes when that
// one closes:
//
//   {"UIGuide": {"myMainBehaiour": "."}, "UIGuideLobbyReadyEvent": {},
//    "UIGuideSequenceBehaviour": {"myEvent": ".", "myBehaviourList": ["Talk", "Point"]}, "children": [
//     {"name": "Talk", "UIGuideDialogBehaviour": {"myDialogId": 1}}, ...]}

#include "engine/world.h"
#include "guides/guide_table.h"

class UIGuideCondition : public Component {
 public:
  bool Check() { return CheckImpl() != myInverse; }
  virtual bool CheckImpl() { return true; }
  COMPONENT(UIGuideCondition, Component, myInverse)

 private:
  bool myInverse = false;
};

class UIGuideEvent : public Component {
 public:
  MulAction<> OnFire;
  MulAction<> OnCancel;  // The event can no longer happen.
  virtual void Fire();
  void Started() override;
  COMPONENT(UIGuideEvent, Component, myFireTimes, Optional, myCondition)

 protected:
  virtual void StartImpl() {}
  void DoFire();  // fires in the next frame

 private:
  Weak<UIGuideCondition> myCondition;  // asked once, at the start
  int32_t myFireTimes = 0;             // how often the event may fire; 0 is without limit
  int32_t myFireCount = 0;
};

// A step. It runs from Do to Close; a cancelled one closes like one that is done.
class UIGuideBehaviour : public Component {
 public:
  MulAction<UIGuideBehaviour&> OnClose;
  virtual void Do();
  virtual void Cancel();
  virtual void Close();
  void Created() override;
  void Destroyed() override;
  COMPONENT(UIGuideBehaviour, Component, myRunTimes, myDelay, Optional, myEvent, myCondition)

 protected:
  virtual void DoImpl() {}
  bool myRunning = false;

 private:
  Routine DelayDo();
  Weak<UIGuideEvent> myEvent;
  Weak<UIGuideCondition> myCondition;
  int32_t myRunTimes = 0, myRunCount = 0;
  float myDelay = 0;
  RoutineSlot myWait;
};

class UIGuide : public Component {
 public:
  MulAction<UIGuide&> OnDestroyEvent;
  Guide myGuide;
  void Created() override;
  void Destroyed() override;
  COMPONENT(UIGuide, Component, myMainBehaiour)

 private:
  Weak<UIGuideBehaviour> myMainBehaiour;
};

// Creates the guides that are due once their screen is ready, and lets those of the highest priority run.
class UIGuideManager : public SceneInstance<UIGuideManager> {
 public:
  static constexpr std::string_view GUIDE_PATH = "Guide/";
  MulAction<> OnGuideUpdate;
  void Play(const Guide& guide);
  void PlayRepeat(const Guide& guide);
  static bool CheckCanRunLobbyGuide();
  void Created() override;
  void EachFrame() override;
  void Destroyed() override;
  COMPONENT(UIGuideManager, Component)

 private:
  void Reset();
  void RunGuide(const Guide& guide);
  void RunDelayGuides(GuideScene scene);
  void RunRepeatGuides(GuideScene scene);
  void UpdateGuideActive();
  Routine WaitRunLobbyGuide();
  List<Weak<UIGuide>> myGuideList;
  List<Guide> myDelayGuideList, myRepeatGuideList;
  bool myDirty = false;
};
