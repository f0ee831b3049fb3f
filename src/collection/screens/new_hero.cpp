// The moment of a new hero, alone among the rewards: he stands there with his great skill and can be chosen at once.

#include "account/me.h"
#include "collection/collection_requests.h"
#include "collection/screens/reward_dialogs.h"
#include "engine/ui/buttons.h"
#include "model/character_info.h"
#include "model/game_entity_manager.h"
#include "model/records.h"
#include "ui/dialogs/prompts.h"
#include "ui/texts/value_texts.h"

class NewHeroUI : public CollectionRewardItemUI {
 public:
  void Created() override;
  void Init(const ChestRewardData& data) override;
  COMPONENT(NewHeroUI, CollectionRewardItemUI, mySkillName, mySkillDesc, myChooseBtn)

 private:
  int32_t myHeroId = 0;
  Weak<SkillNameText> mySkillName;
  Weak<SkillDetailText> mySkillDesc;
  Weak<Button> myChooseBtn;
};
REGISTER_COMPONENT(NewHeroUI)

void NewHeroUI::Created() {
  myChooseBtn->OnClick.Add(this,
                           [this] { OperPlayerCollectionEquip::DoOperation(myHeroId, Prompts::WindowCloser(*this)); });
}

void NewHeroUI::Init(const ChestRewardData& data) {
  CollectionRewardItemUI::Init(data);
  myHeroId = data.Id;
  auto& hero = *GameEntityManager::GetInfo<CharacterInfo>(myHeroId);
  mySkillName->Init(hero.AngerSkillId);
  mySkillDesc->Init(hero.AngerSkillId, /*valuation=*/-1);
  bool hadHeroBefore = data.Agiotage != 0;  // He was given money in place of the hero.
  myChooseBtn->node->SetActive(!hadHeroBefore);
}
