#include "collection/screens/character_growth.h"

#include "account/me.h"
#include "account/screens/own_items.h"
#include "collection/collection_requests.h"
#include "collection/hero_level_manager.h"
#include "collection/screens/item_parts.h"
#include "collection/view_props.h"
#include "model/character_info.h"
#include "model/formula.h"
#include "model/game_entity_manager.h"
#include "presentation/ui_sound.h"
#include "protocol/source_operate.h"
#include "ui/controls/ugui_event_listener.h"
#include "ui/dialogs/prompts.h"
#include "ui/parts.h"
#include "ui/texts/value_texts.h"
#include "ui/windows/second_tap_cover.h"

// A point for all the heroes that the player has. It counts their skills that can be raised, so that the lobby's badge
// comes back when there are more than the player has left behind.
class CharacterSkillRedPointAll : public CharacterSkillRedPoint {
 public:
  int32_t WaitingCount() override { return MeManager::MainPlayer() ? CountUpgrades() : 0; }
  COMPONENT(CharacterSkillRedPointAll, CharacterSkillRedPoint)

 private:
  bool CanUpgradeAny() const override { return CountUpgrades() > 0; }
  static int32_t CountUpgrades();
};

REGISTER_COMPONENT(CharacterSkillRedPoint)
REGISTER_COMPONENT(CharacterSkillRedPointAll)
REGISTER_COMPONENT(CharacterLevelUpPanel)
REGISTER_COMPONENT(CharacterSkillIconLevel)
REGISTER_COMPONENT(CharacterSkillLevelUpPanel)

static bool OwnsHero(int32_t classId) { return Me().ExistCollection(classId, CollectionType::Character); }

// ---- the red points

static bool CanUpgrade(int32_t skillId) { return HeroSkillLevelManager::CanUpgrade(Me(), skillId); }

void CharacterSkillRedPoint::Init(int32_t characterId, const List<int32_t>& ids) {
  myCharacterId = characterId;
  myIds = ids.IsAbsent() ? HeroSkillLevelManager::GetSkillByHero(characterId) : ids;
  Refresh();
}

// Called with each new record of the player, whose events must be listened to anew. With myUpdate set, EachFrame checks
// the skills again.
void CharacterSkillRedPoint::HandlePlayerUpdate() {
  auto cameOrWent = [this](Player&, int32_t, const CollectionInfo& info, int32_t) {
    myUpdate |= info.CollectionType == CollectionType::SkillBook || info.CollectionType == CollectionType::Character;
  };
  Me().OnCollectionActive.Add(this, cameOrWent);
  Me().OnCollectionRemove.Add(this, cameOrWent);
  Me().OnSkillLevelUpdate.Add(this, [this](int32_t, int32_t) { myUpdate = true; });
  Refresh();
}

// One reward can bring many books, so the skills are checked only once a frame.
void CharacterSkillRedPoint::EachFrame() {
  if (!myUpdate) return;
  myUpdate = false;
  if (MeManager::MainPlayer()) Refresh();
}

void CharacterSkillRedPoint::Refresh() {
  Show(CanUpgradeAny());
  Parts::Show(myContent, CanShow());
}

bool CharacterSkillRedPoint::CanUpgradeAny() const {
  return OwnsHero(myCharacterId) && std::ranges::any_of(myIds, CanUpgrade);
}

int32_t CharacterSkillRedPointAll::CountUpgrades() {
  int64_t count = 0;
  for (auto& [hero, entries] : Me().FindCollectionsByType(CollectionType::Character))
    count += std::ranges::count_if(HeroSkillLevelManager::GetSkillByHero(hero), CanUpgrade);
  return static_cast<int32_t>(count);
}

// ---- the hero's level

void CharacterLevelUpPanel::Created() {
  Parts::SetSprite(myCostIcon, UIUtils::GetPlayerItemSpriteName(PlayerItemType::Essences));
  myLevelUpBtn->onDown.Add(this, [this](Node&) {
    // The hero comes some frames after the page.
    if (!myAwaitsReply && myClassId != 0) Run(myFill, PourEssences());
  });
  myLevelUpBtn->onUp.Add(this, [this](Node&) { LevelUpEnd(); });
}

