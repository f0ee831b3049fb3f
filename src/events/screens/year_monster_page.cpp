// The page of the card duel. The player drags a card onto the monster. The server plays it, and replies with a list of
// steps, which are then shown one after the other: PlayReplies. Until they have been shown, the page draws the state
// from before the reply.

#include <deque>

#include "account/ask_again.h"
#include "engine/animator.h"
#include "engine/renderer.h"
#include "engine/tween.h"
#include "events/screens/event_page.h"
#include "events/year_monster.h"
#include "lobby/ui_models.h"
#include "model/game_player.h"
#include "progression/task_manager.h"
#include "ui/windows/window_name.h"

using namespace event_page;

class YearMonsterRulePanel : public CelebrationRulePanel {
 public:
  static Ptr<YearMonsterRulePanel> Popup(int32_t celId);
  void EachFrame() override;
  COMPONENT(YearMonsterRulePanel, CelebrationRulePanel, myContent, myContentPosList)

 private:
  void InitReward(int32_t celId);
  Weak<Node> myContent;
  List<float> myContentPosList;  // by row: how far the content must be scrolled until the row's rewards are shown
  List<Weak<Node>> rewardGos;    // by row: the node with its rewards
};
REGISTER_COMPONENT(YearMonsterRulePanel)

Ptr<YearMonsterRulePanel> YearMonsterRulePanel::Popup(int32_t celId) {
  auto panel = WindowManager::Open<YearMonsterRulePanel>(WindowName::YEAR_MONSTER_RULE_PANEL);
  panel->InitText(YearMonsterManager::myRule);
  panel->InitReward(celId);
  return panel;
}

void YearMonsterRulePanel::EachFrame() {
  for (int32_t i = 0; i < std::min(rewardGos.Count(), myContentPosList.Count()); ++i)
    rewardGos[i]->SetActive(myContent->LocalPosition().y > myContentPosList[i]);
}

void YearMonsterRulePanel::InitReward(int32_t celId) {
  List<Prize> prizes;
  for (auto& monster : CelebrationManager::GetInfo(celId)->Config<YearMonsterConfig>().Monsters)
    prizes.push_back({LanguageManager::GetText(monster.Rare ? "稀有年兽奖励" : "普通年兽奖励"), monster.RewardId});
  rewardGos = InitPrizes(prizes);  // EachFrame hides those to which the player hasn't scrolled.
}

class CelebrationYearMonsterPanel;

// A card in the player's hand, or the monster's only one. The page's template keeps the monster's from being touched.
class CelebrationYearMonsterPanelCard : public Component, public IDragHandler {
 public:
  // `index` is the card's place in the hand of `c`.
  void Init(CelebrationYearMonsterPanel& panel, const Ref<YearMonsterCharacter>& c, int32_t index);
  bool CanPlay() const;
  void Created() override;
  void Disabled() override;
  void OnBeginDrag(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnEndDrag(PointerEvent& event) override;
  COMPONENT(CelebrationYearMonsterPanelCard, Component, myBgParent, myIconParent, myDesc, myTaskDesc, myTaskProgress,
            myDiamondBtn, myDeactiveGos, Optional, myActiveGos)

 private:
  void OnDiamondClick();
  void Play();
  void GoHome();

  Weak<Node> myBgParent, myIconParent;  // Of their children one is shown: by the card's Quality, and by its Icon.
  Weak<Label> myDesc, myTaskDesc, myTaskProgress;
  Weak<Button> myDiamondBtn;
  List<Weak<Node>> myActiveGos, myDeactiveGos;
  Weak<CelebrationYearMonsterPanel> myPanel;
  Ref<YearMonsterCharacter> myChar;
  int32_t myIndex = 0;
  bool myAva = false;  // The player has earned or bought the right to play it.
  bool draging = false;
  std::optional<Vector3> oldPos;  // where it lies in the hand
};

class CelebrationYearMonsterPanel : public CelebrationDrawPanel {
 public:
  void Created() override;
  void Enabled() override;
  void Disabled() override;
  COMPONENT(CelebrationYearMonsterPanel, CelebrationDrawPanel, myMonsterSlider, myMonsterSliderDefence, myMonsterHp,
            myMonsterDef, myMonsterDefGo, myMonsterCardParent, myMonsterHintGo, myMonsterHintText, myMonsterDropArea,
            myMonsterRare, myMonsterRoundIcon, myMonsterDeadText, myMonsterEffects, myMonsterView, myMonsterAnimator,
            myMonsterRenderer, myMonsterMaterials1, myMonsterMaterials2, myHpImage, myHpImageDefence, myHp, myDef,
            myDefGo, myDefEffect, myCardParent, myRoundIcon, myEffects, myActions, myRestartBtn, myMask, myQBtn)

