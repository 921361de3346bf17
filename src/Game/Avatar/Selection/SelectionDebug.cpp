/*
 * Provides the console switches, the profiling ids and the debug drawing of the selection code.
 * Both Register functions return early if their work has been done before. The switches decide
 * what is drawn: GetUsableActionType calls DrawTested for objects under test, while DrawDebug
 * shows the evaluated candidates and, through DrawStatistics, the counts and timings. The ids are
 * kept in g_SelectionProfiling, where the profiling scopes of the selection methods read them.
 */
#include "Game/Avatar/Selection/SelectionDebug.h"

#include "Game/App/GameConstants.h"
#include "Game/App/GameGlobals.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Avatar/Selection/SelectionView.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"

#include <algorithm>

// Not static, unlike the two switches below, because GetUsableActionType in
// SelectionCandidates.cpp tests it.
bool selectionManager_showUnusable = false;
static bool selectionManager_showUsable = false;
static bool selectionManager_showGeneralDebug = false;

SelectionProfiling g_SelectionProfiling;

// Registration

void RegisterSelectionConsole()
{
  // One name stands for all three variables, as they are created together.
  if (FindConsoleRecord("selectionManager_showUnusable"))
    return;
  new ConsoleBoolVariable(selectionManager_showUnusable, "selectionManager_showUnusable",
                          "Show all unusable interaction objects");
  new ConsoleBoolVariable(selectionManager_showUsable, "selectionManager_showUsable",
                          "Show all usable interaction objects");
  new ConsoleBoolVariable(selectionManager_showGeneralDebug, "selectionManager_showGeneralDebug",
                          "Show general debug info");
}

void RegisterSelectionProfiling()
{
  SelectionProfiling& elements = g_SelectionProfiling;
  // A parent has to stand above its children, because the loop reads its id while it builds their
  // rows. A child listed first would get kNoProfilingElement as its parent. The number of rows
  // also sets how many ids are allocated.
  const struct
  {
    int SelectionProfiling::*element;
    const char* name;
    int SelectionProfiling::*parent;
  } kElements[] = {
      {&SelectionProfiling::all, "all", nullptr},
      {&SelectionProfiling::resetHighlight, "ResetHighlitingComponents", &SelectionProfiling::all},
      {&SelectionProfiling::lastFrameResults, "GetLastFrameResults", &SelectionProfiling::all},
      {&SelectionProfiling::possibleEntities, "GetPossibleEntities", &SelectionProfiling::all},
      {&SelectionProfiling::usableActionType, "GetUsableActionType", &SelectionProfiling::possibleEntities},
      {&SelectionProfiling::boxDistance, "GetObjectBBoxDistance", &SelectionProfiling::usableActionType},
      {&SelectionProfiling::project, "GetObjectProject2D", &SelectionProfiling::possibleEntities},
      {&SelectionProfiling::objectPosition, "GetObjectPosition", &SelectionProfiling::project},
      {&SelectionProfiling::highlight, "Highlight", &SelectionProfiling::all},
      {&SelectionProfiling::cover, "Cover", &SelectionProfiling::highlight},
      {&SelectionProfiling::addChosen, "Chosen objects: add", &SelectionProfiling::highlight},
      {&SelectionProfiling::updateChosen, "Chosen objects: update", &SelectionProfiling::highlight},
  };
  // The first row sets this id, so it tells whether the loop has run. A second run would allocate
  // another block and replace the ids in use.
  if (elements.all != kNoProfilingElement)
    return;
  // The ids count up from the returned one in table order. If that is 40, all gets 40,
  // possibleEntities gets 43, and usableActionType gets 44 with 43 as its parent.
  int id = VisProfiling_cl::AllocateElements(static_cast<int>(std::size(kElements)));
  std::vector<VisProfiling_cl::Element> group;
  for (const auto& [element, name, parent] : kElements)
  {
    elements.*element = id++;
    group.push_back({name, elements.*element, parent ? elements.*parent : kNoProfilingElement});
  }
  VisProfiling_cl::AddGroup("SelectionManager", group);
}

// Drawing

static constexpr VColorRef kSelectionRed(255, 0, 0);
static constexpr VColorRef kSelectionYellow(255, 255, 0);
static constexpr VColorRef kSelectionGreen(0, 255, 0);

