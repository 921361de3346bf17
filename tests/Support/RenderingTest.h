#pragma once

#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Gui/Context.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Render/Images/ImageFile.h"
#include "Engine/Render/Textures/Texture.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Light.h"
#include "Engine/Scene/Meshes/StaticMesh.h"
#include "Engine/Scene/SceneManager.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Program/GameMain.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Camera/FreeCamera.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/Materials/MaterialManager.h"
#include "Game/Rendering/RenderSetup.h"
#include "tests/Support/HeardErrors.h"
#include "tests/Support/TempFolder.h"

#include <cmath>
#include <cstring>

#include <gtest/gtest.h>

// The whole program with a small window and an empty scene. The camera is at the origin, looks along x and sees 90
// degrees; y is left, z up. The test fails if the driver reports errors or warnings.
//
//   AddStatic(MakeWall(300));
//   AddLight({200, 0, 0}, 400);
//   DrawFrames();
//   EXPECT_GT(GetSceneColor(kMiddleX, kMiddleY).x, 0.1f);
class RenderingTest : public testing::Test
{
protected:
  static constexpr int kWidth = 320;
  static constexpr int kHeight = 180;
  static constexpr int kMiddleX = kWidth / 2;
  static constexpr int kMiddleY = kHeight / 2;
  static constexpr float kFrameTime = 1.0f / 64.0f;

  // Settings are lines of "Key=value". Effects that blur or shade every pixel are off, unless the settings activate
  // them.
  explicit RenderingTest(const std::string& settings = "")
  {
    setenv("SDL_VIDEODRIVER", "offscreen", 0);
    setenv("XDG_DATA_HOME", m_User.GetPath(), 1);
    m_User.Write(
        "Sabrel Media/Vael/config.cfg",
        FormatString("Debug=true\nScreen.Width=%i\nScreen.Height=%i\nScreen.Fullscreen=false\nScreen.VSync=off\n"
                     "Graphics.FXAA=false\nGraphics.DOF=off\nGraphics.SSAO=off\nVideo.ShowIntro=false\n%s\n",
                     kWidth, kHeight, settings.c_str()));
    if (!StartUp({}))
      throw std::runtime_error("no game");
    Vision::File.AddDataDirectory(m_Data.GetPath(), true);
    for (IVTimer* timer : {Vision::GetTimer(), &GetGameGlobals()->GetGameTimer()})
      timer->SetFixedStep(kFrameTime);
    m_Data.Write("Test/Empty.xml", "<Scene version='1'/>");
    EXPECT_TRUE(LoadScene("Test/Empty"));
    CloseFreeCamera();
    VisElementManager_cl::EndFrame();
    GetCamera().Set(hkvMat3(), {0, 0, 0});
    m_Errors.Forget();
  }

  ~RenderingTest() override
  {
    for (const VSmartPtr<VisTypedEngineObject_cl>& object : m_Objects)
      object->DisposeObject();
    m_Objects.clear();
    VisElementManager_cl::EndFrame();
    EXPECT_EQ(VVideoDevice::GetDebugMessageCount(), 0);
    ShutDown();
    // The program leaves the rest to the end of its process, but here the next test may start it again.
    delete MaterialManager::Get();
    for (const VString& directory : Vision::File.GetDataDirectories())
      Vision::File.RemoveDataDirectory(directory.AsChar());
  }

  VaelApp& GetApp() { return *GetVaelApp(); }
  Settings& GetSettings() { return GetGameGlobals()->GetSettings(); }
  InferredRenderingSystem& GetNode() { return *GetApp().GetRenderSetup().GetMainRendererNode(); }
  VisContextCamera_cl& GetCamera() { return *VisRenderContext_cl::GetMainContext()->GetCamera(); }
  VSceneEnvironment& GetEnvironment() { return Vision::GetSceneManager()->m_Environment; }

  // Loads a scene, and closes the loading screen.
  bool LoadScene(const char* name)
  {
    const bool isLoaded = GetApp().LoadScene(name);
    GetApp().CloseLoadingScreen();
    GetApp().GetGUIContext()->Tick(1.0f);  // longer than the fade of the loading screen
    return isLoaded;
  }

  // Objects

  struct Look
  {
    const char* name = "simp_box";  // the first letters select the material
    const char* userData = "";
    const char* diffuse = "255,255,255,255.col";
    uint8_t transparency = 0;
    bool isSkinned = false;  // uses one bone
  };

  // Returns a wall that fills the view at that distance.
  static hkvAlignedBBox MakeWall(float distance)
  {
    return {{distance, -2 * distance, -2 * distance}, {distance + 10, 2 * distance, 2 * distance}};
  }

  // Writes a model file with one box, and returns its name.
  VString MakeModel(const hkvAlignedBBox& box, const Look& look)
  {
    VMeshData mesh;
    mesh.boundingBox = box;
    for (int side = 0; side < 6; ++side)
      AddSide(mesh, box, side / 2, side % 2 == 0 ? 1.0f : -1.0f);
    if (look.isSkinned)
    {
      mesh.boneWeights.resize(mesh.vertices.size());
      mesh.skeleton.bones.emplace_back();
    }
    VSubmeshData& submesh = mesh.submeshes.emplace_back();
    submesh.surfaceName = look.name;
    submesh.userData = look.userData;
    submesh.diffuseTexture = look.diffuse;
    submesh.transparency = look.transparency;
    submesh.indexCount = static_cast<uint32_t>(mesh.indices.size());
    static int modelCount = 0;  // makes names unique, because models remain after a test
    const VString name = FormatString("Test/box%i.model", modelCount++);
    const std::vector<uint8_t> file = MakeMeshFile(mesh);
    m_Data.Write(name, {reinterpret_cast<const char*>(file.data()), file.size()});
    return name;
  }

