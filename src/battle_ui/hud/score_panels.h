#pragma once
// Scores on the battle screen: of the factions, of the player, and the table of all.

#include "battle_ui/hud/game_ui_base.h"
#include "core/containers.h"
#include "core/vector.h"

class CountdownUI;
class DragPanelUI;
class Label;
class Picture;
class SceneObject;
class Slider;
struct GamePlayerData;
struct Sprite;

// ---- gauges

// The base of gauges that fill towards the score that wins.
class ScoreSetter : public Component {
 public:
  virtual void Init(int32_t /*maxScore*/) {}
  virtual void SetScore(int32_t /*score*/) {}
  COMPONENT(ScoreSetter, Component)
};

class ScoreSlider : public ScoreSetter {
 public:
  void Init(int32_t maxScore) override;
  void SetScore(int32_t score) override;
  COMPONENT(ScoreSlider, ScoreSetter, mySlider)

 private:
  Weak<Slider> mySlider;
  int32_t myMaxScore = 0;
};

// A row of slanted segments that overlap, one for each point.
class ObliqueScoreSlider : public ScoreSetter {
 public:
  void Init(int32_t maxScore) override;
  void SetScore(int32_t score) override;
  // To try a template without a match: they take the score from myValue, and the greatest one from myMax.
  void Set();
  void SetMax();
  MESSAGES(Set, SetMax)
  COMPONENT(ObliqueScoreSlider, ScoreSetter, myRoot, mySlider, mySegmentPrefab, myGrid, myGap, myGridSize, myExtendSize,
            myValue, myMax)

 private:
  Weak<Node> myRoot, mySegmentPrefab, myGrid;
  Weak<Picture> mySlider;
  float myGap = 0;             // between the frame and the first segment
  float myGridSize = 25;       // width of one segment
  float myExtendSize = 13.7f;  // by which each further one makes the row longer
  int32_t myValue = 0, myMax = 0;
};

// ---- the factions

// The score of one faction. It glows once that faction is close to winning.
class ScoreEffectUI : public Component {
 public:
  void Init(int32_t maxScore);
  void UpdateScore(int32_t faction, int32_t score);
  // The glow, for modes that decide themselves who is close to winning.
  void PlayerHighScoreEffect();
  void StopHighScoreEffect();
  // The score of the first faction beside that one; 0 if there is none.
  static int32_t GetOtherScore(int32_t faction);
  COMPONENT(ScoreEffectUI, Component, myHightScoreEffect, myScoreChangeEffect, myText, mySlider)

 private:
  Weak<Node> myHightScoreEffect, myScoreChangeEffect, myHightScoreObj;
  Weak<Label> myText;
  Weak<ScoreSetter> mySlider;
  bool myIsHigh = false;  // the score glows; that may be asked for before Init
  int32_t myLastScore = -1;
};

class FactionScorePanel : public GameUIBase {
 public:
  Weak<ScoreEffectUI> mySelfScore, myEnermyScore;
  List<Weak<ScoreEffectUI>> myEnemyScores;  // one for each enemy faction, in place of myEnermyScore
  ScoreEffectUI& GetScoreUI(int32_t faction) const;
  void Init() override;
  void UpdateContent();
  COMPONENT(FactionScorePanel, GameUIBase, mySelfScore, myEnermyScore, myTarget, Optional, myEnemyScores)

 private:
  Weak<Label> myTarget;  // what wins the match
};

// The time that the match has left.
class GameClockPanel : public GameUIBase {
 public:
  void Init() override;
  COMPONENT(GameClockPanel, GameUIBase, myCountdownUI)

 private:
  Weak<CountdownUI> myCountdownUI;
};

// In a plain team match the points of the player's kills fly to his side's score.
class ScoreEffectManager : public GameUIBase {
 public:
  void Init() override;
  void ShowEffect(Node& target, int32_t count);
  COMPONENT(ScoreEffectManager, GameUIBase, myKillScoreTrigger, myKillEffectTarget, myShakeEffect, myShakeParent,
            myScaleMin, myScaleMax, myTimeMax, myFlyTime)

 private:
  void MeManager_MainGame_OnCharacterDie(MyCharacter* character, SceneObject* killer);
  Routine ShowEffectOnce(Weak<Node> target, float time);
  Weak<Node> myKillScoreTrigger, myKillEffectTarget, myShakeEffect, myShakeParent;
  float myScaleMin = -1, myScaleMax = 1;  // how far to the sides the points swing out
  float myTimeMax = 1;                    // seconds within which all of them set off
  float myFlyTime = 1;                    // seconds of one flight
};

