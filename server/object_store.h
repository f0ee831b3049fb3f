#pragma once
// The storage for the players' images and recorded matches: a web server that answers requests which are signed with
// the key that the local server lends to players. With a database, what clients put there outlasts the server.

#include <fmt/format.h>

#include <map>
#include <mutex>

#include "core/containers.h"
#include "core/enctrypt_util.h"
#include "engine/draw/bitmap.h"
#include "server/database.h"
#include "server/front/web_server.h"
#include "sprays/my_oss_client.h"

class ObjectStore {
 public:
  // What the servers lend their clients.
  static constexpr auto kBucket = "images";
  static constexpr auto kId = "local";
  static constexpr auto kSecret = "secret";
  static constexpr auto kToken = "a+token/";

  // Port 0 stands for any free one. Without a database everything ends with the store.
  explicit ObjectStore(int port = 0, Database* database = nullptr)
      : myDatabase(database), myServer([this](auto& request) { return Serve(request); }, port) {}

  const std::string& Address() const { return myServer.Address(); }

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

  void SetSecret(std::string secret) {
    std::lock_guard lock(myMutex);
    mySecret = std::move(secret);
  }

  static constexpr std::string_view kPart = "objects";  // the part of the database that holds the objects

 private:
  static std::string PathOf(const std::string& name) { return fmt::format("/{}/{}", kBucket, name); }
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
    auto saved = myDatabase ? myDatabase->ReadRow(kPart, KeyOf(path)) : std::nullopt;
    return saved ? Text(*saved) : Text();
  }

  // A request is an address, a query and its signature: "/images/a.png?X-Amz-Date=…&X-Amz-Signature=…". The signature
  // covers all that stands before it.
  WebServer::Answer Serve(const WebServer::Request& request) {
    std::lock_guard lock(myMutex);
    constexpr std::string_view kSigned = "&X-Amz-Signature=";
    constexpr std::string_view kDated = "X-Amz-Date=";
    size_t mark = request.path.find('?');
    size_t signature = request.path.find(kSigned, mark);
    if (signature == request.path.npos) return {403, "unsigned"};

    auto path = request.path.substr(0, mark);
    auto query = request.path.substr(mark + 1, signature - mark - 1);
    size_t date = query.find(kDated);
    if (date == query.npos) return {403, "undated"};
    constexpr size_t kDateSize = 16;
    auto time = query.substr(date + kDated.size(), kDateSize);
    auto expected = MyOSSClient::Signature(mySecret, time, request.method, request.Header("Host"), path, query);
    if (request.path.substr(signature + kSigned.size()) != expected) return {403, "a wrong signature"};

    return request.method == "PUT" ? TakeObject(path, request.body) : GiveObject(path, query);
  }

  // All players have the same key, so nobody may replace what stands there, as a picture that has passed its review.
  // Who sends the same once more has missed the answer.
  WebServer::Answer TakeObject(const std::string& path, const std::string& bytes) {
    Text held = Read(path);
    if (!held.IsAbsent()) return held == bytes ? WebServer::Answer{} : WebServer::Answer{409, "the name is taken"};
    if (bytes.empty()) return {400, "an empty object"};
    if (!Write(path, bytes)) return {507, "it can't be saved"};
    myObjects[path] = bytes;
    return {};
  }

  WebServer::Answer GiveObject(const std::string& path, const std::string& query) {
    constexpr std::string_view kProcess = "x-image-process=";  // behind it the query names another size of the image
    Text bytes = Read(path);
    if (bytes.IsAbsent()) return {404, "no such object"};
    size_t process = query.find(kProcess);
    return {200,
            process == query.npos ? std::string(bytes) : Processed(bytes, query.substr(process + kProcess.size()))};
  }

  // The image in the size that `process` asks for. What is no image, as in tests, comes back behind that text.
  static std::string Processed(const std::string& bytes, const std::string& process) {
    try {
      // The text has ",w_" and the width, ",h_" and the height; commas are written as "%2C".
      auto side = [&](std::string_view name) { return std::stoi(process.substr(process.find(name) + name.size())); };
      return Bitmap::Decode(bytes).Scaled(side("%2Cw_"), side("%2Ch_")).Png();
    } catch (const std::exception&) {
      return process + ' ' + bytes;
    }
  }

  Database* myDatabase;
  std::mutex myMutex;
  std::string mySecret = kSecret;
  std::map<std::string, std::string> myObjects;
  WebServer myServer;
};