void CharacterLevelUpPanel::Disabled() { LevelUpEnd(); }

void CharacterLevelUpPanel::Init(int32_t classId) {
  LevelUpEnd();  // It still sends what the player was giving to the hero in myClassId.
  myClassId = classId;
  myLevel = Me().CalcHeroLevel(classId);
  myAddLevel = 0;
  UpdateProp(/*init=*/true);
  myLevelUpParent->SetActive(OwnsHero(classId));
  myExp = static_cast<float>(Me().GetHeroExp(classId));
  myBaseExp = myLevel > 1 ? HeroLevelManager::GetLevelExp(classId, myLevel) : 0;  // The first level begins at 0.
  myNextExp = HeroLevelManager::GetLevelExp(classId, myLevel + 1);
  myEssences = Me().GetPlayerItem(PlayerItemType::Essences);
  RefreshUI();

  // The player may be given essences while he looks at the hero.
  Me().OnPlayerItemUpdate.Add(this, [this](Player&, PlayerItemType type, DCSourceOperate, int32_t) {
    if (type != PlayerItemType::Essences || myIsHeld || myAwaitsReply) return;
    myEssences = Me().GetPlayerItem(type);
    RefreshUI();
  });
}

void CharacterLevelUpPanel::UpdateProp(bool init) {
  auto level = HeroLevelManager::GetInfo(myClassId, ShownLevel());
  auto valueOf = [&](PropType type) {
    return Formula::GetProp(GameEntityManager::GetInfo<CharacterInfo>(myClassId)->PropDict, type) +
           (level ? level->Props.Get(type) : 0);
  };
  int32_t hp = valueOf(PropType::MaxHp);
  bool hasGrown = hp != myHp;
  myHp = hp;
  if (hasGrown && !init) {
    Parts::Play(myAnim, myLevelUpAnim);
    if (myLvUpSound) myLvUpSound->Play();
  }

  // The values of the same hero count up to the new ones. Those of another hero are there at once.
  bool isOtherHero = myPropsOwner != myClassId;
  myPropsOwner = myClassId;
  auto show = [isOtherHero](RollIntText& counter, int32_t value) {
    if (isOtherHero)
      counter.Init(value);
    else
      counter.UpdateValue(value);
  };
  show(*myHpText, hp);
  // The number looks like one of health. What it means stands below its name: the share of a weapon's damage that this
  // hero does.
  int32_t attack = valueOf(PropType::AttackScale);
  show(*myAtkText, attack / 10);
  myAtkShareText->text = LanguageManager::GetText("hero_attack_share", ViewPropCfgManager::GetPercentText(attack));
}

void CharacterLevelUpPanel::RefreshUI() {
  bool full = ShownLevel() >= Const::HERO_MAX_LEVEL;
  myLevelUpObj->SetActive(!full);
  myFullLevelObj->SetActive(full);
  if (full) return;
  int32_t left = myEssences - static_cast<int32_t>(myUsedEss);
  myLevelText->text = Format("Lv {0}", ShownLevel());
  myExpText->text = Format("{0}/{1}", static_cast<int32_t>(myExp) - myBaseExp, myNextExp - myBaseExp);
  myExpSlider->SetRange(static_cast<float>(myBaseExp), static_cast<float>(myNextExp));
  myExpSlider->SetValue(std::trunc(myExp));
  myCostText->text = ToText(left);
  // The player's counter of essences only looks as if they were spent: that happens when he lets go.
  if (auto counter = MePlayerItemUI::GetInstance(PlayerItemType::Essences); counter && myIsHeld)
    counter->TempChangeValue(left, DCSourceOperate::HeroLevelUpCost);
}

