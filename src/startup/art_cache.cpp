#include "startup/art_cache.h"

#include "core/json_utils.h"
#include "engine/draw/atlas.h"
#include "engine/register_component.h"

REGISTER_COMPONENT(SpriteProxyLoader)
REGISTER_COMPONENT(FontProxyLoader)

namespace {

// By name in any case, as the paths of assets are.
template <class T>
class Cache {
 public:
  const T* Find(const Text& name) const { return myEntries.Find(ABUtil::LowerPath(name)); }
  T Get(const Text& name) const { return myEntries.Get(ABUtil::LowerPath(name)); }
  // The present entry stays.
  void Add(const Text& name, const T& entry) {
    if (Text key = ABUtil::LowerPath(name); !myEntries.contains(key)) myEntries.Add(key, entry);
  }
  void Remove(const Text& name) { myEntries.erase(ABUtil::LowerPath(name)); }
  List<Text> NamesInFolder(const Text& folder) const {
    List<Text> names{Empty};
    for (auto& [name, entry] : myEntries)
      if (name.starts_with(ABUtil::LowerPath(folder) + "/")) names.push_back(name);
    return names;
  }

 private:
  Map<Text, T> myEntries;
};
Cache<Ref<Texture>> TextureDict;
Cache<Ref<Template>> ObjectDict, PrefabDict;
Cache<Ref<AudioClip>> AudioDict;
Cache<Text> FontDict;
Cache<Ref<Sprite>> SpriteDict;
Cache<List<Ref<Sprite>>> AtlasDict;

ResourcesManager& Resources() { return ResourcesManager::Instance(); }
std::string Path(std::string_view folder, const Text& name) { return std::string(folder) + name; }

template <class T, class F>
T FindOrLoad(Cache<T>& cache, const Text& name, F load) {
  if (auto* held = cache.Find(name)) return *held;
  T loaded = load();
  cache.Add(name, loaded);
  return loaded;
}

template <class T>
Routine FindOrLoadAsync(Cache<Ref<T>>& cache, Text name, ResourceLoadRequest<T> (*load)(const Text&), Ref<T>& result) {
  if (auto* held = cache.Find(name)) {
    result = *held;
    co_return;
  }
  auto request = load(name);
  result = co_await request;
  cache.Add(name, result);  // If another call was faster, its copy stays there, and this caller has his own.
}

// "item" of "item/560", absent for a name without folder. Slashes at either end don't count: "/item/560" gives "item",
// too, and "item/" has no folder.
Text AtlasOf(const Text& spriteName) {
  size_t start = std::min(spriteName.find_first_not_of('/'), spriteName.size());
  size_t slash = spriteName.find('/', start);
  bool isInFolder = slash != spriteName.npos && spriteName.find_first_not_of('/', slash) != spriteName.npos;
  return isInFolder ? Text(spriteName.substr(start, slash - start)) : Text();
}

struct AtlasPicture {
  Text name;
  Ref<ImageAsset> picture;
};

bool AddAtlas(const Text& atlas, const std::vector<AtlasPicture>& pictures) {
  if (pictures.empty()) return false;
  std::vector<Text> names;
  std::vector<Bitmap> images;
  for (auto& [name, picture] : pictures) {
    if (picture) {
      names.push_back(name);
      images.push_back(std::move(picture->image));
    } else {
      LogUtils::Error("SpriteProxy/{} has null element(s)", atlas);
    }
  }
  // Textures may be taken out of the graphics memory while nobody needs them, and are then filled from the files again.
  auto readAgain = [names](size_t index) {
    auto picture = Resources().Load2<ImageAsset>(Path(ResourceManager::SPRITE_PROXY_PATH, names[index]));
    return picture ? std::move(picture->image) : Bitmap();
  };
  auto packed = PackAtlas(std::move(images), readAgain);  // in the order of `names`
  List<Ref<Sprite>> sprites;
  for (size_t i = 0; i < packed.size(); ++i) {
    SpriteDict.Add(names[i], packed[i]);
    sprites.push_back(packed[i]);
  }
  AtlasDict.Add(atlas, sprites);
  return true;
}

// Each path with the name of its sprite.
std::vector<std::pair<Text, Text>> PicturesOf(const Text& atlas) {
  std::vector<std::pair<Text, Text>> pictures;
  std::string folder = Path(ResourceManager::SPRITE_PROXY_PATH, atlas) + "/";
  for (auto& path : Resources().PathsBelow(folder))
    pictures.emplace_back(path, atlas + "/" + path.substr(folder.size()));
  return pictures;
}

// Each is loaded once for all templates that name it.
template <class T>
void RegisterFinder() {
  Assets::find<T> = [cache = std::make_shared<Cache<Ref<T>>>()](std::string_view path) {
    return FindOrLoad(*cache, Text(path), [&] { return Resources().Load2<T>(path); });
  };
}

}  // namespace

