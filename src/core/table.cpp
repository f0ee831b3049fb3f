#include "core/table.h"

#include <fmt/format.h>

#include <algorithm>
#include <cctype>
#include <map>

#include "core/string_util.h"

namespace {

// A list like "Icon, Level = boss_level": each member with the text behind it.
std::map<std::string_view, std::string_view> ParseList(std::string_view text, std::span<const Member> members) {
  std::map<std::string_view, std::string_view> list;
  while (!text.empty()) {
    auto item = text.substr(0, text.find(','));
    text.remove_prefix(std::min(item.size() + 1, text.size()));
    size_t equals = std::min(item.find('='), item.size());
    auto name = StringUtil::Trim(item.substr(0, equals));
    if (std::none_of(members.begin(), members.end(), [&](auto& member) { return member.name == name; }))
      throw CsvError(fmt::format("columns are told for {}, which isn't described", name));
    list[name] = StringUtil::Trim(item.substr(std::min(equals + 1, item.size())));
  }
  return list;
}

// Whether a column is the member's in another spelling: BaseId and base_id.
bool Matches(std::string_view column, std::string_view member) {
  size_t i = 0;
  for (char c : column) {
    if (c == '_') continue;
    while (i < member.size() && member[i] == '_') ++i;
    if (i == member.size() || std::tolower(c) != std::tolower(member[i++])) return false;
  }
  return i == member.size();
}

}  // namespace

RowReader::RowReader(std::span<const Member> members, std::string_view optional, std::string_view names,
                     const CsvRow& first) {
  auto columns = first.AllColumns();
  auto optionals = ParseList(optional, members), named = ParseList(names, members);
  for (auto& member : members) {
    auto name = named.find(member.name);
    auto found = std::find_if(columns.begin(), columns.end(), [&](auto column) {
      return name != named.end() ? column == name->second : Matches(column, member.name);
    });
    bool mayLack = optionals.contains(member.name);
    if (found != columns.end())
      myColumns.push_back({&member, static_cast<size_t>(found - columns.begin()), mayLack});
    else if (!mayLack)
      throw CsvError(fmt::format("{}: there is no column for {}", first.FileAndLine(), member.name));
  }
}

void RowReader::Read(const CsvRow& cells, void* row) const {
  for (auto& column : myColumns)
    if (!column.optional || cells.Has(column.index))
      cells.Read(column.index, *column.member->type, column.member->AddressIn(row));
}
