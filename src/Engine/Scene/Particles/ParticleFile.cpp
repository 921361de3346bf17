/*
 * Reads particle effects from a file into a list of group descriptions. Each group starts with the
 * defaults of its constructor, and ReadGroup looks up each attribute in kAttributes, whose entry
 * parses the text and stores the value. The parsers build on ReadNumbers or ReadWord and write to
 * their target only once the text is accepted, so a bad attribute costs a warning and leaves the
 * default in place rather than failing the file.
 */
#include "Engine/Scene/Particles/ParticleFile.h"

#include "Engine/Base/Files/Files.h"
#include "Engine/Scene/Loading/LevelElement.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace
{
constexpr float kMaxValue = 1e6f;  // limit for lengths, times and speeds
constexpr float kShortestLife = 0.001f;
constexpr int kMaxParticles = 10000;
constexpr int kCurveSamples = 65;

// Reads finite numbers with single separators between them, such as "1 2.5", "0:10 1:10" or "255,255,255,255".
bool ReadNumbers(std::string_view text, std::string_view separators, std::vector<float>& numbers)
{
  const char* position = text.data();
  const char* end = text.data() + text.size();
  while (true)
  {
    float number = 0.0f;
    const auto [next, error] = std::from_chars(position, end, number);
    // The negated comparison also rejects NaN, which from_chars accepts and which would pass a
    // plain "> kMaxValue" test. Empty text is an error as well, so on success there is at least
    // one number, and callers use front() or [0] unchecked.
    if (error != std::errc() || !(std::abs(number) <= kMaxValue))
      return false;
    numbers.push_back(number);
    if (next == end)
      return true;
    if (separators.find(*next) == separators.npos)
      return false;
    // Exactly one separator is skipped. A second one, or one at the end of the text, makes the
    // next from_chars fail.
    position = next + 1;
  }
}

bool ReadRange(std::string_view text, VParticleRange& range, float min = -kMaxValue)
{
  std::vector<float> numbers;
  // A single number is both front and back: "5" gives the range 5 to 5, "1 2.5" gives 1 to 2.5,
  // and "3 1" is refused.
  if (!ReadNumbers(text, " ", numbers) || numbers.size() > 2 || numbers.front() < min ||
      numbers.front() > numbers.back())
    return false;
  range = {numbers.front(), numbers.back()};
  return true;
}

bool ReadVector(std::string_view text, hkvVec3& vector)
{
  std::vector<float> numbers;
  if (!ReadNumbers(text, "/", numbers) || numbers.size() != 3)
    return false;
  vector = {numbers[0], numbers[1], numbers[2]};
  return true;
}

bool ReadCurve(std::string_view text, VCurve2DBase& curve)
{
  std::vector<float> numbers;
  // Colon and space are interchangeable to ReadNumbers, so only the even count ensures pairs.
  // "0:10 1:10" yields the points (0, 10) and (1, 10).
  if (!ReadNumbers(text, ": ", numbers) || numbers.size() % 2 != 0)
    return false;
  curve.Clear();
  for (size_t i = 0; i < numbers.size(); i += 2)
    curve.AddPoint({{numbers[i], numbers[i + 1]}, {}, {}});
  // The lookup is built from the points, so it has to follow the last AddPoint.
  curve.CreateLookup(kCurveSamples);
  return true;
}

bool ReadColor(std::string_view text, VColorRef& color)
{
  std::vector<float> numbers;
  if (!ReadNumbers(text, ",", numbers) || numbers.size() < 3 || numbers.size() > 4)
    return false;
  // Supplies an opaque alpha if only three numbers were given; after four it is a fifth entry that
  // is not used. "255,0,0" thus becomes 1, 0, 0, 1.
  numbers.push_back(255.0f);
  color = VColorFromFloats(numbers[0] / 255.0f, numbers[1] / 255.0f, numbers[2] / 255.0f, numbers[3] / 255.0f);
  return true;
}

bool ReadLimited(std::string_view text, float& value, float min, float max)
{
  std::vector<float> numbers;
  // Without separators, anything after the first number is an error, so exactly one number gets
  // through.
  if (!ReadNumbers(text, "", numbers) || numbers[0] < min || numbers[0] > max)
    return false;
  value = numbers[0];
  return true;
}

bool ReadCount(std::string_view text, int& count)
{
  float number = 0.0f;
  if (!ReadLimited(text, number, 0.0f, kMaxParticles))
    return false;
  // Fractions are cut off: "2.7" counts as 2. The limit above keeps the conversion within the
  // range of int.
  count = static_cast<int>(number);
  return true;
}

// Reads a render hook, such as "0x200".
bool ReadRenderOrder(std::string_view text, int& order)
{
  const bool isHexadecimal = text.starts_with("0x");
  const char* end = text.data() + text.size();
  uint32_t hook = 0;
  // from_chars doesn't understand the "0x" prefix, so it is skipped and base 16 is chosen instead:
  // "0x200" gives 512, "200" gives 200.
  const auto [next, error] = std::from_chars(text.data() + (isHexadecimal ? 2 : 0), end, hook, isHexadecimal ? 16 : 10);
  if (error != std::errc() || next != end)
    return false;
  order = static_cast<int>(hook);
  return true;
}

// Pairs a word of the file format with the value it stands for.
template <typename Value>
struct Word
{
  std::string_view text;
  Value value;
};

template <typename Value, size_t Count>
bool ReadWord(std::string_view text, const Word<Value> (&words)[Count], Value& value)
{
  // The match is exact and case-sensitive, so "Box" is not found among the shapes.
  const auto word = std::ranges::find(words, text, &Word<Value>::text);
  if (word == std::end(words))
    return false;
  value = word->value;
  return true;
}

constexpr Word<int> kBlends[] = {{"alpha", 12}, {"multiply", 1}, {"additive", 3}, {"premultiplied", 10}};
constexpr Word<VParticleShape> kShapes[] = {{"point", VParticleShape::Point},
                                            {"box", VParticleShape::Box},
                                            {"sphere", VParticleShape::Sphere},
                                            {"ring", VParticleShape::Ring},
                                            {"mesh", VParticleShape::Mesh}};
// Switches accept only these two texts; "true" is refused.
constexpr Word<bool> kSwitches[] = {{"0", false}, {"1", true}};
enum class Kind
{
  Billboard,
  Ray,
  Refract
};
constexpr Word<Kind> kKinds[] = {{"billboard", Kind::Billboard}, {"ray", Kind::Ray}, {"refract", Kind::Refract}};

bool ReadKind(std::string_view text, VParticleGroupData& group)
{
  Kind kind{};
  if (!ReadWord(text, kKinds, kind))
    return false;
  // One word sets two fields: "refract" is a billboard with isRefracting set. Both are written
  // each time, so nothing of an earlier kind remains.
  group.type = kind == Kind::Ray ? VParticleGroupType::Ray : VParticleGroupType::Billboard;
  group.isRefracting = kind == Kind::Refract;
  return true;
}

struct Attribute
{
  std::string_view name;
  // Returns false if the text is not acceptable. A plain function pointer is enough because the
  // lambdas in the table capture nothing.
  bool (*read)(std::string_view text, VParticleGroupData& group);
};
using Text = std::string_view;
using Group = VParticleGroupData;

// A further attribute needs only another entry here. The limits are part of the entries: life has
// a positive minimum, so a particle's life is never zero, and spread ends at 180. Any texture name
// is accepted; the comma operator makes that entry return true.
constexpr Attribute kAttributes[] = {
    {"texture", [](Text text, Group& group) { return group.texture.SetFileName(text), true; }},
    {"kind", ReadKind},
    {"blend", [](Text text, Group& group) { return ReadWord(text, kBlends, group.transparency); }},
    {"color", [](Text text, Group& group) { return ReadColor(text, group.color); }},
    {"order", [](Text text, Group& group) { return ReadRenderOrder(text, group.renderOrder); }},
    {"attached", [](Text text, Group& group) { return ReadWord(text, kSwitches, group.isAttached); }},
    {"piercing", [](Text text, Group& group) { return ReadWord(text, kSwitches, group.isPiercing); }},
    {"rate", [](Text text, Group& group) { return ReadLimited(text, group.rate, 0, kMaxValue); }},
    {"burst", [](Text text, Group& group) { return ReadCount(text, group.burst); }},
    {"emit", [](Text text, Group& group) { return ReadLimited(text, group.emitTime, 0, kMaxValue); }},
    {"max", [](Text text, Group& group) { return ReadCount(text, group.maxCount); }},
    {"shape", [](Text text, Group& group) { return ReadWord(text, kShapes, group.shape); }},
    {"extent", [](Text text, Group& group) { return ReadVector(text, group.extent); }},
    {"life", [](Text text, Group& group) { return ReadRange(text, group.life, kShortestLife); }},
    {"speed", [](Text text, Group& group) { return ReadRange(text, group.speed); }},
    {"direction", [](Text text, Group& group) { return ReadVector(text, group.direction); }},
    {"spread", [](Text text, Group& group) { return ReadLimited(text, group.spread, 0, 180); }},
    {"gravity", [](Text text, Group& group) { return ReadLimited(text, group.gravity, -kMaxValue, kMaxValue); }},
    {"drag", [](Text text, Group& group) { return ReadLimited(text, group.drag, 0, kMaxValue); }},
    {"spin", [](Text text, Group& group) { return ReadRange(text, group.spin); }},
    {"size", [](Text text, Group& group) { return ReadCurve(text, group.size); }},
    {"alpha", [](Text text, Group& group) { return ReadCurve(text, group.alpha); }},
};

std::unique_ptr<VParticleGroupData> ReadGroup(VLevelElement& element)
{
  auto group = std::make_unique<VParticleGroupData>();
  element.ReadRest([&](const char* name, const char* text) {
    // An unknown name and an unacceptable value get different warnings, and reading goes on with
    // the next attribute in both cases.
    const auto attribute = std::ranges::find(kAttributes, std::string_view(name), &Attribute::name);
    if (attribute == std::end(kAttributes))
      element.Warn("a group has no %s, '%s' is left out", name, text);
    else if (!attribute->read(text, *group))
      element.Warn("'%s' is no value of %s, it is left out", text, name);
  });
  return group;
}
}

VParticleGroupData::VParticleGroupData()
{
  // The defaults pass through the same parser as file text, which also builds their lookups: size
  // stays at 10, and alpha falls from 1 to 0.
  ReadCurve("0:10 1:10", size);
  ReadCurve("0:1 1:0", alpha);
}

bool ReadParticleFile(const char* fileName, std::vector<std::unique_ptr<VParticleGroupData>>& groups)
{
  // A missing file is reported by the result alone, before ReadFile is called.
  if (!Vision::File.Exists(fileName))
    return false;
  return VLevelElement::ReadFile(fileName, "effect", [&](VLevelElement& effect) {
    effect.WarnAboutRest();
    effect.ForEachChild([&](VLevelElement& child) {
      // Groups are appended in file order to whatever the caller's list already holds; other
      // elements only cause a warning.
      if (child.Is("group"))
        groups.push_back(ReadGroup(child));
      else
        child.WarnAboutName();
    });
  });
}
