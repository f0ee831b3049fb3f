#include "engine/renderer.h"
#include "model/team.h"
#include "server/game/match.h"
#include "server/teams.h"
#include "sprays/local_image_manager.h"
#include "sprays/qr_code_utils.h"
#include "sprays/records.h"
#include "sprays/screens/draw_pad.h"
#include "sprays/screens/share_panels.h"
#include "sprays/spray_manager.h"
#include "support/client_match.h"
#include "ui/windows/window_manager.h"

namespace {

namespace fs = std::filesystem;
constexpr Color kRed{1, 0, 0, 1}, kBlue{0, 0, 1, 1};

int Painted(const Bitmap& picture) {
  return std::count_if(picture.Data(), picture.Data() + picture.Width() * picture.Height(),
                       [](Pixel p) { return p.a > 0; });
}

TEST(DrawImage, AFillStopsAtADiagonalLineAndIsOneStep) {
  auto image = New<DrawImage>(Bitmap(16, 16));
  DrawHistroy history(10);
  auto step = [&](auto draw) {
    image->StartRecord(), draw();
    if (auto before = image->EndRecord()) history.PushUndo({image, *before});
  };
  step([&] { image->DoPaint(kRed, {15, 15}, {0, 0}); });
  step([&] { image->Fill(kBlue, {15, 0}); });
  step([&] { image->Fill(kBlue, {15, 0}); });  // changes nothing
  EXPECT_EQ(Painted(image->Pixels()), 16 * 17 / 2);
  history.Save();
  history.Undo();
  EXPECT_EQ(Painted(image->Pixels()), 16);
  EXPECT_FALSE(history.DirtySinceLastSave());

  for (int i = 0; i < 11; ++i) step([&] { image->Move({1, 1}); });
  EXPECT_FALSE(image->IsEmpty({10, 15}));
  for (int i = 0; i < 20; ++i) history.Undo();
  EXPECT_FALSE(image->IsEmpty({1, 0})) << "the first move is no longer known";
}

TEST(DrawImage, APaletteSurvivesBeingPacked) {
  for (uint32_t k = 0; k < 256; ++k) {
    auto packed = static_cast<int32_t>(k * 0x01010101);
    EXPECT_EQ(TextureUtils::Color2Int(TextureUtils::Int2Color(packed)), packed);
  }
  EXPECT_EQ(TextureUtils::Convert2HSV({1, 0, 0.5f, 1}).h, 330);
  EXPECT_TRUE(TextureUtils::IsEqual(TextureUtils::Convert2RGB(240, 1, 1), kBlue));
}

TEST(QRCode, OnlyTheGamesOwnAreTaken) {
  for (auto* text : {"", "tfy:", "tfy:Team:0", "tfy:Player:", "tfy::5", "tfy:team:5", "Team:5", "tfy:Team:99999999999"})
    EXPECT_FALSE(QRCodeUtils::TryGetQRCodeContent(text)) << text;
  EXPECT_EQ(QRCodeUtils::TryGetQRCodeContent("tfy:2:5"), (QRCodeUtils::Code{QRCodeType::Team, 5}));
}

struct Spraying : ClientMatchTest {
  static const Bitmap& Drawing() { return World::FindComponent<DrawPad>()->Image().Pixels(); }
  void Draws(Vector2 way) {
    Vector2 from = PlaceOf(*Seen("Board"));
    Input::Key(KeyCode::Space, true);
    Step();
    Input::Press(from);
    for (float part = 0.25f; part <= 1; part += 0.25f) Input::Move(from + way * part), Step();
    Input::Release();
    Input::Key(KeyCode::Space, false);
    Step();
  }
  void BeginsADrawing() {
    ASSERT_TRUE(EntersLobby());
    Click("SpraysBtn");
    Click("AddBtn");
    Click("16x16");
    ASSERT_TRUE(Sees("DrawPanel"));
    Click("Color4");
    Draws({180, 0});
  }
};

TEST_F(Spraying, ADrawingIsSavedUploadedAndSprayed) {
  ASSERT_NO_FATAL_FAILURE(BeginsADrawing());
  int line = Painted(Drawing());
  EXPECT_EQ(line, 6);
  Draws({0, 150});
  EXPECT_GT(Painted(Drawing()), line);
  Click("OpenSelectorBtn");
  Click("HSlider");
  Snap("draw");
  EXPECT_LT(Drawing().At(8, 8).r, 100);
  Click("Selector/CancelBtn");
  EXPECT_GT(Drawing().At(8, 8).r, 200);
  Click("UndoBtn");
  EXPECT_EQ(Painted(Drawing()), line);
  Click("SaveBtn");

  Restart();
  ASSERT_TRUE(EntersLobby());
  Click("SpraysBtn");
  Click("LocalPrefab");
  Snap("menu");
  auto money = Me().Money();
  Click("UploadBtn");
  Snap("upload");
  Click("ConfirmBtn");
  ASSERT_TRUE(Sees("ReviewObj"));
  EXPECT_EQ(Me().Money(), money - Const::SPRAY_DEPOSIT);
  Snap("sprays");
  ASSERT_TRUE(Until([&] { return Me().Money() == money; }, 5));
  Click("RemotePrefab/Frame");
  ASSERT_TRUE(Until([] { return !Const::DEF_SPRAY.contains(Me().SprayFileName); }, 1));

  ASSERT_TRUE(EntersMatch());
  Click("SprayBtn");
  auto& sprays = *World::FindComponent<SprayManager>();
  ASSERT_TRUE(Until([&] { return bool(sprays.SprayOf(Me().Id)); }, 5));
  EXPECT_EQ(sprays.SprayOf(Me().Id)->GetBelow<MeshRenderer>()->materials[0]->GetTexture("_MainTex")->Width(), 16);

  // What another player sprays comes by the server alone.
  auto& other = *OnServer().seats[1].player;
  OnServer().Tell<SprayMsg>(MsgType::GAME_SPRAY, [&](auto& msg) {
    msg.CharacterId = other.CharacterId, msg.SprayName = Const::DEF_SPRAY[0];
  });
  EXPECT_TRUE(Until([&] { return bool(sprays.SprayOf(other.PlayerId)); }, 5));
  Wait(1);
  Snap("sprayed");
}

TEST_F(Spraying, AFailedSaveSaysSoAndLeavesTheOldDrawing) {
  ASSERT_NO_FATAL_FAILURE(BeginsADrawing());
  Click("SaveBtn");
  Click("MessageDialog/CloseBtn");
  auto& drawings = *LocalImageManager::Instance();
  Text name = drawings.AllFiles[0], old = drawings.GetBytes(name);
  fs::remove(data / (name + ".color"));
  fs::create_directories(data / (name + ".color") / "in_the_way");
  Files::Write(data / "empty.color", "");
  ExpectError(".color");

  Draws({0, 150});
  Click("ToolBar/CancelBtn");
  Click("YesBtn");
  ASSERT_TRUE(Sees("MessageDialog"));
  EXPECT_TRUE(Seen("DrawPanel"));
  drawings.Init();
  EXPECT_EQ(drawings.GetBytes(name), old);
}

TEST_F(Spraying, OneOfTheWallIsLikedAndBought) {
  ASSERT_TRUE(EntersLobby());
  auto diamonds = Me().Diamond();
  Click("SpraysBtn");
  Click("WallBtn");
  ASSERT_TRUE(Sees("UnitPrefab"));
  Wait(1);
  Snap("wall");
  Click("UnitPrefab");
  Click("SprayInfoPanel/LikeBtn");
  Snap("spray_info");
  Click("BuyBtn");
  ASSERT_TRUE(Sees("HasOwnObj"));
  EXPECT_EQ(TextOf("UnitPrefab/Count"), "71");
  EXPECT_EQ(Me().Diamond(), diamonds - 5);
  EXPECT_EQ(MeOnServer().Diamond(), Me().Diamond());
}

TEST_F(Spraying, WhatIsSharedIsSavedAndRewardedOnce) {
  ASSERT_TRUE(EntersLobby());
  Click("MoreBtn");
  Click("ShareGameBtn");
  Snap("share");
  Click("QZoneBtn");
  ASSERT_TRUE(Until([] { return Me().HasShareGame; }, 1));
  fs::directory_iterator files(data);
  auto shared =
      std::ranges::find_if(files, [](auto& file) { return file.path().filename().string().starts_with("shared_"); });
  ASSERT_NE(shared, fs::directory_iterator());
  EXPECT_EQ(Bitmap::Decode(Files::Read(shared->path())).Width(), 480);
}

TEST_F(Spraying, ASprayAndAHeroAreSharedFromTheirPreviews) {
  ASSERT_TRUE(EntersLobby());
  Click("SpraysBtn");
  Wait(1);
  Click("RemotePrefab/ShareBtn");
  Wait(0.5);
  Snap("spray_poster");
  Click("ShareSprayPanel/ShareBtn");
  ASSERT_TRUE(Sees("SharePanel"));
  Click("SharePanel/CloseButton");

  WindowManager::Open<ShareHeroPanel>()->InitShareCharacter(100);
  Wait(0.5);
  Snap("hero_poster");
  Click("ShareHeroPanel/ShareBtn");
  Click("QQFriendBtn");
  EXPECT_TRUE(Until([] { return Me().HasShare(Player::GetShareKey(GiftType::ShareHeroGift, "100")); }, 1));
}

TEST_F(Spraying, WhoScansATeamsCodeJoinsIt) {
  ASSERT_TRUE(EntersLobby());
  Visitor leader(*this, "leader");
  auto& teams = server.Get<TeamService>();
  auto team = teams.Make(1, GameListType::Private);
  teams.Open(team, server.GetPlayer(leader.id));
  Click("MoreBtn");
  Click("ScanBtn");
  Wait(0.5);
  Snap("scan");
  QRCodeUtils::Encode(QRCodeUtils::ToTeamQRCode(team->Id), 256, 256).SavePng(data / "photo.png");
  ASSERT_TRUE(Sees("TeamPanel"));
  EXPECT_EQ(teams.TeamOf(Me().Id), team);
  Click("TeamPanel/QRCodeBtn");
  Snap("team_code");
  EXPECT_EQ(TextOf("TeamQRCodePanel/IdText"), std::to_string(team->Id));
}

}  // namespace
