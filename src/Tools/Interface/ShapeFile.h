#pragma once

#include "Tools/Interface/Canvas.h"

#include <map>
#include <optional>
#include <string>

using NamedCanvases = std::map<std::string, Canvas>;

// Draws the textures that a shape file describes; data/interface/shapes.txt explains the format. Null after a warning
// with file and line.
std::optional<NamedCanvases> DrawShapeFile(const std::string& path, const std::string& fontFolder);

Canvas DrawBloodTrail();  // the one texture that is a formula and not a shape
