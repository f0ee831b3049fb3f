#include "server/game/pickup.h"

#include "model/accessory_mutex.h"
#include "model/item_actions.h"
#include "model/item_entities.h"
#include "model/object_actions.h"
#include "protocol/msg_type.h"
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
  constexpr float kOutOfReach = 2;  // metres
  return fighter.match.ground.Nearest(fighter.Pos() - Ahead(fighter.Rot()) * kOutOfReach);
}

Pickup::Pickup(Match& match, int32_t classId, Vector3 pos, Quaternion rot)
    : Body(match, classId, pos, rot), myFreeSince(match.Now()) {
  if (auto item = entity.As<ItemEntity>()) item->Amount = item->ItemInfo()->Amount;
  if (auto belt = entity.As<AccessoryBulletEntity>()) belt->Count = belt->AccessoryBulletInfo()->Count;
}

bool Pickup::CanBeTakenBy(const Fighter& fighter) const {
  if (owner || isPlanted || Doing(Type::Fall) || !fighter.CanBeHit() || !CanBeTouchedBy(fighter)) return false;
  bool isLaidTrap = LaidBy() && entity.As<ItemSkillEntity>();
  if (isLaidTrap) return true;  // Even a monster that steps on it springs it.
  if (!fighter.seat || !match.mode->MayTake(fighter, *this)) return false;

  auto item = entity.As<ItemEntity>();
  if (!item) return !fighter.self.IsAccessoryDiscard(ClassId());  // What he wears may exclude it.
  // FindBagIndex returns -1 when the bag is full.
  if (item->ItemInfo()->InBag) return match.info.HasBag && fighter.self.FindBagIndex(*entity) >= 0;
  // Bullets are only for fighters with a gun.
  bool hasGun = fighter.weapon && fighter.weapon->entity.As<WeaponWithBulletEntity>();
  return hasGun || !entity.As<ItemBulletEntity>();
}

// Some items that a fighter has laid are only for himself, for his foes or for his side.
bool Pickup::CanBeTouchedBy(const Fighter& fighter) const {
  auto* maker = LaidBy();
  if (!maker) return true;
  switch (entity.To<ItemEntity>().ItemInfo()->TouchType) {
    case ItemTouchType::Self:
      return &fighter == maker;
    case ItemTouchType::Enermy:
      return fighter.IsFoeOf(*maker);
    case ItemTouchType::Friend:
      return !fighter.IsFoeOf(*maker);
    default:
      return true;
  }
}

Fighter* Pickup::LaidBy() const {
  auto item = entity.As<ItemEntity>();
  return item && item->SourceInfo.Id > 0 ? dynamic_cast<Fighter*>(match.Find(item->SourceInfo.Id)) : nullptr;
}

// Whether an item for the bag can go into this cell: it is empty, or holds others with which the item stacks.
static bool Fits(const Fighter& fighter, const ItemEntity& item, int32_t cell) {
  if (cell < 0 || cell >= fighter.self.GetProp(PropType::BagCapacity)) return false;
  int32_t first = fighter.self.SelectInBag(cell);
  if (first < 0) return true;
  return item.ItemInfo()->Overlay && fighter.match.Find(first)->ClassId() == item._ClassID;
}

bool Pickup::GiveTo(Fighter& fighter, int32_t cell) {
  if (!CanBeTakenBy(fighter)) return false;
  auto item = entity.As<ItemEntity>();
  bool goesIntoBag = item && item->ItemInfo()->InBag;
  if (goesIntoBag && cell >= 0 && !Fits(fighter, *item, cell)) return false;

  EndAction(Type::Drifting);  // No stream carries it any more.
  if (!item)
    Wear(fighter);
  else if (goesIntoBag)
    Pack(fighter, cell >= 0 ? cell : fighter.self.FindBagIndex(*entity));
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
  auto& amount = entity.To<ItemEntity>().Amount;
  bool isUsedUp = amount <= 1 || entity.As<ItemBulletEntity>();  // A pack of bullets is used up at the first use.
  if (isUsedUp) return match.Remove(*this);
  --amount;
  myFreeSince = match.Now();  // On the ground, nobody takes it again in the next moment.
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
      gain.HpToExp = settings.HpToExp;  // Health beyond the full one may become experience.
      gain.Props = settings.PropDict;
      gain.UseGlobalEffect = settings.UseGlobalEffect;
      gain.EffectTrigger = settings.EffectTrigger;
    });
  } else if (auto gift = entity.As<ItemActionEntity>()) {
    for (int32_t action : gift->ItemActionInfo()->ActionList) fighter.ApplyAction(action, fighter, Pos());
  } else if (auto potion = entity.As<ItemBagActionEntity>()) {
    fighter.ApplyAction(potion->BagActionInfo()->ActionId, fighter, Pos());
  } else if (auto trap = entity.As<ItemSkillEntity>()) {
    auto* layer = LaidBy();  // null for one of the map, which works for whoever takes it
    (layer ? *layer : fighter).SetOffSkill(trap->ItemSkillInfo()->SkillId, Pos());
  } else if (auto charm = entity.As<ItemSourceSkillEntity>()) {
    fighter.SetOffSkill(charm->ItemSkillInfo()->SkillId, fighter.Pos());
  } else if (fighter.weapon) {
    fighter.weapon->Refill();  // All other items are packs of bullets.
  }
}

