#pragma once

#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"

#include <vector>

class SkillManager;
class VDialogResource;

// The branches of what the player can learn, and the dialogs that show them. A branch begins with a skill that depends
// on none, whose name is also that of the branch.

// The names of a branch's skills, a row for each step of dependency. An empty name keeps the column of a skill on which
// nothing depends.
using SkillTreeRows = std::vector<std::vector<VString>>;
SkillTreeRows GetSkillTreeRows(const SkillManager& skills, const VString& root);

std::vector<VString> GetSkillsOfTree(const SkillManager& skills, const VString& root);

// A dialog of the template "SkillSubDialog", with an icon for each skill and lines between the rows.
VSmartPtr<VDialogResource> BuildSkillTreeResource(const SkillManager& skills, const VString& root);
