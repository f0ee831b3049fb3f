// What a match counts, tells and costs, and what becomes of it when somebody leaves.

#include "battle/match/lobby_manager.h"
#include "battle_ui/hud/battle_msg.h"
#include "collection/collection_manager.h"
#include "game_server/fixture.h"
#include "game_server/ids.h"
#include "game_server/modes.h"
#include "model/game_complete.h"
#include "model/game_modes.h"
#include "net/local_event_manager.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "server/game/content_ids.h"
#include "server/game/match_shop.h"
#include "server/game/weapon_body.h"
#include "server/rewards.h"
#include "support/other_match_client.h"

namespace {

// Checks what a match counts, announces and charges for, and what happens to the seats of those
// who fall, drop out or leave. Many tests write kills, scores or stars straight into the server's
// match and then read the result, or what the client shows of it. With a client in the match, time
// goes on through Wait, and a short wait lets the server's word arrive; a match from
// BeginWithoutClients moves by Step or Finish. Where the robots' own deeds would spoil the
// numbers, StopRobots comes before the setting up. Second players are OtherMatchClient objects,
// whose requests are answered before SendRequest returns.
struct Outcome : GameServerTest {
  MatchOrder Against(const OtherMatchClient& other, int32_t gameClassId, GameListType list) {
    return {.gameClassId = gameClassId,
            .seats = {{Me().Id, 0}, {other.id, 1}},
            .listType = list,
            .fillWithRobots = false,
            .seed = 1};
  }
  // Nobody sees the match, and it goes on only when the test lets it step.
  sim::Match& BeginWithoutClients(int32_t gameClassId) {
    auto& match = games.CreateMatch(OrderOf(gameClassId));
    while (match.phase != sim::Match::Phase::Playing) match.Step();
    return match;
  }
  sim::Shop& ShopOf(int32_t classId) {
    auto shops = Mine().All<sim::Shop>();
    return **std::ranges::find(shops, classId, &sim::Shop::ClassId);
  }
  void StandAt(Vector3 pos) {
    MyFighter().Place(pos);
    MyFighter().AnnouncePose();
  }
  static bool IsWarnedOfFog() {
    // Without the list on the screen the answer is false as well, so a wait for the warning to go
    // also ends when the whole list is hidden.
    auto* lines = FindVisible("Mine/Slot");
    auto isWarning = [](auto* line) { return line->text == LanguageManager::GetText("fog_hurts"); };
    return lines && std::ranges::any_of(lines->GetAll<Label>(), isWarning);
  }
};

TEST_F(Outcome, AKnockOutNamesTheFallenOneAndHisShareAndStreaksHaveTheirBanners) {
  ASSERT_TRUE(EnterLobby() && EnterMatch(DuelIn(1)));
  StopRobots();
  auto& foe = *Mine().seats[1].fighter;
  Object listener;
  List<Text> lines = Empty, banners = Empty;
  int effects = 0;
  auto& messages = *BattleMsgManager::Instance();
  messages.OnShowMeMsg.Add(&listener, [&](const Text& line) {
    if (line.find(foe.self.Name) != std::string::npos) lines.push_back(line);
  });
  messages.OnShowBattleMsg.Add(&listener, [&](const Text& key, auto&&...) { banners.push_back(key); });
  messages.OnShowBattleEffect.Add(&listener, [&](bool, bool, int32_t) { ++effects; });
  auto knocksOut = [&](double later) {
    Wait(later);
    Mine().CountKill(foe, {{&MyFighter(), Mine().Now(), 1, 0.75f}});
    Wait(0.2);
  };
  // With the 0.2 seconds after each, the gaps are 9.2, 2.2, 9.2 and 9.2 seconds, so there is one
  // quick pair among five knock-outs. Each of the five has its line and its effect, but the
  // banners are three. The foe isn't hurt, merely counted as fallen, so he need not come back in
  // between.
  for (double later : {1, 9, 2, 9, 9}) knocksOut(later);
  SavePicture("knock_outs");
  ASSERT_TRUE(WaitUntil([] { return FindVisible("KillCountEffect"); }, 1));
  ASSERT_EQ(lines.size(), 5u);
  EXPECT_TRUE(lines[0].find("75%") != std::string::npos);
  EXPECT_EQ(banners, (List<Text>{"battle_msg_kill_1", "battle_msg_kill_2", "battle_msg_no_die_kill_3"}));
  EXPECT_EQ(effects, 5);
}

TEST_F(Outcome, ADeathIsAvengedOnceAndEndsTheRowOfKnockOuts) {
  ASSERT_TRUE(EnterLobby() && EnterMatch(DuelIn(1)));
  StopRobots();
  auto &me = MyFighter(), &foe = *Mine().seats[1].fighter;
  Object listener;
  std::vector<std::pair<bool, int32_t>> praises;  // whether it was a revenge, and the number in the row
  BattleMsgManager::Instance()->OnShowBattleEffect.Add(
      &listener, [&](bool revenge, bool, int32_t count) { praises.emplace_back(revenge, count); });
  auto fells = [&](sim::Fighter& killer, sim::Fighter& dead) { Mine().CountKill(dead, {{&killer, Mine().Now(), 1}}); };
  for (int i = 0; i < 2; ++i) fells(me, foe);
  fells(foe, me);
  for (int i = 0; i < 2; ++i) fells(me, foe);
  Wait(0.2);
  using Praises = decltype(praises);
  // My two knock-outs count 1 and 2. The foe's brings no praise but ends my row, so the next is a
  // revenge with count 1, and the one after it is no revenge any more and has count 2.
  EXPECT_EQ(praises, (Praises{{false, 1}, {false, 2}, {true, 1}, {false, 2}}));
}

TEST_F(Outcome, WhoStepsInForTheFallenShowsHisTitle) {
  ASSERT_TRUE(EnterLobby() && EnterMatch(OrderOf(kRelay)));
  StopRobots();
  auto isNext = [](auto& seat) { return !seat.fighter; };
  // Those who still wait have no fighter yet, so the title is there by the time one is made for
  // them; those who stand on the field get 0.
  for (auto& seat : Mine().seats) seat.player->Title = isNext(seat) ? 1 : 0;
  auto& first = *std::ranges::find_if(Mine().seats, [](auto& seat) { return seat.fighter && !seat.isRealPlayer; });
  first.fighter->Hurt(first.fighter->self.Hp());
  EXPECT_TRUE(WaitUntil(
      [&] {
        return std::ranges::any_of(Mine().seats, [](auto& seat) {
          return seat.fighter && seat.fighter->Doing(MyActionType::AppearAnimation);
        });
      },
      10));
}

TEST_F(Outcome, PraiseThatWasHiddenIsNotShownForTheNextKnockOut) {
  ASSERT_TRUE(EnterLobby() && EnterMatch(DuelIn(1)));
  StopRobots();
  Wait(1);
  auto& messages = *BattleMsgManager::Instance();
  auto* praise = FindVisible("Feats");
  ASSERT_TRUE(praise);
  messages.ShowBattleEffect(/*revenge=*/true, /*killBig=*/false, /*killCount=*/1);
  // Hiding the panel must drop the revenge that was under way. The next praise is none, so a
  // RevengeEffect in sight could come from the first call alone.
  praise->SetActive(false);
  praise->SetActive(true);
  messages.ShowBattleEffect(/*revenge=*/false, /*killBig=*/false, /*killCount=*/2);
  EXPECT_TRUE(WaitUntil([] { return FindVisible("KillCountEffect"); }, 1));
  EXPECT_FALSE(FindVisible("RevengeEffect"));
}

TEST_F(Outcome, AKegThatFellsAMateIsCounted) {
  constexpr int32_t kKeg = 1911;
  ASSERT_TRUE(EnterLobby() && EnterMatch(OrderOf(1)));
  StopRobots();
  auto& mate =
      *std::ranges::find_if(Mine().seats, [&](auto& it) { return !it.isRealPlayer && it.Faction() == 0; })->fighter;
  auto& keg = Mine().Spawn(kKeg, mate.Pos());
  // One point of health is left, so that the keg's blast fells him however much it takes. The
  // player strikes the keg, not his mate, and must still be the one who is charged.
  mate.Hurt(mate.self.Hp() - 1);
  keg.TakeBlow({.source = MyFighter(), .skill = MyFighter().AttackSkill(), .from = MyFighter().Pos()});
  ASSERT_TRUE(WaitUntil([&] { return !mate.Alive(); }, 3));
  Wait(0.2);
  auto shown = MainGame().PlayerDataHandler->GetGameData(Me().Id);
  EXPECT_EQ(std::pair(shown->KillFriendCount, shown->KillCount), std::pair(1, 0));
}

TEST_F(Outcome, WhoFellsAMateGetsNoPointForIt) {
  ASSERT_TRUE(EnterLobby());
  for (int32_t game : {kCastleMatch, kRelay}) {
    SCOPED_TRACE(game);
    auto& match = BeginWithoutClients(game);
    // In a relay those who wait for their turn have no fighter, so the seats are filtered; the
    // test needs two of side 0 on the field.
    std::vector<sim::Fighter*> mates;
    for (auto& seat : match.seats)
      if (seat.Faction() == 0 && seat.fighter) mates.push_back(seat.fighter);
    auto &killer = *mates[0], &mate = *mates[1];
    mate.Hurt(mate.self.Hp() - 1);
    mate.TakeBlow({.source = killer, .skill = killer.AttackSkill(), .from = killer.Pos()});
    ASSERT_FALSE(mate.Alive());
    EXPECT_EQ(killer.seat->data->Score, 0);
    EXPECT_EQ(killer.seat->data->KillFriendCount, 1);
  }
}

TEST_F(Outcome, GoalsCountForThePoints) {
  ASSERT_TRUE(EnterLobby() && EnterMatch(OrderOf(11)));
  auto& mate = *std::ranges::find_if(Mine().seats, [&](auto& it) { return !it.isRealPlayer && it.Faction() == 0; });
  // A fresh record for each seat wipes out what the start has brought, but also the id and the
  // side, which are given back below before the points are reckoned. No time passes before Finish,
  // so the robots can add nothing.
  for (auto& seat : Mine().seats) *seat.data = GamePlayerData();
  for (auto& seat : Mine().seats) {
    seat.data->PlayerId = seat.Id();
    seat.data->Faction = seat.Faction();
  }
  mate.data->Goal = 3;
  Mine().Finish(0);
  for (auto& line : result->lines) EXPECT_EQ(line.data->GameScore, line.player == mate.player ? 120 : 30);
  EXPECT_TRUE(std::ranges::find(result->lines, mate.player, &MatchResult::Line::player)->mvp);
}

TEST_F(Outcome, HelpAndPlantsCountForThePointsAndMonstersDont) {
  constexpr int32_t kCrab = 901;
  ASSERT_TRUE(EnterLobby() && EnterMatch(OrderOf(4)));
  StopRobots();
  auto& crab = dynamic_cast<sim::Fighter&>(Mine().Spawn(kCrab, {}));
  Mine().CountKill(crab, {{&MyFighter(), Mine().Now(), 1}});
  EXPECT_EQ(Mine().SeatOf(Me().Id)->data->KillCount, 0);

  std::vector<sim::Seat*> own;
  for (auto& seat : Mine().seats)
    if (seat.Faction() == 0) own.push_back(&seat);
  auto& bomb = Mine().game.To<GameTeamC4>();
  own[0]->data->KillCount = 3;
  own[1]->data->KillCount = 3;
  own[1]->data->HelpCount = 5;
  own[2]->data->KillCount = 1;
  // With 1 knock-out and 2 plants he equals the first one's 3 knock-outs, while the second has 5
  // helps on top of his 3 and so a higher mark.
  bomb.PlaceC4CountDict[own[2]->Id()] = 2;
  Mine().Finish(0);
  auto lineOf = [&](sim::Seat* seat) -> auto& {
    return *std::ranges::find(result->lines, seat->player, &MatchResult::Line::player);
  };
  EXPECT_GT(lineOf(own[1]).data->GameScore, lineOf(own[0]).data->GameScore);
  EXPECT_TRUE(lineOf(own[1]).mvp);
  EXPECT_EQ(lineOf(own[2]).data->GameScore, lineOf(own[0]).data->GameScore) << "a plant is as good as a knock-out";
}

TEST_F(Outcome, TheBestAgainstABossIsWhoHasStruckItMost) {
  ASSERT_TRUE(EnterLobby() && EnterMatch(OrderOf(12)));
  StopRobots();
  auto& boss = **std::ranges::find(Mine().fighters, sim::Fighter::kMonsterFaction, &sim::Fighter::Faction);
  auto& second = Mine().seats[1];
  // Struck until a tenth of its health is gone, each blow counted for the second seat. The first
  // seat's five knock-outs below must not outweigh that.
  while (boss.self.HpPercent() > 0.9f)
    boss.TakeBlow({.source = *second.fighter, .skill = second.fighter->AttackSkill(), .from = second.fighter->Pos()});
  Mine().seats[0].data->KillCount = 5;  // of the boss's helpers
  // The match ends by itself when the last hero has fallen; Finish isn't called.
  for (auto& seat : Mine().seats) seat.fighter->Hurt(seat.fighter->self.Hp());
  Wait(2);
  ASSERT_TRUE(result);
  for (auto& line : result->lines) {
    bool isSecond = line.player == second.player;
    EXPECT_EQ(line.mvp, isSecond);
    if (!isSecond) EXPECT_LT(line.data->GameScore, second.data->GameScore);
  }
}

TEST_F(Outcome, WhoStrikesABossAsMuchAsTheOthersHasAnAverageMark) {
  ASSERT_TRUE(EnterLobby());
  auto& match = BeginWithoutClients(kBossMatch);
  auto& boss = **std::ranges::find(match.fighters, sim::Fighter::kMonsterFaction, &sim::Fighter::Faction);
  for (auto& seat : match.seats) {
    // An equal share for three seats. It is written into the seats, and the boss isn't struck.
    // With equal numbers all round, the mark has to come out at 60 or more and below 70.
    seat.damageToBoss = boss.self.GetProp(PropType::MaxHp) / 3;
    seat.data->KillCount = seat.data->HelpCount = 3;
    seat.data->DieCount = 1;
  }
  match.Finish(0);
  constexpr int32_t kAverage = 60;  // of 120
  for (auto& seat : match.seats) {
    EXPECT_GE(seat.data->GameScore, kAverage);
    EXPECT_LT(seat.data->GameScore, kAverage + 10);
  }
}

TEST_F(Outcome, GemsAndBlowsAgainstABossCountForThePoints) {
  ASSERT_TRUE(EnterLobby());
  auto expectBest = [](sim::Match& match, sim::Seat& best) {
    match.Finish(0);
    for (auto& seat : match.seats) {
      if (&seat != &best) EXPECT_LT(seat.data->GameScore, best.data->GameScore);
    }
  };

  auto& rush = BeginWithoutClients(kGemMatch);
  auto& mines = *rush.game.To<GameTeamMine>().MineRecorder;
  for (auto& seat : rush.seats) mines.GetGameData(seat.Id())->TotalMineCount = 5;
  mines.GetGameData(rush.seats[1].Id())->TotalMineCount = 15;
  expectBest(rush, rush.seats[1]);

  auto& fight = BeginWithoutClients(kBossMatch);
  auto& boss = **std::ranges::find(fight.fighters, sim::Fighter::kMonsterFaction, &sim::Fighter::Faction);
  for (auto& seat : fight.seats) seat.data->KillCount = 1;
  fight.seats[1].damageToBoss = boss.self.GetProp(PropType::MaxHp) / 2;
  expectBest(fight, fight.seats[1]);
}

TEST_F(Outcome, TheClockCutsNoCountDownToVictoryShort) {
  ASSERT_TRUE(EnterLobby());
  auto& match = BeginWithoutClients(kStarMatch);
  match.peace = true;  // so that the leader keeps his stars
  auto& rules = dynamic_cast<const GameInfoTeamStar&>(match.info);
  auto& leader = *match.seats[1].fighter;
  // As many stars as the rules ask for start the count-down. The clock set below runs out half a
  // second later, in the midst of it, and the match has to last for CheckCompleteDelay all the
  // same. That tells something as long as the delay is longer than the half second.
  match.game.To<GameTeamStar>().StarRecorder->GetGameData(leader.self)->StarCount = rules.CompleteStar;
  int32_t start = match.Now();
  match.EndIn(0.5f);
  while (match.phase != sim::Match::Phase::Over) match.Step();
  EXPECT_GE(match.Now() - start, sim::ToMilliseconds(rules.CheckCompleteDelay));
  EXPECT_EQ(result->winFaction, leader.Faction());
}

TEST_F(Outcome, ACountDownThatBeginsAfterTheClockDoesntProlongTheMatch) {
  ASSERT_TRUE(EnterLobby());
  auto& match = BeginWithoutClients(kStarMatch);
  match.peace = true;
  auto& rules = dynamic_cast<const GameInfoTeamStar&>(match.info);
  auto& leader = *match.seats[0].fighter;
  auto& next = *std::ranges::find_if(match.seats, [&](auto& seat) { return seat.fighter->IsFoeOf(leader); })->fighter;
  auto& stars = *match.game.To<GameTeamStar>().StarRecorder;
  for (auto* fighter : {&leader, &next}) stars.GetGameData(fighter->self)->StarCount = rules.CompleteStar;
  stars.GetGameData(leader.self)->TotalStarCount = 1;  // So he leads, and the other one follows him.
  match.EndIn(0.5f);
  // The clock has run out at 500 ms; at 1000 ms the match still goes on, for the leader's
  // count-down had begun in time.
  for (int32_t start = match.Now(); match.Now() < start + 1000;) match.Step();
  ASSERT_EQ(match.phase, sim::Match::Phase::Playing);

  // Peace has to end first, or the leader would keep his stars. With his fall his count-down
  // breaks off, and that of the next one would begin after the clock, so a single step ends the
  // match and gives it to the next one.
  match.peace = false;
  leader.Hurt(leader.self.Hp());
  match.Step();
  EXPECT_EQ(match.phase, sim::Match::Phase::Over);
  EXPECT_EQ(result->winFaction, next.Faction());
}

TEST_F(Outcome, TheWarningOfTheFogGoesWithTheFallen) {
  ASSERT_TRUE(EnterLobby() && EnterMatch(OrderOf(kArena)));
  StopRobots();
  // Moves the start back by 30 s for the client alone; the server's match is as young as before.
  MeManager::MainGame().To<GameTeamArena>().RelativeMatchStartTime -= 30'000;  // The fog has come to his start by then.
  ASSERT_TRUE(WaitUntil(IsWarnedOfFog, 2));
  SavePicture("arena_fog");
  MyFighter().Hurt(MyFighter().self.Hp());
  EXPECT_TRUE(WaitUntil([&] { return !IsWarnedOfFog(); }, 1)) << "A line would stay for two seconds.";
}

TEST_F(Outcome, TheFogOfARoyaleIsAnnouncedAndWhoFallsToItIsToldSo) {
  ASSERT_TRUE(EnterLobby() && EnterMatch(OrderOf(kRoyale)));
  StopRobots();
  auto isAnnounced = [] {
    return FindVisible("Common/Background/Text") &&
           TextOf("Common/Background/Text") == LanguageManager::GetText("fog_closes_in");
  };
  ASSERT_TRUE(WaitUntil(isAnnounced, 40));
  Wait(0.5);
  SavePicture("royale_fog_comes");
  // The corner that is farthest from where the fog leaves room.
  Vector3 center = Mine().game.To<GameChiji>().Center;
  StandAt({center.x > 0 ? -34.f : 34.f, 0, center.z > 0 ? -34.f : 34.f});
  // With one point of health left the first harm from the fog fells him, so the wait needn't
  // depend on how much it takes at a time.
  MyFighter().Hurt(MyFighter().self.Hp() - 1);
  ASSERT_TRUE(WaitUntil([] { return FindVisible("GameEndPanel/Score"); }, 30));
  Wait(0.2);
  EXPECT_EQ(TextOf("GameEndPanel/Score"), LanguageManager::GetText("killer_fog"));
  Wait(2);
  SavePicture("royale_fog_out");
}

TEST_F(Outcome, TheFogOfAFreeFightIsAnnouncedAndWhoStandsInItIsWarned) {
  constexpr float kRadius = 27;  // of the free place, in metres
  constexpr float kLostASecond = 0.16f;
  ASSERT_TRUE(EnterLobby() && EnterMatch(OrderOf(kFreeFight)));
  StopRobots();
  // At 23 m from the middle he has 4 m to the edge. The ring gives up 0.16 m a second, so it
  // reaches him after 4 / 0.16 = 25 seconds; shortly after its start there must be no warning.
  StandAt({kRadius - 4, 0, 0});
  Mine().Spawn(sim::Ids().ClosingRing, {});
  ASSERT_TRUE(WaitFor("Common/Background/Text"));
  EXPECT_EQ(TextOf("Common/Background/Text"), LanguageManager::GetText("fog_closes_in"));
  Wait(0.5);
  SavePicture("free_fight_fog_comes");
  EXPECT_FALSE(IsWarnedOfFog());
  Wait(4 / kLostASecond);
  EXPECT_TRUE(WaitUntil(IsWarnedOfFog, 2));
  SavePicture("free_fight_fog");
}

TEST_F(Outcome, ATrialCardGoesBackWithItsHero) {
  constexpr int32_t kCard = 6000;
  ASSERT_TRUE(EnterLobby());
  MeOnServer().RemoveCollection(kMika, 1, DCSourceOperate::Debug);  // Whoever has her gets gold for the card.
  Give(MeOnServer(), {{kCard, 1}}, DCSourceOperate::Debug);
  ASSERT_TRUE(EnterMatchScene({.gameClassId = 8, .listType = GameListType::Joy}));
  auto& seat = *Mine().SeatOf(Me().Id);
  auto shown = [&] {
    Wait(0.2);
    auto me = GamePlayerInfo::Find(Me().Id);
    return std::pair(me->CharacterClassId, me->ExperienceCardId);
  };
  auto triesTheCard = [&] {
    GameNetUtils::GameRPC(ReqType::GAME_CHANGE_CHARACTER_START, {}, [](int32_t) {});
    Wait(0.1);
    EXPECT_EQ(Mine().ChooseHero(seat, kCard, 0), 0);
    EXPECT_EQ(shown(), std::pair(101, kCard));
  };
  // Hero 100 is settled before the card comes in. Each trial then shows 101 with the card, and
  // must end at 100 with no card: once because he takes the change back with Val false, once
  // because the time for choosing is over while the change is still open.
  Mine().ChooseHero(seat, 100, 0);
  Mine().ConfirmChoice(seat);
  triesTheCard();
  GameNetUtils::GameRPC(ReqType::GAME_CHANGE_CHARACTER_END,
                        sim::Filled<BoolRequest>([](auto& req) { req.Val = false; }), [](int32_t) {});
  EXPECT_EQ(shown(), std::pair(100, 0));
  triesTheCard();
  ASSERT_TRUE(WaitUntilPlaying());  // with his choice still open
  EXPECT_EQ(shown(), std::pair(100, 0));
  EXPECT_EQ(Hero()->Info().ClassId, 100);
  Mine().Finish(0);
  EXPECT_EQ(MeOnServer().GetCollectionAmount(kCard), 1);
}

TEST_F(Outcome, ForRankNobodyPlaysOnTrial) {
  constexpr int32_t kCard = 6000;
  ASSERT_TRUE(EnterLobby());
  MeOnServer().RemoveCollection(kMika, 1, DCSourceOperate::Debug);  // Whoever has her gets gold for the card.
  Give(MeOnServer(), {{kCard, 1}}, DCSourceOperate::Debug);
  ASSERT_TRUE(EnterMatchScene({.gameClassId = 1, .listType = GameListType::Ranking}));
  EXPECT_EQ(Mine().ChooseHero(*Mine().SeatOf(Me().Id), kCard, 0), ErrCode::GAME_CHARACTER_NOT_ACTIVED);
}

TEST_F(Outcome, ADuelAndARelayEndWithTheLastFall) {
  ASSERT_TRUE(EnterLobby());
  for (int32_t mode : {13, 14}) {
    auto& match = games.CreateMatch(OrderOf(mode));
    int32_t lastFall = 0;
    while (match.phase != sim::Match::Phase::Over) {
      match.Step();
      if (match.phase != sim::Match::Phase::Playing) continue;
      // Goes through a copy, since a fall may change the match's own list. Whoever enters on side
      // 1 falls as soon as he is seen alive, and lastFall ends up with the time of the last one.
      for (auto* fighter : std::vector(match.fighters)) {
        if (fighter->Faction() != 1 || !fighter->Alive()) continue;
        fighter->Hurt(fighter->self.Hp());
        lastFall = match.Now();
      }
    }
    EXPECT_LT(match.Now() - lastFall, 500) << mode;
  }
}

TEST_F(Outcome, OneChoosesWhatOneCanPlayAndNobodyTwice) {
  ASSERT_TRUE(EnterLobby());
  ASSERT_TRUE(EnterMatchScene({.gameClassId = 13, .seats = {{Me().Id, 0}}, .listType = GameListType::Ranking}));
  auto& me = MeOnServer();
  auto& seat = *Mine().SeatOf(Me().Id);
  auto costumes = CollectionManager::GetCollectionsByType(CollectionType::CharacterSkin);
  int32_t costume = (*std::ranges::find(costumes, kMika, [](auto& it) { return it->CharacterId; }))->Id;
  // One piece is taken at a time until none is left, so he has neither hero nor costume. Then the
  // costume is refused without its hero and accepted with her. The hero herself is refused for the
  // second place although her id differs, because the costume already puts her in the first.
  for (int32_t id : {kMika, costume})
    while (me.ExistCollection(id)) me.RemoveCollection(id, 1, DCSourceOperate::Debug);
  Give(me, {{costume, 1}}, DCSourceOperate::Debug);
  EXPECT_EQ(Mine().ChooseHero(seat, costume, 0), ErrCode::GAME_CHARACTER_NOT_ACTIVED) << "a costume without its hero";
  Give(me, {{kMika, 1}}, DCSourceOperate::Debug);
  EXPECT_EQ(Mine().ChooseHero(seat, costume, 0), 0);
  EXPECT_EQ(Mine().ChooseHero(seat, kMika, 1), ErrCode::GAME_CHARACTER_NOT_ACTIVED) << "she stands in the first place";
}

TEST_F(Outcome, WhoeverGivesUpLosesTheCardThatHasLentHimHisHero) {
  constexpr int32_t kCard = 6000;
  ASSERT_TRUE(EnterLobby());
  MeOnServer().RemoveCollection(kMika, 1, DCSourceOperate::Debug);  // Whoever has her gets gold for the card.
  // The client's player gets the card as well; otherwise the 0 it has at the end would tell
  // nothing.
  Me().Award(Give(MeOnServer(), {{kCard, 1}}, DCSourceOperate::Debug), DCSourceOperate::Debug);
  ASSERT_TRUE(EnterMatchScene({.gameClassId = 8, .listType = GameListType::Joy}));
  auto& seat = *Mine().SeatOf(Me().Id);
  ASSERT_EQ(Mine().ChooseHero(seat, kCard, 0), 0);
  Mine().ConfirmChoice(seat);
  ASSERT_TRUE(WaitUntilPlaying());
  LobbyManager::ExitToLobby();
  ASSERT_TRUE(WaitForScene("NewLobby"));
  EXPECT_EQ(MeOnServer().GetCollectionAmount(kCard), 0);
  EXPECT_EQ(Me().GetCollectionAmount(kCard), 0);
}

TEST_F(Outcome, WhoHasNoGameLinkAtTheEndGetsHisRewardsAllTheSame) {
  ASSERT_TRUE(EnterLobby() && EnterMatch({.gameClassId = 1, .listType = GameListType::Joy, .seed = 1}));
  int32_t before = Me().PlayerItemGet(PlayerItemType::Exp);
  server.DropGameConnections();
  // The match has to know that the link is gone before it finishes, or the result would still go
  // over that link. The client then comes to the lobby, and its numbers must equal the server's.
  ASSERT_TRUE(WaitUntil([&] { return !Mine().SeatOf(Me().Id)->link; }));
  Mine().Finish(0);
  ASSERT_TRUE(WaitForScene("NewLobby"));
  Wait(1);
  for (auto item : {PlayerItemType::Exp, PlayerItemType::Key, PlayerItemType::Medal})
    EXPECT_EQ(Me().PlayerItemGet(item), MeOnServer().PlayerItemGet(item)) << int(item);
  // Equal numbers would also come of no reward at all, so the gain is checked too.
  EXPECT_GT(Me().PlayerItemGet(PlayerItemType::Exp), before);
}

TEST_F(Outcome, WhoIsLoggedOutAtTheEndReadsSoAndComesToTheLogin) {
  ASSERT_TRUE(EnterLobby() && EnterMatch(OrderOf(1)));
  Mine().Finish(0);
  ASSERT_TRUE(WaitFor("GameEndPanel"));
  server.PushTo(Me().Id, MsgType::PLAYER_LOGIN_REPLACE);
  Wait(10);  // Others would see the result by now.
  ASSERT_TRUE(FindVisible("MessageDialog"));
  CloseWindow();
  EXPECT_TRUE(WaitForScene("Login"));
}

TEST_F(Outcome, WhoLeavesADuelLosesItAndARankedOneCostsHimAStar) {
  ASSERT_TRUE(EnterLobby());
  OtherMatchClient other(*this, "other");
  // One star is one point of this score: 28 becomes 27. The side that stays wins as soon as the
  // request to leave is answered, without a wait.
  server.GetPlayerToChange(other.id).ItemDict[PlayerItemType::Score] = 28;
  ASSERT_TRUE(EnterMatchScene(Against(other, 1, GameListType::Ranking)));
  ASSERT_TRUE(other.JoinMatch() && WaitUntilPlaying());
  other.SendRequest(ReqType::PLAYER_EXIT_GAME);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->winFaction, 0);
  EXPECT_EQ(server.GetPlayerToChange(other.id).Score(), 27);
  EXPECT_TRUE(other.LastPush(MsgType::PLAYER_PUNISH));
  ASSERT_TRUE(WaitFor("GameEndPanel/Score"));
  Wait(0.2);
  EXPECT_EQ(TextOf("GameEndPanel/Score"), LanguageManager::GetText("end_rivals_left"));
}

