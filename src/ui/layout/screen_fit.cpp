#include "ui/layout/screen_fit.h"

#include <numbers>

#include "engine/camera.h"
#include "engine/draw/screen.h"
#include "engine/ui/node_rect.h"
#include "ui/ui_utils.h"

REGISTER_COMPONENT(IphoneXBounds)
REGISTER_COMPONENT(FitScreenPosition)
REGISTER_COMPONENT(IpadSpecialUI)
REGISTER_COMPONENT(BlurMask)
REGISTER_COMPONENT(IphoneXMask)
REGISTER_COMPONENT(IphoneXEditor)
REGISTER_COMPONENT(ScreenSideUI)
REGISTER_COMPONENT(ConstantWorldScale)

void IphoneXBounds::Created() {
  if (!panel) panel = node;
  myAnchorMin = panel->rect->Get().anchorMin;
  myAnchorMax = panel->rect->Get().anchorMax;
  Resized();
}

// The screen gets another shape when the device is unfolded, or shared between two apps.
void IphoneXBounds::Resized() {
  constexpr float kWidestPlainScreen = 1.8f;  // Wider ones have round corners, and perhaps a notch.
  if (Screen::Aspect() > kWidestPlainScreen)
    ApplySafeArea();
  else
    panel->rect->SetAnchors(myAnchorMin, myAnchorMax);
}

void IphoneXBounds::ApplySafeArea() {
  // The insets are pixels of a screen of the standard size. As anchors they become parts of the size of any screen.
  // Without an inset for the upper edge, the lower one counts there.
  float top = yTopIpx < 0 ? yIpx : yTopIpx;
  panel->rect->SetAnchors({xIpx / STANDARD_WIDTH, yIpx / STANDARD_HEIGHT},
                          {1 - xIpx / STANDARD_WIDTH, 1 - top / STANDARD_HEIGHT});
}

void FitScreenPosition::Created() { ApplyFitScreenPosition(); }

void FitScreenPosition::ApplyFitScreenPosition() {
  // A coordinate is `from` on screens as narrow as `minRatio`, and `to` on those as wide as `maxRatio`.
  auto fitted = [](float minRatio, float maxRatio, float from, float to) {
    return from + (to - from) * std::clamp((Screen::Aspect() - minRatio) / (maxRatio - minRatio), 0.f, 1.f);
  };
  node->rect->SetPosition({fitted(myMinRatio.x, myMaxRatio.x, myMinRatioPos.x, myMaxRatioPos.x),
                           fitted(myMinRatio.y, myMaxRatio.y, myMinRatioPos.y, myMaxRatioPos.y)});
}

// ---- tablets

bool IpadSpecialUI::IsTablet() {
  constexpr float kLeastRatio = 0.66f;  // of the height to the width, as on a screen of 3:2
  return static_cast<float>(Screen::Height()) / static_cast<float>(Screen::Width()) >= kLeastRatio;
}

void IpadSpecialUI::Created() {
  for (auto& object : myIpadObjs) object->SetActive(IsTablet());
  for (auto& object : myNormalObjs) object->SetActive(!IsTablet());
}

void BlurMask::Started() {
  myIpadBG->SetActive(IpadSpecialUI::IsTablet());
  myNormalBG->SetActive(!IpadSpecialUI::IsTablet());
}

void IphoneXMask::SetMaskEnable(bool enable) {
  if (myMask) myMask->SetActive(enable);
}
void IphoneXMask::Created() { SetInstance(); }

// ---- the world

