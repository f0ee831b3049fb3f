// The windows in which the player chooses his hero for a match. Each pick goes to the game server, which also ends the
// choice: when all are ready, or the time is up.

#include "account/me.h"
#include "battle/control/command_requests.h"
#include "battle_ui/entry/choice_lists.h"
#include "battle_ui/hud/game_ui_base.h"
#include "battle_ui/hud_utils.h"
#include "collection/collection_requests.h"
#include "collection/item_state.h"
#include "collection/screens/character_unit.h"
#include "collection/screens/model_panels.h"
#include "core/containers.h"
#include "lobby/ui_models.h"
#include "model/game_modes.h"
#include "presentation/bgm.h"
#include "ui/controls/press_buttons.h"
#include "ui/controls/toggles.h"
#include "ui/dialogs/prompts.h"
#include "ui/effects/gray_ui.h"
#include "ui/widgets/countdown_ui.h"
#include "ui/widgets/item_widgets.h"
#include "ui/windows/window_opening.h"

class Button;
class CharacterGrid;
class CharacterUnit;
class CollectionModels;
class CountdownUI;
class IconPrefab;
class ModelView;
class MyToggle;
class MyToggleGroup;
class RawImage;
class SkinList;
class Toggle;
class UIBgm;

// What both windows have in common.
class CharacterChoicePanel : public Component {
 public:
  void Created() override;
  void Disabled() override;
  void EachFrame() override;
  COMPONENT(CharacterChoicePanel, Component, myConfirmBtn, myCountdownUI, myBgImage, myEmptyIcon, myCharacterGo,
            myCharacterSelector, myCharacterGrid, mySkinGo, mySkinList, mySkinToggle)

 protected:
  virtual int32_t CurrentSkin() const { return 0; }             // the look of the chosen hero; 0: none is chosen
  virtual void CharacterToggleChangeHandler(CharacterUnit*) {}  // another card is chosen; null: none is now
  virtual void MySkinList_OnSelected(int32_t /*skinId*/) {}
  virtual void HandleConfirmClicked() {}
  virtual void RefreshEnterButton();  // the button that confirms the choice

  void BeginChoice();                    // tells the server that the player is choosing, and starts the count-down
  void ChooseCard(CharacterUnit* card);  // null: none
  // Asks the server for a hero. `id` is that of the hero's look or of a trial card, `slot` his place in the line-up.
  void RequestCharacter(int32_t id, int32_t slot, Callback<void(int32_t errCode)> done);
  static void Equip(int32_t skinId);  // the hero wears that look from now on, also in the lobby
  void DoChangeCharacterEnd();        // tells the server that the choice is made
  void Close();
  Weak<Node> myQuestion;  // a question about the choice. It closes with this window.

  Weak<Button> myConfirmBtn;
  Weak<IconPrefab> myEmptyIcon;
  Weak<CharacterGrid> myCharacterGrid;
  Weak<SkinList> mySkinList;
  Weak<Toggle> mySkinToggle;
  int myOpenRequestCount = 0;  // requests without an answer; the choice can't be confirmed meanwhile

 private:
  void HandleOnSkinToggle(bool on);
  void CountDown();
  Weak<CountdownUI> myCountdownUI;
  int64_t myCountedSince = 0;  // when the choice began, in server time; 0: not known yet
  Weak<RawImage> myBgImage;
  Weak<Node> myCharacterGo, mySkinGo;
  Weak<MyToggleGroup> myCharacterSelector;
  Subscriptions mySubscriptions;
};

// The player chooses one hero, at the start of a match or for his next life.
class ChangeCharacterPanel : public CharacterChoicePanel {
 public:
  void Created() override;
  void Enabled() override;
  void Disabled() override;
  void SetSelected(int32_t id, int32_t experienceCardId);
  COMPONENT(ChangeCharacterPanel, CharacterChoicePanel, myCloseBtn, myExitBgm, myModelPanel)

 private:
  int32_t CurrentSkin() const override { return mySelectedCharacterId; }
  void CharacterToggleChangeHandler(CharacterUnit* card) override;
  void MySkinList_OnSelected(int32_t skinId) override;
  void HandleConfirmClicked() override;
  void RefreshEnterButton() override;
  void HandleCloseClicked();
  void ShowChosenCard();
  Weak<Button> myCloseBtn;
  Weak<UIBgm> myExitBgm;
  Weak<ModelView> myModelPanel;
  int32_t mySelectedCharacterId = 0, myExperienceCardId = 0;
};