// The score doesn't tell why he has won: his may be the lower one.
TEST_F(Outcome, WhoWinsAsHisRivalHasLeftReadsSoInTheResultToo) {
  ASSERT_TRUE(EnterLobby());
  OtherMatchClient other(*this, "other");
  ASSERT_TRUE(EnterMatchScene(Against(other, kStarMatch, GameListType::Private)));
  ASSERT_TRUE(other.JoinMatch() && WaitUntilPlaying());
  other.SendRequest(ReqType::PLAYER_EXIT_GAME);
  ASSERT_TRUE(WaitFor("GameEndPanel/Score"));
  Wait(0.2);
  EXPECT_EQ(TextOf("GameEndPanel/Score"), LanguageManager::GetText("end_rivals_left"));
  ASSERT_TRUE(WaitForScene("GameComplete"));
  Click("CloseMvpBtn");
  ASSERT_TRUE(WaitFor("Summary/Score"));
  EXPECT_EQ(TextOf("Summary/Score"), LanguageManager::GetText("end_rivals_left"));
}

TEST_F(Outcome, WhoIsOutOfARoyaleDoesNotWinItWhenTheOthersLeave) {
  ASSERT_TRUE(EnterLobby());
  OtherMatchClient leaver(*this, "leaver"), winner(*this, "winner");
  auto& match = games.CreateMatch({.gameClassId = kRoyale,
                                   .seats = {{Me().Id, 0}, {leaver.id, 1}, {winner.id, 2}},
                                   .listType = GameListType::Private,
                                   .fillWithRobots = false});
  while (!match.game->Started) match.Step();
  // My seat has its result and is out of the running. No robots fill the other places, so once the
  // leaver has gone, side 2 alone is left to win.
  match.SendEarlyResults({match.SeatOf(Me().Id)});
  games.Leave(leaver.id);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->winFaction, 2);
}

