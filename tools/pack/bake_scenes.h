#pragma once
// The navigation meshes of the scenes. Of their templates only the nodes and the Nav… components are read, so that the
// packer needs none of the client's classes.

#include <map>
#include <string>

// "NavMeshes/NAME" for each "Scenes/NAME" that has ground, by path as the assets. Throws when one can't be baked.
std::map<std::string, std::string> BakeScenes(const std::map<std::string_view, std::string_view>& assets);
