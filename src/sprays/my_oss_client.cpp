#include "sprays/my_oss_client.h"

#include <openssl/hmac.h>

#include <algorithm>

#include "core/log.h"
#include "core/time_manager.h"

namespace {

constexpr double kMostSeconds = 60;                // A transfer that takes longer has failed.
constexpr int64_t kLeastLife = 600;                // seconds for which an address is valid at least
constexpr std::string_view kRegion = "us-east-1";  // what a storage with only one region calls it

std::string Scope(std::string_view day) { return fmt::format("{}/{}/s3/aws4_request", day, kRegion); }

std::string Hex(std::string_view bytes) {
  std::string out;
  for (unsigned char byte : bytes) out += fmt::format("{:02x}", byte);
  return out;
}

std::string Sha256(std::string_view text) {
  unsigned char digest[EVP_MAX_MD_SIZE];
  unsigned size = 0;
  EVP_Digest(text.data(), text.size(), digest, &size, EVP_sha256(), nullptr);
  return {reinterpret_cast<char*>(digest), size};
}

std::string Hmac(std::string_view key, std::string_view text) {
  unsigned char digest[EVP_MAX_MD_SIZE];
  unsigned size = 0;
  HMAC(EVP_sha256(), key.data(), static_cast<int>(key.size()), reinterpret_cast<const unsigned char*>(text.data()),
       text.size(), digest, &size);
  return {reinterpret_cast<char*>(digest), size};
}

// The text as it can stand in a web address. The characters in `kept` stay as they are.
std::string Escaped(std::string_view text, std::string_view kept = {}) {
  std::string out;
  for (char c : text) {
    bool letter = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9');
    if (letter || std::string_view("-._~").find(c) != kept.npos || kept.find(c) != kept.npos)
      out += c;
    else
      out += fmt::format("%{:02X}", static_cast<unsigned char>(c));
  }
  return out;
}

// For how many seconds an address is valid that is made now: until the device's midnight, but at least for some
// minutes, so that a transfer just before midnight can still begin.
int64_t LifeOfAddress(int64_t now) {
  int64_t sinceMidnight = TimeManager::ToDateTime(TimeManager::ToClientLocalTime(now)).ticks % DateTime::kTicksPerDay;
  return std::max((DateTime::kTicksPerDay - sinceMidnight) / DateTime::kTicksPerSecond, kLeastLife);
}

}  // namespace

void MyOSSClient::SwitchCredentials(Text accessKeyId, Text accessKeySecret, Text securityToken) {
  myAccessKeyId = std::move(accessKeyId);
  myAccessKeySecret = std::move(accessKeySecret);
  mySecurityToken = std::move(securityToken);
}

// The storage reckons the same signature from the request that it gets, so each of these texts is prescribed.
std::string MyOSSClient::Signature(std::string_view secret, std::string_view time, std::string_view method,
                                   std::string_view host, std::string_view path, std::string_view query) {
  auto day = time.substr(0, time.find('T'));
  auto request = fmt::format("{}\n{}\n{}\nhost:{}\n\nhost\nUNSIGNED-PAYLOAD", method, path, query, host);
  // The key for this day and storage is made from the secret in steps, of which each is the key of the next one.
  std::string key = "AWS4" + std::string(secret);
  for (auto part : {day, kRegion, std::string_view("s3"), std::string_view("aws4_request")}) key = Hmac(key, part);
  return Hex(Hmac(key, fmt::format("AWS4-HMAC-SHA256\n{}\n{}\n{}", time, Scope(day), Hex(Sha256(request)))));
}

std::string MyOSSClient::SignedAddress(std::string_view method, std::string_view key, std::string_view process) const {
  std::string_view host = myEndpoint;
  bool asksForHttp = host.starts_with("http://");
  if (auto scheme = host.find("://"); scheme != host.npos) host.remove_prefix(scheme + 3);
  while (host.ends_with('/')) host.remove_suffix(1);
  if (host.empty() || host.find_first_of("/?#@ ") != host.npos || myBucket.empty() || key.empty())
    throw AccessError(fmt::format("no object storage at \"{}\" for \"{}\" in \"{}\"", myEndpoint, key, myBucket));

  // The bucket is written before the storage's host name. If the storage has only a number, such as 127.0.0.1, the
  // bucket stands in the path.
  bool isNumber = host.find_first_not_of("0123456789.:") == host.npos;
  std::string bucketHost = isNumber ? std::string(host) : myBucket + '.' + std::string(host);
  std::string path = (isNumber ? '/' + Escaped(myBucket) : "") + '/' + Escaped(key, "/");

  int64_t now = TimeManager::GetTime();
  auto time = TimeManager::ToDateTime(now).ToString("yyyyMMddTHHmmssZ");
  auto credential = myAccessKeyId + '/' + Scope(time.substr(0, 8));
  auto query = fmt::format("X-Amz-Algorithm=AWS4-HMAC-SHA256&X-Amz-Credential={}&X-Amz-Date={}&X-Amz-Expires={}",
                           Escaped(credential), time, LifeOfAddress(now));
  if (!mySecurityToken.empty()) query += "&X-Amz-Security-Token=" + Escaped(mySecurityToken);
  query += "&X-Amz-SignedHeaders=host";
  if (!process.empty()) query += "&x-image-process=" + Escaped(process);
  bool isThisDevice = isNumber && host.starts_with("127.");
  auto scheme = asksForHttp && isThisDevice ? "http" : "https";  // Unencrypted transfers are only safe on the device.
  return fmt::format("{}://{}{}?{}&X-Amz-Signature={}", scheme, bucketHost, path, query,
                     Signature(myAccessKeySecret, time, method, bucketHost, path, query));
}

// `request` makes the WebRequest. If it throws, the callback gets the error at once.
template <class F>
void MyOSSClient::Start(Callback callback, F request) {
  try {
    myTransfers.push_back({request(), callback});
  } catch (const std::exception& error) {
    callback(error.what(), /*bytes=*/{});
  }
}

void MyOSSClient::GetObjectAsync(std::string_view key, std::string_view process, Callback callback) {
  Start(std::move(callback), [&] {
    auto address = SignedAddress("GET", key, process);
    LogUtils::Debug("oss client www get:{}", address.substr(0, address.find('?')));  // What follows lets anybody in.
    return WebRequest::Get(std::move(address), kMostSeconds);
  });
}

void MyOSSClient::PutObjectAsync(std::string_view key, std::string bytes, Callback callback) {
  Start(std::move(callback),
        [&] { return WebRequest::Put(SignedAddress("PUT", key), std::move(bytes), kMostSeconds); });
}

// Called in each frame. Tells of one finished transfer at a time.
void MyOSSClient::Update() {
  auto isDone = [](auto& transfer) { return transfer.request.IsDone(); };
  auto done = std::find_if(myTransfers.begin(), myTransfers.end(), isDone);
  if (done == myTransfers.end()) return;
  Transfer finished = std::move(*done);  // Its callback may start or dispose of others.
  myTransfers.erase(done);
  auto& answer = finished.request.Answer();
  finished.callback(answer.error, answer.IsError() ? std::string() : answer.body);
}
