#pragma once

// The formulas of the game's picture in their plainest form.
namespace PreviewShaders
{
extern const char* const kWholeTarget;  // vertex stages
extern const char* const kSurface;
extern const char* const kHalo;

extern const char* const kGeometry;  // pixel stages: normals and distance
extern const char* const kCaster;
extern const char* const kBlur;
extern const char* const kLight;
extern const char* const kComposition;
extern const char* const kSky;
extern const char* const kSoftShadow;
extern const char* const kGlass;
extern const char* const kShaft;
extern const char* const kGlow;
extern const char* const kFog;
extern const char* const kBright;
extern const char* const kFinish;
}
