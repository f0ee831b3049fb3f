// The moment of a new hero or costume, alone among the rewards: it has the whole screen, a hero tells what he can do,
// and both can be chosen at once.

#include "account/me.h"
#include "collection/collection_requests.h"
#include "collection/item_state.h"
#include "collection/screens/item_parts.h"
#include "collection/screens/reward_dialogs.h"
#include "engine/ui/buttons.h"
#include "model/character_info.h"
#include "model/game_entity_manager.h"
#include "model/records.h"
#include "ui/dialogs/prompts.h"
#include "ui/parts.h"
#include "ui/texts/value_texts.h"

class NewHeroSkill : public Component {
 public:
  void Init(int32_t skillId);
  COMPONENT(NewHeroSkill, Component, myIcon, mySkillName, mySkillDesc)

 private:
  Weak<Picture> myIcon;
  Weak<SkillNameText> mySkillName;
  Weak<SkillDetailText> mySkillDesc;
};

class NewHeroUI : public CollectionRewardItemUI {
 public:
  void Created() override;
  void Init(const ChestRewardData& data) override;
  COMPONENT(NewHeroUI, CollectionRewardItemUI, mySkills, myMemo, myChooseBtn)

 private:
  int32_t myLook = 0;                 // the hero or costume
  List<Weak<NewHeroSkill>> mySkills;  // his great skill, and the one with a button of its own
  Weak<Label> myMemo;                 // a sentence about a costume
  Weak<Button> myChooseBtn;
};

REGISTER_COMPONENT(NewHeroSkill)
REGISTER_COMPONENT(NewHeroUI)

void NewHeroSkill::Init(int32_t skillId) {
  constexpr int32_t kNoValuation = -1;  // The text else ends with a letter that tells how good the skill is.
  Parts::SetSprite(myIcon, GameEntityManager::GetEntityInfo(skillId)->Icon);
  mySkillName->Init(skillId);
  mySkillDesc->Init(skillId, kNoValuation);
}

void NewHeroUI::Created() {
  myChooseBtn->OnClick.Add(this,
                           [this] { OperPlayerCollectionEquip::DoOperation(myLook, Prompts::WindowCloser(*this)); });
}

void NewHeroUI::Init(const ChestRewardData& data) {
  CollectionRewardItemUI::Init(data);
  myLook = data.Id;
  auto& info = ItemParts::InfoOf(myLook);
  bool isHero = info.CollectionType == CollectionType::Character;
  Parts::Show(mySkills, isHero);
  Parts::Show(myMemo, !isHero);
  if (isHero) {
    auto& hero = *GameEntityManager::GetInfo<CharacterInfo>(myLook);
    mySkills[0]->Init(hero.AngerSkillId);
    mySkills[1]->Init(hero.NormalSkillId);
  } else {
    myMemo->text = ItemParts::Description(info);
  }
  bool hadItBefore = data.Agiotage != 0;  // The player was given money in place of it.
  // A costume can only be chosen by a player who has its hero. For a hero, `info.CharacterId` is his own id.
  myChooseBtn->node->SetActive(!hadItBefore && ItemState::IsOwned(Me(), ItemParts::InfoOf(info.CharacterId)));
}
