// A curious player: behind each button of the lobby he presses all that he can reach, each once, and leaves every
// window again. Whatever is logged as an error on the way fails the test, and so does a button that he never can reach.

#include <regex>

#include "battle/match/lobby_manager.h"
#include "client/agreement.h"
#include "collection/screens/item_parts.h"
#include "engine/draw/screen.h"
#include "engine/input.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphic.h"
#include "engine/ui/node_rect.h"
#include "progression/screens/rank_panels.h"
#include "progression/screens/season_panels.h"
#include "protocol/source_operate.h"
#include "server/rewards.h"
#include "shop/screens/chest_dialog.h"
#include "shop/screens/chest_panels.h"
#include "spectating/screens/game_observe_ui.h"
#include "support/client_match.h"
#include "ui/dialogs/button3_dialog.h"
#include "ui/windows/bottom_dialog_manager.h"
#include "ui/windows/window_name.h"

namespace {

// Each has a tour of its own; all other buttons of the lobby share that of "LobbyUI".
const std::string kEntries[] = {"ProfileBtn",  "RankBtn",      "ShopBtn",     "HeroesBtn",  "WeaponsBtn",
                                "BagBtn",      "InstituteBtn", "SpraysBtn",   "EventsBtn",  "BattlePassBtn",
                                "TasksBtn",    "FriendsBtn",   "GuildBtn",    "RankingBtn", "TournamentBtn",
                                "SpectateBtn", "ChatLine",     "BossBtn",     "PrivateBtn", "TeamHallBtn",
                                "PlayBtn",     "MailBtn",      "SettingsBtn", "LobbyUI"};

// A player who opens windows and leaves them again.
class Visitor : public ClientMatchTest {
 protected:
  // The window in front; null when none is open.
  static Node* Top() {
    auto windows = WindowManager::Instance();
    return windows && windows->GetTopWindow() ? windows->GetTopWindow()->node : nullptr;
  }

  // Rows of a list have the same path, and so count as one.
  static std::string PathOf(const Node& node) {
    return &node == Top() || !node.Parent() ? node.name : PathOf(*node.Parent()) + '/' + node.name;
  }

  // Whether no corner of the button can be touched. A twin in the same place that takes its touches covers nothing, and
  // what only shows something can't be covered.
  static bool IsCovered(const Node& node) {
    if (auto graphic = node.Get<Graphic>(); graphic && !graphic->touchable) return false;
    return std::ranges::none_of(node.rect->WorldCorners(), [&](auto& corner) {
      Node* top = Pointers::NodeUnder(Canvas::ToScreen(corner) * 0.9f + CenterOf(node) * 0.1f);
      return top && (top->IsBelow(node) || (top->Parent() == node.Parent() && CenterOf(*top) == CenterOf(node)));
    });
  }

  bool IsReached(Selectable& button) {
    if (!button.node->rect || !button.IsInteractable()) return false;
    Vector2 center = CenterOf(*button.node);
    bool isReached = ClientTest::IsTouchable(*button.node);
    if (button.node->GetAbove<Mask>()) return isReached;  // The player may scroll to it.
    EXPECT_TRUE(center.x >= 0 && center.y >= 0 && center.x <= Screen::Width() && center.y <= Screen::Height())
        << PathOf(*button.node) << " is off the screen";
    if (FindVisible("Windows/Blocker")) return isReached;  // A request keeps off all touches for a moment.
    bool& wasEverReached = myEverReached[PathOf(*button.node)];
    if (isReached || !IsCovered(*button.node)) wasEverReached = true;
    return isReached;
  }

