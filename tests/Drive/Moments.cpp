#include "tests/Drive/Moments.h"

#include "Engine/Base/Math/Random.h"
#include "Engine/Base/Vision.h"
#include "Engine/Media/Input/Input.h"
#include "Engine/Media/Sound/SoundManager.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Game/App/Platform/AchievementTracker.h"
#include "Game/App/Platform/UserFolder.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Camera/FreeCamera.h"
#include "Game/Console/CommandLine.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/Modes/PlayGameMode.h"
#include "Game/World/Saves/SaveGames.h"
#include "Game/World/VaelGame.h"
#include "tests/Drive/Facts.h"

#include <algorithm>
#include <cstdio>
#include <sstream>

#include <execinfo.h>
#include <fnmatch.h>

namespace
{
constexpr const char* kRecordFile = "record.txt";
constexpr int kFirstSlot = 100;  // first slot for the saves; the script uses lower ones
constexpr int kTolerance = 20;   // frames by which an event may come earlier or later
constexpr int kPlaceInterval = 10;
constexpr int kControlCount = kControl_KeyboardOffset + kKeyCount;

// A difference that a load may cause.
struct MeantDifference
{
  const char* pattern;  // may contain the wildcards "*" and "?"
  int frames;           // frames after the load in which the difference is allowed
  const char* reason;
};
constexpr int kAlways = 1000000;
const MeantDifference kMeantDifferences[] = {
    {"?sound */footsteps/*", kAlways, "walking characters begin with another step"},
    {"?sound vael/sfx/menu/awareness_display", kAlways, "the ring of the awareness radar is drawn anew"},
    {"?zone * comes in", kAlways, "a load waits for its zones"},
    {"?flag _startloadingscreenfade *", kAlways, "it only tells how a scene begins"},
    {"?sound vael/music/*", kAlways, "music fades over into that of the level"},
    {"?mode ChallengeExtroMode", kAlways, "the guards that are left are counted once a second"},
    {"-mode PlayGameMode", kAlways, "likewise"},
    {"?statistic ACHIEVEMENT_CHALLENGE*", kAlways, "likewise"},
    {"?door *", 300, "a door on its way is saved where it will arrive"},
    {"?cutscene *: DoorNode (*) has ended by '*'", 10, "likewise"},
};

bool IsMeant(const MomentPlayer::Difference& difference)
{
  return std::ranges::any_of(kMeantDifferences, [&](const MeantDifference& meant) {
    return difference.frame <= meant.frames && fnmatch(meant.pattern, difference.text.c_str(), 0) == 0;
  });
}

std::vector<std::string> GetChanges(const std::vector<std::string>& before, const std::vector<std::string>& after)
{
  std::vector<std::string> gone, come;
  std::ranges::set_difference(before, after, std::back_inserter(gone));
  std::ranges::set_difference(after, before, std::back_inserter(come));
  std::vector<std::string> changes;
  for (const std::string& fact : gone)
    changes.push_back("-" + fact);
  for (const std::string& fact : come)
    changes.push_back("+" + fact);
  return changes;
}

// Even a small difference in a shot soon changes a fight.
constexpr int kFightFrames = 300;
bool IsFight(const MomentRecord::Moment& moment)
{
  return std::ranges::any_of(moment.facts, [](const std::string& fact) { return fact.ends_with("Hostile, sure"); });
}

// Returns a number that identifies the code that draws a random number, by its calls. It is the same in each run of the
// program.
uint64_t GetDrawer()
{
  constexpr int kDepth = 7;  // limit for the calls; those of the frame itself may differ
  void* calls[kDepth];
  const int count = backtrace(calls, kDepth);
  uint64_t drawer = 0;
  for (int i = 2; i < count; ++i)
    drawer = drawer * 0x9E3779B97F4A7C15u +
             static_cast<uint64_t>(reinterpret_cast<char*>(calls[i]) - reinterpret_cast<char*>(&GetDrawer));
  return drawer;
}

// Random numbers that the same part of the game draws within this time are equal, so that their order doesn't matter.
constexpr int kFramesAlike = 20;

MomentRecorder* g_Recorder = nullptr;
MomentPlayer* g_Player = nullptr;

bool IsForWalking(int control)
{
  constexpr const char* kControls[] = {"CT_PAD_LEFT_STICK_X",
                                       "CT_PAD_LEFT_STICK_Y",
                                       "CT_PAD_RIGHT_STICK_X",
                                       "CT_PAD_RIGHT_STICK_Y",
                                       "CT_KB_W",
                                       "CT_KB_A",
                                       "CT_KB_S",
                                       "CT_KB_D",
                                       "CT_KB_LSHIFT"};
  return std::ranges::find(kControls, std::string_view(GetControlName(control))) != std::end(kControls);
}

hkvVec2 GetWindowSize()
{
  return {static_cast<float>(VVideoDevice::GetWidth()), static_cast<float>(VVideoDevice::GetHeight())};
}

// Returns the position in fractions of the window, which may have another size in the second run.
hkvVec2 GetCursorPlace()
{
  hkvVec2 cursor;
  VInput::GetMousePosition(cursor.x, cursor.y);
  return {cursor.x / GetWindowSize().x, cursor.y / GetWindowSize().y};
}

std::filesystem::path GetStatisticsFile(const std::filesystem::path& folder, int slot)
{
  return folder / ("statistics-" + std::to_string(slot) + ".cfg");
}
}

