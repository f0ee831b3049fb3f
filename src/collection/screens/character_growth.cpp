#include "collection/screens/character_growth.h"

#include "account/me.h"
#include "account/screens/own_items.h"
#include "collection/collection_requests.h"
#include "collection/hero_level_manager.h"
#include "collection/screens/item_parts.h"
#include "model/character_info.h"
#include "model/formula.h"
#include "model/game_entity_manager.h"
#include "presentation/ui_sound.h"
#include "ui/controls/ugui_event_listener.h"
#include "ui/dialogs/prompts.h"
#include "ui/parts.h"

// For all the heroes that the player has.
class CharacterSkillRedPointAll : public CharacterSkillRedPoint {
 public:
  COMPONENT(CharacterSkillRedPointAll, CharacterSkillRedPoint)

 private:
  bool CanUpgradeAny() const override;
};

REGISTER_COMPONENT(CharacterSkillRedPoint)
REGISTER_COMPONENT(CharacterSkillRedPointAll)
REGISTER_COMPONENT(CharacterLevelUpPanel)
REGISTER_COMPONENT(CharacterSkillIconLevel)
REGISTER_COMPONENT(CharacterSkillLevelUpPanel)

static bool OwnsHero(int32_t classId) { return Me().ExistCollection(classId, CollectionType::Character); }

// ---- the dots

static bool CanUpgradeOneOf(const List<int32_t>& skills) {
  return std::ranges::any_of(skills, [](int32_t skill) { return HeroSkillLevelManager::CanUpgrade(Me(), skill); });
}

void CharacterSkillRedPoint::Init(int32_t characterId, const List<int32_t>& ids) {
  myCharacterId = characterId;
  myIds = ids.IsAbsent() ? HeroSkillLevelManager::GetSkillByHero(characterId) : ids;
  Refresh();
}

void CharacterSkillRedPoint::HandlePlayerUpdate() {
  auto cameOrWent = [this](Player&, int32_t, const CollectionInfo& info, int32_t) {
    myUpdate |= info.CollectionType == CollectionType::SkillBook || info.CollectionType == CollectionType::Character;
  };
  Me().OnCollectionActive.Add(this, cameOrWent);
  Me().OnCollectionRemove.Add(this, cameOrWent);
  Me().OnSkillLevelUpdate.Add(this, [this](int32_t, int32_t) { myUpdate = true; });
  Refresh();
}

void CharacterSkillRedPoint::EachFrame() {
  if (std::exchange(myUpdate, false) && MeManager::MainPlayer()) Refresh();
}

void CharacterSkillRedPoint::Refresh() {
  Show(CanUpgradeAny());
  Parts::Show(myContent, CanShow());
}

bool CharacterSkillRedPoint::CanUpgradeAny() const { return OwnsHero(myCharacterId) && CanUpgradeOneOf(myIds); }

bool CharacterSkillRedPointAll::CanUpgradeAny() const {
  return std::ranges::any_of(Me().FindCollectionsByType(CollectionType::Character), [](auto& hero) {
    return CanUpgradeOneOf(HeroSkillLevelManager::GetSkillByHero(hero.first));
  });
}

// ---- his level

void CharacterLevelUpPanel::Created() {
  Parts::SetSprite(myCostIcon, UIUtils::GetPlayerItemSpriteName(PlayerItemType::Essences));
  myLevelUpBtn->onDown.Add(this, [this](Node&) {
    if (!myAwaitsReply) Run(myFill, PourEssences());
  });
  myLevelUpBtn->onUp.Add(this, [this](Node&) { LevelUpEnd(); });
}

void CharacterLevelUpPanel::Disabled() { LevelUpEnd(); }

void CharacterLevelUpPanel::Init(int32_t classId) {
  LevelUpEnd();
  myClassId = classId;
  myLevel = Me().CalcHeroLevel(classId);
  myAddLevel = 0;
  UpdateProp(true);
  myLevelUpParent->SetActive(OwnsHero(classId));
  myExp = static_cast<float>(Me().GetHeroExp(classId));
  myBaseExp = myLevel > 1 ? HeroLevelManager::GetLevelExp(classId, myLevel) : 0;
  myNextExp = HeroLevelManager::GetLevelExp(classId, myLevel + 1);
  myEssences = Me().GetPlayerItem(PlayerItemType::Essences);
  RefreshUI();
}

void CharacterLevelUpPanel::UpdateProp(bool init) {
  auto level = HeroLevelManager::GetInfo(myClassId, ShownLevel());
  auto valueOf = [&](PropType type) {
    return Formula::GetProp(GameEntityManager::GetInfo<CharacterInfo>(myClassId)->PropDict, type) +
           (level ? level->Props.Get(type) : 0);
  };
  int32_t hp = valueOf(PropType::MaxHp);
  if (std::exchange(myHp, hp) != hp && !init) {
    Parts::Play(myAnim, myLevelUpAnim);
    if (myLvUpSound) myLvUpSound->Play();
  }
  myHpText->text = ToText(hp);
  myAtkText->text = ToText(valueOf(PropType::AttackScale) / 10);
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
  if (auto counter = MePlayerItemUI::GetInstance(PlayerItemType::Essences); counter && myIsHeld)
    counter->TempChangeValue(left, DCSourceOperate::HeroLevelUpCost);
}

