// The client holds and shows what the server holds, whatever happens to the player. TEST_SEED gives other matches.
//
// Three questions find what no test of a single feature looks for:
// - In a match: do the records and the scene fit what the server has?
// - Does the screen of a match show the same as that of a player who has just come in?
// - In the lobby: does a window that stays open show the same as one that opens now?

#include "client/agreement.h"

#include "core/random_utils.h"
#include "core/time_manager.h"
#include "engine/input.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphic.h"
#include "game_server/fixture.h"
#include "game_server/ids.h"
#include "game_server/modes.h"
#include "net/net_clock.h"
#include "protocol/req_type.h"
#include "server/rewards.h"
#include "social/records.h"
#include "startup/my_scene_manager.h"
#include "ui/refresh_time.h"

namespace {

// ---- what the player sees

using Seen = std::multiset<std::string>;  // one line for each text, picture and button

void AddSeen(const Node& node, const std::string& path, Seen& seen) {
  constexpr float kFaintest = 0.1f;
  auto group = node.Get<CanvasGroup>();
  if (!node.IsActive() || (group && group->alpha < kFaintest)) return;

  std::string name = path + '/' + node.name;
  auto isSeen = [](auto& graphic) { return graphic && graphic->IsEnabled() && graphic->color.a > kFaintest; };
  if (auto label = node.Get<Label>(); isSeen(label) && !label->text.empty())
    seen.insert(name + " says " + std::string(label->text));
  if (auto picture = node.Get<Picture>(); isSeen(picture))
    seen.insert(fmt::format("{} shows {} {:.2f}", name, fmt::ptr(picture->sprite.get()), picture->fillAmount));
  if (auto button = node.Get<Selectable>())
    seen.insert(fmt::format("{} takes touches: {}", name, button->IsInteractable()));
  for (auto* child : node.Children()) AddSeen(*child, name, seen);
}

std::string PathOf(const std::string& line) { return line.substr(0, line.find(' ')); }

// The lines that only one of the two has, but for those about a restless path.
std::vector<std::string> Differences(const Seen& before, const Seen& anew, const std::set<std::string>& restless) {
  std::vector<std::string> all;
  auto add = [&](const char* sign, const Seen& lines, const Seen& others) {
    std::vector<std::string> rest;
    std::ranges::set_difference(lines, others, std::back_inserter(rest));
    for (auto& line : rest)
      if (!restless.contains(PathOf(line))) all.push_back(sign + line);
  };
  add("no more seen anew: ", before, anew);
  add("only seen anew: ", anew, before);
  return all;
}

// Parts that may differ, and why. Those of the second kind are faults: whoever mends one removes its line.
bool MayLookDifferent(const std::string& line) {
  static constexpr std::pair<const char*, const char*> kAllowed[] = {
      {"MapBtn", "the player chooses the size of the map anew"},
      {"/RemainTimeText", "counts down"},
      {"/DailyNextRefreshTime", "likewise"},
      {"/GameUISlot/", "the match goes on while he comes back: scores, rounds, the fog"},
      {"/Messages/", "likewise"},
      {"/OwnHealth", "likewise"},
      {"/AngerSlider", "likewise"},
      {"/Bag/", "a robot has played for him"},
      {"/HammerPoint", "likewise"},
      {"/MsgList", "the player has opened it"},
      {"/RichestPoint", "comes with the next action of anybody"},
      {"Tab/RedObj", "the player has seen what was new"},
      {"/BagItem/", "likewise: new things stand first until then"},
      {"/KitCard/NewObj", "likewise"},
      {"/WorkshopBtn/Mark", "tells of full essences when it is shown, not in the middle of a visit"},
      {"/InstituteBtn/Mark", "likewise"},

      {"/BtnC/BulletUI", "fault: a gun on the back doesn't tell its bullets"},
      {"/Above/RankText", "fault: the place over a fighter on the mini-map is an old one"},
  };
  return std::ranges::any_of(kAllowed, [&](auto& part) { return line.find(part.first) != line.npos; });
}

// ---- in a match

class AgreementInMatch : public GameServerTest, public testing::WithParamInterface<int32_t> {
 protected:
  size_t Below(size_t count) { return myChance() % count; }
  auto OneOf(const auto& choices) { return choices[Below(std::size(choices))]; }

  // The client has the match, and hears of all that happens there.
  bool IsInTouch() {
    auto* match = games.MatchOf(Me().Id);
    if (!match || !MyGame::Instance() || !MeManager::MainGame()) return false;
    return MainGame().Id == match->game->Id && MainGame().Applyed && !MainGame().End && match->SeatOf(Me().Id)->link &&
           ConnectManager::Instance()->GameStatus == GameConnectStatus::Success;
  }

