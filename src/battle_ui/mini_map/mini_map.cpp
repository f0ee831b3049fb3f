#include "battle_ui/mini_map/mini_map.h"

#include "battle/match/follow_camera.h"
#include "battle/match/my_game.h"
#include "battle_ui/mini_map/mini_map_info.h"
#include "ui/layout/free_size.h"

REGISTER_COMPONENT(MiniMapPoint)
REGISTER_COMPONENT(MiniMap)
REGISTER_COMPONENT(MiniMapUI)

static const MiniMapInfo& MapInfo() { return *MyGame::Instance()->myMiniMapInfo; }
static bool HasMiniMap() { return MyGame::Instance()->myMiniMapInfo && MapInfo().myEnable; }

// ---- one view of the map

void MiniMap::Init() {
  ResetMiniMapImage();
  myInited = true;
  OnIntied();
}

void MiniMap::ResetMiniMapImage() {
  auto& info = MapInfo();
  auto& image = *myMiniMapImage->node;
  image.rect->SetSize(info.myImageSize);
  image.SetLocalPosition(info.myImagePos);
  image.SetLocalScale(1);
  myMiniMapImage->texture = ResourceManager::LoadTexture(info.myMiniMapImage);
  myScale = info.myImageSize.x / info.myRealMapSize;
  mySqrViewRange = info.myViewRange * info.myViewRange;
  myDirty = true;                 // All markers must be placed anew.
  CameraControllerInitHandler();  // turns the map as the camera looks
  // StopFollowMe comes here again. Add then replaces this listener.
  FollowCameraController::Instance()->OnSettingUpdate.Add(this, &MiniMap::CameraControllerInitHandler);
}

void MiniMap::CameraControllerInitHandler() {
  float yaw = FollowCameraController::Instance()->CurrentSetting().yaw;
  myMiniMapImage->node->SetLocalRotation(Quaternion::Euler(0, 0, yaw - 180));  // The picture is turned by half.
}

// Positions on the picture count from its middle, in units of the screen. The picture is the ground turned by half: the
// corner with the greatest x and z is its lower left one.
Vector3 MiniMap::TransformWorldPos(Vector3 position) const {
  Vector3 fromCorner = MapInfo().myBottomLeftPos - position;
  Vector2 half = myMiniMapImage->node->rect->Size() * 0.5f;
  return {fromCorner.x * myScale - half.x, fromCorner.z * myScale - half.y, 0};
}

Vector3 MiniMap::TransformWorldPos(const MiniMapPoint& point) const {
  Vector3 mapPosition = TransformWorldPos(point.GetRealWorldPos());
  if (!point.ClampInMap()) return mapPosition;

  // A marker beyond the view moves towards its middle, as far as its edge.
  auto& image = *myMiniMapImage->node;
  Vector3 inMask = myMiniMapMask->ToLocal(image.ToWorld(mapPosition));
  Vector2 room = (myMiniMapMask->rect->Size() - Vector2{point.myWidth, point.myHeight}) * 0.5f;
  float beyond = std::max(std::abs(inMask.x) / room.x, std::abs(inMask.y) / room.y);
  return beyond <= 1 ? mapPosition : image.ToLocal(myMiniMapMask->ToWorld(inMask * (1 / beyond)));
}

Quaternion MiniMap::TransformWorldRot(Quaternion rotation) const {
  return rotation == Quaternion::Identity() ? rotation : Quaternion::Euler(0, 0, -rotation.EulerAngles().y);
}

Vector3 MiniMap::TransformWorldPosToMiniMapWorldPos(Vector3 position) const {
  return myMiniMapImage->node->ToWorld(TransformWorldPos(position));
}

void MiniMap::SetMapScale(float scale) {
  auto& info = MapInfo();
  myMiniMapImage->node->rect->SetSize(info.myImageSize * scale);
  myScale = info.myImageSize.x * scale / info.myRealMapSize;
  myDirty = true;
  OnScaleChanged();
}

void MiniMap::StartFollowMe(float radius) {
  myFollowMe = true;
  // The view then shows `radius` units of the world from its lower to its upper edge.
  SetMapScale(myMiniMapMask->rect->Height() / radius * MapInfo().myRealMapSize / MapInfo().myImageSize.x);
}

