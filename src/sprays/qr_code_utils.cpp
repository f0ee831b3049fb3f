#include "sprays/qr_code_utils.h"

#include <ZXing/BitMatrix.h>
#include <ZXing/MultiFormatWriter.h>
#include <ZXing/ReadBarcode.h>

#include "core/enum_names.h"
#include "core/to_number.h"

Text QRCodeUtils::ToQRCode(std::string_view prefix, std::string_view content) {
  return fmt::format("{}{}:{}", QR_PREFIX, prefix, content);
}
Text QRCodeUtils::ToPlayerQRCode(int32_t playerId) { return ToQRCode(NameOf(QRCodeType::Player), ToText(playerId)); }
Text QRCodeUtils::ToTeamQRCode(int32_t teamId) { return ToQRCode(NameOf(QRCodeType::Team), ToText(teamId)); }

std::optional<QRCodeUtils::Code> QRCodeUtils::TryGetQRCodeContent(std::string_view content) {
  if (!content.starts_with(QR_PREFIX)) return {};
  content.remove_prefix(QR_PREFIX.size());
  size_t colon = content.find(':');
  if (colon == content.npos) return {};
  auto name = content.substr(0, colon);
  auto type = ValueOf<QRCodeType>(name);
  // The code may also have the type's number. It can be that of a type which this client doesn't know yet.
  if (auto number = ToNumber<int32_t>(name)) type = static_cast<QRCodeType>(*number);
  int32_t id = ToNumber<int32_t>(content.substr(colon + 1)).value_or(0);
  if (!type || id < 1) return {};
  return Code{*type, id};
}

Bitmap QRCodeUtils::Encode(const Text& textForEncoding, int width, int height) {
  constexpr int kQuietModules = 3;  // width of the white border, in squares of the code
  std::wstring ascii(textForEncoding.begin(), textForEncoding.end());
  auto code =
      ZXing::MultiFormatWriter(ZXing::BarcodeFormat::QRCode).setMargin(kQuietModules).encode(ascii, width, height);
  // Our pictures begin with the lowest row, the code with the highest one.
  Bitmap picture(code.width(), code.height(), {255, 255, 255});
  for (int y = 0; y < code.height(); ++y) {
    for (int x = 0; x < code.width(); ++x)
      if (code.get(x, y)) picture.At(x, code.height() - 1 - y) = {0, 0, 0};
  }
  return picture;
}

Ref<Texture> QRCodeUtils::GenerateTexture(const Text& content) {
  return content.empty() ? nullptr : New<Texture>(Encode(content, kSide, kSide));
}

std::string QRCodeUtils::Decode(const Bitmap& picture) {
  if (picture.Width() == 0 || picture.Height() == 0) return {};
  // Our pictures begin with the lowest row, the reader wants the highest one first. So it begins there and goes back.
  ZXing::ImageView fromTheTop(&picture.At(0, picture.Height() - 1).r, picture.Width(), picture.Height(),
                              ZXing::ImageFormat::RGBX, -picture.Width() * static_cast<int>(sizeof(Pixel)));
  try {
    auto found = ZXing::ReadBarcode(fromTheTop, ZXing::DecodeHints().setFormats(ZXing::BarcodeFormat::QRCode));
    if (!found.isValid()) return {};
    return {found.bytes().begin(), found.bytes().end()};
  } catch (const std::exception&) {
    return {};
  }
}
