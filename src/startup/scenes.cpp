#include "startup/scenes.h"

#include <malloc.h>

#include <algorithm>

#include "core/log.h"
#include "core/resouce_utils.h"
#include "engine/draw/shader_program.h"
#include "engine/files.h"
#include "engine/world.h"
#include "startup/art_cache.h"

namespace {

constexpr auto kSurvivor = "Survivor";

// Puts a scene into the world. Nodes with the tag "Survivor" stay when the next scene is loaded, so those that are
// there already are left out.
void Build(const Node& shape) {
  auto scene = shape.CopyAsTemplate();  // Outside of the world no component begins, so nodes can be left out.
  for (auto* child : std::vector(scene->Children())) {
    auto same = [&](Node* root) { return root->tag == kSurvivor && root->name == child->name; };
    if (child->tag == kSurvivor && std::any_of(World::Roots().begin(), World::Roots().end(), same)) delete child;
  }
  for (auto* child : std::vector(scene->Copy()->Children()))
    if (child->tag == kSurvivor) child->SurviveSceneLoads();
}

}  // namespace

void Scenes::Init() {
  ResouceUtils::AppFileLoader = [](std::string_view name) {
    return Files::Read(Files::AppFolder() + "/" + std::string(name));
  };
  ResourcesManager::Instance() = {};  // forgets the packages of an earlier start
  ResourceManager::Init();
}

void Scenes::Load(const std::string& name) {
  auto sceneTemplate = Template::Find("Scenes/" + name);
  if (!sceneTemplate) return LogUtils::Error("there is no scene {}", name);
  World::LoadScene(name, [sceneTemplate] {
    Texture::FreeReadable();   // textures that can be read from their files again, above all those of the last scene
    ShaderProgram::FreeAll();  // Those that the new scene uses are built again.
    GiveMemoryBack();          // what that scene has left
    Build(*sceneTemplate->Root());
  });
}

void Scenes::GiveMemoryBack() { malloc_trim(0); }
