/*
 * Fills the camera manager's table of modes, keyed by type and number, from an XML file.
 * LoadModesFile parses the document, ReadModesFile takes the switching smoothness and walks the
 * mode elements, and ReadMode hands each type it recognises to LoadMode, which creates or updates
 * one mode. Faults are collected in one list on the way and reported at the end. A reload updates
 * existing modes in place instead of clearing the table first.
 */
#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Xml.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Camera/OrbitCameraMode.h"

#include <cstdlib>

void CameraManager::ClearModes()
{
  m_Modes.clear();
  // The table owns the modes, so the current one must be forgotten together with them.
  m_CurrentModeId = kCameraMode_None;
  m_CurrentMode = nullptr;
  m_LoadedFile = "";
}

// Creates modes with default values, so that the camera follows the avatar even without a usable file.
void CameraManager::CreateDefaultModes()
{
  for (int id = kCameraMode_Walk; id <= kCameraMode_Circle; ++id)
  {
    m_Modes[{CameraModeType::Orbit, id}] = std::make_unique<OrbitCameraMode>(*this);
    m_Modes[{CameraModeType::HeadMounted, id}] = std::make_unique<HeadMountedCameraMode>(*this);
  }
}

bool CameraManager::LoadModesFile(const VString& path, bool reload)
{
  TiXmlDocument document;
  std::vector<VString> faults;
  bool isComplete = false;
  if (!LoadXml(document, path.AsChar()))
    faults = {FormatString("(%i): %s", document.ErrorRow(), document.ErrorDesc())};
  else
    isComplete = ReadModesFile(document, reload, faults);

  if (faults != m_ReportedFaults)  // don't repeat the warnings, because the file may be read in every frame
    for (const VString& fault : faults)
      VisError_cl::Warning("CameraManager::LoadModesFile: %s%s; what is missing keeps its default", path.AsChar(),
                           fault.AsChar());
  // Stored even if it is empty, so that a fault which disappears and later returns is reported
  // again.
  m_ReportedFaults = std::move(faults);
  // Set only after reading, because ReadModesFile may call ClearModes, which empties m_LoadedFile.
  // A faulty single value doesn't prevent this, but unreadable XML or a missing main element does.
  if (isComplete)
    m_LoadedFile = path;
  return isComplete;
}

bool CameraManager::ReadModesFile(const TiXmlNode& document, bool reload, std::vector<VString>& faults)
{
  const TiXmlElement* settings = document.FirstChildElement("Settings");
  const TiXmlElement* modes = document.FirstChildElement("CameraModes");
  if (!settings || !modes)
    faults.push_back(FormatString("(1): there is no element '%s'", settings ? "CameraModes" : "Settings"));
  // Leaves before ClearModes, so a file without settings doesn't touch the existing modes.
  if (!settings)
    return false;

  CameraFileElement smoothness(*settings, faults);
  smoothness.Read("SwitchCameraSmoothness", m_SwitchSmoothness.distance, "distance");
  smoothness.Read("SwitchCameraSmoothness", m_SwitchSmoothness.height, "height");
  smoothness.Read("SwitchCameraSmoothness", m_SwitchSmoothness.side, "side");
  smoothness.Read("SwitchCameraSmoothness", m_SwitchSmoothness.time, "time");
  if (!reload)
    ClearModes();
  for (const TiXmlElement* mode = modes ? modes->FirstChildElement() : nullptr; mode; mode = mode->NextSiblingElement())
    ReadMode(*mode, reload, faults);
  return modes != nullptr;
}

// Reads one element, which may define the same mode for several types.
void CameraManager::ReadMode(const TiXmlElement& element, bool reload, std::vector<VString>& faults)
{
  const VString number = element.Attribute("enum");
  int id = 0;
  if (!ParseInt(number, id))
    faults.push_back(FormatString("(%i): enum=\"%s\" is not a number", element.Row(), number.AsChar()));
  const char* types = element.Attribute("type");
  // With type="Orbit,HeadMounted" and enum="3", the same element fills two entries, one per type,
  // both with number 3.
  for (const VString& type : SplitString(types ? types : "", ',', true))
  {
    if (type == "Orbit")
      LoadMode<OrbitCameraMode>({CameraModeType::Orbit, id}, element, reload, faults);
    else if (type == "HeadMounted")
      LoadMode<HeadMountedCameraMode>({CameraModeType::HeadMounted, id}, element, reload, faults);
  }
}

template <typename Mode>
void CameraManager::LoadMode(const ModeKey& key, const TiXmlElement& element, bool reload, std::vector<VString>& faults)
{
  CameraFileElement values(element, faults);
  std::unique_ptr<CameraMode>& mode = m_Modes[key];
  // Must be determined before the entry is filled. A mode that first appears during a reload has
  // an empty entry, so it is created and takes its starting angles from the file as in a first
  // load.
  const bool isKept = reload && mode;
  if (!isKept)
    mode = std::make_unique<Mode>(*this);
  mode->Load(values, isKept);
}
