/*
 * Cutscene nodes that drive the camera: one moves and turns it, one zooms and one shakes it. The
 * first two turn a progress from 0 to 1 into a value, through a curve if there is one, and apply
 * it every frame. They apply progress 1 once more at their end, so a node that is cut short still
 * lands on its target. The shake only hands its settings to the camera manager at the start. All
 * three share that manager, for depth of field, zoom angle and shakes, so nodes that overlap can
 * overwrite or clear each other's settings.
 */
#include "Engine/Scene/Camera.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Path.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/World/References/PositionTracker.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <cmath>
#include <optional>

// Nodes that control the camera

static constexpr const char* kRamp = "0,0,0,0,0,0#1,1,0,0,0,0";

// Moves a camera along a path, and turns it towards an object or along a second path. The player's camera must be
// locked meanwhile.
class MoveCameraNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = MoveCameraNode;
    constexpr int kSamplesPerPoint = 5;
    list.Add<&This::m_Path>("Path", "", "Destination path to move on. If unset, do not change camera position.",
                            "VaelReference(VisPath_cl)");
    list.AddCurve<&This::m_PathSpeed>(
        "PathSpeed", kRamp,
        "Speed curve that maps the time this node takes (x-axis) to the position on the path (y-axis).",
        kSamplesPerPoint);
    list.Add<&This::m_LookAt>("LookAt", "",
                              "Destination looking point. If unset, do not change camera orientation. Can be a path or "
                              "any other object.",
                              "VaelReference");
    list.AddCurve<&This::m_LookAtSpeed>("LookAtSpeed", kRamp,
                                        "Speed curve that maps the time this node takes (x-axis) to the position on "
                                        "the look-at-path (y-axis). Only used if LookAt is a path.",
                                        kSamplesPerPoint);
    list.Add<&This::m_DepthOfField>("DepthOfField", "TRUE",
                                    "If true, update the depth of field to point at the LookAt target. Only used if "
                                    "LookAt is set.");
    list.Add<&This::m_SpeedAndLength>("SpeedAndLength", "2",
                                      "Movement speed and approximately length it will take to move with this speed.",
                                      "SpeedAndLength");
    list.AddTransient<&This::m_Preview>("Preview", "-1", "Preview test slider. Not exported.",
                                        "SmoothSlider01_default");
  }

  // Turns the camera at once, or the frame after a cut would show the old direction from the new place.
  void OnStart() override
  {
    m_ElapsedTime = 0.0f;
    // Without a length there is no time to move in, and ExecEachFrame would divide by zero. Such a
    // node places the camera just once, in OnEnd.
    if (m_SpeedAndLength <= 0.0f)
      return;
    VisContextCamera_cl& camera = *GetMainCamera();
    // Copied before the move, to tell afterwards whether the jump to the start of the path was a
    // cut.
    const hkvVec3 lastPosition = camera.GetPosition(), lastView = camera.GetDirection();
    PlaceCamera(0.0f);
    // MoveTo marks only jumps of more than 200 cm. At the start of a shot, a shorter jump or a
    // mere turn must count too.
    if (IsCut(camera, lastPosition, lastView))
      camera.MarkTeleported();
  }
  void ExecEachFrame() override
  {
    if (m_SpeedAndLength <= 0.0f)
      return;
    // Places the camera first and adds the time afterwards, so the first frame shows the start of
    // the path. With a length of 2, an elapsed time of 0.5 gives a progress of 0.25.
    PlaceCamera(m_ElapsedTime / m_SpeedAndLength);
    m_ElapsedTime += Vision::GetTimer()->GetTimeDifference();
  }
  // The last frame seldom falls exactly on the end of the path, so the end is set explicitly.
  void OnEnd() override { PlaceCamera(1.0f); }
  void ExchangeState() override
  {
    Node::ExchangeState();
    // The place on the path follows from this time alone, so nothing else of the movement has to
    // be saved.
    SaveGameExchangeFloat(m_ElapsedTime);
  }
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override
  {
    Node::OnVariableValueChanged(variable, text);
    if (variable->GetName() != std::string_view("Preview"))
      return;
    // Any value outside 0 to 1 ends the preview, and so does a node without a path.
    if (m_Preview >= 0.0f && m_Preview <= 1.0f && !m_Path.IsEmpty())
      ShowPreview();
    else
      EndPreview();
  }

