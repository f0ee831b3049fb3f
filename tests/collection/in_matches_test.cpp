// What of the collection shows in the world of a match.

#include "battle/match/lobby_manager.h"
#include "battle/objects/game_object_manager.h"
#include "collection/collection_requests.h"
#include "collection/item_state.h"
#include "collection/screens/character_detail.h"
#include "collection/screens/character_selector.h"
#include "collection/screens/character_unit.h"
#include "engine/camera.h"
#include "engine/input.h"
#include "model/formula.h"
#include "model/weapon_entities.h"
#include "protocol/source_operate.h"
#include "server/game/fighter.h"
#include "server/game/weapon_body.h"
#include "server/rewards.h"
#include "support/client_match.h"
#include "ui/effects/gray_ui.h"

namespace {

struct CollectionInMatch : ClientMatchTest {};

TEST_F(CollectionInMatch, ATrialCardIsUsedUpButForTheCarnivals) {
  ASSERT_TRUE(EnterLobby());
  constexpr int32_t kTrialCard = 6000;
  constexpr int32_t kCarnivalCard = 6500;
  constexpr int32_t kMika = 101;  // Whoever has her gets gold for her trial card.
  // The removal is made by hand on both records, as no message carries it from one to the other.
  for (auto* me : {&Me(), &MeOnServer()}) me->RemoveCollection(kMika, 1, DCSourceOperate::Debug);
  // The card for trials is used up and leaves 0, while the one of the carnivals leaves 1.
  for (auto [card, hero, left] : {std::tuple(kTrialCard, 101, 0), {kCarnivalCard, 102, 1}}) {
    GiveByPush(server, MeOnServer(), {{card, 1}}, DCSourceOperate::Debug);
    ASSERT_TRUE(EnterMatchScene({.gameClassId = 8, .listType = GameListType::Joy}));
    if (card == kTrialCard) {
      ASSERT_TRUE(WaitFor("ChangeCharacterPanel/ExperienceGo"));
      auto lentHero = FindVisible("ExperienceGo")->Parent();
      EXPECT_FALSE(lentHero->Find("LockObj")->IsActive()) << "he can be played";
      SavePicture("choice_with_trial_card");
    }
    auto& seat = *MatchOnServer().SeatOf(Me().Id);
    // The card's id goes in where a hero's id would. The server turns it into the hero that the
    // card lends, which the check of ClassId below shows.
    EXPECT_EQ(MatchOnServer().ChooseHero(seat, card, 0), 0);
    MatchOnServer().ConfirmChoice(seat);
    ASSERT_TRUE(WaitUntilPlaying());
    EXPECT_EQ(HeroOnServer().ClassId(), hero);
    MatchOnServer().Finish(0);
    Wait(0.5);
    // Both records are looked at, since the client has to hear of the used card as well.
    for (auto* player : {&Me(), &MeOnServer()}) EXPECT_EQ(player->GetCollectionAmount(card), left) << card;
    // The next round enters its match from the lobby, so the way back has to be finished first.
    LobbyManager::ExitToLobby();
    ASSERT_TRUE(WaitForScene("NewLobby"));
  }
}

TEST_F(CollectionInMatch, ANewEmoteWaitsOnTheWheel) {
  // This is set before he enters the lobby, so that he comes in as a beginner.
  server.newPlayersAreBeginners = true;
  ASSERT_TRUE(EnterLobby());
  GiveByPush(server, MeOnServer(), {{1103, 1}, {5900, 1}}, DCSourceOperate::Debug);  // an emote and a toy
  Wait(0.2);
  // The push must leave the same emotes on the client's wheel as on the server's.
  EXPECT_EQ(Me().CommonEmotions, MeOnServer().CommonEmotions);
  ASSERT_TRUE(EnterMatchScene({.gameClassId = 1}) && WaitUntilPlaying());
  Click("EmotionBtn/Open");
  Wait(0.3);
  SavePicture("wheel_of_newcomer");
  EXPECT_TRUE(FindVisible("Wheel/Toy"));
}

TEST_F(CollectionInMatch, OnTheTrainingGroundAlsoHeroesWhomHeLacksLookPlayable) {
  ASSERT_TRUE(EnterLobby());
  ASSERT_TRUE(EnterMatchScene({.gameClassId = 5}) && WaitFor("ChangeCharacterPanel"));
  SavePicture("choice_in_training");
  // Counts the heroes that he lacks among the cards shown. Without this number the loop would also
  // pass if he owned all of them or if no card were found.
  int lacking = 0;
  for (auto* card : World::FindComponents<CharacterUnit>()) {
    EXPECT_FALSE(card->node->Get<GrayUI>()->Gray()) << card->CharacterInfo->Name;
    if (!Me().ExistCollection(card->CharacterInfo->ClassId)) ++lacking;
  }
  EXPECT_EQ(lacking, 2);  // Suri and Otto
}

TEST_F(CollectionInMatch, AHeroIsTriedOutWithTheKitsThatThePlayerWears) {
  ASSERT_TRUE(EnterLobby());
  constexpr int32_t kHammer = 311;
  constexpr int32_t kKit = 4001;  // makes the hammer's blows a tenth stronger
  constexpr int32_t kHero = 103;
  // The request takes the index of the player's entry, not the id of the kit.
  OperPlayerWearWeaponKit::DoOperation(/*slot=*/0, kHammer, Me().FindCollectionsById(kKit)[0]);
  CharacterDetailPanel::Open(kHero);
  Click("TryBtn");
  // The hero is missing until the scene of the trial has started, so nothing may be asked of him
  // before this.
  ASSERT_TRUE(WaitUntil([] { return bool(Hero()); }, 30));
  EXPECT_EQ(Hero()->myCharacterEntity()->CharacterInfo()->ClassId, kHero);
  // The server hands him the hammer, and the wait lets the weapon's entity reach the client.
  HeroOnServer().ReceiveGear(kHammer);
  Wait(0.5);
  auto shown = MainGame().GetEntity(HeroOnServer().weapon->Id()).As<WeaponEntity>();
  // The scale counts in ten-thousandths: 1000 is the tenth that the kit adds. Server and client
  // hold separate entities of the weapon with one id, so both are measured.
  EXPECT_EQ(Formula::GetWeaponKitProp(&HeroOnServer().weapon->self, PropType::AttackScale), 1000);
  EXPECT_EQ(Formula::GetWeaponKitProp(shown.get(), PropType::AttackScale), 1000);
}

TEST_F(CollectionInMatch, HeroesChangePlacesOnTheirRingAndStayOutOfTheMatch) {
  ASSERT_TRUE(EnterLobby());
  Wait(1);
  // Finds the button's place on the screen through the camera and presses there. A step passes
  // between press and release, whereas tap below lets go at once.
  auto goToRing = [&] {
    Vector3 pixel = Camera::Main()->View().WorldToScreen(World::Find("HeroBtn")->Position());
    Input::Press({pixel.x, pixel.y});
    Step();
    Input::Release();
    Wait(0.3);
  };
  goToRing();
  ASSERT_TRUE(FindVisible("ToRobotBtn"));
  auto& ring = *World::FindComponent<CharacterSelector>();
  // The heroes are the entities 1, 2 and 3, by the slots in which they stand at first. The player's own one is 2.
  auto tap = [&](int32_t id) {
    // Aims one unit above the node's position. The wait of two seconds lets the heroes finish
    // their walk before the next check.
    Vector3 pixel =
        Camera::Main()->View().WorldToScreen(GameObjectManager::Find(id)->node->Position() + Vector3{0, 1, 0});
    Input::Press({pixel.x, pixel.y});
    Input::Release();
    Wait(2);
  };
  // The place in front is noted while the player's own hero stands on it; the distance after the
  // turn is measured from here.
  Vector3 front = GameObjectManager::Find(2)->node->Position();
  tap(2);
  SavePicture("ring");
  // Tapping the hero who is already in front changes nothing.
  EXPECT_EQ(ring.GetCurrentCharacterId(), 100);
  tap(3);
  SavePicture("ring_turned");
  EXPECT_EQ(ring.GetCurrentCharacterId(), 101);
  EXPECT_LT(Vector3::Distance(GameObjectManager::Find(1)->node->Position(), front), 0.5f);
  // Turning the ring is only looking. He leaves without having chosen 101, so his own hero 100
  // must be in front when he returns.
  Click("ToRobotBtn");
  EXPECT_EQ(Camera::Main()->node->name, "Eye");
  Wait(1);
  goToRing();
  EXPECT_EQ(ring.GetCurrentCharacterId(), 100) << "his own hero is in front again";
  SavePicture("ring_again");
  // Starts a walk, which the change of hero below interrupts. The ring has to name the new hero at
  // once, not when the walk is over.
  ring.Prev();
  for (int32_t hero : {101, 100}) {  // He changes his hero while all of them walk.
    ItemState::Wear(Me(), *CollectionManager::GetCollectionInfo(hero));
    EXPECT_EQ(ring.GetCurrentCharacterId(), hero);
  }
  Wait(2);
  Click("ToRobotBtn");

  // Goes from the ring straight into a match. That its scene loads and play begins is the proof
  // that the heroes of the lobby are not in its way.
  Click("PlayBtn");
  Click("Slot/Game1");
  Click("StartBtn");
  ASSERT_TRUE(WaitForScene("Garden") && WaitUntilPlaying());
}

}  // namespace
