/*
 * Plays a match on the client's side with no server and no graphics. MatchTest sets the clock,
 * registers the records, loads the tables and makes a session; Receive then hands a filled record
 * to the listener that the client has registered for its message code, after a trip through the
 * wire format. What the client asks of its scene ends up in RecordingScene, which keeps plain
 * objects by entity id and writes short words to one shared log. The records and listeners that
 * SetUp registers must be there before a test receives anything.
 */
#pragma once
// A session in a match, driven by the servers' records, and a scene that only writes down what it is asked for.

#include <gtest/gtest.h>

#include "core/time_manager.h"
#include "engine/world.h"
#include "model/character_entity.h"
#include "model/formula.h"
#include "model/game.h"
#include "model/game_entity_manager.h"
#include "model/game_manager.h"
#include "model/level_tables.h"
#include "model/records.h"
#include "model/scene.h"
#include "net/me_session.h"
#include "net/push.h"
#include "protocol/msg_type.h"
#include "protocol/records.h"
#include "protocol/register_records.h"
#include "support/content.h"
#include "support/core.h"

// Adds no fields of its own. It gives the session a player, and SetUp registers it beside the
// protocol's and the model's records.
struct Player : MySerializable {
  RECORD(Player, MySerializable)
};

struct RecordingScene : MatchScene {
  struct Shown : SceneObject {
    RecordingScene& scene;
    int32_t id, classId;
    Shown(RecordingScene& scene, int32_t id, int32_t classId) : scene(scene), id(id), classId(classId) {}
    // Each note ends with a blank, so notes can follow each other without a separator: object 5
    // that starts and appears leaves "5:start 5:appear ".
    void Note(std::string_view what) { scene.log += fmt::format("{}:{} ", id, what); }
    int32_t ClassId() const override { return classId; }
    void DoStart() override { Note("start"); }
    // Moves are kept in `pos` and stay out of the log, so a test that compares the log isn't
    // disturbed by them.
    void SetPosition(const Vector3& position) override { pos = position; }
    void SetRotation(const Quaternion&) override {}
    void SetScale(float) override {}
    void PlayAppear() override { Note("appear"); }
    void PlayActions(const Ref<ActionHandler>& handler) override {
      Note(fmt::format("play{}", handler->Actions.size()));
    }
    void DoAction(const Ref<ActionEntity>&) override { Note("act"); }
    void SetBullet(int32_t clip, int32_t bullet) override { Note(fmt::format("bullet{}/{}", clip, bullet)); }
    Vector3 pos;
  };
  std::map<int32_t, std::unique_ptr<Shown>> objects;
  std::string log;
  int32_t brokenEntityId = 0;  // an entity whose object can't be made

  RecordingScene() { MakeCurrent(); }
  // An object that already has this id is destroyed and replaced, so pointers to it become
  // invalid.
  void Place(int32_t id, int32_t classId) { objects[id] = std::make_unique<Shown>(*this, id, classId); }
  // Empties the log as it hands it out, so the next call returns just what was noted in between.
  std::string TakeLog() { return std::exchange(log, {}); }

  SceneObject* GetObject(int32_t id) const override {
    auto found = objects.find(id);
    return found == objects.end() ? nullptr : found->second.get();
  }
  List<int32_t> IDList() const override {
    List<int32_t> ids = Empty;
    for (auto& [id, object] : objects) ids.push_back(id);
    return ids;
  }
  SceneObject* InstantiateGameObject(GameEntity& entity) override {
    // Thrown before Place, so the failed entity leaves neither an object in the map nor a word in
    // the log.
    if (entity.Id == brokenEntityId) throw AccessError("no such model");
    Place(entity.Id, entity._ClassID);
    auto& object = *objects[entity.Id];
    // The object knows its entity before it starts. The map holds it by pointer, so the address
    // returned stays good while other objects come and go, until this id is destroyed or placed
    // anew.
    object.SetEntity(Ref(&entity));
    object.Start();
    return &object;
  }
  void DestroyGameObject(int32_t id, bool immediate) override {
    // Noted even when the id has no object, since erasing a missing key does nothing. "5:gone "
    // means at once, "5:going " that it may take its time.
    log += fmt::format("{}:{} ", id, immediate ? "gone" : "going");
    objects.erase(id);
  }
};

struct MatchTest : testing::Test {
  ProjectContent content;
  LogLines logged;
  // The same number of milliseconds as SetUp passes on as the server's time, so both clocks agree
  // when a test begins.
  TestClock clock{DateTime::FromMilliseconds(63'900'000'000'000)};
  MeSession* me = nullptr;
  TavNetwork playerNetwork, gameNetwork;

  void SetUp() override {
    TimeManager::HandleServerTime(63'900'000'000'000, true);
    RegisterProtocolRecords();
    RegisterModelRecords();
    RegisterRecords<Player>();
    Formula::Init();
    GameEntityManager::Init();
    GameManager::Init();
    NumericalManager::Init();
    Push::RegisterAll(playerNetwork, gameNetwork);
    me = (new Node("Session"))->Add<MeSession>();
    me->SetPlayer(New<Player>());
    me->PlayerId = 1;
  }
  void TearDown() override { World::ShutDown(); }

  // As it comes from the wire; none when it is refused there.
  template <class T>
  static Ref<T> AsReceived(const Ref<T>& record) {
    // ReadBody isn't told the type and learns it from the bytes. The result is a new record, so
    // what isn't written to the wire is missing from it, as with a real message.
    WireWriter out;
    WriteBody(out, record.get());
    WireReader in(out.Written());
    return ReadBody(in).template As<T>();
  }
  template <class T, class F>
  void Receive(int32_t code, F fill) {
    auto record = New<T>();
    fill(*record);
    // Codes from PLAYER_GAME_END_LIKE upwards go to the player server's link, lower ones to the
    // game server's. The listener is called unchecked, so the code must be one that the client
    // listens for.
    auto& network = code >= MsgType::PLAYER_GAME_END_LIKE ? playerNetwork : gameNetwork;
    (*network.GetMsgListener(code))({.msgTagType = code, .data = AsReceived(record)});
  }
  void ReceiveInt(int32_t code, int32_t value) {
    Receive<GameIntMsg>(code, [&](auto& msg) { msg.Val = value; });
  }

  // The match of the sample map, as it was made 10 s ago.
  static Ref<Game> MakeGame() {
    auto game = GameManager::CreateGame(1);
    game->Id = 77;
    game->InitTime = TimeManager::GetTime() - 10'000;
    return game;
  }
  Game& Enter(const Ref<Game>& game) {
    // The session gets a copy that has been over the wire. Later changes to the caller's `game`
    // don't reach it; use the reference that is returned.
    me->SetGame(AsReceived(game));
    return *me->Game();
  }
  static Ref<CharacterEntity> MakeCharacter(int32_t id, int32_t classId, int32_t playerId, int32_t faction) {
    auto character = New<CharacterEntity>();
    character->_ClassID = classId;
    character->Id = id;
    character->PlayerID = playerId;
    character->Faction = faction;
    character->_Hp = 1000;
    character->_Rot = Quaternion::Identity();
    return character;
  }
};
