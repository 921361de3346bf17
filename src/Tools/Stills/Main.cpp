// Takes pictures of levels with the game's own renderer, without a display.
//
//   VaelStills LIST.xml FOLDER    writes one PNG file for each view of the list; data/interface/stills.xml explains it

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Files/XmlNumbers.h"
#include "Engine/Base/Tasks.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Render/Images/ImageFile.h"
#include "Engine/Scene/Camera.h"
#include "Game/AI/AIDebug.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Platform/UserFolder.h"
#include "Game/App/Program/GameMain.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Camera/FreeCamera.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/Rendering/Streaming/TextureStreamingManager.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"

#include <cstdio>
#include <filesystem>
#include <fstream>

namespace
{
namespace fs = std::filesystem;

struct View
{
  std::string name;
  VString scene;
  int width = 0;
  int height = 0;
  hkvVec3 position;
  hkvVec3 orientation;
  float fieldOfView = 90.0f;  // horizontal, in degrees
};

bool ReadView(const TiXmlElement& element, View& view)
{
  const auto read = [&](const char* name) { return ReadXmlNumbers(element, name, element.Attribute(name), ","); };
  const std::vector<float> size = read("size"), position = read("position"), look = read("look");
  // The field of view may be left out and then stays 90, but a value that can't be read rejects
  // the view.
  const bool hasView = !element.Attribute("fov") || ReadXmlAttribute(element, "fov", view.fieldOfView);
  // The counts must match exactly: a size of "640,360" passes, "640" does not.
  if (!element.Attribute("name") || size.size() != 2 || position.size() != 3 || look.size() != 2 || !hasView)
    return false;
  view.name = element.Attribute("name");
  view.scene = element.Attribute("scene");
  view.width = static_cast<int>(size[0]);
  view.height = static_cast<int>(size[1]);
  view.position = {position[0], position[1], position[2]};
  view.orientation = {look[0], look[1], 0.0f};
  return true;
}

// One bad view empties the whole list, so TakePictures then stops before it starts the game.
std::vector<View> ReadViews(const char* path)  // empty after a message
{
  TiXmlDocument document;
  if (!document.LoadFile(path))
  {
    std::fprintf(stderr, "%s (line #%i): %s\n", path, document.ErrorRow(), document.ErrorDesc());
    return {};
  }
  std::vector<View> views;
  for (const TiXmlElement* element = document.RootElement()->FirstChildElement("view"); element;
       element = element->NextSiblingElement("view"))
    if (!ReadView(*element, views.emplace_back()))
    {
      std::fprintf(stderr, "%s (line #%i): a view needs name, size, position and look\n", path, element->Row());
      return {};
    }
  return views;
}

// Starts the game with a separate user folder, so that it does not change the player's settings and saved games.
bool StartGame(const fs::path& userFolder, const VString& scene)
{
  constexpr float kFrameTime = 0.25f;  // seconds; so long that fades end after a few frames
  // SDL reads its variables when it starts, so they must be set before StartUp. XDG_DATA_HOME must
  // be set before the user folder is asked for below.
  setenv("SDL_VIDEODRIVER", "offscreen", 1);
  setenv("SDL_AUDIODRIVER", "dummy", 1);
  setenv("XDG_DATA_HOME", userFolder.c_str(), 1);
  // The temporary stream is closed at the end of this statement, so the settings are on the disk
  // before StartUp. The small size is just for the start, since TakePicture sets that of the view.
  std::ofstream(fs::path(GetUserFolder().AsChar()) / "config.cfg")
      << "Screen.Fullscreen=false\nScreen.Width=320\nScreen.Height=180\nScreen.VSync=off\nVideo.ShowIntro=false\n"
         "Graphics.Preset=medium\nGameplay.crosshair=false\n";
  Vision::GetThreadManager()->SetLockstep(true);
  if (!StartUp({"-scene", scene}))
    return false;
  // Game time no longer depends on how long a frame takes to compute. The 8 settling and 2 drawn
  // frames of a view cover 2.5 s.
  Vision::GetTimer()->SetFixedStep(kFrameTime);
  GetGameGlobals()->GetGameTimer().SetFixedStep(kFrameTime);
  g_AIDebug.ai_btDisabled = true;  // keeps the guards from becoming alarmed, which would be visible
  GetVaelApp()->Run();             // loads the scene
  return true;
}

// The preparations are repeated before each frame, so that a cutscene or display which one frame
// turns on is gone before the next.
void RunFrames(int count)
{
  for (int i = 0; i < count; ++i)
  {
    TextureStreamingManager::Get()->Flush();
    ZoneSceneManager::Get()->StopCutscenes();  // their black bars would be in the picture
    GetGUIIngame()->SetVisible(false);
    GetVaelApp()->Run();
  }
}

bool TakePicture(const View& view, const fs::path& folder)
{
  constexpr int kSettlingFrames = 8;  // frames without pixels, for fades and streaming
  constexpr int kDrawnFrames = 2;     // the first of them fills the shadow maps
  VaelApp& application = *GetVaelApp();
  // A scene is loaded only if it differs from the current one, so a list sorted by scene runs
  // faster. StartGame has already asked for the scene of the first view.
  if (!application.IsSceneLoaded() || VaelGame::Get()->m_SceneName != view.scene)
  {
    application.m_NextScene = view.scene;
    application.PerformSceneChange();
  }
  ZoneSceneManager* zones = ZoneSceneManager::Get();
  if (!zones)
    return false;
  PlaceFreeCamera(view.position, view.orientation);
  zones->EnterZone(zones->FindZoneAtPosition(view.position));
  zones->ReloadZones();
  // This is set for each view, even for the default of 90, because the value of the previous view
  // would otherwise remain.
  application.RequestFieldOfView(view.fieldOfView);
  if (VVideoDevice::GetWidth() != view.width || VVideoDevice::GetHeight() != view.height)
    VVideoDevice::SetMode({view.width, view.height, false, VVerticalSync::Off});
  // Drawing must be on again before the last frames, because the picture is read from them.
  VVideoDevice::SetDrawing(false);
  RunFrames(kSettlingFrames);
  VVideoDevice::SetDrawing(true);
  RunFrames(kDrawnFrames);

  const fs::path path = folder / (view.name + ".png");
  // The name of a view may contain folders: "harbour/gate" is saved as gate.png in the folder
  // harbour, which is made here if necessary.
  fs::create_directories(path.parent_path());
  VImage picture;
  return VVideoDevice::ReadPicture(picture) && VSaveImage(path.c_str(), picture);
}

bool TakePictures(const char* listPath, const fs::path& folder)
{
  const std::vector<View> views = ReadViews(listPath);
  // The user folder lies beside the output: "out" gets "out.user". It is removed first, because an
  // aborted run may have left settings there that would change the pictures.
  const fs::path userFolder = folder.string() + ".user";
  fs::remove_all(userFolder);
  if (views.empty() || !StartGame(userFolder, views.front().scene))
    return false;
  // A view that fails does not stop the others, but the result is false even if later ones
  // succeed.
  bool succeeded = true;
  for (const View& view : views)
    if (!TakePicture(view, folder))
    {
      std::fprintf(stderr, "%s: the view \"%s\" can't be taken\n", listPath, view.name.c_str());
      succeeded = false;
    }
  // The game must end before its user folder is removed.
  ShutDown();
  fs::remove_all(userFolder);
  return succeeded;
}
}

int main(int argumentCount, char** arguments)
{
  // The absolute path keeps the output in place if the working directory changes during the run.
  // The exit code is 0 if all pictures were saved, 1 after a failure and 2 for wrong arguments.
  if (argumentCount == 3)
    return EndProcess(TakePictures(arguments[1], fs::absolute(arguments[2])) ? 0 : 1);
  std::fprintf(stderr, "usage: VaelStills LIST.xml FOLDER\n");
  return 2;
}
