/*
 * Fills the renderer's normal, linear depth and depth-stencil buffers with computed values, so
 * that a frame consists of lighting alone and can be checked pixel by pixel. The constructor
 * strips the node's other drawing and sets a first view. LookFrom traces one ray per screen pixel,
 * keeps the hits in m_Pixels and derives the buffers from them, so both are valid just for the
 * view it last saw. A test then adds lights, calls Draw and gets the result from ReadLight.
 */
#pragma once

#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Render/RenderLoop.h"
#include "Engine/Render/Textures/Texture.h"
#include "Engine/Scene/Light.h"
#include "Game/Rendering/InferredRenderingSystem.h"

#include <algorithm>
#include <cmath>
#include <vector>

// A renderer node that only draws lights. Its buffers show a floor at height 0 and a wall across the x axis.
class LitYard
{
public:
  static constexpr float kWall = 1500.0f;
  static constexpr float kExponent = 40.0f;  // exponent of the highlights
  struct Pixel
  {
    hkvVec3 position;
    hkvVec3 normal;
  };

  LitYard()
  {
    VisRenderContext_cl* screen = VisRenderContext_cl::GetMainContext();
    screen->GetSize(m_Width, m_Height);
    m_Node = new InferredRenderingSystem(screen, false, static_cast<float>(m_Width) / static_cast<float>(m_Height));
    m_Node->RemovePostprocessors();
    // This pass draws no geometry, so the buffers keep what FillBuffers wrote.
    m_Node->GetInitialPassContext()->SetRenderLoop(new EmptyFirstPass);
    for (VisRenderContext_cl* context : {m_Node->GetCompositionContext(), m_Node->GetViewContext()})
      context->SetRenderLoop(nullptr);
    LookFrom({0, 0, 200}, {1, 0, -0.2f});
  }
  ~LitYard() { RemoveLights(); }

  InferredRenderingSystem* GetNode() const { return m_Node; }
  const hkvVec3& GetEye() const { return m_Node->GetViewContext()->GetCamera()->GetPosition(); }
  const std::vector<Pixel>& GetPixels() const { return m_Pixels; }  // row by row

  // Call this again after each change of the node's view.
  void LookFrom(const hkvVec3& eye, const hkvVec3& direction)
  {
    hkvMat3 rotation;
    rotation.setLookInDirectionMatrix(direction);
    VisRenderContext_cl& view = *m_Node->GetViewContext();
    view.GetCamera()->Set(rotation, eye);
    const hkvMat4 worldToClip = view.GetProjectionMatrix() * view.GetCamera()->GetWorldMatrix();
    hkvMat4 clipToView = view.GetProjectionMatrix();
    clipToView.invert();
    m_Pixels.clear();
    for (int y = 0; y < m_Height; ++y)
      for (int x = 0; x < m_Width; ++x)
      {
        // Row 0 is the top of the screen but clip y points up, hence the minus sign. The result
        // isn't divided by w, which only scales the ray, and Trace accepts a way of any length.
        const hkvVec4 way = clipToView * hkvVec4(ToClip(x, m_Width), -ToClip(y, m_Height), 0, 1);
        // View space looks along -z with y up, while the camera's rotation expects x forward, y
        // left and z up.
        m_Pixels.push_back(Trace(eye, rotation * hkvVec3(-way.z, -way.x, way.y)));
      }
    FillBuffers(worldToClip);
  }

  VisLightSource_cl* AddLight(VisLightType type, const hkvVec3& position, float radius,
                              const hkvVec3& direction = {0, 0, -1}, float angle = 90.0f)
  {
    auto* light = new VisLightSource_cl(type, position, radius);
    hkvMat3 rotation;
    rotation.setLookInDirectionMatrix(direction);
    light->SetRotationMatrix(rotation);
    light->SetProjectionAngle(angle);
    m_Lights.emplace_back(light);
    return light;
  }
  void RemoveLights()
  {
    // The exchange empties m_Lights first. The temporary list keeps its references until the loop
    // ends, so each light still exists while it is disposed.
    for (const VSmartPtr<VisLightSource_cl>& light : std::exchange(m_Lights, {}))
      light->DisposeObject();
  }

  void Draw() const
  {
    VVideoDevice::BeginFrame();
    VisRenderer_cl::RenderNode(*m_Node);
    VVideoDevice::Present();
  }

