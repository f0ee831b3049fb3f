#include "battle_ui/hud/skill_panel.h"

#include "battle/actions/action_agent.h"
#include "battle/control/drag_skill_button.h"
#include "battle/control/joystick.h"
#include "battle/control/my_control_manager.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/my_character.h"
#include "battle/objects/weapon_kinds.h"
#include "battle/skills/indicate_manager.h"
#include "battle_ui/hud/aim_handler.h"
#include "battle_ui/hud/cancel_skill_region.h"
#include "battle_ui/hud/skill_buttons.h"
#include "battle_ui/hud_utils.h"
#include "device/setting_manager.h"
#include "model/character_actions.h"
#include "model/skill_info.h"
#include "net/my_event_manager.h"
#include "progression/function_limits.h"

REGISTER_COMPONENT(SkillPanel)

static bool IsCarryingCharacter(MyCharacter& character) {
  return character.myActionAgent->IsCurrentActionType(MyActionType::CatchCharacter);
}

// Whether the character holds somebody, in his arms or in the net that he carries.
static bool HoldsSomebody(MyCharacter& character) {
  auto* net = dynamic_cast<WeaponCatch*>(character.myEquipAgent->myWeapon.get());
  return IsCarryingCharacter(character) || (net && net->myCatchCharacter);
}

static bool CanBeCanceled(const SkillInfo& skill) { return !skill.IsSkillDown || skill.CanCancel; }

void SkillPanel::Created() {
  SetInstance();
  AddBtnEvent();
  myCancelRegion->OnSkillCancelStateChanged.Add(this, [this](bool inside) { mySkillCanceled = inside; });
  MyEventManager::OnShowActionBtn.Add(myActionBtnSlot.get(), &ActionBtnSlot::Active);
  MyEventManager::OnHideActionBtn.Add(myActionBtnSlot.get(), &ActionBtnSlot::Deactive);
  myCancelRegionPosition = myCancelRegion->node->rect->Position();
  SettingManager::OnSettingChanged.Add(this, &SkillPanel::Instance_OnSettingChanged);
  Instance_OnSettingChanged(SettingManager::SKILLCONTROL);  // places the buttons as the player has saved them
  MeManager::Instance()->OnControlCharacterUpdated.Add(this,
                                                       [this](auto&, auto& now) { UpdateControlCharacter(now.get()); });
}

void SkillPanel::Init() {
  if (!MeManager::MainControlCharacter()) UpdateSkillBtns(nullptr);
}

void SkillPanel::MeUpdate(MyCharacter*, MyCharacter* postChar) {
  if (MeManager::MainControlCharacter() == MeManager::MainCharacter()) UpdateControlCharacter(postChar);
}

void SkillPanel::Instance_OnSettingChanged(std::string_view key) {
  if (key != SettingManager::SKILLCONTROL && key != SettingManager::SKILLCONTROLCUSTOM) return;
  SkillControlCustom layout{.Position = {}, .Scale = 1};  // where the template has the buttons
  if (SettingManager::SkillControl() == SkillControlType::CUSTOM)
    layout = SettingManager::SkillControlCustom();
  else if (SettingManager::SkillControl() != SkillControlType::DEFAULT)
    return;  // a saved number that this client doesn't know
  for (auto& group : myRootTransforms) {
    group->rect->SetPosition({layout.Position.x, layout.Position.y});
    group->SetLocalScale(layout.Scale);
  }
  PlaceCancelRegion(layout);
}

// The region stays above the buttons wherever the player has them, so that no button lies within it. Above large
// buttons there is no room for a larger region.
void SkillPanel::PlaceCancelRegion(const SkillControlCustom& layout) {
  constexpr float kHighest = 660;  // Any higher, the region would leave the screen.
  Vector2 position = myCancelRegionPosition * layout.Scale + Vector2{layout.Position.x, layout.Position.y};
  position.y = std::min(position.y, kHighest);
  myCancelRegion->node->rect->SetPosition(position);
  myCancelRegion->node->SetLocalScale(std::min(layout.Scale, 1.f));
}

// ---- the buttons that the character has

