/*
 * Keeps one marker per mission goal and shows its distance from the avatar. Setting a marker only
 * stores a position; Update creates the GUI context when it first needs one, anchors it in the
 * scene and writes the distance. Removing an entry from the map also drops its reference to the
 * context.
 */
#include "Game/GUI/Hud/HudMarks.h"

#include "Engine/Gui/Context.h"
#include "Engine/Scene/Entity.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/GUI/GuiContexts.h"
#include "Game/World/VaelGame.h"

HudMarks::HudMarks() = default;
HudMarks::~HudMarks() = default;

// A marker that Update has not handled yet has no context, and is skipped.
void HudMarks::SetVisible(bool visible)
{
  HudPart::SetVisible(visible);
  for (const auto& [name, marker] : m_MissionMarkers)
    if (marker.context)
      marker.context->SetRender(visible);
}

void HudMarks::SetMissionMarker(const VString& name, const hkvVec3& position)
{
  // Adds the marker if the name is new. Otherwise it only moves, and keeps its context.
  m_MissionMarkers[name].position = position;
}

void HudMarks::RemoveMissionMarker(const VString& name)
{
  m_MissionMarkers.erase(name);
}

void HudMarks::ClearMissionMarkers()
{
  m_MissionMarkers.clear();
}

// Creates the context of a marker. Each marker needs its own one, because it has a position in the scene.
static VSmartPtr<IVGUIContext> CreateMarkerContext()
{
  const VSmartPtr<VGUIMainContext> context = CreateHudGUIContext();
  const VDialog* dialog = context->ShowDialog("GUI\\Dialogs\\MissionMarker.xml");
  if (!dialog)
    return nullptr;
  // The context gets the size of its dialog, so it covers just the marker and not the whole
  // screen.
  const hkvVec2 size = dialog->GetSize();
  context->SetClientSize(size.x, size.y);
  context->SetGUISpace(size.x, size.y, 0.0f, 0.0f);
  return context.Get();
}

void HudMarks::Update(float /*seconds*/)
{
  constexpr float kMetresPerUnit = 0.01f;
  const bool isShown = GetGameGlobals()->GetSettings().GetBool("Gameplay.mission_goal");
  const hkvVec3& avatar = VaelGame::Get()->m_Avatar->GetPosition();
  // Must come before the loop, which uses the positions for anchors and distances.
  std::erase_if(m_MissionMarkers, [](const auto& marker) { return !marker.second.position.IsValid(); });
  for (auto& [name, marker] : m_MissionMarkers)
  {
    if (!marker.context)
      marker.context = CreateMarkerContext();
    if (!marker.context)
      return;
    marker.context->SetRender(isShown);
    marker.context->SetWorldAnchor(marker.position);
    // The cast drops fractions of a metre: a distance of 1234 units gives 12.
    const int metres = static_cast<int>((avatar.GetDistanceTo(marker.position) + 0.5f) * kMetresPerUnit);
    marker.context->GetFirstOpenDialog()->Items().Require("TEXT").SetTextRaw(
        GetGameGlobals()->GetTexts().GetTextWithArgument("ui_missiongoal_distance", FormatString("%d", metres)).View());
  }
}
