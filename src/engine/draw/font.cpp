#include "engine/draw/font.h"

#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include <hb-ot.h>
#include FT_FREETYPE_H
#include FT_GLYPH_H
#include FT_OUTLINE_H
#include FT_STROKER_H

#include <cstdlib>
#include <map>

#include "core/log.h"
#include "engine/draw/atlas.h"

namespace {
constexpr const char* kStandardFont = "Noto Sans CJK SC";
constexpr int kPageSize = 2048;  // pixels on each side of a texture with glyphs
constexpr size_t kMostPages = 4;

FT_Library Library() {
  static FT_Library library = [] {
    FT_Library made = nullptr;
    FT_Init_FreeType(&made);
    return made;
  }();
  return library;
}
}  // namespace

uint32_t FontFace::Glyph(char32_t character) const {
  hb_codepoint_t glyph = 0;
  return hb_font_get_nominal_glyph(shapes, character, &glyph) ? glyph : 0;
}
float FontFace::Advance(uint32_t glyph) const {
  return static_cast<float>(hb_font_get_glyph_h_advance(shapes, glyph)) * unit;
}
float FontFace::Width(uint32_t glyph) const {
  hb_glyph_extents_t extents{};
  hb_font_get_glyph_extents(shapes, glyph, &extents);
  return static_cast<float>(extents.width) * unit;
}

FontFamily& FontFamily::Get(const std::string& family, bool bold) {
  static auto& fonts = *new std::map<std::pair<std::string, bool>, std::unique_ptr<FontFamily>>;
  auto& font = fonts[{family, bold}];
  if (!font) font.reset(new FontFamily(family, bold));
  return *font;
}

