/*
 * Defines the callback objects that the renderer's users register with.
 */
#include "Game/Rendering/RenderCallbacks.h"

VisCallback_cl RendererDeInitializedCallback;
VisCallback_cl PrepareForLightingCallback;
VisCallback_cl OnMaterialsReloaded;
