/*
 * Measures how long each lesson stays readable on the screen, and finds spoken lines that run over
 * each other. After Start, the callback at the end of each scene update passes the frame's time to
 * FollowLesson and FollowLines, which gather their results in m_Lessons and m_Overlaps. Report
 * compares the times of the lessons with their reading times and prints the totals. Start has to
 * come first, as nothing is followed before it, and it discards the earlier results.
 */
#include "tests/Drive/WordWatch.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Base/Vision.h"
#include "Engine/Gui/Context.h"
#include "Engine/Media/Sound/SoundObject.h"
#include "Game/AI/AIInstance.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/App/GameGlobals.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Cutscenes/Node.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Controls/MouseControllerAdaptableDialog.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/GUI/Modes/PlayGameMode.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

WordWatch& WordWatch::Get()
{
  // Built at the first call, which also registers the callback.
  static WordWatch watch;
  return watch;
}

static float GetReadingTime(const VString& textId)
{
  return GetGameGlobals()->GetTexts().GetReadingTime(textId.View());
}

WordWatch::WordWatch()
{
  Vision::Callbacks.OnUpdateSceneFinished.RegisterCallback(this);
}

void WordWatch::Start()
{
  // m_LessonSeconds needs no reset here, since FollowLesson sets it to zero when the next lesson
  // appears.
  m_IsOn = true;
  m_Lessons.clear();
  m_LessonId = "";
  m_Lines.clear();
  m_Overlaps.clear();
  m_OverlapCount = 0;
}

void WordWatch::OnHandleCallback(IVisCallbackDataObject_cl*)
{
  if (!m_IsOn || !GetGUIIngame())
    return;
  // Slow motion doesn't make anybody read or listen faster, so the time is taken unslowed.
  const float seconds = Vision::GetTimer()->GetUnslowedTimeDifference();
  FollowLesson(seconds);
  FollowLines(seconds);
}

// Lessons

static VString GetLessonId()
{
  if (GetGUIIngame()->m_Lessons.GetTutorialMessageId() == 0)
    return {};
  // A dialog that is fading out no longer counts as readable, so the lesson ends when the fading
  // begins.
  for (VDialog* dialog : GetMainGUIContext()->GetDialogs())
    if (const auto* lesson = VCast<MouseControllerAdaptableDialog>(dialog); lesson && !dialog->IsFadingOut())
      if (lesson->baseTextId.BeginsWith("infotext_"))
        return lesson->baseTextId;
  return {};
}

void WordWatch::FollowLesson(float seconds)
{
  // Nothing is added or closed in other modes: 3 s before a menu and 2 s after it make one showing
  // of 5 s.
  if (!GetCurrentGameMode<PlayGameMode>())
    return;  // after a menu, the player reads on
  const VString id = GetGUIIngame()->IsVisible() ? GetLessonId() : VString();
  if (id == m_LessonId)
  {
    m_LessonSeconds += seconds;
    return;
  }
  if (!m_LessonId.IsEmpty())
  {
    // Showings of the same lesson add up. The time is entered only when the lesson gives way to
    // another or to none, so one still on the screen is missing from the report.
    m_Lessons[m_LessonId] += m_LessonSeconds;
    if (m_IsTelling)
      ConsolePrint("read for %.1f of %.1f s: %s", m_LessonSeconds, GetReadingTime(m_LessonId), m_LessonId.AsChar());
  }
  m_LessonId = id;
  m_LessonSeconds = 0.0f;
}

// Lines

static VString GetProperty(Node& node, const char* name)
{
  const VisVariable_cl* variable = node.GetVariable(name);
  return variable ? variable->GetValue(node) : VString();
}

static bool IsSceneOfStory()
{
  return VaelGame::Get()->IsBlocked(BlockKind::Input) && VaelGame::Get()->IsBlocked(BlockKind::Gui);
}

