// The client in the worst of hands, against the worst of servers. Error lines are its right here; but it neither
// crashes nor hangs, and afterwards the player finds back to the lobby by what he sees, and plays. TEST_SEED gives
// other storms.

#include <map>
#include <random>
#include <regex>

#include "client/agreement.h"
#include "core/codec.h"
#include "core/random_utils.h"
#include "engine/draw/screen.h"
#include "game_server/fixture.h"
#include "guilds/records.h"
#include "net/my_event_manager.h"
#include "net/net_clock.h"
#include "net/push.h"
#include "protocol/err_code.h"
#include "protocol/mp_serializer.h"
#include "protocol/req_type.h"
#include "server/game/fighter.h"
#include "server/guilds.h"
#include "server/teams.h"
#include "teams/team.h"

namespace {

class Storm : public GameServerTest, public testing::WithParamInterface<std::string> {
 protected:
  Storm() : GameServerTest(OnDisk) { ExpectError(""); }

  size_t Below(size_t count) { return myChance() % count; }
  auto OneOf(const auto& choices) { return choices[Below(std::size(choices))]; }
  Vector2 Anywhere() { return {float(Below(Screen::Width())), float(Below(Screen::Height()))}; }

  static std::vector<Node*> ReachedButtons() {
    std::vector<Node*> reached;
    for (auto* root : World::Roots()) {
      for (auto* button : root->GetAll<Selectable>())
        if (button->node->IsActive() && button->IsInteractable() && IsTouchable(*button->node))
          reached.push_back(button->node);
    }
    return reached;
  }

  sim::Match* HisMatch() { return games.MatchOf(MeManager::Instance()->PlayerId); }

  // ---- the player

  void Fumble() {
    using enum KeyCode;
    static constexpr KeyCode kKeys[] = {W, A, S, D, K, K, J, U, O, H, I, B, Space, Return, Backspace, Escape};
    int finger = static_cast<int>(Below(3));
    switch (Below(10)) {
      case 0:
        return Input::Press(Anywhere(), finger);
      case 1:
        return Input::Move(Anywhere(), finger);
      case 2:
        return Below(4) ? Input::Release(finger) : Input::Cancel(finger);
      case 3:
      case 4:
        return Input::SetKeyHeld(OneOf(kKeys), Below(2));
      case 5:
        return Input::Type(OneOf(kTexts));
      case 6:
        return Wait(0.3);
      default: {
        auto buttons = ReachedButtons();
        if (!buttons.empty()) Press(*OneOf(buttons), finger);
      }
    }
  }

  static void Press(Node& button, int finger) {
    LogUtils::Info("storm: presses {} at {:.2f} s", button.name, FrameTime::realNow);
    Input::Release(finger);
    Input::Press(CenterOf(button), finger);
    Input::Release(finger);
  }

  bool IsAtHome() {
    if (games.ResumableClassId(MeManager::Instance()->PlayerId) != 0) return false;
    return World::SceneName() == "NewLobby" && ConnectManager::Instance()->Status == ConnectStatus::Success &&
           !WindowManager::Instance()->HasWindowPopup() && FindVisible("PlayBtn") &&
           IsTouchable(*FindVisible("PlayBtn"));
  }

  // By the back key, the buttons that promise a way on, and touches beside them.
  void TryAWayOn() {
    static const std::regex leadsOn(
        "Confirm|Close|Back|Cancel|NoBtn|Continue|Next|Exit|Leave|Skip|Late|Lobby|Enter|OldLogin|Quick|^Btn$");
    auto buttons = ReachedButtons();
    std::erase_if(buttons, [](Node* button) {
      // Its window leads out of a match that the server has forgotten.
      bool leadsOut = MyGame::Instance() && button->name == "SettingBtn";
      return !leadsOut && !std::regex_search(button->name, leadsOn);
    });
    size_t choice = Below(6);
    if (choice == 0) {
      PressBack();
    } else {
      Input::Press(choice == 1 || buttons.empty() ? Anywhere() : CenterOf(*OneOf(buttons)));
      Input::Release();
    }
  }

  bool FindsHome() {
    Input::ReleaseAll();
    for (int tries = 0; tries < 300; ++tries) {
      if (IsAtHome()) {
        Wait(2);  // Something may yet come up.
        if (IsAtHome()) return true;
      }
      FinishHisMatch();
      TryAWayOn();
      Wait(0.7);
    }
    return false;
  }
  void FinishHisMatch() {
    auto* match = HisMatch();
    if (match && match->game->Started) match->Finish(0);
  }

