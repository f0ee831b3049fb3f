/*
 * Runs the asset path end to end with GoogleTest: small packages are written into a test folder,
 * opened through the resource manager, and read back as texts, templates, scenes, sprites and
 * textures. One fixture does the packing and tears the world down; a second builds on it with a
 * dependence table and hooks that record what the preload manager loads and unloads. The
 * dependence listing is tested without packages, on a map from path to text. Much of the state is
 * static, so fixtures set and reset it around each test.
 */
#include <gtest/gtest.h>

#include "core/json_utils.h"
#include "engine/draw/screen.h"
#include "engine/register_component.h"
#include "engine/world.h"
#include "startup/art_cache.h"
#include "startup/preload_manager.h"
#include "startup/scenes.h"
#include "startup/signature.h"
#include "support/core.h"
#include "support/folders.h"
#include "tools/pack/list_dependences.h"
#include "tools/pack/pack_content.h"

namespace {

// Gives the JSON below a field that can point at another template, as in "shape": "@row". The
// pointer is weak, so a test can watch through it when the node goes away.
class Spawner : public Component {
 public:
  Weak<Node> shape;
  COMPONENT(Spawner, Component, shape)
};
REGISTER_COMPONENT(Spawner)

int sSessions = 0;
// Counts how often a session object comes to life. The counter is global, so the test that reads
// it sets it to zero first.
class Session : public Component {
 public:
  void Created() override { ++sSessions; }
  COMPONENT(Session, Component)
};
REGISTER_COMPONENT(Session)

// Packages and built-in assets made for each test.
struct AssetFiles : testing::Test, TestFolders {
  ResourcesManager& resources = ResourcesManager::Instance();

