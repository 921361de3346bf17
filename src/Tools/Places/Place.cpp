/*
 * Reads a place file into a Place and answers questions about its echoes and lights. Place::Load
 * keeps the XML document in the Place, since the parts, things and lights refer to its elements,
 * and lets a PlaceReader go through the root. The reader chooses a method for each element by
 * name; a group changes the frame of the shape and reads its content in the same way. Geometry is
 * added in the current frame, whereas things get their world position and yaw when they are read.
 * Unknown names cause a warning and reading continues.
 */
#include "Tools/Places/Place.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/XmlNumbers.h"
#include "Tools/Places/Walls.h"
#include "Tools/Textures/Noise.h"

#include <cmath>
#include <filesystem>

namespace
{
constexpr float kHalfWall = 15;  // distance from the line between two rooms to the face of the wall

// Reads attributes by name. Missing attributes keep the given value.
class Attributes
{
public:
  explicit Attributes(const TiXmlElement* element) : m_Element(element) {}

  std::string GetText(const char* name, const char* otherwise = "") const
  {
    const char* text = m_Element->Attribute(name);
    return text ? text : otherwise;
  }
  float GetNumber(const char* name, float otherwise = 0) const
  {
    // The parameter is a copy that serves as the target, so it still holds the default if there is
    // no such attribute.
    ReadXmlAttribute(*m_Element, name, otherwise);
    return otherwise;
  }
  hkvVec3 GetVector(const char* name, const hkvVec3& otherwise = {}) const  // reads "x/y/z"; missing parts are 0
  {
    if (!Has(name))
      return otherwise;
    std::vector<float> numbers = ReadXmlNumbers(*m_Element, name, m_Element->Attribute(name), "/");
    // Fills up missing parts and drops surplus ones: "5/2" becomes 5, 2, 0.
    numbers.resize(3);
    return {numbers[0], numbers[1], numbers[2]};
  }
  hkvVec3 GetColor(const char* name) const  // reads bytes, or numbers from 0 to 1 if all are small
  {
    const hkvVec3 color = GetVector(name, {1, 1, 1});
    // The largest part decides for all three: "255/51/0" becomes 1, 0.2, 0, while "1/0.5/0" stays
    // as it is. The limit of 2 leaves room for numbers a little above 1. Without the attribute the
    // colour is white.
    return std::max({color.x, color.y, color.z}) > 2 ? color / 255 : color;
  }
  bool Has(const char* name) const { return m_Element->Attribute(name) != nullptr; }

private:
  const TiXmlElement* m_Element;
};

void Warn(const TiXmlElement* element, const char* what, const std::string& value)
{
  // TinyXML keeps the path of a loaded file as the document's value.
  VisError_cl::Warning("Place: %s:%i: %s \"%s\" is not known", element->GetDocument()->Value(), element->Row(), what,
                       value.c_str());
}

// A missing attribute gives the default silently, an unknown name gives it with a warning. Callers
// pass Finish::Count as the default where having no finish is allowed, and test for it.
Finish ReadFinish(const TiXmlElement* element, const char* name, Finish otherwise)
{
  const std::string text = Attributes(element).GetText(name);
  if (text.empty())
    return otherwise;
  const Finish finish = FindFinish(text);
  if (finish != Finish::Count)
    return finish;
  Warn(element, "finish", text);
  return otherwise;
}

// Reads the kind of room. Without one, the room sounds like a small chamber.
std::string ReadEcho(const TiXmlElement* element)
{
  constexpr std::string_view kKinds[] = {"outs", "room", "hall", "corr", "stai", "bath"};
  const std::string echo = Attributes(element).GetText("echo", "room");
  // An unknown kind is reported but still returned, so it ends up in the data.
  if (std::ranges::find(kKinds, echo) == std::end(kKinds))
    Warn(element, "echo", echo);
  return echo;
}

PartOptions ReadOptions(const Attributes& attributes)
{
  return {static_cast<int>(attributes.GetNumber("variant")), attributes.GetVector("size")};
}

// Returns null after a warning if the part is not known; callers then skip the element.
const Part* ReadPart(const TiXmlElement* element)
{
  const std::string name = Attributes(element).GetText("part");
  const Part* part = FindPart(name);
  if (!part)
    Warn(element, "part", name);
  return part;
}

bool LoadDocument(TiXmlDocument& document, const std::string& path)
{
  if (document.LoadFile(path.c_str()) && document.RootElement())
    return true;
  VisError_cl::Warning("Place: %s:%i: %s", path.c_str(), document.ErrorRow(), document.ErrorDesc());
  return false;
}
}

