#include "engine/draw/bitmap.h"

#include <jerror.h>
#include <jpeglib.h>
#include <png.h>
#include <zlib.h>

#include <algorithm>
#include <cmath>
#include <csetjmp>
#include <cstdlib>
#include <fstream>

#include "core/error.h"
#include "core/log.h"

namespace {
constexpr int kMostPixels = 1 << 26;  // 256 MB

uint8_t Channel(float value) { return static_cast<uint8_t>(std::lround(std::clamp(value, 0.f, 1.f) * 255)); }

// Asked before a Bitmap of that size is made: the libraries' own memory would leak if that threw.
bool IsTooLarge(int64_t width, int64_t height, int64_t longestSide) {
  return std::max(width, height) > longestSide || width * height > kMostPixels;
}

// Whoever gives a limit reads what strangers have made. That is refused, too, if it would take long.
bool IsFromStrangers(int64_t longestSide) { return longestSide < Bitmap::kLongestSide; }

// The PNG library unpacks all that a file holds, also what no pixel needs. That can be a thousand times as much as the
// file has bytes, so a stranger's file is looked at before the library gets it. This gives the packed pixels. It throws
// when there is much beside them.
std::string PackedPixelsOf(std::string_view file) {
  constexpr size_t kSignature = 8;        // bytes at the file's beginning; chunks follow
  constexpr size_t kMostOfOthers = 4096;  // bytes of all chunks without pixels
  std::string packed;
  for (size_t chunk = kSignature; chunk + 12 <= file.size();) {  // length, type, data and check sum
    size_t length = 0;
    for (char byte : file.substr(chunk, 4)) length = length << 8 | static_cast<uint8_t>(byte);
    if (file.substr(chunk + 4, 4) == "IDAT") packed += file.substr(chunk + 8, length);
    chunk += 12 + length;
  }
  if (file.size() - packed.size() > kMostOfOthers) throw AccessError("PNG picture with too much beside its pixels");
  return packed;
}

// Whether more is packed than the pixels of this size. It unpacks no more than they take.
bool HasSurplus(const std::string& packed, size_t width, size_t height) {
  constexpr size_t kMostPerPixel = 8;
  // Each row begins with a byte of its own. An interlaced picture has up to twice as many rows, and some more.
  std::vector<Bytef> pixels((width + 1) * (height + 8) * kMostPerPixel);
  uLongf size = pixels.size();
  auto* data = reinterpret_cast<const Bytef*>(packed.data());
  return uncompress(pixels.data(), &size, data, packed.size()) == Z_BUF_ERROR;  // There is more than has room.
}

Bitmap DecodePng(std::string_view bytes, unsigned longestSide) {
  bool isFromStrangers = IsFromStrangers(longestSide);
  std::string packed = isFromStrangers ? PackedPixelsOf(bytes) : "";
  png_image png{.version = PNG_IMAGE_VERSION};
  if (png_image_begin_read_from_memory(&png, bytes.data(), bytes.size())) {
    png.format = PNG_FORMAT_RGBA;
    if (IsTooLarge(png.width, png.height, longestSide) ||
        (isFromStrangers && HasSurplus(packed, png.width, png.height))) {
      png_image_free(&png);
      throw AccessError("PNG picture too large");
    }
    Bitmap image(static_cast<int>(png.width), static_cast<int>(png.height));
    // A row length below 0 turns the picture over: the first row of a Bitmap is the lowest.
    constexpr int kBytesPerPixel = 4;
    int rowLength = -static_cast<int>(png.width) * kBytesPerPixel;
    if (png_image_finish_read(&png, /*background=*/nullptr, image.Data(), rowLength, /*colormap=*/nullptr))
      return image;
  }
  throw AccessError(std::string("PNG picture: ") + png.message);
}

// The JPEG library reports errors by a jump, which must not pass over objects with destructors: the
// functions below that call it own nothing.
struct JpegErrors {
  jpeg_error_mgr manager;
  jmp_buf exit;
  char message[JMSG_LENGTH_MAX];
  jpeg_error_mgr* Use() {  // for the `err` of the library's structures
    jpeg_std_error(&manager);
    manager.output_message = [](j_common_ptr) {};  // Warnings aren't printed.
    manager.error_exit = [](j_common_ptr info) {
      auto* self = reinterpret_cast<JpegErrors*>(info->err);
      info->err->format_message(info, self->message);
      longjmp(self->exit, 1);
    };
    return &manager;
  }
};

// A picture can come in several passes over all of it. Each takes its time, and a small file can have thousands. The
// library calls this again and again while it reads them.
void RefuseManyPasses(j_common_ptr info) {
  constexpr int kMostPasses = 50;  // Usual programs write up to 20.
  if (reinterpret_cast<j_decompress_ptr>(info)->input_scan_number > kMostPasses)
    ERREXIT1(info, JERR_BAD_SCAN_SCRIPT, kMostPasses);
}

bool ReadJpeg(std::string_view bytes, Bitmap& image, unsigned longestSide, JpegErrors& errors) {
  jpeg_decompress_struct jpeg;
  jpeg.err = errors.Use();
  if (setjmp(errors.exit)) {  // The library jumps back to here when it meets an error.
    jpeg_destroy_decompress(&jpeg);
    return false;
  }
  jpeg_create_decompress(&jpeg);
  jpeg_mem_src(&jpeg, reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size());
  jpeg_read_header(&jpeg, TRUE);
  // From strangers not even a few passes are taken.
  bool takesLong = IsFromStrangers(longestSide) && jpeg_has_multiple_scans(&jpeg);
  if (takesLong || IsTooLarge(jpeg.image_width, jpeg.image_height, longestSide)) {
    jpeg_destroy_decompress(&jpeg);
    return true;  // The picture stays empty, which the caller takes for too large.
  }
  image = Bitmap(static_cast<int>(jpeg.image_width), static_cast<int>(jpeg.image_height));
  jpeg.out_color_space = JCS_EXT_RGBA;
  jpeg_progress_mgr progress{.progress_monitor = RefuseManyPasses};
  jpeg.progress = &progress;
  jpeg_start_decompress(&jpeg);
  while (jpeg.output_scanline < jpeg.output_height) {  // from the highest row down; a Bitmap begins with the lowest
    auto* row = reinterpret_cast<JSAMPROW>(
        image.Data() +
        static_cast<size_t>(image.Height() - 1 - static_cast<int>(jpeg.output_scanline)) * image.Width());
    jpeg_read_scanlines(&jpeg, &row, 1);
  }
  jpeg_destroy_decompress(&jpeg);
  return true;
}

bool WriteJpeg(const Bitmap& image, int quality, unsigned char** bytes, unsigned long* length, JpegErrors& errors) {
  jpeg_compress_struct jpeg;
  jpeg.err = errors.Use();
  if (setjmp(errors.exit)) {  // The library jumps back to here when it meets an error.
    jpeg_destroy_compress(&jpeg);
    return false;
  }
  jpeg_create_compress(&jpeg);
  jpeg_mem_dest(&jpeg, bytes, length);
  jpeg.image_width = JDIMENSION(image.Width());
  jpeg.image_height = JDIMENSION(image.Height());
  jpeg.input_components = 4;
  jpeg.in_color_space = JCS_EXT_RGBA;
  jpeg_set_defaults(&jpeg);
  jpeg_set_quality(&jpeg, quality, TRUE);
  jpeg_start_compress(&jpeg, TRUE);
  for (int y = image.Height() - 1; y >= 0; --y) {  // A JPEG file begins with the highest row.
    auto* row = reinterpret_cast<JSAMPROW>(const_cast<Pixel*>(image.Data() + static_cast<size_t>(y) * image.Width()));
    jpeg_write_scanlines(&jpeg, &row, 1);
  }
  jpeg_finish_compress(&jpeg);
  jpeg_destroy_compress(&jpeg);
  return true;
}

// Any other file goes to the JPEG library, which refuses all that aren't JPEG.
bool IsPng(std::string_view bytes) { return bytes.starts_with("\x89PNG"); }

struct Size {
  uint32_t width, height;
};

Size ReadPngSize(std::string_view bytes) {
  png_image png{.version = PNG_IMAGE_VERSION};
  if (!png_image_begin_read_from_memory(&png, bytes.data(), bytes.size()))
    throw AccessError(std::string("PNG picture: ") + png.message);
  png_image_free(&png);
  return {png.width, png.height};
}

Size ReadJpegSize(std::string_view bytes) {
  JpegErrors errors;
  jpeg_decompress_struct jpeg;
  jpeg.err = errors.Use();
  if (setjmp(errors.exit)) {  // The library jumps back to here when it meets an error.
    jpeg_destroy_decompress(&jpeg);
    throw AccessError(std::string("JPEG picture: ") + errors.message);
  }
  jpeg_create_decompress(&jpeg);
  jpeg_mem_src(&jpeg, reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size());
  jpeg_read_header(&jpeg, TRUE);
  jpeg_destroy_decompress(&jpeg);
  return {jpeg.image_width, jpeg.image_height};
}
}  // namespace