  AssetFiles() { Scenes::Init(); }
  // Runs after the destructor and the members of a derived fixture are gone, so whatever ShutDown
  // still calls must not reach into them.
  ~AssetFiles() override {
    World::ShutDown();
    ResouceUtils::AssetLoader = nullptr;
  }
  // Each package is a name, its assets as path and content, and optionally the names of the
  // packages it needs. The manifest is read back from the written files, so writing has to come
  // before Init, and a test has to call this before it loads anything.
  void Open(std::vector<ContentPackage> packages) {
    WritePackages(folder / "app/AssetBundles", std::move(packages), Signature::NewKey());
    resources.Init(PackageManifest::Read(*AssetPackage::Open(ABUtil::StreamingAssetManifest())), Empty);
  }
};

TEST_F(AssetFiles, APackageOpensBehindThoseItNeeds) {
  LogLines log;
  Open({{"_shared", {{"data", "1"}}},
        {"@all", {{"assets/Texts/A.txt", "many"}}, {"_shared", "_missing"}},
        {"texts-b=txt", {{"b", "alone"}}}});
  // Opening logs nothing although "_missing" does not exist; the error appears at the first load
  // from "@all", and just once.
  EXPECT_EQ(log.Errors().size(), 0u);
  EXPECT_EQ(resources.Load<TextAsset>("texts/a.TXT")->text, "many");
  EXPECT_EQ(log.Errors().size(), 1u);  // the missing one keeps nobody from the rest
  // Here the path picks the package: "Texts/b.txt" is found in "texts-b=txt", in lower case with
  // "-" for the slash and "=" for the dot, and the asset inside is called "b".
  EXPECT_EQ(resources.Load2<TextAsset>("Texts/b.txt")->text, "alone");
  EXPECT_EQ(log.Errors().size(), 1u);
  // A package's name is not an asset path, even for a package that is already open.
  EXPECT_FALSE(resources.Load<TextAsset>("_shared"));
}

TEST_F(AssetFiles, TemplatesLiveAsLongAsTheyAreUsed) {
  Open({{"@all",
         {{"assets/row", R"({"name": "row"})"},
          {"assets/list",
           R"({"name": "list", "Spawner": {"shape": "@row"}, "children": [{"name": "in", "use": "row"}]})"},
          {"assets/loop", R"({"name": "loop", "Spawner": {"shape": "@loop"}})"}}}});
  auto list = Template::Find("list");
  EXPECT_EQ(Template::Find("LIST"), list);
  auto* copy = list->Copy();
  // This points at the node inside the row template itself, not at a copy, so it shows whether
  // that template is still loaded.
  Weak<Node> row = copy->Get<Spawner>()->shape;
  list = nullptr;
  EXPECT_EQ(row->name, "row");  // the copy still needs it
  copy->Destroy();
  World::RunFrame(0.1);
  EXPECT_FALSE(row);

  LogLines log;
  // A template that refers to itself must neither recurse forever nor fail: it loads, with one
  // error logged.
  EXPECT_TRUE(Template::Find("loop"));
  EXPECT_EQ(log.Errors().size(), 1u);
}

TEST_F(AssetFiles, SurvivorsOfASceneStayTheOnlyOnes) {
  Open({{"@all",
         {{"assets/scenes/login",
           R"({"children": [{"name": "Me", "tag": "Survivor", "Session": {}}, {"name": "Screen"}]})"},
          {"assets/scenes/lobby", R"({"children": [{"name": "Hall"}]})"}}}});
  sSessions = 0;
  // Login comes twice, and its JSON holds the survivor "Me" both times. A count of 1 afterwards
  // means that the second load made no second session, while the untagged "Hall" went with its
  // scene.
  for (auto* scene : {"Login", "Lobby", "Login"}) {
    Scenes::Load(scene);
    World::RunFrame(0.1);
    EXPECT_EQ(World::SceneName(), scene);
    EXPECT_TRUE(World::Find("Me"));
  }
  EXPECT_EQ(sSessions, 1);
  EXPECT_FALSE(World::Find("Hall"));
  // A scene that cannot be found leaves the current one in place.
  Scenes::Load("Nowhere");
  World::RunFrame(0.1);
  EXPECT_EQ(World::SceneName(), "Login");
}

TEST_F(AssetFiles, SpritesComeFromAtlasesOrImages) {
  // The sizes differ so that a width tells which picture was loaded: 4 for red, 8 for blue.
  std::string red = Bitmap(4, 4, {255, 0, 0}).Png(), blue = Bitmap(8, 2, {0, 0, 255}).Png();
  Files::Write(folder / "app/resources",
               AssetPackage::Build({{"bundles/image/x/y", red}, {"spriteproxy/item/built in", red}}));
  // "Items" differs from the listed "Item" by one letter and holds a red coin. A lookup that
  // compared only the start of the folder name would pick up the wrong picture or count one too
  // many.
  Open({{"@all",
         {{"assets/SpriteProxy/Item/Coin", blue},
          {"assets/SpriteProxy/Items/Coin", red},
          {"assets/AssetBundles/Config/ScriptableConfig/SpriteProxyList.asset", R"({"SpriteProxyList": ["Item"]})"}}}});
  EXPECT_FALSE(ResourceManager::LoadSprite("coin"));
  auto coin = ResourceManager::LoadSprite("Item/coin");
  ASSERT_TRUE(coin);
  EXPECT_EQ(coin->rect.width, 8);
  EXPECT_EQ(ResourceManager::LoadSprite("item/Coin"), coin);
  // The two names come from different places: the coin from the package and "built in" from the
  // resources file.
  EXPECT_EQ(ResourceManager::GetSpriteNamesFromAtlas("Item").size(), 2u);
  EXPECT_FALSE(ResourceManager::LoadAtlas("Item"));
  EXPECT_EQ(ResourceManager::LoadSprite("x/y")->rect.width, 4);
  EXPECT_FALSE(ResourceManager::LoadSprite("x/z"));

  // The same in steps, with a component that waits.
  ResourceManager::UnloadAtlas("Item");
  auto* owner = (new Node("owner"))->Add<Spawner>();
  Ref<Sprite> later, picture;
  // The lambda takes the references as parameters instead of capturing them. The closure is a
  // temporary that ends with this statement, while the coroutine's parameters live in its frame
  // until it finishes.
  owner->Run([](Ref<Sprite>& later, Ref<Sprite>& picture) -> Routine {
    co_await ResourceManager::LoadSpriteAsync("Item/Coin", later);
    co_await ResourceManager::LoadSpriteFromImageAsync("x/y", picture);
  }(later, picture));
  // The picture is set last, so once it is there the other load is over too. With 10,000 rounds of
  // 200 microseconds the loop gives up after two seconds of sleep or a little more, and the
  // assertion below fails instead of hanging.
  for (int i = 0; i < 10'000 && !picture; ++i) {
    World::RunFrame(0.01);
    usleep(200);
  }
  ASSERT_TRUE(later);
  EXPECT_EQ(later->rect.width, 8);
  // The atlas was unloaded in between, so the sprite is a new object and not the one from before.
  EXPECT_NE(later, coin);
  EXPECT_EQ(picture, ResourceManager::LoadSprite("x/y"));
}

TEST_F(AssetFiles, WherePicturesAreSeenTheyHaveTheirColoursAndBrokenOnesAreTold) {
  std::string red = Bitmap(4, 4, {255, 0, 0}).Png(), blue = Bitmap(8, 2, {0, 0, 255}).Png();
  Files::Write(folder / "app/resources", AssetPackage::Build({}));
  Open({{"@all",
         {{"assets/SpriteProxy/Item/Coin", blue},
          {"assets/Bundles/Image/x/y", red},
          {"assets/Bundles/Image/x/cut", red.substr(0, red.size() / 2)},
          {"assets/Bundles/Image/x/text", "red"},
          {"assets/AssetBundles/Config/ScriptableConfig/SpriteProxyList.asset", R"({"SpriteProxyList": ["Item"]})"}}}});
  LogLines log;
  EXPECT_FALSE(resources.Load<Texture>("Bundles/Image/x/text"));
  EXPECT_EQ(log.Errors().size(), 1u) << "also without graphics";

  // Pixels are read back from here on, which needs a screen; the load above had to fail without
  // one.
  ASSERT_TRUE(Screen::OpenInMemory(64, 64));
  auto coin = ResourceManager::LoadSprite("Item/Coin");
  Bitmap page = coin->texture->Read();
  // The sprite may lie anywhere on its atlas page, so its rect says where to look.
  EXPECT_EQ(page.At(static_cast<int>(coin->rect.x), static_cast<int>(coin->rect.y)), Pixel(0, 0, 255));
  EXPECT_EQ(resources.Load<Texture>("Bundles/Image/x/y")->Read().At(3, 3), Pixel(255, 0, 0));
  EXPECT_EQ(resources.Load<Sprite>("Bundles/Image/x/y")->texture->Read().At(3, 3), Pixel(255, 0, 0));
  EXPECT_FALSE(resources.Load<Texture>("Bundles/Image/x/cut"));
  // One error is from the text and one from the picture cut in half; the good pictures added none.
  EXPECT_EQ(log.Errors().size(), 2u);
}

// Registries as the match scene has them: they hold the templates that they were told to load.
struct Match : AssetFiles {
  // The references keep the templates loaded, so erasing an id here is what lets its template go.
  std::map<int32_t, Ref<Template>> entities;
  std::string triggers;
  PreloadManager* preload = nullptr;

