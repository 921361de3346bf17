#pragma once

#include "Engine/Base/Math/Curve.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Game/App/GameModule.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Cutscenes/Node.h"

#include <initializer_list>
#include <unordered_map>

// A node class is completely defined in one .cpp file in Cutscenes/Nodes, together with similar classes:
//
//   // Waits until the object is near its target.
//   class WaitUntilNearNode : public Node
//   {
//     V_DECLARE_CLASS
//
//   public:
//     static void AddProperties(NodeProperties& list)
//     {
//       list.Add<&WaitUntilNearNode::m_Target>("Target", "", "What to wait for", "VaelReference");
//       list.Add<&WaitUntilNearNode::m_Distance>("Distance", "300", "In cm");
//     }
//     bool IsFinished() override { ... GetObject<VisObject3D_cl>() ... FindObject<VisObject3D_cl>("Target", m_Target) }
//
//   private:
//     VString m_Target;
//     float m_Distance = 300.0f;
//   };
//   V_DEFINE_NODE(WaitUntilNearNode, Node);
//
// This registers the class for levels and the console, and makes archives contain its properties. If a node has
// counters, random choices or other state that must survive saving, override ExchangeState.

// The properties that a node class adds to those of Node. Archives contain them in the order in which they are added.
class NodeProperties
{
public:
  // The parameters are those of VARIABLE_LIST::Add.
  template <auto Member>
  void Add(const char* name, const char* defaultText, const char* helpText, const char* hints = "")
  {
    AddTransient<Member>(name, defaultText, helpText, hints);
    AddField(name, ExchangeMember<Member>);
  }
  // Adds a property that levels don't store, such as a preview switch for the editor.
  template <auto Member>
  void AddTransient(const char* name, const char* defaultText, const char* helpText, const char* hints = "")
  {
    m_List.Add<Member>(name, defaultText, helpText, hints);
  }
  // Adds a VSmartPtr<Curve2D>, which is set from a text "x,y,in x,in y,out x,out y#...". If samplesPerPoint is above 0,
  // the curve gets a lookup table with this number of samples for each point.
  template <auto Member>
  void AddCurve(const char* name, const char* defaultText, const char* helpText, int samplesPerPoint = 0)
  {
    AddCurve(name, defaultText, helpText, samplesPerPoint, ExchangeMember<Member>,
             [](Node& node) -> VSmartPtr<Curve2D>& { return GetMember<Member>(node); });
  }

  // For archives that differ from the order above
  void SetArchiveVersion(int32_t version);  // call this before adding properties
  void SetArchiveOrder(std::initializer_list<const char*> names);

private:
  friend class NodeClassRegistration;
  friend bool ActsAfterStart(const Node& node);
  friend void ExchangeNodeProperties(VArchive& archive, Node& node);
  friend void SetNodeCurve(Node& node, std::string_view name, const char* text);
  struct Record;
  using Exchange = void (*)(VArchive& archive, Node& node);
  using GetCurve = VSmartPtr<Curve2D>& (*)(Node& node);

  NodeProperties(VARIABLE_LIST& list, Record& record) : m_List(list), m_Record(record) {}
  static std::unordered_map<const VType*, Record>& GetRecords();
  void AddField(const char* name, Exchange exchange);
  void AddCurve(const char* name, const char* defaultText, const char* helpText, int samplesPerPoint, Exchange exchange,
                GetCurve get);

  template <auto Member>
  static auto& GetMember(Node& node)
  {
    return static_cast<typename VMemberPointer<decltype(Member)>::Owner&>(node).*Member;
  }
  template <auto Member>
  static void ExchangeMember(VArchive& archive, Node& node)
  {
    auto& value = GetMember<Member>(node);
    using Value = std::remove_reference_t<decltype(value)>;
    if constexpr (std::is_same_v<Value, bool>)
      archive.ExchangeBoolAsInt(value);
    else if constexpr (std::is_same_v<Value, VSmartPtr<Curve2D>>)
      ExchangeCurve(archive, value);
    else if constexpr (std::is_same_v<Value, hkvVec4>)
      archive.Exchange(value.x, value.y, value.z, value.w);
    else
      archive.Exchange(value);
  }

  VARIABLE_LIST& m_List;
  Record& m_Record;
};

inline constexpr int kNodeListFlags = 3;

class NodeClassRegistration
{
public:
  // If the texts are null, they are derived from the class's name without "Node". The category begins with a blank.
  NodeClassRegistration(VType& type, void (*addProperties)(NodeProperties& list), bool actsAfterStart,
                        const char* description = nullptr, const char* category = nullptr);

  // Returns false for a class that only overrides OnStart, because its nodes do nothing afterwards.
  template <typename Class>
  static constexpr bool ActsAfterStart()
  {
    using Step = void (Node::*)();
    return !std::is_same_v<decltype(&Class::OnResume), Step> || !std::is_same_v<decltype(&Class::OnEnd), Step> ||
           !std::is_same_v<decltype(&Class::ExecEachFrame), Step> ||
           !std::is_same_v<decltype(&Class::IsFinished), bool (Node::*)()>;
  }

  template <typename Class>
  static constexpr auto GetAdder() -> void (*)(NodeProperties& list)
  {
    if constexpr (requires { &Class::AddProperties; })
      return &Class::AddProperties;
    else
      return nullptr;
  }
};

// Functions with which Node and Cutscene use the registrations
bool ActsAfterStart(const Node& node);
void ExchangeNodeProperties(VArchive& archive, Node& node);
void SetNodeCurve(Node& node, std::string_view name, const char* text);  // ignores properties that are not curves

// Defines a node class: V_DEFINE_NODE(RandomNode, Node, "Finishes with one of several channels", " Random"). The texts
// are optional.
#define V_DEFINE_NODE(Class, Base, ...)                                                                               \
  V_DEFINE_CLASS(Class, Base, GameModule);                                                                            \
  static const NodeClassRegistration g_NodeClass##Class(Class::s_Type, NodeClassRegistration::GetAdder<Class>(),      \
                                                        NodeClassRegistration::ActsAfterStart<Class>() __VA_OPT__(, ) \
                                                            __VA_ARGS__)
