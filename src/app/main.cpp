#include "core/log.h"
#include "device/credential_store.h"
#include "engine/app.h"

int main(int count, char** words) {
  int result = 1;
  CredentialStore::UseDesktop();
  Guard([&] { result = App::Run(App::Options::Read(count, words)); });
  return result;
}
