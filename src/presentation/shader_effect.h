#pragma once
// Passing changes of how one renderer looks. Of several on a renderer the newest is seen; when the last one goes, the
// renderer has its own materials again.
//
//   myGlow = OutlineObject::Create(renderer, 0.05f, OutlineObject::FriendColor);
//   ShaderEffect::Destroy(myGlow);

#include "engine/renderer.h"
#include "engine/world.h"

class ShaderEffect : public RefCounted {
 public:
  using Materials = List<Ref<Material>>;
  const Weak<Renderer> myRender;
  int32_t myGroupID = -1;  // within a group the newest of a kind ends the others
  bool myDestroyed = false;

  explicit ShaderEffect(const Weak<Renderer>& renderer) : myRender(renderer) {}
  static void NotifyCreated(const Ref<ShaderEffect>& se);
  static void Destroy(const Ref<ShaderEffect>& se);  // harmless for none, and for one that is over
  void Recreate();                                   // one that was destroyed, on top
  void StayOnTop();                                  // seen again if a newer one covers it
  bool IsValid() const;
  void NotifyParamsChanged();

  // Does its work on one slot. With `switchShader` it puts its own material there. Otherwise that is there already, and
  // only gets new values.
  virtual void Apply(Materials& retMats, size_t matID, const Ref<Material>& srcMat, bool switchShader);
  virtual std::string_view Kind() const = 0;

 protected:
  static Ref<Material> GetMaterial(int32_t idx);
  static Ref<Shader> GetShader(int32_t idx);
  static Ref<Texture> GetTexture(int32_t idx);
};

// Holds the materials that effects are drawn with, and knows the effects of each renderer.
class ShaderEffectHelper : public SceneInstance<ShaderEffectHelper> {
 public:
  List<Ref<Material>> Materials;
  List<Ref<Shader>> Shaders;
  List<Ref<Texture>> Textures;

  void NotifyCreated(const Ref<ShaderEffect>& se);
  void NotifyDestroy(const Ref<ShaderEffect>& se);
  void NotifyParamsChanged(const Ref<ShaderEffect>& se);
  bool IsSeen(const ShaderEffect& se);  // no newer one covers it
  void CleanCache();                    // forgets destroyed renderers
  // The materials that a renderer gets back when its last effect ends, for those who change its own look meanwhile.
  // Null if there has been no effect on it.
  ShaderEffect::Materials* FindOwnMaterials(const Renderer& renderer);

  void Created() override;
  COMPONENT(ShaderEffectHelper, Component, Materials, Shaders, Textures)

 private:
  struct RendererData {
    Weak<Renderer> renderer;
    ShaderEffect::Materials mySrcMats;   // as they were before its first effect
    ShaderEffect::Materials shown;       // as its effects have left them
    std::vector<Ref<ShaderEffect>> ses;  // the oldest first
  };
  RendererData* Find(const ShaderEffect& se);
  static void Apply(RendererData& data, bool switchShader);  // its newest effect, to all slots
  std::vector<RendererData> myData;
};

// ---- the kinds

// Tints by a colour; white changes nothing.
class StateColorObject : public ShaderEffect {
 public:
  using ShaderEffect::ShaderEffect;
  static Ref<StateColorObject> Create(const Weak<Renderer>& renderer, Color stateColor);
  void SetParams(Color stateColor);
  Color GetStateColor() const { return myStateColor; }
  void Apply(Materials& retMats, size_t matID, const Ref<Material>& srcMat, bool switchShader) override;
  std::string_view Kind() const override { return "StateColorObject"; }

 protected:
  virtual int32_t GetShader() const { return 1; }
  Color myStateColor;
};

// Adds a colour.
class StateColorObjectAdd : public StateColorObject {
 public:
  using StateColorObject::StateColorObject;
  static Ref<StateColorObjectAdd> CreateStateColorAdd(const Weak<Renderer>& renderer, Color stateColor);
  std::string_view Kind() const override { return "StateColorObjectAdd"; }

 protected:
  int32_t GetShader() const override { return 12; }
};

// A shimmer in place of the model.
class HideObject : public ShaderEffect {
 public:
  using ShaderEffect::ShaderEffect;
  static Ref<HideObject> Create(const Weak<Renderer>& renderer);
  void SetParams(float time);
  void Apply(Materials& retMats, size_t matID, const Ref<Material>& srcMat, bool switchShader) override;
  std::string_view Kind() const override { return "HideObject"; }

 private:
  float myTime = 0;
};

class GrayObject : public ShaderEffect {
 public:
  using ShaderEffect::ShaderEffect;
  static Ref<GrayObject> Create(const Weak<Renderer>& renderer);
  void Apply(Materials& retMats, size_t matID, const Ref<Material>& srcMat, bool switchShader) override;
  std::string_view Kind() const override { return "GrayObject"; }
};

// Burns away: whole at an amount of 0, gone at 1; `startAmount` is the width of the glow. Materials 0, 4, 8 and 11 of
// the helper do that.
class DissolveObject : public ShaderEffect {
 public:
  using ShaderEffect::ShaderEffect;
  static Ref<DissolveObject> Create(const Weak<Renderer>& renderer, float amount, float startAmount, Color fireColor,
                                    int32_t material);
  void SetParams(float amount, float startAmount, Color fireColor);
  void Apply(Materials& retMats, size_t matID, const Ref<Material>& srcMat, bool switchShader) override;
  std::string_view Kind() const override { return "DissolveObject"; }