Ptr<SpriteProxyListConfig> SpriteProxyListConfig::Instance() { return ConfigSingleton::Instance(); }

void ResourceManager::Init() {
  MakeKnownToScripts(ValueTypeOf<SpriteProxyListConfig>::value);
  TextureDict = {};
  ObjectDict = {};
  PrefabDict = {};
  AudioDict = {};
  FontDict = {};
  SpriteDict = {};
  AtlasDict = {};
  Assets::findPackageTemplate = Template::FindForReference;
  Assets::find<Sprite> = [](std::string_view path) { return LoadSprite(Text(path)); };
  Assets::find<Texture> = [](std::string_view path) { return LoadTexture(Text(path)); };
  Assets::find<AudioClip> = [](std::string_view path) { return LoadAudio(Text(path)); };
  RegisterFinder<Material>();
  RegisterFinder<Shader>();
  RegisterFinder<Mesh>();
  RegisterFinder<AnimatorTable>();
  Assets::read = [](std::string_view path) {
    auto asset = Resources().Load2<TextAsset>(path);
    return asset ? std::move(asset->text) : Text();
  };
}

Ref<Texture> ResourceManager::LoadTexture(const Text& path) {
  return FindOrLoad(TextureDict, path, [&] { return Resources().LoadBuiltIn<Texture>(Path(IMAGE_PATH, path)); });
}
Ref<AudioClip> ResourceManager::LoadAudio(const Text& path) {
  return FindOrLoad(AudioDict, path, [&] { return Resources().Load2<AudioClip>(Path(AUDIO_PATH, path)); });
}
Ref<Template> ResourceManager::LoadPrefab(const Text& path) {
  return FindOrLoad(PrefabDict, path, [&] { return Template::Find(Path(PREFAB_PATH, path)); });
}
Ref<Template> ResourceManager::LoadObj(const Text& path) {
  return FindOrLoad(ObjectDict, path, [&] { return Resources().LoadBuiltIn<Template>(path); });
}
Text ResourceManager::LoadFont(const Text& fontName) {
  return FindOrLoad(FontDict, fontName, [&] {
    // The file's first line names the font's family.
    auto family = Resources().Load2<TextAsset>(Path(FONT_PROXY_PATH, fontName));
    return family ? Text(family->text.substr(0, family->text.find('\n'))) : Text();
  });
}

Ref<Sprite> ResourceManager::LoadSprite(const Text& spriteName) {
  if (auto* held = SpriteDict.Find(spriteName)) return *held;
  Text atlas = AtlasOf(spriteName);
  if (atlas.empty()) return nullptr;
  if (auto atlases = SpriteProxyListConfig::Instance())
    for (auto& known : atlases->SpriteProxyList)
      if (ABUtil::LowerPath(known) == ABUtil::LowerPath(atlas)) return LoadSpriteFromAtlas(atlas, spriteName);
  return LoadSpriteFromImage(spriteName);
}

// Only for LoadSprite, which has looked among the loaded sprites before. So if the atlas is loaded already, and
// LoadAtlas is false, there is no such sprite.
Ref<Sprite> ResourceManager::LoadSpriteFromAtlas(const Text& atlasName, const Text& spriteName) {
  return LoadAtlas(atlasName) ? SpriteDict.Get(spriteName) : nullptr;
}

Ref<Sprite> ResourceManager::LoadSpriteFromImage(const Text& spriteName) {
  return FindOrLoad(SpriteDict, spriteName,
                    [&] { return Resources().LoadBuiltIn<Sprite>(Path(IMAGE_PATH, spriteName)); });
}

