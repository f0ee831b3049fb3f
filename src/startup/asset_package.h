#pragma once
// An asset package: one file with many assets. It is mapped into memory, with its index at the front:
//
//   "ARPK", version, number of assets, size of the names        4 bytes each, little endian
//   hash of what follows up to the data                         16 bytes
//   for each asset, sorted by name: offset, size, hash,
//   and the place and length of its name                        8 + 8 + 16 + 4 + 4 bytes
//   the names, then the data
//
// The hash of the index stands for the whole package, since the index holds the hash of each asset. So
// opening costs the same for a large package, and every byte is still checked before it is used.

#include <memory>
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
  // Valid as long as the package. Throws when there is no such asset, or when it is damaged. Any thread.
  std::string_view Get(std::string_view name) const;

  struct Asset {
    std::string name, bytes;
  };
  static std::string Build(std::vector<Asset> assets);

 private:
  struct Entry;
  AssetPackage(std::shared_ptr<const void> holder, std::string_view bytes, std::string_view hash);
  const Entry* Find(std::string_view name) const;
  std::string_view Name(const Entry& entry) const;
  std::string_view Checked(const Entry& entry) const;

  std::shared_ptr<const void> myHolder;  // of the bytes
  std::string_view myBytes, myNames;
  std::span<const Entry> myEntries;
  std::string myHash;
};
