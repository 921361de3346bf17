#include "tests/Drive/Driver.h"

#include "Engine/Base/Tasks.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Media/Input/Input.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Scene/Game.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Platform/UserFolder.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Rendering/Streaming/TextureStreamingManager.h"
#include "tests/Support/ScreenControls.h"
#include "tests/Support/ScreenTexts.h"

#include <cstdio>

struct Driver::Command
{
  const char* name;
  void (Driver::*run)(const VString& argument);
};

const Driver::Command Driver::kCommands[] = {
    {"frames", &Driver::RunFrames},            // N
    {"play", &Driver::PlayPart},               // FILE with further lines, in the folder of the script
    {"await", &Driver::AwaitOutput},           // N TEXT
    {"monkey", &Driver::RunMonkey},            // N
    {"resume", &Driver::Resume},               // N attempts to walk on
    {"draw", &Driver::SetDrawing},             // on or off
    {"opening", &Driver::SetOpening},          // on or off; if off, levels begin with the player's control
    {"reload", &Driver::SaveAndLoad},          // N times
    {"moments", &Driver::RecordMoments},       // N frames between two moments
    {"relive", &Driver::ReliveMoments},        // N frames of each moment
    {"console", &Driver::ExecuteConsoleLine},  // LINE
    {"press", &Driver::PressControl},          // CONTROL [VALUE]
    {"release", &Driver::ReleaseControl},      // CONTROL
    {"mouse", &Driver::MoveMouse},             // DX DY, right and down positive
    {"tap", &Driver::TapControl},              // CONTROL [COUNT]
    {"click", &Driver::ClickControl},          // ID of a control that is on the screen
    {"hasty", &Driver::PressHastily},          // LINE; LINE... that open a menu
    {"hold", &Driver::HoldGameControls},       // LINE; LINE... that open a screen
    {"see", &Driver::ExpectOnScreen},          // TEXT that a dialog must show
    {"miss", &Driver::RefuseOnScreen},         // TEXT that no dialog may show
    {"read", &Driver::AwaitOnScreen},          // N TEXT
    {"take", &Driver::TakeDevice},             // pad or keys, for "walk" and "face"
    {"walk", &Driver::WalkTo},                 // X Y Z [PUSH]
    {"sneak", &Driver::Sneak},                 // X Y Z
    {"hide", &Driver::Hide},                   // N
    {"face", &Driver::Face},                   // OBJECT
    {"use", &Driver::Use},                     // OBJECT
    {"hunt", &Driver::Hunt},                   // GUARD [drain]
    {"beat", &Driver::BeatBoss},               // BOSS [SECONDS], using the controls
    {"fall", &Driver::Fall},                   // SECONDS without input until Ilan dies
    {"leaps", &Driver::LeapAround},            // N shadow leaps from random places
    {"leap", &Driver::LeapAt},                 // X Y Z [NAME]
    {"covers", &Driver::TakeCoverAround},      // N ways into cover from random places
    {"runs", &Driver::RunIntoThings},          // N runs into obstacles
    {"views", &Driver::LookAround},            // N random views of Ilan
    {"roam", &Driver::RoamAlongWalls},         // N runs near walls and furniture, while the view turns
    {"turns", &Driver::TurnAround},            // N places where the view turns, fast and steadily
    {"takedowns", &Driver::TakeDownAround},    // N GUARD
    {"quickleaps", &Driver::LeapQuickly},      // N
    {"pounces", &Driver::PounceAround},        // N ENEMY
    {"dodges", &Driver::DodgeShots},           // N ENEMY SECONDS
    {"snap", &Driver::DrawAndSavePicture},     // FILE.png
    {"shot", &Driver::SavePicture},            // FILE.png
    {"film", &Driver::Film},                   // N NAME; 0 stops the film
    {"later", &Driver::RunLater},              // N LINE
    {"record", &Driver::Record},               // on, and later FILE
    {"expect", &Driver::ExpectOutput},         // TEXT that must follow the last expected text in the output
    {"refuse", &Driver::RefuseOutput},         // TEXT that must not follow it
};

std::pair<VString, VString> Driver::SplitFirstWord(std::string_view text)
{
  const VString word = text.substr(0, text.find(' '));
  VString rest = text.substr(word.View().size());
  TrimLeft(rest);
  return {word, rest};
}

