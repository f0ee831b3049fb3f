#pragma once
// The windows in which the player chooses whom he plays. Each pick is told to the game server, which ends the choice.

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

class CharacterChoicePanel : public Component {
 public:
  void Created() override;
  void Disabled() override;
  void EachFrame() override;
  COMPONENT(CharacterChoicePanel, Component, myConfirmBtn, myCountdownUI, myBgImage, myEmptyIcon, myCharacterGo,
            myCharacterSelector, myCharacterGrid, mySkinGo, mySkinList, mySkinToggle)

 protected:
  virtual int32_t CurrentSkin() const { return 0; }
  virtual void CharacterToggleChangeHandler(CharacterUnit*) {}  // may be none
  virtual void MySkinList_OnSelected(int32_t) {}
  virtual void HandleConfirmClicked() {}
  virtual void RefreshEnterButton();

  void BeginChoice();
  void ChooseCard(CharacterUnit* card);
  void RequestCharacter(int32_t id, int32_t slot, Callback<void(int32_t errCode)> done);
  static void Equip(int32_t skinId);
  void DoChangeCharacterEnd();
  void Close();
  Weak<Node> myQuestion;  // a dialog about the choice, which must not outlast it

  Weak<Button> myConfirmBtn;
  Weak<IconPrefab> myEmptyIcon;
  Weak<CharacterGrid> myCharacterGrid;
  Weak<SkinList> mySkinList;
  Weak<Toggle> mySkinToggle;
  int myOpenRequestCount = 0;  // requests; meanwhile nothing is confirmed

 private:
  void HandleOnSkinToggle(bool on);
  void CountDown();
  Weak<CountdownUI> myCountdownUI;
  int64_t myCountedSince = 0;  // of the match's time that it counts from
  Weak<RawImage> myBgImage;
  Weak<Node> myCharacterGo, mySkinGo;
  Weak<MyToggleGroup> myCharacterSelector;
  Subscriptions mySubscriptions;
};

// One hero, at the start of a match or for his next life.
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

// A hero for each slot; they fight one after the other.
class SelectMultiCharacterPanel : public CharacterChoicePanel {
 public:
  void Created() override;
  void Enabled() override;
  void SelectSlot(int32_t slot);
  void SetSelected(int32_t id, int32_t slot);
  void SelectNextEmptySlot();
  COMPONENT(SelectMultiCharacterPanel, CharacterChoicePanel, myModels, mySlotSelecter, mySlotToggles, myUnSelectBtns)

 private:
  static const List<int32_t>& ChosenCharacterIds();  // the match keeps them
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
  bool myShowingSlot = false;  // a card that is chosen meanwhile is no pick
};
