/*
 * Lets a guard pause for a fixed or random time, or while a placeholder text is shown. The base
 * class notes the zone's clock at the start and compares it with the wanted duration on each
 * execution, so nothing has to be counted down. Subclasses choose the duration and the debug text;
 * the placeholder also draws while the wait is running.
 */
#include "Game/AI/AIAction.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIDebug.h"
#include "Game/AI/World/AIZone.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/TextHelpers.h"
#include "Game/World/Saves/SaveStream.h"

// Actions that wait, on the clock of the guard's zone.

class AIAction_WaitBase : public AIAction
{
public:
  AIAction_WaitBase(AIContext& context, float seconds) : AIAction(context), m_Seconds(seconds) {}

  AIActionStatus doStartExecution() override
  {
    // Read here and not in the constructor, so time spent between creation and start does not
    // shorten the wait.
    m_StartTime = m_Context.zone->clock;
    return kAIActionStatus_Running;
  }
  // A duration of zero or less still reports running at the start and succeeds in the first call
  // of this method.
  AIActionStatus doExecute() override
  {
    return GetRemainingTime() <= 0.0f ? kAIActionStatus_Succeeded : kAIActionStatus_Running;
  }
  void serialize(bool /*writing*/) override
  {
    SaveGameExchangeFloat(m_Seconds);  // saved because it may be random
    SaveGameExchangeFloat(m_StartTime);
  }

protected:
  // A wait of 5 seconds begun at clock 100 has 2 left at 103 and ends at 105. The result may be
  // negative and is meaningful only after the start.
  float GetRemainingTime() const { return m_Seconds - (m_Context.zone->clock - m_StartTime); }

  float m_Seconds;

private:
  float m_StartTime = 0.0f;
};

class AIAction_Wait : public AIAction_WaitBase
{
public:
  using AIAction_WaitBase::AIAction_WaitBase;
  VString getDebugText() override { return FormatString("%f seconds (%f remaining)", m_Seconds, GetRemainingTime()); }
};

class AIAction_WaitRandom : public AIAction_WaitBase
{
public:
  // Raises the maximum to the minimum if it is smaller, so the range is never reversed: 3 and 2
  // give a draw between 3 and 3.
  AIAction_WaitRandom(AIContext& context, float minSeconds, float maxSeconds)
      : AIAction_WaitBase(context, RandomBetween(minSeconds, std::max(minSeconds, maxSeconds)))
  {}
  VString getDebugText() override
  {
    return FormatString("randomized %f seconds (%f remaining)", m_Seconds, GetRemainingTime());
  }
};

// Placeholder for behaviour that is still to be designed. Shows its text above the guard.
class AIAction_Todo : public AIAction_WaitBase
{
public:
  AIAction_Todo(AIContext& context, const AIString& text, float seconds)
      : AIAction_WaitBase(context, seconds),
        m_Text(text)
  {}

  // The text is added anew on each execution that is still running. The one that ends the wait
  // adds nothing.
  AIActionStatus doExecute() override
  {
    const AIActionStatus status = AIAction_WaitBase::doExecute();
    if (status == kAIActionStatus_Running)
      ShowText();
    return status;
  }
  VString getDebugText() override { return FormatString("%s (%f sec)", m_Text.c_str(), m_Seconds); }

private:
  // For a text of two lines, A and B, the calls add ruler, B, A, ruler, which reads as A above B
  // between the rulers.
  void ShowText() const
  {
    static const VColorRef kMagenta(255, 0, 255);
    static const char* const kRuler = "----------------------------------------------";
    AIDebugMessageList& messages = *m_Context.debugMessages;
    messages.AddLine(kRuler, kMagenta);
    const std::vector<std::string> lines = SplitAtEscapedNewlines(m_Text);
    // Messages are stacked upwards, so the last line comes first.
    for (auto line = lines.rbegin(); line != lines.rend(); ++line)
      messages.AddLine(line->c_str(), kMagenta);
    messages.AddLine(kRuler, kMagenta);
  }

  AIString m_Text;
};

static const auto s_Wait = RegisterAIAction<AIAction_Wait>("$wait", AIBTFloatParamSpec("$seconds"));
static const auto s_WaitRandom = RegisterAIAction<AIAction_WaitRandom>("$waitRandom", AIBTFloatParamSpec("$minSeconds"),
                                                                       AIBTFloatParamSpec("$maxSeconds"));
static const auto s_Todo = RegisterAIAction<AIAction_Todo>("$todo", AIBTStringParamSpec("$displayText"),
                                                           AIBTFloatParamSpec("$displayDuration"));
