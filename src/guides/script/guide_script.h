#pragma once
// The script of the training match lies in its scene. Events fire, each started by the one before it; behaviours run
// when their event fires; both name things by paths, which the manager looks up:
//
//   {"name": "Armed", "WaitWeaponEvent": {"myPreEvent": "../Pick", "myTriggerOnce": true},
//    "SpeekBehaviour": {"myEvent": ".", "myPath": "Coach", "myMsg": "...", "myDisappearTime": 3}}
//
// The kinds are in events.cpp and the …_behaviours.cpp beside this file.

#include "engine/world.h"

class Button;
class Material;
class MyCharacter;

// On the root of the script.
class GuideManager : public SceneInstance<GuideManager> {
 public:
  Ref<Material> myGrayMat, myGrayFontMat;  // those of all screens, unless they are set

  // Finds a node by its path in the scene, or by a name of the script. Null if there is none. A node that was found
  // once is found again while it is hidden.
  Weak<Node> GetObject(const Text& path);
  Text CheckReplacePath(const Text& path) const;
  void AddObject(const Text& name, Node& object);  // throws when the name is taken

  static constexpr int32_t kStartOrder = -1;  // before the events and behaviours, which look things up here
  void Created() override;
  void Started() override;
  void EachFrame() override;
  COMPONENT(GuideManager, Component, myPaths, myAlias, myGrayMat, myGrayFontMat, Optional, myObjRefs)

 private:
  Text ReplacementPath(int index) const;
  // Entry by entry: a name of the script, and the path or the object that it stands for, with all below it.
  List<Text> myPaths, myAlias, myObjRefPaths;
  List<Weak<Node>> myObjRefs;
  Map<Text, Weak<Node>> myObjectDict;
};

// What events and behaviours both need.
class GuidePiece : public Component {
 public:
  COMPONENT(GuidePiece, Component)

 protected:
  static Weak<Node> ObjectAt(const Text& path);
  static MyCharacter& CharacterAt(const Text& path);                // throws when there is none
  static List<Weak<MyCharacter>> CharactersOf(int32_t classId);     // all heroes of that class
  static Weak<MyCharacter> NearestOtherCharacter(bool onlyLiving);  // to the player's own; may be none
};

class GuideEventBase : public GuidePiece {
 public:
  MulAction<> OnFire;
  void Fire();
  void Created() override;
  void Started() override;
  COMPONENT(GuideEventBase, GuidePiece, myTriggerOnce, myForceFireDelay, myFireDelay, Optional, myPreEvent)

 protected:
  virtual void StartImpl() {}  // begins to watch; again each time the event before it fires

 private:
  void MyPreEvent_OnFire();
  Weak<GuideEventBase> myPreEvent;  // without one it starts with the player's character
  bool myTriggerOnce = false;
  float myForceFireDelay = 0;  // seconds after its start in which the event fires by itself; 0: it doesn't
  float myFireDelay = 0;       // seconds from the event until its behaviours run
  int32_t myTriggerTimes = 0;
};

class GuideBehaviourBase : public GuidePiece {
 public:
  void DoBehaviour();  // what it throws is logged
  void Created() override;
  COMPONENT(GuideBehaviourBase, GuidePiece, myEvent)

 protected:
  virtual void DoBehaviourImpl() {}

 private:
  Weak<GuideEventBase> myEvent;
};

class SkipGuideGameBtn : public Component {
 public:
  virtual void ButtonClickHandler();
  void Started() override;
  COMPONENT(SkipGuideGameBtn, Component, myButton)

 private:
  Weak<Button> myButton;
};
