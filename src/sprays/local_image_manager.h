#pragma once
// The player's drawings on the device. Each is NAME.spray, a picture with a signature and a mark behind it, and
// NAME.color, its palette: a version line, then a packed colour a line.

#include "core/containers.h"
#include "engine/world.h"

class LocalImageManager : public MonoSingleton<LocalImageManager> {
 public:
  List<Text> AllFiles;  // their names, in the order in which they are shown
  Event<> OnUpdate;

  void Init();  // reads them all
  bool IsInit() const { return myIsInit; }
  Text GetBytes(const Text& fileName) const { return BytesDict.Get(fileName); }  // both absent without one
  List<int32_t> GetColors(const Text& fileName) const { return ColorsDict.Get(fileName); }
  bool SaveImage(const Text& fileName, const Text& bytes, const List<int32_t>& colors);  // false: the old one stands
  void DeleteImage(const Text& fileName);
  static Text GetNewSpray();

  static void TryAddSpraySign();  // once, to the files of older clients
  static Text AddSign(std::string_view bytes);
  static Text CheckSign(std::string_view bytes);  // the picture; absent when the file isn't sound
  COMPONENT(LocalImageManager, Component)

 private:
  Map<Text, Text> BytesDict;
  Map<Text, List<int32_t>> ColorsDict;
  bool myIsInit = false;
};
