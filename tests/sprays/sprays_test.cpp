// Sprays: drawing, storing, selling and sharing them. And the QR codes by which players find each other.

#include "account/records.h"
#include "analytics/records.h"
#include "core/language_manager.h"
#include "device/cpu_level_manager.h"
#include "engine/draw/screen.h"
#include "engine/renderer.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/req_type.h"
#include "server/game/fighter.h"
#include "server/images.h"
#include "server/object_store.h"
#include "server/teams.h"
#include "shop/screens/buy_confirm.h"
#include "social/records.h"
#include "sprays/local_image_manager.h"
#include "sprays/oss_manager.h"
#include "sprays/qr_code_utils.h"
#include "sprays/records.h"
#include "sprays/screens/draw_pad.h"
#include "sprays/screens/share_panels.h"
#include "sprays/screens/spray_items.h"
#include "sprays/share_manager.h"
#include "sprays/spray_manager.h"
#include "sprays/spray_requests.h"
#include "startup/my_scene_manager.h"
#include "support/client_match.h"
#include "support/other_match_client.h"
#include "teams/records.h"
#include "teams/team.h"
#include "teams/team_manager.h"
#include "teams/team_requests.h"
#include "ui/windows/window_manager.h"
#include "ui/windows/window_name.h"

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
    image->StartRecord();
    draw();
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

TEST(DrawImage, ColoursThatMeetOnTheWayToAnotherPartAgain) {
  auto image = New<DrawImage>(Bitmap(16, 16));
  image->DoPaint(kRed, {0, 0}, {0, 0});
  image->DoPaint(kBlue, {1, 0}, {1, 0});
  image->StartRecord();
  image->ReplaceColor(kRed, kBlue);
  image->ReplaceColor(kRed, {0, 1, 0, 1});
  EXPECT_EQ(image->Pixels().At(0, 0).g, 255);
  EXPECT_EQ(image->Pixels().At(1, 0).b, 255);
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
  ~Spraying() override { DeviceManager::Replace(nullptr); }
  void ExpectMessage(const Text& text) {
    ASSERT_TRUE(WaitFor("MessageDialog"));
    EXPECT_EQ(TextOf("MessageDialog/Content"), text);
    Click("MessageDialog/CloseBtn");
  }
  Text LastShared() {
    std::set<fs::path> files;
    for (auto& file : fs::directory_iterator(dataFolder))
      if (file.path().filename().string().starts_with("shared_")) files.insert(file);
    return files.empty() ? Text() : Files::Read(*files.rbegin());
  }
  void Draws(Vector2 way, KeyCode tool = KeyCode::Space) {
    Vector2 from = CenterOf(*FindVisible("Board"));
    Input::SetKeyHeld(tool, true);
    Step();
    Input::Press(from);
    for (float part = 0.25f; part <= 1; part += 0.25f) {
      Input::Move(from + way * part);
      Step();
    }
    Input::Release();
    Input::SetKeyHeld(tool, false);
    Step();
  }
  void BeginsADrawing() {
    ASSERT_TRUE(EnterLobby());
    Click("SpraysBtn");
    Click("AddBtn");
    Click("16x16");
    ASSERT_TRUE(WaitFor("DrawPanel"));
    Click("Color4");
    Draws({180, 0});
  }
  void Saves() {
    Click("SaveBtn");
    Click("MessageDialog/CloseBtn");
    Wait(0.6);  // Until then a touch at that place counts as the second of two quick ones.
  }
};

