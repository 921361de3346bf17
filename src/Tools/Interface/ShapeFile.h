#pragma once

#include "Tools/Interface/Canvas.h"

#include <map>
#include <optional>
#include <string>

using NamedCanvases = std::map<std::string, Canvas>;

// Draws the textures that a shape file describes. data/interface/shapes.txt explains the format. Returns nothing after
// a warning with file and line.
std::optional<NamedCanvases> DrawShapeFile(const std::string& path, const std::string& fontFolder);

Canvas DrawBloodTrail();  // the only texture that comes from a formula instead of a shape
