#pragma once
// The results of teams and squads. First the heroes pose, then the rewards follow.

#include "battle/triggers/effect_handle.h"
#include "battle_ui/results/award_panel.h"
#include "core/callback.h"
#include "ui/controls/single_request.h"

class FollowBtn;
class ModelView;
struct CharacterCompleteInfo;
struct GameInfo;

using CompleteInfos = List<Ref<CharacterCompleteInfo>>;

// A panel's animation sets these at the moment at which it tells the outcome.
class GameCompletePanelAnimationParam : public Component {
 public:
  bool myDoPlayLose = false, myDoPlayWin = false;
  COMPONENT(GameCompletePanelAnimationParam, Component, myDoPlayLose, myDoPlayWin)
};

// The card of one player. As the buttons of the panel say, he can be liked or reported by it.
class CompleteCharacterItem : public Component {
 public:
  Weak<ModelView> myModelImage;
  virtual void Init(const Ref<CharacterCompleteInfo>& character, bool mvp);  // `mvp`: he was the best player
  void ShowLike(bool show);
  void ShowAccusation(bool show);
  void ShowAccused();  // the server has taken the report
  void Created() override;
  COMPONENT(CompleteCharacterItem, Component, myMvpObj, myModelImage, myScoreText, myNameText, myMaleObj, myFemaleObj,
            myAccusationObj, myAccusationBtn, myAccusationedObj, myLikeBtn, myLikeCount, myLikeObj)

 protected:
  Weak<Label> myNameText;

 private:
  bool IsOwn() const;
  void HandleOnClick();
  void HandleOnAccusationClick();
  void OnLikeClick();
  Weak<Node> myMvpObj, myMaleObj, myFemaleObj, myAccusationObj, myAccusationedObj, myLikeObj;
  Weak<Label> myScoreText, myLikeCount;
  Weak<Button> myAccusationBtn, myLikeBtn;
  Ref<CharacterCompleteInfo> myCharacterInfo;
  SingleRequest myRequest;
};

// A card of the player's own side.
class CompleteMeItem : public CompleteCharacterItem {
 public:
  void Init(const Ref<CharacterCompleteInfo>& character, bool mvp) override;
  COMPONENT(CompleteMeItem, CompleteCharacterItem, mySelfNameText, mySelfMaleObj, mySelfFemaleObj)

 private:
  // For the player's own card. The name takes the place of the usual one, the signs lie over the usual ones.
  Weak<Label> mySelfNameText;
  Weak<Node> mySelfMaleObj, mySelfFemaleObj;
};

class CompleteEnemyItem : public CompleteCharacterItem {
 public:
  COMPONENT(CompleteEnemyItem, CompleteCharacterItem)
};

// The base of the results in which heroes pose. The animation of such a panel tells when, by myParam. The button to
// close it leads on to the rewards, if there are any, and then to the lobby.
class PosingCompletePanel : public Component {
 public:
  void Created() override;
  void EachFrame() override;
  COMPONENT(PosingCompletePanel, Component, myCloseBtn, myAccusationBtn, myAwardPanel, myAnimator, myWinAnimation,
            myLoseAnimation, myParam, myWinBgm, myLoseBgm)

 protected:
  // Lets the heroes strike the pose of winners or losers. Some poses begin with the panel. Those with a transition are
  // `delayed` until its animation says so.
  virtual void PlayCompleteAction(bool /*win*/, bool /*delayed*/) {}
  virtual void HandleOnAccusationClick() {}
  virtual void PlayAward() {}                 // goes on to the rewards
  void PlayOutcome(bool win, int32_t layer);  // `layer` of the animator
  void Pose(ModelView& view, const CharacterCompleteInfo& character, bool won, bool delayed);
  void InitAward(const RewardList& rewardList, const KeyReasons& moneyReason);
  Weak<Button> myAccusationBtn;
  Weak<Animator> myAnimator;

 private:
  void HandleOnCloseClick();
  Weak<Button> myCloseBtn;
  Weak<AwardPanel> myAwardPanel;
  Text myWinAnimation, myLoseAnimation;
  Weak<GameCompletePanelAnimationParam> myParam;
  Weak<Node> myWinBgm, myLoseBgm;
  bool myHasAward = false;
  bool myWinPlayed = false, myLosePlayed = false;  // the heroes have begun to move
  EffectHandle myPoses;
};

// A row of cards for each side.
class GameTeamCompletePanel : public PosingCompletePanel {
 public:
  void Created() override;
  void Init(const CompleteInfos& characterList, const Ref<CharacterCompleteInfo>& meCharacter, int32_t winFaction,
            const RewardList& rewardList, const List<int32_t>& mvpId, const KeyReasons& moneyReason,
            const GameInfo& gameInfo, bool isPrivate);
  void Show();
  COMPONENT(GameTeamCompletePanel, PosingCompletePanel, myAwardAnimation, myShowAnimation, myMePrefab, myEnemyPrefab,
            myMeSlot, myEnemySlot, myLikeBtn, myMeBg, myEnemyBg, myItemMinCount, myItemMaxCount, myItemWidths,
            myBgExtends, myItemSlotScale, myMeSlotPos, myEnemySlotPos)

