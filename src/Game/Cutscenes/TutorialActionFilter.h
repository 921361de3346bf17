#pragma once

#include <cstdint>

class VString;
struct CoverCandidate;

// Tells which actions the player may perform while a tutorial node is running. The node sets VaelGame::m_TutorialFilter
// at its start and clears it at its end. Without a filter, everything is allowed. This base class forbids everything.
class TutorialActionFilter
{
public:
  // The kind of teleport. Its values correspond to interactions of SelectionManager.
  enum class Teleport : int32_t
  {
    Cover = 0,   // the avatar moves into a cover himself
    Switch = 1,  // moves from one cover to another
    Leap = 2     // uses the shadow leap
  };

  virtual ~TutorialActionFilter() = default;
  virtual bool AllowsMovementInput() const { return false; }
  virtual bool IsSkillAllowed(const VString& /*skillId*/) const { return false; }
  virtual bool AllowTeleport(Teleport /*kind*/, const CoverCandidate& /*target*/) { return false; }
  virtual bool AllowKill(int /*killType*/) { return false; }  // killType is a KillType; 2 is the drain
};
