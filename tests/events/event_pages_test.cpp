// The panel of events and its pages, by clicks from the lobby.

#include "analytics/records.h"
#include "collection/item_state.h"
#include "device/device_manager.h"
#include "engine/template.h"
#include "events_fixture.h"
#include "lobby/lobby_ui_root.h"
#include "lobby/notices.h"
#include "model/formula.h"
#include "model/game_complete.h"
#include "net/my_event_manager.h"
#include "progression/task_data.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "server/account.h"
#include "server/game/match.h"
#include "server/payments.h"
#include "server/relations.h"
#include "shop/shop_requests.h"
#include "social/records.h"

namespace {

// Plays the events panel as a player would: a test enters the lobby, opens pages by event id,
// clicks named nodes and then looks at what is in sight. Most outcomes are checked on the client's
// player, Me(), while MeOnServer() is the server's copy, which tests edit to prepare a case. The
// rows behind Row(id) and CelebrationManager::GetAll() are shared and writable, so a test moves an
// event's dates or texts there and expects the panel to follow. Time comes from the fixture's
// clock, which can be set or advanced, so midnights, months and years pass at once.
struct Events : EventsTest {};

// Events with a DisplayOrder below 1 are passed over. Opening a page must also clear its new flag,
// so the flag is read after OpenPage.
TEST_F(Events, EveryPageOpens) {
  ASSERT_NO_FATAL_FAILURE(ComesBackAfterAMonth());
  for (auto& [id, cel] : CelebrationManager::GetAll()) {
    if (cel->DisplayOrder < 1) continue;
    OpenPage(id);
    EXPECT_TRUE(FindVisible("PanelSlot/" + cel->Prefab)) << id;
    EXPECT_FALSE(CelebrationControllerBase::GetNewFlag(id));
    SavePicture(Format("page_{0:D2}", cel->DisplayOrder));
  }
}

// The page is never reopened after the claim: the sign-in button has to return by itself once the
// day changes.
TEST_F(Events, APageThatIsOpenAtMidnightShowsTheNewDay) {
  ASSERT_TRUE(EnterLobby());
  // 20 seconds before the change of day leave room to sign in on the old day. The wait of 25
  // seconds at the end then spans midnight with some to spare.
  clock.Set(RefreshTime::NextDay().AddMilliseconds(-20'000));
  Wait(2);
  CloseWindowsAbove();
  OpenPage(601);
  Click("Item/SignIn");
  ASSERT_TRUE(TakesRewards());
  EXPECT_FALSE(FindVisible("Item/SignIn"));
  EXPECT_TRUE(WaitUntil([] { return FindVisible("Item/SignIn"); }, 25));
}

// Walks a table of buttons, each with the node that must be in sight after the click. One event
// may have several rows, as 913 has.
TEST_F(Events, ButtonsLeadWhereTheySay) {
  ASSERT_TRUE(EnterLobby());
  struct Link {
    int32_t id;  // the event
    const char* button;
    const char* reached;  // what is then in sight
  };
  const Link links[] = {
      {643, "To607", "PanelSlot/RollDice"},  // A script fills this page.
      {913, "Hub/Task", "PanelSlot/Tasks"},
      {913, "GongZhongHao", "PanelSlot/Link"},
      {913, "NewHero", "CharacterDetailPanel"},
      {913, "Weibo", "Cel_654"},
      {915, "Invite/Share", "MessageDialog"},
      {644, "Link/Btn", "PanelSlot/Link"},
      {645, "GotoButton", "QRCode/Page"},
      {610, "Tasks/ShareBtn", "CharacterDetailPanel"},
      {612, "InfoBtn", "Name0"},
      {633, "FirstCharge/Btn", "ShopPanel/Diamonds"},
      {638, "GotoBtn", "CharacterDetailPanel"},
      {639, "DailyOffers/Button", "ShopPanel"},
      {640, "Gacha/OpenBtn", "NiuDanPage"},
      {642, "MonthlyCardBtn", "CatEffect"},
      {662, "WinterFair/MoreBtn", "CheerPage"},
      {663, "ShopPicks/Button", "ShopPanel"},
      {666, "LookBtn", "CharacterDetailPanel"},
      {667, "LookBtn", "CharacterListPanel"},
  };
  // Each way begins from a freshly opened page and ends by closing what lies above the panel, so
  // that one destination can't hide the next page's button.
  for (auto [id, button, reached] : links) {
    OpenPage(id);
    Click(button);
    Wait(0.4);
    EXPECT_TRUE(FindVisible(reached)) << id << ' ' << reached;
    // The first two letters of the button keep pictures of one event apart: the rows of 913 give
    // way_913_Hu, way_913_Go, way_913_Ne and way_913_We.
    SavePicture(Format("way_{0}_{1}", id, std::string(button).substr(0, 2)));
    CloseAboveThePanel();
  }
  // The table only proved that this button's destination is visible. Here the buy button itself
  // must also be within reach of a touch, which being visible doesn't guarantee.
  OpenPage(642);
  Click("MonthlyCardBtn");
  Wait(0.4);
  EXPECT_TRUE(IsTouchable(*FindVisible("MonthlyCard/BuyBtn"))) << "It stands below many other offers.";
  CloseAboveThePanel();

  OpenPage(913);
  Click("Hub/Task");
  Wait(0.3);
  Click("Event610");  // which has been scrolled into sight

  Row(643).InfoText = "";  // Its script takes an empty calendar off the list.
  SavePicture("new_notices");
  EXPECT_TRUE(FindVisible("NoticePageTab/NewObj")) << "not all of its pages have been opened";
  // Clicking the tab draws up the list again, now with the emptied row. Event913 is checked along
  // with it, so that a list with nothing in it can't pass.
  Click("NoticePageTab");
  EXPECT_TRUE(!FindVisible("Event643") && FindVisible("Event913"));
}

// Goes the whole way from the event's page through the shop to the reward, then expects both the
// entry in the list and the page to have vanished.
TEST_F(Events, TheOfferForTheFirstPaymentIsGoneWhenThePlayerComesBackFromPaying) {
  ASSERT_TRUE(EnterLobby());
  OpenPage(633);
  Click("FirstCharge/Btn");
  Click("Diamonds/BuyBtn");
  Click("ConfirmDialog/ConfirmBtn");
  ASSERT_TRUE(WaitFor("MultipleCollectionRewardDialog"));
  CloseAboveThePanel();
  Wait(0.3);
  // Without this check the next one would also pass if the whole panel had closed.
  EXPECT_TRUE(FindVisible("CelebrationPanel"));
  EXPECT_FALSE(FindVisible("Event633") || FindVisible("FirstCharge"));
}

// Each row of the table goes through the same course: open the page, earn the reward if need be,
// claim it by clicks, ask the server for it again, and finally let the event end. The red mark
// must be on before the claim and off after it.
TEST_F(Events, EachKindsRewardIsEarnedAndClaimedOnce) {
  ASSERT_NO_FATAL_FAILURE(ComesBackAfterAMonth());
  auto signIn = [](bool useNew, int32_t id) {
    auto req = New<PlayerSignInOldRequest>();
    req->New = useNew;
    req->CelId = id;
    return req;
  };
  // Looks up the id of the player's own task from its class. The lookups run while the table is
  // built, and the result is dereferenced at once, so every class named there must already be
  // among Me().Tasks after the login.
  auto taskId = [](int32_t classId) {
    auto task = std::ranges::find(Me().Tasks, classId, [](auto& held) { return held->TaskClassId; });
    return (*task)->TaskId;
  };
  // Delivers the product straight from the payment service, without the shop, and closes whatever
  // that opens above the panel.
  auto topUp = [&] {
    server.Get<PaymentService>().DeliverProduct(MeOnServer(), 1);
    CloseAboveThePanel();
  };
  // Writes the count of one match into the server's event state instead of playing one.
  auto teamMatch = [&] { SaveEventState(server, MeOnServer(), Row(625), Map<Text, int32_t>{{"GameCount", 1}}); };
  // Uses the page of 971, so the row of 971 must stay behind that of 624 in the table: an event is
  // taken off the list at the end of its own pass.
  auto share = [&] {
    OpenPage(971);
    Click("Postcards/ShareBtn");
    Click("ShareHeroPanel/ShareBtn");
    Click("QZoneBtn");
    CloseAboveThePanel();
  };
  auto buyFund = [&] {
    Click("BuyBtn");
    Click("ConfirmBtn");
    Wait(0.5);
    CloseWindow();
  };
  // Buys the last entry of the market's grid. Event 641 has no row of its own in the table, so it
  // is still open when 611 needs it.
  auto buyWord = [&] {
    OpenPage(641);
    Click(*FindVisible("Market/Grid")->Children().back()->Child("BuyBtn"));
    Click("ConfirmBtn");
    EXPECT_TRUE(TakesRewards());
  };
  struct Kind {
    int32_t id;                       // the event
    std::function<void()> earn;       // nothing if the reward is there from the start
    std::vector<const char*> clicks;  // by which the player claims it
    int32_t request;                  // what these send
    Payload again;                    // what asks for the same reward once more
  };
  using R = ReqType;
  // clang-format off
  const Kind kinds[] = {
      {601, {}, {"Item/SignIn"}, R::PLAYER_SIGNIN, Ints{601}},
      {602, {}, {"Day1/SignIn"}, R::PLAYER_SIGNIN, Ints{602}},
      {603, {}, {"Item/SignIn"}, R::PLAYER_SIGNIN_OLD, signIn(false, 603)},
      {630, {}, {"Item/SignIn"}, R::PLAYER_SIGNIN_OLD, signIn(true, 630)},
      {610, {}, {"GetRewardBtn"}, R::PLAYER_RECEIE_TASK_REWARD, taskId(34001)},
      {613, {}, {"GetRewardBtn"}, R::PLAYER_RECEIE_TASK_REWARD, taskId(34041)},
      {631, {}, {"GetRewardBtn"}, R::PLAYER_RECEIE_TASK_REWARD, taskId(34051)},
      {611, buyWord, {"GetRewardBtn"}, R::PLAYER_RECEIE_TASK_REWARD, taskId(34021)},
      {624, share, {"GetRewardBtn"}, R::PLAYER_GET_SHARE_REWARD_CELE, Ints{2, 624, 3}},
      {850, {}, {"GetRewardBtn"}, R::PLAYER_RECEIE_TASK_REWARD, taskId(34013)},
      {625, teamMatch, {"GetRewardBtn"}, R::PLAYER_KAIHEI_OP, Ints{625, 0}},
      {619, {}, {"GetRewardBtn"}, R::PLAYER_EXCHANGE_ITEM, 620},
      {614, {}, {"GetRewardButton", "GetRewardButton"}, R::PLAYER_EXCHANGE_ITEM, 614},
      {623, {}, {"ExchangeBtn", "ExchangeBtn", "ExchangeBtn"}, R::PLAYER_EXCHANGE_ITEM, 623},
      {615, {}, {"GetRewardBtn"}, R::PLAYER_EXCHANGE_ITEM, 616},
      {634, topUp, {"ClaimBtn"}, R::PLAYER_CELEBRATION_OP, Ints{634, 1, 0, 0}},
      {635, {}, {"btn", "LuckyDrawBtn"}, R::PLAYER_CELEBRATION_OP, Ints{635, 1, 0, 1}},
      {636, buyFund, {"Step"}, R::PLAYER_GET_GROWTH_FUND_REWARD, Ints{636, 0}},
      {632, {}, {"Step/Btn"}, R::PLAYER_RETURN_CALLBACK_REWARD, 0},
      {627, {}, {"RewardGetBtn"}, R::PLAYER_GET_CARNIVAL_REWARD, 0},
      // Last, for what they give differs from day to day, and could be traded.
      {604, {}, {"Everyday/Btn"}, R::PLAYER_GET_EVERYDAY_REWARD, Ints{604}},
      {971, {}, {"Postcards/Btn"}, R::PLAYER_GET_EVERYDAY_REWARD, Ints{971}},
  };
  // clang-format on
  for (auto& kind : kinds) {
    SCOPED_TRACE(kind.id);
    OpenPage(kind.id);
    if (kind.earn) {
      // Proves that the mark comes from earning, not from the event merely being there.
      EXPECT_FALSE(IsRed(kind.id));
      kind.earn();
      Wait(0.3);
      // Earning may have left another page open or this one out of date. Going by way of 607 shows
      // the page anew; 607 is free for this because no row ends it.
      OpenPage(607);
      OpenPage(kind.id);
    }
    EXPECT_TRUE(IsRed(kind.id));
    for (auto* button : kind.clicks) {
      Click(button);
      EXPECT_TRUE(TakesRewards());
    }
    constexpr int32_t kCallBackFriends = 632;
    constexpr int32_t kGrowthFund = 636;
    if (kind.id == kGrowthFund || kind.id == kCallBackFriends) {  // These two have reached a second step.
      // The steps are siblings, so index 1 is the one after the step just claimed. In the fund the
      // step itself is clicked, in the call-back event its child Btn.
      Node& second = *FindVisible("Step")->Parent()->Children()[1];
      Click(kind.id == kCallBackFriends ? *second.Child("Btn") : second);
      EXPECT_TRUE(TakesRewards());
    }
    ExpectSameBelongings();
    SavePicture(Format("claimed_{0}", kind.id));
    EXPECT_FALSE(IsRed(kind.id));
    // Zero is the answer for success. The page may no longer offer the button, so the request is
    // sent directly to see that the server refuses it too.
    EXPECT_NE(Answer(kind.request, kind.again), 0);

    // Taken while the page is still in sight, since FindVisible could not find it once it is
    // hidden.
    Weak<Node> page = FindVisible("PanelSlot/" + Row(kind.id).Prefab);
    // A window that ends where it starts shows the event at no time. Switching to the notices and
    // back makes the panel draw up its list from the changed row.
    Row(kind.id).EndTimeShow = Row(kind.id).StartTimeShow;
    Click("NoticePageTab");
    Click("CelPageTab");
    EXPECT_FALSE(FindVisible(Format("Event{0}", kind.id)) || page->IsActive());
  }
}

TEST_F(Events, WhatIsOfferedIsBought) {
  ASSERT_TRUE(EnterLobby());
  // Buys by clicks and returns the diamonds spent. The item's amount must rise above what it was
  // before, so an item already owned doesn't end the wait early. The difference is read from the
  // client's player: a fall from 500 to 390 gives 110.
  auto pays = [&](int32_t id, std::vector<const char*> clicks, int32_t item) {
    int64_t diamonds = Me().Diamond(), had = Me().GetCollectionAmount(item);
    OpenPage(id);
    for (auto* button : clicks) Click(button);
    EXPECT_TRUE(WaitUntil([&] { return Me().GetCollectionAmount(item) > had; }, 2)) << id;
    CloseAboveThePanel();
    return diamonds - Me().Diamond();
  };
  EXPECT_EQ(pays(637, {"Packages/BuyBtn", "BuyPackageConfirmPanel/BuyBtn"}, 34002), 110);
  EXPECT_EQ(pays(641, {"Market/BuyBtn", "ConfirmBtn"}, 34000), 20);
  OpenPage(641);
  // The button is kept by reference before the purchase, because afterwards it must be found
  // inactive, and a search for visible nodes would miss it.
  auto& buyWord = *FindVisible("Market/Grid")->Children().back()->Child("BuyBtn");
  Click(buyWord);
  Click("ConfirmBtn");
  EXPECT_TRUE(TakesRewards());
  EXPECT_FALSE(buyWord.IsActive()) << "A second one would be of no use.";
  EXPECT_EQ(pays(638, {"Offer1/Btn", "BuyConfirmPanel/Diamond"}, 34020), 50);
  EXPECT_FALSE(FindVisible("Offer1/Btn")->Get<Button>()->interactable);
  EXPECT_EQ(ItemState::Price(102, PlayerItemType::Diamond), 240);
  ExpectSameBelongings();

  // The fund is bought once, also by who has reached none of its steps.
  Me().Level = MeOnServer().Level = 1;
  // One diamond decides: with 299 the purchase ends at the shop's diamonds, with 300 it goes
  // through and the buy button disappears. Only the server's amount is changed.
  MeOnServer().ItemDict[PlayerItemType::Diamond] = 299;
  OpenPage(636);
  Click("GrowthFund/BuyBtn");
  Click("ConfirmBtn");
  Wait(0.3);
  Click("ConfirmBtn");
  EXPECT_TRUE(WaitFor("ShopPanel/Diamonds"));
  CloseAboveThePanel();
  MeOnServer().ItemDict[PlayerItemType::Diamond] = 300;
  Click("GrowthFund/BuyBtn");
  Click("ConfirmBtn");
  EXPECT_TRUE(WaitUntil([] { return !FindVisible("GrowthFund/BuyBtn"); }, 2));
}

// While an answer is outstanding, a second click must neither open the dialog again nor send a
// second request. Four different features are held to the same rule.
TEST_F(Events, WhatIsConfirmedIsNotAskedAgainBeforeItsAnswer) {
  constexpr int32_t kCards = 609;
  ASSERT_TRUE(EnterLobby());
  // One card is stored as turned, because a set with none turned has nothing to shuffle and its
  // button would not be usable.
  auto turned = New<PlayerFanPaiInfo>();
  turned->Dict[0] = New<PlayerFanPaiResult>();
  SaveEventState(server, MeOnServer(), Row(kCards), turned);
  const std::tuple<int32_t, std::function<void()>, const char*> requests[] = {
      {ReqType::PLAYER_REPLACE_BATTLE_TASK, [&] { Click("TasksBtn"); }, "Tasks/RefreshBtn"},
      {ReqType::PLAYER_SELL_KIT,
       [&] {
         Click("BagBtn");
         Click("KitsTab");
       },
       "SellBtn"},
      {ReqType::PLAYER_BUY_CELEBRATION, [&] { OpenPage(641); }, "Market/BuyBtn"},
      {ReqType::PLAYER_CELE_FANPAI, [&] { OpenPage(kCards); }, "RefreshBtn"}};
  for (auto& [reqType, open, name] : requests) {
    SCOPED_TRACE(name);
    open();
    // Armed after the page is open and before the click, so that it is the answer to the confirmed
    // request that is held back until SendHeldBack.
    server.MisbehaveOnce(reqType, ServerFront::Late);
    Click(name);
    Click("ConfirmDialog/ConfirmBtn");
    Weak<Button> button = FindVisible(name)->Get<Button>();
    Click(name);
    EXPECT_FALSE(FindVisible("ConfirmDialog"));
    server.SendHeldBack();
    Wait(0.3);
    EXPECT_EQ(button->interactable, reqType != ReqType::PLAYER_CELE_FANPAI);  // Shuffled cards need no shuffle.
    // The server's record covers the whole test. Counting by type still gives exactly 1, as the
    // four request types differ.
    EXPECT_EQ(std::ranges::count(server.receivedRequests, reqType), 1);
    CloseWindowsAbove();
  }
}

// Two chests on the second day bring 4 dumplings and 6 lanterns, three on the first bring 6 and 6.
// So dumplings go on at 2 a chest, while the third chest adds no lantern: 6 is the limit for a
// day, and it starts afresh the next day.
TEST_F(Events, TheFestivalChestHasExtrasUpToADaysLimit) {
  constexpr int32_t kChest = 34030;
  constexpr int32_t kDumpling = 34003;
  constexpr int32_t kLantern = 34009;
  ASSERT_TRUE(EnterLobby());
  struct Extras {
    int32_t dumplings = 0, lanterns = 0;
    bool operator==(const Extras&) const = default;
  };
  auto opens = [&](int32_t times) {  // returns what it has brought
    int32_t dumplings = Me().GetCollectionAmount(kDumpling);
    int32_t lanterns = Me().GetCollectionAmount(kLantern);
    // The server gives the chests and the client is awarded the same result, so that both hold
    // them before any is opened.
    Me().Award(Give(MeOnServer(), {{kChest, times}}, DCSourceOperate::Debug), DCSourceOperate::Debug);
    for (int i = 0; i < times; ++i) {
      OperPlayerOpenChest::DoOperation(kChest, OperPlayerOpenChest::kNotFromShop, {});
      Wait(0.2);
    }
    return Extras{Me().GetCollectionAmount(kDumpling) - dumplings, Me().GetCollectionAmount(kLantern) - lanterns};
  };
  EXPECT_EQ(opens(3), (Extras{.dumplings = 6, .lanterns = 6}));
  ComesBackAfter(kDay);
  EXPECT_EQ(opens(2), (Extras{.dumplings = 4, .lanterns = 6}));
}

// One finished match is looked for in several places: experience, keys, a rose, and the progress
// of several events after the next login.
TEST_F(Events, AMatchWithAFriendCounts) {
  ASSERT_TRUE(EnterLobby());
  int32_t exp = Me().Exp();
  ASSERT_TRUE(EnterMatch({.gameClassId = 1, .seats = {{Me().Id, 0, 7}, {LocalServer::kFirstSampleId, 0, 7}}}));
  MatchOnServer().Finish(0);
  constexpr int32_t kRose = 34004;
  ASSERT_TRUE(WaitUntil([] { return Me().ExistCollection(kRose); }, 20));
  EXPECT_EQ(Me().Exp() - exp, 2 * Formula::AWARD_EXP(1, true, true));
  int32_t keys = 0;
  for (auto& [reason, count] : GameCompleteManager::KeyReason) keys += count;
  // The carnival's share must be exactly half of all keys. If the reasons add up to 4, the
  // carnival must account for 2.
  EXPECT_EQ(2 * GameCompleteManager::KeyReason.Get(KeyReason::Carnival), keys);
  ExpectSameBelongings();

  // One second away is enough: what matters is the new login, after which the pages are opened
  // with the stored progress.
  ComesBackAfter(1000);
  CloseWindowsAbove();
  OpenPage(626);
  EXPECT_EQ(TextOf("Valentine/Progress"), "（1/5）");
  OpenPage(625);
  Click("GetRewardBtn");
  EXPECT_TRUE(TakesRewards());
  OpenPage(612);
  Click("InfoBtn");
  EXPECT_TRUE(WaitFor("Name1"));
  EXPECT_EQ(TextOf("HeroTrial/Progress"), "1/3");
  Wait(0.3);
  SavePicture("hero_trial");
  auto gift = New<PlayerGiveRequest>();  // A rose is for a friend.
  gift->PlayerId = LocalServer::kFirstSampleId;
  gift->Collections = {{MeOnServer().FindCollectionsById(kRose)[0], 1}};
  EXPECT_EQ(Answer(ReqType::PLAYER_GIVE, gift), 0);
}

// Over a new year, and once round the week.
TEST_F(Events, EachDayBringsItsGiftsAgain) {
  ASSERT_TRUE(EnterLobby());
  // Noon on the last day of next year, so that the following step of one day crosses into a new
  // year. The last connection is set to the same moment, which keeps the long jump from counting
  // as an absence.
  DateTime eve = DateTime::Of(DateTime::Now().Year() + 1, 12, 31, 12);
  MeOnServer().LastConnectTime = eve.TotalMilliseconds();
  // Each pair holds how long to stay away and the sign-in count expected afterwards. The last wait
  // is 7 days, yet the count goes only from 2 to 3: it counts days signed in, not days gone by.
  for (auto [wait, day] :
       {std::pair(eve.TotalMilliseconds() - DateTime::Now().TotalMilliseconds(), 1), {kDay, 2}, {7 * kDay, 3}}) {
    SCOPED_TRACE(day);
    ComesBackAfter(wait);
    Wait(2);
    CloseWindowsAbove();
    int64_t money = Me().Money();
    ClientTest::TapObject("CatBtn");
    EXPECT_TRUE(WaitUntil([&] { return Me().Money() == money + 100; }, 2));
    CloseWindowsAbove();
    OpenPage(971);
    // The share comes before the loop of claims, whose first entry is the postcard gift of the
    // same event.
    Click("Postcards/ShareBtn");
    Click("ShareHeroPanel/ShareBtn");
    Click("QZoneBtn");
    CloseAboveThePanel();
    for (auto [id, button] : {std::pair(971, "Postcards/Btn"), {604, "Everyday/Btn"}, {601, "Item/SignIn"}}) {
      EXPECT_TRUE(IsRed(id));
      OpenPage(id);
      Click(button);
      EXPECT_TRUE(TakesRewards() && !IsRed(id));
    }
    EXPECT_EQ(EventState<PlayerSignInRewardInfo>(Me(), Row(601))->Count, day);
    ExpectSameBelongings();
  }
  OpenPage(604);
  std::string today = TextOf("Everyday/Title");
  // The titles repeat after 7 steps: six clicks must show other days, and the seventh must return
  // to today's.
  for (int day = 1; day <= 7; ++day) {
    Click("Everyday/Next");
    EXPECT_EQ(TextOf("Everyday/Title") == today, day == 7);
  }
}

// Prepares two stored states on the server and lets a fresh login read them.
TEST_F(Events, TheDailySignInIsOpenAgainAfterItsLastDayAndAfterAWrongClock) {
  ASSERT_TRUE(EnterLobby());
  struct Case {
    int32_t count, daysAhead, next;
  };
  // A count of 10 with today as its last day starts over at 1. A count of 3 whose last day lies
  // 360 days in the future goes on to 4 instead of staying shut until then.
  for (auto [count, daysAhead, next] : {Case{10, 0, 1}, {3, 360, 4}}) {
    auto state = New<PlayerSignInRewardInfo>();
    state->Count = count;
    state->Last = TimeManager::CalcDaysUtc(Row(601).StartTime, DateTime::Now()) + daysAhead;
    CelebrationUtils::SetCelebrationPlayerData(MeOnServer(), 601, state);
    auto gift = New<PlayerEverydayRewardInfo>();
    gift->LastTimeLocal = Celebration_Common::ToLocal(DateTime::Now().AddDays(daysAhead)).TotalMilliseconds();
    CelebrationUtils::SetCelebrationPlayerData(MeOnServer(), 604, gift);
    Restart();
    ASSERT_TRUE(EnterLobby());
    // The gift of 604 was stamped with the same shift. Taken today, it isn't due again; a stamp
    // from the future must not block it.
    EXPECT_EQ(IsRed(604), daysAhead > 0);
    OpenPage(601);
    Click("Item/SignIn");
    EXPECT_TRUE(TakesRewards());
    EXPECT_EQ(EventState<PlayerSignInRewardInfo>(Me(), Row(601))->Count, next);
  }
}

// What the server pushes at midnight finds the client still in the day before.
TEST_F(Events, ANewDayIsSeenThoughTheClientsClockIsBehind) {
  ASSERT_TRUE(EnterLobby());
  OpenPage(601);
  Click("Item/SignIn");
  EXPECT_TRUE(TakesRewards());
  CloseWindowsAbove();
  EXPECT_FALSE(IsRed(601));
  // The remainder is the time since local midnight. At 15:00 it is 54,000,000 ms, so the clock
  // advances 32,398,000 ms and stops 2 seconds before the next midnight.
  int64_t timeOfDay = TimeManager::ToServerLocalDateTime(DateTime::Now()).TotalMilliseconds() % kDay;
  clock.Advance(kDay - timeOfDay - 2000);
  // Puts the client half a second behind, so the server's midnight comes first. The mark must
  // still appear within the 6 seconds.
  TimeManager::TimeOffset -= 500;
  EXPECT_TRUE(WaitUntil([] { return IsRed(601); }, 6));
}

// No present page has this text, as all events go on.
TEST_F(Events, APageCanTellFromWhenUntilWhenItsEventLasts) {
  ASSERT_TRUE(EnterLobby());
  // The label below names a type, not an event's id, so the dates are written into several task
  // events.
  for (int32_t id : {610, 611, 850}) {
    Row(id).StartTime = DateTime::Of(2026, 12, 20);
    Row(id).EndTime = DateTime::Of(2027, 1, 5);
  }
  auto text = R"({"name": "Period", "Label": {},
                  "CelebrationActiveTimeText": {"myTimeText": ".", "myCeleType": "Task"}})";
  // The copy goes into the running lobby, and one step lets its component replace the placeholder
  // text.
  ReadTemplate(Json::Parse(text), "test")->Copy(FindVisible("LobbyUIRoot"));
  Step();
  EXPECT_EQ(TextOf("Period"), "活动时间：12月20日至1月5日");
}

TEST_F(Events, TheLobbysButtonAndHisTasksFollowTheWindowsByThemselves) {
  // The rows can be changed only once they have arrived, and must be changed before the lobby
  // reads them.
  ASSERT_TRUE(WaitUntil([] { return World::SceneName() == "Login" && CelebrationManager::GetInfo(601); }));
  // An empty list of notices, as these share the panel with the events and could keep its button
  // in sight.
  server.answers[ReqType::PLAYER_NOTIFICATION_GET] = [](auto&) { return New<NoticeGetResponse>(); };
  DateTime start = DateTime::Now().AddMilliseconds(20'000);
  // Hides every event first; 607 then gets a window that opens in 20 seconds and stays for 3. The
  // task of 610 runs over the same 3 seconds, though its page stays hidden.
  for (auto& [id, cel] : CelebrationManager::GetAll()) cel->EndTimeShow = cel->StartTimeShow;
  Row(607).StartTime = Row(607).StartTimeShow = start;
  Row(607).EndTimeShow = start.AddMilliseconds(3000);
  Row(610).StartTime = start;
  Row(610).EndTime = Row(607).EndTimeShow;
  auto hasTask = [] {
    return std::ranges::count(Me().Tasks, 34001, [](auto& task) { return task->TaskClassId; }) == 1;
  };
  ASSERT_TRUE(EnterLobby());
  EXPECT_FALSE(FindVisible("EventsBtn") || IsRed(607) || hasTask());
  int refreshes = 0;
  CelebrationTotalController::Instance()->OnCelNewFlagRefresh.Add(this, [&] { ++refreshes; });
  LobbyUIRoot::Instance()->OnRootUIReady();  // once more starts no second timer
  ASSERT_TRUE(WaitFor("EventsBtn"));
  EXPECT_TRUE(IsRed(607) && hasTask());
  EXPECT_TRUE(WaitUntil([] { return !FindVisible("EventsBtn"); }, 5));
  EXPECT_FALSE(hasTask());
  // One refresh when the window opens and one when it closes. A second timer would add to the
  // count.
  EXPECT_EQ(refreshes, 2);
}

TEST_F(Events, AnEventPopsUpAfterTheLoginWhileItIsNewOrHasAGift) {
  CelebrationTotalController::PopsUpAfterLogin = true;
  ASSERT_TRUE(EnterLobby());
  EXPECT_TRUE(WaitFor("PanelSlot/NoviceTasks"));
  // The first pass has a gift waiting and claims it. The second relies on that claim: nothing is
  // new or due, so the full 5 seconds must pass without a page.
  for (bool waits : {true, false}) {
    Restart();
    ASSERT_TRUE(WaitUntil([] { return World::SceneName() == "Login" && CelebrationManager::GetInfo(601); }));
    // Leaves 604 as the only event still on, so no other page can pop up in its place.
    for (auto& [id, cel] : CelebrationManager::GetAll())
      if (id != 604) cel->EndTime = cel->StartTime;
    server.answers[ReqType::PLAYER_NOTIFICATION_GET] = [](auto&) { return New<NoticeGetResponse>(); };
    ASSERT_TRUE(EnterLobby());
    EXPECT_EQ(WaitUntil([] { return FindVisible("PanelSlot/Everyday"); }, 5), waits);
    if (waits) {
      Click("Everyday/Btn");
      EXPECT_TRUE(TakesRewards());
    }
  }
}

TEST_F(Events, ANewEventAmongTheNoticesPopsUpThere) {
  CelebrationTotalController::PopsUpAfterLogin = true;
  ASSERT_TRUE(WaitUntil([] { return World::SceneName() == "Login" && CelebrationManager::GetInfo(601); }));
  for (auto& [id, cel] : CelebrationManager::GetAll())
    if (id != 607 && id != 918) cel->EndTime = cel->StartTime;
  ASSERT_TRUE(EnterLobby());
  EXPECT_TRUE(WaitFor("PanelSlot/Tips"));
}

TEST_F(Events, ASharedPictureCountsWhateverEventsAreOn) {
  ASSERT_TRUE(EnterLobby());
  auto share = [&] {
    MyEventManager::OnShareSuccess(Text(ShareChannel::QZONE), ShareType::Celebration, "971");  // as the device answers
    Wait(0.3);
  };
  // Raises the number of shares needed to 2, so that the first one must leave the reward closed
  // and only the second opens it.
  const_cast<ShareRewardConfig&>(Row(624).Config<ShareRewardConfig>()).Rewards[3].count = 2;
  share();
  OpenPage(624);
  EXPECT_FALSE(FindVisible("Share/GetRewardBtn"));
  share();
  OpenPage(607);
  OpenPage(624);
  EXPECT_TRUE(FindVisible("Share/GetRewardBtn"));

  ComesBackAfter(kDay);
  CloseWindowsAbove();
  // Now the event that counts shares is over, and the share must still reach the postcards of 971.
  Row(624).EndTime = Row(624).StartTime;
  share();
  OpenPage(971);
  Click("Postcards/Btn");
  EXPECT_TRUE(TakesRewards());
}

// The finished share is stored with today's index and shows the mark. Advancing the clock by a day
// must clear it without another message or login.
TEST_F(Events, AShareIsRewardedOnItsDayOnly) {
  ASSERT_TRUE(EnterLobby());
  auto state = New<PlayerShareRewardInfo>();
  state->DayIndex = TimeManager::CalcDaysUtc(Row(624).StartTime, DateTime::Now());
  state->Finishes = {3};
  SaveEventState(server, MeOnServer(), Row(624), state);
  EXPECT_TRUE(WaitUntil([] { return IsRed(624); }, 1));
  clock.Advance(kDay);
  EXPECT_TRUE(WaitUntil([] { return !IsRed(624); }, 2));
}

// The second round repeats a month's absence after the first round's gifts were claimed, so both
// the sign-in and the task must have been reset.
TEST_F(Events, WhoComesBackOnceMoreIsWelcomedOnceMore) {
  for (int times = 0; times < 2; ++times) {
    ASSERT_NO_FATAL_FAILURE(ComesBackAfterAMonth());
    CloseWindowsAbove();
    for (auto [id, button] : {std::pair(630, "Item/SignIn"), {631, "GetRewardBtn"}}) {
      OpenPage(id);
      Click(button);
      EXPECT_TRUE(TakesRewards());
    }
    Restart();
  }
}

// Friends who can be called back are found at a login.
static void FollowAllSamplePlayers(LocalServer& server) {
  // Relies on the sample players having consecutive ids, and stops at the first id that isn't one
  // of them.
  for (int32_t id = LocalServer::kFirstSampleId; LocalServer::IsSamplePlayer(id); ++id)
    server.Get<RelationService>().SetFollow(Me().Id, id, /*follows=*/true);
}

// Takes away one thing after another, such as a prefab, a controller, a notice or stored data, and
// checks after each loss that the panel still answers.
TEST_F(Events, APageThatLacksSomethingLeavesThePanelUsable) {
  ASSERT_TRUE(EnterLobby());
  FollowAllSamplePlayers(server);
  // Emptied so that the next login draws up the list anew from the players now followed.
  MeOnServer().SetNewTmpInfo("ReturnCallbackList", Text());
  Restart();
  ASSERT_TRUE(EnterLobby());
  ExpectError("Nowhere");
  Row(602).Prefab = "Nowhere";
  OpenPage(602);
  EXPECT_EQ(std::ranges::count_if(FindVisible("PanelSlot")->Children(), &Node::IsActive), 0);

  ExpectError("AddControllerComponent");
  EXPECT_FALSE(
      CelebrationControllerFactory::AddControllerComponent(*FindVisible("PanelSlot"), "CelebrationShareController"));

  OpenPage(913);
  Click("Notice2");
  Wait(0.3);
  SavePicture("notice");
  Click("Event913");
  // The notice goes while its entry is still on the list, so the click lands on an entry with
  // nothing behind it.
  NoticeManager::Instance()->RemoveNotice(2);
  Click("Notice2");
  EXPECT_FALSE(FindVisible("NoticePanel"));

  auto withoutStore = New<PlayerTmpInfoMsg>();
  withoutStore->TmpInfo = {};
  server.PushTo(Me().Id, MsgType::PLAYER_TMPINFO, withoutStore);
  OpenPage(603);
  EXPECT_TRUE(FindVisible("Item/SignIn"));

  for (auto& task : Me().Tasks)  // one stands in for another, and one for none that is known
    if (task->TaskClassId == 34001 || task->TaskClassId == 34011)
      task->AdditionParams["WrapTaskClassId"] = task->TaskClassId == 34001 ? "34013" : "99";
  OpenPage(610);
  EXPECT_EQ(TextOf("Tasks/Name"), LanguageManager::GetText("event_task_34013"));
  OpenPage(850);
  EXPECT_TRUE(FindVisible("Riddles/Answer"));

  OpenPage(632);
  Click("NextPageBtn");
  // One click more than there are pages: the page must stop at 2/2.
  Click("NextPageBtn");
  EXPECT_EQ(TextOf("Recall/PageText"), "2/2");
  Click("WeixinBtn");  // Calling friends back brings a third one.
  CloseAboveThePanel();
  EXPECT_EQ(TextOf("ReturnCountText"), LanguageManager::GetText("return_callback_return_count", 3, 7));
  // The list shrinks while its second page is shown, so the page number has to fall back to 1/1.
  Me().ReturnCallbackPlayerDict = {};
  MyEventManager::OnPlayerReturnCallbackListUpdate();
  Click("PrePageBtn");
  Click("NextPageBtn");
  EXPECT_EQ(TextOf("Recall/PageText"), "1/1");
}

TEST_F(Events, ANewPlayerHasFriendsToCallBackOnlyWhenHeHasPlayedForAWhile) {
  server.newPlayersAreBeginners = true;
  ASSERT_TRUE(EnterLobby());
  MeOnServer().Name = "Newt";
  MeOnServer().DataEndCount = 2;
  FollowAllSamplePlayers(server);
  // The check at the top of the second pass covers the login at level 5, which must find no
  // friends. The login at level 8 is checked after the loop, where 2 of 7 are expected.
  for (int32_t level : {5, 8}) {
    EXPECT_TRUE(Me().GetNewTmpInfo("ReturnCallbackList").empty());
    MeOnServer().Level = level;
    server.Get<AccountService>().saved.RewardedLevels[Me().Id] = level;
    Restart();
    ASSERT_TRUE(EnterLobby());
  }
  CloseWindowsAbove();  // the starter gift is on offer
  OpenPage(632);
  EXPECT_EQ(TextOf("ReturnCountText"), LanguageManager::GetText("return_callback_return_count", 2, 7));
}

TEST_F(Events, TicketsFillTheCarnivalsBarUntilItBegins) {
  ASSERT_TRUE(EnterLobby());
  Me().IsGM = MeOnServer().IsGM = true;
  auto& carnival = const_cast<CarnivalConfig&>(Row(627).Config<CarnivalConfig>());
  // The first reward's share of a bar of 100,000 is then 30,000,000 × 100 / 100,000 = 30000%. The
  // product, 3,000,000,000, exceeds the 2,147,483,647 a signed 32-bit number can hold.
  carnival.Rewards[0].TicketCount = 30'000'000;  // a hundred times this needs more than 32 bits
  OpenPage(627);
  Wait(5.2);
  EXPECT_EQ(TextOf("PercentText"), "30000%");
  EXPECT_EQ(TextOf("CurrentTicketCountText"), "42000");
  FindVisible("GMObj/Input")->Get<InputField>()->SetText("4");
  Click("SetMultpleBtn");
  Click("AddTicketBtn");
  Wait(0.2);
  SavePicture("carnival");
  EXPECT_EQ(TextOf("CurrentTicketCountText"), "50000");
  EXPECT_EQ(TextOf("Wallet/TicketCountText"), "2");

  EXPECT_TRUE(WaitUntil([] { return IsRed(627); }, 31));
  // The page passes through its states while it stays open: ticket time over with the start a day
  // away, then the start reached, upon which the red mark must go out.
  carnival.TicketEndTime = DateTime::Now();
  carnival.CarnivalStartTime = DateTime::Now().AddDays(1);
  EXPECT_TRUE(WaitFor("WillActiveText"));
  carnival.CarnivalStartTime = DateTime::Now();
  EXPECT_TRUE(WaitFor("ActiveText"));
  EXPECT_TRUE(WaitUntil([] { return !IsRed(627); }, 31));
  SavePicture("carnival_on");
}

// From 99,000 the bar stops at exactly 100,000. The button is then disabled, and a request sent
// past it is refused without taking a ticket from the 2 that are left.
TEST_F(Events, AFullCarnivalBarTakesNoMoreTickets) {
  ASSERT_TRUE(EnterLobby());
  server.Get<EventService>().CarnivalTickets() = 99'000;
  OpenPage(627);
  Click("AddTicketBtn");
  Wait(0.5);
  SavePicture("carnival_full");
  EXPECT_EQ(TextOf("CurrentTicketCountText"), "100000");
  EXPECT_EQ(TextOf("Wallet/TicketCountText"), "2");
  EXPECT_FALSE(FindVisible("AddTicketBtn")->Get<Button>()->interactable);
  EXPECT_EQ(Answer(ReqType::PLAYER_ADD_CARNIVAL_TICKET, Payload()), ErrCode::CELEBRATION_OUT_OF_TIME);
  EXPECT_EQ(MeOnServer().GetCollectionAmount(CarnivalConfig::kTicketId), 2);
}

TEST_F(Events, DecorationsRaiseTheChristmasCheer) {
  ASSERT_TRUE(EnterLobby());
  Click("LobbyUIRoot/Cheer");
  ASSERT_TRUE(WaitFor("CheerPage")) << "the bar in the lobby tells what it is";
  CloseWindow();
  // Client and server each hold a count of decorations, so both are raised alike; otherwise the
  // page would offer what the server doesn't grant.
  for (auto* player : {&Me(), &MeOnServer()}) player->AddDecorationsInUse(5600);
  OpenPage(628);
  EXPECT_FALSE(FindVisible("Slot3/Button"));
  Click("Slot1/Button");
  EXPECT_TRUE(TakesRewards());
  EXPECT_FALSE(FindVisible("Slot1/Button"));
  Click("GiftBtn");
  Wait(0.4);
  SavePicture("christmas_gift");
  Click("Panel/Btn");
  EXPECT_FALSE(TakesRewards(/*within=*/2)) << "the bar isn't full yet, and nothing is lost";
  // Together with the first 5600 this adds 11,201, enough to fill the bar that was refused a
  // moment ago.
  for (auto* player : {&Me(), &MeOnServer()}) player->AddDecorationsInUse(5601);
  Click("GiftBtn");
  Click("Panel/Btn");
  EXPECT_TRUE(TakesRewards());
  Click("Christmas/MoreBtn");
  Wait(0.4);
  SavePicture("christmas_popup");
  Click("DetailBtn");
  Wait(0.6);
  SavePicture("christmas_panel");
  // The first slot's reward was claimed by clicks above, so asking again must bring this very
  // error and not just any failure.
  EXPECT_EQ(Answer(ReqType::PLAYER_CHRISTMAS_OP, Ints{2, 0}), ErrCode::PLAYER_CHRISTMAS_REWARD_GOT);
  ExpectSameBelongings();
}

}  // namespace