// Converts the elements of a file into shapes and lists.
class PlaceReader
{
public:
  explicit PlaceReader(Place& place) : m_Place(place) {}

  void Read(const TiXmlElement* root)
  {
    // A new kind of element needs a row here and a method with this signature. Openings and posts
    // are missing because the methods of their parent elements read them.
    const struct
    {
      std::string_view name;
      void (PlaceReader::*read)(const TiXmlElement* element);
    } kElements[] = {{"Room", &PlaceReader::ReadRoom},       {"Wall", &PlaceReader::ReadWall},
                     {"Surface", &PlaceReader::ReadSurface}, {"Put", &PlaceReader::ReadPut},
                     {"Thing", &PlaceReader::ReadThing},     {"Lamp", &PlaceReader::ReadLamp},
                     {"Light", &PlaceReader::ReadLight},     {"Group", &PlaceReader::ReadGroup},
                     {"Beam", &PlaceReader::ReadBeam},       {"Ropes", &PlaceReader::ReadRopes}};
    for (const TiXmlElement* element = root->FirstChildElement(); element; element = element->NextSiblingElement())
    {
      const auto row = std::ranges::find(kElements, std::string_view(element->Value()),
                                         [](const auto& entry) { return entry.name; });
      if (row == std::end(kElements))
        Warn(element, "element", element->Value());
      else
        (this->*row->read)(element);
    }
  }

private:
  // Calls the function for each repetition of the element.
  void ForEachPlace(const Attributes& attributes, const std::function<void(const hkvVec3& at, int index)>& function)
  {
    // With a step of "100/0/0" and a count of 3, an element at the origin is placed at 0, 100 and
    // 200. A count of 0 places nothing.
    const hkvVec3 at = attributes.GetVector("at"), step = attributes.GetVector("step");
    const int count = static_cast<int>(attributes.GetNumber("count", 1));
    for (int i = 0; i < count; ++i)
      function(at + step * static_cast<float>(i), i);
  }

  // Reads the openings of a wall. Their positions are in the world coordinate along which the wall runs.
  std::vector<WallOpening> ReadOpenings(const TiXmlElement* parent, const char* side, const hkvVec3& left,
                                        const hkvVec3& right)
  {
    const hkvVec3 way = right - left;
    // The wall is taken to run along x or y, whichever it covers more of.
    const int axis = std::fabs(way.x) > std::fabs(way.y) ? 0 : 1;
    std::vector<WallOpening> openings;
    for (const TiXmlElement* element = parent->FirstChildElement("Opening"); element;
         element = element->NextSiblingElement("Opening"))
    {
      const Attributes attributes(element);
      // A room has four walls, so each opening names its side. For a single wall the side is null
      // and all openings belong to it.
      if (side && attributes.GetText("wall") != side)
        continue;
      // Turns the coordinates into distances from the wall's left end, whichever way it runs. If
      // the left end is at 500 and the wall runs down to 100, an opening from 200 to 300 gets the
      // distances 300 and 200, which are then sorted into left 200 and right 300.
      const float from = std::fabs(attributes.GetNumber("from") - left[axis]),
                  to = std::fabs(attributes.GetNumber("to") - left[axis]);
      WallOpening opening;
      opening.left = std::min(from, to);
      opening.right = std::max(from, to);
      opening.bottom = attributes.GetNumber("bottom");
      opening.top = attributes.GetNumber("top");
      opening.isArched = attributes.GetNumber("arched") != 0;
      opening.frame = ReadFinish(element, "frame", Finish::Oak);
      // Finish::Count stands for an opening without a pane.
      opening.pane = ReadFinish(element, "pane", Finish::Count);
      opening.depth = attributes.GetNumber("depth", kHalfWall);
      openings.push_back(opening);
    }
    return openings;
  }

