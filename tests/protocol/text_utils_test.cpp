/*
 * Checks that text held as UTF-8 is counted, cut and limited by UTF-16 units, and that product
 * names start with the shop's prefix.
 */
#include "protocol/text_utils.h"

#include <gtest/gtest.h>

#include "core/common_utils.h"
#include "protocol/const.h"

namespace {

TEST(TextUtils, CountUtf16UnitsAndCutBetweenCharacters) {
  // The emoji counts as 2 and the other four characters as 1 each, 6 in all. Shortening to 4 would
  // split the emoji, so it is left out whole.
  constexpr std::string_view text = "aé中😀b";
  EXPECT_EQ(TextUtils::Length(text), 6);
  EXPECT_EQ(TextUtils::Shorten(text, 4), "aé中");
  EXPECT_EQ(TextUtils::Shorten(text, 5), "aé中😀");
  EXPECT_EQ(TextUtils::Skip(text, 3), "😀b");
  EXPECT_EQ(TextUtils::Shorten(text, -1), "");
  EXPECT_EQ(TextUtils::Length("\xff\xe4\xb8"), 3);  // no UTF-8
  EXPECT_EQ(CommonUtils::GetByteCount(text), 10);
  EXPECT_EQ(TextUtils::CheckLength(""), 404);
  EXPECT_EQ(TextUtils::CheckLength("中中中中中中"), 0);
  EXPECT_EQ(TextUtils::CheckLength("中中中中中中a"), 405);
}

TEST(Const, ProductsAreNamedAfterTheShop) {
  Const::IAP_PREFIX = "shop.";
  EXPECT_EQ(Const::IAP_PRODUCT_INFO().begin()->first, "shop.diamond.6");
}

}  // namespace
