/*
 * Parses material XML files into a list of entries, each with a prefix, its synonyms and a filled
 * SurfaceMaterial. ReadMaterialFile loads the document and hands each <material> element to
 * ReadDefinition, which reads lighting, shader passes, render states and parameters in that order.
 * The order matters because passes and render states both write the pass type. An unknown blend
 * mode or switch text leads to a warning with the file and row, and the rest of the element is
 * still read.
 */
#include "Game/Rendering/Materials/MaterialFile.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/XmlNumbers.h"
#include "Game/App/TextHelpers.h"

#include <algorithm>
#include <set>

namespace
{
// Names are in lower case, because ReadBlendMode lowers the text before it compares. Two names may
// share a mode, as "colorkey" and "alphatest" do. Modes 13 and 14 have no name and can only be
// given as numbers.
constexpr struct
{
  const char* name;
  int mode;
} kBlendModes[] = {
    {"none", 0},
    {"multiplicative", 1},
    {"alpha", 2},
    {"additive", 3},
    {"colorkey", 4},
    {"alphatest", 4},
    {"add_modulate", 5},
    {"additive_noalpha", 6},
    {"nocolorwrite", 7},
    {"modulate2x", 8},
    {"subtractive", 9},
    {"premultipliedalpha", 10},
    {"alpha_noalphatest_particles", 11},
    {"alpha_particles", 12},
    {"alpha_noalphatest", 15},
};
constexpr int kLastBlendMode = 15;

VString GetPlace(const TiXmlElement& element)
{
  return FormatString("%s:%i", element.GetDocument()->Value(), element.Row());
}

// A null parent gives an empty list, so callers can pass the result of FirstChildElement
// unchecked.
std::vector<const TiXmlElement*> GetChildren(const TiXmlNode* parent, const char* name)
{
  std::vector<const TiXmlElement*> children;
  for (auto* child = parent ? parent->FirstChildElement(name) : nullptr; child; child = child->NextSiblingElement(name))
    children.push_back(child);
  return children;
}

VString ReadText(const TiXmlElement& parent, const char* name)  // returns "" if there is no such element
{
  const TiXmlElement* child = parent.FirstChildElement(name);
  return child ? child->GetText() : nullptr;
}

float ReadFloat(const TiXmlElement& parent, const char* name, float defaultValue)
{
  ReadXmlChild(parent, name, defaultValue);
  return defaultValue;
}

int ReadInteger(const TiXmlElement& parent, const char* name)
{
  int number = 0;
  ReadXmlChild(parent, name, number);
  return number;
}

// Warns about a text that is neither true nor false.
void CheckSwitch(const TiXmlElement& element, const char* name, const VString& text)
{
  constexpr std::string_view kWords[] = {"true", "false", "yes", "no", "1", "0"};
  if (std::ranges::find(kWords, ToLowerCopy(text).View()) == std::end(kWords))
    WarnAboutMaterial(FormatString("%s: %s=\"%s\" is neither \"true\" nor \"false\".", GetPlace(element).AsChar(), name,
                                   text.AsChar()));
}

bool IsTrue(const TiXmlElement& element, const char* attribute)
{
  const VString text = element.Attribute(attribute);
  if (!text.IsEmpty())
    CheckSwitch(element, attribute, text);
  return text == "true";
}

// Returns null if the material doesn't define this effect.
const TiXmlElement* ReadEffect(const TiXmlElement& material, const char* name, MaterialSwitch& state, float& multiplier)
{
  const TiXmlElement* element = material.FirstChildElement(name);
  if (element)
  {
    state.Set(IsTrue(*element, "active"));
    multiplier = ReadFloat(*element, "mul", 1.0f);
  }
  return element;
}

void ReadLighting(const TiXmlElement& element, SurfaceMaterial& material)
{
  if (const TiXmlElement* specular =
          ReadEffect(element, "specular", material.m_Specular, material.m_SpecularMultiplier))
    material.m_SpecularExponent = ReadFloat(*specular, "exp", 4.0f);
  // The initializer list is evaluated from left to right, so if both elements have a "fresnel"
  // attribute, the one of the refraction wins.
  for (const TiXmlElement* effect :
       {ReadEffect(element, "reflection", material.m_Reflection, material.m_ReflectionMultiplier),
        ReadEffect(element, "refraction", material.m_Refraction, material.m_RefractionMultiplier)})
    if (effect && effect->Attribute("fresnel"))
      material.m_Fresnel.Set(IsTrue(*effect, "fresnel"));
  ReadEffect(element, "emissive", material.m_Emissive, material.m_EmissiveMultiplier);
  if (const TiXmlElement* ambient = element.FirstChildElement("ambient"))
    material.m_Ambient = {ReadFloat(*ambient, "r", 0), ReadFloat(*ambient, "g", 0), ReadFloat(*ambient, "b", 0), 0};
}

// Any id other than "composition", even a missing one, fills the initial pass. A second pass with
// the same id replaces the first one completely.
void ReadPass(const TiXmlElement& element, SurfaceMaterial& material)
{
  const bool isComposition = VString(element.Attribute("id")) == "composition";
  MaterialPassShader& pass =
      material.m_Passes[isComposition ? SurfaceMaterial::kPass_Composition : SurfaceMaterial::kPass_Initial];
  pass = {ReadText(element, "lib"), ReadText(element, "effect"),
          static_cast<unsigned int>(ReadInteger(element, "userflags")), GetPlace(element)};
  // The custom pass is added to the flags from bit 16 upwards: 3 becomes 3 << 16 = 0x30000. It
  // also moves the material to the Post pass.
  if (const int customPass = ReadInteger(element, "custompass"); customPass > 0)
  {
    pass.flags |= static_cast<unsigned int>(customPass) << 16;
    material.m_PassType = MaterialPassType::Post;
  }
  // Read after the custom pass, so that an explicit "pre" or "post" overrides the Post set there;
  // other texts change nothing.
  const VString passType = ReadText(element, "passtype");
  if (passType == "pre" || passType == "post")
    material.m_PassType = passType == "pre" ? MaterialPassType::Pre : MaterialPassType::Post;
}

// Needs a non-empty <blend> element, which ReadRenderStates checks first; the warning dereferences
// that element. Names are tried before numbers.
int ReadBlendMode(const TiXmlElement& states)
{
  const VString text = ToLowerCopy(ReadText(states, "blend"));
  for (const auto& [name, mode] : kBlendModes)
    if (text == name)
      return mode;
  // A number is accepted up to 15: "13" returns 13, while "16" falls through to the warning and
  // gives kBlend_None.
  if (text[0] >= '0' && text[0] <= '9')
    if (const int number = ReadInteger(states, "blend"); number <= kLastBlendMode)
      return number;
  WarnAboutMaterial(FormatString("%s: there is no blend mode \"%s\"; the material is opaque.",
                                 GetPlace(*states.FirstChildElement("blend")).AsChar(), text.AsChar()));
  return kBlend_None;
}

void ReadSwitch(const TiXmlElement& states, const char* name, MaterialSwitch& state)
{
  const VString text = ReadText(states, name);
  if (text.IsEmpty())
    return;
  CheckSwitch(*states.FirstChildElement(name), name, text);
  // Only the first character decides: 1, t or y in either case switch on, others off. The warning
  // above doesn't prevent this, so "treu" still counts as on.
  state.Set(text.View().find_first_of("1TYty") == 0);
}

void ReadRenderStates(const TiXmlElement& states, SurfaceMaterial& material)
{
  // Without a text, m_BlendMode stays unset, which differs from "none": an unset mode is skipped
  // when definitions are merged, whereas "none" replaces an earlier mode.
  if (!ReadText(states, "blend").IsEmpty())
  {
    material.m_BlendMode = ReadBlendMode(states);
    // Since this runs after ReadPass, a mode such as "additive" forces Post even if the pass said
    // "pre".
    if (material.m_BlendMode != kBlend_None && material.m_BlendMode != kBlend_AlphaTest)
      material.m_PassType = MaterialPassType::Post;
  }
  ReadSwitch(states, "doublesided", material.m_DoubleSided);
  ReadSwitch(states, "depthwrite", material.m_DepthWrite);
}

void ReadParam(const TiXmlElement& element, SurfaceMaterial& material)
{
  const VString name = ReadText(element, "name"), value = ReadText(element, "value");
  // A text that starts like a number is parsed only for the warning; the parameter itself is
  // stored as text.
  if (value.View().find_first_of("+-.0123456789") == 0)
    ReadXmlNumbers(element, name.AsChar(), value.AsChar(), ",");  // warns unless these are numbers
  // The first of several parameters with the same name wins. False keeps the parameter out of
  // WriteExportedParams.
  if (!material.FindParam(name))
    material.SetParam(name, value, false);
}

VSmartPtr<SurfaceMaterial> ReadDefinition(const TiXmlElement& element)
{
  const VSmartPtr<SurfaceMaterial> material = new SurfaceMaterial;
  ReadLighting(element, *material);
  for (const TiXmlElement* pass : GetChildren(element.FirstChildElement("shaders"), "pass"))
    ReadPass(*pass, *material);
  if (const TiXmlElement* states = element.FirstChildElement("renderstates"))
    ReadRenderStates(*states, *material);
  for (const TiXmlElement* param : GetChildren(element.FirstChildElement("customparams"), "param"))
    ReadParam(*param, *material);
  return material;
}

void WarnAboutUnreadFile(const char* fileName, int line, const char* reason)
{
  WarnAboutMaterial(
      FormatString("%s:%i: %s Its materials are left out; their surfaces look plain.", fileName, line, reason));
}
}

std::vector<MaterialEntry> ReadMaterialFile(const char* fileName)
{
  TiXmlDocument document;
  if (!LoadXml(document, fileName))
  {
    WarnAboutUnreadFile(fileName, document.ErrorRow(), document.ErrorDesc());
    return {};
  }
  const TiXmlElement* root = document.FirstChildElement("materials");
  // No return is needed here: GetChildren turns the null root into an empty list.
  if (!root)
    WarnAboutUnreadFile(fileName, document.RootElement() ? document.RootElement()->Row() : 1,
                        "There is no element <materials>.");
  std::vector<MaterialEntry> entries;
  for (const TiXmlElement* element : GetChildren(root, "material"))
    entries.push_back({element->Attribute("prefix"), SplitString(VString(element->Attribute("synonyms")), ',', true),
                       ReadDefinition(*element)});
  return entries;
}

void WarnAboutMaterial(const VString& text)
{
  static auto& told = *new std::set<VString>;
  if (told.insert(text).second)
    VisError_cl::Warning("%s", text.AsChar());
}