TEST_F(Spraying, ADrawingIsSavedUploadedSprayedAndSeenByASecondClient) {
  ASSERT_NO_FATAL_FAILURE(BeginsADrawing());
  int line = Painted(Drawing());
  EXPECT_EQ(line, 6);
  Draws({0, 150});
  EXPECT_GT(Painted(Drawing()), line);
  Click("OpenSelectorBtn");
  Click("HSlider");
  Click("VSlider");
  EXPECT_LT(Drawing().At(8, 8).r, 100);
  Click("Selector/CancelBtn");
  EXPECT_GT(Drawing().At(8, 8).r, 200);
  Click("UndoBtn");
  EXPECT_EQ(Painted(Drawing()), line);
  Text drawn = Drawing().Png();
  Click("SaveBtn");

  Restart();
  ASSERT_TRUE(EnterLobby());
  Click("SpraysBtn");
  Click("LocalPrefab");
  auto money = Me().Money();
  Click("UploadBtn");
  Click("ConfirmBtn");
  ASSERT_TRUE(WaitFor("ReviewObj"));
  EXPECT_EQ(Me().Money(), money - Const::SPRAY_DEPOSIT);
  ASSERT_TRUE(WaitUntil([&] { return Me().Money() == money; }, 5));
  Click("RemotePrefab/Frame");
  ASSERT_TRUE(WaitUntil([] { return !Const::DEF_SPRAY.contains(Me().SprayFileName); }, 1));

  OtherMatchClient other(*this, "other");
  ASSERT_TRUE(EnterMatchScene({.gameClassId = 1, .seats = {{Me().Id, 0}, {other.id, 0}}, .fillWithRobots = false}));
  ASSERT_TRUE(other.JoinMatch() && WaitUntilPlaying());
  StopRobots();
  Click("SprayBtn");
  auto onGround = [&](int32_t playerId) {
    auto& sprays = *World::FindComponent<SprayManager>();
    WaitUntil([&] { return bool(sprays.SprayOf(playerId)); });
    return sprays.SprayOf(playerId)->GetBelow<MeshRenderer>()->materials[0]->GetTexture("_MainTex")->Width();
  };
  EXPECT_EQ(onGround(Me().Id), 16);

  // He hears of it, and fetches it with credentials of his own.
  ASSERT_TRUE(WaitUntil([&] { return other.CountPushes(MsgType::GAME_SPRAY) == 1; }, 1));
  auto heard = other.LastPush(MsgType::GAME_SPRAY).As<SprayMsg>();
  EXPECT_EQ(heard->CharacterId, HeroOnServer().Id());
  auto token = other.SendRequest(ReqType::PLAYER_GET_OSS_TOKEN).data.As<OSSTokenResponse>();
  MyOSSClient storage(server.Storage().Address(), token->Bucket, token->AccessKeyId, token->AccessSecretKey,
                      token->SecretToken);
  Text fetched;
  storage.GetObjectAsync(heard->SprayName, {},
                         [&](const std::string& error, const std::string& bytes) { fetched = error + bytes; });
  ASSERT_TRUE(WaitUntil([&] {
    storage.Update();
    return !fetched.IsAbsent();
  }));
  EXPECT_EQ(fetched, drawn);

  // He may spray only what is his.
  auto sprays = [&](const Text& name) {
    return other.SendCommand(ReqType::GAME_SPRAY, sim::Filled<SprayRequest>([&](auto& req) { req.SprayName = name; }));
  };
  EXPECT_EQ(sprays(heard->SprayName), ErrCode::PLAYER_SPRAY_NOT_PASS);
  server.GetPlayerToChange(other.id).AddImage("Spray/1300", ImageType::Spray, ImageState::Pass, 0, 0);
  EXPECT_EQ(sprays("Spray/1300"), 0);
  EXPECT_EQ(onGround(other.id), SprayManager::GetTexture(1300)->Width());
  Wait(3);
  SavePicture("sprayed");

  HeroOnServer().Hurt(1'000'000);
  ASSERT_FALSE(HeroOnServer().Alive());
  Click("SprayBtn");
  EXPECT_TRUE(WaitUntil([&] { return other.CountPushes(MsgType::GAME_SPRAY) == 2; }, 1)) << "also of the fallen";
}

TEST_F(Spraying, OneOfTheCollectionIsBoughtChosenAndSprayed) {
  ASSERT_TRUE(EnterLobby());
  BuyConfirmPanel::AskToBuy(1300);
  Click("BuyConfirmPanel/Money");
  Click("CollectionRewardDialog/ConfirmBtn");
  EXPECT_EQ(Me().SprayFileName, "Spray/1300") << "in place of the first one";
  EXPECT_EQ(MeOnServer().SprayFileName, "Spray/1300");
  Me().ChangeSpray("remote_spray_def_1.png");
  ASSERT_TRUE(WaitUntil([] { return Me().SprayFileName == "remote_spray_def_1.png"; }, 1));
  Click("SpraysBtn");
  Wait(0.5);
  SavePicture("own_spray");
  auto items = FindVisible("DrawImageListPanel")->GetAll<RemoteImageItem>();
  auto bought = std::ranges::find(items, "Spray/1300", [](auto* item) { return item->Info()->FileName; });
  ASSERT_NE(bought, items.end());
  EXPECT_FALSE((*bought)->node->Child("DeleteBtn")->IsActive());
  Click(*(*bought)->node->Child("Frame"));
  ASSERT_TRUE(WaitUntil([] { return Me().SprayFileName == "Spray/1300"; }, 1));

  ASSERT_TRUE(EnterMatchScene({.gameClassId = 1, .seats = {{Me().Id, 0}}}) && WaitUntilPlaying());
  Click("SprayBtn");
  auto& sprays = *World::FindComponent<SprayManager>();
  ASSERT_TRUE(WaitUntil([&] { return bool(sprays.SprayOf(Me().Id)); }, 1));
  EXPECT_TRUE(sprays.SprayOf(Me().Id)->GetBelow<MeshRenderer>()->materials[0]->GetTexture("_MainTex"));
}

