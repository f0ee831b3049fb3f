// The sample content as a whole: every table loads, every template finds its parts, and every text has both languages.

#include "support/content.h"

#include <gtest/gtest.h>

#include <set>

#include "battle/objects/my_game_object.h"
#include "client/register_records.h"
#include "collection/collection_manager.h"
#include "core/config_steps.h"
#include "core/illegal_words.h"
#include "engine/navigation.h"
#include "engine/template.h"
#include "lobby/ui_models.h"
#include "model/entity_info.h"
#include "model/game_entity_manager.h"
#include "model/game_manager.h"
#include "model/store_info.h"
#include "startup/art_cache.h"
#include "startup/local_text.h"
#include "support/client.h"
#include "ui/controls/toggles.h"

// The sample content's tables as their managers read them.
TEST(Content, EveryTableLoads) {
  RegisterAllRecords();
  ProjectContent content;
  LogLines logged;
  ConfigSteps::Run();
  EXPECT_EQ(logged.Errors(), std::vector<std::string>());

  // Putting on a character's plain look takes its skin off.
  for (auto& character : CollectionManager::GetCollectionsByType(CollectionType::Character))
    EXPECT_EQ(character->CharacterId, character->Id);

  // A pose that is a hero's own is his in every costume.
  for (auto type : {CollectionType::WinAction, CollectionType::LoseAction, CollectionType::MVPAction}) {
    for (auto& pose : CollectionManager::GetCollectionsByType(type)) {
      for (auto& skin : CollectionManager::GetCollectionsByType(CollectionType::CharacterSkin)) {
        auto& own = CompleteActionManager::GetInfo(pose->Id)->myIndividualTrigger;
        EXPECT_EQ(own.Get(skin->Id), own.Get(skin->CharacterId)) << pose->Id << " " << skin->Id;
      }
    }
  }
}

// Banned words are found anywhere in a text, so they must not be part of common names and words.
TEST(Content, BannedWordsLeaveInnocentNamesAlone) {
  ProjectContent content;
  IllegalWordManager::Init();
  for (auto* name : {"Yamashita", "Harshit", "Yoshito", "时代练习生", "走私服装", "私服穿搭", "额外挂件", "窗外挂灯"})
    EXPECT_TRUE(IllegalWordManager::IsValidName(name)) << name;
  for (auto* name : {"Bullshit", "holy SHIT", "xXfuckerXx", "Shithead7", "传奇私服", "专业代练", "开外挂"})
    EXPECT_FALSE(IllegalWordManager::IsValidName(name)) << name;
}

struct WholeClient : ClientTest {};

// Whoever adds a weapon or an item hears of a name or a picture that he has forgotten.
TEST_F(WholeClient, EveryThingThatPlayersPickUpHasANameAndAPicture) {
  ASSERT_TRUE(EnterLobby());
  for (auto* ids : {&GameEntityManager::WeaponIdList, &GameEntityManager::ItemIdList}) {
    for (int32_t id : *ids) {
      auto info = GameEntityManager::GetEntityInfo(id);
      ASSERT_TRUE(info) << id;
      EXPECT_TRUE(info->Name.empty() || LanguageManager::HasText(info->Name)) << id << ": " << info->Name;
      EXPECT_TRUE(info->Icon.empty() || ResourceManager::LoadSprite(info->Icon)) << id << ": " << info->Icon;
    }
  }
}

// A stall is a thing of the game and the map has to know where it stands, else everybody runs through it. In the Yard
// another game has a pad in that place.
TEST_F(WholeClient, EveryStallIsInTheWay) {
  for (auto& game : GameManager::GameInfoList()) {
    if (game->SceneName == "Yard") continue;
    auto mesh = NavMesh::Load(game->SceneName);
    for (auto& placed : game->EntityList) {
      if (!GameEntityManager::GetInfo<ManualStoreInfo>(placed.ClassId)) continue;
      EXPECT_FALSE(mesh->Contains(placed.Pos)) << game->ClassId;
      EXPECT_TRUE(mesh->Nearest(placed.Pos, NavMesh::kAllAreas, /*maxDistance=*/1)) << game->ClassId;
    }
  }
}

// Reading one logs the components, members, nodes and assets that it names in vain.
TEST_F(WholeClient, EveryTemplateCanBeReadAndHasItsTexts) {
  ASSERT_TRUE(EnterLobby());
  int count = 0;
  for (auto* folder : {"Bundles/Prefabs/", "Scenes/"}) {
    for (auto& path : ResourcesManager::Instance().PathsBelow(folder)) {
      auto found = Template::Find(path);
      ASSERT_TRUE(found) << path;
      ++count;
      for (auto* text : found->Root()->GetAll<LocalText>(/*includeInactive=*/true))
        EXPECT_TRUE(text->key.empty() || LanguageManager::HasText(text->key)) << path << ": " << text->key;
      // A tab without one doesn't reach the group's dispatcher, and so opens nothing.
      for (auto* tabs : found->Root()->GetAll<ToggleGroupDispatcher>(/*includeInactive=*/true))
        for (auto* tab : tabs->node->GetAll<Toggle>(/*includeInactive=*/true))
          EXPECT_TRUE(tab->node->Get<ToggleLook>()) << path << ": " << tab->node->name;
    }
  }
  EXPECT_GT(count, 50);
}