// The buttons command this character from now on: the player's own, or a mount, say. Null: there is none.
void SkillPanel::UpdateControlCharacter(MyCharacter* character) {
  mySubscriptions.Clear();
  ShowAimButtons(false);
  if (character) {
    auto& actions = *character->myActionAgent;
    mySubscriptions.Add(actions.OnActionStart, this, [this](Node*, BaseAction& action) { OnActionStart(action); });
    mySubscriptions.Add(actions.OnActionEnd, this, [this](Node*, BaseAction& action, bool) {
      if (action.myType() == MyActionType::Aim) ShowAimButtons(false);
    });
  }
  UpdateSkillBtns(character);
  if (character) RevealUnlockedBtns();
}

// Buttons that the player has just unlocked appear with an animation.
void SkillPanel::RevealUnlockedBtns() {
  for (auto function : List(FunctionOpenManager::NewGameFunctionList)) {  // a copy: the list gets shorter on the way
    switch (function.FunctionType) {
      case FunctionType::UniqueSkill:
        DelayPlayAppearAnim(*myCharacterSkillBtn->node, myCharacterSkillAppearAnim);
        break;
      case FunctionType::Switch:
        DelayPlayAppearAnim(*myBtnC->node, myBtnCAppearAnim);
        break;
      case FunctionType::Roll:  // All normal buttons come with it.
        DelayPlayAppearAnim(*myNormalBtnParent, myNormalSkillAppearAnim);
        break;
      default:
        continue;
    }
    FunctionOpenManager::NotifyGameFunctionOpenEnd(function);
  }
}

void SkillPanel::SetSkillEnable(bool enable) {
  mySkillEnable = enable;
  UpdateSkillBtns(MeManager::MainControlCharacter().get());
}

void SkillPanel::UpdateSkillBtns(MyCharacter* character) {
  for (auto& button : myExtraSkillBtns) button->node->Destroy();
  myExtraSkillBtns.clear();
  myExtraSkillSlot->SetActive(false);
  if (!character) {
    return Parts::Show<Node>(
        {myCharacterSkillBtn->node, myNormalSkillBtn->node, myBtnA->node, myBtnB->node, myBtnC->node}, false);
  }
  for (auto& action : character->myActionAgent->Actions())
    OnActionStart(*action);  // The character may be aiming already.

  // A character's skills are numbered in this order: the one for anger, the normal one, all others.
  auto& info = *character->myCharacterEntity()->CharacterInfo();
  int32_t index = 0;
  if (info.AngerSkillId >= 1) {
    myCharacterSkillBtn->InitSkill(*character, index);
    ++index;
  }
  if (info.NormalSkillId >= 1) {
    myNormalSkillBtn->InitSkill(character, index);
    ++index;
  }

  // The others take the places of the buttons that this character lacks, and then those of their own.
  auto addNext = [&](Node& slot) {
    if (index >= info.AllSkillList.Count()) return;
    InstanceSkillBtn(*character, index, slot);
    ++index;
  };
  if (!info.CanSpareWeapon) addNext(*myBtnCSlot);
  if (info.NormalSkillId < 1) addNext(*myNormalSkillSlot);
  while (index < info.AllSkillList.Count()) addNext(*myExtraSkillSlot);
  for (int control = 0; control < ControlCount; ++control) UpdateActive(static_cast<Control>(control));
}

void SkillPanel::InstanceSkillBtn(MyCharacter& character, int32_t index, Node& slot) {
  myExtraSkillSlot->SetActive(true);
  auto& button = *myExtraSkillBtns.emplace_back(AddCopy(*myExtraSkillBtnPrefab, slot).Get<CharacterSkillBtn>());
  button.myCancelRegion = myCancelRegion;
  button.myButton->myCancelSkillRegion = myCancelRegion;
  button.myAlwaysTurnsCharacter = true;
  button.InitSkill(&character, index);
}

void SkillPanel::ChangeHideCount(Control control, int32_t by) {
  myHideCounts[control] += by;
  UpdateActive(control);
}

