// The greatest moment of a battle royale but its end: only two sides are left, and the player's is one of them.

#include "battle_ui/hud/game_ui_base.h"
#include "model/game_modes.h"

class LastTwoNews : public GameUIBase {
 public:
  void Init() override;
  COMPONENT(LastTwoNews, GameUIBase, myContent)

 private:
  void OnSideOut();
  Weak<Node> myContent;
};
REGISTER_COMPONENT(LastTwoNews)

void LastTwoNews::Init() {
  auto royale = MeManager::MainGame().As<GameChiji>();
  if (royale && !MeManager::Instance()->IsObserve) royale->OnFactionEnd.Add(this, [this](int32_t) { OnSideOut(); });
}

void LastTwoNews::OnSideOut() {
  constexpr float kShownTime = 3.5f;
  auto& royale = MeManager::MainGame().To<GameChiji>();
  bool isIn = !royale.EndFactions.contains(MeManager::Faction());
  if (!isIn || royale.GetFactionCount() - royale.EndFactions.Count() != 2) return;
  myContent->SetActive(true);
  After(kShownTime, [this] { myContent->SetActive(false); });
}