TEST_F(Spraying, EachToolIsOneStepAndTheDrawingIsEditedWithItsPalette) {
  ASSERT_NO_FATAL_FAILURE(BeginsADrawing());
  auto is = [](int x, int y) { return Drawing().At(x, y).a > 0; };
  Click("MoveBtn");
  Click("MoveArrow/Up");
  Node& window = *FindVisible("DrawPanel");
  for (bool shown : {false, true}) window.SetActive(shown);  // as a page does that covers it
  EXPECT_TRUE(is(8, 9));
  Click("UndoBtn");
  EXPECT_TRUE(is(8, 8));

  Draws({-36, 0}, KeyCode::X);
  EXPECT_EQ(Painted(Drawing()), 4);
  Click("MoveBtn");
  Click("MoveArrow/Up");
  Click("MoveArrow/Up");
  Click("MoveArrow/Left");
  Click("MoveBtn");
  EXPECT_TRUE(is(7, 10) && !is(8, 8));
  Click("UndoBtn");
  EXPECT_TRUE(is(8, 8));
  Click("RedoBtn");
  Click("Color11");
  Click("FillBtn");
  EXPECT_EQ(Painted(Drawing()), 256);
  Click("ClearBtn");
  Click("ConfirmBtn");
  EXPECT_EQ(Painted(Drawing()), 0);
  Click("UndoBtn");
  Click("UndoBtn");
  EXPECT_EQ(Painted(Drawing()), 4);

  Click("ScaleBtn");  // the same way of the mouse now crosses half as many pixels
  Draws({0, -144});
  EXPECT_EQ(Painted(Drawing()), 4 + 3);

  // Another swatch ends the mixing of the first, which is then a step of its own.
  Pixel red = Drawing().At(7, 10);
  Click("Color4");
  Click("OpenSelectorBtn");
  Click("HSlider");
  Click("Color1");
  PressKey(KeyCode::Escape);  // closes the sliders, and not the drawing
  Pixel mixed = Drawing().At(7, 10);
  EXPECT_LT(mixed.r, 100);
  Click("UndoBtn");
  EXPECT_EQ(Drawing().At(7, 10).r, red.r);
  Click("RedoBtn");

  Click("ToolBar/CancelBtn");
  Click("YesBtn");
  Click("MessageDialog/CloseBtn");
  Click("LocalPrefab");
  Click("EditBtn");
  ASSERT_TRUE(WaitFor("DrawPanel"));
  EXPECT_EQ(Painted(Drawing()), 7);
  EXPECT_TRUE(TextureUtils::IsEqual(FindVisible("Color4")->Get<Picture>()->color, mixed));
  Click("ToolBar/CancelBtn");
  Click("LocalPrefab");
  Click("SprayMenuPanel/DeleteBtn");
  Click("ConfirmBtn");
  LocalImageManager::Instance()->Init();
  EXPECT_TRUE(LocalImageManager::Instance()->AllFiles.empty());
}

TEST_F(Spraying, BlankOnesFailTheReviewAndBarTheirPainter) {
  ASSERT_TRUE(EnterLobby());
  auto money = Me().Money();
  Files::Write(dataFolder / "spray_1.spray", Bitmap(16, 16).Png());  // of an older client, without a signature
  Click("SpraysBtn");
  auto uploads = [&] {
    Click("LocalPrefab");
    Click("UploadBtn");
    Click("ConfirmBtn");
  };
  for (int32_t count : {1, 2}) {
    uploads();
    ASSERT_TRUE(WaitUntil([&] { return MeOnServer().SprayBlockTimes == count; }));
    Wait(0.2);
  }
  EXPECT_EQ(TextOf("ReviewText"), LanguageManager::GetText("未通过"));
  Click("RemotePrefab/Frame");
  ExpectMessage(LanguageManager::GetText("未审核成功的不可使用"));
  uploads();
  ASSERT_TRUE(WaitFor("MessageDialog"));
  EXPECT_NE(TextOf("MessageDialog/Content").find("，24小时后"), Text::npos);
  EXPECT_EQ(Me().Money(), money - 2 * Const::SPRAY_DEPOSIT);
}

TEST_F(Spraying, ForeignPicturesAreMeasuredAndStayInTheirFolder) {
  ExpectError("ConvertBytes Failed");
  ImageCache cache;
  cache.Init();
  auto files = [] { return std::distance(fs::directory_iterator(ImageCache::StoragePath()), {}); };
  Bitmap wide(2000, 1, {1, 2, 3});
  for (auto& bytes : {std::string("junk"), wide.Png(), wide.Jpeg(), Bitmap(8, 8).Png().substr(0, 50)}) {
    cache.SetImage("remote_bad", bytes, ImageType::Spray);
    EXPECT_FALSE(cache.GetImage("remote_bad", ImageType::Spray));
  }
  EXPECT_EQ(files(), 0);

  const List<Text> names{"remote_first", "../remote", "/remote", Text(std::string(300, 'r'))};
  for (auto& name : names) cache.SetImage(name, Bitmap(8, 8).Png(), ImageType::Spray);
  EXPECT_EQ(files(), 3);
  ImageCache later;
  later.Init();
  for (auto& name : names) EXPECT_EQ(bool(later.GetImage(name, ImageType::Spray)), name != names[0]) << name;
}

