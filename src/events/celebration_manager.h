#pragma once
// The table of seasonal events, and what the server keeps of a player in each:
//
//   if (auto cel = CelebrationManager::FindActiveCelebration(Celebration_Common::Now(), CelebrationType::RollDice)) {
//     auto& cfg = cel->Config<RollDiceConfig>();
//     auto state = CelebrationUtils::GetCelebrationPlayerData<PlayerRollDiceInfo>(player, cel->ID);  // may be null
//
// All times are UTC, unless a name says "Local".

#include <any>

#include "account/player.h"
#include "core/json_utils.h"
#include "events/event_configs.h"
#include "events/records.h"

// One event: a row of the table.
struct CelebrationInfo : GSerializable {
  int32_t ID = 0;                       // also the trigger of the event's red point
  Text Name, TimeDesc;                  // keys of texts, or the texts themselves
  DateTime StartTimeShow, EndTimeShow;  // The lobby lists the event between these times.
  DateTime StartTime, EndTime;          // Players can win something between these times.
  CelebrationType Type{};
  bool IsNotice = false;     // listed under "Notices" in place of "Events"
  int32_t DisplayOrder = 0;  // place in the lobby's list; an event below 1 isn't listed
  Text Controller;           // class that tells when the event is listed and red: see controllers.h
  Text Prefab;               // template of its page in NewUI/Celebration/
  Text InfoText;             // the settings as the table has them, in JSON for most types
  RECORD(CelebrationInfo, GSerializable, ID, Name, TimeDesc, StartTimeShow, EndTimeShow, StartTime, EndTime, Type,
         IsNotice, DisplayOrder, Controller, Prefab, InfoText)

  std::any Info;  // the settings as a record of the event's type: see event_configs.h
  template <class T>
  Ptr<const T> FindConfig() const {  // null if the settings aren't a T
    return std::any_cast<T>(&Info);
  }
  template <class T>
  const T& Config() const {  // throws if the settings aren't a T
    return *FindConfig<T>();
  }
  // Whether the event runs. Unlike CelebrationManager::IsActive it is also true at the very start and end.
  bool HasStarted(DateTime now) const { return StartTime <= now && now <= EndTime; }
};
using Celebrations = List<Ref<CelebrationInfo>>;

// The table. All lists that it returns are in the order of its rows.
struct CelebrationManager {
  static constexpr std::string_view FilePath = "AssetBundles/Config/celebration.csv";
  static void Init();  // Loads the table. A row that can't be read is logged and left out.
  static const Map<int32_t, Ref<CelebrationInfo>>& GetAll();         // by id
  static Ref<CelebrationInfo> GetInfo(int32_t id);                   // null for an unknown id
  static bool IsShow(const CelebrationInfo& info, DateTime time);    // The lobby lists the event.
  static bool IsActive(const CelebrationInfo& info, DateTime time);  // Players can win something in it.
  // The first active event of this type; null if there is none.
  static Ref<CelebrationInfo> FindActiveCelebration(DateTime time, CelebrationType type);
  static Celebrations FindActiveCelebrations(DateTime time, CelebrationType type);
  static Celebrations FindActiveCelebrations(DateTime time);
  static Celebrations FindShowingCelebrations(DateTime time);
  static Celebrations GetAllFutureCelebrations(DateTime time);
};

// The clock of the events.
struct Celebration_Common {
  static DateTime Now();                                                                       // the servers' time, UTC
  static DateTime ToLocal(DateTime time) { return time.AddMilliseconds(time.LocalOffset()); }  // in the device's zone
};

struct CelebrationUtils {
  // The state of a player in an event, which the server keeps as JSON in the player's record under the event's key:
  // what he has claimed, won or counted there. Null while there is none.
  static Text ToCelKey(int32_t celId);
  template <class T>
  static auto GetCelebrationPlayerData(const Player& player, int32_t celId) {
    return player.GetNewTmpInfo<T>(ToCelKey(celId));
  }
  template <class T>
  static void SetCelebrationPlayerData(Player& player, int32_t celId, const T& t) {
    player.SetNewTmpInfo(ToCelKey(celId), t);
  }
  // Whether an index that the server has sent is one of `count` things. `what` names the index in the log, where only
  // the first wrong one of each name is told.
  static bool CheckIndex(int64_t index, size_t count, std::string_view what);
};

// How often a player has got an extra reward out of chests. Only the servers use it.
struct ChestAdditionRewardPlayerInfo : RefCounted {
  int32_t CollectionId = 0;
  int64_t Time = 0;
  int32_t Count = 0;
};