  VisStaticMeshInstance_cl* AddStatic(const hkvAlignedBBox& box) { return AddStatic(box, Look()); }
  VisStaticMeshInstance_cl* AddStatic(const hkvAlignedBBox& box, const Look& look)
  {
    auto* instance = new VisStaticMeshInstance_cl;
    instance->SetMesh(VStaticMesh::LoadFromFile(MakeModel(box, look).AsChar()));
    m_Objects.emplace_back(instance);
    return instance;
  }

  // Adds a cube with its centre at the position.
  VisBaseEntity_cl* AddEntity(const hkvVec3& position, float size) { return AddEntity(position, size, Look()); }
  VisBaseEntity_cl* AddEntity(const hkvVec3& position, float size, const Look& look)
  {
    const hkvVec3 corner = hkvVec3(size, size, size) * 0.5f;
    const VString model = MakeModel({-corner, corner}, look);
    VisBaseEntity_cl* entity = VisGame_cl::CreateEntity("VisBaseEntity_cl", position, model.AsChar());
    m_Objects.emplace_back(entity);
    return entity;
  }

  // Adds a white light. A spotlight shines along x.
  VisLightSource_cl* AddLight(const hkvVec3& position, float radius, VisLightType type = VisLightType::Point)
  {
    auto* light = new VisLightSource_cl(type, position, radius);
    m_Objects.emplace_back(light);
    return light;
  }

  // Pictures

  void DrawFrames(int count = 1)
  {
    for (int i = 0; i < count; ++i)
      GetApp().Run();
    ASSERT_TRUE(VVideoDevice::ReadPicture(m_Picture));
  }

  VColorRef GetPixel(int x, int y) const  // returns a pixel of the screen
  {
    const uint8_t* pixel = &m_Picture.pixels[static_cast<size_t>(y * m_Picture.width + x) * 3];
    return {pixel[0], pixel[1], pixel[2]};
  }
  // Returns linear light.
  hkvVec4 GetSceneColor(int x, int y) { return ReadTexel(*GetNode().GetSceneColorTarget(), x, y); }
  hkvVec4 GetLight(int x, int y) { return ReadTexel(*GetNode().GetGBuffer(IVRendererNode::kGBuffer_Lighting), x, y); }

  // Reads a texel of a target like a shader. Missing channels are 0.
  static hkvVec4 ReadTexel(const VTextureObject& texture, int x, int y)
  {
    std::vector<uint8_t> bytes(texture.GetLayout().GetLevelBytes(0));
    texture.GetDeviceTexture()->ReadLevel(0, bytes.data());
    const size_t size = static_cast<size_t>(VTextureObject::GetBitsPerPixel(texture.GetFormat()) / 8);
    const uint8_t* texel = &bytes[static_cast<size_t>(y * texture.GetWidth() + x) * size];
    const auto convert = [texel](auto channel, auto toFloat) {
      decltype(channel) channels[4];
      std::memcpy(channels, texel, sizeof channels);
      return hkvVec4(toFloat(channels[0]), toFloat(channels[1]), toFloat(channels[2]), toFloat(channels[3]));
    };
    switch (texture.GetFormat())
    {
      case VTextureFormat::Half4:
        return convert(uint16_t(), HalfToFloat);
      case VTextureFormat::Normalized16x4:
        return convert(uint16_t(), [](uint16_t value) { return value / 65535.0f; });
      case VTextureFormat::Float1:
      case VTextureFormat::Float2:
      case VTextureFormat::Float4:
      {
        float values[4] = {};
        std::memcpy(values, texel, size);
        return {values[0], values[1], values[2], values[3]};
      }
      default:
        return convert(uint8_t(), [](uint8_t value) { return value / 255.0f; });
    }
  }

  TempFolder m_User;
  TempFolder m_Data;  // has priority over the game's own data
  HeardErrors m_Errors;
  VImage m_Picture;

private:
  static float HalfToFloat(uint16_t half)
  {
    const int exponent = half >> 10 & 31;
    const int digits = half & 1023;
    const float size = exponent == 31
                           ? (digits ? NAN : INFINITY)
                           : std::ldexp(float(exponent ? digits + 1024 : digits), std::max(exponent, 1) - 25);
    return half >> 15 ? -size : size;
  }

  // Adds a side with the whole texture on it. It is clockwise from outside.
  static void AddSide(VMeshData& mesh, const hkvAlignedBBox& box, int axis, float sign)
  {
    hkvVec3 normal;
    normal[axis] = sign;
    const hkvVec3 up = axis == 2 ? hkvVec3(1, 0, 0) : hkvVec3(0, 0, 1);
    const hkvVec3 right = up.Cross(normal);
    const auto first = static_cast<uint32_t>(mesh.vertices.size());
    for (const hkvVec2 place : {hkvVec2(0, 0), hkvVec2(1, 0), hkvVec2(1, 1), hkvVec2(0, 1)})
    {
      const hkvVec3 side = normal + right * (2 * place.x - 1) + up * (1 - 2 * place.y);
      hkvVec3 corner;
      for (int i = 0; i < 3; ++i)
        corner[i] = side[i] > 0 ? box.m_vMax[i] : box.m_vMin[i];
      mesh.vertices.push_back({corner, normal, hkvVec4(right, -1), place});
    }
    for (const uint32_t index : {0, 1, 2, 0, 2, 3})
      mesh.indices.push_back(first + index);
  }

  std::vector<VSmartPtr<VisTypedEngineObject_cl>> m_Objects;
};
