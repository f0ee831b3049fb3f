#include "device/system_info.h"

#include <GLES3/gl3.h>
#include <sys/utsname.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>
#include <iterator>
#include <thread>

#include "core/enctrypt_util.h"
#include "core/numbers.h"
#include "core/string_util.h"
#include "engine/draw/screen.h"

// The system's own files have no size to go by.
static Text ReadSystemFile(const char* path) {
  std::ifstream file(path);
  return Text(std::string(std::istreambuf_iterator<char>(file), {}));
}
static Text FirstLine(const char* path) {
  Text text = ReadSystemFile(path);
  return Text(text.substr(0, text.find('\n')));
}

Text SystemInfo::Model() { return FirstLine("/sys/devices/virtual/dmi/id/product_name"); }

Text SystemInfo::OperatingSystem() {
  utsname system;
  return uname(&system) == 0 ? Text(std::string(system.sysname) + " " + system.release) : Text("Linux");
}

// The first line that names the processor. On some systems, such as phones, it is called "Hardware".
Text SystemInfo::Processor() {
  Text name = Empty;
  ForEachLine(ReadSystemFile("/proc/cpuinfo"), [&](std::string_view line) {
    size_t colon = line.find(": ");
    if (name.empty() && colon != line.npos && (line.starts_with("model name") || line.starts_with("Hardware")))
      name = line.substr(colon + 2);
  });
  return name;
}

int32_t SystemInfo::ProcessorCount() { return static_cast<int32_t>(std::thread::hardware_concurrency()); }

int32_t SystemInfo::MemorySize() {
  constexpr int64_t kKilobyte = 1024;
  return ClampTo<int32_t>(sysconf(_SC_PHYS_PAGES) / kKilobyte * sysconf(_SC_PAGESIZE) / kKilobyte);
}

Text SystemInfo::GraphicsName() {
  auto* name = Screen::HasGraphics() ? glGetString(GL_RENDERER) : nullptr;
  return Text(name ? reinterpret_cast<const char*>(name) : "");
}

// In megabytes; 0 if the driver of the graphics card doesn't tell.
int32_t SystemInfo::GraphicsMemorySize() {
  constexpr int64_t kMegabyte = 1024 * 1024;
  for (auto* file :
       {"/sys/class/drm/card0/device/mem_info_vram_total", "/sys/class/drm/card1/device/mem_info_vram_total"}) {
    int64_t bytes = std::atoll(FirstLine(file).c_str());
    if (bytes > 0) return ClampTo<int32_t>(bytes / kMegabyte);
  }
  return 0;
}

int32_t SystemInfo::GraphicsShaderLevel() {
  if (!Screen::HasGraphics()) return 0;
  GLint minor = 0;
  glGetIntegerv(GL_MINOR_VERSION, &minor);
  return minor > 0 ? 45 : 35;  // from version 3.1 of the graphics interface on, and for 3.0
}

Text SystemInfo::Identity() {
  Text machine = FirstLine("/etc/machine-id");
  return machine.empty() ? Text(Empty) : EnctryptUtil::Md5("arena " + machine);
}