TEST_F(Spraying, TheBackKeyAsksBeforeADrawingIsLost) {
  ASSERT_NO_FATAL_FAILURE(BeginsADrawing());
  Click("MoveBtn");
  PressBack();
  Wait(0.2);
  EXPECT_FALSE(FindVisible("YesBtn"));
  Click("MoveBtn");
  PressBack();
  ASSERT_TRUE(WaitFor("YesBtn"));
  PressBack();
  Wait(0.5);
  EXPECT_EQ(Painted(Drawing()), 6);
  PressBack();
  Click("NoBtn");
  Wait(0.5);
  EXPECT_FALSE(IsOpen("DrawPanel"));
}

TEST_F(Spraying, WhatIsSavedWhileThePictureMovesIsNotAskedForAgain) {
  ASSERT_NO_FATAL_FAILURE(BeginsADrawing());
  Click("MoveBtn");
  Click("MoveArrow/Up");
  Saves();
  Click("MoveBtn");
  PressBack();
  Wait(0.5);
  EXPECT_FALSE(FindVisible("YesBtn") || IsOpen("DrawPanel"));
}

TEST_F(Spraying, AMatchThatBeginsByItselfTakesNoDrawingAway) {
  ASSERT_NO_FATAL_FAILURE(BeginsADrawing());
  Saves();
  auto& drawings = *LocalImageManager::Instance();
  for (int i = 1; i < Const::MAX_LOCAL_SPRAY; ++i)
    drawings.SaveImage(Format("full{0}", i), drawings.GetBytes(drawings.AllFiles[0]), {});
  Draws({0, 150});
  MySceneManager::Instance()->EnterLobbyScene();
  EXPECT_TRUE(WaitUntil([&] { return drawings.AllFiles.Count() == Const::MAX_LOCAL_SPRAY + 1; }, 5));
}

TEST_F(Spraying, ARoomThatOpensByItselfTakesNoDrawingAway) {
  ASSERT_NO_FATAL_FAILURE(BeginsADrawing());
  WindowManager::Instance()->CloseAll();  // as when the player has accepted a challenge for his guild
  Click("SpraysBtn");
  Click("LocalPrefab");
  Click("EditBtn");
  ASSERT_TRUE(WaitFor("DrawPanel"));
  EXPECT_EQ(Painted(Drawing()), 6);
  MySceneManager::Instance()->EnterLobbyScene();
  Wait(5);
  EXPECT_EQ(LocalImageManager::Instance()->AllFiles.Count(), 1) << "it has been saved once";
}

TEST_F(Spraying, AnInvitationIsAcceptedOnlyAfterAWordOnTheDrawing) {
  ASSERT_NO_FATAL_FAILURE(BeginsADrawing());
  OtherClient other(*this, "other");
  auto team = New<PlayerTeamCreateRequest>();
  team->GameClassId = 1;
  other.SendRequest(ReqType::PLAYER_TEAM_CREATE, team);
  auto invitation = New<PlayerTeamInviteRequest>();
  invitation->TargetPlayerId = Me().Id;
  auto accepts = [&](const char* answer) {
    other.SendRequest(ReqType::PLAYER_TEAM_INVITE, invitation);
    Click("InvitePanel/AcceptBtn");
    Click(answer);
    Wait(0.5);
  };
  accepts("Button3Dialog/CancelBtn");
  EXPECT_TRUE(IsOpen("DrawPanel") && !MeManager::MainTeam());
  EXPECT_EQ(Painted(Drawing()), 6);
  accepts("Button3Dialog/NoBtn");  // He doesn't want to save.
  EXPECT_TRUE(IsOpen("TeamPanel") && !IsOpen("DrawPanel"));
}

TEST_F(Spraying, AFailedSaveSaysSoAndLeavesTheOldDrawing) {
  ASSERT_NO_FATAL_FAILURE(BeginsADrawing());
  Saves();
  auto& drawings = *LocalImageManager::Instance();
  Text name = drawings.AllFiles[0], old = drawings.GetBytes(name);
  fs::remove(dataFolder / (name + ".color"));
  fs::create_directories(dataFolder / (name + ".color") / "in_the_way");
  ExpectError(".color");

  Draws({0, 150});
  Click("ToolBar/CancelBtn");
  Click("YesBtn");
  ASSERT_TRUE(WaitFor("MessageDialog"));
  EXPECT_TRUE(FindVisible("DrawPanel"));
  drawings.Init();
  EXPECT_EQ(drawings.GetBytes(name), old);
}

