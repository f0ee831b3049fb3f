#include "server/database.h"

#include <fcntl.h>
#include <fmt/chrono.h>
#include <sqlite3.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <cstring>

#include "core/enctrypt_util.h"
#include "core/error.h"
#include "core/log.h"
#include "engine/files.h"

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

std::string ChecksumOf(std::string_view part, std::string_view key, std::string_view value) {
  return EnctryptUtil::Md5(fmt::format("{} {} ", part, key) + EnctryptUtil::Md5(value));
}

void RequireSound(sqlite3* sqlite) {
  Command check(sqlite, "PRAGMA integrity_check(1)");
  check.Step();
  if (check.Column(0) != "ok") throw DamagedError(std::string(check.Column(0)));

  Command rows(sqlite, "SELECT part, key, value, checksum FROM entry");
  while (rows.Step()) {
    if (ChecksumOf(rows.Column(0), rows.Column(1), rows.Column(2)) != rows.Column(3))
      throw DamagedError(fmt::format("a checksum in {} is wrong", rows.Column(0)));
  }
}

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
    Close();
    if (isInUse) throw AccessError(fmt::format("another server uses {}", myFile.string()));
    throw AccessError(fmt::format("{} can't be opened: {}", myFile.string(), failure.what()));
  }
}

Database::~Database() { Close(); }

void Database::Close() {
  // SQLite removes the journal when it closes. The noted length must be 0 by then, or the next start would miss pages.
  if (mySqlite && myLengthFile >= 0) TakeOverJournal();
  sqlite3_close(mySqlite);
  mySqlite = nullptr;
  if (myLengthFile >= 0) close(myLengthFile);
  myLengthFile = -1;
}

// ---- the journal's length

// After a crash SQLite takes the last transactions from its journal, up to the first page there that is damaged or
// missing, and says nothing of the rest. So a small file beside it tells how many pages there must be.

void Database::NoteJournalLength(int pages) {
  // If this fails, the end of a damaged journal may go unnoticed.
  [[maybe_unused]] auto written = pwrite(myLengthFile, &pages, sizeof pages, /*offset=*/0);
}

int Database::ReadJournalLength() const {
  int pages = 0;
  return pread(myLengthFile, &pages, sizeof pages, /*offset=*/0) == sizeof pages ? pages : 0;
}

// Takes what the journal holds over into the file, so that the journal begins anew with the next transaction. Gives the
// number of its pages; none when this fails, as on a full disk.
std::optional<int> Database::TakeOverJournal() {
  int pages = 0;
  int code = sqlite3_wal_checkpoint_v2(mySqlite, nullptr, SQLITE_CHECKPOINT_PASSIVE, &pages, /*pnCkpt=*/nullptr);
  if (code != SQLITE_OK) return std::nullopt;
  NoteJournalLength(0);
  return pages;
}

// ---- opening it

void Database::Open() {
  std::error_code error;
  auto lastWrite = fs::exists(myFile, error) ? TimeOf(myFile) : "";
  if (sqlite3_open(myFile.c_str(), &mySqlite) != SQLITE_OK) Throw(mySqlite);
  // The file stays open and belongs to this server alone. A later write thus opens no other file, and succeeds even
  // when the process has no file handles left.
  Run(mySqlite, "PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL");
  Run(mySqlite,
      "CREATE TABLE IF NOT EXISTS entry"
      " (part BLOB NOT NULL, key BLOB NOT NULL, value BLOB NOT NULL, checksum BLOB NOT NULL, UNIQUE (part, key))");
  sqlite3_wal_hook(  // After each transaction SQLite tells the length of the journal.
      mySqlite,
      [](void* self, sqlite3*, const char* /*database*/, int pages) {
        auto& database = *static_cast<Database*>(self);
        database.myJournalPages = pages;
        database.NoteJournalLength(pages);
        return SQLITE_OK;
      },
      this);

  // By now SQLite has locked the database for us, so the file beside it is ours, too.
  if (myLengthFile < 0) {
    auto path = fs::path(myFile) += "-length";
    myLengthFile = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, S_IRUSR | S_IWUSR);
  }
  int expectedPages = ReadJournalLength();
  auto pages = TakeOverJournal();
  if (pages && *pages < expectedPages)
    LogUtils::Error("{} has a damaged journal: some changes since {} are lost", myFile.string(), lastWrite);
}

