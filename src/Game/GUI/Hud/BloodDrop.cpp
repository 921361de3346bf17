/*
 * Draws blood trails as still images, each a vertical slice of one shared texture stretched to the
 * control's height. Build loads the table of limits if it is still empty and creates the trails.
 * OnTick then advances each trail and passes its visible part to the pixel shader, and Restart
 * picks a new slice once a trail has left. The table is global, so all controls read the same
 * rows.
 */
#include "Game/GUI/Hud/BloodDrop.h"

#include "Engine/Base/Math/Random.h"
#include "Engine/Gui/Controls/Controls.h"
#include "Engine/Gui/GuiManager.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Render/Textures/Texture.h"
#include "Game/App/GameModule.h"
#include "Game/App/TextHelpers.h"

#include <algorithm>
#include <sstream>

V_DEFINE_CLASS(BloodDrop, VDlgControlBase, GameModule);

namespace
{
constexpr size_t kTrailCount = 8;
constexpr float kTrailDelay = 0.85f;        // progress before the front of a trail reaches the control
constexpr float kTrailLength = 0.6f;        // length of a trail, as progress
// The sum of 1, kTrailDelay and kTrailLength: the front needs 0.85 to arrive and 1 to cross the
// control, and the end follows 0.6 later.
constexpr float kTrailEndProgress = 2.45f;  // progress at which the end of the trail has left the control

std::vector<float> g_BloodTrace;

float RandomUpToOne()
{
  return static_cast<float>(EngineRand()) / kEngineRandMax;
}

int RandomBelow(int count)
{
  return static_cast<int>(static_cast<float>(EngineRand()) / (kEngineRandMax + 1) * static_cast<float>(count));
}

// Clamps v to the table: with 200 rows, 0.5 reads row 100, and 1 or more reads row 199. An empty
// table gives 0.
float GetTraceLimit(float v)
{
  const auto count = static_cast<float>(g_BloodTrace.size());
  return count > 0.0f ? g_BloodTrace[v > 0.0f ? static_cast<size_t>(std::min(v * count, count - 1.0f)) : 0] : 0.0f;
}
}

BloodDrop::BloodDrop() = default;
BloodDrop::~BloodDrop() = default;

void BloodDrop::LoadTrace()
{
  constexpr float kTraceScale = 0.0003238342f;  // the value 3088 stands for the whole height of the texture
  g_BloodTrace.clear();
  std::vector<VString> lines;
  ReadFileLines("GUI\\blood_drop_trace.txt", lines);
  for (const VString& line : lines)
  {
    // Only the third number is kept. A row's place in the table is its order in the file, not its
    // index, and lines without three numbers are skipped.
    std::istringstream values(line.AsChar());
    int index = 0;
    float x = 0.0f;
    float limit = 0.0f;
    if (values >> index >> x >> limit)
      g_BloodTrace.push_back(limit * kTraceScale);
  }
}

bool BloodDrop::Build(TiXmlElement* element, const char* path, bool write)
{
  if (!VDlgControlBase::Build(element, path, write))
    return false;
  if (g_BloodTrace.empty())
    LoadTrace();
  m_Trails.resize(kTrailCount);
  for (Trail& trail : m_Trails)
  {
    trail.image = CreateTrailImage();
    Restart(trail);
    // Spreads the trails over the whole cycle; otherwise they would all start above the control at
    // once.
    trail.progress = RandomUpToOne() * kTrailEndProgress;
  }
  return true;
}

VSmartPtr<VImageControl> BloodDrop::CreateTrailImage()
{
  const VSmartPtr<VImageControl> image = new VImageControl;
  image->SetOwner(this);
  image->SetContext(GetContext());
  const VSmartPtr<VTextureObject> texture =
      VGUIManager::GlobalManager().LoadTexture("trace.zct", "\\Textures\\GUI\\blood_drops");
  image->Image().SetTexture(texture);
  if (texture)
    image->Image().SetTechnique(VisShaders_cl::LoadTechnique("ShaderLibs/Effects2.ShaderLib", "BloodTrailFade"));
  return image;
}

void BloodDrop::Restart(Trail& trail) const
{
  VImageStates& images = trail.image->Image();
  const hkvVec2 size = GetSize();
  const hkvVec2 textureSize =
      images[kState_Normal].texture ? images[kState_Normal].GetImageSize() : hkvVec2(1.0f, 1.0f);
  // The first operand makes the scaled texture at least as tall as the control, so extent stays at
  // or below 1 and the slice fits the texture. With a control of 400, a texture of 800 and a scale
  // of 1, extent is 0.5 and offset lies between 0 and 0.5.
  const float scale = std::max(size.y / textureSize.y, (RandomUpToOne() + 1.0f) * 0.6666f);
  const hkvVec2 trailSize = textureSize * scale;
  trail.image->SetPosition({static_cast<float>(RandomBelow(static_cast<int>(size.x))) - trailSize.x * 0.5f, 0.0f});
  trail.image->SetSize({trailSize.x, size.y});

  trail.extent = size.y / trailSize.y;
  trail.offset = (1.0f - trail.extent) * RandomUpToOne();
  const auto left = static_cast<float>(RandomBelow(2));  // 1 mirrors the image
  images.SetRange({{left, trail.offset}, {1.0f - left, trail.offset + trail.extent}});

  trail.progress = 0.0f;
  // Gives 0.105 to about 0.173 per second, so a run to kTrailEndProgress takes roughly 14 to 23
  // seconds.
  trail.speed = static_cast<float>(RandomBelow(40) + 60) * 0.0025f * 0.7f;
}

void BloodDrop::OnTick(float seconds)
{
  VDlgControlBase::OnTick(seconds);
  for (Trail& trail : m_Trails)
  {
    trail.progress += trail.speed * seconds;
    float limit = GetTraceLimit(trail.offset + trail.extent * trail.progress);
    if (trail.progress >= kTrailEndProgress && trail.offset + trail.extent < limit)
    {
      Restart(trail);
      // The limit was looked up for the old slice and doesn't apply to the new one.
      limit = 0.0f;
    }
    // With offset 0.2 and extent 0.5, the front is at 0.2, the top of the slice, for progress 0.85
    // and at 0.7, the bottom, for 1.85.
    const float head = (trail.progress - kTrailDelay) * trail.extent + trail.offset;
    const hkvVec4 range(head - kTrailLength * trail.extent, head, limit, 0.0f);
    // All four states share the technique.
    if (VCompiledTechnique* technique = trail.image->Image()[kState_Normal].technique)
      technique->GetPass(0)->GetConstantBuffer(VShaderStage::Pixel).SetSingleParameterF("BloodRange", &range.x);
  }
}

void BloodDrop::OnPaint(VGraphicsInfo& graphics, const VItemRenderInfo& info)
{
  VDlgControlBase::OnPaint(graphics, info);
  for (auto trail = m_Trails.rbegin(); trail != m_Trails.rend(); ++trail)
    trail->image->Paint(graphics, info.alpha * GetAlpha());
}
