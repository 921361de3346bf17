#pragma once

#include "Game/Avatar/Skills/SkillManager.h"

// The numbers in the descriptions of skills. Texts name them between "#" marks: "#shadow_lure_noise#".

// Gives the number of a token, or NaN if there is none.
using SkillTokenResolver = float (*)(const SkillManager::LearnableSkill& skill, const VString& token);
VString FormatSkillDescription(const VString& text, const SkillManager::LearnableSkill& skill,
                               SkillTokenResolver resolver);

// The token is the full name of a value. Distances are in metres, and all numbers positive.
float GetSkillNumber(const SkillManager::LearnableSkill& skill, const VString& token);
// For lines that serve all skills: the token "duration" stands for the skill's own duration, and "cost" for its price
// in skill points.
float GetCommonSkillNumber(const SkillManager::LearnableSkill& skill, const VString& token);

// The whole text of the skill menu: what it does, its numbers and its price, if it has yet to be paid.
VString DescribeSkill(const SkillManager::LearnableSkill& skill, bool isLearned, bool usesMouse);