  void AddWallBetween(const TiXmlElement* element, const std::string& styleName, const hkvVec3& left,
                      const hkvVec3& right, float height, std::vector<WallOpening> openings)
  {
    const WallStyle* style = FindWallStyle(styleName);
    if (!style)
      return Warn(element, "wall style", styleName);
    // Puts the origin in the left corner, with x along the wall and z up. As left and right are
    // seen from the room, y points away from it: for the north wall, x is 1/0/0 and y is 0/1/0.
    const hkvVec3 x = (right - left).GetNormalized();
    m_Place.shape.InFrame(left, x, hkvVec3(0, 0, 1).Cross(x), {0, 0, 1},
                          [&] { AddWall(m_Place.shape, *style, left.GetDistanceTo(right), height, openings); });
  }

  void ReadRoom(const TiXmlElement* element)
  {
    const Attributes attributes(element);
    // Uses the whole box up to the middle of the walls, so that points in a doorway are covered.
    // Rooms without the attribute are not listed, and GetEcho falls back to the echo of the place
    // for them.
    if (attributes.Has("echo"))
      m_Place.echoingRooms.push_back({{attributes.GetVector("min"), attributes.GetVector("max")}, ReadEcho(element)});
    // The file gives the lines between rooms. A room from 0 to 400 has its wall faces at 15 and
    // 385, and the next room's first face is at 415, which leaves 30 for the wall.
    const hkvVec3 low = attributes.GetVector("min") + hkvVec3(kHalfWall, kHalfWall, 0),
                  high = attributes.GetVector("max") - hkvVec3(kHalfWall, kHalfWall, 0);
    const hkvVec3 corners[] = {{low.x, low.y, 0}, {low.x, high.y, 0}, {high.x, high.y, 0}, {high.x, low.y, 0}};
    const struct
    {
      const char* side;
      int left;  // indices of the corners, as seen from inside
      int right;
    } kWalls[] = {{"west", 0, 1}, {"north", 1, 2}, {"east", 2, 3}, {"south", 3, 0}};
    for (const auto& wall : kWalls)
    {
      // An attribute such as "west" replaces the common style in "walls" for that side, and "none"
      // leaves the side open.
      const std::string style = attributes.GetText(wall.side, attributes.GetText("walls").c_str());
      if (style == "none")
        continue;
      std::vector<WallOpening> openings = ReadOpenings(element, wall.side, corners[wall.left], corners[wall.right]);
      // An attribute such as "height_west" can make one wall higher or lower than the room.
      AddWallBetween(element, style, corners[wall.left], corners[wall.right],
                     attributes.GetNumber(("height_" + std::string(wall.side)).c_str(), high.z - low.z),
                     std::move(openings));
    }
    const hkvVec3 x(high.x - low.x, 0, 0), y(0, high.y - low.y, 0);
    // The floor reaches under the walls, so that it meets the floor of the next room in the doorways.
    const hkvVec3 margin(kHalfWall, kHalfWall, 0);
    const Finish floor = ReadFinish(element, "floor", Finish::Stone),
                 ceiling = ReadFinish(element, "ceiling", Finish::Count);
    // The margins bring the floor back to the full size in the file: 370 between the faces and 30
    // more make 400, so neighbouring floors touch without overlapping.
    m_Place.shape.Rectangle(floor, low - margin, x + hkvVec3(2 * kHalfWall, 0, 0), y + hkvVec3(0, 2 * kHalfWall, 0));
    m_Place.shape.SolidRectangle(floor, low - margin, x + hkvVec3(2 * kHalfWall, 0, 0),
                                 y + hkvVec3(0, 2 * kHalfWall, 0));
    if (ceiling != Finish::Count)
    {
      // Starts at the far edge and runs back along y, which turns the visible side down into the
      // room.
      m_Place.shape.Rectangle(ceiling, {low.x, high.y, high.z}, x, -y);
      m_Place.shape.SolidRectangle(ceiling, {low.x, high.y, high.z}, x, -y);
      // The ceiling is thick, so that its upper side keeps the moonlight out.
      constexpr float kThickness = 30;
      // This upper side lies 30 above the ceiling and covers the walls as well. It is added as a
      // drawn surface without a collision rectangle.
      m_Place.shape.Rectangle(Finish::Slate, low - margin + hkvVec3(0, 0, high.z - low.z + kThickness),
                              x + hkvVec3(2 * kHalfWall, 0, 0), y + hkvVec3(0, 2 * kHalfWall, 0));
    }
  }

