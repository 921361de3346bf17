#pragma once

#include "Engine/Base/Callback.h"

// Callbacks of the renderer. They have no data.
extern VisCallback_cl RendererDeInitializedCallback;  // a renderer node has released its targets and shaders
extern VisCallback_cl PrepareForLightingCallback;  // triggered between the drawing of the opaque depth and the lighting
extern VisCallback_cl OnMaterialsReloaded;         // all surfaces have got new shaders
