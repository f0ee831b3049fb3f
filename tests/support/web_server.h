/*
 * Answers HTTP requests on the loopback interface from one thread, which serves one connection
 * after the other: it reads up to the blank line that ends the headers, asks the Answerer, replies
 * and closes. The constructor listens before the thread starts, so Address() can be used at once.
 * The destructor shuts the socket down to wake the thread from accept, joins it, and only then
 * closes the socket.
 */
#pragma once
// A small web server for tests, on a free port of this machine. `answer` runs on the server's thread.

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <functional>
#include <string>
#include <thread>

class WebServer {
 public:
  struct Answer {
    int status = 200;
    std::string body;
    // Content-Length still gives the full size: a body of 10 bytes with cutAfter 4 is announced as
    // 10 and ends after 4.
    size_t cutAfter = std::string::npos;  // the connection then ends in the middle of the body
  };
  using Answerer = std::function<Answer(const std::string& method, const std::string& path)>;

  explicit WebServer(Answerer answer) : myAnswer(std::move(answer)) {
    mySocket = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    // The port is still 0, so the system picks a free one, which getsockname then reads back.
    if (bind(mySocket, reinterpret_cast<sockaddr*>(&address), size) || listen(mySocket, 64)) std::abort();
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
      std::string request;
      char part[4096];
      while (request.find("\r\n\r\n") == request.npos) {
        auto count = read(client, part, sizeof part);
        if (count <= 0) break;
        request.append(part, static_cast<size_t>(count));
      }
      size_t method = request.find(' '), path = request.find(' ', method + 1);
      // For "GET /a HTTP/1.1" the blanks are at 3 and 6, which gives "GET" and "/a". Without a
      // second blank the connection closes unanswered.
      if (path != request.npos) Reply(client, request.substr(0, method), request.substr(method + 1, path - method - 1));
      close(client);
    }
  }
  void Reply(int client, const std::string& method, const std::string& path) {
    Answer answer = myAnswer(method, path);
    std::string text = "HTTP/1.1 " + std::to_string(answer.status) +
                       " -\r\nConnection: close\r\nContent-Length: " + std::to_string(answer.body.size()) + "\r\n\r\n";
    if (method != "HEAD") text += answer.body.substr(0, answer.cutAfter);
    for (size_t sent = 0; sent < text.size();) {
      // send may take just a part, hence the loop. MSG_NOSIGNAL turns a client that has hung up
      // into an error instead of a signal that ends the process.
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
