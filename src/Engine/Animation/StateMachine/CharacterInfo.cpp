/*
 * Turns the XML text of a state machine into sets, a list of clip names and a tree of node
 * descriptions. The reader fills the info in place and carries on after an error, of which the
 * first is kept. Parse then builds a tree once as a test and hands out the info only if no error
 * was recorded. Clips are stored as indices into one list that all sets share, so that each set
 * can bind its own animations to the same tree.
 */
#include "Engine/Animation/StateMachine/CharacterInfo.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Xml.h"

#include <algorithm>
#include <charconv>

namespace gstate
{
namespace
{
// Bounds the recursion of ReadNode, and so the stack that a file can use. The top machine has
// depth 0.
constexpr int kDeepestNesting = 32;

constexpr std::pair<std::string_view, NodeDescription::Type> kElementTypes[] = {
    {"machine", NodeDescription::Type::Machine}, {"blend", NodeDescription::Type::Blend},
    {"layer", NodeDescription::Type::Layer},     {"anim", NodeDescription::Type::Anim},
    {"mask", NodeDescription::Type::Mask},       {"params", NodeDescription::Type::Params},
    {"tr", NodeDescription::Type::Transition},
};

class StateMachineFileReader
{
public:
  StateMachineFileReader(GStateCharacterInfo& info, FileError& error) : m_Info(info), m_Error(error) {}

  void ReadDocument(const TiXmlDocument& document)
  {
    const TiXmlElement* root = document.RootElement();
    // The version goes through VString because Attribute returns null when it is missing, and a
    // string_view can't be made from null.
    if (!root || std::string_view(root->Value()) != "gsf" || VString(root->Attribute("version")) != "1")
    {
      m_Error.Set(1, "this is not a state-machine file of version 1");
      return;
    }
    // Counts further machines as well, so that a second one falls through to the error branch and
    // does not replace the first.
    int machineCount = 0;
    for (const TiXmlElement* element = root->FirstChildElement(); element; element = element->NextSiblingElement())
    {
      const std::string_view tag = element->Value();
      if (tag == "set")
        ReadSet(*element);
      else if (tag == "machine" && ++machineCount == 1)
        m_Info.top = ReadNode(*element, 0.0f, 0);
      else
        m_Error.Set(element->Row(), FormatString("<%s> is not expected here", element->Value()));
    }
    if (machineCount == 0 || m_Info.sets.empty())
      m_Error.Set(root->Row(), "a <set> and a <machine> are needed");
  }

private:
  // The fallback is for a missing attribute only. Text that is present but is not entirely a
  // number is an error.
  float ReadNumber(const TiXmlElement& element, const char* attribute, float fallback)
  {
    const char* text = element.Attribute(attribute);
    float value = fallback;
    if (text && !ParseFiniteNumber(text, value))
      m_Error.Set(element.Row(), FormatString("%s=\"%s\" is not a number", attribute, text));
    return value;
  }

  void ReadSet(const TiXmlElement& element)
  {
    // The base is looked up before this set is added, so it can only be an earlier one. That gives
    // each base a lower index than its set, and the search along the bases in ClipBinder must end.
    const char* baseName = element.Attribute("base");
    const int base = baseName ? GStateGetIndexFromSetName(m_Info, baseName) : -1;
    if (baseName && base < 0)
      m_Error.Set(element.Row(), FormatString("the base '%s' is not an earlier set", baseName));
    m_Info.sets.push_back({element.Attribute("name"), element.Attribute("prefix"), base, {}});
  }

  // Gives equal names the same index, in order of first use: walk, run, walk become 0, 1, 0. An
  // anim without a clip gets -1.
  int AddClipName(const char* name)
  {
    if (!name)
      return -1;
    auto found = std::ranges::find_if(m_Info.clipNames, [&](const VString& known) { return known == name; });
    if (found == m_Info.clipNames.end())
      found = m_Info.clipNames.emplace(found, name);
    return static_cast<int>(found - m_Info.clipNames.begin());
  }

  // Without a "time" the transition takes the duration of its parent machine. For the kind "end",
  // the mere presence of "after" wins over "hold": after="2" hold="1" waits for two seconds in the
  // state. Without "after", a "hold" other than 0 selects AfterEnd.
  void ReadTransition(const TiXmlElement& element, float machineSeconds, NodeDescription& node)
  {
    node.list = element.Attribute("from");
    node.target = element.Attribute("to");
    node.seconds = ReadNumber(element, "time", machineSeconds);
    node.secondsInState = ReadNumber(element, "after", 0.0f);
    const VString kind = element.Attribute("kind");
    if (kind.IsEmpty() || kind == "request")
      node.trigger = Transition::Trigger::Request;
    else if (kind != "end")
      m_Error.Set(element.Row(), FormatString("'%s' is not a kind of transition", kind.AsChar()));
    else if (element.Attribute("after"))
      node.trigger = Transition::Trigger::TimeInState;
    else
      node.trigger =
          ReadNumber(element, "hold", 0.0f) != 0.0f ? Transition::Trigger::AfterEnd : Transition::Trigger::End;
  }