TEST_F(Spraying, OneOfTheWallIsLikedAndBought) {
  ASSERT_TRUE(EnterLobby());
  auto diamonds = Me().Diamond();
  Click("SpraysBtn");
  Click("WallBtn");
  ASSERT_TRUE(WaitFor("UnitPrefab"));
  Click("UnitPrefab");
  Click("SprayInfoPanel/LikeBtn");
  Click("BuyBtn");
  ASSERT_TRUE(WaitFor("HasOwnObj"));
  EXPECT_EQ(TextOf("UnitPrefab/Count"), "71");
  EXPECT_EQ(Me().Diamond(), diamonds - 5);
  EXPECT_EQ(MeOnServer().Diamond(), Me().Diamond());
}

TEST_F(Spraying, OneWhosePriceHasChangedIsBoughtForTheNewOne) {
  ASSERT_TRUE(EnterLobby());
  Click("SpraysBtn");
  Click("WallBtn");
  Click("UnitPrefab");
  ASSERT_TRUE(WaitFor("BuyBtn"));
  auto shown = FindVisible("UnitPrefab")->Get<RemoteImageItem>()->Info();
  server.GetPlayerToChange(shown->PlayerId).GetImageInfo(shown->FileName)->Price = 35;
  auto diamonds = Me().Diamond();
  Click("BuyBtn");
  ExpectMessage(LanguageManager::GetText("PLAYER_SPRAY_PRICE_NEED_UPDATE"));
  ASSERT_TRUE(WaitUntil([] { return TextOf("SprayInfoPanel/PriceText") == "35"; }, 2));
  Click("BuyBtn");
  ASSERT_TRUE(WaitFor("HasOwnObj"));
  EXPECT_EQ(Me().Diamond(), diamonds - 35);
  CloseWindow();
  Wait(0.3);
  EXPECT_EQ(TextOf("UnitPrefab/Price"), "35");
}

TEST_F(Spraying, OneThatWasBoughtIsDeletedFetchedBackAndReported) {
  ASSERT_TRUE(EnterLobby());
  Ref<PlayerAccusationRequest> report;
  server.answers[ReqType::PLAYER_SUBMIT_ACCUSATION] = [&](Call& call) {
    report = call.msg.data.As<PlayerAccusationRequest>();
    return New<ResponseData>();
  };
  Click("SpraysBtn");
  Click("WallBtn");
  Click("UnitPrefab");
  Click("BuyBtn");
  ASSERT_TRUE(WaitFor("HasOwnObj"));
  Text name = Me().BuySprayHistory[0];
  CloseWindow();
  CloseWindow();
  RemoteImageItem* bought = nullptr;  // in the player's own list
  auto findBought = [&] {
    auto* list = FindVisible("DrawImageListPanel");
    if (!list) return false;
    for (auto* item : list->GetAll<RemoteImageItem>())
      if (item->Info() && item->Info()->FileName == name) bought = item;
    return bought != nullptr;
  };
  ASSERT_TRUE(WaitUntil(findBought));
  Click(*bought->node->Find("DeleteBtn"));
  Click("ConfirmBtn");
  ASSERT_TRUE(WaitUntil([&] { return !Me().GetImageInfo(name); }, 1));
  auto diamonds = Me().Diamond();
  Click("WallBtn");
  Wait(1);
  auto units = FindVisible("SprayWallPanel")->GetAll<RemoteImageItem>();
  Click(*(*std::ranges::find(units, name, [](auto* unit) { return unit->Info()->FileName; }))->node);
  Click("GetBtn");
  ASSERT_TRUE(WaitFor("HasOwnObj"));
  EXPECT_EQ(MeOnServer().Diamond(), diamonds);

  Click("AccusationBtn");
  Click("SubmitBtn");
  ExpectMessage(LanguageManager::GetText("select_accusation_type"));
  Click("SprayRude");
  Click("SubmitBtn");
  ExpectMessage(LanguageManager::GetText("accusation_success"));
  EXPECT_EQ(std::pair(report->Reason, report->Content), std::pair(AccusationReason::SprayRude, name));
}

