#pragma once
// QR codes by which players find each other: they hold "tfy:Player:ID" or "tfy:Team:ID".

#include <optional>

#include "core/containers.h"
#include "core/describe.h"
#include "engine/draw/texture.h"

ENUM(QRCodeType, UnKnown, Player, Team)

struct QRCodeUtils {
  static constexpr std::string_view QR_PREFIX = "tfy:";
  static constexpr int kSide = 256;  // pixels of the pictures that GenerateTexture makes
  struct Code {
    QRCodeType type{};
    int32_t id = 0;
    bool operator==(const Code&) const = default;
  };
  static Text ToQRCode(std::string_view prefix, std::string_view content);
  static Text ToPlayerQRCode(int32_t playerId);
  static Text ToTeamQRCode(int32_t teamId);
  static std::optional<Code> TryGetQRCodeContent(std::string_view content);  // nothing for a code that isn't ours

  static Bitmap Encode(const Text& textForEncoding, int width, int height);
  static Ref<Texture> GenerateTexture(const Text& content);  // null for an empty text
  // The text of a QR code in the picture; empty if none can be read. May be called on any thread.
  static std::string Decode(const Bitmap& picture);
};
