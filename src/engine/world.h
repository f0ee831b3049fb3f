#pragma once
// The running scene: its root nodes, and the frame that moves them all.

#include <functional>
#include <string>

#include "core/event.h"
#include "engine/frame_time.h"
#include "engine/node.h"

class World {
 public:
  // One frame of so many real seconds: starts, each frame, routines, the late pass, then destruction.
  static void RunFrame(double realSeconds);
  // What `co_await FrameDrawn()` waits for; called once the frame is on the screen.
  static void ResumeAfterDrawing();

  static const std::vector<Node*>& Roots();
  static Ptr<Node> Find(std::string_view name);        // the first node of that name, active or not
  static Ptr<Node> FindActive(std::string_view path);  // which may tell nodes anywhere above it: "ShopPanel/BuyBtn"
  template <class T>
  static Ptr<T> FindComponent(bool includeInactive = false) {
    for (auto* root : Roots())
      if (includeInactive || root->IsActiveSelf())
        if (auto found = root->GetBelow<T>(includeInactive)) return found;
    return nullptr;
  }
  template <class T>
  static std::vector<T*> FindComponents(bool includeInactive = false) {  // in the order of the scene
    std::vector<T*> found;
    for (auto* root : Roots())
      if (includeInactive || root->IsActiveSelf()) root->Collect(found, includeInactive);
    return found;
  }
  static Ptr<Node> FindWithTag(std::string_view tag);  // the first active one
  static std::vector<Node*> FindAllWithTag(std::string_view tag);

  // Destroys the present scene, but for what survives, then builds the new one at the end of the frame.
  using Builder = std::function<void()>;
  static void LoadScene(std::string name, Builder build);
  static const std::string& SceneName();
  static MulAction<const std::string&> OnSceneLoaded, OnSceneUnloaded;

  // Destroys everything; nothing is created by singletons from then on.
  static void ShutDown();
  static bool IsShuttingDown();
};

// The base of scene components that others reach by T::Instance(), which throws when it is used while there
// is none. A second one takes over; the destruction of an earlier one leaves the present one alone.
template <class T, class Base = Component>
class SceneInstance : public Base {
 public:
  static Weak<T> Instance() { return sInstance; }

 protected:
  void SetInstance() { sInstance = Weak<T>(static_cast<T*>(this)); }  // in Created, first of all

 private:
  static inline Weak<T> sInstance;
};

// One component for the whole run: found in the scene or made when it is first asked for.
template <class T>
class MonoSingleton : public Component {
 public:
  static Weak<T> Instance() {
    if (!sInstance && !World::IsShuttingDown()) {
      auto found = World::FindComponent<T>(true);
      if (!found) found = (new Node(std::string(T::DescribedName)))->template Add<T>();
      sInstance = Weak<T>(found);
      found->node->SurviveSceneLoads();
    }
    return sInstance;
  }

 private:
  static inline Weak<T> sInstance;
};