// ---- the player

class MeScorePanel : public GameUIBase {
 public:
  void Init() override;
  void UpdateContent();
  COMPONENT(MeScorePanel, GameUIBase, myKillText, myHelpText, myDieText)

 private:
  Weak<Label> myKillText, myHelpText, myDieText;
};

class MoneyText : public GameUIBase {
 public:
  void Init() override;
  void MeUpdate(MyCharacter* preChar, MyCharacter* postChar) override;
  void Disabled() override;
  COMPONENT(MoneyText, GameUIBase, myText, myShakeAmount, myShakeTime)

 private:
  void HandleOnMoneyUpdated();
  Routine Shake();
  void PutTextBack();
  Weak<Label> myText;
  float myShakeAmount = 10, myShakeTime = 0.5f;
  std::optional<Vector3> myRestPosition;  // where the text belongs, while it shakes
  RoutineSlot myShake;
  Subscriptions mySubscriptions;
};

// Tells the goal at the start of a match.
class GameTargetPanel : public GameUIBase {
 public:
  void Init() override;
  COMPONENT(GameTargetPanel, GameUIBase, myContent, myTitle, myText, myDestroyDelay)

 private:
  void MainGame_OnGameStart();
  Weak<Node> myContent;
  Weak<Label> myTitle, myText;
  float myDestroyDelay = 5;
};

// ---- the table

// The base of the rows of a ranking. It shows the rank, and the name in the colour of its side.
class RankRow : public Component {
 public:
  COMPONENT(RankRow, Component, mySelfColor, mySelfOutlineColor, myEnermyColor, myEnermyOutlineColor, myFriendColor,
            myFriendOutlineColor, myNumText, myNameText, myIcon, myTop1Icon, myTop2Icon, myTop3Icon, myOtherIcon,
            Optional, myTopObj)

 protected:
  void ShowRank(int32_t rank);
  void ColorName(bool self, int32_t faction);
  Weak<Label> myNameText;

 private:
  Color mySelfColor, mySelfOutlineColor, myEnermyColor, myEnermyOutlineColor, myFriendColor, myFriendOutlineColor;
  Weak<Label> myNumText;
  Weak<Picture> myIcon;
  Ref<Sprite> myTop1Icon, myTop2Icon, myTop3Icon, myOtherIcon;
  Weak<Node> myTopObj;
};

class DetailScoreItem : public RankRow {
 public:
  void Refresh(const GamePlayerData& data, int32_t rank);
  COMPONENT(DetailScoreItem, RankRow, myScoreText, Optional, myKillText, myHelpText, myDieText)

 private:
  void ShowName(const GamePlayerData& data);
  Weak<Label> myScoreText, myKillText, myHelpText, myDieText;
};

class DetailScorePanel : public GameUIBase {
 public:
  void Created() override;
  void Init() override;
  void UpdateContent();
  // Orders for the table: true if the first player stands above the second one.
  static bool SortByScore(const GamePlayerData& l, const GamePlayerData& r);
  static bool SortByKill(const GamePlayerData& l, const GamePlayerData& r);
  COMPONENT(DetailScorePanel, GameUIBase, myItemPrefab, myMaxItem, myGrid, myContainsFriend, myContainsEnermy,
            mySortByScore, myUpdate, Optional, mySelfRankItem)

 private:
  Weak<Node> myItemPrefab, myGrid;
  int32_t myMaxItem = 0;
  Weak<DetailScoreItem> mySelfRankItem;
  bool myContainsFriend = false, myContainsEnermy = false, mySortByScore = false, myUpdate = true;
  List<Weak<DetailScoreItem>> myItemList;
  Subscriptions mySubscriptions;
};

// Pulls the table down and up again.
class DetailScoreTopBar : public Component {
 public:
  void Started() override;
  COMPONENT(DetailScoreTopBar, Component, myDragUI, myArrowIcon, myClickArea)

 private:
  void ArrowIconClickHandler(Node&);
  void MoveEndHandler();
  bool IsPulledUp() const;
  Weak<DragPanelUI> myDragUI;
  Weak<Node> myArrowIcon, myClickArea;
};
