#pragma once
// The mini-map: a picture of the ground that is turned like the camera, with markers on it.

#include "battle_ui/hud/game_ui_base.h"
#include "core/containers.h"
#include "core/vector.h"

class Button;
class FreeSizeBase;
class RawImage;

ENUM(MinimapPriority, Default, SceneItem, Character, Accessory, Symbol)  // later ones are drawn over earlier ones

class MiniMapPoint : public Component {
 public:
  virtual void Refresh() {}
  virtual bool CanShow() const { return true; }
  virtual Vector3 GetRealWorldPos() const { return {}; }
  virtual Quaternion GetRealWorldRot() const { return Quaternion::Identity(); }
  virtual bool ClampInMap() const { return false; }  // stays at the edge of the view instead of leaving it
  int32_t GetPriority() const { return static_cast<int32_t>(myPrioroity); }

  MinimapPriority myPrioroity{};
  float myWidth = 30, myHeight = 30;
  bool myStatic = false;  // is placed only when it or its view is dirty
  bool myHideByMask = false;
  int32_t Index = 0;
  bool myDirty = false, Hide = false;
  COMPONENT(MiniMapPoint, Component, myPrioroity, myWidth, myHeight, myStatic, myHideByMask)
};

// One view of it.
class MiniMap : public Component {
 public:
  MulAction<> OnIntied, OnScaleChanged;
  bool myInited = false;
  Weak<Node> myMiniMapMask;
  void Init();

  void AddPoint(MiniMapPoint& point);
  void RemovePoint(int32_t index);
  void Refresh(int32_t index);
  void RefreshState();
  int32_t AddUI(Node& ui);  // gives its key
  void RemoveUI(int32_t key);

  Vector3 TransformWorldPos(Vector3 position) const;  // on the picture
  Vector3 TransformWorldPos(const MiniMapPoint& point) const;
  Quaternion TransformWorldRot(Quaternion rotation) const;
  Vector3 TransformWorldPosToMiniMapWorldPos(Vector3 position) const;  // in the world of canvases

  void SetMapScale(float scale);
  void StartFollowMe(float radius);
  void StopFollowMe();
  void SetMapCenter(Vector3 position);
  void SetPtScale(Vector3 scale);
  float Scale() const { return myScale; }  // units of the screen for one of the world
  float SqrViewRange() const { return mySqrViewRange; }
  const List<Weak<MiniMapPoint>>& PtList() const { return myPtList; }

  void EachFrame() override;
  COMPONENT(MiniMap, Component, myMiniMapMask, myMiniMapImage)

 private:
  void ResetMiniMapImage();
  void CameraControllerInitHandler();
  void UpdateItem(MiniMapPoint& point);
  void UpdateItemHide(MiniMapPoint& point);
  Weak<RawImage> myMiniMapImage;
  float myScale = 0, mySqrViewRange = 0;
  bool myFollowMe = false, myDirty = false;
  List<Weak<MiniMapPoint>> myPtList;  // by priority
  int32_t myIndex = 0;
  Vector3 myPtScale{1, 1, 1};
  Map<int32_t, Weak<Node>> myUIDict;
};

// The widget, small or enlarged. Markers and other elements are put on the map through it.
class MiniMapUI : public SceneInstance<MiniMapUI, GameUIBase> {
 public:
  MulAction<> OnIntied;
  bool myInited = false;
  Weak<MiniMap> myMiniMap, myBigMap;  // the second one is optional

  // Both make a copy of the template for each view, and give the number that it is known by.
  int32_t AddPoint(const Node& prefab, const Callback<void(MiniMapPoint&)>& initMethod = {});
  int32_t AddUI(const Node& prefab, const Callback<void(Node&, MiniMap&)>& initMethod = {});
  void RemovePoint(int32_t index);
  void RemoveUI(int32_t key);
  void Refresh(int32_t index);
  void RefreshState();
  void ShowMiniMap();
  void HideMiniMap();

  void Created() override;
  void Init() override;
  COMPONENT(MiniMapUI, GameUIBase, myMiniMap, mySmallMapBtn, myBigMapBtn, myFreeSize, myBigSize, Optional, myBigMap)

 private:
  std::vector<MiniMap*> Views() const;
  void UpdateBig(bool big);
  Weak<Button> mySmallMapBtn, myBigMapBtn;
  Weak<FreeSizeBase> myFreeSize;
  Vector2 myBigSize, mySmallSize;
};
