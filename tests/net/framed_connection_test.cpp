#include "net/framed_connection.h"

#include <gtest/gtest.h>

#include "protocol/records.h"

namespace {

using Buffer = std::vector<uint8_t>;
using Type = NetCore::NetMessageType;

struct Wire : NetSocket {
  Buffer sent;
  void Connect(std::weak_ptr<Owner>, const std::string&, int) override {}
  void Send(Bytes head, Bytes body) override {
    sent.insert(sent.end(), head.begin(), head.end());
    sent.insert(sent.end(), body.begin(), body.end());
  }
  void Close() override {}
};

struct Connection : FramedConnection {
  std::vector<NetCore::NetMessage> heard;
  Connection(Role end, std::shared_ptr<Wire> wire) : FramedConnection(end, std::move(wire), 65536) {}
  void Deliver(NetCore::NetMessage msg, size_t) override { heard.push_back(std::move(msg)); }
};

struct Frames : testing::Test {
  std::shared_ptr<Wire> fromClient = std::make_shared<Wire>(), fromServer = std::make_shared<Wire>();
  Connection client{FramedConnection::Role::Client, fromClient}, server{FramedConnection::Role::Server, fromServer};
  Frames() { RegisterProtocolRecords(); }
  static Ref<StringMsg> Said(const std::string& text) {
    auto msg = New<StringMsg>();
    msg->Val = text;
    return msg;
  }
};

TEST_F(Frames, AreAsTheServersReadAndWriteThem) {
  client.SendFrame(203, 0x200000D, 5, nullptr);
  EXPECT_EQ(fromClient->sent, (Buffer{0xF0, 0xF0, 0, 0, 203, 0, 0, 0, 0x0D, 0, 0, 2, 5, 0, 0, 0}));
  EXPECT_EQ(server.OnData(fromClient->sent), 16);
  EXPECT_EQ(server.heard.at(0).handle, 203);
  EXPECT_EQ(server.heard.at(0).msgTagType, 0x200000D);
  EXPECT_EQ(server.heard.at(0).session, 5);

  server.SendFrame(0, 13, 1, nullptr);
  EXPECT_EQ(fromServer->sent, (Buffer{0xF0, 0xF0, 0, 0, 13, 0, 0, 0, 1, 0, 0, 0}));
}

TEST_F(Frames, AreReadOnceTheyAreWhole) {
  server.SendFrame(0, 11000, 0, Said("a").get());
  server.SendFrame(0, 11001, 0, nullptr);
  auto bytes = fromServer->sent;
  size_t both = bytes.size();
  server.SendFrame(0, 11002, 0, Said("b").get());
  for (size_t more = 0; both + more < fromServer->sent.size(); ++more) {
    client.heard.clear();
    EXPECT_EQ(client.OnData(Bytes(fromServer->sent).first(both + more)), static_cast<int64_t>(both));
    EXPECT_EQ(client.heard.size(), 2u);
  }
  EXPECT_EQ(client.heard[0].data.To<StringMsg>().Val, "a");
  EXPECT_FALSE(client.heard[1].data);
}

TEST_F(Frames, AnUnreadableBodyCostsOnlyItsOwnFrame) {
  int32_t reply = NetCore::Tag(0x800002, 0, NetCore::TAG_SIGN::REPLY);
  for (int32_t tag : {11000, reply, 11001}) {
    fromServer->sent.clear();
    server.SendFrame(0, tag, 0, Said("text").get());
    if (tag != 11001) {  // a list longer than the frame
      fromServer->sent.back() = 0;
      fromServer->sent[15] = 0xDD;
    }
    EXPECT_EQ(client.OnData(fromServer->sent), static_cast<int64_t>(fromServer->sent.size()));
  }
  ASSERT_EQ(client.heard.size(), 2u);
  EXPECT_EQ(client.heard[0].msgTagType, reply);
  EXPECT_EQ(client.heard[0].session, NetCore::ErrCode::ERR_INVALID_DATA);
  EXPECT_EQ(client.heard[1].data.To<StringMsg>().Val, "text");

  // Whoever sent such a request is waiting for its answer.
  int32_t request = NetCore::Tag(2001, 0, NetCore::TAG_SIGN::REQUEST);
  client.SendFrame(7, request, 0x800003, Said("text").get());
  fromClient->sent.back() = 0;
  fromClient->sent[19] = 0xDD;
  server.OnData(fromClient->sent);
  ASSERT_EQ(server.heard.size(), 1u);
  EXPECT_EQ(server.heard[0].session, 0x800003);
  EXPECT_FALSE(server.heard[0].data);
}

TEST_F(Frames, AWrongMagicOrAnImpossibleLengthBreaksTheConnection) {
  for (auto bad : {Buffer{0xF0, 0xF1, 0, 0}, Buffer{0xF0, 0xF0, 0xFF, 0xFF}}) {
    client.heard.clear();
    fromServer->sent.clear();
    server.SendFrame(0, 11000, 0, nullptr);
    bad.resize(12);
    fromServer->sent.insert(fromServer->sent.end(), bad.begin(), bad.end());
    EXPECT_EQ(client.OnData(fromServer->sent), -1);
    EXPECT_EQ(client.heard.size(), 1u) << "what came before counts";
  }
}

TEST_F(Frames, RefuseARecordThatDoesNotFit) {
  EXPECT_TRUE(client.SendFrame(1, 1000, 0, Said(std::string(65'529, 'x')).get()));
  EXPECT_EQ(fromClient->sent.size(), 16 + 65'535u);
  fromClient->sent.clear();
  EXPECT_FALSE(client.SendFrame(1, 1000, 0, Said(std::string(65'530, 'x')).get()));
  EXPECT_TRUE(fromClient->sent.empty());

  // A client reads frames of up to 65,536 bytes.
  EXPECT_TRUE(server.SendFrame(0, 1000, 0, Said(std::string(65'518, 'x')).get()));
  EXPECT_EQ(fromServer->sent.size(), 65'536u);
  EXPECT_FALSE(server.SendFrame(0, 1000, 0, Said(std::string(65'519, 'x')).get()));
}

}  // namespace