// The record. Each line consists of a frame, a kind and a text.

void MomentRecord::Read(const std::filesystem::path& file)
{
  std::ifstream stream(file);
  for (std::string line; std::getline(stream, line);)
  {
    std::istringstream words(line);
    std::string kind, text;
    words >> lastFrame >> kind;
    std::getline(words >> std::ws, text);
    if (kind == "save")
      moments.push_back({lastFrame, std::stoi(text), {}});
    else if (kind == "fact")
      moments.back().facts.push_back(text);
    else if (kind == "input")
      inputs.push_back({lastFrame, text});
    else if (kind == "place")
    {
      std::istringstream place(text);
      hkvVec3 position;
      std::string name;
      place >> position.x >> position.y >> position.z;
      std::getline(place >> std::ws, name);
      places[lastFrame][name] = position;
    }
    else if (kind == "draw")
    {
      std::istringstream draw(text);
      uint64_t drawer = 0;
      int number = 0;
      draw >> drawer >> number;
      draws[drawer].push_back({lastFrame, number});
    }
    else if (kind == "end")
      sceneEnds.push_back(lastFrame);
    else
      happenings.push_back({lastFrame, text});
  }
}

// Returns whether there was a press shortly before the frame. The objects that the player can use are only known some
// frames after a load, and no player reacts faster.
bool MomentRecord::HasHastyPress(int frame) const
{
  constexpr int kReactionTime = 10;  // frames
  return std::ranges::any_of(inputs, [&](const Input& input) {
    int control = 0;
    return input.frame > frame && input.frame <= frame + kReactionTime &&
           std::sscanf(input.text.c_str(), "control %i", &control) == 1 && !IsForWalking(control);
  });
}

bool MomentRecord::WasPadUsed(int frame) const
{
  bool wasPadUsed = false;
  for (const Input& input : inputs)
  {
    int control = 0;
    float value = 0.0f;
    if (input.frame > frame || input.text.starts_with("console"))
      continue;
    if (std::sscanf(input.text.c_str(), "control %i %f", &control, &value) != 2)
      wasPadUsed = false;
    else if (value != 0.0f)
      wasPadUsed = std::string_view(GetControlName(control)).starts_with("CT_PAD");
  }
  return wasPadUsed;
}

int MomentRecord::GetEndOfLife(int frame) const
{
  const auto end = std::ranges::upper_bound(sceneEnds, frame);
  return end == sceneEnds.end() ? lastFrame : *end;
}

// Recording

MomentRecorder::MomentRecorder(const std::filesystem::path& folder, int interval)
    : m_Folder(folder),
      m_Interval(interval),
      m_Slot(kFirstSlot)
{
  std::filesystem::create_directories(folder);
  m_File.open(folder / kRecordFile);
  Vision::Callbacks.OnWorldDeInit.RegisterCallback(this);
  g_Recorder = this;
  SetEngineRandSource([] { return g_Recorder->Draw(); });
}

