#include "Game/Entities/Cover/VaelLedge.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Game/App/GameModule.h"

V_DEFINE_CLASS(VaelLedge, VaelDockingObject, GameModule);
V_REGISTER_VARIABLES(VaelLedge, VaelDockingObject_BuildVarList, "An edge that the player can hang on and climb over");

// TODO(avatar): register it with the selection manager, and deregister it in the destructor.
VaelLedge::VaelLedge() = default;
VaelLedge::~VaelLedge() = default;

void VaelLedge::Serialize(VArchive& archive)
{
  VaelDockingObject::Serialize(archive);
  archive.Exchange(m_Flags[0], m_Flags[1]);
}

void VaelLedge::OnLoaded()
{
  VaelDockingObject::OnLoaded();
}

// TODO(entities): the line of the ledge and the positions around it.
bool VaelLedge::GetLedgePoint(const hkvVec3& /*query*/, hkvVec3& /*point*/, hkvVec3& /*normal*/,
                              const Search& /*search*/) const
{
  return false;
}

bool VaelLedge::ComputeClimbPositions(const hkvVec3& /*query*/, ClimbPositions& /*positions*/, bool /*checksCapsule*/,
                                      const Search& /*search*/) const
{
  return false;
}
