#pragma once

#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"

#include <vector>

class SkillManager;
class VDialogResource;

// Calculates the skill trees and creates the dialogs that show them. Each tree begins with a skill that doesn't depend
// on another one. The tree has the name of that skill.

// The skills of a tree, with one row for each level of dependency. An empty name keeps a column free below a skill on
// which no other depends.
using SkillTreeRows = std::vector<std::vector<VString>>;
SkillTreeRows GetSkillTreeRows(const SkillManager& skills, const VString& root);

std::vector<VString> GetSkillsOfTree(const SkillManager& skills, const VString& root);

// Creates a dialog with the template "SkillSubDialog". It contains an icon for each skill, and lines between the rows.
VSmartPtr<VDialogResource> BuildSkillTreeResource(const SkillManager& skills, const VString& root);
