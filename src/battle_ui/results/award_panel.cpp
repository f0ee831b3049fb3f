#include "battle_ui/results/award_panel.h"

#include "account/me.h"
#include "account/player_level_manager.h"
#include "account/screens/player_icon.h"
#include "battle/match/lobby_manager.h"
#include "battle_ui/hud_utils.h"
#include "collection/collection_manager.h"
#include "engine/particles.h"
#include "engine/tween.h"
#include "model/game_complete.h"
#include "progression/screens/rank_setter.h"
#include "startup/my_scene_manager.h"
#include "ui/effects/widget_sound.h"
#include "ui/layout/free_size.h"
#include "ui/sprite_utils.h"

REGISTER_COMPONENT(AwardMoneyItem)
REGISTER_COMPONENT(AwardTotalMoney)
REGISTER_COMPONENT(AwardItem)
REGISTER_COMPONENT(AwardPanel)
REGISTER_COMPONENT(PunishPanel)

// If the session still holds the match, the server must be told first.
void LeaveResultScreen() {
  if (MeManager::MainGame())
    LobbyManager::ExitToLobby();
  else
    MySceneManager::Instance()->EnterLobbyScene();
}

static int32_t Interpolate(int64_t from, int64_t to, float part) {
  return static_cast<int32_t>(
      std::lerp(static_cast<double>(from), static_cast<double>(to), std::clamp(part, 0.f, 1.f)));
}

// ---- the lines and the sum

void AwardMoneyItem::Init(KeyReason reason, int32_t val, const Text& icon) {
  Init(LanguageManager::GetEnumName(reason), val, icon);
}

void AwardMoneyItem::Init(const Text& what, int32_t val, const Text& icon) {
  if (myReasonText) myReasonText->text = what;
  if (myIcon && !icon.empty()) myIcon->sprite = ResourceManager::LoadSprite(icon);
  myMoneyText->text = Format("+ {0}", val);
}

void AwardItem::Init(PlayerItemType type, int32_t amount) {
  bool isExp = type == PlayerItemType::Exp;
  TypeImage->sprite = SpriteUtils::GetPlayerItemTypeSprite(type);
  Parts::Show(TypeImage, !isExp || !ExpUnit);  // For experience some templates have a word in place of the icon.
  Parts::Show(ExpUnit, isExp);
  ShowNumber(AmountText, amount);
}

void AwardTotalMoney::Init(int32_t normalKey, int32_t poolKey, int32_t carnivalKey) {
  myNormalKey = normalKey;
  myPoolKey = poolKey;
  myCarnivalKey = carnivalKey;
  ShowCount();

  // The pool gives at most so many times what the match itself has given. One sign tells that it has given that much,
  // another one that it has given less.
  bool gaveMost = poolKey >= int64_t{normalKey} * Const::KEY_POOL_AWARD_TIMES;
  myTimesObj->SetActive(poolKey >= 1);
  myTimesCountText->text = Format("+{0}", poolKey);
  myTimesFullObj->SetActive(gaveMost);
  myTimesEmptyObj->SetActive(!gaveMost);

  int64_t base = int64_t{normalKey} + poolKey;
  myCarnivalObj->SetActive(carnivalKey > 0 && base > 0);
  if (base > 0)
    ShowNumber(myCarnivalText, (base + carnivalKey) / base);  // how many times as many the carnival makes of them
  myAnimator->Play(myStatName);
}

void AwardTotalMoney::EachFrame() {
  if (Value == myValue && CarnivalValue == myCarnivalValue) return;
  // The sound comes once, as the sum begins to grow.
  if (!mySoundPlay && myMoneyTotalSound) myMoneyTotalSound->Play();
  mySoundPlay = true;
  myValue = Value;
  myCarnivalValue = CarnivalValue;
  ShowCount();
}

void AwardTotalMoney::ShowCount() {
  constexpr float kFull = 0.999f;  // The animation may stop a little before 1.
  int64_t withPool = int64_t{myNormalKey} + myPoolKey;
  int32_t keys = myValue < kFull ? Interpolate(myNormalKey, withPool, myValue)
                                 : Interpolate(withPool, withPool + myCarnivalKey, myCarnivalValue);
  myMoneyText->text = Format("+ {0}", keys);
  myMoneyText->color = Color::Lerp(myPreColor, myPostColor, myValue);
}

