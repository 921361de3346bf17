#pragma once

#include "Engine/Render/Visibility/Visibility.h"

// Creates a visibility box that moves with the parent. Its user data is the component, so that the renderer finds the
// component when the box is in view. The bounds are in the parent's local space.
VSmartPtr<VisVisibilityObjectAABox_cl> CreateVisibilityBox(VTypedObject& component, VisObject3D_cl& parent,
                                                           const hkvAlignedBBox& bounds, unsigned int typeBits,
                                                           int testFlags);
void DisposeVisibilityBox(VSmartPtr<VisVisibilityObjectAABox_cl>& box);  // also sets the pointer to null; ignores null
