/*
 * Gives drawing tests a screen in memory, cleared to black before each test, and a comparison for
 * single pixels. The world is shut down first at the end, so whatever it lets go of still finds
 * the screen open.
 */
#pragma once
#include <gtest/gtest.h>

#include "engine/draw/screen.h"
#include "engine/world.h"

// A black picture of 200 x 100 in memory.
struct Drawing : testing::Test {
  void SetUp() override {
    // When this fails, gtest skips the test's body but still calls TearDown.
    ASSERT_TRUE(Screen::OpenInMemory(200, 100));
    Screen::Clear({0, 0, 0, 1});
  }
  void TearDown() override {
    World::ShutDown();
    Screen::Close();
  }
};

// Colours may differ by rounding.
inline void ExpectColor(const Bitmap& image, int x, int y, Pixel wanted, int tolerance = 2) {
  Pixel p = image.At(x, y);
  bool same = std::abs(p.r - wanted.r) <= tolerance && std::abs(p.g - wanted.g) <= tolerance &&
              std::abs(p.b - wanted.b) <= tolerance && std::abs(p.a - wanted.a) <= tolerance;
  EXPECT_TRUE(same) << "at " << x << ", " << y << ": " << int(p.r) << ' ' << int(p.g) << ' ' << int(p.b) << ' '
                    << int(p.a) << " instead of " << int(wanted.r) << ' ' << int(wanted.g) << ' ' << int(wanted.b)
                    << ' ' << int(wanted.a);
}

inline constexpr Pixel kBlack(0, 0, 0), kWhite(255, 255, 255), kRed(255, 0, 0), kGreen(0, 255, 0), kBlue(0, 0, 255);
