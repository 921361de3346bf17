/*
 * Cutscene nodes that change the whole picture or save an image of it. Each node sets its effect
 * going in OnStart, effects that take several frames advance in ExecEachFrame, and IsFinished can
 * keep a node running beyond its length. OnEnd then takes back the fade, the slow motion, the
 * colour grading or the borrowed camera. The nodes hold no common data, but what they change
 * belongs to the app, the game or a zone, so two nodes that run at once can overwrite each other's
 * effect.
 */
#include "Engine/Base/Files/FileMount.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/Overlay/ScreenMask.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Engine/Scene/Game.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Enemy/EnemyRange.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Platform/UserFolder.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/FreeCamera.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <filesystem>
#include <numbers>

// Nodes that affect the whole picture

// Covers the screen with a colour and uncovers it again. Emits "middle" while the screen is fully covered.
class FadeScreenNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = FadeScreenNode;
    list.AddCurve<&This::m_BlendCurve>("BlendCurve", "", "Blending curve (over the Length of this node).");
    list.Add<&This::m_Color>("Color", "0/0/0/255", "Color to which the screen is faded.");
    list.Add<&This::m_Mode>("Mode", "Everything",
                            "What to fade. 'Everything': five minutes later... - kindof effects. 'Except GUI': global "
                            "light is switched off",
                            "Everything/Except GUI");
    list.Add<&This::m_MiddleWaitFlag>(
        "MiddleWaitFlag", "",
        "If given, the node will test at the middle event (0.5) whether the flag with the given name is set, and if "
        "not will block there until it is. Scope of the flag is always 'CUTSCENE' (if you need another, just say the "
        "word, only takes a minute)");
  }
  void OnStart() override
  {
    m_Mask = new VisScreenMask_cl("255,255,255,255.col");
    // Stays hidden until the first Draw has given it a size and a colour.
    m_Mask->SetVisible(false);
    m_IsMiddlePassed = false;
  }
  // Holds the fade half way while the flag named by m_MiddleWaitFlag is not set. With a length of
  // 4, the remaining time is kept at 2 or more, so progress stops at 0.5 and the second half runs
  // only once the flag is there. A node without length has no progress to hold and is drawn at 0.5
  // directly, where the default sine covers the screen completely.
  void ExecEachFrame() override
  {
    const bool isWaiting = IsWaitingInTheMiddle();
    if (m_Length > 0.0f && isWaiting)
      SetRemainingTime(std::max(GetRemainingTime(), m_Length * 0.5f));
    Draw(m_Length <= 0.0f && isWaiting ? 0.5f : GetProgress());
  }
  // Without the first test, a node without length could end before its flag is set.
  bool IsFinished() override { return !IsWaitingInTheMiddle() && Node::IsFinished(); }
  void OnEnd() override
  {
    // Makes up for a middle that Draw did not reach, as in a node without length or one that ends
    // early, so that the channel still fires.
    PassMiddle();
    m_Mask = nullptr;
  }
  void GetOutcomeChannels(std::vector<VString>& channels) override { channels.emplace_back("middle"); }
  void ExchangeState() override
  {
    Node::ExchangeState();
    // Keeps "middle" from being emitted again when a game is loaded that was saved in the second
    // half of the fade.
    SaveGameExchangeBool(m_IsMiddlePassed);
  }

private:
  // Has the same order as the choices of the Mode property in AddProperties; change both together.
  enum class Mode : int32_t
  {
    Everything,
    ExceptGui
  };

  // True from the first frame on, not just around the middle, as long as a flag is named but not
  // set. Once the middle has been passed, clearing the flag again no longer blocks the node.
  bool IsWaitingInTheMiddle() const
  {
    return !m_IsMiddlePassed && !m_MiddleWaitFlag.IsEmpty() && !GetCutscene()->IsFlagSet(m_MiddleWaitFlag.View());
  }
  void PassMiddle()
  {
    // The exchange returns the old value, so a second call from Draw or OnEnd emits nothing.
    if (!std::exchange(m_IsMiddlePassed, true))
      EmitChannel("middle");
  }
  // Stretches progress over the x range of the curve: if its last point lies at x = 4, progress
  // 0.5 reads the value at x = 2. The sine runs from 0 over 1 at progress 0.5 back to 0.
  float GetOpacity(float progress) const
  {
    if (m_BlendCurve && m_BlendCurve->HasPoints())
      return m_BlendCurve->GetValue(progress * m_BlendCurve->GetMaxX());
    return std::sin(progress * std::numbers::pi_v<float>);
  }
  void Draw(float progress)
  {
    // Lies just below the 0.5 at which a waiting node is held, so the middle passes in the same
    // frame in which the flag is found set. The sine has already reached about 0.998 here.
    constexpr float kMiddle = 0.48f;
    if (m_Length > 0.0f && progress > kMiddle && !IsWaitingInTheMiddle())
      PassMiddle();
    int width = 0, height = 0;
    VisRenderContext_cl::GetMainContext()->GetSize(width, height);
    // Set anew with each drawing, so that the mask still covers the screen after a change of
    // resolution.
    m_Mask->SetTargetSize(static_cast<float>(width), static_cast<float>(height));
    VColorRef color = m_Color;
    // The conversion serves only to turn the opacity into an alpha value. It replaces the alpha of
    // m_Color, which therefore has no influence on the fade.
    color.a = VColorFromFloats(0.0f, 0.0f, 0.0f, GetOpacity(progress)).a;
    m_Mask->SetColor(color);
    m_Mask->SetVisible(true);
  }

  VSmartPtr<Curve2D> m_BlendCurve;  // opacity over time; without a curve, half a sine wave
  VColorRef m_Color{0, 0, 0};
  Mode m_Mode = Mode::Everything;  // both modes look the same
  VString m_MiddleWaitFlag;
  VSmartPtr<VisScreenMask_cl> m_Mask;
  bool m_IsMiddlePassed = false;
};
V_DEFINE_NODE(FadeScreenNode, Node);

