/*
 * Captures the scene around an entity into the six faces of a cube map and spreads this work over
 * frames. Once a frame StepRefresh switches all existing faces off, advances a small state machine
 * and may let BeginRefresh switch some on. The renderer then calls the FaceLoop of each enabled
 * context, and RenderFace draws the face and sets its bit in m_CapturedFaces. Lookups by name
 * return the texture only when all six bits are set. The textures must exist before a face is
 * created, because the face's context draws into them.
 */
#include "Game/Effects/CubeMapHandle.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/GameModule.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Effects/PostProcess/VaelToneMapping.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/Lights/VaelLights.h"
#include "Game/Rendering/Lights/VaelLightsNonTiled.h"
#include "Game/Rendering/Materials/MaterialManager.h"
#include "Game/Rendering/Materials/VaelCompiledShaderPass.h"
#include "Game/Rendering/RenderOrder.h"

#include <algorithm>
#include <cmath>

V_DEFINE_CLASS(CubeMapHandle_cl, VisBaseEntity_cl, GameModule);
V_REGISTER_VARIABLES(CubeMapHandle_cl, CubeMapHandle_BuildVarList,
                     "use this entity to provide cube maps for the shader system");

class CubeMapHandle_cl::FaceLoop : public IVisRenderLoop_cl
{
public:
  FaceLoop(CubeMapHandle_cl& owner, int face) : m_Owner(owner), m_Face(face) {}
  void OnDoRenderLoop(void* /*userData*/) override { m_Owner.RenderFace(m_Face); }

private:
  CubeMapHandle_cl& m_Owner;  // removes the face's context from the renderer before it is destroyed
  int m_Face;
};

// Life

CubeMapHandle_cl::CubeMapHandle_cl()
{
  // These two callbacks stay registered while the handle is inactive, so a device reset can also
  // wake a handle that has finished.
  Vision::Callbacks.OnBeforeDeviceReset.RegisterCallback(this);
  Vision::Callbacks.OnAfterDeviceReset.RegisterCallback(this);
}

CubeMapHandle_cl::~CubeMapHandle_cl()
{
  // The render loops hold a reference to this object, so their contexts must leave the renderer
  // first.
  Deactivate();
}

void CubeMapHandle_cl::CubeMapHandle_BuildVarList(VARIABLE_LIST& list)
{
  using Handle = CubeMapHandle_cl;
  // The default texts repeat the member initialisers in the header, so change both together. Flags
  // stored as int32_t name VULPTYPE_BOOL, because their type alone doesn't show that they are
  // flags.
  VisBaseEntity_BuildVarList(list);
  list.Add<&Handle::m_iSize>("m_iSize", "128", "one dimensional size of the texture; has to be a power of 2");
  list.Add<&Handle::m_bUpdate, VULPTYPE_BOOL>(
      "m_bUpdate", "0", "indicates whether cube map shall be updated or just be computed one single time");
  list.Add<&Handle::m_fUpdateInterval>(
      "m_fUpdateInterval", "1.0f", "update interval of the cube map in seconds, 0.0f updates the cube map each frame");
  list.Add<&Handle::m_iUpdateCount>("m_iUpdateCount", "1000000000",
                                    "indicates how often the cube map will be updated if bUpdate is activated");
  list.Add<&Handle::m_fNearClipPlane>("m_fNearClipPlane", "5.0f", "near clip plane for rendering the cube map");
  list.Add<&Handle::m_fFarClipPlane>("m_fFarClipPlane", "32000.0f", "far clip plane for rendering the cube map");
  list.Add<&Handle::m_iBlurPasses>("m_iBlurPasses", "0", "number of blur passes (0 for best performance)");
  list.Add<&Handle::m_bGenMipMaps, VULPTYPE_BOOL>("m_bGenMipMaps", "0", "generate mip maps after rendering");
  list.Add<&Handle::m_TextureName>("TextureName", "", "name by which materials find the cube map");
  list.Add<&Handle::m_DrawsOneFacePerRefresh>("OneFacePerRefresh", "FALSE", "a refresh draws one face, each in turn");
}

