/*
 * Turns one place file into the files that the game loads for a zone, and separately builds the
 * models and textures that zones share. MakePlace loads and checks the place, bakes its light,
 * then writes static meshes, cube maps and light shafts. Along the way the objects gather in an
 * ObjectList in memory, and its text is written last, after the lamps and props have been added.
 * IDs are handed out in the order of the Add calls, so a change in that order renumbers the
 * objects. A failed write makes the result false, but many later steps still run.
 */
#include "Tools/Places/PlaceWriter.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Math/Bounds.h"
#include "Engine/Base/VString.h"
#include "Tools/Common/Parallel.h"
#include "Tools/Common/PictureFiles.h"
#include "Tools/Places/Baking/BakedLight.h"
#include "Tools/Places/Baking/Grading.h"
#include "Tools/Places/Baking/Sky.h"
#include "Tools/Places/Geometry/MeshLevels.h"
#include "Tools/Places/Geometry/ShapeMesh.h"
#include "Tools/Places/Place.h"
#include "Tools/Places/PlacementCheck.h"
#include "Tools/Textures/Noise.h"

#include <cmath>
#include <filesystem>
#include <map>
#include <sstream>

#include <tinyxml.h>

namespace
{
// Cm; approximate size of the pieces into which meshes are cut, so that invisible parts can be culled.
constexpr float kPieceSize = 900;

std::string Write(const hkvVec3& vector)
{
  // %g keeps six significant digits, so 12345.67 becomes 12345.7.
  return FormatString("%g/%g/%g", vector.x, vector.y, vector.z).AsChar();
}

// The objects of a zone in the form of the game's zone files.
class ObjectList
{
public:
  // IDs count up from the place's first ID, one for each call of Add.
  explicit ObjectList(const Place& place) : m_NextId(place.firstId), m_Zone(place.GetZone())
  {
    m_Root.SetAttribute("version", 1);
    m_Root.SetAttribute("zone", m_Zone.c_str());
  }

  // Returns the element inside the document, to which the caller adds further attributes,
  // properties and components. The list owns it, so the pointer must not outlive the list.
  TiXmlElement* Add(const char* className, const hkvVec3& position, const std::string& key = "",
                    const std::string& childLayer = "")
  {
    TiXmlElement object("Object");
    object.SetAttribute("class", className);
    object.SetAttribute("id", m_NextId++);
    // An object without a key gets no attribute at all, rather than an empty one.
    if (!key.empty())
      object.SetAttribute("key", key.c_str());
    object.SetAttribute("pos", Write(position).c_str());
    // InsertEndChild stores a copy and returns it. Changes made to the local element after this
    // line would be lost.
    return GetLayer(childLayer)->InsertEndChild(object)->ToElement();
  }
  // The ID given by the latest call of Add. Before the first call, it is one less than the place's
  // first ID.
  int GetLastId() const { return m_NextId - 1; }

  // Appends a property without looking for an older one, so setting the same name twice leaves two
  // entries.
  static void Set(TiXmlElement* parent, const char* name, const std::string& value)
  {
    TiXmlElement property("P");
    property.SetAttribute("n", name);
    property.SetAttribute("v", value.c_str());
    parent->InsertEndChild(property);
  }
  // Like Add, returns the stored copy, so that Set can fill it afterwards.
  static TiXmlElement* AddComponent(TiXmlElement* object, const char* className)
  {
    TiXmlElement component("Component");
    component.SetAttribute("class", className);
    return object->InsertEndChild(component)->ToElement();
  }

  // Prints from the root element, so the text has no XML declaration in front of it.
  std::string GetText() const
  {
    TiXmlPrinter printer;
    printer.SetIndent("  ");
    m_Root.Accept(&printer);
    return printer.Str();
  }
  void SetAmbient(const hkvVec3& color)  // colour in bytes for the objects that move through the zone
  {
    // Shares outside 0 to 1 are clamped first. 0.5 gives 127.5 + 0.5, which is 128 after rounding
    // down.
    const auto toByte = [](float share) { return std::floor(Clamp01(share) * 255 + 0.5f); };
    m_Root.SetAttribute("ambient", Write({toByte(color.x), toByte(color.y), toByte(color.z)}).c_str());
  }

private:
  // Creates a layer when its first object arrives, so layers stand in the file in order of first
  // use and an empty one doesn't appear. Objects without a child layer go to the layer named after
  // the zone; the child layer "x" of zone "z" is called "z_child_x".
  TiXmlElement* GetLayer(const std::string& childLayer)
  {
    // A reference to the slot in the map, which is null for a new name. Assigning to it below is
    // what registers the layer.
    TiXmlElement*& layer = m_Layers[childLayer];
    if (!layer)
    {
      TiXmlElement element("Layer");
      element.SetAttribute("name", (childLayer.empty() ? m_Zone : m_Zone + "_child_" + childLayer).c_str());
      layer = m_Root.InsertEndChild(element)->ToElement();
    }
    return layer;
  }

