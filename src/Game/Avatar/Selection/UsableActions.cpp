/*
 * Turns action bits into names, one at a time or as a list.
 */
#include "Game/Avatar/Selection/UsableActions.h"

#include "Engine/Base/Assert.h"

#include <array>
#include <bit>

// The index is the bit number, so the order must match UsableActionType. Drain is 0x4, which has
// two trailing zero bits, and entry 2 is "Drain".
static constexpr std::array kActionNames{
    "Kill",          "KillTeleport",  "Drain",         "DrainTeleport", "Confuse",        "Drag",
    "LedgeTeleport", "Door",          "Trigger",       "Overwrite",     "CoverSwitch",    "ShadowPull",
    "ShadowBolt",    "DestroyCorpse", "CoverTeleport", "Lure",          "GroundTeleport", "AOE"};

const char* GetUsableActionName(uint32_t action)
{
  V_ASSERT(std::has_single_bit(action));
  return kActionNames[static_cast<size_t>(std::countr_zero(action))];
}

VString FormatUsableActionTypes(uint32_t actions)
{
  VString text;
  for (size_t bit = 0; bit < kActionNames.size(); ++bit)
    if (actions & (1u << bit))
      text = text + kActionNames[bit] + " ";
  return actions == 0 ? VString("None") : text;
}
