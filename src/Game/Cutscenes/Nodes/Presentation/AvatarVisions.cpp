/*
 * Two cutscene nodes that change the player's view for as long as they run. The first swaps the
 * avatar's walking and standing states and adds a vision, then undoes both at its end. The second
 * is a state machine: each frame the clock advances, one phase step runs and may move on to the
 * next phase, and then the screen masks are updated. The steps need the white mask, so starting
 * and resuming both create it. An early end runs the phases that are left, so that controls,
 * vision and masks are put back and both channels are emitted.
 */
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/Overlay/ScreenMask.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Game/App/ConditionFlags.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/Effects/Visions/CutsceneVisions.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <utility>

// Nodes that change the player's view

class AvatarDrunkNode : public Node
{
  V_DECLARE_CLASS

public:
  void OnStart() override
  {
    Stand(BodyState::WalkRunDrunk, BodyState::StandDrunk);
    AddVision<DrunkVision>();
  }
  void OnEnd() override
  {
    Stand(BodyState::WalkRunNormal, BodyState::StandNormal);
    RemoveVision<DrunkVision>();
  }

private:
  // Has no effect while the avatar sneaks or is in cover.
  static void Stand(BodyState walking, BodyState standing)
  {
    Avatar* avatar = VaelGame::Get()->m_Avatar;
    if (!avatar || avatar->GetMoveType() != MOVE_NORMAL)
      return;
    avatar->RequestChangeTo(avatar->GetState(walking));
    avatar->RequestChangeTo(avatar->GetState(standing));
  }
};
V_DEFINE_NODE(AvatarDrunkNode, Node);

// A node that fades to white and then shows angels until a flag is set. A second white flash ends the vision.
class AvatarAngelVisionNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&AvatarAngelVisionNode::m_Flag>("Flag", "",
                                             "Name of a flag that we wait for. Once set, the second FadeToWhite starts "
                                             "and the node eventually ends");
    list.Add<&AvatarAngelVisionNode::m_Scope>("Scope", "CUTSCENE", kFlagScopeHelp, kFlagScopes);
  }
  void OnStart() override
  {
    // The controls stay off until EndVision gives them back under the second white.
    AllowActions(false);
    CoverInWhite();
    m_Frame = nullptr;
    m_Time = 0.0f;
    m_Phase = kPhase_FadeToWhite;
  }
  void OnResume() override
  {
    // The masks are not saved, so they are made again. A new white mask is opaque, which suits the
    // white phases, and the fades set their own whiteness at their next step. AwaitFlag never
    // touches it, so it is cleared here.
    CoverInWhite();
    if (m_Phase == kPhase_AwaitFlag)
      SetWhiteness(0.0f);
    if (m_Phase <= kPhase_VisionOff)
      AllowActions(false);
    // Up to kPhase_VisionOn the vision is still to come, and StartVision will show it. Showing it
    // here as well would add it twice.
    if (m_Phase > kPhase_VisionOn && m_Phase <= kPhase_VisionOff)
      ShowVision();
  }
  void ExchangeState() override
  {
    Node::ExchangeState();
    SaveGameExchangeEnum(m_Phase);
    SaveGameExchangeFloat(m_Time);
    // ShowVision leaves the blend alone, so after loading the frame of light goes on from the
    // saved strength.
    SaveGameExchangeFloat(m_Blend);
    SaveGameExchangeFloat(m_BlendTarget);
  }
  void ExecEachFrame() override
  {
    const float seconds = Vision::GetTimer()->GetTimeDifference();
    // An infinite time passes each timed phase at its next step, so a skipped node needs one frame
    // per phase. AwaitFlag ignores the time and still waits for its flag.
    m_Time = GetCutscene()->IsSkipping() ? kEndless : m_Time + seconds;
    StepPhase();
    // Comes after the step, which may have just created a mask that needs its size, or dropped
    // one.
    UpdateMasks(seconds);
  }
  bool IsFinished() override { return m_Phase == kPhase_Finished; }
  // Runs the remaining phases, however the node ends. They restore everything and emit their channels.
  void OnEnd() override
  {
    // The time is set in every round because AwaitFlag and PassWhite can turn the clock back. A
    // phase that does not move on is AwaitFlag without its flag, and is pushed on by hand. After a
    // normal end the phase is already kPhase_Finished, so no channel is emitted twice.
    while (m_Phase != kPhase_Finished)
    {
      const Phase phase = m_Phase;
      m_Time = kEndless;
      StepPhase();
      if (m_Phase == phase)
        GoOn();
    }
  }
  void GetOutcomeChannels(std::vector<VString>& channels) override
  {
    channels.insert(channels.end(), {"white_start", "white_end"});
  }

