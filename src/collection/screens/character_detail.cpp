#include "collection/screens/character_detail.h"

#include "account/me.h"
#include "battle_ui/entry/choice_lists.h"
#include "collection/collection_requests.h"
#include "collection/drawing_manager.h"
#include "collection/item_state.h"
#include "collection/new_marks.h"
#include "collection/screens/character_growth.h"
#include "collection/screens/character_unit.h"
#include "collection/screens/item_parts.h"
#include "collection/screens/model_panels.h"
#include "collection/time_limit_manager.h"
#include "engine/ui/scroll_view.h"
#include "model/character_info.h"
#include "model/game_entity_manager.h"
#include "shop/activity_manager.h"
#include "shop/screens/buy_confirm.h"
#include "sprays/screens/share_panels.h"
#include "sprays/share_manager.h"
#include "teams/team_requests.h"
#include "ui/lists/child_list_ui.h"
#include "ui/parts.h"
#include "ui/texts/value_texts.h"
#include "ui/widgets/item_widgets.h"

// A background of the hero's own, which lies over the usual one. The further the player turns the hero away, the more
// one sees of it.
class CharacterBg : public Component {
 public:
  void SetNormalBg(Graphic& normal) { myNormalBgRenderer = &normal; }
  void SetRotate(Vector3 rotate);  // by these angles the hero is turned
  void SetBgAlpha(float alpha);
  void EndAndDestroy();
  COMPONENT(CharacterBg, Component, myRenderer, myAlphaByRotate, myMaxBgAlpha)

 private:
  Weak<Graphic> myRenderer, myNormalBgRenderer;
  bool myAlphaByRotate = true;
  float myMaxBgAlpha = 0.8f;
};

// What one skill does.
class CharacterSkillInfo : public Component {
 public:
  void Init(int32_t skillId, int32_t valuation);  // `valuation` as for SkillDetailText::Init
  COMPONENT(CharacterSkillInfo, Component, myName, myDesc)

 private:
  Weak<SkillNameText> myName;
  Weak<SkillDetailText> myDesc;
};

// What one of the hero's drawings gives him.
class CharacterDrawingInfo : public Component {
 public:
  void Init(const DrawingInfo& info);
  MESSAGES(Init)
  COMPONENT(CharacterDrawingInfo, Component, myName, myDesc)

 private:
  Weak<Label> myName, myDesc;
};

// What a hero's skills do.
class CharacterDescPanel : public Component {
 public:
  static inline const List<int32_t> ExcludeSkillList = {12005};  // skills that aren't described
  void Init(int32_t characterId);
  COMPONENT(CharacterDescPanel, Component, mySkillListUI, Optional, myDrawListUI)

 private:
  Weak<ChildListUI> mySkillListUI;
  Weak<ChildListUI> myDrawListUI;  // Templates may have a list for drawings. It stays empty.
};

REGISTER_COMPONENT(UnlockRewardBtn)
REGISTER_COMPONENT(CharacterDetailPanel)
REGISTER_COMPONENT(CharacterBg)
REGISTER_COMPONENT(CharacterSkillInfo)
REGISTER_COMPONENT(CharacterDrawingInfo)
REGISTER_COMPONENT(CharacterDescPanel)

void UnlockRewardBtn::Created() {
  myButton->OnClick.Add(this, [this] { Buy(myRewardId); });
}

void UnlockRewardBtn::Buy(int32_t rewardId, Callback<void()> onSuc) { BuyConfirmPanel::AskToBuy(rewardId, onSuc); }

// ---- the window

// Whether a hero can be seen in it: it is a skin, or the hero himself.
static bool IsLook(const CollectionInfo& info) {
  return info.CollectionType == CollectionType::Character || info.CollectionType == CollectionType::CharacterSkin;
}

void CharacterDetailPanel::Open(int32_t characterOrSkinId) {
  bool isHero = ItemParts::InfoOf(characterOrSkinId).CharacterId == characterOrSkinId;
  int32_t look = isHero ? Me().GetSelectedSkin(characterOrSkinId) : characterOrSkinId;
  WindowManager::Open<CharacterDetailPanel>()->Init(look);
}

