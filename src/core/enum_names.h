#pragma once
// The names of an ENUM's or CONSTANTS' values, read once from its list as it stands in the source.

#include <cstdint>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

class EnumNames {
 public:
  using Entry = std::pair<std::string_view, int64_t>;

  static const EnumNames& Of(std::string_view list);
  const std::vector<Entry>& Entries() const { return myEntries; }  // in the order of their declaration
  std::optional<int64_t> Value(std::string_view name) const;
  std::string_view Name(int64_t value) const;  // Of several names the last one. Empty when there is none.

 private:
  explicit EnumNames(std::string_view list);
  std::vector<Entry> myEntries;
  std::vector<uint32_t> myByName, myByValue;  // indices in myEntries, sorted by name and by value
};

template <class E>
std::string_view NameOf(E value) {
  return EnumNames::Of(EnumList(E())).Name(static_cast<int64_t>(value));
}
template <class E>
std::optional<E> ValueOf(std::string_view name) {
  auto value = EnumNames::Of(EnumList(E())).Value(name);
  return value ? std::optional(static_cast<E>(*value)) : std::nullopt;
}

// The enumeration's own name, without what it is declared in.
template <class E>
constexpr std::string_view EnumTypeName() {
  std::string_view name = __PRETTY_FUNCTION__;  // "... [with E = Side; ...]"
  name.remove_prefix(name.find("E = ") + 4);
  name = name.substr(0, name.find_first_of(";]"));
  return name.substr(name.rfind(':') + 1);
}
