/*
 * Turns a tree of node descriptions into a playable state machine in two phases. The first creates
 * the nodes recursively and hands each to its parent, noting blends and layer children in lists
 * beside their descriptions. The second walks these lists and resolves names into parameter and
 * mask nodes. An error is recorded without stopping the build, so later steps must cope with null
 * nodes, and the finished tree is then discarded in favour of a null result.
 */
#include "Engine/Animation/StateMachine/Blends.h"
#include "Engine/Animation/StateMachine/CharacterInfo.h"

#include <algorithm>
#include <charconv>

namespace gstate
{
namespace
{
// The words are views into the text and must not outlive it. Blanks in a row or at either end
// yield no empty words.
std::vector<std::string_view> SplitAtBlanks(std::string_view text)
{
  constexpr std::string_view kBlanks = " \t\n";
  std::vector<std::string_view> words;
  for (size_t start = text.find_first_not_of(kBlanks); start != std::string_view::npos;)
  {
    const size_t end = text.find_first_of(kBlanks, start);
    // For a last word without a blank after it, end is npos: substr clamps the length, and the
    // next search finds nothing and ends the loop. In "a  b" the words start at 0 and 3.
    words.push_back(text.substr(start, end - start));
    start = text.find_first_not_of(kBlanks, end);
  }
  return words;
}

// Creates all nodes first and links them afterwards, because a reference may point anywhere in the tree.
class TreeBuilder
{
public:
  TreeBuilder(const BoundClips& clips, FileError& error) : m_Clips(clips), m_Error(error) {}

  std::unique_ptr<state_machine> Build(const NodeDescription& description)
  {
    std::unique_ptr<state_machine> top = MakeMachine(description);
    top->SetName(description.name);
    // Full paths are resolved from this pointer, so it must be set before the linking loops.
    m_Top = top.get();
    for (const auto& [blend, blendDescription] : m_Blends)
      LinkBlend(*blend, *blendDescription);
    for (const auto& [child, childDescription] : m_LayerChildren)
      LinkLayerChild(*child, *childDescription);
    // The error must be empty on entry, since text left in it would turn a good tree into null.
    return m_Error.text.IsEmpty() ? std::move(top) : nullptr;
  }

private:
  using Type = NodeDescription::Type;

  // Creating

  std::unique_ptr<Node> MakeNode(const NodeDescription& description)
  {
    std::unique_ptr<Node> node = MakeUnnamedNode(description);
    node->SetName(description.name);
    // The leaf types never read their child descriptions, so without this check the children would
    // vanish silently.
    if (!description.children.empty() && !NodeCast<container>(node.get()))
      Fail(description, "'%s' cannot have children", description.name);
    return node;
  }

  std::unique_ptr<Node> MakeUnnamedNode(const NodeDescription& description)
  {
    switch (description.type)
    {
      case Type::Machine:
        return MakeMachine(description);
      case Type::Blend:
        return MakeBlend(description);
      case Type::Layer:
        return MakeLayer(description);
      case Type::Mask:
        return MakeMask(description);
      case Type::Params:
        return MakeParameters(description);
      case Type::Transition:
        // Reached for a transition under a blend or a layer, because MakeMachine sorts out its
        // own. A plain source then takes its place, so that callers still get a node to name and
        // add.
        Fail(description, "the transition to '%s' is outside a machine", description.target);
        break;
      case Type::Anim:
        break;
    }
    return MakeSource(description);
  }

  std::unique_ptr<state_machine> MakeMachine(const NodeDescription& description)
  {
    auto machine = std::make_unique<state_machine>(description.seconds);
    // States are added before transitions, whatever their order in the description, because
    // FindState sees only children that the machine already has.
    for (const NodeDescription& child : description.children)
    {
      if (child.type != Type::Transition)
        machine->AddChild(MakeNode(child));
    }
    for (const NodeDescription& child : description.children)
    {
      if (child.type == Type::Transition)
        AddTransitions(*machine, child);
    }
    RequirePoseChild(*machine, description);
    if (!description.start.IsEmpty())
      machine->SetStartState(FindState(*machine, description.start, description));
    // Makes the start state current without a blend. Without any state the request is refused, but
    // RequirePoseChild has recorded an error by then.
    machine->Force(machine->GetStartState());
    return machine;
  }

