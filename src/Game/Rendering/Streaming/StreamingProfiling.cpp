/*
 * Registers the "Streaming" profiling group and keeps the ids of those elements that other code
 * needs in one static struct, which GetStreamingProfiling exposes read-only. Before registration,
 * each id is kNoProfilingElement.
 */
#include "Game/Rendering/Streaming/StreamingProfiling.h"

static StreamingProfiling g_Elements;

const StreamingProfiling& GetStreamingProfiling()
{
  return g_Elements;
}

void RegisterStreamingProfiling()
{
  // A second call would allocate new ids and add the group again.
  if (g_Elements.textures != kNoProfilingElement)
    return;
  std::vector<VisProfiling_cl::Element> elements;
  // Returns the new id, so a parent must be added before its children.
  const auto add = [&](const char* name, int parent) {
    return elements.emplace_back(VisProfiling_cl::Element{name, VisProfiling_cl::AllocateElements(1), parent}).id;
  };
  g_Elements.textures = add("Textures", kNoProfilingElement);
  for (const char* name : {" Upload", " Store", " ChangeMip", " Clear"})
    add(name, g_Elements.textures);
  g_Elements.requestLoad = add(" RequestLoad", g_Elements.textures);
  g_Elements.handleLoad = add(" HandleLoad", g_Elements.textures);
  g_Elements.handleLoadFinish = add("  HandleLoadFinish", g_Elements.handleLoad);
  g_Elements.discReader = add(" DiscReader", g_Elements.textures);
  VisProfiling_cl::AddGroup("Streaming", elements);
}