Pixel::Pixel(Color color) : r(Channel(color.r)), g(Channel(color.g)), b(Channel(color.b)), a(Channel(color.a)) {}

Bitmap::Bitmap(int width, int height, Pixel fill) : myWidth(width), myHeight(height) {
  if (width < 0 || height < 0 || width > kLongestSide || height > kLongestSide ||
      static_cast<int64_t>(width) * height > kMostPixels)
    throw AccessError("picture of an impossible size");
  myPixels.assign(static_cast<size_t>(width) * height, fill);
}

Bitmap Bitmap::Decode(std::string_view bytes, int longestSide) {
  if (IsPng(bytes)) return DecodePng(bytes, longestSide);
  JpegErrors errors;
  Bitmap image;
  if (!ReadJpeg(bytes, image, longestSide, errors)) throw AccessError(std::string("JPEG picture: ") + errors.message);
  if (image.Height() == 0) throw AccessError("JPEG picture too large");  // ReadJpeg has left it empty.
  return image;
}

Bitmap Bitmap::DecodeSize(std::string_view bytes) {
  auto [width, height] = IsPng(bytes) ? ReadPngSize(bytes) : ReadJpegSize(bytes);
  if (IsTooLarge(width, height, kLongestSide)) throw AccessError("picture too large");
  Bitmap image;
  image.myWidth = static_cast<int>(width);
  image.myHeight = static_cast<int>(height);
  return image;
}