MomentRecorder::~MomentRecorder()
{
  SetEngineRandSource(nullptr);
  Vision::Callbacks.OnWorldDeInit.DeregisterCallback(this);
  Note("over", "");
  g_Recorder = nullptr;
}

void MomentRecorder::OnHandleCallback(IVisCallbackDataObject_cl*)
{
  Note("end", "");
}

void MomentRecorder::Note(const char* kind, const std::string& text)
{
  const std::scoped_lock lock(m_Mutex);
  m_File << m_Frame << ' ' << kind << ' ' << text << '\n';
}

void MomentRecorder::AddConsoleLine(const VString& line)
{
  m_File << m_Frame + 1 << " input console " << line.View() << '\n';  // the line takes effect in the next frame
}

void ExecuteRecordedLine(const VString& line)
{
  if (g_Recorder)
    g_Recorder->AddConsoleLine(line);
  ExecuteCommandLine(line.AsChar());
}

// Worker threads may draw numbers, too.
int MomentRecorder::Draw()
{
  const std::scoped_lock lock(m_Mutex);
  const uint64_t drawer = GetDrawer();
  const auto [last, isFirst] = m_Draws.try_emplace(drawer);
  if (isFirst || m_Frame - last->second.frame > kFramesAlike)
  {
    last->second.number = std::uniform_int_distribution(0, kEngineRandMax)(m_Random);
    Note("draw", FormatString("%llu %i", static_cast<unsigned long long>(drawer), last->second.number).AsChar());
  }
  last->second.frame = m_Frame;
  return last->second.number;
}

void MomentRecorder::BeginFrame()
{
  ++m_Frame;
}

void MomentRecorder::EndFrame()
{
  NoteControls();
  std::vector<std::string> facts = ListFacts();
  for (const std::string& change : GetChanges(m_Facts, facts))
    Note("happens", change);
  m_Facts = std::move(facts);
  if (m_Frame % kPlaceInterval == 0)
    for (const auto& [name, place] : ListPlaces())
      Note("place", FormatString("%g %g %g %s", place.x, place.y, place.z, name.c_str()).AsChar());
  m_IsSaveDue |= m_Frame % m_Interval == 0;
  if (m_IsSaveDue && GetCurrentGameMode<PlayGameMode>() && !GetFreeCamera() && !IsActing())
    SaveGame();
}

// Returns whether a control is held. If a press continues during a load, it has no effect after it.
bool MomentRecorder::IsActing() const
{
  return std::ranges::any_of(m_Controls, [](const std::pair<const int, float>& control) {
    return control.second != 0.0f && !IsForWalking(control.first);
  });
}

void MomentRecorder::NoteControls()
{
  float x = 0.0f;
  float y = 0.0f;
  VInput::GetMouseDelta(x, y);
  const bool hasMoved = x != 0.0f || y != 0.0f;
  if (hasMoved && !GetCurrentGameMode<PlayGameMode>())
  {
    const hkvVec2 place = GetCursorPlace();
    Note("input", FormatString("cursor %.9g %.9g", place.x, place.y).AsChar());
  }
  else if (hasMoved)
    Note("input", FormatString("mouse %.9g %.9g", x, y).AsChar());
  for (int control = 1; control < kControlCount; ++control)
  {
    const bool isMouseMove = control == CT_MOUSE_MOVE_X || control == CT_MOUSE_MOVE_Y;
    const float value = isMouseMove ? 0.0f : VInput::GetControlValue(control);
    if (value != std::exchange(m_Controls[control], value))
      Note("input", FormatString("control %i %.9g", control, value).AsChar());
  }
}

void MomentRecorder::SaveGame()
{
  m_IsSaveDue = false;
  GetAchievementTracker().StoreStats();
  if (!VaelGame::Get()->GetSaves().SaveToSlot(m_Slot))
    return;
  std::filesystem::copy_file(std::filesystem::path(GetUserFolder().AsChar()) / "statistics.cfg",
                             GetStatisticsFile(m_Folder, m_Slot), std::filesystem::copy_options::overwrite_existing);
  Note("save", std::to_string(m_Slot++));
  for (const std::string& fact : m_Facts)
    Note("fact", fact);
}

// Playing

