#pragma once

#include "Engine/Base/Callback.h"

// Renderer callbacks without data.
extern VisCallback_cl RendererDeInitializedCallback;  // a renderer node has released its targets and shaders
extern VisCallback_cl PrepareForLightingCallback;     // after the opaque depth is drawn, before lighting
extern VisCallback_cl OnMaterialsReloaded;            // all surfaces have new shaders
