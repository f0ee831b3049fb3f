/*
 * Registers the component that describes the mini-map of a scene.
 */
#include "battle_ui/mini_map/mini_map_info.h"

REGISTER_COMPONENT(MiniMapInfo)