  // For the message of a failure; a picture goes with it.
  std::string WhereHeIsStuck() {
    SavePicture("stuck");
    auto& links = *ConnectManager::Instance();
    std::string text = World::SceneName();
    for (auto& window : WindowManager::Instance()->myWindowList) text += ", " + window->node->name;
    text += fmt::format(", links {} and {}", NameOf(links.Status), NameOf(links.GameStatus));
    if (auto* match = HisMatch()) text += fmt::format(", a match in phase {}", int(match->phase));
    text += "; he reaches";
    for (auto* button : ReachedButtons()) text += ' ' + button->name;
    Node* front = Pointers::NodeUnder({Screen::Width() / 2.f, Screen::Height() / 2.f});
    if (front) text += "; in front is ";
    for (Node* node = front; node; node = node->Parent()) text += node->name + '<';
    return text;
  }

  void ExpectHimToPlayAgain() {
    ASSERT_TRUE(FindsHome()) << WhereHeIsStuck();
    ASSERT_TRUE(EnterMatch()) << WhereHeIsStuck();
    Vector3 start = HeroOnServer().Pos();
    auto runs = [&] {
      // He may yet be told of a request that was never answered, or of a cup he has joined.
      if (WindowManager::Instance()->HasWindowPopup()) {
        Steer({});
        Wait(0.5);
        TryAWayOn();
      } else {
        SteerTo({});
      }
      return Vector3::Distance(HeroOnServer().Pos(), start) > 1;
    };
    EXPECT_TRUE(WaitUntil(runs, 2)) << WhereHeIsStuck();
  }

  bool IsThere() {
    if (GetParam() == "Match") return MyGame::Instance() && MeManager::MainGame() && Hero() && HisMatch();
    return World::SceneName() == GetParam() && (GetParam() == "Login" || MeManager::MainPlayer());
  }
  void GoThere() {
    if (GetParam() == "Login") {
      ConnectManager::Instance()->EndSession();
      MyEventManager::OnPlayerKickout();
      ASSERT_TRUE(WaitForScene("Login"));
      return;
    }
    ASSERT_TRUE(FindsHome()) << WhereHeIsStuck();
    if (GetParam() != "Match") return;
    int32_t game = OneOf(GameManager::GameInfoList())->ClassId;
    LogUtils::Info("storm: enters game {}", game);
    ASSERT_TRUE(EnterMatchScene(OrderOf(game)) && WaitUntil([] { return MeManager::MainGame()->Started && Hero(); }))
        << WhereHeIsStuck();
  }

  // ---- the server

  // A link over datagrams is only missed after a long silence, which he needn't always sit out.
  void CutLinks(bool missedAtOnce = true) {
    server.DropConnections();
    if (missedAtOnce) {
      NetClock::Advance(20);
      Step();
    }
  }

  // One answer in six comes late, never, as a refusal, damaged, full of nonsense, or with the end of its link.
  void SpoilAnswers() {
    for (auto& [code, answer] : server.answers) {
      answer = [this, code, proper = answer](ServerFront::Call& call) {
        using enum ServerFront::Fault;
        static constexpr ServerFront::Fault kFaults[] = {Late, Late, Late,      Missing,
                                                         None, None, Truncated, UnknownRecord};
        if (!myRages || Below(6) != 0) return proper(call);
        if (Below(4) == 0 && code != ReqType::LQ_ADD_TO_QUEUE)  // told to wait for ever, he rightly does
          return Mutated(proper(call), code);
        auto fault = Below(20) ? OneOf(kFaults) : CutOff;
        server.MisbehaveOnce(code, fault);
        return fault == None ? call.Fail(ErrCode::REQUEST_ERROR) : proper(call);
      };
    }
  }

  // The record that the answer to such a request reads. Without one the answer fails, and its message ends with the
  // name of the record that it misses.
  const ClassInfo* ReadBy(int32_t code, int32_t asking) {
    NetCore::NetMessage nothing{};
    ServerFront::Call call{nullptr, nothing, asking};
    try {
      server.answers.at(code)(call);
    } catch (const std::exception& error) {
      std::string_view text = error.what();
      return ClassInfo::Find(text.substr(text.rfind(' ') + 1), ClassOf<GSerializable>());
    }
    return nullptr;
  }

