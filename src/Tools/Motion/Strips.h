#pragma once

#include "Engine/Render/Images/ImageFile.h"
#include "Tools/Motion/Baking.h"

namespace Motion
{
// A picture for judging clips: one row of phases for each, on a plain figure whose left limbs are blue and whose right
// ones are orange. The view is from the figure's right side at 0 degrees and from its front at 90.
VImage DrawStrips(std::span<const Clip* const> clips, const std::vector<Clip>& allClips, float viewDegrees);
}
