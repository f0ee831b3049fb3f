/*
 * Gives the kinds by which actions are sorted, apart from the class of their record. Constructors
 * of the action records set a MyActionType, and several classes may share one, so code that needs
 * a record's fields must go by its class and not by this value. ActionStatusType is a separate
 * mark that the property actions carry in their StatusType field.
 */
#pragma once
// What an action is. Tables name the values as they stand here.

#include "core/describe.h"

// None must stay first, because a StatusType field initialised with {} gets the value 0. In
// MyActionType, a name without a number is one more than the name before it, and the explicit
// numbers start new blocks: NavMove is 14, then Skill jumps to 30. A name inserted in the middle
// shifts the rest of its block, while one added after AimTarget (162) shifts nothing and has room
// up to 199, before WeaponArmed at 200.
ENUM(ActionStatusType, None, Buff, Debuff, SyncBuff)
ENUM(MyActionType, Idle, Move, Throw, CatchWeapon, CatchCharacter, ArmWeapon, SpareWeapon, TouchItem,
     CatchCharacterByWeapon, WearAccessory, Slide, SkillMove, SkillFloatMove, Roll, NavMove, Skill = 30, MovableSkill,
     ParalSkill, SkillEnd, ForceSkill, TurnSkill, MovableSkillEnd, FloatSkill, ForceMovableSkill, Intonate, PickSkill,
     FlyAimSkill, ParalMutexSkill, AlwaysSkill, MovableParalSkill, TransferSkill, PickSkillMove, AttachingSkill,
     PickEndSkill, RollBreakSkill, Die, Damage, Cure, Knockback, Float, Knockdown, KnockFly, Stun, Restriction,
     SuperArmor, Invincible, NeverStun, Status, Freeze, Catched, NeverCatched, Offline, Fall, Covered, Poison, Aim,
     Shield, GrassHide, AppearAnimation, Disable, Scale, Turn, Transfer, DamageValue, Hide, SpecialWeapon, Pick,
     SwitchWeapon, TurnOnly, DieSkill, Latiao, ThrowAutoAim, Reborn, FakeDieStart, FakeDie, DisposeC4, PlaceC4,
     CoveredByBubble, StepFreeze, GameEnd, KnockbackParal, Flat, OwnerMoveByWeaponPart, Drifting, StepStatus, HitLinked,
     OnSky, AffectByGridTerrain, AdditionStatus, InWater, TouchMine, ExtraAnimation, Relive, SyringePropLevel,
     AdditionProp, InDeepWater, Dance, OnIce, RestrictTurn, EternalLife, WeaponCharge, FreezeSpeed, Bloodlust,
     Backswing, Attracted, Ball, Fire, Ride, BeenRide, CatchedByWeapon, ThrowByWeapon, SkillTransfer, RoofHide,
     RidePlane, SmokeHide, PutdownWeapon, SyncStatus, CharacterPartFly, Attach, Attached, TrackMove, ChangeBody,
     DashSkill, ShieldSkill, Dashed, PreChangeBody, Halt, ForceKnockBack, HideWeapon, KnockFloat, PreParalMovableSkill,
     RestrictionFix, SuperShield, ComboSkill, StepPalsy, ArrowHook, Scared, CatchBall, BuffStatus, NinebotSpeed,
     ThrowSkill, Control, BeenControl, SuperImmune, ForceMutexSkill, CantDoSkill, RollEnd, AimTarget, WeaponArmed = 200,
     WeaponSpared, WeaponFly, WeaponCover, WeaponAim, WeaponSyringeFull, WeaponPartFly, WeaponPartBack, WeaponSpawn,
     WeaponCannotArm, WeaponAppearAnimation, WeaponPartFixed, WeaponPartStay, WeaponCatchCharacter, WeaponCatchOther,
     WeaponTimeBoom, WeaponPreCatch, WeaponBelongFaction, WeaponRebound, AccessoryWeared = 300, BubbleCover = 400,
     BubbleFly, BubbleIceRoll, BubbleNormal, BubbleScale, MatterRegionSkill = 500, EntityInBag = 550, ItemMove,
     ItemHook, FireballCharge = 600)
ENUM(MySubActionType, None, NinebotSpeed, DurianFire, CollideOut, GridTerrain)
