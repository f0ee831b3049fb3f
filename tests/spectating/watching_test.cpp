#include <lz4.h>

#include <random>

#include "model/character_entity.h"
#include "progression/records.h"
#include "protocol/mp_serializer_lz4.h"
#include "server/game/fighter.h"
#include "server/game/match.h"
#include "server/object_store.h"
#include "server/rewards.h"
#include "shop/chest_manager.h"
#include "spectating/game_playback_manager.h"
#include "spectating/observe_requests.h"
#include "spectating/records.h"
#include "spectating/screens/bullets.h"
#include "support/client_match.h"

namespace {

struct Watching : ClientMatchTest {
  GameService& games = server.Get<GameService>();
  GamePlaybackManager& Playback() { return *GamePlaybackManager::Instance(); }

  struct Ending {
    Map<int32_t, int32_t> scores;
    Map<int32_t, std::pair<Vector3, int32_t>> heroes;
  };
  static Ending EndingOf(Game& game) {
    Ending ending{game.FactionScoreRecorder->FactionScoreDict};
    for (auto& [id, entity] : game.EntityDict())
      if (auto hero = entity.As<CharacterEntity>(); hero && hero->Hp() > 0)
        ending.heroes[id] = {hero->Pos(), hero->Hp()};
    return ending;
  }