  void ReadAttributes(const TiXmlElement& element, float machineSeconds, NodeDescription& node)
  {
    // These are read for all types, whatever the parent is, so a malformed "at" is an error
    // anywhere.
    node.name = element.Attribute("name");
    node.position = ReadNumber(element, "at", 0.0f);
    node.weight = element.Attribute("weight");
    node.mask = element.Attribute("mask");
    switch (node.type)
    {
      case NodeDescription::Type::Machine:
        node.start = element.Attribute("start");
        // ReadNode passes this value on to the children, where it is the default duration of
        // transitions.
        node.seconds = ReadNumber(element, "blend", 0.0f);
        break;
      case NodeDescription::Type::Blend:
        node.axis = element.Attribute("by");
        node.rate = element.Attribute("rate");
        node.wrap = ReadNumber(element, "wrap", 0.0f);
        break;
      case NodeDescription::Type::Layer:
        break;
      case NodeDescription::Type::Anim:
        node.clip = AddClipName(element.Attribute("clip"));
        node.isLooping = ReadNumber(element, "loop", 0.0f) != 0.0f;
        break;
      case NodeDescription::Type::Mask:
        node.maskDefault = ReadNumber(element, "default", 0.0f);
        node.list = element.Attribute("on");
        break;
      case NodeDescription::Type::Params:
        node.list = element.Attribute("values");
        break;
      case NodeDescription::Type::Transition:
        ReadTransition(element, machineSeconds, node);
        break;
    }
  }

  NodeDescription ReadNode(const TiXmlElement& element, float machineSeconds, int depth)
  {
    NodeDescription node;
    node.line = element.Row();
    // The depth is checked before any child is read, which is what stops the recursion. The node
    // returned here keeps its default type, but the recorded error keeps it from being built.
    const auto type = std::ranges::find(kElementTypes, element.Value(), [](const auto& row) { return row.first; });
    if (type == std::end(kElementTypes) || depth > kDeepestNesting)
    {
      m_Error.Set(node.line, FormatString("<%s> is unknown or nested too deeply", element.Value()));
      return node;
    }
    node.type = type->second;
    // Has to come before the children, because they are given node.seconds. Only direct children
    // of a machine get its duration; those of a blend or a layer get 0.
    ReadAttributes(element, machineSeconds, node);
    for (const TiXmlElement* child = element.FirstChildElement(); child; child = child->NextSiblingElement())
      node.children.push_back(ReadNode(*child, node.seconds, depth + 1));
    // The descriptions live as long as the info, so spare capacity is given back.
    node.children.shrink_to_fit();
    return node;
  }

  GStateCharacterInfo& m_Info;
  FileError& m_Error;
};
}

bool FileError::Set(int where, VString&& what)
{
  // An empty text is the only sign of "no error", so a message must not be empty to count. The
  // constant result lets a failing function report and return false in one statement.
  if (text.IsEmpty())
    *this = {where, std::move(what)};
  return false;
}

bool ParseFiniteNumber(std::string_view text, float& value)
{
  // The number must fill the whole text: "1.5" passes, while " 1.5", "+1.5" and "1.5s" don't.
  // from_chars accepts "inf" and "nan", hence the last test. The value may have been overwritten
  // even when the result is false.
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  return error == std::errc() && end == text.data() + text.size() && std::isfinite(value);
}
}

VSmartPtr<GStateCharacterInfo> GStateCharacterInfo::Parse(std::string_view text, const char* fileName)
{
  VSmartPtr<GStateCharacterInfo> info = new GStateCharacterInfo;
  info->fileName = fileName;
  gstate::FileError error;
  // The document is declared in the condition so that the else branch can still ask it for the
  // parser's error.
  if (TiXmlDocument document; ParseXml(document, text, fileName))
    gstate::StateMachineFileReader(*info, error).ReadDocument(document);
  else
    error.Set(document.ErrorRow(), document.ErrorDesc());

  // A trial build finds the names that don't resolve.
  if (error.text.IsEmpty() && gstate::BuildTree(info->top, {}, error))
    return info;
  VisError_cl::Warning("GStateCharacterInfo::Parse: %s, line %i: %s. The file is not used.", fileName, error.line,
                       error.text.AsChar());
  return nullptr;
}
