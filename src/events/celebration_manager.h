#pragma once
// The table of seasonal events, and what the server keeps of a player in each:
//
//   if (auto cel = CelebrationManager::FindActiveCelebration(Celebration_Common::Now(), CelebrationType::RollDice)) {
//     auto& cfg = cel->Config<RollDiceConfig>();
//     auto state = CelebrationUtils::GetCelebrationPlayerData<PlayerRollDiceInfo>(player, cel->ID);  // may be none
//
// Times in the table are UTC.

#include <any>

#include "account/player.h"
#include "core/json_utils.h"
#include "events/event_configs.h"
#include "events/records.h"

struct CelebrationInfo : GSerializable {
  int32_t ID = 0;                       // also its trigger of red points
  Text Name, TimeDesc;                  // keys, or texts as they stand
  DateTime StartTimeShow, EndTimeShow;  // it is listed between these
  DateTime StartTime, EndTime;          // and active between these
  CelebrationType Type{};
  bool IsNotice = false;
  int32_t DisplayOrder = 0;  // below 1: the lobby doesn't present it
  Text Controller, Prefab;
  Text InfoText;  // the settings as they are written
  RECORD(CelebrationInfo, GSerializable, ID, Name, TimeDesc, StartTimeShow, EndTimeShow, StartTime, EndTime, Type,
         IsNotice, DisplayOrder, Controller, Prefab, InfoText)

  std::any Info;  // the settings of its kind: see event_configs.h
  template <class T>
  Ptr<const T> FindConfig() const {
    return std::any_cast<T>(&Info);
  }
  template <class T>
  const T& Config() const {  // throws for another kind
    return *FindConfig<T>();
  }
  bool HasStarted(DateTime now) const { return StartTime <= now && now <= EndTime; }  // with both ends
};
using Celebrations = List<Ref<CelebrationInfo>>;

// All lists have the order of the table. Neither end belongs to a window.
struct CelebrationManager {
  static constexpr std::string_view FilePath = "AssetBundles/Config/celebration.csv";
  static void Init();  // a row that can't be read is logged and left out
  static const Map<int32_t, Ref<CelebrationInfo>>& GetAll();
  static Ref<CelebrationInfo> GetInfo(int32_t id);
  static bool IsShow(const CelebrationInfo& info, DateTime time);
  static bool IsActive(const CelebrationInfo& info, DateTime time);
  static Ref<CelebrationInfo> FindActiveCelebration(DateTime time, CelebrationType type);
  static Celebrations FindActiveCelebrations(DateTime time, CelebrationType type);
  static Celebrations FindActiveCelebrations(DateTime time);
  static Celebrations FindShowingCelebrations(DateTime time);
  static Celebrations GetAllFutureCelebrations(DateTime time);
};

struct Celebration_Common {
  static DateTime Now();
  static DateTime ToLocal(DateTime time) { return time.AddMilliseconds(time.LocalOffset()); }  // of the device
};

struct CelebrationUtils {
  static Text ToCelKey(int32_t celId);
  template <class T>
  static auto GetCelebrationPlayerData(const Player& player, int32_t celId) {
    return player.GetNewTmpInfo<T>(ToCelKey(celId));
  }
  template <class T>
  static void SetCelebrationPlayerData(Player& player, int32_t celId, const T& t) {
    player.SetNewTmpInfo(ToCelKey(celId), t);
  }
  // Whether what the server names is one of `count` things. The first time that it isn't, that is logged.
  static bool CheckIndex(int64_t index, size_t count, std::string_view what);
};

// What the servers count of the extra rewards of a chest.
struct ChestAdditionRewardPlayerInfo : RefCounted {
  int32_t CollectionId = 0;
  int64_t Time = 0;
  int32_t Count = 0;
};
