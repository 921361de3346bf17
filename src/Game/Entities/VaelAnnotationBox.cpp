/*
 * Marks a box-shaped area of the level and makes it known to its users. Loading a box ends in
 * Register, which hands it to the cover finder unless it is a camper box, and then tells the
 * callback's listeners. Unregister takes it back, and disposal does this only for a box that is
 * still registered.
 */
#include "Game/Entities/VaelAnnotationBox.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Game/App/GameModule.h"
#include "Game/Entities/Cover/CoverFinder.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/VaelGame.h"

V_DEFINE_CLASS(VaelAnnotationBox, VisObject3D_cl, GameModule);
V_REGISTER_VARIABLES(VaelAnnotationBox, VaelAnnotationBox_BuildVarList, "A box that tells something about a place");

void VaelAnnotationBox::VaelAnnotationBox_BuildVarList(VARIABLE_LIST& list)
{
  list.Add<&VaelAnnotationBox::m_eBoxType>("BoxType", "0", "0 leaps allowed, 1 forbidden, 2 enemies lie in wait",
                                           "Include,Exclude,CamperBox");
  list.Add<&VaelAnnotationBox::m_vSize>("Size", "0/0/0", "Edge lengths from the position on");
}

void VaelAnnotationBox::Serialize(VArchive& archive)
{
  VisObject3D_cl::Serialize(archive);
  archive.ExchangeVersion(1);
  archive.Exchange(m_eBoxType);
  m_vSize.SerializeAsVisVector(archive);
}

bool VaelAnnotationBox::ContainsPoint(const hkvVec3& point) const
{
  // The transpose of a rotation matrix is its inverse, so this turns the world offset into the
  // box's own axes. With the size 100/50/20, the local point 100/0/20 is inside and -1/0/0 is
  // outside.
  const hkvVec3 local = GetRotationMatrix().GetTransposed() * (point - GetPosition());
  return local.x >= 0.0f && local.x <= m_vSize.x && local.y >= 0.0f && local.y <= m_vSize.y && local.z >= 0.0f &&
         local.z <= m_vSize.z;
}

void VaelAnnotationBox::Register()
{
  m_IsRegistered = true;
  if (VaelGame* game = VaelGame::Get(); game && m_eBoxType != kAnnotationBox_CamperBox)
    game->GetCoverFinder().AddAnnotationBox(*this);
  Announce(g_Callbacks.OnAnnotationBoxAdded);
}

void VaelAnnotationBox::Unregister()
{
  if (VaelGame* game = VaelGame::Get())
    game->GetCoverFinder().RemoveAnnotationBox(*this);
  m_IsRegistered = false;
  Announce(g_Callbacks.OnAnnotationBoxRemoved);
}

void VaelAnnotationBox::OnDispose()
{
  // Keeps listeners from hearing of the removal twice if Unregister was called earlier.
  if (m_IsRegistered)
    Unregister();
  VisObject3D_cl::OnDispose();
}

void VaelAnnotationBox::Announce(VisCallback_cl& callback)
{
  ObjectCallbackData data(&callback, this);
  callback.TriggerCallbacks(&data);
}