  void AddTransitions(state_machine& machine, const NodeDescription& description)
  {
    Node* target = FindState(machine, description.target, description);
    const std::vector<std::string_view> sources = SplitAtBlanks(description.list);
    if (sources.empty())
      Fail(description, "the transition to '%s' has no source", description.target);
    // Each source gets a transition of its own with the same name, trigger and duration: a list of
    // "A B" adds two.
    for (const std::string_view source : sources)
    {
      auto transition = std::make_unique<Transition>(description.trigger, description.secondsInState);
      transition->SetName(description.name);
      transition->SetDuration(description.seconds);
      // An unknown source also gives null, which SetNodes takes for any state. The error from
      // FindState keeps such a tree from being returned.
      transition->SetNodes(source == "*" ? nullptr : FindState(machine, source, description), target);
      machine.AddChild(std::move(transition));
    }
  }

  std::unique_ptr<Node> MakeBlend(const NodeDescription& description)
  {
    auto blend = std::make_unique<Blend>(description.wrap);
    for (const NodeDescription& child : description.children)
      blend->AddChild(MakeNode(child), child.position);
    RequirePoseChild(*blend, description);
    // The plain pointer stays valid when ownership moves to the parent. The description is not
    // copied and must stay in place until the linking is done.
    m_Blends.emplace_back(blend.get(), &description);
    return blend;
  }

  std::unique_ptr<Node> MakeLayer(const NodeDescription& description)
  {
    auto layer = std::make_unique<Layer>();
    for (const NodeDescription& child : description.children)
      m_LayerChildren.emplace_back(layer->AddChild(MakeNode(child)), &child);
    RequirePoseChild(*layer, description);
    return layer;
  }

  std::unique_ptr<Node> MakeSource(const NodeDescription& description) const
  {
    auto source = std::make_unique<anim_source>();
    source->SetPlayOnce(!description.isLooping);
    // The cast turns a negative clip into a huge index, so one comparison rejects both ends of the
    // range. The source then stays without an animation, and no error is recorded.
    if (static_cast<size_t>(description.clip) < m_Clips.size())
      source->BindAnimation(m_Clips[static_cast<size_t>(description.clip)]);
    return source;
  }

  static std::unique_ptr<Node> MakeMask(const NodeDescription& description)
  {
    GrannyUnboundTrackMask mask;
    mask.defaultWeight = description.maskDefault;
    // Listed bones get full weight and the others keep the default: with a default of 0 the mask
    // covers just the list.
    for (const std::string_view bone : SplitAtBlanks(description.list))
      mask.entries.push_back({bone, 1.0f});
    auto node = std::make_unique<mask_source>();
    node->SetTrackMask(mask);
    return node;
  }

  std::unique_ptr<Node> MakeParameters(const NodeDescription& description)
  {
    std::vector<float> values;
    for (const std::string_view word : SplitAtBlanks(description.list))
    {
      // Each word appends its own slot and is parsed into it, so the order of the list is the
      // order of the values.
      if (!ParseFiniteNumber(word, values.emplace_back()))
        Fail(description, "'%s' is not a number", word);
    }
    return std::make_unique<parameters>(values);
  }

  Node* FindState(const state_machine& machine, std::string_view name, const NodeDescription& user)
  {
    Node* state = machine.FindChildByName(name);
    // Masks and parameters have no pose and cannot serve as states. The result may be null after
    // the error.
    if (!state || !state->HasPose())
      Fail(user, "there is no state '%s'", name);
    return state;
  }

