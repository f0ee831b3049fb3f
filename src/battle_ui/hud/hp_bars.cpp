#include "battle_ui/hud/hp_bars.h"

#include "battle/actions/action_agent.h"
#include "battle/objects/my_character.h"
#include "battle_ui/hud/attach_ui.h"
#include "battle_ui/hud/game_ui_root.h"
#include "battle_ui/hud_utils.h"
#include "model/formula.h"
#include "net/local_event_manager.h"
#include "protocol/err_code.h"
#include "ui/effects/widget_sound.h"

REGISTER_COMPONENT(EntityHpBar)
REGISTER_COMPONENT(CharacterHpBar)
REGISTER_COMPONENT(FleetingBar)
REGISTER_COMPONENT(SpriteSlider)
REGISTER_COMPONENT(AttachHpSpriteUI)
REGISTER_COMPONENT(AttachHpUI)
REGISTER_COMPONENT(HpSlider)
REGISTER_COMPONENT(CharacterEnegyUI)
REGISTER_COMPONENT(AttachEntityHpSpriteUI)
REGISTER_COMPONENT(AttachEntityHpUI)
REGISTER_COMPONENT(AttachActionShieldHpSpriteUI)

constexpr int32_t kOwnSortOrder = 1000;
constexpr int32_t kBelowTheScreen = -kOwnSortOrder - 1;  // all bars lie below the screen's own canvas

// Notes the size and place of the full bar, as the template has them, before they are changed for the first time.
void SpriteSlider::Init() {
  if (Inited) return;
  Inited = true;  // before UpdateSlider, which calls Init again
  mySize = node->rect->Size();
  myPosition = node->LocalPosition();
  UpdateSlider();  // GetWidth may be the first to call Init, and measures the bar as it is drawn.
}

void SpriteSlider::SetValue(float fill) {
  if (value == fill) return;
  value = fill;
  UpdateSlider();
}

float SpriteSlider::GetWidth() {
  Init();
  return node->LocalScale().x * node->rect->Width();
}

void SpriteSlider::UpdateSlider() {
  Init();
  using enum SpriteSliderDirection;
  bool across = direction == LeftToRight || direction == RightToLeft;
  // The pivot is in the middle, so a bar that gets smaller also moves towards the end at which it begins. A trimmed bar
  // with TopToBottom begins at its bottom, too.
  bool fromFar = direction == RightToLeft || (direction == TopToBottom && type == SpriteSliderType::Scale);
  Vector2 scale = across ? Vector2{value, 1} : Vector2{1, value};
  Vector2 offset = (mySize * scale - mySize) * (fromFar ? -0.5f : 0.5f);
  if (type == SpriteSliderType::Scale)
    node->SetLocalScale({scale.x, scale.y, 1});
  else
    node->rect->SetSize(mySize * scale);
  node->SetLocalPosition(myPosition + Vector3{offset.x, offset.y, 0});
}

void FleetingBar::ShowAWhile(Node& shown) {
  shown.SetActive(true);
  if (myHideDelay > 0 && IsActive()) Run(myCoro, DelayHide(&shown));
}

Routine FleetingBar::DelayHide(Weak<Node> shown) {
  co_await Seconds(myHideDelay);
  shown->SetActive(false);
}

// ---- bars of characters

void CharacterHpBar::Init(MyCharacter& character) {
  myCharacter = &character;
  mySubscriptions.Clear();
  mySubscriptions.Add(character.myCharacterEntity()->OnHpUpdated, this, &CharacterHpBar::UpdateSlider);
  mySubscriptions.Add(character.OnDie, this, &CharacterHpBar::UpdateSlider);
  mySubscriptions.Add(character.OnRelive, this, &CharacterHpBar::UpdateSlider);
  mySubscriptions.Add(MeManager::Instance()->OnCharacterUpdated, this, &CharacterHpBar::UpdateBarIndex);  // colours
  AddSubscriptions();
  UpdateSlider();
  UpdateBarIndex();
}

