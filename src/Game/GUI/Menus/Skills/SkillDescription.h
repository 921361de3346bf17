#pragma once

#include "Game/Avatar/Skills/SkillManager.h"

// Replaces tokens in the descriptions of skills by numbers. Tokens are written between "#" marks:
// "#shadow_lure_noise#".

// Returns the number for a token, or NaN if there is none.
using SkillTokenResolver = float (*)(const SkillManager::LearnableSkill& skill, const VString& token);
VString FormatSkillDescription(const VString& text, const SkillManager::LearnableSkill& skill,
                               SkillTokenResolver resolver);

// Interprets the token as the full name of a value of the skill, or of one that applies now. Distances are in metres,
// and all numbers are positive.
float GetSkillNumber(const SkillManager::LearnableSkill& skill, const VString& token);
// For texts that are used for all skills. The token "duration" stands for the duration of the skill, and "cost" for its
// price in skill points.
float GetCommonSkillNumber(const SkillManager::LearnableSkill& skill, const VString& token);

// If there are several records with this name, the last one counts. Null if there is none.
const SkillManager::LearnableSkill* FindShownRecord(const SkillManager& skills, const VString& skillId);

// Returns the complete text for the skill menu: description, numbers and, if the skill isn't learned, its price.
VString DescribeSkill(const SkillManager::LearnableSkill& skill, bool usesMouse);
