#include "battle_ui/hud/emote_panel.h"

#include "account/me.h"
#include "battle/actions/action_requests.h"
#include "battle/control/drag_skill_button.h"
#include "battle/control/my_control_manager.h"
#include "battle/objects/my_character.h"
#include "battle/skills/indicate_manager.h"
#include "battle_ui/hud/button_gauges.h"
#include "battle_ui/hud/emote_lists.h"
#include "battle_ui/hud_utils.h"
#include "collection/collection_manager.h"
#include "gm/crazy_key_inputer.h"
#include "model/item_info.h"
#include "model/item_requests.h"
#include "model/skill_info.h"
#include "model/weapon_info.h"
#include "net/local_event_manager.h"
#include "social/emotions.h"
#include "ui/windows/global_ui_manager.h"

REGISTER_COMPONENT(EmojiItemMaker)
REGISTER_COMPONENT(CommonEmojiItem)
REGISTER_COMPONENT(EmotionItem)
REGISTER_COMPONENT(GameToyItem)
REGISTER_COMPONENT(NewGameToyItem)
REGISTER_COMPONENT(EmotionPanel)
REGISTER_COMPONENT(CommonEmojiSlot)

// ---- what lies in the slots: emotes and toys

void CommonEmojiItem::Created() {
  if (auto button = node->Get<Button>()) button->OnClick.Add(this, &CommonEmojiItem::OnBtnClick);
}

void CommonEmojiItem::Init(int32_t id, EmotionPanel& panel, bool nativeSize) {
  myId = id;
  myPanel = &panel;
  myImage->sprite = ResourceManager::LoadSprite(SpriteName());
  if (nativeSize) myImage->SetNativeSize();  // that of the picture's file instead of the template's
}

void CommonEmojiItem::OnBtnClick() {
  if (myPanel->IsActive()) HandleOnClick();  // After a drag the toy has been used, and the wheel is closed.
  myPanel->Close();
}

Text EmotionItem::SpriteName() const { return Format("Emotion/{0}", myId); }

void EmotionItem::HandleOnClick() {
  auto me = MeManager::MainCharacter();
  if (!me) return;
  // The player sees his emote at once. The server shows it to the others.
  if (auto events = LocalEventManager::Instance()) events->OnEmotion(me.get(), myId);
  OperEmotion::DoOperation(myId);
}

// The skill that shows where a toy will land; 0 if it has none.
static int32_t AimSkillOf(int32_t toyId) {
  if (auto toy = GameEntityManager::GetInfo<GameToyInfo>(toyId)) return toy->SkillId;
  auto weapon = GameEntityManager::GetInfo<WeaponInfo>(toyId);
  return weapon && weapon->ToyInfo ? weapon->ToyInfo->SkillId : 0;
}

// The place that lies as far ahead of the player's character as the skill reaches.
static Vector3 Ahead(int32_t skillId) {
  auto& me = *MeManager::MainCharacter()->node;
  auto skill = GameEntityManager::GetInfo<SkillInfo>(skillId);
  return me.Position() + me.Rotation() * Vector3{0, 0, skill ? skill->MaxAimDist : 0};
}

Text GameToyItem::SpriteName() const { return Format("GameToy/{0}", myId); }

void GameToyItem::Init(int32_t id, EmotionPanel& panel, bool nativeSize) {
  CommonEmojiItem::Init(id, panel, nativeSize);
  mySkillId = AimSkillOf(id);
  if (auto toy = GameEntityManager::GetInfo<GameToyInfo>(id)) {
    myCd = toy->CD;
    myCDBar->Init(myCd);
  }
  bool isInMatch = bool(MyControlManager::Instance());
  if (!isInMatch) return myDragSkillBtn->SetEnabled(false);
  ListenToDrags();
  if (IsActive()) Enabled();  // It was called before the id was known, and did nothing.
}

