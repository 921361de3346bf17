/*
 * Nodes that put a character into a state, play random animations from a list, or fit the
 * animations of two characters together. The list nodes share a base that splits the names,
 * follows the current animation in m_Playback and restores it after loading, while the derived
 * classes decide what to play and when. Nodes that emit events collect them in a recorder during
 * the callbacks and emit them from ExecEachFrame. The two nodes for pairs either place an object
 * relative to its target in each frame, or start and stop a synchronisation that the avatar
 * carries out.
 */
#include "Game/AI/Enemy/Enemy.h"
#include "Game/Animations/Character/AnimationQueries.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Cutscenes/CutsceneParameters.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/Cutscenes/NodeRoutines.h"
#include "Game/Cutscenes/PreCacheNode.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/Saves/SaveStream.h"

#include <algorithm>
#include <utility>

// Nodes that choose from several animations, or match the animations of two characters

class ChangeGrannyStateNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = ChangeGrannyStateNode;
    list.Add<&This::m_TargetState>("TargetState", "", "Target state to put the granny animation entity into.");
    list.Add<&This::m_Block>("Block", "FALSE", "Should the node block until the entity is back in idle state?");
  }
  void OnStart() override
  {
    // Cleared so that a node that is started again requests the state again.
    m_IsReached = false;
    Listen();
  }
  // The recorder is registered, not the node, so events are only collected here. ExecEachFrame
  // emits them.
  void Listen() override { g_Callbacks.OnAnimationEvent.RegisterCallback(&m_Events); }
  void ExecEachFrame() override
  {
    // Until the character is in the state or accepts the request, the request is repeated in each
    // frame. Events recorded meanwhile stay in the list and are emitted in the first frame after
    // that.
    if (m_IsReached)
    {
      // The list is emptied before the first channel is emitted. An event that occurs during the
      // loop thus goes into the new list and is emitted in the next frame, without changing the
      // list that is being read.
      for (const VString& name : std::exchange(m_Events.m_Names, {}))
        EmitChannel(name);
    }
    else if (auto* character = GetObject<GrannyEntity>())
      m_IsReached = character->IsInStateByPath(m_TargetState) || character->RequestStateByPath(m_TargetState);
  }
  void ExchangeState() override
  {
    Node::ExchangeState();
    // Saved so that a loaded node doesn't request a state that the character may already have left
    // again.
    SaveGameExchangeBool(m_IsReached);
  }
  bool IsFinished() override
  {
    // Without Block, or without a character, the rule of Node applies.
    const auto* character = m_Block ? VaelReference<GrannyEntity>::Get(*this, false) : nullptr;
    if (!character)
      return Node::IsFinished();
    // A blocking node never finishes while the character is in the state. Outside of it, the node
    // finishes if the state had been reached or its request accepted, and otherwise when Node
    // would finish.
    return !character->IsInStateByPath(m_TargetState) && (m_IsReached || Node::IsFinished());
  }
  void OnEnd() override
  {
    g_Callbacks.OnAnimationEvent.DeregisterCallback(&m_Events);
    // Names that were not emitted are dropped, so that they don't appear when the node runs again.
    m_Events.m_Names.clear();
  }
  void GetOutcomeChannels(std::vector<VString>& channels) override
  {
    // The events belong to a state of this particular character, so without one no channels can be
    // listed.
    const auto* character = GetObject<GrannyEntity>();
    if (!character)
      return;
    for (const TextTrackEntry& entry : character->GetStateTextTrackEntries(m_TargetState))
      channels.push_back(entry.text);
  }

private:
  VString m_TargetState;  // path of a state such as "Normal|Idle"
  bool m_Block = false;
  bool m_IsReached = false;
  AnimationEventRecorder m_Events;
};
V_DEFINE_NODE(ChangeGrannyStateNode, Node);