TEST_F(Spraying, WhatBecomesOfASprayHoldsForItsBuyers) {
  ASSERT_TRUE(EnterLobby());
  OtherClient author(*this, "author"), visitor(*this, "visitor");
  auto upload = New<PlayerUploadImageRequest>();
  upload->ImageType = ImageType::Spray;
  for (int32_t count = 1; count <= 9; ++count) {  // the two that everybody has aren't his
    upload->FileName = Format("remote_{0}.png", count);
    server.Storage().TakeUpload(author.id, ObjectStore::PathOf(upload->FileName), Bitmap(16, 16, {255, 0, 0}).Png());
    EXPECT_EQ(author.SendRequest(ReqType::PLAYER_UPLOAD_IMAGE, upload).errCode,
              count <= 8 ? 0 : ErrCode::PLAYER_IMAGE_OUT_OF_RANGE);
  }
  EXPECT_NE(author.SendRequest(ReqType::PLAYER_DELETE_IMAGE, Text("remote_spray_def_1.png")).errCode, 0);
  int32_t money =
      server.GetPlayerToChange(author.id).Money();  // The deposit comes back with a spray that nobody has judged.
  EXPECT_EQ(author.SendRequest(ReqType::PLAYER_DELETE_IMAGE, Text("remote_8.png")).errCode, 0);
  EXPECT_EQ(server.GetPlayerToChange(author.id).Money(), money + Const::SPRAY_DEPOSIT);
  Wait(4);

  auto costs = [&](int32_t price) {
    author.SendRequest(ReqType::PLAYER_MODIFY_SPRAY_PRICE, sim::Filled<PlayerSprayPriceRequest>([&](auto& req) {
                         req.FileName = "remote_1.png";
                         req.Price = price;
                         req.ForSale = price > 0;
                       }));
  };
  costs(10);
  OperPlayerBuySpray::DoOperation("remote_1.png", 10, {});
  ASSERT_TRUE(WaitUntil([] { return bool(Me().GetImageInfo("remote_1.png")); }, 1));
  Me().ChangeSpray("remote_1.png");
  auto seen = [&] {
    auto sprays =
        visitor.SendRequest(ReqType::PLAYER_GET_DETAIL, Me().Id).data.To<PlayerDetailGetResponse>().Info->Sprays;
    return *std::ranges::find(sprays, "remote_1.png", [](auto& spray) { return spray->FileName; });
  };
  costs(25);
  EXPECT_EQ(seen()->Price, 25);
  costs(0);
  EXPECT_FALSE(seen()->ForSale);

  server.Get<SprayService>().Decide(*server.GetPlayerToChange(author.id).GetImageInfo("remote_1.png"),
                                    ImageState::Block);
  EXPECT_TRUE(WaitUntil([] { return Me().GetImageInfo("remote_1.png")->State == ImageState::Block; }, 1));
  EXPECT_TRUE(Const::DEF_SPRAY.contains(Me().SprayFileName)) << Me().SprayFileName;
  EXPECT_EQ(MeOnServer().SprayFileName, Me().SprayFileName);
}

TEST_F(Spraying, TheOwnIsPricedAndSoldAndAPhotoIsDeleted) {
  ASSERT_TRUE(EnterLobby());
  for (auto* player : {&Me(), &MeOnServer()}) {
    for (auto [name, type] : {std::pair("remote_own.png", ImageType::Spray), {"remote_photo.png", ImageType::Photo}}) {
      player->AddImage(name, type, ImageState::Pass, 0, 0)->Time = LocalServer::Now();
      server.Storage().Put(name, Bitmap(16, 16, {255, 0, 0}).Png());
    }
  }
  Click("SpraysBtn");
  Click("ModifyPriceBtn2");
  Click("SaleToggle");
  for (auto* button : {"Panel/MinusBtn", "Panel/AddBtn", "Panel/AddBtn"}) Click(button);
  Click("ConfirmBtn");
  ASSERT_TRUE(WaitUntil([] { return TextOf("RemotePrefab/PriceText") == "15"; }, 1));

  OtherClient buyer(*this, "buyer");
  auto diamonds = Me().Diamond();
  auto buys = [&](int32_t price) {
    auto offer = sim::Filled<IntStringRequest>([&](auto& req) {
      req.Int = price;
      req.Str = "remote_own.png";
    });
    return buyer.SendRequest(ReqType::PLAYER_BUY_SPRAY, offer).errCode;
  };
  EXPECT_EQ(buys(5), ErrCode::PLAYER_SPRAY_PRICE_NEED_UPDATE);
  OperPlayerSprayLike::DoOperation(Me().Id, "remote_own.png");
  ExpectMessage(LanguageManager::GetText("PLAYER_SPRAY_LIKE_TIME_ERROR"));
  EXPECT_EQ(MeOnServer().GetImageInfo("remote_own.png")->Like, 0);
  EXPECT_EQ(buys(15), 0);
  Click("ModifyPriceBtn2");
  Click("SaleToggle");
  Click("ConfirmBtn");
  ASSERT_TRUE(WaitUntil([] { return !FindVisible("RemotePrefab/PriceText"); }, 1));
  EXPECT_EQ(TextOf("SellCountText"), "1");
  EXPECT_EQ(Me().Diamond(), diamonds + 15);

  WindowManager::Instance()->Popup(WindowName::SELECT_ICON_PANEL);
  Click("SelectIconPanel/DeleteBtn");
  Click("ConfirmBtn");
  EXPECT_TRUE(WaitUntil(
      [&] { return !MeOnServer().GetImageInfo("remote_photo.png") && !FindVisible("SelectIconPanel/DeleteBtn"); }, 1));
}

