#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/VString.h"

#include <filesystem>
#include <fstream>
#include <functional>
#include <map>
#include <mutex>
#include <random>
#include <string>
#include <unordered_map>
#include <vector>

// Tests whether a loaded game continues exactly like the original. While a script plays, the recorder regularly saves
// the game, and records the controls and everything that happens. Afterwards each save is loaded, possibly by another
// process, and continues with the same controls and random numbers. The same events must happen.
//
// The record is a text file, so that people can look up the events of a difference.
struct MomentRecord
{
  struct Happening
  {
    int frame;
    std::string text;  // "+fact" or "-fact"
  };
  struct Moment
  {
    int frame;
    int slot;
    std::vector<std::string> facts;
  };
  struct Input
  {
    int frame;
    std::string text;  // "control 105 1", "mouse 3 -2", "cursor 0.5 0.5" or "console ..."
  };
  struct Draw
  {
    int frame;
    int number;
  };

  void Read(const std::filesystem::path& file);
  bool HasHastyPress(int frame) const;
  bool WasPadUsed(int frame) const;   // whether a gamepad was the last device used
  int GetEndOfLife(int frame) const;  // returns the frame in which the scene of the given frame ended

  std::vector<Happening> happenings;  // events by frame, like the other lists
  std::vector<Moment> moments;
  std::vector<Input> inputs;
  std::map<int, std::map<std::string, hkvVec3>> places;   // positions of characters and the camera
  std::unordered_map<uint64_t, std::vector<Draw>> draws;  // new random numbers, indexed by the code that has drawn them
  std::vector<int> sceneEnds;
  int lastFrame = 0;
};

class MomentRecorder : public IVisCallbackHandler_cl
{
public:
  MomentRecorder(const std::filesystem::path& folder, int interval);
  ~MomentRecorder() override;

  void BeginFrame();
  void EndFrame();
  void AddConsoleLine(const VString& line);                         // before it is executed
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;  // the scene ends

private:
  int Draw();
  void Note(const char* kind, const std::string& text);
  void NoteControls();
  bool IsActing() const;
  void SaveGame();

  const std::filesystem::path m_Folder;
  std::ofstream m_File;
  const int m_Interval;
  int m_Frame = 0;
  bool m_IsSaveDue = false;
  int m_Slot;  // slot of the next save
  std::vector<std::string> m_Facts;
  std::map<int, float> m_Controls;  // controls that are held
  std::mt19937 m_Random;
  std::unordered_map<uint64_t, MomentRecord::Draw> m_Draws;  // the last number of each drawer
  std::recursive_mutex m_Mutex;
};

// Executes a console line. If a recorder runs, it records the line.
void ExecuteRecordedLine(const VString& line);

// Plays recorded moments again, from their saves.
class MomentPlayer
{
public:
  MomentPlayer(const std::filesystem::path& folder, std::function<void()> runFrame);
  ~MomentPlayer();
  // Prints the differences, and returns the number of moments with any; "only" selects one moment, -1 all.
  int PlayAll(int frames, int only);

  struct Difference
  {
    int frame;  // frames since the moment
    std::string text;
    bool isMissing;  // the event has only happened without the load
  };

private:
  int Draw();
  bool Play(const MomentRecord::Moment& moment, int frames);
  void Restore(const MomentRecord::Moment& moment);
  template <typename Function>
  void ForEachVariable(int frame, Function function) const;
  void RestoreVariables(int frame);
  void ApplyInput(const std::string& text);
  void NoteDetours(int begin, int frame, std::map<std::string, std::string>& detours) const;
  std::vector<Difference> Compare(const MomentRecord::Moment& moment, int end) const;
  void RemoveBrokenOffSounds(int begin, std::vector<Difference>& differences) const;
  void RemoveKnownSounds(int begin, const std::vector<std::string>& facts, std::vector<Difference>& differences) const;

  const std::filesystem::path m_Folder;
  MomentRecord m_Record;
  std::function<void()> m_RunFrame;
  std::vector<MomentRecord::Happening> m_Happenings;  // events since the load
  int m_Frame = 0;
  std::mutex m_Mutex;
  std::map<VString, VString> m_FirstValues;  // first values of the console variables
  std::vector<VString> m_OldSounds;          // sounds that were playing before the load
};
