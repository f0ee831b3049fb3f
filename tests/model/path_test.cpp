/*
 * Checks where an action has taken its owner after a given time. Each test fills an action entity
 * by hand, asks PoseAt, LegAt or PullSpeed about a few moments and compares the answers with
 * numbers that can be worked out on paper. The entities are changed step by step, so an
 * expectation depends on the fields set above it as well as on the line before. The fixture
 * supplies the one track, "arc", on which the tracked movements are measured.
 */
#include <gtest/gtest.h>

#include "model/action_path.h"
#include "model/character_actions.h"
#include "model/item_actions.h"
#include "model/object_actions.h"
#include "model/status_actions.h"
#include "model/weapon_actions.h"
#include "support/core.h"

namespace {

constexpr Quaternion ahead = Quaternion::Identity();

// A track that rises to 2 half-way and covers the standard length of 10 in a second.
struct Paths : testing::Test {
  // The leading 2 is the frame rate: three frames make two steps, hence one second. This member is
  // built before the constructor body runs, so Init finds the files in place.
  TextFiles files{
      {"AssetBundles/Config/Animation/animation_list.txt", "arc.txt\n"},
      {"AssetBundles/Config/Animation/arc.txt", "2\n0,0,0,0,0,0,1,1,1\n0,2,5,0,0,0,1,1,1\n0,0,10,0,0,0,1,1,1\n"}};
  Paths() { AnimationManager::Init(); }
};

void ExpectAt(const PathPose& pose, Vector3 pos, bool over) {
  // Positions may differ by float rounding, but the end flag must match exactly. Cases close to an
  // end therefore ask slightly after it, as 0.61 s for an end at 0.6 s.
  EXPECT_LT(Vector3::Distance(pose.pos, pos), 0.001f) << pose.pos.x << " " << pose.pos.y << " " << pose.pos.z;
  EXPECT_EQ(pose.over, over);
}

TEST_F(Paths, PushesBrakeToRest) {
  KnockBackActionEntity push;
  push.Dir = {0, 0, 1};
  push.Speed = 10;
  push.Length = 2;
  push.MaxLength = 4;
  ExpectAt(PoseAt(push, 0.4f), {0, 0, 4}, true);
  // Now the push brakes beyond Length. From speed 10 to rest over the remaining 2 units takes 0.4
  // s at 25 a second squared; 0.2 s into it the way is 2 + 2 - 0.5 = 3.5.
  push.AccelerateLength = 1;
  ExpectAt(PoseAt(push, 0.2f), {0, 0, 2}, false);
  ExpectAt(PoseAt(push, 0.4f), {0, 0, 3.5f}, false);
  ExpectAt(PoseAt(push, 0.61f), {0, 0, 4}, true);
  // With Length equal to MaxLength no stretch is left to brake on, so the push ends there at once.
  push.MaxLength = 2;
  ExpectAt(PoseAt(push, 0.3f), {0, 0, 2}, true);
  push.Speed = 0;
  ExpectAt(PoseAt(push, 0.3f), {}, true);
}

TEST_F(Paths, SkillMovesEndAtTheirTargetOrWhereTheyTurnBack) {
  SkillMoveActionEntity move;
  move.StartPos = {1, 0, 0};
  move.Pos = {0, 0, 10};
  move.Speed = 4;
  move.Acceleration = -2;
  Pose from;
  // 4 * 1 - 1 = 3. After 2 s the speed has fallen to zero, and the move ends at 4 instead of
  // running backwards, though its target lies 10 away.
  ExpectAt(PoseAt(move, 1, from), {1, 0, 3}, false);
  ExpectAt(PoseAt(move, 2, from), {1, 0, 4}, true);
  move.Time = 0.5f;
  ExpectAt(PoseAt(move, 0.25f, from), {1, 0, 5}, false);
  move.TrackName = "arc";
  // The target is 10 away and the track counts as 5 long, so the track is doubled: its middle (2
  // up, 5 ahead) becomes 4 up and 10 ahead.
  move.TrackLength = 5;
  ExpectAt(PoseAt(move, 0.25f, from), {1, 4, 10}, false);
  move.DontScaleTrackY = true;
  ExpectAt(PoseAt(move, 0.25f, from), {1, 2, 10}, false);
  move = {};
  move.NavMove = move.Local = false;
  move.Pos = {3, 9, 0};
  move.Time = 1;
  // The target's height of 9 does not enter the result.
  ExpectAt(PoseAt(move, 1, from), {3, 0, 0}, true);
  move.Pos = {};
  move.Time = 0;
  ExpectAt(PoseAt(move, 1, from), {}, true);
}

TEST_F(Paths, FallsDriftForTwoSeconds) {
  FallActionEntity fall;
  fall.Speed = {4, 0, 0};
  // The drift slows by 2 a second: 4 - 1 = 3 after one second, 8 - 4 = 4 after two, and it stays
  // there. The drop is 5 times the squared time.
  ExpectAt(PoseAt(fall, 1), {3, -5, 0}, false);
  ExpectAt(PoseAt(fall, 2), {4, -20, 0}, false);
  ExpectAt(PoseAt(fall, 3), {4, -45, 0}, false);
}

TEST_F(Paths, WalksKnowTheirLeg) {
  NavMoveActionEntity walk;
  walk.Path = {{0, 0, 0}, {0, 0, 2}, {4, 0, 2}};
  // Speed is in ten-thousandths, so this is 2 units a second. A corner belongs to the leg that
  // starts there, and past the end the index is that of the last point.
  walk.Speed = 20000;
  struct {
    float time;
    int32_t leg;
    Vector3 pos;
  } cases[] = {{0.5f, 0, {0, 0, 1}}, {1, 1, {0, 0, 2}}, {2, 1, {2, 0, 2}}, {9, 2, {4, 0, 2}}};
  for (auto& [time, leg, pos] : cases) {
    EXPECT_EQ(LegAt(walk, time).index, leg) << time;
    EXPECT_EQ(LegAt(walk, time).pos, pos) << time;
  }
}

TEST_F(Paths, TracksAreTurnedAndStretchedToTheirTarget) {
  AnimationMoveActionEntity move;
  move.AnimationTrackName = "arc";
  move.Pos = {5, 0, 0};
  move.Speed = 1;
  ExpectAt(PoseAt(move, 0.5f, {}), {2.5f, 1, 0}, false);
  ExpectAt(PoseAt(move, 1, {}), {5, 0, 0}, true);

  TrackMoveActionEntity carried;
  carried.TrackName = "arc";
  carried.Rot = ahead;
  carried.TargetPos = {5, 3, 0};
  carried.MoveToTargetTime = 1;
  // The track's own 2 up and 5 ahead are added to half of the sideways 5. The target's height of 3
  // is left out.
  ExpectAt(PoseAt(carried, 0.5f), {2.5f, 2, 5}, false);
  ExpectAt(PoseAt(carried, 4), {5, 0, 10}, false);
  carried.TrackName = "gone";
  EXPECT_THROW(PoseAt(carried, 1), AccessError);
}

TEST_F(Paths, ThrownWeaponsBrakeAndSink) {
  WeaponFlyActionEntity fly;
  fly.StartPos = {0, 1, 0};
  fly.Rot = fly.StartRot = ahead;
  fly.Speed = 10;
  fly.Dist = 5;
  ExpectAt(PoseAt(fly, 0.5f, 1), {0, 1, 5}, true);
  fly.BrakingDist = 3;
  fly.BrakingSpeedRate = 1;
  // 0.15 s past Dist at full speed adds 1.5 units. The height sinks over the braking time: at 0.7
  // s below it is half gone, although 1.75 of the 3 units are covered.
  ExpectAt(PoseAt(fly, 0.65f, 1), {0, 0.5f, 6.5f}, false);
  ExpectAt(PoseAt(fly, 0.81f, 1), {0, 0, 8}, true);
  fly.BrakingSpeedRate = 0.5f;  // 12.5 units a second less each second: after 0.4 s it has half its speed
  ExpectAt(PoseAt(fly, 0.7f, 1), {0, 0.5f, 6.75f}, false);
  ExpectAt(PoseAt(fly, 0.91f, 1), {0, 0, 8}, true);
  fly.TrackName = "arc";
  fly.TrackLength = 10;
  ExpectAt(PoseAt(fly, 0.25f, 1), {0, 3, 2.5f}, false);
  fly.TrackScaleAxisY = true;
  ExpectAt(PoseAt(fly, 0.25f, 1), {0, 2, 2.5f}, false);
  fly.RotSpeed = {0, 180, 0};
  EXPECT_NEAR(PoseAt(fly, 0.25f, 1).rot.EulerAngles().y, 45, 0.01);
  // Without a distance the flight is over at its start, even with BrakingDist still set.
  fly.Dist = 0;
  ExpectAt(PoseAt(fly, 0.25f, 1), {0, 1, 0}, true);
}

TEST_F(Paths, PartsFlyOutAndComeBack) {
  WeaponPartFlyActionEntity out;
  out.Rot = RotationTo({}, {3, 7, 0});
  out.Speed = 10;
  out.MaxLength = 5;
  ExpectAt(PoseAt(out, 0.2f), {2, 0, 0}, false);
  ExpectAt(PoseAt(out, 9), {5, 0, 0}, true);
  out.TrackName = "arc";
  // The numbers fit a track played at ten times its pace: 0.25 s into it lies half-way to the
  // second frame, 1 up and 2.5 along.
  ExpectAt(PoseAt(out, 0.025f), {2.5f, 1, 0}, false);

  WeaponPartBackActionEntity back;
  back.StartPos = {0, 0, 4};
  back.Speed = 2;
  ExpectAt(PoseAt(back, 1, {}), {0, 0, 2}, false);
  ExpectAt(PoseAt(back, 2, {}), {}, true);
  ExpectAt(PoseAt(back, 0, {0, 0, 4}), {0, 0, 4}, true);
}

TEST_F(Paths, ItemsAndBubblesFollowTheirs) {
  BubbleFlyActionEntity bubble;
  bubble.Rot = ahead;
  bubble.Speed = 2;
  bubble.Acceleration = 1;
  bubble.AccelerateTime = 2;
  bubble.Dist = 10;
  ExpectAt(PoseAt(bubble, 2), {0, 0, 6}, false);
  ExpectAt(PoseAt(bubble, 3), {0, 0, 10}, true);

  Pose owner{{1, 0, 0}, Quaternion::Euler(0, 90, 0)};
  BubbleScaleActionEntity grown;
  grown.StartScale = 2;
  grown.FromScale = 1;
  grown.ToScale = 3;
  grown.Time = 2;
  grown.Offset = {0, 0, 1};
  // Half-way between 1 and 3 the growth is 2. It stretches the offset, which the owner's quarter
  // turn lays along x: 1 + 2 = 3. The scale also includes StartScale: 2 * 2 = 4.
  ExpectAt(PoseAt(grown, 1, owner), {3, 0, 0}, false);
  EXPECT_EQ(PoseAt(grown, 1, owner).scale.x, 4);
  EXPECT_EQ(PoseAt(grown, 5, owner).scale.x, 6);
  grown.Time = 0;
  EXPECT_TRUE(PoseAt(grown, 0, owner).over);

  ItemMoveActionEntity item;
  item.StartScale = 2;
  item.Speed = 5;
  ExpectAt(PoseAt(item, 1, {0, 0, 20}), {0, 0, 5}, false);
  item.TrackName = "arc";
  ExpectAt(PoseAt(item, 2, {20, 0, 0}), {10, 4, 0}, false);
  ExpectAt(PoseAt(item, 4, {20, 0, 0}), {20, 0, 0}, true);
  ExpectAt(PoseAt(item, 0, {}), {}, true);
}

TEST_F(Paths, PullsWeakenWithTheDistance) {
  AttractedActionEntity pull;
  pull.MaxSpeed = 4;
  pull.MaxLength = 2;
  pull.ExpRatio = 1;
  EXPECT_FLOAT_EQ(PullSpeed(pull, 2, 1), 4 * std::exp(-1.f));
  // Four times the first argument is offset by twice the second, so the speed equals the one
  // above.
  EXPECT_FLOAT_EQ(PullSpeed(pull, 8, 2), 4 * std::exp(-1.f));
  pull.MaxLength = 0;
  EXPECT_EQ(PullSpeed(pull, 2, 1), 0);
  SkillTransferActionEntity dash;
  dash.Pos = {0, 0, 8};
  dash.MoveTime = 2;
  dash.MoveDelay = 1;
  // The delay leaves 1 s of the 2, and a quarter of the way is done: the dash starts from rest and
  // gains speed.
  ExpectAt(PoseAt(dash, 2), {0, 0, 2}, false);
  ExpectAt(PoseAt(dash, 3), {0, 0, 8}, true);
}

}  // namespace