 protected:
  // Lets the cards offer reports instead of likes. With `swapButtons` the button that did it makes way for the other
  // one.
  void SetAccusationMode(bool accusing, bool swapButtons);

 private:
  void PlayCompleteAction(bool meWin, bool delayed) override;
  void HandleOnAccusationClick() override;
  void PlayAward() override;
  void LayOut(int32_t perSide);  // the number of players on the larger side
  Text myAwardAnimation, myShowAnimation;
  Weak<Node> myMePrefab, myEnemyPrefab, myMeSlot, myEnemySlot, myMeBg, myEnemyBg;
  Weak<Button> myLikeBtn;
  // The layouts. Each is for sides of myItemMinCount to myItemMaxCount players; the lists go in parallel.
  List<int32_t> myItemMinCount, myItemMaxCount;
  List<float> myItemWidths, myBgExtends, myItemSlotScale;
  List<Vector2> myMeSlotPos, myEnemySlotPos;

  CompleteInfos myCharacterList;
  List<Weak<CompleteCharacterItem>> myCharacterItemList;
  int32_t myFaction = 0;
  bool myInited = false, myMeWin = false, myAccusationShow = false;
};

// The result of the teams after a fight against a boss.
class GameBossCompletePanel : public GameTeamCompletePanel {
 public:
  COMPONENT(GameBossCompletePanel, GameTeamCompletePanel)

 private:
  void HandleOnAccusationClick() override;
};

// Shows the best player of the match, before the result of the teams.
class GameCompleteMvpPanel : public Component {
 public:
  void Created() override;
  void Init(const CharacterCompleteInfo& mvp, Callback<void()> onClose);
  COMPONENT(GameCompleteMvpPanel, Component, myMvpModelSlot, myMvpText, myFeat, myCloseMvpBtn, myShareMVPBtn)

 private:
  Routine PlayAction(int32_t actionId);
  Weak<ModelView> myMvpModelSlot;
  Weak<Label> myMvpText;  // the player's name
  Weak<Label> myFeat;     // what he has done for his side
  Weak<Button> myCloseMvpBtn;
  Weak<Node> myShareMVPBtn;
  bool myInited = false;
  Callback<void()> OnClose;
};

// The player's squad with its placing, after a match in which many sides have fought until one was left.
class GameIndividualCompletePanel : public PosingCompletePanel {
 public:
  void Created() override;
  // `meCharacters` are the player's squad, `totalCharacters` all players of the match. `rank` counts from 0.
  void Init(const CompleteInfos& meCharacters, const CompleteInfos& totalCharacters, int32_t rank, bool win,
            const RewardList& rewardList, const KeyReasons& moneyReason, bool isPrivate);
  COMPONENT(GameIndividualCompletePanel, PosingCompletePanel, myRank, myRankImg1, myRankImg2, myRankImg3, myMale,
            myFemale, myNameText, myPlayerInfoBtn, myGender, myKillCount, myModelSlot, myWinLayer, myLoseLayer,
            myEndAnimation, myFitObj)

 private:
  void PlayCompleteAction(bool win, bool delayed) override;
  void HandleOnAccusationClick() override;
  void PlayAward() override;
  void ShowRank(int32_t rank);
  void ShowMember(int32_t slot, const CharacterCompleteInfo& member);
  void Instance_OnWindowChanged();
  Weak<Label> myRank;
  Weak<Node> myRankImg1, myRankImg2, myRankImg3, myFitObj;
  Ref<Sprite> myMale, myFemale;
  // One for each member of the squad.
  List<Weak<Label>> myNameText, myKillCount;
  List<Weak<FollowBtn>> myPlayerInfoBtn;
  List<Weak<Picture>> myGender;
  List<Weak<ModelView>> myModelSlot;
  int32_t myWinLayer = 0, myLoseLayer = 0;
  Text myEndAnimation;
  CompleteInfos meCharacterInfos;       // the squad
  CompleteInfos myTotalCharacterInfos;  // all but the player himself: whom he can report
};

// The result of a lesson, which shows only the rewards.
class GameGuideCompletePanel : public Component {
 public:
  void Init(const RewardList& rewardList, const KeyReasons& moneyReason);
  COMPONENT(GameGuideCompletePanel, Component, myAwardPanel, myWinBgm)

 private:
  Weak<AwardPanel> myAwardPanel;
  Weak<Node> myWinBgm;
  bool myInited = false;
};
