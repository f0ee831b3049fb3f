// What the options of a running match do.

#include "battle/actions/action_agent.h"
#include "battle/actions/weapon_actions.h"
#include "battle/control/drag_skill_button.h"
#include "battle/control/my_control_manager.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/my_character.h"
#include "battle/objects/weapon.h"
#include "battle_ui/hud/skill_panel.h"
#include "device/setting_manager.h"
#include "model/game.h"
#include "model/weapon_actions.h"
#include "model/weapon_info.h"
#include "settings/match_control_settings.h"
#include "ui/controls/press_buttons.h"

// Stands on the battle screen. Whatever it does for the player, it does by the commands that the player could give.
class MatchOptions : public Component {
 public:
  void Started() override;
  void Enabled() override;
  COMPONENT(MatchOptions, Component, myThrowBtn, myDelay, myDelayKey)

 private:
  Routine PickUpAndSwitchWeapons();
  bool ArmHero();
  static bool CanPickUp(MyCharacter& hero);
  void ShowParts();
  void ShowThrowBtn();
  Weak<DownUpButton> myThrowBtn;  // a second one, for the other thumb
  Weak<Node> myDelay;             // tells how slow the link is
  Text myDelayKey;                // the key of the player's setting that shows it
  Weak<Weapon> myLastHeldWeapon;  // What the player has put away himself isn't taken out again.
};
REGISTER_COMPONENT(MatchOptions)

void MatchOptions::Started() {
  if (!MySettingManager::Instance() || MeManager::Instance()->IsObserve) return;
  // MySettingManager has the options of this match, and SettingManager the settings that last.
  MySettingManager::Instance()->OnThrowBtnUpdated.Add(this, &MatchOptions::ShowParts);
  SettingManager::OnSettingChanged.Add(this, [this](const Text& /*key*/) { ShowParts(); });
  // The button does what the first one for throwing does, which is called A.
  myThrowBtn->OnDown.Add(this, [](PointerEvent& e) { MyControlManager::Instance()->OnBtnADown(&e); });
  myThrowBtn->OnUp.Add(this, [](PointerEvent& e) { MyControlManager::Instance()->OnBtnAUp(&e, /*canceled=*/false); });
  ShowParts();
}

// Not only once: a store, a plane or the view of others hides the buttons for a while, and this with them.
void MatchOptions::Enabled() { Run(PickUpAndSwitchWeapons()); }

void MatchOptions::ShowParts() {
  ShowThrowBtn();
  myDelay->SetActive(SettingManager::GetValue<bool>(myDelayKey));
}

// The second button for throwing is there only while the first one is: not in a car, for example.
void MatchOptions::ShowThrowBtn() {
  auto options = MySettingManager::Instance();
  auto& game = MeManager::MainGame();
  if (!options || !game || MeManager::Instance()->IsObserve) return;
  // While the hero aims, the first button is hidden with its group, but this one still ends the aim.
  bool isFirstOffered = SkillPanel::Instance()->myBtnA->node->IsActiveSelf();
  myThrowBtn->node->SetActive(options->ThrowBtnEnable() && isFirstOffered && !game->End);
}

// Whether the weapon lies there for this hero to take. Otherwise the server would take the button for a grip at a foe.
static bool CanBeTakenBy(const MyCharacter& hero, const Weapon& weapon) {
  if (weapon.myOwner || !weapon.myWeaponEntity()->WeaponInfo()->CanPick) return false;
  for (auto type : {MyActionType::WeaponFly, MyActionType::Catched, MyActionType::Disable, MyActionType::Fall})
    if (weapon.myActionAgent->IsCurrentActionType(type)) return false;
  auto mark = weapon.myActionAgent->GetAction<WeaponBelongFactionAction>();  // Only that side can take the weapon.
  return !mark || mark->myEntity.To<WeaponBelongFactionActionEntity>().BelongFaction == hero.GetFaction();
}

// Whether a weapon lies within reach. A hero who carries another character can't pick one up.
bool MatchOptions::CanPickUp(MyCharacter& hero) {
  if (!hero.Info().CanPickWeapon || hero.myActionAgent->IsCurrentActionType(MyActionType::CatchCharacter)) return false;
  return std::ranges::any_of(MeManager::MainGame()->EntityDict(), [&](auto& entry) {
    auto* weapon = dynamic_cast<Weapon*>(entry.second->GameObject.get());
    if (!weapon || !CanBeTakenBy(hero, *weapon)) return false;
    Vector3 offset = weapon->node->Position() - hero.node->Position();
    return std::hypot(offset.x, offset.z) < hero.Info().PickRange;
  });
}

// If the hero's hands are empty, gives the command that puts a weapon into them. False when no command was given.
bool MatchOptions::ArmHero() {
  auto hero = MeManager::MainControlCharacter();
  auto& game = MeManager::MainGame();
  if (!hero || !game || game->End || !MySettingManager::Instance() || MeManager::Instance()->IsObserve) return false;
  auto& equipment = *hero->myEquipAgent;
  if (equipment.myWeapon) {
    myLastHeldWeapon = equipment.myWeapon;
    return false;
  }
  if (!hero->myActionAgent->CanDoAction(MyActionType::Pick)) return false;  // another action keeps him from it

  auto& options = *MySettingManager::Instance();
  if (options.AutoSwitch() && equipment.mySpareWeapon && equipment.mySpareWeapon != myLastHeldWeapon) {
    MeManager::Instance()->TrySwitchWeapon();
    return true;
  }
  if (options.AutoPick() && CanPickUp(*hero)) {
    // With empty hands the button for throwing picks up.
    MeManager::Instance()->DoThrowBtnUp(hero->node->Rotation(), /*drag=*/false, /*canceled=*/false);
    return true;
  }
  return false;
}

Routine MatchOptions::PickUpAndSwitchWeapons() {
  constexpr float kLookEvery = 0.1f;  // seconds
  // Seconds for the server's answer. A second press before it would throw away what the first has picked up.
  constexpr float kAnswerTime = 0.6f;
  while (true) {
    co_await Seconds(kLookEvery);
    ShowThrowBtn();
    if (ArmHero()) co_await Seconds(kAnswerTime);
  }
}
