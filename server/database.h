#pragma once
// What the local server keeps: rows of bytes, each known by a part ("players") and a key within it. They stand in one
// SQLite file, so that a change is there as a whole or not at all, whenever the server is killed.
//
//   Database database(folder);
//   database.Read("players", [&](std::string_view key, std::string_view value) { … });
//   database.Write({{"players", key, value}, {"guilds", otherKey, {}}});  // the second row goes
//
// A good copy of the file lies beside it. If the file is damaged, it is set aside under another name, the copy takes
// its place, and the log tells since when changes are lost. Any thread may use a database.

#include <atomic>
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

  // ---- What has to wait for the disk. On a thread of its own it holds up nobody who reads, and writers hardly ever.

  // Renews the copy, unless the file turns out to be damaged. Returns whether it has; the log tells why not.
  bool MakeCopy();
  // Each write makes the journal longer. It begins anew once its changes have been taken over into the file.
  bool HasLongJournal() const { return myJournalPages >= 1000; }
  void EmptyJournal();

  uint64_t leastRoom = 4 << 20;  // bytes: with less on the disk nothing is written any more

 private:
  void Open();
  void OpenOrRestore();
  void Close();
  void NoteJournalLength(int pages);
  int ReadJournalLength() const;
  std::optional<int> TakeOverJournal();
  void SetFileAside() const;
  void Report(const std::string& failure);  // empty: none

  std::filesystem::path myFile, myCopy;
  std::recursive_mutex myMutex;
  std::atomic<int> myJournalPages = 0;
  sqlite3* mySqlite = nullptr;
  int myLengthFile = -1;     // the open file that tells the journal's length
  std::string myFailure;     // why the last write has failed; empty when it worked
  bool myIsFailing = false;  // The log was told so.
};
