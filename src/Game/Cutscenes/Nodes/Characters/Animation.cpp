/*
 * Plays one animation on the node's character and turns the animation events into channels. Begin
 * registers the callbacks and starts the animation; when its end is reported with the matching ID,
 * the node either finishes or, if it loops, plays the animation again. The ID and the playing flag
 * are saved together, so that a loaded game can tell an animation that never started from one that
 * is running or over. OnEnd removes the callbacks and takes a looping character out of its state.
 */
#include "Game/Animations/Character/AnimationQueries.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/Cutscenes/NodeRoutines.h"
#include "Game/Cutscenes/PreCacheNode.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

// Plays an animation. Animation events that occur meanwhile are emitted as channels.
class AnimationNode : public AnimationPreCacheNode
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = AnimationNode;
    list.Add<&This::m_EffectName>("EffectName", "", "Name of Animation", "Animations");
    list.Add<&This::m_LoopInfinite>("LoopInfinite", "FALSE",
                                    "If true, the main animation will be looped until the node ends. The node itself "
                                    "will end immediately, so you have to end-sync it to some other node or enter a "
                                    "Length.");
    list.Add<&This::m_ForceStartImmediately>(
        "ForceStartImmediately", "FALSE",
        "If true, the first animation will be started immediately without blending. Usefull for setting entities into "
        "pose, e.g. while screen is faded to black");
    list.Add<&This::m_Blending>("Blending", "TRUE",
                                "If false, do not use animation blending from and out of the animation.");
    list.Add<&This::m_BlendOutTime>("BlendOutTime", "0.3",
                                    "Animation is considered finished at this many seconds prior to end. Increase it "
                                    "to start blending into next animation earlier.");
    list.Add<&This::m_BlendInTime>("BlendInTime", "0.25", "Animation Blend In Time");
    list.Add<&This::m_OnlyUpperBody>("OnlyUpperBody", "FALSE", "If true, animation is only on the upper body");
    list.Add<&This::m_StartLocation>("AssumedStartLocation", "",
                                     "If set, the exact starting location (position) of the animation. If this is not "
                                     "a marker, AssumedStartLookAt is optional (and the orientation is taken from this "
                                     "parameter).",
                                     "VaelReference");
    list.Add<&This::m_StartLookAt>(
        "AssumedStartLookAt", "",
        "If set, the exact starting lookat-direction. Must be set if AssumedStartLocation is a marker.",
        "VaelReference");
    // Archives hold BlendInTime last, although the editor shows it after BlendOutTime. The names
    // must match those passed to Add, because a name that is not found here moves to the end.
    list.SetArchiveOrder({"EffectName", "LoopInfinite", "ForceStartImmediately", "Blending", "BlendOutTime",
                          "OnlyUpperBody", "AssumedStartLocation", "AssumedStartLookAt", "BlendInTime"});
  }

  // Life
  void OnStart() override
  {
    // Cleared before the base class starts, so that a game saved during loading contains the ID 0.
    // OnResume takes this as a sign to start from the beginning.
    m_AnimationId = 0;
    m_IsPlaying = false;
    AnimationPreCacheNode::OnStart();
  }
  // The saved character continues the animation itself, unless it was one for the upper body. That must be started
  // again.
  void OnResume() override
  {
    const auto* character = GetObject<GrannyEntity>();
    if (!character || m_AnimationId == 0)  // the animation was still being loaded when the game was saved
      return OnStart();
    SkipPreCache();
    // If the node was playing but the character doesn't know the ID, the animation is started
    // again and gets a new ID. Otherwise it is still running or already over, and only the
    // callbacks have to be registered again.
    if (m_IsPlaying && !character->IsPlaying(m_AnimationId))
      Begin();
    else
      Listen();
  }
  void Listen() override
  {
    g_Callbacks.OnAnimationFinished.RegisterCallback(this);
    g_Callbacks.OnAnimationEvent.RegisterCallback(this);
  }
  void ExecEachFrame() override
  {
    // A looping animation is not skipped, because it would start again at each end.
    if (!IsPreCachePending() && m_IsPlaying && !m_LoopInfinite && GetCutscene()->IsSkipping())
      JumpToEnd();
  }
  bool IsFinished() override
  {
    if (!PreCacheNode::IsFinished())
      return false;
    // A loop never holds up the cutscene once loading is over. A missing character also ends the
    // wait, because its animation can no longer report an end.
    return m_LoopInfinite || !m_IsPlaying || !VaelReference<GrannyEntity>::Get(*this, false);
  }
  void OnAbort() override
  {
    AnimationPreCacheNode::OnAbort();
    // For a loop, OnEnd does this instead.
    if (!m_LoopInfinite)
      ReturnToDefaultState();
  }
  void OnEnd() override
  {
    // Deregistered before the character leaves its state. Otherwise an end reported during that
    // call would make the callback start a loop again.
    g_Callbacks.OnAnimationFinished.DeregisterCallback(this);
    g_Callbacks.OnAnimationEvent.DeregisterCallback(this);
    // Only a loop gets past the first condition, so the character's state is left here for loops
    // alone. Without a character there is nothing more to do either.
    if (!m_LoopInfinite || !ReturnToDefaultState())
      return;
    if (m_EffectName.EqualsI("pla_headache_01") && VaelReference<Avatar>::Get(*this, false))
      MovementInputBlockTime = 1.0f;
  }
  void GetOutcomeChannels(std::vector<VString>& channels) override
  {
    for (const TextTrackEntry& entry : GetAnimationTextTrackEntries(m_EffectName.AsChar()))
    {
      // Each event becomes one channel, even if the animation contains it several times. Events
      // without a text are left out.
      if (!entry.text.IsEmpty() && std::ranges::find(channels, entry.text) == channels.end())
        channels.push_back(entry.text);
    }
  }
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override
  {
    // The base class gets each callback first, also those that this class ignores because nothing
    // is playing.
    PreCacheNode::OnHandleCallback(data);
    if (!GetOwner() || !m_IsPlaying)
      return;
    // Events are emitted only while m_IsPlaying is true, so none follow after the animation's own
    // end.
    if (data->m_pSender == &g_Callbacks.OnAnimationEvent)
      EmitChannel(static_cast<NamedEventData&>(*data).m_Name);
    else if (data->m_pSender == &g_Callbacks.OnAnimationFinished &&
             static_cast<AnimationFinishedData&>(*data).m_RequestId == m_AnimationId)
    {
      // Cleared before a loop plays again, because Play sets the flag from the new ID. If there is
      // no character any more, it stays false and the loop stops.
      m_IsPlaying = false;
      if (m_LoopInfinite)
        Play();
    }
  }
  void ExchangeState() override
  {
    AnimationPreCacheNode::ExchangeState();
    // Loading reads the values in the order in which they were saved, so the base class stays
    // first and these two keep their places.
    SaveGameExchangeInt(m_AnimationId);
    SaveGameExchangeBool(m_IsPlaying);
  }

