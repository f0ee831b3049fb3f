/*
 * Plays matches on the battle screen as a player would, with clicks, touches, keys and steering,
 * and checks what is visible, what it reads and where it stands. Many tests start with
 * StandsAmongIdleRobots, which enters a match, picks a hero and stops the robots so that they
 * don't interfere. A test then changes the match on the server's side, through HeroOnServer or
 * MatchOnServer, or acts on the screen through Click and Input. The client follows with a delay,
 * so a Wait or WaitUntil stands between most acts and their checks. SavePicture keeps pictures of
 * the stages on the way.
 */
#include "battle/actions/action_agent.h"
#include "battle/control/drag_skill_button.h"
#include "battle/control/joystick.h"
#include "battle/control/my_control_manager.h"
#include "battle/match/follow_camera.h"
#include "battle/objects/game_object_manager.h"
#include "battle_ui/entry/choice_lists.h"
#include "battle_ui/hud/attach_ui.h"
#include "battle_ui/hud/bubbles.h"
#include "battle_ui/hud/game_ui_root.h"
#include "battle_ui/hud/hp_bars.h"
#include "battle_ui/hud/skill_buttons.h"
#include "battle_ui/hud/skill_panel.h"
#include "battle_ui/mini_map/mini_map_points.h"
#include "collection/collection_manager.h"
#include "collection/collection_requests.h"
#include "collection/item_state.h"
#include "collection/screens/character_unit.h"
#include "core/to_number.h"
#include "engine/audio.h"
#include "engine/draw/screen.h"
#include "engine/renderer.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphic.h"
#include "engine/ui/slider.h"
#include "game_server/ids.h"
#include "game_server/modes.h"
#include "lobby/extra_animation_manager.h"
#include "model/game_entity_manager.h"
#include "model/game_modes.h"
#include "model/skill_info.h"
#include "net/local_event_manager.h"
#include "server/game/fighter.h"
#include "server/game/match.h"
#include "social/emotions.h"
#include "support/client_match.h"
#include "ui/effects/gray_ui.h"
#include "ui/ui_utils.h"
#include "ui/windows/window_manager.h"

namespace {

// Class ids of the two things for the bag test: the potion is used by a tap, the mint drop is
// dragged out.
constexpr int32_t kMintDrop = 562;
constexpr int32_t kPotion = 572;

// SetUp goes no further than the lobby, because the tests differ in the mode they enter, and some
// first prepare something there, such as a weapon's skin or a toy in a slot.
struct MatchScreen : ClientMatchTest {
  // Also false while there is no hero at all, so "not dead" alone doesn't prove that he stands
  // there.
  static bool IsDead() { return Hero() && Hero()->myActionAgent->IsCurrentDie(); }