  // A page that covers the whole screen opens over all windows, and closes again. For a player this is the page of a
  // team that invites him, or one that was long in coming.
  void CoverWindows() {
    static constexpr std::string_view kPage = "CoveringPage";
    if (!myPage) {
      myPage = Node::MakeTemplate("Shape");
      myPage->Add<PopupWindow>()->myFullscreen = true;
      NodeRect::Of(*myPage);
    }
    WindowManager::SetLoadAssetDelegate([this](std::string_view name) {
      return name == kPage ? myPage.get() : WindowManager::LoadAssetFromResource(name);
    });
    WindowManager::Instance()->Popup(kPage);
    Wait(0.1);
    if (auto windows = WindowManager::Instance()) windows->Close(kPage);
    Step();
  }

  // Leaves the window in front: by the back key if there is one, else by a touch, as often as an animation may ask for.
  bool Leaves() {
    Weak<Node> window = Top();
    for (int tries = 0; tries < 12 && window == Top(); ++tries) {
      if (myHasBackKey) PressBack();
      Wait(0.5);
      if (window && window->IsActive() && window != Top()) {
        if (Top()->Get<ConfirmDialog>())
          Click("ConfirmDialog/ConfirmBtn");
        else if (Top()->Get<Button3Dialog>())
          Click("Button3Dialog/NoBtn");  // A drawing isn't saved.
        Wait(0.5);
      }
      if (!window || window != Top()) return true;
      Input::Press({Screen::Width() / 2.f, 30});
      Input::Release();
      Wait(1);
      for (auto* button : window == Top() ? window->GetAll<Button>() : std::vector<Button*>()) {
        if (tries > 3 && window == Top() && IsReached(*button)) {
          Click(*button->node);
          Wait(0.5);
        }
      }
    }
    return window != Top();
  }

  bool myHasBackKey = true;                   // Not all phones have one.
  std::map<std::string, bool> myEverReached;  // by the path of a button
  std::unique_ptr<Node> myPage;               // template of the page that covers windows
};

// The tours find no button for these windows.
TEST_F(Visitor, FindsBackThoughAPageCoversAWindowThatOpensByItself) {
  constexpr int32_t kChest = 1;
  auto gold = ItemParts::SingleReward(static_cast<int32_t>(PlayerItemType::Money), 10);
  auto open = [](std::string_view name) { return [=] { WindowManager::Instance()->Popup(name); }; };
  const std::function<void()> openers[] = {
      [&] { ChestRewardDialog::DoShowChestOpenResult(kChest, gold, /*count=*/1); },
      [&] { ChestRewardDialog::DoShowChestOpenResult(kChest, gold, /*count=*/2); },
      [&] { WindowManager::Open<NiuDanRewardPanel>()->Init(kChest, gold); },
      [&] { WindowManager::Open<NewSeasonParentPanel>()->Init(gold, /*preRank=*/2, /*preScore=*/1); },
      [] { RankChangePanel::PopupIfChanged(/*preScore=*/1, /*curScore=*/2, /*preRank=*/1, /*curRank=*/1, {}); },
      [] { BottomDialogManager::Popup(1); },
      MessageDialogObserve::Popup,
      open(WindowName::BATTLE_LEVEL_UP_PANEL),
      open(WindowName::LEVEL_UP_PANEL),
      open(WindowName::UNLOCK_BLACK_MARKET_PANEL),
  };
  myHasBackKey = false;
  ASSERT_TRUE(EnterLobby());
  Wait(3);
  CloseWindowsAbove();
  for (double moment : {0.05, 0.5, 1.5}) {
    for (auto& opener : openers) {
      opener();
      Wait(moment);
      ASSERT_TRUE(Top());
      std::string name = Top()->name;
      CoverWindows();
      for (int windows = 0; Top() && windows < 5; ++windows)
        ASSERT_TRUE(Leaves()) << Top()->name << " can't be left, after " << moment << " seconds of " << name;
      ASSERT_FALSE(Top()) << name;
    }
  }
}

class Tour : public Visitor, public testing::WithParamInterface<std::tuple<std::string, std::string>> {
 protected:
  static constexpr int kMostPresses = 150;
  const std::string entry = std::get<0>(GetParam());
  const std::string language = std::get<1>(GetParam());