void WordWatch::FollowLines(float seconds)
{
  // The map is built anew in each frame: lines that go on take their time over from m_Lines, and
  // those that have ended drop out.
  std::map<const void*, Line> lines;
  const auto add = [&](const void* source, const VString& speaker, const VString& text, bool isOfStory) {
    Line line = m_Lines.contains(source) ? m_Lines[source] : Line{speaker, text};
    line.isOfStory = isOfStory;
    // No time yet means that the line began in this frame, so it is printed once.
    if (line.seconds == 0.0f && m_IsTelling)
      ConsolePrint("%s says %s", speaker.AsChar(), text.AsChar());
    line.seconds += seconds;
    lines[source] = line;
  };
  for (const Cutscene* cutscene : GetAllCutscenes())
    for (Node* node : cutscene->GetGraph().GetRunningNodes())
      if (std::string_view(node->GetTypeId()->GetClassName()) == "DialogTake" && !node->IsFinished())
      {
        const auto* speaker = VaelReference<VisTypedEngineObject_cl>::Get(*node, false);
        // Without a linked speaker, the object ID of the node stands in. A line belongs to the
        // story unless its node says otherwise; a missing property comes back empty and so counts
        // as story.
        add(node, speaker ? speaker->GetObjectKey() : node->m_EngineObjectID, GetProperty(*node, "locaTextName"),
            GetProperty(*node, "ForceNonCinematic") != "True");
      }
  for (const AIInstance* ai : AIInstance::GetAll())
    if (GetSoundInstance(ai->GetContext().knowledge->dialogueSound))
      add(ai, ai->GetContext().enemy->GetObjectKey(), "a quip", false);
  m_Lines = std::move(lines);

  // Starting behind the first line compares each pair once, and no line with itself.
  for (auto first = m_Lines.begin(); first != m_Lines.end(); ++first)
    for (auto second = std::next(first); second != m_Lines.end(); ++second)
      CompareLines(first->second, second->second, seconds);
}

// Guards may shout at each other, and over what Ilan says to himself.
void WordWatch::CompareLines(const Line& first, const Line& second, float seconds)
{
  constexpr float kLongMoment = 0.3f;  // seconds
  // An overlap matters if one speaker talks twice at once, if both lines are of the story, or if
  // one of them is and a scene has blocked both input and GUI.
  const bool isOverScene = (first.isOfStory || second.isOfStory) && IsSceneOfStory();
  if (first.speaker != second.speaker && !(first.isOfStory && second.isOfStory) && !isOverScene)
    return;
  float& time = m_Overlaps[{first.speaker + first.text, second.speaker + second.text}];
  // Only the frame that crosses the limit reports the pair: going from 0.25 to 0.35 s does, and
  // from 0.35 to 0.45 s doesn't. The time is kept when the overlap ends, so short ones add up, and
  // a pair counts once until the next Start.
  const float before = std::exchange(time, time + seconds);
  if (before >= kLongMoment || time < kLongMoment)
    return;
  ++m_OverlapCount;
  ConsolePrint("%s says %s, and %s at once %s", first.speaker.AsChar(), first.text.AsChar(), second.speaker.AsChar(),
               second.text.AsChar());
}

void WordWatch::Report() const
{
  constexpr float kTolerance = 0.5f;   // seconds
  constexpr float kLongEnough = 4.0f;  // seconds after which a lesson that is cut short doesn't come again
  static constexpr std::string_view kTrueForAWhile[] = {"infotext_dark",  "infotext_leap",   "infotext_fuse",
                                                        "infotext_cover", "infotext_porter", "infotext_lamplighter"};
  const auto isMeant = [](const VString& id) {
    return std::ranges::any_of(kTrueForAWhile, [&](std::string_view start) { return id.View().starts_with(start); });
  };
  int unread = 0;
  // A text that takes 6 s to read needs 3.5 s on the screen, because the limit of 4 s applies; one
  // that takes 2 s needs 1.5 s. Lessons with one of the beginnings above are never called unread,
  // but they count in the total.
  for (const auto& [id, seconds] : m_Lessons)
    if (seconds < std::min(GetReadingTime(id), kLongEnough) - kTolerance && !isMeant(id))
    {
      ++unread;
      ConsolePrint("gone after %.1f s, before anybody can read it: %s", seconds, id.AsChar());
    }
  ConsolePrint("%d lessons, %d of them unread, %d lines over others", static_cast<int>(m_Lessons.size()), unread,
               m_OverlapCount);
}

void RegisterWordCommands()
{
  new ConsoleCommand("words_watch", "from now on, watch what the player reads and hears",
                     [](const ConsoleArgs&) { WordWatch::Get().Start(); });
  new ConsoleCommand("words_tell", "from now on, also print it", [](const ConsoleArgs&) { WordWatch::Get().Tell(); });
  new ConsoleCommand("words_report", "print which lessons were unreadable, and how often people spoke over others",
                     [](const ConsoleArgs&) { WordWatch::Get().Report(); });
}
