/*
 * Makes Ed25519 keys, signs texts and checks signatures through OpenSSL, with keys passed in and
 * out as PEM text. Smart pointers own the OpenSSL objects, so exceptions and early returns leak
 * nothing. A key that can't be read makes IsValid return false, while PublicKey and Sign throw.
 */
#include "startup/signature.h"

#include <openssl/evp.h>
#include <openssl/pem.h>

#include <memory>

#include "core/error.h"

namespace {

template <auto Free>
struct Freed {
  template <class T>
  void operator()(T* object) const {
    Free(object);
  }
};
using Key = std::unique_ptr<EVP_PKEY, Freed<EVP_PKEY_free>>;
using Context = std::unique_ptr<EVP_MD_CTX, Freed<EVP_MD_CTX_free>>;
using Bio = std::unique_ptr<BIO, Freed<BIO_free_all>>;

const uint8_t* Data(std::string_view text) { return reinterpret_cast<const uint8_t*>(text.data()); }
// The BIO reads the text in place without a copy, so the text must outlive it.
Bio Open(const std::string& text) { return Bio(BIO_new_mem_buf(text.data(), static_cast<int>(text.size()))); }

template <class F>
std::string Pem(F write) {
  Bio out(BIO_new(BIO_s_mem()));
  if (!write(out.get())) throw AccessError("the key can't be written");
  char* text = nullptr;
  // This points into the BIO's own memory, so the string is copied out before `out` is freed.
  long size = BIO_get_mem_data(out.get(), &text);
  return {text, static_cast<size_t>(size)};
}

Key PrivateKey(const std::string& pem) {
  Key key(PEM_read_bio_PrivateKey(Open(pem).get(), nullptr, nullptr, nullptr));
  if (!key) throw AccessError("this is no private key");
  return key;
}

}  // namespace

bool Signature::IsValid(std::string_view text, std::string_view signature, const std::string& publicKey) {
  Key key(PEM_read_bio_PUBKEY(Open(publicKey).get(), nullptr, nullptr, nullptr));
  Context context(EVP_MD_CTX_new());
  // Ed25519 takes no separate digest, hence the nulls, and needs the whole text in one call. Only
  // 1 means success; errors can be 0 or negative.
  return key && EVP_DigestVerifyInit(context.get(), nullptr, nullptr, nullptr, key.get()) == 1 &&
         EVP_DigestVerify(context.get(), Data(signature), signature.size(), Data(text), text.size()) == 1;
}

std::string Signature::NewKey() {
  Key key(EVP_PKEY_Q_keygen(nullptr, nullptr, "ED25519"));
  // Without a cipher the key is written unencrypted, so PrivateKey needs no password.
  return Pem([&](BIO* out) { return PEM_write_bio_PrivateKey(out, key.get(), nullptr, nullptr, 0, nullptr, nullptr); });
}

std::string Signature::PublicKey(const std::string& privateKey) {
  Key key = PrivateKey(privateKey);
  return Pem([&](BIO* out) { return PEM_write_bio_PUBKEY(out, key.get()); });
}

std::string Signature::Sign(std::string_view text, const std::string& privateKey) {
  Key key = PrivateKey(privateKey);
  Context context(EVP_MD_CTX_new());
  std::string signature(64, 0);  // the length of every Ed25519 signature
  // Goes in as the room in the buffer and comes back as the length written.
  size_t size = signature.size();
  if (EVP_DigestSignInit(context.get(), nullptr, nullptr, nullptr, key.get()) != 1 ||
      EVP_DigestSign(context.get(), reinterpret_cast<uint8_t*>(signature.data()), &size, Data(text), text.size()) != 1)
    throw AccessError("the text can't be signed");
  return signature;
}
