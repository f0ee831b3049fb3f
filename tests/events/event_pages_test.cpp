#include "collection/screens/reward_dialogs.h"
#include "engine/input.h"
#include "events/event_requests.h"
#include "events/screens/event_panel.h"
#include "events/screens/lucky_draw.h"
#include "events/year_monster.h"
#include "server/events.h"
#include "shop/screens/chest_dialog.h"
#include "support/client.h"

namespace {

using Ints = List<int32_t>;
constexpr int32_t kDie = 34000, kCoin = 34001;

struct Events : ClientTest {
  static CelebrationInfo& Row(int32_t id) { return *CelebrationManager::GetInfo(id); }
  static bool IsRed(int32_t id) { return RedPointManager::Instance()->GetTrigger(static_cast<RedPointTrigger>(id)); }

  // Scrolls its button into sight, and presses it.
  void OpenPage(int32_t id) {
    if (!Seen("CelebrationPanel")) Click("EventsBtn");
    Click(Row(id).IsNotice ? "NoticePageTab" : "CelPageTab");
    Wait(0.1);
    Node* button = Seen(Format("Event{0}", id));
    ASSERT_TRUE(button) << id << " is not listed";
    button->Parent()->rect->SetPosition({0, std::max(-button->LocalPosition().y - 560, 0.f)});
    Click(*button);
    Wait(0.3);
  }
  // Closes the dialogs of rewards; whether there was one.
  bool TakesRewards(double within = 15) {
    auto dialog = []() -> Component* {
      if (auto* chest = World::FindComponent<ChestRewardDialog>()) return chest;
      return World::FindComponent<CollectionRewardDialog>();
    };
    bool shown = Until(dialog, within);
    for (; dialog(); Wait(0.2)) WindowManager::Instance()->Close(*dialog()->node);
    return shown;
  }
  void ExpectSameBelongings() {
    Wait(0.2);
    EXPECT_EQ(Me().Money(), MeOnServer().Money());
    EXPECT_EQ(Me().Diamond(), MeOnServer().Diamond());
    EXPECT_EQ(Me().CalcAmountDict({CollectionType::Celebration, CollectionType::Chest}).size(),
              MeOnServer().CalcAmountDict({CollectionType::Celebration, CollectionType::Chest}).size());
    for (auto& [index, entry] : MeOnServer().CollectionDict)
      EXPECT_EQ(Me().GetCollectionAmount(entry->Id), MeOnServer().GetCollectionAmount(entry->Id)) << entry->Id;
  }
  int32_t Answer(int32_t reqType, const Payload& payload) {
    int32_t answer = -1;
    GameNetUtils::PlayerRPC(reqType, payload, [&](int32_t errCode) { answer = errCode; });
    Until([&] { return answer != -1; });
    return answer;
  }
  void ComesBackAfterAMonth() {
    ASSERT_TRUE(EntersLobby());
    Wait(3);  // until the lobby's requests are answered
    MeOnServer().LastConnectTime -= 30 * 86'400'000LL;
    server.DropConnections();
    ASSERT_TRUE(Sees("ReturnGiftPanel"));
    Wait(0.5), Snap("return_gift");
    Click("ReturnGiftPanel/Btn");
    EXPECT_TRUE(TakesRewards());
  }
  void Drag(Node& what, Node& onto) {
    Input::Press(PlaceOf(what)), Step();
    Input::Move(PlaceOf(onto)), Step();
    Input::Release(), Step();
  }
};

TEST_F(Events, EveryPageOpens) {
  ASSERT_NO_FATAL_FAILURE(ComesBackAfterAMonth());
  for (auto& [id, cel] : CelebrationManager::GetAll()) {
    if (cel->DisplayOrder < 1) continue;
    OpenPage(id);
    EXPECT_TRUE(Seen("PanelSlot/" + cel->Prefab)) << id;
    EXPECT_FALSE(CelebrationControllerBase::GetNewFlag(id));
    Snap(Format("page_{0:D2}", cel->DisplayOrder));
  }
  OpenPage(643);  // which a script fills
  Click("To607");
  EXPECT_TRUE(Sees("PanelSlot/RollDice"));
}

TEST_F(Events, EachKindsRewardIsEarnedAndClaimedOnce) {
  ASSERT_NO_FATAL_FAILURE(ComesBackAfterAMonth());
  auto signIn = [](bool useNew, int32_t id) {
    auto req = New<PlayerSignInOldRequest>();
    req->New = useNew, req->CelId = id;
    return req;
  };
  auto task = [](int32_t classId) {
    return (*std::ranges::find_if(Me().Tasks, [&](auto& one) { return one->TaskClassId == classId; }))->TaskId;
  };
  auto topUp = [&] { MeOnServer().PayAmount = 6; };
  auto teamMatch = [&] { KeepEventState(server, MeOnServer(), Row(625), Map<Text, int32_t>{{"GameCount", 1}}); };
  auto share = [&] { OperPlayerGetShareRewardCele::ShareSuccess(624, static_cast<ShareType>(41), 0); };
  auto buyFund = [&] { Click("BuyBtn"), Click("ConfirmBtn"), Wait(0.5), CloseWindow(); };
  auto buyWord = [&] { OperPlayerBuyCelebration::DoOperation(641, 34008); };
  struct Kind {
    int32_t id;
    std::function<void()> earn;  // none: it is there from the start
    std::vector<const char*> clicks;
    int32_t request;
    Payload again;
  };
  using R = ReqType;
  // clang-format off
  const Kind kinds[] = {
      {601, {}, {"Item/SignIn"}, R::PLAYER_SIGNIN, Ints{601}},
      {602, {}, {"Day1/SignIn"}, R::PLAYER_SIGNIN, Ints{602}},
      {603, {}, {"Item/SignIn"}, R::PLAYER_SIGNIN_OLD, signIn(false, 603)},
      {630, {}, {"Item/SignIn"}, R::PLAYER_SIGNIN_OLD, signIn(true, 630)},
      {604, {}, {"Everyday/Btn"}, R::PLAYER_GET_EVERYDAY_REWARD, Ints{604}},
      {610, {}, {"GetRewardBtn"}, R::PLAYER_RECEIE_TASK_REWARD, task(34001)},
      {613, {}, {"GetRewardBtn"}, R::PLAYER_RECEIE_TASK_REWARD, task(34041)},
      {631, {}, {"GetRewardBtn"}, R::PLAYER_RECEIE_TASK_REWARD, task(34051)},
      {611, buyWord, {"GetRewardBtn"}, R::PLAYER_RECEIE_TASK_REWARD, task(34021)},
      {624, share, {"GetRewardBtn"}, R::PLAYER_GET_SHARE_REWARD_CELE, Ints{2, 624, 0}},
      {625, teamMatch, {"GetRewardBtn"}, R::PLAYER_KAIHEI_OP, Ints{625, 0}},
      {619, {}, {"GetRewardBtn"}, R::PLAYER_EXCHANGE_ITEM, 620},
      {614, {}, {"GetRewardButton", "GetRewardButton"}, R::PLAYER_EXCHANGE_ITEM, 614},
      {615, {}, {"GetRewardBtn", "GetRewardBtn"}, R::PLAYER_EXCHANGE_ITEM, 616},
      {634, topUp, {"ClaimBtn"}, R::PLAYER_CELEBRATION_OP, Ints{634, 1, 0, 0}},
      {635, {}, {"btn", "LuckyDrawBtn"}, R::PLAYER_CELEBRATION_OP, Ints{635, 1, 0, 1}},
      {636, buyFund, {"Step"}, R::PLAYER_GET_GROWTH_FUND_REWARD, Ints{636, 0}},
      {632, {}, {"Step/Btn"}, R::PLAYER_RETURN_CALLBACK_REWARD, 0},
      {627, {}, {"RewardGetBtn"}, R::PLAYER_GET_CARNIVAL_REWARD, 0},
  };
  // clang-format on
  for (auto& kind : kinds) {
    SCOPED_TRACE(kind.id);
    OpenPage(kind.id);
    if (kind.earn) {
      EXPECT_FALSE(IsRed(kind.id));
      kind.earn(), Wait(0.3);
      OpenPage(607), OpenPage(kind.id);
    }
    EXPECT_TRUE(IsRed(kind.id));
    for (auto* button : kind.clicks) {
      Click(button);
      EXPECT_TRUE(kind.id == 627 || TakesRewards());
    }
    if (kind.id == 636 || kind.id == 632) {  // these two have reached a second step
      Node& second = *Seen("Step")->Parent()->Children()[1];
      Click(kind.id == 632 ? *second.Child("Btn") : second);
      EXPECT_TRUE(TakesRewards());
    }
    ExpectSameBelongings();
    Snap(Format("claimed_{0}", kind.id));
    EXPECT_FALSE(IsRed(kind.id));
    EXPECT_NE(Answer(kind.request, kind.again), 0);

    Weak<Node> page = Seen("PanelSlot/" + Row(kind.id).Prefab);
    Row(kind.id).EndTimeShow = Row(kind.id).StartTimeShow;
    Click("NoticePageTab"), Click("CelPageTab");
    EXPECT_FALSE(Seen(Format("Event{0}", kind.id)) || page->IsActive());
  }
}

TEST_F(Events, WhatADrawWinsIsShownAlsoWhenItsPageIsLeft) {
  ASSERT_TRUE(EntersLobby());
  for (auto [id, button, item] : {std::tuple(607, "RollDice/Btn", kDie), {608, "LuckyDrawBtn", kCoin}}) {
    OpenPage(id);
    Click(button);
    EXPECT_FALSE(TakesRewards(0.5));
    EXPECT_TRUE(TakesRewards());
    for (bool closes : {false, true}) {
      OpenPage(id), Click(button), Wait(0.3);
      closes ? CloseWindow() : Click("NoticePageTab");
      EXPECT_TRUE(TakesRewards(0.2));
    }
    ExpectSameBelongings();
    EXPECT_EQ(IsRed(id), Me().ExistCollection(item));
  }
  OpenPage(609);
  Click("Card/Btn"), Click("ConfirmBtn");
  EXPECT_TRUE(TakesRewards() && Seen("Card/RewardParent"));
  Click("RefreshBtn"), Click("ConfirmBtn");
  ExpectSameBelongings();
  EXPECT_FALSE(Seen("Card/RewardParent"));
}

TEST_F(Events, TheWheelStopsOnItsCellWhateverItsSettings) {
  ASSERT_TRUE(EntersLobby());
  Weak pointer = new Node("Pointer");
  for (auto param : {LuckyDrawUtil::Param{30, 16, 0.6f, 10}, {30, 16, 0, 0}})
    for (int32_t cells : {6, 0}) {
      RoutineSlot spin;
      CelebrationTotalController::Instance()->Run(spin, LuckyDrawUtil::RotatePointer(pointer, 4, cells, param));
      ASSERT_TRUE(Until([&] { return !spin.IsRunning(); }, 20));
      EXPECT_NEAR(pointer->Up().x, cells ? -0.866 : 0, 0.03);
    }
}

TEST_F(Events, TheFirstEventPopsUpAfterTheLogin) {
  CelebrationTotalController::PopsUpAfterLogin = true;
  ASSERT_TRUE(EntersLobby());
  EXPECT_TRUE(Sees("PanelSlot/SignIn"));
}

TEST_F(Events, SnowballsTakeAnAreaAndOpenTheNext) {
  ASSERT_TRUE(EntersLobby());
  OpenPage(654);
  Click("SnowBall/Btn"), Click("SelectFaction/Btn"), Wait(1), Snap("snow_faction");
  Click("ClickToClose");
  Click("B4"), Wait(0.2);
  EXPECT_FALSE(Seen("ThrowBtn")->Get<Button>()->interactable);
  Click("C1"), Click("ThrowBtn"), Click("RightBtn"), Click("RightBtn"), Wait(0.3), Snap("snow_count");
  Click("Panel/ThrowBtn");
  EXPECT_TRUE(TakesRewards());
  EXPECT_EQ(TextOf("SnowBallCount"), "17");
  ExpectSameBelongings();
  Snap("snow_map");
  Click("ToggleGroup/Top"), Wait(0.5), Snap("snow_top");
  EXPECT_EQ(TextOf("AreaTop/Item/Rank"), "1");
  Click("ToggleGroup/Area"), Click("C2");
  Click("RuleBtn"), Wait(0.5), Snap("snow_rules");
}

TEST_F(Events, TheMonsterIsFoughtByDraggingCards) {
  ASSERT_TRUE(EntersLobby());
  OpenPage(606);
  ASSERT_TRUE(Sees("Card0"));
  auto game = [&] { return CelebrationUtils::GetCelebrationPlayerData<PlayerYearMonsterInfo>(Me(), 606); };
  auto points = [&] { return std::ranges::count_if(Seen("Actions")->Children(), &Node::IsActive); };
  Snap("duel");

  auto answer = server.answers[ReqType::PLAYER_YEAR_MONTER_PLAY];
  server.answers[ReqType::PLAYER_YEAR_MONTER_PLAY] = [](auto& call) { return call.Fail(ErrCode::REQUEST_ERROR); };
  Drag(*Seen("Card0"), *Seen("MonsterDropArea"));
  ASSERT_TRUE(Sees("MessageDialog"));
  EXPECT_EQ(points(), 3);
  CloseWindow();
  server.answers[ReqType::PLAYER_YEAR_MONTER_PLAY] = answer;

  for (int plays = 0; plays < 90 && !game()->Monster->Dead; ++plays) {
    if (game()->Me->Dead) Click("RestartBtn"), Wait(0.3);
    Drag(*Seen(Format("Card{0}", game()->Me->FirstNonEmptyCardIndex())), *Seen("MonsterDropArea"));
    Wait(0.3);
    if (plays == 0) Snap("duel_hit");
    Wait(plays % 3 == 2 ? 8 : 0.1);
    if (game()->Me->EmptyCardCount() == 0) Until([&] { return points() == 3 || game()->IsOver(); }, 15);
  }
  EXPECT_TRUE(TakesRewards(30));
  EXPECT_TRUE(Sees("MonsterDeadText"));
  EXPECT_FALSE(IsRed(606));
  ExpectSameBelongings();
  Click("QBtn"), Wait(0.5), Snap("duel_rules");
}

TEST_F(Events, DecorationsRaiseTheChristmasCheer) {
  ASSERT_TRUE(EntersLobby());
  for (auto* player : {&Me(), &MeOnServer()}) player->AddDecorationsInUse(5600);
  OpenPage(628);
  EXPECT_FALSE(Seen("Slot3/Button"));
  Click("Slot1/Button");
  EXPECT_TRUE(TakesRewards());
  EXPECT_FALSE(Seen("Slot1/Button"));
  Click("GiftBtn"), Wait(0.4), Snap("christmas_gift"), Click("Panel/Btn");
  EXPECT_TRUE(TakesRewards());
  Click("Christmas/MoreBtn"), Wait(0.4), Snap("christmas_popup"), Click("DetailBtn"), Wait(0.6),
      Snap("christmas_panel");
  EXPECT_EQ(Answer(ReqType::PLAYER_CHRISTMAS_OP, Ints{2, 0}), ErrCode::PLAYER_CHRISTMAS_REWARD_GOT);
  ExpectSameBelongings();
}

}  // namespace