  void SetUp() override { ASSERT_TRUE(EnterLobby()); }
  // Returns void because ASSERT_TRUE needs that. A failed ASSERT leaves only this helper and the
  // test goes on, so of several reported failures the first one tells the cause.
  void StandsAmongIdleRobots(int32_t gameClassId = kTeamMatch) {
    ASSERT_TRUE(EnterMatchScene({.gameClassId = gameClassId, .seed = 3}));
    Click("ChangeCharacterPanel/Hero");
    Wait(0.3);
    Click("ConfirmBtn");
    ASSERT_TRUE(WaitUntilPlaying());
    // The robots are stopped only once play has begun; the seconds after it let the scene settle
    // before a test looks at it.
    StopRobots();
    Wait(3);
  }
  // Hands the gear straight to the fighter on the server, so nothing has to be picked up. The
  // second of waiting lets the client show it, so callers may look at the buttons at once.
  void Receives(int32_t classId) {
    HeroOnServer().ReceiveGear(classId);
    Wait(1);
  }
  // They stand beside each other, close behind him.
  std::vector<Weak<MyCharacter>> FoesBehindHim() {
    // The row begins one step to the left of him and goes on to the right, so three foes stand at
    // -1.1, 0 and 1.1 beside his x, all of them 0.7 further in z.
    constexpr float kApart = 1.1f;
    std::vector<Weak<MyCharacter>> foes;
    Vector3 place = HeroOnServer().Pos() + Vector3{-kApart, 0, 0.7f};
    for (auto* fighter : MatchOnServer().fighters) {
      if (!fighter->IsFoeOf(HeroOnServer())) continue;
      fighter->Place(place);
      // Place and AnnouncePose belong together: the first moves the fighter on the server, the
      // second tells the clients, whose characters the callers look at.
      fighter->AnnouncePose();
      place.x += kApart;
      foes.push_back(GameObjectManager::Find<MyCharacter>(fighter->Id()));
    }
    Wait(0.5);
    return foes;
  }
  // Ends the match, and tells the names of what is heard until its outcome stands there.
  std::set<Text> SoundsOfTheEnd(int32_t winFaction) {
    std::set<Text> heard;
    // Declared after heard and so destroyed before it, because the handler registered under this
    // owner writes to heard by reference.
    CallbackOwner listener;
    Audio::OnPlay.Add(listener.NewOwner(), [&](const AudioClip& clip) { heard.insert(clip.name); });
    // Comes after the handler is added, so that a sound played at the very moment of the end is
    // caught too.
    MatchOnServer().Finish(winFaction);
    EXPECT_TRUE(WaitFor("GameEndPanel"));
    // Sounds may also follow shortly after the panel has appeared, and a test that expects silence
    // needs them to have had their chance.
    Wait(1.2);
    return heard;
  }
};

// Each stage waits for the panel that the one before it brings up, so the steps can't change
// places. The robots are left running here, so that the fight can end with the hero's death.
TEST_F(MatchScreen, IsPlayedFromTheChoiceOfHeroToTheLobby) {
  ASSERT_TRUE(EnterMatchScene({.gameClassId = kTeamMatch, .seed = 3}));
  ASSERT_TRUE(WaitFor("ChangeCharacterPanel"));
  Wait(1);
  SavePicture("choice_empty");
  Click("ChangeCharacterPanel/Hero");
  Wait(1);
  SavePicture("choice");
  Click("ConfirmBtn");
  ASSERT_TRUE(WaitFor("WaitUI/CountdownObj"));
  Wait(0.5);
  SavePicture("waiting");
  // The condition is polled until the match has started, so the check inside it runs again and
  // again: at no poll may a visible countdown read 0.
  ASSERT_TRUE(WaitUntil([] {
    if (FindVisible("CountdownObj")) EXPECT_NE(TextOf("CountdownObj/CountdownUI"), "0");
    return MeManager::MainGame()->Started;
  }));
  ASSERT_TRUE(WaitUntilPlaying());
  Wait(0.8);
  SavePicture("start");

  ASSERT_TRUE(FightUntil([] { return FindVisible("NumberSlot/Number"); }));
  Wait(0.2);
  SavePicture("fight");
  ASSERT_TRUE(FightUntil(IsDead));
  ASSERT_TRUE(WaitFor("MeRelivePanel"));
  Wait(0.6);
  SavePicture("dead");
  // He has to be back within six seconds, and the check after it makes sure that the panel didn't
  // just vanish over a hero who still lies there.
  ASSERT_TRUE(WaitUntil([] { return !FindVisible("MeRelivePanel"); }, 6));
  EXPECT_FALSE(IsDead());

  Click("BigMapBtn");
  Wait(1);
  SavePicture("big_map");
  Click("SmallMapBtn");

  MatchOnServer().SeatOf(Me().Id)->data->KillCount = 20;  // makes the player the best of the match
  // His own side wins, which is why the team's result is looked for under Win further down.
  MatchOnServer().Finish(MeManager::Faction());
  ASSERT_TRUE(WaitFor("GameEndPanel"));
  Wait(0.6);
  SavePicture("end");
  ASSERT_TRUE(WaitFor("GameCompleteMvpPanel"));
  Wait(1);
  SavePicture("result_mvp");

  Click("ShareMVPBtn");
  ASSERT_TRUE(WaitFor("ShareMVPPanel"));
  Wait(0.5);
  SavePicture("result_share");
  EXPECT_EQ(TextOf("Poster/NameText"), Me().Name);
  Click("ShareMVPPanel/ShareBtn");
  ASSERT_TRUE(WaitFor("SharePanel"));
  CloseWindow();

  Click("CloseMvpBtn");
  ASSERT_TRUE(WaitFor("GameTeamCompletePanel/Win"));
  Wait(1);
  Click("EnemyCard/LikeBtn");
  Wait(0.3);
  EXPECT_EQ(TextOf("EnemyCard/LikeCount"), "1");
  Click("EnemyCard/LikeObj");  // as the second tap of a double tap on the heart, which is gone by then
  Wait(0.3);
  // The tap that finds the heart gone must not go through to the card and open the player's
  // details.
  EXPECT_FALSE(IsOpen("PlayerInfoPanel"));
  SavePicture("result_team");

  Click("Stage/DataBtn");
  Wait(0.5);
  SavePicture("result_data");
  Click("GameCompleteDataPanel/CloseButton");
  Click("Stage/CloseBtn");
  Wait(1.3);
  // The awards appear one after another, and after 1.3 s the total isn't there yet. Opening and
  // closing the data in between must not break this off, so the total has to be visible
  // afterwards.
  EXPECT_FALSE(FindVisible("MoneyTotalObj"));
  Click("AwardPanel/DataBtn");  // before all is shown
  Wait(0.5);
  Click("GameCompleteDataPanel/CloseButton");
  Wait(0.5);
  EXPECT_TRUE(FindVisible("MoneyTotalObj"));
  Wait(2);
  SavePicture("result_awards");
  Click("AwardPanel/CloseBtn");
  EXPECT_TRUE(WaitForScene("NewLobby"));
}

TEST_F(MatchScreen, TheStickAndTwoButtonsWorkUnderThreeFingers) {
  StandsAmongIdleRobots();
  Receives(kBubbleGun);
  Vector3 start = Hero()->node->Position();
  Vector2 attack = CenterOf(*FindVisible("BtnB"));
  Vector2 roll = CenterOf(*FindVisible("NormalSkillBtn"));
  std::string bullets = TextOf("BulletText");
  Steer({0, 0, -1});
  Wait(0.2);
  // Each finger has its own id, so lifting one leaves the other down. Finger 2 aims with BtnB and
  // shoots when it is lifted; finger 3 holds the roll button all the while, and the roll comes
  // only after its own release.
  Input::Press(attack, 2);
  Input::Press(roll, 3);
  Step();
  Input::Move(attack + Vector2{40, 20}, 2);
  Wait(0.6);
  SavePicture("aiming");
  Input::Release(2);
  Wait(0.8);
  EXPECT_NE(TextOf("BulletText"), bullets);
  Input::Release(3);
  EXPECT_TRUE(WaitUntil([] { return Hero()->myActionAgent->IsCurrentActionType(MyActionType::Roll); }, 1));
  Steer({});
  // He was steered towards smaller z the whole time, so the aiming and shooting must not have
  // stopped his run.
  EXPECT_LT(Hero()->node->Position().z, start.z - 2);
}

TEST_F(MatchScreen, AGunOnTheBackTellsItsBullets) {
  StandsAmongIdleRobots();
  Receives(kBubbleGun);
  Click("BtnB");
  Wait(1.5);
  std::string bullets = TextOf("BtnB/BulletText");
  // Without this check an empty text would satisfy the comparisons that follow.
  EXPECT_NE(bullets.find('/'), std::string::npos);
  Click("BtnC");  // puts it on the back
  Wait(1);
  EXPECT_EQ(TextOf("BtnC/BulletText"), bullets);
  // The hammer comes into the hands while the gun is still on the back, so the text of BtnC has to
  // stay as it was.
  Receives(kHammer);
  EXPECT_EQ(TextOf("BtnC/BulletText"), bullets);
  // The first click brings the gun into the hands, so its bullets are told at BtnB; the second
  // puts it on the back again, so they are told at BtnC. There the check of the belt expects them
  // as well.
  for (auto* button : {"BtnB/BulletText", "BtnC/BulletText"}) {
    Click("BtnC");  // changes the two weapons
    Wait(1);
    EXPECT_EQ(TextOf(button), bullets);
  }

  // One shot was fired by the click on BtnB, so 23 of 24 are left. The belt raises 24 to 36, and
  // 23/24 of 36 is 34.5, which is cut down to 34.
  EXPECT_EQ(bullets, "23/24 - 3");
  Receives(kBulletBelt);
  EXPECT_EQ(TextOf("BtnC/BulletText"), "34/36 - 3") << "It makes room for twelve more, and the same share is left.";
}

TEST_F(MatchScreen, EverybodysBarTellsHisHealth) {
  StandsAmongIdleRobots();
  int bars = 0;
  for (auto* bar : FindVisible("AttachSlot")->GetAll<AttachHpSpriteUI>()) {
    auto label = bar->node->GetBelow<Label>();
    EXPECT_TRUE(label && label->IsActive() && ToNumber<int32_t>(label->text) > 100);
    ++bars;
  }
  // More than one, so that others have a bar as well as he, and the loop can't pass by finding
  // nothing.
  EXPECT_GT(bars, 1);
}

// The skill panel is filled here for a character with extra skills, whoever he is, so the test
// doesn't depend on the hero that the player has.
TEST_F(MatchScreen, ADragOfAFurtherSkillTurnsTheHeroAlsoAfterASkillHasChanged) {
  constexpr int32_t kTicket = 6300;
  ASSERT_TRUE(EnterMatch({.gameClassId = kBossMatch, .costId = kTicket, .seed = 3}));
  StopRobots();
  auto characters = World::FindComponents<MyCharacter>();
  auto crab = std::ranges::find_if(characters, [](auto* it) { return !it->Info().ExtraSkillList.empty(); });
  // Has to come before the first use of crab, which can't be dereferenced if nobody has extra
  // skills.
  ASSERT_NE(crab, characters.end());
  auto& panel = *SkillPanel::Instance();
  panel.UpdateSkillBtns(*crab);
  auto buttons = panel.node->GetAll<CharacterSkillBtn>(/*includeInactive=*/true);
  // Tells of a change in each slot, since it is after such a change that the drag has to work.
  // Hidden buttons are included, so the slots are counted without gaps.
  for (int32_t slot = 0; slot < std::ssize(buttons); ++slot) LocalEventManager::Instance()->OnSkillUpdate(*crab, slot);

  int turns = 0;
  JoystickTurnMsg::Instance()->OnTurn.Add(panel.node, [&](auto&) { ++turns; });
  auto& further = **std::ranges::find_if(buttons, [](auto* it) { return it->myAlwaysTurnsCharacter; });
  PointerEvent drag;
  further.myButton->OnButtonDrag(further.node, drag);
  // Exactly one: 0 would mean that the button lost its handler when the skill changed, and 2 that
  // it got a second one beside the first.
  EXPECT_EQ(turns, 1);

  // There is nothing to check afterwards; the call only has to get along with a missing character.
  further.InitSkill(nullptr, 0);  // as a script may do it
}

TEST_F(MatchScreen, AMarkerTellsItsPlaceAsOthersPassIt) {
  StandsAmongIdleRobots(kTeamRoyale);
  auto score = [&](sim::Fighter& fighter, int32_t points) {
    fighter.seat->data->Score = points;
    MatchOnServer().AnnouncePlayerData(*fighter.seat);
    Wait(0.2);
  };
  // An own marker without a label gives an empty text, and no own marker at all gives words of its
  // own, so the check for the first place can't pass merely because the marker is missing.
  auto placeOnMarker = [] {
    for (auto* marker : World::FindComponents<MiniMapRankPoint>()) {
      auto label = marker->node->GetBelow<Label>();
      if (marker->IsOwn()) return label ? std::string(label->text) : "";
    }
    return std::string("no marker");
  };
  // He alone has points now and so is first. Each of the others then gets 20, more than his 10,
  // and pushes him down by one place.
  score(HeroOnServer(), 10);
  EXPECT_EQ(placeOnMarker(), "") << "the first has no number";
  std::string place = "2";
  for (auto* fighter : MatchOnServer().fighters) {
    // A fighter without a seat has no player data, which score would need.
    if (!fighter->seat || fighter == &HeroOnServer()) continue;
    score(*fighter, 20);
    EXPECT_EQ(placeOnMarker(), place);
    // Counts up the digit itself, from "2" to "3" and so on. That works up to "9", so at most
    // eight others may pass him here.
    ++place[0];
  }
}

TEST_F(MatchScreen, APanelFadesWhileItHidesAHero) {
  StandsAmongIdleRobots();
  Node& map = *FindVisible("MiniMapMask");
  auto alpha = [&] { return map.Get<CanvasGroup>()->alpha; };
  EXPECT_EQ(alpha(), 1);
  Vector3 corner = map.Position();
  // The map is moved over the hero rather than the hero under the map, so he and the camera can
  // stay where they are. The old place is kept in corner, to see the panel become opaque again.
  map.SetPosition(UIUtils::WorldToUIPos(Hero()->node->Position()));
  Wait(0.5);
  SavePicture("map_over_hero");
  EXPECT_LT(alpha(), 0.8f);
  map.SetPosition(corner);
  Wait(0.5);
  EXPECT_EQ(alpha(), 1);
}

TEST_F(MatchScreen, APalmFadesWhileItHidesHimOrWhomHeWatches) {
  StandsAmongIdleRobots(kBossMatch);
  auto& palm = *World::FindActive("Palm");
  // A reference to the renderer's current materials, while own is a copy of those at the
  // beginning. The comparisons below therefore tell whether the palm wears its own materials or
  // others at that moment.
  auto& materials = palm.Get<ModelRenderer>()->materials;
  auto own = materials;
  auto standsBehindIt = [&](sim::Fighter& fighter, float distance) {
    // A positive distance puts the fighter behind the palm as the camera sees it, a negative one
    // in front of it.
    fighter.Place(palm.Position() + Vector3{0, 0, distance});
    fighter.AnnouncePose();
    Wait(0.3);
  };
  standsBehindIt(HeroOnServer(), 1.5f);
  SavePicture("palm");
  EXPECT_FALSE(materials == own);
  standsBehindIt(HeroOnServer(), -1.5f);
  EXPECT_TRUE(materials == own);

  auto& boss =
      **std::ranges::find_if(MatchOnServer().fighters, [&](auto* fighter) { return fighter != &HeroOnServer(); });
  // The boss now stands where the hero stood before, while the hero stands in front. The palm must
  // take no notice until the camera follows the boss.
  standsBehindIt(boss, 1.5f);
  EXPECT_TRUE(materials == own);
  FollowCameraController::Instance()->Observe(GameObjectManager::Find(boss.Id())->node);
  Wait(0.1);
  EXPECT_FALSE(materials == own);
}

TEST_F(MatchScreen, HisNameLiesBelowTheBarsOfFoesBehindHim) {
  StandsAmongIdleRobots();
  // What has the lower order is painted earlier and so lies beneath. His name must therefore come
  // before the health bar of each foe.
  auto orderOf = [](const MyCharacter& whose, const char* part) {
    return Canvas::PaintStateOf(*GameUIRoot::Instance()->GetAttachTopUIMainNode(whose)->Child(part)).order;
  };
  for (auto& foe : FoesBehindHim()) EXPECT_LT(orderOf(*Hero(), "Name"), orderOf(*foe, "Health"));
  SavePicture("foes_behind");
}

TEST_F(MatchScreen, TheNumbersOfNeighboursDontRunTogether) {
  StandsAmongIdleRobots();
  auto foes = FoesBehindHim();
  // Ten rounds, so that one lucky set of places isn't enough to pass.
  for (int blow = 0; blow < 10; ++blow) {
    // Called on the client's characters directly, so the numbers of all foes appear in the same
    // moment, when they are likeliest to collide.
    for (auto& foe : foes) foe->OnDamage(foe.get(), Hero().get(), 330);
    Wait(0.35);
    std::vector<Vector3> places;
    for (auto* number : World::FindComponents<HPDrift>()) places.push_back(number->node->Child("Text")->Position());
    // One number for each foe, so those of the round before have to be gone by now, 0.35 + 0.6 +
    // 0.35 = 1.3 s after they appeared.
    ASSERT_EQ(places.size(), foes.size());
    // Sorted from left to right, so it is enough to compare each number with the one before it,
    // and their distance in x can't be negative. The one in y can, and needs std::abs.
    std::ranges::sort(places, {}, &Vector3::x);
    for (size_t i = 1; i < places.size(); ++i) {
      Vector3 apart = places[i] - places[i - 1];
      // Either direction will do: two numbers 20 apart in x are still readable if one stands 40
      // higher.
      EXPECT_TRUE(apart.x > 60 || std::abs(apart.y) > 30) << apart.x << " " << apart.y;
    }
    Wait(0.6);
  }
}

TEST_F(MatchScreen, ItIsToldLargelyThatOnlyTwoAreLeft) {
  StandsAmongIdleRobots(kRoyale);
  auto& royale = MeManager::MainGame().To<GameChiji>();
  auto sidesLeft = [&] { return royale.GetFactionCount() - royale.EndFactions.Count(); };
  // Goes over a copy of the list, so the loop doesn't depend on what the knocked-out fighters do
  // to the original.
  for (auto* fighter : std::vector(MatchOnServer().fighters)) {
    // The hero is spared and so remains one of the last two sides. Once two are left, the rest of
    // the fighters are passed over.
    if (!fighter->seat || fighter == &HeroOnServer() || sidesLeft() == 2) continue;
    EXPECT_FALSE(FindVisible("LastTwo/Content"));
    int32_t before = sidesLeft();
    ASSERT_TRUE(WaitUntil(
        [&] {
          // Struck again at each poll while he lives, because one blow need not put his side out
          // of the match; what counts is that the number of sides falls.
          if (fighter->Alive()) fighter->Hurt(1'000'000);
          return sidesLeft() < before;
        },
        20));
  }
  EXPECT_TRUE(WaitFor("LastTwo/Content"));
}

TEST_F(MatchScreen, AThrowThatIsLetGoOverTheCrossIsCanceled) {
  StandsAmongIdleRobots();
  Receives(kHammer);
  HeroOnServer().FillAnger();
  Input::Press(CenterOf(*FindVisible("BtnA")), 2);
  Wait(0.4);
  Input::Move(CenterOf(*FindVisible("CancelRegion/Content")), 2);
  Wait(0.2);
  SavePicture("cancel");
  Input::Release(2);
  Wait(1);
  // The button still offers to throw, so he still holds the hammer. The plain click afterwards is
  // the counter-check: it does throw, and the button turns to picking up.
  EXPECT_TRUE(FindVisible("BtnA/ThrowObj"));
  Click("BtnA");
  EXPECT_TRUE(WaitFor("BtnA/PickObj"));
}

TEST_F(MatchScreen, AnAimedWeaponHasButtonsOfItsOwn) {
  StandsAmongIdleRobots();
  Receives(kLongGun);
  Click("BtnB");
  ASSERT_TRUE(WaitFor("AimBtnAttack"));
  Steer({1, 0, 0});
  Wait(0.6);
  Steer({});
  SavePicture("aimed_weapon");
  // Shoots twice, to see that the mark comes again for the second shot.
  for (int shot = 0; shot < 2; ++shot) {
    std::string bullets = TextOf("BulletText");
    Click("AimBtnAttack");
    ASSERT_TRUE(WaitUntil([] { return bool(World::FindActive("Target/Middle")); }, 0.5))
        << "it is marked where the shot lands";
    SavePicture("aimed_shot");
    EXPECT_LT(sim::Distance(World::FindActive("Target/Middle")->Position(), World::Find("AimCenter")->Position()),
              0.1f);
    Wait(1.2);
    EXPECT_NE(TextOf("BulletText"), bullets);
    // The mark has to be gone before the next round, or the wait there would be satisfied by the
    // old one.
    EXPECT_FALSE(World::FindActive("Target/Middle"));
  }
  Click("AimBtnExit");
  EXPECT_TRUE(WaitFor("BtnB"));
}

TEST_F(MatchScreen, AShieldsChargeIsShownAgainAfterThatOfAWeapon) {
  constexpr int32_t kChargingShield = 204;
  StandsAmongIdleRobots();
  Receives(kRocketGlove);
  HeroOnServer().ApplyAction(kChargingShield, HeroOnServer(), /*from=*/{});
  ASSERT_TRUE(WaitFor("Charge/Content/ShieldSign"));
  // Both charges share one display. While the attack button is held, the weapon's charge takes the
  // place of the shield's, so the content stays but the sign goes; after the release the shield
  // has to get it back.
  Input::Press(CenterOf(*FindVisible("BtnB")), 2);
  Wait(0.4);
  EXPECT_TRUE(FindVisible("Charge/Content"));
  EXPECT_FALSE(FindVisible("Charge/Content/ShieldSign"));
  Input::Release(2);
  EXPECT_TRUE(WaitFor("Charge/Content/ShieldSign"));
}

TEST_F(MatchScreen, TheAttackButtonShowsTheWeaponInItsSkin) {
  constexpr int32_t kCandyHammer = 6700;
  // Put on in the lobby, before the match is entered, so that the hero comes into it with the
  // skin.
  OperPlayerEquipWeaponSkin::DoOperation(kCandyHammer);
  Wait(0.5);
  StandsAmongIdleRobots();
  Receives(kHammer);
  EXPECT_EQ(FindVisible("BtnB/Weapon")->Get<Picture>()->sprite, ResourceManager::LoadSprite("weaponskin/6700"));
}

TEST_F(MatchScreen, AKillIsAnnouncedAndItsPointFliesToTheScore) {
  StandsAmongIdleRobots();
  ASSERT_TRUE(FightUntil([] { return FindVisible("Flights/Point"); }, 60));
  Wait(0.4);
  SavePicture("kill");
  // One point has flown, so his own count and his side's score both stand at 1, and the feed has
  // his name in the first place, that of the striker.
  EXPECT_EQ(TextOf("Mine/KillText"), "1");
  EXPECT_EQ(TextOf("SelfScore/Text"), "1");
  EXPECT_EQ(TextOf("Feed/Text1"), Me().Name);
}

TEST_F(MatchScreen, HostileNamesAreShownAsTheyAreAndKeptShortUpToTheResults) {
  // The name has three traits, and look checks for each of them: a tag that could change the
  // text's size, a line break, and far more letters than there is room for. It is set before the
  // match, so the match begins with it.
  for (auto& [id, player] : server.Players())
    if (id != Me().Id) server.GetPlayerToChange(id).Name = "<size=900>\n" + std::string(5000, 'W');
  auto look = [](std::string_view place) {
    constexpr size_t kLongest = 120;  // bytes: two names and the words between them
    int named = 0;
    for (auto* label : World::FindComponents<Label>()) {
      // Searched without its bracket, so a label is recognized even if the bracket was replaced.
      // The beginning of the name survives the shortening, so this still finds it.
      if (label->text.find("size=900") == Text::npos) continue;
      ++named;
      EXPECT_LT(label->text.size(), kLongest) << place << ' ' << label->node->name;
      EXPECT_EQ(label->text.find("<size"), Text::npos) << place << ' ' << label->node->name;
      EXPECT_EQ(label->text.find('\n'), Text::npos) << place << ' ' << label->node->name;
    }
    // Makes sure that at least one such name was on the screen, since otherwise nothing was
    // checked.
    EXPECT_GT(named, 0) << place;
  };
  StandsAmongIdleRobots();
  ASSERT_TRUE(FightUntil([] { return FindVisible("Feed/Text2"); }, 60));
  look("Feed");
  // The sides are 0 and 1, so this lets the other one win: if he is on 0, it is 1. The best player
  // shown is then one of those with the long names.
  MatchOnServer().Finish(1 - MeManager::Faction());
  ASSERT_TRUE(WaitFor("GameCompleteMvpPanel"));
  look("GameCompleteMvpPanel");
  Click("CloseMvpBtn");
  ASSERT_TRUE(WaitFor("GameTeamCompletePanel/EnemyCard"));
  look("GameTeamCompletePanel");
}

TEST_F(MatchScreen, TheGaugeBecomesTheGreatSkillsButtonEachTimeItIsFull) {
  StandsAmongIdleRobots();
  // The second round shows that the gauge, once emptied, turns into the button again and not only
  // the first time.
  for (int time = 0; time < 2; ++time) {
    ASSERT_TRUE(WaitUntil([] { return FindVisible("AngerSlider"); }, 10));
    Wait(5);
    HeroOnServer().Gain([](auto& gain) { gain.Anger = 100'000; });
    Click("CharacterSkillBtn/SkillBtn");
    // The server takes all the anger when the skill is cast, so this tells that the click has
    // arrived there.
    EXPECT_TRUE(WaitUntil([&] { return HeroOnServer().self.Anger == 0; }, 1));
    // While the skill is cast, the gauge stands in place of the button, and empties evenly.
    Wait(GameEntityManager::GetInfo<SkillInfo>(Hero()->Info().AngerSkillId)->ActionLength / 2);
    // Half of the action's length has passed, so about half of the gauge should be left; the
    // margin allows for the delay between server and client.
    EXPECT_NEAR(FindVisible("AngerSlider/Gauge")->Get<Slider>()->Value(), 0.5f, 0.2f);
  }
}

TEST_F(MatchScreen, WhatIsTappedInTheBagIsUsedAndWhatIsDraggedOutIsDropped) {
  StandsAmongIdleRobots(kRoyale);
  Receives(kPotion);
  Click("ItemSlot/Content");
  EXPECT_TRUE(WaitUntil([] { return !FindVisible("ItemSlot/Content") && Hero()->GetScale() > 1; }, 1));
  Receives(kMintDrop);
  ASSERT_TRUE(WaitFor("ItemSlot/Content"));
  ASSERT_TRUE(WaitFor("Bag/TipObject"));
  auto& screen = *GameUIRoot::Instance();
  for (bool hidden : {true, false}) screen.HideFrontBtns(screen, hidden);  // as a store does while it is open
  // The tip was visible before the buttons were hidden, and must not return with them.
  EXPECT_FALSE(FindVisible("Bag/TipObject"));
  // Finger 2 holds the mint drop over the drop region from here until the end of the test, while
  // finger 3 does its own work.
  Input::Press(CenterOf(*FindVisible("ItemSlot/Content")), 2);
  Wait(0.2);
  Input::Move(CenterOf(*FindVisible("DropRegion/Content")), 2);
  Wait(0.2);
  SavePicture("bag");

  // Another finger takes a second thing elsewhere meanwhile, and lets go of it there.
  Receives(kPotion);
  auto& cells = FindVisible("ItemSlot")->Children();
  auto isFilled = [&](size_t cell) { return cells[cell]->Child("Content")->IsActive(); };
  // What is being dragged still fills its cell, so the potion goes into the second one.
  ASSERT_TRUE(isFilled(0) && isFilled(1));
  Vector2 second = CenterOf(*cells[1]);
  Input::Press(second, 3);
  Wait(0.2);
  Input::Move(second + Vector2{0, 150}, 3);
  Wait(0.2);
  Input::Release(3);
  Wait(0.5);
  // The potion was let go away from the drop region, so it stays, though finger 2 is over the
  // region at that moment. Only the release of finger 2 drops something, and that is the first
  // cell's thing.
  EXPECT_TRUE(isFilled(1));
  Input::Release(2);
  EXPECT_TRUE(WaitUntil([&] { return !isFilled(0); }, 1));
}

TEST_F(MatchScreen, TheStoreSellsAndGivesTheButtonsBack) {
  StandsAmongIdleRobots();
  HeroOnServer().SetMoney(50);
  // There is a store on each side, at x = -19.6 and 19.6, and he runs to the one on the half where
  // he stands.
  ASSERT_TRUE(RunTo({Hero()->node->Position().x < 0 ? -19.6f : 19.6f, 0, 0}));
  // The menu may be open already when he arrives, and then it needs no click.
  if (!FindVisible("StoreMenu")) Click("ShopBtn");
  ASSERT_TRUE(WaitFor("StoreMenu"));
  EXPECT_FALSE(FindVisible("BtnB"));
  Wait(0.3);
  SavePicture("store");
  Click("StoreMenu/Goods");
  Wait(0.5);
  EXPECT_LT(HeroOnServer().self.Money(), 50);
  Click("StoreMenu/CloseBtn");
  EXPECT_TRUE(WaitFor("BtnA/ThrowObj"));

  // The store is opened twice more, as it can also be closed by Escape and by the end of the
  // match.
  Click("ShopBtn");
  ASSERT_TRUE(WaitFor("StoreMenu"));
  PressKey(KeyCode::Escape);
  EXPECT_FALSE(FindVisible("StoreMenu"));
  EXPECT_TRUE(WaitFor("BtnA/ThrowObj"));

  Click("ShopBtn");
  ASSERT_TRUE(WaitFor("StoreMenu"));
  auto heard = SoundsOfTheEnd(MeManager::Faction());
  EXPECT_FALSE(FindVisible("StoreMenu")) << "it would cover the heroes, and nobody could close it";
  EXPECT_TRUE(heard.contains("win"));
}

TEST_F(MatchScreen, CallsAndEmotesAreSeenOverHisHead) {
  StandsAmongIdleRobots();
  Click("VoiceBtn/Btn");
  Wait(0.2);
  SavePicture("calls");
  Click("MsgList/Row");
  ASSERT_TRUE(WaitFor("BubbleSlot/Speech"));

  Click("EmotionBtn/Open");
  Wait(0.3);
  SavePicture("emotes");
  Click("Wheel/CloseBtn");
  EXPECT_FALSE(FindVisible("EmotionBtn/Wheel"));
  Click("EmotionBtn/Open");
  Click("Wheel/Slot");
  ASSERT_TRUE(WaitFor("BubbleSlot/Emote"));
  Wait(1);
  SavePicture("emote");
  Click("EmotionBtn/Open");

  Click("Moves/Move");
  // A reference to the manager's own list, so each wait below sees dancers come and go.
  auto& dancers = ExtraAnimationManager::Instance()->DoExtraAnimationCharacterList;
  EXPECT_TRUE(WaitUntil([&] { return !dancers.empty(); }, 1));
  // A dance can end in three ways, each tried after a fresh start: by walking, by itself, and by a
  // stroke with the key K.
  Steer({0, 0, -1});
  EXPECT_TRUE(WaitUntil([&] { return dancers.empty(); }, 1));
  Steer({});
  Click("EmotionBtn/Open");
  Click("Moves/Move");
  EXPECT_TRUE(WaitUntil([&] { return !dancers.empty(); }, 1));
  EXPECT_TRUE(WaitUntil([&] { return dancers.empty(); }, 5)) << "it ends by itself, too";
  Click("EmotionBtn/Open");
  Click("Moves/Move");
  EXPECT_TRUE(WaitUntil([&] { return !dancers.empty(); }, 1));
  PressKey(KeyCode::K);
  EXPECT_TRUE(WaitUntil([&] { return dancers.empty(); }, 0.5)) << "nobody strikes with a weapon that is out of sight";

  for (auto* window : {"SelectCommonEmotionPanel", "WeaponChangePanel"}) {
    WindowManager::Instance()->Popup(window);
    Wait(0.5);
    SavePicture(window);
    Click(std::string(window) + "/CloseButton");
  }
}

TEST_F(MatchScreen, ATouchBesideTheWheelClosesItAndDoesItsWork) {
  StandsAmongIdleRobots();
  Click("EmotionBtn/Open");
  ASSERT_TRUE(FindVisible("EmotionBtn/Wheel"));
  Click("VoiceBtn/Btn");
  EXPECT_FALSE(FindVisible("EmotionBtn/Wheel"));
  EXPECT_TRUE(FindVisible("VoiceBtn/MsgList"));

  PressKey(KeyCode::Escape);
  EXPECT_FALSE(FindVisible("VoiceBtn/MsgList")) << "Escape goes back";
  Click("EmotionBtn/Open");
  PressKey(KeyCode::Escape);
  EXPECT_FALSE(FindVisible("EmotionBtn/Wheel")) << "here as well";

  Click("EmotionBtn/Open");
  auto& screen = *GameUIRoot::Instance();
  // Hides and shows the buttons in one go, without a step between, so the wheel has to be closed
  // by the hiding itself.
  screen.HideFrontBtns(screen, /*hide=*/true);
  screen.HideFrontBtns(screen, /*hide=*/false);
  EXPECT_FALSE(FindVisible("EmotionBtn/Wheel")) << "It doesn't come back with its button.";

  constexpr int kThumb = 1;
  Vector2 stick = CenterOf(*FindVisible("Pad/Background"));
  Vector3 start = Hero()->node->Position();
  Click("VoiceBtn/Btn");
  Input::Press(stick, kThumb);
  Input::Move(stick + Vector2{90, 0}, kThumb);
  Wait(0.5);
  EXPECT_FALSE(FindVisible("VoiceBtn/MsgList"));
  EXPECT_GT(Vector3::Distance(Hero()->node->Position(), start), 0.5f) << "the touch that closes the list also steers";
  Input::Release(kThumb);

  Click("EmotionBtn/Open");
  // Pressed without an id, so this is another finger than the thumb. While it rests on the wheel,
  // the touch on the stick must not close it; lifting it over the close button does.
  Input::Press(CenterOf(*FindVisible("EmotionBtn/Wheel/CloseBtn")));
  Wait(0.1);
  Input::Press(stick, kThumb);
  Wait(0.1);
  EXPECT_TRUE(FindVisible("EmotionBtn/Wheel")) << "the first finger could be aiming a toy";
  Input::Release(kThumb);
  Input::Release();
  EXPECT_FALSE(FindVisible("EmotionBtn/Wheel"));

  Click("VoiceBtn/Btn");
  // -1 stands for no side, so neither the sound of victory nor that of defeat may be heard.
  auto heard = SoundsOfTheEnd(/*winFaction=*/-1);
  EXPECT_FALSE(FindVisible("VoiceBtn/MsgList")) << "nobody could close it any more";
  EXPECT_FALSE(heard.contains("win") || heard.contains("lose")) << "it is a draw";
}

TEST_F(MatchScreen, WhoAreFirstTogetherInAFreeFightHaveDrawn) {
  StandsAmongIdleRobots(kFreeFight);
  auto heard = SoundsOfTheEnd(/*winFaction=*/-1);  // as when the time is over and nobody has knocked out anybody
  EXPECT_EQ(TextOf("GameEndPanel/Text"), LanguageManager::GetText("msg_draw"));
  EXPECT_FALSE(heard.contains("win") || heard.contains("lose"));
  SavePicture("free_fight_drawn");
}

TEST_F(MatchScreen, WhatHeHasOpenedLiesOverTheWordThatHeIsOut) {
  StandsAmongIdleRobots();
  Click("SettingBtn");
  ASSERT_TRUE(WaitFor("SettingPanel"));
  HeroOnServer().Hurt(1'000'000);
  ASSERT_TRUE(WaitFor("MeRelivePanel"));
  auto& top = *WindowManager::Instance()->GetTopWindow();
  // The panel came later than the settings but has to be put below them.
  EXPECT_EQ(top.node->name, "SettingPanel");
  SavePicture("out_below_settings");
  ASSERT_TRUE(WaitUntil([] { return !FindVisible("MeRelivePanel"); }, 10));
  EXPECT_TRUE(FindVisible("SettingPanel"));

  // A fullscreen window hides what lies below it, so this time the panel must not be visible at
  // all.
  top.myFullscreen = true;
  Wait(4);  // nobody is hurt just after he is back
  HeroOnServer().Hurt(1'000'000);
  Wait(1);
  EXPECT_FALSE(FindVisible("MeRelivePanel")) << "it is covered";
  // He comes back while the panel is still covered. Closing the settings then must not bring it up
  // for a death that is over.
  ASSERT_TRUE(WaitUntil([] { return !IsDead(); }, 10));
  CloseWindow();
  Wait(0.3);
  EXPECT_FALSE(FindVisible("MeRelivePanel") || FindVisible("SettingPanel")) << "he is back, so it is over";
}

TEST_F(MatchScreen, TheEndClosesWhatHeHasOpened) {
  StandsAmongIdleRobots();
  // The dialog is opened from the settings, so two windows lie over the match, and both must go
  // without taking the end panel with them.
  Click("SettingBtn");
  Click("SettingPanel/ExitBtn");
  ASSERT_TRUE(WaitFor("ConfirmDialog"));
  MatchOnServer().Finish(MeManager::Faction());
  ASSERT_TRUE(WaitFor("GameEndPanel"));
  Wait(0.3);
  EXPECT_FALSE(FindVisible("ConfirmDialog") || FindVisible("SettingPanel"));
  EXPECT_TRUE(FindVisible("GameEndPanel"));
}

TEST_F(MatchScreen, BubblesStayInTheFreePartOfTheScreen) {
  StandsAmongIdleRobots();
  auto& bubbles = *BubbleDialogManager::Instance();
  Node& freeArea = *FindVisible("BubbleSlot");
  // Offsets that lead far off the screen: beyond the top, to the left, and to the lower right. The
  // bubble has to be pushed back in each time, with all four corners inside, give or take 1.
  for (Vector3 beyond : {Vector3{0, 30, 0}, {-30, 0, 0}, {30, -30, 0}}) {
    bubbles.PopupTextDialog("Don't go back empty-handed!", *Hero()->node, true, 2);
    FindVisible("Speech")->Get<AttachToObjUI>()->myOffset = beyond;
    Wait(0.6);
    for (Vector3 corner : FindVisible("Speech/BG")->rect->WorldCorners()) {
      Vector3 within = freeArea.ToLocal(corner);
      Rect area = freeArea.rect->Area();
      EXPECT_TRUE(within.x > area.x - 1 && within.x < area.Right() + 1 && within.y > area.y - 1 &&
                  within.y < area.Top() + 1)
          << within.x << ", " << within.y;
    }
  }

  // Behind the camera, a little to the right.
  FindVisible("Speech")->Get<AttachToObjUI>()->myOffset = {3, 0, -60};
  Wait(0.1);
  // A point behind the camera would come out mirrored if it were projected like any other. The
  // bubble should stand near the lower edge and about the middle instead.
  Vector3 bubble = freeArea.ToLocal(FindVisible("Speech/BG")->Position());
  EXPECT_NEAR(bubble.y, freeArea.rect->Area().y, 60);
  EXPECT_NEAR(bubble.x, 0, 200);

  Screen::Resize(1560, 720);  // On a wide screen the mini-map and the buttons stand further inwards.
  Step();
  // Corner 0 is the lower left and corner 2 the upper right. The free area must begin to the right
  // of the mini-map and end to the left of the settings button.
  EXPECT_GT(freeArea.rect->WorldCorners()[0].x, FindVisible("MiniMapMask")->rect->WorldCorners()[2].x);
  EXPECT_LT(freeArea.rect->WorldCorners()[2].x, FindVisible("SettingBtn")->rect->WorldCorners()[0].x);
}

TEST_F(MatchScreen, ABubbleAndTheButtonsWithTheirHintsLeaveEachOtherReadable) {
  StandsAmongIdleRobots();
  auto* hint = Template::Find("Bundles/Prefabs/UI/Battle/ButtonHint")->Copy(FindVisible("CharacterSkillBtn"));
  hint->Get<AttachBtnMessageUI>()->Init("Get close and tap");
  BubbleDialogManager::Instance()->PopupTextDialog("Your anger is full. Let it out!", *Hero()->node, true, 60);
  auto& follower = *FindVisible("Speech")->Get<AttachToObjUI>();
  for (float aside : {-9, -7, 3, 5, 7, 8, 9, 10, 11, 12}) {
    // Ten places sideways and eleven ahead make 110 positions of 0.1 s each, about 11 s in all,
    // well within the 60 s that the bubble lasts.
    for (float ahead = -7; ahead <= 3; ++ahead) {
      follower.myOffset = {aside, 0, ahead};
      Wait(0.1);
      auto bubble = FindVisible("Speech/BG")->rect->WorldCorners();
      for (auto* name : {"ButtonHint/BG", "BtnA", "BtnB", "CharacterSkillBtn", "Pad/Background"}) {
        auto other = FindVisible(name)->rect->WorldCorners();
        // Two rectangles don't overlap if they are apart in one direction: a bubble that ends at x
        // = 300 is beside a button that begins at 320, whatever their heights.
        bool isBeside = bubble[2].x < other[0].x || bubble[0].x > other[2].x;
        bool isAboveOrBelow = bubble[2].y < other[0].y || bubble[0].y > other[2].y;
        EXPECT_TRUE(isBeside || isAboveOrBelow) << name << ": " << aside << ", " << ahead;
      }
      // One picture for each place sideways is enough. The steps are whole numbers, so the
      // comparison is exact even with a float.
      if (ahead == -6) SavePicture(Format("bubble_at_{0}", aside));
    }
  }

  // Starts the fading of the hint; hiding and showing the buttons meanwhile must not bring it
  // back.
  hint->Get<AttachBtnMessageUI>()->DestroyUI();
  Wait(0.1);
  auto& screen = *GameUIRoot::Instance();
  for (bool hidden : {true, false}) screen.HideFrontBtns(screen, hidden);  // as a store does while it is open
  Wait(0.4);
  EXPECT_FALSE(FindVisible("ButtonHint")) << "it was fading out already";
}

TEST_F(MatchScreen, ABubbleThatIsSkippedAgainGoesAllTheSame) {
  StandsAmongIdleRobots();
  int ended = 0;
  BubbleDialogManager::Instance()->PopupEmojiTextDialog(nullptr, "Hello!", *Hero()->node, {}, 0, 5, [&] { ++ended; });
  Wait(0.5);
  auto skip = [] { FindVisible("EmojiSpeech")->Get<AttachEmojiBubbleDialog>()->Skip(); };
  skip();
  Wait(0.2);
  // Comes 0.2 s after the first skip. If it started the fading of 0.3 s anew, the bubble would
  // still have 0.1 s to go at the check; without that it has been gone for 0.1 s.
  skip();
  Wait(0.2);  // The bubble fades for 0.3 s, and has done so for 0.2 s.
  EXPECT_FALSE(FindVisible("EmojiSpeech"));
  // The callback may run only once, though the bubble was skipped twice.
  EXPECT_EQ(ended, 1);
}

TEST_F(MatchScreen, ANetIsSeenOverWhoHoldsIt) {
  StandsAmongIdleRobots();
  // Shows that the sign isn't there from the start, so it is the net that brings it.
  EXPECT_FALSE(FindVisible("AttachSlot/Caught/Content"));
  Receives(kButterflyNet);
  EXPECT_TRUE(FindVisible("AttachSlot/Caught/Content"));
}

TEST_F(MatchScreen, AToyIsDraggedIntoASlotAndFromThereOntoTheGround) {
  constexpr int32_t kToy = 5900;
  // Goes by way of the middle, with time between, so that the screen sees a movement and not a
  // jump. The picture is taken before the release, while the toy is still held.
  auto drag = [&](Vector2 from, Vector2 to, std::string picture) {
    Input::Press(from);
    Step();
    Input::Move((from + to) * 0.5f);
    Wait(0.2);
    Input::Move(to);
    Wait(0.2);
    SavePicture(picture);
    Input::Release();
    Wait(0.5);
  };
  WindowManager::Instance()->Popup("SelectCommonEmotionPanel");
  Wait(0.5);
  Click("ToyTypeBtn");
  EXPECT_TRUE(FindVisible("ToyTypeBtn/On") && !FindVisible("EmotionTypeBtn/On"));
  drag(CenterOf(*FindVisible("Cells/Cell")), CenterOf(*FindVisible("EmotionPanel/Slot")), "toy_to_slot");
  // The first cell holds this toy, and the server must have it in the first slot. From there the
  // wheel in the match offers it.
  ASSERT_EQ(MeOnServer().CommonEmotions[0], kToy);
  Click("SelectCommonEmotionPanel/CloseButton");

  StandsAmongIdleRobots();
  Click("EmotionBtn/Open");
  Wait(0.3);
  Vector2 cell = CenterOf(*FindVisible("Wheel/Toy"));
  drag(cell, cell + Vector2{0, -150}, "toy_aimed");
  auto& placed = MainGame().GameToyRecorder->GameToyEntityDict[Me().Id][kToy];
  ASSERT_EQ(placed.size(), 1u);
  // The toy has to lie where the drag pointed, not at his feet.
  EXPECT_GT(Vector3::Distance(MainGame().GetEntity(placed[0])->Pos(), Hero()->node->Position()), 1);
  Click("EmotionBtn/Open");
  EXPECT_TRUE(WaitFor("Toy/CDBar"));
  Wait(0.5);
  SavePicture("toy_placed");
}

TEST_F(MatchScreen, AToyThatCoolsDownDuringItsDragEndsTheAimAllTheSame) {
  constexpr int32_t kToy = 5900;
  OperPlayerCommonEmotion::SelectCommonEmotion(0, kToy, {});
  Wait(0.3);
  StandsAmongIdleRobots();
  Click("EmotionBtn/Open");
  Wait(0.3);
  Vector2 toy = CenterOf(*FindVisible("Wheel/Toy"));
  Input::Press(toy);
  Step();
  Input::Move(toy + Vector2{0, -150});
  Wait(0.2);
  // The distance between the aimed place and the hero; it is 0 when nothing is aimed.
  auto distanceOfAim = [] {
    return Vector3::Distance(MyControlManager::Instance()->GetAimPos(), Hero()->node->Position());
  };
  EXPECT_GT(distanceOfAim(), 1);
  // Now the toy cools down while the finger still holds it, so the release can't place it any
  // more, but must end the aim nevertheless.
  MainGame().GameToyRecorder->UseToy(Me().Id, kToy);  // The reply to an earlier use comes.
  Input::Release();
  Step();
  EXPECT_EQ(distanceOfAim(), 0) << "the attack button can be aimed again";
}

TEST_F(MatchScreen, ALineUpTakesNoHeroTwice) {
  ASSERT_TRUE(EnterMatchScene({.gameClassId = kTagDuel}));
  ASSERT_TRUE(WaitFor("SelectMultiCharacterPanel"));
  auto looksReady = [] { return !FindVisible("SelectMultiCharacterPanel/ConfirmBtn")->Get<GrayUI>()->Gray(); };
  EXPECT_FALSE(looksReady());
  auto& cards = *FindVisible("CharacterGo/Content");
  // The first card is tapped twice and the second once. That has to give two different heroes, not
  // three places of which two hold the same one.
  for (int card : {0, 0, 1}) {
    Click(*cards.Children()[card]);
    Wait(0.3);
  }
  SavePicture("line_up");
  EXPECT_TRUE(looksReady());
  // A reference to the match's own list, in which 0 is an empty place; the wait for chosen[0]
  // further down sees the change through it.
  auto& chosen = MeManager::MainGame().To<GameSoloInTurn>().PlayerCharacterIdsDict.at(Me().Id);
  EXPECT_EQ(std::ranges::count_if(chosen, [](int32_t id) { return id > 0; }), 2);
  EXPECT_NE(chosen[0], chosen[1]);

  Click("SelectMultiCharacterPanel/ConfirmBtn");
  ASSERT_TRUE(WaitFor("ConfirmDialog"));  // about the empty place; he lets the time run out
  ASSERT_TRUE(WaitUntil([] { return !FindVisible("SelectMultiCharacterPanel"); }));
  // The dialog belongs to the choice, so it has to go when the time for that runs out.
  EXPECT_FALSE(FindVisible("ConfirmDialog"));

  Click("ChangeCharacterBtn");
  Click("SelectMultiCharacterPanel/Clear");  // takes a hero out just before the start
  ASSERT_TRUE(WaitUntil([&] { return chosen[0] == 0; }, 1));
  ASSERT_TRUE(WaitUntil([] { return MainGame().Started; }, 10));
  EXPECT_TRUE(WaitUntil([] { return !FindVisible("SelectMultiCharacterPanel"); }, 1));
}

TEST_F(MatchScreen, ALookThatIsTappedTooSoonIsNotMarkedAsChosen) {
  ASSERT_TRUE(EnterMatchScene({.gameClassId = kTagDuel}));
  ASSERT_TRUE(WaitFor("SelectMultiCharacterPanel"));
  constexpr int32_t kSkin = 2010;
  auto heroes = FindVisible("CharacterGo")->Get<CharacterGrid>();
  // Clicks the button itself rather than a place on the screen, so the card need not be in sight.
  heroes->GetCharacterUnit(ItemState::HeroOf(kSkin), /*experienceCardId=*/0)->node->Get<Button>()->Click();
  Wait(0.3);
  Click("Slot1");  // The choice has gone on to the second slot.
  Click("SkinToggle");
  Wait(0.3);

  auto isMarked = [](Node* look) { return look->Child("SelectedObj")->IsActive(); };
  auto& looks = FindVisible("SkinGo/Content")->Children();
  Node* worn = looks.front();
  Node* other = looks.back();
  // It isn't known which look is marked at first, so the names are put right: worn is the marked
  // one, and other differs from it.
  if (isMarked(other)) std::swap(worn, other);
  other->Get<Button>()->Click();
  // No step lies between the two clicks, so this one comes before the first is answered. The first
  // one counts, and the mark has to agree with what the match has stored.
  worn->Get<Button>()->Click();  // The request for the other look is still open.
  Wait(0.5);
  auto& chosen = MeManager::MainGame().To<GameSoloInTurn>().PlayerCharacterIdsDict.at(Me().Id);
  EXPECT_EQ(chosen[0], other->Get<SkinUnit>()->myClassId);
  EXPECT_TRUE(isMarked(other));
  EXPECT_FALSE(isMarked(worn));
}

TEST_F(MatchScreen, HeChoosesALookAndWearsHisTitle) {
  constexpr int32_t kSkin = 2010;
  // Set on the server before the match is entered, so that he already has the title when it
  // begins.
  MeOnServer().Title = CollectionManager::GetCollectionsByType(CollectionType::Title)[0]->Id;
  ASSERT_TRUE(EnterMatchScene({.gameClassId = kTeamMatch, .seed = 3}));
  ASSERT_TRUE(WaitFor("ChangeCharacterPanel"));
  auto& cards = FindVisible("CharacterGo/Content")->Children();
  Click(*cards[0]);
  Wait(0.3);
  // The second hero is tapped and the looks are opened at once. The looks must become those of the
  // second hero and not stay with the first: the last of them is kSkin, which the fighter must
  // wear in the end.
  cards[1]->Get<Button>()->Click();
  FindVisible("SkinToggle")->Get<Toggle>()->SetOn(true);  // before the server has answered
  Wait(0.3);
  Click(*FindVisible("SkinGo/Content")->Children().back());
  Wait(0.5);
  SavePicture("skins");
  Click("ConfirmBtn");
  ASSERT_TRUE(WaitUntilPlaying());
  EXPECT_EQ(HeroOnServer().ClassId(), kSkin);
  ASSERT_TRUE(WaitUntil([] { return FindVisible("TitleNode/Image"); }, 3));
  Wait(0.8);
  SavePicture("title");
}

TEST_F(MatchScreen, TheScoresArePulledDownAndUpAgain) {
  StandsAmongIdleRobots();
  float shut = CenterOf(*FindVisible("Board/TopBar")).y;
  Click("Board/TopBar");
  Wait(1.5);
  SavePicture("scores");
  Step();
  EXPECT_GT(std::abs(CenterOf(*FindVisible("Board/TopBar")).y - shut), 150);
  EXPECT_EQ(FindVisible("Board/Grid")->GetAll<Picture>().size(), 12u);
  Click("Board/TopBar");
  Wait(1.5);
  EXPECT_NEAR(CenterOf(*FindVisible("Board/TopBar")).y, shut, 1);
  // A pull by -60 has to open the board and one by 60 to shut it. The finger moves in four steps,
  // to 15, 30, 45 and 60, and the board must go on by itself after the release, since open means
  // more than 150 from the shut place.
  for (float pull : {-60, 60}) {
    // Read anew each time, because the bar stands elsewhere after the first pull.
    Vector2 bar = CenterOf(*FindVisible("Board/TopBar"));
    Input::Press(bar);
    Step();
    for (float part : {0.25f, 0.5f, 0.75f, 1.f}) {
      Input::Move(bar + Vector2{0, pull * part});
      Step();
    }
    Input::Release();
    Wait(1.5);
    EXPECT_EQ(std::abs(CenterOf(*FindVisible("Board/TopBar")).y - shut) > 150, pull < 0) << "pulled by hand";
  }
}

TEST_F(MatchScreen, HeLeavesByTheDoor) {
  StandsAmongIdleRobots();
  Click("SettingBtn");
  Wait(0.3);
  SavePicture("settings_match");
  Click("SettingPanel/ExitBtn");
  Wait(0.3);
  SavePicture("leave");
  EXPECT_NE(TextOf("ConfirmDialog/Content").find("5"), std::string::npos) << "the credit that it costs";
  EXPECT_NE(TextOf("ConfirmDialog/Content").find(LanguageManager::GetText("exit_costs_star")), std::string::npos);
  Click("ConfirmDialog/ConfirmBtn");
  EXPECT_TRUE(WaitForScene("NewLobby"));
}

// Built on the base directly, without the lobby of MatchScreen, so that the server can be set to
// beginners before the player enters.
struct NewcomersScreen : ClientMatchTest {};

// He has one hero, and nothing to choose. So he runs about in the camp from the beginning.
TEST_F(NewcomersScreen, TellsTheGoalAtTheStart) {
  server.newPlayersAreBeginners = true;
  ASSERT_TRUE(EnterMatchScene({.gameClassId = kRoyale, .seed = 3}));
  ASSERT_TRUE(WaitUntil([] { return Hero() != nullptr; }, 5));
  // He already has a hero though the match hasn't started; the goal is told only later.
  EXPECT_FALSE(MainGame().Started);
  EXPECT_TRUE(WaitUntil([] { return FindVisible("Messages/Goal/Content") != nullptr; }, 60));
}

TEST_F(MatchScreen, WhoWasAskedBeforeTheStartReadsWhatLeavingCostsNow) {
  ASSERT_TRUE(EnterMatchScene({.gameClassId = kTeamMatch, .seed = 3}));
  ASSERT_TRUE(WaitFor("ChangeCharacterPanel"));
  // Closes the choice of hero, so that the exit button of the waiting screen can be reached.
  CloseWindow();
  Click("WaitUI/ExitBtn");
  auto tellsOfStar = [] {
    return TextOf("ConfirmDialog/Content").find(LanguageManager::GetText("exit_costs_star")) != std::string::npos;
  };
  EXPECT_FALSE(tellsOfStar());
  // The dialog stays open while the match starts, so its text is out of date by then.
  ASSERT_TRUE(WaitUntilPlaying());
  // This first confirmation doesn't leave but makes the dialog tell the new cost; only the second
  // one, given with that in view, leads to the lobby.
  Click("ConfirmDialog/ConfirmBtn");
  EXPECT_TRUE(WaitUntil(tellsOfStar, 2));
  Click("ConfirmDialog/ConfirmBtn");
  EXPECT_TRUE(WaitForScene("NewLobby"));
}

}  // namespace
