/*
 * Works the settings pages as a player would, in the lobby and in a running match, and checks what
 * each choice changes: the stored settings, the player's data on client and server, or the sound,
 * picture and buttons it governs. Controls are clicked by their names, and waits give the screen
 * and the server time to follow. Where a page depends on a reply, the test makes the server hold
 * it back or refuse, to see what is shown and kept meanwhile.
 */
#include "battle/match/follow_camera.h"
#include "battle_ui/hud/cancel_skill_region.h"
#include "battle_ui/hud/game_ui_root.h"
#include "battle_ui/hud/skill_panel.h"
#include "device/setting_manager.h"
#include "engine/audio.h"
#include "engine/camera.h"
#include "engine/draw/quality.h"
#include "net/network_acc.h"
#include "presentation/effect_budget.h"
#include "presentation/quality_adjust.h"
#include "protocol/err_code.h"
#include "protocol/req_type.h"
#include "server/game/weapon_body.h"
#include "settings/match_control_settings.h"
#include "settings/screens/network_diagnosis_page.h"
#include "settings/screens/setting_panels.h"
#include "support/client_match.h"

namespace {

struct SettingsScreen : ClientMatchTest {
  // The finger moves in three parts with a step after each, so the screen sees a drag under way
  // and not a jump. For {-800, 300} it passes {-200, 75} and {-400, 150} before it reaches the
  // end.
  void Drags(std::string_view handle, Vector2 by) {
    Vector2 from = CenterOf(*FindVisible(handle));
    Input::Press(from);
    Step();
    for (float part : {0.25f, 0.5f, 1.f}) {
      Input::Move(from + by * part);
      Step();
    }
    Input::Release();
    Step();
  }
  // A failed ASSERT ends only this helper, not the test that called it.
  void Opens(std::string_view tab) {
    ASSERT_TRUE(EnterLobby());
    Click("SettingsBtn");
    Click(tab);
  }
  // The dialog comes for a code that is accepted as well as for one that is refused, so the caller
  // has to check which it was.
  void Redeems(std::string_view code) {
    FindVisible("EnterGiftCodePanel/InputField")->Get<InputField>()->SetText(code);
    Click("EnterGiftCodePanel/ConfirmBtn");
    ASSERT_TRUE(WaitFor("MessageDialog"));
  }
};

TEST_F(SettingsScreen, OpeningWritesNothingAndChoicesOutlastARestart) {
  Opens("GeneralTab");
  // Looking at the page must not store the defaults as if the player had chosen them.
  for (auto key : {"sound", "quality_level", "shadow_level"}) EXPECT_FALSE(KeyValueStore::Has(key));
  Click("QualityRow/Highest");
  // A click lands on the middle of the slider, hence the 0.5 expected after the restart.
  Click("MusicSlider");
  SavePicture("settings_general");
  Click("ControlsTab");
  Click("JoystickRow/Locked");
  Click("AutoAimToggle");
  // This choice has to reach the server and come back into the client's own player data.
  EXPECT_TRUE(WaitUntil([&] { return !MeOnServer().AutoAim && !Me().AutoAim; }, 2));
  SavePicture("settings_controls");

  Restart();
  Opens("GeneralTab");
  EXPECT_TRUE(FindVisible("QualityRow/Highest")->Get<Toggle>()->IsOn());
  EXPECT_NEAR(FindVisible("MusicSlider")->Get<Slider>()->Value(), 0.5, 0.02);
  EXPECT_EQ(SettingManager::Joystick(), JoystickType::LOCKED);
}

TEST_F(SettingsScreen, ACrashLosesNothingOfAPageThatIsClosed) {
  auto file = dataFolder / "settings.json";
  // The store gets a real file, so that opening it again below shows what has been written by
  // then.
  KeyValueStore::Open(file);
  Opens("GeneralTab");
  Click("MusicSlider");
  // Closing the page is what has to write the file; nothing else here asks for it.
  CloseWindow();
  KeyValueStore::Open(file);  // drops what isn't written yet
  EXPECT_NEAR(SettingManager::Music(), 0.5, 0.02);
}

TEST_F(SettingsScreen, TheEditorStartsFromTheDefaultForAnUnreadableLayoutAndScalesFromItsCorner) {
  Opens("ControlsTab");
  // Announced beforehand, as the broken layout is to be reported in the log.
  ExpectError("json");
  KeyValueStore::SetText(SettingManager::SKILLCONTROLCUSTOM, "{broken");
  Click("EditBtn");
  ASSERT_TRUE(WaitFor("BattleSkillUI"));
  auto& group = *FindVisible("BattleSkillUI")->Get<BattleCustomUI>();
  // The unreadable text gives way to the default layout, whose scale is 1.
  EXPECT_EQ(group.myScale(), 1);
  Wait(0.5);
  Drags("DragMove", {-800, 300});
  // A fifth of the way towards the anchor leaves 80% of the distance between them, so the scale
  // falls from 1 to the 0.8 expected below.
  Drags("DragScale", (CenterOf(*FindVisible("AnchorPoint")) - CenterOf(*FindVisible("DragScale"))) * 0.2f);
  SavePicture("settings_layout");
  Click("BattleCustomPanel/ConfirmBtn");
  EXPECT_EQ(SettingManager::SkillControlCustom().Position, (Vector3{-360, 60, 0}));
  EXPECT_NEAR(SettingManager::SkillControlCustom().Scale, 0.8, 0.01);
  // Nobody has clicked this option: confirming the editor selects the custom layout by itself.
  ASSERT_TRUE(WaitFor("ButtonsRow/Custom"));
  EXPECT_TRUE(FindVisible("ButtonsRow/Custom")->Get<Toggle>()->IsOn());
}

TEST_F(SettingsScreen, APrivacyToggleMovesOnlyWhenTheServerHasAgreed) {
  Opens("PrivacyTab");
  // The switch shows what is allowed, the opposite of the RefuseChallenge flag in the player's
  // data.
  auto isOn = [] { return FindVisible("ChallengeRow/Switch")->Get<Toggle>()->IsOn(); };
  // Held back until SendHeldBack, so there is time to see that the click alone moves nothing.
  server.MisbehaveOnce(ReqType::PLAYER_REFUSE_CHALLENGE, ServerFront::Late);
  Click("ChallengeRow/Mask");
  Wait(0.2);
  EXPECT_TRUE(isOn());
  server.SendHeldBack();
  EXPECT_TRUE(WaitUntil([&] { return !isOn() && Me().RefuseChallenge; }, 2));
  SavePicture("settings_privacy");
  SavePicture("settings_privacy");
  // The first two take effect without a question; only the third opens a dialog, and its flag must
  // stay unset until that is confirmed.
  Click("FansRow/Mask");
  Click("ObserveAwardRow/Mask");
  Click("ObserveRow/Mask");
  Wait(0.2);
  EXPECT_FALSE(Me().RefuseObserve) << "he is asked first";
  Click("ConfirmDialog/ConfirmBtn");
  EXPECT_TRUE(WaitUntil([&] { return Me().RefuseObserve && Me().BlockFansInvite && Me().ObserveAwardQuiet; }, 2));
}

TEST_F(SettingsScreen, InAMatchEachControlHasItsEffectAtOnce) {
  ASSERT_TRUE(EnterMatch(11));
  StopRobots();
  // A source with a volume of its own, 0.5, to see further down that the player's slider is
  // multiplied with it and doesn't replace it.
  auto* music = ReadTemplate(Json::Parse(R"({"AudioSource": {}, "MusicControl": {"myVolume": 0.5}})"), "music")->Copy();
  auto camera = [] { return FollowCameraController::Instance()->CurrentSetting(); };
  // The finger lands 30 pixels beside the resting stick: one that follows moves there, a locked
  // one stays. The settings window is closed for the touch and opened again at the same tab, where
  // the next rows need it.
  auto stickMoves = [&] {  // to where a finger comes down
    CloseWindow();
    Wait(0.3);
    Vector2 rest = CenterOf(*FindVisible("Pad/Background"));
    Input::Press(rest + Vector2{30, 30});
    Step();
    float moved = (CenterOf(*FindVisible("Pad/Background")) - rest).x;
    Input::Release();
    Click("SettingBtn");
    Click("ControlsTab");
    return moved;
  };
  // Stored before the custom layout is chosen, so that choosing it visibly moves BtnB.
  SettingManager::SetSkillControlCustom({{-100, 0, 0}, 1});
  // Each control comes with a value that its click must change. Rows without one only switch to
  // the tab on which the controls below them lie, so the order of the rows matters.
  const std::pair<const char*, std::function<float()>> cases[] = {
      {"SoundSlider", [] { return AudioMixerGroup::Find("Sound")->decibels; }},
      {"MusicSlider", [] { return AudioMixerGroup::Find("Music")->decibels; }},
      {"QualityRow/Low", [] { return ERenderLimiter::Instance().Level; }},
      {"ColorRow/Vivid", [] { return DrawQuality::saturation; }},
      {"ShadowRow/Low", [] { return Light::Main()->shadows; }},
      {"FramerateRow/Low", [] { return App::targetFrameRate; }},
      {"ControlsTab", nullptr},
      {"JoystickRow/Locked", stickMoves},
      {"ButtonsRow/Custom", [] { return CenterOf(*World::Find("BtnB")).x; }},
      {"AutoAimToggle", [&] { return MatchOnServer().SeatOf(Me().Id)->player->AutoAim; }},
      {"DelayToggle", [] { return FindVisible("MatchOptions/Delay") != nullptr; }},
      {"CameraRow/Vertical", [&] { return camera().yaw; }},
      {"DistanceSlider", [&] { return camera().dist; }},
      {"MatchTab", nullptr},
      {"ThrowBtnToggle", [] { return FindVisible("SecondThrowBtn") != nullptr; }},
  };
  Click("SettingBtn");
  // Starts from the highest levels; otherwise a click on Low might change nothing.
  for (auto* best : {"QualityRow/High", "ShadowRow/High", "FramerateRow/High"}) Click(best);
  for (auto& [control, effect] : cases) {
    float before = effect ? effect() : 0;
    Click(control);
    Wait(0.2);
    EXPECT_TRUE(!effect || effect() != before) << control;
  }
  // The slider, clicked in its middle, gives 0.5, times the source's own 0.5.
  EXPECT_NEAR(music->Get<AudioSource>()->volume, 0.25, 0.01);

  // Both options are off until now; the rest of the test counts on them being on.
  Click("AutoPickToggle");
  Click("AutoSwitchToggle");
  CloseWindow();
  auto& hero = HeroOnServer();
  auto holds = [&](int32_t classId) {
    return WaitUntil([&] { return hero.weapon && hero.weapon->ClassId() == classId; }, 3);
  };
  // Lies at the hero's feet, so he picks it up without a button being pressed.
  MatchOnServer().Spawn(311, hero.Pos());
  ASSERT_TRUE(holds(311));
  Wait(1);
  // Puts the weapon away. Neither of the two options may bring it back into his hand by itself.
  MeManager::Instance()->TrySwitchWeapon();
  Wait(1.5);
  EXPECT_FALSE(hero.weapon) << "what he puts away stays there";
  auto& screen = *GameUIRoot::Instance();
  for (bool hidden : {true, false}) screen.HideFrontBtns(screen, hidden);  // as a store does while it is open
  Wait(1);
  EXPECT_FALSE(hero.weapon) << "also when the buttons have been hidden";

  // Near a weapon that nobody can take, the button for throwing would grab a foe.
  constexpr int32_t kGunpowder = 327;
  auto& gunpowder = MatchOnServer().Spawn(kGunpowder, hero.Pos());
  // Only what is sent while he stands at the gunpowder is to be counted.
  server.receivedRequests.clear();
  Wait(1.5);
  EXPECT_EQ(std::ranges::count(server.receivedRequests, int32_t{ReqType::GAME_BTN_THROW_UP}), 0);
  // Has to go first, so that the weapon spawned next is the only thing within reach.
  MatchOnServer().Remove(gunpowder);
  MatchOnServer().Spawn(312, hero.Pos());
  ASSERT_TRUE(holds(312));
  Wait(1);
  SavePicture("settings_in_force");
  Click("SecondThrowBtn");
  // With 312 thrown away, the automatic switch brings back 311, which he still carries.
  EXPECT_TRUE(holds(311));

  // The scene of the match is loaded anew after a lost link.
  auto* scene = MySettingManager::Instance().get();
  server.DropGameConnections();
  ASSERT_TRUE(
      WaitUntil([&] { return MySettingManager::Instance() && MySettingManager::Instance().get() != scene; }, 60));
  ASSERT_TRUE(WaitFor("SettingBtn"));
  Wait(1);
  // The new scene has to take up the options again from what was stored.
  auto& options = *MySettingManager::Instance();
  EXPECT_TRUE(options.AutoPick() && options.AutoSwitch() && options.ThrowBtnEnable());
  EXPECT_TRUE(FindVisible("SecondThrowBtn"));
  SkillPanel::Instance()->IncreaseHideACount();  // as a car does
  Wait(1);
  EXPECT_FALSE(FindVisible("SecondThrowBtn"));

  SettingManager::SetSkillControlCustom({{0, 120, 0}, 1});
  Step();
  auto& switchBtn = *FindVisible("BtnC");
  Vector2 middle = CenterOf(switchBtn);
  // In a square button with half side r the corner is 1.41 r from the middle, and 0.6 of that is
  // 0.85 r, near the edge but still within the circle. A touch there has to reach the button and
  // not what lies below it.
  Vector2 corner = Canvas::ToScreen(switchBtn.rect->WorldCorners()[2]);  // It lies outside of the round button.
  EXPECT_TRUE(Pointers::NodeUnder(middle + (corner - middle) * 0.6f)->IsBelow(switchBtn)) << "it would spray";

  Click("SettingBtn");
  Click("SettingPanel/ExitBtn");
  Click("ConfirmDialog/ConfirmBtn");
  EXPECT_TRUE(WaitForScene("NewLobby"));
}

TEST_F(SettingsScreen, InNoLayoutIsASkillCanceledOrACarEnteredAtAButtonOfTheFight) {
  constexpr int32_t kRoyale = 8;
  ASSERT_TRUE(EnterMatch(kRoyale));
  StopRobots();
  // The default place, places further up and to the left, a smaller and a larger scale, and the
  // furthest place with the largest scale.
  const SkillControlCustom layouts[] = {{{}, 1},    {{0, 120, 0}, 1}, {{-100, 60, 0}, 1},
                                        {{}, 0.7f}, {{}, 1.3f},       {{-360, 120, 0}, 1.3f}};
  auto& region = *SkillPanel::Instance()->myCancelRegion;
  // Mika throws her parcel up to 8 m far, at 0.05 m a pixel. That drag must not end in the region.
  constexpr float kLongestDrag = 160;
  // ScreenToLocal gives the button as seen from the region, and the factor brings that point 160
  // nearer. A button 400 away gives 1 - 160 / 400 = 0.6, so the drag ends 240 away.
  for (auto* name : {"NormalSkillBtn", "CharacterSkillBtn"}) {
    Vector2 button = region.node->rect->ScreenToLocal(CenterOf(*World::Find(name)));
    EXPECT_FALSE(region.IsInRegion(button * (1 - kLongestDrag / button.Length()))) << name;
  }
  int picture = 0;
  for (auto& layout : layouts) {
    SettingManager::SetSkillControlCustom(layout);
    // The stored layout takes effect only while the custom type is chosen.
    SettingManager::SetSkillControl(SkillControlType::CUSTOM);
    // These show only in certain situations of a match; here they are forced on together, so that
    // each layout is tested with all of them.
    for (auto* name : {"Ride", "DriveBtn", "SitBtn"}) World::Find(name)->SetActive(true);
    region.node->Child("Content")->SetActive(true);
    Step();
    SavePicture(Format("buttons_{0}", ++picture));
    for (auto* name : {"BtnA", "BtnB", "BtnC", "NormalSkillBtn", "CharacterSkillBtn", "ActionBtnSlot"}) {
      Vector2 button = CenterOf(*World::Find(name));
      EXPECT_FALSE(region.IsInRegion(region.node->rect->ScreenToLocal(button))) << picture << name;
      // Tests the middle of each fight button, the spot where a thumb comes down.
      for (auto* ride : {"DriveBtn", "SitBtn"})
        EXPECT_FALSE(World::Find(ride)->rect->ContainsPixel(button)) << picture << name;
    }
    // No corner may leave the panel, or part of a button would lie out of reach in that layout.
    for (Node* shown : {World::Find("DriveBtn").get(), World::Find("SitBtn").get(), region.node}) {
      for (auto& corner : shown->rect->WorldCorners())
        EXPECT_TRUE(SkillPanel::Instance()->node->rect->ContainsPixel(Canvas::ToScreen(corner)))
            << picture << shown->name;
    }
  }
}

TEST_F(SettingsScreen, ADuelCanBeLeftWhileNobodyFacesHim) {
  ASSERT_TRUE(EnterMatchScene({.gameClassId = 13, .listType = GameListType::Solo}));
  ASSERT_TRUE(WaitFor("PrivateExit"));
  // While there is an opponent, the way out isn't offered.
  EXPECT_FALSE(FindVisible("LeaveBtn"));
  // Leaves him as the only one in the list, as if no opponent had come.
  MeManager::Instance()->GamePlayerList.resize(1);
  // Hidden and shown again so that the button looks at the shortened list.
  for (bool shown : {false, true}) World::Find("PrivateExit")->SetActive(shown);
  Wait(0.3);
  SavePicture("private_exit");
  Click("LeaveBtn");
  EXPECT_TRUE(WaitForScene("NewLobby"));
}

TEST_F(SettingsScreen, TheDiagnosisShowsItsResult) {
  Opens("NetworkTab");
  Click("Network/StartBtn");
  EXPECT_TRUE(WaitUntil([&] { return TextOf("JumpNetworkText") == "wifi"; }, 2));
  SavePicture("settings_network");

  auto& page = *World::FindComponent<RevezaPage>();
  // Starting again gives the page a new cookie, and only a result tagged with it may be shown.
  page.OnStartReveza();
  RevezaRet mobile;
  mobile.jump_network = RevezaRet::kMobile;
  mobile.jump_export = 80;
  // The outdated result comes first and must leave the row as it was; the same figures under the
  // right tag then fill it in.
  for (bool stale : {true, false}) {
    mobile.tag = stale ? "an earlier one" : page.myLastQueryCookie;
    page.OnGetResult(mobile);
    EXPECT_EQ(TextOf("4GRoot/Export/JumpText"), stale ? "(not seen)" : "80ms");
  }
}

TEST_F(SettingsScreen, FeedbackIsKeptUntilTheServerHasIt) {
  ASSERT_TRUE(EnterLobby());
  std::vector<Json> sent;
  // The usual handler is copied into the new one before it is replaced, so the second attempt can
  // still be answered properly.
  server.answers[ReqType::PLAYER_FEEDBACK] = [&, answer = server.answers.at(ReqType::PLAYER_FEEDBACK)](auto& call) {
    sent.push_back(call.Get("Option"));
    // sent already holds the current request here, so a size of 1 means the first attempt, which
    // is refused.
    return sent.size() == 1 ? call.Fail(ErrCode::REQUEST_ERROR) : answer(call);
  };
  bool isToldToStaff = false;
  auto listening = LogUtils::Listen(
      [&](LogType, std::string_view line) { isToldToStaff |= line.find("OperationHard HotPhone") != line.npos; });
  Click("MoreBtn");
  Click("FeedbackBtn");
  Click("OperationHard");
  Click("HotPhone");
  SavePicture("feedback");
  Click("Submit");
  ASSERT_TRUE(WaitFor("MessageDialog"));
  WindowManager::Instance()->CloseAll();
  WindowManager::Open<FeedbackPanel>();
  // Sent again from a newly opened panel without choosing anything: the choices have to come from
  // what was kept after the refusal.
  Click("Submit");
  auto thanks = LanguageManager::GetText("msg_feedback_success");
  EXPECT_TRUE(WaitUntil([&] { return TextOf("SystemMsgPanel/MsgText") == thanks; }, 10));
  WindowManager::Open<FeedbackPanel>();
  // The same value twice shows that the second attempt carried the first one's choices.
  EXPECT_EQ(sent, (std::vector<Json>{10, 10}));
  EXPECT_TRUE(isToldToStaff);
  // Once the server has taken the feedback, a new panel starts out blank.
  EXPECT_FALSE(FindVisible("HotPhone")->Get<Toggle>()->IsOn());
}

TEST_F(SettingsScreen, AGiftCodeGivesItsGiftOnce) {
  ASSERT_TRUE(EnterLobby());
  // A copy from before the gift, to compare with.
  auto before = Me().ItemDict;
  Click("MoreBtn");
  Click("GiftCodeBtn");
  Wait(0.3);
  SavePicture("gift_code");
  Redeems("Tumble");
  Wait(0.3);
  EXPECT_NE(Me().ItemDict, before);
  EXPECT_EQ(Me().ItemDict, MeOnServer().ItemDict);
  WindowManager::Instance()->CloseAll();
  WindowManager::Open<EnterGiftCodePanel>();
  EXPECT_EQ(FindVisible("EnterGiftCodePanel/InputField")->Get<InputField>()->GetText(), "");
  // Refused because of the code redeemed before: the two exclude each other.
  Redeems("GARDEN");
  EXPECT_EQ(TextOf("MessageDialog/Content"),
            LanguageManager::GetText("GIFT_CODE_MUTEX", LanguageManager::GetText("gift_code")));
  // Asks for the text directly, without a reply from the server that carries this code.
  EXPECT_EQ(EnterGiftCodePanel::Refusal(1808, 0), LanguageManager::GetText("GIFT_CODE_INVALID_ZONE"));
}

}  // namespace
