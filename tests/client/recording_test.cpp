// What the player hears, from the title to the lobby after a match, recorded and measured.

#include "engine/audio.h"
#include "engine/register_component.h"
#include "game_server/fixture.h"

namespace {

std::vector<int16_t> sTape;

// Hears each frame; it stays when scenes change.
struct Recorder : Component {
  void LateFrame() override {
    auto heard = Audio::Mix(FrameTime::realDelta);
    sTape.insert(sTape.end(), heard.begin(), heard.end());
  }
  COMPONENT(Recorder, Component)
};
REGISTER_COMPONENT(Recorder)

struct Recording : GameServerTest {
  // What has been recorded since the last call is nowhere silent, deafening or cut.
  static void ExpectGoodSound(const char* where) {
    constexpr size_t kSecond = size_t{Audio::kMixRate} * 2;
    EXPECT_GT(sTape.size(), 2 * kSecond) << where;
    for (size_t from = 0; from + kSecond <= sTape.size(); from += kSecond) {
      double power = 0;
      int cut = 0;
      for (size_t i = from; i < from + kSecond; ++i) {
        power += std::pow(sTape[i] / 32768.0, 2);
        cut += std::abs(sTape[i]) > 32700;
      }
      double decibels = 10 * std::log10(power / kSecond + 1e-9);
      EXPECT_TRUE(decibels > -42 && decibels < -11 && cut < 20)
          << where << ", second " << from / kSecond << ": " << decibels << " dB, " << cut << " samples cut";
    }
    sTape.clear();
  }
};

TEST_F(Recording, MusicAndSoundsGoOnFromTheTitleToTheResult) {
  ASSERT_TRUE(Audio::OpenInMemory());
  ASSERT_TRUE(WaitForScene("Login"));
  Wait(1);
  auto* recorder = new Node("Recorder");
  recorder->SurviveSceneLoads();
  recorder->Add<Recorder>();
  Wait(4);
  ExpectGoodSound("title");
  ASSERT_TRUE(EnterLobby());
  Wait(4);
  ExpectGoodSound("lobby");
  ASSERT_TRUE(EnterMatchScene(OrderOf(1)) && WaitUntil([] { return MainGame().Started; }));
  ExpectGoodSound("choice of heroes");
  Mine().EndIn(25);
  while (!MainGame().End) {
    if (auto* fighter = Mine().SeatOf(Me().Id)->fighter) fighter->SetRobotControl(true);
    Wait(1);
  }
  ExpectGoodSound("match");
  Click("CloseMvpBtn");
  Wait(4);
  Click("CloseBtn");
  Wait(3);
  ExpectGoodSound("result");
}

}  // namespace
