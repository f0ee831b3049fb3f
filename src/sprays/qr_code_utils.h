#pragma once
// The game's own QR codes: "tfy:Player:ID" and "tfy:Team:ID".

#include <optional>

#include "core/containers.h"
#include "core/describe.h"
#include "engine/draw/texture.h"

ENUM(QRCodeType, UnKnown, Player, Team)

struct QRCodeUtils {
  static constexpr std::string_view QR_PREFIX = "tfy:";
  static constexpr int kSide = 256;  // of its pictures
  struct Code {
    QRCodeType type{};
    int32_t id = 0;
    bool operator==(const Code&) const = default;
  };
  static Text ToQRCode(std::string_view prefix, std::string_view content);
  static Text ToPlayerQRCode(int32_t playerId);
  static Text ToTeamQRCode(int32_t teamId);
  static std::optional<Code> TryGetQRCodeContent(std::string_view content);

  static Bitmap Encode(const Text& textForEncoding, int width, int height);
  static Ref<Texture> GenerateTexture(const Text& content);  // none for an empty one
  static std::string Decode(const Bitmap& picture);          // empty without a code; on any thread
};
