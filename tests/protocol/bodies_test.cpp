/*
 * Pins the wire form of protocol records to the byte, along with the LZ4 wrapper, the seven-bit
 * number encoding and the lookup of names by code. Expected bytes stand as spaced hex; FromHex and
 * ToHex convert between that and real bytes, and Make builds the record that a row describes. The
 * Bodies tests read and write by the registered records, so their suite registers them once before
 * its first test. Damaged bodies must throw, while a body that starts with no known record reads
 * as none.
 */
#include <gtest/gtest.h>

#include "core/time_manager.h"
#include "protocol/binary_stream.h"
#include "protocol/err_code.h"
#include "protocol/mp_serializer.h"
#include "protocol/mp_serializer_lz4.h"
#include "protocol/msg_type.h"
#include "protocol/records.h"
#include "protocol/req_type.h"
#include "support/core.h"

namespace {

// Blanks are dropped first, so "fb 04" and "fb04" both give the bytes 0xfb and 0x04. A single
// digit left at the end is ignored, and empty text gives no bytes.
std::vector<uint8_t> FromHex(std::string_view text) {
  std::vector<uint8_t> bytes;
  std::string digits;
  for (char c : text)
    if (c != ' ') digits += c;
  for (size_t i = 0; i + 1 < digits.size(); i += 2)
    bytes.push_back(static_cast<uint8_t>(std::stoi(digits.substr(i, 2), nullptr, 16)));
  return bytes;
}
// The blank goes before each byte except the first, as text is empty only then. The result can
// thus be compared directly with the hex in the tables.
std::string ToHex(Bytes bytes) {
  std::string text;
  for (uint8_t byte : bytes) text += fmt::format("{}{:02x}", text.empty() ? "" : " ", byte);
  return text;
}

// The callback gets the record as T, before the return widens it to MySerializable, so it can set
// members that only T has.
template <class T, class Set>
Ref<MySerializable> Make(Set set) {
  auto record = New<T>();
  set(*record);
  return record;
}
template <class T>
Ref<MySerializable> Make() {
  return New<T>();
}

struct Bodies : testing::Test {
  static void SetUpTestSuite() { RegisterProtocolRecords(); }
};

TEST_F(Bodies, AreWrittenAndReadToTheByte) {
  // inner and derived stand outside the table because several rows nest them in other records.
  auto inner = New<TestPP>();
  inner->xxx = 5;
  auto derived = New<TestParent>();
  derived->xxx = 1;
  derived->sss = 2;
  // A body is the type code in two bytes, low byte first, then a MessagePack array of the members.
  // TestPP with xxx = 1 is 32 00 (code 50), 91 (an array of one), 01. A nested record brings its
  // own type code, and a null one is just 00 00. Numbers take their shortest form: 200 needs cc
  // c8, -1 fits in ff, and -33 is the first negative that needs d0.
  const std::pair<Ref<MySerializable>, const char*> table[] = {
      {Make<TestPP>([](auto& r) { r.xxx = 1; }), "32 00 91 01"},
      {derived, "33 00 93 01 02 00 00"},
      {Make<TestParent>([&](auto& r) {
         r.xxx = 1;
         r.sss = 2;
         r.pp = inner;
       }),
       "33 00 93 01 02 32 00 91 05"},
      {Make<TestSub>([&](auto& r) {
         // pp holds a TestParent here, and its own code 33 00 goes out with it, so the reader can
         // make the same class again.
         r.iii = 3;
         r.pp = derived;
       }),
       "34 00 92 03 33 00 93 01 02 00 00"},
      {Make<RequestData>(), "b9 04 90"},
      {Make<GameRequestData>(), "bd 04 91 00"},
      {Make<IntRequest>([](auto& r) { r.Val = 200; }), "2c 23 91 cc c8"},
      {Make<IntRequest>([](auto& r) { r.Val = -1; }), "2c 23 91 ff"},
      {Make<IntRequest>([](auto& r) { r.Val = 70000; }), "2c 23 91 ce 00 01 11 70"},
      {Make<IntRequest>([](auto& r) { r.Val = -33; }), "2c 23 91 d0 df"},
      {Make<IntRequest>([](auto& r) { r.Val = -129; }), "2c 23 91 d1 ff 7f"},
      {Make<IntRequest>([](auto& r) { r.Val = INT32_MIN; }), "2c 23 91 d2 80 00 00 00"},
      {Make<UIntRequest>([](auto& r) { r.Val = 4000000000; }), "2d 23 91 ce ee 6b 28 00"},
      {Make<LongRequest>([](auto& r) { r.Val = int64_t{1} << 32; }), "2e 23 91 cf 00 00 00 01 00 00 00 00"},
      {Make<LongRequest>([](auto& r) { r.Val = INT64_MIN; }), "2e 23 91 d3 80 00 00 00 00 00 00 00"},
      {Make<BoolRequest>([](auto& r) { r.Val = true; }), "28 23 91 c3"},
      {Make<FloatMsg>([](auto& r) { r.Val = 1; }), "45 23 91 3f 80 00 00"},
      {Make<IntBoolRequest>([](auto& r) { r.Val = 300; }), "39 23 92 cd 01 2c c2"},
      {Make<IntStringRequest>([](auto& r) {
         // Two members give 92; the text carries its length in its first byte, a2 for two
         // characters.
         r.Int = 7;
         r.Str = "ab";
       }),
       "fc 05 92 07 a2 61 62"},
      {Make<StringRequest>([](auto& r) { r.Val = ""; }), "29 23 91 a0"},
      {Make<StringRequest>(), "29 23 91 c0"},
      {Make<IntArrayRequest>(), "33 23 91 90"},
      {Make<IntArrayRequest>([](auto& r) { r.ValArray = Absent; }), "33 23 91 c0"},
      {Make<StringIntListRequest>(), "e7 05 92 90 c0"},
      {Make<IntDictMsg>([](auto& r) { r.Dict = {{1, 2}, {300, -1}}; }), "57 05 91 82 01 02 cd 01 2c ff"},
      {Make<DecimalMsg>([](auto& r) { r.Val = Decimal::Parse("-12.50"); }), "b3 05 91 a6 2d 31 32 2e 35 30"},
      {Make<ObjListWithIntResponse>([](auto& r) { r.IntVal = 3; }), "4b 06 92 90 03"},
      {Make<ObjListMsg>([&](auto& r) { r.ValList = {inner, nullptr}; }), "35 06 91 92 32 00 91 05 00 00"},
  };
  // Each row is tested both ways. Reading the bytes back catches a member that is written properly
  // but lost or misplaced by the reader.
  for (auto& [record, hex] : table) {
    EXPECT_EQ(ToHex(MPSerializer::SerializeUnsafe(record.get())), hex);
    auto read = MPSerializer::Deserialize(FromHex(hex));
    EXPECT_TRUE(SameRecord(read.get(), record.get())) << hex;
  }
}

TEST_F(Bodies, ReadersTakeWhatOtherVersionsSend) {
  auto read = [](const char* hex) { return MPSerializer::Deserialize(FromHex(hex)); };
  EXPECT_EQ(read("fb 04 93 05 a1 78 c0").To<IntMsg>().Val, 5);  // more members
  EXPECT_EQ(read("fb 04 dc 00 01 05 ff").To<IntMsg>().Val, 5);  // a longer header, bytes behind the body
  EXPECT_EQ(read("fb 04 90").To<IntMsg>().Val, 0);              // none
  // With no members sent the list is absent. That differs from a newly made IntArrayRequest, whose
  // empty list goes out as 90 in the table above.
  EXPECT_TRUE(read("33 23 90").To<IntArrayRequest>().ValArray.IsAbsent());
  EXPECT_EQ(read("19 05 91 07").To<IntGameResponse>().NowTime, 7);
  // A member of another class than declared is none, and the ones behind it are read all the same.
  EXPECT_FALSE(read("33 00 93 01 02 34 00 92 03 00 00").To<TestParent>().pp);
  // No record: none sent, nothing known of the code, a name without a class.
  for (auto* hex : {"00 00 91 05", "e8 03 c0", "ed 03 90", "ff ff 90", ""}) EXPECT_FALSE(read(hex)) << hex;
}

TEST_F(Bodies, ABrokenOneSaysWhatIsWrong) {
  // Each row pairs bytes with a part of the message they must cause. The row with 80 00 00 00 is
  // 2^31, one more than an int32_t holds; the one with 82 01 02 01 03 gives the key 1 twice; 4d 00
  // is the unknown code 77, nested in a TestParent.
  const std::pair<const char*, const char*> table[] = {
      {"fb", "the bytes end"},
      {"fb 04", "the bytes end"},
      {"fb 04 91 cd 01", "the bytes end"},
      {"fb 04 05", "code is invalid. code:5 format:positive fixint"},
      {"fb 04 91 c0", "code is invalid. code:192 format:nil"},
      {"fb 04 91 cf 00 00 00 00 00 00 00 05", "code is invalid. code:207 format:uint 64"},
      {"fb 04 91 ce 80 00 00 00", "too large"},
      {"28 23 91 c0", "code is invalid. code:192 format:nil"},
      {"2d 23 91 d0 ff", "code is invalid. code:208 format:int 8"},
      {"29 23 91 c4 01 00", "code is invalid. code:196 format:bin 8"},
      {"58 05 91 dd ff ff ff ff", "the bytes end within a list"},  // no memory is taken for it
      {"57 05 91 82 01 02 01 03", "key"},
      {"33 00 93 01 02 4d 00 90", "no record has the type code 77"},
      {"fb 04 92 05 c1", "code is invalid. code:193 format:(never used)"},
  };
  for (auto& [hex, message] : table) {
    try {
      MPSerializer::Deserialize(FromHex(hex));
      // Reached only when nothing was thrown. ADD_FAILURE doesn't end the test, so the remaining
      // rows still run.
      ADD_FAILURE() << hex;
    } catch (const AccessError& error) {
      EXPECT_NE(std::string(error.what()).find(message), std::string::npos) << hex << ": " << error.what();
    }
  }
  // Records and lists within each other don't exhaust the stack.
  std::vector<uint8_t> deep = FromHex("33 00"), ignored = FromHex("fb 04 92 05");
  // Each round makes deep one TestParent deeper: 93 01 02 opens a body, and 33 00 is the code of
  // the next record in its third place. ignored nests lists in a second member that IntMsg doesn't
  // know, so skipping needs a limit on depth as much as reading does. Without one the stack would
  // overflow, which EXPECT_THROW can't catch.
  for (int i = 0; i < 100'000; ++i) {
    for (uint8_t byte : {0x93, 1, 2, 0x33, 0}) deep.push_back(byte);
    ignored.push_back(0x91);
  }
  EXPECT_THROW(MPSerializer::Deserialize(deep), WireError);
  EXPECT_THROW(MPSerializer::Deserialize(ignored), WireError);
}

TEST_F(Bodies, ARecordWithoutACodeGoesOutAsItsBaseOrNone) {
  // These are the same bytes as for a plain RequestData in the table above.
  EXPECT_EQ(ToHex(MPSerializer::SerializeUnsafe(New<TeamRequestData>().get())), "b9 04 90");
  LogLines lines;
  EXPECT_EQ(ToHex(MPSerializer::SerializeUnsafe(New<MySerializable>().get())), "00 00");
  EXPECT_EQ(SerializeUtils::GetSerializeType(New<MySerializable>().get()), 0);
  // LogLines was set up before the two calls with a bare MySerializable, which together have to
  // log two errors.
  EXPECT_EQ(lines.Errors().size(), 2u);
  EXPECT_EQ(SerializeUtils::GetSerializeType(New<TestParent>().get()), 51);
}

TEST_F(Bodies, RepliesCarryTheTimeOfTheirWriting) {
  TestClock clock(DateTime::Of(2026, 1, 1));
  auto reply = New<GameResponseData>();
  // The 5 must not survive: writing the reply replaces it with the current time, which is what the
  // reader then finds.
  reply->NowTime = 5;
  auto body = SerializeUtils::SerializeSafe(reply.get());
  EXPECT_EQ(MPSerializer::Deserialize(body).To<GameResponseData>().NowTime, TimeManager::GetTime());
}

TEST(Lz4, PacksAndRefusesWhatIsNoBlock) {
  // Runs of seven equal bytes, so there is something to compress.
  std::vector<uint8_t> bytes(5000);
  for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = static_cast<uint8_t>(i / 7);
  Bytes packed = MPSerializerLz4::LZ4Compress(bytes);
  EXPECT_EQ(packed[0], 0xc9);
  // Behind c9 and a four-byte block length comes the type byte 63, then d2 with the unpacked
  // length as a big-endian number: 0x1388 is 5000.
  EXPECT_EQ(ToHex(packed.subspan(5, 6)), "63 d2 00 00 13 88");
  EXPECT_LT(packed.size(), bytes.size());
  // packed is only a view; copy owns its bytes and can be lengthened and altered below.
  std::vector<uint8_t> copy(packed.begin(), packed.end());
  Bytes unpacked = MPSerializerLz4::LZ4Decompress(copy);
  EXPECT_TRUE(std::equal(unpacked.begin(), unpacked.end(), bytes.begin(), bytes.end()));

  // 63 bytes are too few to pack. Equal data pointers show that the input itself comes back, from
  // both functions.
  Bytes few = Bytes(bytes).first(63);
  EXPECT_EQ(MPSerializerLz4::LZ4Compress(few).data(), few.data());
  EXPECT_EQ(MPSerializerLz4::LZ4Decompress(few).data(), few.data());
  EXPECT_TRUE(MPSerializerLz4::LZ4Decompress({}).empty());
  // One byte more than the header announces.
  copy.push_back(0);
  EXPECT_THROW(MPSerializerLz4::LZ4Decompress(copy), WireError);
  copy[7] = 0x7f;  // a length of two gigabytes
  EXPECT_THROW(MPSerializerLz4::LZ4Decompress(copy), WireError);
}

TEST(BinaryStream, SevenBitNumbers) {
  // Seven bits go into each byte, lowest first, and the top bit says that more follow. 300 is 2 *
  // 128 + 44, so it becomes 44 | 0x80 = ac, then 02. -1 is written as its 32 unsigned bits, which
  // take five bytes, the last with the four bits that remain.
  const std::pair<int32_t, const char*> table[] = {
      {0, "00"}, {127, "7f"}, {128, "80 01"}, {300, "ac 02"}, {-1, "ff ff ff ff 0f"}};
  for (auto& [number, hex] : table) {
    MyBinaryWriter out;
    out.Write7BitInt(number);
    EXPECT_EQ(ToHex(out.Written()), hex);
    auto bytes = FromHex(hex);
    EXPECT_EQ(MyBinaryReader(bytes).Read7BitInt(), number);
  }
  // Six bytes that each announce another one, though 32 bits never need more than five.
  auto endless = FromHex("80 80 80 80 80 80");
  EXPECT_THROW(MyBinaryReader(endless).Read7BitInt(), WireError);
}

TEST(Codes, OfTwoNamesTheLaterCounts) {
  EXPECT_EQ(ReqType::ToString(1001), "AAA_LOGIN");
  EXPECT_EQ(ReqType::ToString(11120), "PLAYER_LOCK_COLLECTION");
  // Requests and messages are named apart, so 11120 has another name here than above.
  EXPECT_EQ(MsgType::ToString(11120), "GAME_TRANSFER_BULLET");
  // A code without a name gives empty text instead of an error.
  EXPECT_EQ(MsgType::ToString(11000), "");
  EXPECT_EQ(ErrCode::ToString(2401), "COMPETITION_NOT_PREPAREING");
  EXPECT_EQ(ErrCode::ToString(1807), "PAY_SIGN_ERROR");
}

}  // namespace
