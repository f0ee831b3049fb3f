#include "core/csv.h"

#include <algorithm>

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

// Takes the next cell off the line: `rest` moves behind its comma, and is null after the last cell. Commas between
// quotes belong to the cell, also in one like {"a,b":1}. A cell that begins with a quote is quoted as a whole: its
// outer quotes are taken off in place, and each quote that is written twice becomes one.
std::string_view TakeCell(char*& rest, char* lineEnd) {
  char* start = rest;
  bool isQuoted = start != lineEnd && *start == '"';

  char* end = lineEnd;  // of the cell
  bool inQuotes = false;
  for (char* c = start; c != lineEnd; ++c) {
    if (*c == '"') inQuotes = !inQuotes;
    if (*c != ',' || inQuotes) continue;
    end = c;
    break;
  }
  if (inQuotes && isQuoted) throw CsvError("a quote isn't closed");
  if (inQuotes) end = std::find(start, lineEnd, ',');  // A lone quote within a cell is a character like others.
  rest = end == lineEnd ? nullptr : end + 1;
  if (!isQuoted) return {start, end};

  char* out = start;
  for (char* c = start; c != end; ++c) {
    bool isDoubled = *c == '"' && c != start && c + 1 != end && c[1] == '"';
    if (isDoubled) ++c;
    if (*c != '"' || isDoubled) *out++ = *c;
  }
  return {start, out};
}

std::vector<std::string_view> TakeCells(char* line, char* lineEnd) {
  std::vector<std::string_view> cells;
  while (line) cells.push_back(TakeCell(line, lineEnd));
  return cells;
}

Json NumberCell(std::string_view text, bool mustBeWhole) {
  text = StringUtil::Trim(text);
  if (auto integer = ToNumber<int64_t>(text)) return *integer;
  if (auto number = ToNumber<double>(text); number && !mustBeWhole) return *number;
  throw CsvError(fmt::format("a {} expected, not \"{}\"", mustBeWhole ? "whole number" : "number", text));
}

Json BoolCell(std::string_view text) {
  text = StringUtil::Trim(text);
  if (text == "true" || text == "TRUE" || text == "True") return true;
  if (text == "false" || text == "FALSE" || text == "False") return false;
  throw CsvError(fmt::format("true or false expected, not \"{}\"", text));
}

// A cell of a text column for a member of another kind. Lists, maps and described classes are written there as JSON.
Json StringCell(std::string_view text, ValueKind memberKind) {
  switch (memberKind) {
    case ValueKind::Enum:  // A value is known by its name or its number.
      if (auto number = ToNumber<int64_t>(text)) return *number;
      return text;
    case ValueKind::DateTime:
    case ValueKind::Decimal:
      return text;
    case ValueKind::Bool:
    case ValueKind::Integer:
    case ValueKind::Float:
    case ValueKind::Double:
      return text;  // Such a member refuses any text, with an error that quotes it: its column must have another type.
    default:
      return Json::Parse(text, "JSON");
  }
}

Json CellJson(std::string_view text, CellType type, ValueKind memberKind) {
  switch (type) {
    case CellType::Int:
    case CellType::Float:
      return NumberCell(text, /*mustBeWhole=*/type == CellType::Int);
    case CellType::Bool:
      return BoolCell(text);
    case CellType::String:
      return StringCell(text, memberKind);
    default:  // AddColumns has logged the unknown type. Its cells are read as null.
      return {};
  }
}

}  // namespace

// A table as it was read. All cells point into its text.
struct CsvFile {
  struct Column {
    std::string_view name;
    CellType type;
  };
  std::string path, text;
  std::vector<Column> columns;
  // Row by row, as many in each as there are columns. Empty where a cell is absent.
  std::vector<std::string_view> cells;
  std::vector<uint32_t> lines;  // for each row its line in the file

  void AddColumns(const std::vector<std::string_view>& names, const std::vector<std::string_view>& types) {
    for (size_t i = 0; i < names.size(); ++i) {
      auto type = i < types.size() ? StringUtil::Trim(types[i]) : std::string_view();
      columns.push_back({StringUtil::Trim(names[i]), TypeNamed(type)});
      // A column without a name is read by nobody.
      if (columns[i].type == CellType::Unknown && !names[i].empty()) LogUtils::Error("Unsupported csv type: {}", type);
    }
  }
  void AddRow(std::vector<std::string_view> row, uint32_t line) {
    while (!row.empty() && row.back().empty()) row.pop_back();
    if (row.empty()) return;  // Some programs end a table with lines of mere commas.
    if (row.size() > columns.size()) throw CsvError("more cells than columns");
    row.resize(columns.size());
    cells.insert(cells.end(), row.begin(), row.end());
    lines.push_back(line);
  }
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
  enum { Types, Names, Row } next = Types;  // what the next line holds
  std::vector<std::string_view> types;
  uint32_t lineNumber = 0;
  ForEachLine(file->text, [&](std::string_view line) {
    ++lineNumber;
    auto start = line.find_first_not_of('"');  // Some programs put a comment into quotes.
    bool isComment = start != line.npos && line[start] == '#';
    if (line.empty() || isComment) return;
    try {
      // The same line, but to be changed: TakeCell takes the quotes off in place. It keeps within the line, so that the
      // search for the next one isn't disturbed.
      char* begin = file->text.data() + (line.data() - file->text.data());
      auto cells = TakeCells(begin, begin + line.size());
      if (next == Types) {
        types = std::move(cells);
        next = Names;
      } else if (next == Names) {
        next = Row;
        file->AddColumns(cells, types);
      } else {
        file->AddRow(std::move(cells), lineNumber);
      }
    } catch (const CsvError& error) {
      std::string problem = fmt::format("{}:{}: {}", path, lineNumber, error.what());
      if (next != Row) throw CsvError(problem);  // Without its types and names the table can't be read.
      LogUtils::Error(problem);                  // Only this row is left out.
    }
  });
  if (next != Row) throw CsvError(std::string(path) + " has no lines of column types and names");

  List<CsvRow> rows{Empty};
  rows.reserve(file->lines.size());
  for (uint32_t i = 0; i < file->lines.size(); ++i) rows.emplace_back(file, i);
  return rows;
}

void CsvUtils::Log(const CsvRow& row, const std::exception& error) {
  bool namesFileAndLine = dynamic_cast<const CsvError*>(&error);
  if (namesFileAndLine)
    LogUtils::Error(error);
  else
    LogUtils::Error("{}: {}", row.FileAndLine(), error.what());
}

// The number of columns when there is none of this name.
size_t CsvRow::Find(std::string_view column) const {
  size_t i = 0;
  while (myFile && i < myFile->columns.size() && myFile->columns[i].name != column) ++i;
  return i;
}

// Null for an empty cell, and where the table has no such column.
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
  if (!Has(found)) Fail(column, "the cell is missing");  // also when the table has no such column
  Read(found, type, value);
}

void CsvRow::Read(size_t column, const ValueType& type, void* value) const {
  auto* cell = Cell(column);
  if (!cell) Fail(myFile->columns.at(column).name, "the cell is missing");
  auto cellType = myFile->columns[column].type;
  try {
    // Most cells are texts, which need no detour over JSON.
    if (cellType == CellType::String && type.kind == ValueKind::Text)
      *static_cast<Text*>(value) = *cell;
    else
      type.fromJson(CellJson(*cell, cellType, type.kind), value);
  } catch (const std::exception& error) {
    Fail(myFile->columns[column].name, error.what());
  }
}
