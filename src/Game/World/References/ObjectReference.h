#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/VString.h"

#include <vector>

class Cutscene;
class VisBaseEntity_cl;
class VisLightSource_cl;
class VisObject3D_cl;
class VisTypedEngineObject_cl;

// Texts that name objects and positions of the level: unique IDs, keys, "Avatar", "Camera", "Stage:" and so on. What
// stands behind a "#" is a comment. Without a match the answer is null, or three NaN.

VisTypedEngineObject_cl* ResolveObjectReference(const char* text, Cutscene* cutscene = nullptr);
// Also "<ref>@=<component ID>", "<ref>@<class>" and shape names.
VisTypedEngineObject_cl* ResolveQualifiedObjectReference(const char* text);
VString FormatObjectReference(VisTypedEngineObject_cl* object);  // what the two above read back
hkvVec3 ResolvePositionReference(const char* text, Cutscene* cutscene = nullptr);

VString UniqueIDToString(const VisTypedEngineObject_cl* object);  // decimal; "" for null

// The first 3D object with that reference, object key or shape name; or null.
VisObject3D_cl* FindObject3DByKey(const char* text);

// The first entity, or the first light, with an object key; or null. A list gets all of them, in the order of their
// creation.
VisBaseEntity_cl* FindObjectsByKey(std::string_view key, std::vector<VisBaseEntity_cl*>* entities = nullptr);
VisLightSource_cl* FindEntitiesByObjectKey(std::vector<VisLightSource_cl*>* lights, std::string_view key);
