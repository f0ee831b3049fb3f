/*
 * Lets a test use the events as a player does, through the client's own panels, and then compare
 * what the client believes with what the server holds. Helpers that press buttons or send requests
 * let the game run on until the result shows, so they need a client already in the lobby. Others
 * move the clock or the server's record to bring a player back after an absence, or alter the
 * server's replies.
 */
#pragma once

#include "collection/screens/reward_dialogs.h"
#include "events/event_requests.h"
#include "events/screens/event_panel.h"
#include "server/events.h"
#include "shop/screens/chest_dialog.h"
#include "support/client_match.h"

struct EventsTest : ClientMatchTest {
  using Ints = List<int32_t>;
  static constexpr int64_t kDay = 86'400'000;
  static CelebrationInfo& Row(int32_t id) { return *CelebrationManager::GetInfo(id); }
  static bool IsRed(int32_t id) { return RedPointManager::Instance()->GetTrigger(static_cast<RedPointTrigger>(id)); }

  // Scrolls its button into sight, and presses it.
  void OpenPage(int32_t id) {
    // Pressed only if the panel is not yet open, so that pages can be opened one after another.
    if (!FindVisible("CelebrationPanel")) Click("EventsBtn");
    Click(Row(id).IsNotice ? "NoticePageTab" : "CelPageTab");
    Wait(0.1);
    Node* button = FindVisible(Format("Event{0}", id));
    ASSERT_TRUE(button) << id << " is not listed";
    // Moves the list up so that the button lies 560 below its top: one at y -900 gives 340.
    // Buttons higher than that leave the list at 0.
    button->Parent()->rect->SetPosition({0, std::max(-button->LocalPosition().y - 560, 0.f)});
    Click(*button);
    Wait(0.3);
  }
  // Closes the dialogs of rewards. Returns whether there was one.
  bool TakesRewards(double within = 15) {
    auto dialog = []() -> Component* {
      if (auto chest = World::FindComponent<ChestRewardDialog>()) return chest.get();
      return World::FindComponent<CollectionRewardDialog>().get();
    };
    bool shown = WaitUntil(dialog, within);
    // One dialog can follow another, so after each closing it waits a little and looks again.
    for (; dialog(); Wait(0.2)) WindowManager::Instance()->Close(*dialog()->node);
    return shown;
  }
  void ExpectSameBelongings() {
    Wait(0.2);
    EXPECT_EQ(Me().Money(), MeOnServer().Money());
    EXPECT_EQ(Me().Diamond(), MeOnServer().Diamond());
    // Compares only the number of entries, which reveals things that the client alone has. The
    // loop below goes through the server's entries and compares amounts.
    EXPECT_EQ(Me().CalcAmountDict({CollectionType::Celebration, CollectionType::Chest}).size(),
              MeOnServer().CalcAmountDict({CollectionType::Celebration, CollectionType::Chest}).size());
    for (auto& [index, entry] : MeOnServer().CollectionDict)
      EXPECT_EQ(Me().GetCollectionAmount(entry->Id), MeOnServer().GetCollectionAmount(entry->Id)) << entry->Id;
  }
  int32_t Answer(int32_t reqType, const Payload& payload) {
    // Stands for "no answer yet", and is also what the caller gets if none comes in time.
    int32_t answer = -1;
    GameNetUtils::PlayerRPC(reqType, payload, [&](int32_t errCode) { answer = errCode; });
    WaitUntil([&] { return answer != -1; });
    return answer;
  }
  void ComesBackAfter(int64_t ms) {
    // The clock leaps while no client runs, so the new one meets the later time at its start.
    App::Close();
    clock.Advance(ms);
    Start();
    ASSERT_TRUE(EnterLobby());
  }
  void ComesBackAfterAMonth() {
    ASSERT_TRUE(EnterLobby());
    Wait(3);  // until the lobby's requests are answered
    server.DropConnections();
    ASSERT_TRUE(WaitUntil([&] { return !server.IsOnline(Me().Id); }, 2));
    // Changed only once the server counts the player as gone, and before the client is back: the
    // clock stays, and the last visit moves 30 days into the past.
    MeOnServer().LastConnectTime -= 30 * kDay;
    ASSERT_TRUE(WaitFor("ReturnGiftPanel"));
    Wait(0.5);
    SavePicture("return_gift");
    Click("ReturnGiftPanel/Btn");
    EXPECT_TRUE(TakesRewards());
  }
  void CloseAboveThePanel() { CloseWindowsAbove(CelebrationTotalPanel::Instance()->node); }
  // The server's answer to this request is what `change` makes of it.
  template <class Reply>
  void Tamper(int32_t reqType, std::function<void(Reply&)> change) {
    server.answers[reqType] = [this, reqType, change](auto& call) {
      // The real handler still does its work on the server; only the reply is altered. This holds
      // for each later request of the type.
      auto reply = Handlers::All().at(reqType)(server, call);
      change(reply.template To<Reply>());
      return reply;
    };
  }
};
