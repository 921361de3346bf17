/*
 * Turns questions about entities, cutscene parameters, distances and object counts into channel
 * names on which a cutscene can branch. The property and parameter tests share one path: a
 * comparison reduces two texts to a difference, and Holds applies the operator from the node's
 * properties to it. The nodes derived from BooleanTestNode hand their answer to SetResult.
 * CountNode stands apart with two channels of its own, and can also leave the number behind as a
 * flag of the cutscene. The work is done within OnStart, so later changes in the world don't alter
 * a result.
 */
#include "Engine/Scene/Meshes/Mesh.h"
#include "Engine/Scene/Trigger.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneResource.h"

#include <limits>

// Nodes that test something when they start, and finish with the result as channel

namespace
{
// The enumerators stand in the same order as the texts in kComparisons: "!=" and NotEqual are both
// at position 3. A new operator needs the same place in both.
enum class Comparison : int32_t
{
  Less,
  LessOrEqual,
  Equal,
  NotEqual,
  GreaterOrEqual,
  Greater
};
constexpr const char* kComparisons = "<,<=,==,!=,>=,>";

// The difference is negative, 0 or positive, like the result of a three-way comparison.
bool Holds(Comparison comparison, int difference)
{
  switch (comparison)
  {
    case Comparison::Less:
      return difference < 0;
    case Comparison::LessOrEqual:
      return difference <= 0;
    case Comparison::Equal:
      return difference == 0;
    case Comparison::NotEqual:
      return difference != 0;
    case Comparison::GreaterOrEqual:
      return difference >= 0;
    case Comparison::Greater:
      return difference > 0;
  }
  // Reached only with a value outside the enumeration; the test then fails whatever the difference
  // is.
  return false;
}

// Compares character by character, so "10" comes before "2" because '1' comes before '2', and
// upper and lower case differ.
int CompareTexts(const VString& left, const VString& right)
{
  return left.View().compare(right.View());
}

// If the left text is not a number, it counts as the largest number; a right text counts as the smallest positive one.
int CompareNumbers(const VString& left, const VString& right)
{
  // Since the two fallbacks differ, two texts that aren't numbers never count as equal: the same
  // word on both sides gives 1, so "==" fails and ">" holds.
  float leftNumber = 0.0f, rightNumber = 0.0f;
  ParseFloat(left, leftNumber, std::numeric_limits<float>::max());
  ParseFloat(right, rightNumber, std::numeric_limits<float>::min());
  return leftNumber < rightNumber ? -1 : leftNumber > rightNumber ? 1 : 0;
}

// Anything counts as true except an empty text, "0" and "false" in any case. So "10" and "2" are
// both true, and so is "no".
bool IsTrue(const VString& text)
{
  return !text.IsEmpty() && text != "0" && !text.EqualsI("false");
}

int CompareBooleans(const VString& left, const VString& right)
{
  // The braces turn each bool into 0 or 1. "10" against "2" gives 1 - 1 = 0, which is equal, and
  // "1" against "false" gives 1 - 0 = 1.
  return int{IsTrue(left)} - int{IsTrue(right)};
}

// Base of the tests that finish with "true" or "false"
class BooleanTestNode : public Node
{
public:
  void GetOutcomeChannels(std::vector<VString>& channels) override
  {
    channels.insert(channels.end(), {"true", "false"});
  }

protected:
  // The two names must stay the same as those listed in GetOutcomeChannels.
  void SetResult(bool result) { SetOutcomeChannel(result ? "true" : "false"); }
};
}

// Tests the model file or a variable of the node's object against a fixed text. If the object or
// the variable doesn't exist, the result is "false" with every operator, even with "!=".
class IfPropertyNode : public BooleanTestNode
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&IfPropertyNode::m_Property>("Property", "", "Name of the property to check.", "Property");
    list.Add<&IfPropertyNode::m_Operator>("Operator", "==", "The operator to use when testing.", kComparisons);
    list.Add<&IfPropertyNode::m_Value>("Value", "", "The value to test against.");
  }
  // "ModelFile" is a reserved name: it leads to the mesh of the entity and is never looked up as a
  // variable.
  void OnStart() override { SetResult(m_Property == "ModelFile" ? TestModel() : TestVariable()); }

