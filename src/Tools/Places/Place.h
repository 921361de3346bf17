#pragma once

#include "Tools/Places/Catalogue/Lamps.h"

#include <memory>
#include <set>
#include <string>

class TiXmlElement;

// An object of the game that stands in a place: a lamp, or a thing that may move.
struct PlacedThing
{
  std::string model;  // file
  std::string key;
  std::string layer;  // child layer, "" for always
  hkvVec3 position;
  float yaw = 0;
  int lightCount = 0;  // of the lights that follow in the place's list, these belong to it
  int firstLight = 0;
  float glow = 0;  // luminance of a lamp's bulbs
  const TiXmlElement* source = nullptr;
};

struct PlacedLight
{
  LightData light;
  std::string key;
  std::string layer;
  bool isNight = false;                  // from outside: stays on without power
  bool isOn = true;                      // at the start
  const TiXmlElement* source = nullptr;  // its components go to the game as they are
};

// Moonlight in the air behind a window.
struct PlacedShaft
{
  hkvVec3 light;
  hkvVec3 corners[4];  // of the window
  hkvVec3 color;
  float density;
};

// What a zone looks like, made from a readable file. See data/places.
class Place
{
public:
  // Null after a warning. Unknown names in the file cost a warning with their line, and the element.
  static std::unique_ptr<Place> Load(const std::string& path);
  ~Place();

  const std::string& GetZone() const { return m_Zone; }
  int firstId = 0;  // of the objects made from this file
  hkvVec3 low;      // of the zone's box
  hkvVec3 high;
  Shape shape;
  std::set<uint32_t> backdrop;  // triangles of the shape that show other rooms from outside
  std::vector<PlacedThing> things;
  std::vector<PlacedLight> lights;
  std::vector<PlacedShaft> shafts;

  // Mood
  hkvVec3 sky;                  // light from where there is nothing
  std::string grading;          // name of the colour table
  std::string scenes;           // that show this place in mirrors and polish
  std::string capturedCubeMap;  // name of the one that the game captures for metal and glass; "" for none
  std::vector<LightData> GetLights(bool isNight) const;  // that are on at the start, without other layers

private:
  friend class PlaceReader;
  Place();

  std::string m_Zone;
  std::unique_ptr<class TiXmlDocument> m_Document;
};

// Models that the level's own objects ask for by file name: "data/places/models.xml".
struct PlaceModel
{
  std::string fileName;
  const Part* part;
  PartOptions options;
  float turn;
  bool isLoose;  // it may tumble, so it has no painted shadow under it
};
std::vector<PlaceModel> LoadPlaceModels(const std::string& path);