TEST_F(Outcome, MonstersThatFallInTheLastSecondAreBeaten) {
  constexpr int32_t kWaves = 5;
  ASSERT_TRUE(EnterLobby());
  for (int32_t mode : {kCastleMatch, kBossMatch}) {
    auto& match = BeginWithoutClients(mode);
    // In the castle five points end the loop, against the boss the peace does. The monsters are
    // felled in each step, so the clock below runs out just after the last fall.
    while (match.Score(/*faction=*/0) < kWaves && !match.peace) {  // With the boss's last fall there is peace.
      match.Step();
      for (auto* fighter : std::vector(match.fighters))
        if (fighter->Faction() == sim::Fighter::kMonsterFaction) fighter->Hurt(fighter->self.Hp());
    }
    match.EndIn(0.5f);
    while (match.phase != sim::Match::Phase::Over) match.Step();
    EXPECT_EQ(result->winFaction, 0) << mode;
  }
}

// Runs for four modes in which the match goes on without the one who leaves.
struct Departure : Outcome, testing::WithParamInterface<int32_t> {};

TEST_P(Departure, IsToldToWhoStaysAndToWhoComesBack) {
  ASSERT_TRUE(EnterLobby());
  OtherMatchClient other(*this, "other");
  auto order = OrderOf(GetParam());
  order.seats = {{Me().Id}, {other.id}};
  ASSERT_TRUE(EnterMatchScene(order));
  ASSERT_TRUE(other.JoinMatch() && WaitUntil([] { return MainGame().Started; }));
  StopRobots();
  Wait(1);
  auto left = [&] { return TextOf("LeftPlayerText"); };
  auto before = left();
  int32_t faction = Mine().SeatOf(other.id)->Faction();
  other.SendRequest(ReqType::PLAYER_EXIT_GAME);
  Wait(0.3);
  EXPECT_FALSE(result);
  EXPECT_TRUE(GamePlayerInfo::Find(other.id)->Leave);
  if (GetParam() == 2) EXPECT_EQ(std::pair(before, left()), std::pair(std::string("6"), std::string("5")));
  // The client makes a new game object when it comes back. Without the old one to compare with,
  // the wait could end at once with the game from before the break. The departure must be known
  // after the return too.
  auto last = MeManager::MainGame();
  server.DropGameConnections();
  ASSERT_TRUE(
      WaitUntil([&] { return MeManager::MainGame() && MeManager::MainGame() != last && MainGame().Applyed; }, 30));
  EXPECT_TRUE(GamePlayerInfo::Find(other.id)->Leave);
  Mine().Finish(faction);
  EXPECT_TRUE(std::ranges::find(result->lines, other.id, [](auto& line) { return line.player->PlayerId; })->hasLeft);
}
INSTANTIATE_TEST_SUITE_P(, Departure, testing::Values(2, 8, 12, 14), testing::PrintToStringParamName());

