/*
 * Checks the package format and the rules by which packages are compared and named, without an app
 * or a server. Packages are built in memory, then read, damaged or cut short. For the comparisons,
 * small lists of names and hashes are turned into one line of text, which also fixes the order of
 * the results.
 */
#include <gtest/gtest.h>

#include "startup/ab_util.h"
#include "startup/asset_package.h"

namespace {

TEST(AssetPackage, NoDamagePassesUnnoticed) {
  const std::string bytes = AssetPackage::Build({{"b", "second"}, {"a", "first"}, {"empty", ""}});
  auto package = AssetPackage::FromBytes(bytes);
  EXPECT_EQ(package->Names(), (std::vector<std::string_view>{"a", "b", "empty"}));
  EXPECT_EQ(package->Get("a"), "first");
  EXPECT_EQ(package->Get("empty"), "");
  EXPECT_THROW(package->Get("c"), AccessError);
  EXPECT_NO_THROW(AssetPackage::Check(bytes, package->Hash()));

  // The names stand one after the other without a gap, 7 bytes in all, and the index ends behind
  // them. The assets hold no zero byte, so a zero after this point is padding, where a flipped bit
  // need not be noticed.
  size_t indexEnd = bytes.find("abempty") + 7;
  for (size_t i = 0; i < bytes.size(); ++i) {
    if (i >= indexEnd && bytes[i] == 0) continue;  // fills the space between assets
    std::string damaged = bytes;
    damaged[i] ^= 1;
    EXPECT_THROW(AssetPackage::Check(damaged, package->Hash()), DamagedPackage) << i;
  }
  // Cut anywhere up to the first byte of "second", the package lacks at least that asset and must
  // be refused, even when it is empty.
  for (size_t size = 0; size <= bytes.find("second"); ++size)
    EXPECT_THROW(AssetPackage::Check(bytes.substr(0, size), package->Hash()), DamagedPackage) << size;
}

PackageManifest Manifest(std::initializer_list<std::pair<const char*, const char*>> packages) {
  PackageManifest manifest;
  for (auto& [name, hash] : packages) manifest.packages[name] = {name, hash, Empty};
  return manifest;
}

std::string Names(const ABMetaNodes& nodes) {
  std::string text;
  for (auto& [name, node] : nodes) text += name + ":" + node.hash + " ";
  return text;
}

TEST(ABUtil, WhatTheCacheNeeds) {
  auto builtIn = Manifest({{"same", "1"}, {"other", "1"}, {"gone", "1"}});
  auto remote = Manifest({{"other", "2"}, {"same", "1"}, {"new", "2"}});
  EXPECT_EQ(Names(ABUtil::FullDiff(remote)), "other:2 same:1 new:2 ");
  // "same" has an equal hash and "gone" is absent from the remote list, so neither is work; new
  // packages come before changed ones.
  EXPECT_EQ(Names(ABUtil::DiffManifest(builtIn, remote)), "new:2 other:2 ");

  ABMetaNodes cached{{"old", {"old", "1"}}, {"changed", {"changed", "1"}}, {"kept", {"kept", "2"}}};
  std::string work;
  for (auto& node :
       ABUtil::DiffCaching(ABUtil::FullDiff(Manifest({{"new", "2"}, {"kept", "2"}, {"changed", "2"}})), cached))
    work += node.name + std::to_string(node.tempTag) + " ";
  // The tag is 2 for a package that is not cached, 1 for one with another hash, and -1 for one
  // that the list no longer has. "kept" has the same hash and is left out.
  EXPECT_EQ(work, "new2 changed1 old-1 ");
}

TEST(ABUtil, Names) {
  // The leading "Assets/" is dropped, letters become small, "/" becomes "-" and the dot of the
  // ending "=", so that the path can be won back from the name, apart from its capitals.
  EXPECT_EQ(ABUtil::Path2AssetBundleName("Assets/AssetBundles/Config/boss.csv"), "assetbundles-config-boss=csv");
  EXPECT_EQ(ABUtil::AloneABName2RelativePath("assetbundles-config-boss=csv"), "assetbundles/config/boss.csv");
  EXPECT_EQ(ABUtil::GetNameFromAloneAssetBundle("assetbundles-config-boss=csv"), "boss");
  EXPECT_EQ(ABUtil::GetNameFromAloneAssetBundle("bundles-image-hero"), "hero");
  // A package's name is also used for its file in the cache, so it must not lead to another
  // folder. Dots inside a name are fine, as in "c..d".
  for (auto name : {"", ".", "..", "../evil", "/etc/passwd", "a/b", "a\\b", "a\n", "cache.json", ".hidden"})
    EXPECT_FALSE(ABUtil::IsPackageName(name)) << name;
  for (auto name : {"@all", "_shared", "a=b-c..d", "角色"}) EXPECT_TRUE(ABUtil::IsPackageName(name)) << name;
}

}  // namespace
