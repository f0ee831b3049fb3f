#include "server/game/drops.h"

#include "model/formula.h"
#include "model/item_actions.h"
#include "model/weapon_actions.h"
#include "model/weapon_entities.h"

namespace sim {

// Shows how a thing that has just been made comes out of `from`. Clients have an action of their own for weapons.
static void ShowHop(Body& thing, Vector3 from) {
  constexpr float kHopTime = 0.35f;  // seconds
  if (thing.entity.As<WeaponEntity>()) {
    thing.StartAction<WeaponDropActionEntity>([&](auto& it) { it.SourcePos = from; }, kHopTime);
    return;
  }
  thing.ShowAction(Filled<ItemMoveActionEntity>([&](auto& it) {
    it.StartPos = from;
    it.StartRot = thing.Rot();
    it.StartScale = 1;
    it.TrackName = "item_arc";
    it.TargetPos = thing.Pos();
    it.Speed = Distance(from, thing.Pos()) / kHopTime;
  }));
}

void Spill(Match& match, Vector3 from, const Map<int32_t, int32_t>& things, float seconds) {
  constexpr float kRadius = 1.5f;  // metres
  for (auto& [classId, count] : things) {
    for (int32_t i = 0; i < count; ++i) {
      auto& thing = match.Spawn(classId, match.RandomPositionNear(from, kRadius));
      ShowHop(thing, from);
      if (seconds > 0) match.After(seconds, [&match, &thing] { match.Remove(thing); });
    }
  }
}

// How many fall out together. One, unless the game's settings tell more.
static int32_t CountOf(Match& match, const SingleEntityDropInfo& drop) {
  int32_t least = std::max(1, drop.MinCount);
  return drop.MaxCount > least ? least + match.RandomBelow(drop.MaxCount - least + 1) : least;
}

void SpillContent(const Body& broken) {
  auto& match = broken.match;
  auto& drops = match.info.DropInfo;
  int index = drops.EntityIdList.IndexOf(broken.ClassId());  // The two lists go in parallel.
  if (!drops.DropInfoList.HasIndex(index)) return;
  for (auto& drop : drops.DropInfoList[static_cast<size_t>(index)].EntityDropList)
    if (match.Chance(drop.Percent))  // In spite of its name it is a share.
      Spill(match, broken.Pos(), {{drop.EntityId, CountOf(match, drop)}});
}

void SpillLeavings(Match& match, Vector3 from) {
  constexpr float kLieTime = 20;  // seconds until what nobody has taken is gone
  // CalcDrop finds the things that hold so much experience and health together.
  Spill(match, from, Formula::CalcDrop({{DropType::Exp, 6}, {DropType::Hp, 120}}), kLieTime);
}

}  // namespace sim