Routine CharacterLevelUpPanel::PourEssences() {
  constexpr float kBeyond = 0.1f;  // A step may go so far beyond its goal, so that no rounding keeps it short of that.
  auto forThisLevel = [this](const List<float>& seconds) { return seconds[std::min(myAddLevel, seconds.Count() - 1)]; };
  Init(myClassId);
  myIsHeld = true;
  Parts::Play(myLoopAnim, myLevelUpLoopAnim);
  if (myExpUpSound) myExpUpSound->Play();

  // One essence is one point of experience. `speed` is how many flow in a second.
  auto essences = static_cast<float>(myEssences);
  float speed = static_cast<float>(myNextExp - myBaseExp) / forThisLevel(myLevelUpTimes);
  for (;;) {
    auto goal = static_cast<float>(myNextExp);
    float step = std::min({FrameTime::delta * speed, essences - myUsedEss + kBeyond, goal - myExp + kBeyond});
    myUsedEss += step;
    myExp += step;
    if (myUsedEss >= essences) break;  // If this has gained a level, the reply shows it.

    bool hasGainedLevel = myExp >= goal;
    if (hasGainedLevel) {
      ++myAddLevel;
      myBaseExp = myNextExp;
      UpdateProp(/*init=*/false);
      if (ShownLevel() >= Const::HERO_MAX_LEVEL) break;
      myNextExp = HeroLevelManager::GetLevelExp(myClassId, ShownLevel() + 1);
      speed = (static_cast<float>(myNextExp) - myExp) / forThisLevel(myLevelUpTimes);
    }
    RefreshUI();
    co_await (hasGainedLevel ? Seconds(forThisLevel(myLevelUpDelays)) : NextFrame());
  }
  LevelUpEnd();
}

void CharacterLevelUpPanel::LevelUpEnd() {
  if (!myIsHeld) return;
  myIsHeld = false;
  myFill.Stop();
  Parts::Play(myLoopAnim, myLevelUpLoopEndAnim);
  if (myExpUpSound) myExpUpSound->Stop();
  auto used = static_cast<int32_t>(myUsedEss);  // Only whole essences are spent.
  myUsedEss = 0;
  myAwaitsReply = used >= 1;
  if (myAwaitsReply)
    return OperPlayerHeroLevelUp::DoOperation(myClassId, used, {this, &CharacterLevelUpPanel::HandleReply});

  // Nothing was used, perhaps because the player has no essences at all.
  if (auto counter = MePlayerItemUI::GetInstance(PlayerItemType::Essences)) counter->TempChangeEnd();
  if (myEssences < 1) Prompts::Toast("Essences_not_enough");
}

// Whatever the server has said, the panel and the counter of essences go back to what the player's record tells.
void CharacterLevelUpPanel::HandleReply(int32_t errCode) {
  myAwaitsReply = false;
  Prompts::ToastError(errCode);
  Init(myClassId);
  if (auto counter = MePlayerItemUI::GetInstance(PlayerItemType::Essences)) counter->TempChangeEnd();
}

// ---- the hero's skills

void CharacterSkillIconLevel::Created() {
  myBtn->OnClick.Add(this, [this] { OnClick(*this); });
}

void CharacterSkillIconLevel::Init(int32_t characterId, int32_t skillId) {
  myRedPoint->Init(characterId, {skillId});
  SkillId = skillId;
  Parts::SetSprite(myIcon, GameEntityManager::GetEntityInfo(skillId)->Icon);
  myLevelText->text = Format("Lv{0}", Me().GetSkillLevel(skillId));
  myNameText->text = LanguageManager::GetText(Format("{0}_name", skillId));
  SetSelected(false);
}

void CharacterSkillIconLevel::SetSelected(bool selected) {
  Parts::Show(mySelectedObj, selected);
  Parts::Show(myUnSelectedObj, !selected);
}

void CharacterSkillLevelUpPanel::Created() {
  myLevelUpButton->OnClick.Add(this, &CharacterSkillLevelUpPanel::Upgrade);
  for (auto& icon : myIconList) icon->OnClick.Add(this, &CharacterSkillLevelUpPanel::Select);
}

