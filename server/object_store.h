#pragma once
// An object storage for those who have signed for it. With a folder, what clients put there outlasts it.

#include <fmt/format.h>

#include <map>
#include <mutex>
#include <optional>

#include "core/enctrypt_util.h"
#include "engine/draw/bitmap.h"
#include "server/front/web_server.h"
#include "server/saved_files.h"
#include "sprays/my_oss_client.h"

class ObjectStore {
 public:
  // What the servers lend their clients.
  static constexpr auto kBucket = "images", kId = "local", kSecret = "secret", kToken = "a+token/";
  explicit ObjectStore(int port = 0, const std::filesystem::path& folder = {})
      : myFiles(folder.empty() ? std::nullopt : std::optional(SavedFiles(folder))),
        myServer([this](auto& request) { return Serve(request); }, port) {}

  const std::string& Address() const { return myServer.Address(); }
  void Put(const std::string& name, std::string bytes) {  // by the servers themselves
    std::lock_guard lock(myMutex);
    myObjects[PathOf(name)] = std::move(bytes);
  }
  void SaveToDisk(const std::string& name) {  // what they have put there outlasts it, too
    std::lock_guard lock(myMutex);
    auto found = myObjects.find(PathOf(name));
    if (found != myObjects.end() && myFiles) myFiles->Write(FileOf(found->first), found->second);
  }
  void RemoveFromDisk(const std::string& name) {  // it ends with them again
    std::lock_guard lock(myMutex);
    auto path = PathOf(name);
    if (Text bytes = myObjects.contains(path) ? Text() : Read(path); !bytes.IsAbsent()) myObjects[path] = bytes;
    if (myFiles) myFiles->Remove(FileOf(path));
  }
  Text Get(const std::string& name) {  // may be absent
    std::lock_guard lock(myMutex);
    return Read(PathOf(name));
  }
  void Remove(const std::string& name) {
    std::lock_guard lock(myMutex);
    myObjects.erase(PathOf(name));
    if (myFiles) myFiles->Remove(FileOf(PathOf(name)));
  }
  void SetSecret(std::string secret) {
    std::lock_guard lock(myMutex);
    mySecret = std::move(secret);
  }

 private:
  static std::string PathOf(const std::string& name) { return fmt::format("/{}/{}", kBucket, name); }
  static std::string FileOf(const std::string& path) { return "object_" + EnctryptUtil::Md5(path); }
  Text Read(const std::string& path) {
    if (auto held = myObjects.find(path); held != myObjects.end()) return held->second;
    Text kept;
    if (myFiles) myFiles->Read(FileOf(path), [&](std::string_view bytes) { kept = bytes; });
    return kept;
  }

  WebServer::Answer Serve(const WebServer::Request& request) {
    std::lock_guard lock(myMutex);
    constexpr std::string_view kSigned = "&X-Amz-Signature=", kDated = "X-Amz-Date=";
    size_t mark = request.path.find('?'), signature = request.path.find(kSigned, mark);
    if (signature == request.path.npos) return {403, "unsigned"};
    auto path = request.path.substr(0, mark);
    auto query = request.path.substr(mark + 1, signature - mark - 1);
    size_t date = query.find(kDated);
    if (date == query.npos) return {403, "undated"};
    auto time = query.substr(date + kDated.size(), 16);
    auto expected = MyOSSClient::Signature(mySecret, time, request.method, request.Header("Host"), path, query);
    if (request.path.substr(signature + kSigned.size()) != expected) return {403, "a wrong signature"};
    if (request.method == "PUT") {
      if (myFiles) myFiles->Write(FileOf(path), request.body);
      myObjects[path] = request.body;
      return WebServer::Answer{};
    }
    Text bytes = Read(path);
    if (bytes.IsAbsent()) return {404, "no such object"};
    size_t process = query.find("x-image-process=");
    return {200, process == query.npos ? std::string(bytes) : Processed(bytes, query.substr(process + 16))};
  }

  // In front of what is no image stands what was asked for.
  static std::string Processed(const std::string& bytes, const std::string& process) {
    try {
      auto side = [&](const char* name) { return std::stoi(process.substr(process.find(name) + 5)); };
      return Bitmap::Decode(bytes).Scaled(side("%2Cw_"), side("%2Ch_")).Png();
    } catch (const std::exception&) {
      return process + ' ' + bytes;
    }
  }

  std::optional<SavedFiles> myFiles;
  std::mutex myMutex;
  std::string mySecret = kSecret;
  std::map<std::string, std::string> myObjects;
  WebServer myServer;
};
