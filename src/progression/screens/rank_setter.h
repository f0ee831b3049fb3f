#pragma once
// The badge of a player's rank, and his stars. A rank from another season than the player's own is shown as "Unranked".
// "Bundles/Prefabs/UI/Common/RankBadge" is a ready one.

#include "engine/node.h"

class Label;
class Picture;

class RankSetter : public Component {
 public:
  void SetRank(int32_t rank, int32_t season);
  void SetGrade(int32_t grade);  // only its emblem
  COMPONENT(RankSetter, Component, myImageNativeSize, myImageGrade, Optional, myImageRank, myTextGrade, myTextRank)

 private:
  void ShowEmblem(Picture& image, const Text& sprite) const;
  bool myImageNativeSize = true;
  Weak<Picture> myImageGrade, myImageRank;
  Weak<Label> myTextGrade, myTextRank;
};

class RankStar : public Component {
 public:
  void Init(int32_t rank, int32_t allScore, int32_t season);
  COMPONENT(RankStar, Component, myGrid, myStarPrefab, myStarCountText, myHugeStar, myMaxStar)

 private:
  Weak<Node> myGrid, myStarPrefab, myHugeStar;
  Weak<Label> myStarCountText;
  int32_t myMaxStar = 5;  // More stars than this are shown as a large one with their number.
};