// The timer that hides the bar doesn't run while its node is hidden, so it begins anew.
void CharacterHpBar::Enabled() { UpdateSlider(); }

bool CharacterHpBar::ShowUnlessDead(Node& bar) {
  bool alive = myCharacter && myCharacter->myEntity && !myCharacter->myActionAgent->IsCurrentDie();
  if (alive)
    ShowAWhile(bar);
  else
    bar.SetActive(false);
  return alive;
}

void AttachHpSpriteUI::AddSubscriptions() {
  auto& entity = *myCharacter->myCharacterEntity();
  mySubscriptions.Add(entity.OnShieldUpdate, this, &AttachHpSpriteUI::UpdateSlider);
  mySubscriptions.Add(entity.OnPropUpdated, this, &AttachHpSpriteUI::UpdateSlider);
  mySubscriptions.Add(myCharacter->OnLocalShieldUpdated, this, [this](int32_t shield) {
    myLocalShield = shield;  // An effect shows it; the character's own shield counts beside it.
    UpdateSlider();
  });
  if (mySortOrder < 0) mySortOrder = GameUIRoot::Instance()->GetHpSortOrder();
}

void AttachHpSpriteUI::UpdateSlider() {
  if (!ShowUnlessDead(*mySliderObj)) return;
  auto& entity = *myCharacter->myCharacterEntity();
  double health = entity.Hp();
  double shield = static_cast<double>(entity.Shield()) + myLocalShield;
  double total = std::max<double>(entity.GetProp(PropType::MaxHp), health + shield);  // what the whole bar stands for
  ShowNumber(myHPText, entity.Hp());

  auto fill = [&](SpriteSlider& healthBar, SpriteSlider& shieldBar) {
    healthBar.SetValue(Fraction(health, total));
    shieldBar.SetValue(Fraction(shield, total));
    // The shield's bar begins where that of the health ends. Both are placed by their middles.
    shieldBar.node->SetLocalPosition(healthBar.node->LocalPosition() +
                                     Vector3{(healthBar.GetWidth() + shieldBar.GetWidth()) / 2, 0, 0});
  };
  fill(*myHPSlider, *myShieldSlider);
  fill(*myHPHighlightSlider, *myShieldHighlightSlider);
}

void AttachHpSpriteUI::UpdateBarIndex() {
  if (!myCharacter) return;
  int index = RelationIndex(*myCharacter);
  if (myHpRenderer)
    myHpRenderer->color = myHPColor[index];
  else
    LogUtils::Error("AttachHpSpriteUI --- hp renderer is null");
  if (myHpHighlightRenderer)
    myHpHighlightRenderer->color = myHPHighlightColor[index];
  else
    LogUtils::Error("AttachHpSpriteUI --- HpHighlight renderer is null");
  mySliderObj->SetLocalScale(myScales[index]);

  // The player's own bar lies over all others. Only a canvas that holds the things of this one character is moved.
  auto canvas = node->GetAbove<Canvas>();
  if (!canvas || !canvas->node->Get<AttachToCharacterUI>()) return;
  int32_t order = index == 0 ? kOwnSortOrder : std::min(mySortOrder, kOwnSortOrder - 1);
  canvas->order = kBelowTheScreen + order;
}

void AttachHpUI::UpdateSlider() {
  if (ShowUnlessDead(*mySlider->node)) mySlider->SetValue(myCharacter->myCharacterEntity()->HpPercent());
}

void AttachHpUI::UpdateBarIndex() {
  if (myCharacter) myHPImg->color = myHPColor[RelationIndex(*myCharacter)];
}

void HpSlider::MeUpdate(MyCharacter*, MyCharacter* postChar) {
  mySubscriptions.Clear();
  if (postChar) mySubscriptions.Add(postChar->myCharacterEntity()->OnHpUpdated, this, &HpSlider::UpdateSlider);
  UpdateSlider();
}

