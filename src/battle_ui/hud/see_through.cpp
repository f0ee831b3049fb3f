// A panel of the battle screen that lies where heroes may stand. It fades as long as it hides one of them who lives. It
// can also make way for the enlarged mini-map.

#include "battle/actions/action_agent.h"
#include "battle/control/me_manager.h"
#include "battle/objects/my_character.h"
#include "battle_ui/mini_map/mini_map.h"
#include "core/math_utils.h"
#include "engine/camera.h"
#include "engine/ui/canvas.h"
#include "ui/ui_utils.h"

class SeeThrough : public Component {
 public:
  static constexpr LateStep kLateStep = LateStep::Widgets;  // after the camera has moved
  void Created() override { myCanvasGroup = node->Get<CanvasGroup>(); }
  void LateFrame() override;
  COMPONENT(SeeThrough, Component, myFadedAlpha, myForMonsters, myMakesWayForMap, Optional, myOpenedSign)

 private:
  bool HidesHero() const;
  Weak<CanvasGroup> myCanvasGroup;
  float myFadedAlpha = 0.45f;
  bool myForMonsters = false;     // fades over monsters and dummies, too
  bool myMakesWayForMap = false;  // is hidden while the enlarged mini-map would cover a part of it
  Weak<Node> myOpenedSign;  // While this is shown the player has opened the panel to read it, and it doesn't fade.
};
REGISTER_COMPONENT(SeeThrough)

void SeeThrough::LateFrame() {
  if (myMakesWayForMap) {
    auto map = MiniMapUI::Instance();
    bool isCovered = map && map->CoversWhenEnlarged(*node);
    myCanvasGroup->touchable = !isCovered;
    if (isCovered) {
      myCanvasGroup->alpha = 0;
      return;
    }
  }

  constexpr float kFadeTime = 0.2f;
  float step = FrameTime::delta / kFadeTime;
  bool isRead = myOpenedSign && myOpenedSign->IsActive();
  bool fades = !isRead && HidesHero();
  myCanvasGroup->alpha = MathUtils::Clamp(myFadedAlpha, 1.f, myCanvasGroup->alpha + (fades ? -step : step));
}

struct Standing {
  Vector3 feet, name;  // on the screen
  bool isMonster;      // or a dummy
};

// All who live and are seen. They are the same for each panel, so they are looked for once a frame.
static const std::vector<Standing>& AllStanding() {
  static int64_t sFrame = -1;
  static std::vector<Standing> sAll;
  if (sFrame == FrameTime::frame) return sAll;
  sFrame = FrameTime::frame;
  sAll.clear();
  auto& match = MeManager::MainGame();
  if (!match || !Camera::Main()) return sAll;
  constexpr float kNameHeight = 2.8f;  // metres over the feet
  for (auto& [id, entity] : match->EntityDict()) {
    auto character = entity.As<CharacterEntity>();
    auto hero = character ? character->ObjectAs<MyCharacter>() : nullptr;
    if (!hero || !hero->Visible() || hero->myActionAgent->IsCurrentDie()) continue;
    Vector3 feet = hero->node->Position();
    sAll.push_back({UIUtils::WorldToUIPos(feet), UIUtils::WorldToUIPos(feet + Vector3{0, kNameHeight, 0}),
                    !character->IsPlayer && !character->IsRobot});
  }
  return sAll;
}

bool SeeThrough::HidesHero() const {
  constexpr float kHalfWidth = 30;  // half of a hero's width, in units of the screen
  Rect area = node->rect->Area();
  return std::ranges::any_of(AllStanding(), [&](auto& standing) {
    if (standing.isMonster && !myForMonsters) return false;
    Vector3 feet = node->ToLocal(standing.feet), name = node->ToLocal(standing.name);
    bool isBeside = feet.x <= area.x - kHalfWidth || feet.x >= area.Right() + kHalfWidth;
    bool isAboveOrBelow = feet.y >= area.Top() || name.y <= area.y;
    return !isBeside && !isAboveOrBelow;
  });
}