TEST_F(Outcome, WhoIsOfflineIsGreyInTheRankingWhileARobotPlaysForHim) {
  ASSERT_TRUE(EnterLobby());
  OtherMatchClient other(*this, "other");
  ASSERT_TRUE(EnterMatchScene({.gameClassId = 2, .seats = {{Me().Id}, {other.id}}}));
  ASSERT_TRUE(other.JoinMatch() && WaitUntil([] { return MainGame().Started; }));
  auto& seat = *Mine().SeatOf(other.id);
  auto isOffline = [&] {
    Wait(0.3);
    return Shown(*seat.fighter).ActionHandler->IsCurrentActionType(MyActionType::Offline);
  };
  EXPECT_FALSE(isOffline());
  // Kept before the break, since the seat may lose its link with Disconnect and the same one is
  // handed back below.
  auto link = seat.link;
  Mine().Disconnect(seat);
  EXPECT_TRUE(isOffline());
  Vector3 before = seat.fighter->Pos();
  // The robots aren't stopped in this test, because it is their steering that must move him more
  // than half a metre while the status stays.
  Wait(3);
  EXPECT_TRUE(isOffline());
  EXPECT_GT(sim::Distance(before, seat.fighter->Pos()), 0.5f);
  Mine().Connect(seat, link);
  EXPECT_FALSE(isOffline());
}