// Takes a copy, since GetObjectPosition writes to the candidate and the caller's position must not
// change. Nothing is drawn when there is no position, as for a ledge without a place to climb.
void SelectionManager::DrawTested(SelectionCandidate candidate, float distance) const
{
  // One unit smaller than the sphere in DrawDebug, so at the same position the red one lies inside
  // the yellow one. The text offsets differ as well, 40 here and 20 there.
  constexpr float kRadius = 19.0f;
  constexpr hkvVec3 kTextOffset(0.0f, 0.0f, 40.0f);
  if (!GetObjectPosition(candidate))
    return;
  GetDebugPrimitives().AddSphere(candidate.position, kRadius, kSelectionRed);
  const auto* address = static_cast<const void*>(candidate.object.Get());
  GetDebugPrimitives().AddText(FormatString("[%p] distance: %.0f", address, distance), kSelectionYellow, 0.0f,
                               candidate.position + kTextOffset);
}

void SelectionManager::DrawDebug()
{
  constexpr float kRadius = 20.0f;
  constexpr hkvVec3 kTextOffset(0.0f, 0.0f, 20.0f);
  if (selectionManager_showGeneralDebug)
    DrawStatistics();
  if (!selectionManager_showUsable)
    return;
  for (const SelectionCandidate& candidate : m_Evaluated)
  {
    // The candidate holds its object weakly, so the object may have been destroyed since the
    // evaluation.
    const VisTypedEngineObject_cl* object = candidate.object.Get();
    if (!object)
      continue;
    GetDebugPrimitives().AddSphere(candidate.position, kRadius, kSelectionYellow);
    // Scores are huge because of the fourth power in ComputeScore, hence the factor 1e-9. At 200
    // units from the middle and depth 500 the score is 40000 * 40000 * 500 = 8e11, shown as
    // 800.00.
    GetDebugPrimitives().AddText(
        FormatString("dist: %.0f   [%p] %s\ndistCenterSqr: %.0f   xyz: %.0f / %.0f / %.0f\nscore: %.2f",
                     GetObjectBBoxDistance(*object), static_cast<const void*>(object),
                     FormatUsableActionTypes(candidate.actions).AsChar(),
                     GetSquaredDistanceToScreenCenter(candidate.screenX, candidate.screenY), candidate.screenX,
                     candidate.screenY, candidate.depth, candidate.score * 1e-9f),
        kSelectionYellow, 0.0f, candidate.position + kTextOffset);
  }
}

void SelectionManager::DrawStatistics()
{
  const int registered = static_cast<int>(m_Registered.size());
  const int candidates = static_cast<int>(m_Evaluated.size());
  // The maxima are raised before printing, so they are never below the current counts shown above
  // them. They grow only while the statistics are drawn, as this method alone updates them here.
  m_MostRegistered = std::max(m_MostRegistered, registered);
  m_MostCandidates = std::max(m_MostCandidates, candidates);
  m_MostTested = std::max(m_MostTested, m_TestedCount);

  const VisProfiling_cl::Reading reading = VisProfiling_cl::GetReading(g_SelectionProfiling.all);
  const int maxQueries = GetGameGlobals()->GetConstants().selectionmanager.maxOcclusionQueries;
  // The cast drops the fraction of y, so a line at 162.5 is drawn at 162.
  const auto print = [](float y, const VString& text, VColorRef color = kSelectionGreen) {
    GetDebugPrimitives().AddText2D(text, 900, static_cast<int>(y), color);
  };
  const auto printCounts = [&](float y, int registeredCount, int candidateCount, int testedCount) {
    constexpr float kLine = 12.5f;
    print(y, FormatString(" %i Registered entities", registeredCount));
    print(y + kLine, FormatString(" %i / %i Occlusion queries", candidateCount, maxQueries),
          candidateCount > maxQueries ? kSelectionRed : kSelectionGreen);
    print(y + 2.0f * kLine, FormatString(" %i Entities discarded because of OQ", testedCount));
  };
  print(137.5f, FormatString("Currently: %.2f ms (%.2f Percent)", reading.milliseconds, reading.percent));
  printCounts(150.0f, registered, candidates, m_TestedCount);
  print(200.0f, FormatString("Max: %.2f ms", reading.maxMilliseconds));
  printCounts(212.5f, m_MostRegistered, m_MostCandidates, m_MostTested);
}