// Starts the fade-out of the loading screen. In scenes with such a node, the loading screen stays open until then.
class StartLoadingScreenFadeNode : public Node
{
  V_DECLARE_CLASS

public:
  void OnStart() override
  {
    GetVaelApp()->m_HoldsLoadingScreen = false;
    GetGameGlobals()->SetFlag("_StartLoadingScreenFade");
  }
  // Keeps the node running past its own length until the loading screen has faded out completely.
  bool IsFinished() override { return Node::IsFinished() && GetVaelApp()->GetLoadingScreenFade() <= 0.0f; }
};
V_DEFINE_NODE(StartLoadingScreenFadeNode, Node);

// Slows the game down while the node is running. The way back begins only in OnEnd, so the
// slowdown outlasts the node by m_FadeOutTime.
class SlowMotionNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&SlowMotionNode::m_SlowMoFactor>("SlowMoFactor", "0.5", "Time Factor");
    list.Add<&SlowMotionNode::m_FadeInTime>("FadeInTime", "0.5", "Fade In Time");
    list.Add<&SlowMotionNode::m_FadeOutTime>("FadeOutTime", "0.5", "Fade Out Time");
  }
  void OnStart() override { BlendTo(m_SlowMoFactor, m_FadeInTime); }
  void OnEnd() override { BlendTo(1.0f, m_FadeOutTime); }

private:
  // Starts from the scale the timer has at this moment, so a node that ends at 0.75 while still
  // fading in returns from 0.75 to 1 without a jump. The timer's scale counts only while slow
  // motion is on; otherwise the blend starts at 1.
  static void BlendTo(float scale, float seconds)
  {
    const IVTimer& timer = *Vision::GetTimer();
    VaelGame::Get()->BlendTimeScale(timer.GetSlowMotion() ? timer.GetSlowMotionScale() : 1.0f, scale, seconds);
  }

  float m_SlowMoFactor = 0.5f;
  float m_FadeInTime = 0.5f;  // real seconds
  float m_FadeOutTime = 0.5f;
};
V_DEFINE_NODE(SlowMotionNode, Node);

// Replaces the colour grading of the cutscene's zone while the node is running.
class ColorGradingNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&ColorGradingNode::m_GradingTexture>(
        "GradingTexture", "", "The grading texture that is used as long as this node runs", "Textures");
  }
  void OnStart() override
  {
    ZoneSceneManager* manager = ZoneSceneManager::Get();
    // m_Zone stays null here, so OnEnd has nothing to take back.
    if (!manager)
      return;
    // The zone is remembered, because the player may be in another one when the node ends, and
    // OnEnd must clear the override where it was set.
    m_Zone = VCast<ZoneResource>(GetCutscene()->GetParentZone());
    if (!m_Zone)
      m_Zone = manager->GetCurrentZone();
    OverrideGrading(m_GradingTexture);
    ZoneSceneManager::ApplyGradingTexture(manager, m_GradingTexture.AsChar(), 0.0f);
  }
  void OnEnd() override
  {
    if (!m_Zone)
      return;
    // Comes before the manager's return to the zone's grading, since the zone would otherwise
    // still carry the texture of this node.
    OverrideGrading("");
    m_Zone = nullptr;
    if (ZoneSceneManager* manager = ZoneSceneManager::Get())
      manager->SetGradingTexture(nullptr, 0.0f);  // returns to the grading of the zone in which the player is
  }

private:
  void OverrideGrading(const VString& texture)
  {
    if (!m_Zone)
      return;
    m_Zone->m_GradingOverride = texture;
    m_Zone->LoadGradingTexture();
  }

  VString m_GradingTexture;
  VSmartPtr<ZoneResource> m_Zone;  // null unless the node is running
};
V_DEFINE_NODE(ColorGradingNode, Node);

