/*
 * Looks up the settings of the year monster duel, packs and unpacks the steps a server reply
 * carries, and decides which cards a player may use. Init has to run before card settings can be
 * found. Add and ReadAll share one flat number format, so a change to either needs the same change
 * in the other. CanPlay builds on the task check, which in turn searches the player's tasks.
 */
#include "events/year_monster.h"

#include "core/config_steps.h"
#include "core/resouce_utils.h"
#include "events/celebration_manager.h"
#include "progression/task_manager.h"

CONFIG_STEP(YearMonsterManager)

static Table<int32_t, YearMonsterCardConfig> sCards;

void YearMonsterManager::Init() {
  sCards.Load("AssetBundles/Config/year_monster.csv", "id");
  myRule = ResouceUtils::LoadText("AssetBundles/Config/year_monster_rule.txt");
}

Ptr<const YearMonsterCardConfig> YearMonsterManager::GetCardCfg(int32_t id) { return std::as_const(sCards).Find(id); }

Ptr<const YearMonsterCharConfig> YearMonsterConfig::GetCharCfg(int32_t id) const {
  // Id 0 is taken before the search, so a monster with that id would never be found.
  if (id == 0) return &Me;  // the player's own side
  auto monster = std::ranges::find(Monsters, id, &YearMonsterCharConfig::Id);
  return monster == Monsters.end() ? nullptr : &*monster;
}

// ---- hands and steps

int32_t YearMonsterCharacter::EmptyCardCount() const {
  return static_cast<int32_t>(std::ranges::count_if(Cards, [](auto& card) { return card->IsEmpty(); }));
}

int32_t YearMonsterCharacter::FirstNonEmptyCardIndex() const {
  for (int32_t i = 0; i < Cards.Count(); ++i)
    if (!Cards[i]->IsEmpty()) return i;
  return -1;
}

// `Steps` holds for each step how many numbers follow, its YMStep, and its values.
void YearMonsterCardPlayResponse::Add(YMStep e, const List<int32_t>& values) {
  // The extra one counts the step's kind: values {5, 7} are stored as 3, kind, 5, 7.
  Steps.push_back(values.Count() + 1);
  Steps.push_back(static_cast<int32_t>(e));
  Steps.insert(Steps.end(), values.begin(), values.end());
}

// Takes `Steps` apart again. Reading ends at the first step that is empty or too long.
List<List<int32_t>> YearMonsterCardPlayResponse::ReadAll() const {
  List<List<int32_t>> steps = Empty;
  for (auto next = Steps.begin(); next != Steps.end();) {
    // In 64 bits, subtracting 1 below can't overflow, whatever number was received.
    int64_t length = *next;
    ++next;
    // Tests the step's last index before the range is built. With 3 numbers left, length 3 gives
    // index 2 and fits; 4 gives 3 and doesn't, and 0 gives -1.
    if (!CelebrationUtils::CheckIndex(length - 1, static_cast<size_t>(Steps.end() - next), "values of a duel's step"))
      break;
    steps.emplace_back(next, next + length);
    next += length;
  }
  return steps;
}

// ---- rules

bool Celebration_YearMonster::IsDifferentDay(DateTime a, DateTime b) {
  constexpr int64_t kFourHours = 4 * 3'600'000;  // ms from the beginning of the duel's day to midnight UTC
  // The shift moves 20:00 to midnight, so 19:59 and 20:00 count as different days.
  return a.AddMilliseconds(kFourHours).TotalDays() != b.AddMilliseconds(kFourHours).TotalDays();
}

Ref<TaskData> Celebration_YearMonster::FindTask(const Player& player, const YearMonsterCard& card) {
  for (auto& task : player.Tasks)
    if (card.TaskId >= 1 && task->TaskId == card.TaskId) return task;
  return nullptr;
}

bool Celebration_YearMonster::IsCardAvailableByTask(const Player& player, const YearMonsterCard& card) {
  auto task = FindTask(player, card);
  return card.TaskId < 1 || (task && task->CanGetReward());
}

bool Celebration_YearMonster::CanPlay(const Player& player, const YearMonsterCard& card) {
  // Emptiness must be tested as well, since a slot without a task passes the task check.
  return !card.IsEmpty() && (card.Ava || IsCardAvailableByTask(player, card));
}