// The player chooses several heroes, who will fight one after the other: one for each slot.
class SelectMultiCharacterPanel : public CharacterChoicePanel {
 public:
  void Created() override;
  void Enabled() override;
  void SelectSlot(int32_t slot);
  void SetSelected(int32_t id, int32_t slot);
  void SelectNextEmptySlot();
  COMPONENT(SelectMultiCharacterPanel, CharacterChoicePanel, myModels, mySlotSelecter, mySlotToggles, myUnSelectBtns)

 private:
  static const List<int32_t>& ChosenCharacterIds();  // by slot, 0 for an empty one; the match keeps them
  int32_t CurrentSkin() const override;
  void CharacterToggleChangeHandler(CharacterUnit* card) override;
  void MySkinList_OnSelected(int32_t skinId) override;
  void HandleConfirmClicked() override;
  void RefreshCards();
  Weak<CollectionModels> myModels;
  Weak<MyToggleGroup> mySlotSelecter;
  List<Weak<MyToggle>> mySlotToggles;
  List<Weak<Button>> myUnSelectBtns;
  int32_t myCurrentSlot = 0;
  bool myShowingSlot = false;  // the card is chosen by SelectSlot, not by the player
};

REGISTER_COMPONENT(CharacterChoicePanel)
REGISTER_COMPONENT(ChangeCharacterPanel)
REGISTER_COMPONENT(SelectMultiCharacterPanel)

static int32_t WornSkin(const CharacterUnit& card) { return Me().GetSelectedSkin(card.CharacterInfo->ClassId); }

void CharacterChoicePanel::Created() {
  myConfirmBtn->OnClick.Add(this, &CharacterChoicePanel::HandleConfirmClicked);
  myCharacterSelector->OnToggleSelected.Add(this, [this](MyToggle* toggle) {
    CharacterToggleChangeHandler(toggle ? toggle->node->Get<CharacterUnit>().get() : nullptr);
  });
  mySkinToggle->OnValueChanged.Add(this, &CharacterChoicePanel::HandleOnSkinToggle);
  mySkinList->OnSelected.Add(this, &CharacterChoicePanel::MySkinList_OnSelected);
  if (auto& game = MeManager::MainGame(); game && !game->Info()->PrepareBg.empty())
    myBgImage->texture = ResourceManager::LoadTexture(game->Info()->PrepareBg);
}

void CharacterChoicePanel::Disabled() { mySubscriptions.Clear(); }

void CharacterChoicePanel::Close() {
  if (myQuestion) WindowManager::Instance()->Close(*myQuestion);
  Prompts::CloseWindowOf(*this);
}

void CharacterChoicePanel::RefreshEnterButton() { myConfirmBtn->interactable = myOpenRequestCount == 0; }

void CharacterChoicePanel::BeginChoice() {
  bool first = !MeManager::MainCharacter();  // Only the choice before the match has a time limit.
  Parts::Show(myCountdownUI, first);
  if (first) CountDown();
  mySkinToggle->SetOn(false);  // The heroes are offered first, not their looks.
  mySubscriptions.Add(MeManager::Instance()->OnSelectCharacterEnd, this, [this](const Ref<GamePlayerInfo>& player) {
    if (player->PlayerId == Me().Id) Close();
  });
  mySubscriptions.Add(MeManager::MainGame()->OnGameComplete, this, &CharacterChoicePanel::Close);
  // Tells the server that this player is choosing. If he may not, the window closes.
  OperChangeCharacterStart::DoOperation({WindowOpening::UntilClosed(*this), [this](auto&, int32_t errCode) {
                                           if (errCode != 0) Close();
                                         }});
}

void CharacterChoicePanel::CountDown() {
  myCountedSince = MeManager::MainGame()->ChangeCharacterTime;  // 0 until the server has told it
  float elapsed = myCountedSince > 0 ? TimeManager::CalcTimeElapsed(myCountedSince) : 0;
  myCountdownUI->StartCountdown(std::max(0, static_cast<int32_t>(Const::CHANGE_CHARACTER_TIMEOUT - elapsed)));
}

// The count-down begins anew once the client knows when the choice began. A player who comes back in the middle of it
// learns that only after this window has opened.
void CharacterChoicePanel::EachFrame() {
  auto& game = MeManager::MainGame();
  if (game && myCountdownUI->IsActive() && game->ChangeCharacterTime != myCountedSince) CountDown();
}

void CharacterChoicePanel::ChooseCard(CharacterUnit* card) {
  myCharacterSelector->SetCurrentToggle(card ? card->node->Get<MyToggle>().get() : nullptr);
}

