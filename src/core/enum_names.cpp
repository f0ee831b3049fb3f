#include "core/enum_names.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <memory>
#include <mutex>
#include <numeric>
#include <string>

const EnumNames& EnumNames::Of(std::string_view list) {
  static std::mutex mutex;
  static auto* known = new std::map<std::pair<const char*, size_t>, std::unique_ptr<EnumNames>>;
  std::lock_guard lock(mutex);
  auto& names = (*known)[{list.data(), list.size()}];
  if (!names) names.reset(new EnumNames(list));
  return *names;
}

EnumNames::EnumNames(std::string_view list) {
  auto trim = [](std::string_view text) {
    size_t first = text.find_first_not_of(" \n\t");
    return first == text.npos ? std::string_view() : text.substr(first, text.find_last_not_of(" \n\t") - first + 1);
  };
  int64_t next = 0;
  while (!list.empty()) {
    size_t end = std::min(list.find(','), list.size());
    auto item = list.substr(0, end);
    list.remove_prefix(std::min(end + 1, list.size()));
    size_t equals = item.find('=');
    auto name = trim(item.substr(0, equals));
    if (name.empty()) continue;
    if (equals != item.npos) {
      std::string value(trim(item.substr(equals + 1)));
      char* rest = nullptr;
      next = std::strtoll(value.c_str(), &rest, 0);
      if (*rest != 0)  // the name of an earlier one
        for (auto& [known, number] : myEntries)
          if (known == value) next = number;
    }
    myEntries.emplace_back(name, next++);
  }
  myByName.resize(myEntries.size());
  std::iota(myByName.begin(), myByName.end(), 0u);
  myByValue = myByName;
  std::sort(myByName.begin(), myByName.end(),
            [&](uint32_t a, uint32_t b) { return myEntries[a].first < myEntries[b].first; });
  std::stable_sort(myByValue.begin(), myByValue.end(),
                   [&](uint32_t a, uint32_t b) { return myEntries[a].second < myEntries[b].second; });
}

std::optional<int64_t> EnumNames::Value(std::string_view name) const {
  auto at = std::lower_bound(myByName.begin(), myByName.end(), name,
                             [&](uint32_t i, std::string_view n) { return myEntries[i].first < n; });
  if (at == myByName.end() || myEntries[*at].first != name) return {};
  return myEntries[*at].second;
}

std::string_view EnumNames::Name(int64_t value) const {
  auto after = std::upper_bound(myByValue.begin(), myByValue.end(), value,
                                [&](int64_t v, uint32_t i) { return v < myEntries[i].second; });
  if (after == myByValue.begin() || myEntries[*(after - 1)].second != value) return {};
  return myEntries[*(after - 1)].first;
}

std::string_view NameIn(std::string_view list, int64_t value) { return EnumNames::Of(list).Name(value); }