  // Numbers that mean something where he is, so that a handler goes on past its first look-up, and those at the edges.
  int64_t AnyNumber() {
    static constexpr int64_t kOdd[] = {-1, 0, 1, 2, 3, 7, 100, 101, 300, 5400, 10000, 1'000'000, INT32_MAX, INT32_MIN};
    if (!myNumbers.empty() && Below(20)) return OneOf(myNumbers);
    if (Below(2) || !MeManager::MainPlayer()) return OneOf(kOdd);
    auto* match = HisMatch();
    return match && Below(4) ? OneOf(match->All<sim::Body>())->Id() : Me().Id;
  }

  static const ClassInfo* KindOf(const ClassInfo& declared, size_t choice) {
    std::vector<const ClassInfo*> kinds;
    for (auto* kind : ClassInfo::All())
      if (kind->typeCode != 0 && kind->create && kind->IsKindOf(declared)) kinds.push_back(kind);
    return declared.polymorphic && !kinds.empty() ? kinds[choice % kinds.size()] : &declared;
  }

  Json AnyRecord(const ClassInfo& kind, int depth) {
    Json::Object members{{"$class", kind.name}};
    for (auto& member : kind.WireMembers()) {
      if (member.type->kind == ValueKind::Gap || Below(5) == 0) continue;
      Json value = AnyValue(*member.type, depth + 1);
      if (!value.IsNull()) members.emplace_back(member.name, value);
    }
    return members;
  }

  Json AnyValue(const ValueType& type, int depth) {
    static constexpr double kFractions[] = {0, 1, 1, -1, 0.5, 1e-30, 1e30, INFINITY, NAN};
    Json::Array items;
    Json::Object entries;
    switch (type.kind) {
      case ValueKind::Bool:
        return Below(2) == 0;
      case ValueKind::Integer:
        return type.size < 4 || !type.isSigned ? Json(Below(128)) : Json(AnyNumber());
      case ValueKind::Enum:
        return Below(4) ? Json(Below(8)) : Json(AnyNumber());
      case ValueKind::Float:
      case ValueKind::Double:
        return OneOf(kFractions);
      case ValueKind::Text:
        return OneOf(kTexts);
      case ValueKind::Vector2:
      case ValueKind::Vector3:
        return Json::Array{OneOf(kFractions), OneOf(kFractions)};
      case ValueKind::List:
      case ValueKind::Set:
        while (Below(3) != 0 && items.size() < 3) items.push_back(AnyValue(*type.item, depth + 1));
        return items;
      case ValueKind::Map:
        while (Below(3) != 0 && entries.size() < 3)
          entries.emplace_back(std::to_string(AnyNumber()), AnyValue(*type.item, depth + 1));
        return entries;
      case ValueKind::Record:
        return depth < 5 ? AnyRecord(*KindOf(*type.declaredClass, myChance()), depth) : Json();
      default:
        return {};
    }
  }

  // The record as it comes off the wire; none where it can't travel.
  static Ref<GSerializable> Travelled(const Json& json, const ClassInfo& kind) try {
    return MPSerializer::Deserialize(MPSerializer::SerializeUnsafe(RecordFromJson(json, kind).get()));
  } catch (const std::exception&) {
    return nullptr;
  }

  Ref<GSerializable> Mutated(const Ref<GSerializable>& proper, int32_t code) {
    auto record = proper ? Travelled(AnyRecord(proper->GetClass(), 0), proper->GetClass()) : nullptr;
    LogUtils::Info("storm: answers {} by {}", ReqType::ToString(code), RecordToJson(record.get()).ToString());
    return record;
  }