TEST_F(Spraying, CredentialsAreAskedForUntilTheyComeAndAgainWhenTheyEnd) {
  List<int64_t> asked;
  auto& answer = server.answers.at(ReqType::PLAYER_GET_OSS_TOKEN);
  answer = [&, usual = answer](Call& call) {
    asked.push_back(LocalServer::Now());
    Require(asked.size() > 1);
    auto token = usual(call);
    token.To<OSSTokenResponse>().Expiration = DateTime::Now().AddMilliseconds(8000).ToString("yyyy-MM-ddTHH:mm:ssZ");
    return token;
  };
  ASSERT_TRUE(EnterLobby());
  EXPECT_FALSE(OSSManager::Client());
  ASSERT_TRUE(WaitUntil([&] { return asked.size() == 3; }, 20));
  EXPECT_NEAR(asked[1] - asked[0], 5000, 300);
  EXPECT_NEAR(asked[2] - asked[1], 7000, 1300);
}

TEST_F(Spraying, OldAndDamagedFilesDontKeepTheOthersFromLoading) {
  ASSERT_TRUE(EnterLobby());
  ExpectError("CheckSign Failed");
  std::string sound = LocalImageManager::AddSign("picture"), changed = sound;
  changed[0] ^= 1;
  for (auto [name, bytes] : {std::pair<std::string, std::string>("a.spray", changed),
                             {"b.spray", sound},
                             {"a.color", ""},
                             {"c.color", "vx\n1"},
                             {"b.color", "16711680\r\nnone\r"},
                             {"d.color", "v2\n-256\n"}})
    Files::Write(dataFolder / name, bytes);
  auto& drawings = *LocalImageManager::Instance();
  drawings.Init();
  EXPECT_EQ(drawings.AllFiles, List<Text>{"b"});
  EXPECT_EQ(drawings.GetBytes("b"), "picture");
  EXPECT_EQ(drawings.GetColors("b"), List<int32_t>{0x00FF00FF});
  EXPECT_EQ(drawings.GetColors("d"), List<int32_t>{-256});
  EXPECT_TRUE(drawings.GetColors("c").empty());
}

// ---- sharing

TEST_F(Spraying, EachKindOfPictureIsSharedInItsSizeAndRewardedOnce) {
  ASSERT_TRUE(EnterLobby());
  int32_t goldBefore = MeOnServer().Money();
  LocalImageManager::Instance()->SaveImage("spray_1", Bitmap(16, 16, {255, 0, 0}).Png(), {});
  ShareManager::ShareSkins.push_back(101);
  auto hero = [](int32_t id) { WindowManager::Open<ShareHeroPanel>()->InitShareCharacter(id); };
  struct Kind {
    std::function<void()> open;
    std::string preview;
    int width;
  };
  for (auto& [open, preview, width] : std::vector<Kind>{
           {[&] {
              Click("MoreBtn");
              Click("ShareGameBtn");
            },
            "", 480},
           {[&] { hero(100); }, "ShareHeroPanel", 750},
           {[&] { hero(101); }, "ShareHeroPanel", 750},
           {[] { WindowManager::Open<ShareHeroPanel>()->InitSpysies(); }, "ShareHeroPanel", 750},
           {[] { WindowManager::Instance()->Popup(WindowName::SHARE_FOOTBALL_PANEL); }, "ShareFootballPanel", 395},
           {[&] {
              Click("SpraysBtn");
              Click("RemotePrefab/ShareBtn");
            },
            "ShareSprayPanel", 512},
           {[&] {
              Click("SpraysBtn");
              Click("LocalPrefab");
              Click("SprayMenuPanel/ShareBtn");
            },
            "ShareSprayPanel", 512}}) {
    SCOPED_TRACE(preview);
    open();
    Wait(0.5);
    SavePicture(Format("poster_{0}", TimeManager::GetTime()));
    if (!preview.empty()) Click(preview + "/ShareBtn");
    Click("QQFriendBtn");
    EXPECT_EQ(Bitmap::Decode(LastShared()).Width(), width);
    CloseWindowsAbove();
  }
  ShareManager::ShareSkins.pop_back();
  EXPECT_TRUE(Me().HasShareGame && Me().HasShare(Player::GetShareKey(GiftType::ShareHeroGift, "100")));
  constexpr int32_t kForGame = 200;
  constexpr int32_t kForHero = 300;  // in place of Mika's trial card, as he has her
  EXPECT_EQ(MeOnServer().Money() - goldBefore, kForGame + 2 * kForHero);
  auto gold = MeOnServer().Money();
  ShareManager::Instance()->ShareGame(Text(ShareChannel::QQFRIEND));
  Wait(0.2);
  EXPECT_EQ(MeOnServer().Money(), gold);
}

// One with permissions, three cameras and an album, which gives what the test has put there.
struct Phone : DeviceManagerLinux {
  bool allows = true;
  Text opened, album;
  FrameOrientation lies;
  Orientation held = Orientation::LandscapeLeft;
  int32_t shareAnswer = 0, openings = 0;

