// The record as the player server keeps it up to date, and requests about players.

#include "account/console_info_recorder.h"
#include "account/player.h"
#include "account/player_info_manager.h"
#include "battle/control/me_manager.h"
#include "events/records.h"
#include "model/game_player.h"
#include "progression/records.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/records.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "support/client.h"

namespace {

struct PlayerOnline : ClientTest {
  void SetUp() override {
    // The cache is static, so cards from an earlier test would otherwise answer requests that this
    // one expects to reach the server.
    PlayerInfoManager::InfoCache.Clear();
    ASSERT_TRUE(EnterLobby());
  }
  // Looks the player up at each call instead of holding a reference, so it follows whatever record
  // is current.
  Player& Mine() { return *MeManager::MainPlayer(); }
};

TEST_F(PlayerOnline, PushesKeepTheRecordUpToDate) {
  // The cost of 100 Money exceeds the 50 there are, so that part is refused with this error.
  ExpectError("PlayerItemMinus out of range");
  Mine().ItemDict = {{PlayerItemType::Money, 50}, {PlayerItemType::Diamond, 10}};
  int items = 0, matches = 0;
  // Counts the item events: the refused Money raises none, the 5 Diamond taken raise one.
  Mine().OnPlayerItemUpdate.Add(this, [&](Player&, PlayerItemType, DCSourceOperate, int32_t) { ++items; });
  Mine().OnGameDataUpdate.Add(this, [&] { ++matches; });

  auto cost = New<PlayerAwardItemMsg>();
  cost->AwardDict = {{PlayerItemType::Money, 100}, {PlayerItemType::Diamond, 5}};
  server.Announce(MsgType::PLAYER_COST, cost);
  auto records = New<PlayerGameRecordDataMsg>();
  // Two records are sent, for modes 0 and 7, and one of them is expected to be kept.
  for (int32_t mode : {0, 7}) records->PlayerGameData.emplace_back(New<PlayerGameData>())->GameClassId = mode;
  server.Announce(MsgType::PLAYER_GAME_RECORD_DATA_UPDATE, records);
  auto pool = New<PlayerKeyPoolUpdateMsg>();
  pool->KeyPoolUpdateValue = 1200;
  pool->KeyPoolBuyTimes = 2;
  server.Announce(MsgType::PLAYER_KEY_POOL_UPDATE, pool);
  auto counts = New<DoubleIntMsg>();
  counts->Val1 = 4;
  server.Announce(MsgType::PLAYER_GAME_DATA_UPDATE, counts);

  // The push sent last raises this event, so the wait covers the ones announced before it as well.
  ASSERT_TRUE(WaitUntil([&] { return matches == 1; }));
  // Each item of a cost is booked by itself: Money stays at 50 although Diamond goes from 10 to 5.
  EXPECT_EQ(std::pair(Mine().Money(), Mine().Diamond()), std::pair(50, 5));
  EXPECT_EQ(items, 1);
  EXPECT_EQ(Mine().DataGameRecord.Count(), 1);
  EXPECT_EQ(Mine().KeyPoolBuyTimes, 2);
  EXPECT_EQ(Mine().DataEndCount, 4);
  EXPECT_GT(ConsoleInfoRecorder::Instance()->myKeyPoolAdd, 0);
}

TEST_F(PlayerOnline, TheFirstNameIsFreeAndARefusedOneChangesNothing) {
  // Client and server each hold a record of this player, and both need the empty name and the two
  // cards; otherwise they would disagree on what a change costs.
  for (auto* record : {&Mine(), &MeOnServer()}) {
    record->Name = "";
    record->CollectionDict.clear();
    // The entries are also kept by type, so both dictionaries are emptied together before the
    // cards are added.
    record->TypedCollectionDict.clear();
    record->ActiveCollection(9000, 25004, 2, {}, DCSourceOperate::Debug);
  }
  std::string heard;
  Mine().OnNameChanged.Add(this, [&] { heard += "event "; });
  auto change = [&](const char* name) {
    size_t before = heard.size();
    Mine().ChangeName(
        name, [&] { heard += "done "; }, [&](int32_t errCode) { heard += std::to_string(errCode) + ' '; });
    EXPECT_TRUE(WaitUntil([&] { return heard.size() > before; }));
  };
  // The name was empty, so this change takes no card; the next one replaces "Ann" and takes one of
  // the two.
  change("Ann");
  EXPECT_EQ(Mine().GetCollectionAmount(25004), 2);
  change("Bea");
  EXPECT_EQ(Mine().GetCollectionAmount(25004), 1);
  // From here on the server refuses. The error code is then the only thing heard, with no name
  // event, and name and cards stay as they were.
  server.answers[ReqType::PLAYER_CHANGE_NAME] = [](auto& call) { return call.Fail(ErrCode::PLAYER_NAME_DUPLICATE); };
  change("Cleo");
  EXPECT_EQ(heard, "event done event done 474 ");
  EXPECT_EQ(Mine().Name, "Bea");
  EXPECT_EQ(Mine().GetCollectionAmount(25004), 1);
}

TEST_F(PlayerOnline, CardsOfOthersAreFetchedAnewAfterThreeMinutes) {
  std::vector<List<int32_t>> asked;
  server.answers[ReqType::PLAYER_INFO_GET] = [&](LocalServer::Call& call) {
    auto rep = New<PlayerInfoGetResponse>();
    asked.emplace_back(Empty);
    auto wanted = call.Get("IdList");
    for (auto& id : wanted.AsArray()) {
      asked.back().push_back(static_cast<int32_t>(id.AsInteger()));
      // The id is noted as asked but gets no card, so the callback receives fewer cards than were
      // wanted.
      if (id.AsInteger() == 9) continue;  // whom the server doesn't know
      auto info = New<PlayerBriefInfo>();
      info->Id = asked.back().back();
      rep->BriefInfos.push_back(info);
    }
    return rep;
  };
  std::string got;
  auto get = [&](const List<int32_t>& ids) {
    // The dash marks a callback that hasn't run; an empty text would be a valid answer with no
    // cards.
    got = "-";
    PlayerInfoManager::GetInfos(ids, [&](const PlayerInfoManager::Infos& infos) {
      got.clear();
      for (auto& info : infos) got += std::to_string(info->Id) + ' ';
    });
    EXPECT_TRUE(WaitUntil([&] { return got != "-"; }));
    return got;
  };
  EXPECT_EQ(get({5, 9}), "5 ");
  // Card 5 is still in the cache, so the server is asked for 6 alone, as the list at the end
  // shows.
  EXPECT_EQ(get({5, 6}), "5 6 ");
  clock.Advance(PlayerInfoManager::InfoExpireTime - 1000);
  // One second before the limit both cards come from the cache, in the order of the request and
  // not in the order they were fetched.
  EXPECT_EQ(get({6, 5}), "6 5 ");
  // This second completes the expiry time, so card 6 is asked for again.
  clock.Advance(1000);
  EXPECT_EQ(get({6}), "6 ");
  EXPECT_EQ(asked, (std::vector<List<int32_t>>{{5, 9}, {6}, {6}}));
}

TEST_F(PlayerOnline, HisOwnCardTellsWhatHeHasJustChanged) {
  // The second round would show "Ann" again if his own card came from an earlier answer.
  for (const Text& name : {"Ann", "Bea"}) {
    Mine().Name = name;
    Ref<PlayerBriefInfo> own;
    PlayerInfoManager::GetInfo(Mine().Id, [&](auto& info) { own = info; });
    ASSERT_TRUE(WaitUntil([&] { return bool(own); }));
    EXPECT_EQ(own->Name, name);
    EXPECT_TRUE(own->Status->Online);
  }
}

TEST_F(PlayerOnline, AReplyWithAPlayerTwiceIsBroken) {
  auto rep = New<PlayerInfoGetResponse>();
  // Both cards start with the same id, and the list by id is built when the reply is read, which
  // Clone brings about. With ids 0 and 1 it has two entries; with 0 twice the reading throws
  // instead of dropping a card.
  rep->BriefInfos = {New<PlayerBriefInfo>(), New<PlayerBriefInfo>()};
  rep->BriefInfos[1]->Id = 1;
  EXPECT_EQ(Clone(rep)->InfoList.Count(), 2);
  rep->BriefInfos[1]->Id = 0;
  EXPECT_ANY_THROW(Clone(rep));
}
}  // namespace
