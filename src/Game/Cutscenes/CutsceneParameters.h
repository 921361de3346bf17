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

// The parameters with which a node, a path or an enemy's action starts a cutscene: the texts for "Param1" to "Param5",
// and "key=value;key=value". A text that is not empty wins over a pair of its name.
CutsceneParameterMap BuildCutsceneParamMap(std::span<const VString, kCutsceneParamCount> params, const VString& pairs);

int GetParamNumber(const VString& name);  // 3 for "Param3"; 0 for other names

// Cutscenes by reference text; null for other objects. The second also finds copies.
Cutscene* ResolveCutsceneReference(const char* text, Cutscene* relativeTo);
Cutscene* ResolveQualifiedCutsceneReference(const char* text);
void ReadCutsceneReference(VSmartPtr<Cutscene>& cutscene);  // from the current save stream

// The enemy that the node's engineObjectID names, which may be a key of the map; or null.
Enemy* ResolveEnemyReference(const Node& node, const CutsceneParameterMap& parameters);
