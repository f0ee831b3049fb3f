#pragma once
// The end of a season and what it earns.

#include "engine/node.h"

class GridGroup;
class RankSetter;
class RankStarComplex;
class ScrollView;
struct ChestRewardData;

// Lies below the three windows that follow each other: the new season, the rewards of the old one, his new rank.
class NewSeasonParentPanel : public Component {
 public:
  void Init(const List<Ref<ChestRewardData>>& rewardList, int32_t preRank, int32_t preScore);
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
  List<Weak<Node>> myGradeEffect;  // by grade; the last serves the higher ones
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