FontFamily::FontFamily(const std::string& family, bool bold) {
  static const int atEnd = std::atexit(FcFini);  // frees what the library holds when the program ends
  (void)atEnd;
  FcPattern* wanted = FcPatternCreate();
  for (const char* name : {family.c_str(), kStandardFont})
    if (*name) FcPatternAddString(wanted, FC_FAMILY, reinterpret_cast<const FcChar8*>(name));
  FcPatternAddInteger(wanted, FC_WEIGHT, bold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
  FcPatternAddBool(wanted, FC_SCALABLE, FcTrue);
  // Null stands for the system's configuration.
  FcConfigSubstitute(nullptr, wanted, FcMatchPattern);
  FcDefaultSubstitute(wanted);
  FcResult result;
  FcFontSet* found = FcFontSort(nullptr, wanted, /*trim=*/FcTrue, nullptr, &result);
  // The family comes first, and then all fonts that may stand in for characters that it lacks.
  for (int i = 0; found && i < found->nfont; ++i) {
    FcChar8* file = nullptr;
    int index = 0, weight = 0;
    if (FcPatternGetString(found->fonts[i], FC_FILE, 0, &file) != FcResultMatch) continue;
    FcPatternGetInteger(found->fonts[i], FC_INDEX, 0, &index);
    FcPatternGetInteger(found->fonts[i], FC_WEIGHT, 0, &weight);
    bool isTooThin = bold && weight < FC_WEIGHT_DEMIBOLD;  // Its glyphs will be made bold when they are drawn.
    mySources.push_back({.file = reinterpret_cast<char*>(file), .index = index, .thin = isTooThin, .face = nullptr});
  }
  if (found) FcFontSetSortDestroy(found);
  FcPatternDestroy(wanted);
  if (mySources.empty()) LogUtils::Error("No fonts are installed: texts stay invisible");
}

FontFace* FontFamily::Open(Source& source) {
  bool hasFailed = source.file.empty();
  if (source.face || hasFailed) return source.face.get();
  static int faces = 0;  // how many have been opened, which is the next one's id
  hb_blob_t* blob = hb_blob_create_from_file(source.file.c_str());
  unsigned length = 0;
  auto* data = reinterpret_cast<const FT_Byte*>(hb_blob_get_data(blob, &length));
  FT_Face outlines = nullptr;
  if (length == 0 || FT_New_Memory_Face(Library(), data, FT_Long(length), source.index, &outlines) != 0) {
    LogUtils::Error("Can't read the font {}", source.file);
    hb_blob_destroy(blob);
    source.file.clear();  // It isn't tried again for the next character.
    return nullptr;
  }
  unsigned faceInFile = unsigned(source.index) & 0xffff;  // The higher bits name a variant of that face.
  hb_face_t* face = hb_face_create(blob, faceInFile);
  hb_font_t* shapes = hb_font_create(face);
  // The font keeps the face, and that keeps the file's bytes, which `outlines` reads, too.
  hb_face_destroy(face);
  hb_blob_destroy(blob);
  source.face.reset(new FontFace{faces++, outlines, shapes,
                                 1 / static_cast<float>(hb_face_get_upem(hb_font_get_face(shapes))), source.thin});
  return source.face.get();
}

FontFace* FontFamily::For(char32_t character) {
  auto [known, isNew] = myFaces.try_emplace(character, nullptr);
  FontFace*& chosen = known->second;
  if (!isNew) return chosen;
  for (Source& source : mySources) {
    FontFace* face = Open(source);
    if (!face) continue;
    if (face->Glyph(character)) {
      chosen = face;
      return face;
    }
    if (!chosen) chosen = face;  // When no font has it, the first one shows its sign for a missing character.
  }
  return chosen;
}

namespace {
struct Store {  // of drawn glyphs
  struct Page {
    Ref<Texture> texture;
    RectanglePacker packer;
  };
  std::unordered_map<uint64_t, Glyph> glyphs;  // by their keys, put together into a number
  std::vector<Page> pages;
  int version = 0;
};
Store& GlyphStore() {
  static Store& store = *new Store;
  return store;
}

// Draws the picture of a glyph, which the caller frees. Null when the font has no outline for it. The library counts in
// 64ths of a pixel.
FT_Glyph Draw(const GlyphKey& key) {
  FT_Face face = key.face->outlines;
  constexpr int kPixelsPerInch = 72;  // as many as there are points, in which the size is counted
  FT_Set_Char_Size(face, /*width=*/0, FT_F26Dot6(key.size * 64), kPixelsPerInch, kPixelsPerInch);
  if (FT_Load_Glyph(face, key.glyph, FT_LOAD_NO_BITMAP | FT_LOAD_TARGET_LIGHT) != 0 ||
      face->glyph->format != FT_GLYPH_FORMAT_OUTLINE)
    return nullptr;
  // A font that has no bold letters gets them here: thicker by a 24th of their size.
  if (key.face->thin) FT_Outline_Embolden(&face->glyph->outline, FT_Pos(key.size * 64 / 24));
  FT_Matrix slant{0x10000, 0x3600, 0, 0x10000};  // in 65536ths: each unit upwards leans 0.21 to the right
  if (key.italic) FT_Outline_Transform(&face->glyph->outline, &slant);
  FT_Glyph glyph = nullptr;
  if (FT_Get_Glyph(face->glyph, &glyph) != 0) return nullptr;
  if (key.outline > 0) {
    FT_Stroker stroker;
    FT_Stroker_New(Library(), &stroker);
    FT_Stroker_Set(stroker, FT_Fixed(key.outline * 64), FT_STROKER_LINECAP_ROUND, FT_STROKER_LINEJOIN_ROUND,
                   /*miterLimit=*/0);
    FT_Glyph_StrokeBorder(&glyph, stroker, /*inside=*/false, /*destroy=*/true);
    FT_Stroker_Done(stroker);
  }
  FT_Vector moved{key.quarter * 16, 0};  // to the right
  if (FT_Glyph_To_Bitmap(&glyph, FT_RENDER_MODE_NORMAL, &moved, /*destroy=*/true) == 0) return glyph;
  FT_Done_Glyph(glyph);
  return nullptr;
}

// The whole key as one number, in which each member has bits of its own. Sizes count in 64ths of a pixel, outlines in
// 16ths.
uint64_t IdOf(const GlyphKey& key) {
  return static_cast<uint64_t>(key.face->id) << 52 | static_cast<uint64_t>(key.glyph & 0xffff) << 36 |
         static_cast<uint64_t>(std::min(key.size * 64, 65535.f)) << 20 |
         static_cast<uint64_t>(std::min(key.outline * 16, 4095.f)) << 4 | static_cast<uint64_t>(key.quarter) << 1 |
         static_cast<uint64_t>(key.italic);
}

// Copies a drawn glyph into a texture.
Glyph AddToPage(Store& store, const FT_BitmapGlyphRec& drawn) {
  constexpr int kGap = 1;  // pixels between glyphs, whose edges would mix otherwise
  int width = static_cast<int>(drawn.bitmap.width), height = static_cast<int>(drawn.bitmap.rows), x = 0, y = 0;
  bool isEmpty = width == 0 || height == 0;
  if (isEmpty || width >= kPageSize || height >= kPageSize) return {};  // A glyph without a page isn't drawn.
  auto findRoom = [&] { return store.pages.back().packer.Add(width + kGap, height + kGap, x, y); };
  if (store.pages.empty() || !findRoom()) {
    if (store.pages.size() == kMostPages) {  // All begins anew. Layouts notice by the version.
      store.pages.clear();
      store.glyphs.clear();
      ++store.version;
    }
    store.pages.push_back({Texture::Coverage(kPageSize, kPageSize), RectanglePacker(kPageSize, kPageSize)});
    findRoom();  // It always succeeds on an empty page.
  }
  Glyph glyph;
  glyph.page = store.pages.back().texture;
  glyph.page->UpdateCoverage(x, y, width, height, drawn.bitmap.buffer);
  glyph.rect = {static_cast<float>(drawn.left), static_cast<float>(drawn.top - height), static_cast<float>(width),
                static_cast<float>(height)};
  // The rows came from the top down, so that the texture holds the glyph upside down.
  glyph.uv = Rect{static_cast<float>(x), static_cast<float>(y + height), static_cast<float>(width),
                  static_cast<float>(-height)};
  for (float* value : {&glyph.uv.x, &glyph.uv.y, &glyph.uv.width, &glyph.uv.height}) *value /= kPageSize;
  return glyph;
}
}  // namespace

int Glyphs::Version() { return GlyphStore().version; }

Glyph Glyphs::Get(const GlyphKey& key) {
  Store& store = GlyphStore();
  uint64_t id = IdOf(key);
  auto known = store.glyphs.find(id);
  if (known != store.glyphs.end()) return known->second;
  Glyph glyph;
  if (FT_Glyph drawn = Draw(key)) {
    glyph = AddToPage(store, *reinterpret_cast<FT_BitmapGlyph>(drawn));
    FT_Done_Glyph(drawn);
  }
  store.glyphs[id] = glyph;  // also one that can't be drawn, so that it isn't tried again
  return glyph;
}
