#pragma once

#include <cstdint>

// Every actor is in one collision group. Groups without a name are free.
enum CollisionGroup : int32_t
{
  kCollisionGroup_None = 0,           // turns collision off: no query finds the actor, and it touches nothing
  kCollisionGroup_Level = 1,          // static meshes; static and kinematic bodies
  kCollisionGroup_DynamicBody = 2,    // crates, vases, dropped pieces of armour
  kCollisionGroup_Character = 3,      // controllers of characters that are neither avatar nor enemy
  kCollisionGroup_RushingBoss = 15,   // controller of a boss during a bull-rush
  kCollisionGroup_FirstBlocker = 17,  // first of the blockers' groups 17 to 24; those up to 20 stop bodies
  kCollisionGroup_Grenade = 25,
  kCollisionGroup_Debris = 26,  // dropped weapons, armed ragdolls, ragdolls of enemies that are not in normal state
  kCollisionGroup_CharacterRagdoll = 27,
  kCollisionGroup_Enemy = 28,  // controllers of enemies
  kCollisionGroup_EnemyRagdoll = 29,
  kCollisionGroup_Avatar = 30,  // controller of the avatar
  kCollisionGroup_AvatarRagdoll = 31
};
inline constexpr int kCollisionGroupCount = 32;

// The masks. Bit n of a mask admits group n.
inline constexpr uint32_t kCollisionMask_Controller = 0x521FFFFE;  // stops a controller; also the test for a free place
inline constexpr uint32_t kCollisionMask_StandUp = 0x121FFFFE;     // keeps the avatar from standing up
inline constexpr uint32_t kCollisionMask_CoverCapsule = 0x127FFFFE;  // the cover finder's avatar capsule
inline constexpr uint32_t kCollisionMask_Ground = 0x03557FF6;        // foot rays and the head-room ray
inline constexpr uint32_t kCollisionMask_Camera = 0x031F7FF6;        // the camera's spheres
inline constexpr uint32_t kCollisionMask_CoverWall = 0x027F7FF6;     // the cover finder's wall and ground tests
inline constexpr uint32_t kCollisionMask_Selection = 0x021F7FF6;     // the line from the camera to a candidate
inline constexpr uint32_t kCollisionMask_Geometry = 0x001EFFFE;      // the AI's geometry rays, the camera's look-at ray
inline constexpr uint32_t kCollisionMask_Sight = 0xFF55FFFE;         // sensors, lasers, crosshair
inline constexpr uint32_t kCollisionMask_StrayBullet = 0xBF55FFFE;   // bullets without a target entity
inline constexpr uint32_t kCollisionMask_AimedBullet = 0x40000000;   // only the avatar's controller
inline constexpr uint32_t kCollisionMask_AllSolid = 0x001FFFFE;      // groups 1 to 20: "all groups" of static queries
inline constexpr uint32_t kCollisionMask_StopsDynamicBody = 0x021F7FF6;  // what simulated bodies rest on and bounce off

constexpr bool IsGroupInMask(int group, uint32_t mask)
{
  return group != kCollisionGroup_None && (mask >> group & 1) != 0;
}
