#pragma once

#include "Engine/Base/VString.h"

#include <map>
#include <optional>

// The rules of experience from "Xp.xml": the points for kills, which depend on how much the victim knew, and for the
// steps of the story. A step gives a ghost bonus if no guard was hostile since the previous step. VaelGame owns the
// system; Avatar::AddExperience adds up the points.
class XPSystem
{
public:
  // The parts of the experience for a kill.
  struct KillBonus
  {
    int bonus;                 // depends on how much the victim knew
    const char* noticeTextId;  // text ID of the notice for the bonus; may be null
    int difficultyBonus;
    int baseXP;
  };

  void LoadFromFile();  // call this once; without the file, nothing gives experience

  // Steps of the story and found items. Unknown IDs give nothing. Without a text ID, the notice for story steps is
  // shown.
  void ShowProgressNotice(const VString& id, const char* noticeTextId = nullptr, bool withGhost = true) const;

  // Kills
  void RecordKillAwareness();  // called when an instant kill starts
  // Returns the bonus for the instant kill's victim, or nothing without a victim; the caller shows the notice.
  std::optional<KillBonus> ShowKillBonusNotice();

  // Ghost period: the time since the last step of the story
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
