/*
 * Plays queued videos by letting a renderer write into the texture of a 1280 x 720 mask, which is
 * then stretched over the screen, with a second black mask covering the rest. QueueVideo turns
 * names into paths, PlayNextVideo opens the first of them, and PlayQueue runs nested frames until
 * nothing is left to play. Update refreshes picture and subtitle, while ProcessInput decides about
 * skipping. OnEnter must have run before Update, because Update places the masks that OnEnter
 * creates. OnLeave undoes the holds, the sound pause and the unloading of zones.
 */
#include "Game/GUI/Modes/VideoMode.h"

#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Gui/Context.h"
#include "Engine/Gui/Tween.h"
#include "Engine/Media/Input/Input.h"
#include "Engine/Media/Sound/SoundManager.h"
#include "Engine/Render/Overlay/ScreenMask.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Game/App/Display.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/GameModule.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/GUI/Controls/Buttons.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/GuiContexts.h"
#include "Game/Rendering/RenderSetup.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"

V_DEFINE_ABSTRACT_CLASS(VideoMode, GameMode, GameModule);

namespace
{
constexpr int kVideoPictureWidth = 1280;
constexpr int kVideoPictureHeight = 720;
constexpr float kSkipPromptSeconds = 5.0f;
constexpr float kSkipPromptFadeSeconds = 0.2f;

// True for videos without speech, which are the same in all languages.
bool IsCommonVideo(const VString& name)
{
  // The name must already be without folder and extension, as QueueVideo leaves it; upper and
  // lower case are treated alike.
  return name.EqualsI("intro") || name.EqualsI("comic_credits") || name.EqualsI("comic_sanc_flashback");
}

VSmartPtr<VisScreenMask_cl> CreateBlackMask(int width, int height)
{
  const std::vector<VColorRef> pixels(static_cast<size_t>(width * height), VColorRef(0, 0, 0));
  VSmartPtr<VisScreenMask_cl> mask = new VisScreenMask_cl;
  mask->LoadFromMemory(pixels.data(), width, height, 32);
  mask->SetTransparency(0);
  return mask;
}

void PlaceMask(VisScreenMask_cl& mask, const VVideoRect& area)
{
  mask.SetPos(static_cast<float>(area.x0), static_cast<float>(area.y0));
  mask.SetTargetSize(static_cast<float>(area.GetWidth()), static_cast<float>(area.GetHeight()));
}
}

// Compares the two ratios by cross-multiplying, in 64 bits so that large sizes can't overflow. A
// 2560 x 1080 target for a 1280 x 720 source is too wide: the width becomes 1080 * 1280 / 720 =
// 1920 and the result is {320, 0, 2240, 1080}. A 1920 x 1200 target gets bars above and below
// instead: {0, 60, 1920, 1140}.
VVideoRect FitAspectRect(int targetWidth, int targetHeight, int sourceWidth, int sourceHeight)
{
  // A source without a size gives an empty rectangle and would otherwise lead to a division by
  // zero.
  if (sourceWidth <= 0 || sourceHeight <= 0)
    return {};
  if (int64_t{targetWidth} * sourceHeight > int64_t{sourceWidth} * targetHeight)
  {
    const auto width = static_cast<int>(int64_t{targetHeight} * sourceWidth / sourceHeight);
    const int left = targetWidth / 2 - width / 2;
    return {left, 0, left + width, targetHeight};
  }
  const auto height = static_cast<int>(int64_t{targetWidth} * sourceHeight / sourceWidth);
  const int top = targetHeight / 2 - height / 2;
  return {0, top, targetWidth, top + height};
}

// Mode

VideoMode::VideoMode() = default;

VideoMode::~VideoMode() = default;

void VideoMode::OnEnter()
{
  m_MouseHold.Set(true);
  if (ZoneSceneManager* zones = ZoneSceneManager::Get())
    zones->UnloadInactiveZones();
  ScratchTexturePool_cl::PurgeUnusedTextures();
  ScratchTexturePool_cl::UnloadAllScratchTextures();
  OpenDialog();
  // A key that is still down from the previous mode must not count as a new press.
  m_IsInputHeld = true;
  ShowSkipPrompt(false);
  // Because of this reset, callers have to set the flag after switching to the mode, not before.
  m_IsSkippable = false;
  CreatePicture();
  ScratchTexturePool_cl::LoadAllScratchTextures();
}

