#pragma once
// Stands in each scene of a match that has a mini-map, and tells which picture it shows and what part of the world that
// is.

#include "core/containers.h"
#include "core/vector.h"
#include "engine/component.h"

class MiniMapInfo : public Component {
 public:
  bool myEnable = true;
  float myMapFollowRadius = 0;  // above 0: the small view follows the player, and shows so many units of the world
  float myRealMapSize = 0;      // units of the world that the picture's width covers
  Vector3 myBottomLeftPos;      // the corner with the greatest x and z: the picture is the map turned by half
  Text myMiniMapImage;
  float myViewRange = 2.8f;  // within which a friend reveals an enemy
  Vector2 myImageSize;
  Vector3 myImagePos;
  COMPONENT(MiniMapInfo, Component, myEnable, myMapFollowRadius, myRealMapSize, myBottomLeftPos, myMiniMapImage,
            myViewRange, myImageSize, myImagePos)
};
