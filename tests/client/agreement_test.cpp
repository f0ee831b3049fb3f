// The client holds and shows what the server holds, whatever happens to the player. TEST_SEED gives other matches.
//
// Three questions find what no test of a single feature looks for:
// - In a match: do the records and the scene fit what the server has?
// - Does the screen of a match show the same as that of a player who has just come in?
// - In the lobby: does a window that stays open show the same as one that opens now?

#include "client/agreement.h"

#include "client/wild_match.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphic.h"
#include "game_server/modes.h"
#include "net/net_clock.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "server/rewards.h"
#include "social/records.h"
#include "startup/my_scene_manager.h"
#include "ui/refresh_time.h"

namespace {

// ---- what the player sees

using Seen = std::multiset<std::string>;  // one line for each text, picture and button

// Walks the tree downwards and grows the path by one name at a time. A hidden or faded node ends
// the walk there, so nothing below it is seen, even if its own parts are enabled. Each group's
// alpha is judged alone, not multiplied by those above. Siblings of the same name give the same
// path, which is why the lines are kept in a multiset.
void AddSeen(const Node& node, const std::string& path, Seen& seen) {
  constexpr float kFaintest = 0.1f;
  auto group = node.Get<CanvasGroup>();
  if (!node.IsActive() || (group && group->alpha < kFaintest)) return;

  std::string name = path + '/' + node.name;
  auto isSeen = [](auto& graphic) { return graphic && graphic->IsEnabled() && graphic->color.a > kFaintest; };
  if (auto label = node.Get<Label>(); isSeen(label) && !label->text.empty())
    seen.insert(name + " says " + std::string(label->text));
  // The address stands for the picture, so two looks only agree if both hold the same sprite
  // object. Rounding hides tiny moves of a bar: 0.501 and 0.504 are both 0.50.
  if (auto picture = node.Get<Picture>(); isSeen(picture))
    seen.insert(fmt::format("{} shows {} {:.2f}", name, fmt::ptr(picture->sprite.get()), picture->fillAmount));
  // Needs no visible graphic: an active button counts even where it is only a touch area.
  if (auto button = node.Get<Selectable>())
    seen.insert(fmt::format("{} takes touches: {}", name, button->IsInteractable()));
  for (auto* child : node.Children()) AddSeen(*child, name, seen);
}

// The path ends at the first space: "/Shop/Price says 20" gives "/Shop/Price". So a space within a
// node's name would cut the path short there.
std::string PathOf(const std::string& line) { return line.substr(0, line.find(' ')); }

// The lines that only one of the two has, but for those about a restless path.
std::vector<std::string> Differences(const Seen& before, const Seen& anew, const std::set<std::string>& restless) {
  std::vector<std::string> all;
  auto add = [&](const char* sign, const Seen& lines, const Seen& others) {
    std::vector<std::string> rest;
    // Both sides are sorted, as a multiset is, and copies count: a line that stands three times
    // here and once there leaves two. A text that has changed comes out twice, once under each
    // sign.
    std::ranges::set_difference(lines, others, std::back_inserter(rest));
    for (auto& line : rest)
      if (!restless.contains(PathOf(line))) all.push_back(sign + line);
  };
  // The signs hold no slash, and each path begins with one. Callers rely on this when they cut the
  // sign off at the first slash.
  add("no more seen anew: ", before, anew);
  add("only seen anew: ", anew, before);
  return all;
}

// Parts that may differ, and why.
bool MayLookDifferent(const std::string& line) {
  // The first part is looked for anywhere in the line, the text of a label included. A slash at
  // its end matters: "/Messages/" covers what lies below that node, but not the node's own line.
  // The second part is only for the reader.
  static constexpr std::pair<const char*, const char*> kAllowed[] = {
      {"MapBtn", "the player chooses the size of the map anew"},
      {"/RemainTimeText", "counts down"},
      {"/DailyNextRefreshTime", "likewise"},
      {"/GameUISlot/", "the match goes on while he comes back: scores, rounds, the fog"},
      {"/Messages/", "likewise"},
      {"/Fog", "likewise: on the mini-map"},
      {"/OwnHealth", "likewise"},
      {"/PlanePoint", "likewise: the airship is only passing"},
      {"MapImage/Supply", "likewise: a broken supply box comes back"},
      {"/SafeLine", "likewise: the next circle is a smaller one, and he may be outside of it"},
      {"/WeaponPoint", "likewise: a weapon that has lain there for long is taken away"},
      {"/AngerSlider", "likewise"},
      {"/HammerPoint", "likewise"},
      {"/Charge/", "likewise"},
      {"/HPText", "likewise"},
      {"/NumberSlot/", "likewise"},
      {"/AttachSlot/Gems/", "likewise: a new gem comes to whoever stands beside it"},
      {"/MainNode/Name", "likewise: names that would lie upon others are hidden"},
      {"/Blink", "blinks"},
      {"/Speech", "passes"},
      {"/MsgList", "the player has opened it"},
      {"/RichestPoint", "comes with the next action of anybody"},
      {"Tab/RedObj", "the player has seen what was new"},
      {"/BagItem/", "likewise: new things stand first until then"},
      {"/KitCard/NewObj", "likewise"},
      {"/WorkshopBtn/Mark", "tells of full essences when it is shown, not in the middle of a visit"},
      {"/InstituteBtn/Mark", "likewise"},
      {"/MemberGrid/Member/StatusText", "each time another guild stands first among the recommended ones"},
  };
  return std::ranges::any_of(kAllowed, [&](auto& part) { return line.find(part.first) != line.npos; });
}

// ---- in a match

class AgreementInMatch : public WildMatch, public testing::WithParamInterface<int32_t> {
 protected:
  // Must be called through ASSERT_NO_FATAL_FAILURE, as a failed ASSERT in here only leaves this
  // method, with the hero still halted.
  void ComeBack() {
    HeroOnServer().AddStatus(MyActionType::Halt, -1);  // A robot would play for him meanwhile.
    server.DropGameConnections();
    NetClock::Advance(20);  // The client misses the link at once.
    // Without this wait, the next one could be content with the old link, which the client still
    // believes in, and no return would be tested.
    WaitUntil([&] { return !IsInTouch(); }, 20);
    ASSERT_TRUE(WaitUntil([&] { return IsInTouch() && Hero(); }, 60));
    HeroOnServer().EndAction(MyActionType::Halt);
    Wait(5);
  }
  // What the player's screen shows of a fighter. The actions also tell what it holds, rides or hides in.
  struct State {
    int32_t id, level, itemsInBag;
    Vector3 place;
    std::multiset<MyActionType> actions;
    // Comparing two lists of these also asks for the same number of fighters in the same order. A
    // place may be off by 1, so that a little push doesn't count as a change.
    bool operator==(const State& other) const {
      return std::tie(id, level, itemsInBag, actions) ==
                 std::tie(other.id, other.level, other.itemsInBag, other.actions) &&
             sim::Distance(place, other.place) <= 1;
    }
  };
  // Read from the match itself and not from the screen. So if two of these differ, the game has
  // moved on, and the two screens can't be compared fairly.
  std::vector<State> StatesOfAll() {
    std::vector<State> states;
    for (auto* fighter : Mine().fighters) {
      if (fighter->info.IsVehicle && !fighter->info.RideInfo.CanRide) continue;  // It always drives about.
      // The actions start empty and are filled in by the loop below. They are a multiset, so the
      // order in which they began doesn't matter.
      auto& state = states.emplace_back(fighter->Id(), fighter->self.Level, fighter->self.Bag.Count(), fighter->Pos());
      for (auto& action : fighter->self.ActionHandler->Actions) state.actions.insert(action->ActionType);
    }
    return states;
  }
  // Goes down from the roots only as far as the first node with a rect and leaves the rest to
  // AddSeen. So no part is counted twice, and paths begin at that node, without the names of those
  // above it. The order of the walk is of no account, as the result is sorted.
  static Seen OnScreen() {
    Seen seen;
    std::vector<Node*> waiting = World::Roots();
    while (!waiting.empty()) {
      Node* node = waiting.back();
      waiting.pop_back();
      if (!node->IsActive()) continue;
      if (node->rect)
        AddSeen(*node, "", seen);
      else
        for (auto* child : node->Children()) waiting.push_back(child);
    }
    return seen;
  }
};

TEST_P(AgreementInMatch, OfBothSides) {
  ASSERT_TRUE(EnterLobby() && EnterMatch(OrderOf(GetParam())));
  // The delay and the loss begin only now, so they trouble the match but not the way into it.
  server.gameDelayMs = 60;
  server.gameLossPercent = 1;
  Agreement agreement(/*patience=*/2);
  LiveFor(30, [&](double seconds) { agreement.Look(Mine(), seconds); });
  for (auto& fault : agreement.Faults()) ADD_FAILURE() << fault;
}

// Takes three screens: one from before the link is lost and one after each of two returns. What
// differs between the two fresh ones is restless by itself; only other differences between the
// first two are faults.
TEST_P(AgreementInMatch, OfTheScreenWithANewOne) {
  ASSERT_TRUE(EnterLobby() && EnterMatch(OrderOf(GetParam())));
  LiveFor(20);
  // MatchOf has to come first: Mine() is asked only when there is still a match.
  if (!games.MatchOf(Me().Id) || Mine().phase != sim::Match::Phase::Playing) GTEST_SKIP() << "it is over";
  Mine().peace = true;
  if (!WaitUntil([&] { return IsInTouch() && Hero() && HeroOnServer().Alive(); }, 30)) GTEST_SKIP() << "he is out";
  StopRobots();
  Wait(14);  // The statuses run out.
  if (!IsInTouch()) GTEST_SKIP() << "it is over";
  HeroOnServer().FillAnger();                                     // It would grow while he is away.
  for (auto* fighter : Mine().fighters) fighter->AnnouncePose();  // Some have rolled a little further on the screen.
  if (FindVisible("StoreMenu/CloseBtn")) Click("StoreMenu/CloseBtn");  // The player has opened it.
  WindowManager::Instance()->CloseAll();                               // Likewise, as the choice of another hero.
  Wait(1);
  if (!IsInTouch() || FindVisible("StoreMenu")) GTEST_SKIP() << "it is over, or a new round has opened the counters";

  auto before = OnScreen();
  auto states = StatesOfAll();
  ASSERT_NO_FATAL_FAILURE(ComeBack());
  // Only the first absence needs this check. A change during the second one can only make more
  // paths restless, which hides differences but never invents one.
  if (StatesOfAll() != states) GTEST_SKIP() << "a new round has begun, or somebody has changed";
  auto anew = OnScreen();
  ASSERT_NO_FATAL_FAILURE(ComeBack());
  std::set<std::string> restless;
  // If a label says 9 in one fresh screen and 8 in the next, the line is "no more seen anew:
  // /GameUI/Clock says 9". The cut at the slash and PathOf leave "/GameUI/Clock", and whatever
  // that node shows is then ignored.
  for (auto& line : Differences(anew, OnScreen(), {})) restless.insert(PathOf(line.substr(line.find('/'))));
  for (auto& line : Differences(before, anew, restless))
    if (!MayLookDifferent(line)) ADD_FAILURE() << line;
}

// The names of the tests are made of the ids, and googletest wants them unique, so no id may stand
// here twice.
INSTANTIATE_TEST_SUITE_P(, AgreementInMatch,
                         testing::Values(kTeamMatch, kFreeFight, kArena, kBombMatch, kTraining, kStarMatch, kGemMatch,
                                         kRoyale, kCastleMatch, kLawnBall, kBossMatch, kTagDuel, kRelay, kTeamRoyale),
                         [](auto& info) { return "Game" + std::to_string(info.param); });

// ---- in the lobby

// The parameter names the buttons that lead to the window, one after the other.
class AgreementOfWindows : public ClientMatchTest, public testing::WithParamInterface<std::string> {
 protected:
  static Node* Top() {
    auto top = WindowManager::Instance()->GetTopWindow();
    return top ? top->node : nullptr;
  }
  // With no window open the lobby itself is in front, and LobbyUI must then be visible. The path
  // begins at the window's own name, so two openings of it give comparable lines.
  static Seen InFront() {
    Seen seen;
    AddSeen(Top() ? *Top() : *FindVisible("LobbyUI"), "", seen);
    return seen;
  }
  // No button leads to the lobby, so its scene is entered again instead. For the others the words
  // of the parameter are clicked in turn: "HeroesBtn HeroCard" opens the heroes and then a card.
  // Whatever was open before is closed first, as the buttons are looked for from the lobby.
  void OpenAnew() {
    CloseWindowsAbove();
    if (GetParam() == "LobbyUI") {
      MySceneManager::Instance()->EnterLobbyScene();
      ASSERT_TRUE(WaitForScene("NewLobby"));
      Wait(2);
      CloseWindowsAbove();
    } else {
      std::istringstream buttons(GetParam());
      for (std::string button; buttons >> button;) {
        Click(button);
        Wait(0.5);
      }
    }
    Wait(2);
  }

