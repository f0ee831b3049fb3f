/*
 * Writes and reads packages: a header, an index of entries and names, then the assets' bytes.
 * Open, FromBytes and Check each hand the constructor a reader of their own, and it checks the
 * header and the index before anything can be looked up. An asset's bytes are read and compared
 * with the hash in its entry only at Read, so opening doesn't go through the whole package, and
 * damage to an asset shows when it is asked for. Check asks for all of them at once.
 */
#include "startup/asset_package.h"

#include <fcntl.h>
#include <openssl/evp.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <memory>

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
constexpr size_t kAlignment = 16;  // bytes: each asset begins at a multiple of this

// Stored as it lies in memory, so writer and reader must share byte order and layout. The hash
// covers the index; as that holds the hash of each asset, it stands for their contents, too.
struct Header {
  char magic[4];
  uint32_t version, count, namesSize;
  Digest hash;
};

[[noreturn]] void ThrowDamaged() { throw DamagedPackage("the package is damaged"); }

struct OpenFile {
  int number = -1;  // the system's number for the open file; -1 while there is none
  OpenFile() = default;
  OpenFile(const OpenFile&) = delete;
  ~OpenFile() {
    if (number >= 0) close(number);
  }
};

}  // namespace

struct AssetPackage::Entry {
  uint64_t offset, size;  // where the asset's bytes begin within the package, and how many there are
  Digest hash;
  uint32_t name, nameSize;  // where the asset's name begins among all names, and its length
};

Ref<AssetPackage> AssetPackage::Open(const std::string& path, std::string_view hash) {
  // Shared, because an OpenFile can't be copied and the reader needs it after this method has
  // returned. The last owner closes it, also when something throws before that.
  auto file = std::make_shared<OpenFile>();
  file->number = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  struct stat state{};
  if (file->number < 0 || fstat(file->number, &state) != 0) throw AccessError("the package can't be read: " + path);
  auto read = [file](uint64_t offset, uint64_t size) {
    std::string bytes(size, 0);
    // pread may deliver less than it was asked for. 0 means that the file ends too early, and -1
    // is an error.
    for (size_t done = 0; done < size;) {
      ssize_t more = pread(file->number, bytes.data() + done, size - done, static_cast<off_t>(offset + done));
      if (more <= 0) ThrowDamaged();
      done += static_cast<size_t>(more);
    }
    return bytes;
  };
  return Ref(new AssetPackage(read, static_cast<uint64_t>(state.st_size), hash));
}

Ref<AssetPackage> AssetPackage::FromBytes(std::string bytes) {
  uint64_t size = bytes.size();
  auto read = [bytes = std::move(bytes)](uint64_t offset, uint64_t length) { return bytes.substr(offset, length); };
  return Ref(new AssetPackage(read, size, /*hash=*/{}));  // without a hash, any package will do
}

AssetPackage::AssetPackage(Reader read, uint64_t size, std::string_view hash) : myRead(std::move(read)) {
  Header header;
  if (size < sizeof header) ThrowDamaged();
  std::memcpy(&header, myRead(0, sizeof header).data(), sizeof header);
  if (std::string_view(header.magic, 4) != "ARPK" || header.version != kVersion) ThrowDamaged();

  size_t entriesSize = size_t{header.count} * sizeof(Entry);
  size_t indexSize = entriesSize + header.namesSize;
  // Tested before the read, so that a wrong count can't ask for more memory than the package has
  // bytes.
  if (indexSize > size - sizeof header) ThrowDamaged();
  // myEntries and myNames point into this string, so it must stay unchanged while they are in use.
  myIndex = myRead(sizeof header, indexSize);
  if (HashOf(myIndex) != header.hash) ThrowDamaged();

  // The hash has only proved that the index is as it was written. Each entry must also lie within the package.
  myEntries = {reinterpret_cast<const Entry*>(myIndex.data()), header.count};
  myNames = std::string_view(myIndex).substr(entriesSize);
  for (auto& entry : myEntries) {
    // Subtracting avoids a sum that could wrap: in 100 bytes, offset 90 leaves 10, so a size of 20
    // is refused.
    if (entry.offset > size || entry.size > size - entry.offset) ThrowDamaged();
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
  // The search gives the first name that isn't smaller, which may be another one, or the end.
  return found != myEntries.end() && Name(*found) == name ? &*found : nullptr;
}

std::string AssetPackage::Read(const Entry& entry) const {
  std::string bytes = myRead(entry.offset, entry.size);
  if (HashOf(bytes) != entry.hash) throw DamagedPackage("the asset is damaged");
  return bytes;
}

std::string AssetPackage::Get(std::string_view name) const {
  auto* entry = Find(name);
  if (!entry) throw AccessError("the package has no such asset");
  return Read(*entry);
}

void AssetPackage::Check(std::string_view bytes, std::string_view hash) {
  auto read = [bytes](uint64_t offset, uint64_t size) { return std::string(bytes.substr(offset, size)); };
  AssetPackage package(read, bytes.size(), hash);
  for (auto& entry : package.myEntries) package.Read(entry);
}

std::string AssetPackage::Build(std::vector<Asset> assets) {
  std::sort(assets.begin(), assets.end(), [](auto& a, auto& b) { return a.name < b.name; });
  auto align = [](size_t size) { return (size + kAlignment - 1) / kAlignment * kAlignment; };
  size_t namesSize = 0;
  for (auto& asset : assets) namesSize += asset.name.size();
  // Offsets count from the start of the file, so this must be known before the first entry is
  // made. One asset named "boss" gives 32 + 40 + 4 = 76, aligned to 80. If it has 5 bytes, they
  // are padded to 16, and the next asset would begin 16 after it.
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
  // Zeros fill the gap behind the names, so that the data begins where the entries say.
  file.resize(dataStart);
  return file + data;
}