TEST_F(Outcome, RobotsOfARoomHaveNamesAndHeroesOfTheirOwn) {
  constexpr int32_t kRobot = 2'000'001;
  ASSERT_TRUE(EnterLobby());
  auto& match = games.CreateMatch({.gameClassId = 1,
                                   .seats = {{kRobot, 0}, {kRobot + 1, 0}, {kRobot + 2, 0}, {kRobot + 3, 1}},
                                   .listType = GameListType::Private,
                                   .fillWithRobots = false});
  Set<Text> names, heroes;
  for (auto& seat : match.seats) {
    names.Add(seat.player->Name);
    EXPECT_TRUE(server.FindPlayer(seat.Id()));
    // Heroes must differ within a side, not between the two: four names, but three heroes from the
    // three seats of side 0. The CharacterId is compared, so that a costume counts as its hero.
    if (seat.Faction() == 0)
      heroes.Add(std::to_string(CollectionManager::GetCollectionInfo(seat.lineUp[0])->CharacterId));
  }
  EXPECT_EQ(std::pair(names.size(), heroes.size()), std::pair(size_t{4}, size_t{3}));
}

TEST_F(Outcome, AChallengeIsOffWhenTheOtherOneGoesBeforeItsStart) {
  ASSERT_TRUE(EnterLobby());
  OtherMatchClient other(*this, "other");
  ASSERT_TRUE(EnterMatchScene(Against(other, 13, GameListType::Solo)));
  ASSERT_EQ(other.Connect(), 0);
  other.SendRequest(ReqType::PLAYER_EXIT_GAME);
  ASSERT_TRUE(WaitFor("MessageDialog"));
  SavePicture("challenge_off");
  Wait(20);
  EXPECT_FALSE(MainGame().Started);
  CloseWindow();
  EXPECT_TRUE(WaitForScene("NewLobby"));
}

