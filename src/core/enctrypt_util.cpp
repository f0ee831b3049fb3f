#include "core/enctrypt_util.h"

#include <openssl/evp.h>

Text EnctryptUtil::Md5(std::string_view text, std::string_view encoding) {
  if (encoding != "UTF-8") return "";  // Texts are kept in UTF-8 only. Scripts may still ask for another encoding.
  unsigned char digest[EVP_MAX_MD_SIZE];
  unsigned size = 0;
  if (!EVP_Digest(text.data(), text.size(), digest, &size, EVP_md5(), nullptr))
    throw AccessError("MD5 isn't available");
  Text out = Empty;
  for (unsigned i = 0; i < size; ++i) out += fmt::format("{:02X}", digest[i]);
  return out;
}
