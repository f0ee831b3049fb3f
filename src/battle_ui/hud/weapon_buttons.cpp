/*
 * Keeps battle widgets in step with the weapons in a character's hands. WeaponFollower does the
 * common work: Follow finds the holder, hands both weapons to the virtual handlers, then
 * subscribes to later changes. The subclasses differ in whom they follow and in which handler they
 * override, and pass the weapon on to gauges, pictures or models. mySubscriptions belongs to the
 * current holder and is emptied at each Follow, so what must outlast a change of holder is added
 * outside it. The net's display stands apart and listens to the net itself.
 */
#include "battle_ui/hud/weapon_buttons.h"

#include "battle/actions/action_agent.h"
#include "battle/actions/skill_actions.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/my_character.h"
#include "battle/objects/weapon_kinds.h"
#include "battle_ui/hud/button_gauges.h"
#include "battle_ui/hud_utils.h"
#include "lobby/ui_models.h"

REGISTER_COMPONENT(WeaponFollower)
REGISTER_COMPONENT(WeaponCatchUI)
REGISTER_COMPONENT(AttachWeaponCatchUI)
REGISTER_COMPONENT(WeaponSkillStatusImage)
REGISTER_COMPONENT(WeaponSkillBtn)
REGISTER_COMPONENT(WeaponAimSkillBtn)
REGISTER_COMPONENT(ThrowBtn)
REGISTER_COMPONENT(WeaponPicture)
REGISTER_COMPONENT(WeaponIcon)
REGISTER_COMPONENT(SpareWeaponIcon)
REGISTER_COMPONENT(SpareWeaponSkillBtn)
REGISTER_COMPONENT(WeaponModelHandler)

// ---- caught weapons

void WeaponCatchUI::Init(Weapon* weapon) {
  // Init runs again at each change of weapon, so the old net has to be dropped first, or its
  // events would go on calling Fill.
  mySubscriptions.Clear();
  // The cast gives null for empty hands as well as for another kind of weapon, so one test hides
  // the content in both cases.
  myWeapon = dynamic_cast<WeaponCatch*>(weapon);
  myContent->SetActive(bool(myWeapon));
  if (!myWeapon) return;
  mySubscriptions.Add(myWeapon->OnCatchWeaponUpdate, this, &WeaponCatchUI::Fill);
  mySubscriptions.Add(myWeapon->WeaponArmedEvent, this, &WeaponCatchUI::Fill);
  Fill();
}

void WeaponCatchUI::Fill() {
  auto& caught = myWeapon->myCatchWeaponList;
  // Runs over the pictures, not the catch, so that unused ones are hidden. With three pictures and
  // a list of one weapon and a null, the first is shown and the other two are hidden.
  for (int i = 0; i < myImageList.Count(); ++i) {
    bool filled = caught.HasIndex(i) && caught[i];
    Parts::Show(myImageList[i], filled);
    if (filled) myImageList[i]->sprite = IconOf(*caught[i]);
  }
}

Ref<Sprite> WeaponCatchUI::IconOf(const Weapon& weapon) const { return WeaponSprite(weapon); }
Ref<Sprite> AttachWeaponCatchUI::IconOf(const Weapon& weapon) const { return GameSprite(*weapon.myEntity->Info()); }

void AttachWeaponCatchUI::Init(MyCharacter& character) {
  auto& equip = *character.myEquipAgent;
  // This handler isn't in mySubscriptions, which the base's Init clears: it has to survive the
  // change of weapon that it reports. A second call for the same character would add a second
  // handler.
  equip.OnWeaponUpdated.Add(this, [this](MyCharacter*, Weapon*, Weapon* weapon) { WeaponCatchUI::Init(weapon); });
  WeaponCatchUI::Init(equip.myWeapon.get());
}

// ---- widgets that follow the player's weapons

void WeaponFollower::MeUpdate(MyCharacter*, MyCharacter*) { Follow(); }
void WeaponFollower::Enabled() { Follow(); }
void WeaponFollower::Disabled() { mySubscriptions.Clear(); }
Weak<MyCharacter> WeaponFollower::GetWeaponHolder() const { return MeManager::MainCharacter(); }

void WeaponFollower::FollowWhomThePlayerSteers() {
  // Added outside mySubscriptions, because Follow clears those and would cut off the very event
  // that calls it.
  MeManager::Instance()->OnControlCharacterUpdated.Add(this, [this](auto&, auto&) { Follow(); });
}

