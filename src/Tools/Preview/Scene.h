#pragma once

#include "Engine/Scene/MeshFile.h"

#include <map>
#include <memory>
#include <string>
#include <vector>

// A zone as the game's own files describe it, read anew so that a picture of it proves the files.

struct PreviewMaterial
{
  float specular = 0;
  float exponent = 8;
  float reflection = 0;
  bool isMetal = false;
  bool isEmissive = false;
  bool isTwoSided = false;
  std::string effect;  // of materials that bring a shader of their own
};

struct PreviewObject
{
  std::string model;
  std::string lightmap;
  hkvVec3 position;
  float yaw = 0;
  hkvVec3 glow;     // of a lamp
  hkvVec3 ambient;  // of its zone, for what has no baked light
};

struct PreviewLight
{
  enum
  {
    Point,
    Spot,
    Directional
  } kind = Point;
  hkvVec3 position;
  hkvVec3 direction;
  hkvVec3 color;  // with its strength
  float radius = 500;
  float angle = 90;
  bool hasShadow = false;
};

struct PreviewScene
{
  std::vector<PreviewObject> objects;
  std::vector<PreviewLight> lights;
};

// Adds what a zone file holds, without child layers. False after a warning.
bool LoadPreviewScene(const std::string& zoneFile, PreviewScene& scene);

// "materialsvael.xml": what the parts of a surface's name say about it.
class PreviewMaterials
{
public:
  explicit PreviewMaterials(const std::string& file);
  ~PreviewMaterials();
  PreviewMaterial Find(const std::string& surfaceName) const;

private:
  std::map<std::string, std::unique_ptr<class TiXmlElement>> m_Definitions;  // by prefix and synonym
};
