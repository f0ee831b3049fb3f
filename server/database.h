#pragma once
// What the local server keeps: rows of bytes, each known by a part ("players") and a key within it. They stand in one
// SQLite file, so that a change is there as a whole or not at all, whenever the server is killed.
//
//   Database database(folder);
//   database.Read("players", [&](std::string_view key, std::string_view value) { … });
//   database.Write({{"players", key, value}, {"guilds", otherKey, {}}});  // the second row goes
//
// The server makes a copy of the file at each start. If SQLite finds the file damaged at the next one, the file is set
// aside under another name, the copy takes its place, and the log tells since when changes are lost. Any thread may use
// a database.

#include <filesystem>
#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

struct sqlite3;

class Database {
 public:
  struct Row {
    std::string part;
    std::string key;
    std::string value{};  // empty: the row is to go
  };

  // Makes the file if there is none. Throws when it can't be opened, as while another server uses it; the error tells
  // its path.
  explicit Database(const std::filesystem::path& folder);
  ~Database();
  Database(const Database&) = delete;

  std::filesystem::path Folder() const { return myFile.parent_path(); }

  // In the order in which the rows came.
  void Read(std::string_view part, const std::function<void(std::string_view key, std::string_view value)>& take);
  std::optional<std::string> ReadRow(std::string_view part, std::string_view key);

  // Writes all rows in one transaction, or none: false when that fails. Rows that hold this already cost nothing.
  bool Write(const std::vector<Row>& rows);
  // Whether a write is going to succeed, as far as one can tell before: the last one did, and the disk has room.
  bool CanWrite();
  // Moves a row that nobody can read any more into the part "unreadable PART".
  void SetRowAside(std::string_view part, std::string_view key);

  // Renews the copy. If that fails, the log tells why, and the last copy stays.
  void MakeCopy();

  uint64_t leastRoom = 4 << 20;  // bytes: with less on the disk nothing is written any more

 private:
  void Open();
  void OpenOrRestore();
  void SetFileAside() const;
  void Report(const std::string& failure);  // empty: none

  std::filesystem::path myFile, myCopy;
  std::recursive_mutex myMutex;
  sqlite3* mySqlite = nullptr;
  std::string myFailure;     // why the last write has failed; empty when it worked
  bool myIsFailing = false;  // The log was told so.
};
