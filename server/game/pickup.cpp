#include "server/game/pickup.h"

#include "model/accessory_mutex.h"
#include "model/item_actions.h"
#include "model/item_entities.h"
#include "model/object_actions.h"
#include "server/game/mode.h"
#include "server/game/weapon_body.h"

namespace sim {

using Type = MyActionType;

static bool Displaces(int32_t accessoryId, const Pickup* worn) {
  return AccessoryMutexManager::GetBehaviour(worn->ClassId(), accessoryId) == AccessoryMutexBehaviour::Immediate;
}

bool ReplacesWornAccessory(const Fighter& fighter, int32_t accessoryId) {
  return std::ranges::any_of(fighter.carried, [&](auto* worn) { return Displaces(accessoryId, worn); });
}

Vector3 BehindHim(const Fighter& fighter) {
  constexpr float kOutOfReach = 2;
  return fighter.match.ground.Nearest(fighter.Pos() - Ahead(fighter.Rot()) * kOutOfReach);
}

Pickup::Pickup(Match& match, int32_t classId, Vector3 pos, Quaternion rot)
    : Body(match, classId, pos, rot), myFreeTime(match.Now()) {
  if (auto item = entity.As<ItemEntity>()) item->Amount = item->ItemInfo()->Amount;
  if (auto belt = entity.As<AccessoryBulletEntity>()) belt->Count = belt->AccessoryBulletInfo()->Count;
}

bool Pickup::CanBeTakenBy(const Fighter& fighter) const {
  if (owner || isPlanted || fighter.HitRadius() <= 0) return false;
  if (auto* layer = LaidBy()) return fighter.IsFoeOf(*layer);  // A trap goes off under foes only.
  if (!fighter.seat || !match.mode->MayTake(fighter, *this)) return false;

  auto item = entity.As<ItemEntity>();
  if (!item) return !fighter.self.IsAccessoryDiscard(ClassId());
  if (item->ItemInfo()->InBag) return match.info.HasBag && fighter.self.FindBagIndex(*entity) >= 0;
  bool hasGun = fighter.weapon && fighter.weapon->entity.As<WeaponWithBulletEntity>();
  return hasGun || !entity.As<ItemBulletEntity>();
}

Fighter* Pickup::LaidBy() const {
  auto trap = entity.As<ItemSkillEntity>();
  return trap && trap->SourceInfo.Id > 0 ? dynamic_cast<Fighter*>(match.Find(trap->SourceInfo.Id)) : nullptr;
}

bool Pickup::GiveTo(Fighter& fighter) {
  if (!CanBeTakenBy(fighter)) return false;
  EndAction(Type::Drifting);
  auto item = entity.As<ItemEntity>();
  if (!item)
    Wear(fighter);
  else if (item->ItemInfo()->InBag)
    Pack(fighter);
  else
    Use(fighter);
  return true;
}

void Pickup::Use(Fighter& fighter) {
  match.Announce<TouchItemMsg>(MsgType::GAME_TOUCH_ITEM, [&](auto& msg) {
    msg.CharacterId = fighter.Id();
    msg.ItemId = Id();
  });
  TakeEffect(fighter);
  match.Remove(*this);
}

// What an item does, by its kind.
void Pickup::TakeEffect(Fighter& fighter) {
  if (auto buff = entity.As<ItemPassiveBuffEntity>()) {
    fighter.Gain([&settings = *buff->ItemPassiveBuffInfo()](auto& gain) {
      gain.Hp = settings.Hp;
      gain.ChangeHpType = ChangeHpType::HPItem;
      gain.Exp = settings.Exp;
      gain.Money = settings.Money;
      gain.Level = settings.Level;
      gain.Anger = settings.Anger;
      gain.HpToExp = settings.HpToExp;
      gain.Props = settings.PropDict;
      gain.UseGlobalEffect = settings.UseGlobalEffect;
      gain.EffectTrigger = settings.EffectTrigger;
    });
  } else if (auto gift = entity.As<ItemActionEntity>()) {
    for (int32_t action : gift->ItemActionInfo()->ActionList) fighter.ApplyAction(action, fighter, Pos());
  } else if (auto potion = entity.As<ItemBagActionEntity>()) {
    fighter.ApplyAction(potion->BagActionInfo()->ActionId, fighter, Pos());
  } else if (auto trap = entity.As<ItemSkillEntity>()) {
    auto* layer = LaidBy();
    (layer ? *layer : fighter).SetOffSkill(trap->ItemSkillInfo()->SkillId, Pos());
  } else if (auto charm = entity.As<ItemSourceSkillEntity>()) {
    fighter.SetOffSkill(charm->ItemSkillInfo()->SkillId, fighter.Pos());
  } else if (fighter.weapon) {
    fighter.weapon->Refill();
  }
}

// It is his until this action ends. `undo` then takes back what the item or accessory has given him.
void Pickup::Hold(Fighter& fighter, Action& action, std::function<void()> undo) {
  owner = &fighter;
  fighter.carried.push_back(this);
  action.onEnd = [this, &fighter, undo](bool) {
    owner = nullptr;
    myFreeTime = match.Now();
    std::erase(fighter.carried, this);
    undo();
    match.mode->PickupOwnerChanged(fighter, *this);
  };
  match.mode->PickupOwnerChanged(fighter, *this);
}

void Pickup::Wear(Fighter& fighter) {
  for (auto* worn : std::vector(fighter.carried))
    if (Displaces(ClassId(), worn)) worn->Drop(BehindHim(fighter));
  auto& accessory = entity.To<AccessoryEntity>();
  int32_t wearing = fighter.StartAction<WearAccessoryActionEntity>([&](auto& it) { it.AccessoryId = Id(); }).Cookie();
  accessory.OwnerId = fighter.Id();
  fighter.self.AccessoryList.push_back(Id());
  fighter.self.AddAccessoryProp(Id(), accessory.AccessoryInfo()->PropDict);
  auto& worn = StartAction<AccessoryWearedActionEntity>([&](auto& it) {
    it.CharacterId = fighter.Id();
    it.WearCookie = wearing;
  });

  // Some give statuses that last as long as they are worn.
  List<int32_t> statusCookies = Empty;
  if (auto* list = dynamic_cast<const AccessoryActionListInfo*>(accessory.AccessoryInfo().get())) {
    for (int32_t actionId : list->ActionIds) {
      auto* status = fighter.ApplyAction(actionId, fighter, fighter.Pos());
      if (status) statusCookies.push_back(status->Cookie());
    }
  }
  Hold(fighter, worn, [this, &fighter, &accessory, wearing, statusCookies] {
    for (int32_t cookie : statusCookies) fighter.EndAction(cookie);
    accessory.OwnerId = 0;
    fighter.EndAction(wearing);
    fighter.self.RemoveAccessoryProp(Id());
    fighter.self.AccessoryList.Remove(Id());
  });
}

void Pickup::Pack(Fighter& fighter) {
  int32_t cell = fighter.self.AddToBag(*entity, fighter.self.FindBagIndex(*entity));
  auto& packed = StartAction<InBagActionEntity>([&](auto& it) {
    it.CharacterId = fighter.Id();
    it.BagIndex = cell;
  });
  if (auto charm = entity.As<ItemBagPassiveEntity>())
    fighter.self.AddPassiveProp(Id(), charm->ItemPassiveBuffInfo()->PropDict);
  Hold(fighter, packed, [this, &fighter, cell] {
    fighter.self.RemovePassiveProp(Id());
    fighter.self.RemoveInBag(cell, Id());
  });
}

void Pickup::Drop(Vector3 at) {
  Place(at);
  EndAction(Type::AccessoryWeared, EndInfoHere());
  EndAction(Type::EntityInBag, EndInfoHere());
}

void Pickup::Step() {
  constexpr float kFallTime = 0.7f;
  constexpr float kReach = 1;
  if (owner) return Place(owner->Pos());
  if (match.SecondsSince(myFreeTime) < kFallTime) return;

  // The nearest one who has a use for it gets it.
  auto item = entity.As<ItemEntity>();
  auto touch = item ? item->ItemInfo()->TouchAction : Type::TouchItem;
  auto gap = [this](auto* fighter) { return Distance(Pos(), fighter->Pos()); };
  std::vector<Fighter*> near;
  for (auto* fighter : match.fighters)
    if (gap(fighter) < kReach && fighter->Can(touch)) near.push_back(fighter);
  std::ranges::sort(near, {}, gap);
  for (auto* fighter : near)
    if (GiveTo(*fighter)) return;
}

float Pickup::Appeal(const Fighter& robot) const {
  if (!CanBeTakenBy(robot) || entity.As<ItemSkillEntity>() || ReplacesWornAccessory(robot, ClassId())) return 0;
  auto buff = entity.As<ItemPassiveBuffEntity>();
  if (buff && buff->ItemPassiveBuffInfo()->Hp > 0) return 22 * (0.9f - robot.self.HpPercent());
  return entity.As<ItemEntity>() ? 6 : 16;
}

}  // namespace sim