void CharacterChoicePanel::HandleOnSkinToggle(bool on) {
  mySkinGo->SetActive(on);
  myCharacterGo->SetActive(!on);
  if (on) mySkinList->Init(CurrentSkin());
}

void CharacterChoicePanel::Equip(int32_t skinId) {
  if (Me().GetSelectedSkin(ItemState::HeroOf(skinId)) != skinId) OperPlayerCollectionEquip::DoOperation(skinId);
}

void CharacterChoicePanel::RequestCharacter(int32_t id, int32_t slot, Callback<void(int32_t)> done) {
  ++myOpenRequestCount;
  RefreshEnterButton();
  OperChangeCharacter::DoOperation(id, slot, {this, [this, done](auto&, int32_t errCode) {
                                                --myOpenRequestCount;
                                                // The match may have ended meanwhile.
                                                if (MeManager::MainGame()) done(errCode);
                                                RefreshEnterButton();
                                              }});
}

// The window closes later: when the server tells all players that this one has chosen.
void CharacterChoicePanel::DoChangeCharacterEnd() {
  ++myOpenRequestCount;  // The button is off until the reply. After a refusal the player can press it again.
  RefreshEnterButton();
  OperChangeCharacterEnd::DoOperation(/*confirm=*/true, {this, [this] {
                                                           --myOpenRequestCount;
                                                           RefreshEnterButton();
                                                         }});
}

// ---- the choice of one hero

void ChangeCharacterPanel::Created() {
  CharacterChoicePanel::Created();
  if (!myCloseBtn) return;
  myCloseBtn->OnClick.Add(this, &ChangeCharacterPanel::HandleCloseClicked);
  node->Get<PopupWindow>()->OnEscapeClickEvent.Add(this, [this](PopupWindow&) {
    if (myCloseBtn->IsActive()) HandleCloseClicked();
  });
}

void ChangeCharacterPanel::Enabled() {
  if (!MeManager::MainGame()) return LogUtils::Error("ChangeCharacterPanel is shown without a match");
  auto me = GamePlayerInfo::Find(Me().Id);
  if (!me) return LogUtils::Error("ChangeCharacterPanel is shown to somebody who isn't in the match");
  Parts::Show(myCloseBtn, bool(MeManager::MainCharacter()));  // Only who has a hero already can keep him.
  SetSelected(me->CharacterClassId, me->ExperienceCardId);
  ShowChosenCard();
  BeginChoice();
}

void ChangeCharacterPanel::Disabled() {
  CharacterChoicePanel::Disabled();
  // The window has music of its own. Now that of the match plays again.
  if (myExitBgm && BgmManager::Instance()) myExitBgm->Play();
}

void ChangeCharacterPanel::SetSelected(int32_t id, int32_t experienceCardId) {
  int32_t hero = ItemState::HeroOf(id);
  bool isOtherHero = hero != ItemState::HeroOf(mySelectedCharacterId);
  bool hasLooks = hero > 0 && experienceCardId < 1;  // no skins for a hero on trial
  mySelectedCharacterId = id;
  myExperienceCardId = experienceCardId;
  mySkinToggle->interactable = hasLooks;
  // The player may have turned to the looks of the hero before, while the request for this one was open.
  if (!hasLooks) mySkinToggle->SetOn(false);
  if (mySkinToggle->IsOn() && isOtherHero) mySkinList->Init(id);
  myEmptyIcon->SetVisible(id < 1);
  if (id > 0)
    myModelPanel->Show(id);
  else
    myModelPanel->Clear();
  RefreshEnterButton();
}

// Choosing the card calls CharacterToggleChangeHandler, as a tap does. That sees that the player has this hero already.
void ChangeCharacterPanel::ShowChosenCard() {
  ChooseCard(myCharacterGrid->GetCharacterUnit(ItemState::HeroOf(mySelectedCharacterId), myExperienceCardId));
}

void ChangeCharacterPanel::RefreshEnterButton() {
  myConfirmBtn->interactable = myOpenRequestCount == 0 && mySelectedCharacterId > 0;
  myConfirmBtn->node->Get<GrayUI>()->SetGray(mySelectedCharacterId < 1);
}

