#include "battle/modes/boss_manager.h"

#include "core/config_steps.h"

static Table<int32_t, BossInfo> sBosses;

Text BossInfo::Title() const { return LanguageManager::GetText(Name) + "·" + LanguageManager::GetEnumName(Level); }

CONFIG_STEP(BossManager)
void BossManager::Init() {
  sBosses.Load("AssetBundles/Config/boss.csv", "id");
  // Each row must be the first with its ticket, and the first with its BaseId and level, as the searches give that one.
  for (auto& [id, boss] : sBosses) {
    bool isOwnTicket = GetTicketInfo(boss.TicketId)->Id == id;
    bool isOwnLevel = GetInfoByBaseBossLevel(boss.BaseId, boss.Level)->Id == id;
    if (!isOwnTicket || !isOwnLevel) LogUtils::Error("boss {} has the ticket or the level of another", id);
  }
}

const Table<int32_t, BossInfo>& BossManager::All() { return sBosses; }
Ptr<const BossInfo> BossManager::GetInfo(int32_t bossId) { return sBosses.Find(bossId); }

Ptr<const BossInfo> BossManager::GetTicketInfo(int32_t ticketId) {
  for (auto& [id, boss] : sBosses)
    if (boss.TicketId == ticketId) return &boss;
  return nullptr;
}

Ptr<const BossInfo> BossManager::GetInfoByBaseBossLevel(int32_t baseBossId, BossLevel level) {
  for (auto& [id, boss] : sBosses)
    if (boss.BaseId == baseBossId && boss.Level == level) return &boss;
  return nullptr;
}