void VideoMode::OnLeave(GameMode*)
{
  m_Context->CloseDialog(m_Dialog);
  m_Dialog = nullptr;
  m_PromptsBeforeBack = true;
  m_Renderer = nullptr;  // must be first; otherwise the video's sound would continue while zones are loaded
  m_Queue.clear();
  // By now the renderer is gone and the queue is empty, so nothing of the videos goes on while the
  // zones come back.
  if (ZoneSceneManager* zones = ZoneSceneManager::Get())
    zones->ReloadZones();
  VSoundManager::GlobalManager().SetGamePaused(false);
  m_Picture = m_Backdrop = nullptr;
  m_IsPromptShown = false;
  m_MouseHold.Set(false);
}

void VideoMode::Update()
{
  RequestShutdownOnAltF4();
  // Repeated in each update, so that the picture follows a change of the screen size or display
  // mode.
  PlacePicture();
  if (m_Renderer && m_Renderer->IsPlaying())
  {
    m_Renderer->UpdateTexture();
    if (m_Dialog)
      m_Dialog->Items().Require("text").SetText(
          GetSubtitle(m_VideoName, static_cast<float>(m_Renderer->GetTickCount())));
  }
  // Counts down only while positive. The -1 that ShowSkipPrompt(false) stores therefore stops the
  // countdown, and the prompt is hidden once, not in each frame.
  if (m_PromptTime > 0.0f && (m_PromptTime -= Vision::GetTimer()->GetUnslowedTimeDifference()) <= 0.0f)
    ShowSkipPrompt(false);
}

void VideoMode::ProcessInput()
{
  ShowHintForDevice();
  // The order of the conditions matters: the exchange is reached only while skipping is allowed,
  // so the first such call just arms it and reads no input.
  if (!m_IsSkippable || !std::exchange(m_IsSkipArmed, true) || !ReadSkipRequest())
    return;
  m_WasSkippedByPlayer = true;
  // Skips one video, not the whole queue. After the last one, the renderer stays but is stopped,
  // and PlayQueue returns when it reports the end.
  if (!m_Queue.empty())
    PlayNextVideo();
  else if (m_Renderer)
    m_Renderer->Stop();
  m_IsInputHeld = true;
}

// Playback

void VideoMode::QueueVideo(std::string_view name)
{
  const GameGlobals& globals = *GetGameGlobals();
  if (!globals.GetSettings().GetBool("Video.Enabled"))
    return;
  // Both prefixes have six characters. "Video/intro.wmv" becomes "intro" here and below, which
  // IsCommonVideo recognises, so the path ends in "Video\common\intro.wmv".
  if (name.starts_with("Video/") || name.starts_with("Video\\"))
    name.remove_prefix(6);
  if (ToLowerCopy(name).EndsWith(".wmv"))
    name.remove_suffix(4);
  const VString folder = IsCommonVideo(name) ? VString("common") : globals.GetTexts().GetText("_audiolocale");
  const VString file = FormatString("Localization_Common\\Video\\%s\\%s.wmv", folder.AsChar(), VString(name).AsChar());
  m_Queue.push_back(VPathHelper::CombineDirAndFile(globals.GetDataDirectory(), file));
}

void VideoMode::PlayNextVideo()
{
  m_IsInputHeld = true;
  ShowSkipPrompt(false);
  if (m_Queue.empty())
    return;
  // Copied before the pop, which destroys the element.
  const VString path = m_Queue.front();
  m_Queue.pop_front();
  m_Renderer = std::make_unique<VideoEngineRenderer>();

  VSoundManager& sound = VSoundManager::GlobalManager();
  // The intro leaves the game's sound as it is; other videos pause it until OnLeave, also between
  // two videos of a queue.
  if (!path.Contains("common\\intro"))
    sound.SetGamePaused(true);
  if (!m_Renderer->InitVideo(path.AsChar(),
                             sound.GetVolume(kSoundGroup_Dialogue) * sound.GetVolume(kSoundGroup_Master)))
  {
    // The failed video has already left the queue, so PlayQueue simply goes on with the next one.
    m_VideoName = "";
    m_Renderer = nullptr;
    return;
  }
  m_VideoName = VPathHelper::GetFilenameNoExt(path.AsChar());
  int width = 0, height = 0;
  m_Renderer->GetVideoDimensions(width, height);
  // The video is fitted into the mask's texture, not the screen. A 640 x 480 video fills {160, 0,
  // 1120, 720} and leaves black columns at its sides.
  m_Renderer->SetVideoTarget(m_Picture ? m_Picture->GetTexture() : nullptr,
                             FitAspectRect(kVideoPictureWidth, kVideoPictureHeight, width, height));
  m_Renderer->StartVideo();
}

