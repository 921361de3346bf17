#pragma once

#include "Tools/Interface/ShapeFile.h"

inline constexpr int kInterfaceMipLevels = 3;

struct PackedAtlas
{
  Canvas texture;
  std::string description;  // the content of "GuiAtlas.xml"
};

// Moves the small textures into an atlas and leaves the large ones in the map.
PackedAtlas PackAtlas(NamedCanvases& textures, const std::string& atlasTextureName);
