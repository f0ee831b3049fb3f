#pragma once
// The index of the cached packages, "cache.json": which files are trusted, and for which hash each was
// downloaded. A file is trusted while it has the size and the time of its last write that stand there.

#include "startup/ab_util.h"

struct ABCaching {
  struct ABFile {
    Text name, hash;
    // In the device's local time. So the file is downloaded again after the device has changed its time zone.
    Text lastWriteTime;
    int64_t length = 0;
    DESCRIBE(ABFile, name, hash, lastWriteTime, length)
  };
  struct ABCacheCfg {
    List<ABFile> myFiles;
    DESCRIBE(ABCacheCfg, myFiles)
  };

  static void Init();         // makes the folder of the cache
  static void CleanCache();   // removes that folder with all its files
  static ABMetaNodes Read();  // the trusted packages; none when the index is missing or can't be read
  static bool CheckFileValid(const ABFile& file);
  // Writes an index of exactly these packages. Returns false when that fails, or when the file of a package is missing.
  static bool Save(const ABMetaNodes& nodes);
};
