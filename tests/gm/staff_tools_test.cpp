#include "gm/gm_link.h"
#include "gm/player_actions.h"
#include "social/screens/player_card.h"
#include "sprays/records.h"
#include "support/client.h"

namespace {

struct StaffTools : ClientTest {
  void EntersAsStaff() {
    ASSERT_TRUE(EntersLobby());
    MeOnServer().IsGM = true;
    Restart();
    ASSERT_TRUE(EntersLobby());
  }
  void Types(std::string_view field, std::string_view text) {
    ASSERT_TRUE(Sees(field));
    Seen(field)->Get<InputField>()->SetText(text);
  }
  void LogsIn(std::string_view account) {
    Types("AccountText", account);
    Types("PwdText", "secret");
    Click("LoginBtn");
  }
};

TEST_F(StaffTools, OnlyTheStaffsAccountGetsToTheImagesAndTheLinkEndsWithTheMenu) {
  EntersAsStaff();
  Click("GM"), Click("ToolsBtn");
  LogsIn("somebody");
  ASSERT_TRUE(Sees("MessageDialog"));
  EXPECT_EQ(TextOf("MessageDialog/Content"), "密码错误");
  CloseWindow();
  LogsIn(ServerFront::kStaffPhone);
  Click("SprayWallBtn");
  ASSERT_TRUE(Sees("TopSprayPanel/SettingBtn"));
  EXPECT_FALSE(KeyValueStore::Has("lastGMPwd"));
  Wait(1), Snap("staff_wall");
  CloseWindow();
  Click("ReviewBtn");
  Types("PlayerIdText", "101");
  Click("SprayQueryBtn"), Click("ImageReviewPanel/BlockBtn");
  Wait(1), Snap("staff_review");
  Click(*World::Find("GM/ReviewConfirmPanel")->Find("ConfirmBtn"));
  auto isBlocked = [](auto& entry) { return entry.second->State == ImageState::Block; };
  Wait(0.3);
  int blocked = 0;
  for (auto& entry : server.GetPlayer(101).ImageURLDict) blocked += isBlocked(entry);
  EXPECT_EQ(blocked, 1);
  WindowManager::Instance()->CloseAll();
  Step();
  EXPECT_FALSE(MyGMTavNetwork::Instance());
}

TEST_F(StaffTools, ABanHitsWhomTheQuestionNamed) {
  EntersAsStaff();
  PlayerInfoPanel::Open(101);
  Types("BanDay", "1.5");
  Wait(0.5), Snap("staff_card");
  Click("BanBtn");
  World::FindComponent<GMUIRoot>()->SetPlayerId(102);
  Click("ConfirmDialog/ConfirmBtn");
  EXPECT_TRUE(Until([&] { return server.GetPlayer(101).IsBan; }, 2));
  EXPECT_FALSE(server.GetPlayer(102).IsBan);
}

TEST_F(StaffTools, ThePanelOpensItsLists) {
  EntersAsStaff();
  Click("GM");
  for (auto [button, window] : {std::pair{"GameListBtn", "GMGameListPanel"},
                                {"GaMaInfoListBtn", "GMGaMaInfoListPanel/IpText"},
                                {"RecordsBtn", "TimeSearchBtn"}}) {
    Click(button);
    ASSERT_TRUE(Sees(window));
    CloseWindow();
  }
}

TEST_F(StaffTools, TheServerRefusesOtherAccountsAndWrongSignatures) {
  ASSERT_TRUE(EntersLobby());
  Visitor other(*this, "other");
  auto ban = New<StringArrayRequest>();
  ban->List = {"101", "1", ""};
  EXPECT_NE(other.Ask(ReqType::PLAYER_GM_BAN, ban).errCode, 0);

  for (bool right : {false, true}) {
    auto req = New<GMRequestData>();
    req->GmName = Text(ServerFront::kStaffPhone), req->Password = "", req->Version = GMNetUtils::kVersion;
    req->Sign =
        AuthenticateUtils::CalcRequestSign(req->GmName, "", ReqType::GM_SPRAY_WALL_RESORT + !right, req->Version);
    std::optional<int32_t> outcome;
    other.link.RPC(GMNetUtils::kHandle, ReqType::GM_SPRAY_WALL_RESORT, req, [&](auto&, int code) { outcome = code; });
    ASSERT_TRUE(Until([&] { return other.link.Update(), outcome.has_value(); }, 2));
    EXPECT_EQ(*outcome == 0, right);
  }
}

}  // namespace
