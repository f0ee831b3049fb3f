#include "core/log.h"
#include "engine/app.h"

int main(int count, char** words) {
  int result = 1;
  Guard([&] { result = App::Run(App::Options::Read(count, words)); });
  return result;
}
