#pragma once
// An object storage in memory, for those who have signed for it.

#include <fmt/format.h>

#include <map>
#include <mutex>

#include "sprays/my_oss_client.h"
#include "server/front/web_server.h"

class ObjectStore {
 public:
  // What the servers lend their clients.
  static constexpr auto kBucket = "images", kId = "local", kSecret = "secret", kToken = "a+token/";
  explicit ObjectStore(int port = 0) : myServer([this](auto& request) { return Serve(request); }, port) {}

  const std::string& Address() const { return myServer.Address(); }
  void Put(const std::string& name, std::string bytes) {  // by the servers themselves
    std::lock_guard lock(myMutex);
    myObjects[fmt::format("/{}/{}", kBucket, name)] = std::move(bytes);
  }
  std::string Get(const std::string& name) {
    std::lock_guard lock(myMutex);
    return myObjects.at(fmt::format("/{}/{}", kBucket, name));
  }
  void SetSecret(std::string secret) {
    std::lock_guard lock(myMutex);
    mySecret = std::move(secret);
  }

 private:
  WebServer::Answer Serve(const WebServer::Request& request) {
    std::lock_guard lock(myMutex);
    size_t mark = request.path.find('?'), signature = request.path.find("&X-Amz-Signature=");
    if (signature == request.path.npos) return {403, "unsigned"};
    auto path = request.path.substr(0, mark), query = request.path.substr(mark + 1, signature - mark - 1);
    auto time = query.substr(query.find("X-Amz-Date=") + 11, 16);
    auto expected = MyOSSClient::Signature(mySecret, time, request.method, request.Header("Host"), path, query);
    if (request.path.substr(signature + 17) != expected) return {403, "a wrong signature"};
    if (request.method == "PUT") return myObjects[path] = request.body, WebServer::Answer{};
    auto found = myObjects.find(path);
    if (found == myObjects.end()) return {404, "no such object"};
    // Images aren't changed; what was asked for is told in front of them.
    size_t process = query.find("x-image-process=");
    return {200, (process == query.npos ? "" : query.substr(process + 16) + ' ') + found->second};
  }

  std::mutex myMutex;
  std::string mySecret = kSecret;
  std::map<std::string, std::string> myObjects;
  WebServer myServer;
};
