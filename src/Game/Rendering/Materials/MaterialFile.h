#pragma once

#include "Game/Rendering/Materials/SurfaceMaterial.h"

// One <material> of a file. docs/materials.md explains the format.
struct MaterialEntry
{
  VString prefix;
  std::vector<VString> synonyms;
  VSmartPtr<SurfaceMaterial> definition;
};

std::vector<MaterialEntry> ReadMaterialFile(const char* fileName);  // none, after a warning, when it can't be read

// Materials are read again with each new renderer, and many surfaces share one: each fault is told only once.
void WarnAboutMaterial(const VString& text);
