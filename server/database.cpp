#include "server/database.h"

#include <fmt/chrono.h>
#include <sqlite3.h>

#include <chrono>

#include "core/error.h"
#include "core/log.h"

namespace fs = std::filesystem;

namespace {

struct DatabaseError : AccessError {
  using AccessError::AccessError;
};
struct DamagedError : DatabaseError {
  using DatabaseError::DatabaseError;
};

// What SQLite tells of a file that isn't as it was written. Other errors come from the disk or from another process.
bool MeansDamage(int code) {
  int kind = code & 0xff;
  return kind == SQLITE_CORRUPT || kind == SQLITE_NOTADB || kind == SQLITE_ERROR || kind == SQLITE_FORMAT;
}

[[noreturn]] void Throw(sqlite3* sqlite) {
  std::string text = sqlite3_errmsg(sqlite);
  if (MeansDamage(sqlite3_extended_errcode(sqlite))) throw DamagedError(text);
  throw DatabaseError(text);
}

void Run(sqlite3* sqlite, const char* sql) {
  if (sqlite3_exec(sqlite, sql, nullptr, nullptr, nullptr) != SQLITE_OK) Throw(sqlite);
}

// A command with values for its question marks: while (command.Step()) use(command.Column(0));
class Command {
 public:
  Command(sqlite3* sqlite, std::string_view sql, std::initializer_list<std::string_view> values = {})
      : mySqlite(sqlite) {
    if (sqlite3_prepare_v2(sqlite, sql.data(), static_cast<int>(sql.size()), &myCommand, nullptr) != SQLITE_OK)
      Throw(sqlite);
    Bind(values);
  }
  ~Command() { sqlite3_finalize(myCommand); }
  Command(const Command&) = delete;

  // SQLite doesn't copy the values. They must stay until the last Step.
  void Bind(std::initializer_list<std::string_view> values) {
    sqlite3_reset(myCommand);
    int index = 0;
    // For an empty value there is "", as SQLite would take a null pointer for NULL.
    for (auto value : values)
      sqlite3_bind_blob64(myCommand, ++index, value.empty() ? "" : value.data(), value.size(), SQLITE_STATIC);
  }
  bool Step() {  // whether there is a row
    int code = sqlite3_step(myCommand);
    if (code != SQLITE_ROW && code != SQLITE_DONE) Throw(mySqlite);
    return code == SQLITE_ROW;
  }
  std::string_view Column(int index) const {
    auto* bytes = static_cast<const char*>(sqlite3_column_blob(myCommand, index));
    return {bytes ? bytes : "", static_cast<size_t>(sqlite3_column_bytes(myCommand, index))};
  }

 private:
  sqlite3* mySqlite;
  sqlite3_stmt* myCommand = nullptr;
};

std::string TimeOf(const fs::path& file) {
  auto time = std::chrono::file_clock::to_sys(fs::last_write_time(file));
  return fmt::format("{:%F %T} UTC", std::chrono::floor<std::chrono::seconds>(time));
}

}  // namespace

// ---- the file and its copy

Database::Database(const fs::path& folder) : myFile(folder / "server.db"), myCopy(folder / "server.db.copy") {
  std::error_code error;  // opening the file tells of it
  if (fs::create_directories(folder, error)) fs::permissions(folder, fs::perms::owner_all, error);
  try {
    OpenOrRestore();
  } catch (const std::exception& failure) {
    // The lowest byte is the kind of the error, without its details.
    bool isInUse = mySqlite && (sqlite3_errcode(mySqlite) & 0xff) == SQLITE_BUSY;
    sqlite3_close(mySqlite);
    if (isInUse) throw AccessError(fmt::format("another server uses {}", myFile.string()));
    throw AccessError(fmt::format("{} can't be opened: {}", myFile.string(), failure.what()));
  }
}

Database::~Database() { sqlite3_close(mySqlite); }

void Database::Open() {
  std::error_code error;
  bool hasData = fs::exists(myFile, error) && fs::file_size(myFile, error) > 0;  // A loss of power may leave none.
  // At a server's very first start there is neither a copy nor a journal.
  bool isFirstStart = !fs::exists(myCopy, error) && !fs::exists(fs::path(myFile) += "-wal", error);
  if (!hasData && !isFirstStart) throw DamagedError("it is missing or empty");

  if (sqlite3_open(myFile.c_str(), &mySqlite) != SQLITE_OK) Throw(mySqlite);
  // The file stays open and belongs to this server alone. A later write thus opens no other file, and succeeds even
  // when the process has no file handles left.
  Run(mySqlite, "PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL");
  // Matches stand still while the journal is taken over into the file. So it may grow to some 100 MB before, and mostly
  // waits for the server's end.
  Run(mySqlite, "PRAGMA wal_autocheckpoint = 25000");
  Run(mySqlite,
      "CREATE TABLE IF NOT EXISTS entry"
      " (part BLOB NOT NULL, key BLOB NOT NULL, value BLOB NOT NULL, UNIQUE (part, key))");
  {
    Command check(mySqlite, "PRAGMA integrity_check(1)");
    check.Step();
    if (check.Column(0) != "ok") throw DamagedError(std::string(check.Column(0)));
  }
  // Earlier versions had one column more.
  if (Command(mySqlite, "SELECT 1 FROM pragma_table_info('entry') WHERE name = 'checksum'").Step())
    Run(mySqlite, "ALTER TABLE entry DROP COLUMN checksum");
}

