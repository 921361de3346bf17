#pragma once

#include "Game/Avatar/Skills/SkillManager.h"

// Reads the records of "skills.xml". Adds the names of those that everybody has learned from the start.
std::vector<SkillManager::LearnableSkill> ReadSkillFile(std::vector<VString>& learned);