void WeaponFollower::Follow() {
  // Comes before the test for being active, so that a hidden widget lets go of its old holder too.
  // Enabled calls Follow again and catches up.
  mySubscriptions.Clear();
  if (!IsActive()) return;
  auto character = GetWeaponHolder();
  auto* equip = character ? character->myEquipAgent.get() : nullptr;
  // Without a character both handlers still get null, so that nothing of the last holder stays on
  // view.
  HandleOnWeaponUpdated(equip ? equip->myWeapon.get() : nullptr);
  HandleOnSpareWeaponUpdated(equip ? equip->mySpareWeapon.get() : nullptr);
  if (!equip) return;
  mySubscriptions.Add(equip->OnWeaponUpdated, this,
                      [this](MyCharacter*, Weapon*, Weapon* now) { HandleOnWeaponUpdated(now); });
  mySubscriptions.Add(equip->OnSpareWeaponUpdated, this,
                      [this](MyCharacter*, Weapon*, Weapon* now) { HandleOnSpareWeaponUpdated(now); });
  AddSubscriptions(*character);
}

// Hands the weapon to a gauge, if the template has that.
static void Bind(const auto& gauge, Weapon* weapon) {
  if (gauge) gauge->Init(weapon);
}

void WeaponSkillStatusImage::Init(Weapon* weapon) { myWeapon = weapon; }

// These are the events of the player's own hero, even while the button shows the weapon of his mount.
void WeaponSkillStatusImage::AddSubscriptions(MyCharacter& character) {
  mySubscriptions.Add(character.myEquipAgent->OnWeaponUpdated, this, [this](MyCharacter*, Weapon*, Weapon* weapon) {
    if (weapon) Shake();
  });
  mySubscriptions.Add(character.myActionAgent->OnActionStart, this, [this](Node*, BaseAction& action) {
    auto* skill = action.As<SkillAction>();
    // Compares entity ids: if the button shows weapon 9 of the mount and the hero uses his weapon
    // 7, nothing shakes.
    if (skill && myWeapon && myWeapon->myEntity && skill->myWeaponId == myWeapon->myEntity->Id) Shake();
  });
}

void WeaponSkillStatusImage::Shake() {
  if (myBtnShakeAnim) myBtnShakeAnim->Play("shake");
}

void WeaponSkillBtn::Init() { FollowWhomThePlayerSteers(); }

Weak<MyCharacter> WeaponSkillBtn::GetWeaponHolder() const { return MeManager::MainControlCharacter(); }

void WeaponSkillBtn::HandleOnWeaponUpdated(Weapon* weapon) {
  Parts::Show(myAttackImage, !weapon);
  Bind(myStatusImage, weapon);
  Bind(myCDImage, weapon);
  Bind(myBulletUI, weapon);
  Bind(myEnegyUI, weapon);
  Bind(myCatchUI, weapon);
}

// This button is shown only while the player aims at a chosen point. With any other weapon there is nothing to show. It
// only forgets the last one, so as not to shake for that any more.
void WeaponAimSkillBtn::HandleOnWeaponUpdated(Weapon* weapon) {
  if (!dynamic_cast<WeaponAim*>(weapon)) return Bind(myStatusImage, nullptr);
  Bind(myStatusImage, weapon);
  Bind(myBulletUI, weapon);
  Bind(myCDImage, weapon);
}

void ThrowBtn::HandleOnWeaponUpdated(Weapon* weapon) {
  myPickObj->SetActive(!weapon);
  myThrowObj->SetActive(weapon);
}

void WeaponPicture::ShowIcon(Weapon* weapon) {
  // Precedes the return for null, or a weapon already given up could still change the picture.
  myFollowingLook.Clear();
  myImage->SetEnabled(weapon);
  if (!weapon) return;
  myImage->sprite = WeaponSprite(*weapon);
  myFollowingLook.Add(weapon->OnRendererUpdated, this,
                      [this](Weapon* changed, auto&) { myImage->sprite = WeaponSprite(*changed); });
}

void WeaponIcon::Init() { FollowWhomThePlayerSteers(); }
Weak<MyCharacter> WeaponIcon::GetWeaponHolder() const { return MeManager::MainControlCharacter(); }

void SpareWeaponSkillBtn::HandleOnSpareWeaponUpdated(Weapon* weapon) {
  Bind(myCDImage, weapon);
  Bind(myBulletUI, weapon);
}

// The slot around the view is shown only while there is something in it.
static void ShowModel(ModelView& view, const Weapon* weapon) {
  view.node->Parent()->SetActive(weapon);
  if (weapon)
    view.Show(weapon->myClassId());
  else
    view.Clear();
}

// Both hands share ShowModel but have a view each, so emptying one leaves the other's model alone.
void WeaponModelHandler::HandleOnWeaponUpdated(Weapon* weapon) { ShowModel(*myWeaponCamera, weapon); }
void WeaponModelHandler::HandleOnSpareWeaponUpdated(Weapon* weapon) { ShowModel(*mySpareWeaponCamera, weapon); }
