/*
 * Creates and disposes of the boxes by which the renderer finds components in view.
 */
#include "Game/Effects/Components/VisibilityBoxes.h"

VSmartPtr<VisVisibilityObjectAABox_cl> CreateVisibilityBox(VTypedObject& component, VisObject3D_cl& parent,
                                                           const hkvAlignedBBox& bounds, unsigned int typeBits,
                                                           int testFlags)
{
  VSmartPtr<VisVisibilityObjectAABox_cl> box = new VisVisibilityObjectAABox_cl(testFlags);
  box->AttachToParent(&parent);
  // Clears any offset left from attaching, so that the bounds count from the parent's origin.
  box->ResetLocalTransformation();
  box->SetLocalBoundingBox(bounds);
  box->m_UserData = &component;
  box->m_TypeBits = typeBits;
  box->SetActive(true);
  return box;
}

void DisposeVisibilityBox(VSmartPtr<VisVisibilityObjectAABox_cl>& box)
{
  if (!box)
    return;
  box->DetachFromParent();
  // Others may still hold the box, so it must not keep pointing to the component.
  box->m_UserData = nullptr;
  box->SetActive(false);
  box->DisposeObject();
  box = nullptr;
}
