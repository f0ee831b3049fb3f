/*
 * Checks how a text is broken into lines, measured, fitted to its box, cut short and drawn. The
 * layout tests hand a text and a style to TextLayout::Of and compare the lines, characters and
 * images that come back with numbers worked out by hand. The drawing tests paint such a layout on
 * a black screen and judge the pixels. Indices count UTF-16 units of the text as it was given,
 * tags included, and y grows upwards from the top of the text, so lower lines have negative
 * heights.
 */
#include <string>

#include "engine/draw/painter.h"
#include "engine/draw/text_layout.h"
#include "engine/draw_fixture.h"

namespace {
// The tests that leave the width at 0 expect a text to break at its own line breaks alone.
TextStyle Style(float size, float width = 0, float height = 0) {
  TextStyle style;
  style.size = size;
  style.box = {width, height};
  return style;
}

// The lines of an ASCII or Chinese text, with a bar between them.
std::string Lines(const std::string& text, const TextStyle& style) {
  std::u16string units;
  // A layout counts in UTF-16 units and a std::string in bytes, so this table leads from one to
  // the other. Continuation bytes (10xxxxxx) begin no character and are skipped: "胜利" gives 0, 3
  // and the closing 6. It has one entry for each character, so a character that takes two units
  // would shift all that follow it.
  std::vector<size_t> starts;  // of each UTF-16 unit in the text
  for (size_t i = 0; i < text.size(); ++i)
    if ((text[i] & 0xC0) != 0x80) starts.push_back(i);
  // A line may end behind the last character, and its end is looked up here as well.
  starts.push_back(text.size());
  std::string lines;
  for (auto& line : TextLayout::Of(text, style)->Lines())
    lines += (lines.empty() ? "" : "|") +
             text.substr(starts[size_t(line.start)], starts[size_t(line.end)] - starts[size_t(line.start)]);
  return lines;
}

// At size 20 a Chinese character is 20 wide, so the box of 100 holds five. Nine characters break
// into five and four. Where the sixth is a comma, or the fifth an opening bracket, the break moves
// one character forward, to four and the rest. A blank at a break stays with the line before it,
// while a line break in the text belongs to neither line.
TEST(TextLayout, BreaksLinesWhereReadersExpectIt) {
  struct Case {
    const char *text, *lines;
  } cases[] = {
      {"", ""},
      {"one two three four", "one two |three four"},
      {"one\ntwo\n", "one|two|"},
      {"incomprehensibilities", "incompre|hensibiliti|es"},  // longer than the box
      {"这是一个很长的句子", "这是一个很|长的句子"},
      {"这是一个很，长的句", "这是一个|很，长的句"},  // no line begins with a comma
      {"这是一个「很长的句", "这是一个|「很长的句"},  // none ends with an opening bracket
      {"这是一个很长", "这是一个|很长"},              // no line has a single character
      {"这是一个很长。", "这是一个|很长。"},          // a sign doesn't count
      {"胜利 victory 胜利", "胜利 |victory |胜利"},
      {"one two     ", "one two     "},                         // blanks hang over the edge
      {"one\u00A0two\u00A0three", "one\u00A0two\u00A0|three"},  // better than within a word
      {"这是一个\u00A0two", "这是一|个\u00A0two"},              // no line begins with a blank
  };
  for (auto& c : cases) EXPECT_EQ(Lines(c.text, Style(20, 100)), c.lines) << c.text;
  // The box is as narrow as before, but without wrapping its width breaks nothing.
  TextStyle open = Style(20, 100);
  open.wrap = false;
  EXPECT_EQ(Lines("one two three four", open), "one two three four");
}

TEST(TextLayout, MeasuresLinesAndCharacters) {
  // The units are 胜 0, 利 1, a 2, two blanks 3 and 4, the line break 5, the face 6 and 7, and b 8.
  // The place behind the last one, 9, makes ten characters.
  auto text = TextLayout::Of("胜利a  \n\U0001F600b", Style(20));
  ASSERT_EQ(text->Lines().size(), 2u);
  float letter = TextLayout::Advance('a', Style(20));
  EXPECT_FLOAT_EQ(TextLayout::Advance(U'胜', Style(20)), 20);
  // The two blanks before the line break don't count towards the width.
  EXPECT_FLOAT_EQ(text->PreferredWidth(), 40 + letter);
  // A line is 1.2 times as high as its letters: 24 for size 20.
  EXPECT_FLOAT_EQ(text->PreferredHeight(), 2 * 24);
  EXPECT_FLOAT_EQ(text->Lines()[1].top, -24);
  EXPECT_EQ(text->Lines()[1].start, 6);
  ASSERT_EQ(text->Characters().size(), 10u);  // the face takes two units; one behind the last
  EXPECT_FLOAT_EQ(text->Characters()[1].x, 20);
  EXPECT_GT(text->Characters()[6].width, 0);
  // The second unit of the face has an entry of its own without a width, so that indices keep
  // matching the text.
  EXPECT_EQ(text->Characters()[7].width, 0);
  EXPECT_EQ(text->Characters()[8].line, 1);
  // A point finds the nearest gap between characters: 12 lies beyond the middle of the first one,
  // which ends at 20, so the answer is 1. Points outside are drawn to the nearest line and then to
  // its end (9) or its start (6).
  EXPECT_EQ(text->CharacterAt({12, -5}), 1);
  EXPECT_EQ(text->CharacterAt({500, -30}), 9);
  EXPECT_EQ(text->CharacterAt({-5, -500}), 6);
  // An empty text is still one line high.
  EXPECT_EQ(TextLayout::Of("", Style(20))->PreferredHeight(), 24);
}

TEST(TextLayout, HebrewRunsFromRightToLeftInItsLine) {
  auto text = TextLayout::Of("a שו", Style(20));  // The word has a wide letter and then a narrow one.
  EXPECT_GT(text->Characters()[2].width, 0);
  EXPECT_LT(text->Characters()[2].width, text->Characters()[3].width);

  TextStyle style = Style(20);
  style.tags = true;
  auto words = TextLayout::Of("a שו <b>ש</b> b", style);
  // Tags take up indices too: "<b>" stands at 5 to 7, so the second Hebrew word is 8 and the last
  // b is 14. From left to right the line shows a, the second word, the blank at 4, the first word
  // and b.
  auto x = [&](size_t i) { return words->Characters()[i].x; };
  EXPECT_LT(x(0), x(8));  // the second word comes first
  EXPECT_LT(x(8), x(4));
  EXPECT_LT(x(4), x(2));
  EXPECT_LT(x(2), x(14));
}

TEST(TextLayout, FitsTheLargestSizeAndAlignsInItsBox) {
  TextStyle style = Style(20, 100, 60);
  style.fitMin = 5;
  style.fitMax = 40;
  // Dividing the height of a line by 1.2 gives back the size that was chosen.
  auto sizeOf = [&](const std::string& text) { return TextLayout::Of(text, style)->Lines()[0].height / 1.2f; };
  EXPECT_FLOAT_EQ(sizeOf("胜利胜利"), 25);  // one line of four
  // One character could grow to 50, as 60 / 1.2 shows, but fitMax stops it at 40. The 900 letters
  // below end at fitMin.
  EXPECT_FLOAT_EQ(sizeOf("胜"), 40);
  EXPECT_FLOAT_EQ(sizeOf(std::string(900, 'x')), 5);

  style = Style(20, 100, 60);
  style.anchor = TextAnchor::LowerRight;
  auto text = TextLayout::Of("胜利\n胜", style);
  // Two lines take 48 of the 60, which leaves 12 above them. Lines are aligned one by one: the
  // first is 40 wide and begins at 60, the second is 20 wide and begins at 80.
  EXPECT_FLOAT_EQ(text->Lines()[0].top, -12);
  EXPECT_FLOAT_EQ(text->Characters()[0].x, 60);
  EXPECT_FLOAT_EQ(text->Characters()[3].x, 80);
  style.anchor = TextAnchor::MiddleCenter;
  // Half of what is left over goes to either side: (100 - 40) / 2 = 30, and (60 - 24) / 2 = 18
  // from the top.
  EXPECT_FLOAT_EQ(TextLayout::Of("胜利", style)->Characters()[0].x, 30);
  EXPECT_FLOAT_EQ(TextLayout::Of("胜利", style)->Lines()[0].top, -18);
}

TEST(TextLayout, LeavesOutWhatDoesNotFit) {
  // Two lines of 24 fit into the height of 50, a third would need 72. The fourteen characters
  // would fill lines of five, five and four.
  TextStyle style = Style(20, 100, 50);
  style.excess = TextExcess::Cut;
  auto cut = TextLayout::Of("胜利胜利胜利胜利胜利胜利胜利", style);
  EXPECT_EQ(cut->Lines().size(), 2u);
  EXPECT_EQ(cut->VisibleCharacters(), 10);
  EXPECT_FLOAT_EQ(cut->PreferredHeight(), 72);  // as much as all of it would need
  style.excess = TextExcess::Ellipsis;
  auto dots = TextLayout::Of("胜利胜利胜利胜利胜利胜利胜利", style);
  // One character of the second line makes room for the dots.
  EXPECT_EQ(dots->VisibleCharacters(), 9);
  EXPECT_LE(dots->Lines()[1].width, 100);
  style.wrap = false;
  // Six characters need 120, so the dots replace the last two. Four need 80 and stay whole,
  // without dots.
  EXPECT_EQ(TextLayout::Of("胜利胜利胜利", style)->VisibleCharacters(), 4);
  EXPECT_EQ(TextLayout::Of("胜利胜利", style)->VisibleCharacters(), 4);
}

TEST(TextLayout, TagsShapeTheTextOnlyWhenTheyAreWanted) {
  TextStyle plain = Style(20), tags = plain;
  tags.tags = true;
  auto width = [](const char* text, const TextStyle& style) { return TextLayout::Of(text, style)->PreferredWidth(); };
  // The size holds within its tag alone: 40 + 20 + 20.
  EXPECT_FLOAT_EQ(width("<size=40>胜</size><color=#ff0000>利</color><i>胜</i>", tags), 80);
  EXPECT_GT(width("<b>ill</b>", tags), width("ill", tags));
  EXPECT_GT(width("<b>ill</b>", plain), width("<b>", plain));
  // What isn't a complete and valid tag is shown as it stands, so it is as wide as in a plain
  // text.
  for (const char* text :
       {"a < b", "<b", "</b>", "<color=nothing>", "<size=x>", "<script>", "<size=-3>", "<quad size=a />"})
    EXPECT_FLOAT_EQ(width(text, tags), width(text, plain)) << text;

  auto text = TextLayout::Of("胜<quad size=30 x=0.5 y=0 width=0.2 height=0.1 />利", tags);
  ASSERT_EQ(text->Images().size(), 1u);
  const auto& image = text->Images()[0];
  EXPECT_EQ(image.start, 1);
  EXPECT_EQ(image.rect.x, 20);
  // The picture is as high as its size, 30, and its width follows from the part of the image that
  // it shows: 30 * 0.2 / 0.1 = 60. The next character begins at 20 + 60, and the line grows to 1.2
  // * 30.
  EXPECT_FLOAT_EQ(image.rect.width, 60);
  EXPECT_FLOAT_EQ(image.rect.height, 30);
  EXPECT_EQ(image.uv, (Rect{0.5f, 0, 0.2f, 0.1f}));
  EXPECT_FLOAT_EQ(text->Characters()[size_t(image.end)].x, 80);
  EXPECT_FLOAT_EQ(text->Lines()[0].height, 36);
}

TEST(TextLayout, IsKeptWhileItIsInUse) {
  auto text = TextLayout::Of("每一帧", Style(20));
  for (int i = 0; i < 5000; ++i) {
    TextLayout::Of(std::to_string(i), Style(20));
    // Asking just once in a thousand rounds lets a thousand other texts go by between two
    // requests.
    ASSERT_EQ(i % 1000 == 0 ? TextLayout::Of("每一帧", Style(20)) : text, text);
  }
  EXPECT_FALSE(TextLayout::Of("每一帧", Style(21)) == text);
}

struct Writing : Drawing {
  // The screen must be black beforehand, since Ink takes whatever isn't black for writing. The
  // place is the upper left corner of the text.
  Bitmap Draw(const std::string& text, const TextStyle& style, const TextLook& look, Vector2 at = {20, 90}) {
    Screen::Clear(kBlack);
    Painter painter;
    painter.Begin({0, 0, 200, 100});
    painter.Text(at, *TextLayout::Of(text, style), look);
    painter.End();
    return Screen::TakeScreenshot();
  }
  // The smallest rectangle around all pixels that aren't black.
  static Rect Ink(const Bitmap& image) {
    // Without any ink these values stay as they are and give a rectangle of negative width, which
    // the last test relies on.
    Vector2 min{1000, 1000}, max{-1, -1};
    for (int y = 0; y < image.Height(); ++y) {
      for (int x = 0; x < image.Width(); ++x) {
        // Values up to 40 are passed over, so the faint rim of a smoothed edge doesn't widen the
        // result. Blue alone doesn't count.
        if (image.At(x, y).r > 40 || image.At(x, y).g > 40) {
          min = {std::min(min.x, float(x)), std::min(min.y, float(y))};
          // A pixel reaches from x to x + 1, so a single one gives a width of 1.
          max = {std::max(max.x, x + 1.f), std::max(max.y, y + 1.f)};
        }
      }
    }
    return Rect::Between(min, max);
  }
};

TEST_F(Writing, StandsInTheMiddleOfItsLineAndSharp) {
  Bitmap image = Draw("田", Style(50), Color());
  Rect ink = Ink(image);
  // The character is 50 wide from 20 on, and its line is 60 high from 90 down, which puts the
  // middle at 45 and 60.
  EXPECT_NEAR(ink.Center().x, 45, 2);
  EXPECT_NEAR(ink.Center().y, 60, 2);
  EXPECT_NEAR(ink.height, 42, 5);
  // Moved by less than a pixel it is the same picture, not a blurred one.
  Bitmap moved = Draw("田", Style(50), Color(), {20.3f, 89.8f});
  EXPECT_TRUE(std::equal(image.Data(), image.Data() + 200 * 100, moved.Data()));
}

TEST_F(Writing, HasOutlinesShadowsAndColoursOfTags) {
  TextStyle style = Style(50);
  Rect plain = Ink(Draw("一", style, Color()));
  style.outline = 4;
  style.tags = true;
  TextLook look(Color{1, 1, 1, 1});
  look.outline = kGreen;
  Bitmap image = Draw("<color=red>一</color>", style, look);
  Vector2 middle = plain.Center();
  ExpectColor(image, int(middle.x), int(middle.y), kRed);
  // Two pixels above the plain character is the middle of an outline 4 wide. That outline adds 4
  // on either side, hence the 8 below.
  ExpectColor(image, int(middle.x), int(plain.Top()) + 2, kGreen);
  Rect outlined = Ink(image);
  EXPECT_NEAR(outlined.width, plain.width + 8, 2);
  look.shadow = kRed;
  look.shadowOffset = {10, -20};
  Rect shadowed = Ink(Draw("一", style, look));
  // The shadow is cast by the outlined character, so it is measured from the outlined edges and
  // not from the plain ones.
  EXPECT_NEAR(shadowed.Right(), outlined.Right() + 10, 1);
  EXPECT_NEAR(shadowed.y, outlined.y - 20, 1);
  // Outline and shadow keep their own colours here, and still no pixel of them may be left.
  look.color.a = 0;  // fades with its text
  EXPECT_LT(Ink(Draw("一", style, look)).width, 0);
}
}  // namespace