  int m_NextId;
  std::string m_Zone;
  TiXmlElement m_Root{"ZoneObjects"};
  // Points into the tree that m_Root owns.
  std::map<std::string, TiXmlElement*> m_Layers;
};

// Copies the children with this element name, including their attributes and contents, and renames
// each copy to "Component". The source must not be null.
void CopyComponents(const TiXmlElement* source, const char* elementName, TiXmlElement* object)
{
  for (const TiXmlElement* component = source->FirstChildElement(elementName); component;
       component = component->NextSiblingElement(elementName))
  {
    TiXmlElement copy(*component);
    copy.SetValue("Component");
    object->InsertEndChild(copy);
  }
}

// Returns yaw and pitch for an object whose x axis points in the direction.
std::string WriteDirection(const hkvVec3& direction)
{
  // The direction must have unit length, or the pitch is wrong. Pitch is positive downwards: (0,
  // 0, -1) gives yaw 0 and pitch 90. The clamp stops a rounding error just beyond 1 from turning
  // the arcsine into NaN.
  const float yaw = std::atan2(direction.y, direction.x) * kDegreesPerRadian,
              pitch = std::asin(std::clamp(-direction.z, -1.0f, 1.0f)) * kDegreesPerRadian;
  return Write({yaw, pitch, 0});
}

void AddShadow(TiXmlElement* object, const LightData& light)
{
  // The transition to shadow behind a caster must be slow compared with the steps between texels on a slanting floor.
  // Otherwise the blur of the shadow map gives no soft border.
  constexpr float kDepthScale = 0.05f, kDepthBias = 1.5f;  // per cm, cm
  TiXmlElement* shadow = ObjectList::AddComponent(
      object, light.kind == LightData::Point ? "VShadowMapComponentPoint" : "VShadowMapComponentSpotDir");
  ObjectList::Set(shadow, "ShadowMapSize", std::to_string(light.shadowSize));
  ObjectList::Set(shadow, "NearClip", FormatString("%g", light.shadowStart).AsChar());
  ObjectList::Set(shadow, "IsStatic", "FALSE");  // only the brightest few at the avatar are drawn in every frame
  ObjectList::Set(shadow, "FadeOutStart", "-1");
  // The scale per cm is multiplied by the reach of the light: a radius of 1000 cm gives 50.
  ObjectList::Set(shadow, "EsmDepthScale", FormatString("%g", kDepthScale * light.radius).AsChar());
  ObjectList::Set(shadow, "EsmDepthBias", FormatString("%g", kDepthBias).AsChar());
}

void AddLensFlare(TiXmlElement* object, const LightData& light)
{
  TiXmlElement* flare = ObjectList::AddComponent(object, "VaelerLensFlare");
  ObjectList::Set(flare, "LensFlareTexture", "Textures/effe/effe_lensflare1_diff.zct");
  ObjectList::Set(flare, "ScaleFactor", FormatString("%g", light.flareScale).AsChar());
  ObjectList::Set(flare, "Rotation", "0");
  // The flare is visible from much farther away than the light reaches.
  ObjectList::Set(flare, "RadiusOverwrite", "3000");
  ObjectList::Set(flare, "AngleOverwrite", "3600");  // the flare is visible from all sides
}

// Sets the glow of a lamp. The game multiplies the glow by the colour of the light whenever the light is switched. The
// multiplier gives the bulbs the wanted luminance.
void AddGlow(TiXmlElement* object, const PlacedLight& placed, float luminance)
{
  constexpr float kLowestLinearMultiplier = 0.8f;
  const hkvVec3 color = placed.light.color * placed.light.strength;
  // The weights turn the colour into its brightness as the eye sees it. A white light of strength
  // 2 has brightness 2, so a wanted luminance of 4 gives the multiplier 2. A wanted luminance of 1
  // would give 0.5, which is raised to 0.8, so such bulbs come out brighter than asked.
  const float multiplier = std::max(luminance / color.Dot({0.299f, 0.587f, 0.114f}), kLowestLinearMultiplier);
  TiXmlElement* glow = ObjectList::AddComponent(object, "LightGeometry");
  ObjectList::Set(glow, "Status", placed.isOn ? "TRUE" : "FALSE");
  ObjectList::Set(glow, "BaseColor", Write(color));
  ObjectList::Set(glow, "ColorMultiplierNew", FormatString("%.3g", multiplier).AsChar());
}

// Adds exactly one object to the list, which AddThings relies on when it reads the last ID.
void AddLight(ObjectList& objects, const PlacedLight& placed)
{
  const LightData& light = placed.light;
  TiXmlElement* object = objects.Add("VisLightSource_cl", light.position, placed.key, placed.layer);
  // Indexed by the kind of light, so the names must stand in the order of the enumerators.
  constexpr const char* kKinds[] = {"Point", "Spot", "Directional"};
  if (light.kind != LightData::Point)
    object->SetAttribute("ori", WriteDirection(light.direction).c_str());
  ObjectList::Set(object, "Type", kKinds[light.kind]);
  ObjectList::Set(object, "Radius", FormatString("%g", light.radius).AsChar());
  // Scales the colour so that its brightest channel is 255.
  const float brightest = std::max({light.color.x, light.color.y, light.color.z, 1e-3f});
  // The multiplier below takes back this scaling. Colour (0.5, 0.25, 0.1) with strength 2 becomes
  // 255/128/51 with multiplier 1. Using the full range of a byte keeps the hue accurate after
  // rounding. The lower limit of 0.001 avoids a division by zero for black.
  const hkvVec3 color = light.color * (255 / brightest);
  ObjectList::Set(object, "Color", Write({std::round(color.x), std::round(color.y), std::round(color.z)}));
  ObjectList::Set(object, "Multiplier", FormatString("%.4g", light.strength * brightest).AsChar());
  if (light.kind == LightData::Spot)
    ObjectList::Set(object, "Angle", FormatString("%g", light.angle).AsChar());
  // The corners of the clip box are passed on as the text of the place file. Lights without a
  // source, or without these attributes, get no such property.
  for (const auto& [attribute, property] : {std::pair("clipMin", "ClipMin"), std::pair("clipMax", "ClipMax")})
    if (const char* corner = placed.source ? placed.source->Attribute(attribute) : nullptr)
      ObjectList::Set(object, property, corner);
  if (!placed.isOn)
    ObjectList::Set(object, "On", "FALSE");
  if (light.shadowSize > 0)
    AddShadow(object, light);
  if (light.density > 0)
  {
    // Converts the density of the place file to the component's factor: 0.5 becomes 0.05.
    constexpr float kDensityOfLight = 0.1f;
    ObjectList::Set(ObjectList::AddComponent(object, "VolumetricSpotComponent"), "m_IntensityDensityFactor",
                    FormatString("%g", kDensityOfLight * light.density).AsChar());
  }
  if (light.flareScale > 0)
    AddLensFlare(object, light);
  // The separate element name keeps components for the light apart from those that AddThings
  // copies to the object itself.
  if (placed.source)
    CopyComponents(placed.source, "LightComponent", object);
}

void AddThings(ObjectList& objects, const Place& place)
{
  // From the index in the place's list of lights to the ID in the zone file. The lights must be
  // added before the things, because a lamp refers to its light by ID.
  std::map<int, int> lightIds;
  for (size_t i = 0; i < place.lights.size(); ++i)
  {
    AddLight(objects, place.lights[i]);
    lightIds[static_cast<int>(i)] = objects.GetLastId();
  }
  for (const PlacedThing& thing : place.things)
  {
    TiXmlElement* object = objects.Add("VisBaseEntity_cl", thing.position, thing.key, thing.layer);
    object->SetAttribute("model", thing.model.c_str());
    object->SetAttribute("ori", Write({thing.yaw, 0, 0}).c_str());
    if (thing.lightCount > 0)
    {
      // A lamp with several lights is linked to the first of them, and its glow takes colour and
      // initial state from that one too.
      object->SetAttribute("light", lightIds[thing.firstLight]);
      AddGlow(object, place.lights[static_cast<size_t>(thing.firstLight)], thing.glow);
    }
    CopyComponents(thing.source, "Component", object);
  }
}

// The name is relative to the data folder, which is also the form in which objects refer to their
// model.
bool WriteMesh(VMeshData mesh, const std::string& dataFolder, const std::string& name)
{
  return WriteDataFile(dataFolder + "/" + name, MakeMeshFile(mesh));
}

// Used both for writing the file and for the reference in the meshes, so the two can't drift
// apart.
std::string GetCubeMapName(const Place& place)
{
  return "Textures/cubemaps/muse/cm_" + place.GetZone() + ".dds";
}

hkvVec3 GetProbe(const Place& place)  // position from which the cube map shows the room
{
  // An absolute height, not one above the lower corner of the box: the floor is taken to lie at z
  // = 0, as in MakeShafts. The cube map is made from this point and the meshes carry it as
  // RoomProbe, so both must get it here.
  constexpr float kEyeHeight = 200;
  const hkvVec3 middle = (place.low + place.high) / 2;
  return {middle.x, middle.y, kEyeHeight};
}

// Puts reflections into the mesh. Opaque surfaces reflect their own room, wherever the camera is. If the game captures
// a cube map, metal and glass both use that one.
VMeshData PlaceInRoom(VMeshData mesh, const Place& place)
{
  // Each entry starts with a semicolon, because it is appended to whatever user data the submesh
  // already has.
  const auto write = [](const char* name, const hkvVec3& point) {
    return FormatString(";%s=%g,%g,%g", name, point.x, point.y, point.z);
  };
  constexpr uint8_t kOpaque = 0;
  for (VSubmeshData& submesh : mesh.submeshes)
  {
    // The surface is recognised by the first four letters of its name. Opaque metal can get both
    // entries, the captured cube map and that of the room, while transparent glass gets at most
    // the captured one.
    const bool isShiny = submesh.surfaceName.BeginsWith("meta") || submesh.surfaceName.BeginsWith("glas");
    if (isShiny && !place.capturedCubeMap.empty())
      submesh.userData += VString(";CapturedCubeMap=" + place.capturedCubeMap);
    if (submesh.transparency == kOpaque)
      submesh.userData += VString(";CubeMap=" + GetCubeMapName(place)) + write("RoomLow", place.low) +
                          write("RoomHigh", place.high) + write("RoomProbe", GetProbe(place));
  }
  return mesh;
}

// Writes the static surfaces in pieces, each with its part of the baked light.
bool WritePieces(const Place& place, const BakedLight& light, const std::string& dataFolder, ObjectList& objects)
{
  const Shape& shape = place.shape;
  // Real cells start at 0, so this key can't collide with one. It also sorts first in the map,
  // which makes the backdrop, if there is one, piece number 01.
  constexpr std::pair kBackdrop(-1, -1);
  std::map<std::pair<int, int>, std::vector<uint32_t>> pieces;
  const auto getPiece = [](float place, float low, float high)  // parts outside belong to the nearest piece
  {
    // The zone is divided evenly instead of in steps of exactly 900 cm. A width of 2000 gives 2.2,
    // rounded to 2 pieces of 1000 each; a zone narrower than 450 still gets one.
    const int count = std::max(1, static_cast<int>((high - low) / kPieceSize + 0.5f));
    return std::clamp(static_cast<int>((place - low) / (high - low) * static_cast<float>(count)), 0, count - 1);
  };
  for (uint32_t i = 0; i < shape.triangles.size(); ++i)
  {
    // Both triangles of a rectangle have the same box. In two pieces, whose levels of detail are simplified separately,
    // they would leave a gap along the diagonal.
    hkvAlignedBBox box;
    for (const uint32_t vertex : shape.triangles[i].vertices)
      box.ExpandToInclude(shape.vertices[vertex].position);
    const hkvVec3 center = box.GetCenter();
    // Height plays no part, so a piece reaches from the floor to the ceiling.
    const std::pair cell(getPiece(center.x, place.low.x, place.high.x), getPiece(center.y, place.low.y, place.high.y));
    pieces[place.backdrop.contains(i) ? kBackdrop : cell].push_back(i);
  }
  // One lightmap serves all pieces of the zone.
  const std::string lightmap = "Textures/ligh/ligh_" + place.GetZone() + ".dds";
  bool succeeded =
      WriteDataFile(dataFolder + "/" + lightmap, MakeDds(light.GetPixels(), light.GetWidth(), light.GetHeight()));
  int number = 0;
  for (const auto& [cell, triangles] : pieces)
  {
    // The map is sorted, so the same place gives the same numbers each time.
    const std::string model = FormatString("Assets/places/%s_%02i.model", place.GetZone().c_str(), ++number).AsChar();
    VMeshData mesh = PlaceInRoom(MakeMesh(shape, &triangles, &light), place);
    AddLevelsOfDetail(mesh);
    // Goes on after a failure, so that the other pieces are still written.
    succeeded &= WriteMesh(std::move(mesh), dataFolder, model);
    // The vertices are already in the coordinates of the zone, so the object needs no position of
    // its own.
    TiXmlElement* object = objects.Add("VisStaticMeshInstance_cl", {});
    object->SetAttribute("model", model.c_str());
    // The pieces are for display. Collision is left to the one solid mesh added after the loop.
    ObjectList::Set(object, "CollisionMask", "0");
    ObjectList::Set(object, "LightmapTexture", lightmap);
    if (cell == kBackdrop)
      ObjectList::Set(object, "Backdrop", "TRUE");
  }
  const std::string solid = "Assets/places/" + place.GetZone() + "_solid.model";
  objects.Add("VisStaticMeshInstance_cl", {})->SetAttribute("model", solid.c_str());
  // Skipped if an earlier write failed. The callback gives the solid mesh the kind of echo at each
  // point it asks about.
  return succeeded &&
         WriteMesh(MakeSolidMesh(shape, [&](const hkvVec3& point) { return place.GetEcho(point); }), dataFolder, solid);
}

// Makes the cube map that shows the room from its probe.
std::vector<uint8_t> MakeReflections(const Place& place, const BakedLight& light, bool areLampsOn)
{
  constexpr int kSide = 64, kRays = 16;
  constexpr float kGamma = 2.2f;
  // The faces follow the Direct3D order +x, -x, +y, -y, +z, -z, with the axes that this convention
  // gives to columns and rows. Changing either would show the room turned or mirrored.
  const struct
  {
    hkvVec3 forward, right, down;
  } kFaces[] = {{{1, 0, 0}, {0, 0, -1}, {0, -1, 0}}, {{-1, 0, 0}, {0, 0, 1}, {0, -1, 0}},
                {{0, 1, 0}, {1, 0, 0}, {0, 0, 1}},   {{0, -1, 0}, {1, 0, 0}, {0, 0, -1}},
                {{0, 0, 1}, {1, 0, 0}, {0, -1, 0}},  {{0, 0, -1}, {-1, 0, 0}, {0, -1, 0}}};
  const hkvVec3 eye = GetProbe(place);
  // One buffer for each face, so the parallel tasks don't write to the same vector.
  std::vector<std::vector<uint8_t>> faces(std::size(kFaces));
  ForEachInParallel(static_cast<int>(faces.size()), [&](int number) {
    const auto& face = kFaces[number];
    for (int i = 0; i < kSide * kSide; ++i)
    {
      hkvVec3 color;
      for (int ray = 0; ray < kRays; ++ray)  // several rays for each pixel, so that thin objects don't fill it
      {
        // Maps a column or row to the range from -1 to 1 across the face, where step 32 of 64
        // starts at 0. The random offset moves each ray within its pixel, and the seeds 1 and 2
        // tell the two axes apart.
        const auto getPlace = [&](int step, int seed) {
          return (static_cast<float>(step) + Random(i, ray, seed)) / kSide * 2 - 1;
        };
        const hkvVec3 direction =
            face.forward + face.right * getPlace(i % kSide, 1) + face.down * getPlace(i / kSide, 2);
        const hkvVec3 seen = light.GetView(eye, direction.GetNormalized(), areLampsOn);
        // Limits each ray before averaging: (4, 2, 1) counts as (1, 0.5, 0.25), so one very bright
        // ray can't outweigh the other 15.
        color += seen / std::max({seen.x, seen.y, seen.z, 1.0f}) / kRays;  // bright windows keep their hue
      }
      // The fourth channel is alpha, which becomes 255. The others are gamma-encoded: 0.5 is
      // stored as 186.
      for (const float channel : {color.x, color.y, color.z, 1.0f})
        faces[static_cast<size_t>(number)].push_back(
            static_cast<uint8_t>(255 * std::pow(Clamp01(channel), 1 / kGamma) + 0.5f));
    }
  });
  return MakeCubeDds(faces, kSide);
}

// Writes the cube maps of the room, and those of the scenes that it stands for. Glass reflects the scene without lamps
// ("_night"), because in a dark room, the reflections of lamps that are out would be the brightest things to be seen.
bool WriteReflections(const Place& place, const BakedLight& light, const std::string& dataFolder)
{
  const std::vector<uint8_t> lit = MakeReflections(place, light, true);
  bool succeeded = WriteDataFile(dataFolder + "/" + GetCubeMapName(place), lit);
  // Leaves before the second, equally long rendering, since the night version is written for
  // scenes alone.
  if (place.scenes.empty())
    return succeeded;
  const std::vector<uint8_t> night = MakeReflections(place, light, false);
  // The names are separated by white space.
  std::istringstream scenes(place.scenes);
  for (std::string scene; scenes >> scene;)
  {
    const std::string path = dataFolder + "/Textures/cubemaps/" + scene + "/cm_" + scene;
    succeeded &= WriteDataFile(path + ".dds", lit) && WriteDataFile(path + "_night.dds", night);
  }
  return succeeded;
}

// Makes the planes around the beam behind a window: its four sides, the window and the floor. Their normals point
// outwards.
VMeshData MakeShafts(const Place& place)
{
  // There must be at least one shaft, because the code below takes the first submesh and divides
  // by the number of shafts. MakePlace checks this.
  Shape shape;
  std::vector<std::string> userData;
  for (const PlacedShaft& shaft : place.shafts)
  {
    hkvVec3 onFloor[4];
    for (int i = 0; i < 4; ++i)
    {
      const hkvVec3 way = shaft.corners[i] - shaft.light;
      // Extends the ray from the light through the corner down to z = 0. With the light at 500 and
      // the corner at 200, the factor is 500 / 300, which ends at 500 - 500 = 0. The limit of -1
      // prevents a division by zero for a corner level with the light.
      onFloor[i] = shaft.light + way * (-shaft.light.z / std::min(way.z, -1.0f));
    }
    std::string text =
        FormatString("ShaftColor=%.3f,%.3f,%.3f,%.3f", shaft.color.x, shaft.color.y, shaft.color.z, shaft.density)
            .AsChar();
    // The mean of opposite corners at both ends lies inside the beam, so addPlane can tell inside
    // from outside.
    const hkvVec3 center = (shaft.corners[0] + shaft.corners[2] + onFloor[0] + onFloor[2]) / 4;
    int plane = 0;
    const auto addPlane = [&](const hkvVec3& a, const hkvVec3& b, const hkvVec3& c) {
      hkvVec3 normal = (b - a).Cross(c - a).GetNormalized();
      // A normal that points towards the centre is flipped, so the winding of the corners doesn't
      // matter.
      if (normal.Dot(center - a) > 0)
        normal = -normal;
      // The fourth number makes normal * point + number negative inside the beam. A plane at x =
      // 100 with normal (1, 0, 0) gets -100, and a point at x = 50 gives -50. Planes 0 to 3 are
      // the sides, 4 is the window and 5 the floor.
      text += FormatString(";ShaftPlane%i=%.4f,%.4f,%.4f,%.1f", plane++, normal.x, normal.y, normal.z, -normal.Dot(a))
                  .AsChar();
      return normal;
    };
    const auto addFace = [&](const hkvVec3& a, const hkvVec3& b, const hkvVec3& c, const hkvVec3& d) {
      const hkvVec3 normal = addPlane(a, b, c);
      // The corners come in order around the face, but the grid takes rows of two, so d goes
      // before c.
      shape.Grid(Finish::Shaft, 2, {{a, normal, {}}, {b, normal, {}}, {d, normal, {}}, {c, normal, {}}});
    };
    // Each side joins two neighbouring corners, and the last one wraps round to corner 0. The
    // corners must therefore be listed in order around the window.
    for (int i = 0; i < 4; ++i)
      addFace(shaft.corners[i], shaft.corners[(i + 1) % 4], onFloor[(i + 1) % 4], onFloor[i]);
    addFace(shaft.corners[0], shaft.corners[1], shaft.corners[2], shaft.corners[3]);
    addFace(onFloor[0], onFloor[1], onFloor[2], onFloor[3]);
    userData.push_back(text);
  }
  VMeshData mesh = MakeMesh(shape);
  // All faces belong to one submesh, but each beam needs a submesh of its own.
  const VSubmeshData common = mesh.submeshes.front();
  mesh.submeshes.assign(userData.size(), common);
  // Each shaft adds the same six faces, so the indices split evenly: 72 indices for two shafts
  // give 36 each. This relies on the mesh keeping the faces in the order in which they were added.
  const uint32_t indicesOfShaft = common.indexCount / static_cast<uint32_t>(userData.size());
  for (size_t i = 0; i < userData.size(); ++i)
  {
    mesh.submeshes[i].userData = userData[i].c_str();
    mesh.submeshes[i].firstIndex = static_cast<uint32_t>(i) * indicesOfShaft;
    mesh.submeshes[i].indexCount = indicesOfShaft;
  }
  return mesh;
}

bool WriteText(const std::string& path, const std::string& text)
{
  // Passes the bytes of the text without a terminating zero.
  return WriteDataFile(path, {reinterpret_cast<const uint8_t*>(text.data()), text.size()});
}
}

