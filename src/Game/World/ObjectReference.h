#pragma once

#include "Engine/Base/VString.h"
#include "Engine/Base/Vector.h"

class Cutscene;
class VisObject3D_cl;
class VisTypedEngineObject_cl;

// Texts that name objects and positions of the level: unique IDs, keys, "Avatar", "Camera", "Stage:" and so on. What
// stands behind a "#" is a comment. Without a match the answer is null, or three NaN.

VisTypedEngineObject_cl* ResolveObjectReference(const char* text, Cutscene* cutscene = nullptr);
VisTypedEngineObject_cl* ResolveQualifiedObjectReference(
    const char* text);                                           // also "<ref>@=<component ID>", shape names
VString FormatObjectReference(VisTypedEngineObject_cl* object);  // what the two above read back
hkvVec3 ResolvePositionReference(const char* text, Cutscene* cutscene = nullptr);

VString UniqueIDToString(const VisTypedEngineObject_cl* object);  // decimal; "" for null

// The first 3D object with that reference, object key or shape name; or null.
VisObject3D_cl* FindObject3DByKey(const char* text);