void CharacterDetailPanel::Created() {
  myTryBtn->OnClick.Add(this, &CharacterDetailPanel::Try);
  myEquipSkinBtn->OnClick.Add(this, [this] {
    OperPlayerCollectionEquip::DoOperation(myCharacterId, {this, &CharacterDetailPanel::UpdateStatus});
  });
  myShareHeroBtn->OnClick.Add(this,
                              [this] { WindowManager::Open<ShareHeroPanel>()->InitShareCharacter(myCharacterId); });
  myViewer->OnModelRotate.Add(this, [this](Vector3 rotate) {
    if (myCurrentCharacterBg) myCurrentCharacterBg->SetRotate(rotate);
  });
}

void CharacterDetailPanel::Enabled() {
  Parts::Play(myAnim, Parts::IsShown(myPropGo) ? myFadeinAnim : mySkillFadeinAnim);
  // The page comes back from below another window, which may have covered it before all was shown. When it is opened,
  // it is given a hero in the same frame, and that ends this.
  After(0, [this] { Init(myCharacterId); });
}

void CharacterDetailPanel::HandlePlayerUpdate() {
  Me().OnCollectionActive.Add(this, &CharacterDetailPanel::MainPlayer_OnCollectionActive);
  Me().OnCollectionEquip.Add(this, [this](auto&&...) { UpdateStatus(); });
  Me().OnCollectionRemove.Add(this, [this](Player&, int32_t, const CollectionInfo& info, int32_t) {
    if (IsLook(info)) UpdateStatus();  // A lent skin has run out.
  });
  if (!IsActive() || myLevelUpPanel->myClassId == 0) return;  // 0: no hero has been shown yet
  UpdateStatus();
  myLevelUpPanel->Init(myLevelUpPanel->myClassId);
  mySkillLevelUpPanel->Init(myLevelUpPanel->myClassId);
}

void CharacterDetailPanel::OnClose() {
  NewMarks().RemoveNewCollections(
      [this](const CollectionInfo& info) { return info.Id == myCharacterId || info.CharacterId == myCharacterId; });
}

void CharacterDetailPanel::Init(int32_t characterOrSkinId) {
  StopRoutines();
  Run(myRefresh, DoRefresh(characterOrSkinId, /*init=*/true));
  Run(mySkinListRefresh, DoRefreshSkinList(characterOrSkinId));
  if (myUnlockEffect) myUnlockEffect->SetVisible(false);
}

// Shows a hero or a skin, a part in each frame, so that none takes too long. With `init` the hero's level and skills
// are filled anew even if he is the same as before.
Routine CharacterDetailPanel::DoRefresh(int32_t characterId, bool init) {
  myCharacterId = characterId;
  LoadCharacterBg();
  myViewer->Show(characterId);
  co_await NextFrame();

  auto& info = ItemParts::InfoOf(characterId);
  RefreshButton();
  if (IsLook(info))
    myRewardNameText->Init(characterId);
  else
    LogUtils::Error("Init not character:{}", characterId);
  co_await NextFrame();

  // Another skin of the same hero changes nothing of his level and skills.
  int32_t hero = info.CharacterId;
  if (!init && hero == myLevelUpPanel->myClassId) co_return;
  myLevelUpPanel->Init(hero);
  mySkillLevelUpPanel->Init(hero);
  mySkillRedPoint->Init(hero);
  if (myDescPanel) myDescPanel->Init(hero);
}

Routine CharacterDetailPanel::DoRefreshSkinList(int32_t characterId) {
  Parts::Show(mySkinUnitList, false);
  mySkinScroll->SetNormalizedPosition(/*axis=*/1, /*position=*/1);  // to the begin
  co_await NextFrame();

  int32_t hero = ItemParts::InfoOf(characterId).CharacterId;
  List<int32_t> ids = {hero};  // His own look comes first.
  for (auto& skin : CollectionManager::GetCollectionsByType(CollectionType::CharacterSkin)) {
    bool isShown = !CollectionLimitManager::OnlyShowWhileGet(skin->Id) || Me().ExistCollection(skin->Id);
    if (skin->CharacterId == hero && isShown) ids.push_back(skin->Id);
  }

  for (int i = 0; i < ids.Count(); ++i) {
    if (!mySkinUnitList.HasIndex(i))
      mySkinUnitList.push_back(UIUtils::Instantiate(*mySkinUnit, *myGrid)->Get<SkinUnit>());
    auto& unit = *mySkinUnitList[i];
    unit.node->SetActive(true);
    unit.Init(ids[i]);
    unit.OnClick.Add(this, &CharacterDetailPanel::SkinUnit_OnClick);
    co_await NextFrame();
  }

  // By now the player may have chosen another look than `characterId`.
  int selected = std::max(0, ids.IndexOf(myCharacterId));
  Select(*mySkinUnitList[selected]);
  mySkinScroll->SetNormalizedPosition(/*axis=*/1, ScrollPositionOf(selected, ids.Count()));
}