void ScreenSideUI::LateFrame() {
  if (!myUI) return;
  auto main = Camera::Main();
  if (!myFollow || !main) return myUI->SetActive(false);
  Vector3 target = myFollow->Position() + myOffset;
  Vector3 seen = main->View().WorldToViewport(target);  // On both axes 0 to 1 is in sight.
  Vector2 away{seen.x - 0.5f, seen.y - 0.5f};
  float largestOffset = std::max(std::abs(away.x), std::abs(away.y));  // 0.5 is the edge of the screen
  myUI->SetActive(largestOffset > 0.5f);
  if (largestOffset <= 0.5f) return;

  // On the line from the middle of the rectangle towards the thing: first at the edge, then so far inside that the
  // whole marker is seen.
  Vector2 size = node->rect->Size();
  Vector2 markerPosition = away * (0.5f / largestOffset) * size;
  for (int axis : {0, 1}) {
    float room = std::max(0.f, (size[axis] - myUI->rect->Size()[axis]) / 2);
    markerPosition[axis] = std::clamp(markerPosition[axis], -room, room);
  }
  markerPosition = FreePositionNear(markerPosition);
  myUI->SetLocalPosition({markerPosition.x, markerPosition.y, 0});
  if (!myTip) return;
  // The tip is drawn pointing up, so it is turned by the angle between that and the way to the thing.
  Vector3 toThing = UIUtils::WorldToUIPos(target) - myUI->Position();
  myTip->SetLocalRotation(Quaternion::Euler(0, 0, std::atan2(-toThing.x, toThing.y) * 180 / std::numbers::pi_v<float>));
}

// Where the marker covers nothing else on the screen, near the wanted position.
Vector2 ScreenSideUI::FreePositionNear(Vector2 wanted) const {
  std::vector<Node*> taken;
  if (myTaken) taken = myTaken->Children();
  if (myBand && myBand->IsActive()) taken.push_back(myBand.get());

  // The middle of the marker stays out of these: they are larger than what they are for by half a marker.
  Vector2 halfMarker = myUI->rect->Size() * 0.5f;
  std::vector<Rect> areas;
  // The best position is the wanted one, or straight beside it at the edge of an area, or in a corner of two.
  std::vector<float> columns{wanted.x};
  std::vector<float> rows{wanted.y};
  for (auto* thing : taken) {
    auto corners = thing->rect->WorldCorners();
    Vector3 bottomLeft = node->ToLocal(corners[0]);
    Vector3 topRight = node->ToLocal(corners[2]);
    Vector2 min = Vector2{bottomLeft.x, bottomLeft.y} - halfMarker;
    Vector2 max = Vector2{topRight.x, topRight.y} + halfMarker;
    areas.push_back(Rect::Between(min, max));
    columns.insert(columns.end(), {min.x, max.x});
    rows.insert(rows.end(), {min.y, max.y});
  }

  constexpr float kTouch = 0.5f;  // So little an area and the marker may overlap.
  Rect area = node->rect->Area();
  Rect room = Rect::Between(area.Min() + halfMarker, area.Min() + area.Size() - halfMarker);
  auto isFree = [&](Vector2 position) {
    return room.Grown(kTouch).Contains(position) &&
           std::ranges::none_of(areas, [&](auto& other) { return other.Grown(-kTouch).Contains(position); });
  };
  Vector2 present{myUI->LocalPosition().x, myUI->LocalPosition().y};
  Vector2 best = wanted;
  float leastCost = INFINITY;
  for (float x : columns) {
    for (float y : rows) {
      // The marker rather moves along the edge of the screen than away from it. Of two positions that are about equally
      // good it keeps its present one, or it would hop to and fro while the thing moves.
      float fromEdge = std::min({x - room.x, room.Right() - x, y - room.y, room.Top() - y});
      float hop = (Vector2{x, y} - present).Length();
      float cost = (Vector2{x, y} - wanted).Length() + fromEdge + hop / 4;
      if (cost >= leastCost || !isFree({x, y})) continue;
      best = {x, y};
      leastCost = cost;
    }
  }
  return best;
}

void ConstantWorldScale::Started() { ApplyConstantWorldScale(); }

void ConstantWorldScale::ApplyConstantWorldScale() {
  if (!node->Parent()) myConstantScale = 1;  // There is no scale to make up for, so the node keeps the usual one.
  node->SetLocalScale(myConstantScale / (node->Parent() ? node->Parent()->Scale().x : 1));
}
