#pragma once

#include "Game/Rendering/Materials/SurfaceMaterial.h"

// A <material> element of a file. docs/materials.md explains the format.
struct MaterialEntry
{
  VString prefix;
  std::vector<VString> synonyms;
  VSmartPtr<SurfaceMaterial> definition;
};

// Prints a warning and returns an empty list if the file can't be read.
std::vector<MaterialEntry> ReadMaterialFile(const char* fileName);

// Prints each warning only once, because many surfaces share a material, and materials are loaded again for each new
// renderer.
void WarnAboutMaterial(const VString& text);