Pixel& Bitmap::At(int x, int y) {
  if (x < 0 || x >= myWidth) ThrowIndexError(static_cast<size_t>(x), static_cast<size_t>(myWidth));
  if (y < 0 || y >= myHeight) ThrowIndexError(static_cast<size_t>(y), static_cast<size_t>(myHeight));
  return myPixels.at(static_cast<size_t>(y) * myWidth + x);  // Those of DecodeSize have none.
}

Bitmap Bitmap::Part(int x, int y, int width, int height) const {
  Bitmap part(width, height);
  if (myPixels.empty()) return part;  // as after DecodeSize
  // What of the part lies within this picture.
  int left = std::max(0, -x), right = std::min(width, myWidth - x);
  int bottom = std::max(0, -y), top = std::min(height, myHeight - y);
  for (int row = bottom; row < top && left < right; ++row) {
    const Pixel* from = Data() + static_cast<size_t>(y + row) * myWidth + x + left;
    std::copy_n(from, right - left, part.Data() + static_cast<size_t>(row) * width + left);
  }
  return part;
}

Bitmap Bitmap::Scaled(int width, int height) const {
  Bitmap scaled(width, height);
  if (myPixels.empty() || scaled.myPixels.empty()) return scaled;
  // To less than half its size it shrinks in several steps, each by half at most. A pixel is made of four others, so
  // that in one step some would be left out.
  int halfWidth = (myWidth + 1) / 2, halfHeight = (myHeight + 1) / 2;
  if (width < halfWidth || height < halfHeight) {
    // A side that grows does so in the last step.
    Bitmap between = Scaled(std::clamp(width, halfWidth, myWidth), std::clamp(height, halfHeight, myHeight));
    return between.Scaled(width, height);
  }

  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      // The place in this picture, and the four pixels around it.
      float fromX = std::clamp((x + 0.5f) * myWidth / width - 0.5f, 0.f, myWidth - 1.f);
      float fromY = std::clamp((y + 0.5f) * myHeight / height - 0.5f, 0.f, myHeight - 1.f);
      int left = static_cast<int>(fromX), bottom = static_cast<int>(fromY);
      Color sum{0, 0, 0, 0};
      for (int corner = 0; corner < 4; ++corner) {
        bool isRight = corner & 1, isTop = corner >> 1;
        int pixelX = std::min(left + isRight, myWidth - 1), pixelY = std::min(bottom + isTop, myHeight - 1);
        float weightX = isRight ? fromX - left : 1 - fromX + left;
        float weightY = isTop ? fromY - bottom : 1 - fromY + bottom;
        Color pixel = myPixels[static_cast<size_t>(pixelY) * myWidth + pixelX];
        float weight = weightX * weightY * pixel.a;  // The colour of a transparent pixel doesn't count.
        sum = {sum.r + pixel.r * weight, sum.g + pixel.g * weight, sum.b + pixel.b * weight, sum.a + weight};
      }
      if (sum.a > 0) scaled.At(x, y) = Color{sum.r / sum.a, sum.g / sum.a, sum.b / sum.a, sum.a};
    }
  }
  return scaled;
}

std::string Bitmap::Png() const {
  png_image png{.version = PNG_IMAGE_VERSION,
                .width = png_uint_32(myWidth),
                .height = png_uint_32(myHeight),
                .format = PNG_FORMAT_RGBA};
  png_alloc_size_t length = PNG_IMAGE_PNG_SIZE_MAX(png);
  std::string bytes(length, 0);
  int rowLength = -myWidth * 4;  // below 0 to turn the picture over, as in DecodePng
  if (!png_image_write_to_memory(&png, bytes.data(), &length, /*convertTo8Bit=*/0, Data(), rowLength,
                                 /*colormap=*/nullptr))
    throw AccessError(std::string("PNG picture: ") + png.message);
  bytes.resize(length);
  return bytes;
}

std::string Bitmap::Jpeg(int quality) const {
  JpegErrors errors;
  unsigned char* bytes = nullptr;
  unsigned long length = 0;
  bool written = WriteJpeg(*this, quality, &bytes, &length, errors);
  std::string result(reinterpret_cast<char*>(bytes), written ? length : 0);
  std::free(bytes);
  if (!written) throw AccessError(std::string("JPEG picture: ") + errors.message);
  return result;
}

bool Bitmap::SavePng(const std::string& path) const {
  std::ofstream file(path, std::ios::binary);
  std::string bytes = Png();
  if (file.write(bytes.data(), std::streamsize(bytes.size())).flush()) return true;
  LogUtils::Error("Can't write the picture {}", path);
  return false;
}
