#pragma once

#include "Game/Rendering/Materials/SurfaceMaterial.h"

// One <material> of a file. docs/materials.md explains the format.
struct MaterialEntry
{
  VString prefix;
  std::vector<VString> synonyms;
  VSmartPtr<SurfaceMaterial> definition;
};

// Warns and returns nothing if the file can't be read.
std::vector<MaterialEntry> ReadMaterialFile(const char* fileName);

// Reports each distinct warning only once, because materials are shared by many surfaces and reloaded with every new
// renderer.
void WarnAboutMaterial(const VString& text);