// The thing is the fighter's until this action ends, as by Drop. `undo` then takes back what it has given him.
void Pickup::Hold(Fighter& fighter, Action& action, std::function<void()> undo) {
  owner = &fighter;
  fighter.carried.push_back(this);
  action.onEnd = [this, &fighter, undo](bool) {
    owner = nullptr;
    myFreeSince = match.Now();
    std::erase(fighter.carried, this);
    undo();
    match.mode->PickupOwnerChanged(fighter, *this);
  };
  match.mode->PickupOwnerChanged(fighter, *this);
}

void Pickup::Wear(Fighter& fighter) {
  for (auto* other : std::vector(fighter.carried))  // a copy, as Drop takes them from the list
    if (Displaces(ClassId(), other)) other->Drop(BehindHim(fighter));

  // One action runs on the fighter and one on the accessory. A cookie is the number of one running action, by which it
  // is ended.
  auto& accessory = entity.To<AccessoryEntity>();
  int32_t wearCookie =
      fighter.StartAction<WearAccessoryActionEntity>([&](auto& it) { it.AccessoryId = Id(); }).Cookie();
  accessory.OwnerId = fighter.Id();
  fighter.self.AccessoryList.push_back(Id());
  fighter.self.AddAccessoryProp(Id(), accessory.AccessoryInfo()->PropDict);
  auto& worn = StartAction<AccessoryWearedActionEntity>([&](auto& it) {
    it.CharacterId = fighter.Id();
    it.WearCookie = wearCookie;
  });

  // Some give statuses that last as long as they are worn.
  List<int32_t> statusCookies = Empty;
  if (auto* list = dynamic_cast<const AccessoryActionListInfo*>(accessory.AccessoryInfo().get())) {
    for (int32_t actionId : list->ActionIds) {
      auto* status = fighter.ApplyAction(actionId, fighter, fighter.Pos());
      if (status) statusCookies.push_back(status->Cookie());
    }
  }

  // What happens when he no longer wears it.
  Hold(fighter, worn, [this, &fighter, &accessory, wearCookie, statusCookies] {
    for (int32_t cookie : statusCookies) fighter.EndAction(cookie);
    accessory.OwnerId = 0;
    fighter.EndAction(wearCookie);
    fighter.self.RemoveAccessoryProp(Id());
    fighter.self.AccessoryList.Remove(Id());
  });
}

void Pickup::Pack(Fighter& fighter, int32_t cell) {
  fighter.self.AddToBag(*entity, cell);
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

// The thing is worn or in a bag. The end of that action takes it from its owner, see Hold.
void Pickup::Drop(Vector3 pos) {
  Place(pos);
  EndAction(Type::AccessoryWeared, EndInfoHere());
  EndAction(Type::EntityInBag, EndInfoHere());
}

void Pickup::Step() {
  constexpr float kFallTime = 0.7f;  // seconds
  constexpr float kReach = 1;        // metres
  if (owner) return Place(owner->Pos());
  Body::Step();  // A stream may carry it.

  // For a moment after it has appeared or has been dropped nobody gets it.
  auto item = entity.As<ItemEntity>();
  if (match.SecondsSince(myFreeSince) < std::max(kFallTime, item ? item->ItemInfo()->DelayTouch : 0)) return;

  // The nearest one who has a use for it gets it.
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
  bool mayBeTrap = bool(entity.As<ItemSkillEntity>());
  if (!CanBeTakenBy(robot) || mayBeTrap || ReplacesWornAccessory(robot, ClassId())) return 0;
  auto buff = entity.As<ItemPassiveBuffEntity>();
  // The numbers are metres that the robot would walk for it. The weaker it is, the more it wants health.
  if (buff && buff->ItemPassiveBuffInfo()->Hp > 0) return 22 * (0.9f - robot.self.HpPercent());
  // Any other item is worth less than an accessory.
  return entity.As<ItemEntity>() ? 6 : 16;
}

}  // namespace sim