// In a match the toy can be aimed by a drag. MyControlManager turns the drag into a place on the ground, from
// OnBtnGameToyDown to OnBtnGameToyUp. A tap comes as HandleOnClick instead. While the toy cools down, drags do nothing.
// It may begin to do so during a drag, as the reply to an earlier use comes: the drag's aim ends all the same.
void GameToyItem::ListenToDrags() {
  myDragSkillBtn->OnDown.Add(this, [this](PointerEvent& e) {
    if (!IsCooling()) MyControlManager::Instance()->OnBtnGameToyDown(&e, mySkillId);
  });
  myDragSkillBtn->OnButtonDrag.Add(this, [this](Node*, PointerEvent& e) {
    if (IsCooling()) return;
    MyControlManager::Instance()->OnBtnGameToyDrag(&e, mySkillId);
    IndicateManager::Instance()->ShowIndicate(mySkillId, myDragSkillBtn, /*region=*/nullptr);
  });
  myDragSkillBtn->OnUp.Add(this, [this](PointerEvent& e) {
    auto controls = MyControlManager::Instance();
    if (!controls) return;
    bool isLetGo = IsActive();  // Something may have hidden the wheel under his finger.
    if (myDragSkillBtn->IsDrag && isLetGo && !IsCooling()) {
      UseToy(controls->GetAimPos());
      myPanel->Close();
    }
    controls->OnBtnGameToyUp(&e, mySkillId);  // ends the aim
    if (auto indicators = IndicateManager::Instance()) indicators->HideIndicate();
  });
}

void GameToyItem::HandleOnClick() {
  if (MeManager::MainCharacter() && !IsCooling()) UseToy(Ahead(mySkillId));
}

// Asks the server to put the toy there. When it has done so, the toy begins to cool down.
void GameToyItem::UseToy(Vector3 targetPos) {
  OperGameToy::DoOperation(myId, targetPos, [id = myId](auto&, int32_t errCode) {
    if (errCode == 0 && MeManager::MainGame()) MeManager::MainGame()->GameToyRecorder->UseToy(Me().Id, id);
  });
}

void GameToyItem::Enabled() {
  if (myId > 0 && MeManager::MainGame()) Run(StartCD());
}

bool GameToyItem::IsCooling() const {
  return myCd > 0 && MeManager::MainGame()->GameToyRecorder->IsToyInCD(Me().Id, myId);
}

// Shows in each frame how far the toy has cooled down, as long as the wheel is open: the reply to an earlier use may
// come meanwhile.
Routine GameToyItem::StartCD() {
  while (MeManager::MainGame()) {
    bool cooling = IsCooling();
    myDragSkillBtn->interactable = !cooling;
    Parts::Show(myCDBar, cooling);
    if (cooling) {
      int64_t lastUse = MeManager::MainGame()->GameToyRecorder->GetLastUseToyTime(Me().Id, myId);
      myCDBar->SetValue(std::min(TimeManager::CalcTimeElapsed(lastUse) / myCd, 1.f));
    }
    co_await NextFrame();
  }
}

Text NewGameToyItem::SpriteName() const {
  auto info = GameEntityManager::GetEntityInfo(myId);
  return info ? info->Icon : CollectionManager::GetCollectionInfo(myId)->Icon;
}

void NewGameToyItem::Init(int32_t id, EmotionPanel& panel, bool nativeSize) {
  CommonEmojiItem::Init(id, panel, nativeSize);
  RefreshUI();
}

void NewGameToyItem::Enabled() { RefreshUI(); }

void NewGameToyItem::RefreshUI() {
  auto& game = MeManager::MainGame();
  // CanUseToy gives an error code, 0 if the toy can be used.
  bool usable = myId >= 1 && (!game || game->GameToyRecorder->CanUseToy(Me().Id, myId) == 0);
  myBtn->interactable = usable;
  GlobalUIManager::Instance()->SetUIGray(*node, !usable);
  myImage->color = usable ? myEnableColor : myDisableColor;
}

// Such a toy has no cool-down, so nothing is noted here. The server tells of each use, which GameToyRecorder counts,
// and refuses it when the match allows no more of it.
void NewGameToyItem::HandleOnClick() {
  if (MeManager::MainCharacter()) OperGameToy::DoOperation(myId, Ahead(AimSkillOf(myId)));
}

CommonEmojiItem* EmojiItemMaker::MakeItem(int32_t id, Node& parent, EmotionPanel& panel) {
  auto row = id > 0 ? CollectionManager::GetCollectionInfo(id) : nullptr;
  Weak<Node> prefab;
  if (row && row->CollectionType == CollectionType::Emotion) prefab = myEmotionItemPrefab;
  // Some toys are also weapons. These have no GameToyInfo, and a template of their own.
  if (row && row->CollectionType == CollectionType::GameToy)
    prefab = GameEntityManager::GetInfo<GameToyInfo>(id) ? myGameToyItemPrefab : myNewGameToyItemPrefab;
  if (!prefab) return nullptr;
  auto item = AddCopy(*prefab, parent).Get<CommonEmojiItem>();
  item->Init(id, panel);
  return item.get();
}

