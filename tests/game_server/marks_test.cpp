// Who stands in what a button marks on the ground is hit, and nobody else, however large the hero has grown.

#include <fmt/format.h>

#include "battle/skills/indicate_manager.h"
#include "battle/skills/skill_indicate.h"
#include "engine/renderer.h"
#include "game_server/duel.h"

namespace {

// Compares the mark that a held button draws on the ground with those who are struck once it is
// let go. The fixture scales the hero, drags a finger from the button to make the mark appear, and
// reads the mark's reach from the meshes that are shown. These steps keep their order: the mark is
// measured at the hero's present size, and the targets are placed by what was measured, before the
// release. Aims leaves the finger down, so whoever calls it has to release kFinger. The last test
// asks merely whether a mark is shown while a gun runs empty.
struct Marks : Duel {
  static constexpr float kGrown[] = {1, 1.15f, 1.6f};
  static constexpr int kFinger = 2;

  void Grows(float size) {
    // The gain is the difference to the scale he has now, counted in ten-thousandths: for size 1.6
    // and a present 10000 it is 16000 - 10000 = 6000.
    me->Gain([&](auto& gain) {
      gain.Props = {{PropType::Scale, static_cast<int32_t>(size * 10000) - me->self.GetProp(PropType::Scale)}};
    });
  }
  void Aims(std::string_view button) {
    Vector2 center = CenterOf(*FindVisible(button));
    Input::Press(center, kFinger);
    Wait(0.1);
    Input::Move(center + Vector2(150, 0), kFinger);
    Wait(0.2);
  }
  // As it is drawn on the ground.
  struct Mark {
    Vector3 middle;
    Vector3 ahead;   // the direction in which it is aimed
    Vector3 aside;   // the direction to its right
    float end = 0;   // metres from the middle to its end
    float side = 0;  // metres from the middle to its right side
  };
  static Mark Drawn() {
    auto unit = IndicateManager::Instance()->ShownIndicate();
    if (!unit) return {};
    auto& node = *unit->myMain->node;
    Mark mark{node.Position(), node.Forward(), node.Right()};
    for (auto* drawn : node.GetAll<MeshRenderer>()) {
      auto part = drawn->node->Get<ModelPart>();
      auto toWorld = drawn->LocalToWorld();
      if (part) toWorld = toWorld * Matrix4::Transform(part->offset, Quaternion::Euler(part->turn), part->size);
      auto bounds = (part ? part->mesh : drawn->mesh)->GetBounds().Transformed(toWorld);
      // Min and Max hold the extremes along the world's axes, which suits a mark that is aimed
      // along one of them. What lies behind the middle or to its left gives a negative product and
      // leaves the 0 as it is.
      for (Vector3 corner : {bounds.Min(), bounds.Max()}) {
        Vector3 fromMiddle = corner - mark.middle;
        mark.end = std::max(mark.end, Vector3::Dot(fromMiddle, mark.ahead));
        mark.side = std::max(mark.side, Vector3::Dot(fromMiddle, mark.aside));
      }
    }
    return mark;
  }
  static bool IsHit(const sim::Fighter& fighter) {
    return fighter.self.HpPercent() < 1 || fighter.Doing(MyActionType::CoveredByBubble);
  }
};

TEST_F(Marks, WhatIsMarkedIsHit) {
  constexpr float kWithin = 0.1f;
  constexpr float kWellOutside = 0.5f;
  struct {
    int32_t hero;
    std::string_view button;
    int32_t weapon = 0;
  } skills[] = {{kBran, "BtnB"},
                {kBran, "CharacterSkillBtn"},
                {kMika, "CharacterSkillBtn"},
                {kOtto, "CharacterSkillBtn"},
                {kSuri, "CharacterSkillBtn"},
                {kSuri, "NormalSkillBtn"},
                {kBran, "BtnB", kHammer},
                {kBran, "BtnB", kPotLid},
                {kBran, "BtnB", kStarWand},
                {kBran, "BtnB", kPlungerGun},
                {kBran, "BtnB", kShortSword},
                {kBran, "BtnB", kButterflyNet},
                {kBran, "BtnB", kToyBow},
                {kMika, "BtnA", kHammer},
                {kBran, "BtnA", kHammer},
                {kMika, "BtnA", kPotLid}};
  auto put = [](sim::Fighter& fighter, Vector3 pos) {
    fighter.Place({pos.x, 0, pos.z});
    fighter.AnnouncePose();
  };
  auto check = [&](int32_t hero, std::string_view button, int32_t weapon, float size, bool within) {
    SCOPED_TRACE(fmt::format("{} {} {} at {}, {}", hero, button, weapon, size, within ? "within" : "outside"));
    LineUp(hero, 20, weapon);
    auto& other = static_cast<sim::Fighter&>(Mine().Spawn(kDummy, {}));
    Grows(size);
    Aims(button);
    auto mark = Drawn();
    ASSERT_GT(mark.end, 0);

    // The foe stands at the far end of the mark, and the other one beside it.
    float beyond = foe->HitRadius() + kWellOutside;
    // With an end at 6 and a hit radius of 0.4, he stands at 5.9 within the mark, or at 6 + 0.4 +
    // 0.5 = 6.9, where his body is still half a metre clear of it.
    put(*foe, mark.middle + mark.ahead * (mark.end + (within ? -kWithin : beyond)));
    put(other, mark.middle + mark.ahead * (mark.end / 2) + mark.aside * (mark.side + beyond));
    Input::Release(kFinger);
    // A blow that strikes the wrong one ends the wait too, so the outside case fails at once;
    // without a hit it takes the full 1.8 seconds.
    bool hit = WaitUntil([&] { return IsHit(*foe) || IsHit(other); }, 1.8);
    EXPECT_EQ(hit, within);
    EXPECT_FALSE(IsHit(other)) << "beside it";
    Mine().Remove(other);
  };
  for (auto& [hero, button, weapon] : skills) {
    for (float size : kGrown) {
      for (bool within : {true, false}) ASSERT_NO_FATAL_FAILURE(check(hero, button, weapon, size, within));
    }
  }
}

TEST_F(Marks, AnEmptyGunShowsAThrowOnlyWhenItIsThrown) {
  LineUp(kBran, 20, kBubbleGun);
  auto& gun = me->weapon->entity.To<WeaponGunEntity>();
  auto isMarkedAfterTheLastBullet = [&] {
    gun.Bullet = 500;  // one of 24
    Aims("BtnB");
    EXPECT_TRUE(WaitUntil([&] { return gun.Bullet == 0; }, 1));
    Wait(0.3);
    Input::Move(CenterOf(*FindVisible("BtnB")) + Vector2(0, 150), kFinger);
    Wait(0.2);
    return IndicateManager::Instance()->ShownIndicate() != nullptr;
  };
  EXPECT_FALSE(isMarkedAfterTheLastBullet()) << "The next magazine comes.";
  Input::Release(kFinger);
  Wait(2);
  EXPECT_EQ(gun.Bullet, 10000);

  // Without another magazine the next use of the button is a throw, but the finger that fires the
  // last bullet stays down and must show no mark for it.
  gun.Clip = 0;
  EXPECT_FALSE(isMarkedAfterTheLastBullet()) << "This press was for shooting.";
  Input::Release(kFinger);
  Wait(1);
  ASSERT_TRUE(me->weapon);

  Aims("BtnB");
  EXPECT_TRUE(IndicateManager::Instance()->ShownIndicate());
  Input::Release(kFinger);
  Wait(1);
  EXPECT_FALSE(me->weapon);
}

}  // namespace
