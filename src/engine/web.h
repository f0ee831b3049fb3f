#pragma once
// Web requests. They run beside the main thread; a routine waits for the answer:
//
//   WebAnswer answer = co_await WebRequest::Get(address, 6);
//   if (answer.IsError()) ...
//
// A request starts when it is made. It is given up when nobody holds it any more.

#include <atomic>
#include <memory>
#include <string>
#include <string_view>

#include "engine/routine.h"

struct WebAnswer {
  int32_t code = 0;   // the HTTP status, 0 when no answer came
  std::string error;  // empty on success; a status of 400 or more is an error
  std::string body;
  std::string headers;

  bool IsError() const { return !error.empty(); }
  // The value of a header, whatever capitals the name has. Empty when it is absent.
  std::string_view Header(std::string_view name) const;
};

class WebRequest {
 public:
  // Only http and https. The whole request may take so many seconds.
  static WebRequest Get(std::string url, double seconds);
  static WebRequest Head(std::string url, double seconds);
  static WebRequest Put(std::string url, std::string bytes, double seconds);

  bool IsDone() const { return myTransfer->done; }
  const WebAnswer& Answer() const { return myTransfer->answer; }  // once it is done

  bool await_ready() const noexcept { return false; }
  template <class Promise>
  void await_suspend(std::coroutine_handle<Promise> routine) const {
    Until([transfer = myTransfer] { return transfer->done.load(); }).await_suspend(routine);
  }
  WebAnswer await_resume() const { return std::move(myTransfer->answer); }

 private:
  friend class WebThread;
  enum class Method { Get, Head, Put };
  struct Transfer {
    Method method;
    std::string url;
    double seconds;
    std::string bytes;  // to send
    size_t sent = 0;    // how many of them are sent
    WebAnswer answer;
    char problem[256] = {};  // where the library writes what went wrong
    std::atomic<bool> done = false;
  };
  WebRequest(Method method, std::string url, double seconds, std::string bytes = {});
  std::shared_ptr<Transfer> myTransfer;
};

// A GET request that is tried up to `retryTimes` times, each in the frame after the last one has failed.
class MyWWW {
 public:
  MyWWW(std::string url, int retryTimes, double timeout)
      : myUrl(std::move(url)), myRetryTimes(retryTimes), myTimeout(timeout) {}
  Routine WaitForLoaded();

  std::string text, error;  // of the last try
  bool IsError() const { return !error.empty(); }

 private:
  std::string myUrl;
  int myRetryTimes;
  double myTimeout;
};

// Shows a page in the device's browser; only http and https addresses.
void OpenInBrowser(const std::string& url);
