#pragma once
// The end of a season and what it earns.

#include "engine/node.h"

class GridGroup;
class RankSetter;
class RankStarComplex;
class ScrollView;
struct ChestRewardData;

// Stays open below three windows that follow each other: the new season, the rewards of the old one, and the player's
// new rank. It opens each of them when the one before is closed.
class NewSeasonParentPanel : public Component {
 public:
  void Init(const List<Ref<ChestRewardData>>& rewardList, int32_t preRank, int32_t preScore);
  void Enabled() override;
  void Disabled() override;
  COMPONENT(NewSeasonParentPanel, Component)

 private:
  void OnWindowClosed(Node& window);
  List<Ref<ChestRewardData>> myRewardList;
  int32_t myPreRank = 0, myPreScore = 0;
};

class SeasonRankPanel : public Component {
 public:
  void Init(int32_t preRank, int32_t preScore);
  COMPONENT(SeasonRankPanel, Component, myPreRankSetter, myRankSetter, myPreRankStar, myRankStar, myEffectSlot,
            myGradeEffect, myPlayGradeEffectDelay)

 private:
  Weak<RankSetter> myPreRankSetter, myRankSetter;
  Weak<RankStarComplex> myPreRankStar, myRankStar;
  Weak<Node> myEffectSlot;
  List<Weak<Node>> myGradeEffect;  // the effect of each grade; higher grades have the last one
  float myPlayGradeEffectDelay = 0;
};

// A pillar for each grade that earns something.
class SeasonAwardPanel : public Component {
 public:
  void Init();
  COMPONENT(SeasonAwardPanel, Component, myScroll, mySlot, myPillarPrefab)

 private:
  Weak<ScrollView> myScroll;
  Weak<GridGroup> mySlot;
  Weak<Node> myPillarPrefab;
};
