#include "Game/Entities/Surveillance/AvatarTracker.h"

#include "Game/Entities/Physics/RaycastRequest.h"
#include "Game/World/References/PositionTracker.h"

// TODO(avatar): follow the avatar's bones and test them.
AvatarTracker::AvatarTracker(float viewAngle, float range) : m_ViewAngle(viewAngle), m_SquaredRange(range * range)
{
  CreateRayCast(m_Ray);
}

AvatarTracker::~AvatarTracker()
{
  ReleaseRayCast(m_Ray);
}

void AvatarTracker::RegisterConsoleCommands() {}

void AvatarTracker::Update(const VisObject3D_cl&) {}

int AvatarTracker::FindNextPointInView(const VisObject3D_cl&)
{
  return -1;
}
