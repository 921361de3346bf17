#pragma once

// The order of the picture: the priorities of everything that is drawn in a frame, from first to last.
namespace RenderOrder
{
// Pictures that others need
inline constexpr float kShadowMaps = 10000.0f;  // plus the light's sort value and a fraction for each view
inline constexpr float kCubeMaps = 900000.0f;

// Opaque surfaces
inline constexpr float kInitialPass = 1000000.0f;  // normals and depth
inline constexpr float kTiledLights = 1000099.0f;
inline constexpr float kSingleLights = 1000100.0f;
inline constexpr float kComposition = 1000200.0f;  // the same surfaces in that light
inline constexpr float kOutline = 10000650.0f;
inline constexpr float kDepthFog = 10000750.0f;

// Translucent surfaces
inline constexpr float kTranslucency = 10001000.0f;  // begins with ambient occlusion
inline constexpr float kVolumeLights = 10001051.0f;
inline constexpr float kBlurProvider = 10001375.0f;
inline constexpr float kDistortion = 10001500.0f;

// Final stage, whose last active effect draws into the node's output
inline constexpr float kToneMapping = 1e8f;  // also draws the lens flares
inline constexpr float kFXAA = 2e8f;
inline constexpr float kBloom = 3e8f;
inline constexpr float kDepthOfField = 4e8f;

// Effects that other passes draw. Their priority is only the order in which they are initialised.
inline constexpr float kLensFlares = 10001050.0f;
inline constexpr float kAmbientOcclusion = 250000000.0f;
inline constexpr float kVisions = 1e9f;
}
