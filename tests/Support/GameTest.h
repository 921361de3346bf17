/*
 * Starts the real application in the test process, with temporary folders for the user's files and
 * the test's data, and runs it frame by frame on a fixed clock. The constructor prepares folders,
 * settings, render context and application in that order, and the destructor takes them down. In
 * between, tests make objects with Spawn, Add or LoadObjects, look them up with Find, and let time
 * pass with RunFrames or RunSeconds. Objects from Add and LoadObjects are held in m_Objects until
 * the end.
 */
#pragma once

#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Media/Input/Input.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Loading/SceneLoader.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/GameModule.h"
#include "Game/App/Platform/UserFolder.h"
#include "Game/App/Program/ConsoleRegistrations.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/Saves/SaveGames.h"
#include "Game/World/VaelGame.h"
#include "tests/Support/HeardErrors.h"
#include "tests/Support/TempFolder.h"

#include <cstdlib>
#include <filesystem>

#include <gtest/gtest.h>

// A world that ends with the test. Settings, data and frames are the same as in the program, but nothing is drawn.
//
//   VaelDoor* door = Spawn<VaelDoor>({100, 0, 0}, "OpenTime=1");
//   door->Open(nullptr);
//   RunSeconds(1.0f);
class GameTest : public testing::Test
{
protected:
  static constexpr float kFrameTime = 1.0f / 64.0f;  // a power of two, so that sums are exact

  GameTest()
  {
    // Must come before the first call of GetUserFolder, so that settings and saves go to the
    // temporary folder and not to that of the person who runs the tests.
    setenv("XDG_DATA_HOME", m_User.GetPath(), 1);
    m_User.Write("Sabrel Media/Vael/config.cfg", "Video.ShowIntro=false\n");
    const std::string program = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    Vision::File.SetExecutableDirectory(program.c_str());
    Vision::RegisterModule(&GameModule);
    Vision::File.AddDataDirectory(m_Data.GetPath(), true);  // accepts files that are written later
    m_Globals = std::make_unique<GameGlobals>(LoadSettings(program.c_str()));
    Vision::File.SetUserDirectory(GetUserFolder().AsChar());
    Vision::File.AddDataDirectory(GetUserFolder().AsChar(), true);

    RegisterConsoleRecords();
    VisRenderContext_cl::SetMainContext(new VisRenderContext_cl);  // provides a camera
    Vision::SetApplication(m_App);
    EXPECT_TRUE(m_App->StartGame());
    GetGameModeManager()->SwitchMode(kGameMode_Play);
    // Both clocks get the same step, so the result of a test doesn't depend on the speed of the
    // machine.
    for (IVTimer* timer : {Vision::GetTimer(), &m_Globals->GetGameTimer()})
    {
      timer->SetFixedStep(kFrameTime);
      timer->Update();
    }
  }

  ~GameTest() override
  {
    // Objects go first, while the game and the application still exist. EndFrame completes their
    // removal before the game is told that the scene is over.
    for (const VSmartPtr<VisTypedEngineObject_cl>& object : m_Objects)
      object->DisposeObject();
    for (int i = 0; i < VisElementManager_cl::GetElementCount(); ++i)
      VisGame_cl::RemoveEntity(VisElementManager_cl::GetElement(i));
    VisElementManager_cl::EndFrame();
    // There is no game if the start failed.
    if (VaelGame* game = VaelGame::Get())
      game->OnSceneUnloaded();
    m_App->DeInitialize();
    DeleteAllConsoleRecords();
    VInput::Reset();
    Vision::SetApplication(nullptr);
    VisRenderContext_cl::SetMainContext(nullptr);
    Vision::UnregisterModule(&GameModule);
    for (const VString& directory : Vision::File.GetDataDirectories())
      Vision::File.RemoveDataDirectory(directory.AsChar());
  }

  // Creates an entity of a class, like a level. Variables are a text "name=value;name=value".
  VisBaseEntity_cl* Spawn(const char* className, const hkvVec3& position = {}, const char* variables = "")
  {
    VisBaseEntity_cl* entity = GetGame().SpawnEntity(className, "", position, variables);
    // A missing class fails the test but doesn't stop it, and the caller gets null.
    EXPECT_TRUE(entity) << "there is no class " << className;
    return entity;
  }
  template <typename T>
  T* Spawn(const hkvVec3& position = {}, const char* variables = "")
  {
    // The cast is valid because the object is made under the class name of T itself.
    return static_cast<T*>(Spawn(T::s_Type.GetClassName(), position, variables));
  }
  // Creates any other object.
  template <typename T, typename... Arguments>
  T* Add(Arguments... arguments)
  {
    T* object = new T(arguments...);
    m_Objects.emplace_back(object);
    return object;
  }

  // Loads objects in the format of level files: <Object class="VaelDoor" id="10" key="door"/>
  void LoadObjects(const VString& objects)
  {
    // Each call overwrites the same file, which is fine because its objects are created before the
    // call returns.
    m_Data.Write("Test/objects.zone", VString("<ZoneObjects version='1'><Layer>") + objects + "</Layer></ZoneObjects>");
    VObjectLoader loader("Test/objects.zone", nullptr);
    loader.CreateAllObjects();
    for (const VObjectLoader::LoadedObject& loaded : loader.GetObjects())
      m_Objects.push_back(loaded.object);
  }
  // Finds an object by its ID, key or another reference.
  template <typename T>
  T* Find(const char* reference)
  {
    // Null, with a failed check, if nothing has this reference or if the object is of another
    // class.
    T* object = VCast<T>(ResolveObjectReference(reference));
    EXPECT_TRUE(object) << "there is no " << T::s_Type.GetClassName() << " " << reference;
    return object;
  }

  void RunFrames(int count = 1)
  {
    for (int i = 0; i < count; ++i)
      m_App->Run();
  }
  // Parts of a frame are dropped: 1 second gives 64 frames, 4.9 seconds give 313 and not 313.6,
  // and less than 1/64 second gives none.
  void RunSeconds(float seconds) { RunFrames(static_cast<int>(seconds / kFrameTime)); }

  VaelApp& GetApp() { return *m_App; }
  VaelGame& GetGame() { return *VaelGame::Get(); }
  SaveGames& GetSaves() { return GetGame().GetSaves(); }

  TempFolder m_User;
  TempFolder m_Data;  // has priority over the game's own data
  HeardErrors m_Errors;
  std::unique_ptr<GameGlobals> m_Globals;

private:
  // Rendering is left out, and HasWorld returns true so that the application doesn't depend on a
  // window for it.
  class WindowlessApp : public VaelApp
  {
    void Render() override {}
    bool HasWorld() const override { return true; }
  };

  static std::unique_ptr<Settings> LoadSettings(const char* program)
  {
    // The program's folder is a data directory just while the settings are read.
    Vision::File.AddDataDirectory(program);
    auto settings = std::make_unique<Settings>();
    settings->Load(program, GetUserFolder().AsChar());
    Vision::File.RemoveDataDirectory(program);
    return settings;
  }

  // Created before the constructor's body runs, thus before the folders are registered. Members
  // are destroyed from last to first, so the objects go before the application, and the temporary
  // folders outlive both.
  VSmartPtr<VaelApp> m_App = new WindowlessApp;
  std::vector<VSmartPtr<VisTypedEngineObject_cl>> m_Objects;
};
