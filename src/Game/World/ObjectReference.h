#pragma once

#include "Engine/Base/VString.h"
#include "Engine/Base/Vector.h"

#include <vector>

class Cutscene;
class VisObject3D_cl;
class VisTypedEngineObject_cl;

// Texts that name objects and positions of the level: unique IDs, keys, "Avatar", "Camera", "Child:", "Stage:" and so
// on. Without a match the answer is null, or three NaN.

VisTypedEngineObject_cl* ResolveObjectReference(const char* text, Cutscene* cutscene = nullptr);
VisTypedEngineObject_cl* ResolveQualifiedObjectReference(const char* text);  // also "<ref>@Cutscene:3", "<ref>@=<id>"
VString FormatObjectReference(VisTypedEngineObject_cl* object);              // what the two above read back
hkvVec3 ResolvePositionReference(const char* text, Cutscene* cutscene = nullptr);

VString UniqueIDToString(const VisTypedEngineObject_cl* object);  // "" for null
VString ExpandParamReference(const char* text, Cutscene* cutscene);
VString ExpandParamReferenceWithDefault(const char* text, Cutscene* cutscene, const char* defaultText);

VisObject3D_cl* FindObject3DByKey(const char* key);