// A damaged file is set aside, and the copy takes its place. If the copy is damaged too, it is set aside as well. No
// other is left then, and the database begins empty.
void Database::OpenOrRestore() {
  try {
    Open();
  } catch (const DamagedError& damage) {
    sqlite3_close(mySqlite);
    mySqlite = nullptr;
    SetFileAside();
    std::string loss = "all that it held";
    if (fs::exists(myCopy)) {
      loss = "what has changed since " + TimeOf(myCopy);
      fs::rename(myCopy, myFile);
    }
    LogUtils::Error("{} is damaged ({}): {} is lost", myFile.string(), damage.what(), loss);
    OpenOrRestore();
  }
}

// With its journal, under the first free name.
void Database::SetFileAside() const {
  fs::path aside;
  for (int number = 1; aside.empty() || fs::exists(aside); ++number)
    aside = fs::path(myFile) += fmt::format(".damaged{}", number);
  if (fs::exists(myFile)) fs::rename(myFile, aside);
  auto journal = fs::path(myFile) += "-wal";
  if (fs::exists(journal)) fs::rename(journal, fs::path(aside) += "-wal");
}

void Database::MakeCopy() {
  std::lock_guard lock(myMutex);
  auto unfinished = fs::path(myCopy) += ".new";
  std::error_code error;
  fs::remove(unfinished, error);
  try {
    Command(mySqlite, "VACUUM INTO CAST(? AS TEXT)", {unfinished.native()}).Step();
    fs::rename(unfinished, myCopy);
  } catch (const std::exception& failure) {
    fs::remove(unfinished, error);
    LogUtils::Error("{} can't be copied: {}", myFile.string(), failure.what());
  }
}

// ---- rows

void Database::Read(std::string_view part,
                    const std::function<void(std::string_view key, std::string_view value)>& take) {
  std::lock_guard lock(myMutex);
  Command rows(mySqlite, "SELECT key, value FROM entry WHERE part = ? ORDER BY rowid", {part});
  while (rows.Step()) take(rows.Column(0), rows.Column(1));
}

std::optional<std::string> Database::ReadRow(std::string_view part, std::string_view key) {
  std::lock_guard lock(myMutex);
  Command row(mySqlite, "SELECT value FROM entry WHERE part = ? AND key = ?", {part, key});
  return row.Step() ? std::optional(std::string(row.Column(0))) : std::nullopt;
}

bool Database::Write(const std::vector<Row>& rows) {
  std::lock_guard lock(myMutex);
  try {
    Run(mySqlite, "BEGIN");
    {
      // A row that holds this already costs the disk nothing.
      Command put(mySqlite,
                  "INSERT INTO entry (part, key, value) VALUES (?, ?, ?) ON CONFLICT (part, key)"
                  " DO UPDATE SET value = excluded.value WHERE value != excluded.value");
      Command remove(mySqlite, "DELETE FROM entry WHERE part = ? AND key = ?");
      for (auto& [part, key, value] : rows) {
        if (value.empty()) {  // This row is to go.
          remove.Bind({part, key});
          remove.Step();
        } else {
          put.Bind({part, key, value});
          put.Step();
        }
      }
    }
    Run(mySqlite, "COMMIT");
    myFailure.clear();  // CanWrite logs that writing works again, if the disk has room as well.
    return true;
  } catch (const DatabaseError& failure) {
    myFailure = failure.what();
    Report(myFailure);
    sqlite3_exec(mySqlite, "ROLLBACK", nullptr, nullptr, nullptr);
    return false;
  }
}

// Logs one line when writing begins to fail, and one when that ends. `failure` is empty while it works.
void Database::Report(const std::string& failure) {
  bool wasFailing = std::exchange(myIsFailing, !failure.empty());
  if (myIsFailing && !wasFailing)
    LogUtils::Error("{} can't be written: {}. Until it can, changes are refused", myFile.string(), failure);
  if (!myIsFailing && wasFailing) LogUtils::Info("{} can be written again", myFile.string());
}

bool Database::CanWrite() {
  std::lock_guard lock(myMutex);
  std::error_code error;
  auto room = fs::space(myFile.parent_path(), error);
  Report(!error && room.available < leastRoom ? "the disk is full" : myFailure);  // This sets myIsFailing.
  return !myIsFailing;
}

void Database::SetRowAside(std::string_view part, std::string_view key) {
  std::lock_guard lock(myMutex);
  auto value = ReadRow(part, key);
  // The second row has no value, which removes what stood there.
  if (value)
    Write({{fmt::format("unreadable {}", part), std::string(key), *value}, {std::string(part), std::string(key)}});
}