// The clip planes are read but not used: a cube map in a level always has the view distance of the main view.
void CubeMapHandle_cl::Serialize(VArchive& archive)
{
  VisBaseEntity_cl::Serialize(archive);
  int32_t version = 1, contextSettings = 4;
  // The order of these values is the stored format. version and contextSettings are written as
  // fixed numbers, and what is read into them has no effect.
  archive.Exchange(version, m_bGenMipMaps, m_iBlurPasses, m_fNearClipPlane, m_fFarClipPlane, contextSettings, m_iSize,
                   m_bUpdate, m_fUpdateInterval, m_iUpdateCount, m_DrawsOneFacePerRefresh, m_TextureName);
  // After a failed read the values may be incomplete, so no texture is created from them.
  if (archive.IsSaving() || archive.HasFailed())
    return;
  // CreateFace replaces a plane that is not above 0 by the main context's plane.
  m_fNearClipPlane = m_fFarClipPlane = -1.0f;
  if (IsDisposed())
    return;
  SetCubeMapTexture(m_TextureName.AsChar(), m_iSize);
  // Must follow SetCubeMapTexture, whose ForceRefresh may add an interval of its own. Starting
  // with exactly one full interval makes the first periodic step refresh at once instead of
  // waiting.
  m_SecondsSinceRefresh = m_fUpdateInterval;
  Activate();
}

void CubeMapHandle_cl::InitFunction()
{
  // No texture is created here. Until SetCubeMapTexture has run, StepRefresh returns at its first
  // check and the state doesn't advance.
  VisBaseEntity_cl::InitFunction();
  m_SecondsSinceRefresh = m_fUpdateInterval;
  Activate();
}

void CubeMapHandle_cl::DeInitFunction()
{
  // The face contexts draw into the two cube maps, so they are released before the textures.
  Deactivate();
  m_CubeMap = m_DepthCubeMap = nullptr;
  m_iBlurPasses = 0;
  VisBaseEntity_cl::DeInitFunction();
}

void CubeMapHandle_cl::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  const VisionCallbacks& callbacks = Vision::Callbacks;
  // The sender decides what data is. The last branch casts everything else to render hook data, so
  // a newly registered callback needs its own branch before it. The hook is compared with this
  // handle's faces, because other contexts must not be blurred; the null test keeps faces that
  // don't exist from matching.
  if (data->m_pSender == &callbacks.OnUpdateSceneFinished)
    StepRefresh();
  else if (data->m_pSender == &callbacks.OnBeforeDeviceReset)
    m_BlurBuffer = nullptr;
  else if (data->m_pSender == &callbacks.OnAfterDeviceReset)
    ForceRefresh();
  else if (const auto* hook = static_cast<VRenderHookData*>(data); hook->m_EntryConst == kHook_BeforeScreenMasks)
    if (std::ranges::any_of(m_Faces, [&](const Face& face) { return face.context && face.context == hook->m_Context; }))
      Blur(*hook->m_Context);
}

// The texture

void CubeMapHandle_cl::SetCubeMapTexture(const char* name, int size)
{
  std::string_view path = name && *name ? name : "<Cubemap>";
  // Removes one leading separator, so "/Maps/a" becomes "Maps/a", but a path that begins with two
  // backslashes stays whole. path[0] exists, because an empty name has been replaced above.
  if ((path[0] == '/' || path[0] == '\\') && !path.starts_with("\\\\"))
    path.remove_prefix(1);
  // Serialize passes the characters of m_TextureName itself, so the new string is built from path
  // before the old one is replaced.
  m_TextureName = VString(path);
  m_iSize = size;
  SetObjectKey(m_TextureName);

  VisTextureManager_cl& textures = Vision::GetTextureManager();
  // The mip map flag is passed when the texture is created, so a later change of m_bGenMipMaps
  // needs another call of this method.
  m_CubeMap = textures.CreateRenderableCubeMap(m_TextureName.AsChar(), size, VTextureFormat::Color32, m_bGenMipMaps);
  m_DepthCubeMap = VTextureObject::Create(FormatString("<InternalCubemapRT_DS%i>", size).AsChar(),
                                          {size, size, VTextureFormat::DepthStencil, 1, VTextureType::Cube});
  // The new texture has no picture yet, so lookups must not return it until all faces have been
  // drawn.
  m_CapturedFaces = 0;
  // The buffer and the blur steps depend on m_iSize. Without a buffer, the next Blur creates both
  // again.
  m_BlurBuffer = nullptr;
  if (m_IsActive)  // the buffers of the renderer nodes depend on the cube map's size
  {
    Deactivate();
    Activate();
  }
  ForceRefresh();
}