private:
  // The parts of the main camera's view that EndPreview puts back.
  struct View
  {
    hkvVec3 position;
    hkvMat3 rotation;
    float focusPoint = 0.0f;
    float focusDepth = 0.0f;
    float blurRadius = 0.0f;
  };

  static hkvVec3 GetPointOnPath(const VisPath_cl& path, const Curve2D* speed, float progress)
  {
    hkvVec3 point = hkvVec3::Unset();
    // The curve maps time to a place on the path. If it gives 0.2 at a progress of 0.5, the camera
    // has reached position 0.2 after half the time. Without a curve, the progress itself is the
    // position.
    path.EvalPointSmooth(speed && speed->HasPoints() ? speed->GetLookupValue(progress) : progress, point);
    return point;
  }
  hkvVec3 GetLookAtPoint(float progress)
  {
    if (m_LookAt.IsEmpty())
      return hkvVec3::Unset();
    // A path is tried first. Any other object serves as the target with its position, whatever the
    // progress.
    if (const auto* path = VaelReference<VisPath_cl>::Resolve(m_LookAt, *this, false))
      return GetPointOnPath(*path, m_LookAtSpeed, progress);
    return FindPosition("LookAt", m_LookAt);
  }
  void PlaceCamera(float progress)
  {
    // The elapsed time can run past the length before the node ends.
    progress = std::min(progress, 1.0f);
    const VisPath_cl* path = m_Path.IsEmpty() ? nullptr : FindObject<VisPath_cl>("Path", m_Path);
    // An unset vector means that this part of the camera is left alone, so a node can move it,
    // turn it or do both.
    const hkvVec3 position = path ? GetPointOnPath(*path, m_PathSpeed, progress) : hkvVec3::Unset();
    const hkvVec3 lookAt = GetLookAtPoint(progress);
    // A node without an object of its own controls the object named Camera.
    auto* camera =
        FindObject<VisObject3D_cl>("engineObjectID", m_EngineObjectID.IsEmpty() ? "Camera" : m_EngineObjectID);
    if (!camera)
      return;
    if (position.IsValid())
      MoveTo(*camera, position);
    if (!lookAt.IsValid())
      return;
    // Must follow the move, because direction and focus distance are measured from the new
    // position. Measured earlier, they would miss the target by the step of this frame.
    camera->SetDirection(lookAt - camera->GetPosition());
    if (m_DepthOfField)
      FocusOn(camera->GetPosition().GetDistanceTo(lookAt));
  }
  // False if the movement continues the last one.
  static bool IsCut(const VisContextCamera_cl& camera, const hkvVec3& lastPosition, const hkvVec3& lastView)
  {
    constexpr float kSamePlace = 40.0f, kSameView = 5.0f;  // centimetres and degrees
    // Either limit is enough. A jump of 30 cm with a turn of 3 degrees continues the shot, but the
    // same jump with a turn of 10 degrees is a cut.
    return camera.GetPosition().GetDistanceTo(lastPosition) > kSamePlace ||
           camera.GetDirection().GetAngleBetween(lastView) > kSameView;
  }
  static void MoveTo(VisObject3D_cl& camera, const hkvVec3& position)
  {
    constexpr float kCutDistance = 200.0f;  // a longer distance within one frame counts as a camera cut
    // Measured before SetPosition overwrites the old place.
    const bool isCut = camera.GetPosition().GetDistanceTo(position) > kCutDistance;
    camera.SetPosition(position);
    // The node may move some other object, and that must not mark the main camera as teleported.
    if (isCut && &camera == GetMainCamera())
      GetMainCamera()->MarkTeleported();
  }
  static void FocusOn(float distance)
  {
    // The depth is half the distance but never below 400: a target at 600 gets 400, and one at
    // 1000 gets 500.
    constexpr float kDepthShare = 0.5f, kMinDepth = 400.0f;
    CameraManager& manager = VaelGame::Get()->GetCameraManager();
    if (!manager.m_IsPlayerCameraActive)
      manager.SetModeOverrides(std::max(distance * kDepthShare, kMinDepth), distance,
                               GetGameGlobals()->GetConstants().camera.dof_default_blurradius);
  }

  void ShowPreview()
  {
    // Only the first move of the slider stores the view. A later one would store the preview
    // itself, and the way back would be lost.
    if (!m_ViewBeforePreview)
    {
      View view{GetMainCamera()->GetPosition(), GetMainCamera()->GetRotationMatrix()};
      GetDepthOfFieldParameters(view.focusPoint, view.focusDepth, view.blurRadius);
      m_ViewBeforePreview = view;
    }
    PlaceCamera(m_Preview);
  }
  void EndPreview()
  {
    // Resets the slider even if no preview was running, for instance when the path is empty.
    m_Preview = -1.0f;
    if (!m_ViewBeforePreview)
      return;
    const View& view = *m_ViewBeforePreview;
    GetMainCamera()->Set(view.rotation, view.position);
    CameraManager& manager = VaelGame::Get()->GetCameraManager();
    // If both values were zero before the preview, the parameters are reset rather than overridden
    // with zeros.
    if (view.focusPoint == 0.0f && view.focusDepth == 0.0f)
      manager.ResetParameters();
    else
      manager.SetModeOverrides(view.focusDepth, view.focusPoint, view.blurRadius);
    // Lets the next preview store a new view.
    m_ViewBeforePreview.reset();
  }

  VString m_Path;
  VSmartPtr<Curve2D> m_PathSpeed;
  VString m_LookAt;
  VSmartPtr<Curve2D> m_LookAtSpeed;
  bool m_DepthOfField = true;
  float m_SpeedAndLength = 2.0f;  // seconds for the whole path
  float m_Preview = -1.0f;        // progress that the editor's preview shows; -1 for none
  float m_ElapsedTime = 0.0f;     // seconds
  // Set only while a preview is shown.
  std::optional<View> m_ViewBeforePreview;
};
V_DEFINE_NODE(MoveCameraNode, Node);

