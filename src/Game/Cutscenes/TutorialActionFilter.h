#pragma once

#include <cstdint>

class VString;
struct CoverCandidate;

// What the player may do while a node of a tutorial runs. The node installs its filter in the game
// (VaelGame::m_TutorialFilter) at its start and removes it at its end; without a filter everything is allowed. Every
// answer of this class is no.
class TutorialActionFilter
{
public:
  // Who asks about a teleport. The numbers are those of the selection manager's interactions.
  enum class Teleport : int32_t
  {
    Cover = 0,   // the avatar's own move into a cover
    Switch = 1,  // from one cover to the next
    Leap = 2     // with the shadow leap
  };

  virtual ~TutorialActionFilter() = default;
  virtual bool AllowsMovementInput() const { return false; }
  virtual bool IsSkillAllowed(const VString& /*skillId*/) const { return false; }
  virtual bool AllowTeleport(Teleport /*kind*/, const CoverCandidate& /*target*/) { return false; }
  virtual bool AllowKill(int /*killType*/) { return false; }  // KillType; 2 is the drain
};