 private:
  float myAmount = 0, myStartAmount = 0;
  Color myFireColor;
  int32_t myMaterial = 0;
};

// A pale shape with a coloured rim, as of somebody in the grass.
class FadeObject : public ShaderEffect {
 public:
  using ShaderEffect::ShaderEffect;
  static constexpr Color FriendColor{0, 1, 1, 0}, EnermyColor{1, 0, 0, 1};
  static Ref<FadeObject> Create(const Weak<Renderer>& renderer);
  void SetColor(Color c);
  void Apply(Materials& retMats, size_t matID, const Ref<Material>& srcMat, bool switchShader) override;
  std::string_view Kind() const override { return "FadeObject"; }

 private:
  Color myColor{0, 1, 1, 1};
};

// A gleam, which FlashObjectManager lets pass.
class FlashObject : public ShaderEffect {
 public:
  using ShaderEffect::ShaderEffect;
  static Ref<FlashObject> Create(const Weak<Renderer>& renderer);
  void Apply(Materials& retMats, size_t matID, const Ref<Material>& srcMat, bool switchShader) override;
  std::string_view Kind() const override { return "FlashObject"; }

 private:
  Materials myCloneMats;
};

// Pressed onto the ground along a direction.
class FlatObject : public ShaderEffect {
 public:
  using ShaderEffect::ShaderEffect;
  static Ref<FlatObject> Create(const Weak<Renderer>& renderer);
  void SetDir(Vector3 dir);
  void Apply(Materials& retMats, size_t matID, const Ref<Material>& srcMat, bool switchShader) override;
  std::string_view Kind() const override { return "FlatObject"; }

 private:
  Vector3 myDir;
};

class TransparentObject : public ShaderEffect {
 public:
  using ShaderEffect::ShaderEffect;
  static Ref<TransparentObject> Create(const Weak<Renderer>& renderer);
  void SetColor(Color c);
  void Apply(Materials& retMats, size_t matID, const Ref<Material>& srcMat, bool switchShader) override;
  std::string_view Kind() const override { return "TransparentObject"; }

 private:
  Color myColor{0.5f, 0.5f, 0.5f, 0.5f};
};

class ReplaceMatObject : public ShaderEffect {
 public:
  using ShaderEffect::ShaderEffect;
  static Ref<ReplaceMatObject> Create(const Weak<Renderer>& renderer, const List<int32_t>& matId,
                                      const Materials& material);
  void Apply(Materials& retMats, size_t matID, const Ref<Material>& srcMat, bool switchShader) override;
  std::string_view Kind() const override { return "ReplaceMatObject"; }

 private:
  List<int32_t> myMatId;  // slots, and what each gets
  Materials myMaterial;
};

class OutlineObject : public ShaderEffect {
 public:
  using ShaderEffect::ShaderEffect;
  static constexpr Color FriendColor{0, 1, 0, 1}, EnemyColor{1, 0, 0, 1};
  static Ref<OutlineObject> Create(const Weak<Renderer>& renderer, float width, Color color);
  void SetParams(float width, Color color);
  void Apply(Materials& retMats, size_t matID, const Ref<Material>& srcMat, bool switchShader) override;
  std::string_view Kind() const override { return "OutlineObject"; }

 private:
  Color myColor{1, 0, 0, 1};
  float myWidth = 0.01f;
};

// Lets groups of renderers flash, one after the other.
class FlashObjectManager : public SceneInstance<FlashObjectManager> {
 public:
  static constexpr auto ANI_NAME_PLAY = "state0", ANI_NAME_IDLE = "state1";
  int32_t CreateNode(const List<Weak<Renderer>>& renderers);  // its handle, from 1 on
  void DestroyNode(int32_t handle);

  // Not later: a player who comes back into a match finds things lying there at once, and they look for this.
  void Created() override { SetInstance(); }
  void Started() override { Run(Rotate()); }
  COMPONENT(FlashObjectManager, Component, myInterTime, myAnimatorController)

 private:
  struct RenderNode {
    List<Weak<Renderer>> renders;
    std::vector<std::pair<Ref<FlashObject>, Weak<class Animator>>> flashes;  // none before its first turn
  };
  Routine Rotate();
  void Flash(RenderNode& group);
  static void UnFlash(RenderNode& group);

  float myInterTime = 3;  // seconds of one flash
  Ref<struct AnimatorTable> myAnimatorController;
  int32_t myHandleST = 0;  // the last handle that was given
  Map<int32_t, RenderNode> myNodes;
  std::vector<int32_t> myHandles;  // in the order of the groups' turns
};

// Other looks of a model.
struct SkinMeterial {
  Ref<::Mesh> Mesh;
  List<Ref<Material>> Materials;
  DESCRIBE(SkinMeterial, Mesh, Materials)
};
class ModelSkin : public Component {
 public:
  List<SkinMeterial> Skins;
  COMPONENT(ModelSkin, Component, Skins)
};
