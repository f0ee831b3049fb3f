// How robots play, with and against a player.

#include "account/player.h"
#include "account/records.h"
#include "game_server/duel.h"
#include "game_server/watched_match.h"
#include "social/emotions.h"

namespace {

// Measures robots at several scales. Whole matches are played out and their tallies averaged for
// each game, mates are watched around the player's own fighter, ranks are read from freshly made
// matches, and a single foe is let loose in a duel. Scenes that need quiet swap a robot's script
// for an empty one, so that only the robots under test still decide anything. Nearly every check
// polls until a deadline or samples over a span of time, because robots act in their own time.
struct Liveliness {
  int32_t game;
  std::map<std::string, double> least;  // how often something must happen in each match, on average
};
// GoogleTest finds this by the namespace of its argument. Without it, a failing case would print
// the raw bytes of the struct.
void PrintTo(const Liveliness& it, std::ostream* out) { *out << "game " << it.game; }

struct Robots : GameServerTest, testing::WithParamInterface<Liveliness> {};

TEST_P(Robots, AreAliveAndUseWhatAPlayerHas) {
  ASSERT_TRUE(EnterLobby());
  constexpr int kMatches = 3;
  std::map<std::string, double> sums;
  for (uint32_t seed = 1; seed <= kMatches; ++seed) {
    auto order = OrderOf(GetParam().game);
    order.seed = seed;
    WatchedMatch watched(games.CreateMatch(order));
    watched.Play();
    EXPECT_LT(watched.longestStand, 8) << seed;
    EXPECT_LT(watched.longestInAMate, 5) << seed;
    EXPECT_LT(watched.sums["time"], watched.match.info.GameOvertime) << seed;
    // Adding a third from each match gives the mean: 12, 6 and 9 make 4 + 2 + 3 = 9. A kind
    // missing from one match counts there as zero.
    for (auto& [what, sum] : watched.sums) sums[what] += sum / kMatches;
  }
  // The limits are shares of the robots' life: for a life of 200, less than 60 may be standing and
  // less than 16 in another's place.
  EXPECT_LT(sums["standing"], 0.3 * sums["life"]);
  EXPECT_LT(sums["in another's place"], 0.08 * sums["life"]);
  EXPECT_LE(sums["shots without aim"], 0.1 * sums["aimed shots"]);  // a blow may end his aim in the same step
  // A name that no match has tallied is created here as 0 and fails, as each minimum below is
  // above zero. The names must therefore match the tallies to the letter.
  for (auto& [what, least] : GetParam().least) EXPECT_GE(sums[what], least) << what;
}

// The minimums are means of three matches, so 0.3 asks for one ride in all (0.33), while 0.5 asks
// for two rounds (0.67), as one would not do.
const Liveliness kModes[] = {
    {1, {{"switches", 10}, {"other goods", 3}, {"weapons bought", 3}}},
    {2, {{"aimed shots", 1}}},
    {4, {{"rounds of attackers", 0.5}, {"rounds of defenders", 0.5}, {"other goods", 5}}},
    {8, {{"crates", 3}, {"rides", 0.3}, {"used from the bag", 1}, {"with a second weapon", 100}}},
    {11, {{"kicks to a mate", 10}}},
};
// The game's number ends up in the test's name, and these names must differ, so a game can be
// listed just once.
INSTANTIATE_TEST_SUITE_P(, Robots, testing::ValuesIn(kModes),
                         [](auto& info) { return "InGame" + std::to_string(info.param.game); });

struct RobotMates : GameServerTest {
  // The list follows the order of the seats and leaves out the player, so the indices 0 and 1 mean
  // the same mates in each call.
  std::vector<sim::Fighter*> Mates() {
    std::vector<sim::Fighter*> mates;
    for (auto& seat : Mine().seats)
      if (seat.Faction() == MyFighter().Faction() && seat.fighter != &MyFighter()) mates.push_back(seat.fighter);
    return mates;
  }
  // Once they may move. Their foes stay at home.
  bool Begins(int32_t game) {
    if (!EnterMatch(game) || !WaitUntil([&] { return MyFighter().Can(MyActionType::Move) && !Mine().peace; }, 10))
      return false;
    for (auto* other : Mine().fighters)
      if (other->IsFoeOf(MyFighter())) other->robot->script = [] {};
    return true;
  }
  // All mates have to be near at the same moment. Without any mates this would be true at once.
  bool MatesCome(Vector3 place, float within) {
    auto isThere = [&](auto* mate) { return sim::Distance(mate->Pos(), place) < within; };
    return WaitUntil([&] { return std::ranges::all_of(Mates(), isThere); }, 15);
  }
};

TEST_F(RobotMates, StayWithWhoHasTheBombUntilHeCallsThemToASite) {
  ASSERT_TRUE(Begins(4));
  // Gives the mates time to go elsewhere, so that the check doesn't merely see where they began.
  Wait(6);
  EXPECT_TRUE(MatesCome(MyFighter().Pos(), 5));
  OperVoiceMsg::DoOperation(VoiceMsgType::AssembleB);
  for (auto* body : Mine().All<sim::Body>())
    if (body->ClassId() == 1031) EXPECT_TRUE(MatesCome(body->Pos(), 5));
}

TEST_F(RobotMates, PassTheBallToWhoCallsForIt) {
  ASSERT_TRUE(Begins(11));
  auto* ball = Mine().All<sim::WeaponBody>()[0];
  auto* mate = Mates()[0];
  // With the second mate idle, the pass has to come from the one who holds the ball.
  Mates()[1]->robot->script = [] {};
  mate->Place(MyFighter().Pos() + Vector3{7, 0, 0});
  ball->GiveTo(*mate, /*picked=*/false);
  OperVoiceMsg::DoOperation(VoiceMsgType::Football_GiveMeball);
  EXPECT_TRUE(WaitUntil([&] { return ball->owner == &MyFighter(); }, 3));
}

TEST_F(RobotMates, AttackWhoeverIsAboutToWinWithTheGems) {
  ASSERT_TRUE(Begins(7));
  constexpr int32_t kEnoughGems = 15;
  Mine().SetScore(/*faction=*/1, kEnoughGems);
  // Only mates count as having reached a foe, not the player himself. The foes are idle since
  // Begins, so it is the mates who must close the distance.
  auto isReached = [this](auto* foe) {
    auto isNear = [&](auto* mate) { return Vector3::Distance(mate->Pos(), foe->Pos()) < 3; };
    return foe->IsFoeOf(MyFighter()) && std::ranges::any_of(Mates(), isNear);
  };
  EXPECT_TRUE(WaitUntil([&] { return std::ranges::any_of(Mine().fighters, isReached); }, 14)) << "they stand at home";
}

// ---- how strong they are

struct RobotStrength : GameServerTest {
  // The robots' average rank, on the player's side and on the other.
  std::pair<float, float> Average(int32_t rank, int32_t game = 1) {
    MeOnServer().Rank = MeOnServer().HideRank = rank;
    auto& match =
        games.CreateMatch({.gameClassId = game, .seats = {{Me().Id}}, .listType = GameListType::Joy, .seed = 3});
    float sums[2]{};
    for (auto& seat : match.seats)
      if (!seat.isRealPlayer)
        sums[seat.Faction()] += static_cast<float>(seat.robotRank) / (seat.Faction() == 0 ? 2 : 3);
    games.Leave(Me().Id);
    return {sums[0], sums[1]};
  }
};

TEST_F(RobotStrength, FollowsThePlayersRankAndEasesHisFirstMatchesAndLosingStreaks) {
  ASSERT_TRUE(EnterLobby());
  auto style = MeOnServer().GetGameStyleInfo(1);
  // Enough matches to be no newcomer, as a count of 0 brings the easing that the loop below
  // checks.
  style->PlayCount = 10;
  EXPECT_NEAR(Average(5).second, 5, 2);
  EXPECT_NEAR(Average(20).second, 20, 2);
  style->ConLoseCount = 3;
  auto helped = Average(20);
  EXPECT_GT(helped.first, helped.second + 2);
  for (int32_t game : {1, 3, 6, 7}) {
    MeOnServer().GetGameStyleInfo(game)->PlayCount = 0;
    auto first = Average(1, game);
    // The larger of the two averages is tested, so mates and foes alike must be this weak.
    EXPECT_LT(std::max(first.first, first.second), -20) << "a newcomer is the best of his first match of " << game;
  }
}

TEST_F(RobotStrength, AMatchTellsHowTheNextOneIsEased) {
  ASSERT_TRUE(EnterLobby());
  auto info = MeOnServer().GetGameStyleInfo(1);
  *info = {};
  ASSERT_TRUE(EnterMatch(1));
  auto& seat = *Mine().SeatOf(Me().Id);
  EXPECT_EQ(seat.player->Style, GameStyle::First);
  // The kills must be there before Finish, which judges the match and settles the style of the
  // next one.
  seat.data->KillCount = 30;
  int32_t hidden = MeOnServer().HideScore();
  Mine().Finish(0);
  EXPECT_EQ(MeOnServer().HideScore(), hidden + 1);
  EXPECT_EQ(info->PlayCount, 1);
  EXPECT_EQ(info->GetNextStyle(/*rank=*/1, /*rankingGame=*/false), GameStyle::Third) << "after an excellent one";
}

// ---- against a single foe

struct RobotInDuel : Duel {
  // The foe plays by itself. Both stand away from where the player's side begins, as robots attack nobody there.
  void FaceRobot(float gap) {
    LineUp(kBran, gap);
    for (auto* fighter : {me, foe}) {
      fighter->Place(fighter->Pos() + Vector3{14, 0, 0});
      fighter->AnnouncePose();
    }
    // Switched off first, so that the robot takes over anew even if it was in control since an
    // earlier round.
    foe->SetRobotControl(false);
    foe->SetRobotControl(true);
  }
};

TEST_F(RobotInDuel, MissesAsOftenAsItPlaysBadly) {
  constexpr int32_t kWorst = -28;
  constexpr int32_t kBest = 28;
  std::map<int32_t, size_t> arrows;  // how many a robot of this rank needs to hit the player five times
  for (int32_t rank : {kWorst, kBest}) {
    // Set before FaceRobot, so that the robot takes control with this rank.
    Mine().seats[1].robotRank = rank;
    FaceRobot(7);
    foe->ReceiveGear(kToyBow);
    foe->robot->Obey({.StrategyInfoList = {{AiStrategyType::MonsterIdle, 1}}});  // It comes no nearer.
    std::set<int32_t> casts;
    // The predicate runs many times during one flight, so the ids go into a set that counts each
    // arrow once. Health falls below 40 % at the fifth hit if each takes more than 12 % and at
    // most 15 %.
    auto isHitFiveTimes = [&] {
      for (auto* cast : Mine().All<sim::Cast>()) casts.insert(cast->Id());
      return me->self.HpPercent() < 0.4f;
    };
    EXPECT_TRUE(WaitUntil(isHitFiveTimes, 90)) << rank;
    arrows[rank] = casts.size();
  }
  // Five hits and one miss.
  constexpr size_t kHardlyAMiss = 6;
  EXPECT_LE(arrows[kBest], kHardlyAMiss);
  EXPECT_GT(arrows[kWorst], kHardlyAMiss);
}

TEST_F(RobotInDuel, RunsFromAFoeWhenItIsWeakAndComesAtHimElse) {
  for (bool weak : {true, false}) {
    FaceRobot(4);
    float nearest = 100;
    float farthest = 0;
    for (int i = 0; i < 25 && me->Alive(); ++i) {
      if (weak) foe->self.SetHp(500);  // also after it has drunk a potion
      Wait(0.1);
      float gap = sim::Distance(me->Pos(), foe->Pos());
      nearest = std::min(nearest, gap);
      farthest = std::max(farthest, gap);
    }
    // The start at 4 lies between both marks. A weak robot must get beyond 7 without ever coming
    // within 2.5, and a healthy one the other way round.
    EXPECT_EQ(farthest > 7, weak) << farthest;
    EXPECT_EQ(nearest < 2.5, !weak) << nearest;
  }
}

TEST_F(RobotInDuel, ThrowsABarrelAndFetchesNone) {
  FaceRobot(5);
  foe->ReceiveGear(kBarrel);
  // Kept before the throw empties the hand. Later only its address is compared, so the robot may
  // take up another weapon.
  auto& barrel = *foe->weapon;
  EXPECT_TRUE(WaitUntil([&] { return !foe->weapon; }, 3));
  for (int i = 0; i < 50; ++i) {
    Wait(0.1);
    EXPECT_NE(foe->weapon, &barrel);
  }
}

TEST_F(RobotInDuel, DoesWhatItsSettingsListAsMuchAsItWeighs) {
  for (float weight : {0.f, 1.f}) {
    FaceRobot(9);
    foe->robot->Obey({.StrategyInfoList = {{AiStrategyType::Attack, weight}}});
    Wait(3);
    // From 9 apart, a weight of 1 must bring it within 5 in three seconds, and a weight of 0 must
    // not.
    EXPECT_EQ(sim::Distance(me->Pos(), foe->Pos()) < 5, weight > 0) << weight;
  }
}

}  // namespace
