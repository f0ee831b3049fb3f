// Records written and read by this client's codec, and by a stock MessagePack library into the standard
// containers that it knows. Both hold the same members; reading makes a record that owns them, and frees it.

#define MSGPACK_NO_BOOST
#include <benchmark/benchmark.h>

#include <msgpack.hpp>

#include "core/record.h"
#include "support/content.h"

// Converts records into standard containers, so that the stock library and this client's codec can
// be timed on the same content. StockOf maps a member's type to its stock type and ToStock
// converts the value; a type without a specialization stays as it is. The redefined RECORD gives
// each record a Tie of its members, through which whole records become nested tuples. Three makers
// build the samples, and the initializer at the end registers four benchmarks for each.
template <class T>
struct StockOf {
  using type = T;
};
// Strips const and references first, as the specializations match bare types only.
template <class T>
using Stock = typename StockOf<std::remove_cvref_t<T>>::type;

// The stock library learns a class's members from the same list: as a tuple.
#undef RECORD
// Has to stand before the record headers below, since the macro expands where they use it. Tie is
// const, so std::tie yields a tuple of const references, the very form that the tuple
// specialization of StockOf matches.
#define RECORD(Class, Base, ...)                                          \
  DESCRIBE(Class, __VA_ARGS__)                                            \
  using DescribedBase = Base;                                             \
  const ClassInfo& GetClass() const override { return ClassOf<Class>(); } \
  auto Tie() const { return std::tie(__VA_ARGS__); }

#include "account/player.h"
#include "account/records.h"
#include "battle/terrain/game_grid_terrain.h"
#include "client/register_records.h"
#include "lobby/records.h"
#include "model/game.h"
#include "model/game_manager.h"
#include "model/game_player.h"
#include "model/records.h"
#include "progression/records.h"
#include "progression/task_data.h"
#include "protocol/mp_serializer.h"
#include "shop/records.h"
#include "sprays/records.h"

// Declared ahead because the containers below convert their elements with it, while its body in
// turn looks for their Make.
template <class T>
Stock<T> ToStock(const T& value);

template <class T>
  requires std::is_enum_v<T>
struct StockOf<T> {
  using type = int32_t;
  static type Make(T value) { return static_cast<int32_t>(value); }
};
template <>
struct StockOf<Text> {
  using type = std::string;
  static type Make(const Text& value) { return value; }
};
template <>
struct StockOf<DateTime> {
  using type = int64_t;
  static type Make(DateTime value) { return value.ticks; }
};
template <>
struct StockOf<Decimal> {
  using type = std::string;
  static type Make(const Decimal& value) { return value.ToString(); }
};
template <>
struct StockOf<Vector3> {
  using type = std::array<float, 3>;
  static type Make(Vector3 value) { return {value.x, value.y, value.z}; }
};
template <class T>
struct StockOf<List<T>> {
  using type = std::vector<Stock<T>>;
  static type Make(const List<T>& value) {
    type items;
    for (auto& item : value) items.push_back(ToStock<T>(item));
    return items;
  }
};
template <class T>
struct StockOf<Set<T>> {
  using type = std::set<Stock<T>>;
  // Elements go in without ToStock, so this compiles only for those that turn into their stock
  // type by themselves, as numbers do; a scoped enum would not.
  static type Make(const Set<T>& value) { return {value.begin(), value.end()}; }
};
template <class K, class V>
struct StockOf<Map<K, V>> {
  using type = std::map<Stock<K>, Stock<V>>;
  static type Make(const Map<K, V>& value) {
    type items;
    for (auto& [key, item] : value) items.emplace(ToStock<K>(key), ToStock<V>(item));
    return items;
  }
};
// The pointer owns a tuple of the converted members, and a null reference stays null. The type is
// worked out through all nested records, so a record that led back to its own class through such
// references would never come to an end and wouldn't compile.
template <class T>
struct StockOf<Ref<T>> {
  using type = std::shared_ptr<Stock<decltype(std::declval<T>().Tie())>>;
  static type Make(const Ref<T>& value) {
    return value ? std::make_shared<typename type::element_type>(ToStock(value->Tie())) : nullptr;
  }
};
// What players have done in events is of many kinds, which the stock library can't tell apart. Our player has none.
template <>
struct StockOf<Ref<MySerializable>> {
  using type = int32_t;
  static type Make(const Ref<MySerializable>&) { return 0; }
};