VTextureObject* CubeMapHandle_cl::FindCapturedCubeMap(std::string_view name)
{
  // Several objects can have the same key. Those that aren't complete cube map handles are
  // skipped, and the first complete one wins.
  for (VisTypedEngineObject_cl* object : GetObjectsByKey(name))
    if (const auto* handle = VCast<CubeMapHandle_cl>(object); handle && handle->m_CapturedFaces == kAllFaces)
      return handle->m_CubeMap;
  return nullptr;
}

void CubeMapHandle_cl::RefreshZoneOf(const VisTypedEngineObject_cl& light)
{
  // A finished handle starts again after a short delay, while a periodic one becomes due at its
  // next step.
  for (int i = 0; i < VisElementManager_cl::GetElementCount(); ++i)
    if (auto* handle = VCast<CubeMapHandle_cl>(VisElementManager_cl::GetElement(i)))
      if (handle->GetParentZone() == light.GetParentZone())
        handle->ForceRefresh();
}

// Faces

void CubeMapHandle_cl::Activate()
{
  // Serialize and InitFunction can both call this, and the callbacks must be registered just once.
  // Faces are not created here but by SetRenderedFaces.
  if (std::exchange(m_IsActive, true))
    return;
  Vision::Callbacks.OnUpdateSceneFinished.RegisterCallback(this);
  Vision::Callbacks.OnRenderHook.RegisterCallback(this);
}

void CubeMapHandle_cl::Deactivate()
{
  // There is no early return for an inactive handle, because ForceRefresh registers the update
  // callback while m_IsActive is still false. The cube map and m_CapturedFaces are kept, so
  // materials can go on using the last picture.
  m_IsActive = false;
  Vision::Callbacks.OnUpdateSceneFinished.DeregisterCallback(this);
  Vision::Callbacks.OnRenderHook.DeregisterCallback(this);
  for (Face& face : m_Faces)
  {
    VisRenderer_cl::GetContextContainer().RemoveContext(face.context);
    face = {};
  }
  m_BlurBuffer = nullptr;
}

// Selects the faces that are rendered. A face is created when it is needed for the first time.
void CubeMapHandle_cl::SetRenderedFaces(unsigned int mask)
{
  for (int i = 0; i < kFaceCount; ++i)
  {
    // Bit i stands for face i: mask 4 selects face 2, and mask 0 creates nothing and disables the
    // faces that exist.
    const bool isDrawn = mask >> i & 1;
    const Face& face = m_Faces[static_cast<size_t>(i)];
    if (isDrawn && !face.context)
      CreateFace(i);
    if (!face.context)
      continue;
    // The entity may have moved since the face was created. The orientation stays as CreateFace
    // set it.
    face.context->GetCamera()->SetPosition(GetPosition());
    face.context->SetRenderingEnabled(isDrawn);
    if (isDrawn)  // a tone mapper that is initialised disables the render loop of its output
      face.context->SetRenderLoop(new FaceLoop(*this, i));
  }
}