TEST_F(Outcome, APlaceThatIsLeftBeforeTheStartGoesToARobotAndCostsNothing) {
  ASSERT_TRUE(EnterLobby());
  OtherMatchClient other(*this, "other");
  ASSERT_TRUE(EnterMatchScene({.gameClassId = 8, .seats = {{Me().Id, 0}, {other.id, 1}}}));
  ASSERT_TRUE(other.JoinMatch());
  Wait(0.5);
  int32_t credit = server.GetPlayerToChange(other.id).CreditScore();
  other.SendRequest(ReqType::PLAYER_EXIT_GAME);
  ASSERT_TRUE(WaitUntilPlaying());
  EXPECT_EQ(MeManager::Instance()->GamePlayerList.size(), 10u);
  // He is gone from the list and not just marked as having left, because a robot has taken his
  // place before the start; so there are still ten.
  EXPECT_FALSE(GamePlayerInfo::Find(other.id));
  Mine().Finish(0);
  EXPECT_EQ(result->lines.size(), 10u);
  EXPECT_EQ(server.GetPlayerToChange(other.id).CreditScore(), credit);
}

TEST_F(Outcome, WhoGivesUpWhileHisMateFightsIsTheNextToFall) {
  ASSERT_TRUE(EnterLobby() && EnterMatch(OrderOf(15)));
  StopRobots();
  Mine().game.To<GameChijiRelive>().Mode = ChijiReliveMode::Death;
  Mine().SetScore(MeManager::Faction(), 50);
  Wait(2);
  ASSERT_TRUE(WaitUntil(
      [&] {
        // Struck again at each look until he falls, since a single blow might meet him while he
        // can't be hurt.
        MyFighter().Hurt(1'000'000);
        return !MyFighter().Alive();
      },
      30));
  GameNetUtils::GameRPC(ReqType::GAME_CHIJI_END_ADVANCE, {}, [](int32_t errCode) { EXPECT_EQ(errCode, 0); });
  Wait(0.5);
  EXPECT_EQ(GameCompleteManager::Rank, 3);  // from 0
  EXPECT_EQ(GameCompleteManager::PlayerEndBatchDict, (Map<int32_t, int32_t>{{Me().Id, 1}}));
}

// A free fight on the server in which the robots' scripts are emptied, so that falls and points
// come from the test. SetUp fills match, and the helpers need it. The match judges falls in its
// steps, so the tests call Step or Steps after them, unless they call Finish.
struct FreeFightAlone : Outcome {  // without clients
  sim::Match* match = nullptr;
  void SetUp() override {
    ASSERT_TRUE(EnterLobby());
    match = &BeginWithoutClients(kFreeFight);
    for (auto* fighter : match->fighters)
      if (fighter->robot) fighter->robot->script = [] {};
  }
  sim::Fighter& FighterAt(size_t seat) { return *match->seats[seat].fighter; }
  void Fells(size_t seat) { FighterAt(seat).Hurt(FighterAt(seat).self.Hp()); }
  void Steps(float seconds) {
    for (int32_t due = match->Now() + sim::ToMilliseconds(seconds); match->Now() < due;) match->Step();
  }
};

TEST_F(FreeFightAlone, OfThoseWhoFallTogetherTheBestOneWins) {
  std::vector<int32_t> ranks = {1, 3, 2, 4, 5, 6};
  // Rank 1 gets 9 points, rank 3 gets 7, and so on down to 4 for rank 6. They all fall before the
  // one step, so the match sees them fall together and has to rank them by their points.
  for (size_t i = 0; i < ranks.size(); ++i) match->SetScore(match->seats[i].Faction(), 10 - ranks[i]);
  for (size_t i = 0; i < ranks.size(); ++i) Fells(i);
  match->Step();
  ASSERT_TRUE(result);
  for (size_t i = 0; i < ranks.size(); ++i) EXPECT_EQ(result->lines[i].rank, ranks[i]) << i;
}