// False if the atlas is loaded already, or has no pictures.
bool ResourceManager::LoadAtlas(const Text& atlas) {
  if (AtlasDict.Find(atlas)) return false;
  std::vector<AtlasPicture> pictures;
  for (auto& [path, name] : PicturesOf(atlas)) pictures.push_back({name, Resources().Load2<ImageAsset>(path)});
  return AddAtlas(atlas, pictures);
}

List<Ref<Sprite>> ResourceManager::LoadSprites(const Text& atlas) {
  LoadAtlas(atlas);
  return AtlasDict.Get(atlas);
}

List<Text> ResourceManager::GetSpriteNamesFromAtlas(const Text& atlasName) {
  LoadAtlas(atlasName);
  return SpriteDict.NamesInFolder(atlasName);
}

void ResourceManager::UnloadTexture(const Text& path) { TextureDict.Remove(path); }

void ResourceManager::UnloadAtlas(const Text& atlas) {
  AtlasDict.Remove(atlas);
  for (auto& name : SpriteDict.NamesInFolder(atlas)) SpriteDict.Remove(name);
}

Routine ResourceManager::LoadTextureAsync(Text path, Ref<Texture>& texture) {
  return FindOrLoadAsync<Texture>(
      TextureDict, path, [](auto& key) { return Resources().LoadBuiltInAsync<Texture>(Path(IMAGE_PATH, key)); },
      texture);
}
// Unlike LoadPrefab, this finds only templates that are built into the app.
Routine ResourceManager::LoadPrefabAsync(Text path, Ref<Template>& prefab) {
  return FindOrLoadAsync<Template>(
      PrefabDict, path, [](auto& key) { return Resources().LoadBuiltInAsync<Template>(Path(PREFAB_PATH, key)); },
      prefab);
}
// Unlike LoadSpriteFromImage, this also finds pictures of the packages.
Routine ResourceManager::LoadSpriteFromImageAsync(Text spriteName, Ref<Sprite>& sprite) {
  return FindOrLoadAsync<Sprite>(
      SpriteDict, spriteName, [](auto& key) { return Resources().Load2Async<Sprite>(Path(IMAGE_PATH, key)); }, sprite);
}

Routine ResourceManager::LoadAtlasAsync(Text atlas) {
  if (AtlasDict.Find(atlas)) co_return;
  std::vector<std::pair<Text, ResourceLoadRequest<ImageAsset>>> requests;
  for (auto& [path, name] : PicturesOf(atlas)) requests.emplace_back(name, Resources().Load2Async<ImageAsset>(path));
  std::vector<AtlasPicture> pictures;
  for (auto& [name, request] : requests) {
    auto picture = co_await request;
    pictures.push_back({name, picture});
  }
  if (!AtlasDict.Find(atlas)) AddAtlas(atlas, pictures);  // Another call may have loaded it meanwhile.
}

// Loads only sprites that belong to an atlas. Of others, only one that is loaded already is found.
Routine ResourceManager::LoadSpriteAsync(Text spriteName, Ref<Sprite>& sprite) {
  Text atlas = AtlasOf(spriteName);
  if (!SpriteDict.Find(spriteName) && !atlas.empty()) co_await LoadAtlasAsync(atlas);
  sprite = SpriteDict.Get(spriteName);
}

Routine ResourceManager::LoadSpritesAsync(Text atlas, List<Ref<Sprite>>& sprites) {
  co_await LoadAtlasAsync(atlas);
  sprites = AtlasDict.Get(atlas);
}

void SpriteProxyLoader::Created() {
  if (myPath.empty()) return;
  // The sprite of a path like "…/item/560.png" is called "item/560".
  size_t file = myPath.rfind('/') + 1, folder = file > 1 ? myPath.rfind('/', file - 2) + 1 : 0;
  node->Get<Picture>()->sprite = ResourceManager::LoadSprite(myPath.substr(folder, myPath.rfind('.') - folder));
}

void FontProxyLoader::Created() {
  if (!myFontName.empty()) node->Get<Label>()->font = ResourceManager::LoadFont(myFontName);
}
