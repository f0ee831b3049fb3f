#pragma once
// Layouts that are as large as what they hold: chat bubbles, reward lists, dialogs with texts of any
// length. Nodes with one of these components, one below the other, are a tree; whoever has changed its
// content calls ResizeTree on any of them, a frame later where texts have changed.
//
// When a layout gets another size, the point of its rectangle that `myAlign` names stays where it is.

#include "core/event.h"
#include "engine/ui/layout_groups.h"
#include "ui/ui_utils.h"

class Label;
class RichTextGenerator;

ENUM(VerAlignment, Top, Center, Buttom, Free)
ENUM(HorAlignment, Left, Center, Right)

class FreeSizeBase : public UIElement {
 public:
  MulAction<FreeSizeBase&> OnResize;  // after each layout of this one

  void ResizeTree();  // the whole tree, the deepest first
  void ResizeLine();  // this one, then those above it
  void Resize();      // only this one

  // The toolkit calls these two when the node has another size, or other children.
  void Resized() override { myDirty = true; }
  void ChildrenChanged() override { myDirty = true; }
  void EachFrame() override;
  COMPONENT(FreeSizeBase, UIElement, myAutoResize)

 protected:
  virtual void ResizeImpl() {}
  std::vector<Node*> Items() const;  // the active children

 private:
  using Levels = std::vector<std::vector<Weak<FreeSizeBase>>>;
  Ptr<FreeSizeBase> Above() const;
  static void CollectChild(FreeSizeBase& node, size_t depth, Levels& levels);
  bool myAutoResize = false;  // lays itself out in every frame in which its size or its children have changed
  bool myDirty = false;
};

// Children side by side.
class FreeSizeRow : public FreeSizeBase {
 public:
  COMPONENT(FreeSizeRow, FreeSizeBase, myAlign, myItemAlignment, mySpacing, myMinWidth)

 private:
  void ResizeImpl() override;
  SizeAnchor myAlign = SizeAnchor::Center;
  VerAlignment myItemAlignment = VerAlignment::Top;
  float mySpacing = 0, myMinWidth = 0;
};

// Children below each other.
class FreeSizeCol : public FreeSizeBase {
 public:
  COMPONENT(FreeSizeCol, FreeSizeBase, myAlign, myItemAlignment, mySpacing, myMinHeight, myMinParentHeight,
            myPaddingTop, myPaddingBottom)

 private:
  void ResizeImpl() override;
  SizeAnchor myAlign = SizeAnchor::Center;
  HorAlignment myItemAlignment = HorAlignment::Left;
  float mySpacing = 0, myMinHeight = 0;
  bool myMinParentHeight = false;  // at least as high as its parent
  float myPaddingTop = 0, myPaddingBottom = 0;
};

// Fits a grid to its cells; the grid may be on another node.
class FreeSizeGrid : public FreeSizeBase {
 public:
  COMPONENT(FreeSizeGrid, FreeSizeBase, myAlign, myGrid, myMinSize)

 private:
  void ResizeImpl() override;
  SizeAnchor myAlign = SizeAnchor::Center;
  Weak<GridGroup> myGrid;
  Vector2 myMinSize;
};

// A frame around one child.
class FreeSizeWrap : public FreeSizeBase {
 public:
  // For the authors of templates, to be called by its name: nothing in the game does. Takes the paddings from where the
  // child lies now, so there must be one.
  void GeneratePadding();
  void SetChild(Node* child) { myChild = child; }
  MESSAGES(GeneratePadding)
  COMPONENT(FreeSizeWrap, FreeSizeBase, myAlign, myWidthActive, myHeightActive, myPaddingTop, myPaddingButtom,
            myPaddingLeft, myPaddingRight, myMinX, myMinY, myMaxX, myMaxY, Optional, myChild)

 private:
  void ResizeImpl() override;
  SizeAnchor myAlign = SizeAnchor::Center;
  Weak<Node> myChild;
  bool myWidthActive = true, myHeightActive = true;  // Otherwise that size stays as it is.
  float myPaddingTop = 0, myPaddingButtom = 0, myPaddingLeft = 0, myPaddingRight = 0;
  float myMinX = 0, myMinY = 0;
  float myMaxX = 0, myMaxY = 0;  // the greatest size, if both axes are active; 0 for none
};

// Keeps the width of a text between two limits. The fitter sets its height.
class FreeSizeText : public FreeSizeBase {
 public:
  COMPONENT(FreeSizeText, FreeSizeBase, myText, myFilter, myMinWidth, myMaxWidth)

 private:
  void ResizeImpl() override;
  Weak<Label> myText;
  Weak<SizeFitter> myFilter;
  float myMinWidth = 0, myMaxWidth = 0;  // 0 is none
};

// Breaks a text at a width, and makes room for all of its lines.
class FreeSizeTextWrap : public FreeSizeBase {
 public:
  COMPONENT(FreeSizeTextWrap, FreeSizeBase, myText, myMaxWidth)

 private:
  void ResizeImpl() override;
  Weak<Label> myText;
  float myMaxWidth = 0;
};

// A text with pictures, as wide as its generator allows.
class FreeSizeRichText : public FreeSizeBase {
 public:
  COMPONENT(FreeSizeRichText, FreeSizeBase, myRichTextGenerator, myFilter)

 private:
  void ResizeImpl() override;
  Weak<RichTextGenerator> myRichTextGenerator;
  Weak<SizeFitter> myFilter;
};

// Sets the size of a text at once. `printed` is the width that the text needs; it gets that, but no less than
// `minWidth` and no more than `maxWidth`, where 0 stands for no limit.
void FitText(SizeFitter& fitter, float printed, float minWidth, float maxWidth);
