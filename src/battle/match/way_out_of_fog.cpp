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
  bool myHasWarned = false;  // since the hero came into the fog
};
REGISTER_COMPONENT(WayOutOfFog)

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
    if (circle.IsPoisonAt(place) && !circle.final) return circle.center - place;
  }
  // In a free fight a circle without fog comes after a while.
  if (auto circle = ReduceRegionObject::Instance()) {
    Vector3 toMiddle = circle->node->Position() - place;
    toMiddle.y = 0;  // The height doesn't count.
    if (toMiddle.Length() > circle->Radius()) return toMiddle;
  }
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

  way->y = 0;  // The arrow lies on the ground even if the hero flies.
  myArrow->SetPosition(me->node->Position());
  myArrow->SetRotation(Quaternion::LookRotation(*way));
  if (FrameTime::now < myNextWarning) return;
  myNextWarning = FrameTime::now + kTimeBetweenWarnings;
  myHasWarned = true;
  BattleMsgManager::Instance()->ShowMeMsg(LanguageManager::GetText("fog_hurts"));
}
