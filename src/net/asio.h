#pragma once
// The one way to the network library, for the sockets' own files only.

#define ASIO_STANDALONE
#define ASIO_NO_DEPRECATED
#include <asio.hpp>
