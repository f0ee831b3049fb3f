#pragma once
// Who made the downloaded content: packages hold scripts, so only those of the maker's key are used.
// Keys are Ed25519 in PEM form; the app carries the public one.

#include <string>
#include <string_view>

struct Signature {
  static bool IsValid(std::string_view text, std::string_view signature, const std::string& publicKey);

  // For the tool that packs the content; these throw.
  static std::string NewKey();
  static std::string PublicKey(const std::string& privateKey);
  static std::string Sign(std::string_view text, const std::string& privateKey);
};