  static constexpr const char* kTexts[] = {"",        "7",          "-1",
                                           "Ann",     "{0}{9}%s%n", "<size=9999><b>x",
                                           "../../x", "\xff\xfe\n", "很长很长很长很长很长很长很长很长很长很长很长很长"};
  std::mt19937 myChance{static_cast<uint32_t>(RandomUtils::Below(INT32_MAX))};
  bool myRages = false;            // whether the server spoils answers now
  std::vector<int64_t> myNumbers;  // If there are any, most of the numbers in records are drawn from these.
};

TEST_P(Storm, OfTouchesWhileTheServerFalters) {
  ASSERT_TRUE(EnterLobby());
  SpoilAnswers();
  for (int gust = 0; gust < 4; ++gust) {
    ASSERT_NO_FATAL_FAILURE(GoThere());
    myRages = true;
    for (int frame = 0; frame < 300; ++frame) {
      Fumble();
      if (Below(30) == 0) server.SendHeldBack();
      if (Below(400) == 0) CutLinks(Below(2));
      Step();
    }
    server.SendHeldBack();
    myRages = false;
  }
  ExpectHimToPlayAgain();
}

TEST_P(Storm, OfEveryPushEmptyWrongAndMutated) {
  ASSERT_TRUE(EnterLobby());
  size_t mutated = 0;
  for (auto& push : Push::All()) {
    std::vector<Ref<GSerializable>> records{nullptr, New<PMConnectRequest>()};
    if (push.recordClass) records.push_back(Travelled(Json::Object(), *push.recordClass));
    for (int i = 0; i < 4 && push.recordClass; ++i) {
      if (auto record = Travelled(AnyRecord(*push.recordClass, 0), *push.recordClass)) {
        records.push_back(record);
        ++mutated;
      }
    }
    for (auto& record : records) {
      SCOPED_TRACE(push.name);
      if (!IsThere()) {
        CutLinks();
        // A match comes over a link of its own, which the client makes anew when it breaks. A match that these pushes
        // have brought has no such link, so the client is told to make one.
        if (MeManager::MainGame()) ConnectManager::Instance()->LinkGame(/*isRelink=*/true);
        ASSERT_NO_FATAL_FAILURE(GoThere());
      }
      LogUtils::Info("storm: {} {}", push.name, RecordToJson(record.get()).ToString());
      push.Receive(record);
      Step();
      // A client that is out of date would rightly offer nothing but its end, and a newcomer must first name himself.
      MeManager::Instance()->SetServerVersion({});
      if (auto player = MeManager::MainPlayer(); player && player->Name.empty()) player->Name = "Ann";
    }
  }
  EXPECT_GT(mutated, 3 * Push::All().size());
  CutLinks();  // A new link puts right what the player was told wrongly.
  ExpectHimToPlayAgain();
}

// The player's program or a stranger's could send anything. Whatever is refused has changed nothing, nobody ever owes
// anything, and who doesn't ask pays nothing.
TEST_P(Storm, OfEveryRequestEmptyAndMutated) {
  if (GetParam() == "Login") return;  // nobody is there to ask
  ASSERT_TRUE(EnterLobby());
  ASSERT_NO_FATAL_FAILURE(GoThere());

  // Both players' links, as the server sees them.
  std::map<int32_t, ServerFront::Link> links;
  auto ping = server.answers.at(ReqType::PLAYER_PING);
  server.answers[ReqType::PLAYER_PING] = [&](auto& call) {
    links[call.playerId] = call.peer;
    return ping(call);
  };
  OtherClient stranger(*this, "Ann");
  stranger.SendRequest(ReqType::PLAYER_PING);
  GameNetUtils::PlayerRPC(ReqType::PLAYER_PING, {});
  ASSERT_TRUE(WaitUntil([&] { return links.size() == 2; }));

  auto isRefused = [&](const Player& asking, int32_t code, const Ref<GSerializable>& record) {
    NetCore::NetMessage msg{.msgTagType = NetCore::Tag(code, 2, NetCore::TAG_SIGN::REQUEST),
                            .data = record,
                            .handle = ServerFront::kFirstPlayerHandle + asking.Id};
    ServerFront::Call call{links[asking.Id], msg, asking.Id};
    try {
      server.answers.at(code)(call);
    } catch (const std::exception&) {
      return true;
    }
    for (auto& step : call.after) Guard(step);
    return call.errCode != 0;
  };
  Player* players[] = {&MeOnServer(), &server.GetPlayerToChange(stranger.id)};
  for (auto& [code, answer] : Map(server.answers)) {
    if (code == ReqType::PLAYER_LOGOUT || code == ReqType::PM_CONNECT || code == ReqType::PM_RECONNECT) continue;
    SCOPED_TRACE(ReqType::ToString(code));
    auto* kind = ReadBy(code, stranger.id);
    if (!kind) kind = &ClassOf<IntArrayRequest>();
    for (int i = 0; i < 20; ++i) {
      auto record = Travelled(AnyRecord(*kind, 0), *kind);
      SCOPED_TRACE(RecordToJson(record.get()).ToString());
      Player& asking = *players[i % 2];
      Player& other = *players[1 - i % 2];
      auto before = SerializeUtils::SerializeSafe(&asking);
      auto itemsOfOther = other.ItemDict;
      if (isRefused(asking, code, record)) EXPECT_EQ(SerializeUtils::SerializeSafe(&asking), before);
      for (auto& [item, count] : asking.ItemDict) EXPECT_GE(count, 0) << NameOf(item);
      for (auto& [index, entry] : asking.CollectionDict) EXPECT_GT(entry->Count, 0) << entry->Id;
      for (auto& [item, count] : itemsOfOther) EXPECT_GE(other.ItemDict.Get(item), count) << NameOf(item);
    }
    Step();
  }
}

// ---- two strangers, who ask for what they like with numbers that are often theirs or the player's

class Strangers : public Storm {
 protected:
  // From now on they ask for what has one of the wanted words in its name.
  void Come(std::string_view wantedWords) {
    ASSERT_TRUE(EnterLobby());
    for (auto name : {"Ann", "Bob"}) myStrangers.push_back(std::make_unique<OtherClient>(*this, name));
    std::regex wanted{std::string(wantedWords)};
    std::regex leadsOut("^(AAA|PM|LQ|GAMA)_");
    for (auto& [code, answer] : server.answers) {
      std::string name(ReqType::ToString(code));
      if (!std::regex_search(name, wanted) || std::regex_search(name, leadsOut)) continue;
      myRequests.emplace_back(code, ReadBy(code, myStrangers[0]->id));
    }
  }
  // One of them, for anything.
  void Ask() {
    auto [code, kind] = OneOf(myRequests);
    auto record = kind ? Travelled(AnyRecord(*kind, 0), *kind).As<RequestData>() : nullptr;
    SCOPED_TRACE(Format("{0} {1}", ReqType::ToString(code), RecordToJson(record.get()).ToString()));
    ASSERT_NE(myStrangers[Below(2)]->SendRequest(code, record).errCode, -1);
  }
  void PressAnything() {
    static const std::regex leadsAway("Log[oO]ut|Share|Shop|TopUp|Language|Guide");
    auto buttons = ReachedButtons();
    if (buttons.empty() || Below(3) == 0) return;
    auto* button = OneOf(buttons);
    if (!std::regex_search(std::string(button->name), leadsAway)) Press(*button, 0);
  }

