/*
 * Keeps one record for each registered node class, keyed by its VType, so that general functions
 * can work on a node without knowing its class. A registration object fills the record: it builds
 * the variable list and notes for each stored property a function that exchanges it with an
 * archive. Later functions look the record up by the node's own type; a type without one has
 * nothing to exchange and counts as acting after the start.
 */
#include "Game/Cutscenes/NodeClass.h"

#include "Game/App/MathHelpers.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <unordered_map>

struct NodeProperties::Record
{
  struct Field
  {
    const char* name;
    Exchange exchange;
  };
  struct Curve
  {
    const char* name;
    GetCurve get;
    int samplesPerPoint;
  };

  // Texts to which variable lists point
  VString description;
  VString category;

  bool actsAfterStart = true;
  // Without a value, no version number is exchanged, and the fields follow directly.
  std::optional<int32_t> archiveVersion;
  std::vector<Field> fields;  // in the order of the archive
  std::vector<Curve> curves;
};

// Never destroyed, like the type records that refer to it.
std::unordered_map<const VType*, NodeProperties::Record>& NodeProperties::GetRecords()
{
  // Created on first use, because registrations are static objects in several .cpp files, whose
  // order of initialisation is not fixed. Elements of an unordered_map stay where they are when it
  // grows, so pointers to the texts of a record remain valid.
  static auto& records = *new std::unordered_map<const VType*, Record>;
  return records;
}

// Building

void NodeProperties::SetArchiveVersion(int32_t version)
{
  m_Record.archiveVersion = version;
}

void NodeProperties::SetArchiveOrder(std::initializer_list<const char*> names)
{
  // Sorts by the position of each name in the list, so call this after adding the properties. A
  // name that is not listed goes to the end. AnimationNode adds BlendInTime as its sixth property
  // but lists it last, at position 8, so it is archived last. The variable list keeps its own
  // order.
  std::ranges::sort(m_Record.fields, {}, [&](const Record::Field& field) {
    return std::ranges::find(names, std::string_view(field.name)) - names.begin();
  });
}

void NodeProperties::AddField(const char* name, Exchange exchange)
{
  m_Record.fields.push_back({name, exchange});
}

void NodeProperties::AddCurve(const char* name, const char* defaultText, const char* helpText, int samplesPerPoint,
                              Exchange exchange, GetCurve get)
{
  m_List.AddWithoutMember(name, defaultText, helpText, "Curve");
  AddField(name, exchange);
  // Besides being a field of the archive, the curve is recorded by name, so that SetNodeCurve can
  // find it and loading can rebuild its lookup table.
  m_Record.curves.push_back({name, get, samplesPerPoint});
}

static VString GetShortName(const VType& type)
{
  constexpr std::string_view kEnd = "Node";
  const std::string_view name = type.GetClassName();
  // "ChangeGrannyStateNode" becomes "ChangeGrannyState"; a name with another ending stays as it
  // is.
  return name.ends_with(kEnd) ? name.substr(0, name.size() - kEnd.size()) : name;
}

NodeClassRegistration::NodeClassRegistration(VType& type, void (*addProperties)(NodeProperties& list),
                                             bool actsAfterStart, const char* description, const char* category)
{
  NodeProperties::Record& record = NodeProperties::GetRecords()[&type];
  record.actsAfterStart = actsAfterStart;
  record.description = description ? VString(description) : GetShortName(type);
  record.category = category ? VString(category) : " " + GetShortName(type);

  // Node's own properties are added without a category. The category of the class is set only
  // afterwards, for what addProperties adds.
  VisVariable_cl::s_szActiveCategory = nullptr;
  VARIABLE_LIST* list = new VARIABLE_LIST(record.description.AsChar(), kNodeListFlags, type.GetClassName());
  Node::Node_BuildVarList(*list);
  if (addProperties)
  {
    VisVariable_cl::s_szActiveCategory = record.category.AsChar();
    NodeProperties properties(*list, record);
    addProperties(properties);
  }
  type.SetVariables(list);
}

// Using

static void CreateCurveLookup(Curve2D& curve, int samplesPerPoint)
{
  // With 16 samples per point, a curve of 4 points gets a table of 64 samples.
  if (samplesPerPoint > 0)
    curve.CreateLookup(samplesPerPoint * curve.GetPointCount());
}

bool ActsAfterStart(const Node& node)
{
  const auto found = NodeProperties::GetRecords().find(node.GetTypeId());
  return found == NodeProperties::GetRecords().end() || found->second.actsAfterStart;
}

void ExchangeNodeProperties(VArchive& archive, Node& node)
{
  const auto found = NodeProperties::GetRecords().find(node.GetTypeId());
  if (found == NodeProperties::GetRecords().end())
    return;
  const NodeProperties::Record& record = found->second;
  // The version comes first and the fields follow in their recorded order, both when saving and
  // when loading. A change to this order changes the format.
  if (record.archiveVersion)
    archive.ExchangeVersion(*record.archiveVersion);
  for (const NodeProperties::Record::Field& field : record.fields)
    field.exchange(archive, node);
  // The tables depend on the number of points, so they are created after the fields have been
  // loaded.
  for (const NodeProperties::Record::Curve& curve : record.curves)
  {
    if (archive.IsLoading())
      CreateCurveLookup(*curve.get(node), curve.samplesPerPoint);
  }
}

void SetNodeCurve(Node& node, std::string_view name, const char* text)
{
  const auto found = NodeProperties::GetRecords().find(node.GetTypeId());
  if (found == NodeProperties::GetRecords().end())
    return;
  // The string_view makes this compare the characters of the names, not their addresses.
  const auto curve = std::ranges::find(found->second.curves, name, &NodeProperties::Record::Curve::name);
  if (curve == found->second.curves.end())
    return;
  VSmartPtr<Curve2D>& member = curve->get(node);
  member = ParseCurve(text);
  CreateCurveLookup(*member, curve->samplesPerPoint);
}
