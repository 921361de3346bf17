#pragma once

#include "Tools/Motion/Clip.h"

namespace Motion
{
// Reads a motion text and the texts that it includes. Returns nothing, after a warning with file and line, if one of
// them has an error.
std::optional<std::vector<Clip>> ReadClips(const std::string& path);

const Clip* FindClip(const std::vector<Clip>& clips, std::string_view name);  // null if there is none
}