void MiniMap::StopFollowMe() {
  myFollowMe = false;
  ResetMiniMapImage();
}

void MiniMap::SetMapCenter(Vector3 position) {
  auto& image = *myMiniMapImage->node;
  image.SetLocalPosition(-(image.LocalRotation() * TransformWorldPos(position)) * image.LocalScale().x);
}

void MiniMap::SetPtScale(Vector3 scale) {
  myPtScale = scale;
  for (auto& point : myPtList) point->node->SetLocalScale(scale);
}

// A marker lies over those that came before it, but below all with a higher priority.
void MiniMap::AddPoint(MiniMapPoint& point) {
  point.node->SetParent(myMiniMapImage->node, /*keepWorld=*/false);
  point.node->SetLocalScale(myPtScale);
  auto comesAfter = [&](auto& other) { return other->GetPriority() > point.GetPriority(); };
  auto above = std::ranges::find_if(myPtList, comesAfter);
  // The player's own marker lies over all others whatever its place in the list.
  auto drawnAbove = std::find_if(above, myPtList.end(), [](auto& other) { return !other->IsOwn(); });
  if (drawnAbove != myPtList.end()) point.node->SetSiblingIndex((*drawnAbove)->node->SiblingIndex());
  myPtList.insert(above, &point);
  point.Index = myIndex++;
  point.myDirty = true;
}

void MiniMap::RemovePoint(int32_t index) {
  auto found = std::ranges::find_if(myPtList, [&](auto& point) { return point->Index == index; });
  if (found == myPtList.end()) return;
  (*found)->node->Destroy();
  myPtList.erase(found);
}

void MiniMap::Refresh(int32_t index) {
  for (auto& point : myPtList)
    if (point->Index == index) return point->Refresh();
}

void MiniMap::RefreshState() {
  for (auto& point : myPtList) point->Refresh();
}

int32_t MiniMap::AddUI(Node& ui) {
  ui.SetParent(myMiniMapImage->node, /*keepWorld=*/false);
  ++myIndex;  // The next marker may get the same number, which does no harm: RemoveUI knows only what is added here.
  myUIDict[myIndex] = &ui;
  return myIndex;
}

void MiniMap::RemoveUI(int32_t key) {
  if (auto ui = myUIDict.Get(key)) ui->Destroy();
  myUIDict.erase(key);
}

// Puts the marker where its thing is now. The player's own one is drawn last, so that it lies over all others.
void MiniMap::UpdateItem(MiniMapPoint& point) {
  point.myDirty = false;
  if (point.IsOwn() && point.node != point.node->Parent()->Children().back()) point.node->SetAsLastSibling();
  point.Hide = !point.CanShow();
  if (!point.Hide) {
    point.node->SetLocalPosition(TransformWorldPos(point));
    point.node->SetLocalRotation(TransformWorldRot(point.GetRealWorldRot()));
  }
  UpdateItemHide(point);
}

void MiniMap::UpdateItemHide(MiniMapPoint& point) {
  bool shown = !point.Hide;
  // Some markers are hidden as a whole where the edge of the view would cut through them.
  if (shown && point.myHideByMask) {
    Vector3 inMask = myMiniMapMask->ToLocal(point.node->Position());
    Vector2 half = myMiniMapMask->rect->Size() * 0.5f;
    shown = std::abs(inMask.x) <= half.x && std::abs(inMask.y) <= half.y;
  }
  point.node->SetActive(shown);
}

void MiniMap::EachFrame() {
  if (!myInited) return;
  // A static marker is placed only when the map or itself has changed. But where the map moves, it may leave the view.
  bool all = std::exchange(myDirty, false);
  for (auto& point : myPtList) {
    if (all || !point->myStatic || point->myDirty)
      UpdateItem(*point);
    else if (myFollowMe)
      UpdateItemHide(*point);
  }
  if (!myFollowMe) return;
  if (auto& follow = FollowCameraController::Instance()->myFollow) SetMapCenter(follow->Position());
}

// ---- the widget with both views

void MiniMapUI::Created() {
  SetInstance();
  myBigMapBtn->OnClick.Add(this, [this] { UpdateBig(/*big=*/true); });
  mySmallMapBtn->OnClick.Add(this, [this] { UpdateBig(/*big=*/false); });
  mySmallSize = myMiniMap->myMiniMapMask->rect->Size();
}

