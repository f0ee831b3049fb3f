/*
 * Keeps the client's version as text and as numbers, and tells whether another version calls for a
 * new app or only for a hot fix. Init joins the app's main version with the stored hot fix number,
 * and SetVersion splits the result. CheckVersion and SetHotFixVersion rely on those numbers, so a
 * version must be set before them.
 */
#include "startup/version_manager.h"

#include "core/config_steps.h"
#include "core/key_value_store.h"
#include "core/language_manager.h"
#include "core/resouce_utils.h"
#include "core/string_util.h"
#include "core/to_number.h"
#include "protocol/err_code.h"

CONFIG_STEP(VersionManager)

namespace {

constexpr std::string_view HotFixVersionKeyPrefix = "HotFixVersion";

List<Text> SplitVersion(std::string_view version) { return StringUtil::ExplodeString(version, "."); }

// Each main version has its own entry, such as "HotFixVersion1.2", so a new app doesn't take over
// the number of the old one.
Text StoredKey(std::string_view mainVersion) { return std::string(HotFixVersionKeyPrefix) + std::string(mainVersion); }

}  // namespace

void VersionManager::Init() {
  Text main = ResouceUtils::LoadAppFile("version.txt");
  // With "1.2" in the file and 7 stored, the version is 1.2.7.
  SetVersion(main + "." + std::to_string(KeyValueStore::GetInt(StoredKey(main))));
}

// What can't be read of the version counts as 0.
void VersionManager::SetVersion(std::string_view version) {
  Version = version;
  TryParseVersion(Version, FirstMainVersion, SecondMainVersion, HotFixVersion, SvnVersion);
  GameRecordVersion = std::to_string(FirstMainVersion) + "." + std::to_string(SecondMainVersion);
}

// False if there are less than two numbers, or if one can't be read: that one and all behind it are 0 then.
bool VersionManager::TryParseVersion(std::string_view version, int32_t& firstMainVersion, int32_t& secondMainVersion,
                                     int32_t& hotfixVersion, int32_t& svnVersion) {
  int32_t* numbers[] = {&firstMainVersion, &secondMainVersion, &hotfixVersion, &svnVersion};
  // Cleared first, so that an early return leaves zeros: "1.2.x.9" gives 1, 2, 0, 0 and false.
  for (auto* number : numbers) *number = 0;
  auto parts = SplitVersion(version);
  if (parts.size() < 2) return false;
  for (size_t i = 0; i < std::min(parts.size(), std::size(numbers)); ++i) {
    auto number = ToNumber<int32_t>(parts[i]);
    if (!number) return false;
    *numbers[i] = *number;
  }
  return true;
}

// The third number of the version; 0 when it has none.
int32_t VersionManager::GetHotFixVersion(std::string_view version) {
  auto parts = SplitVersion(version);
  return parts.size() < 3 ? 0 : ToNumber<int32_t>(parts[2]).value_or(0);
}

int32_t VersionManager::CheckVersion(std::string_view version) {
  int32_t first, second, hotfix, svn;
  bool known = TryParseVersion(version, first, second, hotfix, svn);
  // For a client at 1.2.5, "1.3.0" needs a full update, "1.2.7" a hot one, and "1.2.3" nothing.
  if (!known || first != FirstMainVersion || second != SecondMainVersion) return ErrCode::AAA_FULL_UPDATE;
  return hotfix > HotFixVersion ? ErrCode::AAA_HOT_UPDATE : 0;
}

void VersionManager::SetHotFixVersion(std::string_view version) {
  // Init looks this key up by the text of version.txt, so that text must be just the two numbers,
  // as in "1.2". HotFixVersion itself stays unchanged here.
  KeyValueStore::SetInt(StoredKey(GameRecordVersion), GetHotFixVersion(version));
  KeyValueStore::Save();
}

bool VersionManager::NeedFullUpdate(std::string_view a, std::string_view b) {
  auto partsOfA = SplitVersion(a);
  auto partsOfB = SplitVersion(b);
  // Compares the parts as text, so "1.02" and "1.2" differ here, though CheckVersion takes them as
  // equal.
  return partsOfA.size() < 2 || partsOfB.size() < 2 || partsOfA[0] != partsOfB[0] || partsOfA[1] != partsOfB[1];
}

bool VersionManager::NeedHotUpdate(std::string_view serverVer, std::string_view clientVer) {
  // A version without a third number counts as outdated.
  if (SplitVersion(serverVer).size() < 3 || SplitVersion(clientVer).size() < 3) return true;
  // Compared as numbers, so 9 is older than 10.
  return GetHotFixVersion(clientVer) < GetHotFixVersion(serverVer);
}

bool VersionManager::IsMatch(std::string_view serverVer, std::string_view clientVer) {
  // A client with a newer hot fix than the server's still matches.
  return !NeedFullUpdate(serverVer, clientVer) && !NeedHotUpdate(serverVer, clientVer);
}

List<Text> VersionManager::GetReleaseNotes() {
  // This first entry is there even when no note fits, so the list is never empty.
  List<Text> notes{Empty};
  for (auto& key : LanguageManager::FindTextByKey("releasenotes"))
    if (IsMatchReleaseNotes(key, Version)) notes.push_back(key);
  return notes;
}

// The notes with the key "releasenotes_1.2" are for all versions that begin with 1.2.
bool VersionManager::IsMatchReleaseNotes(std::string_view releaseNotes, std::string_view version) {
  constexpr std::string_view kPrefix = "releasenotes_";
  if (releaseNotes.starts_with(kPrefix)) releaseNotes.remove_prefix(kPrefix.size());
  return version.starts_with(releaseNotes);
}
