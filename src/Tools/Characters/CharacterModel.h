#pragma once

#include "Engine/Scene/Meshes/MeshFile.h"
#include "Tools/Characters/Figure/Person.h"
#include "Tools/Textures/TextureMaker.h"

// A person as the game draws it: a skinned mesh in the rest pose with all levels of detail, and its textures.
struct CharacterModel
{
  struct Textures
  {
    std::string path;  // path without an ending such as "_diff.zct"
    TexturePictures pictures;
  };
  VMeshData mesh;
  std::vector<Textures> textures;  // one set for each submesh
};

CharacterModel MakeCharacterModel(const Person& person);
VMeshData MakeProxyMesh(const VMeshData& mesh);  // keeps only the coarsest level of detail, for all distances
