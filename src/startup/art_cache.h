#pragma once
// Art by its kind and a short name, loaded once and then kept. What is missing is remembered as missing.
//
//   myIcon->sprite = ResourceManager::LoadSprite("item/560");
//   Ref<Texture> picture;
//   co_await ResourceManager::LoadTextureAsync(path, picture);
//
// An atlas is the folder SpriteProxy/NAME; its pictures share a texture and are the sprites NAME/PICTURE.

#include "core/config_singleton.h"
#include "engine/ui/graphic.h"
#include "startup/assets_by_path.h"

struct SpriteProxyListPath {
  static constexpr auto GetPath = "AssetBundles/Config/ScriptableConfig/SpriteProxyList.asset";
};
// Which sprite names begin with an atlas; the other ones are pictures built into the app.
struct SpriteProxyListConfig : ConfigSingleton<SpriteProxyListConfig, SpriteProxyListPath> {
  List<Text> SpriteProxyList;
  DESCRIBE(SpriteProxyListConfig, SpriteProxyList)

  static Ptr<SpriteProxyListConfig> Instance();  // for scripts, too, which can't call the base's
};

struct ResourceManager {
  static void Init();  // from then on templates find their pictures and each other here

  static constexpr std::string_view IMAGE_PATH = "Bundles/Image/", SPRITE_PROXY_PATH = "SpriteProxy/",
                                    PREFAB_PATH = "Bundles/Prefabs/", AUDIO_PATH = "Bundles/Audio/",
                                    FONT_PROXY_PATH = "FontProxy/";

  static Ref<Texture> LoadTexture(const Text& path);
  static Ref<AudioClip> LoadAudio(const Text& path);
  static Ref<Template> LoadPrefab(const Text& path);
  static Ref<Template> LoadObj(const Text& path);  // a template that is built into the app, by its whole path
  static Text LoadFont(const Text& fontName);      // the name of the font's family

  static Ref<Sprite> LoadSprite(const Text& spriteName);
  static Ref<Sprite> LoadSpriteFromAtlas(const Text& atlasName, const Text& spriteName);
  static Ref<Sprite> LoadSpriteFromImage(const Text& spriteName);
  static bool LoadAtlas(const Text& atlas);  // false when there was nothing to load: it is loaded already, or empty
  static List<Ref<Sprite>> LoadSprites(const Text& atlas);
  static List<Text> GetSpriteNamesFromAtlas(const Text& atlasName);  // with the atlas: "item/560"

  static void UnloadTexture(const Text& path);
  static void UnloadAtlas(const Text& atlas);

  // The same without holding up the frame.
  static Routine LoadTextureAsync(Text path, Ref<Texture>& texture);
  static Routine LoadPrefabAsync(Text path, Ref<Template>& prefab);
  static Routine LoadSpriteFromImageAsync(Text spriteName, Ref<Sprite>& sprite);
  static Routine LoadSpriteAsync(Text spriteName, Ref<Sprite>& sprite);  // of an atlas
  static Routine LoadSpritesAsync(Text atlas, List<Ref<Sprite>>& sprites);
  static Routine LoadAtlasAsync(Text atlas);
};

// Gives the picture beside it its sprite when it is created, not when its template is read: the sprite is
// known by its file's name and folder.
class SpriteProxyLoader : public Component {
 public:
  Text myPath;
  void Created() override;
  COMPONENT(SpriteProxyLoader, Component, myPath)
};
class FontProxyLoader : public Component {
 public:
  Text myFontName;
  void Created() override;
  COMPONENT(FontProxyLoader, Component, myFontName)
};
