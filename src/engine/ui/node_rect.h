#pragma once
// The place of a node within its parent's rectangle, in units of the canvas, y up:
//
//   node->rect->SetWidth(120);
//   node->rect->SetPosition({0, -20});         // of its pivot, counted from its anchors
//   node->rect->Attach(Anchor::FillTop, 80);   // as wide as the parent, 80 high, at its upper edge
//
// The anchors name a part of the parent. Where they are one point, the rectangle has a size of its own;
// where they span the parent, it follows the parent's size.

#include <array>

#include "core/describe.h"
#include "core/ref.h"
#include "core/vector.h"
#include "engine/draw/geometry.h"

class Json;
class Node;

// A point of the parent with the pivot on the same point, or an edge or the whole of it.
ENUM(Anchor, Center, Left, Right, Top, Bottom, TopLeft, TopRight, BottomLeft, BottomRight, Fill, FillTop, FillBottom,
     FillLeft, FillRight, FillWidth, FillHeight)

class NodeRect : public RefCounted {
 public:
  // As it is authored. `size` is what the rectangle has beyond the span of its anchors.
  struct Data {
    Vector2 anchorMin{0.5f, 0.5f}, anchorMax{0.5f, 0.5f};  // 0..1 of the parent
    Vector2 pivot{0.5f, 0.5f};                             // 0..1 of itself
    Vector2 position;                                      // of the pivot from its anchors
    Vector2 size{100, 100};
    bool operator==(const Data&) const = default;
    DESCRIBE(Data, anchorMin, anchorMax, pivot, position, size)
  };

  static NodeRect& Of(Node& node);  // adds one to a node that has none

  const Data& Get() const { return myData; }
  void Set(const Data& data);
  // Reads the members of Data, or for short {"anchor": "TopLeft", ...} and {"fill": margin}.
  void Read(const Json& json);

  Vector2 Size() const { return mySize; }  // as it is now
  float Width() const { return mySize.x; }
  float Height() const { return mySize.y; }
  Rect Area() const {
    return {-myData.pivot.x * mySize.x, -myData.pivot.y * mySize.y, mySize.x, mySize.y};
  }  // in its node's own space
  void SetSize(Vector2 size) {  // whatever the anchors are
    SetSize(0, size.x);
    SetSize(1, size.y);
  }
  void SetWidth(float width) { SetSize(0, width); }
  void SetHeight(float height) { SetSize(1, height); }
  void SetSize(int axis, float size);

  Vector2 Position() const { return myData.position; }
  void SetPosition(Vector2 position);
  Vector2 SizeBeyondAnchors() const { return myData.size; }
  void SetSizeBeyondAnchors(Vector2 size);
  Vector2 Pivot() const { return myData.pivot; }
  void SetPivot(Vector2 pivot);
  void SetAnchors(Vector2 min, Vector2 max);
  // The corners' distances from the anchors: lower left and upper right.
  Vector2 OffsetMin() const { return myData.position - myData.pivot * myData.size; }
  Vector2 OffsetMax() const { return OffsetMin() + myData.size; }
  void SetOffsets(Vector2 min, Vector2 max);
  // Puts it there with that margin; `thickness` is the size across an edge.
  void Attach(Anchor anchor, float thickness = 0, float margin = 0);
  // Against an edge of the parent (0 left or bottom, 1 right or top), `inset` away from it.
  void Inset(int axis, float edge, float inset, float size);

  std::array<Vector3, 4> WorldCorners() const;  // bottom left, top left, top right, bottom right
  Vector2 ScreenToLocal(Vector2 pixel) const;   // in its node's own space
  bool ContainsPixel(Vector2 pixel) const;      // whether it lies at that place of the screen

 private:
  friend class Node;
  friend struct Layout;
  explicit NodeRect(Node& node) : myNode(&node) {}
  Ref<NodeRect> CopyFor(Node& node) const;
  void UpdateFromParent();      // brings size and local position up to date with the parent's
  void TakeNodePosition();      // the node's local position was set
  Vector2 AnchorPoint() const;  // the anchors' point in the parent's own space

  Node* myNode;
  Data myData;
  Vector2 mySize{100, 100};
  bool myMarked = false;  // for Layout
  uint32_t myRound = 0;
};
