// The sanitizer takes the thread-local memory of libraries loaded late, as the graphics driver, for what an
// older C library laid out, and at times stumbles over it while it looks for leaks.
extern "C" const char* __asan_default_options() { return "intercept_tls_get_addr=0"; }