private:
  bool TestModel()
  {
    const VisBaseEntity_cl* entity = GetObject<VisBaseEntity_cl>();
    if (!entity)
      return false;
    // An entity without a mesh goes on with an empty file name instead of failing the test, so
    // "!=" holds for it against any real file name.
    VString file = entity->GetMesh() ? entity->GetMesh()->GetFilename() : VString();
    // Drops one leading separator, so that "/Models/a.model" equals a value of "Models/a.model".
    // Paths that start with two backslashes, or with a slash and a backslash, keep their
    // beginning.
    if ((file.BeginsWith("\\") && !file.BeginsWith("\\\\")) || (file.BeginsWith("/") && !file.BeginsWith("/\\")))
      file = file.Mid(1);
    return Holds(m_Operator, CompareTexts(file, m_Value));
  }
  bool TestVariable()
  {
    auto* object = GetObject<VisTypedEngineObject_cl>();
    const VisVariable_cl* variable = object ? object->GetVariable(m_Property.AsChar()) : nullptr;
    if (!variable)
      return false;
    // The value is read as text whatever its type; the type only decides how the two texts are
    // compared.
    const VString value = variable->GetValue(*object);
    switch (variable->GetType())
    {
      case VULPTYPE_INT:
      case VULPTYPE_UINT:
      case VULPTYPE_FLOAT:
      case VULPTYPE_DOUBLE:
        // Integers pass through float here, which holds whole numbers exactly only up to 16777216.
        // 16777217 therefore counts as equal to 16777216.
        return Holds(m_Operator, CompareNumbers(value, m_Value));
      case VULPTYPE_BOOL:
        // The texts are compared without regard to case, so "TRUE" matches "true". Unlike
        // CompareBooleans, this doesn't treat "1" and "true" as the same.
        return Holds(m_Operator, CompareNoCase(value, m_Value));
      default:
        return Holds(m_Operator, CompareTexts(value, m_Value));
    }
  }

  VString m_Property;
  Comparison m_Operator = Comparison::Equal;
  VString m_Value;
};
V_DEFINE_NODE(IfPropertyNode, Node);

// Tests a parameter of the running cutscene. Parameters are plain texts without a type, so the
// node itself says whether to read them as text, number or truth value.
class IfParamNode : public BooleanTestNode
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&IfParamNode::m_ParamName>(
        "ParamName", "", "Name of the parameter. (Do not make this a parameter but put in the name as text).");
    list.Add<&IfParamNode::m_Operator>("Operator", "==", "The operator to use when testing.", kComparisons);
    list.Add<&IfParamNode::m_Value>("Value", "", "The value to test against.");
    list.Add<&IfParamNode::m_CompareType>(
        "CompareType", "String",
        "The type of comparation. (Example: String: '10' < '2', Number: '10' > '2', Bool: '10' == '2')",
        "String,Number,Boolean");
    // Value precedes Operator here, unlike in the calls above, so the archive order can't be
    // derived from the order of those calls.
    list.SetArchiveOrder({"ParamName", "Value", "Operator", "CompareType"});
  }
  void OnStart() override { SetResult(Holds(m_Operator, Compare(GetParameter()))); }

private:
  // In the same order as the names listed for the "CompareType" property.
  enum class CompareType : int32_t
  {
    String,
    Number,
    Boolean
  };
  int Compare(const VString& parameter) const
  {
    if (m_CompareType == CompareType::Number)
      return CompareNumbers(parameter, m_Value);
    return m_CompareType == CompareType::Boolean ? CompareBooleans(parameter, m_Value)
                                                 : CompareTexts(parameter, m_Value);
  }
  VString GetParameter()
  {
    const CutsceneParameterMap& parameters = GetCutscene()->GetParameterMap();
    const auto parameter = parameters.find(m_ParamName);
    if (parameter != parameters.end())
      return parameter->second;
    // An unknown name is reported, but the test still runs with an empty text. With the String
    // type, "!=" against "5" therefore ends with "true".
    AppendErrorText("ParamName", FormatString("Unknown parameter '%s'", m_ParamName.AsChar()));
    return "";
  }

  VString m_ParamName;
  Comparison m_Operator = Comparison::Equal;
  VString m_Value;
  CompareType m_CompareType = CompareType::String;
};
V_DEFINE_NODE(IfParamNode, Node);

class IfMovementTypeNode : public BooleanTestNode
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&IfMovementTypeNode::m_MovementType>("MovementType", "Normal",
                                                  "Type of the movement of the referenced granny entity we test for.",
                                                  "Normal/Sneak/Climb/Cover/Human");
  }
  void OnStart() override
  {
    // Without a character SetResult isn't called, so neither "true" nor "false" is chosen.
    if (const GrannyEntity* character = GetObject<GrannyEntity>())
      SetResult(character->GetMoveType() == m_MovementType);
  }

