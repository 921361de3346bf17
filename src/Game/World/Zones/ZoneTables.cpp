// Displays with information about zones, for developers.

#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Render/Overlay/Draw2D.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Rendering/Streaming/TextureStreamingManager.h"
#include "Game/World/Zones/StageTable.h"
#include "Game/World/Zones/ZoneSceneManager.h"

// These flags are all that DrawZoneInformation looks at, so with all three false it prints
// nothing.
static bool g_showCurrentZone = false;
static bool g_showZoneStates = false;
static bool g_showTextureStates = false;

void RegisterZoneConsole()
{
  new ConsoleBoolVariable(g_showCurrentZone, "ShowCurrentZone", "Show the Current zone");
  new ConsoleBoolVariable(g_showZoneStates, "ShowZoneStates", "Shows the States of all Zones");
  new ConsoleBoolVariable(g_showTextureStates, "ShowTextureStates", "Shows the Texture States of all Zones");
}

void DrawZoneInformation()
{
  const ZoneSceneManager* manager = ZoneSceneManager::Get();
  if (!manager)
    return;
  // GetCurrentZone may return null, so it is tested before the name is read. The text is anchored
  // to the lower right corner: on a screen of 1280 x 720 it starts at (1080, 680).
  if (g_showCurrentZone && manager->GetCurrentZone())
    VisMessage_cl::Print(1, VVideoDevice::GetWidth() - 200, VVideoDevice::GetHeight() - 40, "CurrentZone: %s",
                         manager->GetCurrentZone()->GetZoneName().AsChar());
  if (g_showZoneStates)
    manager->DrawZoneStates();
  if (g_showTextureStates)
    manager->DrawTextureStates();
}

// Tables with a heading and one line for each zone

constexpr int kLeft = 20;  // pixels
constexpr int kTop = 60;
constexpr int kLineHeight = 18;

static const char* GetProgressName(VZoneProgress progress)
{
  // The value of the enumeration is the index, so the order and number of names must match
  // VZoneProgress.
  constexpr const char* kNames[] = {"-", "reading", "creating", "loaded"};
  return kNames[static_cast<int>(progress)];
}

static const char* GetStreamingName(ZoneResource::StreamingState state)
{
  // The empty name holds the place of value 3, which keeps "loaded" at 4 and "reset" at 5.
  constexpr const char* kNames[] = {"-", "background", "now", "", "loaded", "reset"};
  return kNames[static_cast<int>(state)];
}

void ZoneSceneManager::DrawZoneStates() const
{
  int y = kTop;
  // The column widths must match those of the rows below. The two leading spaces stand above the
  // marker of the current zone.
  VisMessage_cl::Print(1, kLeft, y, "  %-16s %-9s %-11s %-7s %s", "zone", "objects", "streaming", "active", "layer");
  // y is advanced before each row is printed, so the heading stays at 60 and the zones follow at
  // 78, 96 and so on. Each zone needs a stage, because the result of GetStageOfZone is
  // dereferenced directly.
  for (const VSmartPtr<ZoneResource>& zone : m_Zones)
    VisMessage_cl::Print(1, kLeft, y += kLineHeight, "%c %-16s %-9s %-11s %-7s %s",
                         zone == GetCurrentZone() ? '>' : ' ', zone->GetZoneName().AsChar(),
                         GetProgressName(zone->m_Progress), GetStreamingName(zone->m_StreamingState),
                         zone->m_IsActive ? "yes" : "no", GetStageOfZone(zone)->m_ChildLayer.AsChar());
}

// Expects y one line above the first line of figures, because y is advanced before each print.
static void DrawStreamingFigures(const TextureStreamingManager& textures, int y)
{
  constexpr const char* kModeNames[] = {"panic", "normal", "recovering"};
  const auto toMebibytes = [](int64_t bytes) { return static_cast<double>(bytes) / (1 << 20); };
  VisMessage_cl::Print(1, kLeft, y += kLineHeight, "  textures: %i, pending: %i, loading: %i, with inactive levels: %i",
                       textures.GetTextureCount(), textures.GetPendingCount(), textures.CountLoading(),
                       textures.CountWithInactiveLevels());
  VisMessage_cl::Print(1, kLeft, y += kLineHeight, "  device: %.1f of %.0f MiB, level tables: %.1f MiB, memory: %s",
                       toMebibytes(textures.GetDeviceBytes()), toMebibytes(TextureStreamingManager::kByteBudget),
                       toMebibytes(textures.SumLevelTableBytes()),
                       kModeNames[static_cast<int>(textures.GetMemoryMode())]);
}

void ZoneSceneManager::DrawTextureStates() const
{
  // With three zones, the other table ends at 60 + 3 * 18 = 114 and this heading is at 60 + 5 * 18
  // = 150, which leaves one line empty.
  int y = kTop + (GetZoneCount() + 2) * kLineHeight;  // below the other table, because both may be shown
  VisMessage_cl::Print(1, kLeft, y, "  %-16s %s", "zone", "texture class");
  for (const VSmartPtr<ZoneResource>& zone : m_Zones)
    VisMessage_cl::Print(1, kLeft, y += kLineHeight, "  %-16s %i", zone->GetZoneName().AsChar(),
                         zone->m_WantedTextureClass);
  // The extra line height leaves an empty line between the last zone and the figures.
  if (const TextureStreamingManager* textures = TextureStreamingManager::Get())
    DrawStreamingFigures(*textures, y + kLineHeight);
}
