#pragma once
// One bucket of an object storage, by credentials that the servers lend for a while. Whoever owns the client
// calls Update each frame, which hands out what has come:
//
//   myClient.GetObjectAsync("remote_7.png", "image/resize,m_fixed,w_64,h_64", [=](auto& error, auto& bytes) { ... });
//
// It speaks the protocol that most storages share: addresses signed by version 4 of its signature.

#include <functional>
#include <list>
#include <string_view>

#include "core/callback.h"
#include "core/containers.h"
#include "engine/web.h"

class MyOSSClient {
 public:
  // `error` is empty on success; only then a download has bytes.
  using Callback = ::Callback<void(const std::string& error, const std::string& bytes)>;

  MyOSSClient(Text endpoint, Text bucket, Text accessKeyId, Text accessKeySecret, Text securityToken)
      : myEndpoint(std::move(endpoint)), myBucket(std::move(bucket)) {
    SwitchCredentials(std::move(accessKeyId), std::move(accessKeySecret), std::move(securityToken));
  }
  void SwitchCredentials(Text accessKeyId, Text accessKeySecret, Text securityToken);

  // What can't even begin calls back at once. `process` tells the storage how to change an image; may be empty.
  void GetObjectAsync(std::string_view key, std::string_view process, Callback callback);
  void PutObjectAsync(std::string_view key, std::string bytes, Callback callback);
  void Update();                           // calls back for one result at most
  void Dispose() { myTransfers.clear(); }  // ends all that runs, without a call

  // Good for this method and object until midnight, at least for ten minutes. Always encrypted, but for a
  // storage on this very device. Throws without a usable endpoint.
  std::string SignedAddress(std::string_view method, std::string_view key, std::string_view process = {}) const;
  // Of a request at that time ("20310203T040506Z"); `query` is in the order of its names.
  static std::string Signature(std::string_view secret, std::string_view time, std::string_view method,
                               std::string_view host, std::string_view path, std::string_view query);

 private:
  struct Transfer {
    WebRequest request;
    Callback callback;
  };
  template <class F>
  void Start(Callback callback, F request);

  Text myEndpoint, myBucket, myAccessKeyId, myAccessKeySecret, mySecurityToken;
  std::list<Transfer> myTransfers;
};
