#pragma once
// Hands results over to the main thread: any thread puts in, the main thread takes out each frame.
//
//   while (auto result = myResults.TryDequeue()) Show(*result);

#include <deque>
#include <mutex>
#include <optional>

template <class T>
class ConcurrentQueue {
 public:
  void Enqueue(T item) {
    std::lock_guard lock(myMutex);
    myItems.push_back(std::move(item));
  }
  std::optional<T> TryDequeue() {
    std::lock_guard lock(myMutex);
    if (myItems.empty()) return {};
    std::optional<T> item(std::move(myItems.front()));
    myItems.pop_front();
    return item;
  }

 private:
  std::mutex myMutex;
  std::deque<T> myItems;
};