float CharacterDetailPanel::ScrollPositionOf(int32_t selected, int32_t count) {
  constexpr int32_t kInSight = 3;  // how many skins one sees at a time
  if (selected < kInSight || count <= kInSight) return 1;
  if (selected >= count - kInSight) return 0;
  return 1 - static_cast<float>(selected - 1) / static_cast<float>(count - kInSight);
}

void CharacterDetailPanel::Select(SkinUnit& unit) {
  if (mySelectedSkin) mySelectedSkin->UpdateSelected(/*selected=*/false);
  mySelectedSkin = &unit;
  unit.UpdateSelected(/*selected=*/true);
}

void CharacterDetailPanel::SkinUnit_OnClick(SkinUnit& unit) {
  if (unit.myClassId != myCharacterId) Run(myRefresh, DoRefresh(unit.myClassId, /*init=*/false));
  Select(unit);
  try {  // The skin is chosen by now, whatever goes wrong with its mark.
    NewMarks().RemoveNewCollectionsById(unit.myClassId);
  } catch (const std::exception& error) {
    LogUtils::Error("NofifyClickCollectionError:{}", error.what());
  }
}

void CharacterDetailPanel::RefreshButton() {
  for (auto* part :
       {mySkinUnlockBtn->node, myUnlockBtn->node, myUnlockCostText->node, myStateText->node, myEquipSkinBtn->node})
    part->SetActive(false);
  auto& info = ItemParts::InfoOf(myCharacterId);
  bool isOwned = Me().ExistCollection(info.Id);
  bool hasPictureToShare = info.CollectionType == CollectionType::Character ||
                           ShareManager::ShareSkins.contains(info.Id) || ShareManager::ShareSkins2.contains(info.Id);
  Parts::Show(myShareHeroBtn, isOwned && hasPictureToShare);
  ShowTimeLeft(info);
  Parts::Show(myOwnNotice, isOwned);  // Once the item is owned, a template with this notice shows nothing else.
  if (Parts::IsShown(myOwnNotice) || !IsLook(info)) return;

  auto tell = [this](const Text& state) {
    myStateText->text = state;
    Parts::Show(myStateText, true);
  };
  bool isHero = info.CollectionType == CollectionType::Character;
  if (!isOwned && !ItemState::CanBuyNow(info)) return tell(NotForSaleText(info.Id));
  if (!isHero && !Me().ExistCollection(info.CharacterId))
    return tell(LanguageManager::GetText("CharacterDetailPanel.needCharacter"));
  if (isOwned) {
    bool isWorn = Me().IsCollectionEquip(info.Id, info.CollectionType);
    bool isChosenHero = Me().CharacterClassId == info.CharacterId;
    if (isWorn && isChosenHero) return tell(LanguageManager::GetText("collection_equiped"));
    return Parts::Show(myEquipSkinBtn, true);
  }

  auto& buy = isHero ? myUnlockBtn : mySkinUnlockBtn;
  Parts::Show(buy, true);
  Parts::Show(myUnlockCostText, true);
  buy->Init(info.Id);
  myUnlockCostText->Init(info.Id);
}

// Tells how long the player still has a lent look. That, and the price, is drawn anew when it changes.
void CharacterDetailPanel::ShowTimeLeft(const CollectionInfo& info) {
  constexpr int64_t kMinute = 60'000;
  Text timeLeft = ItemParts::TimeLeft(info);
  Parts::Show(myTimeLeftText, !timeLeft.empty());
  Parts::SetText(myTimeLeftText, timeLeft);
  DateTime nextChange = timeLeft.empty() ? ActivityManager::Instance()->NextChange()
                                         : TimeManager::GetDateTime().AddMilliseconds(kMinute);
  myNextRefresh.Set(*this, nextChange, [this] { RefreshButton(); });
}