// Base of the nodes with a list of animations.
class AnimationListNode : public AnimationPreCacheNode
{
public:
  void OnStart() override
  {
    // Prepared before the base class starts, because Begin and ExecEachFrame of the derived
    // classes use the names.
    m_Names = GetNames();
    m_Playback.m_AnimationId = 0;
    // Nothing is playing yet, so IsOver must be true. AnimationRandomLoopNode starts its first
    // animation because of this, and AnimationRandomNode doesn't wait if Begin finds nothing to
    // play.
    m_Playback.m_IsFinished = true;
    AnimationPreCacheNode::OnStart();
  }
  // The saved character continues the animation itself.
  void OnResume() override
  {
    auto* character = GetObject<GrannyEntity>();
    if (!character || m_Playback.m_AnimationId == 0)  // the animation was still being loaded when the game was saved
      return OnStart();
    SkipPreCache();
    // The names and the character are not saved, so both are restored here. Without the character,
    // IsOver would be true at once.
    m_Names = GetNames();
    m_Playback.m_Character = character;
    // An animation that the character no longer plays counts as finished, because its end would
    // not be reported any more. The |= keeps a saved end.
    m_Playback.m_IsFinished |= !character->IsPlaying(m_Playback.m_AnimationId);
    Listen();
  }
  void ExchangeState() override
  {
    AnimationPreCacheNode::ExchangeState();
    SaveGameExchangeInt(m_Playback.m_AnimationId);
    SaveGameExchangeBool(m_Playback.m_IsFinished);
  }
  void OnAbort() override
  {
    AnimationPreCacheNode::OnAbort();
    if (auto* character = GetObject<GrannyEntity>())
      character->LeaveSpecialMoveState();
    // Set directly, so that the node is over even if leaving the state reports no end for this ID.
    m_Playback.m_IsFinished = true;
  }
  void OnEnd() override { g_Callbacks.OnAnimationFinished.DeregisterCallback(&m_Playback); }
  void Listen() override { g_Callbacks.OnAnimationFinished.RegisterCallback(&m_Playback); }

protected:
  std::vector<VString> GetAnimationNames() override { return GetNames(); }
  // Only registers the callback. Derived classes start the animations, either in their own Begin
  // or in ExecEachFrame.
  void Begin() override { Listen(); }
  // "clap,wave" gives the two names "clap" and "wave".
  std::vector<VString> GetNames() const { return SplitString(m_EffectName, ',', true); }
  void Play(GrannyEntity& character, const AnimPlayRequest& request, NodeAnimationSlot slot)
  {
    PlayNodeAnimation(m_Playback, character, request, slot);
    // PlayNodeAnimation has already marked the playback as finished in this case, so an unknown
    // name doesn't block the node.
    if (m_Playback.m_AnimationId == 0)
      AppendErrorText("EffectName", FormatString("Unknown Animation '%s'", request.m_Name.AsChar()));
  }

  VString m_EffectName;
  std::vector<VString> m_Names;
  NodeAnimationPlayback m_Playback;
};

