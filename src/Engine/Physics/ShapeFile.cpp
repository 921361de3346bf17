/*
 * Turns an XML file into bodies and joints, and accepts the file whole or not at all. Load checks
 * the root, then reads every <body> before the first <joint>, because a joint's ends are looked up
 * among the bodies already in the list. Each element is read through a ShapeElement, whose getters
 * go on with a usable value after a bad attribute and remember the first bad name. The loop over
 * the elements asks for that name after each one and stops with a warning.
 */
#include "Engine/Physics/ShapeFile.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/XmlNumbers.h"

#include <algorithm>
#include <numbers>

float PrimitiveShape::GetVolume() const
{
  if (kind == Kind::Box)
    return size.x * size.y * size.z;
  // A cylinder and two half spheres; a sphere is the case with length 0. Radius 3 and length 10
  // give pi * 9 * (4 + 10), about 396.
  return std::numbers::pi_v<float> * radius * radius * (4.0f / 3.0f * radius + length);
}

namespace
{
// Also makes sizes and radii mandatory: a missing one is read as 0, which lies below this minimum.
constexpr float kSmallestSize = 0.1f;
constexpr float kLargestSize = 100000.0f;

// Reads the attributes of one element and remembers the first bad one.
class ShapeElement
{
public:
  explicit ShapeElement(const TiXmlElement& element) : m_Element(element) {}

  // The view points into the XML document and must not outlive it. A missing attribute looks the
  // same as an empty one.
  std::string_view GetText(const char* name) const
  {
    const char* text = m_Element.Attribute(name);
    return text ? text : "";
  }

  // The fallback must lie within the limits too, otherwise the attribute is mandatory.
  float GetNumber(const char* name, float otherwise, float minimum, float maximum)
  {
    return GetNumbers(name, {otherwise}, minimum, maximum)[0];
  }

  hkvVec3 GetVector(const char* name, float minimum, float maximum)
  {
    const std::vector<float> numbers = GetNumbers(name, {0.0f, 0.0f, 0.0f}, minimum, maximum);
    return {numbers[0], numbers[1], numbers[2]};
  }

  hkvMat3 GetTurn()  // degrees about x, then y, then z
  {
    const hkvVec3 turn = GetVector("turn", -360.0f, 360.0f);
    return hkvEulerUtil::ConvertEulerToMat3_Deg(turn.z, turn.y, turn.x);
  }

  hkvMat3 GetAxisFrame()  // turns z onto the axis
  {
    const std::string_view axis = GetText("axis");
    // Both matrices only swap the axes in a cycle, so they turn without mirroring; the third
    // triple is the named axis.
    if (axis == "x")
      return {{0, 1, 0}, {0, 0, 1}, {1, 0, 0}};
    if (axis == "y")
      return {{0, 0, 1}, {1, 0, 0}, {0, 1, 0}};
    Require("axis", axis.empty() || axis == "z");
    return {};
  }

  void Require(const char* name, bool isGood)
  {
    if (!isGood && !m_BadAttribute)
      m_BadAttribute = name;
  }
  const char* GetBadAttribute() const { return m_BadAttribute; }

private:
  // The fallback also sets how many numbers the attribute must have. After a wrong count it stays
  // in place, so that callers can index the result without a check.
  std::vector<float> GetNumbers(const char* name, std::vector<float> numbers, float minimum, float maximum)
  {
    if (const char* text = m_Element.Attribute(name))
    {
      const std::vector<float> read = ParseNumbers(text, " ");
      Require(name, read.size() == numbers.size());
      numbers = read.size() == numbers.size() ? read : numbers;
    }
    // Runs for the fallback as well. NaN fails both comparisons and is therefore bad.
    for (const float number : numbers)
      Require(name, number >= minimum && number <= maximum);
    return numbers;
  }

