#pragma once
// Ids of the sample content that the tests of matches use. Config/Entity describes heroes, weapons, things and skills,
// Config/Game/actions.json the statuses.

#include <cstdint>

// ---- heroes, and whom one can strike like them

constexpr int32_t kBran = 100;
constexpr int32_t kMika = 101;
constexpr int32_t kOtto = 102;
constexpr int32_t kSuri = 103;
constexpr int32_t kDummy = 902;  // made of straw; stands where it is put

// ---- weapons

constexpr int32_t kHammer = 311;
constexpr int32_t kBubbleGun = 312;
constexpr int32_t kPotLid = 313;  // a shield
constexpr int32_t kRocketGlove = 314;
constexpr int32_t kStarWand = 315;
constexpr int32_t kBall = 332;
constexpr int32_t kBarrel = 341;  // Its owner can hide in it.
constexpr int32_t kLongGun = 342;
constexpr int32_t kPlungerGun = 344;  // pulls in whom it hits
constexpr int32_t kShortSword = 345;
constexpr int32_t kButterflyNet = 346;
constexpr int32_t kToyBow = 349;

// ---- what one wears

constexpr int32_t kBulletBelt = 9001;

// ---- kits that change weapons

// the hammer's
constexpr int32_t kIronHead = 4000;
constexpr int32_t kSteelHead = 4001;
constexpr int32_t kTwinHammer = 4002;
constexpr int32_t kLongHandle = 4007;
constexpr int32_t kShockHead = 4008;
// the bubble gun's
constexpr int32_t kLongBarrel = 4003;
constexpr int32_t kSoapBox = 4004;
constexpr int32_t kGoldenSuds = 4009;
// the pot lid's
constexpr int32_t kThickLid = 4005;
constexpr int32_t kSpringGrip = 4010;
// the rocket glove's
constexpr int32_t kSecondStage = 4006;
constexpr int32_t kLightShell = 4011;

// ---- what roams the map

constexpr int32_t kPatrol = 740;
constexpr int32_t kBoulder = 741;
constexpr int32_t kSweeper = 743;

// ---- skills

constexpr int32_t kPunch = 10000;     // with empty hands
constexpr int32_t kWhirl = 10001;     // Bran's; 330 damage to all within 2 metres
constexpr int32_t kDelivery = 10002;  // Mika's; a parcel that falls on the target

// ---- statuses

constexpr int32_t kKnock = 102;  // a short push
constexpr int32_t kStun = 111;
constexpr int32_t kShortStun = 112;
constexpr int32_t kFreeze = 113;
constexpr int32_t kRoot = 114;
constexpr int32_t kFlatten = 115;
constexpr int32_t kSlow = 121;
constexpr int32_t kPoison = 122;
constexpr int32_t kSyringePoison = 123;
constexpr int32_t kGuard = 131;  // takes 700 points of damage
constexpr int32_t kHaste = 151;
constexpr int32_t kGrow = 183;
constexpr int32_t kReborn = 191;  // Its owner only seems to die, and gets up again.
constexpr int32_t kTie = 199;     // to the one who gives it