bool MakePlace(const std::string& placeFile, const std::string& dataFolder, const std::string& objectFolder)
{
  // The place must live until the end, because things and lights point to XML elements that are
  // copied as late as AddThings.
  const std::unique_ptr<Place> place = Place::Load(placeFile);
  // Nothing has been written at this point, so a place that fails the check leaves existing files
  // alone.
  if (!place || !CheckPlacement(*place))
    return false;
  // GetLights leaves out lights that start switched off or belong to a child layer, so these don't
  // enter the baked light.
  const BakedLight light({place->shape, place->GetLights(false), place->GetLights(true), place->sky});
  ObjectList objects(*place);
  // The cube maps are skipped if a piece, the lightmap or the solid mesh couldn't be written.
  bool succeeded = WritePieces(*place, light, dataFolder, objects) && WriteReflections(*place, light, dataFolder);
  if (!place->shafts.empty())
  {
    const std::string model = "Assets/places/" + place->GetZone() + "_shafts.model";
    succeeded &= WriteMesh(MakeShafts(*place), dataFolder, model);
    TiXmlElement* object = objects.Add("VisStaticMeshInstance_cl", {});
    object->SetAttribute("model", model.c_str());
    ObjectList::Set(object, "CollisionMask", "0");
  }
  AddThings(objects, *place);
  objects.SetAmbient(light.GetMeanNear(250));
  // The text is written first and the earlier result is tested afterwards, so the zone file
  // appears even if a mesh or texture failed. SetAmbient and all calls of Add must come before
  // this.
  return WriteText(objectFolder + "/" + place->GetZone() + ".objects", objects.GetText()) && succeeded;
}