void CharacterSkillLevelUpPanel::Init(int32_t classId) {
  myClassId = classId;
  myIcon = nullptr;  // The icons now stand for other skills.
  auto& skills = HeroSkillLevelManager::GetSkillByHero(classId);
  for (int i = 0; i < myIconList.Count(); ++i) {
    Parts::Show(myIconList[i], skills.HasIndex(i));
    if (skills.HasIndex(i)) myIconList[i]->Init(classId, skills[i]);
  }
  myLevelUpParent->SetActive(OwnsHero(classId) && !skills.empty());
  mySkillDescText->text = "";
  if (!skills.empty()) Select(*myIconList[0]);

  // The player may be given books while he looks at the skills.
  Me().OnCollectionActive.Add(this, [this](Player&, int32_t, const CollectionInfo& info, int32_t) {
    if (myIcon && info.CollectionType == CollectionType::SkillBook) ShowSkill();
  });
}

void CharacterSkillLevelUpPanel::Select(CharacterSkillIconLevel& icon) {
  if (myIcon) myIcon->SetSelected(false);
  myIcon = &icon;
  icon.SetSelected(true);
  ShowSkill();
}

void CharacterSkillLevelUpPanel::ShowSkill() {
  int32_t level = Me().GetSkillLevel(myIcon->SkillId);
  auto& levelInfo = *HeroSkillLevelManager::GetInfo(myIcon->SkillId, level);
  mySkillDescText->text = LanguageManager::GetText(levelInfo.Desc);
  bool full = level >= HeroSkillLevelManager::GetMaxLevel(myIcon->SkillId);
  myFullLevelObj->SetActive(full);
  myLevelUpObj->SetActive(!full);
  if (full) return;

  // The number of books has two labels: one for a player who has enough, and a red one.
  int32_t ownedBooks = Me().GetCollectionAmount(levelInfo.CostId);
  bool hasTooFew = ownedBooks < levelInfo.CostCount;
  Parts::SetSprite(myCostIcon, ItemParts::InfoOf(levelInfo.CostId).Icon);
  UIUtils::EnableButton(*myLevelUpButton, !hasTooFew);
  Parts::Show(myCostCountText, !hasTooFew);
  Parts::Show(myCostLessCountText, hasTooFew);
  auto& countText = hasTooFew ? myCostLessCountText : myCostCountText;
  countText->text = Format("{0}/{1}", ownedBooks, levelInfo.CostCount);
}

void CharacterSkillLevelUpPanel::Upgrade() {
  int32_t skillId = myIcon->SkillId;
  if (!HeroSkillLevelManager::CanUpgrade(Me(), skillId)) return Prompts::Toast("CharacterSkillLevelUpPanel.cost");
  auto answered = [=, this](int32_t errCode) { HandleReply(skillId, errCode); };
  myRequest.Run([&] { OperPlayerHeroSkillUpgrade::DoOperation(skillId, {this, answered}); });
  // The reply may come between two quick taps. The second one would then pay for another level.
  SecondTapCover::Start();
}

// By the time of the answer another skill may be chosen, so the raised one is looked for.
void CharacterSkillLevelUpPanel::HandleReply(int32_t skillId, int32_t errCode) {
  bool isRaised = !Prompts::ToastError(errCode);
  for (int i = 0; i < myIconList.Count(); ++i) {
    if (myIconList[i]->SkillId != skillId) continue;
    myIconList[i]->Init(myClassId, skillId);
    if (!isRaised || !myLvUpEffects.HasIndex(i)) continue;
    auto& effect = myLvUpEffects[i];
    Parts::Play(myAnim, effect.Anim);
    for (size_t k = 0; k < effect.Prefabs.size(); ++k) UIUtils::Instantiate(*effect.Prefabs[k], *effect.Slots[k]);
    if (myLvUpSound) myLvUpSound->Play();
  }
  if (myIcon) Select(*myIcon);  // draws the present skill anew
}