Driver::Driver(const std::filesystem::path& outputFile, std::filesystem::path folder, unsigned int seed,
               const Stumbler& stumbler)
    : m_Folder(std::move(folder)),
      m_OutputFile(outputFile, std::ios::binary),
      m_Monkey(seed),
      m_Stumbler(stumbler)
{
  ChooseFrameTime();
  Vision::Callbacks.OnUpdateSceneBegin.RegisterCallback(this);
}

// A level begins with steady frames, because its rooms load a little in each frame, and scripts rely on what is there.
void Driver::ChooseFrameTime()
{
  constexpr float kSteadyTime = 1.0f;
  constexpr float kSteadyFrame = 1.0f / 60.0f;
  const bool isSteady = GetVaelApp()->IsSceneLoaded() && GetGameGlobals()->m_LevelTime < kSteadyTime;
  const float seconds = isSteady ? kSteadyFrame : m_Stumbler.ChooseFrameTime();
  Vision::GetTimer()->SetFixedStep(seconds);
  GetGameGlobals()->GetGameTimer().SetFixedStep(seconds);
}

void Driver::PlayPart(const VString& fileName)
{
  const std::filesystem::path script = m_Script;
  const VString location = m_Location;
  const std::filesystem::path part = script.parent_path() / fileName.AsChar();
  if (!std::filesystem::is_regular_file(part))
    return Fail("there is no script \"" + fileName + "\"");
  Play(part);
  m_Script = script;
  m_Location = location;
}

bool Driver::Play(const std::filesystem::path& script)
{
  m_Script = script;
  std::ifstream file(script);
  std::string line;
  for (int number = 1; std::getline(file, line); ++number)
  {
    TrimLeft(line);
    TrimRight(line);
    m_Location = FormatString("%s:%i", script.c_str(), number);
    if (!line.empty() && line[0] != '#' && !line.starts_with("options "))  // options were already read before the start
      RunLine(line);
    PassOnOutput();
  }
  return !m_HasFailed;
}

void Driver::RunLine(std::string_view line)
{
  const auto [name, argument] = SplitFirstWord(line);
  for (const Command& command : kCommands)
    if (name == command.name)
      return argument.IsEmpty() ? Fail("\"" + name + "\" of what?") : (this->*command.run)(argument);
  Fail("there is no command \"" + name + "\"");
}

void Driver::Fail(const VString& reason)
{
  std::printf("%s: %s\n", m_Location.AsChar(), reason.AsChar());
  m_HasFailed = true;
}

void Driver::PassOnOutput()
{
  m_OutputFile.clear();  // reading has reached the end of the file, but the file has grown since
  const std::string text(std::istreambuf_iterator<char>(m_OutputFile), {});
  std::fputs(text.c_str(), stdout);
  std::fflush(stdout);
  m_Output += text;
}

bool Driver::ReadFrameCount(const VString& text, int& count)
{
  if (!ParseInt(text, count))
    Fail("\"" + text + "\" is no number of frames");
  else if (m_HasGameEnded)
    Fail("the game has already ended");
  else
    return true;
  return false;
}

static void CancelOpening()
{
  for (Cutscene* cutscene : GetAllCutscenes())
    if (cutscene->IsRunning() && cutscene->GetObjectKey() == "opening")
      cutscene->Cancel();
}

// Runs a frame. All background work finishes between two frames, so its results arrive in the same frame in every run.
void Driver::RunFrame()
{
  if (!m_PlaysOpening)
    CancelOpening();
  Vision::GetThreadManager()->RunHeldTasks();
  SettleTextures();
  if (m_Moments)
    m_Moments->BeginFrame();
  m_HasGameEnded = !GetVaelApp()->Run();
  if (m_Moments)
    m_Moments->EndFrame();
  EndFilmedFrame();
  CheckLeapMark();
}

// Called in every frame, including those that the game runs while it waits for a video.
void Driver::OnHandleCallback(IVisCallbackDataObject_cl*)
{
  EndFilmedFrame();
  ChooseFrameTime();
  if (m_Recorder)
    m_Recorder->AddFrame();
  TurnViewWithMouse();
  RunDueLines();
  BeginFilmedFrame();
}

bool Driver::TakeOutputThrough(const VString& text)
{
  PassOnOutput();
  const size_t position = m_Output.find(text);
  if (position != std::string::npos)
    m_Output.erase(0, position + text.View().size());
  return position != std::string::npos;
}

// Commands

void Driver::RunFrames(const VString& text)
{
  int count = 0;
  if (!ReadFrameCount(text, count))
    return;
  for (FrameCount left(count); !left.IsOver() && !m_HasGameEnded; left.CountFrame())
    RunFrame();
}