  void LiveFor(double seconds, Agreement* agreement = nullptr) {
    for (int frame = 0; frame * kFrameMs < seconds * 1000; ++frame) {
      auto* match = games.MatchOf(Me().Id);
      if (!match || match->phase != sim::Match::Phase::Playing) break;
      if (frame % 5 == 0 && Hero()) PlayOn();
      if (frame % 20 == 0) Happens(*match);
      Step();
      // Both sides share one clock here, which each late reply of the server would put back.
      TimeManager::HandleServerTime(DateTime::Now().TotalMilliseconds(), /*forceReset=*/true);
      if (frame % 8 == 0 && agreement && IsInTouch()) agreement->Look(Mine(), frame * kFrameMs / 1000.0);
    }
    using enum KeyCode;
    for (auto key : {K, J, U, O, H, I}) Input::SetKeyHeld(key, false);
    Steer({});
  }

  // The player steers, holds keys and lets go of them, and touches what he sees once or twice.
  void PlayOn() {
    using enum KeyCode;
    switch (Below(14)) {
      case 0:
      case 1:
      case 2:
        return Steer(Quaternion::Euler(0, static_cast<float>(Below(360)), 0) * Vector3{0, 0, 1});
      case 3:
        return Steer({});
      case 4:
      case 5:
      case 6:
        return Input::SetKeyHeld(K, Below(2));
      case 7:
      case 8:
        return Input::SetKeyHeld(OneOf(std::array{J, U, O, H, I}), Below(2));
      case 9:
        return TouchAnything();
      default:
        return;
    }
  }
  void TouchAnything() {
    static const std::regex leadsAway("Setting|Exit|Leave|Lobby|Report|Chat|Voice|Record|Live");
    std::vector<Node*> reached;
    for (auto* root : World::Roots()) {
      for (auto* button : root->GetAll<Selectable>())
        if (button->IsInteractable() && IsTouchable(*button->node) && !std::regex_search(button->node->name, leadsAway))
          reached.push_back(button->node);
    }
    if (reached.empty()) return;
    constexpr int kFinger = 2;
    auto* button = OneOf(reached);
    LogUtils::Info("touches {}", button->name);
    Vector2 place = CenterOf(*button);
    for (size_t taps = 1 + Below(2); taps > 0; --taps) {
      Input::Press(place, kFinger);
      Input::Release(kFinger);
    }
  }

  // What others, and the things of the map, may do to anybody at any time.
  void Happens(sim::Match& match) {
    static constexpr int32_t kStatuses[] = {101, 102, 103, 104, 105, 111, 112, 113, 114, 115, 116, 121,
                                            122, 123, 131, 141, 151, 161, 162, 163, 181, 183, 185, 186,
                                            189, 190, 193, 194, 195, 196, 199, 200, 203, 204, 208};
    auto& fighter = Below(3) ? *OneOf(match.fighters) : MyFighter();
    auto& other = *OneOf(match.fighters);
    if (!fighter.Alive() || !fighter.seat) return;
    switch (Below(9)) {
      case 0:
      case 1:
      case 2:
      case 3: {
        int32_t status = OneOf(kStatuses);
        LogUtils::Info("#{} gets the status {}", fighter.Id(), status);
        fighter.ApplyAction(status, other, other.Pos());
        return;
      }
      case 4: {
        auto& weapons = match.game->WeaponLimitList;
        int32_t weapon = weapons.empty() ? kBall : OneOf(weapons);
        if (weapon == kBall) return;  // The match has its own.
        LogUtils::Info("#{} gets the weapon {}", fighter.Id(), weapon);
        return fighter.ReceiveGear(weapon);
      }
      case 5: {
        if (!fighter.CanBeMoved()) return;
        fighter.Place(match.ground.Nearest(other.Pos() + Vector3{1, 0, 0}));
        return fighter.AnnouncePose();
      }
      case 6: {
        auto* foe = fighter.NearestFoe(2);
        if (foe && fighter.Can(MyActionType::CatchCharacter)) fighter.CatchByHand(*foe);
        return;
      }
      case 7:
        return fighter.FillAnger();
      case 8:
        if (Below(10) != 0) return;
        LogUtils::Info("the link breaks");
        return server.DropGameConnections();
    }
  }

  void ComeBack() {
    server.DropGameConnections();
    NetClock::Advance(20);  // The client misses the link at once.
    WaitUntil([&] { return !IsInTouch(); }, 20);
    ASSERT_TRUE(WaitUntil([&] { return IsInTouch() && Hero(); }, 60));
    StopRobots();
    Wait(5);
  }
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

