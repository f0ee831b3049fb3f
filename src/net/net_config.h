#pragma once
#include <cstdint>
#include <string>

// How a network connects. Changes count from its next connect on.
struct NetConfig {
  std::string ip = "127.0.0.1";
  int32_t port = 8888;
  int32_t dpMode = 0;                 // 0 TCP, 1 KCP, 2 KCP and, where that fails, TCP
  float connectTimeOut = 10;          // seconds, as are all times here
  int32_t receiveBufferSize = 65536;  // bytes; a received frame must fit into it
  int32_t kcpMTU = 450;               // bytes of a datagram, KCP's headers included
  bool enableHeartBeat = true;
  float heartBeatWhenIdle = 1;  // the quiet time after which a heartbeat is sent
  float heartBeatTimeOut = 12;  // the quiet time after which the connection counts as lost
};