void Driver::AwaitOutput(const VString& countAndText)
{
  const auto [number, text] = SplitFirstWord(countAndText.View());
  int count = 0;
  if (!ReadFrameCount(number, count))
    return;
  if (text.IsEmpty())
    return Fail("\"await\" needs a text");
  for (FrameCount left(count); !TakeOutputThrough(text); left.CountFrame())
  {
    if (left.IsOver() || m_HasGameEnded)
      return Fail(FormatString("awaited \"%s\" for %i frames, but the output was:\n", text.AsChar(), count) + m_Output);
    RunFrame();
  }
}

void Driver::RunMonkey(const VString& text)
{
  int count = 0;
  if (!ReadFrameCount(text, count))
    return;
  for (int frame = 0; frame < count && !HasAvatarLeftLevel() && !HasAvatarStuckInWall() && !HasControlGoneForGood();
       ++frame)
  {
    m_Monkey.Act();
    RunFrame();
    if (std::exchange(m_HasGameEnded, false))
      Monkey::UndoQuit();
  }
  m_Monkey.ReleaseAll();
}

void Driver::SetDrawing(const VString& onOrOff)
{
  if (onOrOff != "on" && onOrOff != "off")
    return Fail("drawing is either \"on\" or \"off\"");
  VVideoDevice::SetDrawing(onOrOff == "on");
  GetVaelApp()->m_IsCameraCut |= VVideoDevice::IsDrawing();  // lets the renderer catch up in one frame
}

void Driver::SetOpening(const VString& onOrOff)
{
  m_PlaysOpening = onOrOff == "on";
}

// Saves and loads the game at that many moments. Loading must restore exactly what was saved.
void Driver::SaveAndLoad(const VString& text)
{
  constexpr int kSlot = 4;
  int count = 0;
  if (!ReadFrameCount(text, count))
    return;
  for (; count > 0 && !m_HasFailed; --count)
  {
    RunFrames("23");
    ExecuteConsoleLine(
        FormatString("drive_remember now; drive_save %i; drive_load %i; drive_compare now", kSlot, kSlot));
    ExpectOutput("the state is exactly now");
  }
}

static std::filesystem::path GetMomentFolder()
{
  return std::filesystem::path(GetUserFolder().AsChar()) / "moments";
}

void Driver::RecordMoments(const VString& text)
{
  int interval = 0;
  if (ReadFrameCount(text, interval) && interval > 0)
    m_Moments.emplace(GetMomentFolder(), interval);
  else
    m_Moments.reset();
}

void Driver::ReliveMoments(const VString& framesAndMoment)
{
  const auto [number, only] = SplitFirstWord(framesAndMoment.View());
  int frames = 0;
  if (!ReadFrameCount(number, frames))
    return;
  m_Moments.reset();
  MomentPlayer player(GetMomentFolder(), [this] { RunFrame(); });
  if (const int failures = player.PlayAll(frames, only.IsEmpty() ? -1 : ParseInt(only)); failures > 0)
    Fail(FormatString("%i loaded games didn't go on as if nobody had loaded", failures));
}

void Driver::ExecuteConsoleLine(const VString& line)
{
  ExecuteRecordedLine(line);
}

void Driver::PressControl(const VString& controlAndValue)
{
  const auto [control, text] = SplitFirstWord(controlAndValue.View());
  float value = 1.0f;
  if (!text.IsEmpty() && !(ParseFloat(text, value) && std::abs(value) <= 1.0f))
    return Fail("\"" + text + "\" is no value from -1 to 1");
  SetControl(control, value);
}

void Driver::ReleaseControl(const VString& control)
{
  SetControl(control, 0.0f);
}

void Driver::SetControl(const VString& control, float value)
{
  const int code = GetControlCode(control);
  if (code == kControl_None)
    return Fail("there is no control \"" + control + "\"");
  VInput::InjectControl(code, value);
}

void Driver::MoveMouse(const VString& movement)
{
  const std::vector<VString> parts = SplitString(movement, ' ', true);
  float x = 0.0f;
  float y = 0.0f;
  if (parts.size() != 2 || !ParseFloat(parts[0], x) || !ParseFloat(parts[1], y))
    return Fail("\"" + movement + "\" is no movement to the right and down");
  VInput::InjectMouseMove(x, y);
}

void Driver::SavePicture(const VString& fileName)
{
  while (GetVaelApp()->IsPictureHeld())
    RunFrame();
  const std::filesystem::path path = m_Folder / fileName.AsChar();
  if (!VisGame_cl::SaveScreenShot(path.c_str()))
    Fail("the picture can't be saved");
}

