#include "Game/Entities/Cover/CoverFinder.h"

#include "Engine/Base/Types/Variables.h"
#include "Game/App/GameModule.h"

V_DEFINE_CLASS(CoverFinder, VisTypedEngineObject_cl, GameModule);
V_REGISTER_VARIABLES(CoverFinder, CoverFinder_BuildVarList, "Finds covers and places to leap to");

// TODO(entities): the searches, the tests and the editor sampling.
void CoverFinder::CoverFinder_BuildVarList(VARIABLE_LIST& /*list*/) {}
void CoverFinder::Init() {}
void CoverFinder::Update() {}

bool CoverFinder::IsPathFree(const hkvVec3& /*target*/) const
{
  return false;
}

bool CoverFinder::FindSneakPosition(CoverCandidate& /*cover*/, float /*distance*/)
{
  return false;
}

int CoverFinder::TestCapsule(const hkvVec3& /*point*/, bool /*isLowered*/, bool /*draws*/, float /*radiusScale*/) const
{
  return 0;
}

bool CoverFinder::IsInsideAllowedArea(const hkvVec3& /*point*/) const
{
  return true;
}

void CoverFinder::AddAnnotationBox(VaelAnnotationBox& /*box*/) {}
void CoverFinder::RemoveAnnotationBox(VaelAnnotationBox& /*box*/) {}
void CoverFinder::CalculateEditorSampling() {}
void CoverFinder::LoadEditorSampling() {}