  static constexpr int32_t kGold = 1;
  static constexpr int32_t kExperience = 3;
  static constexpr int32_t kDiamonds = 5;
  static constexpr int32_t kTicket = 6300;
  static constexpr int32_t kHammerSkin = 6700;
  void Bring(const Reward& items) { GiveByPush(server, MeOnServer(), items, DCSourceOperate::Debug); }
  // The gifts of three separate changes in the test below, all at once.
  void BringAll() {
    Bring({{kGold, 777}, {kDiamonds, 55}, {kExperience, 20'000}});
    Bring({{kTicket, 2}, {kIronHead, 1}, {kHammerSkin, 1}, {kMika, 1}, {kOtto, 1}});
  }
};

// Each round opens the window, changes something while it is open, and compares it with one opened
// afterwards. The changes add up, but as each round starts with a new window, a fault belongs to
// the latest change. The round with "nothing" must stay first, since it fills the restless paths
// for the others.
TEST_P(AgreementOfWindows, ThatStayOpenWithNewOnes) {
  ASSERT_TRUE(EnterLobby());
  Wait(3);
  OtherClient ann(*this, "Ann");
  Bring({{kTicket, 1}});
  const std::pair<const char*, std::function<void()>> changes[] = {
      {"nothing", [] {}},  // What differs all the same does so each time.
      {"gold and diamonds", [&] { Bring({{kGold, 777}, {kDiamonds, 55}}); }},
      {"things", [&] { Bring({{kTicket, 2}, {kIronHead, 1}, {kHammerSkin, 1}, {kMika, 1}, {kOtto, 1}}); }},
      {"a fan",
       [&] {
         auto follow = New<PlayerFollowRequest>();
         follow->PlayerId = Me().Id;
         ann.SendRequest(ReqType::PLAYER_ADD_FOLLOW, follow);
       }},
      {"experience", [&] { Bring({{kExperience, 20'000}}); }},
      {"a lost link",
       [&] {
         // The gift is given only once the client knows that the link is gone, and by Give instead
         // of the push. So the open window has to learn of it from the return.
         server.DropPlayerConnections();
         WaitUntil([] { return ConnectManager::Instance()->Status != ConnectStatus::Success; });
         Give(MeOnServer(), {{kGold, 888}, {kTicket, 1}, {kSteelHead, 1}, {kSuri, 1}}, DCSourceOperate::Debug);
         WaitUntil([] { return ConnectManager::Instance()->Status == ConnectStatus::Success; });
       }},
      {"midnight", [&] { clock.Set(RefreshTime::NextDay().AddMilliseconds(2000)); }},
  };

  std::set<std::string> restless;
  for (auto& [what, change] : changes) {
    SCOPED_TRACE(what);
    ASSERT_NO_FATAL_FAILURE(OpenAnew());
    // Null for the lobby. It is weak because the change may close the window.
    Weak<Node> window = Top();
    change();
    Wait(3);
    // Closes what the change has brought up, such as a notice, which would otherwise be in front
    // instead.
    CloseWindowsAbove(window.get());
    auto before = InFront();
    ASSERT_NO_FATAL_FAILURE(OpenAnew());
    // The differences are complete before the loop starts, so the set may grow within it.
    for (auto& line : Differences(before, InFront(), restless)) {
      if (std::string_view(what) == "nothing")
        restless.insert(PathOf(line.substr(line.find('/'))));
      else if (!MayLookDifferent(line))
        ADD_FAILURE() << line;
    }
  }
}

// A test's name may hold no spaces, so "ShopBtn Chest" becomes "ShopBtn_Chest".
INSTANTIATE_TEST_SUITE_P(, AgreementOfWindows,
                         testing::Values("LobbyUI", "ProfileBtn", "RankBtn", "ShopBtn", "HeroesBtn", "WeaponsBtn",
                                         "BagBtn", "InstituteBtn", "SpraysBtn", "EventsBtn", "BattlePassBtn",
                                         "TasksBtn", "FriendsBtn", "GuildBtn", "TournamentBtn", "BossBtn",
                                         "TeamHallBtn", "PlayBtn", "MailBtn", "HeroesBtn HeroCard",
                                         "WeaponsBtn WeaponCard", "InstituteBtn WorkshopBtn",
                                         "InstituteBtn WorkshopBtn ComposeToggle", "BattlePassBtn TaskTab",
                                         "ShopBtn DailyRecommendation", "ShopBtn Chest", "HeroesBtn CollectionBtn"),
                         [](auto& info) { return std::regex_replace(info.param, std::regex(" "), "_"); });

// All windows that open from the one to which the parameter leads.
class AgreementBehindWindows : public AgreementOfWindows {
 protected:
  // By their paths from the window in front. Of the rows of a list, which have the same path, it holds the first.
  static std::map<std::string, Node*> Buttons() {
    // Looked for in the whole path, so a node of such a name also rules out all buttons below it.
    static const std::regex leadsAway("Close|Back|Cancel|Start|Ready|RowComplete|Exit|TryBtn|Solo|TopUp");
    std::map<std::string, Node*> buttons;
    if (!Top()) return buttons;
    for (auto* button : Top()->GetAll<Button>()) {
      std::string path;
      // Climbs from the button to the window and puts each name in front: a button Buy in Row
      // gives "/Row/Buy". The window's own name is left out.
      for (auto* node = button->node; node != Top(); node = node->Parent()) path = '/' + node->name + path;
      bool isReached = button->IsInteractable() && IsTouchable(*button->node);
      if (isReached && !std::regex_search(path, leadsAway)) buttons.try_emplace(path, button->node);
    }
    return buttons;
  }

  // The name of the window that this button opens; empty when it opens none.
  std::string GoBehind(const std::string& button) {
    // Begins from a new window each time, so a button is handed over by its path; a node from an
    // earlier opening may be gone. On success the new window stays in front, and the callers look
    // at it there.
    OpenAnew();
    Weak<Node> first = Top();
    auto buttons = Buttons();
    if (!buttons.contains(button)) return {};
    Click(*buttons.at(button));
    Wait(2);
    // The first window must still exist below the new one. If the click has closed or replaced it,
    // this counts as opening none.
    return Top() && first && first != Top() ? Top()->name : std::string();
  }
};

// As in the match, three looks are needed: at the window that stayed open during the gifts, and at
// two new ones, which show what is restless. It is found out for each button anew, since each
// leads to another window.
TEST_P(AgreementBehindWindows, ThatStayOpenWithNewOnes) {
  ASSERT_TRUE(EnterLobby());
  Wait(3);
  ASSERT_NO_FATAL_FAILURE(OpenAnew());
  std::vector<std::string> buttons;
  // Only the paths are kept, as the nodes don't outlast the next opening.
  for (auto& [path, button] : Buttons()) buttons.push_back(path);
  size_t windows = 0;
  for (auto& button : buttons) {
    SCOPED_TRACE(button);
    auto name = GoBehind(button);
    if (name.empty()) continue;
    ++windows;
    LogUtils::Info("{} opens {}", button, name);
    Weak<Node> window = Top();
    BringAll();
    Wait(3);
    CloseWindowsAbove(window.get());
    if (!window || Top() != window.get()) continue;  // It has closed by itself.
    auto before = InFront();
    // The gifts may have changed where the button leads, or taken it away. Two different windows
    // can't be compared, so this button is passed over.
    if (GoBehind(button) != name) continue;
    auto anew = InFront();
    if (GoBehind(button) != name) continue;
    std::set<std::string> restless;
    for (auto& line : Differences(anew, InFront(), {})) restless.insert(PathOf(line.substr(line.find('/'))));
    for (auto& line : Differences(before, anew, restless))
      if (!MayLookDifferent(line)) ADD_FAILURE() << line;
  }
  // Without this, a test whose buttons have all been passed over would succeed without having
  // looked at anything.
  EXPECT_GT(windows, 0) << "no button opens a window";
}

// LobbyUI can't stand here: with no window in front, Buttons() is empty and the test fails for
// want of windows.
INSTANTIATE_TEST_SUITE_P(, AgreementBehindWindows,
                         testing::Values("ProfileBtn", "RankBtn", "ShopBtn", "HeroesBtn", "WeaponsBtn", "BagBtn",
                                         "InstituteBtn", "SpraysBtn", "BattlePassBtn", "TasksBtn", "FriendsBtn",
                                         "GuildBtn", "TournamentBtn", "HeroesBtn HeroCard"),
                         [](auto& info) { return std::regex_replace(info.param, std::regex(" "), "_"); });

}  // namespace