 private:
  friend class CelebrationYearMonsterPanelCard;
  using Reply = Ref<YearMonsterCardPlayResponse>;
  const YearMonsterConfig& Duel() const;
  void AskForTodaysGame();
  void AskForGame(int32_t type);  // an OperPlayerYearMonsterInit::Type
  void RefreshImpl() override;
  void ShowMonster(const Ref<YearMonsterCharacter>& monster);
  void SetHp(bool isMonster, int32_t hp, int32_t def);
  void SetActionCount(int32_t count);              // cards that the player can still play in this round
  void SetRoundIcons(float mine, float monsters);  // How far each side's sign is unfolded, 0 to 1.
  void CardPlaySuccess(const Reply& rep);
  Routine PlayReplies();
  Routine PlayStep(List<int32_t> step);
  Routine PlayChangeRoundIcon(bool isMyRound);
  Routine PlayChangeHp(bool isMonster, int32_t toHp, int32_t toDef);
  Routine PlayAttackAnim(Text trigger);
  void PlayEffect(bool isMonster, const Text& name);
  void HideAllEffects();

  Weak<Slider> myMonsterSlider, myMonsterSliderDefence;
  Weak<Label> myMonsterHp, myMonsterDef, myMonsterHintText, myHp, myDef;
  Weak<Node> myMonsterDefGo, myMonsterCardParent, myMonsterHintGo, myMonsterRare, myMonsterRoundIcon, myMonsterDeadText;
  Weak<Picture> myMonsterDropArea, myHpImage, myHpImageDefence;
  List<Weak<Node>> myMonsterEffects, myEffects;
  Weak<ModelView> myMonsterView;
  Weak<Animator> myMonsterAnimator;
  Weak<Renderer> myMonsterRenderer;
  List<Ref<Material>> myMonsterMaterials1, myMonsterMaterials2;  // how a common monster looks, and a rare one
  Weak<Node> myDefGo, myDefEffect, myCardParent, myRoundIcon, myActions, myMask;
  Weak<Button> myRestartBtn, myQBtn;