  const TiXmlElement& m_Element;
  const char* m_BadAttribute = nullptr;
};

PrimitiveShape ReadPrimitiveShape(ShapeElement& element)
{
  PrimitiveShape shape;
  hkvMat3 rotation = element.GetTurn();
  const std::string_view kind = element.GetText("shape");
  // An unknown shape is read on as a sphere; the mark made here gets the file refused afterwards.
  element.Require("shape", kind == "box" || kind == "sphere" || kind == "capsule");
  if (kind == "box")
    shape.size = element.GetVector("size", kSmallestSize, kLargestSize);
  else
  {
    shape.kind = PrimitiveShape::Kind::Sphere;
    shape.radius = element.GetNumber("radius", 0.0f, kSmallestSize, kLargestSize);
  }
  if (kind == "capsule")
  {
    shape.kind = PrimitiveShape::Kind::Capsule;
    // May be missing or 0, which leaves a capsule with the form of a sphere.
    shape.length = element.GetNumber("length", 0.0f, 0.0f, kLargestSize);
    rotation = rotation * element.GetAxisFrame();
  }
  shape.pose = {rotation, element.GetVector("at", -kLargestSize, kLargestSize)};
  return shape;
}

// An empty name never matches. Several bodies without a bone can therefore share a file, but a
// joint can't refer to them.
bool HasBodyFor(const ShapeFile& file, const VString& bone)
{
  return !bone.IsEmpty() && std::ranges::count(file.bodies, bone, &BodyDescription::bone) > 0;
}

BodyDescription ReadBodyElement(ShapeElement& element, const ShapeFile& file)
{
  BodyDescription body{element.GetText("bone"), ReadPrimitiveShape(element)};
  // The body isn't in the list yet, so it can't be mistaken for its own duplicate.
  element.Require("bone", !HasBodyFor(file, body.bone));
  body.mass = element.GetNumber("mass", body.mass, 0.001f, 1e6f);
  body.friction = element.GetNumber("friction", body.friction, 0.0f, 10.0f);
  return body;
}

// Reads the limits of both kinds whatever the joint is, so a bad "min" also spoils a cone.
JointDescription ReadJointElement(ShapeElement& element, const ShapeFile& file)
{
  JointDescription joint;
  joint.from = element.GetText("from");
  joint.to = element.GetText("to");
  element.Require("from", HasBodyFor(file, joint.from));
  element.Require("to", HasBodyFor(file, joint.to) && joint.to != joint.from);
  joint.isHinge = element.GetText("kind") == "hinge";
  element.Require("kind", joint.isHinge || element.GetText("kind") == "cone");
  joint.turn = element.GetTurn();
  joint.swing = element.GetNumber("swing", 0.0f, 0.0f, 180.0f);
  // Without "swing2" the cone is round.
  joint.swing2 = element.GetNumber("swing2", joint.swing, 0.0f, 180.0f);
  joint.twist = element.GetNumber("twist", 0.0f, 0.0f, 180.0f);
  joint.hingeFrame = element.GetAxisFrame();
  joint.minimum = element.GetNumber("min", 0.0f, -180.0f, 180.0f);
  // The lower limit is the minimum just read: min="-30" alone gives -30 to 0, but min="10" alone
  // makes "max" bad, because its fallback 0 is below 10.
  joint.maximum = element.GetNumber("max", 0.0f, joint.minimum, 180.0f);
  return joint;
}

// Appends all elements of one name. Returns false after a warning.
template <typename Description>
bool ReadShapeElements(const TiXmlElement& root, const char* name, const ShapeFile& file,
                       Description (*read)(ShapeElement&, const ShapeFile&), std::vector<Description>& list)
{
  for (const TiXmlElement* child = root.FirstChildElement(name); child; child = child->NextSiblingElement(name))
  {
    ShapeElement element(*child);
    // The list belongs to the same file that the reader searches, so each element sees those
    // before it. A bad element is appended too, but Load then drops everything.
    list.push_back(read(element, file));
    if (const char* attribute = element.GetBadAttribute())
    {
      VisError_cl::Warning("ShapeFile::Load: %s:%d: <%s> has a bad %s \"%s\"; the file is not used",
                           root.GetDocument()->Value(), child->Row(), name, attribute,
                           VString(element.GetText(attribute)).AsChar());
      return false;
    }
  }
  return true;
}
}

std::optional<ShapeFile> ShapeFile::Load(const char* fileName)
{
  TiXmlDocument document;
  const TiXmlElement* root = LoadXml(document, fileName) ? document.RootElement() : nullptr;
  // A file without a version counts as version 1.
  const bool isKnown = root && (!root->Attribute("version") || VString(root->Attribute("version")) == "1");
  if (!isKnown || !root->FirstChildElement("body"))
  {
    VisError_cl::Warning("ShapeFile::Load: %s:%d: %s; the file is not used", fileName,
                         root ? root->Row() : document.ErrorRow(),
                         !root     ? document.ErrorDesc()
                         : isKnown ? "there is no <body>"
                                   : "this is not version 1");
    return std::nullopt;
  }
  ShapeFile file;
  // Stops at the first failure, which has already been reported, so no second warning follows.
  if (!ReadShapeElements(*root, "body", file, ReadBodyElement, file.bodies) ||
      !ReadShapeElements(*root, "joint", file, ReadJointElement, file.joints))
    return std::nullopt;
  return file;
}
