/*
 * Follows the references of the built museum zones: from each zone file to its layers and objects,
 * and from these to models, their textures and lightmaps. The index of the global texture header
 * is read first and handed down, since packed textures must be listed there as well. Errors heard
 * on the way are reported as failures at the end.
 */
#include "Engine/Base/Files/Files.h"
#include "Engine/Render/Images/TextureFile.h"
#include "Engine/Scene/Meshes/MeshFile.h"
#include "tests/Support/HeardErrors.h"

#include <filesystem>

#include <gtest/gtest.h>
#include <tinyxml.h>

namespace
{
void ExpectFile(const VString& name, const char* user)
{
  EXPECT_TRUE(Vision::File.Exists(name.AsChar())) << name.AsChar() << " of " << user;
}

// An unreadable model ends only this function, so the remaining objects are still checked.
void CheckModel(const char* name, const GlobalHeaderIndex& textures)
{
  VMeshData mesh;
  ASSERT_TRUE(LoadMeshFile(name, mesh));
  EXPECT_TRUE(mesh.boundingBox.IsValid());
  for (const VSubmeshData& submesh : mesh.submeshes)
    for (const VString& texture : {submesh.diffuseTexture, submesh.normalTexture, submesh.glossTexture})
    {
      // A submesh may leave a texture out; only names that are given have to lead to a file.
      if (texture.IsEmpty())
        continue;
      ExpectFile(texture, name);
      // For a .zct texture the file alone isn't enough: its key must also be in the global header.
      EXPECT_TRUE(!texture.EndsWith(".zct") || textures.contains(GetGlobalHeaderKey(texture))) << texture.AsChar();
    }
}

void CheckObject(const TiXmlElement* object, const GlobalHeaderIndex& textures)
{
  if (const char* model = object->Attribute("model"))
    CheckModel(model, textures);
  for (const TiXmlElement* property = object->FirstChildElement("P"); property;
       property = property->NextSiblingElement("P"))
    if (std::string_view(property->Attribute("n")) == "LightmapTexture")
      ExpectFile(property->Attribute("v"), "a zone");
}
}

// Everything that the zones of the finished level refer to must exist and be readable.
TEST(DataTest, ZonesNameOnlyWhatExists)
{
  Vision::File.AddDataDirectory(VAEL_DATA);
  HeardErrors errors;
  const GlobalHeaderIndex textures = ReadGlobalHeader(Vision::File.ReadAll("Textures/GlobalHeader.ZCH"));
  EXPECT_GT(textures.size(), 100u);
  int zones = 0;
  for (const auto& entry : std::filesystem::directory_iterator(VAEL_DATA "/Museum"))
  {
    TiXmlDocument zone;
    if (entry.path().extension() != ".zone")
      continue;
    ASSERT_TRUE(zone.LoadFile(entry.path().c_str()));
    ++zones;
    for (const TiXmlElement* layer = zone.RootElement()->FirstChildElement("Layer"); layer;
         layer = layer->NextSiblingElement("Layer"))
      for (const TiXmlElement* object = layer->FirstChildElement("Object"); object;
           object = object->NextSiblingElement("Object"))
        CheckObject(object, textures);
  }
  // Without this count, a folder with missing zones would pass, because the loop would simply have
  // less to check.
  EXPECT_EQ(zones, 7);
  for (const VString& text : errors.GetTexts())
    ADD_FAILURE() << text.AsChar();
}
