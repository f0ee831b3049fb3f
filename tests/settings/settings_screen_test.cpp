#include "settings/screens/setting_panels.h"
#include "settings/setting_manager.h"
#include "support/client.h"

namespace {

struct SettingsScreen : ClientTest {
  void Opens(std::string_view tab) {
    ASSERT_TRUE(EntersLobby());
    Click("SettingsBtn");
    Click(tab);
  }
  void Redeems(std::string_view code) {
    Seen("EnterGiftCodePanel/InputField")->Get<InputField>()->SetText(code);
    Click("EnterGiftCodePanel/ConfirmBtn");
    ASSERT_TRUE(Sees("MessageDialog"));
  }
};

TEST_F(SettingsScreen, OpeningWritesNothingAndChoicesOutlastARestart) {
  Opens("GeneralTab");
  for (auto key : {"sound", "quality_level", "shadow_level"}) EXPECT_FALSE(KeyValueStore::Has(key));
  Click("QualityRow/Highest");
  Click("MusicSlider");
  Snap("settings_general");
  Click("ControlsTab");
  Click("JoystickRow/Locked");
  Click("AutoAimToggle");
  EXPECT_TRUE(Until([&] { return !MeOnServer().AutoAim && !Me().AutoAim; }, 2));
  Snap("settings_controls");

  Restart();
  Opens("GeneralTab");
  EXPECT_TRUE(Seen("QualityRow/Highest")->Get<Toggle>()->IsOn());
  EXPECT_NEAR(Seen("MusicSlider")->Get<Slider>()->Value(), 0.5, 0.02);
  EXPECT_EQ(SettingManager::Joystick(), JoystickType::LOCKED);
}

TEST_F(SettingsScreen, TheEditorStartsFromTheDefaultForAnUnreadableLayoutAndScalesFromItsCorner) {
  Opens("ControlsTab");
  ExpectError("json");
  KeyValueStore::SetText(SettingManager::SKILLCONTROLCUSTOM, "{broken");
  Click("EditBtn");
  ASSERT_TRUE(Sees("BattleSkillUI"));
  auto& group = *Seen("BattleSkillUI")->Get<BattleCustomUI>();
  EXPECT_EQ(group.myScale(), 1);
  group.DragMove({}, {-1000, 50, 0});
  group.DragScale({-360 - 400 * 0.8f, 50 + 380 * 0.8f, 0}, {});
  Snap("settings_layout");
  Click("BattleCustomPanel/ConfirmBtn");
  EXPECT_EQ(SettingManager::SkillControlCustom().Position, (Vector3{-360, 50, 0}));
  EXPECT_NEAR(SettingManager::SkillControlCustom().Scale, 0.8, 1e-4);
  ASSERT_TRUE(Sees("ButtonsRow/Custom"));
  EXPECT_TRUE(Seen("ButtonsRow/Custom")->Get<Toggle>()->IsOn());
}

TEST_F(SettingsScreen, APrivacyToggleMovesOnlyWhenTheServerHasAgreed) {
  Opens("PrivacyTab");
  auto isOn = [] { return Seen("ChallengeRow/Switch")->Get<Toggle>()->IsOn(); };
  server.Misbehave(ReqType::PLAYER_REFUSE_CHALLENGE, ServerFront::Late);
  Click("ChallengeRow/Mask");
  Wait(0.2);
  EXPECT_TRUE(isOn());
  server.SendLate();
  EXPECT_TRUE(Until([&] { return !isOn() && Me().RefuseChallenge; }, 2));
  Snap("settings_privacy");
}

TEST_F(SettingsScreen, TheDiagnosisShowsItsResult) {
  Opens("NetworkTab");
  Click("Network/StartBtn");
  EXPECT_TRUE(Until([&] { return TextOf("JumpNetworkText") == "wifi"; }, 2));
  Snap("settings_network");
}

TEST_F(SettingsScreen, FeedbackIsKeptUntilTheServerHasIt) {
  ASSERT_TRUE(EntersLobby());
  std::vector<Json> sent;
  server.answers[ReqType::PLAYER_FEEDBACK] = [&](auto& call) {
    sent.push_back(call.Get("Option"));
    return call.Fail(sent.size() == 1 ? ErrCode::REQUEST_ERROR : 0);
  };
  Click("MoreBtn"), Click("FeedbackBtn");
  Click("OperationHard"), Click("HotPhone");
  Snap("feedback");
  for (int tries = 0; tries < 2; ++tries) {
    Click("Submit");
    ASSERT_TRUE(Sees("MessageDialog"));
    WindowManager::Instance()->CloseAll();
    WindowManager::Open<FeedbackPanel>();
  }
  EXPECT_EQ(sent, (std::vector<Json>{10, 10}));
  EXPECT_FALSE(Seen("HotPhone")->Get<Toggle>()->IsOn());
}

TEST_F(SettingsScreen, AGiftCodeGivesItsGiftOnce) {
  ASSERT_TRUE(EntersLobby());
  auto before = Me().ItemDict;
  Click("MoreBtn"), Click("GiftCodeBtn");
  Wait(0.3), Snap("gift_code");
  Redeems("TUMBLE");
  Wait(0.3);
  EXPECT_NE(Me().ItemDict, before);
  EXPECT_EQ(Me().ItemDict, MeOnServer().ItemDict);
  WindowManager::Instance()->CloseAll();
  WindowManager::Open<EnterGiftCodePanel>();
  Redeems("GARDEN");
  EXPECT_EQ(TextOf("MessageDialog/Content"),
            LanguageManager::GetText("GIFT_CODE_MUTEX", LanguageManager::GetText("gift_code")));
  EXPECT_EQ(EnterGiftCodePanel::Refusal(1808, 0), LanguageManager::GetText("GIFT_CODE_INVALID_ZONE"));
}

}  // namespace