  static Phone& Take() {
    DeviceManager::Replace(std::make_unique<Phone>());
    return static_cast<Phone&>(DeviceManager::Instance());
  }
  void RequestPermission(std::string_view name, PermissionCallback then) override { then(Text(name), allows, false); }
  List<CameraInfo> Cameras() override { return {{"wide"}, {"main"}, {"front", true}}; }
  FrameSource OpenCamera(const Text& name, int width, int height, int rate) override {
    opened = Format("{0} {1}x{2} {3}", name, width, height, rate);
    ++openings;
    return [this](Bitmap& frame) {
      frame = QRCodeUtils::Encode("https://example.com", 64, 64);
      return lies;
    };
  }
  Orientation GetOrientation() override { return held; }
  void OpenAlbum(PickCallback then) override { then(album); }
  void ShareURL(std::string_view channel, std::string_view, std::string_view, std::string_view, std::string_view echo,
                ResultCallback then) override {
    then(Text(channel), shareAnswer, Text(echo));
  }
};

TEST_F(Spraying, ALinkCountsAsSharingTheGameOnlyWhenTheDeviceSaysSo) {
  ASSERT_TRUE(EnterLobby());
  auto& phone = Phone::Take();
  for (int32_t answer : {DeviceErrorCode::CANCEL, DeviceErrorCode::PERMISSION_SHOW_REASON, DeviceErrorCode::NONE}) {
    phone.shareAnswer = answer;
    ShareManager::Instance()->ShareURL(Text(ShareChannel::QZONE));
    Wait(0.3);
    EXPECT_EQ(Me().HasShareGame, answer == DeviceErrorCode::NONE);
    EXPECT_EQ(bool(FindVisible("ConfirmDialog")), answer == DeviceErrorCode::PERMISSION_SHOW_REASON);
    CloseWindowsAbove();
  }
}

// ---- QR codes

TEST_F(Spraying, TheScannerFollowsTheDeviceAndReadsFromItsAlbum) {
  ASSERT_TRUE(EnterLobby());
  auto& phone = Phone::Take();
  phone.allows = false;
  Click("MoreBtn");
  Click("ScanBtn");
  Wait(0.5);
  EXPECT_EQ(phone.openings, 0);
  CloseWindow();
  phone.allows = true;
  App::OnFocus(false);
  App::OnFocus(true);
  int part = CPULevelManager::GetCPULevel() == CPULevel::High ? 2 : 3;
  EXPECT_EQ(phone.opened, Format("main {0}x{1} 30", Screen::Width() / part, Screen::Height() / part));

  using enum DeviceManager::Orientation;
  for (auto [held, mirrored, upright] : {std::tuple(LandscapeLeft, false, true),
                                         {LandscapeRight, false, false},
                                         {Other, false, false},
                                         {Other, true, true},
                                         {LandscapeLeft, true, false}}) {
    phone.held = held;
    phone.lies.verticallyMirrored = mirrored;
    Wait(0.3);
    EXPECT_EQ((FindVisible("QRCodeScanPanel/Image")->Rotation() * Vector3{0, 1, 0}).y > 0, upright);
  }

  phone.album = QRCodeUtils::Encode("a stranger's", 256, 256).Png();
  Click("AlbumBtn");
  ExpectMessage(LanguageManager::GetText("没有扫描到可识别的二维码"));
  EXPECT_EQ(TextOf("QRCodeScanPanel/Panel/Text"), "a stranger's");
  EXPECT_TRUE(WaitUntil([&] { return phone.openings == 2; }, 1));
  phone.album = QRCodeUtils::Encode(QRCodeUtils::ToPlayerQRCode(LocalServer::kFirstSampleId), 256, 256).Jpeg();
  Click("AlbumBtn");
  EXPECT_TRUE(WaitFor("PlayerInfoPanel"));
  EXPECT_FALSE(FindVisible("QRCodeScanPanel"));
}

TEST_F(Spraying, ATeamsSavedCodeLetsTheNextClientJoin) {
  ASSERT_TRUE(EnterLobby());
  int32_t first = Me().Id;
  OtherClient leader(*this, "leader");
  auto& teams = server.Get<TeamService>();
  auto team = teams.Make(1, GameListType::Private);
  teams.AddLeader(team, server.GetPlayerToChange(leader.id));
  OperPlayerTeamJoin::DoOperation(team->Id, -1, nullptr, [] { TeamManager::Instance()->PopupTeamPanel(); });
  Click("TeamPanel/QRCodeBtn");
  Click("TeamQRCodePanel/SaveBtn");
  Click("QQFriendBtn");
  Text picture = LastShared();

  struct OtherComputer : DeviceManagerLinux {
    Text GetDeviceId() override { return "2other"; }
  };
  App::Close();
  KeyValueStore::Open({});
  DeviceManager::Replace(std::make_unique<OtherComputer>());
  Start();
  ASSERT_TRUE(EnterLobby());
  ASSERT_NE(Me().Id, first);
  Click("MoreBtn");
  Click("ScanBtn");
  Files::Write(DeviceManager::Instance().AlbumFile(), picture);
  ASSERT_TRUE(WaitFor("TeamPanel"));
  EXPECT_EQ(teams.TeamOf(Me().Id), team);
}

}  // namespace
