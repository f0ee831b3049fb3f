#pragma once
// An asset package: one file with many assets. Only its index is kept in memory, which stands at the front:
//
//   "ARPK", version, number of assets, size of the names        4 bytes each, little endian
//   hash of what follows up to the data                         16 bytes
//   for each asset, sorted by name: offset, size, hash,
//   and the place and length of its name                        8 + 8 + 16 + 4 + 4 bytes
//   the names, then the data
//
// The hash of the index stands for the whole package, since the index holds the hash of each asset. So
// opening costs the same for a large package, and every byte is still checked before it is used.

#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/error.h"
#include "core/ref.h"

struct DamagedPackage : AccessError {
  using AccessError::AccessError;
};

class AssetPackage : public RefCounted {
 public:
  // Both throw a DamagedPackage for what is no package, or not the one of that hash.
  static Ref<AssetPackage> Open(const std::string& path, std::string_view hash = {});
  static Ref<AssetPackage> FromBytes(std::string bytes);
  // Throws too when any asset in it is damaged.
  static void Check(std::string_view bytes, std::string_view hash);

  const std::string& Hash() const { return myHash; }  // 32 hexadecimal digits
  std::vector<std::string_view> Names() const;
  bool Has(std::string_view name) const { return Find(name) != nullptr; }
  // Throws when there is no such asset, or when it is damaged. Any thread.
  std::string Get(std::string_view name) const;

  struct Asset {
    std::string name, bytes;
  };
  static std::string Build(std::vector<Asset> assets);

 private:
  struct Entry;
  using Reader = std::function<std::string(uint64_t offset, uint64_t size)>;  // of the package's bytes
  AssetPackage(Reader read, uint64_t size, std::string_view hash);
  const Entry* Find(std::string_view name) const;
  std::string_view Name(const Entry& entry) const;
  std::string Read(const Entry& entry) const;

  Reader myRead;
  std::string myIndex;
  std::span<const Entry> myEntries;  // in the index, as are the names
  std::string_view myNames;
  std::string myHash;
};
