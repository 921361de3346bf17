/*
 * Expands templates inside a dialog's XML tree, so that afterwards the tree itself holds the
 * inherited attributes and controls. The constructor loads the file and indexes the templates by
 * name. Expand then works from the top down: Resolve makes a merged copy of the template chain,
 * the copy gets the element's parameters, Inherit adds it to the element, and the child controls,
 * inherited ones included, go the same way.
 */
#include "Engine/Gui/Templates.h"

#include "Engine/Gui/Attributes.h"

namespace
{
// Not const, because TinyXML takes user data as a plain void pointer. TinyXML copies that pointer
// with an element, so inherited elements stay marked inside a dialog.
char g_TemplateFileName[] = "GUI\\Templates.xml";

// These limits stop templates that contain or inherit from themselves.
constexpr int kMaxTemplateDepth = 16;
// Needed besides the depth: a template that holds itself twice would reach 65536 controls at depth
// 16 alone.
constexpr int kMaxControlsPerDialog = 4096;

void MarkAsTemplate(TiXmlElement& element)
{
  element.SetUserData(g_TemplateFileName);
  for (TiXmlElement* child = element.FirstChildElement(); child; child = child->NextSiblingElement())
    MarkAsTemplate(*child);
}

// Adds what the element lacks from its base. Its own attributes and sub-elements win, and its own controls come after
// the inherited ones.
void Inherit(TiXmlElement& element, const TiXmlElement& base)
{
  for (const TiXmlAttribute* attribute = base.FirstAttribute(); attribute; attribute = attribute->Next())
    if (!element.Attribute(attribute->Name()))
      element.SetAttribute(attribute->Name(), attribute->Value());

  // Looked up before anything is inserted. Inherited controls go before this same one, so A and B
  // from the base and an own C end up as A, B, C.
  TiXmlElement* firstOwnControl = element.FirstChildElement("control");
  for (const TiXmlElement* child = base.FirstChildElement(); child; child = child->NextSiblingElement())
  {
    const bool isControl = std::string_view(child->Value()) == "control";
    if (TiXmlElement* own = isControl ? nullptr : element.FirstChildElement(child->Value()))
      Inherit(*own, *child);
    else if (firstOwnControl)
      element.InsertBeforeChild(firstOwnControl, *child);
    else
      element.InsertEndChild(*child);
  }
}

// Replaces each "$name$" by the instance's attribute of that name, or by nothing.
std::string SubstituteParameters(std::string_view value, const TiXmlElement& instance)
{
  // Stops runaway growth: a template that hands "$a$$a$" down to itself would double the text at
  // each level. Once the result is this long, the rest of the value is dropped.
  constexpr size_t kMaxLength = 4096;
  std::string result;
  while (result.size() < kMaxLength)
  {
    const size_t start = value.find('$');
    const size_t end = start == std::string_view::npos ? start : value.find('$', start + 1);
    if (end == std::string_view::npos)
      return result.append(value);
    const char* argument = instance.Attribute(std::string(value.substr(start + 1, end - start - 1)).c_str());
    result.append(value.substr(0, start)).append(argument ? argument : "");
    // The search goes on in the source, not in the inserted text: if x is "$y$", "a$x$b" becomes
    // "a$y$b".
    value.remove_prefix(end + 1);
  }
  return result;
}

void SubstituteParameters(TiXmlElement& element, const TiXmlElement& instance)
{
  for (TiXmlAttribute* attribute = element.FirstAttribute(); attribute; attribute = attribute->Next())
    attribute->SetValue(SubstituteParameters(attribute->Value(), instance).c_str());
  for (TiXmlElement* child = element.FirstChildElement(); child; child = child->NextSiblingElement())
    SubstituteParameters(*child, instance);
}
}

VDialogTemplates::VDialogTemplates()
{
  TiXmlElement* root = LoadGuiFile(m_Document, g_TemplateFileName);
  if (!root)
    return;
  MarkAsTemplate(*root);
  // The map points into m_Document, so its elements must stay in place. Of templates with the same
  // name, the last one counts.
  for (const TiXmlElement* element = root->FirstChildElement("template"); element;
       element = element->NextSiblingElement("template"))
    m_Templates[element->Attribute("name")] = element;
}

// Returns a copy of the template that the user names, merged with the templates that this one names in turn.
std::optional<TiXmlElement> VDialogTemplates::Resolve(const TiXmlElement& user, int depth) const
{
  const char* name = user.Attribute("template");
  if (!name)
    return std::nullopt;
  const auto found = m_Templates.find(name);
  if (found == m_Templates.end() || depth > kMaxTemplateDepth)
  {
    VGuiAttributes(&user).Warn("the template \"%s\" is %s and is ignored", name,
                               found == m_Templates.end() ? "unknown" : "nested too deeply");
    return std::nullopt;
  }
  // A deep copy, so that the stored template stays unchanged for its next user.
  std::optional<TiXmlElement> resolved = *found->second;
  if (const std::optional<TiXmlElement> base = Resolve(*found->second, depth + 1))
    Inherit(*resolved, *base);
  return resolved;
}

void VDialogTemplates::Expand(TiXmlElement& element) const
{
  int controlsLeft = kMaxControlsPerDialog;
  Expand(element, 0, controlsLeft);
}

void VDialogTemplates::Expand(TiXmlElement& element, int depth, int& controlsLeft) const
{
  if (std::optional<TiXmlElement> base = Resolve(element, depth))
  {
    // The chain is already merged here, so base templates see the same parameters. The values are
    // the element's attributes before the merge.
    SubstituteParameters(*base, element);
    Inherit(element, *base);
  }
  for (TiXmlElement* child = element.FirstChildElement("control"); child;)
  {
    // Taken now, because RemoveChild deletes the child.
    TiXmlElement* next = child->NextSiblingElement("control");
    // The whole tree shares this counter. The 4097th control takes it to -1 and warns; later ones
    // take it lower and are removed silently.
    if (--controlsLeft == -1)
      VGuiAttributes(child).Warn("the dialog has more than %i controls; the rest is left out", kMaxControlsPerDialog);
    if (controlsLeft >= 0)
      Expand(*child, depth + 1, controlsLeft);
    else
      element.RemoveChild(child);
    child = next;
  }
}
