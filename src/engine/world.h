#pragma once
// The running scene: its root nodes, and the frame that moves them all. SceneInstance and MonoSingleton are the bases
// of components of which there is one.

#include <functional>
#include <string>

#include "core/event.h"
#include "engine/frame_time.h"
#include "engine/node.h"

class World {
 public:
  // Runs one frame, which lasts so many real seconds: new components start, then come EachFrame, routines, LateFrame,
  // and the destruction of what was marked for it.
  static void RunFrame(double realSeconds);
  // Goes on with the routines that wait by `co_await FrameDrawn()`. To be called once the frame is drawn.
  static void ResumeAfterDrawing();

  static const std::vector<Node*>& Roots();
  // These give null when there is none. The path may leave out nodes, as "ShopPanel/BuyBtn" for a button anywhere below
  // that panel.
  static Ptr<Node> Find(std::string_view name);  // the first node of that name, active or not
  static Ptr<Node> FindActive(std::string_view path);
  template <class T>
  static Ptr<T> FindComponent(bool includeInactive = false) {
    for (auto* root : Roots())
      if (includeInactive || root->IsActiveSelf())
        if (auto found = root->GetBelow<T>(includeInactive)) return found;  // begins with the root itself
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

  // At the end of the frame the present scene is destroyed, but for nodes that survive (Node::SurviveSceneLoads), and
  // `build` adds the nodes of the new one.
  using Builder = std::function<void()>;
  static void LoadScene(std::string name, Builder build);
  static const std::string& SceneName();
  static MulAction<const std::string&> OnSceneLoaded, OnSceneUnloaded;

  // Destroys everything. Meanwhile singletons aren't made anew.
  static void ShutDown();
  static bool IsShuttingDown();
};

// The base of scene components that others reach by T::Instance(). That is empty while there is none, and using it then
// throws. When there are several, it is the one created last.
template <class T, class Base = Component>
class SceneInstance : public Base {
 public:
  static Weak<T> Instance() { return sInstance; }

 protected:
  void SetInstance() { sInstance = Weak<T>(static_cast<T*>(this)); }  // to be called first of all in Created

 private:
  static inline Weak<T> sInstance;
};

// The base of a component of which there is one for the whole run: T::Instance() finds it in the scene, or makes it
// when it is first asked for.
template <class T>
class MonoSingleton : public Component {
 public:
  static Weak<T> Instance() {
    if (!sInstance && !World::IsShuttingDown()) {
      auto found = World::FindComponent<T>(/*includeInactive=*/true);
      if (!found) found = (new Node(std::string(T::DescribedName)))->template Add<T>();
      sInstance = Weak<T>(found);
      found->node->SurviveSceneLoads();
    }
    return sInstance;
  }

 private:
  static inline Weak<T> sInstance;
};
