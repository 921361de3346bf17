// Makes the characters' models, skeletons and textures from their descriptions.
//
//   VaelCharacters DATA FILE.person...

#include "Engine/Animation/AnimationFile.h"
#include "Engine/Base/Error.h"
#include "Tools/Characters/CharacterModel.h"
#include "Tools/Common/Parallel.h"
#include "Tools/Common/PictureFiles.h"

#include <atomic>
#include <cstdio>
#include <fstream>
#include <sstream>

// Reads one description and writes its model, optional proxy, skeleton and textures. A file that
// can't be opened gives an empty text, which still goes to ParsePerson.
static bool WriteCharacter(const std::string& personFile, const std::string& dataFolder)
{
  std::ostringstream text;
  text << std::ifstream(personFile).rdbuf();
  const std::optional<Person> person = ParsePerson(text.str(), personFile);
  if (!person)
    return false;

  CharacterModel model = MakeCharacterModel(*person);
  // The results are joined with &=, so a failed write doesn't stop the later ones, but still makes
  // the character fail.
  bool succeeded = WriteDataFile(dataFolder + "/Assets/char/" + person->name + ".model", MakeMeshFile(model.mesh));
  if (!person->proxyName.empty())
  {
    VMeshData proxy = MakeProxyMesh(model.mesh);
    succeeded &= WriteDataFile(dataFolder + "/Assets/char/" + person->proxyName + ".model", MakeMeshFile(proxy));
  }
  succeeded &= WriteDataFile(dataFolder + "/Granny/" + person->name + ".gr2", MakeModelFile(model.mesh.skeleton));
  for (CharacterModel::Textures& textures : model.textures)
    succeeded &=
        WriteTextureFiles(std::move(textures.pictures), TextureRecipe::Solid, dataFolder + '/' + textures.path);
  return succeeded;
}

int main(int argumentCount, char** arguments)
{
  VisError_cl::AddCallback([](VisErrorKind, const VString& text) { std::fprintf(stderr, "%s\n", text.AsChar()); });
  if (argumentCount < 3)
  {
    std::fprintf(stderr, "usage: VaelCharacters DATA FILE.person...\n");
    return 2;
  }
  // The workers share this flag. It is only ever set to false, so the order in which they finish
  // doesn't matter.
  std::atomic<bool> succeeded = true;
  // The first two arguments are the program and the data folder. With 5 arguments, i runs from 0
  // to 2 and reads arguments 2 to 4.
  ForEachInParallel(argumentCount - 2, [&](int i) {
    if (!WriteCharacter(arguments[i + 2], arguments[1]))
      succeeded = false;
  });
  return succeeded ? 0 : 1;
}
