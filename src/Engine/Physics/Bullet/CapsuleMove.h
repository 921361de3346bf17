#pragma once

#include "Engine/Physics/Bullet/Queries.h"

// One step of a character controller: its capsule slides along walls, climbs steps and finds the ground. The capsule
// hovers, so that seams and thresholds never stop it; "feet" is the height of the ground that it would stand on.
class CapsuleMove
{
public:
  struct Settings
  {
    float radius;
    float height;
    float groundClearance;
    float stepHeight;
  };

  // The filter accepts the actors that stop the capsule. It must outlive this object.
  CapsuleMove(PhysicsWorld& world, const Settings& settings, const hkvVec3& center, const ActorFilter& filter);

  hkvVec3 FindWayOutOfKinematicBodies() const;  // horizontal; zero when no door or lift overlaps the capsule
  void MoveSideways(const hkvVec3& motion);
  // Moves up or down, and then stands on ground that is up to the settle distance further below.
  void MoveVertically(float distance, float settleDistance);

  const hkvVec3& GetCenter() const { return m_Center; }
  // Contacts that stopped or turned the move.
  const std::vector<ShapeContact>& GetObstacles() const { return m_Obstacles; }
  const std::optional<ShapeContact>& GetGround() const { return m_Ground; }

private:
  struct Slide
  {
    hkvVec3 center;
    std::vector<ShapeContact> obstacles;
  };
  Slide SlideAlongWalls(float lift, const hkvVec3& motion) const;
  void SlideVertically(float distance);
  std::optional<ShapeContact> FindObstacle(const hkvVec3& center, float lift, const hkvVec3& motion) const;
  std::vector<ShapeContact> ProbeBelow(const hkvVec3& center, float lift, float depth) const;
  bool CanStandOn(const ShapeContact& contact) const;
  float GetFeetHeight() const;

  PhysicsWorld& m_World;
  const Settings m_Settings;
  const ActorFilter& m_Filter;
  hkvVec3 m_Center;
  // Height of the capsule's lower end above its place, until the capsule stands on a step that it climbs.
  float m_Lift = 0.0f;
  std::vector<ShapeContact> m_Obstacles;
  std::optional<ShapeContact> m_Ground;
};