// Depends on no single zone. A failure in one file doesn't stop the rest, but makes the result
// false.
bool MakeSharedFiles(const std::string& placesFolder, const std::string& dataFolder)
{
  bool succeeded = true;
  for (const LampKind& kind : GetLampKinds())
  {
    Shape shape;
    kind.build(shape);
    VMeshData mesh = MakeMesh(shape);
    AddLevelsOfDetail(mesh);
    succeeded &= WriteMesh(std::move(mesh), dataFolder, "Assets/lamp/lamp_" + std::string(kind.name) + ".model");
  }
  for (const PlaceModel& model : LoadPlaceModels(placesFolder + "/models.xml"))
  {
    Shape shape;
    shape.At({}, model.turn, [&] { model.part->build(shape, model.options); });
    // Must come before MakeMesh, or the painted shadow would become part of the model and tip over
    // with it.
    if (model.isLoose)
      std::erase_if(shape.triangles,
                    [](const ShapeTriangle& triangle) { return triangle.finish == Finish::SoftShadow; });
    VMeshData mesh = MakeMesh(shape);
    AddLevelsOfDetail(mesh);
    succeeded &= WriteMesh(std::move(mesh), dataFolder, model.fileName);
  }
  VMeshData sky = MakeNightSky();
  succeeded &= WriteMesh(std::move(sky), dataFolder, "Assets/skyb/skyb_night.model");
  succeeded &= WriteDataFile(dataFolder + "/" + kNightSkyTexture, PaintNightSky());
  // Each grading becomes a volume texture under its own name.
  for (const Grading& grading : MakeGradings())
    succeeded &=
        WriteDataFile(dataFolder + "/Textures/" + grading.name + ".dds", MakeVolumeDds(grading.pixels, kGradingSide));
  return succeeded;
}
