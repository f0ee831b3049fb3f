/*
 * Draws small scenes with Painter into a 200 x 100 picture in memory and checks single pixels,
 * with y running upwards from row 0. Painting has called Begin before a test's body starts, and
 * Result calls End and takes the screenshot, so a test that wants frames or targets of its own
 * calls End first. Some tests count draw calls too, to see that drawing is gathered, and left out
 * when nothing has changed. The plain tests at the end open no screen and deal with changed
 * rectangles and bitmaps.
 */
#include <zlib.h>

#include <ctime>
#include <random>

#include "engine/draw/atlas.h"
#include "engine/draw/changed_parts.h"
#include "engine/draw/painter.h"
#include "engine/draw/quality.h"
#include "engine/draw/text_layout.h"
#include "engine/draw_fixture.h"

namespace {
constexpr Rect kAll{0, 0, 200, 100};
constexpr Color kNone{0, 0, 0, 0};

// One column for each colour. Rows follow each other in Data without gaps, so row y starts at y *
// Width.
Bitmap Columns(std::initializer_list<Pixel> colors, int height = 1) {
  Bitmap image(int(colors.size()), height);
  for (int y = 0; y < height; ++y) std::copy(colors.begin(), colors.end(), image.Data() + y * image.Width());
  return image;
}

struct Painting : Drawing {
  Painter painter;
  void SetUp() override {
    Drawing::SetUp();
    painter.Begin(kAll);
  }
  Bitmap Result() {
    painter.End();
    return Screen::TakeScreenshot();
  }
};

TEST_F(Painting, BoxesHaveGradientsRoundCornersFramesAndShadows) {
  painter.Box({0, 50, 40, 50}, {kRed, kBlue, 0});
  painter.Box({50, 50, 40, 40}, {kRed, 20});
  painter.Box({100, 50, 40, 40}, BoxLook::Frame(kRed, 5));
  painter.Box({20, 15, 40, 20}, BoxLook::Shadow(kWhite, 10));
  Bitmap image = Result();
  // The first colour is at the top: the box spans y 50 to 100, so row 99 is red, row 50 blue and
  // row 75 half of each.
  ExpectColor(image, 20, 99, kRed, 4);
  ExpectColor(image, 20, 50, kBlue, 4);
  ExpectColor(image, 20, 75, Pixel(128, 0, 127), 4);
  ExpectColor(image, 70, 70, kRed);
  // A radius of 20 makes a circle of a box 40 wide. It barely touches its lowest row, hence the
  // wider tolerance, and leaves the corners black.
  ExpectColor(image, 70, 50, kRed, 8);
  for (int corner : {50, 89}) ExpectColor(image, corner, 50, kBlack);
  // The frame lies inside its rectangle: x 100 to 104, and again from 100 + 40 - 5 = 135.
  for (auto [x, color] : {std::pair{99, kBlack}, {100, kRed}, {104, kRed}, {105, kBlack}, {134, kBlack}, {135, kRed}})
    ExpectColor(image, x, 70, color);
  ExpectColor(image, 40, 25, kWhite);
  EXPECT_NEAR(image.At(19, 25).r, 128, 20);  // half way at the edge
  ExpectColor(image, 13, 25, kBlack);
}

TEST_F(Painting, ClipsNestAndCutPicturesWithoutMovingThem) {
  auto texture = New<Texture>(Columns({kRed, kGreen}), Sampling::Pixelated);
  painter.PushClip({10, 10, 100, 50});
  painter.PushClip({0, 0, 60, 30});
  // The picture is 80 wide, so red meets green at x 40. Squeezed into the clip, x 10 to 60,
  // instead of cut by it, they would meet at 35.
  painter.Picture({0, 0, 80, 100}, texture, {0, 0, 1, 1});
  painter.PopClip();
  // One PopClip brings back the outer clip, which ends at x 110. Turned by 45 degrees, the square
  // reaches about 28 from its middle instead of 20, to x 128, and is cut at 110.
  painter.transform = Matrix4::Transform({100, 35, 0}, Quaternion::Euler(0, 0, 45));
  painter.Box({-20, -20, 40, 40}, {kBlue});
  painter.PopClip();
  Bitmap image = Result();
  for (auto [x, y, color] : {std::tuple{9, 20, kBlack},
                             {10, 20, kRed},
                             {39, 20, kRed},
                             {40, 20, kGreen},
                             {59, 29, kGreen},
                             {60, 20, kBlack},
                             {50, 30, kBlack},
                             {50, 9, kBlack},
                             {50, 10, kGreen}})
    ExpectColor(image, x, y, color);
  ExpectColor(image, 80, 35, kBlue);  // the turned square reaches beyond its side
  ExpectColor(image, 109, 35, kBlue);
  ExpectColor(image, 110, 35, kBlack);
}

TEST_F(Painting, WhatIsCutAtACornerKeepsItsOthers) {
  painter.PushClip({10, 10, 100, 80});
  painter.Box({0, 0, 60, 60}, {kRed});
  painter.PopClip();
  Bitmap image = Result();
  // The clip takes 10 pixels from the left and the bottom. The square from 10 to 59 that is left
  // must be filled right into each corner.
  for (auto [x, y] : {std::pair{10, 10}, {59, 10}, {10, 59}, {59, 59}}) ExpectColor(image, x, y, kRed);
  ExpectColor(image, 9, 30, kBlack);
}

TEST_F(Painting, SlicedSpritesKeepTheirBordersAndTilesRepeat) {
  auto colors = {kRed, kRed, kRed, kGreen, kGreen, kGreen, kBlue, kBlue, kBlue};
  auto frame = PackAtlas({Bitmap(20, 20, kBlack), Columns(colors, 9)})[1];
  frame->border = {3, 3, 3, 3};
  // Borders of 3 drawn 5 times as large take 15 pixels: red up to x 15, blue from 65, and green
  // stretched in between.
  painter.SlicedPicture({0, 0, 80, 50}, frame, {}, 5);
  painter.SlicedPicture({0, 60, 15, 30}, frame, {}, 5);  // no room for both borders: they share it
  painter.SlicedPicture({100, 0, 60, 50}, frame, {}, 5, false);
  // Tiles keep the sprite's own width of 9: red, green and blue take 3 pixels each, red starts
  // again at 109 and green at 112, and the cut comes at 114.
  painter.TiledPicture({100, 60, 14, 30}, frame);
  Bitmap image = Result();
  for (auto [x, y, color] : {std::tuple{7, 25, kRed},
                             {40, 25, kGreen},

                             {72, 25, kBlue},
                             {3, 75, kRed},
                             {11, 75, kBlue},
                             {107, 25, kRed},
                             {130, 25, kBlack},
                             {130, 5, kGreen},
                             {101, 75, kRed},
                             {107, 75, kBlue},
                             {110, 75, kRed},
                             {113, 75, kGreen},
                             {114, 75, kBlack}})
    ExpectColor(image, x, y, color);
}

TEST_F(Painting, FillsShowTheirPart) {
  struct Case {
    FillLook fill;
    bool left, right, bottom, top;  // which sides of the square are seen, near their middles
  } cases[] = {
      {{FillLook::Horizontal, 0.4f, FillLook::Left}, true, false, false, false},
      {{FillLook::Horizontal, 0.4f, FillLook::Right}, false, true, false, false},
      {{FillLook::Vertical, 0.4f, FillLook::Bottom}, false, false, true, false},
      {{FillLook::Vertical, 0.4f, FillLook::Top}, false, false, false, true},
      {{FillLook::Radial360, 0.4f, FillLook::Top, true}, false, true, false, false},
      {{FillLook::Radial360, 0.4f, FillLook::Top, false}, true, false, false, true},
      {{FillLook::Radial360, 0.6f, FillLook::Left, true}, false, true, false, true},
      {{FillLook::Radial360, 1}, true, true, true, true},
      {{FillLook::Vertical, 0}, false, false, false, false},
  };
  int at = 0;
  for (const Case& c : cases) painter.FilledPicture({float(at++ * 20), 0, 20, 20}, {}, c.fill, kRed);
  Bitmap image = Result();
  at = 0;
  for (const Case& c : cases) {
    SCOPED_TRACE(at);
    // A radial fill of 0.4 clockwise from the top sweeps 144 degrees, past the right side at 90
    // but short of the bottom at 180. The top is looked at just left of its middle, which this
    // sweep would reach last and one the other way reaches at once.
    int x = at++ * 20;
    // Just before each middle, clockwise.
    ExpectColor(image, x + 1, 9, c.left ? kRed : kBlack);
    ExpectColor(image, x + 18, 10, c.right ? kRed : kBlack);
    ExpectColor(image, x + 10, 1, c.bottom ? kRed : kBlack);
    ExpectColor(image, x + 9, 18, c.top ? kRed : kBlack);
  }
}

TEST_F(Painting, ALineThatTurnsBackKeepsItsWidth) {
  const Vector2 points[] = {{20, 20}, {180, 20}, {20, 50}};
  painter.Line(points, 10, kRed);
  Bitmap image = Result();
  for (int x : {30, 100, 170}) {
    // The first stretch covers y 15 to 25. These rows lie on both sides of its middle and show
    // whether it gets thinner towards the sharp turn.
    ExpectColor(image, x, 17, kRed);
    ExpectColor(image, x, 22, kRed);
  }
}

TEST_F(Painting, LooksChangeColours) {
  // What is set on the painter holds for later calls too, so each look is taken back before the
  // next is tried.
  painter.tint = {1, 1, 1, 0.5f};
  painter.Box({0, 0, 10, 10}, {kWhite});
  painter.tint = {};
  painter.grey = 1;
  // Grey keeps the brightness, to which green gives about 0.59: 255 * 0.59 = 150.
  painter.Box({10, 0, 10, 10}, {kGreen});
  painter.grey = 0;
  painter.addedLight = {0.5f, 0.5f, 0.5f, 0};
  painter.Box({20, 0, 10, 10}, {kRed});
  painter.addedLight = kNone;
  painter.Box({30, 0, 10, 10}, {kRed});
  painter.additive = true;
  painter.Box({30, 0, 10, 10}, {kGreen});
  Bitmap image = Result();
  ExpectColor(image, 5, 5, Pixel(128, 128, 128));
  ExpectColor(image, 15, 5, Pixel(150, 150, 150));
  ExpectColor(image, 25, 5, Pixel(255, 128, 128));
  ExpectColor(image, 35, 5, Pixel(255, 255, 0));
}

TEST_F(Painting, AnAtlasKeepsItsPicturesApartOnSmallPages) {
  std::vector<Bitmap> pictures;
  auto color = [](int i) { return Pixel(uint8_t(i), uint8_t(255 - i), 0); };
  // % comes before +, so widths run from 100 to 269 and heights from 100 to 256, in mixed order.
  for (int i = 0; i < 190; ++i) pictures.emplace_back(100 + i * 37 % 170, 100 + i * 53 % 157, color(i));
  auto sprites = PackAtlas(pictures);
  std::set<Texture*> textures;
  double needed = 0, taken = 0;
  for (int i = 0; i < 190; ++i) {
    painter.Picture({float(i), 0, 1, 90}, sprites[i]);
    needed += pictures[i].Width() * pictures[i].Height();
    // insert tells whether the texture is new, so a page counts once however many pictures it
    // holds.
    if (auto& texture = sprites[i]->texture; textures.insert(texture.get()).second)
      taken += texture->Width() * texture->Height();
  }
  Bitmap image = Result();
  // A sprite that is read beyond its edge would show its neighbour's colour in the first or last
  // row.
  for (int i = 0; i < 190; ++i)
    for (int y : {0, 89}) ExpectColor(image, i, y, color(i));
  EXPECT_LT(taken, needed * 1.2);
}

TEST_F(Painting, OnlyAnotherTextureCostsADrawCall) {
  auto icon = PackAtlas({Columns({kGreen, kGreen}, 2)})[0];
  auto text = TextLayout::Of("排行榜 Ranking", {});
  for (int i = 0; i < 2000; ++i) {
    // Boxes and icons take turns, so a call for each change between them would make thousands.
    // With the text there may be two in all.
    painter.Box({float(i % 200), 0, 1, 1}, {kRed, 2});
    painter.Picture({float(i % 200), 10, 1, 1}, icon);
    if (i == 1999) painter.Text({0, 90}, *text);
  }
  painter.End();
  EXPECT_EQ(painter.DrawCalls(), 2);

  painter.Begin(kAll);
  // The test keeps no reference to these textures, so they have to last until they are drawn.
  for (int i = 0; i < 20; ++i)
    painter.Picture({float(i * 10), 0, 10, 10}, New<Texture>(Bitmap(1, 1, Pixel(uint8_t(i * 10), 0, 0))), {0, 0, 1, 1});
  Bitmap image = Result();
  for (int i = 0; i < 20; ++i) ExpectColor(image, i * 10 + 5, 5, Pixel(uint8_t(i * 10), 0, 0));
}

TEST_F(Painting, TargetsKeepTheirTransparency) {
  painter.End();
  auto target = Texture::Target(20, 20);
  painter.Begin({0, 0, 20, 20}, target);
  Texture::Target(5, 5);  // whoever draws elsewhere meanwhile doesn't lead the painter astray
  painter.Box({0, 0, 10, 20}, {Color(kRed).WithAlpha(0.5f)});
  painter.End();
  Bitmap drawn = target->Read();
  // Colour and alpha come back apart: half transparent red still reads 255, not 128.
  ExpectColor(drawn, 5, 5, Pixel(255, 0, 0, 128));
  ExpectColor(drawn, 15, 5, Pixel());
  Screen::Clear(kWhite);
  painter.Begin(kAll);
  painter.Picture({0, 0, 20, 20}, target, {0, 0, 1, 1});
  Bitmap image = Result();
  // Half red and half white leave 127 of green and blue. If alpha were multiplied in twice, red
  // would fall to about 191.
  ExpectColor(image, 5, 5, Pixel(255, 127, 127));
  ExpectColor(image, 15, 5, kWhite);
}

TEST_F(Painting, APictureLikeTheLastOneIsNotDrawnAgain) {
  painter.End();
  auto icon = New<Texture>(Bitmap(2, 2, kGreen));
  // Draws one whole frame and tells whether it cost a draw call. Between frames only the box's
  // colour and the content of icon can differ.
  auto drawsAgain = [&](Color color, Pixel seen) {
    Screen::Clear({0, 0, 0, 1});
    painter.Begin(kAll);
    painter.Box({0, 0, 10, 10}, {color});
    painter.Picture({20, 0, 10, 10}, icon, {0, 0, 1, 1});
    painter.End();
    Screen::Present();
    bool drawn = DrawQuality::drawCalls > 0;
    ExpectColor(Screen::TakeScreenshot(), 25, 5, seen);  // what has been kept is there all the same
    return drawn;
  };
  EXPECT_TRUE(drawsAgain(Color(kRed), kGreen));
  EXPECT_FALSE(drawsAgain(Color(kRed), kGreen));
  EXPECT_TRUE(drawsAgain(Color(kWhite), kGreen));
  // The texture object and its place stay the same, so the new content alone must cause the
  // drawing.
  icon->Update(Bitmap(2, 2, kBlue));
  EXPECT_TRUE(drawsAgain(Color(kWhite), kBlue));
  Screen::RequestRedraw();
  EXPECT_TRUE(drawsAgain(Color(kWhite), kBlue));
  EXPECT_FALSE(drawsAgain(Color(kWhite), kBlue));
}

TEST_F(Painting, APictureThatIsFreedIsReadAgainWhenItIsNextDrawn) {
  painter.End();
  int reads = 0;
  auto page = New<Texture>(Bitmap(2, 2, kGreen));
  // The count shows when the picture is fetched: not when it is freed, nor for a frame that is
  // left out, but once when it is really drawn.
  page->ReadAgainBy([&] {
    ++reads;
    return Bitmap(2, 2, kGreen);
  });
  auto isDrawn = [&] {
    Screen::Clear({0, 0, 0, 1});
    painter.Begin(kAll);
    painter.Picture({20, 0, 10, 10}, page, {0, 0, 1, 1});
    painter.End();
    Screen::Present();
    return DrawQuality::drawCalls > 0;
  };
  isDrawn();
  Texture::FreeReadable();
  EXPECT_FALSE(isDrawn());  // It is still on the screen, and looks the same.
  EXPECT_EQ(reads, 0);
  Screen::RequestRedraw();
  EXPECT_TRUE(isDrawn());
  EXPECT_EQ(reads, 1);
  ExpectColor(Screen::TakeScreenshot(), 25, 5, kGreen);
}

TEST_F(Painting, SlowMovementIsDrawnInEverySecondFrame) {
  painter.End();
  // x goes on from one count to the next. 10 frames by 1 and 10 by 8 bring it to 90, so the box
  // never leaves the screen.
  float x = 0;
  auto countDrawn = [&](float pixelsPerFrame) {
    int drawn = 0;
    for (int frame = 0; frame < 10; ++frame) {
      x += pixelsPerFrame;
      Screen::Clear({0, 0, 0, 1});
      painter.Begin(kAll);
      painter.Box({x, 0, 10, 10}, {kRed});
      painter.End();
      Screen::Present();
      drawn += DrawQuality::drawCalls > 0;
    }
    return drawn;
  };
  countDrawn(0);
  EXPECT_EQ(countDrawn(1), Screen::IsSoftware() ? 5 : 10);
  EXPECT_LE(countDrawn(0), 1);  // It comes to where it stops.
  EXPECT_EQ(countDrawn(8), 10);
}

TEST(Changes, AreHeldByAFewRectanglesThatDoNotOverlap) {
  for (int seed = 1; seed <= 20; ++seed) {
    // Fixed seeds give the same numbers in each run, so a failure can be repeated from its seed.
    std::minstd_rand chance(static_cast<uint32_t>(seed));
    auto upTo = [&](int limit) { return static_cast<float>(chance() % static_cast<uint32_t>(limit)); };
    ChangedParts changes({1280, 720});
    std::vector<Vector2> places;
    for (int i = 0; i < 12; ++i) {
      // Parts within braces are evaluated from left to right, so a seed always gives the same
      // rectangles. The added 1 below keeps them from being empty.
      places.push_back({upTo(1280), upTo(720)});
      changes.Add({places.back().x, places.back().y, 1 + upTo(100), 1 + upTo(100)});
    }
    auto rects = changes.Rects();
    for (Vector2 place : places) {
      auto holds = [&](const Rect& rect) { return rect.Contains(place); };
      // None would mean a lost change, two an overlap.
      EXPECT_EQ(std::ranges::count_if(rects, holds), 1) << "seed " << seed;
    }
  }
}

TEST(NoGraphics, EverythingKeepsItsSizeAndDrawsNothing) {
  // This holds only while no screen is open. Drawing closes its own in TearDown.
  ASSERT_FALSE(Screen::HasGraphics());
  Screen::Resize(320, 200);
  Screen::Clear(kRed);
  auto target = Texture::Target(20, 10);
  Painter painter;
  painter.Begin(kAll, target);
  painter.Box({0, 0, 10, 10}, {kRed});
  auto text = TextLayout::Of("开始", {});
  painter.Text({}, *text);
  painter.End();
  EXPECT_EQ(target->Width(), 20);
  EXPECT_GT(text->PreferredWidth(), 40);
  EXPECT_EQ(Screen::TakeScreenshot().Width(), 320);
  EXPECT_EQ(painter.DrawCalls(), 0);
}

TEST(Pictures, SurviveTheirFileFormats) {
  Bitmap image(3, 2, kBlue);
  // Such a low alpha shows rounding: 10 * 40 / 255 is stored as 2, which would come back as 13 if
  // colours were multiplied by alpha on the way.
  image.At(0, 0) = Pixel(10, 20, 30, 40);
  image.At(2, 1) = kGreen;
  Bitmap read = Bitmap::Decode(image.Png());
  ASSERT_EQ(read.Width(), 3);
  EXPECT_EQ(read.At(0, 0), Pixel(10, 20, 30, 40));
  EXPECT_EQ(read.At(2, 1), kGreen);
  // It knows its size but holds no pixels: At throws, while Part gives empty ones.
  Bitmap unseen = Bitmap::DecodeSize(image.Png());
  EXPECT_EQ(unseen.Width(), 3);
  EXPECT_EQ(unseen.Height(), 2);
  EXPECT_THROW(unseen.At(0, 0), std::exception);
  EXPECT_EQ(unseen.Part(0, 0, 1, 1).At(0, 0), Pixel());
  Bitmap photo = Bitmap::Decode(Bitmap(40, 16, Pixel(200, 100, 50)).Jpeg());
  ASSERT_EQ(photo.Height(), 16);
  ExpectColor(photo, 20, 8, Pixel(200, 100, 50), 4);

  std::string png = image.Png(), jpeg = photo.Jpeg();
  std::string huge = png;
  huge[16] = 0x7f;  // the width's first byte
  // 12288 pixels on each side, which is allowed for one side alone, and the check sum of such a header.
  std::string square = png;
  // Signature, length and type take 8 + 4 + 4 bytes, so the width is at 16 and the height at 20.
  // The header's 13 bytes of data end at 29, where the check sum starts. The 8 is given because
  // the first zero would end the string.
  square.replace(16, 8, std::string("\0\0\x30\0\0\0\x30\0", 8));
  square.replace(29, 4, "\xbb\x82\x92\x5c");
  // The PNG's header is complete after 33 bytes, so 40 end within the next chunk. Reading the size
  // alone must refuse that too.
  for (std::string bytes :
       {std::string(), std::string("GIF89a"), png.substr(0, 40), huge, square, jpeg.substr(0, 20)}) {
    EXPECT_THROW(Bitmap::Decode(bytes), std::exception);
    EXPECT_THROW(Bitmap::DecodeSize(bytes), std::exception);
  }
  EXPECT_THROW(Bitmap(100000, 1), std::exception);
}

// A small file can take the libraries seconds. A limit for the sides says that strangers have made it.
TEST(Pictures, OfStrangersMustBeQuickToRead) {
  using namespace std::string_literals;
  auto number = [](size_t value) {
    std::string bytes;
    for (int shift : {24, 16, 8, 0}) bytes += static_cast<char>(value >> shift);
    return bytes;
  };
  // A chunk of a PNG that unpacks to so many zeros.
  auto chunkOfZeros = [&](const std::string& begin, size_t size) {
    std::string data(size, 0), packed(size + 100, 0);
    uLongf packedSize = packed.size();
    // compress takes the room there is from packedSize and leaves the length it has used in it.
    compress(reinterpret_cast<Bytef*>(packed.data()), &packedSize, reinterpret_cast<Bytef*>(data.data()), size);
    std::string chunk = begin + packed.substr(0, packedSize);
    auto sum = crc32(0, reinterpret_cast<Bytef*>(chunk.data()), static_cast<uInt>(chunk.size()));
    // The length leaves out the four letters of the type, while the check sum includes them.
    return number(chunk.size() - 4) + chunk + number(sum);
  };
  // The signature's 8 bytes and the first chunk's 25 make the header; the last 12 are the empty
  // end chunk.
  std::string png = Bitmap(8, 8).Png(), header = png.substr(0, 33), end = png.substr(png.size() - 12);
  // A transparent PNG of 8x8 pixels: each row has 33 bytes.
  auto pngWithData = [&](size_t size) { return header + chunkOfZeros("IDAT", size) + end; };
  constexpr int kLongestSide = 64;
  // 8 rows of 33 bytes are just what the picture needs. A megabyte for the same picture is read
  // without a limit and refused with one.
  EXPECT_EQ(Bitmap::Decode(pngWithData(8 * 33), kLongestSide).Width(), 8);
  EXPECT_EQ(Bitmap::Decode(pngWithData(1 << 20)).Width(), 8);
  EXPECT_THROW(Bitmap::Decode(pngWithData(1 << 20), kLongestSide), std::exception);

  // The 25 texts unpack to nearly 200 million bytes, from about a thousandth of that in the file.
  // The s keeps the zeros in the literal.
  std::string text = chunkOfZeros("zTXtname\0\0"s, 7'900'000), withTexts = png;
  for (int i = 0; i < 25; ++i) withTexts.insert(header.size(), text);
  std::clock_t before = std::clock();
  EXPECT_THROW(Bitmap::Decode(withTexts, kLongestSide), std::exception);
  // clock counts processor time, so other work on the machine hardly matters.
  EXPECT_LT(std::clock() - before, CLOCKS_PER_SEC / 5) << "The library would take a second.";

  // 16x16 pixels, in passes of which there may be thousands. So many would take long whoever has made them.
  auto jpegWithPasses = [](int count) {
    std::string jpeg = "\xff\xd8\xff\xdb\0\x43\0"s + std::string(64, 1) +
                       "\xff\xc2\0\x0b\x08\0\x10\0\x10\x01\x01\x11\0\xff\xc4\0\x14\x10\x01"s + std::string(15, 0) +
                       "\xe0"s;
    // A pass adds only 12 bytes, so a thousand of them fit in about 12 KB.
    for (int i = 0; i < count; ++i) jpeg += "\xff\xda\0\x08\x01\x01\0\x01\x3f\x10\0\x01"s;
    return jpeg + "\xff\xd9";
  };
  EXPECT_EQ(Bitmap::Decode(jpegWithPasses(20)).Width(), 16);
  // With a limit for the sides a single pass of this kind is refused; without one, only too many
  // are.
  EXPECT_THROW(Bitmap::Decode(jpegWithPasses(1), kLongestSide), std::exception);
  EXPECT_THROW(Bitmap::Decode(jpegWithPasses(1000)), std::exception);
}

TEST(Pictures, ShrinkToTheMeanOfWhatTheyCover) {
  Bitmap stripes(64, 64);  // white and transparent columns
  for (int y = 0; y < 64; ++y)
    for (int x = 0; x < 64; x += 2) stripes.At(x, y) = kWhite;
  Bitmap small = stripes.Scaled(8, 8);
  // Each pixel covers 8 x 8, half of them white, so alpha is 128. Colours count by their alpha; a
  // plain mean would turn the white grey.
  ExpectColor(small, 3, 3, Pixel(255, 255, 255, 128), 3);
  // Pixel 1 has its middle at 1.5 / 4 * 2 = 0.75, a quarter of the way from red's middle at 0.5 to
  // blue's at 1.5, so 255 * 0.75 = 191 of red is left.
  ExpectColor(Columns({kRed, kBlue}).Scaled(4, 1), 1, 0, Pixel(191, 0, 64), 2);
}
}  // namespace