// Effects may show or hide a control while there is no character. Then only what the player has unlocked counts.
bool SkillPanel::IsOffered(Control control) const {
  auto character = MeManager::MainControlCharacter();
  auto* info = character ? &character->Info() : nullptr;
  auto* player = MeManager::MainPlayer().get();
  switch (control) {
    case BtnA:
      return !info || info->CanPickWeapon;
    case BtnC:
      return (!info || info->CanSpareWeapon) && !FunctionLimitManager::IsSwitchLimit(player);
    case CharacterSkill:
      return mySkillEnable && (!info || info->AngerSkillId >= 1) && !FunctionLimitManager::IsUniqueSkillLimit(player);
    case NormalSkill:
      return !info || info->NormalSkillId >= 1;
    case ExtraSkill:
      return !info || !info->ExtraSkillList.empty();
    default:
      return true;
  }
}

// A button that is hidden while it is held lets go by itself. Its key on the keyboard must be told to do so.
void SkillPanel::UpdateActive(Control control) {
  // Both lists are by Control.
  static constexpr KeyCode kKeys[] = {KeyCode::J, KeyCode::K, KeyCode::I, KeyCode::H, KeyCode::U, KeyCode::O};
  bool shown = myHideCounts[control] < 1 && IsOffered(control);
  if (control == ExtraSkill) {
    for (auto& button : myExtraSkillBtns) Parts::Show(button, shown);
  } else {
    Node* nodes[] = {myBtnA->node, myBtnB->node, myBtnC->node, myCharacterSkillBtn->node, myNormalSkillBtn->node};
    nodes[control]->SetActive(shown);
  }

  auto controls = MyControlManager::Instance();
  if (!controls) return;
  if (shown)
    controls->RemoveInterruptKey(kKeys[control]);
  else
    controls->AddInterrputKey(kKeys[control]);
}

void SkillPanel::OnActionStart(BaseAction& action) {
  // The hero has thrown by himself whom he held. The press does nothing more, so its marks go. Without `force` some
  // would wait for their skill to start.
  if (action.myType() == MyActionType::Throw && myThrowsCaught)
    IndicateManager::Instance()->HideIndicate(/*force=*/true);
  if (action.myType() != MyActionType::Aim) return;
  ShowAimButtons(true);
  // The record of an aiming names the weapon. If that can't be found, or a faulty message has brought another record,
  // Init gets null, and only ends an aiming that still goes on.
  auto aim = action.myEntity.As<AimActionEntity>();
  myAimHandler->Init(aim ? GameObjectManager::Find<WeaponAim>(aim->WeaponId).get() : nullptr);
}

void SkillPanel::ShowAimButtons(bool aiming) {
  myNormalBtnParent->SetActive(!aiming);
  myAimBtnParent->SetActive(aiming);
}

// ---- newly unlocked buttons

// Hides a newly unlocked control until its animation can show it to the player.
void SkillPanel::DelayPlayAppearAnim(Node& go, const Text& anim) {
  if (!go.IsActiveSelf()) return;  // The present character lacks it. It appears without an animation later.
  go.SetActive(false);
  myControlsToReveal.emplace_back(&go, anim);
  // The other controls that are unlocked with it join the list first, and all appear together.
  After(0.1, [this] { PlayAppearAnim(); });
}

// If the panel was hidden, that has ended the wait for the animation.
void SkillPanel::Enabled() { PlayAppearAnim(); }

// Shows the newly unlocked controls, each with its animation, once no window covers them.
void SkillPanel::PlayAppearAnim() {
  if (myControlsToReveal.empty()) return;
  auto windows = WindowManager::Instance();
  // This goes on listening afterwards. Without controls to reveal it does nothing.
  if (windows->GetTopWindow()) return windows->OnWindowChanged.Add(this, &SkillPanel::PlayAppearAnim);
  auto revealed = std::exchange(myControlsToReveal, {});
  for (auto& [go, anim] : revealed) {
    go->SetActive(true);
    for (int layer = 0; layer < myAppearEffectAnimator->LayerCount(); ++layer)
      if (myAppearEffectAnimator->HasState(anim, layer)) myAppearEffectAnimator->Play(anim, layer);
  }
}

// ---- the buttons A, B and C

