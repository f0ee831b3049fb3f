#pragma once
// The results of teams and squads: the heroes pose, and then the awards follow.

#include "battle/triggers/effect_handle.h"
#include "battle_ui/results/award_panel.h"
#include "core/callback.h"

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

// The card of one player. It can be liked or, in the other mode, reported.
class CompleteCharacterItem : public Component {
 public:
  Weak<ModelView> myModelImage;
  virtual void Init(const Ref<CharacterCompleteInfo>& character, bool mvp);
  void ShowLike(bool show);
  void ShowAccusation(bool show);
  void ShowAccused();  // once the report has been answered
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
};

class CompleteMeItem : public CompleteCharacterItem {
 public:
  void Init(const Ref<CharacterCompleteInfo>& character, bool mvp) override;
  COMPONENT(CompleteMeItem, CompleteCharacterItem, mySelfNameText, mySelfMaleObj, mySelfFemaleObj)

 private:
  Weak<Label> mySelfNameText;  // these on the player's own card
  Weak<Node> mySelfMaleObj, mySelfFemaleObj;
};

class CompleteEnemyItem : public CompleteCharacterItem {
 public:
  COMPONENT(CompleteEnemyItem, CompleteCharacterItem)
};

// What those have in common whose heroes pose to an animation, and that end with the awards.
class PosingCompletePanel : public Component {
 public:
  void Created() override;
  void EachFrame() override;
  COMPONENT(PosingCompletePanel, Component, myCloseBtn, myAccusationBtn, myAwardPanel, myAnimator, myWinAnimation,
            myLoseAnimation, myParam, myWinBgm, myLoseBgm)

 protected:
  virtual void PlayCompleteAction(bool /*win*/, bool /*transition*/) {}
  virtual void HandleOnAccusationClick() {}
  virtual void PlayAward() {}
  void PlayOutcome(bool win, int32_t layer);
  void Pose(ModelView& view, const CharacterCompleteInfo& character, bool won, bool transition);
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
  bool myHasAward = false, myWinPlayed = false, myLosePlayed = false;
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
  void SetAccusationMode(bool accusing, bool swapButtons);

 private:
  void PlayCompleteAction(bool meWin, bool transition) override;
  void HandleOnAccusationClick() override;
  void PlayAward() override;
  void LayOut(int32_t perSide);
  Text myAwardAnimation, myShowAnimation;
  Weak<Node> myMePrefab, myEnemyPrefab, myMeSlot, myEnemySlot, myMeBg, myEnemyBg;
  Weak<Button> myLikeBtn;
  // The layouts, by how many players a side has.
  List<int32_t> myItemMinCount, myItemMaxCount;
  List<float> myItemWidths, myBgExtends, myItemSlotScale;
  List<Vector2> myMeSlotPos, myEnemySlotPos;

  CompleteInfos myCharacterList;
  List<Weak<CompleteCharacterItem>> myCharacterItemList;
  int32_t myFaction = 0;
  bool myInited = false, myMeWin = false, myAccusationShow = false;
};

class GameBossCompletePanel : public GameTeamCompletePanel {
 public:
  COMPONENT(GameBossCompletePanel, GameTeamCompletePanel)

 private:
  void HandleOnAccusationClick() override;
};

class GameCompleteMvpPanel : public Component {
 public:
  void Created() override;
  void Init(const CharacterCompleteInfo& mvp, Callback<void()> onClose);
  COMPONENT(GameCompleteMvpPanel, Component, myMvpModelSlot, myMvpText, myCloseMvpBtn, myShareMVPBtn)

 private:
  Routine PlayAction(int32_t actionId);
  Weak<ModelView> myMvpModelSlot;
  Weak<Label> myMvpText;
  Weak<Button> myCloseMvpBtn;
  Weak<Node> myShareMVPBtn;
  bool myInited = false;
  Callback<void()> OnClose;
};

// The player's squad of a battle royale, with its placing.
class GameIndividualCompletePanel : public PosingCompletePanel {
 public:
  void Created() override;
  void Init(const CompleteInfos& meCharacters, const CompleteInfos& totalCharacters, int32_t rank, bool win,
            const RewardList& rewardList, const KeyReasons& moneyReason, bool isPrivate);
  COMPONENT(GameIndividualCompletePanel, PosingCompletePanel, myRank, myRankImg1, myRankImg2, myRankImg3, myMale,
            myFemale, myNameText, myPlayerInfoBtn, myGender, myKillCount, myModelSlot, myWinLayer, myLoseLayer,
            myEndAnimation, myFitObj)

 private:
  void PlayCompleteAction(bool win, bool transition) override;
  void HandleOnAccusationClick() override;
  void PlayAward() override;
  void ShowRank(int32_t rank);
  void ShowMember(int32_t slot, const CharacterCompleteInfo& member);
  void Instance_OnWindowChanged();
  Weak<Label> myRank;
  Weak<Node> myRankImg1, myRankImg2, myRankImg3, myFitObj;
  Ref<Sprite> myMale, myFemale;
  List<Weak<Label>> myNameText, myKillCount;  // these five by slot
  List<Weak<FollowBtn>> myPlayerInfoBtn;
  List<Weak<Picture>> myGender;
  List<Weak<ModelView>> myModelSlot;
  int32_t myWinLayer = 0, myLoseLayer = 0;
  Text myEndAnimation;
  CompleteInfos meCharacterInfos, myTotalCharacterInfos;  // the squad; all others, who can be reported
};

// Only the awards.
class GameGuideCompletePanel : public Component {
 public:
  void Init(const RewardList& rewardList, const KeyReasons& moneyReason);
  COMPONENT(GameGuideCompletePanel, Component, myAwardPanel, myWinBgm)

 private:
  Weak<AwardPanel> myAwardPanel;
  Weak<Node> myWinBgm;
  bool myInited = false;
};
