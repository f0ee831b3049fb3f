// What it costs to enter a match of 10 players and 500 entities: its records read from the wire, then applied.
#include <benchmark/benchmark.h>

#include "core/time_manager.h"
#include "model/character_entity.h"
#include "model/formula.h"
#include "model/game.h"
#include "model/game_entity_manager.h"
#include "model/game_manager.h"
#include "model/item_entities.h"
#include "model/level_tables.h"
#include "model/records.h"
#include "model/weapon_entities.h"
#include "protocol/records.h"
#include "support/content.h"

namespace {

using Bytes = std::vector<uint8_t>;

// Copies the bytes into a vector of their own, because the writer ends with this function. Read is
// the way back.
Bytes Written(const GSerializable& record) {
  WireWriter out;
  WriteBody(out, &record);
  auto bytes = out.Written();
  return {bytes.begin(), bytes.end()};
}

// The ids 1 to 10 become characters of the kinds 100 to 103. Of the others, each third is item 560
// and the rest are weapons picked by id % 4: 12 gives 560, 13 gives 312.
Ref<GameEntity> MakeEntity(int32_t id) {
  constexpr int32_t weapons[] = {311, 312, 313, 314};
  int32_t item = id % 3 ? weapons[id % 4] : 560;
  auto entity = GameEntityManager::CreateGameEntity(id <= 10 ? 100 + id % 4 : item);
  entity->Id = id;
  // Spreads the entities over x from -20 to 19 and z from -10 to 9. The pattern repeats after 40
  // ids, so 41 stands where 1 does.
  entity->_Pos = {static_cast<float>(id % 40) - 20, 0, static_cast<float>(id % 20) - 10};
  entity->_Rot = Quaternion::Identity();
  if (auto character = entity.As<CharacterEntity>()) {
    character->Name = "Player";
    character->PlayerID = id;
    character->_Hp = 3000;
    character->LastSkillTimeDict = {{10001, 5}, {10010, 7}};
    character->ActionHandler = New<ActionHandlerCharacter>();
  }
  return entity;
}

// Builds the three messages of an entry once and keeps only their bytes, so that every iteration
// can read fresh records from them. The records are registered and the tables initialised before
// the game and its entities are created.
struct Start {
  Bytes match, players, entities;

  Start() {
    ProjectContent content;
    RegisterProtocolRecords();
    RegisterModelRecords();
    // The server time is set before InitTime is taken from it below.
    TimeManager::HandleServerTime(63'900'000'000'000, true);
    Formula::Init();
    GameEntityManager::Init();
    GameManager::Init();
    NumericalManager::Init();

    GameStartMsg start;
    start.TargetGame = GameManager::CreateGame(1);
    start.TargetGame->InitTime = TimeManager::GetTime();
    PlayerListMsg list;
    for (int32_t id = 1; id <= 10; ++id) {
      auto player = New<GamePlayerInfo>();
      player->PlayerId = id;
      player->WeaponKits = {{311, {4000, 4001}}, {312, {4002}}};
      list.PlayerList.push_back(player);
      auto counts = New<GamePlayerData>();
      counts->PlayerId = id;
      // Each player is in two messages: the info goes into the player list, the counts travel
      // inside the game itself.
      start.TargetGame->PlayerDataHandler->AddGameData(counts);
    }
    EntityListAppearMsg appear;
    for (int32_t id = 1; id <= 500; ++id) appear.EntityList.push_back(MakeEntity(id));
    match = Written(start);
    players = Written(list);
    entities = Written(appear);
  }
};

// The bytes themselves tell ReadBody which record to make; T is only what the caller expects, so
// bytes must be read as the type they were written from.
template <class T>
Ref<T> Read(const Bytes& bytes) {
  WireReader in(bytes);
  return ReadBody(in).As<T>();
}

void EnterMatch(benchmark::State& state) {
  // Built at the first call and kept, since the library may call this function several times to
  // find its number of iterations. The building stays outside the timed loop.
  static const Start start;
  for (auto _ : state) {
    auto match = Read<GameStartMsg>(start.match);
    // Read for the cost of decoding only; nothing below applies it.
    auto players = Read<PlayerListMsg>(start.players);
    // The game is a new one in each iteration, as adding entities and applying them change it.
    auto& game = *match->TargetGame;
    auto entities = Read<EntityListAppearMsg>(start.entities);
    for (auto& entity : entities->EntityList) game.AddEntity(entity);
    game.Apply();
    // 500 entries mean that no id was lost or taken twice, and 10 is the last id that MakeEntity
    // turns into a character.
    if (game.EntityDict().size() != 500 || !game.GetEntity(10).To<CharacterEntity>().Applyed)
      state.SkipWithError("the match isn't whole");
  }
}
BENCHMARK(EnterMatch)->Unit(benchmark::kMillisecond);

}  // namespace
