// The sample content as it lies in the folder: every table and every JSON text must be readable.

#include <gtest/gtest.h>

#include <filesystem>

#include "core/csv.h"
#include "core/json.h"
#include "engine/files.h"
#include "support/core.h"
#include "support/project.h"
#include "tools/content/content_files.h"

namespace fs = std::filesystem;

namespace {

TEST(Content, EveryFileCanBeRead) {
  LogLines log;
  int tables = 0;
  // The walk goes down into subfolders, so tables that are split over a folder are reached as
  // well.
  for (auto& entry : fs::recursive_directory_iterator(ProjectPath("content"))) {
    std::string path = entry.path(), kind = entry.path().extension();
    if (kind == ".json" || kind == ".asset") {
      EXPECT_NO_THROW(Json::Parse(Files::Read(path), path)) << path;
    }
    // A folder can itself be named like a table, as text.csv is, so the ending alone does not make
    // an entry a file to parse.
    if (kind != ".csv" || !entry.is_regular_file()) continue;
    ++tables;
    List<CsvRow> rows;
    EXPECT_NO_THROW(rows = CsvUtils::Parse(Files::Read(path), path)) << path;
    EXPECT_TRUE(!rows.empty() || path.ends_with("local_time_offset.csv")) << path;  // the device has a time of its own
    if (entry.path().parent_path().filename() == "text.csv") continue;              // texts may begin with a bracket
    for (auto& row : rows) {
      for (auto column : row.FilledColumns()) {
        auto cell = row.CellText(column);
        bool json = cell.starts_with('[') || cell.starts_with("{\"") || cell == "{}";  // not "{0} left"
        EXPECT_NO_THROW(json ? Json::Parse(cell, row.FileAndLine()) : Json()) << column;
      }
    }
  }
  // This keeps the test from passing on an empty or wrong folder, where the loop would check
  // nothing.
  EXPECT_GT(tables, 80);
  EXPECT_EQ(log.Errors(), std::vector<std::string>());
}

}  // namespace

TEST(Content, TheFilesOfSeveralFeaturesAreOneTable) {
  auto table = fs::temp_directory_path() / ("joined_" + std::to_string(getpid())) / "items.csv";
  fs::create_directories(table);
  // The first file has a remark and no line break at its end. The joined text must drop the
  // remark, put "2,two" on a line of its own and keep the two heading lines once.
  Files::Write(table / "a.csv", "int,string\nid,name\n# a remark\n1,one");
  Files::Write(table / "b.csv", "int,string\nid,name\n2,two\n");
  EXPECT_EQ(ReadContent(table), "int,string\nid,name\n1,one\n2,two\n");
  // The first text repeats the id 1 of a.csv, the second has other columns. Both go into c.csv, so
  // the second replaces the first and is refused for its own reason.
  for (auto* refused : {"int,string\nid,name\n1,again\n", "int,int\nid,count\n3,3\n"}) {
    Files::Write(table / "c.csv", refused);
    EXPECT_THROW(ReadContent(table), AccessError) << refused;
  }
  fs::remove_all(table.parent_path());
}