  // The scene changes when the game server has answered, which may be in the middle of any step.
  bool StaysInLobby() {
    return World::SceneName() == "NewLobby" && !server.Get<GameService>().MatchOf(Me().Id) &&
           ConnectManager::Instance()->GameStatus == GameConnectStatus::NoneLink;
  }

  // Into the lobby, from the login or from a match that the player has had a look at.
  bool ComesBack() {
    if (World::SceneName() == "Login") return EnterLobby();
    if (!WaitUntil([] { return MyGame::Instance() && MyGame::Instance()->myInited; }, 20)) return false;
    Wait(0.5);
    LobbyManager::ExitToLobby();
    if (!WaitForScene("NewLobby")) return false;
    Wait(1);
    return true;
  }

  // The buttons in a panel, a group or a row stay in it, at least by their middle; lists that scroll aside. A window
  // that has grown a row too many is found by that.
  static void ExpectButtonsInTheirBoxes(Node& window) {
    constexpr float kOverhang = 4;  // pixels
    for (auto* button : window.GetAll<Selectable>()) {
      auto* box = button->node->rect ? BoxAround(*button->node) : nullptr;
      if (!box) continue;
      auto corners = box->rect->WorldCorners();
      Vector2 lowerLeft = Canvas::ToScreen(corners[0]);
      Vector2 upperRight = Canvas::ToScreen(corners[2]);
      Vector2 middle = CenterOf(*button->node);
      auto isBetween = [](float value, float one, float other) {
        return value > std::min(one, other) - kOverhang && value < std::max(one, other) + kOverhang;
      };
      EXPECT_TRUE(isBetween(middle.x, lowerLeft.x, upperRight.x) && isBetween(middle.y, lowerLeft.y, upperRight.y))
          << PathOf(*button->node) << " hangs out of " << PathOf(*box);
    }
  }

  // Null where a list scrolls, or nothing of that kind is around it.
  static Node* BoxAround(const Node& node) {
    for (auto* above = node.Parent(); above && above->rect && !above->Get<Mask>(); above = above->Parent()) {
      auto picture = above->Get<Picture>();
      if (!picture || !picture->IsEnabled() || picture->sprite) continue;
      if (picture->box == BoxStyle::Panel || picture->box == BoxStyle::Group || picture->box == BoxStyle::Row)
        return above;
    }
    return nullptr;
  }

  // Buttons before tabs, then those that lead away, and those that close the window last. The duel that every player's
  // card offers is left to its own test: it would take him away from the middle of most tours.
  Node* NextButton(Node& within) {
    static const std::regex closes("Close|Back|Cancel");
    static const std::regex leadsAway("Start|Ready|RowComplete|Exit|TryBtn");
    enum Turn { Buttons, Tabs, ThoseLeadingAway, ThoseClosing, Never };
    Node* next = nullptr;
    Turn turnOfNext = Never;
    for (auto* button : within.GetAll<Selectable>()) {
      auto* node = button->node;
      bool isTab(node->Get<Toggle>());
      if ((!isTab && !node->Get<Button>()) || myPressed.contains(PathOf(*node))) continue;
      bool isDuel = within.name == "SoloChallengePanel" && node->name == "Btn";
      bool hasOwnTour = std::ranges::count(kEntries, node->name) > 0;
      if (Top() ? isDuel : hasOwnTour) continue;

      Turn turn = isTab ? Tabs : Buttons;
      if (std::regex_search(node->name, leadsAway)) turn = ThoseLeadingAway;
      if (std::regex_search(node->name, closes)) turn = ThoseClosing;
      if (IsReached(*button) && turn < turnOfNext) {
        turnOfNext = turn;
        next = node;
      }
    }
    return next;
  }

