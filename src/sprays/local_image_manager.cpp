#include "sprays/local_image_manager.h"

#include <filesystem>

#include "core/string_util.h"
#include "core/to_number.h"
#include "engine/files.h"
#include "engine/register_component.h"

namespace fs = std::filesystem;

REGISTER_COMPONENT(LocalImageManager)

static constexpr std::string_view HEAD = "SPRY";    // the last bytes of a drawing's file
static constexpr std::string_view SIGN_KEY = HEAD;  // what the checksum begins with
static constexpr std::string_view kSpray = ".spray";
static constexpr std::string_view kColor = ".color";
static constexpr int kColorVersion = 1;

static std::string PathOf(const Text& name, std::string_view ending) {
  return Files::DataFolder() + "/" + name + std::string(ending);
}

static std::vector<fs::path> FilesWith(std::string_view ending) {
  std::vector<fs::path> found;
  std::error_code ignored;
  for (auto& file : fs::directory_iterator(Files::DataFolder(), ignored))
    if (file.path().extension() == ending) found.push_back(file.path());
  std::ranges::sort(found);  // The names hold the time at which each drawing was begun, so the oldest comes first.
  return found;
}

// The checksum: four bytes, into which all bytes of the picture are mixed in turn.
static std::string GetSign(std::string_view data) {
  std::string sign(SIGN_KEY);
  for (size_t i = 0; i < data.size(); ++i) sign[i % sign.size()] ^= data[i];
  return sign;
}

// The colours of a palette's file; absent if it is damaged.
static List<int32_t> ReadColors(Text text) {
  std::ranges::replace(text, '\r', '\n');
  auto lines = StringUtil::ExplodeString(text, "\n");
  if (lines.empty()) return {};
  // Files of the first version have no line that tells it. Their colours have no alpha, and become opaque.
  constexpr int kFirstVersion = 0;
  constexpr int32_t kOpaque = 255;
  std::optional<int> version = kFirstVersion;
  if (lines[0].starts_with('v')) version = ToNumber<int>(std::string_view(lines[0]).substr(1));
  if (!version) return {};
  List<int32_t> colors = Empty;
  for (auto& line : lines) {
    auto color = ToNumber<int32_t>(line);
    if (!color) continue;  // the line of the version, or a damaged one
    colors.push_back(*version == kFirstVersion ? *color | kOpaque : *color);
  }
  return colors;
}

Text LocalImageManager::AddSign(std::string_view bytes) {
  return std::string(bytes) + GetSign(bytes) + std::string(HEAD);
}

Text LocalImageManager::CheckSign(std::string_view bytes) {
  constexpr size_t kAdded = SIGN_KEY.size() + HEAD.size();
  if (bytes.size() < kAdded) return {};
  auto picture = bytes.substr(0, bytes.size() - kAdded);
  return AddSign(picture) == bytes ? Text(picture) : Text();
}

// Older clients saved drawings without a checksum. Their files get one here, once; if the disk refuses that, the next
// start tries again. HEAD is the end of every file that has one.
void LocalImageManager::TryAddSpraySign() {
  constexpr std::string_view kDone = "SpraySign";
  if (KeyValueStore::GetInt(kDone) != 0) return;
  bool allWritten = true;
  for (auto& path : FilesWith(kSpray)) {
    Text bytes = Files::Read(path);
    if (bytes.IsAbsent() || bytes.ends_with(HEAD)) continue;
    if (!Files::Write(path, AddSign(bytes))) allWritten = false;
  }
  KeyValueStore::SetInt(kDone, allWritten);
}

void LocalImageManager::Init() {
  TryAddSpraySign();
  BytesDict.clear();
  ColorsDict.clear();
  AllFiles.clear();
  for (auto& path : FilesWith(kSpray)) {
    Text picture = CheckSign(Files::Read(path));
    if (picture.IsAbsent()) {
      LogUtils::Error("CheckSign Failed:{}", path.string());
      continue;
    }
    Text name = path.stem().string();
    AllFiles.push_back(name);
    BytesDict[name] = picture;
  }
  for (auto& path : FilesWith(kColor)) ColorsDict[path.stem().string()] = ReadColors(Files::Read(path));
  myIsInit = true;
}

bool LocalImageManager::SaveImage(const Text& fileName, const Text& bytes, const List<int32_t>& colors) {
  std::string palette = Format("v{0}\n", kColorVersion);
  for (int32_t color : colors) palette += std::to_string(color) + '\n';
  // The picture is written last: if the disk is full before that, the old picture stays, though with the new palette.
  if (!Files::Write(PathOf(fileName, kColor), palette) || !Files::Write(PathOf(fileName, kSpray), AddSign(bytes)))
    return false;
  BytesDict[fileName] = bytes;
  ColorsDict[fileName] = colors;
  if (!AllFiles.contains(fileName)) AllFiles.push_back(fileName);
  OnUpdate();
  return true;
}

void LocalImageManager::DeleteImage(const Text& fileName) {
  std::error_code ignored;
  for (auto ending : {kSpray, kColor}) fs::remove(PathOf(fileName, ending), ignored);
  BytesDict.erase(fileName);
  ColorsDict.erase(fileName);
  if (AllFiles.Remove(fileName)) OnUpdate();
}

Text LocalImageManager::GetNewSpray() { return Format("spray_{0}", TimeManager::GetTime()); }
