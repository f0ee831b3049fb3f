// The client of the storage for pictures and recordings, with the local server's storage.

#include "sprays/my_oss_client.h"

#include <gtest/gtest.h>

#include "core/time_manager.h"
#include "server/object_store.h"
#include "support/core.h"

namespace {

struct OssClient : testing::Test {
  TestClock clock{DateTime::Of(2031, 2, 3, 4, 5, 6)};
  ObjectStore store;
  static constexpr int32_t kPlayer = 7;
  const Text secret = store.SecretOf(kPlayer);
  MyOSSClient client{store.Address(), ObjectStore::kBucket, ToText(kPlayer), secret, ObjectStore::kToken};
  std::vector<std::string> results;

  OssClient() { TimeManager::HandleServerTime(DateTime::Now().TotalMilliseconds(), true); }

  MyOSSClient::Callback Note() {
    return [this](auto& error, auto& bytes) { results.push_back(error + "|" + bytes); };
  }
  // The results as they come, each with an Update of its own.
  std::vector<std::string> Wait(size_t count) {
    for (int i = 0; i < 20'000 && results.size() < count; ++i) {
      size_t before = results.size();
      client.Update();
      EXPECT_LE(results.size(), before + 1);
      usleep(500);
    }
    return std::exchange(results, {});
  }
  using Results = std::vector<std::string>;
};

TEST_F(OssClient, GetsWhatWasPut) {
  std::string image(150'000, '\x7f');
  client.PutObjectAsync("a b/ü+.png", image, Note());
  EXPECT_EQ(Wait(1), Results{"|"});
  client.GetObjectAsync("a b/ü+.png", "image/resize,m_fixed,w_64,h_64", Note());
  EXPECT_EQ(Wait(1), Results{"|image%2Fresize%2Cm_fixed%2Cw_64%2Ch_64 " + image});
  // Uploads that begin in the same instant are told apart.
  for (auto name : {"1", "2", "3"}) client.PutObjectAsync(name, name, Note());
  EXPECT_EQ(Wait(3), Results({"|", "|", "|"}));
}

TEST(WebServer, FindsHeadersInAnyCapitals) {
  WebServer::Request request{.headers = "X-Content-Length: 1\r\ncontent-LENGTH:5\r\nhost:\t a \r\n"};
  EXPECT_EQ(request.Header("Content-Length"), "5");
  EXPECT_EQ(request.Header("Host"), "a ");
  EXPECT_EQ(request.Header("Length"), "");
}

TEST_F(OssClient, TellsWhatFailed) {
  client.GetObjectAsync("none", {}, Note());
  EXPECT_EQ(Wait(1), Results{"HTTP status 404|"});
  // Another player's key.
  client.SwitchCredentials(ToText(kPlayer + 1), secret, ObjectStore::kToken);
  client.PutObjectAsync("1", "1", Note());
  EXPECT_EQ(Wait(1), Results{"HTTP status 403|"});
  client.SwitchCredentials(ToText(kPlayer), secret, ObjectStore::kToken);
  client.PutObjectAsync("1", "1", Note());
  EXPECT_EQ(Wait(1), Results{"|"});

  MyOSSClient("", ObjectStore::kBucket, "", "", "").GetObjectAsync("1", {}, Note());
  EXPECT_EQ(results, Results{"no object storage at \"\" for \"1\" in \"images\"|"});
}

TEST_F(OssClient, NobodyFillsOrHoldsUpTheStorage) {
  // No client asks for so large a picture, and none uploads so much.
  store.Put("picture.png", Bitmap(16, 16, {255, 0, 0}).Png());
  client.GetObjectAsync("picture.png", "image/resize,m_fixed,w_8000,h_8000", Note());
  EXPECT_EQ(Wait(1), Results{"HTTP status 400|"});
  client.PutObjectAsync("large", std::string(2 << 20, 'x'), Note());
  EXPECT_EQ(Wait(1), Results{"HTTP status 413|"});

  // Of what his server doesn't keep, a player has only the newest here. Others don't lose theirs by that.
  store.TakeUpload(kPlayer + 1, ObjectStore::PathOf("another's"), "1");
  for (auto name : {"1", "2", "3", "4", "5"}) {
    client.PutObjectAsync(name, name, Note());
    EXPECT_EQ(Wait(1), Results{"|"});
    if (name == std::string_view("1")) store.KeepUpload("1");
  }
  client.PutObjectAsync("6", "6", Note());
  EXPECT_EQ(Wait(1), Results{"|"});
  EXPECT_EQ(store.Get("1"), "1");
  EXPECT_TRUE(store.Get("2").IsAbsent());
  EXPECT_EQ(store.Get("3"), "3");
  EXPECT_EQ(store.Get("another's"), "1");
}

TEST_F(OssClient, CallsNobodyOnceItIsDisposed) {
  client.PutObjectAsync("1", "1", Note());
  client.GetObjectAsync("1", {}, Note());
  client.Dispose();
  client.PutObjectAsync("2", "2", Note());
  EXPECT_EQ(Wait(1), Results{"|"});
  client.Update();
  EXPECT_EQ(results, Results{});
}

TEST_F(OssClient, SignsAddressesThatLastUntilMidnight) {
  setenv("TZ", "UTC", 1);
  tzset();
  auto at = [&](DateTime time) { TimeManager::HandleServerTime(time.TotalMilliseconds(), true); };
  auto life = [](const std::string& address) { return std::atoi(address.c_str() + address.find("Expires=") + 8); };
  at(DateTime::Of(2013, 5, 24));
  // The example that the signature was published with.
  MyOSSClient example("http://s3.amazonaws.com/", "examplebucket", "AKIAIOSFODNN7EXAMPLE",
                      "wJalrXUtnFEMI/K7MDENG/bPxRfiCYEXAMPLEKEY", "");
  EXPECT_EQ(example.SignedAddress("GET", "test.txt"),
            "https://examplebucket.s3.amazonaws.com/test.txt?X-Amz-Algorithm=AWS4-HMAC-SHA256&X-Amz-Credential="
            "AKIAIOSFODNN7EXAMPLE%2F20130524%2Fus-east-1%2Fs3%2Faws4_request&X-Amz-Date=20130524T000000Z&"
            "X-Amz-Expires=86400&X-Amz-SignedHeaders=host&"
            "X-Amz-Signature=aeeed9bbccd4d02ee5c0109b86d86835f995330da4c265957d157751f604d404");
  at(DateTime::Of(2013, 5, 24, 23, 0, 0));
  EXPECT_EQ(life(example.SignedAddress("GET", "1")), 3600);
  at(DateTime::Of(2013, 5, 24, 23, 59, 50));
  EXPECT_EQ(life(example.SignedAddress("GET", "1")), 600);
  unsetenv("TZ");
  tzset();
}

}  // namespace
