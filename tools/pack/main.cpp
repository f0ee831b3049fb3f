// pack CONTENT ART APP KEY: packs the content folder and what was made of the art's sources into the app's folder,
// signed with the private key in the file KEY. A key that isn't there yet is made.

#include <cstdio>
#include <exception>
#include <filesystem>

#include "engine/files.h"
#include "startup/signature.h"
#include "tools/pack/pack_content.h"

int main(int count, char** arguments) try {
  if (count != 5) {
    std::fputs("usage: pack CONTENT ART APP KEY\n", stderr);
    return 2;
  }
  std::string keyFile = arguments[4];
  if (!std::filesystem::exists(keyFile)) {
    Files::Write(keyFile, Signature::NewKey());
    std::filesystem::permissions(keyFile, std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);
  }
  PackContent(arguments[1], arguments[2], arguments[3], Files::Read(keyFile));
  return 0;
} catch (const std::exception& error) {
  std::fprintf(stderr, "pack: %s\n", error.what());
  return 1;
}
