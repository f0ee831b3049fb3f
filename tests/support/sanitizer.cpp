// The sanitizer takes the thread-local memory of libraries loaded late, as the graphics driver, for what an
// older C library laid out, and at times stumbles over it while it looks for leaks.
extern "C" const char* __asan_default_options() { return "intercept_tls_get_addr=0"; }

// The software rasteriser loses the code that it has made of some shaders, and some of its settings; nothing of ours is
// held there. Its library has the first of these names on Debian 12, and the second one on Debian 13.
extern "C" const char* __lsan_default_suppressions() { return "leak:swrast_dri.so\nleak:libgallium"; }