private:
  MOVETYPE m_MovementType = MOVE_NORMAL;
};
V_DEFINE_NODE(IfMovementTypeNode, Node);

class CheckDistanceNode : public BooleanTestNode
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&CheckDistanceNode::m_Distance>("Distance", "300", "Distance to be checked (in cm)");
    list.Add<&CheckDistanceNode::m_Target>("Target", "", "Entity to check distance with", "VaelReference");
  }
  void OnStart() override
  {
    const auto* entity = GetObject<VisBaseEntity_cl>();
    const auto* target = FindObject<VisBaseEntity_cl>("Target", m_Target);
    // Comparing squares avoids a square root. The limit itself is outside: an offset of (180, 240,
    // 0) gives 90000, which isn't less than 300 * 300, so the result is "false". If either entity
    // is missing, no result is set.
    if (entity && target)
      SetResult((target->GetPosition() - entity->GetPosition()).GetLengthSquared() < m_Distance * m_Distance);
  }
  // Replaces the base method with an empty one, so this node reports neither its object nor its
  // target.
  void CollectReferences(EntitySet&, const CutsceneParameterMap&) override {}

private:
  float m_Distance = 300.0f;
  VString m_Target;
};
V_DEFINE_NODE(CheckDistanceNode, Node);

// Counts objects in a trigger box or in the node's zone.
class CountNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&CountNode::m_What>("What", "Anything",
                                 "What thing should be counted? (Counting is for the engineObjectID, except if thats "
                                 "empty then the stage is used)",
                                 "Anything/Dead Enemies/Living Enemies/Avatars");
    list.Add<&CountNode::m_ConditionPrefix>(
        "ConditionPrefix", "",
        "If this is non-empty, use it as prefix for a condition prefix_xxx where xxx is the actual counted number, "
        "e.g. if its 'enemies', set 'enemies_23' if there are 23 entities counted.");
  }
  void OnStart() override
  {
    const auto count =
        std::ranges::count_if(GetCandidates(), [this](VisTypedEngineObject_cl* object) { return IsCounted(object); });
    SetOutcomeChannel(count > 0 ? "some" : "none");
    // The flag is set for a count of 0 too, as in "enemies_0". Flags from earlier counts aren't
    // cleared here: after counting 3 and later 2, this node has set both "enemies_3" and
    // "enemies_2".
    if (!m_ConditionPrefix.IsEmpty())
      GetCutscene()->SetFlag(FormatString("%s_%i", m_ConditionPrefix.AsChar(), static_cast<int>(count)));
  }
  void GetOutcomeChannels(std::vector<VString>& channels) override
  {
    channels.insert(channels.end(), {"none", "some"});
  }

private:
  enum class What : int32_t
  {
    Anything,
    DeadEnemies,
    LivingEnemies,
    Avatars
  };

  std::vector<VisTypedEngineObject_cl*> GetCandidates()
  {
    // A trigger box takes precedence over the zone. With neither of them the list is empty, which
    // leads to "none" and a count of 0.
    if (const auto* box = VaelReference<TriggerBoxEntity_cl>::Get(*this))
    {
      std::vector<VisTypedEngineObject_cl*> inside;
      // The box holds weak pointers, so an entry may be null by now. Nulls are passed on, and
      // IsCounted leaves them out.
      for (const VWeakPtr<VisBaseEntity_cl>& entity : box->GetEntitiesInside())
        inside.push_back(entity.Get());
      return inside;
    }
    const VisZoneResource_cl* zone = GetParentZone();
    return zone ? zone->GetObjects() : std::vector<VisTypedEngineObject_cl*>();
  }
  bool IsCounted(VisTypedEngineObject_cl* object) const
  {
    const Enemy* enemy = VCast<Enemy>(object);
    switch (m_What)
    {
      case What::Anything:
        return object != nullptr;
      case What::DeadEnemies:
        // Dead means no more than not active, so each enemy belongs to exactly one of the two
        // enemy groups.
        return enemy && !enemy->IsActive();
      case What::LivingEnemies:
        return enemy && enemy->IsActive();
      case What::Avatars:
        return VCast<Avatar>(object) != nullptr;
    }
    return false;
  }

  What m_What = What::Anything;
  VString m_ConditionPrefix;
};
V_DEFINE_NODE(CountNode, Node);
