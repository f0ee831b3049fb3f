/*
 * Carries a connection's bytes over TCP with asio. Open looks up the name and connects; Start sets
 * the socket up and begins a chain of reads, one at a time. Write empties the outbox until the
 * socket takes no more, and goes on once it can. It relies on the non-blocking mode set in Start,
 * without which it would stall the thread.
 */
#include "net/tcp_socket.h"

using asio::ip::tcp;

std::shared_ptr<NetSocket> NetSocket::OverTcp(size_t bufferSize) {
  return std::make_shared<TcpSocket>(NetRunner::Tcp(), bufferSize);
}

TcpSocket::TcpSocket(NetRunner& runner, size_t bufferSize)
    : TcpSocket(runner, bufferSize, tcp::socket(runner.Context())) {}
TcpSocket::TcpSocket(NetRunner& runner, size_t bufferSize, tcp::socket accepted)
    : AsioSocket(runner, bufferSize), myResolver(myContext), mySocket(std::move(accepted)) {}

void TcpSocket::Open(const std::string& ip, int port) {
  Resolve(myResolver, ip, port, [this](std::error_code error, tcp::resolver::results_type found) {
    if (error || !IsOpen()) return Fail();  // It may have been closed while the name was looked up.
    asio::async_connect(mySocket, found, OwningHandler([this](std::error_code failed, const tcp::endpoint&) {
                          if (failed)
                            Fail();
                          else
                            HandleConnected();
                        }));
  });
}

void TcpSocket::Start() {
  std::error_code error;
  mySocket.set_option(tcp::no_delay(true), error);  // Small messages don't wait for others.
  mySocket.non_blocking(true, error);
  Read();
}

void TcpSocket::Read() {
  // While the owner is busy nothing is read, so bytes pile up in the system's buffer and TCP slows
  // the sender.
  if (IsOwnerBusy()) {
    return myRunner.AtNextTick(OwningHandler([this] {
      if (IsOpen()) Read();
    }));
  }
  mySocket.async_read_some(FreeBuffer(), OwningHandler([this](std::error_code error, size_t size) {
                             if (error) return Fail();
                             HandleReceived(size);
                             if (IsOpen()) Read();
                           }));
}

void TcpSocket::Write() {
  while (!myWaits) {
    if (myWritten == myWriting.size()) {
      myWriting.clear();
      myWritten = 0;
      TakeOutbox(myWriting);
      if (myWriting.empty()) return;
    }
    std::error_code error;
    // A write may take just a part: if 600 of 1000 bytes are taken, the next round offers the 400
    // from offset 600.
    myWritten += mySocket.write_some(asio::buffer(myWriting) + myWritten, error);
    if (error == asio::error::would_block) {
      // While this is set, further calls of Write end at once, so at most one wait is pending.
      myWaits = true;
      mySocket.async_wait(tcp::socket::wait_write, OwningHandler([this](std::error_code) {
                            myWaits = false;
                            if (IsConnected()) Write();
                          }));
    } else if (error) {
      // What is still to be sent is dropped. The socket fails later, when Read meets the same error: all that has
      // arrived is read before that.
      myWritten = myWriting.size();
    }
  }
}

void TcpSocket::CloseTransport() {
  std::error_code ignored;
  myResolver.cancel();
  // This fails on a socket that never connected, which doesn't matter here.
  mySocket.shutdown(tcp::socket::shutdown_both, ignored);
  mySocket.close(ignored);
}
