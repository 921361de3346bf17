#pragma once

#include "Engine/Base/VString.h"

#include <map>
#include <optional>

// The rules of experience, from "Xp.xml": what a kill is worth, by how much its victim knew, and what the steps of the
// story are worth. A step has a ghost bonus for players whom no guard has hunted since the step before. The game object
// owns it; Avatar::AddExperience keeps the account.
class XPSystem
{
public:
  // The parts of a kill's experience.
  struct KillBonus
  {
    int bonus;                 // for what the victim knew
    const char* noticeTextId;  // of that bonus; may be null
    int difficultyBonus;
    int baseXP;
  };

  void LoadFromFile();  // once; without the file all experience is 0

  // Steps of the story and found items. Unknown ids give nothing; the default notice is that of the story.
  void ShowProgressNotice(const VString& id, const char* noticeTextId = nullptr, bool withGhost = true) const;

  // Kills
  void RecordKillAwareness();                      // when an instant kill starts
  std::optional<KillBonus> ShowKillBonusNotice();  // of its victim, if there is one; shows nothing itself

  // The ghost period, since the last step of the story
  static void MarkWasHostile();
  static bool WasHostile();
  static void ClearWasHostile();

private:
  enum KillAwareness : int
  {
    Unaware,
    Suspicious,
    Hostile
  };

  struct Award
  {
    int base_xp = 0;
    int ghost_xp = 0;
  };

  int m_iKillBaseXP = 0;
  int m_iUnawareBonus = 0;
  int m_iSuspiciousBonus = 0;
  int m_iHostileBonus = 0;
  std::map<VString, Award> m_XpAwards;
  KillAwareness m_eKillAwareness = Unaware;
};