TEST_F(FreeFightAlone, WhoHasMorePointsThanTheWinnerStandsOneRankLower) {
  std::vector<int32_t> points = {1, 3, 2, 0, 0, 0}, ranks = {1, 2, 3, 4, 4, 4};
  for (size_t i = 0; i < ranks.size(); ++i) match->SetScore(match->seats[i].Faction(), points[i]);
  // Finish names the seat with 1 point the winner, so it has rank 1. Those with 3 and 2 points
  // follow as 2 and 3, one lower than their points would give, and the three with 0 share rank 4.
  match->Finish(match->seats[0].Faction());
  for (size_t i = 0; i < ranks.size(); ++i) EXPECT_EQ(result->lines[i].rank, ranks[i]) << i;
}

TEST_F(FreeFightAlone, WhoOnlySeemsToDieIsNotOutAndWakesWithANewRound) {
  auto& sleeper = FighterAt(0);
  sleeper.ApplyAction(kReborn, sleeper, sleeper.Pos());
  // Seat 1 is left standing, and seat 0 merely seems to die. If that counted as a fall, one side
  // would be left and the match would be over; four seconds are enough for him to get up.
  for (size_t i : {0, 2, 3, 4, 5}) Fells(i);
  Steps(4);
  EXPECT_EQ(match->phase, sim::Match::Phase::Playing);
  EXPECT_TRUE(sleeper.Alive());

  sleeper.ApplyAction(kReborn, sleeper, sleeper.Pos());
  Fells(0);
  Steps(1);
  // One second after the fall he is still down, so the new round begins in the middle of his sleep
  // and must leave no trace of it: he can move again.
  sleeper.Reset({sleeper.Pos()});
  Steps(0.1f);
  EXPECT_TRUE(sleeper.Can(MyActionType::Move));
}

TEST_F(Outcome, TheChoiceOfAWeaponOutlastsABrokenLinkUntilHeHasLetItPass) {
  ASSERT_TRUE(EnterLobby() && EnterMatch(OrderOf(15)));
  StopRobots();
  Wait(2);
  auto isOffered = [] { return FindVisible("ChijiReliveSelectItemPanel") != nullptr; };
  auto fallsAndReturns = [&] {
    auto falls = [&] {
      MyFighter().Hurt(1'000'000);
      return !MyFighter().Alive();
    };
    return WaitUntil(falls, 30) && WaitUntil(isOffered, 40);
  };
  auto losesLink = [&] {
    auto last = MeManager::MainGame();
    server.DropGameConnections();
    auto isBack = [&] { return MeManager::MainGame() && MeManager::MainGame() != last && MainGame().Applyed; };
    return WaitUntil(isBack, 60);
  };
  ASSERT_TRUE(fallsAndReturns() && losesLink());
  ASSERT_TRUE(WaitUntil(isOffered, 3));
  Click("ChijiReliveSelectItemPanel/Grid/Prefab");
  EXPECT_TRUE(WaitUntil([&] { return MyFighter().weapon; }, 1));

  ASSERT_TRUE(fallsAndReturns());
  Wait(11);
  EXPECT_FALSE(isOffered()) << "It closes by itself.";
  // The offer had passed by itself before the break, so the new game must not bring it back,
  // unlike the first break, when it was still open.
  ASSERT_TRUE(losesLink());
  EXPECT_FALSE(WaitUntil(isOffered, 3));
}

TEST_F(Outcome, TheResultCountsAPointThatItHasOvertaken) {
  ASSERT_TRUE(EnterLobby() && EnterMatch(DuelIn(1)));
  StopRobots();
  // Delays the word of the score by 300 ms, so the end overtakes it and the panel first shows 0 :
  // 0. Half a second later the score has to be put right in the panel as well as in what is kept
  // for the result.
  server.gameDelayMs = 300;
  Mine().SetScore(0, 3);
  Mine().Finish(0);
  ASSERT_TRUE(WaitFor("GameEndPanel/Score"));
  EXPECT_EQ(TextOf("GameEndPanel/Score"), "0 : 0");
  Wait(0.5);
  EXPECT_EQ(TextOf("GameEndPanel/Score"), "3 : 0");
  EXPECT_EQ(GameCompleteManager::FactionScore.Get(0), 3);
}

TEST_F(Outcome, WhoDoesNothingForAMinutePaysWithHisCredit) {
  ASSERT_TRUE(EnterLobby() && EnterMatch(DuelIn(1)));
  StopRobots();
  int32_t credit = MeOnServer().CreditScore();
  // One second more than the minute. He presses nothing, and that costs 3 points of credit.
  Wait(61);
  Mine().Finish(0);
  EXPECT_EQ(MeOnServer().CreditScore(), credit - 3);
}

TEST_F(Outcome, WhoHasHisResultMayGoWhileTheOthersPlayOn) {
  ASSERT_TRUE(EnterLobby());
  OtherMatchClient other(*this, "other");
  auto order = Against(other, 8, GameListType::Ranking);
  order.fillWithRobots = true;
  auto& match = server.Get<GameService>().CreateMatch(order);
  while (!match.game->Started) match.Step();
  match.peace = true;  // so that nobody is beaten meanwhile
  match.SendEarlyResults({match.SeatOf(Me().Id)});
  server.Get<GameService>().Leave(Me().Id);
  // A hundred seconds, longer than the minute of doing nothing that costs credit elsewhere. He has
  // his result and is gone, so the time must not be charged to him.
  for (int32_t steps = 100 * sim::kStepsASecond; steps > 0; --steps) match.Step();
  ASSERT_EQ(match.phase, sim::Match::Phase::Playing);
  int32_t credit = MeOnServer().CreditScore();
  match.Finish(1);
  EXPECT_EQ(MeOnServer().CreditScore(), credit);
}

TEST_F(Outcome, OneLikesEachOtherOnceAndAllSeeIt) {
  ASSERT_TRUE(EnterLobby());
  OtherMatchClient other(*this, "other"), third(*this, "third");
  auto order = Against(other, 1, GameListType::Ranking);
  order.seats.push_back({third.id, 1});
  ASSERT_TRUE(EnterMatchScene(order));
  ASSERT_TRUE(other.JoinMatch() && third.JoinMatch() && WaitUntilPlaying());
  Mine().Finish(0);
  Wait(0.5);
  auto like = sim::Filled<IntArrayRequest>([&](auto& req) { req.ValArray = {result->gameId, Me().Id}; });
  EXPECT_EQ(other.SendRequest(ReqType::PLAYER_GAME_END_LIKE, like).errCode, 0);
  EXPECT_EQ(other.SendRequest(ReqType::PLAYER_GAME_END_LIKE, like).errCode, ErrCode::PLAYER_GAME_END_LIKE_DUPLICATE);
  // The second like is refused and not passed on, so the third player hears of one and the client
  // counts one.
  EXPECT_EQ(third.CountPushes(MsgType::PLAYER_GAME_END_LIKE), 1);
  EXPECT_EQ(GameCompleteManager::LikeCountDict.Get(Me().Id), 1);
}

