/*
 * Turns the amounts in an XML file into experience for kills and for steps of the story.
 * LoadFromFile fills the kill bonuses and the award table, which the other methods only read. For
 * a kill, RecordKillAwareness stores how much the victim knew, and ShowKillBonusNotice later picks
 * the bonus by that value. Story awards depend on a scene flag instead: MarkWasHostile sets it,
 * and ShowProgressNotice tests it for the ghost bonus and then clears it.
 */
#include "Game/Avatar/Experience/XPSystem.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Xml.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/IAIInstance.h"
#include "Game/App/Platform/AchievementTracker.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/GUI/Hud/AwarenessRadar.h"
#include "Game/World/ConditionManager.h"
#include "Game/World/VaelGame.h"

#include <cmath>

namespace
{
constexpr const char* kExperienceFile = "Xp.xml";
constexpr const char* kWasHostileFlag = "XPSystem_WasHostile";
constexpr const char* kSceneWasHostileFlag = "AchievementScene_WasHostile";  // covers the whole level, for statistics

// Reads the numbers of the file and stores the first fault.
class ExperienceFile
{
public:
  // A missing element or attribute gives 0 without a fault. Text that is no number, or an amount
  // beyond a million in either direction, gives 0 and a fault. Fractions are cut off, so 12.7
  // becomes 12.
  int Read(const TiXmlElement* element, const char* attribute)
  {
    constexpr float kMaxExperience = 1.0e6f;
    const char* text = element ? element->Attribute(attribute) : nullptr;
    float number = 0.0f;
    if (!text || (ParseFloat(text, number) && std::abs(number) <= kMaxExperience))
      return static_cast<int>(number);
    // The element can't be null here, because the text came from it.
    AddFault(element->Row(), FormatString("%s=\"%s\" is no amount of experience, 0 counts", attribute, text));
    return 0;
  }

  void AddFault(int line, const VString& description)
  {
    // Only the first fault is kept, so the order in which LoadFromFile reads decides which one is
    // reported.
    if (m_Fault.IsEmpty())
      m_Fault = FormatString("%s(%i): %s", kExperienceFile, line, description.AsChar());
  }

  void Report() const
  {
    if (!m_Fault.IsEmpty())
      VisError_cl::Warning("XPSystem::LoadFromFile: %s", m_Fault.AsChar());
  }

private:
  VString m_Fault;
};
}

void XPSystem::LoadFromFile()
{
  ExperienceFile file;
  TiXmlDocument document;
  // A file that can't be opened is no fault: there is no root element then, and Read returns 0 for
  // each amount.
  if (!LoadXml(document, kExperienceFile) && document.ErrorId() != TiXmlBase::TIXML_ERROR_OPENING_FILE)
    file.AddFault(document.ErrorRow(),
                  FormatString("%s; what stands behind it gives no experience", document.ErrorDesc()));

  const TiXmlElement* root = document.RootElement();
  const TiXmlElement* kills = root ? root->FirstChildElement("killtypes") : nullptr;
  const auto readBonus = [&](const char* awareness) {
    return file.Read(kills ? kills->FirstChildElement(awareness) : nullptr, "bonus");
  };
  m_iKillBaseXP = file.Read(kills, "base_xp");
  m_iUnawareBonus = readBonus("Unaware");
  m_iSuspiciousBonus = readBonus("Suspicious");
  m_iHostileBonus = readBonus("Hostile");

  const TiXmlElement* award = root ? root->FirstChildElement("xpbonus") : nullptr;
  for (; award; award = award->NextSiblingElement("xpbonus"))
  {
    // If two awards share an id, the later one replaces the earlier.
    if (const char* id = award->Attribute("id"))
      m_XpAwards[id] = {file.Read(award, "base_xp"), file.Read(award, "ghost_xp")};
    else
      file.AddFault(award->Row(), "an award has no id and is left out");
  }
  file.Report();
}

void XPSystem::ShowProgressNotice(const VString& id, const char* noticeTextId, bool withGhost) const
{
  constexpr int kCreeperStatistic = 16;
  Avatar* avatar = VaelGame::Get()->m_Avatar;
  // An unknown ID returns before the ghost part, so it doesn't end the ghost period.
  const auto award = m_XpAwards.find(id);
  if (award == m_XpAwards.end() || !avatar)
    return;
  avatar->AddExperience(noticeTextId ? noticeTextId : "ui_notice_xp_progress_base", award->second.base_xp, 0, false);
  if (!withGhost)
    return;
  if (!WasHostile() && award->second.ghost_xp != 0)
  {
    avatar->AddExperience("ui_notice_xp_progress_ghost", award->second.ghost_xp, 0, false);
    GetAchievementTracker().IncrementStat(kCreeperStatistic);
  }
  // The period ends even if the step had no ghost bonus to give. The flag for the whole level
  // stays set.
  ClearWasHostile();
}

// Kills

void XPSystem::RecordKillAwareness()
{
  const Enemy* victim = GetInstantKillManager().m_pVictim.Get();
  if (!victim)
    return;
  const IAIInstance* ai = victim->GetAI();
  // Hostile guards on the radar make this a hostile kill, even if the victim himself knew nothing.
  if (GetAwarenessRadar()->AreGuardsHostile() || (ai && ai->IsHostile()))
    m_eKillAwareness = Hostile;
  else
    m_eKillAwareness = ai && ai->IsSuspicious() ? Suspicious : Unaware;
}

std::optional<XPSystem::KillBonus> XPSystem::ShowKillBonusNotice()
{
  const VaelGame& game = *VaelGame::Get();
  if (!GetInstantKillManager().m_pVictim || !game.m_Avatar)
    return {};
  // Guards may have turned hostile since RecordKillAwareness. The stored value can only rise here,
  // never fall.
  if (GetAwarenessRadar()->AreGuardsHostile())
    m_eKillAwareness = Hostile;
  const int difficultyBonus = static_cast<int>(game.m_Avatar->GetSkillManager().GetValue("difficulty_kill_xp_bonus"));
  // The difficulty bonus is left out for an unaware victim. The hostile case has no text, so the
  // caller must expect a null noticeTextId.
  switch (m_eKillAwareness)
  {
    case Unaware:
      return KillBonus{m_iUnawareBonus, "ui_notice_xp_kill_bonus_unaware", 0, m_iKillBaseXP};
    case Suspicious:
      return KillBonus{m_iSuspiciousBonus, "ui_notice_xp_kill_bonus_suspicious", difficultyBonus, m_iKillBaseXP};
    default:
      return KillBonus{m_iHostileBonus, nullptr, difficultyBonus, m_iKillBaseXP};
  }
}

// The ghost period

void XPSystem::MarkWasHostile()
{
  ConditionManager* flags = ConditionManager::GetSceneConditionManager();
  flags->SetFlag(kWasHostileFlag);
  flags->SetFlag(kSceneWasHostileFlag);
}

bool XPSystem::WasHostile()
{
  return ConditionManager::GetSceneConditionManager()->IsFlagSet(kWasHostileFlag);
}

void XPSystem::ClearWasHostile()
{
  ConditionManager::GetSceneConditionManager()->ClearFlag(kWasHostileFlag);
}