void MiniMapUI::Init() {
  HideMiniMap();  // until the match has started
  if (!HasMiniMap()) return;
  for (auto* view : Views()) view->Init();
  if (MapInfo().myMapFollowRadius > 0) myMiniMap->StartFollowMe(MapInfo().myMapFollowRadius);
  auto& game = *MeManager::MainGame();
  if (game.Started) ShowMiniMap();
  game.OnGameStart.Add(this, &MiniMapUI::ShowMiniMap);
  game.OnGameComplete.Add(this, [this](int32_t) { UpdateBig(/*big=*/false); });  // It would lie below the outcome.
  myInited = true;
  OnIntied();
}

std::vector<MiniMap*> MiniMapUI::Views() const {
  return myBigMap ? std::vector{myMiniMap.get(), myBigMap.get()} : std::vector{myMiniMap.get()};
}

static void ShowView(Node& view, bool shown) {
  view.SetActive(shown);
  if (auto layout = view.GetAbove<FreeSizeBase>()) layout->ResizeTree();
}

void MiniMapUI::HideMiniMap() { ShowView(*myMiniMap->node, false); }

void MiniMapUI::ShowMiniMap() {
  if (HasMiniMap()) ShowView(*myMiniMap->node, true);
}

bool MiniMapUI::CoversWhenEnlarged(const Node& panel) const {
  if (!mySmallMapBtn->node->IsActive()) return false;  // The map isn't enlarged now.
  // The map grows downwards from the upper corner of the screen, so it reaches the upper edge of a panel first.
  auto& map = *myMiniMap->myMiniMapMask;
  auto corners = panel.rect->WorldCorners();
  Vector3 upperLeft = map.ToLocal(corners[1]);
  Vector3 upperRight = map.ToLocal(corners[2]);
  Rect area = map.rect->Area();
  bool isBeside = upperRight.x <= area.x || upperLeft.x >= area.Right();
  return !isBeside && upperLeft.y > area.y && upperLeft.y < area.Top();
}

void MiniMapUI::UpdateBig(bool big) {
  mySmallMapBtn->node->SetActive(big);
  myBigMapBtn->node->SetActive(!big);
  myMiniMap->myMiniMapMask->rect->SetSize(big ? myBigSize : mySmallSize);
  if (myFreeSize) myFreeSize->ResizeTree();
  // On large grounds the small view follows the player, and shows only what lies around him. The big one shows all.
  float radius = MapInfo().myMapFollowRadius;
  if (radius > 0 && !big) {
    myMiniMap->StartFollowMe(radius);
  } else {
    if (radius > 0) myMiniMap->StopFollowMe();
    myMiniMap->SetMapScale(big ? myBigSize.x / mySmallSize.x : 1);
  }
  myMiniMap->RefreshState();
}

// Everything goes to each view, so that they all give it the same number.
int32_t MiniMapUI::AddPoint(const Node& prefab, const Callback<void(MiniMapPoint&)>& initMethod) {
  int32_t index = 0;
  for (auto* view : Views()) {
    Ptr<MiniMapPoint> point = prefab.Copy(view->node)->Get<MiniMapPoint>();
    point->node->SetActive(false);  // until it has its place
    initMethod(*point);
    view->AddPoint(*point);
    index = point->Index;
  }
  return index;
}

int32_t MiniMapUI::AddUI(const Node& prefab, const Callback<void(Node&, MiniMap&)>& initMethod) {
  int32_t key = 0;
  for (auto* view : Views()) {
    auto& ui = *prefab.Copy(view->node);
    initMethod(ui, *view);
    key = view->AddUI(ui);
  }
  return key;
}

void MiniMapUI::RemovePoint(int32_t index) {
  for (auto* view : Views()) view->RemovePoint(index);
}

void MiniMapUI::RemoveUI(int32_t key) {
  for (auto* view : Views()) view->RemoveUI(key);
}

void MiniMapUI::Refresh(int32_t index) {
  myMiniMap->Refresh(index);
  if (myBigMap && myBigMap->IsActive()) myBigMap->Refresh(index);
}

void MiniMapUI::RefreshState() {
  myMiniMap->RefreshState();
  if (myBigMap && myBigMap->IsActive()) myBigMap->RefreshState();
}
