#pragma once
#include <cmath>

#include "sprays/records.h"

// How high a spray stands on the wall. Twenty times the likes are worth as much as being 12.5 hours newer.
struct SprayScore {
  static constexpr double kHours = 12.5, kFirstSecond = 63'671'529'600;
  double likes, total;
  explicit SprayScore(const ImageInfo& image)
      : likes(std::log(std::max(image.Like, 1)) / std::log(20.0)),
        total(image.ScoreFactor * (likes + (static_cast<double>(image.Time) / 1000 - kFirstSecond) / (kHours * 3600))) {
  }
  double HoursOnTop() const { return likes * kHours; }  // that the likes are worth
};
