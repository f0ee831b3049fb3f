#pragma once
#include "net/asio_socket.h"

class TcpSocket final : public AsioSocket {
 public:
  TcpSocket(NetRunner& runner, size_t bufferSize);
  TcpSocket(NetRunner& runner, size_t bufferSize, asio::ip::tcp::socket accepted);

 private:
  void Open(const std::string& ip, int port) override;
  void Start() override;
  void Write() override;
  void CloseTransport() override;
  void Read();

  asio::ip::tcp::resolver myResolver;
  asio::ip::tcp::socket mySocket;
  std::vector<uint8_t> myWriting;  // taken from the outbox; myWritten bytes of it are on their way
  size_t myWritten = 0;
  bool myWaits = false;  // until the socket takes more
};