protected:
  std::vector<VString> GetAnimationNames() override { return {m_EffectName}; }
  void Begin() override
  {
    // Registered before the animation starts, so that events and an end reported during the start
    // are not missed.
    Listen();
    Play();
  }

private:
  void Play()
  {
    auto* character = GetObject<GrannyEntity>();
    if (!character)
      return;
    AnimPlayRequest request(m_EffectName);
    // For the upper body, turning Blending off has no effect here; only ForceStartImmediately
    // suppresses the blending then. For the whole body either of the two does.
    request.m_NoBlend = m_ForceStartImmediately || (!m_Blending && !m_OnlyUpperBody);
    // One value serves both purposes: with 0.3, the animation counts as finished 0.3 s before its
    // end and blends out during that time, so the next one can take over without a gap.
    request.m_fFinishLead = request.m_fBlendOutTime = m_BlendOutTime;
    request.m_fBlendInTime = m_BlendInTime;
    // No fallback position is passed, so the request keeps its own placement if the start location
    // can't be resolved.
    SetStartPlacement(request, *this, m_StartLocation, m_StartLookAt);
    if (m_OnlyUpperBody)
      m_AnimationId = character->CreateCutsceneNode(request);
    else
      m_AnimationId = m_Blending ? character->PlayAnimation(request) : character->PlayOverlayAnimation(request);
    // With an ID of 0 the node doesn't wait but finishes, and the error text names the animation.
    m_IsPlaying = m_AnimationId != 0;
    if (!m_IsPlaying)
      AppendErrorText("EffectName", FormatString("Unknown Animation '%s'", m_EffectName.AsChar()));
  }
  // Skips to the end of the animation. A running transition must end first.
  void JumpToEnd()
  {
    auto* character = GetObject<GrannyEntity>();
    if (!character)
      return;
    if (character->IsInTransition())
      character->UpdateCutsceneAnimation(m_AnimationId);
    character->UpdateCutsceneAnimation(m_AnimationId);
  }
  // Returns false if there is no character, which OnEnd uses to stop early.
  bool ReturnToDefaultState()
  {
    auto* character = GetObject<GrannyEntity>();
    if (character)
      character->LeaveSpecialMoveState();
    return character;
  }

  // Properties
  VString m_EffectName;
  // The initial values repeat the default texts in AddProperties, so change both together.
  bool m_LoopInfinite = false;
  bool m_ForceStartImmediately = false;
  bool m_Blending = true;
  float m_BlendOutTime = 0.3f;  // seconds
  float m_BlendInTime = 0.25f;
  bool m_OnlyUpperBody = false;
  VString m_StartLocation;
  VString m_StartLookAt;

  int32_t m_AnimationId = 0;  // ID in the character's playback
  // False both before the start and after the end; m_AnimationId is 0 only if no animation was
  // started.
  bool m_IsPlaying = false;
};
V_DEFINE_NODE(AnimationNode, PreCacheNode, "Node component for all scene object nodes", "Animation");
