#pragma once
// The table of bosses: a row for each one at each level of difficulty.

#include "core/table.h"
#include "model/formula.h"

struct BossInfo {
  int32_t Id = 0;
  int32_t BaseId = 0;  // the same for all levels of one boss
  Text Name, Desc;     // keys of texts
  BossLevel Level{};
  int32_t TicketId = 0, CharacterId = 0, SpawnerId = 0;
  Text Title() const;  // name and level, for the player
  DESCRIBE(BossInfo, Id, BaseId, Name, Desc, Level, TicketId, CharacterId, SpawnerId)
};

// Bosses are found by their id, by the ticket that their fight costs, or by level. Each search gives null if there is
// no such boss.
struct BossManager {
  static void Init();
  static const Table<int32_t, BossInfo>& All();
  static Ptr<const BossInfo> GetInfo(int32_t bossId);
  static Ptr<const BossInfo> GetTicketInfo(int32_t ticketId);
  static Ptr<const BossInfo> GetInfoByBaseBossLevel(int32_t baseBossId, BossLevel level);
};
