#pragma once
// Turns content/ into what ships with the app:
//
//   content/app/         files that stand beside the program as they are
//   content/resources/   what is built in: the launch screen and whatever it shows
//   content/assets/      everything else, in packages that a server can update
//   content/packages.json  which package a file goes to
//
// Files below AssetBundles/ and HotFixLua/ are known by their whole name, the others without extension.
// Scripts are scrambled: main.lua becomes main.bytes. Each scene with ground gets its navigation mesh,
// and what is loaded before a match is listed by what the settings name.

#include <string>
#include <vector>

#include "startup/package_manifest.h"

struct ContentPackage {
  std::string name;
  std::vector<AssetPackage::Asset> assets;
  List<Text> dependencies = Empty;
};

// Writes the packages and their signed list into one folder, as the app and the servers have it.
void WritePackages(const std::string& folder, std::vector<ContentPackage> packages, const std::string& privateKey);

// All of it, into the app's folder.
void PackContent(const std::string& content, const std::string& art, const std::string& appFolder,
                 const std::string& privateKey);