  // The duel as far as the page has shown it. It is a copy, so PlayChangeHp can alter it step by step.
  Ref<PlayerYearMonsterInfo> myYMInfo;
  int32_t myActionCount = 0;
  bool myPlayPending = false;     // A card was played, and the server hasn't replied yet.
  bool myPlaying = false;         // The steps of replies are being shown.
  std::deque<Reply> waitingReps;  // replies whose steps are yet to be shown
};
REGISTER_COMPONENT(CelebrationYearMonsterPanelCard)
REGISTER_COMPONENT(CelebrationYearMonsterPanel)

// ---- a card

static void ShowOnlyChild(Node& parent, int32_t index) {  // With -1 it shows none.
  for (auto* child : parent.Children()) child->SetActive(child->SiblingIndex() == index);
}

void CelebrationYearMonsterPanelCard::Created() {
  myDiamondBtn->OnClick.Add(this, &CelebrationYearMonsterPanelCard::OnDiamondClick);
}

void CelebrationYearMonsterPanelCard::Disabled() {
  if (!draging) return;
  // The hand is hidden while the player holds one of its cards, as the page is left or an earlier card ends the duel.
  draging = false;
  myPanel->myMonsterDropArea->color = {};
  GoHome();
}

void CelebrationYearMonsterPanelCard::Init(CelebrationYearMonsterPanel& panel, const Ref<YearMonsterCharacter>& c,
                                           int32_t index) {
  myPanel = &panel;
  myChar = c;
  myIndex = index;
  auto cfg = c->Cards.HasIndex(index) ? YearMonsterManager::GetCardCfg(c->Cards[index]->Id) : nullptr;
  node->SetActive(bool(cfg));
  if (!cfg) return;
  ShowOnlyChild(*myBgParent, cfg->Quality);
  ShowOnlyChild(*myIconParent, cfg->Icon);
  myDesc->text = TextOrItself(cfg->Desc);
  auto task = Celebration_YearMonster::FindTask(Me(), *c->Cards[index]);
  auto info = task ? task->Info() : nullptr;
  myTaskDesc->text = info ? TextOrItself(info->Desc) : "";
  myTaskProgress->text = info ? OutOf(task->CompletedTimes, info->CompleteTimes()) : "";
  myAva = Celebration_YearMonster::CanPlay(Me(), *c->Cards[index]);
  Parts::Show(myActiveGos, myAva);
  Parts::Show(myDeactiveGos, !myAva);
  if (!oldPos) oldPos = node->LocalPosition();  // where GoHome takes the card when it isn't played
  GoHome();
}

void CelebrationYearMonsterPanelCard::GoHome() {
  if (draging) return;
  node->SetLocalScale(1);
  node->SetLocalPosition(*oldPos);
}

bool CelebrationYearMonsterPanelCard::CanPlay() const { return myAva && !myPanel->myYMInfo->IsOver(); }

void CelebrationYearMonsterPanelCard::OnBeginDrag(PointerEvent& event) {
  if (!CanPlay()) return LogUtils::Debug("!CanPlay()");
  if (myPanel->myPlayPending) return LogUtils::Debug("myPanel.myPlayPending");
  if (myPanel->myActionCount <= 0) return LogUtils::Debug("myPanel.myActionCount <= 0");
  draging = true;
  OnDrag(event);
}

void CelebrationYearMonsterPanelCard::OnDrag(PointerEvent& event) {
  if (!draging) return;
  Vector2 position = node->Parent()->rect->ScreenToLocal(event.position);
  node->SetLocalPosition({position.x, position.y, 0});
  auto& area = *myPanel->myMonsterDropArea;
  area.color = area.node->rect->ContainsPixel(event.position) ? Color{1, 0, 0, 1} : Color{};
}

void CelebrationYearMonsterPanelCard::OnEndDrag(PointerEvent& event) {
  if (!draging) return;
  draging = false;
  auto& area = *myPanel->myMonsterDropArea;
  area.color = {};  // white again; OnDrag paints it red while the card is over it
  if (area.node->rect->ContainsPixel(event.position))
    Play();
  else
    GoHome();
}

void CelebrationYearMonsterPanelCard::Play() {
  auto& page = *myPanel;
  node->SetLocalScale(0);  // The card is gone at once. If the server refuses it, it comes back.
  page.myPlayPending = true;
  page.SetActionCount(page.myActionCount - 1);
  auto refused = [this] {
    myPanel->myPlayPending = false;
    myPanel->SetActionCount(myPanel->myActionCount + 1);
    GoHome();
    if (!myPanel->myPlaying) myPanel->Refresh();  // PlayReplies doesn't do that while a card waits for its reply.
  };
  auto showsError = [this] { return !myPanel->myPlaying; };  // No dialog may cover the steps that are being shown.
  OperPlayerYearMonsterPlay::DoOperation(page.myCelebrationId, myIndex, {this, showsError},
                                         {&page, &CelebrationYearMonsterPanel::CardPlaySuccess}, {this, refused});
}

void CelebrationYearMonsterPanelCard::OnDiamondClick() {
  if (myPanel->myPlaying || myPanel->myPlayPending) return LogUtils::Debug("myPanel.myPlaying");
  auto& cfg = *YearMonsterManager::GetCardCfg(myChar->Cards[myIndex]->Id);
  // A player who has enough cards for this round already is told so before he pays. An empty slot counts twice here, so
  // he can be told a little early. That does no harm, as he can buy the card all the same.
  int32_t plays = myPanel->Duel().Me.ActionCount;
  int32_t cards = myChar->EmptyCardCount();
  for (auto& card : myChar->Cards)
    if (card->IsEmpty() || Celebration_YearMonster::CanPlay(Me(), *card)) ++cards;
  Text question = cards < plays ? LanguageManager::GetText("year_monster_diamond_confirm", cfg.Diamond)
                                : LanguageManager::GetText("year_monster_diamond_confirm2", plays, cfg.Diamond);
  auto buy = [this, id = cfg.Id] {
    // A card that was played before may have ended the round. Others are dealt then, at other prices.
    auto duel = CelebrationUtils::GetCelebrationPlayerData<PlayerYearMonsterInfo>(Me(), myPanel->myCelebrationId);
    if (myPanel->myPlayPending || duel->Me->Cards[myIndex]->Id != id) return;
    OperPlayerYearMonsterBuyCard::DoOperation(myPanel->myCelebrationId, myIndex, id,
                                              {myPanel.get(), &CelebrationPanelBase::Refresh});
  };
  ConfirmDialog::Popup(question, {this, [=, this] { myPanel->myRequest.Run(buy); }});
}

// ---- the table

void CelebrationYearMonsterPanel::Created() {
  myRestartBtn->OnClick.Add(
      this, [this] { myRequest.Run([this] { AskForGame(OperPlayerYearMonsterInit::Restart); }, myRestartBtn); });
  myQBtn->OnClick.Add(this, [this] { YearMonsterRulePanel::Popup(myCelebrationId); });
  // The monster is part of the page's template, and is put where the model view shows it.
  myMonsterAnimator->node->SetParent(&myMonsterView->Slot(), /*keepWorld=*/false);
}

void CelebrationYearMonsterPanel::Enabled() {
  // The page may have been hidden while a card waited for its reply. AskForTodaysGame would then do nothing.
  myPlayPending = false;
  AskForTodaysGame();
  AskAgainWhenBack(*this, &CelebrationYearMonsterPanel::AskForTodaysGame);
}

void CelebrationYearMonsterPanel::AskForTodaysGame() {
  if (!myPlaying && !myPlayPending) AskForGame(OperPlayerYearMonsterInit::Look);
}

void CelebrationYearMonsterPanel::Disabled() {
  // Replies that haven't been shown won't be any more. If one of them has rewards, these are shown by the base class.
  for (auto& rep : std::exchange(waitingReps, {}))
    if (!rep->CollectionList.empty()) waitCollectionList = rep->CollectionList;
  myPlaying = false;  // PlayReplies ends with the page, and can't do this any more.
  HideAllEffects();
  CelebrationDrawPanel::Disabled();
}

const YearMonsterConfig& CelebrationYearMonsterPanel::Duel() const { return Config<YearMonsterConfig>(); }

// Look begins a duel if one is due today, Restart one for a player who has lost.
void CelebrationYearMonsterPanel::AskForGame(int32_t type) {
  OperPlayerYearMonsterInit::DoOperation(myCelebrationId, type, {this, [this](bool changed) {
                                                                   if (changed) Refresh();
                                                                 }});
}

void CelebrationYearMonsterPanel::RefreshImpl() {
  auto info = State<PlayerYearMonsterInfo>();
  if (!info) return;
  myYMInfo = info;
  ShowMonster(info->Monster);
  SetHp(/*isMonster=*/false, info->Me->Hp, info->Me->Def);
  myCardParent->SetActive(!info->IsOver());
  for (auto* view : myCardParent->Children())
    view->Get<CelebrationYearMonsterPanelCard>()->Init(*this, info->Me, view->SiblingIndex());
  Parts::Show(myRestartBtn, info->Me->Dead);
  if (info->Me->Dead)
    SetRoundIcons(/*mine=*/0, /*monsters=*/1);
  else
    SetRoundIcons(/*mine=*/1, /*monsters=*/0);
  SetActionCount(Duel().Me.ActionCount - info->Me->EmptyCardCount());  // Each card that he has played left a gap.
  myMask->SetActive(info->IsOver());
}

void CelebrationYearMonsterPanel::ShowMonster(const Ref<YearMonsterCharacter>& monster) {
  bool rare = Duel().GetCharCfg(monster->Id)->Rare;
  SetHp(/*isMonster=*/true, monster->Hp, monster->Def);
  // The monster shows one card: that of its next blow.
  ChildAt(myMonsterCardParent, 0).Get<CelebrationYearMonsterPanelCard>()->Init(*this, monster, /*index=*/0);
  auto next = monster->Dead || monster->Cards.empty() ? nullptr : YearMonsterManager::GetCardCfg(monster->Cards[0]->Id);
  myMonsterHintGo->SetActive(bool(next));
  if (next) myMonsterHintText->text = LanguageManager::GetText("year_monster_attack_hint_0", TextOrItself(next->Name));
  Parts::Show(myMonsterAnimator, !monster->Dead);
  myMonsterDeadText->SetActive(monster->Dead);
  myMonsterRare->SetActive(rare && !monster->Dead);
  myMonsterRenderer->materials = rare ? myMonsterMaterials2 : myMonsterMaterials1;
}

void CelebrationYearMonsterPanel::SetHp(bool isMonster, int32_t hp, int32_t def) {
  int32_t full = isMonster ? Duel().GetCharCfg(myYMInfo->Monster->Id)->Hp : Duel().Me.Hp;
  // Behind the bar of the hit points a second one shows how far the defence reaches.
  float life = static_cast<float>(hp) / static_cast<float>(std::max(full, 1));
  float guarded = life + static_cast<float>(def) / static_cast<float>(std::max(full, 1));
  (isMonster ? myMonsterHp : myHp)->text = OutOf(hp, full);
  (isMonster ? myMonsterDef : myDef)->text = ToText(def);
  if (isMonster) {
    myMonsterSlider->SetValue(life);
    myMonsterSliderDefence->SetValue(guarded);
    Parts::Show(List<Weak<Node>>{myMonsterDef->node, myMonsterDefGo, myMonsterSliderDefence->node}, def > 0);
  } else {
    myHpImage->fillAmount = std::min(life, 1.f);
    myHpImageDefence->fillAmount = std::min(guarded, 1.f);
    Parts::Show(List<Weak<Node>>{myDef->node, myDefGo, myHpImageDefence->node, myDefEffect}, def > 0);
  }
}

void CelebrationYearMonsterPanel::SetActionCount(int32_t count) {
  myActionCount = count;
  auto marks = myActions->Children();
  for (auto* mark : marks) mark->SetActive(mark->SiblingIndex() >= std::ssize(marks) - count);
}

void CelebrationYearMonsterPanel::SetRoundIcons(float mine, float monsters) {
  myRoundIcon->SetLocalScale({mine, 1, 1});
  myMonsterRoundIcon->SetLocalScale({monsters, 1, 1});
}

// ---- playing an answer back

void CelebrationYearMonsterPanel::CardPlaySuccess(const Reply& rep) {
  myPlayPending = false;
  if (!IsActive()) {
    waitCollectionList = rep->CollectionList;
    return TryPopupReward();
  }
  HoldCountersBack(rep->CollectionList);  // They would tell the win before its blow is shown.
  waitingReps.push_back(rep);
  if (!myPlaying) Run(PlayReplies());
}

Routine CelebrationYearMonsterPanel::PlayReplies() {
  myPlaying = true;
  while (!waitingReps.empty()) {
    Reply rep = waitingReps.front();
    waitingReps.pop_front();
    waitCollectionList = rep->CollectionList;  // Only the reply that ends the duel has any, and none follows that.
    for (auto& step : rep->ReadAll()) co_await PlayStep(step);
  }
  myPlaying = false;
  TryPopupReward();
  if (!myPlayPending) Refresh();  // A card that waits for its reply would come back into the hand. Its reply refreshes.
}

// A step is a YMStep and its values. The first value is a side: 0 the player, 1 the monster. With Play that side plays
// a card, whose id follows. With SubHp and AddHp that side is hit or helped; the change, its new hit points and its new
// defence follow. Of the kinds that aren't handled here nothing is seen.
Routine CelebrationYearMonsterPanel::PlayStep(List<int32_t> step) {
  auto kind = static_cast<YMStep>(step[0]);
  bool isMonster = step.HasIndex(1) && step[1] > 0;
  if (kind == YMStep::RoundStart) {
    co_await PlayChangeRoundIcon(!isMonster);
    co_await Seconds(0.3);
  } else if (kind == YMStep::ClearAllCards && !isMonster) {
    ShowOnlyChild(*myCardParent, -1);
  } else if (kind == YMStep::Play && step.HasIndex(2)) {
    auto card = YearMonsterManager::GetCardCfg(step[2]);
    if (!card) co_return;
    PlayEffect(isMonster, card->Effect);
    if (isMonster && !card->Ani.empty()) co_await PlayAttackAnim(card->Ani);
  } else if ((kind == YMStep::SubHp || kind == YMStep::AddHp) && step.HasIndex(4)) {
    int32_t newHp = step[3];
    int32_t newDef = step[4];
    if (isMonster && kind == YMStep::SubHp) co_await PlayAttackAnim("hit");
    co_await PlayChangeHp(isMonster, newHp, newDef);
  }
}

// Each side has a sign that tells whose turn it is. One folds up, then the other unfolds.
Routine CelebrationYearMonsterPanel::PlayChangeRoundIcon(bool isMyRound) {
  LogUtils::Debug("round icon {}", isMyRound);
  return Tween::ZeroToOne(0.4f, Easing::Linear, [this, isMyRound](float part) {
    float ending = std::max(1 - 2 * part, 0.f);
    float beginning = std::max(2 * part - 1, 0.f);
    if (isMyRound)
      SetRoundIcons(beginning, ending);
    else
      SetRoundIcons(ending, beginning);
  });
}

// The defence changes first, then the hit points, as a blow takes them in this order.
Routine CelebrationYearMonsterPanel::PlayChangeHp(bool isMonster, int32_t toHp, int32_t toDef) {
  Ref side = isMonster ? myYMInfo->Monster : myYMInfo->Me;
  for (auto [value, to] : {std::pair(&side->Def, toDef), std::pair(&side->Hp, toHp)}) {
    if (*value == to) continue;
    co_await Tween::ZeroToOne(1, Easing::Linear, [&, from = *value](float part) {
      *value = static_cast<int32_t>(std::lerp(static_cast<double>(from), static_cast<double>(to), part));
      SetHp(isMonster, side->Hp, side->Def);
    });
    co_await Seconds(0.1);
  }
}

Routine CelebrationYearMonsterPanel::PlayAttackAnim(Text trigger) {
  myMonsterAnimator->SetTrigger(trigger);
  co_await Seconds(0.6);  // Most of the movement has been seen by then, and the next step can begin.
}

void CelebrationYearMonsterPanel::PlayEffect(bool isMonster, const Text& name) {
  for (auto& effect : isMonster ? myMonsterEffects : myEffects)
    if (effect->name == name) Parts::Replay(effect);
}

void CelebrationYearMonsterPanel::HideAllEffects() {
  Parts::Show(myMonsterEffects, false);
  Parts::Show(myEffects, false);
}