  void RequirePoseChild(const container& node, const NodeDescription& description)
  {
    for (int i = 0; i < node.GetChildCount(); ++i)
    {
      if (node.GetChild(i)->HasPose())
        return;
    }
    Fail(description, "'%s' has nothing to play", description.name);
  }

  // Linking

  // A full path counts from the top; a plain name means the nearest node of that name and kind on the way up.
  template <typename T>
  T* FindReferenced(const container& user, std::string_view name) const
  {
    if (name.find('|') != std::string_view::npos)
      return NodeCast<T>(m_Top->FindChildRecursively(name));
    // The search begins among the user's own children and climbs one parent at a time. A node of
    // the same name but another kind does not end it.
    for (const container* level = &user; level; level = level->GetParent())
    {
      if (T* found = NodeCast<T>(level->FindChildByName(name)))
        return found;
    }
    return nullptr;
  }

  // "Parameters:0", "Normal|Parameters:0", or either after "1-".
  ParameterReference FindParameter(const container& user, std::string_view text, const NodeDescription& description)
  {
    // "1-Normal|Parameters:0" is inverted and leaves "Normal|Parameters:0", which splits at its
    // last colon into the path and index 0.
    ParameterReference reference{nullptr, -1, text.starts_with("1-")};
    const std::string_view rest = text.substr(reference.isInverted ? 2 : 0);
    if (const size_t colon = rest.rfind(':'); colon != std::string_view::npos)
    {
      reference.node = FindReferenced<parameters>(user, rest.substr(0, colon));
      // When no number can be read, from_chars leaves the index at -1, and the range check below
      // reports it.
      std::from_chars(rest.data() + colon + 1, rest.data() + rest.size(), reference.index);
    }
    if (!reference.node || reference.index < 0 || reference.index >= reference.node->GetCount())
      Fail(description, "there is no parameter '%s'", text);
    return reference;
  }

  void LinkBlend(Blend& blend, const NodeDescription& description)
  {
    std::optional<ParameterReference> rate;
    // The rate is optional, but the axis is not: a text without a colon never yields a node and
    // fails.
    if (!description.rate.IsEmpty())
      rate = FindParameter(blend, description.rate, description);
    blend.SetParameters(FindParameter(blend, description.axis, description), rate);
  }

  void LinkLayerChild(Node& child, const NodeDescription& description)
  {
    // The cast holds because MakeLayer alone fills the list, with children it has just added to a
    // layer.
    Layer& layer = *static_cast<Layer*>(child.GetParent());
    Layer::Weighting weighting;
    // Numbers are multiplied into one constant and other words become parameter factors: "0.5
    // Parameters:0 0.5" scales the constant by 0.25 and adds one factor.
    for (const std::string_view word : SplitAtBlanks(description.weight))
    {
      if (float constant = 0.0f; ParseFiniteNumber(word, constant))
        weighting.constant *= constant;
      else
        weighting.factors.push_back(FindParameter(layer, word, description));
    }
    weighting.mask = FindReferenced<mask_source>(layer, description.mask);
    // A child may go without a mask, so only a name that was given and not found is an error.
    if (!description.mask.IsEmpty() && !weighting.mask)
      Fail(description, "there is no mask '%s'", description.mask);
    layer.SetWeighting(&child, std::move(weighting));
  }

  void Fail(const NodeDescription& description, const char* format, std::string_view name)
  {
    // The view need not end in a zero, which %s requires, hence the copy. It lives until the whole
    // statement is done. The format must contain exactly one %s.
    m_Error.Set(description.line, FormatString(format, VString(name).AsChar()));
  }

  const BoundClips& m_Clips;
  FileError& m_Error;
  const state_machine* m_Top = nullptr;
  std::vector<std::pair<Blend*, const NodeDescription*>> m_Blends;
  std::vector<std::pair<Node*, const NodeDescription*>> m_LayerChildren;
};
}

std::unique_ptr<state_machine> BuildTree(const NodeDescription& top, const BoundClips& clips, FileError& error)
{
  return TreeBuilder(clips, error).Build(top);
}
}
