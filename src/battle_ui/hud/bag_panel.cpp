// The bag of the player's character: a tap uses what a cell holds, a drag into the drop area throws it away.

#include "battle/control/drag_skill_button.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/items.h"
#include "battle/objects/my_character.h"
#include "battle_ui/hud/cancel_skill_region.h"
#include "battle_ui/hud/game_ui_base.h"
#include "battle_ui/hud_utils.h"
#include "core/containers.h"
#include "model/item_requests.h"
#include "ui/effects/effect_lists.h"

class CancelSkillRegion;
class CanvasGroup;
class DragSkillButton;
class Label;
class Picture;
class UIEffectList;
struct BagCell;
struct GameEntity;

class BagCellUI : public Component {
 public:
  Weak<DragSkillButton> myBtn;
  void Created() override;
  void Init(int32_t index, const Ref<BagCell>& cell);  // `cell` is null where the bag has nothing
  void Unselected();
  void ShowTip();
  void HideTip();
  COMPONENT(BagCellUI, Component, myContent, myImage, myCountText, myBtn, myAmountText, myEffectScale, myEffectPrefab,
            mySelectEffect, myDelayHideTipTime)

 private:
  void ShowAmount(int32_t amount);
  void MyBtn_OnDown(PointerEvent& press);
  void MyBtn_OnUp(const PointerEvent& release);
  Weak<Node> myContent, myEffectPrefab, mySelectEffect;
  Weak<Picture> myImage;
  Weak<Label> myCountText, myAmountText;
  Weak<UIEffectList> myEffectScale;
  float myDelayHideTipTime = 3;
  int32_t myIndex = 0;    // the cell's place in the bag
  int32_t myClassId = 0;  // the class of what the cell holds; 0: nothing
  Subscriptions mySubscriptions;
};

class BagPanel : public SceneInstance<BagPanel, GameUIBase> {
 public:
  void Created() override;
  void Disabled() override;
  void MeUpdate(MyCharacter* preChar, MyCharacter* postChar) override;
  void UnselectAll();
  void ShowTip(int32_t classId);
  void HideTip();
  void DelayHideTip();
  COMPONENT(BagPanel, GameUIBase, myBagItemPrefab, myItemSlot, myDropRegion, myTipObject, myTipFadeout,
            myTipFadeoutTime, myDelayHideTipTime, myNameText, myMemoText, myTipCanvas)

 private:
  void Build();
  void HandleOnBagUpdated(int32_t index);
  Weak<Node> myBagItemPrefab, myItemSlot, myTipObject;
  Weak<CancelSkillRegion> myDropRegion;
  Weak<UIEffectList> myTipFadeout;
  float myTipFadeoutTime = 0.1f, myDelayHideTipTime = 3;
  Weak<Label> myNameText, myMemoText;
  Weak<CanvasGroup> myTipCanvas;
  List<Weak<BagCellUI>> myUiList;
  int32_t mySelectedIndex = -1;  // the cell that changed last, whose tip is shown; -1: none yet
  Subscriptions mySubscriptions;
};

REGISTER_COMPONENT(BagCellUI)
REGISTER_COMPONENT(BagPanel)

void BagCellUI::Created() {
  myBtn->OnDown.Add(this, &BagCellUI::MyBtn_OnDown);
  myBtn->OnUp.Add(this, &BagCellUI::MyBtn_OnUp);
}

void BagCellUI::Init(int32_t index, const Ref<BagCell>& cell) {
  mySubscriptions.Clear();
  StopRoutines();
  myIndex = index;
  // All that lies in one cell is of the same kind, so the first thing stands for the others.
  auto first = cell && !cell->Entities.empty() ? MeManager::MainGame()->GetEntity(cell->Entities.front()) : nullptr;
  myClassId = first ? first->_ClassID : 0;
  myContent->SetActive(bool(first));
  ShowAmount(0);
  if (!first) return HideTip();

  myImage->sprite = GameSprite(*first->Info());
  myCountText->text = cell->Entities.Count() > 1 ? ToText(cell->Entities.Count()) : Text("");
  // Beside the number of things in the cell stands how often the first one can still be used, if it counts that.
  if (auto counted = GameObjectManager::Find<IBagAmountObject>(first->Id)) {
    ShowAmount(counted->GetAmount());
    mySubscriptions.Add(counted->OnAmountUpdated, this,
                        [this](IBagAmountObject* changed) { ShowAmount(changed->GetAmount()); });
  }

  // The player sees what lies in the bag now: it grows, shines, and is named for some seconds.
  if (!IsActive()) return;
  myEffectScale->ResetToStart();
  myEffectScale->PlayForward();
  AddCopy(*myEffectPrefab, *node);
  ShowTip();
  After(myDelayHideTipTime, [this] { HideTip(); });
}

