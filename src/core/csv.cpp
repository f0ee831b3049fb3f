#include "core/csv.h"

#include <fmt/format.h>

#include <algorithm>

#include "core/codec.h"
#include "core/log.h"
#include "core/resouce_utils.h"
#include "core/string_util.h"
#include "core/to_number.h"

namespace {

enum class CellType : uint8_t { Unknown, Int, Float, String, Bool };

CellType TypeNamed(std::string_view name) {
  if (name == "int") return CellType::Int;
  if (name == "float") return CellType::Float;
  if (name == "string") return CellType::String;
  return name == "bool" ? CellType::Bool : CellType::Unknown;
}

// Takes the next cell off the line. A quoted one is put into its plain form, in place.
std::string_view TakeCell(char*& at, char* end) {
  char* start = at;
  bool quoted = at != end && *at == '"', inside = false;
  char* comma = end;
  for (char* c = at; c != end; ++c) {
    if (*c == '"') inside = !inside;
    if (*c != ',' || inside) continue;
    comma = c;
    break;
  }
  if (inside && comma == end) {
    if (quoted) throw CsvError("a quote isn't closed");
    comma = std::find(at, end, ',');  // a lone quote is a character like others
  }
  at = comma == end ? nullptr : comma + 1;
  if (!quoted) return {start, comma};
  char* out = start;
  for (char* c = start; c != comma; ++c) {
    if (*c != '"')
      *out++ = *c;
    else if (c != start && c + 1 != comma && c[1] == '"')
      *out++ = *c++;
  }
  return {start, out};
}

std::vector<std::string_view> TakeCells(char* at, char* end) {
  std::vector<std::string_view> cells;
  while (at) cells.push_back(TakeCell(at, end));
  return cells;
}

Json NumberCell(std::string_view text, bool whole) {
  text = StringUtil::Trim(text);
  if (auto integer = ToNumber<int64_t>(text)) return *integer;
  if (auto number = ToNumber<double>(text); number && !whole) return *number;
  throw CsvError(fmt::format("a {} expected, not \"{}\"", whole ? "whole number" : "number", text));
}

Json BoolCell(std::string_view text) {
  text = StringUtil::Trim(text);
  if (text == "true" || text == "TRUE" || text == "True") return true;
  if (text == "false" || text == "FALSE" || text == "False") return false;
  throw CsvError(fmt::format("true or false expected, not \"{}\"", text));
}

Json StringCell(std::string_view text, ValueKind kind) {
  switch (kind) {
    case ValueKind::Enum:  // a value is known by its name or its number
      if (auto number = ToNumber<int64_t>(text)) return *number;
      return text;
    case ValueKind::Bool:
    case ValueKind::Integer:
    case ValueKind::Float:
    case ValueKind::Double:
    case ValueKind::DateTime:
    case ValueKind::Decimal:
      return text;
    default:
      return Json::Parse(text, "JSON");
  }
}

Json CellJson(std::string_view text, CellType type, ValueKind as) {
  switch (type) {
    case CellType::Int:
    case CellType::Float:
      return NumberCell(text, type == CellType::Int);
    case CellType::Bool:
      return BoolCell(text);
    case CellType::String:
      return StringCell(text, as);
    default:
      return {};
  }
}

}  // namespace

struct CsvFile {
  struct Column {
    std::string_view name;
    CellType type;
  };
  std::string path, text;
  std::vector<Column> columns;
  std::vector<std::string_view> cells;  // a row has as many as there are columns; absent ones are empty
  std::vector<uint32_t> lines;          // of each row
};

List<CsvRow> CsvUtils::OpenCSVList(std::string_view path) {
  Text text = ResouceUtils::LoadText(path);
  if (text.IsAbsent()) throw CsvError(std::string(path) + " is missing");
  return Parse(text, path);
}

