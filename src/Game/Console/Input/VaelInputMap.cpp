/*
 * Connects the player's keys, mouse and pad to the game's triggers, and adds what the plain
 * trigger states lack: repeats for held triggers, a pause in input when a screen opens, and
 * vibration. The constructor loads the bindings in layers and maps them; BindCommand changes one,
 * maps everything anew and saves it. Update has to run once a frame, as held times, the pause and
 * the vibration advance there.
 */
#include "Game/Console/Input/VaelInputMap.h"

#include "Engine/Base/App.h"
#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Platform/UserFolder.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/Settings/Settings.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace
{
VaelInputMap* g_InputMap = nullptr;

constexpr const char* kCustomBindingsFile = "input_custom.cfg";
constexpr float kWalkScale = 0.5f;  // speed for keys, which have no intermediate positions

// Returns how often a held trigger has fired again. The first four intervals become shorter in equal steps.
int CountRepeats(float heldSeconds, float shortInterval, float longInterval)
{
  // With intervals of 0.1 and 0.5 the step is 0.1, so the trigger fires again after 0.5, 0.9, 1.2
  // and 1.4 seconds and then every 0.1. A held time of 1.0 gives 2. The short interval must be
  // above zero.
  const float step = (longInterval - shortInterval) / 4.0f;
  float start = 0.0f;
  for (int i = 0; i < 4; ++i)
  {
    start += longInterval - step * i;
    if (heldSeconds < start)
      return i;
  }
  return 4 + static_cast<int>((heldSeconds - start) / shortInterval);
}
}

VaelInputMap* GetInputMap()
{
  return g_InputMap;
}

// Life

VaelInputMap::VaelInputMap() : VInputMap(kTriggerCount), m_CommandBindings(GetBuiltInBindings())
{
  g_InputMap = this;
  ReadBindings("input_default.txt", m_CommandBindings);
  // The copy is taken between the two files, so that it holds the defaults without the player's
  // changes. WriteCustomBindings saves only what differs from it.
  m_DefaultBindings = m_CommandBindings;
  ReadBindings(kCustomBindingsFile, m_CommandBindings);
  RebuildMappings();
}

VaelInputMap::~VaelInputMap()
{
  // Otherwise the pad could go on shaking, since nobody would call ShakePad to end it.
  StopForceFeedback();
  g_InputMap = nullptr;
}

void VaelInputMap::Update()
{
  VInputMap::Update();
  m_ActiveDevice = VInput::IsPadActiveDevice() ? 1 : 0;
  const float seconds = GetGameGlobals()->GetGameTimer().GetTimeDifference();
  if (m_SecondsToNotice > 0.0f)
  {
    constexpr float kLongestGlance = 0.1f;  // a frame that takes longer shows the screen no more than once
    // A frame of 2 seconds counts as 0.1, so a pause of 0.5 seconds lasts for at least five
    // frames.
    m_SecondsToNotice -= std::min(seconds, kLongestGlance);
    HoldBackControls();
  }
  MeasureHeldTimes(seconds);
  ShakePad(seconds);
}

// Reading

hkvVec2 VaelInputMap::GetMovementAxes(bool withWalkScaling)
{
  const hkvVec2 stick(GetTriggerState(kTrigger_StickX), GetTriggerState(kTrigger_StickY));
  const hkvVec2 keys(GetTriggerState(kTrigger_MoveRight) - GetTriggerState(kTrigger_MoveLeft),
                     GetTriggerState(kTrigger_MoveForwards) - GetTriggerState(kTrigger_MoveBackwards));
  const bool isWalking = withWalkScaling && GetTriggerState(kTrigger_Run) == 0.0f;
  // Only the keys are slowed down, because a stick can be tilted partway. Opposite keys cancel
  // each other out.
  const hkvVec2 sum = stick + keys * (isWalking ? kWalkScale : 1.0f);
  // Each axis is limited on its own, so a diagonal can be longer than 1.
  return {std::clamp(sum.x, -1.0f, 1.0f), std::clamp(sum.y, -1.0f, 1.0f)};
}

void VaelInputMap::MeasureHeldTimes(float seconds)
{
  for (int trigger = 0; trigger < kTriggerCount; ++trigger)
  {
    HeldTime& held = m_HeldTimes[trigger];
    held.before = held.now;
    // -1 means not held and 0 is the first frame of a press; after that the time adds up. Keeping
    // the previous value lets GetTriggerWithRepeat see what changed in this frame.
    if (PeekTriggerState(trigger) == 0.0f)
      held.now = -1.0f;
    else
      held.now = held.before < 0.0f ? 0.0f : held.before + seconds;
  }
}

float VaelInputMap::GetTriggerWithRepeat(int trigger, float shortInterval, float longInterval)
{
  const HeldTime& held = m_HeldTimes.at(trigger);
  // The first frame needs its own test, as the repeat count is still 0 then. Later the trigger
  // fires when the count has risen since the last frame, once even if a long frame spans several
  // repeats.
  const bool hasStarted = held.now >= 0.0f && held.before < 0.0f;
  const bool fires = hasStarted || CountRepeats(held.now, shortInterval, longInterval) >
                                       CountRepeats(held.before, shortInterval, longInterval);
  return fires ? GetTriggerState(trigger) : 0.0f;
}

bool DetectActivePad()
{
  for (int pad = 0; pad < VInput::kPadCount; ++pad)
  {
    // The lowest pad number wins if Start is down on several pads.
    if (VInput::IsPadStartDown(pad))
    {
      VInput::SetActivePad(pad);
      return true;
    }
  }
  return false;
}