void BagCellUI::ShowAmount(int32_t amount) {
  Parts::Show(myAmountText, amount > 1);
  ShowNumber(myAmountText, amount);
}

void BagCellUI::MyBtn_OnDown(PointerEvent& press) {
  if (myClassId == 0) return;           // The cell is empty.
  BagPanel::Instance()->UnselectAll();  // The end of a tip that is still shown would take this one away, too.
  ShowTip();
  myBtn->myCancelSkillRegion->Show(press);
}

// A tap uses what the cell holds. What is dragged into the drop area is thrown away: Canceled tells that a finger is
// there, and Cancels that it is this one.
void BagCellUI::MyBtn_OnUp(const PointerEvent& release) {
  Unselected();
  auto& dropArea = *myBtn->myCancelSkillRegion;
  if (!myBtn->IsDrag)
    OperBagClick::DoOperation(myIndex);  // The server refuses an empty cell, and the player isn't told of that.
  else if (myClassId != 0 && dropArea.Canceled() && dropArea.Cancels(release))
    OperBagDrop::DoOperation(myIndex);
}

void BagCellUI::Unselected() {
  StopRoutines();
  HideTip();
}

void BagCellUI::ShowTip() {
  BagPanel::Instance()->ShowTip(myClassId);
  mySelectEffect->SetActive(true);
}

void BagCellUI::HideTip() {
  BagPanel::Instance()->HideTip();
  mySelectEffect->SetActive(false);
}

// ---- the row of cells

static int32_t Capacity() {
  constexpr int32_t kMaxCells = 32;  // A broken value must not fill the screen.
  auto me = MeManager::MainCharacter();
  return me ? std::clamp(me->GetBattleProp(PropType::BagCapacity), 0, kMaxCells) : 0;
}

static Ref<BagCell> CellAt(int32_t index) { return MeManager::MainCharacter()->myCharacterEntity()->Bag.Get(index); }

void BagPanel::Created() { SetInstance(); }

// The buttons are hidden, as by a store. A tip that is still shown would never go, since its time ends with that.
void BagPanel::Disabled() { UnselectAll(); }

void BagPanel::MeUpdate(MyCharacter*, MyCharacter* postChar) {
  mySubscriptions.Clear();
  Build();
  if (!postChar) return;
  auto& entity = *postChar->myCharacterEntity();
  mySubscriptions.Add(entity.OnBagUpdated, this,
                      [this](CharacterEntity&, int32_t index) { HandleOnBagUpdated(index); });
  mySubscriptions.Add(entity.OnPropUpdated, this, [this] {
    if (Capacity() != myUiList.Count()) Build();
  });
}

void BagPanel::Build() {
  myItemSlot->DestroyChildren();
  myUiList.clear();
  for (int32_t index = 0; index < Capacity(); ++index) {
    auto& cell = *myUiList.emplace_back(AddCopy(*myBagItemPrefab, *myItemSlot).Get<BagCellUI>());
    cell.myBtn->myCancelSkillRegion = myDropRegion;
    cell.Init(index, CellAt(index));
  }
}

void BagPanel::HandleOnBagUpdated(int32_t index) {
  // Only the cell that has changed last is marked.
  if (myUiList.HasIndex(mySelectedIndex)) myUiList[mySelectedIndex]->Unselected();
  mySelectedIndex = index;
  if (myUiList.HasIndex(index)) myUiList[index]->Init(index, CellAt(index));
}

void BagPanel::UnselectAll() {
  for (auto& cell : myUiList) cell->Unselected();
}

void BagPanel::ShowTip(int32_t classId) {
  auto info = GameEntityManager::GetEntityInfo(classId);
  if (!info) return;
  StopRoutines();  // The tip before may be about to be hidden.
  myTipObject->SetActive(true);
  myTipFadeout->Stop();
  myTipCanvas->alpha = 1;
  myNameText->text = LanguageManager::GetText(info->Name);
  myMemoText->text = LanguageManager::TextOrItself(info->Memo);
}

void BagPanel::HideTip() {
  StopRoutines();
  if (!myTipObject->IsActive()) return myTipObject->SetActive(false);  // Nobody sees it, so it needn't fade.
  myTipFadeout->ResetToStart();
  myTipFadeout->PlayForward();
  After(myTipFadeoutTime, [this] { myTipObject->SetActive(false); });
}

void BagPanel::DelayHideTip() {
  After(myDelayHideTipTime, [this] { HideTip(); });
}