// If the file is missing or damaged, the copy takes its place. Without a sound copy the database begins empty.
void Database::OpenOrRestore() {
  std::error_code error;
  bool hasData = fs::exists(myFile, error) && fs::file_size(myFile, error) > 0;  // A loss of power may leave none.
  // At a server's very first start there is neither a copy nor a journal.
  bool isLost = !hasData && (fs::exists(myCopy, error) || fs::exists(fs::path(myFile) += "-wal", error));
  std::string damage = "it is missing or empty";
  if (!isLost) {
    try {
      Open();
      return RequireSound(mySqlite);
    } catch (const DamagedError& found) {
      damage = found.what();
    }
    Close();
  }
  SetFileAside();  // The journal goes with it, as it must not get into the copy.

  if (fs::exists(myCopy, error)) {
    auto since = TimeOf(myCopy);
    fs::copy_file(myCopy, myFile);
    try {
      Open();
      RequireSound(mySqlite);
      return LogUtils::Error("{} is damaged ({}): what has changed since {} is lost", myFile.string(), damage, since);
    } catch (const DamagedError& found) {
      damage += fmt::format("; so is its copy: {}", found.what());
    }
    Close();
    SetFileAside();
  }
  LogUtils::Error("{} is damaged ({}): all that it held is lost", myFile.string(), damage);
  Open();
}

// With its journal, under the first free name.
void Database::SetFileAside() const {
  std::error_code error;
  fs::path aside;
  for (int number = 1; aside.empty() || fs::exists(aside, error); ++number)
    aside = fs::path(myFile) += fmt::format(".damaged{}", number);
  fs::rename(myFile, aside, error);  // The file may be missing.
  fs::rename(fs::path(myFile) += "-wal", fs::path(aside) += "-wal", error);
  fs::remove(fs::path(myFile) += "-length", error);
}

void Database::EmptyJournal() {
  std::lock_guard lock(myMutex);
  myJournalPages = 0;  // If this fails, the next write counts them anew.
  TakeOverJournal();
}

// Returns once the file has reached the disk.
static void Flush(const fs::path& path) {
  int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  bool isFlushed = file >= 0 && fsync(file) == 0;
  if (file >= 0) close(file);
  if (!isFlushed) throw DatabaseError(std::strerror(errno));
}

bool Database::MakeCopy() {
  auto unfinished = fs::path(myCopy) += ".new";
  std::error_code error;
  fs::remove(unfinished, error);
  sqlite3* copy = nullptr;
  try {
    if (sqlite3_open(unfinished.c_str(), &copy) != SQLITE_OK) Throw(copy);
    Run(copy, "PRAGMA synchronous = OFF");  // Nobody shall wait for the disk while the file is locked.
    {
      std::lock_guard lock(myMutex);
      auto* backup = sqlite3_backup_init(copy, "main", mySqlite, "main");
      if (!backup) Throw(copy);
      constexpr int kAllPages = -1;
      sqlite3_backup_step(backup, kAllPages);
      if (sqlite3_backup_finish(backup) != SQLITE_OK) Throw(copy);
    }
    RequireSound(copy);
    sqlite3_close(copy);
    copy = nullptr;  // so that a failure further down doesn't close it once more
    Flush(unfinished);
    fs::rename(unfinished, myCopy);
    return true;
  } catch (const std::exception& failure) {
    sqlite3_close(copy);
    fs::remove(unfinished, error);
    LogUtils::Error("{} can't be copied: {}", myFile.string(), failure.what());
    return false;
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
      Command isHeld(mySqlite, "SELECT 1 FROM entry WHERE part = ? AND key = ? AND value = ?");
      Command put(mySqlite,
                  "INSERT INTO entry VALUES (?, ?, ?, ?) ON CONFLICT (part, key)"
                  " DO UPDATE SET value = excluded.value, checksum = excluded.checksum");
      Command remove(mySqlite, "DELETE FROM entry WHERE part = ? AND key = ?");
      for (auto& [part, key, value] : rows) {
        if (value.empty()) {  // This row is to go.
          remove.Bind({part, key});
          remove.Step();
          continue;
        }
        isHeld.Bind({part, key, value});
        if (isHeld.Step()) continue;  // It stands there already, and costs the disk nothing.
        auto checksum = ChecksumOf(part, key, value);
        put.Bind({part, key, value, checksum});
        put.Step();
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