void ChangeCharacterPanel::CharacterToggleChangeHandler(CharacterUnit* card) {
  if (!card) return;
  int32_t cardId = card->myExperienceCardId();  // the trial card for this hero; 0: the player owns him
  // A lent hero is played in his own look.
  int32_t skin = card->myIsExperience() ? card->CharacterInfo->ClassId : WornSkin(*card);
  // While a request is open, the server may yet choose another hero, so even the present one is asked for again.
  if (myOpenRequestCount == 0 && skin == mySelectedCharacterId && cardId == myExperienceCardId) return;
  RequestCharacter(cardId >= 1 ? cardId : skin, /*slot=*/0, [=, this](int32_t errCode) {
    if (errCode == 0) return SetSelected(skin, cardId);
    MessageDialog::Popup(errCode);
    if (myOpenRequestCount == 0) ShowChosenCard();  // Otherwise the player has tapped another card meanwhile.
  });
}

void ChangeCharacterPanel::MySkinList_OnSelected(int32_t skinId) {
  // While a request is open, the server may yet choose another hero, so even the present one is asked for again.
  if (myOpenRequestCount == 0 && skinId == mySelectedCharacterId) return;
  Equip(skinId);  // The player owns this look, and wears it even if the match refuses it below.
  RequestCharacter(skinId, /*slot=*/0, [=, this](int32_t errCode) {
    if (errCode == 0) return SetSelected(skinId, /*experienceCardId=*/0);
    // The list offers only looks that the player has. Only a choice that comes too late is refused, as when the match
    // has begun, and that needs no words. But the list has marked the refused look.
    if (myOpenRequestCount == 0) mySkinList->MarkSkin(mySelectedCharacterId);
  });
}

void ChangeCharacterPanel::HandleConfirmClicked() {
  if (mySelectedCharacterId < 1) return Prompts::Tell("msg_character_unselect");
  DoChangeCharacterEnd();
}

// The player keeps the hero that he plays.
void ChangeCharacterPanel::HandleCloseClicked() {
  // Each hero that he has tried here was written into his entry in the match, so the present one is written there
  // again. That waits for the reply, as the news of his last pick may still be on its way. It is done after an error,
  // too: he plays on with this hero in any case.
  OperChangeCharacterEnd::DoOperation(/*confirm=*/false, [](auto&, int32_t /*errCode*/) {
    auto me = MeManager::MainPlayer() ? GamePlayerInfo::Find(Me().Id) : nullptr;
    auto character = MeManager::MainCharacterEntity();
    if (me) me->CharacterClassId = character ? character->_ClassID : 0;
  });
  Close();
}

// ---- the choice of several heroes

const List<int32_t>& SelectMultiCharacterPanel::ChosenCharacterIds() {
  return MeManager::MainGame().To<GameSoloInTurn>().PlayerCharacterIdsDict.at(Me().Id);
}

int32_t SelectMultiCharacterPanel::CurrentSkin() const {
  return ChosenCharacterIds().HasIndex(myCurrentSlot) ? ChosenCharacterIds()[myCurrentSlot] : 0;
}

void SelectMultiCharacterPanel::Created() {
  CharacterChoicePanel::Created();
  mySlotSelecter->OnToggleSelected.Add(this, [this](MyToggle* toggle) { SelectSlot(mySlotToggles.IndexOf(toggle)); });
  for (int32_t slot = 0; slot < myUnSelectBtns.Count(); ++slot) {
    myUnSelectBtns[slot]->OnClick.Add(this, [this, slot] {
      mySlotSelecter->SetCurrentToggle(mySlotToggles[slot].get());
      mySkinToggle->SetOn(false);                      // The heroes are offered again, as an empty slot has no looks.
      CharacterToggleChangeHandler(/*card=*/nullptr);  // empties the slot
    });
  }
}

void SelectMultiCharacterPanel::Enabled() {
  auto game = MeManager::MainGame().As<GameSoloInTurn>();
  if (!game) return LogUtils::Error("SelectMultiCharacterPanel is shown outside of a match in turns");
  auto* ids = game->PlayerCharacterIdsDict.Find(Me().Id);
  if (!ids) return LogUtils::Error("SelectMultiCharacterPanel is shown to somebody without a line-up");
  for (int32_t slot = 0; slot < mySlotToggles.Count(); ++slot) {
    Parts::Show(mySlotToggles[slot], ids->HasIndex(slot));
    SetSelected(ids->HasIndex(slot) ? (*ids)[slot] : 0, slot);
  }
  mySlotSelecter->SetCurrentToggle(mySlotToggles.front().get());
  SelectSlot(0);          // The toggle calls this only if another one was on.
  SelectNextEmptySlot();  // The player may have filled the first slots before.
  BeginChoice();
}

