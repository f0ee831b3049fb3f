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

// The usual anchors: a point of the parent, with the pivot on the same point of the rectangle; an edge; or all of it.
ENUM(Anchor, Center, Left, Right, Top, Bottom, TopLeft, TopRight, BottomLeft, BottomRight, Fill, FillTop, FillBottom,
     FillLeft, FillRight, FillWidth, FillHeight)

class NodeRect : public RefCounted {
 public:
  // As templates give it. `size` is by how much the rectangle is larger than the part between its anchors.
  struct Data {
    Vector2 anchorMin{0.5f, 0.5f}, anchorMax{0.5f, 0.5f};  // in the parent: 0 is its left or lower edge, 1 the other
    Vector2 pivot{0.5f, 0.5f};                             // the same in the rectangle itself
    Vector2 position;                                      // how far the pivot is from its place between the anchors
    Vector2 size{100, 100};
    bool operator==(const Data&) const = default;
    DESCRIBE(Data, anchorMin, anchorMax, pivot, position, size)
  };

  static NodeRect& Of(Node& node);  // A node that has none gets one.

  const Data& Get() const { return myData; }
  void Set(const Data& data);
  // Reads the members of Data, or for short {"anchor": "TopLeft", ...} and {"fill": margin}.
  void Read(const Json& json);

  Vector2 Size() const { return mySize; }
  float Width() const { return mySize.x; }
  float Height() const { return mySize.y; }
  Rect Area() const {
    return {-myData.pivot.x * mySize.x, -myData.pivot.y * mySize.y, mySize.x, mySize.y};
  }  // in its node's own space
  void SetSize(Vector2 size) {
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
  // Puts it to that place of the parent, with a margin around it. Along an edge, `thickness` is its size across that
  // edge.
  void Attach(Anchor anchor, float thickness = 0, float margin = 0);
  // On one axis: puts it `inset` away from an edge of the parent, 0 for the left or lower one and 1 for the other.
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
  // For Layout: whether it is marked to be rebuilt, and in which round it was last rebuilt.
  bool myMarked = false;
  uint32_t myRound = 0;
};
