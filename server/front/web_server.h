#pragma once
// A small web server for this device only, on a thread of its own:
//
//   WebServer server([](auto& request) { return WebServer::Answer{404, "no " + request.path}; });
//   Download(server.Address() + "/picture.png");
//
// It speaks as much of HTTP as the client's downloads and uploads need, and starts and stops at once, as each test has
// one. `answer` runs on the server's thread; what it throws becomes the status 500. Clients are served side by side,
// and each has 10 seconds for its request.

#include <arpa/inet.h>
#include <poll.h>
#include <strings.h>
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
    size_t cutAfter = std::string::npos;  // For tests: the connection ends after so many bytes of the body.
  };
  struct Request {
    std::string method;
    std::string path;     // with its query
    std::string headers;  // a line for each, which ends with CR LF
    std::string body;
    // The value of a header, in whatever capitals its name was sent; empty when it is absent.
    std::string Header(const std::string& name) const {
      for (size_t line = 0; line < headers.size();) {
        size_t lineEnd = std::min(headers.find("\r\n", line), headers.size());
        size_t colon = line + name.size();
        if (colon < lineEnd && headers[colon] == ':' && strncasecmp(&headers[line], name.c_str(), name.size()) == 0) {
          size_t value = std::min(headers.find_first_not_of(" \t", colon + 1), lineEnd);
          return headers.substr(value, lineEnd - value);
        }
        line = lineEnd + 2;
      }
      return {};
    }
  };
  using Answerer = std::function<Answer(const Request& request)>;

  // Port 0 stands for any free one. Throws when the port is taken.
  explicit WebServer(Answerer answer, int port = 0) : myAnswer(std::move(answer)) {
    mySocket = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    int reuse = 1;
    setsockopt(mySocket, SOL_SOCKET, SO_REUSEADDR, &reuse, sizeof reuse);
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
    shutdown(mySocket, SHUT_RDWR);  // By this Serve() ends, which runs on the thread.
    myThread.join();
    close(mySocket);
  }
  const std::string& Address() const { return myAddress; }  // "http://127.0.0.1:9224"

 private:
  using Clock = std::chrono::steady_clock;
  static constexpr std::chrono::seconds kPatience{10};
  static constexpr std::chrono::milliseconds kPauseAfterError{100};
  static constexpr int kMsBetweenLooks = 100;  // at clients whose time is over, and at whether new ones can be accepted
  static constexpr size_t kMaxClients = 64;
  static constexpr size_t kMaxHeaderSize = 1 << 16;
  static constexpr size_t kMaxBodySize = 1 << 22;

  struct Client {
    int socket;
    std::string text{};      // what has come of the request
    size_t requestSize = 0;  // 0 until all headers are there
    Clock::time_point until = Clock::now() + kPatience;
  };

  void Serve() {
    std::vector<Client> clients;
    Clock::time_point acceptFrom{};
    while (true) {
      bool accepts = clients.size() < kMaxClients && Clock::now() >= acceptFrom;
      // The first one takes new clients. Behind it stand the clients' own, in the same order as in `clients`.
      std::vector<pollfd> sockets{{mySocket, static_cast<short>(accepts ? POLLIN : 0), 0}};
      for (auto& client : clients) sockets.push_back({client.socket, POLLIN, 0});
      constexpr int kForever = -1;
      bool waitsForEvents = clients.empty() && accepts;
      poll(sockets.data(), sockets.size(), waitsForEvents ? kForever : kMsBetweenLooks);

      for (size_t i = 0; i < clients.size(); ++i) {
        bool hasData = sockets[i + 1].revents != 0;
        bool isServed = hasData && !ReceiveFrom(clients[i]);
        bool stays = !isServed && Clock::now() <= clients[i].until;
        if (!stays) close(std::exchange(clients[i].socket, -1));
      }
      std::erase_if(clients, [](auto& client) { return client.socket < 0; });

      if (sockets[0].revents == 0) continue;
      int client = accept4(mySocket, nullptr, nullptr, SOCK_CLOEXEC);
      if (client >= 0) {
        clients.push_back({client});
      } else if (errno == EINVAL) {
        break;  // The destructor has shut the socket down.
      } else {
        acceptFrom = Clock::now() + kPauseAfterError;  // The process may have no file handles left.
      }
    }
    for (auto& client : clients) close(client.socket);
  }

  // Reads what has come, and answers once the request is whole. False when the client is done with, or given up.
  bool ReceiveFrom(Client& client) {
    char part[1 << 16];
    auto count = recv(client.socket, part, sizeof part, MSG_DONTWAIT);
    if (count <= 0) return false;
    client.text.append(part, static_cast<size_t>(count));

    size_t headerEnd = client.text.find("\r\n\r\n");
    if (client.requestSize == 0 && headerEnd != std::string::npos) {
      size_t bodySize = std::strtoul(Parsed(client.text).Header("Content-Length").c_str(), nullptr, 10);
      if (bodySize > kMaxBodySize) return false;
      client.requestSize = headerEnd + 4 + bodySize;
    }
    if (client.requestSize == 0) return client.text.size() < kMaxHeaderSize;  // Its header isn't complete yet.
    if (client.text.size() < client.requestSize) return true;
    Reply(client.socket, Parsed(client.text));
    return false;
  }

  static Request Parsed(const std::string& text) {  // an empty request when the first line makes no sense
    size_t methodEnd = text.find(' ');
    size_t pathEnd = text.find(' ', methodEnd + 1);
    size_t lineEnd = text.find("\r\n");
    if (pathEnd > lineEnd) return {};
    size_t headers = lineEnd + 2;
    size_t body = text.find("\r\n\r\n") + 4;
    return {.method = text.substr(0, methodEnd),
            .path = text.substr(methodEnd + 1, pathEnd - methodEnd - 1),
            .headers = text.substr(headers, body - 2 - headers),  // without the empty line behind them
            .body = text.substr(body)};
  }

  void Reply(int client, const Request& request) {
    Answer answer{500, "no answer"};
    try {
      answer = myAnswer(request);
    } catch (const std::exception&) {
    }
    // Behind the status HTTP wants a phrase, which nobody reads: "-".
    std::string text = "HTTP/1.1 " + std::to_string(answer.status) +
                       " -\r\nConnection: close\r\nContent-Length: " + std::to_string(answer.body.size()) + "\r\n\r\n";
    if (request.method != "HEAD") text += answer.body.substr(0, answer.cutAfter);  // For tests the body can end early.
    // SO_SNDTIMEO gives up a client that stops reading, and `until` one that reads too slowly.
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
