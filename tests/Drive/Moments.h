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

// Finds out whether a loaded game goes on as if nobody had loaded. While a script plays, the recorder saves the game
// every so many frames, and notes the controls and everything that happens. Afterwards each of those saves is loaded,
// also by another process, and goes on with the same controls and random numbers: the same has to happen.
//
// The record is a text file, so that a finding can be looked up there.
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
  bool WasPadUsed(int frame) const;  // last, before the mouse and the keys
  int GetEndOfLife(int frame) const;  // the frame in which the scene went that was there in the given one

  std::vector<Happening> happenings;  // by frame, as the rest
  std::vector<Moment> moments;
  std::vector<Input> inputs;
  std::map<int, std::map<std::string, hkvVec3>> places;   // of characters and the camera, by frame
  std::unordered_map<uint64_t, std::vector<Draw>> draws;  // of random numbers, by drawer; only those that are new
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
  void AddConsoleLine(const VString& line);
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;  // the scene goes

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
  int m_Slot;  // of the next save
  std::vector<std::string> m_Facts;
  std::map<int, float> m_Controls;  // that are held
  std::mt19937 m_Random;
  std::unordered_map<uint64_t, MomentRecord::Draw> m_Draws;  // the last of each drawer
  std::recursive_mutex m_Mutex;
};

// Plays recorded moments again, from their saves.
class MomentPlayer
{
public:
  MomentPlayer(const std::filesystem::path& folder, std::function<void()> runFrame);
  ~MomentPlayer();
  int PlayAll(int frames, int only);  // prints what is different, and returns at how many moments; only: -1 for all

  struct Difference
  {
    int frame;  // behind the moment
    std::string text;
    bool isMissing;  // it has happened only without the load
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
  std::vector<MomentRecord::Happening> m_Happenings;  // since the load
  int m_Frame = 0;
  std::mutex m_Mutex;
  std::map<VString, VString> m_FirstValues;  // of console variables
  std::vector<VString> m_OldSounds;          // that were heard before the load
};
