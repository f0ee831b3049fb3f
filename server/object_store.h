#pragma once
// An object storage for those who have signed for it. With a folder, what clients put there outlasts it.

#include <fmt/format.h>

#include <map>
#include <mutex>

#include "core/enctrypt_util.h"
#include "engine/draw/bitmap.h"
#include "engine/files.h"
#include "server/front/web_server.h"
#include "sprays/my_oss_client.h"

class ObjectStore {
 public:
  // What the servers lend their clients.
  static constexpr auto kBucket = "images", kId = "local", kSecret = "secret", kToken = "a+token/";
  explicit ObjectStore(int port = 0, std::string folder = {})
      : myFolder(std::move(folder)), myServer([this](auto& request) { return Serve(request); }, port) {}

  const std::string& Address() const { return myServer.Address(); }
  void Put(const std::string& name, std::string bytes) {  // by the servers themselves
    std::lock_guard lock(myMutex);
    myObjects[fmt::format("/{}/{}", kBucket, name)] = std::move(bytes);
  }
  void Keep(const std::string& name) {  // what they have put there outlasts it, too
    std::lock_guard lock(myMutex);
    auto found = myObjects.find(fmt::format("/{}/{}", kBucket, name));
    if (found != myObjects.end() && !myFolder.empty()) Files::Write(FileOf(found->first), found->second);
  }
  Text Get(const std::string& name) {  // may be absent
    std::lock_guard lock(myMutex);
    return Read(fmt::format("/{}/{}", kBucket, name));
  }
  void SetSecret(std::string secret) {
    std::lock_guard lock(myMutex);
    mySecret = std::move(secret);
  }

 private:
  std::string FileOf(const std::string& path) const { return myFolder + "/object_" + EnctryptUtil::Md5(path); }
  Text Read(const std::string& path) {
    return myObjects.contains(path) ? Text(myObjects[path]) : myFolder.empty() ? Text() : Files::Read(FileOf(path));
  }

  WebServer::Answer Serve(const WebServer::Request& request) {
    std::lock_guard lock(myMutex);
    size_t mark = request.path.find('?'), signature = request.path.find("&X-Amz-Signature=");
    if (signature == request.path.npos) return {403, "unsigned"};
    auto path = request.path.substr(0, mark), query = request.path.substr(mark + 1, signature - mark - 1);
    auto time = query.substr(query.find("X-Amz-Date=") + 11, 16);
    auto expected = MyOSSClient::Signature(mySecret, time, request.method, request.Header("Host"), path, query);
    if (request.path.substr(signature + 17) != expected) return {403, "a wrong signature"};
    if (request.method == "PUT") {
      if (!myFolder.empty()) Files::Write(FileOf(path), request.body);
      return myObjects[path] = request.body, WebServer::Answer{};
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

  const std::string myFolder;
  std::mutex myMutex;
  std::string mySecret = kSecret;
  std::map<std::string, std::string> myObjects;
  WebServer myServer;
};
