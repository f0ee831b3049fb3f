#pragma once
// The storage for the players' images and recorded matches: a web server that answers requests which are signed with
// the keys that the local server lends to players. Each player has his own, so that the storage knows who has put what.
//
// What a player puts here waits in memory until his server keeps it for him, by KeepUpload. With a database, that and
// what the servers save outlasts the server.

#include <fmt/format.h>

#include <map>
#include <mutex>

#include "core/containers.h"
#include "core/enctrypt_util.h"
#include "core/to_number.h"
#include "engine/draw/bitmap.h"
#include "server/database.h"
#include "server/front/logins.h"
#include "server/front/web_server.h"
#include "sprays/my_oss_client.h"

class ObjectStore {
 public:
  // What the servers lend their clients, beside the player's id and his secret.
  static constexpr auto kBucket = "images";
  static constexpr auto kToken = "a+token/";

  // Port 0 stands for any free one. Without a database everything ends with the store.
  explicit ObjectStore(int port = 0, Database* database = nullptr)
      : myDatabase(database), myServer([this](auto& request) { return Serve(request); }, port) {}

  const std::string& Address() const { return myServer.Address(); }
  // With this the player's client signs its requests. It holds until the server ends.
  Text SecretOf(int32_t playerId) const { return EnctryptUtil::Md5(fmt::format("{} {}", mySecret, playerId)); }

  // ---- by the servers themselves, in memory only until SaveToDisk

  void Put(const std::string& name, std::string bytes) {
    std::lock_guard lock(myMutex);
    myObjects[PathOf(name)] = std::move(bytes);
  }
  Text Get(const std::string& name) {  // absent when there is none
    std::lock_guard lock(myMutex);
    return Read(PathOf(name));
  }
  void SaveToDisk(const std::string& name) {
    std::lock_guard lock(myMutex);
    auto found = myObjects.find(PathOf(name));
    if (found != myObjects.end()) Write(found->first, found->second);  // Others can only stand on the disk already.
  }
  void RemoveFromDisk(const std::string& name) {  // It stays in memory.
    std::lock_guard lock(myMutex);
    auto path = PathOf(name);
    Text bytes = Read(path);
    if (!bytes.IsAbsent()) myObjects[path] = bytes;
    EraseFromDisk(path);
  }
  void Remove(const std::string& name) {
    std::lock_guard lock(myMutex);
    myObjects.erase(PathOf(name));
    EraseFromDisk(PathOf(name));
  }

  // ---- by players

  // The answer to a player who puts an object here. Nobody may replace what stands there, as a picture that has passed
  // its review. Who sends the same once more has missed the answer.
  WebServer::Answer TakeUpload(int32_t playerId, const std::string& path, const std::string& bytes) {
    constexpr size_t kLargest = 200'000;  // bytes; clients scale their pictures down to 256 pixels before
    constexpr int kMostWaiting = 4;       // uploads of one player; then the oldest goes
    if (bytes.empty()) return {400, "an empty object"};
    if (bytes.size() > kLargest) return {413, "too large an object"};
    std::lock_guard lock(myMutex);
    Text held = Read(path);
    if (!held.IsAbsent()) return held == bytes ? WebServer::Answer{} : WebServer::Answer{409, "the name is taken"};

    if (std::ranges::count(myUploads, playerId, &Upload::playerId) >= kMostWaiting)
      myUploads.erase(std::ranges::find(myUploads, playerId, &Upload::playerId));
    myUploads.push_back({playerId, path, bytes});
    return {};  // 200: it is here.
  }
  // Whether the player himself has put this here, and KeepUpload hasn't been called for it yet.
  bool HasUpload(int32_t playerId, const std::string& name) {
    std::lock_guard lock(myMutex);
    auto upload = std::ranges::find(myUploads, PathOf(name), &Upload::path);
    return upload != myUploads.end() && upload->playerId == playerId;
  }
  void KeepUpload(const std::string& name) {
    std::lock_guard lock(myMutex);
    auto upload = std::ranges::find(myUploads, PathOf(name), &Upload::path);
    if (upload == myUploads.end()) return;
    bool isOnDisk = myDatabase && Write(upload->path, upload->bytes);
    if (!isOnDisk) myObjects[upload->path] = std::move(upload->bytes);
    myUploads.erase(upload);
  }
  static std::string PathOf(const std::string& name) { return fmt::format("/{}/{}", kBucket, name); }

