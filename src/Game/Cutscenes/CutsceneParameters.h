#pragma once

#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"

#include <map>
#include <span>

class Cutscene;
class Enemy;
class Node;

using CutsceneParameterMap = std::map<VString, VString>;

inline constexpr int kCutsceneParamCount = 5;

// Combines the parameters with which a node, a path or an AI action starts a cutscene: the texts for "Param1" to
// "Param5", and "key=value;key=value". A non-empty text takes precedence over a pair with the same name.
CutsceneParameterMap BuildCutsceneParamMap(std::span<const VString, kCutsceneParamCount> params, const VString& pairs);

int GetParamNumber(const VString& name);  // returns 3 for "Param3" and 0 for other names

// Return the cutscene with this reference text, or null. The second function also finds copies.
Cutscene* ResolveCutsceneReference(const char* text, Cutscene* relativeTo);
Cutscene* ResolveQualifiedCutsceneReference(const char* text);
void ReadCutsceneReference(VSmartPtr<Cutscene>& cutscene);  // reads the current save stream

// Returns the enemy that the node's engineObjectID refers to, or null. The ID may be a key of the parameter map.
Enemy* ResolveEnemyReference(const Node& node, const CutsceneParameterMap& parameters);
