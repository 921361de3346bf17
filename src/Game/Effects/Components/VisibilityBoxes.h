#pragma once

#include "Engine/Render/Visibility/Visibility.h"

// A box that moves with an object and, while a view sees it, leads the renderer to the component that wants to draw.
// The bounds are in the object's space.
VSmartPtr<VisVisibilityObjectAABox_cl> CreateVisibilityBox(VTypedObject& component, VisObject3D_cl& parent,
                                                           const hkvAlignedBBox& bounds, unsigned int typeBits,
                                                           int testFlags);
void DisposeVisibilityBox(VSmartPtr<VisVisibilityObjectAABox_cl>& box);  // null afterwards; may be null before
