#pragma once
// The root of the battle screen: what hangs over characters and objects, floating numbers, the factions' colours.

#include "battle_ui/hud/game_ui_base.h"
#include "core/containers.h"
#include "core/vector.h"

class Animator;
class AttachToCharacterUI;
class BaseAction;
class IBattleObject;
class Label;
class Material;
class MyGameObject;
class UGUITweener;
struct CharacterEntity;

// One floating number. It is free for the next one while it is hidden.
class HPDrift : public Component {
 public:
  void Created() override;
  void Disabled() override;
  void Play(int32_t value);
  void SetColor(Color color);
  void OnPlayEnd();
  COMPONENT(HPDrift, Component, myText, myAnim, myHighLightAnimName, myAnimNames, myTweeners)

 private:
  Weak<Label> myText;
  Weak<Animator> myAnim;
  Text myHighLightAnimName;
  List<Text> myAnimNames;
  List<Weak<UGUITweener>> myTweeners;
};

class GameUIRoot : public SceneInstance<GameUIRoot, GameUIBase> {
 public:
  void Created() override;
  void Started() override;
  void Init() override;
  bool myInited = false;

  Color GetFactionUIColor(const CharacterEntity& entity) const;
  Color GetFactionUIColor(int32_t faction) const;
  Node* GetFactionEffect(int32_t faction) const;
  int32_t GetHpSortOrder();

  AttachToCharacterUI* FindTopUI(int32_t entityId) const;  // may be none
  void UpdateAttachUIVisibleByRoof(int32_t characterId, bool visible);
  void CreateActionShieldHpUI(BaseAction& action, const Node& prefab);  // only for one that filters damage
  void DestroyActionShieldHpUI(int32_t cookie);
  void AttachExtraUIToCharacterTop(const MyCharacter& character, Node& ui);
  Node* GetAttachTopUIMainNode(const MyCharacter& character) const;  // may be none
  void ReplaceAttachName(const Node& prefab);

  // The front buttons are hidden while anybody asks for it; then each is again as its owner has set it.
  void HideFrontBtns(const Component& hider, bool hide);

  Weak<Node> myAttachSlot;  // the parent of all that follows something of the world
  float myAttachTitleDelayTime = 0;
  List<Weak<Node>> myFrontBtns;
  Weak<Node> myJoystickPanel, mySkillPanel, myEmotionBtn, mySprayBtn, myVoiceBtn, myShopBtn, myChangeCharacterBtn;
  Weak<Node> mySettingBtn;
  Weak<Label> myNoticeDebugText;
  COMPONENT(GameUIRoot, GameUIBase, mySelfColor, myEnermyColor, myFriendColor, myEnemyColorList, myAttachSlot,
            myTopAttachUIPrefab, myNameUIPrefab, myHpUIPrefab, myLevelUIPrefab, myEnergyUIPrefab, myHPTextPrefab,
            myAttachTitlePrefab, myAttachTitleDelayTime, myMeFactionEffectPrefab, myEnemyFactionEffectPrefab,
            myEnemysFactionEffectPrefab, myOutlineWidth, myFrontBtns, myJoystickPanel, mySkillPanel, myEmotionBtn,
            mySprayBtn, myVoiceBtn, myShopBtn, myChangeCharacterBtn, mySettingBtn, myNoticeDebugText, myPreloadAtlas,
            myNumberSlot)

 private:
  void InitObserver();
  void AskForCharacter();
  void OnObjectCreated(MyGameObject* obj);
  void OnObjectRemoved(MyGameObject* obj);
  void CreateUI(MyCharacter& character);
  void OutlineBody(MyCharacter& character);
  Ref<Material> GetOutlinedMaterial(const Ref<Material>& plain, Color color);
  void ReplaceUI(Map<int32_t, Weak<Node>>& dict, int32_t key, Node* ui);  // in place of the one before
  void Character_OnDamage(MyCharacter* character, IBattleObject* attacker, int32_t hp);
  Routine DelayShowHpDrift(Weak<MyCharacter> character, int32_t hp, double delayTime);
  void ShowHPDrift(MyCharacter& character, int32_t hp);
  void ShowDrift(MyCharacter& character, int32_t value, Color color);
  HPDrift& GetHPDrift();

  Color mySelfColor, myEnermyColor, myFriendColor;
  List<Color> myEnemyColorList;
  Weak<Node> myTopAttachUIPrefab, myNameUIPrefab, myHpUIPrefab, myLevelUIPrefab, myEnergyUIPrefab, myHPTextPrefab;
  Weak<Node> myAttachTitlePrefab, myMeFactionEffectPrefab, myEnemyFactionEffectPrefab;
  List<Weak<Node>> myEnemysFactionEffectPrefab;
  float myOutlineWidth = 0.06f;
  struct SideMaterial {
    Ref<Material> plain, outlined;
    Color color;
  };
  std::vector<SideMaterial> mySideMaterials;  // shared by all bodies of a side, which are drawn together
  List<Text> myPreloadAtlas;
  Weak<Node> myNumberSlot;
  Map<int32_t, Weak<Node>> myAttachTopUIDict, myAttachActionShieldUIDict;  // by entity id, by cookie
  Map<int32_t, double> myLastHpDriftTimeDict;
  int32_t CurrentHpSortOrder = 1;
  List<Weak<HPDrift>> myHPDrifts;
  List<Weak<const Component>> myFrontBtnHiders;
};

// Hides the front buttons while its own node is shown.
class HideGameFrontBtns : public Component {
 public:
  void Enabled() override;
  void Disabled() override;
  COMPONENT(HideGameFrontBtns, Component)
};
