#pragma once

#include "Engine/Base/Math/Bounds.h"
#include "Tools/Places/Catalogue/Lamps.h"

#include <memory>
#include <set>
#include <string>

class TiXmlElement;

// A game object in a room: a lamp, or a prop that may move.
struct PlacedThing
{
  std::string model;  // file name
  std::string key;
  std::string layer;  // child layer; "" if it is always present
  hkvVec3 position;
  float yaw = 0;
  int lightCount = 0;  // number of lights that belong to this object; they follow each other in the room's list
  int firstLight = 0;
  float glow = 0;  // luminance of a lamp's bulbs
  const TiXmlElement* source = nullptr;
};

struct PlacedLight
{
  LightData light;
  std::string key;
  std::string layer;
  bool isNight = false;                  // outdoor light, which stays on without power
  bool isOn = true;                      // initial state
  const TiXmlElement* source = nullptr;  // its components are copied to the zone file unchanged
};

// A shaft of moonlight behind a window.
struct PlacedShaft
{
  hkvVec3 light;
  hkvVec3 corners[4];  // corners of the window
  hkvVec3 color;
  float density;
};

// A room that sounds different from the rest of its place.
struct EchoingRoom
{
  hkvAlignedBBox box;
  std::string echo;
};

// A catalogue part that stands in a room.
struct PlacedPart
{
  const Part* part;
  const TiXmlElement* source;
  uint32_t firstTriangle;
  uint32_t triangleCount;
};

// The geometry, lights and mood of one zone, built from a file in data/places.
class Place
{
public:
  // Warns and returns null on failure. An element with an unknown name is skipped with a warning.
  static std::unique_ptr<Place> Load(const std::string& path);
  ~Place();

  const std::string& GetZone() const { return m_Zone; }
  int firstId = 0;  // the first ID for objects generated from this file
  hkvVec3 low;      // lower corner of the zone's box
  hkvVec3 high;
  Shape shape;
  std::set<uint32_t> backdrop;  // triangles of the shape that show other rooms from outside
  std::vector<PlacedPart> parts;
  std::vector<PlacedThing> things;
  std::vector<PlacedLight> lights;
  std::vector<PlacedShaft> shafts;

  // Sound
  std::string echo;  // kind of room, which names the reverb: "outs", "room", "hall", "corr", "stai" or "bath"
  std::vector<EchoingRoom> echoingRooms;
  const std::string& GetEcho(const hkvVec3& point) const;

  // Mood
  hkvVec3 sky;                  // light of rays that hit nothing
  std::string grading;          // name of the colour table
  std::string scenes;           // scenes that use this room for their reflection cube map
  std::string capturedCubeMap;  // name of the cube map that the game captures for metal and glass; "" for none
  std::vector<LightData> GetLights(bool isNight) const;  // lights that are initially on, and in no child layer

private:
  friend class PlaceReader;
  Place();

  std::string m_Zone;
  std::unique_ptr<class TiXmlDocument> m_Document;
};

// A model from "data/places/models.xml", which level objects refer to by file name.
struct PlaceModel
{
  std::string fileName;
  const Part* part;
  PartOptions options;
  float turn;
  bool isLoose;  // the object may fall over, so it has no painted shadow
};
std::vector<PlaceModel> LoadPlaceModels(const std::string& path);