List<CsvRow> CsvUtils::Parse(std::string_view text, std::string_view path) {
  auto file = std::make_shared<CsvFile>();
  file->path = path;
  file->text = text;
  std::vector<std::string_view> types;
  bool hasTypes = false, hasNames = false;
  uint32_t number = 0;
  ForEachLine(file->text, [&](std::string_view line) {
    ++number;
    auto start = line.find_first_not_of('"');
    if (line.empty() || (start != line.npos && line[start] == '#')) return;
    try {
      char* begin = file->text.data() + (line.data() - file->text.data());
      auto cells = TakeCells(begin, begin + line.size());
      if (!hasTypes) {
        types = std::move(cells);
        hasTypes = true;
      } else if (!hasNames) {
        hasNames = true;
        for (size_t i = 0; i < cells.size(); ++i) {
          auto type = i < types.size() ? StringUtil::Trim(types[i]) : std::string_view();
          file->columns.push_back({StringUtil::Trim(cells[i]), TypeNamed(type)});
          if (file->columns[i].type == CellType::Unknown && !cells[i].empty())
            LogUtils::Error("Unsupported csv type: {}", type);
        }
      } else {
        while (!cells.empty() && cells.back().empty()) cells.pop_back();
        if (cells.empty()) return;
        if (cells.size() > file->columns.size()) throw CsvError("more cells than columns");
        cells.resize(file->columns.size());
        file->cells.insert(file->cells.end(), cells.begin(), cells.end());
        file->lines.push_back(number);
      }
    } catch (const CsvError& error) {
      if (!hasNames) throw CsvError(fmt::format("{}:{}: {}", path, number, error.what()));
      LogUtils::Error("{}:{}: {}", path, number, error.what());
    }
  });
  if (!hasNames) throw CsvError(std::string(path) + " has no lines of column types and names");
  List<CsvRow> rows{Empty};
  rows.reserve(file->lines.size());
  for (uint32_t i = 0; i < file->lines.size(); ++i) rows.emplace_back(file, i);
  return rows;
}

void CsvUtils::Log(const CsvRow& row, const std::exception& error) {
  if (dynamic_cast<const CsvError*>(&error))
    LogUtils::Error(error);
  else
    LogUtils::Error("{}: {}", row.FileAndLine(), error.what());
}

size_t CsvRow::Find(std::string_view column) const {
  size_t i = 0;
  while (myFile && i < myFile->columns.size() && myFile->columns[i].name != column) ++i;
  return i;
}

const std::string_view* CsvRow::Cell(size_t column) const {
  if (!myFile || column >= myFile->columns.size()) return nullptr;
  auto& cell = myFile->cells[myIndex * myFile->columns.size() + column];
  return cell.empty() ? nullptr : &cell;
}

std::string_view CsvRow::CellText(std::string_view column) const {
  auto* cell = Cell(Find(column));
  return cell ? *cell : std::string_view();
}

std::vector<std::string_view> CsvRow::AllColumns() const {
  std::vector<std::string_view> names;
  for (size_t i = 0; myFile && i < myFile->columns.size(); ++i) names.push_back(myFile->columns[i].name);
  return names;
}

std::vector<std::string_view> CsvRow::FilledColumns() const {
  std::vector<std::string_view> names;
  for (size_t i = 0; myFile && i < myFile->columns.size(); ++i)
    if (Has(i)) names.push_back(myFile->columns[i].name);
  return names;
}

std::string CsvRow::FileAndLine() const {
  return myFile ? fmt::format("{}:{}", myFile->path, myFile->lines[myIndex]) : "an empty row";
}

void CsvRow::Fail(std::string_view column, std::string_view problem) const {
  throw CsvError(fmt::format("{}: {}: {}", FileAndLine(), column, problem));
}

void CsvRow::Read(std::string_view column, const ValueType& type, void* value) const {
  size_t found = Find(column);
  if (!Has(found)) Fail(column, "the cell is missing");  // as is one of a column that the table lacks
  Read(found, type, value);
}

void CsvRow::Read(size_t column, const ValueType& as, void* value) const {
  auto* cell = Cell(column);
  if (!cell) Fail(myFile->columns.at(column).name, "the cell is missing");
  auto type = myFile->columns[column].type;
  try {
    if (type == CellType::String && as.kind == ValueKind::Text)
      *static_cast<Text*>(value) = *cell;
    else
      as.fromJson(CellJson(*cell, type, as.kind), value);
  } catch (const std::exception& error) {
    Fail(myFile->columns[column].name, error.what());
  }
}