 private:
  std::mt19937 myChance{static_cast<uint32_t>(RandomUtils::Below(INT32_MAX))};
};

TEST_P(AgreementInMatch, OfBothSides) {
  ASSERT_TRUE(EnterLobby() && EnterMatch(OrderOf(GetParam())));
  server.gameDelayMs = 60;
  server.gameLossPercent = 1;
  Agreement agreement(/*patience=*/2);
  LiveFor(30, &agreement);
  for (auto& fault : agreement.Faults()) ADD_FAILURE() << fault;
}

TEST_P(AgreementInMatch, OfTheScreenWithANewOne) {
  ASSERT_TRUE(EnterLobby() && EnterMatch(OrderOf(GetParam())));
  LiveFor(20);
  if (!games.MatchOf(Me().Id) || Mine().phase != sim::Match::Phase::Playing) GTEST_SKIP() << "it is over";
  Mine().peace = true;
  auto allLive = [&] { return std::ranges::all_of(Mine().fighters, &sim::Fighter::Alive); };
  if (!WaitUntil([&] { return IsInTouch() && Hero() && allLive(); }, 30)) GTEST_SKIP() << "somebody is out";
  StopRobots();
  Wait(14);  // The statuses run out.

  auto before = OnScreen();
  ASSERT_NO_FATAL_FAILURE(ComeBack());
  auto anew = OnScreen();
  ASSERT_NO_FATAL_FAILURE(ComeBack());
  std::set<std::string> restless;
  for (auto& line : Differences(anew, OnScreen(), {})) restless.insert(PathOf(line.substr(line.find('/'))));
  for (auto& line : Differences(before, anew, restless))
    if (!MayLookDifferent(line)) ADD_FAILURE() << line;
}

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
  static Seen InFront() {
    Seen seen;
    AddSeen(Top() ? *Top() : *FindVisible("LobbyUI"), "", seen);
    return seen;
  }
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
};

TEST_P(AgreementOfWindows, ThatStayOpenWithNewOnes) {
  ASSERT_TRUE(EnterLobby());
  Wait(3);
  OtherClient ann(*this, "Ann");
  auto give = [&](const Reward& items) { GiveByPush(server, MeOnServer(), items, DCSourceOperate::Debug); };
  constexpr int32_t kGold = 1;
  constexpr int32_t kExperience = 3;
  constexpr int32_t kDiamonds = 5;
  constexpr int32_t kTicket = 6300;
  constexpr int32_t kHammerSkin = 6700;
  give({{kTicket, 1}});
  const std::pair<const char*, std::function<void()>> changes[] = {
      {"nothing", [] {}},  // What differs all the same does so each time.
      {"gold and diamonds", [&] { give({{kGold, 777}, {kDiamonds, 55}}); }},
      {"things", [&] { give({{kTicket, 2}, {kIronHead, 1}, {kHammerSkin, 1}, {kMika, 1}, {kOtto, 1}}); }},
      {"a fan",
       [&] {
         auto follow = New<PlayerFollowRequest>();
         follow->PlayerId = Me().Id;
         ann.SendRequest(ReqType::PLAYER_ADD_FOLLOW, follow);
       }},
      {"experience", [&] { give({{kExperience, 20'000}}); }},
      {"a lost link",
       [&] {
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
    Weak<Node> window = Top();
    change();
    Wait(3);
    CloseWindowsAbove(window.get());
    auto before = InFront();
    ASSERT_NO_FATAL_FAILURE(OpenAnew());
    for (auto& line : Differences(before, InFront(), restless)) {
      if (std::string_view(what) == "nothing")
        restless.insert(PathOf(line.substr(line.find('/'))));
      else if (!MayLookDifferent(line))
        ADD_FAILURE() << line;
    }
  }
}

INSTANTIATE_TEST_SUITE_P(, AgreementOfWindows,
                         testing::Values("LobbyUI", "ProfileBtn", "RankBtn", "ShopBtn", "HeroesBtn", "WeaponsBtn",
                                         "BagBtn", "InstituteBtn", "SpraysBtn", "EventsBtn", "BattlePassBtn",
                                         "TasksBtn", "FriendsBtn", "GuildBtn", "TournamentBtn", "BossBtn",
                                         "TeamHallBtn", "PlayBtn", "MailBtn", "HeroesBtn HeroCard",
                                         "WeaponsBtn WeaponCard", "InstituteBtn WorkshopBtn",
                                         "InstituteBtn WorkshopBtn ComposeToggle", "BattlePassBtn TaskTab",
                                         "ShopBtn DailyRecommendation", "ShopBtn Chest", "HeroesBtn CollectionBtn"),
                         [](auto& info) { return std::regex_replace(info.param, std::regex(" "), "_"); });

}  // namespace
