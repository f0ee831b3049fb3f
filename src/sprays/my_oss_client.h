#pragma once
// Loads and stores files in one bucket of an object storage, with credentials that the servers lend for a while. Its
// owner calls Update in each frame, which runs the callbacks:
//
//   myClient.GetObjectAsync("remote_7.png", "image/resize,m_fixed,w_64,h_64", [=](auto& error, auto& bytes) { ... });
//
// It speaks the protocol that most storages understand: web addresses that carry a signature (version 4).

#include <functional>
#include <list>
#include <string_view>

#include "core/callback.h"
#include "core/containers.h"
#include "engine/web.h"

class MyOSSClient {
 public:
  // `error` is empty on success. `bytes` is what was downloaded, and empty in all other cases.
  using Callback = ::Callback<void(const std::string& error, const std::string& bytes)>;

  MyOSSClient(Text endpoint, Text bucket, Text accessKeyId, Text accessKeySecret, Text securityToken)
      : myEndpoint(std::move(endpoint)), myBucket(std::move(bucket)) {
    SwitchCredentials(std::move(accessKeyId), std::move(accessKeySecret), std::move(securityToken));
  }
  void SwitchCredentials(Text accessKeyId, Text accessKeySecret, Text securityToken);

  // `key` is the object's name. `process` tells the storage how to change an image before it sends it, such as to
  // resize it; may be empty. If the transfer can't even begin, the callback runs before these return.
  void GetObjectAsync(std::string_view key, std::string_view process, Callback callback);
  void PutObjectAsync(std::string_view key, std::string bytes, Callback callback);
  void Update();                           // Runs the callback of one finished transfer, if there is any.
  void Dispose() { myTransfers.clear(); }  // Ends all transfers. Their callbacks don't run.

  // The address by which "GET" or "PUT" reaches the object. It is valid until the device's midnight, and at least for
  // ten minutes. It begins with "https", unless the storage is on this very device. Throws if the endpoint is no
  // address.
  std::string SignedAddress(std::string_view method, std::string_view key, std::string_view process = {}) const;
  // The signature of a request that is sent at `time`, such as "20310203T040506Z". The parts of `query` must be in the
  // alphabetical order of their names.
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