  // In the English tours a page covers each new window at some moments of its opening.
  void AwaitWindow() {
    bool wasCovered = false;
    for (double pause : {0.0, 0.2, 0.5}) {
      Wait(pause);
      if (language != "en_US" || !Top() || mySeen.contains(Top()->name)) continue;
      CoverWindows();
      wasCovered = true;
    }
    if (wasCovered) Wait(1);                                       // Its parts pop up once more.
    WaitUntil([] { return !FindVisible("Windows/Blocker"); }, 1);  // A window may open only with a reply.
  }

  void Press(Node& button) {
    std::string path = PathOf(button);
    bool isTab(button.Get<Toggle>());
    myPressed.insert(path);
    LogUtils::Info("tour: {}", path);
    Click(button);
    AwaitWindow();
    ExpectTheSameRecord();
    if (isTab) SavePicture(fmt::format("{}_{}_{}", language, entry, myPressed.size()));
  }

  // So that he can buy what he sees.
  void MakeRich() {
    constexpr int32_t kGold = 1;
    constexpr int32_t kDiamonds = 5;
    GiveByPush(server, MeOnServer(), {{kGold, 90'000}, {kDiamonds, 90'000}}, DCSourceOperate::Debug);
    Wait(0.5);
  }

  // Whatever a press has changed in the player's record has changed on both sides.
  void ExpectTheSameRecord() {
    Wait(0.2);
    if (!StaysInLobby() || ConnectManager::Instance()->Status != ConnectStatus::Success) return;
    for (auto& difference : Agreement::Differences(Me(), MeOnServer())) ADD_FAILURE() << difference;
  }

  // Opens a window from the lobby.
  void Enter() {
    if (entry != "LobbyUI") {
      Click(entry);
      return AwaitWindow();
    }
    Wait(0.7);
    if (!Top() && !NextButton(*FindVisible(entry))) {  // The lobby's menu folds after each choice.
      Click("MoreBtn");
      Wait(0.7);
    }
    if (Top()) return;
    auto* button = NextButton(*FindVisible(entry));
    if (button) Press(*button);
  }

  std::set<std::string> myPressed;  // the paths of buttons
  std::set<std::string> mySeen;     // the names of windows
};

TEST_P(Tour, BreaksNothingAndFindsBack) {
  KeyValueStore::SetText(LanguageManager::LANGUAGE, language);
  Restart();
  ASSERT_TRUE(EnterLobby());
  if (language == "en_US") MakeRich();
  size_t pressedBefore = SIZE_MAX;  // when the lobby was last without a window
  for (int steps = 0; !HasFatalFailure(); ++steps) {
    if (!StaysInLobby()) ASSERT_TRUE(ComesBack()) << World::SceneName();
    bool isTired = steps >= kMostPresses;
    if (!Top()) {
      bool hasPressedAll = myPressed.size() == pressedBefore;
      if (isTired || hasPressedAll) break;
      pressedBefore = myPressed.size();
      Enter();
      continue;
    }
    if (mySeen.insert(Top()->name).second) {
      SavePicture(fmt::format("{}_{}_{}", language, entry, Top()->name.substr(Top()->name.rfind('/') + 1)));
      ExpectButtonsInTheirBoxes(*Top());
    }
    if (auto* button = isTired ? nullptr : NextButton(*Top()))
      Press(*button);
    else
      ASSERT_TRUE(Leaves()) << Top()->name << " can't be left";
    ASSERT_LT(steps, 2 * kMostPresses) << "windows open without end";
  }
  EXPECT_FALSE(mySeen.empty()) << "it opens nothing";
  for (auto& [path, reached] : myEverReached) EXPECT_TRUE(reached) << path << " is always covered";
}

INSTANTIATE_TEST_SUITE_P(, Tour, testing::Combine(testing::ValuesIn(kEntries), testing::Values("zh_CN", "en_US")),
                         [](auto& info) { return std::get<0>(info.param) + "_" + std::get<1>(info.param); });

}  // namespace
