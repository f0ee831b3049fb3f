#include "battle_ui/hud/button_gauges.h"

#include "battle/objects/my_character.h"
#include "battle/objects/weapon_kinds.h"
#include "battle_ui/hud_utils.h"
#include "model/formula.h"
#include "model/skill_info.h"

REGISTER_COMPONENT(CDBarBase)
REGISTER_COMPONENT(CDCircleImage)
REGISTER_COMPONENT(CDSlider)
REGISTER_COMPONENT(CDImage)
REGISTER_COMPONENT(BulletUIMsg)
REGISTER_COMPONENT(EnegyUIMsg)

// ---- cool-downs

void CDSlider::SetValue(float amount) { mySlider->SetValue(amount); }

void CDCircleImage::SetValue(float amount) {
  myCdImage->fillAmount = 1 - amount;
  if (myCdBorder) myCdBorder->fillAmount = amount;
  Parts::Show(myCdBorder, amount < 1);
  myPointer->SetLocalRotation(Quaternion::Euler(0, 0, std::clamp(amount, 0.f, 1.f) * 360));
  auto secondsLeft = static_cast<int32_t>(std::ceil(myCd - myCd * amount));
  if (secondsLeft > 0) ShowNumber(myCdLabel, secondsLeft);  // At 0 the whole dial is hidden.
}

void CDImage::Init(Weapon* weapon) {
  mySubscriptions.Clear();
  myCooldownOwner = weapon;
  if (!weapon) return HandleOnCd(0);
  mySubscriptions.Add(weapon->OnCd, this, &CDImage::HandleOnWeaponCd);
  HandleOnWeaponCd(weapon, weapon->GetCDRemain());  // the whole cool-down, or 0 if none is running
}

void CDImage::Init(MyCharacter* character, int32_t index) {
  mySubscriptions.Clear();
  myCooldownOwner = character;
  mySkillId = character ? character->GetSkill(index) : -1;
  auto skill = GameEntityManager::GetInfo<SkillInfo>(mySkillId);
  float cd = skill ? Formula::CD(character->GetBattlePropDict(), skill->Cd) : 0;
  if (cd <= 0) return HandleOnCd(0);  // Such a skill is always ready.
  mySubscriptions.Add(character->OnCd, this, &CDImage::HandleOnCharacterCd);
  // A skill that is ready gets its whole cool-down here, too. EachFrame ends that at once and plays its effect, which
  // shows that the skill can be used.
  HandleOnCharacterCd(character, mySkillId, cd);
}

void CDImage::HandleOnWeaponCd(Weapon* weapon, float cd) {
  myLastSkillTime = weapon->myWeaponEntity()->LastSkillTime();
  HandleOnCd(cd);
}

void CDImage::HandleOnCharacterCd(MyCharacter* character, int32_t skillId, float cd) {
  if (skillId != mySkillId) return;
  myLastSkillTime = character->GetLastSkillTime(skillId);
  HandleOnCd(cd);
}

void CDImage::HandleOnCd(float cd) {
  myCd = cd < 1 ? 0 : cd;  // Below a second there is nothing worth showing.
  myCDBar->Init(myCd);
  Parts::Show(myCDBar, myCd > 0);
  ShowCanPressEffect(myCd == 0);
  EachFrame();  // shows how much of it is over already; does nothing if none is running
}

void CDImage::ShowCanPressEffect(bool shown) { Parts::Show(myCanPressEffect, shown); }

void CDImage::EachFrame() {
  if (myCd <= 0) return;
  if (!myCooldownOwner) return HandleOnCd(0);  // The weapon or character is gone.
  float elapsed = TimeManager::CalcTimeElapsed(myLastSkillTime);
  if (elapsed < myCd) return myCDBar->SetValue(elapsed / myCd);
  HandleOnCd(0);
  if (myCDFullEffect) AddCopy(*myCDFullEffect, *myEffectSlot);
}

// ---- bullets

void BulletUIMsg::Init(Weapon* weapon) {
  mySubscriptions.Clear();
  myBulletPoll.Stop();
  myWeapon = dynamic_cast<WeaponWithBullet*>(weapon);
  node->SetActive(bool(myWeapon));
  if (!myWeapon) return;

  mySubscriptions.Add(myWeapon->BulletChangedEvent, this, &BulletUIMsg::UpdateBullet);
  mySubscriptions.Add(myWeapon->WeaponArmedEvent, this, &BulletUIMsg::UpdateBullet);
  // What the player wears can make the magazine larger.
  if (auto me = MeManager::MainCharacterEntity())
    mySubscriptions.Add(me->OnPropUpdated, this, &BulletUIMsg::UpdateBullet);
  // While the gun fires, no event tells of each bullet.
  mySubscriptions.Add(myWeapon->SkillStartEvent, this, [this] {
    if (IsActive()) Run(myBulletPoll, PollBullets());
  });
  mySubscriptions.Add(myWeapon->SkillEndEvent, this, [this] {
    UpdateBullet();
    myBulletPoll.Stop();
  });
  UpdateBullet();
}

