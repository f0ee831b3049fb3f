#pragma once
// Configuration tables as plain rows; most readers want typed ones instead: see core/table.h.
//
// The first line of a table gives the columns' types (int, float, string, bool), the second their
// names, every further one is a row. Lines that begin with # are comments. An empty cell is absent.

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/containers.h"
#include "core/describe.h"

struct CsvFile;

// What a table holds that can't be read; the text names file, line and column.
struct CsvError : AccessError {
  using AccessError::AccessError;
};

// A row of a table, which it keeps alive. Sources that read cells include core/codec.h.
class CsvRow {
 public:
  CsvRow() = default;  // a row without cells
  CsvRow(std::shared_ptr<const CsvFile> file, uint32_t index) : myFile(std::move(file)), myIndex(index) {}

  bool Has(std::string_view column) const { return Has(Find(column)); }
  // Throws when the cell is absent or holds something else. Enumerations are given by name, lists, maps
  // and described classes as JSON.
  template <class T>
  T At(std::string_view column) const {
    T value{};
    Read(column, ValueTypeOf<T>::value, &value);
    return value;
  }
  // The same with a value for an absent cell.
  template <class T>
  T Get(std::string_view column, T fallback = {}) const {
    return Has(column) ? At<T>(column) : std::move(fallback);
  }
  std::string_view CellText(std::string_view column) const;  // empty for an absent cell

  std::vector<std::string_view> FilledColumns() const;  // of the cells that the row has, in the table's order
  std::string FileAndLine() const;                      // "boss.csv:12"
  [[noreturn]] void Fail(std::string_view column, std::string_view problem) const;
  void Read(std::string_view column, const ValueType& type, void* value) const;

  // For those who read many rows by the same columns: all names of the table, and a cell by its place there.
  std::vector<std::string_view> AllColumns() const;
  bool Has(size_t column) const { return Cell(column) != nullptr; }
  void Read(size_t column, const ValueType& type, void* value) const;

 private:
  size_t Find(std::string_view column) const;
  const std::string_view* Cell(size_t column) const;
  std::shared_ptr<const CsvFile> myFile;
  uint32_t myIndex = 0;
};

struct CsvUtils {
  // The rows in the order of the file. Rows that can't be read are logged and left out; a table that is
  // missing or has no header throws.
  static List<CsvRow> OpenCSVList(std::string_view path);
  static List<CsvRow> Parse(std::string_view text, std::string_view path);

  // The rows by the cell of one column, which stays in the row. Rows without it are left out; one
  // whose key is there already is logged and left out.
  template <class K>
  static Map<K, CsvRow> OpenCSV(std::string_view path, std::string_view key) {
    return ByKey<K>(OpenCSVList(path), key);
  }
  template <class K>
  static Map<K, CsvRow> ByKey(const List<CsvRow>& rows, std::string_view key) {
    Map<K, CsvRow> found{Empty};
    found.reserve(rows.size());
    for (auto& row : rows) {
      GuardRow(row, [&] {
        if (!row.Has(key)) return;
        K id = row.At<K>(key);
        if (found.contains(id)) row.Fail(key, "is there already");
        found.Add(std::move(id), row);
      });
    }
    return found;
  }

  // Runs what reads a row: what it throws is logged with the row's place.
  template <class F>
  static void GuardRow(const CsvRow& row, F&& read) {
    try {
      read();
    } catch (const std::exception& error) {
      Log(row, error);
    }
  }

 private:
  static void Log(const CsvRow& row, const std::exception& error);
};
