/*
 * Reads zone files and the material file into plain structures for the renderer. LoadPreviewScene
 * walks the layers of a zone and hands its objects to ReadObject, which adds a light, a model or
 * both to the scene. PreviewMaterials keeps the definitions by name, and Find combines those that
 * the parts of a surface's name refer to. Absent properties mostly fall back to defaults, while a
 * file that can't be read gives a warning.
 */
#include "Tools/Preview/Scene.h"

#include "Engine/Base/Error.h"

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <sstream>

#include <tinyxml.h>

namespace
{
constexpr float kGlowOfLamps = 0.85f;  // the game's factor for their colour

// Null gives the default vector, so callers can pass an attribute without checking it.
hkvVec3 ReadVector(const char* text)
{
  hkvVec3 vector;
  if (text)
    std::sscanf(text, "%f/%f/%f", &vector.x, &vector.y, &vector.z);
  return vector;
}

// The first "P" with this name counts. A missing property and one without a value both give an
// empty text, which ReadNumber takes as a sign to use its default.
std::string ReadProperty(const TiXmlElement* object, std::string_view name)
{
  for (const TiXmlElement* property = object->FirstChildElement("P"); property;
       property = property->NextSiblingElement("P"))
    if (const char* key = property->Attribute("n"); key && name == key)
      return property->Attribute("v") ? property->Attribute("v") : "";
  return "";
}

float ReadNumber(const TiXmlElement* object, const char* name, float otherwise)
{
  const std::string text = ReadProperty(object, name);
  return text.empty() ? otherwise : static_cast<float>(std::atof(text.c_str()));
}

// Roll is ignored, since turning about the direction doesn't change it. "90/0/0" gives (0, 1, 0),
// and a positive pitch points down, as for the camera in PreviewRenderer::Draw.
hkvVec3 GetDirection(const hkvVec3& orientation)  // yaw, pitch, roll
{
  const float yaw = orientation.x / kDegreesPerRadian, pitch = orientation.y / kDegreesPerRadian;
  return {std::cos(yaw) * std::cos(pitch), std::sin(yaw) * std::cos(pitch), -std::sin(pitch)};
}

PreviewLight ReadLight(const TiXmlElement* object)
{
  PreviewLight light;
  const std::string type = ReadProperty(object, "Type");
  // A type other than these two, even a missing one, becomes a point light.
  light.kind = type == "Spot"          ? PreviewLight::Spot
               : type == "Directional" ? PreviewLight::Directional
                                       : PreviewLight::Point;
  light.position = ReadVector(object->Attribute("pos"));
  light.direction = GetDirection(ReadVector(object->Attribute("ori")));
  // Brings bytes to the range from 0 to 1 before the multiplier: "255/0/0" with a multiplier of 2
  // gives a red of 2.
  light.color = ReadVector(ReadProperty(object, "Color").c_str()) * (ReadNumber(object, "Multiplier", 1) / 255);
  light.radius = ReadNumber(object, "Radius", 500);
  light.angle = ReadNumber(object, "Angle", 90);
  for (const TiXmlElement* component = object->FirstChildElement("Component"); component;
       component = component->NextSiblingElement("Component"))
    light.hasShadow |= std::string_view(component->Attribute("class")).starts_with("VShadowMapComponentSpot");
  return light;
}

void ReadObject(const TiXmlElement* object, const hkvVec3& ambient, PreviewScene& scene)
{
  const char *className = object->Attribute("class"), *model = object->Attribute("model");
  // A light without the property "On" counts as lit; just the exact text "FALSE" leaves it out.
  if (className && std::string_view(className) == "VisLightSource_cl" && ReadProperty(object, "On") != "FALSE")
    scene.lights.push_back(ReadLight(object));
  if (!model)
    return;
  // Objects keep only the yaw of their orientation. The empty glow is filled in below when a
  // LightGeometry component has a colour.
  scene.objects.push_back({model,
                           ReadProperty(object, "LightmapTexture"),
                           ReadVector(object->Attribute("pos")),
                           ReadVector(object->Attribute("ori")).x,
                           {},
                           ambient});
  for (const TiXmlElement* component = object->FirstChildElement("Component"); component;
       component = component->NextSiblingElement("Component"))
    if (std::string_view(component->Attribute("class")) == "LightGeometry")
      scene.objects.back().glow = ReadVector(ReadProperty(component, "BaseColor").c_str()) * kGlowOfLamps;
}
}

