#pragma once
// Scrambles the scripts in the asset packages, so that they can't be read at a glance. It protects nothing:
// what vouches for a package is its hash in the manifest.

#include <span>
#include <string>

struct SimpleEncrypt {
  // Both in place; decode undoes encode.
  static void encode(std::span<char> bytes);
  static void decode(std::span<char> bytes);
};