// Narrows the field of view. The player's camera must be locked meanwhile.
class ZoomNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&ZoomNode::m_ZoomStartFactor>("ZoomStartFactor", "0",
                                           "Field of View X in degrees at the start. Set to 0 to use the current FoV",
                                           "Slider(0,180)");
    list.Add<&ZoomNode::m_ZoomFactor>(
        "ZoomFactor", "4", "Target zoom factor. 1.0 is 'no zoom', whereas 16.0 would be 16 times bigger than normal.",
        "Slider(1,16)");
    list.AddCurve<&ZoomNode::m_ZoomCurve>("ZoomCurve", kRamp, "Blend curve between FovXStart and FovXEnd");
    list.AddTransient<&ZoomNode::m_Preview>("Preview", "-1", "Preview test slider. Not exported.",
                                            "SmoothSlider01_default");
  }
  void OnStart() override
  {
    m_StartFactor = m_ZoomStartFactor;
    // Zero or less means that the zoom starts from the field of view in use. The factor is the
    // full angle divided by that one, so 90 and 60 degrees give 1.5. The lower bound of 1 prevents
    // a division by zero.
    if (m_StartFactor <= 0.0f)
      m_StartFactor = GetFullFieldOfView() / std::max(GetVaelApp()->GetRequestedFieldOfView().x, 1.0f);
  }
  void ExecEachFrame() override { Zoom(GetProgress()); }
  void OnEnd() override
  {
    // Keep this order: Zoom writes m_ZoomFieldOfView, so a reset before it would be undone.
    Zoom(1.0f);
    VaelGame::Get()->GetCameraManager().m_ZoomFieldOfView = 0.0f;
  }
  void ExchangeState() override
  {
    Node::ExchangeState();
    // Saved because it is measured only once, at the start. Zoom then changes the very field of
    // view it was taken from, so it can't be measured again later.
    SaveGameExchangeFloat(m_StartFactor);
  }