Routine BulletUIMsg::PollBullets() {
  while (true) {
    UpdateBullet();
    co_await Seconds(0.1);
  }
}

void BulletUIMsg::UpdateBullet() {
  auto me = MeManager::MainCharacterEntity();
  if (!me || !myWeapon) return;
  auto& entity = *myWeapon->myWeaponWithBulletEntity();
  auto& info = *entity.BulletInfo();

  // Bullets and clips are told as parts of the whole: the client gets a fraction, and reckons how many that are.
  int32_t maxBullets = Formula::MAX_BULLET(info.Bullet, Formula::MergeKitProp(me->GetPropDict(), entity.KitPropDict));
  if (maxBullets < 1) return;
  auto countOf = [](int32_t fraction, int32_t whole) {  // As a float, 84% of 75 would be less than 63.
    return static_cast<int32_t>(int64_t{whole} * fraction / Formula::FLOAT_SCALE);
  };
  int32_t left = countOf(myWeapon->GetBullet(), maxBullets);
  myBulletText->text =
      Format(info.Clip >= 1 ? "{0}/{1} - {2}" : "{0}/{1}", left, maxBullets, countOf(myWeapon->GetClip(), info.Clip));
  SetBulletNum(left, maxBullets);
}

// Guns with many bullets have fewer segments than bullets. The last bullet still fills one.
void BulletUIMsg::SetBulletNum(int32_t num, int32_t maxNum) {
  int32_t segments = std::min(maxNum, myBulletObj.Count());
  int64_t full = (int64_t{num} * segments + maxNum - 1) / maxNum;  // rounded up
  for (int32_t i = 0; i < myBulletObj.Count(); ++i) {
    Parts::Show(myBulletObj[i], i < segments);
    myBulletObj[i]->color = i < full ? myFullColor : myEmptyColor;
  }
}

// ---- energy

void EnegyUIMsg::Init(Weapon* weapon) {
  mySubscriptions.Clear();
  myEnegyPoll.Stop();
  myWeapon = dynamic_cast<WeaponCharge*>(weapon);
  if (myWeapon) {
    mySlider->SetRange(0, static_cast<float>(myWeapon->myWeaponChargeEntity()->ChargeInfo()->MaxEnegy));
    InitTag();  // the marks on the slider
    mySubscriptions.Add(myWeapon->OnEnegyUpdate, this, &EnegyUIMsg::MyWeapon_OnEnegyUpdate);
  }
  node->SetActive(bool(myWeapon));
  MyWeapon_OnEnegyUpdate();  // shows the present energy; does nothing while this is hidden
}

void EnegyUIMsg::InitTag() {
  auto& info = *myWeapon->myWeaponChargeEntity()->ChargeInfo();
  // From one mark to the next: the width that the energy of one use takes on the slider.
  float step =
      Fraction(info.SkillEnegy, info.MaxEnegy) * mySlider->node->rect->Width() * mySlider->node->LocalScale().x;

  // A mark stands where the energy is enough for one more use; the last use needs none, at the slider's end. The marks
  // are copies of `shape`, which lies at the slider's beginning.
  auto build = [&](List<Weak<Node>>& tags, const Node& shape) {
    for (auto& tag : tags) tag->Destroy();
    tags.clear();
    for (int32_t i = 1; info.SkillEnegy > 0 && i < info.MaxEnegy / info.SkillEnegy; ++i)
      tags.emplace_back(&AddCopy(shape, *shape.Parent()))
          ->SetLocalPosition(shape.LocalPosition() + Vector3{step * static_cast<float>(i), 0, 0});
  };
  build(myTagList, *myTagObj);
  build(myTagEnableList, *myTagEnableObj);
  UpdateTag(0);  // None is lit yet.
}

// Each mark has two nodes, one that is lit (in myTagEnableList) and one that is not.
void EnegyUIMsg::UpdateTag(int32_t count) {
  for (int32_t i = 0; i < myTagList.Count(); ++i) {
    myTagList[i]->SetActive(i >= count);
    myTagEnableList[i]->SetActive(i < count);
  }
}

void EnegyUIMsg::Enabled() { MyWeapon_OnEnegyUpdate(); }

void EnegyUIMsg::MyWeapon_OnEnegyUpdate() {
  if (IsActive()) Run(myEnegyPoll, PollEnegy());
}

// The energy grows by itself, so it is read in each frame until it is full.
Routine EnegyUIMsg::PollEnegy() {
  while (myWeapon && !UpdateEnegy()) co_await NextFrame();
}

bool EnegyUIMsg::UpdateEnegy() {
  auto& entity = *myWeapon->myWeaponChargeEntity();
  auto& info = *entity.ChargeInfo();
  int32_t enegy = entity.CalcEnegy();
  if (info.SkillEnegy > 0) UpdateTag(enegy / info.SkillEnegy);
  ShowNumber(myEnegyText, enegy);
  mySlider->SetValue(static_cast<float>(enegy));
  return enegy >= info.MaxEnegy;
}