// ---- the panel

void AwardPanel::Created() {
  if (myCloseBtn) myCloseBtn->OnClick.Add(this, &AwardPanel::HandleOnCloseClick);
}

void AwardPanel::Enabled() {
  if (myInited) Play();
}

Text AwardPanel::Int2String(int32_t value) { return Format(value >= 1 ? "+{0}" : "{0}", value); }
int32_t AwardPanel::AmountOf(PlayerItemType type) const { return myDict.Get(static_cast<int32_t>(type)); }

// The hero of the match can be a lent one. Outside of a result it is the one of the lobby.
static int32_t PlayedLook() {
  auto& played = GameCompleteManager::MeCharacter;
  return played && played->CharacterInfo ? played->CharacterInfo->ClassId : Me().GetSelectedSkin(Me().CharacterClassId);
}

void AwardPanel::Init(const RewardList& list, const KeyReasons& moneyReason) {
  myDict.clear();
  for (auto& reward : list)  // Each item comes once. Should it come again, its first entry counts.
    if (reward && !myDict.contains(reward->Id)) myDict[reward->Id] = reward->Amount;
  myKeyReason = moneyReason;

  auto& me = Me();
  if (myNameText) myNameText->text = me.Name;
  if (myFigure) myFigure->sprite = HeroFigureIn(PlayedLook(), /*cheers=*/GameCompleteManager::Win);
  if (myExpSlider) {
    myAwardExpText->text = Int2String(AmountOf(PlayerItemType::Exp));
    PostExp = me.Exp();  // The record has the reward already.
    PreExp = PostExp - MathUtils::Clamp(/*min=*/0, /*max=*/PostExp, AmountOf(PlayerItemType::Exp));
    ShowExp(PreExp);
  }
  if (myScoreParent) ShowGameScore();

  myInited = true;
  if (IsActive()) Play();
  if (myFreeSize) myFreeSize->ResizeTree();
}

// GameScore is the mark that the player has got for this match. A 0 isn't shown.
void AwardPanel::ShowGameScore() {
  myScoreParent->SetActive(GameCompleteManager::GameScore != 0);
  if (GameCompleteManager::GameScore == 0) return;
  myGameScoreText->text = Int2String(GameCompleteManager::GameScore);
  for (auto& [type, sprite] : myGameScoreSprits) {
    if (type != GameCompleteManager::CompleteGameInfo->GameType) continue;
    myScoreImage->sprite = sprite;
    break;
  }
}

void AwardPanel::ShowExp(int32_t exp) {
  int32_t level = PlayerLevelManager::CalcLevelByExp(exp);
  ShowNumber(myLevelText, level);
  myExpSlider->SetRange(static_cast<float>(PlayerLevelManager::GetLevelExp(level)),
                        static_cast<float>(PlayerLevelManager::GetLevelExp(level + 1)));
  myExpSlider->SetValue(static_cast<float>(exp));
}

void AwardPanel::Play() {
  // Called again when a window that has covered the panel is closed. The buttons to go on are then there at once.
  After(myPlayed ? 0 : myCloseBtnDelay, [this] {
    Parts::Show(myCloseBtn, true);
    Parts::Show(myDataBtn, true);
  });
  if (myPlayed) return ShowRest();
  myPlayed = true;

  if (!myExpSlider) return;  // Without a bar for the experience, the panel plays nothing of the following.
  After(myExpDelay, [this] { Parts::Show(myExpObj, true); });
  After(myExpEffectDelay, [this] { Parts::Show(myExpEffect, true); });
  Run(FillExp());

  ListRewards();
  PlayMedals();
}

void AwardPanel::ListRewards() {
  // After so many matches a day there are no more keys. A boss never brings any, but other things.
  bool canBringKeys = GameCompleteManager::CompleteType != GameCompleteType::Boss;
  if (myNoRewardObj && canBringKeys && Me().DailyDataEndCount > Const::NO_KEY_MAX_DAILY_GAME_COUNT)
    After(myMoneyStartTime, [this] { myNoRewardObj->SetActive(true); });
  else
    Run(myKeyReason.empty() ? ShowRewards() : ShowKeys());  // A match that gives keys tells what each part is for.
}

