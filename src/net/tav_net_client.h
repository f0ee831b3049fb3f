#pragma once
#include "net/i_tav_net_client.h"
#include "net/net_config.h"

// A connection over TCP or KCP. Its records are read on the connection's own thread.
std::shared_ptr<ITavNetClient> MakeTavNetClient(bool kcp, const NetConfig& config);
