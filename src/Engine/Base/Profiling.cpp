/*
 * Sums up how long each element runs per frame and turns the sums into readings. Every thread
 * keeps its own list of open elements, and a stop adds the elapsed time to a shared atomic counter
 * without taking the lock. EndFrame moves the counters into the readings, which GetReading returns
 * under the lock. Ids index both arrays directly.
 */
#include "Engine/Base/Profiling.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <chrono>
#include <mutex>
#include <set>
#include <utility>

using Nanoseconds = int64_t;

constexpr int kFirstFreeElement = 1024;  // the engine uses the lower ids itself
constexpr int kMaxElements = 8192;       // higher ids are not measured

// Times measured in the current frame, all threads together.
static std::array<std::atomic<Nanoseconds>, kMaxElements> g_Running;
static std::atomic<int> g_NextElement{kFirstFreeElement};

struct ProfilingGroup
{
  VString name;
  std::vector<VisProfiling_cl::Element> elements;
};

static std::mutex g_Mutex;  // guards the variables below
static std::vector<ProfilingGroup> g_Groups;
// The nodes of a set don't move when it grows, so elements can keep pointers to these names.
static std::set<VString> g_ElementNames;  // copies of the names passed to FindOrAddElement
static std::array<VisProfiling_cl::Reading, kMaxElements> g_Readings;
static Nanoseconds g_FrameStart = 0;

struct OpenElement
{
  int id;
  // Starts beyond the first; each needs its own stop before the time is taken.
  int nestedStarts;
  Nanoseconds start;
};
static thread_local std::vector<OpenElement> t_OpenElements;  // the innermost is the last

static Nanoseconds GetNanoseconds()
{
  return std::chrono::steady_clock::now().time_since_epoch() / std::chrono::nanoseconds(1);
}

static bool IsElement(int id)
{
  return id >= 0 && id < kMaxElements;
}

int VisProfiling_cl::AllocateElements(int count)
{
  // With the counter at 1024, a count of 3 returns 1024 and leaves 1027 for the next caller.
  return g_NextElement.fetch_add(count);
}

// The name pointers inside the elements are stored as they are, so their text must stay alive. A
// known group has its elements replaced, not extended.
void VisProfiling_cl::AddGroup(const char* name, const std::vector<Element>& elements)
{
  std::lock_guard lock(g_Mutex);
  const auto known = std::ranges::find(g_Groups, name, &ProfilingGroup::name);
  if (known == g_Groups.end())
    g_Groups.push_back({name, elements});
  else
    known->elements = elements;
}

int VisProfiling_cl::FindOrAddElement(const char* groupName, const char* name, int parent)
{
  std::lock_guard lock(g_Mutex);
  auto group = std::ranges::find(g_Groups, groupName, &ProfilingGroup::name);
  if (group == g_Groups.end())
    group = g_Groups.insert(group, {groupName, {}});
  // If the name was kept before, emplace returns the existing copy.
  const char* keptName = g_ElementNames.emplace(name).first->AsChar();
  for (const Element& element : group->elements)
    if (element.parent == parent && std::string_view(element.name) == name)
      return element.id;
  // AllocateElements takes no lock, so it can be called while g_Mutex is held.
  group->elements.push_back({keptName, AllocateElements(1), parent});
  return group->elements.back().id;
}

void VisProfiling_cl::StartElementProfiling(int id)
{
  if (!IsElement(id))
    return;
  const auto open = std::ranges::find(t_OpenElements, id, &OpenElement::id);
  if (open == t_OpenElements.end())
    t_OpenElements.push_back({id, 0, GetNanoseconds()});
  else
    ++open->nestedStarts;
}

void VisProfiling_cl::StopElementProfiling(int id)
{
  const auto open = std::ranges::find(t_OpenElements, id, &OpenElement::id);
  // After two starts the count is 1: the first stop lowers it to 0 and returns, the second finds 0
  // and records the time.
  if (open == t_OpenElements.end() || open->nestedStarts-- > 0)
    return;
  // The id needs no range check, since only ids within the array are ever opened. The whole time
  // counts for the frame in which the element stops.
  g_Running[static_cast<size_t>(id)].fetch_add(GetNanoseconds() - open->start, std::memory_order_relaxed);
  t_OpenElements.erase(open);
}

void VisProfiling_cl::EndFrame()
{
  std::lock_guard lock(g_Mutex);
  const Nanoseconds now = GetNanoseconds();
  const float frame = static_cast<float>(now - std::exchange(g_FrameStart, now));
  // The id counter can run past the arrays, hence the limit.
  const size_t usedCount = static_cast<size_t>(std::min(g_NextElement.load(), kMaxElements));
  for (size_t id = 0; id < usedCount; ++id)
  {
    const bool wasUsed = g_Running[id].load(std::memory_order_relaxed) != 0;
    // Reading and clearing in one step keeps time that another thread adds meanwhile; it counts
    // for the next frame.
    const float time = wasUsed ? static_cast<float>(g_Running[id].exchange(0, std::memory_order_relaxed)) : 0.0f;
    Reading& reading = g_Readings[id];
    reading.milliseconds = time * 1e-6f;
    // Threads are added together, so this can exceed 100: two threads busy for 8 ms each in a 10
    // ms frame give 160.
    reading.percent = 100.0f * time / frame;
    reading.maxMilliseconds = std::max(reading.maxMilliseconds, reading.milliseconds);
  }
}

VisProfiling_cl::Reading VisProfiling_cl::GetReading(int id)
{
  std::lock_guard lock(g_Mutex);
  return IsElement(id) ? g_Readings[static_cast<size_t>(id)] : Reading();
}

std::vector<VisProfiling_cl::Element> VisProfiling_cl::GetGroup(const char* name)
{
  std::lock_guard lock(g_Mutex);
  const auto group = std::ranges::find(g_Groups, name, &ProfilingGroup::name);
  return group == g_Groups.end() ? std::vector<Element>() : group->elements;
}
