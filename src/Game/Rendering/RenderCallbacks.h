#pragma once

#include "Engine/Base/Callback.h"

// Notices of the renderer that carry no data.
extern VisCallback_cl RendererDeInitializedCallback;  // a node of the game has released its targets and shaders
extern VisCallback_cl PrepareForLightingCallback;     // the depth of the opaque scene is there, its light isn't yet
extern VisCallback_cl OnMaterialsReloaded;            // all surfaces have new shaders
