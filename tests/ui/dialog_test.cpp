#include "core/language_manager.h"
#include "core/time_manager.h"
#include "protocol/err_code.h"
#include "protocol/records.h"
#include "startup/own_errors.h"
#include "ui/dialogs/button3_dialog.h"
#include "ui/dialogs/confirm_dialog.h"
#include "ui/dialogs/delay_confirm_dialog.h"
#include "ui/dialogs/message_block.h"
#include "ui/dialogs/message_dialog.h"
#include "ui/dialogs/observe_award_confirm_dialog.h"
#include "ui/dialogs/watch_ad_dialogs.h"
#include "ui/err_utils.h"
#include "ui/ui_hooks.h"
#include "ui/windows.h"

namespace {

struct Dialogs : WindowTest {
  // An action that notes that it ran, and whether the window was still there.
  std::function<void()> Note(const char* what) {
    return [this, what] { heard += std::string(what) + (windows->GetTopWindow() ? " (open) " : " "); };
  }
  std::string Heard() { return std::exchange(heard, {}); }
  std::string heard;
};

TEST_F(Dialogs, RunOneActionHoweverTheyClose) {
  struct Case {
    const char* name;
    std::function<void()> open;
    std::map<std::string, std::string> heard;  // by what is pressed
  } cases[] = {
      {"confirm",
       [&] { ConfirmDialog::Popup("?", Note("yes"), Note("no")); },
       {{"ConfirmBtn", "yes "},
        {"CancelBtn", "no (open) "},
        {"outside", "no (open) "},
        {"escape", "no (open) "},
        {"all", "no (open) "}}},
      {"must",
       [&] { ConfirmDialog::Popup("?", Note("yes"), Note("no"), /*canClose=*/false); },
       {{"outside", ""}, {"escape", "no (open) "}, {"ConfirmBtn", "yes "}}},
      {"three",
       [&] { Button3Dialog::Popup("?", Note("yes"), Note("no"), Note("none")); },
       {{"YesBtn", "yes (open) "}, {"NoBtn", "no (open) "}, {"CancelBtn", "none (open) "}, {"escape", "none (open) "}}},
      {"message",
       [&] { MessageDialog::Popup("!", Note("seen")); },
       {{"CloseBtn", "seen (open) "}, {"outside", "seen (open) "}, {"escape", "seen (open) "}}},
      {"advert",
       [&] { WatchAdConfirmDialog::Popup({}, 1, Note("watch"), Note("no")); },
       {{"ConfirmBtn", "watch (open) "}, {"CancelBtn", "no (open) "}, {"escape", "no (open) "}}},
      {"reward",
       [&] { WatchAdRewardDialog::Popup({}, 1, Note("got")); },
       {{"CloseBtn", "got (open) "}, {"escape", "got (open) "}}},
  };
  for (auto& [name, open, presses] : cases) {
    for (auto& [press, expected] : presses) {
      open();
      if (press == "outside")
        TapOutside();
      else if (press == "escape")
        Escape();
      else if (press == "all")
        windows->CloseAll();
      else
        Tap(press);
      EXPECT_EQ(Heard(), expected) << name << " " << press;
      windows->CloseAll();
      Heard();
    }
  }
  EXPECT_EQ(OwnErrors(log), std::vector<std::string>());
}

TEST_F(Dialogs, AskAgainFromTheirOwnActions) {
  auto again = [&] { ConfirmDialog::Popup("again?", Note("yes"), Note("no")); };
  for (auto* press : {"ConfirmBtn", "CancelBtn", "escape"}) {
    ConfirmDialog::Popup("first?", again, again);
    if (std::string_view(press) == "escape")
      Escape();
    else
      Tap(press);
    ASSERT_TRUE(windows->IsWindowPopup("ConfirmDialog")) << press;
    EXPECT_EQ(Heard(), "") << press;
    Tap("ConfirmBtn");
    EXPECT_EQ(Heard(), "yes ") << press;
  }
  // A message's action runs once.
  MessageDialog::Popup("!", [&] { MessageDialog::Popup("!!", Note("seen")); });
  Tap("CloseBtn");
  EXPECT_TRUE(windows->IsWindowPopup("MessageDialog"));
  Tap("CloseBtn");
  windows->Close("MessageDialog");
  EXPECT_EQ(Heard(), "seen (open) ");
}

// Somebody may wait for the end of a question, as to leave a match that is lost. Another one mustn't cost him that.
TEST_F(Dialogs, AnAwaitedQuestionOutlastsOthers) {
  auto shown = [&] {
    auto* top = windows->GetTopWindow();
    return top ? top->node->Find("Content")->Get<Label>()->text : Text();
  };
  // Nobody waits for the last one. It is too long to be only a line that passes.
  const Text offline = "The connection was lost. The game tries to reach the server again for as long as it takes";
  MessageDialog::Popup("thrown out", Note("leave"));
  MessageDialog::Popup("busy");
  MessageDialog::Popup(offline);
  EXPECT_EQ(shown(), offline);
  Tap("CloseBtn");
  EXPECT_EQ(shown(), "thrown out");
  EXPECT_EQ(Heard(), "");
  MessageDialog::Popup("thrown out");  // The same is told only once.
  Tap("CloseBtn");
  EXPECT_EQ(Heard(), "leave (open) ");
  EXPECT_FALSE(windows->HasWindowPopup());

  ConfirmDialog::Popup("resume?", Note("resume"), Note("give up"));
  ConfirmDialog::Popup("buy?", Note("buy"));
  Tap("ConfirmBtn");
  EXPECT_EQ(Heard(), "buy (open) ");
  EXPECT_EQ(shown(), "resume?");
  ConfirmDialog::Popup("buy?", Note("buy"));
  windows->CloseAll();
  EXPECT_EQ(Heard(), "give up (open) ");
  ConfirmDialog::Popup("buy?", Note("buy"));
  Tap("ConfirmBtn");
  EXPECT_EQ(Heard(), "buy ");
}

// The confirm action is that of the question that was answered, not of the one that took its place.
TEST_F(Dialogs, WaitForTheirTurn) {
  ConfirmDialog::Popup("now?", Note("now"));
  ConfirmDialog::PopupQueue("later?", Note("later"));
  Tap("ConfirmBtn");
  EXPECT_EQ(Heard(), "now (open) ");
  Tap("ConfirmBtn");
  EXPECT_EQ(Heard(), "later ");
}

// A short message for whose end nobody waits is a line that leaves what lies below to the player.
TEST_F(Dialogs, AShortMessageIsInNobodysWay) {
  auto isLine = [&](std::string_view text) {
    windows->CloseAll();
    MessageDialog::Popup(text);
    return !windows->GetTopWindow()->node->Find("Panel")->IsActive();
  };
  EXPECT_TRUE(isLine("Saved"));
  EXPECT_TRUE(isLine("The author has changed the price. This is the new one."));
  EXPECT_FALSE(isLine("One can't read as much as this within the few seconds that such a line stays here"));
  windows->CloseAll();

  ConfirmDialog::Popup("?", Note("yes"), Note("no"));
  MessageDialog::Popup("Saved");
  Escape();
  EXPECT_EQ(Heard(), "no (open) ") << "the key is for the window below";
  EXPECT_FALSE(windows->HasWindowPopup());

  ConfirmDialog::Popup("?", Note("yes"), Note("no"));
  MessageDialog::Popup("Saved");
  Frames(0.1);
  auto* dialog = windows->FindOpen("ConfirmDialog");
  float headTop = dialog->node->Find("Panel")->rect->WorldCorners()[1].y;
  EXPECT_GE(windows->GetTopWindow()->node->Find("Line")->rect->WorldCorners()[0].y, headTop) << "it covers the head";
  TapOutside();
  EXPECT_EQ(Heard(), "no (open) ") << "the touch is for the dialog";
  EXPECT_FALSE(windows->IsWindowPopup("ConfirmDialog"));

  MessageDialog::Popup("Saved");
  ConfirmDialog::Popup("?", Note("yes"), Note("no"));
  Frames(0.1);
  EXPECT_FALSE(windows->FindOpen("MessageDialog")) << "it gives way to a window that opens";
  windows->CloseAll();

  MessageDialog::Popup("Saved");
  auto* page = windows->Popup("MessageDialogEx");
  page->Get<PopupWindow>()->myFullscreen = true;
  Frames(0.2);
  windows->Close(*page);
  Frames(0.2);
  EXPECT_FALSE(windows->HasWindowPopup()) << "it doesn't come up again behind a page";

  MessageDialog::Popup("Saved");
  Frames(4);
  EXPECT_FALSE(windows->HasWindowPopup());
}

TEST_F(Dialogs, CountDownBeforeTheyLetGo) {
  DelayConfirmDialog::Popup("read", Note("read"), 3);
  auto button = scene->Find("ConfirmBtn");
  auto label = [&] { return button->Get<Label>()->text; };
  EXPECT_EQ(label(), "confirm(3)");
  Tap("ConfirmBtn");
  EXPECT_EQ(Heard(), "");
  Frames(1);
  EXPECT_EQ(label(), "confirm(2)");
  // It goes on below another window.
  windows->Popup("MessageDialog");
  windows->GetTopWindow()->myFullscreen = true;
  Frames(3);
  EXPECT_FALSE(button->IsActive());
  windows->GetTopWindow()->myFullscreen = false;
  windows->CloseLast();
  Frames(0.1);
  EXPECT_EQ(label(), "confirm");
  Tap("ConfirmBtn");
  EXPECT_EQ(Heard(), "read ");
}

TEST_F(Dialogs, RememberNotToAsk) {
  UiHooks::SetObserveAwardQuiet = Note("quiet");
  ObserveAwardConfirmDialog::Popup2("?", Note("give"));
  Tap("ConfirmBtn");
  EXPECT_EQ(Heard(), "give quiet ");
  ObserveAwardConfirmDialog::Popup2("?", Note("give"));
  Tap("Toggle");
  Tap("ConfirmBtn");
  EXPECT_EQ(Heard(), "give ");
  UiHooks::SetObserveAwardQuiet = {};
}

TEST_F(Dialogs, BlocksStayUntilTheyAreClosed) {
  auto block = MessageBlock::Popup("wait");
  TapOutside();
  Escape();
  EXPECT_TRUE(windows->IsWindowPopup("MessageBlock"));
  block->SetMsg("still waiting");
  EXPECT_EQ(scene->Find("Text")->Get<Label>()->text, "still waiting");
  block->Close();
  EXPECT_FALSE(windows->HasWindowPopup());
}

TEST_F(Dialogs, ABanTellsItsHoursAndReasonAsFarAsItIsKnown) {
  LanguageManager::ErrorCodes = ErrCode::List();
  TextFiles files{{"text_launch.csv", "string,string\nkey,zh_CN\nPLAYER_BAN_GAME,\"{0} hours, {1}\"\n"}};
  LanguageManager::LaunchInit();
  TimeManager::HandleServerTime(1'000'000'000, /*forceReset=*/true);
  auto shown = [&](List<Text> told) {
    auto rep = New<StringArrayResponse>();
    rep->List = std::move(told);
    ErrUtils::ShowBanWindow(ErrCode::PLAYER_BAN_GAME, rep);
    auto& dialog = *windows->GetTopWindow()->node;
    Text text = dialog.Find(dialog.name == "MessageDialogEx" ? "Text" : "Content")->Get<Label>()->text;
    windows->CloseAll();
    return text;
  };
  EXPECT_EQ(shown({"1005400500", "cheating"}), "1.50 hours, cheating");
  for (auto& told : {List<Text>{"1005400500"}, List<Text>{"soon", "cheating"}, List<Text>{"", "cheating"}})
    EXPECT_EQ(shown(told), "{0} hours, {1}");
}

}  // namespace