// Here nobody sees or hears anything, and so the client itself decodes neither pictures nor sounds.
TEST_F(WholeClient, EveryPictureAndSoundCanBeDecoded) {
  ASSERT_TRUE(WaitForScene("Login"));
  int pictures = 0, sounds = 0;
  for (auto& path : ResourcesManager::Instance().PathsBelow("")) {
    Text file = ResourcesManager::Instance().Load2<TextAsset>(path)->text;
    if (file.starts_with("\x89PNG") || file.starts_with("\xff\xd8")) {
      ++pictures;
      EXPECT_NO_THROW(Bitmap::Decode(file)) << path;
    } else if (file.starts_with("OggS")) {
      ++sounds;
      EXPECT_NO_THROW(AudioClip::Decode(file)) << path;
    }
  }
  EXPECT_GT(pictures, 500);
  EXPECT_GT(sounds, 100);
}

// How many nodes and components the member has found.
int CountLinks(const Member& member, Component& component) {
  if (!member.type->hasSceneReferences) return 0;
  int count = 0;
  auto countLink = [](WeakBase& link, void* sum) {
    if (link.WasSet()) ++*static_cast<int*>(sum);
  };
  member.type->visitSceneReferences(member.AddressIn(&component), countLink, &count);
  return count;
}

// Names all components of a template once more, those of the nodes below by an edit.
Json NamedAgain(const Node& node) {
  Json names;
  for (auto& component : node.Components()) names[component->GetClass().name] = Json::Object();
  return names;
}
void NameAgain(const Node& node, const std::string& above, Json::Array& edits) {
  for (auto* child : node.Children()) {
    if (node.Child(child->name) != child) continue;  // An edit only finds the first child of a name.
    edits.push_back(NamedAgain(*child));
    edits.back()["edit"] = above + child->name;
    NameAgain(*child, above + child->name + '/', edits);
  }
}

// A component finds what its members are named after when it is read. When it is read once more, with all that its
// template holds, it may find nothing new: that would be a part that nobody can use.
TEST_F(WholeClient, EveryComponentHasThePartsThatItsTemplateHolds) {
  ASSERT_TRUE(EnterLobby());
  const std::set<std::string> filledOtherwise = {
      "LaunchNoticeUI.myCloseBtn",  // a CloseWindowBtn in the lobby
      "RootRedPoint.myPoints",      // which enter themselves
  };
  for (auto& path : ResourcesManager::Instance().PathsBelow("Bundles/Prefabs/")) {
    auto found = Template::Find(path);
    if (!found) continue;
    Json json = NamedAgain(*found->Root());
    json["use"] = path;
    json["children"] = Json::Array();
    NameAgain(*found->Root(), "", json["children"].AsArray());
    auto again = ReadTemplate(json, "again");  // not by its path, as what a template leaves empty is named here, too

    auto before = found->Root()->GetAll<Component>(/*includeInactive=*/true);
    auto after = again->GetAll<Component>(/*includeInactive=*/true);
    ASSERT_EQ(before.size(), after.size()) << path;
    for (size_t i = 0; i < before.size(); ++i) {
      if (dynamic_cast<MyGameObject*>(before[i])) continue;  // These find their parts when they are created.
      for (auto& member : before[i]->GetClass().Members()) {
        auto name = fmt::format("{}.{}", before[i]->GetClass().name, member.name);
        if (filledOtherwise.contains(name)) continue;
        EXPECT_EQ(CountLinks(member, *before[i]), CountLinks(member, *after[i])) << path << ": " << name;
      }
    }
  }
}

std::set<std::string> PlaceholdersOf(std::string_view text) {
  std::set<std::string> found;
  for (size_t brace = text.find('{'); brace != text.npos; brace = text.find('{', brace + 1))
    found.emplace(text.substr(brace, text.find('}', brace) - brace));
  return found;
}

TEST_F(WholeClient, EveryTextHasBothLanguages) {
  ASSERT_TRUE(EnterLobby());
  for (auto& [key, row] : LanguageManager::Dict) {
    auto chinese = row.CellText("zh_CN");
    auto english = row.CellText("en_US");
    EXPECT_FALSE(chinese.empty() || english.empty()) << key;
    EXPECT_EQ(PlaceholdersOf(chinese), PlaceholdersOf(english)) << key;
  }
}
