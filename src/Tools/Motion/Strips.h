#pragma once

#include "Engine/Render/Images/ImageFile.h"
#include "Tools/Motion/Baking.h"

namespace Motion
{
// Draws a picture for judging clips, with one row of phases for each clip. Left limbs are blue, right ones orange. The
// view is from the figure's right side at 0 degrees and from its front at 90.
VImage DrawStrips(std::span<const Clip* const> clips, const std::vector<Clip>& allClips, float viewDegrees);
}
