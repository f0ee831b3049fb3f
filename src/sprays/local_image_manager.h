#pragma once
// The player's drawings, which lie on the device until he uploads one. Each has two files in the data folder:
// NAME.spray is a PNG followed by a checksum and "SPRY", and NAME.color is its palette, with a version in the first
// line and a colour in each further one (TextureUtils::Color2Int).

#include "core/containers.h"
#include "engine/world.h"

class LocalImageManager : public MonoSingleton<LocalImageManager> {
 public:
  List<Text> AllFiles;  // the drawings' names, without an ending, the oldest first
  Event<> OnUpdate;     // A drawing was saved or deleted.

  void Init();  // Reads all drawings. Damaged ones are logged and left out.
  bool IsInit() const { return myIsInit; }
  Text GetBytes(const Text& fileName) const { return BytesDict.Get(fileName); }  // the PNG; absent for an unknown name
  List<int32_t> GetColors(const Text& fileName) const { return ColorsDict.Get(fileName); }  // absent without a palette
  // False if the disk doesn't take it. The picture then stays as it was saved before.
  bool SaveImage(const Text& fileName, const Text& bytes, const List<int32_t>& colors);
  void DeleteImage(const Text& fileName);
  static Text GetNewSpray();  // a name for a new drawing

  static void TryAddSpraySign();  // Adds the checksum to the files of older clients, which had none. Does so once.
  static Text AddSign(std::string_view bytes);    // the content of a file for that picture
  static Text CheckSign(std::string_view bytes);  // the picture in such a content; absent if the checksum is wrong
  COMPONENT(LocalImageManager, Component)

 private:
  Map<Text, Text> BytesDict;
  Map<Text, List<int32_t>> ColorsDict;
  bool myIsInit = false;
};
