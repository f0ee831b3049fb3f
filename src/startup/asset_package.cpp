#include "startup/asset_package.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <openssl/evp.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstring>

namespace {

using Digest = std::array<uint8_t, 16>;

Digest HashOf(std::string_view bytes) {  // the first half of SHA-256
  uint8_t whole[32];
  Digest digest;
  EVP_Digest(bytes.data(), bytes.size(), whole, nullptr, EVP_sha256(), nullptr);
  std::memcpy(digest.data(), whole, digest.size());
  return digest;
}

constexpr uint32_t kVersion = 1;
constexpr size_t kAlignment = 16;

struct Header {
  char magic[4];
  uint32_t version, count, namesSize;
  Digest hash;
};

[[noreturn]] void ThrowDamaged() { throw DamagedPackage("the package is damaged"); }

}  // namespace

struct AssetPackage::Entry {
  uint64_t offset, size;  // of the asset, within the package
  Digest hash;
  uint32_t name, nameSize;  // where the asset's name begins among all names, and its length
};

Ref<AssetPackage> AssetPackage::Open(const std::string& path, std::string_view hash) {
  int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  struct stat state{};
  void* mapped = MAP_FAILED;
  if (file >= 0 && fstat(file, &state) == 0 && state.st_size > 0)
    mapped = mmap(nullptr, static_cast<size_t>(state.st_size), PROT_READ, MAP_PRIVATE, file, 0);
  if (file >= 0) close(file);
  if (mapped == MAP_FAILED) throw AccessError("the package can't be read: " + path);
  size_t size = static_cast<size_t>(state.st_size);
  std::shared_ptr<const void> holder(mapped, [size](void* bytes) { munmap(bytes, size); });
  return Ref(new AssetPackage(std::move(holder), {static_cast<const char*>(mapped), size}, hash));
}

Ref<AssetPackage> AssetPackage::FromBytes(std::string bytes) {
  auto holder = std::make_shared<const std::string>(std::move(bytes));
  return Ref(new AssetPackage(holder, *holder, {}));
}

AssetPackage::AssetPackage(std::shared_ptr<const void> holder, std::string_view bytes, std::string_view hash)
    : myHolder(std::move(holder)), myBytes(bytes) {
  Header header;
  if (bytes.size() < sizeof header) ThrowDamaged();
  std::memcpy(&header, bytes.data(), sizeof header);
  if (std::string_view(header.magic, 4) != "ARPK" || header.version != kVersion) ThrowDamaged();

  size_t entriesSize = size_t{header.count} * sizeof(Entry);
  size_t indexSize = entriesSize + header.namesSize;
  if (indexSize > bytes.size() - sizeof header) ThrowDamaged();
  if (HashOf(bytes.substr(sizeof header, indexSize)) != header.hash) ThrowDamaged();

  myEntries = {reinterpret_cast<const Entry*>(bytes.data() + sizeof header), header.count};
  myNames = bytes.substr(sizeof header + entriesSize, header.namesSize);
  for (auto& entry : myEntries) {
    if (entry.offset > bytes.size() || entry.size > bytes.size() - entry.offset) ThrowDamaged();
    if (entry.name > myNames.size() || entry.nameSize > myNames.size() - entry.name) ThrowDamaged();
  }

  for (auto byte : header.hash) myHash += fmt::format("{:02x}", byte);
  if (!hash.empty() && myHash != hash) throw DamagedPackage("the package is another one than the list says");
}

std::string_view AssetPackage::Name(const Entry& entry) const { return myNames.substr(entry.name, entry.nameSize); }

std::vector<std::string_view> AssetPackage::Names() const {
  std::vector<std::string_view> names;
  for (auto& entry : myEntries) names.push_back(Name(entry));
  return names;
}

const AssetPackage::Entry* AssetPackage::Find(std::string_view name) const {
  // Build has sorted the entries by name.
  auto found = std::lower_bound(myEntries.begin(), myEntries.end(), name,
                                [&](auto& entry, std::string_view wanted) { return Name(entry) < wanted; });
  return found != myEntries.end() && Name(*found) == name ? &*found : nullptr;
}

std::string_view AssetPackage::Checked(const Entry& entry) const {
  auto bytes = myBytes.substr(entry.offset, entry.size);
  if (HashOf(bytes) != entry.hash) throw DamagedPackage("the asset is damaged");
  return bytes;
}

std::string_view AssetPackage::Get(std::string_view name) const {
  auto* entry = Find(name);
  if (!entry) throw AccessError("the package has no such asset");
  return Checked(*entry);
}

void AssetPackage::Check(std::string_view bytes, std::string_view hash) {
  AssetPackage package(nullptr, bytes, hash);  // The caller keeps the bytes.
  for (auto& entry : package.myEntries) package.Checked(entry);
}

std::string AssetPackage::Build(std::vector<Asset> assets) {
  std::sort(assets.begin(), assets.end(), [](auto& a, auto& b) { return a.name < b.name; });
  auto align = [](size_t size) { return (size + kAlignment - 1) / kAlignment * kAlignment; };
  size_t namesSize = 0;
  for (auto& asset : assets) namesSize += asset.name.size();
  size_t dataStart = align(sizeof(Header) + assets.size() * sizeof(Entry) + namesSize);

  std::vector<Entry> entries;
  std::string names, data;
  for (auto& asset : assets) {
    entries.push_back({.offset = dataStart + data.size(),
                       .size = asset.bytes.size(),
                       .hash = HashOf(asset.bytes),
                       .name = static_cast<uint32_t>(names.size()),
                       .nameSize = static_cast<uint32_t>(asset.name.size())});
    names += asset.name;
    data += asset.bytes;
    data.resize(align(data.size()));
  }

  std::string index(reinterpret_cast<const char*>(entries.data()), entries.size() * sizeof(Entry));
  index += names;
  Header header{.magic = {'A', 'R', 'P', 'K'},
                .version = kVersion,
                .count = static_cast<uint32_t>(assets.size()),
                .namesSize = static_cast<uint32_t>(namesSize),
                .hash = HashOf(index)};
  std::string file(reinterpret_cast<const char*>(&header), sizeof header);
  file += index;
  file.resize(dataStart);
  return file + data;
}
