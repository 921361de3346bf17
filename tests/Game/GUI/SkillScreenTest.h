#pragma once

#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "tests/Game/GUI/MenuTest.h"

// Tests with an avatar who has skill points and plays in an empty scene.
class SkillScreenTest : public MenuTest
{
protected:
  SkillScreenTest()
  {
    GetGame().m_Avatar = m_Avatar = VCast<Avatar>(VisGame_cl::CreateEntity("Avatar", {}));
    GetGameModeManager()->SwitchMode(kGameMode_Play);
    RunSeconds(kFrameTime);
  }

  SkillManager& GetSkills() { return m_Avatar->GetSkillManager(); }
  void Learn(std::initializer_list<const char*> skills)
  {
    for (const char* skill : skills)
      GetGameGlobals()->SetFlag(VString("skill_") + skill);
    GetSkills().UpdateValues();
    RunSeconds(2 * kFrameTime);  // the skill objects change in their next update
  }

  Avatar* m_Avatar;
};