  void ReadWall(const TiXmlElement* element)
  {
    const Attributes attributes(element);
    const hkvVec3 left = attributes.GetVector("left"), right = attributes.GetVector("right");
    AddWallBetween(element, attributes.GetText("style"), left, right, attributes.GetNumber("height"),
                   ReadOpenings(element, nullptr, left, right));
  }

  // A plain rectangle; it is visible from the side where its corners are anticlockwise.
  void ReadSurface(const TiXmlElement* element)
  {
    const Attributes attributes(element);
    const hkvVec3 at = attributes.GetVector("at"), right = attributes.GetVector("right"),
                  up = attributes.GetVector("up");
    const Finish finish = ReadFinish(element, "finish", Finish::Stone);
    m_Place.shape.Rectangle(finish, at, right, up);
    // Surfaces are just visible unless the file asks for collision.
    if (attributes.GetNumber("solid") != 0)
      m_Place.shape.SolidRectangle(finish, at, right, up);
  }

  void ReadPut(const TiXmlElement* element)
  {
    const Attributes attributes(element);
    const Part* part = ReadPart(element);
    if (!part)
      return;
    PartOptions options = ReadOptions(attributes);
    const int firstVariant = options.variant;
    const size_t firstTriangle = m_Place.shape.triangles.size();
    // Repetitions differ in their variant: a first variant of 2 and a count of 3 build variants 2,
    // 3 and 4.
    ForEachPlace(attributes, [&](const hkvVec3& at, int index) {
      options.variant = firstVariant + index;
      // Parts append their triangles, so the size before and after building gives the range that
      // belongs to this piece. Nothing may reorder the triangles later without updating these
      // ranges.
      const auto first = static_cast<uint32_t>(m_Place.shape.triangles.size());
      m_Place.shape.At(at, attributes.GetNumber("turn"), [&] { part->build(m_Place.shape, options); });
      m_Place.parts.push_back({part, element, first, static_cast<uint32_t>(m_Place.shape.triangles.size()) - first});
    });
    // Marks the triangles of all repetitions, from the size noted before the first one.
    if (attributes.GetNumber("backdrop") != 0)
      for (size_t i = firstTriangle; i < m_Place.shape.triangles.size(); ++i)
        m_Place.backdrop.insert(static_cast<uint32_t>(i));
  }

  void ReadGroup(const TiXmlElement* element)  // the content's positions are relative to the group
  {
    const Attributes attributes(element);
    // The shape turns positions and geometry by itself, but the yaw of things is a plain number
    // and has to be summed here. A group turned by 30 inside one turned by 90 gives 120;
    // afterwards the outer value returns, so that following elements are not turned.
    const float outerYaw = m_Yaw;
    m_Yaw += attributes.GetNumber("turn");
    m_Place.shape.At(attributes.GetVector("at"), attributes.GetNumber("turn"), [&] { Read(element); });
    m_Yaw = outerYaw;
  }

  void ReadRopes(const TiXmlElement* element)  // posts at the points, with ropes between neighbours except after "gap"
  {
    const Attributes attributes(element);
    const Part *post = FindPart("post"), *rope = FindPart("rope");
    std::vector<hkvVec3> points;
    for (const TiXmlElement* point = element->FirstChildElement("Post"); point;
         point = point->NextSiblingElement("Post"))
      points.push_back(Attributes(point).GetVector("at"));
    // The default of -1 matches no post, so the ropes form a closed ring. With 4 posts, a gap of 3
    // leaves out the rope from the last post to the first.
    const int gap = static_cast<int>(attributes.GetNumber("gap", -1));
    for (size_t i = 0; i < points.size(); ++i)
      m_Place.shape.At(points[i], 0, [&] {
        post->build(m_Place.shape, {});
        // The rope starts at its post and gets the vector to the next one as its size; the
        // remainder leads from the last post back to the first.
        if (static_cast<int>(i) != gap)
          rope->build(m_Place.shape, {0, points[(i + 1) % points.size()] - points[i]});
      });
  }