// Adds to the scene without clearing it, which lets the renderer gather several zones in one. A
// file that can't be read leaves the scene as it was.
bool LoadPreviewScene(const std::string& zoneFile, PreviewScene& scene)
{
  TiXmlDocument document;
  if (!document.LoadFile(zoneFile.c_str()) || !document.RootElement())
  {
    VisError_cl::Warning("LoadPreviewScene: %s:%i: %s", zoneFile.c_str(), document.ErrorRow(), document.ErrorDesc());
    return false;
  }
  const hkvVec3 ambient = ReadVector(document.RootElement()->Attribute("ambient")) / 255;
  // Layers with "_child_" in their name are passed over with their objects.
  for (const TiXmlElement* layer = document.RootElement()->FirstChildElement("Layer"); layer;
       layer = layer->NextSiblingElement("Layer"))
    if (std::string_view(layer->Attribute("name")).find("_child_") == std::string_view::npos)
      for (const TiXmlElement* object = layer->FirstChildElement("Object"); object;
           object = object->NextSiblingElement("Object"))
        ReadObject(object, ambient, scene);
  return true;
}

PreviewMaterials::~PreviewMaterials() = default;

// When the file can't be read there are no definitions, and Find returns the default material for
// any name.
PreviewMaterials::PreviewMaterials(const std::string& file)
{
  TiXmlDocument document;
  if (!document.LoadFile(file.c_str()) || !document.RootElement())
  {
    VisError_cl::Warning("PreviewMaterials: %s: %s", file.c_str(), document.ErrorDesc());
    return;
  }
  for (const TiXmlElement* material = document.RootElement()->FirstChildElement("material"); material;
       material = material->NextSiblingElement("material"))
  {
    const char *prefix = material->Attribute("prefix"), *synonyms = material->Attribute("synonyms");
    // The prefix "a" with the synonyms "b,c" becomes "a,b,c". Each name gets a copy of the
    // element, because the document ends with this constructor; a name defined twice keeps the
    // later one.
    std::istringstream names((prefix ? prefix : "") + std::string(synonyms ? "," : "") + (synonyms ? synonyms : ""));
    for (std::string name; std::getline(names, name, ',');)
      m_Definitions[name] = std::make_unique<TiXmlElement>(*material);
  }
}

// Splits the name at "_" and applies the definitions from left to right; unknown parts are
// skipped. Numbers and the effect of a later part replace earlier ones, while the flags add up: in
// "x_y", a metal x stays metal whatever y says.
PreviewMaterial PreviewMaterials::Find(const std::string& surfaceName) const
{
  PreviewMaterial material;
  const auto getNumber = [](const TiXmlElement* parent, const char* name, float otherwise) {
    const TiXmlElement* child = parent->FirstChildElement(name);
    return child && child->GetText() ? static_cast<float>(std::atof(child->GetText())) : otherwise;
  };
  // Accepts null, so an absent element is simply not active.
  const auto isActive = [](const TiXmlElement* element) {
    return element && element->Attribute("active") && std::string_view(element->Attribute("active")) == "true";
  };
  std::istringstream tokens(surfaceName);
  for (std::string token; std::getline(tokens, token, '_');)
  {
    const auto definition = m_Definitions.find(token);
    if (definition == m_Definitions.end())
      continue;
    // An inactive specular element changes nothing, so values from an earlier part of the name
    // survive it.
    if (const TiXmlElement* specular = definition->second->FirstChildElement("specular"); isActive(specular))
    {
      material.specular = getNumber(specular, "mul", 1);
      material.exponent = getNumber(specular, "exp", 4);
    }
    if (const TiXmlElement* reflection = definition->second->FirstChildElement("reflection"); isActive(reflection))
      material.reflection = getNumber(reflection, "mul", 1);
    material.isMetal |= isActive(definition->second->FirstChildElement("refraction"));
    material.isEmissive |= isActive(definition->second->FirstChildElement("emissive"));
    if (const TiXmlElement* states = definition->second->FirstChildElement("renderstates"))
      material.isTwoSided |= getNumber(states, "doublesided", 0) != 0;
    if (const TiXmlElement* shaders = definition->second->FirstChildElement("shaders"))
      if (const TiXmlElement* pass = shaders->FirstChildElement("pass"); pass && pass->FirstChildElement("effect"))
        material.effect = pass->FirstChildElement("effect")->GetText();
  }
  return material;
}
