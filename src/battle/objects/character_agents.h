#pragma once
// What a character wears and carries, its bodies and their bones.

#include "battle/objects/my_character.h"

class Accessory;
class Weapon;

class EquipAgent : public CharacterPart {
 public:
  // With the weapon before and the one now, each of which may be null.
  Event<MyCharacter*, Weapon*, Weapon*> OnWeaponUpdated, OnSpareWeaponUpdated;
  Event<MyCharacter*> OnWeaponThrowed;

  Weak<Weapon> myWeapon, mySpareWeapon;  // changed by these two only
  void SetWeapon(Weak<Weapon> weapon);
  void SetSpareWeapon(Weak<Weapon> weapon);
  void FireWeaponUpdated(Weapon* previous, Weapon* weapon);
  void FireSpareWeaponUpdated(Weapon* previous, Weapon* weapon);
  void FireWeaponThrowed();

  void AddAccessory(Weak<Accessory> accessory);
  void RemoveAccessory(Weak<Accessory> accessory);
  const List<Weak<Accessory>>& GetAllAccessory() const { return myAccessoryList; }
  void OnRemove() {}  // nothing to do: the actions let go of what the character holds
  COMPONENT(EquipAgent, CharacterPart)

 private:
  List<Weak<Accessory>> myAccessoryList = Empty;
};

// The root of one model of a character; it is known by the name of its node.
class MyBody : public Component {
 public:
  Weak<AnimationControllerBase> myAnimationController;
  List<Weak<Renderer>> SkinnedRenderers;
  Vector3 myOffset;
  bool mySetRendererOnlyAtSwitch = false;
  void Switch(bool isOn);
  void FindMissingParts();  // finds what the template leaves out
  COMPONENT(MyBody, Component, myOffset, mySetRendererOnlyAtSwitch, Optional, myAnimationController, SkinnedRenderers)
};

// Chooses which of the character's bodies is shown: one of his own, or another one for a while.
class BodyAgent : public CharacterPart {
 public:
  Event<MyCharacter*, MyBody*> OnBodyChanged;
  List<Weak<MyBody>> myBodys;  // the character's own bodies; if the template lists none, all below it
  Text myPreBody;              // name of the own body that is shown now, or after the temporary one
  Weak<MyBody> myTmpBody;

  void Init();
  Weak<MyBody> GetBody() const;  // the body that is shown now
  Weak<MyBody> GetBody(const Text& name) const;
  const List<Weak<Renderer>>& GetCurrentRenderers() const;
  void SwitchBody(const Text& newBody, bool resetWeapon);
  void OnRelive();
  void ChangeBody(Weak<Node> bodyPrefab);  // shows a temporary body until ResetBody
  void ResetBody();
  void AddTmpBody(Weak<Node> bodyPrefab);
  void RemoveTmpBody();
  void FireBodyChanged(MyCharacter* character, MyBody* body) { OnBodyChanged(character, body); }
  COMPONENT(BodyAgent, CharacterPart, myPreBody, Optional, myBodys)

 private:
  void HandOver(MyBody& from, MyBody& to);
  Map<Text, Weak<MyBody>> myBodyDict;
};

// The bones of a model by name, and the factors that scale them.
class AttachAgent : public Component {
 public:
  void Init();  // from the two lists; without them from the model
  void GenerateBoneMap();
  Weak<Node> getBone(std::string_view boneName) const { return myBoneMap.Get(boneName); }  // may be none

  // Scales a bone by one more factor. RemoveBoneScale takes it back by the cookie that this returns.
  int32_t AddBoneScale(const Text& bone, float scale);
  void RemoveBoneScale(const Text& bone, int32_t cookie);
  int32_t NewBoneScalerCookie() { return ++myBoneScalerCookie; }
  void CalcBoneScale(const Text& bone);
  void Created() override;
  COMPONENT(AttachAgent, Component, myBoneNameList, myBoneOriginScale, Optional, myBoneList)

 private:
  List<Text> myBoneNameList;
  List<Weak<Node>> myBoneList;
  Map<Text, Weak<Node>> myBoneMap;
  Map<Text, Map<int32_t, float>> myBoneScale;
  Map<Text, float> myBoneOriginScale;
  Map<Text, Weak<BoneScaler>> myBoneScaler;
  int32_t myBoneScalerCookie = 0;
};

// Follows the nearest of the things that the server lets the player pick up.
class PickAgent : public CharacterPart {
 public:
  Event<> OnPickableUpdate;
  Weak<MyGameObject> myPickableObj;
  void AddPickable(int32_t id);
  void RemovePickable(int32_t id);
  Weak<MyGameObject> FindNearEntity() const;
  void EachFrame() override;
  COMPONENT(PickAgent, CharacterPart)

 private:
  List<Weak<MyGameObject>> myPickableList;
};

// The character's slots. Each holds an item's class id, or -1. An index out of range throws.
class ItemAgent : public CharacterPart {
 public:
  using CharacterItemEvent = Event<MyCharacter*, int32_t>;  // the slot
  CharacterItemEvent OnItemUpdated;
  int32_t myMaxItemCount = 0;
  int32_t GetItem(int32_t index) const;
  void TakeItem(int32_t index, int32_t classID);
  void ConsumeItem(int32_t index);
  void ResetItem();
  void Created() override;
  COMPONENT(ItemAgent, CharacterPart, myMaxItemCount)

 private:
  List<int32_t> myItemList;
};
