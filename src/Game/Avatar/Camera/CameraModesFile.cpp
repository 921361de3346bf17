#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Xml.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Camera/OrbitCameraMode.h"

#include <cstdlib>

void CameraManager::ClearModes()
{
  m_Modes.clear();
  m_CurrentModeId = kCameraMode_None;
  m_CurrentMode = nullptr;
  m_LoadedFile = "";
}

// Without a usable file the camera still follows the avatar.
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
  VString fault;
  bool isComplete = false;
  if (!LoadXml(document, path.AsChar()))
    fault = VFormat("(%i): %s", document.ErrorRow(), document.ErrorDesc());
  else
    isComplete = ReadModesFile(document, reload, fault);

  if (!fault.IsEmpty() && fault != m_ReportedFault)
    VisError_cl::Warning("CameraManager::LoadModesFile: %s%s; what is missing keeps its default", path.AsChar(),
                         fault.AsChar());
  m_ReportedFault = fault;
  if (isComplete)
    m_LoadedFile = path;
  return isComplete;
}

bool CameraManager::ReadModesFile(const TiXmlNode& document, bool reload, VString& fault)
{
  const TiXmlElement* settings = document.FirstChildElement("Settings");
  const TiXmlElement* modes = document.FirstChildElement("CameraModes");
  if (!settings || !modes)
    fault = VFormat("(1): there is no element '%s'", settings ? "CameraModes" : "Settings");
  if (!settings)
    return false;

  CameraFileElement smoothness(*settings, fault);
  smoothness.Read("SwitchCameraSmoothness", m_SwitchSmoothness.distance, "distance");
  smoothness.Read("SwitchCameraSmoothness", m_SwitchSmoothness.height, "height");
  smoothness.Read("SwitchCameraSmoothness", m_SwitchSmoothness.side, "side");
  smoothness.Read("SwitchCameraSmoothness", m_SwitchSmoothness.time, "time");
  if (!reload)
    ClearModes();
  for (const TiXmlElement* mode = modes ? modes->FirstChildElement() : nullptr; mode; mode = mode->NextSiblingElement())
    ReadMode(*mode, reload, fault);
  return modes != nullptr;
}

// One element may define the same mode for several types.
void CameraManager::ReadMode(const TiXmlElement& element, bool reload, VString& fault)
{
  int id = 0;
  element.QueryIntAttribute("enum", &id);
  const char* types = element.Attribute("type");
  for (const VString& type : SplitString(types ? types : "", ',', true))
  {
    if (type == "Orbit")
      LoadMode<OrbitCameraMode>({CameraModeType::Orbit, id}, element, reload, fault);
    else if (type == "HeadMounted")
      LoadMode<HeadMountedCameraMode>({CameraModeType::HeadMounted, id}, element, reload, fault);
  }
}

template <typename Mode>
void CameraManager::LoadMode(const ModeKey& key, const TiXmlElement& element, bool reload, VString& fault)
{
  CameraFileElement values(element, fault);
  std::unique_ptr<CameraMode>& mode = m_Modes[key];
  const bool isKept = reload && mode;
  if (!isKept)
    mode = std::make_unique<Mode>(*this);
  mode->Load(values, isKept);
}
