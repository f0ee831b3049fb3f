#pragma once
// For tests of what the player owns, in the lobby. The fixtures of the shop and of progression build on it.

#include "collection/collection_manager.h"
#include "core/codec.h"
#include "progression/award_manager.h"
#include "protocol/source_operate.h"
#include "server/rewards.h"
#include "support/client.h"

struct CollectionTest : ClientTest {
  void SetUp() override { ASSERT_TRUE(EnterLobby()); }

  // The index of the player's entry of that item; `copy` counts his entries of it from 0.
  static int32_t IndexOf(int32_t id, size_t copy = 0) { return Me().FindCollectionsById(id)[copy]; }

  // Gives the player items, without a window that tells of them.
  void Gets(const Reward& items) {
    PlayerAwardMsg msg;
    msg.RewardDataList = Give(MeOnServer(), items, DCSourceOperate::Debug);
    msg.Notify = false;
    MsgPlayerAward(Me(), msg);
    Wait(0.1);
  }

  // Saves a picture, once all windows have come in.
  void Look(std::string_view name) {
    Wait(0.7);
    SavePicture(name);
  }

  void ExpectSameAsOnServer() {
    Wait(0.2);
    EXPECT_EQ(Owned(Me()), Owned(MeOnServer()));
  }

  void ExpectSameAfterNewLogin() {
    Wait(2.5);  // By then the server knows that its last reply has arrived.
    auto before = Owned(Me());
    Restart();
    ASSERT_TRUE(EnterLobby());
    EXPECT_EQ(before, Owned(Me()));
  }

  // All that belongs to the player, as a text. Maps are sorted, as their order may differ.
  static std::string Owned(const Player& player) {
    Json all = RecordToJson(&player), mine;
    for (auto* member : {"CollectionDict", "SelectedCharacterSkinId", "WinActionId", "HeroExpDict", "SkillLevelDict",
                         "WeaponKits", "WeaponSkins", "CollectionLockSet", "WeaponKitBook", "ActiveComposeFormulaSet",
                         "ComposeKitLuckyValue", "DrawingTimeDict", "CompleteDrawingDict", "DecorationsInUse",
                         "EssencesPoolSpdLevel", "EssencesPoolMaxLevel", "ItemDict", "CommonEmotions"}) {
      auto& value = mine[member] = all.at(member);
      if (value.IsObject()) std::ranges::sort(value.AsObject(), {}, &Json::Object::value_type::first);
    }
    return mine.ToString(true);
  }
};
