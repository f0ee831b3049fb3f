#pragma once
// The mini-map: a picture of the ground, turned like the camera, with markers on it. Markers are added by MiniMapUI;
// which things have one is decided in mini_map_managers.h, and their kinds stand in mini_map_points.h.

#include "battle_ui/hud/game_ui_base.h"
#include "core/containers.h"
#include "core/vector.h"

class Button;
class FreeSizeBase;
class RawImage;

ENUM(MinimapPriority, Default, SceneItem, Character, Accessory, Symbol)  // later ones are drawn over earlier ones

// The base of all markers. The virtual methods are called in each frame, but Refresh only when something has changed.
class MiniMapPoint : public Component {
 public:
  virtual void Refresh() {}  // brings its look up to date
  virtual bool CanShow() const { return true; }
  virtual Vector3 GetRealWorldPos() const { return {}; }  // where it stands in the world
  virtual Quaternion GetRealWorldRot() const { return Quaternion::Identity(); }
  virtual bool ClampInMap() const { return false; }  // stays at the edge of the view instead of leaving it
  virtual bool IsOwn() const { return false; }       // marks the player himself, and so lies over all others
  int32_t GetPriority() const { return static_cast<int32_t>(myPrioroity); }

  MinimapPriority myPrioroity{};
  float myWidth = 30, myHeight = 30;
  bool myStatic = false;      // what it marks doesn't move, so it is placed only when the map has changed
  bool myHideByMask = false;  // is hidden as a whole where the view would cut through it
  int32_t Index = 0;          // the number by which it is removed
  bool myDirty = false;       // has to be placed anew
  bool Hide = false;          // CanShow has said no
  COMPONENT(MiniMapPoint, Component, myPrioroity, myWidth, myHeight, myStatic, myHideByMask)
};

// One view of the map: the small one in the corner, or the big one.
class MiniMap : public Component {
 public:
  MulAction<> OnIntied;  // Init is done, and myInited is true.
  MulAction<> OnScaleChanged;
  bool myInited = false;
  // The part of the screen that shows the map. The picture lies below it and is cut off there.
  Weak<Node> myMiniMapMask;
  void Init();

  void AddPoint(MiniMapPoint& point);
  void RemovePoint(int32_t index);
  void Refresh(int32_t index);
  void RefreshState();      // refreshes all markers
  int32_t AddUI(Node& ui);  // puts any node on the map; gives the key by which it is removed
  void RemoveUI(int32_t key);

  // From a place in the world to its place on the picture.
  Vector3 TransformWorldPos(Vector3 position) const;
  Vector3 TransformWorldPos(const MiniMapPoint& point) const;  // at the edge of the view for one that stays within it
  Quaternion TransformWorldRot(Quaternion rotation) const;
  Vector3 TransformWorldPosToMiniMapWorldPos(Vector3 position) const;  // the same place as a position on the screen

  void SetMapScale(float scale);     // 1: as the scene sets it
  void StartFollowMe(float radius);  // keeps the player in the middle; the view is `radius` high, in units of the world
  void StopFollowMe();               // shows the whole map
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
  int32_t myIndex = 0;                // the next number for a marker, and the last one for a node
  Vector3 myPtScale{1, 1, 1};
  Map<int32_t, Weak<Node>> myUIDict;
};

// The widget on the battle screen, which a tap enlarges. Markers and other nodes are put on the map through it.
class MiniMapUI : public SceneInstance<MiniMapUI, GameUIBase> {
 public:
  MulAction<> OnIntied;  // Init is done, and myInited is true.
  bool myInited = false;
  Weak<MiniMap> myMiniMap;
  Weak<MiniMap> myBigMap;  // a second view; a template may leave it out

  // Each makes a copy of the prefab for each view, lets `initMethod` fill it, and gives the number by which it is
  // removed.
  int32_t AddPoint(const Node& prefab, const Callback<void(MiniMapPoint&)>& initMethod = {});
  int32_t AddUI(const Node& prefab, const Callback<void(Node&, MiniMap&)>& initMethod = {});
  void RemovePoint(int32_t index);
  void RemoveUI(int32_t key);
  void Refresh(int32_t index);
  void RefreshState();
  void ShowMiniMap();
  void HideMiniMap();
  // Whether the map is enlarged now and lies over the upper edge of this panel.
  bool CoversWhenEnlarged(const Node& panel) const;

  void Created() override;
  void Init() override;
  COMPONENT(MiniMapUI, GameUIBase, myMiniMap, mySmallMapBtn, myBigMapBtn, myFreeSize, myBigSize, Optional, myBigMap)

 private:
  std::vector<MiniMap*> Views() const;
  void UpdateBig(bool big);
  Weak<Button> mySmallMapBtn, myBigMapBtn;
  Weak<FreeSizeBase> myFreeSize;
  Vector2 myBigSize, mySmallSize;  // size of the view, enlarged or not
};