void CharacterDetailPanel::UpdateStatus() {
  if (myCharacterId == 0) return;  // No hero has been shown yet.
  for (auto& unit : mySkinUnitList) unit->UpdateStatus();
  RefreshButton();
}

// The player has got something. The effect celebrates whatever it is, not only what this window sells.
void CharacterDetailPanel::MainPlayer_OnCollectionActive(Player&, int32_t, const CollectionInfo& info, int32_t) {
  UpdateStatus();
  if (info.Id == myLevelUpPanel->myClassId) {  // The player has the shown hero now, and can raise him.
    myLevelUpPanel->Init(info.Id);
    mySkillLevelUpPanel->Init(info.Id);
  }
  if (myUnlockEffect) {
    myUnlockEffect->SetVisible(false);  // An effect begins anew when it is shown.
    myUnlockEffect->SetVisible(true);
  }
}

// Starts the match in which one can try out a hero or a skin that one doesn't have.
void CharacterDetailPanel::Try() {
  constexpr int32_t kTryOutGame = 24;
  constexpr int32_t kNoEntry = -1;
  constexpr int32_t kNoWeapon = 0;
  auto start = [&] {
    OperStartGame::DoOperation(kTryOutGame, GameListType::Private, kNoEntry, myCharacterId, kNoWeapon);
  };
  myRequest.Run(start, myTryBtn);
}

// ---- its background

void CharacterDetailPanel::LoadCharacterBg() {
  Text name = Format("bg_{0}", myCharacterId);
  if (myCurrentCharacterBg && myCurrentCharacterBg->node->name == name) return myCurrentCharacterBg->SetRotate({});
  if (myCurrentCharacterBg) myCurrentCharacterBg->EndAndDestroy();
  myCurrentCharacterBg = nullptr;
  if (!myBgCharacterIds.contains(myCharacterId)) return;
  auto* background = UIUtils::Instantiate(*ResourceManager::LoadPrefab("CharacterBg/" + name)->Root(), *myBgSlot);
  background->name = name;
  myCurrentCharacterBg = background->Get<CharacterBg>();
  myCurrentCharacterBg->SetNormalBg(*myNormalBgRenderer);
  myCurrentCharacterBg->SetRotate({});
}

// With myAlphaByRotate the background is unseen behind a hero who faces the player, and full when he has turned away.
void CharacterBg::SetRotate(Vector3 rotate) {
  float turn = std::abs(rotate.y);
  float degreesFromFront = std::min(turn, 360 - turn);
  SetBgAlpha((myAlphaByRotate ? degreesFromFront / 180 : 1) * myMaxBgAlpha);
}

void CharacterBg::SetBgAlpha(float alpha) {
  myNormalBgRenderer->color.a = 1 - alpha;
  myRenderer->color.a = alpha;
}

void CharacterBg::EndAndDestroy() {
  SetBgAlpha(0);
  node->Destroy();
}

// ---- descriptions

void CharacterDescPanel::Init(int32_t characterId) {
  mySkillListUI->Clear();
  if (myDrawListUI) myDrawListUI->Clear();
  auto& hero = *GameEntityManager::GetInfo<CharacterInfo>(characterId);
  // The valuation is a grade that is shown behind the text.
  auto add = [this](int32_t skill, int32_t valuation) {
    if (!ExcludeSkillList.contains(skill))
      mySkillListUI->Instantiate()->Get<CharacterSkillInfo>()->Init(skill, valuation);
  };
  constexpr int32_t kNoValuation = -1;
  add(hero.AngerSkillId, hero.SkillValuation);
  add(hero.NormalSkillId, kNoValuation);
}

void CharacterSkillInfo::Init(int32_t skillId, int32_t valuation) {
  myName->Init(skillId);
  myDesc->Init(skillId, valuation);
}

void CharacterDrawingInfo::Init(const DrawingInfo& info) {
  myName->text = LanguageManager::GetText(Format("{0}_name_collection", info.Id));
  myDesc->text = info.GetDesc();
}