// Only shows the choice. ChosenCharacterIds has it already, as the server tells it to all players before it replies.
void SelectMultiCharacterPanel::SetSelected(int32_t id, int32_t slot) {
  myModels->Show(id, slot);
  Parts::Show(myUnSelectBtns[slot], id > 0);
  mySlotToggles[slot]->node->Child("Nobody")->SetActive(id < 1);
  bool isNobodyChosen = std::ranges::none_of(ChosenCharacterIds(), [](int32_t id) { return id > 0; });
  myEmptyIcon->SetVisible(isNobodyChosen);
  myConfirmBtn->node->Get<GrayUI>()->SetGray(isNobodyChosen);  // A tap on it still tells the player what he lacks.
}

// Once the present slot is filled, the player goes on with the first empty one, if there is any.
void SelectMultiCharacterPanel::SelectNextEmptySlot() {
  auto& ids = ChosenCharacterIds();
  if (CurrentSkin() < 1) return;
  for (int32_t slot = 0; ids.HasIndex(slot) && mySlotToggles.HasIndex(slot); ++slot)
    if (ids[slot] < 1) return mySlotSelecter->SetCurrentToggle(mySlotToggles[slot].get());
}

void SelectMultiCharacterPanel::SelectSlot(int32_t slot) {
  myCurrentSlot = slot;
  int32_t skin = CurrentSkin();
  mySkinToggle->interactable = skin >= 1;
  if (skin < 1) mySkinToggle->SetOn(false);
  if (mySkinToggle->IsOn()) mySkinList->Init(skin);

  // Choosing the card here must not count as a pick of the player.
  myShowingSlot = true;
  ChooseCard(myCharacterGrid->GetCharacterUnit(ItemState::HeroOf(skin), /*experienceCardId=*/0));
  myShowingSlot = false;
  RefreshCards();
}

// No hero may fill two slots, so the cards of those in other slots are off, like those of heroes whom the player hasn't
// got. There are no trial cards in this window.
void SelectMultiCharacterPanel::RefreshCards() {
  Set<int32_t> taken;
  for (int32_t skin : ChosenCharacterIds())
    if (skin != CurrentSkin()) taken.Add(ItemState::HeroOf(skin));
  for (auto& card : myCharacterGrid->CharacterList()) {
    int32_t hero = card->CollectionInfo->Id;
    card->node->Get<SelectableUIExt>()->Enable(Me().ExistCollection(hero) && !taken.contains(hero), /*setGray=*/true);
  }
}

// Puts the hero of that card into the present slot. Null empties the slot.
void SelectMultiCharacterPanel::CharacterToggleChangeHandler(CharacterUnit* card) {
  int32_t skin = card ? WornSkin(*card) : 0;
  int32_t slot = myCurrentSlot;
  if (myShowingSlot || myOpenRequestCount > 0 || skin == CurrentSkin()) return;
  RequestCharacter(skin, slot, [=, this](int32_t errCode) {
    if (errCode != 0) {
      MessageDialog::Popup(errCode);
      return SelectSlot(myCurrentSlot);  // chooses the card of the hero who stays in the slot
    }
    SetSelected(skin, slot);
    SelectSlot(myCurrentSlot);                         // The cards that can be chosen are others now.
    if (slot == myCurrentSlot) SelectNextEmptySlot();  // Otherwise the player has gone to another slot by himself.
  });
}

void SelectMultiCharacterPanel::MySkinList_OnSelected(int32_t skinId) {
  if (myOpenRequestCount > 0 || skinId == CurrentSkin()) return;
  Equip(skinId);
  RequestCharacter(skinId, myCurrentSlot, [this, skinId, slot = myCurrentSlot](int32_t errCode) {
    if (errCode == 0) SetSelected(skinId, slot);
    // The list has marked what was tapped last, even if that was refused or came while the request was open.
    mySkinList->MarkSkin(CurrentSkin());
  });
}

void SelectMultiCharacterPanel::HandleConfirmClicked() {
  auto filled = std::ranges::count_if(ChosenCharacterIds(), [](int32_t id) { return id > 0; });
  if (filled == 0) return Prompts::Tell("select_multi_character_none");
  if (filled == ChosenCharacterIds().Count()) return DoChangeCharacterEnd();
  // The question closes with this window, if the time for the choice is up before the answer.
  myQuestion = ConfirmDialog::Popup(LanguageManager::GetText("select_multi_character_not_enough"),
                                    {this,
                                     [this] {
                                       myQuestion = nullptr;
                                       DoChangeCharacterEnd();
                                     }},
                                    {this, [this] { myQuestion = nullptr; }})
                   ->node;
}