// Plays one animation from the list, chosen when the node begins, and finishes when it is over.
// Its events are emitted as channels. If the cutscene is being skipped, the animation is moved on
// in each frame until it ends.
class AnimationRandomNode : public AnimationListNode
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = AnimationRandomNode;
    list.Add<&This::m_EffectName>("EffectName", "",
                                  "All effect names to play separated by comma. One of them is played at random.");
    list.Add<&This::m_Blending>("Blending", "TRUE",
                                "If false, do not use animation blending from and out of the animation.");
    list.Add<&This::m_IsSynchronised>("SyncWithOtherAnimation", "FALSE",
                                      "If true, do not blend motion/rotation delta from old animation. Use this if you "
                                      "want to precisely sync this animation to an other (e.g. in instant kills).");
    list.Add<&This::m_StartLocation>("AssumedStartLocation", "",
                                     "If set, the exact starting location (position) of the animation. If this is not "
                                     "a marker, AssumedStartLookAt is optional (and the orientation is taken from this "
                                     "parameter).",
                                     "VaelReference");
    list.Add<&This::m_StartLookAt>(
        "AssumedStartLookAt", "",
        "If set, the exact starting lookat-direction. Must be set if AssumedStartLocation is a marker.",
        "VaelReference");
    list.Add<&This::m_Duration>(
        "FixedAnimationDuration", "0",
        "Set the duration of an animation to a fixed value (0 means original animation duration)");
  }
  void ExecEachFrame() override
  {
    if (IsPreCachePending())
      return;
    // Emitted before the check for the end, so that events recorded in the same frame as the end
    // are not lost.
    for (const VString& name : std::exchange(m_Events.m_Names, {}))
      EmitChannel(name);
    if (m_Playback.IsOver() || !GetCutscene()->IsSkipping())
      return;
    // One call for each frame is enough: as long as the animation is not over, the next frame
    // calls this again.
    if (auto* character = GetObject<GrannyEntity>())
      character->UpdateCutsceneAnimation(m_Playback.m_AnimationId);
  }
  bool IsFinished() override { return AnimationListNode::IsFinished() && m_Playback.IsOver(); }
  void OnEnd() override
  {
    AnimationListNode::OnEnd();
    g_Callbacks.OnAnimationEvent.DeregisterCallback(&m_Events);
    m_Events.m_Names.clear();
  }
  void Listen() override
  {
    // OnResume of the base class also calls Listen, so a loaded node receives both the end and the
    // events again.
    AnimationListNode::Listen();
    g_Callbacks.OnAnimationEvent.RegisterCallback(&m_Events);
  }
  // Adds the events that all of the animations contain.
  void GetOutcomeChannels(std::vector<VString>& channels) override
  {
    // It is not known in advance which animation will be played, so only events common to all of
    // them are certain. If the first contains "hit" and "step" and the second only "hit", the
    // result is "hit". The candidates can come from the first animation, because a common event
    // must occur there too.
    const std::vector<VString> names = GetNames();
    for (const TextTrackEntry& entry : GetAnimationTextTrackEntries(names.empty() ? "" : names.front().AsChar()))
    {
      const auto hasEvent = [&](const VString& name) {
        const std::vector<TextTrackEntry> entries = GetAnimationTextTrackEntries(name.AsChar());
        return std::ranges::find(entries, entry.text, &TextTrackEntry::text) != entries.end();
      };
      if (std::ranges::all_of(names, hasEvent))
        channels.push_back(entry.text);
    }
  }

protected:
  void Begin() override
  {
    auto* character = GetObject<GrannyEntity>();
    // Without a character or names nothing is started, and the playback remains finished from
    // OnStart.
    if (!character || m_Names.empty())
      return;
    Listen();
    // RandomInt returns at most the size minus 1, so the index is valid for a list that is not
    // empty, which was checked above.
    AnimPlayRequest request(m_Names[static_cast<size_t>(RandomInt(static_cast<int>(m_Names.size())))]);
    request.m_RootMotion = !m_IsSynchronised;
    request.m_fDuration = m_Duration;
    // The victim of a takedown must be dead before he begins to stand up, even if a frame takes long.
    constexpr float kVictimBlendOutTime = 0.05f;  // seconds
    if (const auto* enemy = VCast<Enemy>(character); enemy && enemy->m_IsBeingKilled)
      request.m_fBlendOutTime = kVictimBlendOutTime;
    // The avatar runs up to his victim at an even speed, and stands there before he reaches for him.
    constexpr float kApproachTime = 0.35f;  // seconds
    // Only the avatar is aligned in this way, and only if the node has a start location to which
    // he can run.
    if (!m_StartLocation.IsEmpty() && VCast<Avatar>(character))
    {
      request.m_fAlignTime = kApproachTime;
      request.m_AlignFromStart = true;
    }
    // The character's own position is the fallback. If the location gives no position, a look-at
    // reference alone is therefore enough to turn him where he stands.
    SetStartPlacement(request, *this, m_StartLocation, m_StartLookAt, character->GetPosition());
    Play(*character, request, m_Blending ? NodeAnimationSlot::Main : NodeAnimationSlot::Overlay);
  }