Routine CharacterLevelUpPanel::PourEssences() {
  constexpr float kBeyond = 0.1f;  // so that no rounding keeps a step short of its goal
  auto ofLevel = [this](const List<float>& seconds) { return seconds[std::min(myAddLevel, seconds.Count() - 1)]; };
  Init(myClassId);
  myIsHeld = true;
  Parts::Play(myLoopAnim, myLevelUpLoopAnim);
  if (myExpUpSound) myExpUpSound->Play();
  auto essences = static_cast<float>(myEssences);
  for (float speed = static_cast<float>(myNextExp - myBaseExp) / ofLevel(myLevelUpTimes);;) {
    auto goal = static_cast<float>(myNextExp);
    float step = std::min({FrameTime::delta * speed, essences - myUsedEss + kBeyond, goal - myExp + kBeyond});
    myUsedEss += step;
    myExp += step;
    if (myUsedEss >= essences) break;
    bool gained = myExp >= goal;
    if (gained) {
      ++myAddLevel;
      myBaseExp = myNextExp;
      UpdateProp(false);
      if (ShownLevel() >= Const::HERO_MAX_LEVEL) break;
      myNextExp = HeroLevelManager::GetLevelExp(myClassId, ShownLevel() + 1);
      speed = (static_cast<float>(myNextExp) - myExp) / ofLevel(myLevelUpTimes);
    }
    RefreshUI();
    co_await (gained ? Seconds(ofLevel(myLevelUpDelays)) : NextFrame());
  }
  LevelUpEnd();
}

void CharacterLevelUpPanel::LevelUpEnd() {
  if (!std::exchange(myIsHeld, false)) return;
  myFill.Stop();
  Parts::Play(myLoopAnim, myLevelUpLoopEndAnim);
  if (myExpUpSound) myExpUpSound->Stop();
  auto used = static_cast<int32_t>(std::exchange(myUsedEss, 0.f));
  myAwaitsReply = used >= 1;
  if (myAwaitsReply)
    return OperPlayerHeroLevelUp::DoOperation(myClassId, used, {this, &CharacterLevelUpPanel::HandleReply});
  if (auto counter = MePlayerItemUI::GetInstance(PlayerItemType::Essences)) counter->TempChangeEnd();
  if (myEssences < 1) Prompts::Toast("Essences_not_enough");
}

void CharacterLevelUpPanel::HandleReply(int32_t errCode) {
  myAwaitsReply = false;
  Prompts::ToastError(errCode);
  Init(myClassId);
  if (auto counter = MePlayerItemUI::GetInstance(PlayerItemType::Essences)) counter->TempChangeEnd();
}

// ---- his skills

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
  myIcon = nullptr;
  auto& skills = HeroSkillLevelManager::GetSkillByHero(classId);
  for (int i = 0; i < myIconList.Count(); ++i) {
    Parts::Show(myIconList[i], skills.HasIndex(i));
    if (skills.HasIndex(i)) myIconList[i]->Init(classId, skills[i]);
  }
  myLevelUpParent->SetActive(OwnsHero(classId) && !skills.empty());
  mySkillDescText->text = "";
  if (!skills.empty()) Select(*myIconList[0]);
}

void CharacterSkillLevelUpPanel::Select(CharacterSkillIconLevel& icon) {
  if (myIcon) myIcon->SetSelected(false);
  myIcon = &icon;
  icon.SetSelected(true);
  ShowSkill();
}

void CharacterSkillLevelUpPanel::ShowSkill() {
  int32_t level = Me().GetSkillLevel(myIcon->SkillId);
  auto& now = *HeroSkillLevelManager::GetInfo(myIcon->SkillId, level);
  mySkillDescText->text = LanguageManager::GetText(now.Desc);
  bool full = level >= HeroSkillLevelManager::GetMaxLevel(myIcon->SkillId);
  myFullLevelObj->SetActive(full);
  myLevelUpObj->SetActive(!full);
  if (full) return;
  int32_t have = Me().GetCollectionAmount(now.CostId);
  bool lacking = have < now.CostCount;
  Parts::SetSprite(myCostIcon, ItemParts::InfoOf(now.CostId).Icon);
  UIUtils::EnableButton(*myLevelUpButton, !lacking);
  Parts::Show(myCostCountText, !lacking);
  Parts::Show(myCostLessCountText, lacking);
  (lacking ? myCostLessCountText : myCostCountText)->text = Format("{0}/{1}", have, now.CostCount);
}

void CharacterSkillLevelUpPanel::Upgrade() {
  int32_t skillId = myIcon->SkillId;
  if (!HeroSkillLevelManager::CanUpgrade(Me(), skillId)) return Prompts::Toast("CharacterSkillLevelUpPanel.cost");
  auto answered = [=, this](int32_t errCode) { HandleReply(skillId, errCode); };
  myRequest.Run([&] { OperPlayerHeroSkillUpgrade::DoOperation(skillId, {this, answered}); });
}

void CharacterSkillLevelUpPanel::HandleReply(int32_t skillId, int32_t errCode) {
  bool raised = !Prompts::ToastError(errCode);
  for (int i = 0; i < myIconList.Count(); ++i) {
    if (myIconList[i]->SkillId != skillId) continue;
    myIconList[i]->Init(myClassId, skillId);
    if (!raised || !myLvUpEffects.HasIndex(i)) continue;
    auto& effect = myLvUpEffects[i];
    Parts::Play(myAnim, effect.Anim);
    for (size_t k = 0; k < effect.Prefabs.size(); ++k) UIUtils::Instantiate(*effect.Prefabs[k], *effect.Slots[k]);
    if (myLvUpSound) myLvUpSound->Play();
  }
  if (myIcon) Select(*myIcon);
}