bool VaelInputMap::AnyInputPressed()
{
  // DetectActivePad comes first because it also selects the pad, and a held key would otherwise
  // skip it. Another key pressed while one is held isn't reported as new.
  const bool isHeld = DetectActivePad() || VInput::IsAnyKeyDown() || VInput::IsAnyMouseButtonDown();
  const bool wasHeld = std::exchange(m_WasAnyInputHeld, isHeld);
  return isHeld && !wasHeld;
}

// Screens

void VaelInputMap::BeginScreen(float secondsToNotice)
{
  // Acts at once for the current frame; Update repeats it until the time has run out.
  HoldBackControls();
  m_SecondsToNotice = secondsToNotice;
}

void VaelInputMap::ReturnToPlay()
{
  constexpr int kScreenTriggers[] = {kTrigger_Confirm, kTrigger_Back, kTrigger_Pause};
  // What the player does by holding a control begins now if he has pressed it while the screen disappeared.
  struct
  {
    int held, press;
    bool hasBegun = false;
  } actions[] = {{kTrigger_ShadowLeapHeld, kTrigger_ShadowLeap},
                 {kTrigger_CoverHeld, kTrigger_Cover},
                 {kTrigger_DragCorpseHeld, kTrigger_DragCorpse}};
  // The held states are noted before the controls are returned, and the matching presses follow
  // afterwards.
  for (auto& action : actions)
    action.hasBegun = PeekTriggerState(action.held) != 0.0f;
  ReturnControls(kScreenTriggers);
  for (const auto& action : actions)
    if (action.hasBegun)
      PressTrigger(action.press);
  m_SecondsToNotice = 0.0f;
}

// Commands

void VaelInputMap::RebuildMappings()
{
  // Mappings add up, so the old ones must go before the bindings are mapped again.
  ClearMappings();
  for (const char* alt : {"CT_KB_LALT", "CT_KB_RALT"})
    MapTriggerWithModifier(kTrigger_AltF4, GetControlCode(alt), VInputDevice::Keyboard, GetControlCode("CT_KB_F4"),
                           VTriggerKind::Press);
  for (const VaelTriggerRow& row : GetTriggerRows())
  {
    for (const VString& control : SplitString(row.controls, ' ', true))
      MapControl(row, GetControlCode(control));
    // Rows without a known command keep just their fixed controls.
    if (const int command = FindCommandIndex(row.command); command < kCommandCount)
      for (const ControlBinding& binding : m_CommandBindings[command])
        MapControl(row, binding.control);
  }
}

void VaelInputMap::MapControl(const VaelTriggerRow& row, int control)
{
  MapTrigger(row.trigger, GetControlDevice(control), control, row.kind, row.scale, GetControlDeadZone(control));
}

void VaelInputMap::BindCommand(std::string_view commandName, VInputDevice device, int controlCode)
{
  const int command = FindCommandIndex(commandName);
  if (command == kCommandCount)
    return;
  // The new control replaces all earlier ones of the command, and kControl_None leaves it unbound.
  m_CommandBindings[command].clear();
  if (controlCode != kControl_None)
    m_CommandBindings[command].push_back({device, controlCode});
  RebuildMappings();
  WriteCustomBindings();
}

void VaelInputMap::WriteCustomBindings() const
{
  const VString path = VPathHelper::CombineDirAndFile(GetUserFolder(), kCustomBindingsFile);
  if (!VReplaceFile(path.AsChar(), WriteChangedBindings(m_CommandBindings, m_DefaultBindings)))
    VisError_cl::Warning("VaelInputMap::BindCommand: '%s' can't be written; the new key holds until the program ends",
                         path.AsChar());
}

int VaelInputMap::GetFirstControl(std::string_view commandName) const
{
  const int command = FindCommandIndex(commandName);
  // An unknown command and an unbound one give the same answer.
  if (command == kCommandCount || m_CommandBindings[command].empty())
    return kControl_None;
  return m_CommandBindings[command].front().control;
}

bool RequestShutdownOnAltF4()
{
  VisionApp_cl* application = Vision::GetApplication();
  if (!application || !g_InputMap || g_InputMap->GetTriggerState(kTrigger_AltF4) == 0.0f)
    return false;
  if (!application->WantsToQuit())  // log it once, because several callers may ask in the same frame
    VisError_cl::SystemMessage("Shutdown requested: Alt+F4");
  application->Quit();
  return true;
}

// Vibration

void VaelInputMap::PlayForceFeedback(int strength, float frequency, float seconds)
{
  if (!GetGameGlobals()->GetSettings().GetBool("ForceFeedback") || !VInput::IsPadConnected(VInput::GetActivePad()))
    return;
  m_ForceFeedback = {strength, frequency, seconds};
  // Starts the vibration now instead of at the next Update.
  ShakePad(0.0f);
}

void VaelInputMap::StopForceFeedback()
{
  m_ForceFeedback = {};
  VInput::SetVibration(VInput::GetActivePad(), 0);
}

void VaelInputMap::ShakePad(float seconds)
{
  ForceFeedback& feedback = m_ForceFeedback;
  if (feedback.seconds <= 0.0f)
    return;
  feedback.elapsed += seconds;
  // Stopping also resets the stored values, so later calls leave at the test above.
  if (feedback.elapsed >= feedback.seconds)
    return StopForceFeedback();
  // Each period starts at full strength and fades evenly. At a frequency of 2, the share is 0.5
  // after 0.25 seconds and 1 again after 0.5.
  const float periods = feedback.elapsed * feedback.frequency;
  // While the pad isn't the active device it stays still, but the time runs on.
  const float share = m_ActiveDevice == 1 ? 1.0f - (periods - std::floor(periods)) : 0.0f;
  VInput::SetVibration(VInput::GetActivePad(), static_cast<int>(feedback.strength * share));
}