private:
  bool m_Blending = true;
  bool m_IsSynchronised = false;
  VString m_StartLocation;
  VString m_StartLookAt;
  float m_Duration = 0.0f;  // seconds; 0 keeps the duration of the animation
  AnimationEventRecorder m_Events;
};
V_DEFINE_NODE(AnimationRandomNode, PreCacheNode);

// Plays random animations one after the other until the cutscene ends the node.
class AnimationRandomLoopNode : public AnimationListNode
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = AnimationRandomLoopNode;
    list.Add<&This::m_EffectName>("EffectName", "", "All effect names to play separated by comma.");
    list.Add<&This::m_AllowSameTwice>("AllowSameAnimationTwice", "TRUE",
                                      "If false, the same animation won't be played twice in a row (must have more "
                                      "than one animation).");
  }
  void ExecEachFrame() override
  {
    // A new animation starts as soon as the previous one is over. If a name can't be played, the
    // playback is over at once and the next frame draws again.
    if (IsPreCachePending() || m_Names.empty() || !m_Playback.IsOver())
      return;
    const int count = static_cast<int>(m_Names.size());
    // -1 never equals a drawn index, so the loop below then runs only once. A single name needs
    // this even if repeats are forbidden, because the loop would never end otherwise. With 3 names
    // and a last index of 1, it draws until it gets 0 or 2. Positions are compared, not names, so
    // a name that is listed twice can follow itself.
    const int previous = m_AllowSameTwice || count == 1 ? -1 : m_LastIndex;
    do
      m_LastIndex = RandomInt(count);
    while (m_LastIndex == previous);
    if (auto* character = GetObject<GrannyEntity>())
      Play(*character, AnimPlayRequest(m_Names[static_cast<size_t>(m_LastIndex)]), NodeAnimationSlot::Main);
  }
  // There is always another animation to play, so the end must come from outside the node.
  bool IsFinished() override { return false; }
  void ExchangeState() override
  {
    AnimationListNode::ExchangeState();
    // Saved so that the first animation drawn after loading doesn't repeat the last one either.
    SaveGameExchangeInt(m_LastIndex);
  }

protected:
  void Begin() override
  {
    AnimationListNode::Begin();
    // A new run may begin with any name. When a running animation is resumed, Begin is not called
    // and the loaded index stays.
    m_LastIndex = -1;
  }

private:
  bool m_AllowSameTwice = true;
  int32_t m_LastIndex = -1;
};
V_DEFINE_NODE(AnimationRandomLoopNode, PreCacheNode);

