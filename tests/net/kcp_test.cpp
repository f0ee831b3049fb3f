#include "net/kcp.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

namespace {

using Buffer = std::vector<uint8_t>;

struct End : Kcp::Owner {
  Kcp kcp;
  std::vector<Buffer> out;
  Buffer stream;
  End(Kcp::Settings settings, uint32_t conversation = 0x01020304) : kcp(conversation, settings, *this) {}
  void SendToPeer(Bytes datagram) override { out.emplace_back(datagram.begin(), datagram.end()); }
  void OnStream(Bytes data) override { stream.insert(stream.end(), data.begin(), data.end()); }
  std::vector<Buffer> Flush(uint32_t now) {
    kcp.Flush(now);
    return std::exchange(out, {});
  }
};

Buffer Segment(uint8_t command, uint32_t number, uint32_t expected, std::string_view data = {}, uint8_t fragments = 0,
               uint8_t window = 128) {
  Buffer bytes{4, 3, 2, 1, command, fragments, window, 0, 7, 0, 0, 0};
  for (uint32_t value : {number, expected, static_cast<uint32_t>(data.size())})
    for (int i = 0; i < 4; ++i) bytes.push_back(static_cast<uint8_t>(value >> 8 * i));
  bytes.insert(bytes.end(), data.begin(), data.end());
  return bytes;
}

Buffer Random(size_t size, std::mt19937& random) {
  Buffer bytes(size);
  for (auto& byte : bytes) byte = static_cast<uint8_t>(random());
  return bytes;
}

struct Line {
  Kcp::Settings settings;
  int lost, doubled;  // of a hundred datagrams
};
class KcpOverLine : public testing::TestWithParam<Line> {};

TEST_P(KcpOverLine, BothStreamsArriveWhole) {
  auto& line = GetParam();
  std::mt19937 random(1);
  End ends[2] = {line.settings, line.settings};
  Buffer sent[2];
  std::multimap<int, std::pair<int, Buffer>> onTheWay;  // by time of arrival: to whom, what
  auto chance = [&](int percent) { return static_cast<int>(random() % 100) < percent; };

  const uint32_t start = 0xFFFFFE00;  // the clock wraps soon
  int ms = 0;
  auto arrived = [&] { return ends[0].stream == sent[1] && ends[1].stream == sent[0]; };
  auto done = [&](uint32_t now) {
    return arrived() && !ends[0].kcp.TimeToNextFlush(now) && !ends[1].kcp.TimeToNextFlush(now);
  };
  for (; ms < 60'000 && (ms < 500 || !done(start + static_cast<uint32_t>(ms))); ++ms) {
    uint32_t now = start + static_cast<uint32_t>(ms);
    for (int i : {0, 1}) {
      if (ms < 500 && ms % 50 == 0) {
        auto record = Random(ms % 100 ? 100 : 65'000, random);
        ends[i].kcp.Send(record);
        sent[i].insert(sent[i].end(), record.begin(), record.end());
      }
      for (; !onTheWay.empty() && onTheWay.begin()->first <= ms; onTheWay.erase(onTheWay.begin())) {
        auto& [to, datagram] = onTheWay.begin()->second;
        EXPECT_TRUE(ends[to].kcp.ReceiveDatagram(datagram, now));
      }
      for (auto& datagram : ends[i].Flush(now)) {
        EXPECT_LE(datagram.size(), static_cast<size_t>(line.settings.mtu));
        int copies = 0;
        if (!chance(line.lost)) copies = chance(line.doubled) ? 2 : 1;
        for (; copies > 0; --copies)
          onTheWay.emplace(ms + 20 + static_cast<int>(random() % 20), std::pair(1 - i, datagram));
      }
    }
  }
  EXPECT_TRUE(arrived());
  EXPECT_LT(ms, line.settings.congestionWindow ? 40'000 : 5'000);
}

INSTANTIATE_TEST_SUITE_P(Lines, KcpOverLine,
                         testing::Values(Line{{.mtu = 450}, 10, 10}, Line{{.mtu = 1400}, 30, 0},
                                         Line{{.mtu = 450, .fastResend = 0}, 10, 10},
                                         Line{{.mtu = 450, .congestionWindow = true}, 2, 10}));

TEST(Kcp, SpeaksTheProtocolToTheByte) {
  End end({});
  EXPECT_EQ(end.Flush(7)[0], (Buffer{4, 3, 2, 1, 83, 0, 0, 2, 7, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}))
      << "asks for the peer's window until it's known";
  EXPECT_TRUE(end.Flush(8).empty());
  EXPECT_TRUE(end.kcp.ReceiveDatagram(Segment(84, 0, 0), 9));
  end.kcp.Send(Buffer{'a', 'b'});
  EXPECT_EQ(end.Flush(7)[0],
            (Buffer{4, 3, 2, 1, 81, 0, 0, 2, 7, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 2, 0, 0, 0, 'a', 'b'}));

  // A message in fragments, out of order and doubled, with an acknowledgement in the same datagram.
  auto later = Segment(81, 1, 1, "d", 0);
  auto first = Segment(81, 0, 1, "c", 1);
  later.insert(later.end(), later.begin(), later.end());
  later.insert(later.end(), first.begin(), first.end());
  EXPECT_TRUE(end.kcp.ReceiveDatagram(later, 10));
  EXPECT_EQ(end.stream, (Buffer{'c', 'd'}));
  auto answer = end.Flush(11);
  ASSERT_EQ(answer.size(), 1u);
  EXPECT_EQ(answer[0].size(), 3 * 24u);
  EXPECT_EQ(Buffer(answer[0].begin() + 48, answer[0].end()),
            (Buffer{4, 3, 2, 1, 82, 0, 0, 2, 7, 0, 0, 0, 0, 0, 0, 0, 2, 0, 0, 0, 0, 0, 0, 0}));
  EXPECT_FALSE(end.kcp.TimeToNextFlush(12).has_value());
}

TEST(Kcp, KeepsToThePeersWindow) {
  End end({.mtu = 25});
  end.kcp.ReceiveDatagram(Segment(84, 0, 0, {}, 0, 2), 0);
  end.kcp.Send(Buffer(5, 'x'));
  EXPECT_EQ(end.Flush(0).size(), 2u);
  end.kcp.ReceiveDatagram(Segment(82, 1, 2, {}, 0, 0), 1);  // both arrived, but now it's full
  EXPECT_TRUE(end.kcp.TimeToNextFlush(1).has_value());
  EXPECT_EQ(end.Flush(1)[0][4], 83);
  EXPECT_TRUE(end.Flush(2).empty());
  end.kcp.ReceiveDatagram(Segment(84, 0, 2), 3);
  EXPECT_EQ(end.Flush(3).size(), 3u);
}

TEST(Kcp, SendsAgainWhatLaterSegmentsHaveOvertaken) {
  End end({.mtu = 25});
  end.kcp.ReceiveDatagram(Segment(84, 0, 0), 0);
  end.kcp.Send(Buffer(4, 'x'));
  end.Flush(7);
  end.kcp.ReceiveDatagram(Segment(82, 1, 0), 8);
  EXPECT_TRUE(end.Flush(8).empty());
  end.kcp.ReceiveDatagram(Segment(82, 2, 0), 9);
  auto again = end.Flush(9);
  ASSERT_EQ(again.size(), 1u);
  EXPECT_EQ(again[0][12], 0);
}

TEST(Kcp, RefusesWhatIsNotOfItsConversation) {
  End end({}), other({}, 5);
  EXPECT_FALSE(other.kcp.ReceiveDatagram(Segment(81, 0, 0, "x"), 0));
  auto cut = Segment(81, 0, 0, "xyz");
  cut.pop_back();
  EXPECT_FALSE(end.kcp.ReceiveDatagram(cut, 0));
  EXPECT_FALSE(end.kcp.ReceiveDatagram(Segment(82, 0, 1), 0)) << "nothing was sent that could have arrived";
  EXPECT_TRUE(end.kcp.ReceiveDatagram(Segment(82, 0xFFFFFFFF, 0), 0));
  EXPECT_TRUE(end.kcp.ReceiveDatagram(Segment(81, 512, 0, "x"), 0)) << "beyond the window: left out, not acknowledged";
  EXPECT_TRUE(end.Flush(0).empty());
  EXPECT_EQ(end.stream.size() + other.stream.size(), 0u);
  EXPECT_FALSE(Kcp::NewConversationIn(Segment(81, 1, 0)));
  EXPECT_EQ(Kcp::NewConversationIn(Segment(83, 0, 0)), 0x01020304u);
}

}  // namespace
