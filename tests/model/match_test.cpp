/*
 * Plays the server's side of a match by handing its messages to the client and watches what the
 * game does with them. Enter makes a game the current one; entities received before its first
 * Apply wait for it, while later ones join at once. The tests listen to the game's events, read
 * the log of a recording scene, and look at the result that GameCompleteManager keeps beyond the
 * single game. Hooks and that result outlive a game, so several tests reset them or check that
 * nothing old is left.
 */
#include "support/match_test.h"

#include "core/time_manager.h"
#include "model/action_entity.h"
#include "model/game_complete.h"
#include "model/game_modes.h"
#include "model/game_player.h"
#include "model/match_hooks.h"
#include "model/status_actions.h"
#include "protocol/const.h"
#include "protocol/msg_type.h"

namespace {

struct Matches : MatchTest {
  void Join(int32_t playerId, int32_t faction) {
    Receive<PlayerListMsg>(MsgType::GAME_PLAYER_ADD, [&](auto& msg) {
      auto player = New<GamePlayerInfo>();
      player->PlayerId = playerId;
      player->Faction = faction;
      player->Name = fmt::format("P{}", playerId);
      msg.PlayerList.push_back(player);
    });
  }
  // The code chooses the way in, as entities that are added and entities that appear arrive in the
  // same kind of message.
  void Appear(int32_t code, const List<Ref<GameEntity>>& entities) {
    Receive<EntityListAppearMsg>(code, [&](auto& msg) { msg.EntityList = entities; });
  }
  void End(const PlayerGameCompleteMsg& result) {
    Receive<PlayerGameCompleteMsg>(MsgType::PLAYER_GAME_COMPLETE, [&](auto& msg) { msg = result; });
  }
  // The short result tells the winner and the best player but no counts or rank, unlike the one
  // that End sends.
  void EndBare(int32_t winFaction) {
    Receive<GameCompleteMsg>(MsgType::GAME_GAME_COMPLETE, [&](auto& msg) {
      msg.WinFaction = winFaction;
      msg.Mvp = {1};
    });
  }
};

// From the start to the result with nothing but records; the connection is lost in the middle.
TEST_F(Matches, RunsByRecordsAlone) {
  // Held as a pointer because a second game takes its place below.
  auto* game = &Enter(MakeGame());
  for (int32_t player : {1, 2, 3, 4}) Join(player, player % 2);
  Appear(MsgType::GAME_ENTITY_ADD, {MakeCharacter(11, 100, 1, 1), MakeCharacter(12, 101, 2, 0)});
  Appear(MsgType::GAME_ENTITY_LIST_APPEAR, {MakeCharacter(13, 102, 3, 1)});  // waits
  EXPECT_FALSE(game->HasEntity(13));
  game->Apply();
  ASSERT_EQ(game->EntityDict().size(), 3u);
  EXPECT_EQ(GamePlayerInfo::Find(3)->CharacterId, 13);

  std::string heard;
  game->OnGameStart.Add(this, [&] { heard += "start "; });
  game->OnGameComplete.Add(this, [&](int32_t winner) { heard += fmt::format("won{} ", winner); });
  // The start swaps bit 1 for bit 16 and keeps bit 8. The message comes twice, yet the start is
  // told once.
  EXPECT_EQ(game->NavMask(), 9u);
  ReceiveInt(MsgType::GAME_WAIT_END, 10'000);
  ReceiveInt(MsgType::GAME_WAIT_END, 10'000);
  EXPECT_EQ(game->NavMask(), 24u);
  EXPECT_EQ(game->StartTime(), TimeManager::GetTime());

  // A blow, its effect, a death and what it counts.
  auto bran = game->GetEntity(11).As<CharacterEntity>(), mika = game->GetEntity(12).As<CharacterEntity>();
  auto die = New<StatusActionEntity>();
  die->ActionType = MyActionType::Die;
  die->Cookie = 5;
  mika->OnHpUpdated.Add(this, [&](auto&, int32_t change) { heard += fmt::format("hp{} ", change); });
  mika->SetHp(mika->Hp() - 400, ChangeHpType::None, false);
  // 600 are left after the first blow, so the event tells -600 and not -4000.
  mika->SetHp(mika->Hp() - 4000, ChangeHpType::None, false);
  mika->ActionHandler->Add(die);
  EXPECT_TRUE(mika->ActionHandler->IsCurrentActionType(MyActionType::Die));
  EXPECT_EQ(&die->Game(), game);
  Receive<FactionScoreUpdateMsg>(MsgType::GAME_FACTION_SCORE_UPDATE, [](auto& msg) {
    msg.Faction = 1;
    msg.Score = 1;
  });
  Receive<SetExpMsg>(MsgType::GAME_SET_EXP, [](auto& msg) {
    msg.CharacterId = 11;
    msg.Exp = 130;
  });
  EXPECT_EQ(bran->Level, 1);
  // The maximum grows with the level: 130 experience make level 1, which adds 120.
  EXPECT_EQ(bran->GetProp(PropType::MaxHp), 3200 + 120);

  // Back in the same match, which the server sends anew: 2 is dead, 4 has come, 3 has left.
  auto now = MakeGame();
  // The new game arrives already running and with its score. The dead character, too, is filled in
  // through its raw fields, as if read from a message, without any event.
  now->Started = true;
  now->FactionScoreRecorder->FactionScoreDict = game->FactionScoreRecorder->FactionScoreDict;
  auto dead = MakeCharacter(12, 101, 2, 0);
  dead->_Hp = 0;
  dead->ActionHandler = New<ActionHandlerCharacter>();
  dead->ActionHandler->Actions = {die};
  mika = nullptr;
  // Empties the player list, so that the players of the new game don't meet those of the old one,
  // which live on in before.
  auto before = std::exchange(me->GamePlayerList, Empty);
  game = &Enter(now);
  EXPECT_FALSE(bran->Game()) << "of the match that is gone";
  for (int32_t player : {1, 2, 4}) Join(player, player % 2);
  Appear(MsgType::GAME_ENTITY_ADD, {MakeCharacter(11, 100, 1, 1), dead, MakeCharacter(14, 103, 4, 0)});
  game->Apply();
  game->Apply();
  // Listeners hang on the game object, so the second game needs its own; the text they write to is
  // shared.
  game->OnGameComplete.Add(this, [&](int32_t winner) { heard += fmt::format("won{} ", winner); });
  EXPECT_EQ(game->NavMask(), 24u);
  mika = game->GetEntity(12).As<CharacterEntity>();
  EXPECT_TRUE(mika->ActionHandler->IsCurrentActionType(MyActionType::Die));
  EXPECT_EQ(mika->ActionHandler->Remove(5)->Cookie, 5);  // alive again
  mika->SetHp(mika->GetProp(PropType::MaxHp));
  EXPECT_EQ(mika->HpPercent(), 1);
  Receive<EntityDisappearMsg>(MsgType::GAME_ENTITY_DISAPPEAR, [](auto& msg) { msg.EntityId = 14; });
  EXPECT_FALSE(game->HasEntity(14));

  PlayerGameCompleteMsg result;
  result.WinFaction = 1;
  result.Win = true;
  auto counts = New<GamePlayerData>();
  counts->PlayerId = 1;
  counts->KillCount = 3;
  result.CharacterGameDataList = {counts};
  End(result);
  EXPECT_EQ(heard, "start hp-400 hp-600 won1 ");
  // Three players are listed although the character of player 4 has gone. The counts come from the
  // message, the character's class from the game.
  EXPECT_EQ(GameCompleteManager::EndCharacterList.size(), 3u);
  EXPECT_EQ(GameCompleteManager::MeCharacter->KillCount, 3);
  EXPECT_EQ(GameCompleteManager::MeCharacter->CharacterInfo->ClassId, 100);
  EXPECT_EQ(GameCompleteManager::FactionScore.Get(1), 1);
  EXPECT_EQ(logged.Errors(), std::vector<std::string>{"MainCharacterEntity == null"});
}

TEST_F(Matches, OneBadEntityDoesntHoldUpTheOthers) {
  RecordingScene scene;
  // Place takes an id and a class. On Apply, 11 keeps its object because both fit, 12 loses its
  // own and starts anew, and 50 is removed as nobody claims it. 13 fails while starting, 15 has an
  // unknown class, and the second 11 is dropped; the rest start all the same.
  scene.Place(11, 100);  // placed in the scene for its entity
  scene.Place(12, 999);  // for another one
  scene.Place(50, 1);    // for none
  scene.brokenEntityId = 13;
  auto& game = Enter(MakeGame());
  auto lost = MakeCharacter(14, 100, 0, 0);
  // A position that isn't a number is replaced by the origin.
  lost->_Pos = {std::nanf(""), 0, 0};
  auto unknown = MakeCharacter(15, 4711, 0, 0);
  Appear(MsgType::GAME_ENTITY_ADD, {MakeCharacter(11, 100, 9, 0), MakeCharacter(12, 100, 0, 0), unknown,
                                    MakeCharacter(13, 100, 0, 0), lost, MakeCharacter(11, 101, 0, 0)});
  // This message waits for Apply as well, which is why a listener added afterwards still hears it.
  ReceiveInt(MsgType::GAME_MINIMAP_DISAPPEAR, 1);
  int marks = 0;
  game.OnMiniMapEntRemove.Add(this, [&](int32_t) { ++marks; });
  game.Apply();
  EXPECT_EQ(scene.TakeLog(), "11:start 12:gone 12:start 14:start 50:gone 11:play0 12:play0 14:play0 ");
  EXPECT_EQ(marks, 1);
  EXPECT_EQ(scene.objects[14]->pos, Vector3());
  EXPECT_EQ(game.GetEntity(11).As<CharacterEntity>()->Player, nullptr);

  logged.Errors();
  game.Apply();
  EXPECT_EQ(scene.TakeLog(), "11:play0 12:play0 14:play0 ") << "started once";
}

TEST_F(Matches, ThoseThatComeTogetherKnowEachOther) {
  RecordingScene scene;
  auto& game = Enter(MakeGame());
  game.Apply();
  std::string heard;
  // Every entity of one message is announced before the first is added, and OnAddEntity comes when
  // all are in: the first event already counts two.
  game.OnBeforeAddEntity.Add(this, [&](auto& entity) { heard += fmt::format("before{} ", entity->Id); });
  game.OnAddEntity.Add(this,
                       [&](auto& entity) { heard += fmt::format("{}of{} ", entity->Id, game.EntityDict().size()); });
  Appear(MsgType::GAME_ENTITY_LIST_APPEAR, {MakeCharacter(1, 100, 0, 0), MakeCharacter(2, 100, 0, 0)});
  EXPECT_EQ(heard, "before1 before2 1of2 2of2 ");
  EXPECT_EQ(scene.TakeLog(), "1:start 1:appear 2:start 2:appear 1:play0 2:play0 ");
  Receive<EntityAppearMsg>(MsgType::GAME_ENTITY_APPEAR, [](auto& msg) { msg.Entity = MakeCharacter(2, 101, 0, 0); });
  // An unknown id in the list is reported and skipped, and the ids after it are still removed.
  Receive<EntityListDisappearMsg>(MsgType::GAME_ENTITY_LIST_DISAPPEAR, [](auto& msg) { msg.IdList = {1, 7, 2}; });
  EXPECT_EQ(scene.TakeLog(), "1:going 2:going ");
  EXPECT_EQ(logged.Errors(), (std::vector<std::string>{
                                 "MsgGameEntityAppear entity already exist, id: 2, class_id: 101",
                                 "MsgEntityListDisappear entity not exist, id: 7",
                             }));
}

TEST_F(Matches, OneOfAServerInTheSameProcessLeavesTheSceneAlone) {
  RecordingScene scene;
  Enter(MakeGame());
  scene.Place(50, 1);
  // This game is made but not entered. Were it to touch the scene, its Apply would log 11 or clear
  // away 50.
  auto servers = MakeGame();
  servers->AddEntity(MakeCharacter(11, 100, 0, 0));
  servers->Apply();
  servers->RemoveEntity(11);
  EXPECT_EQ(scene.TakeLog(), "");
}

TEST_F(Matches, AResultBeforeTheSceneStillStopsTheCharacters) {
  RecordingScene scene;
  auto& game = Enter(MakeGame());
  Appear(MsgType::GAME_ENTITY_ADD, {MakeCharacter(11, 100, 0, 0)});
  // The result comes while the character still waits. Apply starts it first and only then lets it
  // act on the end.
  End({});
  game.Apply();
  EXPECT_EQ(scene.TakeLog(), "11:start 11:play0 11:act ");
}

TEST_F(Matches, AnActionMayOutliveItsHandler) {
  Enter(MakeGame());
  auto action = New<StatusActionEntity>();
  auto handler = New<ActionHandler>();
  handler->Add(action);
  EXPECT_TRUE(action->Handler);
  // The action doesn't keep its handler alive: once the last reference is gone, Handler reads as
  // empty.
  handler = nullptr;
  EXPECT_FALSE(action->Handler);
}

TEST_F(Matches, AFullResultStandsAndTheEndComesOnce) {
  static int awards;
  MatchHooks::AwardOnGameComplete = [](int32_t, auto&) { ++awards; };
  MatchHooks::MainPlayerLevel = [] { return Const::REVIEW_LEVEL; };
  PlayerGameCompleteMsg whole;
  whole.WinFaction = 2;
  whole.Rank = 3;
  whole.Fingerprint = "f";
  // In both orders the end is told once and awarded once. A bare result that comes first is
  // completed by the whole one; one that comes later can't overwrite faction 2 or rank 3. The
  // stored review state is cleared for each pass because it would carry over.
  for (bool bareFirst : {true, false}) {
    awards = 0;
    KeyValueStore::SetInt(Const::REVIEW_STATE, 0);
    auto& game = Enter(MakeGame());
    game.Apply();
    int ends = 0;
    game.OnGameComplete.Add(this, [&](int32_t) { ++ends; });
    if (bareFirst) EndBare(2);
    End(whole);
    EndBare(0);
    End(whole);
    EXPECT_EQ(GameCompleteManager::WinFaction, 2);
    EXPECT_EQ(GameCompleteManager::Rank, 3);
    EXPECT_EQ(GameCompleteManager::GameFingerprint, "f");
    EXPECT_EQ(std::pair(ends, awards), std::pair(1, 1));
    // The question is settled by whichever result ends the match. The bare one names player 1 as
    // Mvp, while the whole one puts the player third.
    EXPECT_EQ(KeyValueStore::GetInt(Const::REVIEW_STATE), bareFirst ? 1 : 0) << "only the best are asked";
  }
  MatchHooks::AwardOnGameComplete = {};
  MatchHooks::MainPlayerLevel = {};
}

// The player's own result may come much later, or never.
TEST_F(Matches, TheOutcomeAloneTellsWhetherThePlayerHasWon) {
  constexpr int32_t kOwnSide = 1;
  // The winner is compared with the faction of the player's own character. The second pass also
  // shows that the win of the first doesn't linger.
  for (int32_t winner : {kOwnSide, 0}) {
    Enter(MakeGame()).Apply();
    me->CharacterEntity = MakeCharacter(11, 100, /*playerId=*/1, kOwnSide);
    EndBare(winner);
    EXPECT_EQ(GameCompleteManager::Win, winner == kOwnSide);
  }
}

TEST_F(Matches, WhoIsOutEarlyLearnsLaterWhoHasWon) {
  auto& game = Enter(MakeGame());
  game.Apply();
  std::string heard;
  game.OnGameComplete.Add(this, [&](int32_t winner) { heard += fmt::format("end{} ", winner); });
  game.OnWinnerKnown.Add(this, [&](int32_t winner) { heard += fmt::format("won{} ", winner); });
  PlayerGameCompleteMsg result;
  // The match ends for this player with -1. When the winner is known, OnWinnerKnown tells it once;
  // the end isn't told again, and a repeated message changes nothing.
  result.WinFaction = -1;  // The others still fight.
  End(result);
  EndBare(2);
  EndBare(2);
  EXPECT_EQ(heard, "end-1 won2 ");
}

TEST_F(Matches, WhatCantBePlayedIsRefused) {
  auto start = New<GameStartMsg>();
  start->TargetGame = MakeGame();
  EXPECT_EQ(AsReceived(start)->TargetGame->Info()->SceneName, "Garden");
  start->TargetGame->_ClassID = 4711;
  EXPECT_THROW(AsReceived(start), std::exception);
  // A fresh game, so that the missing recorder is the sole reason for the refusal.
  start->TargetGame = MakeGame();
  start->TargetGame->FactionScoreRecorder = nullptr;
  EXPECT_THROW(AsReceived(start), std::exception);
}

TEST_F(Matches, PlayersComeChooseAndLeave) {
  auto& game = Enter(MakeGame());
  game.Apply();
  std::string heard;
  me->OnGamePlayerRemove.Add(this, [&](auto& player) { heard += fmt::format("removed{} ", player->PlayerId); });
  me->OnGamePlayerLeave.Add(this, [&](auto& player) { heard += fmt::format("left{} ", player->PlayerId); });
  me->OnSelectCharacterStart.Add(this, [&](auto&) { heard += "selects "; });
  Join(1, 0);
  Join(2, 0);
  ReceiveInt(MsgType::GAME_CHANGE_CHARACTER_START, 1);
  ReceiveInt(MsgType::GAME_CHANGE_CHARACTER_START, 1);
  // The list begins with the player and the class of the chosen character.
  Receive<GameIntListMsg>(MsgType::GAME_CHANGE_CHARACTER, [](auto& msg) { msg.ValList = {1, 102, 5, 0}; });
  ReceiveInt(MsgType::GAME_CHANGE_CHARACTER_END, 1);
  EXPECT_EQ(GamePlayerInfo::Find(1)->CharacterClassId, 102);
  EXPECT_TRUE(GamePlayerInfo::Find(1)->SelectedCharacter);
  // Before the start a player is taken off the list; after it the entry stays and is marked as
  // Leave, as player 1 shows.
  ReceiveInt(MsgType::GAME_PLAYER_REMOVE, 2);
  game.GameStart();
  ReceiveInt(MsgType::GAME_PLAYER_REMOVE, 1);
  ReceiveInt(MsgType::GAME_PLAYER_REMOVE, 3);
  EXPECT_EQ(heard, "selects removed2 left1 ");
  EXPECT_TRUE(me->GamePlayerList.Count() == 1 && me->GamePlayerList[0]->Leave);
  EXPECT_EQ(logged.Errors(), std::vector<std::string>{"Game player not found, playerId: 3"});
}

TEST_F(Matches, WhoPlayedInARoyaleIsForgottenAtTheNextStart) {
  constexpr int32_t kRoyale = 8;
  // A reference to the shared list, so it shows what each start makes of it: two players after the
  // royale, none after a game of another class.
  auto& listed = GameCompleteManager::StartGameCharacterList;
  auto royale = GameManager::CreateGame(kRoyale);
  royale->InitTime = TimeManager::GetTime();
  Enter(royale);
  Join(1, 0);
  Join(2, 1);
  me->Game()->GameStart();
  EXPECT_EQ(listed.size(), 2u);
  Enter(MakeGame()).GameStart();
  EXPECT_TRUE(listed.empty());
}

TEST_F(Matches, WhoIsChosenWhileATagDuelLoadsIsInItsLineUp) {
  constexpr int32_t kTagDuel = 13;
  auto& duel = dynamic_cast<GameSoloInTurn&>(Enter(GameManager::CreateGame(kTagDuel)));
  Join(1, 0);
  // The last number is the slot. Slot 2 comes first, so the line-up has to grow to three places,
  // and slot 1, which nobody chose, stays 0.
  for (int32_t slot : {2, 0})
    Receive<GameIntListMsg>(MsgType::GAME_CHANGE_CHARACTER, [&](auto& msg) { msg.ValList = {1, 100 + slot, 0, slot}; });
  duel.Apply();
  EXPECT_EQ(duel.PlayerCharacterIdsDict.at(1), (List<int32_t>{100, 0, 102}));
}

TEST_F(Matches, WeaponsAndToysHearOfTheirPushes) {
  RecordingScene scene;
  auto& game = Enter(MakeGame());
  auto gun = GameEntityManager::CreateGameEntity(312);
  gun->Id = 5;
  Appear(MsgType::GAME_ENTITY_ADD, {gun});
  game.Apply();
  scene.TakeLog();
  Receive<WeaponBulletMsg>(MsgType::GAME_SET_BULLET, [](auto& msg) {
    msg.WeaponId = 5;
    msg.Clip = 1;
    msg.Bullet = 2;
  });
  // There is no weapon 6. The message is dropped without an error, unlike the touch below, where 5
  // is found but is a gun and not a character.
  Receive<WeaponBulletMsg>(MsgType::GAME_SET_BULLET, [](auto& msg) { msg.WeaponId = 6; });
  EXPECT_EQ(scene.TakeLog(), "5:bullet1/2 ");
  Receive<UseGameToyMsg>(MsgType::GAME_TOY, [](auto& msg) {
    msg.PlayerId = 1;
    msg.ToyId = 80;
    msg.EntityId = 5;
  });
  EXPECT_EQ(game.GameToyRecorder->GameToyEntityDict.at(1).at(80), List<int32_t>{5});
  Receive<TouchItemMsg>(MsgType::GAME_TOUCH_ITEM, [](auto& msg) { msg.CharacterId = 5; });
  EXPECT_EQ(logged.Errors(), std::vector<std::string>{"character not exist while MsgTouchItem, id: 5"});
}

TEST_F(Matches, SettingsAreListedAsTheyAreShown) {
  const std::string folder = "AssetBundles/Config/Game/";
  TextFiles files{
      {folder + "game_list.txt", "TeamC4_a.json\r\n\nFreeFight_b.json\nBoss_c.json\n"},
      {folder + "TeamC4_a.json", R"({"ClassId": 5, "ShowOrder": 2, "FactionPlayerCount": [3, 4], "TGoal": "t",
                       "CTGoal": "ct", "DefaultTFaction": 1, "EnableGridTerrain": true})"},
      {folder + "TeamC4_a/grid_terrain.json", R"({"GridSize": 2, "GridTerrainTypes": [3], "GridTerrainTypeIds": [9]})"},
      {folder + "FreeFight_b.json", R"({"ClassId": 6, "ShowOrder": 1})"},
      {folder + "Boss_c.json", R"({"ClassId": 7, "NormalGame": false})"}};
  // Cleared again after the list is read, because the hook is shared with other tests.
  MatchHooks::GetGameLimit = [](int32_t classId) { return classId == 6 ? 150 : 0; };
  GameManager::Init();
  auto& shown = GameManager::GameInfoList();
  MatchHooks::GetGameLimit = {};
  ASSERT_EQ(shown.size(), 2u);
  // 7 is left out because it isn't a NormalGame, and 5 with ShowOrder 2 comes before 6 with 1. The
  // greatest number of players is the sum over the factions, 3 + 4 = 7.
  EXPECT_EQ(std::pair(shown[0]->ClassId, shown[1]->ClassId), std::pair(5, 6));
  EXPECT_EQ(shown[0]->MaxPlayerCount, 7);
  EXPECT_EQ(shown[0]->GetGoal(1) + shown[0]->GetGoal(0), "tct");
  EXPECT_EQ(GameManager::GetGameGridTerrainInfo(5)->GridTerrainTypeDict.Get(GridTerrainType::Water), 9);
  EXPECT_EQ(std::string_view(GameManager::CreateGame(5)->GetClass().name), "GameTeamC4");
  EXPECT_FALSE(GameManager::CreateGame(1));

  // What can't be read costs only itself.
  files[folder + "game_list.txt"] = "Nothing_a.json\nTeamC4_a.json\nFreeFight_b.json\n";
  // Type 3 now stands twice, which spoils the terrain and with it the whole of game 5. Game 6
  // loads although two entries before it fail.
  files[folder + "TeamC4_a/grid_terrain.json"] = R"({"GridTerrainTypes": [3, 3], "GridTerrainTypeIds": [9, 10]})";
  GameManager::Init();
  EXPECT_FALSE(GameManager::GetGameInfo(5));
  EXPECT_TRUE(GameManager::GetGameInfo(6));
}

TEST_F(Matches, CountsAreReplacedWhole) {
  auto& game = Enter(MakeGame());
  game.Apply();
  auto handler = game.GetPart<GamePlayerDataHandler>();
  ASSERT_EQ(handler, game.PlayerDataHandler);
  std::string heard;
  handler->OnGameDataAdd.Add(this, [&](auto& data) { heard += fmt::format("+{} ", data.KillCount); });
  handler->OnGameDataUpdated.Add(
      this, [&](auto& old, auto& data) { heard += fmt::format("{}>{} ", old.KillCount, data.KillCount); });
  // The second message for the same player replaces the counts: 5 stands, not 2 + 5, and the event
  // gets the old and the new data.
  for (int32_t kills : {2, 5}) {
    Receive<GameDataAddMsg>(MsgType::GAME_DATA_ADD, [&](auto& msg) {
      msg.CharacterGameData = New<GamePlayerData>();
      msg.CharacterGameData->PlayerId = 1;
      msg.CharacterGameData->KillCount = kills;
    });
  }
  EXPECT_EQ(heard, "+2 2>5 ");
}

}  // namespace
