// What the guides of a player's first matches need. They wait until something of the match matters to him for the first
// time, or until he can afford another hero.

#include "account/me.h"
#include "collection/item_state.h"
#include "guides/ui_guide.h"
#include "model/character_entity.h"

// Fires when a control with the tag has come on the screen, such as a button that is there only while it can be used.
class UIGuideControlEvent : public UIGuideEvent {
 public:
  COMPONENT(UIGuideControlEvent, UIGuideEvent, myTag)

 private:
  void StartImpl() override { Run(Wait()); }
  Routine Wait() {
    while (!World::FindWithTag(myTag)) co_await Seconds(0.5);
    Fire();
  }
  Text myTag;
};
REGISTER_COMPONENT(UIGuideControlEvent)

// Fires when the player's hero has so many of the coins that are spent in the match.
class UIGuideCoinsEvent : public UIGuideEvent {
 public:
  COMPONENT(UIGuideCoinsEvent, UIGuideEvent, myCoins)

 private:
  void StartImpl() override { Run(Wait()); }
  Routine Wait() {
    for (;;) {
      auto hero = MeManager::MainCharacterEntity();
      if (hero && hero->Money() >= myCoins) break;
      co_await Seconds(0.5);
    }
    Fire();
  }
  int32_t myCoins = 0;
};
REGISTER_COMPONENT(UIGuideCoinsEvent)

static bool HasOneHero() {
  auto& player = MeManager::MainPlayer();
  return player && player->FindCollectionsByType(CollectionType::Character).Count() == 1;
}

// Who has bought another hero already needn't be told to save up for one.
class UIGuideConditionOneHero : public UIGuideCondition {
 public:
  COMPONENT(UIGuideConditionOneHero, UIGuideCondition)

 private:
  bool CheckImpl() override { return HasOneHero(); }
};
REGISTER_COMPONENT(UIGuideConditionOneHero)

// Fires when the player, who has a single hero, has enough gold for another one, and the lobby has been free of windows
// for some seconds: he doesn't hurry into the next match, then. He is told once in each run, as he may save up for a
// dearer hero.
class UIGuideSecondHeroEvent : public UIGuideEvent {
 public:
  COMPONENT(UIGuideSecondHeroEvent, UIGuideEvent)

 private:
  void StartImpl() override { Run(Wait()); }
  Routine Wait() {
    constexpr float kStep = 0.5f;
    constexpr float kQuietTime = 3;
    static Set<int32_t> sTold;  // ids of players
    for (float quietTime = 0; quietTime < kQuietTime; quietTime += kStep) {
      co_await Seconds(kStep);
      if (!HasOneHero() || sTold.contains(Me().Id)) co_return OnCancel();  // The guide ends.
      if (!CanPayAnother() || !UIGuideManager::CheckCanRunLobbyGuide()) quietTime = 0;
    }
    sTold.Add(Me().Id);
    Fire();
  }
  static bool CanPayAnother() {
    return std::ranges::any_of(CollectionManager::GetCollectionsByType(CollectionType::Character), [](auto& hero) {
      int32_t price = ItemState::Price(hero->Id, PlayerItemType::Money);
      return !Me().ExistCollection(hero->Id) && price > 0 && price <= Me().Money();
    });
  }
};
REGISTER_COMPONENT(UIGuideSecondHeroEvent)