  void ReadThing(const TiXmlElement* element)
  {
    const Attributes attributes(element);
    ForEachPlace(attributes, [&](const hkvVec3& at, int) {
      PlacedThing thing;
      thing.model = attributes.GetText("model");
      thing.key = attributes.GetText("key");
      thing.layer = attributes.GetText("layer");
      // The position includes all groups around the element, as the yaw does through m_Yaw.
      thing.position = m_Place.shape.ToWorld(at);
      thing.yaw = m_Yaw + attributes.GetNumber("turn");
      thing.source = element;
      m_Place.things.push_back(thing);
    });
  }

  void ReadLamp(const TiXmlElement* element)
  {
    const Attributes attributes(element);
    const LampKind* kind = FindLampKind(attributes.GetText("kind"));
    if (!kind)
      return Warn(element, "lamp", attributes.GetText("kind"));
    // Built once in its own frame, then added to the shape at each repetition.
    Shape body;
    kind->build(body);
    ForEachPlace(attributes, [&](const hkvVec3& at, int) {
      PlacedThing thing;
      thing.model = "Assets/lamp/lamp_" + std::string(kind->name) + ".model";
      thing.key = attributes.GetText("key");
      thing.layer = attributes.GetText("layer");
      thing.position = m_Place.shape.ToWorld(at);
      thing.yaw = m_Yaw + attributes.GetNumber("turn");
      // Must be noted before this lamp's lights are appended. If there are 5 lights already and
      // the lamp has 2, it owns the lights 5 and 6.
      thing.firstLight = static_cast<int>(m_Place.lights.size());
      thing.lightCount = static_cast<int>(kind->lights.size());
      thing.glow = kind->glow;
      thing.source = element;
      m_Place.things.push_back(thing);
      // Inside this frame, ToWorld also applies the position and turn of the lamp, which the
      // lights of its kind need. The thing's own position was converted outside, where "at" is
      // still relative to the group.
      m_Place.shape.At(at, attributes.GetNumber("turn"), [&] {
        m_Place.shape.AddSolidOf(body);
        // Copies the light, as the kind is shared by all lamps and must keep its own values.
        for (LightData light : kind->lights)
        {
          light.position = m_Place.shape.ToWorld(light.position);
          // A direction is turned but not moved, unlike the position.
          light.direction = m_Place.shape.TurnToWorld(light.direction);
          // For a lamp on the wall to a room that may be dark. Without shadows, it shines through the wall.
          light.shadowSize = static_cast<int>(attributes.GetNumber("shadow", static_cast<float>(light.shadowSize)));
          m_Place.lights.push_back({light, thing.key, thing.layer, false, true, element});
        }
        if (attributes.Has("cord"))  // the cord leads up to the ceiling
          FindPart("cord")->build(m_Place.shape, {0, {0, 0, attributes.GetNumber("cord")}});
      });
    });
  }

  LightData ReadLightData(const Attributes& attributes)
  {
    LightData light;
    light.position = m_Place.shape.ToWorld(attributes.GetVector("at"));
    // The file gives a point to shine at, which goes through the same frame as the position before
    // the direction is taken from the two.
    light.direction = (m_Place.shape.ToWorld(attributes.GetVector("toward")) - light.position).GetNormalized();
    light.color = attributes.GetColor("color");
    light.radius = attributes.GetNumber("radius", 500);
    light.strength = attributes.GetNumber("strength", 1);
    light.angle = attributes.GetNumber("angle");
    light.shadowSize = static_cast<int>(attributes.GetNumber("shadow"));
    // Passes the current value as the default, so the preset of LightData stays if the file says
    // nothing.
    light.shadowStart = attributes.GetNumber("shadowStart", light.shadowStart);
    light.kind = attributes.Has("angle") ? LightData::Spot : LightData::Point;
    // Comes last because a direction makes the light a sun even if there is an angle, and replaces
    // the direction and radius set above.
    if (attributes.Has("direction"))
    {
      light.kind = LightData::Sun;
      light.direction = attributes.GetVector("direction").GetNormalized();
      light.radius = 100000;
    }
    return light;
  }