void CubeMapHandle_cl::CreateFace(int index)
{
  // Cameras are mirrored, because the faces of cube maps are mirrored, too.
  constexpr hkvMat3 kOrientations[kFaceCount] = {
      {{1, 0, 0}, {0, 0, 1}, {0, 1, 0}},   {{-1, 0, 0}, {0, 0, -1}, {0, 1, 0}}, {{0, 1, 0}, {-1, 0, 0}, {0, 0, -1}},
      {{0, -1, 0}, {-1, 0, 0}, {0, 0, 1}}, {{0, 0, 1}, {-1, 0, 0}, {0, 1, 0}},  {{0, 0, -1}, {1, 0, 0}, {0, 1, 0}}};
  float nearPlane = 0.0f, farPlane = 0.0f;
  // Needs a main context and both textures, which StepRefresh checks before it selects faces.
  VisRenderContext_cl::GetMainContext()->GetClipPlanes(nearPlane, farPlane);

  Face& face = m_Faces[static_cast<size_t>(index)];
  face.context = new VisRenderContext_cl;
  face.context->SetName("CubeMapHandler");
  face.context->SetPriority(RenderOrder::kCubeMaps);
  face.context->GetCamera()->Set(kOrientations[index], GetPosition());
  // Six square views of 90 degrees cover all directions without gaps or overlap.
  face.context->SetFOV(90.0f, 90.0f);
  face.context->SetClipPlanes(m_fNearClipPlane > 0.0f ? m_fNearClipPlane : nearPlane,
                              m_fFarClipPlane > 0.0f ? m_fFarClipPlane : farPlane);
  face.context->SetRenderTarget(0, m_CubeMap, index);
  face.context->SetDepthStencilTarget(m_DepthCubeMap, index);
  VisRenderer_cl::GetContextContainer().AddContext(face.context);

  face.node = new InferredRenderingSystem(face.context, true, 0.0f);
  new VaelLights(face.node);  // each effect joins the node, which owns it
  new VaelLightsNonTiled(face.node);
  auto* toneMapper = new VaelToneMapping(face.node);
  toneMapper->m_HasAutomaticExposure = 0;
  toneMapper->SetExposure(0.0f, 1.0f);  // materials expect linear light in a cube map
  // Must come last, so that the effects created above are initialised too.
  face.node->InitializePostProcessors();
}

void CubeMapHandle_cl::RenderFace(int index)
{
  InferredRenderingSystem& node = *m_Faces[static_cast<size_t>(index)].node;
  // The face's bit stays unset, so State::RenderOnce tries again in the next step.
  if (!node.IsInitialized())
    return;
  VisRenderer_cl::RenderNode(node);
  // Remembers the state before this face, so that materials are bound only when the set becomes
  // complete. After five faces the bits are 31, and the sixth makes them 63 and binds the passes.
  // Later periodic refreshes find 63 already and only generate the mip maps again, if these are
  // enabled.
  const bool wasComplete = m_CapturedFaces == kAllFaces;
  m_CapturedFaces |= 1u << index;
  if (m_CapturedFaces != kAllFaces)
    return;
  if (m_bGenMipMaps)
    m_CubeMap->GetDeviceTexture()->GenerateLevels();
  if (const MaterialManager* materials = wasComplete ? nullptr : MaterialManager::Get())
    for (VaelCompiledShaderPass* pass : materials->GetShaderPasses())
      pass->BindCapturedCubeMap();
}

// Refreshing. This happens once a frame, before anything is drawn.

// At low detail, only glass mirrors the room, and the cube map from the level's build is good enough for that.
// Capturing one would also force the driver to compile all shaders of the room again during play.
static bool IsWanted()
{
  return !GetGameGlobals()->GetSettings().GetString("Graphics.MipLevel").EqualsI("low");
}

void CubeMapHandle_cl::StepRefresh()
{
  if (!m_CubeMap || !m_DepthCubeMap || !IsInLoadedZone() || !VisRenderContext_cl::GetMainContext())
    return;
  // A face enabled in the previous step has had its frame. Without this it would be drawn every
  // frame.
  SetRenderedFaces(0);
  // The state doesn't advance meanwhile, so capturing goes on from here if the setting is raised.
  if (!IsWanted())
    return;
  const State refreshing = m_bUpdate ? State::Periodic : State::RenderOnce;
  // New and Started use up one step each, so the first refresh can begin in the third. A single
  // capture of all faces is then found complete in the fourth step; with one face per refresh,
  // drawing takes steps three to eight and the ninth ends it.
  switch (m_State)
  {
    case State::New:
      m_State = State::Started;
      break;
    case State::Started:
      m_State = refreshing;
      break;
    case State::RenderOnce:
      if (m_CapturedFaces != kAllFaces)
        return BeginRefresh();
      m_State = State::Finished;
      [[fallthrough]];
    case State::Finished:
      Deactivate();
      break;
    case State::Periodic:
      StepPeriodicRefresh();
      break;
    case State::Delayed:
      // With a delay of 1, the first step only counts down and the second activates the handle.
      // Drawing can begin in the third.
      if (m_RefreshDelay-- > 0)
        break;
      Activate();
      m_State = refreshing;
      break;
  }
}