// Calls the function with the command of each console variable that the script has set up to the frame.
template <typename Function>
void MomentPlayer::ForEachVariable(int frame, Function function) const
{
  constexpr std::string_view kConsole = "console ";
  for (const MomentRecord::Input& input : m_Record.inputs)
  {
    if (input.frame > frame || !input.text.starts_with(kConsole))
      continue;
    for (const ConsoleArgs& command : ParseCommandLine(std::string_view(input.text).substr(kConsole.size())))
      if (ConsoleRecord* record = FindConsoleRecord(command.GetString(0)); record && record->HasValue())
        function(*record, command);
  }
}

MomentPlayer::MomentPlayer(const std::filesystem::path& folder, std::function<void()> runFrame)
    : m_Folder(folder),
      m_RunFrame(std::move(runFrame))
{
  m_Record.Read(folder / kRecordFile);
  ForEachVariable(m_Record.lastFrame, [this](ConsoleRecord& variable, const ConsoleArgs&) {
    m_FirstValues.try_emplace(variable.GetName(), variable.GetValue());
  });
  g_Player = this;
  SetEngineRandSource([] { return g_Player->Draw(); });
}

MomentPlayer::~MomentPlayer()
{
  SetEngineRandSource(nullptr);
}

// Returns the number that the same part of the game has drawn at this time without the load, even if other parts have
// drawn more or less numbers.
int MomentPlayer::Draw()
{
  const auto draws = m_Record.draws.find(GetDrawer());
  if (draws == m_Record.draws.end())
    return 0;
  const auto next = std::ranges::upper_bound(draws->second, m_Frame + kFramesAlike / 2, {}, &MomentRecord::Draw::frame);
  return next == draws->second.begin() ? next->number : (next - 1)->number;
}

int MomentPlayer::PlayAll(int frames, int only)
{
  int failures = 0;
  int count = 0;
  for (const MomentRecord::Moment& moment : m_Record.moments)
  {
    if ((only >= 0 && only != moment.frame) || m_Record.HasHastyPress(moment.frame))
      continue;
    failures += !Play(moment, frames);
    ++count;
  }
  std::printf("%i of %i moments go on in another way after a load\n", failures, count);
  return failures;
}

void MomentPlayer::ApplyInput(const std::string& text)
{
  std::istringstream words(text);
  std::string kind, line;
  words >> kind;
  if (kind == "console")
  {
    std::getline(words >> std::ws, line);
    return ExecuteCommandLine(line.c_str());
  }
  float first = 0.0f;
  float second = 0.0f;
  words >> first >> second;
  const hkvVec2 way = hkvVec2(first, second) - GetCursorPlace();
  if (kind == "cursor")
    VInput::InjectMouseMove(way.x * GetWindowSize().x, way.y * GetWindowSize().y);
  else if (kind == "mouse")
    VInput::InjectMouseMove(first, second);
  else
    VInput::InjectControl(static_cast<int>(first), second);
}

// Restores the controls. Those that were held don't count as new presses.
void MomentPlayer::Restore(const MomentRecord::Moment& moment)
{
  std::map<int, float> controls;
  for (int control = 1; control < kControlCount; ++control)
    controls[control] = 0.0f;
  for (const MomentRecord::Input& input : m_Record.inputs)
  {
    int control = 0;
    float value = 0.0f;
    if (input.frame <= moment.frame && std::sscanf(input.text.c_str(), "control %i %f", &control, &value) == 2)
      controls[control] = value;
  }
  constexpr float kMove = 10.0f;
  if (m_Record.WasPadUsed(moment.frame))  // a gamepad moves the camera differently from a mouse
    VInput::InjectControl(GetControlCode("CT_PAD_RIGHT_STICK_X"), 1.0f);
  else
    VInput::InjectMouseMove(kMove, 0.0f);
  for (const auto& [control, value] : controls)
    VInput::InjectControl(control, value);
  RestoreVariables(moment.frame);
  VInput::Update();
  VInput::Update();
  GetInputMap()->Update();
  const std::filesystem::path statistics = m_Folder / "statistics.cfg";  // the game writes to it
  std::filesystem::copy_file(GetStatisticsFile(m_Folder, moment.slot), statistics,
                             std::filesystem::copy_options::overwrite_existing);
  GetAchievementTracker().Load(statistics.c_str());
  if (VaelGame::Get()->GetSaves().LoadGame(moment.slot))
    GetVaelApp()->PerformSceneChange();
}

