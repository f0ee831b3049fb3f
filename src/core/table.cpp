#include "core/table.h"

#include <algorithm>
#include <cctype>
#include <map>

#include "core/string_util.h"

namespace {

// Reads a list like "Icon, Level = boss_level": by each member the column behind its "=", or an empty text without one.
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

// Whether both are the same words in another spelling, as base_id and BaseId.
bool Matches(std::string_view column, std::string_view member) {
  auto letters = [](std::string_view name) {
    std::string out;
    for (char c : name)
      if (c != '_') out += static_cast<char>(std::tolower(c));
    return out;
  };
  return letters(column) == letters(member);
}

}  // namespace

// `optional` lists the members that may lack a column, and `names` those whose column has another name.
RowReader::RowReader(std::span<const Member> members, std::string_view optional, std::string_view names,
                     const CsvRow& anyRow) {
  auto columns = anyRow.AllColumns();
  auto optionalMembers = ParseList(optional, members), columnNames = ParseList(names, members);
  for (auto& member : members) {
    auto name = columnNames.find(member.name);
    auto isOfMember = [&](std::string_view column) {
      return name != columnNames.end() ? column == name->second : Matches(column, member.name);
    };
    auto column = std::find_if(columns.begin(), columns.end(), isOfMember);
    bool isOptional = optionalMembers.contains(member.name);
    if (column != columns.end())
      myColumns.push_back({&member, static_cast<size_t>(column - columns.begin()), isOptional});
    else if (!isOptional)  // An optional member keeps its default.
      throw CsvError(fmt::format("{}: there is no column for {}", anyRow.FileAndLine(), member.name));
  }
}

void RowReader::Read(const CsvRow& cells, void* row) const {
  for (auto& column : myColumns)
    if (!column.optional || cells.Has(column.index))  // Without a cell an optional member keeps its default.
      cells.Read(column.index, *column.member->type, column.member->AddressIn(row));
}