void CubeMapHandle_cl::StepPeriodicRefresh()
{
  m_SecondsSinceRefresh += Vision::GetTimer()->GetTimeDifference();
  if (m_SecondsSinceRefresh < m_fUpdateInterval)
    return;
  BeginRefresh();
  // Keeps the remainder, so that the rhythm doesn't drift: with an interval of 0.1 and 0.25
  // seconds passed, one refresh is done and 0.05 is left. An interval of 0 is handled apart,
  // because fmod would return NaN.
  m_SecondsSinceRefresh = m_fUpdateInterval > 0.0f ? std::fmod(m_SecondsSinceRefresh, m_fUpdateInterval) : 0.0f;
  // A count of 0 or less means no limit. Refreshes are counted, not faces: with one face per
  // refresh, a count of 12 draws each face twice. The handle is deactivated only in the next step,
  // so the faces just selected are still drawn.
  if (m_iUpdateCount > 0 && ++m_RefreshCount >= m_iUpdateCount)
    m_State = State::Finished;
}

// Each refresh renders the next face. The face must not depend on the frame number, because with an interval of six
// frames it would always be the same one.
void CubeMapHandle_cl::BeginRefresh()
{
  // Starts at -1, so the first refresh draws face 0.
  m_CurrentFace = (m_CurrentFace + 1) % kFaceCount;
  SetRenderedFaces(m_DrawsOneFacePerRefresh ? 1u << m_CurrentFace : kAllFaces);
}

void CubeMapHandle_cl::ForceRefresh()
{
  m_RefreshCount = 0;
  // A handle that hasn't finished only gets one more interval, which makes a periodic refresh due
  // and keeps its remainder. A finished one has lost its callbacks and must be started again.
  if (m_State != State::Finished)
  {
    m_SecondsSinceRefresh += m_fUpdateInterval;
    return;
  }
  m_CapturedFaces = 0;
  m_RefreshDelay = 1;
  m_State = State::Delayed;
  // Deactivate removed this callback, and without it StepRefresh would not run to count the delay
  // down.
  Vision::Callbacks.OnUpdateSceneFinished.RegisterCallback(this);
}

// Blur

void CubeMapHandle_cl::CreateBlurResources()
{
  constexpr const char* kLibrary = "\\shaders\\PostProcess.ShaderLib";
  if (!VisShaders_cl::LoadShaderLibrary(kLibrary))
    VisError_cl::FatalError(
        "Shader lib file required for cube map blurring (PostProcess.ShaderLib) could not be loaded!");
  // The width of one pixel in texture coordinates, 1/128 = 0.0078125 for size 128. The first pass
  // steps along x, the second along y.
  const float step = 1.0f / static_cast<float>(m_iSize);
  m_BlurBuffer = VTextureObject::Create("CubemapBlurBuffer", m_iSize, m_iSize, VTextureFormat::Color32);
  m_BlurPasses[0] = EffectPass(kLibrary, "Blur", {}, FormatString("BlurSteps=%f,0,0,0;", step).AsChar());
  m_BlurPasses[1] = EffectPass(kLibrary, "Blur", {}, FormatString("BlurSteps=0,%f,0,0;", step).AsChar());
}

void CubeMapHandle_cl::Blur(VisRenderContext_cl& face)
{
  if (m_iBlurPasses <= 0)
    return;
  const VPerformanceMarker marker("CubeMapHandle_cl::Blur");
  if (!m_BlurBuffer)
    CreateBlurResources();
  // A pass can't read the target that it writes, so the face is copied before each one. Two blur
  // passes therefore mean four copies and four draws.
  for (int i = 0; i < m_iBlurPasses; ++i)
    for (const EffectPass& pass : m_BlurPasses)
    {
      face.CopyColorsTo(*m_BlurBuffer);
      pass.Draw(m_BlurBuffer);
    }
}