  // Robots play so long, and nobody sees it.
  Ref<LVGameInfo> Records(float seconds) {
    auto& match = games.Start({.gameClassId = 1, .seed = 7});
    while (match.phase != sim::Match::Phase::Playing) match.Step();
    match.EndIn(seconds);
    while (match.phase != sim::Match::Phase::Over) match.Step();
    Ref<LVGameInfo> video;
    OperPlayerVideoGetList::GetRecommendVideoList([&](const LVGameInfoListResponse& rep) { video = rep.GameList[0]; });
    Until([&] { return bool(video); });
    return video;
  }
  bool IsInLobby() {
    return Until([] { return World::SceneName() == "NewLobby" && Seen("AllPanel"); }, 20);
  }
};

TEST_F(Watching, AMatchIsPlayedSavedAndReplayedToTheSameEnd) {
  ASSERT_TRUE(EntersMatch({.gameClassId = 1, .seed = 3}));
  HeroOnServer().Automate(true);
  OnServer().EndIn(14);
  ASSERT_TRUE(Until([] { return TheGame().End; }));
  Wait(0.5);
  Ending played = EndingOf(TheGame());
  bool saved = false;
  OperGaMaSaveGameRecordSelf::DoOperation(TheGame().Id, TheGame().Fingerprint, true, [&] { saved = true; });
  ASSERT_TRUE(Until([&] { return saved; }, 1));

  Restart();
  ASSERT_TRUE(EntersLobby());
  CloseWindowsAbove();
  Click("SpectateBtn");
  Click("Tabs/Me");
  ASSERT_TRUE(Sees("MePage/DeleteBtn"));
  Snap("own_replays");
  Click("MePage/PlayBtn");
  ASSERT_TRUE(Sees("GameObserveUI"));
  Wait(2);
  Click("RightScrollGrid/Hero1");
  EXPECT_NE(MeManager::MainObservePlayerId(), Me().Id);
  Wait(1);
  Snap("replay");
  ASSERT_TRUE(Until([] { return TheGame().End; }, 20));
  Wait(0.5);
  Ending replayed = EndingOf(TheGame());
  EXPECT_EQ(replayed.scores, played.scores);
  ASSERT_EQ(replayed.heroes.size(), played.heroes.size());
  for (auto& [id, hero] : played.heroes) {
    EXPECT_LT((replayed.heroes.at(id).first - hero.first).Length(), 0.2f) << id;
    EXPECT_EQ(replayed.heroes.at(id).second, hero.second) << id;
  }

  Click("GameEndPanel/Btn");
  ASSERT_TRUE(IsInLobby());
  Click("MePage/DeleteBtn");
  Click("ConfirmBtn");
  EXPECT_TRUE(Sees("MePage/Empty"));
}

TEST_F(Watching, ALiveMatchIsJoinedInItsMiddle) {
  ASSERT_TRUE(EntersLobby());
  int32_t voucher = ChestManager::myVouchers[0]->Id, vouchers = Me().GetCollectionAmount(voucher);
  Me().Award(Give(MeOnServer(), {{voucher, 2}}, DCSourceOperate::Debug), DCSourceOperate::Debug);
  Records(1);
  Click("SpectateBtn");
  Wait(9);
  Snap("hall");
  Click("RecommendPage/PlayBtn");
  ASSERT_TRUE(Sees("GameObserveUI"));
  auto& match = *games.WatchedBy(Me().Id);
  int32_t watched = MeManager::MainObservePlayerId();
  EXPECT_EQ(MeManager::Instance()->MyObCharacter()->myCharacterEntity()->PlayerID, watched);

  Visitor other(*this, "other");
  ASSERT_EQ(other.Ask(ReqType::PLAYER_ENTER_LIVE_GAME, match.game->Id).errCode, 0);
  other.Ask(ReqType::LIVE_GAME_LIKE, List<int32_t>{watched, 1});
  Click("GameObserveUI/LikeBtn");
  ASSERT_TRUE(Sees("UnLikeBtn"));
  EXPECT_EQ(TextOf("GameObserveUI/LikeCount"), "2");
  EXPECT_EQ(TextOf("ObserveCountText"), "2");

  Seen("GameObserveUI/Input")->Get<InputField>()->SetText("<b>Go!");
  Click("SendMsgBtn");
  EXPECT_TRUE(Sees("SendMsgBtnDark"));
  Click("RewardBtn");
  Click("ConfirmBtn");
  ASSERT_TRUE(Until([] { return Me().ObserveAwardQuiet; }, 1));
  Click("RewardBtn");
  Wait(4);
  Snap("live");
  EXPECT_EQ(Me().GetCollectionAmount(voucher), vouchers);
  EXPECT_EQ(World::FindComponent<BulletMsg>()->node->Find("Text")->Get<Label>()->text, "<b>Go!");
  ASSERT_EQ(World::FindComponents<AwardMsg>().size(), 1u);
  EXPECT_EQ(World::FindComponent<AwardMsg>()->node->Find("Count")->Get<Label>()->text, "x2");

  Click("GameObserveUI/ExitBtn");
  EXPECT_TRUE(IsInLobby());
  EXPECT_EQ(match.SpectatorCount(), 1);
}

TEST_F(Watching, DamagedReplaysEndWithTheirMessageAndHarmNoLaterMatch) {
  ASSERT_TRUE(EntersLobby());
  ExpectError("");
  auto video = Records(2);
  std::string whole = server.Store().Get(video->FileName), path = GamePlaybackManager::PathOf(*video);
  Bytes unpacked = MPSerializerLz4::Unpack({reinterpret_cast<const uint8_t*>(whole.data()), whole.size()});
  std::string stream(unpacked.begin(), unpacked.end());
  auto packed = [](const std::string& bytes) {
    std::string block(LZ4_compressBound(bytes.size()), 0);
    block.resize(LZ4_compress_default(bytes.data(), block.data(), bytes.size(), block.size()));
    return std::string{'\xce', 0, char(bytes.size() >> 16), char(bytes.size() >> 8), char(bytes.size())} + block;
  };
  auto play = [&](const std::string& file) {
    std::filesystem::create_directories(std::filesystem::path(path).parent_path());
    Files::Write(path, file);
    OperPlayerEnterVideo::EnterLocal(video);
    Playback().Playback(video, path);
  };

  std::string otherVersion = stream;
  otherVersion[9] ^= 1;
  std::vector<std::string> unplayable{"", whole + "x", whole.substr(0, whole.size() / 2), "\xce\x7f\xff\xff\xff\x10x",
                                      packed(otherVersion)};
  for (size_t length = 0; length < 1200; length += 97) unplayable.push_back(packed(stream.substr(0, length)));
  for (auto& file : unplayable) {
    play(file);
    EXPECT_FALSE(Playback().IsGamePlayback || MeManager::Instance()->IsObserve || MeManager::MainGame());
    EXPECT_FALSE(std::filesystem::exists(path));
    Click("MessageDialog/CloseBtn");
  }

  play(packed(stream.substr(0, stream.size() - 1)));
  Click("MessageDialog/CloseBtn");
  ASSERT_TRUE(IsInLobby());
  EXPECT_FALSE(std::filesystem::exists(path));

  std::mt19937 chance(1);
  for (int round = 0; round < 4; ++round) {
    std::string mutated = stream;
    for (int i = 0; i < 3; ++i) mutated[stream.size() - 1 - chance() % (stream.size() / (1 + round))] = char(chance());
    play(packed(mutated));
    if (!Playback().IsGamePlayback) continue;
    ASSERT_TRUE(Sees("GameObserveUI"));
    Wait(2.5);
    Seen("GameObserveUI/ExitBtn")->Get<Button>()->Click();
    ASSERT_TRUE(IsInLobby());
  }

  ASSERT_TRUE(EntersMatch());
  EXPECT_FALSE(Playback().IsGamePlayback);
  EXPECT_EQ(TheGame().InitTime, OnServer().game->InitTime);
}

TEST_F(Watching, NoFileNameLeadsOutOfTheFolderOfReplays) {
  LVGameInfo video;
  for (auto* name : {"../settings.json", "/etc/passwd", "..", "", "a/b", "replay_1.bin"}) {
    video.FileName = name;
    EXPECT_EQ(std::filesystem::path(GamePlaybackManager::PathOf(video)).lexically_normal().parent_path(),
              data / "Replays")
        << name;
  }
}

}  // namespace
