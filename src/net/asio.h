#pragma once
// The one way to the network library, for the sockets' own files only.

#define ASIO_STANDALONE
#define ASIO_NO_DEPRECATED
#if __has_feature(thread_sanitizer)
#define ASIO_DISABLE_FENCED_BLOCK  // the sanitizer doesn't know fences; the library's locks do without them
#endif
#include <asio.hpp>
