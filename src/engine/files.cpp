/*
 * Finds the app and data folders when they are first asked for, keeps them in two strings where
 * empty means not known yet, and reads and writes whole files.
 */
#include "engine/files.h"

#include <filesystem>
#include <fstream>

#include "core/key_value_store.h"
#include "core/write_file.h"

namespace fs = std::filesystem;

namespace {
std::string sApp, sData;
}  // namespace

const std::string& Files::AppFolder() {
  if (sApp.empty()) sApp = fs::read_symlink("/proc/self/exe").parent_path() / "app";
  return sApp;
}

const std::string& Files::DataFolder() {
  // sApp is passed as a copy and comes back unchanged. If it is still empty, AppFolder can look it
  // up later.
  if (sData.empty()) SetFolders(sApp, UserDataFolder());
  return sData;
}

void Files::SetFolders(std::string app, std::string data) {
  sApp = std::move(app);
  sData = std::move(data);
  std::error_code ignored;  // If there is no such folder, whoever writes there gets an error.
  if (!sData.empty()) fs::create_directories(sData, ignored);
}

Text Files::Read(const std::string& path) {
  // Opened at its end, so that tellg below gives the size in bytes.
  std::ifstream file(path, std::ios::binary | std::ios::ate);
  if (!file || fs::is_directory(path)) return Absent;  // A folder can be opened like a file.
  std::string bytes(static_cast<size_t>(file.tellg()), 0);
  file.seekg(0);
  if (!file.read(bytes.data(), static_cast<std::streamsize>(bytes.size()))) return Absent;
  return bytes;
}

bool Files::Write(const std::string& path, std::string_view bytes) { return WriteFile(path, bytes); }