template <class... T>
struct StockOf<std::tuple<const T&...>> {
  using type = std::tuple<Stock<T>...>;
  // Turns the references into a tuple that owns its values, in the same order, so the result
  // doesn't depend on the record's lifetime.
  static type Make(const std::tuple<const T&...>& members) {
    return std::apply([](auto&... member) { return type(ToStock(member)...); }, members);
  }
};

template <class T>
Stock<T> ToStock(const T& value) {
  // The primary StockOf has no Make, so plain numbers take the second branch and are copied
  // unchanged.
  if constexpr (requires { StockOf<T>::Make(value); })
    return StockOf<T>::Make(value);
  else
    return value;
}
namespace {

// A player of some months.
Ref<MySerializable> APlayer() {
  auto player = New<Player>();
  player->Id = 1234567;
  player->Name = "Morning glory";
  player->Channel = "official";
  player->Media = "store";
  for (int i = 0; i < 14; ++i) player->ItemDict[static_cast<PlayerItemType>(i + 1)] = i * 1000;
  for (int i = 0; i < 200; ++i) {
    auto item = New<PlayerCollectionData>();
    item->Index = i + 1;
    item->Id = 10000 + i * 7;
    item->Count = i % 5 + 1;
    player->CollectionDict[item->Index] = item;
    // Ids differ for every item, so each inner list gets one index: i = 12 puts index 13 under
    // type 1 and id 10084.
    player->TypedCollectionDict[static_cast<CollectionType>(i % 11)][item->Id].push_back(item->Index);
  }
  for (int i = 0; i < 40; ++i) {
    player->HeroExpDict[100 + i] = i * 300;
    player->WeaponExpDict[500 + i] = i * 20;
    player->WeaponExpLevelDict[500 + i] = 3;
    player->SkillLevelDict[9000 + i] = 2;
    player->WeaponKitBook.Add(700 + i);
    player->TitleTime[i] = 63800000000000 + i;
    player->WeaponKits[500 + i] = {1, 2, 3};
  }
  for (int i = 0; i < 15; ++i) {
    auto game = New<PlayerGameData>();
    game->GameClassId = i;
    game->PlayCount = i * 50;
    game->WinCount = i * 20;
    game->LastTime = 63800000000000;
    player->DataGameRecord[i] = game;
    auto character = New<PlayerCharacterData>();
    character->CharacterClassId = 100 + i;
    character->KillCount = 1000;
    player->DataCharacterRecord[100 + i] = character;
    auto task = New<TaskData>();
    task->TaskId = i;
    task->TaskClassId = 3000 + i;
    player->Tasks.push_back(task);
    player->TmpInfo["Cel" + std::to_string(i)] = R"({"Last":3,"Count":3})";
    player->RecentlyPlayerList.push_back(2000000 + i * 31);
  }
  return player;
}

// The start of a match of ten.
Ref<MySerializable> AMatchStart() {
  // Each benchmark of this record calls the maker again; the check skips loading once kind 1 is
  // known.
  if (!GameManager::GetGameInfo(1)) {  // reading a match looks up its kind
    ProjectContent content;
    GameManager::Init();
  }
  auto game = New<Game>();
  game->_ClassID = 1;
  game->Id = 998877;
  game->InitTime = 63800000000000;
  game->Fingerprint = "a8f3c0d1";
  for (int i = 0; i < 10; ++i) {
    auto data = New<GamePlayerData>();
    data->PlayerId = 1000000 + i;
    data->Faction = i % 2;
    data->KillCount = i;
    // Three weapons for each of ten players put 30 nested weapon records into the message.
    for (int weapon = 0; weapon < 3; ++weapon) {
      auto counts = New<PlayerWeaponData>();
      counts->WeaponClassId = 500 + weapon;
      counts->PickCount = weapon;
      data->WeaponData[counts->WeaponClassId] = counts;
    }
    game->PlayerDataHandler->GamePlayerDataDict[data->PlayerId] = data;
    game->WeaponLimitList.push_back(500 + i);
  }
  auto message = New<GameStartMsg>();
  message->Handle = 77;
  message->TargetGame = game;
  message->Time = 63800000000500;
  return message;
}

// What a match sends all the time.
Ref<MySerializable> AHit() {
  auto hit = New<HitMsg>();
  hit->SkillId = 40211;
  hit->SkillClassId = 3100;
  hit->SourceId = 17;
  hit->TargetId = 21;
  hit->HitIndex = 2;
  hit->Pos = {12.25f, 0.5f, -3.75f};
  hit->Dir = {0.6f, 0, 0.8f};
  hit->DamageValue = 350;
  return hit;
}

using Make = Ref<MySerializable>();

void Write(benchmark::State& state, Make make) {
  auto record = make();
  for (auto _ : state) benchmark::DoNotOptimize(MPSerializer::SerializeUnsafe(record.get()).data());
  // One more call after the loop finds the size, outside the measured time.
  state.SetBytesProcessed(state.iterations() *
                          static_cast<int64_t>(MPSerializer::SerializeUnsafe(record.get()).size()));
}
void Read(benchmark::State& state, Make make) {
  auto body = SerializeUtils::SerializeSafe(make().get());
  for (auto _ : state) benchmark::DoNotOptimize(MPSerializer::Deserialize(body).get());
  // Throughput counts each codec's own encoded size, so where the sizes differ, compare times
  // rather than bytes per second.
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(body.size()));
}