TEST_F(Outcome, InTheBombsMatchEachReturnTakesLongerAndThePliersAreSoldOnceToDefenders) {
  constexpr int32_t kPliers = 1010;
  ASSERT_TRUE(EnterLobby());
  auto order = OrderOf(4);
  order.seats = {{Me().Id, 1}};
  ASSERT_TRUE(EnterMatch(order));
  StopRobots();
  auto& store = ShopOf(1602);
  StandAt(store.Pos());
  // It may take the match a moment to note that he is in the store, so the sale is tried until the
  // answer is another one than PLAYER_NOT_IN_STORE. That he has really bought the pliers is shown
  // by his one accessory below.
  ASSERT_TRUE(WaitUntil([&] { return store.Sell(MyFighter(), kPliers) != ErrCode::PLAYER_NOT_IN_STORE; }, 1));
  // Given money again, so that the refusal below comes from his having a pair already and not from
  // an empty purse.
  MyFighter().SetMoney(10);
  Wait(0.3);
  EXPECT_EQ(Shown(MyFighter()).AccessoryList.size(), 1u);
  EXPECT_EQ(store.Sell(MyFighter(), kPliers), ErrCode::ACCESSORY_DISCARD);
  auto& theirs = ShopOf(1601);
  auto& attacker = *std::ranges::find(Mine().seats, 0, &sim::Seat::Faction)->fighter;
  attacker.Place(theirs.Pos());
  attacker.SetMoney(10);
  Wait(0.2);
  EXPECT_EQ(theirs.Sell(attacker, kPliers), ErrCode::FACTION_ERROR);
  EXPECT_EQ(attacker.self.Money(), 10);

  // The second return takes four seconds longer than the first. The 17 seconds of the wait cover
  // the longer one.
  for (auto* seconds : {"12", "16"}) {
    MyFighter().Hurt(1'000'000);
    ASSERT_TRUE(WaitUntil([] { return FindVisible("DieCountdown"); }, 1));
    EXPECT_EQ(TextOf("DieCountdown/TimeText"), seconds);
    ASSERT_TRUE(WaitUntil([&] { return MyFighter().Alive(); }, 17));
    Wait(0.2);
  }
}

TEST_F(Outcome, APadSellsASecondWeaponOnceAndIsEmptyUntilItsDelivery) {
  ASSERT_TRUE(EnterLobby() && EnterMatch(OrderOf(16)));
  StopRobots();
  auto& pad = ShopOf(1610);
  auto& goods = pad.entity.To<AutoStoreEntity>();
  auto offers = [&](size_t index) { goods.GoodsIndex = static_cast<int32_t>(index); };
  MyFighter().SetMoney(100);
  // He holds the first of the pad's goods, so with index 0 the pad offers what he already has and
  // sells nothing. Index 1 is another weapon, which goes to his empty second place at once.
  MyFighter().ReceiveGear(pad.info.EntityIdList[0]);
  offers(0);
  StandAt(pad.Pos());
  Wait(0.3);
  EXPECT_FALSE(MyFighter().spareWeapon) << "he holds that one";
  offers(1);
  Wait(0.1);
  ASSERT_TRUE(MyFighter().spareWeapon);
  Wait(0.2);
  EXPECT_EQ(goods.GoodsIndex, -1) << "whoever comes in now sees it empty";
  int32_t money = MyFighter().self.Money();
  Wait(1.2);
  ASSERT_GE(goods.GoodsIndex, 0);
  EXPECT_EQ(MainGame().GetEntity(pad.Id()).To<AutoStoreEntity>().GoodsIndex, goods.GoodsIndex);
  // His second place is free again and the pad has goods, so he would buy if standing there were
  // enough. The unchanged money shows that a sale needs a new step onto it.
  Mine().Remove(*MyFighter().spareWeapon);
  Wait(2);
  EXPECT_EQ(MyFighter().self.Money(), money) << "he must step on it anew";
}

TEST_F(Outcome, PadsOfferBothSidesTheSameInEachRound) {
  ASSERT_TRUE(EnterLobby() && EnterMatch(OrderOf(16)));
  StopRobots();
  constexpr Vector3 kOwnPad{-4, 0, -10};
  constexpr Vector3 kRivalsPad{4, 0, 10};
  auto goodsAt = [&](Vector3 place) {
    auto pads = Mine().All<sim::Shop>();
    auto* pad = *std::ranges::find_if(pads, [&](auto* it) { return Vector3::Distance(it->Pos(), place) < 1; });
    return pad->entity.To<AutoStoreEntity>().GoodsIndex;
  };
  auto& rival = **std::ranges::find_if(Mine().fighters, [&](auto* it) { return it->IsFoeOf(MyFighter()); });
  auto& game = Mine().game.To<GameTeamMatch>();

  // A set, so more than one entry at the end means that the goods change between rounds. Otherwise
  // two pads that stood still would pass too.
  std::set<int32_t> offered;
  for (int round = 1; round <= 4; ++round) {
    SCOPED_TRACE(round);
    ASSERT_TRUE(WaitUntil([&] { return game.IsStarted && MyFighter().Can(MyActionType::Skill); }, 10));
    offered.insert(goodsAt(kOwnPad));
    EXPECT_EQ(goodsAt(kOwnPad), goodsAt(kRivalsPad));

    // The player buys more than his rival, so that his pad is ahead until the round ends.
    MyFighter().SetMoney(100);
    StandAt(kOwnPad);
    Wait(1.5);
    Mine().SetScore(0, 0);  // The match goes on.
    rival.Hurt(1'000'000);
    ASSERT_TRUE(WaitUntil([&] { return !game.IsStarted; }, 10));
  }
  EXPECT_GT(offered.size(), 1u);
}

TEST_F(Outcome, ANewcomerCarriesOneWeaponUntilHeCanExchangeTwo) {
  ASSERT_TRUE(EnterLobby());
  MeOnServer().DataEndCount = 2;  // as after the lesson
  ASSERT_TRUE(EnterMatch(OrderOf(16)));
  StopRobots();
  auto& pad = ShopOf(1610);
  MyFighter().SetMoney(100);
  MyFighter().ReceiveGear(pad.info.EntityIdList[0]);
  // Kept aside, because the next gift takes its place and the test must still find it on the
  // ground.
  auto* first = MyFighter().weapon;
  // A weapon that he doesn't hold, and he has money for it. Unlike a player with two places he
  // isn't sold it, so his 100 stay.
  pad.entity.To<AutoStoreEntity>().GoodsIndex = 1;
  StandAt(pad.Pos());
  Wait(0.3);
  EXPECT_EQ(MyFighter().self.Money(), 100) << "a pad sells without being asked, so only what he can use";

  MyFighter().ReceiveGear(pad.info.EntityIdList[1]);  // as from a counter
  EXPECT_FALSE(MyFighter().spareWeapon);
  EXPECT_TRUE(first->IsOnGround()) << "he can pick it up again";
}

}  // namespace
