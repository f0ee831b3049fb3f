/*
 * Gives player tests a small world of their own: config tables held in memory, a clock they set
 * and a fresh player. SetUp writes the tables, lets the managers load, sets the time and
 * initialises the player last, as the player draws on all of these. Tests then act on the player,
 * note its events with Hear and compare the collected text. Expected numbers in the tests come
 * from the tables here, so changing a row can break tests in several files.
 */
#pragma once
#include <gtest/gtest.h>

#include "account/player.h"
#include "account/player_level_manager.h"
#include "client/register_records.h"
#include "collection/collection_manager.h"
#include "collection/drawing_manager.h"
#include "collection/essences_pool_manager.h"
#include "collection/hero_level_manager.h"
#include "collection/weapon_kit_manager.h"
#include "core/time_manager.h"
#include "model/formula.h"
#include "model/level_tables.h"
#include "progression/player_rank_manager.h"
#include "progression/season_manager.h"
#include "progression/task_manager.h"
#include "support/collection_table.h"
#include "support/core.h"

// Characters 100 and 101, skin 2000, win actions 6001 and 6002, emotions 3001 to 3003, kits 4000 to 4003, books 5000.
inline const std::string kPlayerTables[][2] = {
    {"collection_config.csv", CollectionTable({{1, "PlayerItem"},
                                               {5, "PlayerItem"},
                                               {100, "Character", "White", false, 100},
                                               {101, "Character", "White", false, 101},
                                               {2000, "CharacterSkin", "Blue", false, 100},
                                               {6001, "WinAction"},
                                               {6002, "WinAction"},
                                               {3001, "Emotion"},
                                               {3002, "Emotion"},
                                               {3003, "Emotion"},
                                               {4000, "WeaponKit"},
                                               {4001, "WeaponKit", "Gold"},
                                               {4002, "WeaponKit", "Gold"},
                                               {4003, "WeaponKit"},
                                               {5000, "SkillBook", "White", true},
                                               {7000, "Drawing"},
                                               {7001, "Drawing"},
                                               {16031, "Title"},
                                               {25004, "ChangeNameCard", "White", true}})},
    {"weapon_kits.csv",
     "int,bool,int\nid,unique,weapon\n4000,false,311\n4001,true,311\n4002,true,311\n4003,false,312\n"},
    {"drawing.csv",
     "int,string,int,bool,float,string,int,int,int,bool,string,string,int,int,string,string\n"
     "id,type,next,unique,time,cost,level,pre_drawing,character_id,hide_by_character,character_prop,player_prop,"
     "product_id,product_count,skill_list,skill_prop\n"
     "7000,Function,0,true,60,\"{\"\"Money\"\":100}\",3,0,0,false,{},\"{\"\"KeyPoolMax\"\":50}\",0,0,[],{}\n"
     "7001,Function,0,false,60,{},1,7000,0,false,{},{},0,0,[],{}\n"},
    {"player_level_exp.csv", "int,string\nexp,award\n0,{}\n100,\"{\"\"1\"\":20}\"\n300,\"{\"\"1\"\":30}\"\n"},
    {"player_rank.csv",
     "int,int,int,int,string,int,int\nrank,score,grade,new_season,name,match_diff,match_diff_max\n"
     "1,10,1,1,a,0,0\n2,30,1,1,b,0,0\n3,60,2,1,c,0,0\n"},
    {"season.csv",
     "string,string,string,int,int,int,int,int,int,int\n"
     "name,icon,start_time,pass_price,pass_level_price,pass_level,level_price,level_exp,level_split,max_level\n"
     "a,a,2025-01-01,320,1160,20,80,130,70,160\n"},
    {"essences_pool_spd.csv", "int,string,int,int\nlevel,cost_type,cost,speed\n1,Diamond,5,6\n2,Diamond,9,20\n"},
    {"essences_pool_max.csv", "int,string,int,int\nlevel,cost_type,cost,max\n1,Diamond,5,50\n"},
    {"task.csv",
     "int,string,string,string,string,string,bool,int,int,string,string\n"
     "id,name,desc,complete_times,content_type,type,is_game_task,season,week,reward,difficult_type\n"
     "1,a,a,1,WinGame,BattleDaily,true,0,0,{},Easy\n2,b,b,1,WinGame,PlayerNovice,true,0,0,{},Easy\n"},
    {"weapon_exp.csv", "int,int\nlevel,exp\n1,100\n2,150\n3,200\n"},
    {"level_exp_list.txt", ""},
    {"level_prop_list.txt", ""},
};

// A derived fixture that overrides SetUp must call this one first, since it adds its listeners to
// a player that has to be initialised.
struct PlayerTest : testing::Test {
  // Members are built in this order, so the files, the clock and the log are in place before the
  // player is created, and they are destroyed after this reference to it.
  TextFiles files{};
  TestClock device{DateTime::Of(2026, 3, 3, 12)};
  LogLines logged;
  Ref<Player> me = New<Player>();
  std::string heard;  // what a test notes of the record's events

  void SetUp() override {
    RegisterAllRecords();
    // The tables must be there before the Init calls below, which load from them. In the
    // collection table the row of 5000 carries true and stacks within an entry, while 2000 carries
    // false and doesn't.
    for (auto& [name, table] : kPlayerTables) files["AssetBundles/Config/" + name] = table;
    // The list is deduced as one type, so an Init with a different signature can't simply be added
    // to it. Managers are static and keep their data between tests, hence the reload for each
    // test.
    for (auto init : {CollectionManager::Init, WeaponKitManager::Init, DrawingManager::Init, PlayerLevelManager::Init,
                      PlayerRankManager::Init, SeasonManager::Init, EssencesPoolManager::Init, TaskManager::Init,
                      NumericalManager::Init})
      init();
    // The offset is static and survives a test: APurchaseDayBeginsAtFour sets it to eight hours,
    // which would shift the day limits of whatever runs next.
    TimeManager::ServerLocalTimeOffset = 0;
    At(DateTime::Of(2026, 3, 3, 12));
    me->Init();
  }
  // Moves both clocks together, so that no difference between device and server time enters a
  // result.
  void At(DateTime now) {  // by the device and by the servers
    device.Set(now);
    // The reset lets the time jump either way. A test may need to go back, as from noon to 19:59
    // of the day before, and the next SetUp has to return to noon.
    TimeManager::HandleServerTime(now.TotalMilliseconds(), /*forceReset=*/true);
  }
  // The format string is tied to the argument types, so a mismatch can be found when compiling.
  template <class... A>
  void Hear(fmt::format_string<A...> text, A&&... args) {
    // Each note ends with a space, the last one too, so expected strings need that trailing space.
    heard += fmt::format(text, std::forward<A>(args)...) + ' ';
  }
  // Returns the notes and empties them in one step, so a loop can compare each case by itself.
  // Called for its effect alone, it drops what the preparation of a test has caused.
  std::string Heard() { return std::exchange(heard, {}); }
};
