#include "tests/Drive/Driver.h"

#include "Engine/Media/Input/Input.h"
#include "Engine/Scene/Game.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Rendering/Streaming/TextureStreamingManager.h"

#include <cstdio>

struct Driver::Command
{
  const char* name;
  void (Driver::*run)(const VString& argument);
};

const Driver::Command Driver::kCommands[] = {
    {"frames", &Driver::RunFrames},            // N
    {"console", &Driver::ExecuteConsoleLine},  // LINE
    {"press", &Driver::PressControl},          // CONTROL, by its name
    {"release", &Driver::ReleaseControl},      // CONTROL
    {"mouse", &Driver::MoveMouse},             // DX DY, right and down positive
    {"shot", &Driver::SavePicture},            // FILE.png
    {"expect", &Driver::ExpectOutput},         // TEXT that must stand in the output behind the last one that did
    {"refuse", &Driver::RefuseOutput},         // TEXT that must not stand there
};

Driver::Driver(const std::filesystem::path& outputFile, std::filesystem::path folder)
    : m_Folder(std::move(folder)),
      m_OutputFile(outputFile, std::ios::binary)
{}

bool Driver::Play(const std::filesystem::path& script)
{
  std::ifstream file(script);
  std::string line;
  for (int number = 1; std::getline(file, line); ++number)
  {
    TrimLeft(line);
    TrimRight(line);
    m_Place = FormatString("%s:%i", script.c_str(), number);
    if (!line.empty() && line[0] != '#' && !line.starts_with("options "))  // those have counted before the start
      RunLine(line);
    PassOnOutput();
  }
  return !m_HasFailed;
}

void Driver::RunLine(std::string_view line)
{
  const VString name = line.substr(0, line.find(' '));
  VString argument = line.substr(name.View().size());
  TrimLeft(argument);
  for (const Command& command : kCommands)
    if (name == command.name)
      return argument.IsEmpty() ? Fail("\"" + name + "\" of what?") : (this->*command.run)(argument);
  Fail("there is no command \"" + name + "\"");
}

void Driver::Fail(const VString& reason)
{
  std::printf("%s: %s\n", m_Place.AsChar(), reason.AsChar());
  m_HasFailed = true;
}

void Driver::PassOnOutput()
{
  m_OutputFile.clear();  // it grew since its end was reached
  const std::string text(std::istreambuf_iterator<char>(m_OutputFile), {});
  std::fputs(text.c_str(), stdout);
  std::fflush(stdout);
  m_Output += text;
}

// Commands

void Driver::RunFrames(const VString& text)
{
  int count = 0;
  if (!ParseInt(text, count))
    return Fail("\"" + text + "\" is no number of frames");
  if (m_HasGameEnded)
    return Fail("the game has already ended");
  for (int frame = 0; frame < count && !m_HasGameEnded; ++frame)
  {
    SettleTextures();  // as if between two frames the disc had all the time it needs: pictures are the same in every
                       // run
    m_HasGameEnded = !GetVaelApp()->Run();
  }
}

void Driver::ExecuteConsoleLine(const VString& line)
{
  ExecuteCommandLine(line.AsChar());
}

void Driver::PressControl(const VString& control)
{
  SetControl(control, 1.0f);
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
  const std::filesystem::path path = m_Folder / fileName.AsChar();
  if (!VisGame_cl::SaveScreenShot(path.c_str()))
    Fail("the picture can't be saved");
}

void Driver::ExpectOutput(const VString& text)
{
  PassOnOutput();
  const size_t position = m_Output.find(text);
  if (position == std::string::npos)
    return Fail("expected \"" + text + "\", but the output was:\n" + m_Output);
  m_Output.erase(0, position + text.View().size());
}

void Driver::RefuseOutput(const VString& text)
{
  PassOnOutput();
  if (m_Output.find(text) != std::string::npos)
    Fail("refused \"" + text + "\", but the output was:\n" + m_Output);
}
