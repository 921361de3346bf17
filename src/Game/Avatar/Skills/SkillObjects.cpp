#include "Game/Avatar/Skills/SkillObjects.h"

#include "Game/Avatar/Skills/SkillManager.h"

template <typename... Skills>
static void AddSkills(SkillManager& manager)
{
  (manager.AddSkill(std::make_unique<Skills>(manager)), ...);
}

void AddSkillObjects(SkillManager& manager)
{
  AddSkills<ShadowBoltSkill, ConfuseSkill, ShadowSkill, ShadowLureSkill, InstantKillSkill, ShadowKillSkill, DrainSkill,
            ShadowLeapSkill, VampiricVisionSkill, VampiricRegenerationSkill, ShadowPathSkill, SpeedBuffSkill,
            MassConfuseSkill, ShadowGripSkill>(manager);
}