// Restores the console variables, which saved games don't contain.
void MomentPlayer::RestoreVariables(int frame)
{
  for (const auto& [name, value] : m_FirstValues)
    FindConsoleRecord(name.View())->Execute(ConsoleArgs({name, value}));
  ForEachVariable(frame, [](ConsoleRecord& variable, const ConsoleArgs& command) {
    if (command.GetCount() > 1)
      variable.Execute(command);
  });
}

bool MomentPlayer::Play(const MomentRecord::Moment& moment, int frames)
{
  constexpr int kCheckInterval = 60;  // frames
  constexpr size_t kMostLines = 12;
  const int end = std::min(moment.frame + (IsFight(moment) ? std::min(frames, kFightFrames) : frames),
                           m_Record.GetEndOfLife(moment.frame) - 1);
  auto input = std::ranges::upper_bound(m_Record.inputs, moment.frame, {}, &MomentRecord::Input::frame);
  std::vector<std::string> facts = moment.facts;
  std::vector<Difference> differences;
  std::map<std::string, std::string> detours;
  m_Happenings.clear();
  Restore(moment);
  m_OldSounds = VSoundManager::GlobalManager().GetPlayingEvents();
  for (int frame = moment.frame + 1; frame <= end && differences.empty(); ++frame)
  {
    for (; input != m_Record.inputs.end() && input->frame <= frame; ++input)
      ApplyInput(input->text);
    m_Frame = frame;
    m_RunFrame();
    std::vector<std::string> present = ListFacts();
    for (const std::string& change : GetChanges(facts, present))
      m_Happenings.push_back({frame, change});
    facts = std::move(present);
    NoteDetours(moment.frame, frame, detours);
    if ((frame - moment.frame) % kCheckInterval == 0 || frame == end)
      differences = Compare(moment, frame);
  }
  if (differences.empty())
    return true;
  std::printf("after the load at frame %i (slot %i):\n", moment.frame, moment.slot);
  for (size_t i = 0; i < std::min(differences.size(), kMostLines); ++i)
    std::printf("  %4i frames later %s %s\n", differences[i].frame,
                differences[i].isMissing ? "missing:" : "new:    ", differences[i].text.c_str());
  for (const auto& [name, detour] : detours)
    std::printf("  %s\n", detour.c_str());
  return false;
}

// Records the characters who have left their way since the load, because this causes many other differences.
void MomentPlayer::NoteDetours(int begin, int frame, std::map<std::string, std::string>& detours) const
{
  constexpr float kDetour = 20.0f;
  const auto recorded = m_Record.places.find(frame);
  if (recorded == m_Record.places.end())
    return;
  for (const auto& [name, place] : ListPlaces())
  {
    const auto before = recorded->second.find(name);
    const float distance = before == recorded->second.end() ? 0.0f : before->second.GetDistanceTo(place);
    if (distance > kDetour)
      detours.try_emplace(
          name, FormatString("%4i frames later %s is %.0f cm off", frame - begin, name.c_str(), distance).AsChar());
  }
}

// Removes facts that disappear and return at once, or the other way round, because nothing has changed.
static void RemoveFlickers(std::vector<MomentPlayer::Difference>& differences)
{
  for (auto first = differences.begin(); first != differences.end();)
  {
    const auto isReturn = [&](const MomentPlayer::Difference& second) {
      return second.frame <= first->frame + kTolerance && second.isMissing == first->isMissing &&
             second.text[0] != first->text[0] && second.text.substr(1) == first->text.substr(1);
    };
    const auto second = std::find_if(first + 1, differences.end(), isReturn);
    if (second == differences.end())
    {
      ++first;
      continue;
    }
    differences.erase(second);
    first = differences.erase(first);
  }
}

