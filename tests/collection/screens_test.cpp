// The collection's screens, by clicks from the lobby.

#include "collection/better_kits.h"
#include "collection/collection_requests.h"
#include "collection/drawing_make_manager.h"
#include "collection/new_marks.h"
#include "collection/screens/bag.h"
#include "collection/screens/character_detail.h"
#include "collection/screens/character_unit.h"
#include "collection/screens/collection_panel.h"
#include "collection/screens/model_panels.h"
#include "collection/screens/selectable_item_panel.h"
#include "collection/screens/weapon_cards.h"
#include "collection/weapon_kit_manager.h"
#include "collection_fixture.h"
#include "engine/input.h"
#include "engine/ui/scroll_view.h"
#include "lobby/lobby_ui_root.h"
#include "lobby/ui_models.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "shop/activity_manager.h"
#include "social/records.h"
#include "ui/effects/gray_ui.h"
#include "ui/lists/scroll_grid.h"

namespace {

// The fixture for these tests, with helpers that find a cell or card by the id in its data instead
// of by its place in a list, so that a test holds when the order of a list changes. Most checks
// read either the client's player, Me(), or the server's, MeOnServer(); a test that writes state
// by hand has to write it on both sides if the two are to agree.
struct Collecting : CollectionTest {
  // Polls for up to 3 seconds until a T below the visible node `place` satisfies `wanted`, then
  // clicks it. The wait lets a window that is still opening fill its list. A failed ASSERT leaves
  // only this helper, so the calling test records the failure and goes on with its next line.
  template <class T>
  void ClickOn(std::string_view place, const std::function<bool(T&)>& wanted) {
    T* found = nullptr;
    ASSERT_TRUE(WaitUntil(
        [&] {
          if (auto* parent = FindVisible(place)) {
            // Of several matches the one with the greatest y wins, so of three copies of one kit
            // the topmost is clicked. On equal heights the first one found stays.
            for (auto* one : parent->GetAll<T>())
              if (wanted(*one) && (!found || one->node->Position().y > found->node->Position().y)) found = one;
          }
          return found != nullptr;
        },
        3));
    Click(*found->node);
    Wait(0.1);
  }
  void ClickInBag(int32_t id) {
    ClickOn<PlayerBagItem>("PlayerBagPanel", [=](auto& cell) { return cell.Id() == id; });
  }
  // Compares the kind of kit and not the single copy, so tests that care which copy it was keep
  // its IndexOf() as well.
  void ClickKit(std::string_view place, int32_t id) {
    ClickOn<WeaponKitItem>(place, [=](auto& cell) { return cell.myInfo->ClassId == id; });
  }
  void OpenHero(int32_t id) {
    ClickOn<CharacterUnit>("CharacterListPanel", [=](auto& card) { return card.CollectionInfo->Id == id; });
    Wait(0.4);
  }
  // Opens the page of weapon 311, which the kit tests below use as their starting point.
  void OpenHammer() {
    Click("WeaponsBtn");
    Look("weapons");
    ClickOn<WeaponItem>("WeaponListPanel", [](auto& card) { return card.myClassId == 311; });
    Wait(0.4);
  }
  void TakeRewards() { Click("CollectionRewardDialog/ConfirmBtn"); }
  static int32_t Essences() { return Me().GetPlayerItem(PlayerItemType::Essences); }
};

// Buys the second look in hero 100's list with diamonds and puts it on. The price can be read from
// the balance: 1500 - 384 leaves 1116.
TEST_F(Collecting, ASkinIsBoughtAndWorn) {
  Look("lobby");
  Click("HeroesBtn");
  Look("heroes");
  OpenHero(100);
  Click(*FindVisible("SkinScroll/Grid")->Children()[1]);
  Look("skin_for_sale");
  // Not owned yet, so the page offers the purchase and not the wearing.
  EXPECT_FALSE(FindVisible("EquipSkinBtn"));
  EXPECT_TRUE(FindVisible("SkinUnlockBtn"));
  Click("SkinUnlockBtn");
  Click("BuyConfirmPanel/Diamond");
  Click("CollectionRewardDialog/ConfirmBtn");
  Click("EquipSkinBtn");
  Look("skin_worn");
  EXPECT_EQ(Me().GetSelectedSkin(100), 2000);
  EXPECT_EQ(Me().Diamond(), 1500 - 384);
  EXPECT_FALSE(Me().ExistCollection(6400));
  EXPECT_EQ(TextOf("StateText"), LanguageManager::GetText("collection_equiped"));
  ExpectSameAfterNewLogin();
}

// Owning a hero and having him chosen are separate steps: after the purchase the lobby still has
// hero 100, and only EquipSkinBtn changes the model there and CharacterClassId on the server.
TEST_F(Collecting, ABoughtHeroIsChosenAndStandsInTheLobby) {
  // Looks the node up anew at each call, so the answer doesn't hang on a model that the change of
  // hero may have replaced.
  auto inLobby = [] { return World::Find("Hero")->GetBelow<UIModel>()->myClassId; };
  EXPECT_EQ(inLobby(), 100);
  Click("HeroesBtn");
  OpenHero(103);
  Click("Actions/UnlockBtn");
  Click("BuyConfirmPanel/Money");
  TakeRewards();
  EXPECT_LT(Me().Money(), 20'000);
  EXPECT_TRUE(FindVisible("ShareHeroBtn"));
  EXPECT_FALSE(FindVisible("StateText"));  // he isn't the one yet
  Click("EquipSkinBtn");
  ASSERT_TRUE(WaitFor("StateText"));
  EXPECT_EQ(TextOf("StateText"), LanguageManager::GetText("collection_equiped"));
  Look("hero_chosen");
  EXPECT_EQ(inLobby(), 103);
  EXPECT_EQ(MeOnServer().CharacterClassId, 103);
}

// The same purchase as in the test above, but the choice is made in the reward dialog itself:
// ChooseBtn has to close the dialog and choose the hero in one press.
TEST_F(Collecting, ANewHeroTellsHisSkillAndIsChosenAtOnce) {
  Click("HeroesBtn");
  OpenHero(103);
  Click("Actions/UnlockBtn");
  Click("BuyConfirmPanel/Money");
  ASSERT_TRUE(WaitFor("CollectionRewardDialog/ChooseBtn"));
  Look("new_hero");
  EXPECT_EQ(TextOf("CollectionRewardDialog/SkillName"), "消失的兔子");
  Click("CollectionRewardDialog/ChooseBtn");
  Wait(0.5);
  EXPECT_FALSE(IsOpen("CollectionRewardDialog"));
  EXPECT_EQ(MeOnServer().CharacterClassId, 103);
  EXPECT_EQ(TextOf("StateText"), LanguageManager::GetText("collection_equiped"));
}

// Follows look 2000 through three states: lent by item 6600, run out while its page is open, and
// bought. While a look is worn the lobby's model has the look's id, and once it has run out the
// hero's own, 100.
TEST_F(Collecting, ALookOnLoanIsWornRunsOutAndCanBeBoughtForGood) {
  constexpr int32_t kLook = 2000;
  auto inLobby = [] { return World::Find("Hero")->GetBelow<UIModel>()->myClassId; };
  // Kept as a lambda because the same page has to be opened again after the restart.
  auto opens = [&] {
    Click("HeroesBtn");
    OpenHero(100);
    Click(*FindVisible("SkinScroll/Grid")->Children()[1]);
  };
  Click("BagBtn");
  ClickInBag(6600);
  Click("UseBtn");
  TakeRewards();
  CloseWindow();
  opens();
  Click("EquipSkinBtn");
  ASSERT_TRUE(WaitFor("StateText"));
  EXPECT_EQ(inLobby(), kLook);
  EXPECT_EQ(TextOf("TimeLeftText"), LanguageManager::GetText("Item.ExpireDay", 6));  // and some hours
  Look("lent_skin");
  CloseWindowsAbove();

  auto left = Me().GetCollectionData(IndexOf(kLook))
                  ->GetParam<CollectionParamExpireTime>(CollectionParamType::ExpireTime)
                  ->ExpireTime;
  // There are 864,000,000,000 ticks in a day, so 10,000,000 in a second, and the 5,000,000,000
  // added are 500 seconds. They make up for the time since the item was used: 6 days 23:59:50
  // would be cut to 6 by the division, but with the addition it gives 7.
  EXPECT_EQ((left.ticks - DateTime::Now().ticks + 5'000'000'000) / 864'000'000'000, 7) << "days";
  // Puts the clock 20 seconds before the end. That leaves time to log in and open the page while
  // the look is still worn, and the wait of 25 below is long enough to see it go.
  clock.Set(left.AddMilliseconds(-20'000));
  Restart();
  ASSERT_TRUE(EnterLobby());
  CloseWindowsAbove();
  opens();
  EXPECT_TRUE(WaitFor("StateText"));
  EXPECT_TRUE(WaitUntil([] { return FindVisible("SkinUnlockBtn"); }, 25));  // it runs out while he looks at it
  EXPECT_FALSE(FindVisible("TimeLeftText"));
  EXPECT_EQ(inLobby(), 100);
  EXPECT_FALSE(Me().ExistCollection(kLook));
  Click("SkinUnlockBtn");
  Click("BuyConfirmPanel/Diamond");
  TakeRewards();
  Click("EquipSkinBtn");
  ASSERT_TRUE(WaitFor("StateText"));
  EXPECT_EQ(inLobby(), kLook);
  // The bought look must not inherit the time limit of the lent one.
  EXPECT_FALSE(Me().GetCollectionData(IndexOf(kLook))->CanExpire());
  ExpectSameAfterNewLogin();
}

// Puts a sale of 3 seconds straight into the client's ActivityManager and watches the price text:
// 500 * 0.5 gives 250, and when the sale is over the panel has to go back to 500 by itself, with
// no new Init.
TEST_F(Collecting, ThePriceBelowThePreviewChangesWhenASaleEnds) {
  constexpr int32_t kAngryEmotion = 1102;
  Click("HeroesBtn");
  Click("CollectionBtn");
  auto sale = New<ActivityData>();
  sale->StartTime = TimeManager::GetDateTime();
  sale->EndTime = sale->StartTime.AddMilliseconds(3000);
  sale->DiscountData[kAngryEmotion] = {{PlayerItemType::Money, 0.5f}};
  ActivityManager::Instance()->myCurrentActivity = {sale};
  // Comes after the sale has been set, so that the first price shown is already the lowered one.
  World::FindComponent<CollectionBuyEquipPanel>()->Init(*CollectionManager::GetCollectionInfo(kAngryEmotion));
  EXPECT_EQ(TextOf("BuyPanel/PriceText"), "250");
  EXPECT_TRUE(WaitUntil([] { return TextOf("BuyPanel/PriceText") == "500"; }, 6));
}

// The look ends 5 seconds from now, but the clock moves on by 20 while the app is closed, so the
// client can learn of it only when he enters again.
TEST_F(Collecting, WhatHasRunOutWhileHeWasAwayIsTold) {
  Gets({{2000, 1}});
  // Worn on both sides, so that losing it also has to reset the selected skin: the last checks
  // expect hero 100 to be back to his own look, 100.
  for (auto* player : {&Me(), &MeOnServer()}) player->EquipCollection(*CollectionManager::GetCollectionInfo(2000));
  auto end = New<CollectionParamExpireTime>();
  end->ExpireTime = DateTime::Now().AddMilliseconds(5000);
  // Only the server's copy gets the end time; the client's copy from before the restart knows
  // nothing of it.
  MeOnServer().GetCollectionData(IndexOf(2000))->AddParam(end);
  App::Close();
  clock.Advance(20'000);
  Start();
  ASSERT_TRUE(EnterLobby());
  ASSERT_TRUE(WaitFor("SystemMsgPanel/MsgText"));
  EXPECT_EQ(TextOf("SystemMsgPanel/MsgText"),
            LanguageManager::GetText("item_has_expired", LanguageManager::GetText("skin_2000")));
  EXPECT_FALSE(Me().ExistCollection(2000));
  EXPECT_EQ(Me().GetSelectedSkin(100), 100);
  ExpectSameAsOnServer();
}

// Takes a gift the whole way: a second client sends it, the mail brings it, the bag marks it as
// new, and the lobby shows it as a decoration.
TEST_F(Collecting, AFriendsGiftComesByMailAndEndsInTheLobby) {
  constexpr int32_t kFountain = 5601;
  OtherClient ben(*this, "ben");
  auto& his = server.GetPlayerToChange(ben.id);
  Give(his, {{kFountain, 1}}, DCSourceOperate::Debug);
  auto gift = New<PlayerGiveRequest>();
  gift->PlayerId = Me().Id;
  // A gift names the giver's own item by its index, not by its class id, so the index is looked up
  // in Ben's collection.
  gift->Collections = {{his.FindCollectionsById(kFountain)[0], 1}};
  EXPECT_EQ(ben.SendRequest(ReqType::PLAYER_GIVE, gift).errCode, 0);
  // The item leaves the giver when the request succeeds, before the mail has been opened.
  EXPECT_FALSE(his.ExistCollection(kFountain));

  Click("MailBtn");
  Look("gift_mail");
  Click("WithItems/GetBtn");
  TakeRewards();
  CloseWindowsAbove();
  Click("BagBtn");
  EXPECT_TRUE(WaitFor("DecorationsTab/RedObj"));
  // The red mark belongs to the tab that holds the new item, and the other tabs mustn't light up
  // with it.
  EXPECT_FALSE(FindVisible("KitsTab/RedObj"));
  Look("bag_new");
  Click("DecorationsTab");
  ClickInBag(kFountain);
  Click("DecBtn");
  ASSERT_TRUE(WaitFor("CancelDecBtn"));
  CloseWindow();
  EXPECT_FALSE(MeOnServer().DecorationsInUse.empty());
  Look("gift_in_lobby");
  ExpectSameAfterNewLogin();
}

// Holding the button raises the hero on the client only, and the request goes out on release. The
// second half raises a skill with books and checks the mark that tells whether the other skill can
// be paid for.
TEST_F(Collecting, AHoldRaisesTheHeroWithOneRequestAndABookHisSkill) {
  Click("HeroesBtn");
  OpenHero(101);
  EXPECT_EQ(TextOf("LevelUpPanel/ExpText"), "0/50");
  Input::Press(CenterOf(*FindVisible("LevelUpPanel/LevelUpBtn")));
  Wait(2);
  SavePicture("hero_hold");
  // Still 0 after two seconds of holding: nothing has been sent to the server yet.
  EXPECT_EQ(MeOnServer().GetHeroExp(101), 0);
  Input::Release();
  Wait(0.2);
  EXPECT_EQ(Me().CalcHeroLevel(101), 2);
  // What was spent has to be found again as experience. He starts with 900 essences, so the two
  // always add up to 900, however far the hold got.
  EXPECT_EQ(Essences() + Me().GetHeroExp(101), 900);

  Click("SkillTab");
  for (int i = 0; i < 2; ++i) {
    Click("LevelUpButton");
    EXPECT_FALSE(IsTouchable(*FindVisible("LevelUpButton"))) << "a second quick tap would pay for another level";
    Wait(0.2);
  }
  Look("hero_skills");
  EXPECT_EQ(Me().GetSkillLevel(10002), 3);
  // One book is left and the next level takes three. The gift below makes it 2/3: still too few
  // here, but enough for the other skill, whose mark comes on.
  EXPECT_EQ(TextOf("CostLessCountText"), "1/3");
  EXPECT_FALSE(FindVisible("SkillTab/Content"));  // the other skill, which takes the same books, wants two
  Gets({{5800, 1}});
  EXPECT_TRUE(FindVisible("SkillTab/Content"));
  EXPECT_EQ(TextOf("CostLessCountText"), "2/3");
  Click("AboutTab");
  Look("hero_about");
  ExpectSameAfterNewLogin();
}

// Opens hero 103 one frame after hero 100, before the first page can have settled. The model, the
// name and the buttons must all be those of 103, with nothing of 100 arriving late.
TEST_F(Collecting, ASecondHeroTakesThePlaceOfOneWhoIsStillComing) {
  CharacterDetailPanel::Open(100);
  Step();
  CharacterDetailPanel::Open(103);
  Look("hero_for_sale");
  EXPECT_EQ(World::FindComponent<CollectionModelPanel>()->ClassId(), 103);
  EXPECT_EQ(TextOf("SkinScroll/NameText"), LanguageManager::GetText("character_103"));
  // Hero 103 isn't owned, so there is nothing to raise, and his skin can't be worn either: the
  // state text says that the hero is needed first.
  EXPECT_FALSE(FindVisible("LevelUpParent"));
  Click(*FindVisible("SkinScroll/Grid")->Children()[1]);
  Wait(0.2);
  EXPECT_EQ(TextOf("StateText"), LanguageManager::GetText("CharacterDetailPanel.needCharacter"));
}

TEST_F(Collecting, ANewLookIsMarkedInItsHerosList) {
  Gets({{2000, 1}});
  CharacterDetailPanel::Open(100);
  Look("hero_new_look");
  ASSERT_TRUE(FindVisible("NewMark/Content"));
  // The mark is only a picture inside the card, so the button above it is what gets clicked.
  // Choosing the new look takes its mark away.
  Click(*FindVisible("NewMark/Content")->GetAbove<Button>()->node);
  Wait(0.2);
  EXPECT_FALSE(FindVisible("NewMark/Content"));
}

// The marks of what the window has shown are kept while it is open and cleared when it closes.
// Hero 102 isn't among what it shows, so his mark has to outlive it.
TEST_F(Collecting, TheWindowShowsEachTypeAndClearsTheMarksOfThoseThatWereSeen) {
  Gets({{1102, 1}, {1700, 1}, {102, 1}});
  ASSERT_TRUE(WaitFor("ShareHeroPanel"));  // a new hero is offered to be shared
  CloseWindow();
  Click("HeroesBtn");
  Click("CollectionBtn");
  // Iterates over a copy of the children, so that whatever a click does to the slot can't upset
  // the loop.
  for (auto* tab : std::vector(FindVisible("TypeBtnSlot")->Children())) {
    Click(*tab);
    Look(Format("collection_{0}", tab->SiblingIndex()));
    EXPECT_FALSE(FindVisible("DefaultShowPanel"));
  }
  auto& marks = *CollectionNewMarkManager::Instance();
  EXPECT_TRUE(marks.IsNewCollection(IndexOf(1102)));
  Click("CollectionPanel/BtnBack");
  EXPECT_FALSE(marks.IsNewCollection(IndexOf(1102)));
  EXPECT_TRUE(marks.IsNewCollection(IndexOf(102)));
}

// One long walk over a weapon's page: a kit is previewed, worn, locked and taken off, then come
// the weapon's skins, a kit for another weapon, and the book of all kits.
TEST_F(Collecting, AKitIsPreviewedWornLockedAndTakenOff) {
  OpenHammer();
  ClickKit("FreeKitGrid", 4001);
  Look("kit_preview");
  // The same 60 is written in three ways: "+60" as a preview, then as part of the value, 600 + 60
  // = 660, and "(60)" when the worn kit is looked at.
  EXPECT_EQ(TextOf("PropSlot/AddText"), "+60");
  int32_t index = IndexOf(4001);
  // Both buttons are pressed through their components, with no wait in between, so that the second
  // press falls while the first request is still on its way. The kit has to end up in slot 0 all
  // the same.
  FindVisible("WearBtn")->Get<Button>()->Click();
  FindVisible("EmptyBtn")->Get<Button>()->Click();  // before the reply
  Wait(0.6);
  EXPECT_EQ(Me().GetWearedKitByWeapon(311, 0), index);
  EXPECT_EQ(TextOf("PropSlot/ValueText"), "660");

  ClickKit("WearedKitSlots", 4001);
  Click("LockBtn");
  Look("kit_worn");
  EXPECT_EQ(TextOf("PropSlot/AddText"), "(60)");
  EXPECT_TRUE(KitBluePointManager::Instance()->myBlueCountDict.Get(311) == 0);
  ExpectSameAsOnServer();
  Click("TakeOffBtn");
  Wait(0.6);
  // A kit that was taken off goes back to the first place of the free grid. The index proves that
  // it is the same copy and not another 4001.
  EXPECT_EQ(FindVisible("FreeKitGrid")->Get<ScrollGrid>()->GetVisibleItem(0)->Get<WeaponKitItem>()->myData->Index,
            index);

  Click("SkinBtn");
  Look("weapon_skins");
  PressBack();  // closes the list, and not the page below it
  Wait(0.2);
  Click("SkinBtn");
  Click(*FindVisible("Looks")->Children()[1]);
  Wait(0.2);
  EXPECT_EQ(TextOf("WeaponName"), LanguageManager::GetText("weapon_skin_6700"));
  Click("SkinBtn");
  Look("weapon_skin_worn");
  auto isMarked = [](int look) { return FindVisible("Looks")->Children()[look]->Child("WornObj")->IsActiveSelf(); };
  EXPECT_TRUE(isMarked(1) && !isMarked(0));
  PressBack();
  // With this on, the grid also lists kits for other weapons, and choosing one of them turns the
  // page to its weapon: 4004 leads to 312.
  Click("ShowAllToggle");
  ClickKit("FreeKitGrid", 4004);
  Look("kit_other_weapon");
  EXPECT_EQ(TextOf("WeaponName"), LanguageManager::GetText("weapon_312"));
  ExpectSameAsOnServer();

  Click("WeaponDetailPanel/BtnBack");
  Click("KitBookBtn");
  Look("kit_book");
  EXPECT_EQ(TextOf("AllWeaponKitPanel/KitName"), "???");
  int32_t unknown = FindVisible("AllWeaponKitPanel")->GetBelow<WeaponKitItem>()->myInfo->ClassId;
  CloseWindow();
  Gets({{unknown, 1}});
  Click("KitBookBtn");
  EXPECT_NE(TextOf("AllWeaponKitPanel/KitName"), "???");
  ExpectSameAfterNewLogin();
}

// He owns two copies of a unique kit. The first pass wears one; the second chooses the copy left
// in the grid, where the preview still shows its value but the button is gray.
TEST_F(Collecting, ASecondUniqueKitIsPreviewedButCantBeWorn) {
  constexpr int32_t kTwinHammer = 4002;
  Gets({{kTwinHammer, 1}});
  OpenHammer();
  for (bool canBeWorn : {true, false}) {
    ClickKit("FreeKitGrid", kTwinHammer);
    Wait(0.6);
    Look(canBeWorn ? "unique_kit" : "second_unique_kit");
    EXPECT_TRUE(FindVisible("PropSlot/AddText"));
    EXPECT_EQ(FindVisible("WearBtn")->Get<GrayUI>()->Gray(), !canBeWorn);
    Click("WearBtn");
    Wait(0.6);
  }
}

// The reply to wearing or taking off a kit refreshes the page, and that must not undo a choice
// made since the request was sent.
TEST_F(Collecting, AKitThatIsChosenBeforeAReplyAboutAnotherOneStaysChosen) {
  OpenHammer();
  auto& kits = *FindVisible("FreeKitGrid");
  int32_t chosen = IndexOf(4002);
  // Presses a button and chooses kit 4002 at once, before the reply, then checks every cell: the
  // chosen index has to be selected and no other.
  auto pressThenChoose = [&](std::string_view button) {
    FindVisible(button)->Get<Button>()->Click();
    for (auto* cell : kits.GetAll<WeaponKitItem>())
      if (cell->myData->Index == chosen) cell->myBtn->Click();
    Wait(0.6);  // else the next click on it would be a double one
    for (auto* cell : kits.GetAll<WeaponKitItem>())
      EXPECT_EQ(cell->mySelectObj->IsActiveSelf(), cell->myData->Index == chosen) << button;
    EXPECT_TRUE(FindVisible("WearBtn"));
  };
  ClickKit("FreeKitGrid", 4001);
  pressThenChoose("WearBtn");
  ClickKit("WearedKitSlots", 4001);
  pressThenChoose("TakeOffBtn");
  // 0 in the slot means that it is empty.
  EXPECT_EQ(Me().GetWearedKitByWeapon(311, 0), 0);
}

// The page must catch up with what arrived while the shop covered it: the skin button appears, the
// second 4002 is listed, and the kit chosen before is still the only one selected.
TEST_F(Collecting, WhatIsBoughtInTheShopAboveAWeaponsPageIsThereOnTheWayBack) {
  constexpr int32_t kHammerSkin = 6700;
  // Taken away on both sides first, since SkinBtn is there only when the weapon has a skin to
  // choose.
  for (auto* player : {&Me(), &MeOnServer()}) player->RemoveCollection(kHammerSkin, 1, DCSourceOperate::Debug);
  OpenHammer();
  // Kept so that CloseWindowsAbove can stop at this page, leaving it as it was instead of opening
  // a new one.
  auto& page = *FindVisible("WeaponDetailPanel");
  EXPECT_FALSE(FindVisible("SkinBtn"));
  ClickKit("FreeKitGrid", 4001);
  int32_t chosen = IndexOf(4001);
  Click("Money/TopUpBtn");
  ASSERT_TRUE(WaitFor("ShopPanel"));
  Gets({{kHammerSkin, 1}, {4002, 1}});
  CloseWindowsAbove(&page);
  Wait(0.3);
  EXPECT_TRUE(FindVisible("SkinBtn"));
  auto cells = FindVisible("FreeKitGrid")->GetAll<WeaponKitItem>();
  EXPECT_EQ(std::ranges::count_if(cells, [](auto* cell) { return cell->myInfo->ClassId == 4002; }), 2);
  for (auto* cell : cells) EXPECT_EQ(cell->mySelectObj->IsActiveSelf(), cell->myData->Index == chosen);
}

// Here the reply itself arrives while the shop lies above the page. On the way back the value must
// be 600 + 60 = 660, and the "+60" of the preview must be gone, as the kit is now worn.
TEST_F(Collecting, AWeaponShowsItsNewValuesThoughAPageCoveredThemMeanwhile) {
  OpenHammer();
  auto& page = *FindVisible("WeaponDetailPanel");
  ClickKit("FreeKitGrid", 4001);
  FindVisible("WearBtn")->Get<Button>()->Click();
  FindVisible("Money/TopUpBtn")->Get<Button>()->Click();  // before the reply
  ASSERT_TRUE(WaitFor("ShopPanel"));
  Wait(0.5);
  CloseWindowsAbove(&page);
  Wait(0.3);
  EXPECT_EQ(TextOf("PropSlot/ValueText"), "660");
  EXPECT_FALSE(FindVisible("PropSlot/AddText"));
}

// Composes four kits by a formula and checks that one impatient double press makes one kit only.
TEST_F(Collecting, FourKitsAreComposedOnceByTheirFormula) {
  OperPlayerCollectionLock::DoOperation(IndexOf(4007));
  Click("InstituteBtn");
  Click("WorkshopBtn");
  Click("ComposeToggle");
  auto list = FindVisible("KitCompose/List")->Get<ScrollView>();
  for (int32_t id : {4007, 4000, 4000}) ClickKit("KitCompose/List", id);
  // With three kits chosen the press does nothing, and the server still counts all four of 4000.
  Click("ComposeBtn");
  EXPECT_EQ(MeOnServer().GetCollectionAmount(4000), 4);
  list->SetNormalizedPosition(1, 0);
  // 4007 was locked at the start of the test, and after this click a dialog has to be confirmed
  // before the fourth kit goes in.
  ClickKit("KitCompose/List", 4007);
  Click("ConfirmDialog/ConfirmBtn");
  Look("compose");
  auto& compose = *FindVisible("ComposeBtn")->Get<Button>();
  // Two presses in the same frame. A second composing would show in the counts below: 4000 goes
  // from 4 to 2 once, and 4001 ends at 2.
  compose.Click();
  compose.Click();
  Click("FastForwardBtn");
  Look("composed");
  TakeRewards();
  EXPECT_EQ(Me().GetCollectionAmount(4001), 2);
  EXPECT_EQ(Me().GetCollectionAmount(4000), 2);
  Click("FormulasBtn");
  Look("formulas");
  EXPECT_TRUE(TextOf("FormulaLine").starts_with("1." + LanguageManager::GetText("weapon_kit_4000")));
  ExpectSameAfterNewLogin();
}

// Makes one blueprint by waiting and another by paying, to check that waiting costs no diamonds,
// that paying costs one, and that the reward is told once.
TEST_F(Collecting, ABlueprintIsReadyByTheClockAndOpensTheNext) {
  Click("InstituteBtn");
  Look("institute");
  Click("MakeBtn");
  Click("DrawingMakeDialog/CancelBtn");
  // Without a cancel the dialog goes on by itself, as the next press of MakeBtn shows. The wait
  // proves that the cancel has really stopped it and that no essences were spent.
  Wait(3);
  EXPECT_EQ(Essences(), 900);
  Click("MakeBtn");
  ASSERT_TRUE(WaitUntil([] { return Me().DrawingTimeDict.contains(5200); }, 5));
  EXPECT_TRUE(FindVisible("DetailPanel/TimeText"));
  Click("DetailPanel/CompleteBtn");
  Look("drawing_hurry");
  Click("DrawingFastCompleteDialog/CancelBtn");
  // Runs from right to left: the server's time is lowered first and the result copied to the
  // client, so both sides hold the same value.
  Me().DrawingTimeDict[5200] = MeOnServer().DrawingTimeDict[5200] -= 60'000;  // as after a sleep
  Look("drawing_ready");
  EXPECT_TRUE(FindVisible("ReadyMark/Obj"));
  // The same button that offered to hurry for diamonds before now simply hands over the finished
  // blueprint, and the next one loses its lock.
  Click("DetailPanel/CompleteBtn");
  Wait(0.2);
  EXPECT_TRUE(DrawingMakeManager::Instance()->myReadyList.empty());
  EXPECT_FALSE(FindVisible("ItemSlot/LockObj"));
  EXPECT_FALSE(FindVisible("DetailPanel/TimeText"));
  EXPECT_EQ(Me().Diamond(), 1500);

  Click(*FindVisible("TabSlot")->Children()[2]);
  Click("MakeBtn");
  Click("DetailPanel/CompleteBtn");
  Click("DrawingFastCompleteDialog/ConfirmBtn");
  TakeRewards();
  Wait(1);
  EXPECT_FALSE(FindVisible("CollectionRewardDialog")) << "told twice";
  EXPECT_EQ(Me().Diamond(), 1499);
  EXPECT_EQ(Me().GetCollectionAmount(4000), 5);
  ExpectSameAfterNewLogin();
}

TEST_F(Collecting, ThePoolIsEmptiedAndUpgraded) {
  Click("InstituteBtn");
  Click("WorkshopBtn");
  Look("pool");
  Click("Speed/LevelUpBtn");
  ASSERT_TRUE(WaitUntil([] { return Me().EssencesPoolSpdLevel == 2; }, 5));
  Click("PoolUI");
  Wait(0.2);
  EXPECT_EQ(Essences(), 1020);
  // The amount in the pool is worked out on each side, so the two are compared with a tolerance
  // and not for equality.
  EXPECT_NEAR(Me().EssencesPool(), MeOnServer().EssencesPool(), 0.01);
  ExpectSameAfterNewLogin();
}

// The frame rate follows movement: 30 while the list rests, 60 while it is dragged or glides on,
// and 30 again once it has stopped.
TEST_F(Collecting, AWindowsListIsDrawnMoreOftenWhileItMoves) {
  Click("BagBtn");
  Wait(3);
  EXPECT_EQ(App::targetFrameRate, 30);
  Vector2 at = CenterOf(*FindVisible("PlayerBagPanel/List"));
  Input::Press(at);
  // Moves in steps of 30 with a frame after each, so that the list sees a drag and not one jump of
  // 150.
  for (int moved = 0; moved <= 150; moved += 30) {
    Input::Move(at + Vector2{0, static_cast<float>(moved)});
    Step();
  }
  Input::Release();
  EXPECT_EQ(App::targetFrameRate, 60);
  Wait(6);  // it glides on
  EXPECT_EQ(App::targetFrameRate, 30);
}

// Goes through the bag's tabs and what each button does there: use, sell, open a chest with a
// choice, borrow a look and put up a decoration. The order matters, as later amounts build on
// earlier ones.
TEST_F(Collecting, TheBagUsesChoosesDecoratesAndSells) {
  Click("BagBtn");
  Look("bag");
  Gets({{5300, 1}});
  ClickInBag(5300);
  int32_t cards = Me().GetCollectionAmount(5300);
  Click("UseBtn");
  ASSERT_TRUE(WaitFor("AffectPropItemRewardPanel"));
  Click("UseBtn");  // while the first gain is still shown
  Look("bag_used");
  EXPECT_EQ(Me().GetCollectionAmount(5300), cards - 2);
  // Waits until the gain is no longer shown, so that the money read next already holds both uses
  // and any further rise comes from the sale.
  ASSERT_TRUE(WaitUntil([] { return !FindVisible("AffectPropItemRewardPanel"); }, 5));
  int32_t afterUse = Me().Money();
  EXPECT_GT(afterUse, 20'000);
  Click("SellBtn");
  Click("ConfirmDialog/ConfirmBtn");
  EXPECT_TRUE(WaitUntil([&] { return Me().Money() > afterUse && !Me().ExistCollection(5300); }, 2));

  Click("ChestsTab");
  ClickInBag(5400);
  Click("Panes/OpenBtn");
  // Confirmed with nothing chosen, which brings up a message instead of opening the chest.
  Click("SelectableItemPanel/ConfirmBtn");
  Click("MessageDialog/CloseBtn");
  Click(*FindVisible("Options/ToggleGroup")->Children()[2]);
  Look("bag_choice");
  auto needsHero = LanguageManager::GetText("buy_lacks_hero", LanguageManager::GetText("character_102"));
  // The option belongs to hero 102, whom he lacks. The description warns him of it, but he may
  // take it all the same, as 2020 is his in the end.
  EXPECT_TRUE(TextOf("ItemIconDescObj/Desc").ends_with(needsHero));
  Click("SelectableItemPanel/ConfirmBtn");
  if (Me().ExistCollection(5400)) Click("SelectableItemPanel/ConfirmBtn");  // the first touch closed the tooltip
  TakeRewards();
  EXPECT_TRUE(Me().ExistCollection(2020));

  Click("AllTab");
  ClickInBag(6600);
  Click("UseBtn");
  TakeRewards();
  EXPECT_TRUE(Me().GetCollectionData(IndexOf(2000))->CanExpire());

  constexpr int32_t kDumpling = 34003;  // In the end no event wants any more of them.
  int32_t dumplings = Me().GetCollectionAmount(kDumpling);
  Click("ItemsTab");
  // Scrolled to its end, so that the cell of the dumpling is there to be found.
  FindVisible("PlayerBagPanel/List")->Get<ScrollView>()->SetNormalizedPosition({0, 0});
  Wait(0.2);
  ClickInBag(kDumpling);
  Look("bag_dumpling");
  Click("SellBtn");
  Click("ConfirmDialog/ConfirmBtn");
  EXPECT_TRUE(WaitUntil([&] { return Me().GetCollectionAmount(kDumpling) == dumplings - 1; }, 2));

  Click("DecorationsTab");
  // No cell is clicked before this: the button has to work on the item that the tab has chosen by
  // itself.
  Click("DecBtn");
  EXPECT_TRUE(WaitFor("CancelDecBtn"));
  EXPECT_TRUE(FindVisible("BagItem/Selected"));

  Click("KitsTab");
  ClickInBag(4004);
  Look("bag_kits");
  int32_t before = Me().Money();
  Click("SellBtn");
  Click("ConfirmDialog/ConfirmBtn");
  Wait(0.2);
  EXPECT_FALSE(Me().ExistCollection(4004));
  EXPECT_GT(Me().Money(), before);
  ExpectSameAfterNewLogin();
}

// A push reaches the bag while it is open. The two tickets must join the pile he has, 2 + 2 = 4,
// in the same cell, which stays chosen although a new kit comes into the list too.
TEST_F(Collecting, TheOpenBagCountsAGiftAndKeepsWhatIsChosen) {
  constexpr int32_t kTicket = 6300;
  Click("BagBtn");
  ClickInBag(kTicket);
  int32_t chosen = IndexOf(kTicket);
  GiveByPush(server, MeOnServer(), {{kTicket, 2}, {4009, 1}}, DCSourceOperate::Debug);
  Wait(0.3);
  int cells = 0;
  for (auto* cell : FindVisible("PlayerBagPanel")->GetAll<PlayerBagItem>()) {
    if (cell->myInfo.Data->Index != chosen) continue;
    ++cells;
    EXPECT_EQ(cell->node->Child("Slot")->GetBelow<Label>()->text, "4");
    EXPECT_TRUE(cell->node->Child("Active")->IsActiveSelf());
  }
  EXPECT_EQ(cells, 1);
}

TEST_F(Collecting, ACaseOffersThreeKitsThatWereDrawnForIt) {
  constexpr int32_t kCase = 5401;
  Gets({{kCase, 1}});
  // The three kits are kept with this one case as a parameter of the item, so they are read from
  // his own copy and not from a table.
  auto options = Me().GetCollectionData(IndexOf(kCase))
                     ->GetParam<SelectableItemParam>(CollectionParamType::SelectableItem)
                     ->IdCountDict;
  ASSERT_EQ(options.size(), 3);
  // Takes the second entry of the dictionary, as the second toggle is turned on below: the panel
  // has to list the options in the dictionary's order.
  int32_t chosen = std::next(options.begin())->first;
  int32_t before = Me().GetCollectionAmount(chosen);
  WindowManager::Open<SelectableItemPanel>()->Init(IndexOf(kCase));
  Wait(0.3);
  FindVisible("Options/ToggleGroup")->Children()[1]->Get<Toggle>()->SetOn(true);
  Look("kit_case");
  Click("SelectableItemPanel/ConfirmBtn");
  TakeRewards();
  EXPECT_EQ(Me().GetCollectionAmount(chosen), before + 1);
  EXPECT_FALSE(Me().ExistCollection(kCase));
  ExpectSameAsOnServer();
}

// Each action is tried where a second one would be possible too, so that a missing second request
// comes from the button and not from a lack of items.
TEST_F(Collecting, ASecondPressBeforeTheReplyAsksNothing) {
  Gets({{5301, 1}, {5400, 1}});  // two of each
  Click("BagBtn");
  ClickInBag(5301);
  ExpectOneRequest(ReqType::PLAYER_USE_AFFECT_PROP_ITEM, "UseBtn");
  Wait(3);
  Click("ChestsTab");
  ClickInBag(5400);
  Click("Panes/OpenBtn");
  // Set without a touch: a touch on an option can open a tooltip that takes the next press, and
  // here that press is the one being counted.
  FindVisible("Options/ToggleGroup")->Children()[2]->Get<Toggle>()->SetOn(true);
  ExpectOneRequest(ReqType::PLAYER_USE_SELECTABLE_ITEM, "SelectableItemPanel/ConfirmBtn");
  CloseWindowsAbove();
  OpenHammer();
  ClickKit("FreeKitGrid", 4001);
  ExpectOneRequest(ReqType::PLAYER_WEAR_WEAPON_KIT, "WearBtn");
  ClickKit("WearedKitSlots", 4001);
  ExpectOneRequest(ReqType::PLAYER_TAKEOFF_WEAPON_KIT, "TakeOffBtn");
  CharacterDetailPanel::Open(100);
  Click("SkillTab");
  ExpectOneRequest(ReqType::PLAYER_HERO_SKILL_UPGRADE, "LevelUpButton");
  ExpectSameAsOnServer();
}

// The server does what was asked but its reply never comes. After the link is renewed, the open
// window has to show the new state without being opened again.
TEST_F(Collecting, WhatALostReplyHasDoneIsSeenOnceTheLinkIsBack) {
  auto loses = [&](int32_t reqType, std::string_view button) {
    server.MisbehaveOnce(reqType, ServerFront::Missing);
    Click(button);
    Wait(0.5);
    // Set back before the link is cut, so that a request of this type made after the return gets
    // its answer.
    server.MisbehaveOnce(reqType, ServerFront::None);
    server.DropPlayerConnections();
    // Both waits are needed: right after the drop the status may still read Success, and the
    // second wait alone would pass before the link was ever lost.
    ASSERT_TRUE(WaitUntil([] { return ConnectManager::Instance()->Status != ConnectStatus::Success; }));
    ASSERT_TRUE(WaitUntil([] { return ConnectManager::Instance()->Status == ConnectStatus::Success; }));
    Wait(0.5);
  };
  Click("BagBtn");
  ClickInBag(5301);
  loses(ReqType::PLAYER_USE_AFFECT_PROP_ITEM, "UseBtn");
  for (auto* cell : FindVisible("PlayerBagPanel")->GetAll<PlayerBagItem>()) EXPECT_NE(cell->Id(), 5301);
  CloseWindowsAbove();
  Click("RankBtn");
  loses(ReqType::PLAYER_GET_RANK_AWARD, "RankAwardBtn");
  EXPECT_FALSE(FindVisible("HasAwardObj"));
  CloseWindowsAbove();
  CharacterDetailPanel::Open(100);
  Click("SkillTab");
  loses(ReqType::PLAYER_HERO_SKILL_UPGRADE, "LevelUpButton");
  // One level was paid for, not two: 3 books are left and the next level takes 2.
  EXPECT_EQ(TextOf("CostCountText"), "3/2");
  ExpectSameAsOnServer();
}

// This time the test doesn't cut the link itself, so the client has to find out on its own that
// the level went up. That can take a while, hence the wait of up to 60.
TEST_F(Collecting, AnUpgradeWhoseReplyIsLostShowsTheNextPrice) {
  Click("InstituteBtn");
  Click("WorkshopBtn");
  ASSERT_TRUE(WaitFor("Speed/CostText"));
  server.MisbehaveOnce(ReqType::PLAYER_ESS_POOL_SPD_UPGRADE, ServerFront::CutOff);
  Click("Speed/LevelUpBtn");
  ASSERT_TRUE(WaitUntil([] { return Me().EssencesPoolSpdLevel == 2; }, 60));
  Wait(0.5);
  EXPECT_EQ(TextOf("Speed/LevelText"), "2");
  EXPECT_EQ(TextOf("Speed/CostText"), "100");
  ExpectSameAsOnServer();
}

// A visit to the heroes puts the badge out. It must light again when one more skill can be raised
// than at that visit, not only when the first one can.
TEST_F(Collecting, ASkillMoreThatCanBeRaisedLightsTheHeroesBadgeAgain) {
  constexpr int32_t kBook = 5800;
  constexpr int32_t kSkillForFourBooks = 10001;  // at level 4; the other hero's skill takes one
  auto isLit = [] { return bool(FindVisible("HeroesBtn/Mark")); };
  for (auto* player : {&Me(), &MeOnServer()}) {
    player->SetSkillLevel(kSkillForFourBooks, 4);
    // Leaves exactly one book on both sides: enough for the skill that takes one, too few for the
    // one that takes four. The three given later make 1 + 3 = 4.
    player->RemoveCollection(kBook, player->GetCollectionAmount(kBook) - 1, DCSourceOperate::Debug);
  }
  Wait(0.1);
  EXPECT_TRUE(isLit());
  Click("HeroesBtn");
  Wait(0.5);
  CloseWindowsAbove();
  EXPECT_FALSE(isLit());
  Gets({{kBook, 3}});
  EXPECT_TRUE(isLit());
}

TEST_F(Collecting, ASingleKitAsARewardLeadsToItsWeapon) {
  auto rewards = Give(MeOnServer(), {{4009, 1}}, DCSourceOperate::Debug);
  // The client is given the very rewards that the server drew, so both hold the kit under the same
  // index.
  Me().Award(rewards, DCSourceOperate::Debug);
  LobbyUIRoot::PopupRewardInQueue(rewards);
  Click("CollectionRewardDialog/OpenBtn");
  // Nothing is chosen in the grid first: OpenBtn has to open weapon 312's page with the new kit
  // already chosen.
  Click("WearBtn");
  Look("kit_unique");
  EXPECT_EQ(Me().GetWearedKitByWeapon(312, 0), IndexOf(4009));
  EXPECT_EQ(TextOf("PropStrText/Text"), LanguageManager::GetText("weapon_kit_4009_text"));
  ExpectSameAfterNewLogin();
}

// Four kits of one kind match no formula, so luck decides the result. The value is set on both
// sides, as the client shows it and the server draws by it, and it falls back to 0 after a better
// kit.
TEST_F(Collecting, KitsWithoutAFormulaAreComposedByLuck) {
  Me().ComposeKitLuckyValue = MeOnServer().ComposeKitLuckyValue = 15;  // the next is sure to be better
  Click("InstituteBtn");
  Click("WorkshopBtn");
  Click("ComposeToggle");
  Wait(0.5);
  EXPECT_EQ(TextOf("LuckyText"), "15");
  // A press that is held shows a snapshot of the kit for as long as the finger is down. It must
  // not put the kit among the chosen ones.
  Input::Press(CenterOf(*FindVisible("KitCompose/List")->GetBelow<WeaponKitItem>()->node));
  Look("compose_snapshot");
  EXPECT_TRUE(FindVisible("SnapshotPanel"));
  Input::Release();
  Wait(0.1);
  EXPECT_FALSE(FindVisible("SnapshotPanel"));

  for (int i = 0; i < 4; ++i) ClickKit("KitCompose/List", 4000);
  Click("ComposeBtn");
  Wait(0.5);
  PressBack();  // He leaves while they still merge, and sees the new kit all the same.
  TakeRewards();
  EXPECT_EQ(Me().GetCollectionAmount(4000), 0);
  // The result is drawn, so its id isn't known beforehand. The server's CollectionIndex leads to
  // the newest item, which is then looked up on the client.
  EXPECT_EQ(CollectionManager::GetCollectionInfo(Me().GetCollectionData(MeOnServer().CollectionIndex)->Id)->Quality,
            CollectionQuality::Blue);
  EXPECT_EQ(Me().ComposeKitLuckyValue, 0);
  ExpectSameAfterNewLogin();
}

TEST_F(Collecting, TheBagLeadsToChestsBossesAndTheShop) {
  // For each item: its button, the window that has to be on top afterwards, and the tab that has
  // to be on in it. Where the window is null, any will do but the bag.
  const std::tuple<int32_t, const char*, const char*, const char*> ways[] = {
      {6300, "UseBtn", "BossPanel", nullptr},
      {5100, "UseBtn", "ShopPanel", "Tabs/Chest"},
      {31100, "UseBtn", "ShopPanel", "Tabs/NiuDan"},
      {5000, "Panes/OpenBtn", nullptr, nullptr}};
  Gets({{31100, 1}});
  Click("BagBtn");
  auto* bag = FindVisible("PlayerBagPanel");
  for (auto [id, button, window, tab] : ways) {
    Click(id == 6300 ? "AllTab" : "ChestsTab");
    ClickInBag(id);
    Click(button);
    Wait(0.5);
    // A reference into the window's node, so it is good only until the windows are closed at the
    // end of the pass.
    auto& top = WindowManager::Instance()->GetTopWindow()->node->name;
    EXPECT_TRUE(window ? top == window : top != "PlayerBagPanel") << top;
    if (tab) EXPECT_TRUE(FindVisible(tab)->Get<Toggle>()->IsOn()) << tab;
    CloseWindowsAbove(bag);
  }
  // Its button only led to another window, so the chest itself must not have been used up.
  EXPECT_EQ(Me().GetCollectionAmount(5000), 1);
  ExpectSameAsOnServer();
}

// Opened by the id of a skin and not of a hero. The background is invisible from the front, fades
// in as the model is turned, and goes away with the skin.
TEST_F(Collecting, ASkinHasABackgroundBehindItsBackAndItsHeroIsShared) {
  CharacterDetailPanel::Open(2010);
  Wait(0.5);
  auto background = FindVisible("bg_2010")->GetBelow<Graphic>();
  EXPECT_EQ(background->color.a, 0);
  Vector2 at = CenterOf(*World::FindComponent<CollectionModelPanel>()->node);
  Input::Press(at);
  Step();
  // Nine moves of 20 make 180 in all, each with its own frame, so that the model turns step by
  // step.
  for (int i = 1; i <= 9; ++i) {
    Input::Move(at + Vector2{20.f * i, 0});
    Step();
  }
  Look("skin_background");
  EXPECT_GT(background->color.a, 0.3f);
  Input::Release();
  Step();
  Click(*World::FindComponent<CollectionModelPanel>()->node);
  EXPECT_EQ(background->color.a, 0) << "a tap turns her to the front again";
  Click(*FindVisible("SkinScroll/Grid")->Children()[0]);
  Click("ShareHeroBtn");
  EXPECT_TRUE(WaitFor("ShareHeroPanel"));
  // Searched among all objects and not just the visible ones: after the change to the first look
  // the background has to be removed, not merely hidden.
  EXPECT_FALSE(World::Find("bg_2010"));
}

}  // namespace