template <class T>
void WriteStock(benchmark::State& state, Make make) {
  // The made record is a temporary that lives to the end of this statement, just long enough for
  // ToStock to copy what Tie refers to. The conversion is therefore not timed.
  auto record = ToStock(make().To<T>().Tie());
  msgpack::sbuffer out;
  for (auto _ : state) {
    // Empties the buffer but keeps its memory, so later passes needn't grow it again; without
    // this, size() after the loop would cover all passes.
    out.clear();
    msgpack::pack(out, record);
    benchmark::DoNotOptimize(out.data());
  }
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(out.size()));
}
template <class T>
void ReadStock(benchmark::State& state, Make make) {
  auto record = ToStock(make().To<T>().Tie());
  msgpack::sbuffer body;
  msgpack::pack(body, record);
  for (auto _ : state) {
    auto read = std::make_shared<decltype(record)>();
    // The handle from unpack owns the parsed objects and lasts until the statement ends, so
    // convert can still read them.
    msgpack::unpack(body.data(), body.size())->convert(*read);
    benchmark::DoNotOptimize(read.get());
  }
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(body.size()));
}

// T must be the class that the maker returns, as the stock runs cast to it; the client's own codec
// needs no such hint.
template <class T>
void Register(const std::string& name, Make make) {
  benchmark::RegisterBenchmark(("write/" + name).c_str(), Write, make);
  benchmark::RegisterBenchmark(("write_stock/" + name).c_str(), WriteStock<T>, make);
  benchmark::RegisterBenchmark(("read/" + name).c_str(), Read, make);
  benchmark::RegisterBenchmark(("read_stock/" + name).c_str(), ReadStock<T>, make);
}

// Runs during static initialization, before main, so the benchmarks are known by the time the
// library picks which to run. The makers are only passed on here and build nothing yet.
const bool sRegistered = [] {
  RegisterAllRecords();
  Register<Player>("player", APlayer);
  Register<GameStartMsg>("match_start", AMatchStart);
  Register<HitMsg>("hit", AHit);
  return true;
}();

}  // namespace