void SkillPanel::AddBtnEvent() {
  RemoveBtnEvent();  // Each press must count once only.
  myBtnEvents.Add(myBtnA->OnDown, this, &SkillPanel::MyBtnA_OnDown);
  myBtnEvents.Add(myBtnA->OnButtonDrag, this, [this](Node*, PointerEvent& e) { MyBtnA_OnDrag(e); });
  myBtnEvents.Add(myBtnA->OnUp, this, &SkillPanel::MyBtnA_OnUp);
  myBtnEvents.Add(myBtnB->OnDown, this, &SkillPanel::MyBtnB_OnDown);
  myBtnEvents.Add(myBtnB->OnButtonDrag, this, [this](Node*, PointerEvent& e) { MyBtnB_OnDrag(e); });
  myBtnEvents.Add(myBtnB->OnUp, this, &SkillPanel::MyBtnB_OnUp);
  myBtnEvents.Add(myBtnC->OnDown, this, [this](PointerEvent& e) { OnBtnCDown(e); });
  myBtnEvents.Add(myBtnC->OnUp, this, [this](PointerEvent& e) { OnBtnCUp(e); });
}

void SkillPanel::RemoveBtnEvent() { myBtnEvents.Clear(); }

bool SkillPanel::IsCanceled(const PointerEvent& released) const {
  return mySkillCanceled && (!myCancelRegion || myCancelRegion->Cancels(released));
}

void SkillPanel::MyBtnA_OnDown(PointerEvent& e) {
  auto character = MeManager::MainControlCharacter();
  if (!character) return;
  if (!myCancelRegion) return LogUtils::Error("MyBtnA_OnDown myCancelRegion == null");
  auto weapon = character->myEquipAgent->myWeapon;
  // With empty hands there is nothing to throw, and 0 shows no marks. Those of a roll come only with a drag.
  IndicateManager::Instance()->ShowIndicateDelay(weapon ? weapon->myWeaponEntity()->GetThrowSkillId() : 0, myBtnA,
                                                 myCancelRegion);
  myCancelRegion->ShowDelay(e);
  myThrowsCaught = HoldsSomebody(*character);
  OnBtnADown(e);
}

void SkillPanel::MyBtnA_OnDrag(PointerEvent& e) {
  auto character = MeManager::MainControlCharacter();
  if (!character) return;
  auto indicators = IndicateManager::Instance();
  auto weapon = character->myEquipAgent->myWeapon;
  // The marks on the ground show what the button will do: throw what is in hand, or else roll and pick something up.
  int32_t skillId = character->Info().RollPickSkill;
  if (HoldsSomebody(*character)) {
    skillId = indicators->myThrowCharacterSkillId;
    // The hero throws whoever he has held for long enough by himself, and where he looks. So he looks along the mark.
    myThrowsCaught = true;
    auto drag = e.position - e.pressPosition;
    if (auto turn = JoystickTurnMsg::Instance()) turn->OnTurn({drag.x, 0, drag.y});
  } else if (myThrowsCaught) {
    // The hero has thrown the foe by himself. Now the press does nothing more.
    return indicators->HideIndicate(/*force=*/true);
  } else if (weapon) {
    skillId = weapon->myWeaponEntity()->GetThrowSkillId();
  }
  indicators->ShowIndicate(skillId, myBtnA, myCancelRegion);
  OnBtnAMove(myBtnA->node, e);
}

void SkillPanel::MyBtnA_OnUp(PointerEvent& e) {
  bool hasTurned = myThrowsCaught && myBtnA->IsDrag;
  myThrowsCaught = false;
  if (auto turn = JoystickTurnMsg::Instance(); turn && hasTurned) turn->OnTurnEnd();
  if (!MeManager::MainControlCharacter()) return;
  if (auto indicators = IndicateManager::Instance()) indicators->HideIndicate();
  OnBtnAUp(e, IsCanceled(e));
}

// The skill of which button B shows the marks now; below 1 if the weapon can only be thrown.
static int32_t AttackSkill(MyCharacter& character) {
  if (IsCarryingCharacter(character)) return character.Info().PopCharacterSkillId;
  auto& weapon = character.myEquipAgent->myWeapon;
  return weapon ? IndicateManager::AttackSkillOf(*weapon) : character.Info().DefSkillId;
}