  Match() {
    std::vector<AssetPackage::Asset> assets{{"assets/AssetBundles/Config/ScriptableConfig/DependenceConfig.asset", R"({
      "GameDependenceList": [{"ClassId": 1, "EntityList": [10, 11]}, {"ClassId": 1, "EntityList": [99]}],
      "WeaponDependenceList": [{"ClassId": 20, "EntityList": [21]}, {"ClassId": 30, "EntityList": [31], "AlwaysInlude": true}],
      "WeaponKitDependenceList": [{"ClassId": 5, "EntityList": [50], "TriggerList": [7]}, {"ClassId": 6, "EntityList": [21, 51]}],
      "WeaponSkinDependenceList": [{"ClassId": 8, "EntityList": [50, 80]}],
      "CharacterDependenceList": [{"ClassId": 1, "EntityList": [100, 101]}, {"ClassId": 2, "EntityList": [100, 102]},
        {"ClassId": 3, "EntityList": [103]}, {"ClassId": 4, "EntityList": [104]}, {"ClassId": 5, "EntityList": [105]},
        {"ClassId": 6, "EntityList": [101]}]})"}};
    // Entity 99 gets no asset. It stands in a second entry for game class 1, and the expected
    // lists show that the first entry counts.
    for (int id : {10, 11, 21, 31, 50, 51, 80, 100, 101, 102, 103, 104, 105})
      assets.push_back({"assets/entity" + std::to_string(id), R"({"name": "entity"})"});
    Open({{"@all", std::move(assets)}});
    // What an earlier test has read is kept for the run.
    *DependenceConfig::Instance() =
        JsonUtils::FromJson<DependenceConfig>(ResouceUtils::LoadText(DependenceConfigPath::GetPath));
    // Has to follow the assignment, so that it works on the table just read and not on an earlier
    // one.
    DependenceConfig::Init();
    PreloadManager::IsWeapon = [](int32_t id) { return id == 10; };
    // The first function of each pair loads and the second unloads. Both capture this fixture,
    // although the hooks are static and outlive it.
    PreloadManager::Objects = {[this](int32_t id) { entities[id] = Template::Find("entity" + std::to_string(id)); },
                               [this](int32_t id) { entities.erase(id); }};
    PreloadManager::Triggers = {[this](int32_t id) { triggers += "+" + std::to_string(id); },
                                [this](int32_t id) { triggers += "-" + std::to_string(id); }};
    preload = (new Node("match"))->Add<PreloadManager>();
  }
  // Takes the hooks back before the members they write to are destroyed. The base destructor shuts
  // the world down only later, and a call from there would otherwise reach a dead map.
  ~Match() override {
    PreloadManager::Objects = PreloadManager::Triggers = {PreloadManager::kDoNothing, PreloadManager::kDoNothing};
  }
  // The map is sorted, so the text does not depend on the order of loading. An id whose template
  // was not found shows as "99? ".
  std::string Held() {
    std::string ids;
    for (auto& [id, shape] : entities) ids += std::to_string(id) + (shape ? " " : "? ");
    return ids;
  }
};

TEST(Dependences, FollowFromWhatTheSettingsName) {
  const std::string config = "AssetBundles/Config/", lists = config + "ScriptableConfig/DependenceConfig.asset";
  const std::string skill = config + "Entity/Skill_31/0_Hit.json";
  // The chain to follow: game 1 names weapon 3, which names skill 31. The skill has effect 7, and
  // its hit file names action 5, whose record has effect 8. Hence entity 3 and triggers 7 and 8 in
  // both lists.
  std::map<std::string, std::string> content{
      {config + "Entity/Weapon_3.json", R"({"ClassId": 3, "AttackSkill": 31})"},
      {config + "Entity/Skill_31.json", R"({"ClassId": 31, "EffectId": 7})"},
      {skill, R"({"ActionList": [5]})"},
      {config + "Game/actions.json", R"({"5": {"Class": "Status", "Record": {"EffectID": 8}}})"},
      {config + "entity_weight.csv", "int,int\ncatalog,class_id\n"},
      {config + "weapon_kits.csv", "int\nid\n"},
      {config + "Game/FreeFight_1.json", R"({"ClassId": 1, "WeaponIdList": [3]})"},
      {"Bundles/Prefabs/Weapon/3", "{}"},
      {"Bundles/Prefabs/Trigger/7", "{}"},
      {"Bundles/Prefabs/Trigger/8", "{}"},
      {lists, R"({"AlwaysInclude": [3]})"}};
  // Reads the content anew at each call, so the changes further down take effect.
  auto list = [&] { return ListDependences({content.begin(), content.end()}); };
  auto written = Json::Parse(list().at(lists));
  for (auto* kind : {"GameDependenceList", "WeaponDependenceList"}) {
    auto& entry = written.at(kind).AsArray().at(0);
    EXPECT_EQ(entry.at("EntityList").ToString(), "[3]") << kind;
    EXPECT_EQ(entry.at("TriggerList").ToString(), "[7,8]") << kind;
  }
  // The lists file is input as well as output: its "AlwaysInclude" becomes this flag on the
  // weapon's entry.
  EXPECT_TRUE(written.at("WeaponDependenceList").AsArray()[0].at("AlwaysInlude").AsBool());

  content[skill] = R"({"ActionList": [6]})";
  EXPECT_THROW(list(), AccessError) << "there is no such action";
  content[skill] = R"({"HitEffectID": 9})";
  EXPECT_THROW(list(), AccessError) << "there is no such effect";
}

TEST_F(Match, LoadsWhatItsPlayersNeed) {
  // Kit 5 brings entity 50 and trigger 7, and the unknown kit 77 brings nothing. Weapon 40 is
  // neither in the game's list nor among the limited weapons, so its kit 6 is passed over and 51
  // stays out.
  PreloadManager::PlayerWeapons first{.kits = {{10, {5, 77}}, {40, {6}}}, .skins = {}};
  PreloadManager::PlayerWeapons second{.kits = {{20, {6}}}, .skins = {{20, 8}}};
  preload->StartMatch(1, {20}, {first});
  EXPECT_EQ(Held(), "10 11 21 31 50 ");
  // Kit 6 asks for 21 and 51, skin 8 for 50 and 80. Two of them are held already, so only 51 and
  // 80 are new.
  preload->OnGamePlayerAdd(second);
  EXPECT_EQ(Held(), "10 11 21 31 50 51 80 ");
  preload->OnGamePlayerRemove(second, {first});  // 21 belongs to a limited weapon, 50 to the first player.
  EXPECT_EQ(Held(), "10 11 21 31 50 ");
  // With the last player gone, what remains is the game's 10 and 11, the limited weapon's 21 and
  // the 31 that is always included.
  preload->OnGamePlayerRemove(first, {});
  EXPECT_EQ(Held(), "10 11 21 31 ");
  EXPECT_EQ(triggers, "+7-7");
}

TEST_F(Match, CharactersGoInBatches) {
  for (int id = 1; id <= 6; ++id) preload->LoadCharacter(id);
  EXPECT_EQ(Held(), "100 101 102 103 104 105 ");
  for (int id = 1; id <= 4; ++id) preload->UnloadCharacter(id);
  preload->LoadCharacter(2);  // The second character is back in time.
  // Four characters are waiting now: 1, 3, 4 and 5. Had the second one not been taken off the
  // list, this would have been the fifth and set off the batch.
  preload->UnloadCharacter(5);
  EXPECT_EQ(Held(), "100 101 102 103 104 105 ");
  // The fifth one waiting, so the whole batch goes at once.
  preload->UnloadCharacter(2);
  EXPECT_EQ(Held(), "101 ");  // The sixth character needs it, too.
  preload->UnloadCharacter(6);
  // A single character does not fill a batch, so the rest has to be cleared by request.
  preload->UnloadUnusedCharacterAndUIModels();
  EXPECT_EQ(Held(), "");
}

TEST_F(Match, ItsMemoryIsGivenBack) {
  preload->StartMatch(1, {20}, {});
  // One pointer watches the template's own node and the other a copy in the scene. Both are weak,
  // so the test itself keeps neither alive.
  Weak<Node> shape = entities[10]->Root(), copy = entities[10]->Copy();
  EXPECT_TRUE(shape);
  entities.clear();  // as the registries end with their scene
  World::LoadScene("next", [] {});
  World::RunFrame(0.1);
  EXPECT_FALSE(copy);
  EXPECT_FALSE(shape);
}

}  // namespace
