#pragma once
// The windows in which the player chooses his hero for a match. Each pick goes to the game server, which also ends the
// choice: when all are ready, or the time is up.

#include "battle_ui/hud/game_ui_base.h"
#include "core/containers.h"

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
  virtual void MySkinList_OnSelected(int32_t) {}
  virtual void HandleConfirmClicked() {}
  virtual void RefreshEnterButton();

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
