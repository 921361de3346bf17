#pragma once

#include "Engine/Render/Visibility/Visibility.h"

// Creates a visibility box that follows the parent and carries the component as user data, so that the renderer finds
// the component when the box is in view. The bounds are in the parent's space.
VSmartPtr<VisVisibilityObjectAABox_cl> CreateVisibilityBox(VTypedObject& component, VisObject3D_cl& parent,
                                                           const hkvAlignedBBox& bounds, unsigned int typeBits,
                                                           int testFlags);
void DisposeVisibilityBox(VSmartPtr<VisVisibilityObjectAABox_cl>& box);  // resets the pointer; null is ignored
