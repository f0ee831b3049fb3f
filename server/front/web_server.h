#pragma once
// A small web server for tests, on a free port of this machine or a given one. `answer` runs on the server's thread.

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <functional>
#include <optional>
#include <stdexcept>
#include <string>
#include <thread>

class WebServer {
 public:
  struct Answer {
    int status = 200;
    std::string body;
    size_t cutAfter = std::string::npos;  // the connection then ends in the middle of the body
  };
  struct Request {
    std::string method, path, headers, body;             // the path with its query; each header ends with CR LF
    std::string Header(const std::string& name) const {  // empty when it is absent
      size_t at = ("\r\n" + headers).find("\r\n" + name + ": ");
      if (at == headers.npos) return {};
      at += name.size() + 2;
      return headers.substr(at, headers.find("\r\n", at) - at);
    }
  };
  using Answerer = std::function<Answer(const Request& request)>;

  explicit WebServer(Answerer answer, int port = 0) : myAnswer(std::move(answer)) {
    mySocket = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    int again = 1;
    setsockopt(mySocket, SOL_SOCKET, SO_REUSEADDR, &again, sizeof again);
    sockaddr_in address{};
    address.sin_port = htons(static_cast<uint16_t>(port));
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    if (bind(mySocket, reinterpret_cast<sockaddr*>(&address), size) || listen(mySocket, 64))
      throw std::runtime_error("no socket at port " + std::to_string(port));
    getsockname(mySocket, reinterpret_cast<sockaddr*>(&address), &size);
    myAddress = "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port));
    myThread = std::thread([this] { Serve(); });
  }
  ~WebServer() {
    shutdown(mySocket, SHUT_RDWR);
    myThread.join();
    close(mySocket);
  }
  const std::string& Address() const { return myAddress; }

 private:
  void Serve() {
    while (true) {
      int client = accept(mySocket, nullptr, nullptr);
      if (client < 0) return;
      if (auto request = Read(client)) Reply(client, *request);
      close(client);
    }
  }
  static std::optional<Request> Read(int client) {
    std::string text;
    auto readUntil = [&](auto done) {
      char part[4096];
      while (!done()) {
        auto count = read(client, part, sizeof part);
        if (count <= 0) return false;
        text.append(part, static_cast<size_t>(count));
      }
      return true;
    };
    if (!readUntil([&] { return text.find("\r\n\r\n") != text.npos; })) return {};
    size_t method = text.find(' '), path = text.find(' ', method + 1), line = text.find("\r\n") + 2;
    size_t body = text.find("\r\n\r\n") + 4;
    Request request{
        text.substr(0, method), text.substr(method + 1, path - method - 1), text.substr(line, body - 2 - line), {}};
    size_t size = std::strtoul(request.Header("Content-Length").c_str(), nullptr, 10);
    if (!readUntil([&] { return text.size() >= body + size; })) return {};
    request.body = text.substr(body, size);
    return request;
  }
  void Reply(int client, const Request& request) {
    Answer answer = myAnswer(request);
    std::string text = "HTTP/1.1 " + std::to_string(answer.status) +
                       " -\r\nConnection: close\r\nContent-Length: " + std::to_string(answer.body.size()) + "\r\n\r\n";
    if (request.method != "HEAD") text += answer.body.substr(0, answer.cutAfter);
    for (size_t sent = 0; sent < text.size();) {
      auto count = send(client, text.data() + sent, text.size() - sent, MSG_NOSIGNAL);
      if (count <= 0) return;
      sent += static_cast<size_t>(count);
    }
  }
  Answerer myAnswer;
  std::string myAddress;
  int mySocket;
  std::thread myThread;
};