// Places the object where its animation must start to match the animation of the target.
class SetToStartAnimationNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = SetToStartAnimationNode;
    list.Add<&This::m_Animation1>("Anim1", "", "First animation to get the relative animation start position.",
                                  "Animations(Entity1)");
    list.Add<&This::m_Animation2>("Anim2", "", "Second animation to get the relative animation start position.",
                                  "Animations(Entity2)");
    list.Add<&This::m_Target>("Target", "",
                              "Entity that execute the second animation. The entity in engineObjectId is placed "
                              "relative to this entities position to match the start of the animations.",
                              "VaelReference");
  }
  void OnStart() override
  {
    hkvVec3 position1, position2;
    hkvQuat rotation1, rotation2;
    // Anim2 may be a list, of which only the first name counts: "a,b" gives "a". Without a comma,
    // find returns npos and substr keeps the whole text.
    const VString animation2 = m_Animation2.View().substr(0, m_Animation2.View().find(','));
    if (!GetObject<VisObject3D_cl>())
      return;
    if (!GetAnimationRootMotion(m_Animation1.AsChar(), position1, rotation1))
      return AppendErrorText("Anim1", "Anim1 not an animation");
    if (!GetAnimationRootMotion(animation2.AsChar(), position2, rotation2))
      return AppendErrorText("Anim2", "Anim2 not an animation");
    // Normalised first, so that the inverse is a pure rotation without scaling.
    rotation2.Normalize();
    // The difference between the two root placements shows where the first animation starts as
    // seen from the second. If both have the same rotation, the relative rotation is the identity
    // and the object gets the rotation of the target.
    m_RelativePosition = position1 - position2;
    m_RelativeRotation = rotation1 * rotation2.GetInverse();
  }
  void ExecEachFrame() override
  {
    // Both objects are looked up again in each frame, so the placement follows a moving target and
    // pauses while either of them is missing.
    auto* object = GetObject<VisObject3D_cl>();
    const auto* target = object ? FindObject<VisObject3D_cl>("Target", m_Target) : nullptr;
    if (!target)
      return;
    // The offset turns with the target. With an offset of (0, 100, 0) and an unrotated target at
    // (500, 0, 0), the object is placed at (500, 100, 0).
    const hkvVec3 position = target->GetPosition() + target->GetRotationMatrix() * m_RelativePosition;
    const hkvMat3 rotation = target->GetRotationMatrix() * hkvMat3(m_RelativeRotation);
    // Characters are moved by their own functions, other objects by setting the transform
    // directly.
    if (auto* character = VCast<GrannyEntity>(object))
    {
      character->TeleportTo(position, false, true);
      return character->SetRotation(rotation);
    }
    object->SetPosition(position);
    object->SetRotationMatrix(rotation);
  }

private:
  VString m_Animation1;
  VString m_Animation2;
  VString m_Target;
  // In the space of the target, from OnStart; ExecEachFrame converts it to the world.
  hkvVec3 m_RelativePosition;
  hkvQuat m_RelativeRotation;
};
V_DEFINE_NODE(SetToStartAnimationNode, Node);

// Keeps the animation of the avatar in step with that of an enemy while the node runs. The node
// only passes on its properties at the start and stops the synchronisation at the end; the avatar
// does the work in between.
class SyncAnimsNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = SyncAnimsNode;
    list.Add<&This::m_Offset>("offset", "0", "Offset between animations");
    list.Add<&This::m_Strength>("syncSpeed", "30",
                                "Speed in which the animations are synchronized, the higher this value is, the faster "
                                "the animations are synced");
    list.Add<&This::m_Animation1>("animation1", "", "Name of animation1");
    list.Add<&This::m_Animation2>("animation2", "", "Name of animation2");
    list.Add<&This::m_Target>("Target", "", "Entity to sync with", "VaelReference");
  }
  void OnStart() override
  {
    auto* enemy = FindObject<Enemy>("Target", m_Target);
    auto* avatar = GetObject<Avatar>();
    // Needs both: the node's own object must be the avatar and the target an enemy. Otherwise
    // nothing is synchronised.
    if (enemy && avatar)
      avatar->StartAnimationSync(enemy, m_Offset, m_Animation1, m_Animation2, m_Strength);
  }
  void OnEnd() override
  {
    // The avatar is looked up again instead of being stored, because he may no longer exist when
    // the node ends.
    if (auto* avatar = GetObject<Avatar>())
      avatar->StopAnimationSync();
  }
  void CollectReferences(EntitySet& entities, const CutsceneParameterMap& parameters) override
  {
    Node::CollectReferences(entities, parameters);
    // Added to what Node collects, because m_Target is a property of this class.
    entities.Add(VaelReference<Enemy>::Resolve(m_Target, *this, false));
  }

private:
  float m_Offset = 0.0f;
  float m_Strength = 30.0f;
  VString m_Animation1;
  VString m_Animation2;
  VString m_Target;
};
V_DEFINE_NODE(SyncAnimsNode, Node);
