#pragma once
// Configuration tables whose rows have a type. A table is its row's members and a path:
//
//   struct BossInfo {
//     int32_t Id = 0, BaseId = 0;
//     Text Name, Icon;
//     BossLevel Level = {};
//     Map<int32_t, int32_t> Cost;
//     DESCRIBE(BossInfo, Id, BaseId, Name, Icon, Level, Cost)
//     OPTIONAL_COLUMNS(Icon)            // whose cells may be empty; the members then keep their value
//     COLUMN_NAMES(Level = boss_level)  // the others are found by the member's name: BaseId in base_id
//   };
//
//   Table<int32_t, BossInfo> sBosses;
//   sBosses.Load("AssetBundles/Config/boss.csv", "id");  // in a source that includes core/codec.h
//   sBosses.Find(7)->Name;                               // in the table's order: for (auto& [id, boss] : sBosses)
//
// A row that can't be read and one whose key is there already are logged with file, line and column
// and left out. A table that is missing, or lacks a column, throws; it then keeps the rows it had.

#include "core/csv.h"
#include "core/ref.h"

#define OPTIONAL_COLUMNS(...) static constexpr std::string_view OptionalColumns = #__VA_ARGS__;
#define COLUMN_NAMES(...) static constexpr std::string_view ColumnNames = #__VA_ARGS__;

// Finds the column of each member when it is made, and then reads row after row.
class RowReader {
 public:
  // `optional` and `names` are the lists of OPTIONAL_COLUMNS and COLUMN_NAMES. Any row of the table will do.
  RowReader(std::span<const Member> members, std::string_view optional, std::string_view names, const CsvRow& anyRow);
  void Read(const CsvRow& cells, void* row) const;

 private:
  struct Column {
    const Member* member;
    size_t index;
    bool optional;
  };
  std::vector<Column> myColumns;
};

// Calls use(row, cells) for each row in the order of the file. When it throws, the error is logged and that row left
// out. With a `key`, rows without a cell in that column are passed over.
template <class Row, class F>
void ReadRows(std::string_view path, F&& use, std::string_view key = {}) {
  auto rows = CsvUtils::OpenCSVList(path);
  if (rows.empty()) return;
  std::string_view optional, names;
  if constexpr (requires { Row::OptionalColumns; }) optional = Row::OptionalColumns;
  if constexpr (requires { Row::ColumnNames; }) names = Row::ColumnNames;
  MakeKnownToScripts(ValueTypeOf<Row>::value);
  RowReader reader(ValueTypeOf<Row>::value.members(), optional, names, rows[0]);
  for (auto& cells : rows) {
    if (!key.empty() && !cells.Has(key)) continue;
    CsvUtils::GuardRow(cells, [&] {
      Row row;
      reader.Read(cells, &row);
      use(row, cells);
    });
  }
}
template <class Row>
List<Row> ReadRows(std::string_view path) {
  List<Row> rows{Empty};
  ReadRows<Row>(path, [&](Row& row, const CsvRow&) { rows.push_back(std::move(row)); });
  return rows;
}

enum class OnRepeatedKey { Fails, Replaces };  // a row whose key is there already

template <class K, class Row, OnRepeatedKey Policy = OnRepeatedKey::Fails>
class Table : public Map<K, Row> {
  using Rows = Map<K, Row>;

 public:
  // Rows without a cell in the column `key` are left out.
  void Load(std::string_view path, std::string_view key) {
    Load(path, key, [](Row&, const CsvRow&) {});
  }
  // finish(row, cells) sets the members that no column gives. It may return false to leave out the row.
  template <class F>
  void Load(std::string_view path, std::string_view key, F finish) {
    MakeKnownToScripts(ValueTypeOf<Rows>::value);
    Rows rows{Empty};
    auto add = [&](Row& row, const CsvRow& cells) {
      K id = cells.At<K>(key);
      if (Policy == OnRepeatedKey::Fails && rows.contains(id)) cells.Fail(key, "is there already");
      if constexpr (std::is_void_v<decltype(finish(row, cells))>)
        finish(row, cells);
      else if (!finish(row, cells))
        return;  // `finish` doesn't want this row in the table.
      rows[id] = std::move(row);
    };
    ReadRows<Row>(path, add, key);
    static_cast<Rows&>(*this) = std::move(rows);
  }

  template <class Q>
  Ptr<Row> Find(const Q& key) {
    return Rows::Find(key);
  }
  template <class Q>
  Ptr<const Row> Find(const Q& key) const {
    return Rows::Find(key);
  }
};