void HpSlider::UpdateSlider() {
  auto entity = MeManager::MainCharacterEntity();
  mySlider->SetValue(entity ? entity->HpPercent() : 0);
}

void CharacterEnegyUI::Init(MyCharacter& character) {
  myCharacter = &character;
  mySubscriptions.Clear();
  mySubscriptions.Add(character.OnDie, this, &CharacterEnegyUI::UpdateSlider);
  mySubscriptions.Add(character.OnRelive, this, &CharacterEnegyUI::UpdateSlider);
  if (auto events = LocalEventManager::Instance())
    events->OnDoCharacterSkillFailed.Add(this, &CharacterEnegyUI::OnDoCharacterSkillFailed);
  UpdateSlider();
  EachFrame();
}

void CharacterEnegyUI::UpdateSlider() { mySliderObject->SetActive(!myCharacter->myActionAgent->IsCurrentDie()); }

void CharacterEnegyUI::EachFrame() {
  if (auto entity = myCharacter ? myCharacter->myCharacterEntity() : nullptr)
    mySlider->SetValue(Fraction(entity->GetEnegy(), entity->GetProp(PropType::MaxEnegy)));
}

void CharacterEnegyUI::OnDoCharacterSkillFailed(int32_t err) {
  if (err != ErrCode::ENEGY_NOT_ENOUGH) return;
  if (!myAnimator)
    return LogUtils::LogToServer("clientlog CharacterEnegyUI --- OnDoCharacterSkillFailed --- animator is null");
  myAnimator->Play("CharacterEnergyNotEnough");
  if (myAudio) myAudio->Play();
}

// ---- bars of things that can be broken

void EntityHpBar::Init(IBattleObject& obj) {
  myObj = obj.GetObject();
  myAttachUI->SetAttachObject(myObj->node);
  mySubscriptions.Clear();
  mySubscriptions.Add(obj.OnHpUpdated, this, &EntityHpBar::UpdateSlider);
  mySubscriptions.Add(myObj->OnVisibleUpdated, this, [this] {
    if (!myObj->Visible()) myAttachUI->node->SetActive(false);
  });
  UpdateSlider();
  myAttachUI->node->SetActive(false);  // until the health changes
}

void EntityHpBar::UpdateSlider() {
  auto& obj = dynamic_cast<IBattleObject&>(*myObj);
  myAttachUI->UpdatePosition();
  SetValue(Fraction(obj.GetHp(), obj.GetBattleProp(PropType::MaxHp)));
  if (myObj->Visible()) ShowAWhile(*myAttachUI->node);
}

void AttachEntityHpSpriteUI::SetValue(float fill) { mySlider->SetValue(fill); }
void AttachEntityHpUI::SetValue(float fill) { mySlider->SetValue(fill); }

void AttachActionShieldHpSpriteUI::Init(BaseAction& action) {
  myAction = &action;
  auto& shield = dynamic_cast<IFilterDamageAction&>(action);
  auto* character = dynamic_cast<MyCharacter*>(shield.GetObject());
  if (myAttachCharacterUI && character)
    myAttachCharacterUI->Init(*character);
  else if (myAttachUI)
    myAttachUI->SetAttachObject(shield.GetObject()->node);
  mySubscriptions.Clear();
  mySubscriptions.Add(shield.OnProtectValueChanged, this, &AttachActionShieldHpSpriteUI::UpdateSlider);
  UpdateSlider();
  if (myHideDelay > 0) Parts::Show(myAttachUI, false);  // until the shield is hit
}

void AttachActionShieldHpSpriteUI::UpdateSlider() {
  if (!myAction) return;
  // GetShieldHp gives the share that is left, in spite of its name.
  float shareLeft = Formula::Int2Float(myAction->As<IFilterDamageAction>()->GetShieldHp());
  mySlider->SetValue(shareLeft);
  if (!myAttachUI) return;
  myAttachUI->UpdatePosition();
  ShowAWhile(*myAttachUI->node);
}
