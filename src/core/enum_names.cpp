/*
 * Turns an enumeration's comma-separated list into a table that is searched by name or by value.
 * Of builds the table at the first request for a list and hands out the same one afterwards. The
 * constructor fills the entries and two sorted index lists, which Value and Name search by
 * bisection. A finished table doesn't change, so only Of needs the lock. The names are views into
 * the list, which must outlive them.
 */
#include "core/enum_names.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <memory>
#include <mutex>
#include <numeric>
#include <string>

#include "core/string_util.h"

const EnumNames& EnumNames::Of(std::string_view list) {
  static std::mutex mutex;
  // Never deleted, so that the references handed out stay valid even while static objects are
  // destroyed at exit.
  static auto* known = new std::map<std::pair<const char*, size_t>, std::unique_ptr<EnumNames>>;
  std::lock_guard lock(mutex);
  auto& names = (*known)[{list.data(), list.size()}];  // Each list is a literal, known by its address.
  if (!names) names.reset(new EnumNames(list));
  return *names;
}

EnumNames::EnumNames(std::string_view list) {
  int64_t next = 0;  // the value of an entry without "="
  while (!list.empty()) {
    size_t end = std::min(list.find(','), list.size());
    auto item = list.substr(0, end);
    // Behind the last entry there is no comma, and end + 1 would go past the end of the list.
    list.remove_prefix(std::min(end + 1, list.size()));
    size_t equals = item.find('=');
    auto name = StringUtil::Trim(item.substr(0, equals));
    if (name.empty()) continue;
    if (equals != item.npos) {
      std::string value(StringUtil::Trim(item.substr(equals + 1)));
      char* rest = nullptr;
      int64_t number = std::strtoll(value.c_str(), &rest, /*base=*/0);  // base 0: also as 0x10
      bool isNumber = *rest == 0;
      if (isNumber) {
        next = number;
      } else {  // It is the name of an earlier entry.
        for (auto& [earlierName, earlierValue] : myEntries)
          if (earlierName == value) next = earlierValue;
      }
    }
    // "A, B=5, C, D=B, E" gives 0, 5, 6, 5, 6: counting goes on from the value set last.
    myEntries.emplace_back(name, next++);
  }

  myByName.resize(myEntries.size());
  std::iota(myByName.begin(), myByName.end(), 0u);
  myByValue = myByName;
  std::sort(myByName.begin(), myByName.end(),
            [&](uint32_t a, uint32_t b) { return myEntries[a].first < myEntries[b].first; });
  // Stable, so that entries of equal value stay in the order of declaration, on which Name relies.
  std::stable_sort(myByValue.begin(), myByValue.end(),
                   [&](uint32_t a, uint32_t b) { return myEntries[a].second < myEntries[b].second; });
}

std::optional<int64_t> EnumNames::Value(std::string_view name) const {
  auto isBefore = [&](uint32_t entry, std::string_view wanted) { return myEntries[entry].first < wanted; };
  auto found = std::lower_bound(myByName.begin(), myByName.end(), name, isBefore);
  if (found == myByName.end() || myEntries[*found].first != name) return {};
  return myEntries[*found].second;
}

std::string_view EnumNames::Name(int64_t value) const {
  auto isBefore = [&](int64_t wanted, uint32_t entry) { return wanted < myEntries[entry].second; };
  // The first entry with a larger value. Only the one before it can have this value, as the last of several.
  auto behind = std::upper_bound(myByValue.begin(), myByValue.end(), value, isBefore);
  if (behind == myByValue.begin()) return {};
  auto& [name, number] = myEntries[*(behind - 1)];
  return number == value ? name : std::string_view();
}

std::string_view NameIn(std::string_view list, int64_t value) { return EnumNames::Of(list).Name(value); }