// Removes differences in sounds that a load ends. Voices and short effects don't continue after a load, but lasting
// sounds do. Some sounds from before the load fade out.
void MomentPlayer::RemoveBrokenOffSounds(int begin, std::vector<Difference>& differences) const
{
  constexpr int kLongestVoice = 900;  // frames
  const bool isRecordOver = m_Record.GetEndOfLife(begin) < begin + kLongestVoice;
  const auto isOverSoon = [&](const Difference& difference) {
    return isRecordOver || std::ranges::any_of(m_Record.happenings, [&](const MomentRecord::Happening& happening) {
             return happening.frame > begin && happening.frame <= begin + kLongestVoice &&
                    happening.text == difference.text;
           });
  };
  const auto isOld = [&](const Difference& difference) {
    return std::ranges::any_of(m_OldSounds, [&](const VString& path) {
      return std::string_view(difference.text).substr(1) == "sound " + std::string(path.View());
    });
  };
  std::erase_if(differences, [&](const Difference& difference) {
    const bool isEnd = difference.text.starts_with("-sound ");
    return isOld(difference) || (isEnd && (difference.isMissing || isOverSoon(difference)));
  });
}

// Removes a sound that starts again while the same sound is still playing in the other run.
void MomentPlayer::RemoveKnownSounds(int begin, const std::vector<std::string>& facts,
                                     std::vector<Difference>& differences) const
{
  const auto wasPlaying = [&](const std::vector<MomentRecord::Happening>& happenings, const Difference& difference) {
    auto count = std::ranges::count(facts, difference.text.substr(1));
    bool isPlaying = false;
    for (const MomentRecord::Happening& happening : happenings)
    {
      const int frame = happening.frame - begin;
      if (frame <= 0 || frame > difference.frame + kTolerance || happening.text.substr(1) != difference.text.substr(1))
        continue;
      isPlaying |= count > 0 && frame >= difference.frame - kTolerance;  // the sound plays until this frame
      count += happening.text[0] == '+' ? 1 : -1;
    }
    return isPlaying || count > 0;
  };
  std::erase_if(differences, [&](const Difference& difference) {
    return difference.text.starts_with("+sound ") &&
           wasPlaying(difference.isMissing ? m_Happenings : m_Record.happenings, difference);
  });
}

// Ignores the rounds of the guards' weapons if a zone was still loading. It loads again, and the rounds are random.
static void RemoveNewClips(const std::vector<std::string>& facts, std::vector<MomentPlayer::Difference>& differences)
{
  const auto isOfZone = [](const std::string& fact) { return fact.starts_with("zone "); };
  if (std::ranges::any_of(facts, isOfZone))
    std::erase_if(differences,
                  [](const auto& difference) { return difference.text.find(" rounds, ") != std::string::npos; });
}

// Returns the differences that have no equivalent within the tolerance. Those near the end are left out, because their
// equivalent may still follow.
std::vector<MomentPlayer::Difference> MomentPlayer::Compare(const MomentRecord::Moment& moment, int end) const
{
  const int begin = moment.frame;
  struct Frames
  {
    std::vector<int> before;  // facts of the run without the load
    std::vector<int> after;
  };
  std::map<std::string, Frames> frames;
  auto happening = std::ranges::upper_bound(m_Record.happenings, begin, {}, &MomentRecord::Happening::frame);
  for (; happening != m_Record.happenings.end() && happening->frame <= end; ++happening)
    frames[happening->text].before.push_back(happening->frame);
  for (const MomentRecord::Happening& loaded : m_Happenings)
    frames[loaded.text].after.push_back(loaded.frame);

  std::vector<Difference> differences;
  const auto add = [&](int frame, const std::string& text, bool isMissing) {
    if (frame <= end - kTolerance)
      differences.push_back({frame - begin, text, isMissing});
  };
  for (const auto& [text, both] : frames)
  {
    auto before = both.before.begin();
    auto after = both.after.begin();
    while (before != both.before.end() || after != both.after.end())
    {
      if (after == both.after.end() || (before != both.before.end() && *before < *after - kTolerance))
        add(*before++, text, true);
      else if (before == both.before.end() || *after < *before - kTolerance)
        add(*after++, text, false);
      else
        ++before, ++after;
    }
  }
  std::ranges::stable_sort(differences, {}, &Difference::frame);
  RemoveFlickers(differences);
  RemoveKnownSounds(begin, moment.facts, differences);
  RemoveBrokenOffSounds(begin, differences);
  RemoveNewClips(moment.facts, differences);
  std::erase_if(differences, IsMeant);
  return differences;
}
