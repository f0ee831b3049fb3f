#pragma once
// The lesson: the training match with which every new player begins. While it is due, the server puts it in place of
// any other match that the player starts without a friend.

struct Lesson {
  // Whether the player still has to play it. Two matches with friends teach as much.
  static bool IsDue();
  static void Start();
  // To be called when a match has just appeared. If it is the lesson, and the player wanted another match, he is told
  // that this comes later.
  static void ExplainUnlessWanted();
};
