#include "startup/simple_encrypt.h"

#include <algorithm>
#include <cstdint>

namespace {

// The same in every version of the client and of the tool that packs the scripts.
constexpr uint8_t KeyF = 0x5B;  // for the bytes of the first half
constexpr uint8_t KeyE = 0xA6;  // for those of the second half
constexpr uint8_t kFirstMask = 0x33;
constexpr uint8_t kSecondMask = 0xCC;
static_assert((kFirstMask ^ kSecondMask) == 0xFF);

// Takes the bytes in pairs, the first with the last and so on. Calls mix(front, end) with the outermost pairs, and only
// xors the others. The middle one of an odd number stays as it is, and so does a text of less than 4 bytes.
template <class F>
void Scramble(std::span<char> bytes, F&& mix) {
  if (bytes.size() < 4) return;
  size_t mixedPairs = std::min<size_t>(bytes.size() / 4, 100);
  for (size_t i = 0; i < bytes.size() / 2; ++i) {
    auto &front = reinterpret_cast<uint8_t&>(bytes[i]), &end = reinterpret_cast<uint8_t&>(bytes[bytes.size() - 1 - i]);
    if (i < mixedPairs) {
      mix(front, end);
    } else {
      front ^= KeyF;
      end ^= KeyE;
    }
  }
}

// The bits of `first` under one mask, and those of `second` under the other.
uint8_t Join(int first, int second) { return static_cast<uint8_t>((first & kFirstMask) | (second & kSecondMask)); }

}  // namespace

// Each byte of a pair keeps half of its bits, and has the other half xored with those of its partner.
void SimpleEncrypt::encode(std::span<char> bytes) {
  Scramble(bytes, [](uint8_t& front, uint8_t& end) {
    int both = front ^ end;
    front = KeyF ^ Join(front, both);
    end = KeyE ^ Join(both, end);
  });
}

void SimpleEncrypt::decode(std::span<char> bytes) {
  Scramble(bytes, [](uint8_t& front, uint8_t& end) {
    int mixedFront = front ^ KeyF;
    int mixedEnd = end ^ KeyE;
    // Under the first mask these are the old bits of `end`, and under the second one those of `front`.
    int lostBits = mixedFront ^ mixedEnd;
    front = Join(mixedFront, lostBits);
    end = Join(lostBits, mixedEnd);
  });
}
