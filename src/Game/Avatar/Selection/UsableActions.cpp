#include "Game/Avatar/Selection/UsableActions.h"

#include <array>

VString FormatUsableActionTypes(uint32_t actions)
{
  static constexpr std::array kNames{"Kill",        "KillTeleport",   "Drain",      "DrainTeleport", "Confuse",
                                     "Drag",        "LedgeTeleport",  "Door",       "Trigger",       "Overwrite",
                                     "CoverSwitch", "ShadowPull",     "ShadowBolt", "DestroyCorpse", "CoverTeleport",
                                     "Lure",        "GroundTeleport", "AOE"};
  VString text;
  for (size_t bit = 0; bit < kNames.size(); ++bit)
  {
    if (actions & (1u << bit))
      text = text + kNames[bit] + " ";
  }
  return actions == 0 ? VString("None") : text;
}
