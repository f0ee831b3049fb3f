#pragma once
// A small web server, on a free port of this machine or a given one. `answer` runs on the server's thread; what it
// throws is answered with 500. A client has some seconds for his request, and holds up nobody meanwhile.

#include <arpa/inet.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <functional>
#include <stdexcept>
#include <string>
#include <thread>
#include <utility>
#include <vector>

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
  using Clock = std::chrono::steady_clock;
  static constexpr std::chrono::seconds kPatience{10};
  static constexpr size_t kMostClients = 64, kMostHeaders = 1 << 16, kMostBody = 1 << 26;

  struct Client {
    int socket;
    std::string text{};  // what has come of the request
    size_t size = 0;     // of the whole, once its headers are there
    Clock::time_point until = Clock::now() + kPatience;
  };

  void Serve() {
    std::vector<Client> clients;
    while (true) {
      short welcome = clients.size() < kMostClients ? POLLIN : 0;
      std::vector<pollfd> sockets{{mySocket, welcome, 0}};
      for (auto& client : clients) sockets.push_back({client.socket, POLLIN, 0});
      poll(sockets.data(), sockets.size(), clients.empty() ? -1 : 200);
      for (size_t i = 0; i < clients.size(); ++i)
        if (sockets[i + 1].revents ? !ReceiveFrom(clients[i]) : Clock::now() > clients[i].until)
          close(std::exchange(clients[i].socket, -1));
      std::erase_if(clients, [](auto& client) { return client.socket < 0; });
      if (!sockets[0].revents) continue;
      int client = accept(mySocket, nullptr, nullptr);
      if (client >= 0) clients.push_back({client});
      if (client < 0 && errno == EINVAL) break;  // this server ends
    }
    for (auto& client : clients) close(client.socket);
  }
  bool ReceiveFrom(Client& client) {  // until it has its answer, or is given up
    char part[1 << 16];
    auto count = recv(client.socket, part, sizeof part, MSG_DONTWAIT);
    if (count <= 0) return false;
    client.text.append(part, static_cast<size_t>(count));
    if (size_t headers = client.text.find("\r\n\r\n"); client.size == 0 && headers != std::string::npos) {
      size_t body = std::strtoul(Parsed(client.text).Header("Content-Length").c_str(), nullptr, 10);
      client.size = headers + 4 + std::min(body, kMostBody + 1);
    }
    if (client.size == 0) return client.text.size() < kMostHeaders;
    if (client.text.size() < client.size) return client.size <= kMostBody;
    Reply(client.socket, Parsed(client.text));
    return false;
  }
  static Request Parsed(const std::string& text) {
    size_t line = text.find("\r\n"), method = text.find(' '), path = text.find(' ', method + 1);
    if (path > line) return {};
    size_t body = text.find("\r\n\r\n") + 4;
    return {text.substr(0, method), text.substr(method + 1, path - method - 1),
            text.substr(line + 2, body - 2 - (line + 2)), text.substr(body)};
  }
  void Reply(int client, const Request& request) {
    Answer answer{500, "no answer"};
    try {
      answer = myAnswer(request);
    } catch (const std::exception&) {
    }
    std::string text = "HTTP/1.1 " + std::to_string(answer.status) +
                       " -\r\nConnection: close\r\nContent-Length: " + std::to_string(answer.body.size()) + "\r\n\r\n";
    if (request.method != "HEAD") text += answer.body.substr(0, answer.cutAfter);
    timeval patience{kPatience.count(), 0};
    setsockopt(client, SOL_SOCKET, SO_SNDTIMEO, &patience, sizeof patience);
    auto until = Clock::now() + kPatience;
    for (size_t sent = 0; sent < text.size() && Clock::now() < until;) {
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
