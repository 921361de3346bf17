#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/VString.h"

#include <vector>

class Cutscene;
class VisBaseEntity_cl;
class VisLightSource_cl;
class VisObject3D_cl;
class VisTypedEngineObject_cl;

// Resolve reference strings to objects and positions: unique IDs, keys, "Avatar", "Camera", "Stage:" and so on. Text
// after a "#" is a comment. Without a match they return null, or a vector of NaNs. Relative to a cutscene there are
// also "Param1" to "Param5" and "Child:<key>".

VisTypedEngineObject_cl* ResolveObjectReference(const char* text, Cutscene* cutscene = nullptr);
// Also accepts "<ref>@=<component ID>", "<ref>@<class>" and shape names.
VisTypedEngineObject_cl* ResolveQualifiedObjectReference(const char* text);
VString FormatObjectReference(VisTypedEngineObject_cl* object);  // the inverse of the two functions above
hkvVec3 ResolvePositionReference(const char* text, Cutscene* cutscene = nullptr);

// Replaces "Param1" to "Param5" by the parameter of the cutscene, which may be null. Other texts stay as they are.
VString ExpandParamReference(const VString& text, const Cutscene* cutscene);
VString ExpandParamReferenceWithDefault(const VString& text, const Cutscene* cutscene, const VString& defaultText);

VString UniqueIDToString(const VisTypedEngineObject_cl* object);  // decimal; "" for null

// The first 3D object with that reference, object key or shape name; or null.
VisObject3D_cl* FindObject3DByKey(const char* text);

// Return the first entity or light with the object key, or null. If a list is given, it receives all matches in
// creation order.
VisBaseEntity_cl* FindObjectsByKey(std::string_view key, std::vector<VisBaseEntity_cl*>* entities = nullptr);
VisLightSource_cl* FindEntitiesByObjectKey(std::vector<VisLightSource_cl*>* lights, std::string_view key);
