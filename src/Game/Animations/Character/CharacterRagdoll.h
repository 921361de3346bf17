#pragma once

#include "Engine/Animation/Pose.h"
#include "Engine/Physics/Ragdoll.h"

#include <array>
#include <vector>

// The ragdoll of one character. Until it is enabled, its actors are kinematic and follow the animation.
class CharacterRagdoll
{
public:
  CharacterRagdoll() = default;
  ~CharacterRagdoll() { Release(); }
  CharacterRagdoll(const CharacterRagdoll&) = delete;
  CharacterRagdoll& operator=(const CharacterRagdoll&) = delete;

  // Life
  void TakeCollection();  // takes a reference to the ragdoll file in the cache, unless the ragdoll has one already
  // Returns true if it has created a mapping.
  bool CreateMapping(const GrannyModelInstance& model, VisBaseEntity_cl& owner);
  void Release();
  grp_mapping* GetMapping() const { return m_pRagdollMapping; }  // null until CreateMapping has been called

  // The ragdoll's actors. There are none without a mapping.
  const std::vector<NxActor*>& GetActors() const { return m_Actors; }  // the first one is the hips
  NxActor* FindActor(const char* name) const;
  bool AreActorsAsleep() const;
  void PutToSleep();

  void Move(const hkvVec3& offset);  // moves all actors; the body keeps its pose
  // Hides a sudden move of the actors: the drawn body follows them within a fifth of a second.
  void HideMove(const hkvVec3& offset) { m_DrawnOffset = -offset; }
  void ShowMoveGently(GrannyWorldPose& pose, float seconds);

  // Puts the actors to sleep once the body has stayed in one place for some seconds.
  void RestartSleepTest(const hkvVec3& position);
  void RunSleepTest(const hkvVec3& position, float seconds);
  // Pushes a body over that comes to rest sitting, against a wall or on an elbow. It would look alive.
  void LayDown(float seconds);

  bool m_IsEnabled = false;

  // Armed: the actors are dynamic but still follow the animation, until one of them hits something
  bool m_IsArmed = false;
  std::array<GrannyWorldPose, 2> m_ArmedPoses;  // poses of the last two frames
  size_t m_ArmedPoseIndex = 0;                  // index of the older pose

  // State from a saved game
  int m_RagdollRestoreFrames = -1;  // frames until the ragdoll is enabled again; -1 for none
  std::vector<hkvMat4> m_RagdollActorPoses;
  std::vector<hkvVec3> m_RagdollActorVelocities;  // linear and angular velocity of each actor
  bool m_bRagdollAsleep = false;

private:
  grp_collection* m_pRagdollCollection = nullptr;
  grp_mapping* m_pRagdollMapping = nullptr;
  std::vector<NxActor*> m_Actors;
  hkvVec3 m_DrawnOffset;  // distance of the drawn body from the actors; shrinks after a move
  hkvVec3 m_RestingPosition;
  float m_SecondsUntilSleep = 0.0f;
  float m_SecondsUntilPush = 0.0f;
  static constexpr int kPushes = 6;  // then the place has no room for a lying body
  int m_PushesLeft = kPushes;
};