// The weapon that button B uses; null also for who holds somebody, whom the button throws.
static Weapon* AttackWeapon(MyCharacter& character) {
  return IsCarryingCharacter(character) ? nullptr : character.myEquipAgent->myWeapon.get();
}

void SkillPanel::MyBtnB_OnDown(PointerEvent& e) {
  auto character = MeManager::MainControlCharacter();
  if (!character) return;
  if (!character->myEntity) return LogUtils::Error("MyBtnB_OnDown mainCharEntity == null");
  auto* weapon = AttackWeapon(*character);
  if (weapon && !weapon->myEntity) return LogUtils::Error("MyBtnB_OnDown weapon.myWeaponEntity == null");

  // Shows where the attack will go. Weapons that are aimed at a far place have buttons of their own for that.
  int32_t skillId = AttackSkill(*character);
  myIsPressedToShoot = false;
  if (!dynamic_cast<WeaponAim*>(weapon))
    IndicateManager::Instance()->ShowIndicateDelay(skillId, myBtnB, myCancelRegion);

  // Offers the place to cancel the press, if the skill allows it. A weapon without an attack is thrown by this button.
  if (weapon && skillId < 1) skillId = weapon->myWeaponEntity()->GetThrowSkillId();
  if (skillId >= 1) {
    auto skill = GameEntityManager::GetInfo<SkillInfo>(skillId);
    if (!skill) return LogUtils::Error("MyBtnB_OnDown skillInfo == null, skillID={}", skillId);
    myIsPressedToShoot = skill->IsSkillDown;
    if (CanBeCanceled(*skill)) {
      if (!myCancelRegion) return LogUtils::Error("MyBtnB_OnDown myCancelRegion == null");
      myCancelRegion->ShowDelay(e);
    }
  }
  OnBtnBDown(e);
}

// A weapon that is aimed at a far place has buttons of its own for that, so a drag of this one means nothing for it.
void SkillPanel::MyBtnB_OnDrag(PointerEvent& e) {
  auto character = MeManager::MainControlCharacter();
  if (!character) return;
  auto* weapon = AttackWeapon(*character);
  if (dynamic_cast<WeaponAim*>(weapon)) return;
  int32_t skillId = AttackSkill(*character);
  // The press that has fired a gun's last bullet doesn't throw the gun, so it doesn't mark a throw, either.
  bool isThrow = weapon && skillId == weapon->myWeaponEntity()->GetThrowSkillId();
  if (!isThrow || !myIsPressedToShoot) IndicateManager::Instance()->ShowIndicate(skillId, myBtnB, myCancelRegion);
  OnBtnBDrag(e);
}

void SkillPanel::MyBtnB_OnUp(PointerEvent& e) {
  if (auto indicators = IndicateManager::Instance()) indicators->HideIndicate();
  OnBtnBUp(e, IsCanceled(e));
}

// ---- what the other buttons report

void SkillPanel::FireSkillBtnDown(PointerEvent& e, int32_t index) {
  auto character = MeManager::MainControlCharacter();
  auto skill = character ? GameEntityManager::GetInfo<SkillInfo>(character->GetSkill(index)) : nullptr;
  if (skill && CanBeCanceled(*skill)) myCancelRegion->ShowDelay(e);
  OnSkillBtnDown(e, index);
}

void SkillPanel::FireSkillBtnUp(PointerEvent& e, int32_t index, bool isDrag) {
  OnSkillBtnUp(e, index, isDrag, IsCanceled(e));
}

void SkillPanel::FireSkillDrag(int32_t skillIndex, PointerEvent& e) {
  Vector2 offset = e.position - e.pressPosition;
  OnSkillBtnDrag(skillIndex, {offset.x, 0, offset.y});
}

void SkillPanel::FireSkillDragEnd(int32_t skillIndex) { OnSkillBtnDragEnd(skillIndex); }
void SkillPanel::FireBtnActionDown(PointerEvent& e) { OnBtnActionDown(e); }
void SkillPanel::FireBtnActionUp(PointerEvent& e) { OnBtnActionUp(e); }
