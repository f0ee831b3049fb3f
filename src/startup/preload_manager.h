#pragma once
// Loads the templates of a match before they are needed, and drops those that nobody needs any more. It
// keeps none itself: they lie in the registries of the match scene, which load a missing one anyway.
//
// The match client sets the registries, calls StartMatch as the match scene starts, and then tells of
// players that come and go, of character entities about to be added (LoadCharacter) and of character
// classes of which none is left (UnloadCharacter).

#include "core/event.h"
#include "engine/world.h"
#include "startup/dependence_config.h"

class PreloadManager : public SceneInstance<PreloadManager> {
 public:
  using Step = std::function<void(int32_t id)>;
  struct Registry {
    Step load, remove;
  };
  static inline const Step kDoNothing = [](int32_t) {};
  static inline Registry Objects{kDoNothing, kDoNothing}, Triggers{kDoNothing, kDoNothing},
      Terrains{kDoNothing, kDoNothing};
  static inline std::function<bool(int32_t classId)> IsWeapon = [](int32_t) { return false; };
  // Memory is being freed: who keeps templates or pictures that the match doesn't show lets go of them.
  static inline MulAction<> OnFreeMemory;

  struct PlayerWeapons {  // by the weapon's class id
    Map<int32_t, List<int32_t>> kits;
    Map<int32_t, int32_t> skins;
  };
  void StartMatch(int32_t gameClassId, const List<int32_t>& weaponLimitList, const std::vector<PlayerWeapons>& players);
  void OnGamePlayerAdd(const PlayerWeapons& player);
  // Before the match has started; later nothing is to be dropped for a player who leaves.
  void OnGamePlayerRemove(const PlayerWeapons& player, const std::vector<PlayerWeapons>& others);
  void LoadCharacter(int32_t classId);
  // Unloads characters five at a time: this one waits until four more have been named.
  void UnloadCharacter(int32_t classId);

  // Once the match has started, and whenever the player controls another character: the screens for
  // choosing one are not needed then.
  void UnloadUnusedCharacterAndUIModels();

  void Created() override;
  void Started() override;
  COMPONENT(PreloadManager, Component)

 private:
  struct NeededTemplates {
    Set<int32_t> entities, triggers;
    void Add(const DependenceInfo* info);  // null adds nothing
    void Load() const;
    void UnloadExcept(const NeededTemplates& kept) const;
  };
  void AddWeaponTemplates(const PlayerWeapons& player, NeededTemplates& needs) const;
  NeededTemplates TemplatesOfMatch() const;
  void DoUnloadCharacters();
  Routine CollectScriptGarbage();

  List<int32_t> LoadedCharacters, ToUnloadCharacters;
  Set<int32_t> DependWeaponList;  // whose kits and skins matter in this match
  List<int32_t> myWeaponLimitList;
  GameDependenceInfo myDependenceInfo;
};
