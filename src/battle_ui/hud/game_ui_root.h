#pragma once
// The root of the battle screen. It hangs names and bars over characters and objects, lets the numbers of damage and
// healing float up, and knows the colours of the factions.

#include "battle_ui/hud/game_ui_base.h"
#include "core/containers.h"
#include "core/vector.h"

class Animator;
class AttachToCharacterUI;
class BaseAction;
class CanvasGroup;
class IBattleObject;
class Label;
class Material;
class MyGameObject;
class UGUITweener;
struct CharacterEntity;

// One floating number. It hides itself at its end, and is then used for another one.
class HPDrift : public Component {
 public:
  void Created() override;
  void Disabled() override;
  void Play(int32_t value);
  void SetColor(Color color);
  void OnPlayEnd();
  COMPONENT(HPDrift, Component, myText, myAnim, myHighLightAnimName, myAnimNames, myTweeners)

 private:
  bool EndsUpon(const HPDrift& other) const;
  Weak<Label> myText;
  Weak<Animator> myAnim;
  Vector3 myEnd;  // where the text comes to rest, counted from this node
  Text myHighLightAnimName;
  List<Text> myAnimNames;
  List<Weak<UGUITweener>> myTweeners;
};

class GameUIRoot : public SceneInstance<GameUIRoot, GameUIBase> {
 public:
  bool myInited = false;  // The match is in place, and Init has run.
  void Created() override;
  void Started() override;
  void Init() override;
  void MeUpdate(MyCharacter* preChar, MyCharacter* postChar) override;

  Color GetFactionUIColor(const CharacterEntity& entity) const;  // the player's own character has a colour of its own
  Color GetFactionUIColor(int32_t faction) const;
  Node* GetFactionEffect(int32_t faction) const;  // the ring on the ground below a character of that faction
  int32_t GetHpSortOrder();                       // a number for the next bar; bars with higher ones lie on top

  // ---- what hangs over a character: name, bars and title, all below one node

  // The component that holds them; null if nothing hangs over that entity.
  AttachToCharacterUI* FindTopUI(int32_t entityId) const;
  // The node below which they are; null in the same case.
  Node* GetAttachTopUIMainNode(const MyCharacter& character) const;
  // Puts another node beside them.
  void AttachExtraUIToCharacterTop(const MyCharacter& character, Node& ui);
  // Exchanges the names of all characters for copies of that template.
  void ReplaceAttachName(Node& prefab);
  // Called when a character goes below a roof, and comes out again.
  void UpdateAttachUIVisibleByRoof(int32_t characterId, bool visible);

  // Shows a bar for the shield that an action raises; actions that filter no damage get none. It is removed by the
  // cookie of that action.
  void CreateActionShieldHpUI(BaseAction& action, const Node& prefab);
  void DestroyActionShieldHpUI(int32_t cookie);

  // Several windows may want the front buttons or the stick hidden. They come back once the last of these hiders has
  // gone.
  void HideFrontBtns(const Component& hider, bool hide);
  // A hidden stick isn't seen, but still takes the finger: who holds it before the start sets off with "Go!".
  void HideStick(const Component& hider, bool hide);

  Weak<Node> myAttachSlot;           // the parent of all that follows something of the world
  float myAttachTitleDelayTime = 0;  // seconds from the appearance of a character to its title
  List<Weak<Node>> myFrontBtns;      // hold the buttons of the fight, but not the stick
  Weak<CanvasGroup> myStickHolder;   // holds the stick
  Weak<Node> myJoystickPanel, mySkillPanel, myEmotionBtn, mySprayBtn, myVoiceBtn, myShopBtn, myChangeCharacterBtn;
  Weak<Node> mySettingBtn;
  Weak<Label> myNoticeDebugText;  // only for developers
  COMPONENT(GameUIRoot, GameUIBase, mySelfColor, myEnermyColor, myFriendColor, myEnemyColorList, myAttachSlot,
            myTopAttachUIPrefab, myNameUIPrefab, myHpUIPrefab, myLevelUIPrefab, myEnergyUIPrefab, myHPTextPrefab,
            myCaughtUIPrefab, myAttachTitlePrefab, myAttachTitleDelayTime, myMeFactionEffectPrefab,
            myEnemyFactionEffectPrefab, myEnemysFactionEffectPrefab, myOutlineWidth, myFrontBtns, myStickHolder,
            myJoystickPanel, mySkillPanel, myEmotionBtn, mySprayBtn, myVoiceBtn, myShopBtn, myChangeCharacterBtn,
            mySettingBtn, myNoticeDebugText, myPreloadAtlas, myNumberSlot)

 private:
  void InitObserver();
  void AskForCharacter();
  void OnObjectCreated(MyGameObject* obj);
  void OnObjectRemoved(MyGameObject* obj);
  void CreateUI(MyCharacter& character);
  void OutlineBody(MyCharacter& character);
  Ref<Material> GetOutlinedMaterial(const Ref<Material>& plain, Color color);
  // Destroys what the key had, and notes `ui` for it unless that is null.
  void ReplaceUI(Map<int32_t, Weak<Node>>& dict, int32_t key, Node* ui);
  void Character_OnDamage(MyCharacter* character, IBattleObject* attacker, int32_t hp);
  Routine DelayShowHpDrift(Weak<MyCharacter> character, int32_t hp, double delayTime);
  void ShowHPDrift(MyCharacter& character, int32_t hp);
  void ShowDrift(MyCharacter& character, int32_t value, Color color);
  HPDrift& GetHPDrift();

  Color mySelfColor, myEnermyColor, myFriendColor;
  List<Color> myEnemyColorList;
  Weak<Node> myTopAttachUIPrefab, myNameUIPrefab, myHpUIPrefab, myLevelUIPrefab, myEnergyUIPrefab, myHPTextPrefab;
  Weak<Node> myAttachTitlePrefab, myMeFactionEffectPrefab, myEnemyFactionEffectPrefab;
  Weak<Node> myCaughtUIPrefab;  // shows what a net holds
  List<Weak<Node>> myEnemysFactionEffectPrefab;
  float myOutlineWidth = 0.06f;
  struct SideMaterial {
    Ref<Material> plain, outlined;
    Color color;
  };
  std::vector<SideMaterial> mySideMaterials;  // shared by all bodies of a side, which are drawn together
  List<Text> myPreloadAtlas;
  Weak<Node> myNumberSlot;
  Map<int32_t, Weak<Node>> myAttachTopUIDict;           // what hangs over an entity, by its id
  Map<int32_t, Weak<Node>> myAttachActionShieldUIDict;  // the bar of a shield, by the cookie of its action
  Map<int32_t, double> myLastHpDriftTimeDict;           // when the last number over an entity is due, by its id
  int32_t CurrentHpSortOrder = 1;
  List<Weak<HPDrift>> myHPDrifts;
  List<Weak<const Component>> myFrontBtnHiders, myStickHiders;
};

// Hides the front buttons while its own node is shown.
class HideGameFrontBtns : public Component {
 public:
  void Enabled() override;
  void Disabled() override;
  COMPONENT(HideGameFrontBtns, Component, myHidesStick)

 private:
  bool myHidesStick = false;  // as well
};
