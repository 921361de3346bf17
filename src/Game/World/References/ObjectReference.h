#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/VString.h"

#include <vector>

class Cutscene;
class VisBaseEntity_cl;
class VisLightSource_cl;
class VisObject3D_cl;
class VisTypedEngineObject_cl;

// These functions resolve references to objects and positions: unique IDs, keys, "Avatar", "Camera", "Stage:" and
// others. Text after a "#" is a comment. If a reference can't be resolved, they return null, or a vector of NaNs. With
// a cutscene, "Param1" to "Param5" and "Child:<key>" are also possible.

VisTypedEngineObject_cl* ResolveObjectReference(const char* text, Cutscene* cutscene = nullptr);
// Also accepts "<reference>@=<component ID>", "<reference>@<class>" and shape names.
VisTypedEngineObject_cl* ResolveQualifiedObjectReference(const char* text);
// Returns a reference that the functions above resolve to the object.
VString FormatObjectReference(VisTypedEngineObject_cl* object);
hkvVec3 ResolvePositionReference(const char* text, Cutscene* cutscene = nullptr);

// Replaces "Param1" to "Param5" by the cutscene's parameters. Returns other texts unchanged. The cutscene may be null.
VString ExpandParamReference(const VString& text, const Cutscene* cutscene);
VString ExpandParamReferenceWithDefault(const VString& text, const Cutscene* cutscene, const VString& defaultText);

VString UniqueIDToString(const VisTypedEngineObject_cl* object);  // decimal number; "" for null

// Returns the first 3D object with this reference, object key or shape name, or null.
VisObject3D_cl* FindObject3DByKey(const char* text);

// These functions return the first entity or light with the object key, or null. If a list is given, it receives all of
// them in the order of their creation.
VisBaseEntity_cl* FindObjectsByKey(std::string_view key, std::vector<VisBaseEntity_cl*>* entities = nullptr);
VisLightSource_cl* FindEntitiesByObjectKey(std::vector<VisLightSource_cl*>* lights, std::string_view key);