// ---- the wheel

void EmotionPanel::Created() {
  if (myCloseBtn) myCloseBtn->OnClick.Add(this, &EmotionPanel::Close);
}

void EmotionPanel::Enabled() { Refresh(); }

void EmotionPanel::Refresh() {
  for (int32_t i = 0; i < mySlots.Count(); ++i) mySlots[i]->Init(i, *this);
}

void EmotionPanel::Close() {
  if (!myEditable) node->SetActive(false);
}

CommonEmojiItem* EmotionPanel::GetItem(int32_t id, Node& parent) { return MakeItem(id, parent, *this); }

// ---- the slots of the wheel

void CommonEmojiSlot::Created() {
  if (auto button = node->Get<Button>()) button->OnClick.Add(this, &CommonEmojiSlot::Tap);
}

void CommonEmojiSlot::Init(int32_t index, EmotionPanel& panel) {
  myIndex = index;
  myPanel = &panel;
  myImage->color = myNormalColor;
  auto& ids = Me().CommonEmotions;
  int32_t id = ids.HasIndex(index) && IsEmoteUsable(ids[index]) ? ids[index] : 0;
  // A drag that was cut off, as the window closed, has left the item hidden.
  if (myItem && myItem->myId == id) return myItem->node->SetActive(true);
  if (myItem) myItem->node->Destroy();
  myItem = panel.GetItem(id, *mySlot);  // null for an empty slot
}

void CommonEmojiSlot::OnPointerEnter(PointerEvent&) { myImage->color = myHoverColor; }
void CommonEmojiSlot::OnPointerExit(PointerEvent&) { myImage->color = myNormalColor; }

void CommonEmojiSlot::Tap() {
  if (myItem) myItem->OnBtnClick();
  myPanel->Close();  // also after a tap on an empty slot
  myImage->color = myNormalColor;
}

// In a match the player may draw his finger from the button of the wheel to a slot, and let go there: that uses it.
// Where slots are arranged, an item from the list is put into this one.
void CommonEmojiSlot::OnDrop(PointerEvent& event) {
  if (!myPanel->myEditable) Tap();
  auto item = event.dragged ? event.dragged->Get<CollectionItemCommonEmotion>() : nullptr;
  if (item && myPanel->myEditable)
    OperPlayerCommonEmotion::SelectCommonEmotion(myIndex, item->Id(), {myPanel.get(), &EmotionPanel::Refresh});
  myImage->color = myNormalColor;
  CrazyKeyInputer::Input(myIndex);  // The slots are also the keys of hidden menus.
}

// While an item is dragged, a picture of it follows the finger, and its slot looks empty. Returns false if
// there is nothing to drag, or if the items are used here and not arranged.
bool CommonEmojiSlot::Drag(DragPhase phase, PointerEvent& event) {
  if (!myPanel->myEditable || !myItem) return false;
  myPanel->OnSlotDrag(myItem->myId, phase, event);
  myItem->node->SetActive(phase == DragPhase::End);
  return true;
}

void CommonEmojiSlot::OnBeginDrag(PointerEvent& event) { Drag(DragPhase::Begin, event); }
void CommonEmojiSlot::OnDrag(PointerEvent& event) { Drag(DragPhase::Move, event); }

void CommonEmojiSlot::OnEndDrag(PointerEvent& event) {
  if (!Drag(DragPhase::End, event)) return;
  Callback<void()> refresh{myPanel.get(), &EmotionPanel::Refresh};
  auto target = event.over ? event.over->GetAbove<CommonEmojiSlot>() : nullptr;
  constexpr int32_t kNothing = 0;
  // An item that is dropped beside the slots is taken out. On another slot the two items change places.
  if (!target)
    OperPlayerCommonEmotion::SelectCommonEmotion(myIndex, kNothing, refresh);
  else if (target != this)
    OperPlayerCommonEmotion::SwitchCommonEmotion(myIndex, target->myIndex, refresh);
}