// The window that has covered the panel has also ended what was playing there. Now the player sees all of it without
// waiting.
void AwardPanel::ShowRest() {
  if (!myExpSlider) return;
  Parts::Show(myExpObj, true);
  Parts::Show(myExpEffect, true);
  ShowExp(PostExp);
  int32_t medals = std::min(AmountOf(PlayerItemType::Medal), myMedals.Count());
  for (int32_t i = 0; i < medals; ++i) myMedals[i]->SetActive(true);

  if (myHasListedAll) return;
  myMoneySlot->DestroyChildren();  // the lines that were there already
  myMoneyStartTime = myMoneyInterval = myMoneyTotalInterval = 0;
  ListRewards();
}

void AwardPanel::PlayMedals() {
  int32_t medals = AmountOf(PlayerItemType::Medal);
  for (int32_t i = 0; i < std::min({medals, myMedals.Count(), myMedalDelays.Count()}); ++i)
    After(myMedalDelays[i], [this, i] { myMedals[i]->SetActive(true); });
  for (int32_t i = 0; i < std::min({medals, myMedalEffects.Count(), myMedalEffectDelays.Count()}); ++i) {
    After(myMedalEffectDelays[i], [this, effect = myMedalEffects[i]] {
      Parts::Show(effect, true);
      if (effect)
        for (auto* particles : effect->GetAll<ParticleSystem>()) particles->Play();
      if (myMedalSound) myMedalSound->Play();
    });
  }
}

Routine AwardPanel::FillExp() {
  co_await Seconds(myExpFillDelay);
  if (myExpSound) myExpSound->Play();
  co_await Tween::ZeroToOne(myExpFillTime, Easing::Linear,
                            [this](float part) { ShowExp(Interpolate(PreExp, PostExp, part)); });
}

Routine AwardPanel::ShowKeys() {
  co_await Seconds(myMoneyStartTime);
  myMoneySlot->SetActive(true);
  int64_t normal = 0;
  for (auto [reason, amount] : myKeyReason) {
    if (reason == KeyReason::Pool || reason == KeyReason::Carnival) continue;  // These come with the sum below.
    normal += amount;
    AddCopy(*myMoneyPrefab, *myMoneySlot).Get<AwardMoneyItem>()->Init(reason, amount, /*icon=*/{});
    co_await Seconds(myMoneyInterval);
  }
  co_await Seconds(myMoneyTotalInterval);
  myMoneyTotalObj->SetActive(true);
  myMoneyTotalObj->Get<AwardTotalMoney>()->Init(static_cast<int32_t>(normal), myKeyReason.Get(KeyReason::Pool),
                                                myKeyReason.Get(KeyReason::Carnival));
  myHasListedAll = true;
}

// Whether a reward gets a line. Of the player's counters only coins, gems and essences do.
static bool IsListed(const CollectionInfo& row) {
  auto type = static_cast<PlayerItemType>(row.Id);
  return row.CollectionType != CollectionType::PlayerItem || type == PlayerItemType::Money ||
         type == PlayerItemType::Diamond || type == PlayerItemType::Essences;
}

Routine AwardPanel::ShowRewards() {
  co_await Seconds(myMoneyStartTime);
  myMoneySlot->SetActive(true);
  for (auto [id, amount] : myDict) {
    auto row = CollectionManager::GetCollectionInfo(id);
    if (!row || !IsListed(*row)) continue;
    AddCopy(*myMoneyPrefab, *myMoneySlot)
        .Get<AwardMoneyItem>()
        ->Init(LanguageManager::GetText(row->Name), amount, row->Icon);
    co_await Seconds(myMoneyInterval);
  }
  myHasListedAll = true;
}

void AwardPanel::HandleOnCloseClick() {
  // A window of the lobby may have such a panel, too; it is just closed.
  if (World::SceneName() == MySceneManager::Instance()->LobbyScene())
    return WindowManager::Instance()->Close(*node->GetAbove<PopupWindow>()->node);
  myCloseBtn->interactable = false;
  LeaveResultScreen();
}

void PunishPanel::Init(int32_t preRank, int32_t preScore, int32_t curRank, int32_t curScore) {
  int32_t season = Me().Season;
  myRankPre->SetRank(preRank, season);
  myPreRankStar->Init(preRank, preScore, season);
  myRankCur->SetRank(curRank, season);
  myCurRankStar->Init(curRank, curScore, season);
}