 private:
  static constexpr std::string_view kPart = "objects";  // the part of the database that holds the objects

  struct Upload {
    int32_t playerId;
    std::string path;
    std::string bytes;
  };
  static std::string KeyOf(const std::string& path) { return "object_" + EnctryptUtil::Md5(path); }

  bool Write(const std::string& path, std::string_view bytes) {
    return !myDatabase || myDatabase->Write({{std::string(kPart), KeyOf(path), std::string(bytes)}});
  }
  // The database keeps no row without a value.
  void EraseFromDisk(const std::string& path) { Write(path, ""); }
  // Absent when there is no such object.
  Text Read(const std::string& path) {
    auto held = myObjects.find(path);
    if (held != myObjects.end()) return held->second;
    auto upload = std::ranges::find(myUploads, path, &Upload::path);
    if (upload != myUploads.end()) return upload->bytes;
    auto saved = myDatabase ? myDatabase->ReadRow(kPart, KeyOf(path)) : std::nullopt;
    return saved ? Text(*saved) : Text();
  }

  // A request is an address, a query and its signature: "/images/a.png?X-Amz-Credential=17%2F…&X-Amz-Date=…
  // &X-Amz-Signature=…". The credential begins with the player's id, and the signature covers all that stands before
  // it.
  WebServer::Answer Serve(const WebServer::Request& request) {
    constexpr std::string_view kSigned = "&X-Amz-Signature=";
    size_t mark = request.path.find('?');
    size_t signature = request.path.find(kSigned, mark);
    if (signature == request.path.npos) return {403, "unsigned"};

    auto path = request.path.substr(0, mark);
    auto query = request.path.substr(mark + 1, signature - mark - 1);
    // What stands behind this name in the query, up to the next sign of `ends`.
    auto valueOf = [&](std::string_view name, std::string_view ends) {
      size_t found = query.find(name);
      if (found == query.npos) return std::string();
      size_t value = found + name.size();
      return query.substr(value, query.find_first_of(ends, value) - value);
    };
    int32_t playerId = ToNumber<int32_t>(valueOf("X-Amz-Credential=", "%&")).value_or(0);
    auto time = valueOf("X-Amz-Date=", "&");
    auto expected =
        MyOSSClient::Signature(SecretOf(playerId), time, request.method, request.Header("Host"), path, query);
    if (request.path.substr(signature + kSigned.size()) != expected) return {403, "a wrong signature"};
    return request.method == "PUT" ? TakeUpload(playerId, path, request.body) : GiveObject(path, query);
  }

  WebServer::Answer GiveObject(const std::string& path, const std::string& query) {
    constexpr std::string_view kProcess = "x-image-process=";  // behind it the query names another size of the image
    Text bytes;
    {
      std::lock_guard lock(myMutex);  // not while the image is scaled: the servers would wait for that
      bytes = Read(path);
    }
    if (bytes.IsAbsent()) return {404, "no such object"};
    size_t process = query.find(kProcess);
    if (process == query.npos) return {200, std::string(bytes)};
    return Processed(bytes, query.substr(process + kProcess.size()));
  }

  // The image in the size that `process` asks for. What is no image, as in tests, comes back behind that text, and so
  // does an image for which it asks an impossible size.
  static WebServer::Answer Processed(const std::string& bytes, const std::string& process) {
    constexpr int kLongestSide = 256;         // pixels; clients ask for 128
    constexpr int kLongestStoredSide = 1024;  // A small file can hold a picture that takes seconds to read.
    try {
      // The text has ",w_" and the width, ",h_" and the height; commas are written as "%2C".
      auto side = [&](std::string_view name) { return std::stoi(process.substr(process.find(name) + name.size())); };
      int width = side("%2Cw_");
      int height = side("%2Ch_");
      if (std::max(width, height) > kLongestSide) return {400, "too large a size"};
      return {200, Bitmap::Decode(bytes, kLongestStoredSide).Scaled(width, height).Png()};
    } catch (const std::exception&) {
      return {200, process + ' ' + bytes};
    }
  }

  Database* myDatabase;
  const std::string mySecret = DrawSecret();
  std::mutex myMutex;  // for the members that follow
  std::map<std::string, std::string> myObjects;
  std::vector<Upload> myUploads;  // what players have put here and their server doesn't keep yet, the oldest first
  WebServer myServer;
};