// Returns the path of a file below the screenshot folder, and creates its folder. The path never leads out of that
// folder, whatever names the level contains.
static VString GetScreenshotPath(const VString& subfolder, const VString& fileName)
{
  std::string name = NormalizeFileName((subfolder + "/" + fileName).View());
  // If normalising leaves nothing, the subfolder is dropped and the file goes directly into the
  // screenshot folder.
  if (name.empty())
    name = VPathHelper::GetFilename(fileName.AsChar());
  const VString path = VPathHelper::CombineDirAndFile(GetScreenshotFolder(), name);
  // The folder is taken from the finished path, so it includes subfolders that are part of the
  // file name.
  VFileHelper::MkDirRecursive(std::filesystem::path(path.AsChar()).parent_path().c_str());
  return path;
}

// Saves a single picture at the start of the node, under a name put together from its two
// properties.
class ScreenshotNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&ScreenshotNode::m_ScreenshotSubfolder>("ScreenshotSubfolder", "",
                                                     "Subfolder where screenshots are placed");
    list.Add<&ScreenshotNode::m_ScreenshotName>("ScreenshotName", "", "File name of screenshot");
  }
  void OnStart() override
  {
    VisGame_cl::SaveScreenShot(GetScreenshotPath(m_ScreenshotSubfolder, m_ScreenshotName + ".bmp").AsChar());
  }

private:
  VString m_ScreenshotSubfolder;
  VString m_ScreenshotName;
};
V_DEFINE_NODE(ScreenshotNode, Node);

// Saves the six sides of a cube map of the camera's surroundings, without characters. The guards are not restored
// afterwards.
class ScreenshotCubemapNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&ScreenshotCubemapNode::m_ScreenshotSubfolder>("ScreenshotSubfolder", "",
                                                            "Subfolder where screenshots are placed");
  }
  void OnStart() override
  {
    m_Step = 0;
    ShowAvatar(false);
    for (Enemy& enemy : EnemyRange())
      enemy.Deactivate();
    // A free camera that is already open is used as it is and left open afterwards; only one
    // opened here is closed in OnEnd.
    m_IsCameraOurs = !GetFreeCamera();
    if (m_IsCameraOurs)
      OpenFreeCamera(GetMainCamera()->GetPosition(), GetMainCamera()->GetDirection());
    // Seen from the centre of a cube, each side spans 90 degrees, so the six pictures join without
    // gaps.
    GetVaelApp()->RequestFieldOfView(0.0f, 90.0f);
  }
  // Each side takes three frames: turn the camera, wait until the picture has settled, save it.
  void ExecEachFrame() override
  {
    VisObject3D_cl* camera = GetViewCamera();
    // Without a camera the step does not advance, so no side is skipped and the node goes on
    // waiting.
    if (m_Step >= kStepCount || !camera)
      return;
    // Both the side and its phase come from the one counter: step 7 is side 7 / 3 = 2, "back.bmp",
    // in phase 7 % 3 = 1, which only waits. The last step, 17, gives side 5, the end of the table.
    const Face& face = kFaces[static_cast<size_t>(m_Step / kStepsPerFace)];
    const int step = m_Step++ % kStepsPerFace;
    if (step == 0)
      camera->SetDirection(face.direction);
    else if (step == kStepsPerFace - 1)
      VisGame_cl::SaveScreenShot(GetScreenshotPath(m_ScreenshotSubfolder, face.fileName).AsChar());
  }
  // The node needs its 18 frames even if its length is shorter.
  bool IsFinished() override { return m_Step >= kStepCount && Node::IsFinished(); }
  void OnEnd() override
  {
    if (std::exchange(m_IsCameraOurs, false))
      CloseFreeCamera();
    ShowAvatar(true);
  }

private:
  struct Face
  {
    hkvVec3 direction;
    const char* fileName;
  };
  static constexpr int kStepsPerFace = 3;
  static inline const std::array<Face, 6> kFaces = {{{{0, 0, -1}, "bottom.bmp"},
                                                     {{0, 1, 0}, "right.bmp"},
                                                     {{-1, 0, 0}, "back.bmp"},
                                                     {{0, -1, 0}, "left.bmp"},
                                                     {{0, 0, 1}, "top.bmp"},
                                                     {{1, 0, 0}, "front.bmp"}}};
  // The 6 is the number of entries in kFaces and must change with it, or the index in
  // ExecEachFrame no longer fits the table.
  static constexpr int kStepCount = 6 * kStepsPerFace;

  static void ShowAvatar(bool isVisible)
  {
    // The qualified call runs the version of VaelBaseEntity, even where Avatar overrides it.
    if (Avatar* avatar = VaelGame::Get()->m_Avatar)
      avatar->VaelBaseEntity::SetVisible(isVisible);
  }

  VString m_ScreenshotSubfolder;
  int m_Step = 0;
  bool m_IsCameraOurs = false;
};
V_DEFINE_NODE(ScreenshotCubemapNode, Node);