private:
  static float GetFullFieldOfView() { return GetGameGlobals()->GetSettings().GetFloat("FOV.Fixed"); }
  void Zoom(float progress)
  {
    const bool hasCurve = m_ZoomCurve && m_ZoomCurve->HasPoints();
    // The x-axis of the curve may have any length, so the progress is scaled to it. If the largest
    // x is 2, half the time reads the curve at 1.
    const float share = hasCurve ? m_ZoomCurve->GetValue(progress * m_ZoomCurve->GetMaxX()) : progress;
    // Blends the zoom factors and not the angles. With a full angle of 80 degrees and factors from
    // 1 to 4, the middle is 2.5 and gives 32 degrees, where a blend of the angles would give 50.
    const float degrees = GetFullFieldOfView() / std::lerp(m_StartFactor, m_ZoomFactor, share);
    // Negating the whole range also rejects NaN. A blended factor of 0 gives an infinite angle and
    // stops here too, so the last good angle stays in use.
    if (!(degrees > 0.0f && degrees < 180.0f))
      return;
    VaelGame::Get()->GetCameraManager().m_ZoomFieldOfView = degrees;
    GetVaelApp()->RequestFieldOfView(degrees);
  }

  float m_ZoomStartFactor = 0.0f;
  float m_ZoomFactor = 4.0f;
  VSmartPtr<Curve2D> m_ZoomCurve;
  float m_Preview = -1.0f;
  // The zoom factor at progress 0, set by OnStart.
  float m_StartFactor = 1.0f;
};
V_DEFINE_NODE(ZoomNode, Node);

// Shakes the camera while the node is running. Its end stops all shakes.
class AddCameraShakeNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = AddCameraShakeNode;
    list.SetArchiveVersion(4);
    list.Add<&This::m_RollSpeed>("RollSpeed", "3", "Roll speed.");
    list.Add<&This::m_RollLimit>("RollLimit", "3", "Roll limit.");
    list.Add<&This::m_PitchSpeed>("PitchSpeed", "3", "Pitch speed.");
    list.Add<&This::m_PitchLimit>("PitchLimit", "3", "Pitch limit.");
    list.Add<&This::m_YawSpeed>("YawSpeed", "3", "Yaw speed.");
    list.Add<&This::m_YawLimit>("YawLimit", "3", "Yaw limit.");
    list.Add<&This::m_OffsetSpeed>("OffsetSpeed", "1/1/1", "Offset speed");
    list.Add<&This::m_OffsetLimit>("OffsetLimit", "3/3/3", "Offset limit");
    list.Add<&This::m_OnlyIfEnabled>("OnlyIfEnabled", "TRUE",
                                     "Only applies the shake if the camera manager is enabled. If you are building a "
                                     "cinematic and want to shake cinematic cameras, too, set this to false.");
  }
  void OnStart() override
  {
    constexpr float kMillisecondsPerSecond = 1000.0f;
    // The duration is passed in milliseconds, so a length of 2.5 becomes 2500. The settings are
    // read only here, and a later change to the properties does not reach a shake that is already
    // running.
    VaelGame::Get()->GetCameraManager().AddCameraShake({.axisSpeeds = m_OffsetSpeed,
                                                        .axisLimits = m_OffsetLimit,
                                                        .rollSpeed = m_RollSpeed,
                                                        .duration = m_Length * kMillisecondsPerSecond,
                                                        .pitchSpeed = m_PitchSpeed,
                                                        .rollLimit = m_RollLimit,
                                                        .pitchLimit = m_PitchLimit,
                                                        .yawSpeed = m_YawSpeed,
                                                        .yawLimit = m_YawLimit,
                                                        .isPlayerCameraOnly = m_OnlyIfEnabled},
                                                       1.0f);
  }
  // This includes shakes from other nodes, so when two of these nodes overlap, the first to end
  // also stops the other one's shake.
  void OnEnd() override { VaelGame::Get()->GetCameraManager().ClearShakes(); }

private:
  float m_RollSpeed = 3.0f;  // shakes per second
  float m_RollLimit = 3.0f;  // degrees
  float m_PitchSpeed = 3.0f;
  float m_PitchLimit = 3.0f;
  float m_YawSpeed = 3.0f;
  float m_YawLimit = 3.0f;
  hkvVec3 m_OffsetSpeed{1, 1, 1};
  hkvVec3 m_OffsetLimit{3, 3, 3};  // cm
  bool m_OnlyIfEnabled = true;
};
V_DEFINE_NODE(AddCameraShakeNode, Node);