private:
  // The order counts: GoOn adds one to reach the next phase, and OnResume compares phases by their
  // position.
  enum Phase : int32_t
  {
    kPhase_FadeToWhite,
    kPhase_VisionOn,
    kPhase_White,
    kPhase_FadeFromWhite,
    kPhase_AwaitFlag,
    kPhase_FadeToWhiteAgain,
    kPhase_VisionOff,
    kPhase_WhiteAgain,
    kPhase_FadeFromWhiteAgain,
    kPhase_Finished
  };
  static constexpr float kEndless = std::numeric_limits<float>::infinity();
  static constexpr float kWhiteTime = 1.5f;  // delay before the white fades, in seconds
  static constexpr float kStrong = 1.0f, kWeak = 0.5f;

  void GoOn() { m_Phase = static_cast<Phase>(m_Phase + 1); }
  void StepPhase()
  {
    switch (m_Phase)
    {
      case kPhase_FadeToWhite:
      case kPhase_FadeToWhiteAgain:
        return FadeToWhite();
      case kPhase_VisionOn:
        return StartVision();
      case kPhase_White:
        return PassWhite("white_start");
      case kPhase_FadeFromWhite:
      case kPhase_FadeFromWhiteAgain:
        return FadeFromWhite();
      case kPhase_AwaitFlag:
        return AwaitFlag();
      case kPhase_VisionOff:
        return EndVision();
      case kPhase_WhiteAgain:
        return PassWhite("white_end");
      case kPhase_Finished:
        break;
    }
  }

  void FadeToWhite()
  {
    // The clock in seconds serves directly as the position, so the fade takes one second.
    SetWhiteness(m_Time);
    if (m_Time > 1.0f)
      GoOn();
  }
  void CoverInWhite()
  {
    m_White = new VisScreenMask_cl("255,255,255,255.col");
    m_White->SetZVal(0.0f);
  }
  void StartVision()
  {
    ShowVision();
    m_Blend = kStrong;
    m_BlendTarget = kWeak;
    GoOn();
  }
  void ShowVision()
  {
    RemoveVision<DrunkVision>();
    AddVision<AngelVision>();
    m_Frame = new VisScreenMask_cl("Textures/angelvision_screenmask.tga");
    m_Frame->SetTechnique(VisShaders_cl::LoadTechnique("ShaderLibs/Effects2.ShaderLib", "PlayerDamage"));
    m_Frame->SetZVal(0.0f);
  }
  // Ends the white phase. If the player skips the node, the picture still fades in normally.
  void PassWhite(const char* channel)
  {
    if (m_Time <= kWhiteTime)
      return;
    EmitChannel(channel);
    GoOn();
    if (!GetCutscene()->IsSkipping())
      return;
    // Puts the clock at the start of the fade, since an infinite time would finish it in one step.
    // A Step request is withdrawn as well, while other requests stay in force.
    m_Time = kWhiteTime;
    SkipRequest& request = VaelGame::Get()->m_SkipRequest;
    if (request == SkipRequest::Step)
      request = SkipRequest::None;
  }
  void FadeFromWhite()
  {
    constexpr float kFadeTime = 4.0f;
    // The clock has been running since the fade to white began. The picture is white until 1.5 s,
    // half way at 3.5 s (1 - 2 / 4 = 0.5) and clear at 5.5 s.
    SetWhiteness(1.0f - (m_Time - kWhiteTime) / kFadeTime);
    if (m_Time <= kWhiteTime + kFadeTime)
      return;
    GoOn();
    // Only the second fade leads to kPhase_Finished. After the first one both masks are still
    // needed.
    if (m_Phase == kPhase_Finished)
      m_White = m_Frame = nullptr;
  }
  void AwaitFlag()
  {
    if (!GetConditionManager(m_Scope).IsFlagSet(m_Flag))
      return;
    // Restarts the clock, because the second half uses the same times as the first.
    m_Time = 0.0f;
    m_BlendTarget = kStrong;
    GoOn();
  }
  void EndVision()
  {
    // All this happens behind full white, so the change is hidden and the player can already act
    // while the picture returns.
    AllowActions(true);
    RemoveVision<AngelVision>();
    m_Frame = nullptr;
    GoOn();
  }

  static void AllowActions(bool allow)
  {
    if (Avatar* avatar = VaelGame::Get()->m_Avatar)
      avatar->SetControlEnabled(allow);
  }
  void SetWhiteness(float position)  // from 0 (clear) to 1 (white)
  {
    // The whiteness rises slowly at first and fast at the end. Position 0.5 gives 1 - cos(45
    // degrees) = 0.293, squared 0.086, and so an alpha of 21. The clamp also handles the infinite
    // positions of a skipped node.
    const float angle = std::clamp(position, 0.0f, 1.0f) * std::numbers::pi_v<float> * 0.5f;
    const float rise = 1.0f - std::cos(angle);
    m_White->SetColor({255, 255, 255, static_cast<uint8_t>(rise * rise * 255.0f)});
  }
  void UpdateMasks(float seconds)
  {
    constexpr float kBlendRate = 0.5f, kLongestFrame = 0.5f;
    VCompiledTechnique* technique = m_Frame ? m_Frame->GetTechnique() : nullptr;
    // The offset is 0 at a blend of 1.0, and 2 * 0.5 - 2 = -1 at a blend of 0.5.
    const hkvVec4 data(2.0f, 2.0f * m_Blend - 2.0f, 1.0f, 0.0f);  // factor, offset, strength of white
    if (technique)
      technique->GetPass(0)->GetConstantBuffer(VShaderStage::Pixel).SetSingleParameterF("Data", &data.x);
    // The blend takes one second from 1.0 to 0.5. With the cap, even a very long frame moves it by
    // no more than 0.25.
    const float step = kBlendRate * std::min(seconds, kLongestFrame);
    m_Blend += std::clamp(m_BlendTarget - m_Blend, -step, step);
    // Read every frame, so that the masks still fill the screen after a change of resolution.
    int width = 0, height = 0;
    VisRenderContext_cl::GetMainContext()->GetSize(width, height);
    for (VisScreenMask_cl* mask : {m_White.Get(), m_Frame.Get()})
      if (mask)
        mask->SetTargetSize(static_cast<float>(width), static_cast<float>(height));
  }

  VString m_Flag;
  FlagScope m_Scope = FlagScope::Cutscene;
  // Starts as finished, so that OnEnd has nothing to run for a node that never started.
  Phase m_Phase = kPhase_Finished;
  float m_Time = 0.0f;   // in seconds, since the start or since the flag was set
  float m_Blend = 0.0f;  // opacity of the frame of light
  float m_BlendTarget = 0.0f;
  VSmartPtr<VisScreenMask_cl> m_White;  // null unless the node runs
  VSmartPtr<VisScreenMask_cl> m_Frame;  // null unless the vision is on
};
V_DEFINE_NODE(AvatarAngelVisionNode, Node);