  void ReadLight(const TiXmlElement* element)
  {
    const Attributes attributes(element);
    ForEachPlace(attributes, [&](const hkvVec3& at, int) {
      LightData light = ReadLightData(attributes);
      // Replaces the position for this repetition. The direction still comes from the element's
      // own position, so repeated spotlights shine in parallel.
      light.position = m_Place.shape.ToWorld(at);
      m_Place.lights.push_back({light, attributes.GetText("key"), attributes.GetText("layer"),
                                attributes.GetNumber("night") != 0, attributes.GetNumber("on", 1) != 0, element});
    });
  }

  void ReadBeam(
      // A spotlight outside that shines through a window, and its visible beam in the dust.
      const TiXmlElement* element)
  {
    const Attributes attributes(element);
    const hkvVec3 lightOffset = attributes.GetVector("light"), across = attributes.GetVector("across"),
                  half = across / 2;
    const float height = attributes.GetNumber("height");
    ForEachPlace(attributes, [&](const hkvVec3& window, int) {
      LightData light = ReadLightData(attributes);
      // The beam is a spotlight whatever the attributes say. It stands at the offset from the
      // window and looks back along it, so it aims at the window's middle.
      light.kind = LightData::Spot;
      light.position = window + lightOffset;
      light.direction = (-lightOffset).GetNormalized();
      // Beams are night lights unless the file says otherwise, in contrast to plain lights, which
      // are for the day by default.
      m_Place.lights.push_back(
          {light, attributes.GetText("key"), "", attributes.GetNumber("night", 1) != 0, true, element});
      // The window's position is its middle. With "200/0/0" across, a height of 100 and the middle
      // at 150, the corners lie 100 to either side at heights of 100 and 200.
      const hkvVec3 up(0, 0, height / 2);
      m_Place.shafts.push_back({light.position,
                                {window - half - up, window + half - up, window + half + up, window - half + up},
                                attributes.GetVector("dust"),
                                attributes.GetNumber("density")});
    });
  }

  Place& m_Place;
  float m_Yaw = 0;  // yaw of the group
};

Place::Place() : m_Document(std::make_unique<TiXmlDocument>()) {}
// Defined here because unique_ptr needs the complete TiXmlDocument to delete it.
Place::~Place() = default;

std::unique_ptr<Place> Place::Load(const std::string& path)
{
  std::unique_ptr<Place> place(new Place);
  // The warning has been given by then, so callers just have to test for null.
  if (!LoadDocument(*place->m_Document, path))
    return nullptr;
  const TiXmlElement* root = place->m_Document->RootElement();
  const Attributes attributes(root);
  // The zone is named after the file: "places/hall.xml" gives "hall".
  place->m_Zone = std::filesystem::path(path).stem().string();
  place->firstId = static_cast<int>(attributes.GetNumber("firstId"));
  place->low = attributes.GetVector("min");
  place->high = attributes.GetVector("max");
  place->echo = ReadEcho(root);
  place->sky = attributes.GetVector("sky");
  place->grading = attributes.GetText("grading");
  place->scenes = attributes.GetText("scenes");
  place->capturedCubeMap = attributes.GetText("capturedCubeMap");
  PlaceReader(*place).Read(root);
  return place;
}

const std::string& Place::GetEcho(const hkvVec3& point) const
{
  // Where boxes overlap, the room that comes first in the file wins. The result refers to a string
  // in this Place and must not outlive it.
  const auto room = std::ranges::find_if(echoingRooms, [&](const auto& each) { return each.box.Contains(point); });
  return room == echoingRooms.end() ? echo : room->echo;
}

std::vector<LightData> Place::GetLights(bool isNight) const
{
  std::vector<LightData> found;
  for (const PlacedLight& light : lights)
    if (light.isNight == isNight && light.isOn && light.layer.empty())
      found.push_back(light.light);
  return found;
}

std::vector<PlaceModel> LoadPlaceModels(const std::string& path)
{
  // This document ends with the function, so the models take over values and no pointers to
  // elements.
  TiXmlDocument document;
  std::vector<PlaceModel> models;
  if (!LoadDocument(document, path))
    return models;
  for (const TiXmlElement* element = document.RootElement()->FirstChildElement("Model"); element;
       element = element->NextSiblingElement("Model"))
    if (const Part* part = ReadPart(element))
      models.push_back({Attributes(element).GetText("file"), part, ReadOptions(Attributes(element)),
                        Attributes(element).GetNumber("turn"), Attributes(element).GetNumber("loose") != 0});
  return models;
}
