#pragma once
// The client's version: "1.5" comes with the app, and the number behind it is that of the content which was
// last updated. Texts like 1.5.3 or 1.5.3.1200 tell versions; the fourth number decides nothing.

#include <string_view>

#include "core/containers.h"

struct VersionManager {
  static void Init();
  static void SetVersion(std::string_view version);

  static inline Text Version;
  static inline int32_t FirstMainVersion = 0, SecondMainVersion = 0, HotFixVersion = 0, SvnVersion = 0;
  static inline Text GameRecordVersion;  // which replays can be played: 1.5

  static bool TryParseVersion(std::string_view version, int32_t& firstMainVersion, int32_t& secondMainVersion,
                              int32_t& hotfixVersion, int32_t& svnVersion);
  static int32_t GetHotFixVersion(std::string_view version);
  // What this client must do for a server of that version: nothing (0), an update of its content (AAA_HOT_UPDATE), or
  // to get a new app (AAA_FULL_UPDATE).
  static int32_t CheckVersion(std::string_view version);
  // Remembers the version of the content after an update. It counts from the next Init on.
  static void SetHotFixVersion(std::string_view version);

  // These compare the first two parts as texts.
  static bool IsMatch(std::string_view serverVer, std::string_view clientVer);
  static bool NeedFullUpdate(std::string_view a, std::string_view b);
  static bool NeedHotUpdate(std::string_view serverVer, std::string_view clientVer);

  static List<Text> GetReleaseNotes();  // the keys of those that belong to this version
  static bool IsMatchReleaseNotes(std::string_view releaseNotes, std::string_view version);
};