  std::vector<hkvVec4> ReadLight() const
  {
    std::vector<uint16_t> halves(m_Pixels.size() * 4);
    m_Node->GetGBuffer(IVRendererNode::kGBuffer_Lighting)->GetDeviceTexture()->ReadLevel(0, halves.data());
    const auto get = [&](size_t i) {  // small values count as 0; none is negative
      // The shift leaves the sign bit above the exponent, so this works only for values without a
      // sign. For example, 0x4200 has exponent 16 and fraction 512, which gives 1.5 * 2 = 3.
      const int exponent = halves[i] >> 10;
      return exponent ? std::ldexp(1.0f + static_cast<float>(halves[i] & 1023) / 1024, exponent - 15) : 0.0f;
    };
    std::vector<hkvVec4> light;
    for (size_t i = 0; i < halves.size(); i += 4)
      light.emplace_back(get(i), get(i + 1), get(i + 2), get(i + 3));
    return light;
  }

private:
  class EmptyFirstPass : public IVisRenderLoop_cl  // leaves the stencil and the depth bias like the real first pass
  {
    void OnDoRenderLoop(void*) override
    {
      VisRenderLoopHelper_cl::Clear(VisRenderLoopHelper_cl::kClear_Stencil, 0, {}, 1.0f, 1);
      // A bias of 100 steps of a 24-bit depth buffer, towards smaller depths.
      VisRenderStates_cl::SetDepthBias(-100.0f / (1 << 24));
    }
  };

  static float ToClip(int pixel, int size)
  {
    // Takes the pixel's centre: with a size of 4, pixel 0 gives -0.75 and pixel 3 gives 0.75.
    return (static_cast<float>(pixel) + 0.5f) * 2 / static_cast<float>(size) - 1;
  }

  static Pixel Trace(const hkvVec3& eye, const hkvVec3& way)
  {
    // All three values are multiples of way, and far is the one that lies 10000 units from the
    // eye. The eye must be above the floor and in front of the wall, or a multiple could become
    // negative.
    const float far = 10000.0f / way.GetLength();
    const float toFloor = way.z < 0 ? -eye.z / way.z : far;
    const float toWall = way.x > 0 ? (kWall - eye.x) / way.x : far;
    // From eye (0, 0, 200), way (1, 0, -0.2) reaches the floor at 1000, before the wall at 1500.
    // With (1, 0, -0.1) the floor is at 2000, so the ray hits the wall at height 50. A ray that
    // meets neither ends at far with the wall's normal.
    return {eye + way * std::min({toFloor, toWall, far}), toFloor < toWall ? hkvVec3(0, 0, 1) : hkvVec3(-1, 0, 0)};
  }

  void FillBuffers(const hkvMat4& worldToClip) const
  {
    float nearPlane = 0.0f;
    float farPlane = 0.0f;
    m_Node->GetClipPlanes(nearPlane, farPlane);
    std::vector<uint16_t> normals;
    std::vector<float> distances;
    std::vector<uint32_t> depths;
    for (const Pixel& pixel : m_Pixels)
    {
      // Maps the normal's x from -1..1 to 0..1, so the floor stores 32768 and the wall 0. The
      // second value is fixed because both normals have y = 0.
      for (const float value : {pixel.normal.x * 0.5f + 0.5f, 0.5f, kExponent / 255, 1.0f})
        normals.push_back(static_cast<uint16_t>(value * 65535 + 0.5f));
      const hkvVec4 clip = worldToClip * hkvVec4(pixel.position, 1);
      distances.push_back(clip.w / farPlane);
      // The depth takes the upper 24 bits, so z/w = 1 becomes 0xffffff00. The low byte stays 0.
      depths.push_back(static_cast<uint32_t>(clip.z / clip.w * 0xffffff) << 8);
    }
    m_Node->GetGBuffer(IVRendererNode::kGBuffer_Normals)->Write(0, 0, m_Width, m_Height, normals.data());
    m_Node->GetLinearDepth()->Write(0, 0, m_Width, m_Height, distances.data());
    m_Node->GetDepthStencilTarget()->Write(0, 0, m_Width, m_Height, depths.data());
  }

  int m_Width = 0;
  int m_Height = 0;
  VSmartPtr<InferredRenderingSystem> m_Node;
  std::vector<Pixel> m_Pixels;
  std::vector<VSmartPtr<VisLightSource_cl>> m_Lights;
};