void VideoMode::PlayQueue()
{
  // Nested frames can switch the mode, so this is checked again after each of them.
  while (GetCurrentGameMode() == this)
  {
    if (m_Renderer && !m_Renderer->FinishedPlaying())
    {
      // A false result ends playback at once, even if videos are still queued.
      if (!GetVaelApp()->RunNestedFrame())
        return;
    }
    else if (m_Queue.empty())
      return;
    else
      PlayNextVideo();
  }
}

// Picture

void VideoMode::CreatePicture()
{
  // A single black pixel is enough, since PlacePicture stretches it over the screen.
  m_Backdrop = CreateBlackMask(1, 1);
  m_Picture = CreateBlackMask(kVideoPictureWidth, kVideoPictureHeight);
  PlacePicture();
}

void VideoMode::PlacePicture()
{
  VaelApp& app = *GetVaelApp();
  VVideoRect area = FitAspectRect(app.GetScreenWidth(), app.GetScreenHeight(), kVideoPictureWidth, kVideoPictureHeight);
  if (app.GetRenderSetup().m_DisplayModeNumber == kHeadMountedMode)
  {
    // Takes a quarter off each side, which halves the picture: {0, 0, 1920, 1080} becomes {480,
    // 270, 1440, 810}.
    const int marginX = area.GetWidth() / 4, marginY = area.GetHeight() / 4;
    area = {area.x0 + marginX, area.y0 + marginY, area.x1 - marginX, area.y1 - marginY};
  }
  PlaceMask(*m_Backdrop, {0, 0, app.GetScreenWidth(), app.GetScreenHeight()});
  PlaceMask(*m_Picture, area);
}

// Dialog and skipping. Videos can be played and skipped even if the dialog file is missing.

void VideoMode::OpenDialog()
{
  // The context is created on the first entry and reused for later ones; only the dialog is opened
  // anew.
  if (!m_Context)
    m_Context = CreateMenuGUIContext();
  m_Dialog = m_Context->ShowDialog("GUI\\Dialogs\\VideoSubtitle.xml");
  if (!m_Dialog)
    return;
  // Starts transparent, so that the fade to 0 which OnEnter requests next doesn't let the button
  // flash up.
  m_Dialog->Items().Require("cancel_button").SetAlpha(0.0f);
  m_Dialog->Items().Require("text").SetVisible(GetGameGlobals()->GetSettings().GetBool("Gameplay.subtitles"));
}

// Visibility selects the hint that fits the device, while ShowSkipPrompt fades both through their
// alpha. The two settings don't disturb each other.
void VideoMode::ShowHintForDevice()
{
  if (!m_Dialog)
    return;
  const bool usesPad = GetInputMap()->m_ActiveDevice == 1;
  m_Dialog->Items().Require("cancel").SetVisible(usesPad);
  m_Dialog->Items().Require("cancel_button").SetVisible(!usesPad);
}

// Returns true if the player skips the video. Any press shows the prompt; after that, the back command or a click on
// its button skips.
bool VideoMode::ReadSkipRequest()
{
  const bool isBack = IsTriggered(kTrigger_Back);
  // Checked before the general test for presses, which would take the click as a mere request to
  // show the prompt.
  if (m_Dialog && TakeButtonClick(m_Dialog->Items(), "cancel_button"))
    return true;

  const bool isHeld = DetectActivePad() || VInput::IsAnyKeyDown() || VInput::IsAnyMouseButtonDown() || isBack;
  // Only the change from released to held counts. With m_PromptsBeforeBack, a first back press
  // shows the prompt, holding it does nothing, and a second press within the five seconds skips.
  const bool wasHeld = std::exchange(m_IsInputHeld, isHeld);
  if (!isHeld || wasHeld)
    return false;
  if (isBack && (m_IsPromptShown || !m_PromptsBeforeBack))
    return true;
  ShowSkipPrompt(true);
  return false;
}

// Calling this again while the prompt is visible restarts its five seconds. Without a dialog, the
// state still changes, so that a second back press can skip.
void VideoMode::ShowSkipPrompt(bool show)
{
  if (m_Dialog)
    for (const char* name : {"cancel", "cancel_button"})
      m_Dialog->Items().Require(name).Animate<AlphaTween>(TweenMode::Replace, show ? 1.0f : 0.0f,
                                                          kSkipPromptFadeSeconds);
  m_PromptTime = show ? kSkipPromptSeconds : -1.0f;
  m_IsPromptShown = show;
  m_MouseHold.Set(!show);
}
