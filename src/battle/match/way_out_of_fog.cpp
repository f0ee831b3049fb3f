// Tells the player that the fog hurts while his hero stands in it, and points the way out.

#include "battle/actions/action_agent.h"
#include "battle/objects/my_character.h"
#include "battle/objects/regions.h"
#include "battle_ui/hud/battle_msg.h"
#include "model/game_modes.h"

class WayOutOfFog : public GameUIBase {
 public:
  void Init() override { myArrow = myArrowPrefab->Copy(); }
  void EachFrame() override;
  COMPONENT(WayOutOfFog, GameUIBase, myArrowPrefab)

 private:
  Weak<Node> myArrowPrefab, myArrow;
  double myNextWarning = 0;
  bool myHasWarned = false;  // since he came into the fog
};
REGISTER_COMPONENT(WayOutOfFog)

// The way from this place to the middle of a circle without fog. Nothing if the place lies in the circle.
static std::optional<Vector3> WayInto(Vector3 center, float radius, const Vector3& place) {
  Vector3 toMiddle = center - place;
  toMiddle.y = 0;
  if (toMiddle.Length() < radius) return {};
  return toMiddle;
}

// The way from this place out of the fog. Nothing if the place is free of it, or if no such place is left.
static std::optional<Vector3> WayOut(const Vector3& place) {
  if (auto arena = MeManager::MainGame().As<GameTeamArena>(); arena && arena->IsStarted) {  // A round runs.
    auto& info = *arena->ArenaInfo();
    auto safe = info.SafeAreaAt(TimeManager::CalcTimeElapsed(arena->MatchStartTime()), arena->GameListType);
    float toMiddle = info.SafeCenter.y - place.z;  // SafeCenter is a place on the map, so its y is the z of the world.
    bool isInFog = safe.started && safe.size.y > 0 && std::abs(toMiddle) >= safe.size.y / 2;
    if (isInFog) return Vector3{0, 0, toMiddle};
  }
  if (auto royale = MeManager::MainGame().As<GameChiji>(); royale && royale->Started) {
    auto circle = royale->GetSafeCircle();
    if (circle.shown && !circle.final) return WayInto(circle.center, circle.radius, place);
  }
  // In a free fight a circle comes after a while.
  if (auto circle = ReduceRegionObject::Instance()) return WayInto(circle->node->Position(), circle->Radius(), place);
  return {};
}

void WayOutOfFog::EachFrame() {
  // Init makes the arrow, once the match is in place.
  if (!myArrow) return;
  constexpr double kTimeBetweenWarnings = 6;  // seconds
  auto me = MeManager::MainCharacter();
  bool isAlive = me && !MeManager::MainGame()->End && !me->myActionAgent->IsCurrentDie();
  auto way = isAlive ? WayOut(me->node->Position()) : std::nullopt;
  myArrow->SetActive(way.has_value());
  if (!way) {
    // The player's hero is out of the fog or knocked out, and the last warning may still be there.
    if (myHasWarned) BattleMeMsgPanel::Instance()->RemoveMsg(LanguageManager::GetText("fog_hurts"));
    myHasWarned = false;
    myNextWarning = 0;  // Whoever comes back into the fog is warned at once.
    return;
  }

  myArrow->SetPosition(me->node->Position());
  myArrow->SetRotation(Quaternion::LookRotation(*way));
  if (FrameTime::now < myNextWarning) return;
  myNextWarning = FrameTime::now + kTimeBetweenWarnings;
  myHasWarned = true;
  BattleMsgManager::Instance()->ShowMeMsg(LanguageManager::GetText("fog_hurts"));
}