  // What either side knows of the player and of those around him.
  static auto Facts(const Player& player, const Ref<Team>& team, const Ref<Guild>& guild) {
    std::set<std::string> members;
    if (team)
      for (auto& member : team->Members()) members.insert(RecordToJson(member.get()).ToString());
    return std::tuple(members, RecordToJson(guild.get()).ToString(), player.FollowersCount, player.FansCount,
                      player.BothFollowCount, player.LikedCount, player.ItemDict);
  }

 private:
  std::vector<std::unique_ptr<OtherClient>> myStrangers;
  std::vector<std::pair<int32_t, const ClassInfo*>> myRequests;  // their codes, and the records they bring
};

// The player presses what he sees. The strangers invite, challenge and follow him, and put him out again. Nobody meets
// an error, and whenever they rest, client and server know the same of him.
TEST_P(Strangers, AndThePlayerAgreeOnWhatTheyAre) {
  ASSERT_NO_FATAL_FAILURE(Come("TEAM|GUILD|CHALLENGE|FOLLOW|SHIELD|LIKE|CHAT"));
  size_t errors = logged.Errors().size();
  for (int i = 1; i <= 600; ++i) {
    FinishHisMatch();
    if (World::SceneName() != "NewLobby") ASSERT_TRUE(FindsHome()) << WhereHeIsStuck();
    auto team = server.Get<TeamService>().TeamOf(Me().Id);
    myNumbers = {0, 1, 1, 2, 2, 3, 13, team ? team->Id : 1, MeOnServer().GuildId, 1001};
    ASSERT_NO_FATAL_FAILURE(Ask());
    PressAnything();
    if (Below(10) == 0) PressBack();

    if (i % 30 != 0) continue;
    Wait(3);  // A room hears of its members' new names and guilds within two seconds.
    if (World::SceneName() != "NewLobby") continue;
    ASSERT_EQ(Facts(Me(), MeManager::MainTeam(), MeManager::MainGuild()),
              Facts(MeOnServer(), server.Get<TeamService>().TeamOf(Me().Id), GuildOf(server, MeOnServer())));
    for (auto& difference : Agreement::Differences(Me(), MeOnServer())) ADD_FAILURE() << difference;
  }
  for (auto all = logged.Errors(); errors < all.size(); ++errors)
    // Those lines tell what the strangers have asked.
    EXPECT_TRUE(all[errors].starts_with("local server: PLAYER")) << all[errors];
}

INSTANTIATE_TEST_SUITE_P(, Strangers, testing::Values("NewLobby"));

INSTANTIATE_TEST_SUITE_P(, Storm, testing::Values("Login", "NewLobby", "Match"), [](auto& info) { return info.param; });

}  // namespace