void Driver::Film(const VString& intervalAndName)
{
  const auto [interval, name] = SplitFirstWord(intervalAndName.View());
  m_FilmName = name;
  m_FilmFrame = 0;
  if (!ParseInt(interval, m_FilmInterval) || (m_FilmInterval > 0 && name.IsEmpty()))
    Fail("\"film\" needs a number of frames and a name");
}

void Driver::BeginFilmedFrame()
{
  m_IsFrameFilmed = m_FilmInterval > 0 && ++m_FilmFrame % m_FilmInterval == 0;
  if (!m_IsFrameFilmed)
    return;
  m_WasDrawing = VVideoDevice::IsDrawing();
  SetDrawing("on");
}

void Driver::EndFilmedFrame()
{
  if (!std::exchange(m_IsFrameFilmed, false))
    return;
  if (!GetVaelApp()->IsPictureHeld())  // the player doesn't see it either
    SavePicture(FormatString("%s%05i.png", m_FilmName.AsChar(), m_FilmFrame));
  SetDrawing(m_WasDrawing ? "on" : "off");
}

void Driver::RunLater(const VString& countAndLine)
{
  const auto [number, line] = SplitFirstWord(countAndLine.View());
  int count = 0;
  if (ReadFrameCount(number, count))
    m_LaterLines.push_back({FrameCount(count), line});
}

void Driver::RunDueLines()
{
  std::vector<VString> due;
  std::erase_if(m_LaterLines, [&due](LaterLine& later) {
    later.left.CountFrame();
    if (!later.left.IsOver())
      return false;
    due.push_back(later.line);
    return true;
  });
  for (const VString& line : due)
    RunLine(line.View());
}

void Driver::Record(const VString& onOrFile)
{
  if (onOrFile == "on")
    m_Recorder.emplace();
  else if (m_Recorder)
    std::exchange(m_Recorder, std::nullopt)->Save(m_Folder / onOrFile.AsChar());
  else
    Fail("nothing has been recorded; \"record on\" begins it");
}

void Driver::ExpectOutput(const VString& text)
{
  if (!TakeOutputThrough(text))
    Fail("expected \"" + text + "\", but the output was:\n" + m_Output);
}

void Driver::RefuseOutput(const VString& text)
{
  PassOnOutput();
  if (m_Output.find(text) != std::string::npos)
    Fail("refused \"" + text + "\", but the output was:\n" + m_Output);
}

// Menus

// Taps the control, and waits until every fade and every repeat delay of the menus is over.
void Driver::TapControl(const VString& controlAndCount)
{
  const auto [control, count] = SplitFirstWord(controlAndCount.View());
  for (int taps = count.IsEmpty() ? 1 : ParseInt(count); taps > 0; --taps)
  {
    SetControl(control, 1.0f);
    RunFrames("1");
    SetControl(control, 0.0f);
    if (!m_HasGameEnded)
      RunFrames("40");
  }
}

void Driver::ClickControl(const VString& name)
{
  const VDlgControlBase* control = FindControlOnScreen(name);
  if (!control)
    return Fail("there is no \"" + name + "\" on the screen, which shows:\n" + GetTextsOnScreen());
  MoveMouseTo(*control);
  RunFrames("2");
  TapControl("CT_MOUSE_LEFT_BUTTON");
}

void Driver::AwaitOnScreen(const VString& countAndText)
{
  const auto [number, text] = SplitFirstWord(countAndText.View());
  int count = 0;
  if (!ReadFrameCount(number, count))
    return;
  for (FrameCount left(count); !left.IsOver() && !m_HasGameEnded && !GetTextsOnScreen().Contains(text);
       left.CountFrame())
    RunFrame();
  ExpectOnScreen(text);
}

void Driver::ExpectOnScreen(const VString& text)
{
  if (!GetTextsOnScreen().Contains(text))
    Fail("expected to see \"" + text + "\", but the screen shows:\n" + GetTextsOnScreen());
}

void Driver::RefuseOnScreen(const VString& text)
{
  if (GetTextsOnScreen().Contains(text))
    Fail("expected not to see \"" + text + "\", but the screen shows:\n" + GetTextsOnScreen());
}

void Driver::DrawAndSavePicture(const VString& fileName)
{
  const bool wasDrawing = VVideoDevice::IsDrawing();
  SetDrawing("on");
  RunFrames("1");
  SavePicture(fileName);
  SetDrawing(wasDrawing ? "on" : "off");
}
