#pragma once
#include <cmath>

#include "sprays/records.h"

// How high a spray stands on the wall of all players' sprays. Twenty times as many likes are worth as much as
// being 12.5 hours newer.
struct SprayScore {
  static constexpr double kHours = 12.5;
  static constexpr double kFirstSecond = 63'671'529'600;  // seconds from year 1 to where the scores begin
  double likes;                                           // 1 for 20 likes, 2 for 400, …
  double total;
  explicit SprayScore(const ImageInfo& image)
      : likes(std::log(std::max(image.Like, 1)) / std::log(20.0)),
        total(image.ScoreFactor * (likes + (static_cast<double>(image.Time) / 1000 - kFirstSecond) / (kHours * 3600))) {
  }
  double HoursOnTop() const { return likes * kHours; }  // how much newer a spray without likes must be to stand as high
};
