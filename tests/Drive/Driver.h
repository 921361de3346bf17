#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/VString.h"
#include "tests/Drive/FrameCount.h"
#include "tests/Drive/Moments.h"
#include "tests/Drive/Monkey.h"
#include "tests/Drive/SoundRecorder.h"
#include "tests/Drive/Stumbler.h"

#include <filesystem>
#include <fstream>
#include <optional>
#include <string>

class Enemy;

// Controls a started game by the lines of a script. Each line is a command. Compares the console's output with the
// expectations of the script.
class Driver : public IVisCallbackHandler_cl
{
public:
  // outputFile is the file that the game prints into. Relative file names in the script refer to the folder.
  Driver(const std::filesystem::path& outputFile, std::filesystem::path folder, unsigned int seed,
         const Stumbler& stumbler);

  bool Play(const std::filesystem::path& script);  // false if a line failed; each failure is reported
  void PassOnOutput();                             // prints the game's new output to the screen
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

private:
  struct Command;
  static const Command kCommands[];

  void RunLine(std::string_view line);
  void Fail(const VString& reason);

  static std::pair<VString, VString> SplitFirstWord(std::string_view text);
  void PlayPart(const VString& fileName);
  bool ReadFrameCount(const VString& text, int& count);
  void ChooseFrameTime();
  void RunFrame();
  bool TakeOutputThrough(const VString& text);

  void RunFrames(const VString& count);
  void AwaitOutput(const VString& countAndText);
  void RunMonkey(const VString& count);
  void SetDrawing(const VString& onOrOff);
  void SetOpening(const VString& onOrOff);
  void SaveAndLoad(const VString& count);
  void RecordMoments(const VString& interval);
  void ReliveMoments(const VString& framesAndMoment);
  void ExecuteConsoleLine(const VString& line);
  void PressControl(const VString& controlAndValue);
  void ReleaseControl(const VString& control);
  void SetControl(const VString& control, float value);
  void MoveMouse(const VString& movement);
  void SavePicture(const VString& fileName);
  void Film(const VString& intervalAndName);
  void BeginFilmedFrame();
  void EndFilmedFrame();
  void RunLater(const VString& countAndLine);
  void RunDueLines();
  void Record(const VString& onOrFile);
  void ExpectOutput(const VString& text);
  void RefuseOutput(const VString& text);

  void TapControl(const VString& controlAndCount);
  void ClickControl(const VString& name);
  void ExpectOnScreen(const VString& text);
  void RefuseOnScreen(const VString& text);
  void AwaitOnScreen(const VString& countAndText);
  void DrawAndSavePicture(const VString& fileName);

  // Functions in AvatarControls.cpp
  bool HasAvatarLeftLevel();  // this and the next two conditions are failures
  bool HasControlGoneForGood();
  bool HasAvatarStuckInWall();
  static bool IsAvatarInWall();
  void Resume(const VString& tries);
  void TakeDevice(const VString& name);
  static bool ReadPlace(const std::vector<VString>& words, hkvVec3& place);
  void WalkTo(const VString& placeAndPush);
  void Face(const VString& objectKey);
  void Use(const VString& objectKey);
  void Sneak(const VString& place);
  void Hide(const VString& count);

  // Functions in HastyPresses.cpp
  void PressHastily(const VString& lines);
  void HoldGameControls(const VString& lines);
  struct GameControls;
  VString PlayWhileScreenOpens(const GameControls& controls, const VString& lines);
  void TurnViewWithMouse();
  void RunLines(const VString& lines);  // separated by semicolons
  void LeaveScreen();
  void MoveMouseToPlace(hkvVec2 fractions);

  // Functions in Leaps.cpp
  void RunSeconds(float seconds);
  bool CanWalkAway();
  void CheckLeapMark();
  void LeapAround(const VString& count);
  void TakeCoverAround(const VString& count);
  void RunIntoThings(const VString& count);

  // Functions in Aims.cpp
  void LeapAt(const VString& pointAndPictures);
  void LeapToMark();

  void LookAround(const VString& count);      // in Views.cpp
  void RoamAlongWalls(const VString& count);  // the same
  void TurnAround(const VString& count);      // the same
  void TurnView(float degreesPerSecond, float seconds);
  void LeapQuickly(const VString& count);                                     // in QuickLeaps.cpp
  void PounceAround(const VString& countAndEnemy);                            // in Pounces.cpp
  void DodgeShots(const VString& countEnemyAndReaction);                      // in Dodges.cpp
  bool WalkUnharmed(const hkvVec3& direction, float damage);                  // the same
  void TakeDownAround(const VString& countAndGuard);                          // in Takedowns.cpp
  void CheckTakedown(const Enemy& guard, bool drains, const VString& where);  // the same

  void Hunt(const VString& guardAndWay);  // in Hunter.cpp
  void HuntOne(const VString& guard, bool drains);
  void BeatBoss(const VString& keyAndReaction);
  bool FightBoss(const VString& key, float reaction);
  void Fall(const VString& seconds);
  void ContinueAfterDeath(float lookAroundTime);  // seconds

  std::filesystem::path m_Folder;
  std::ifstream m_OutputFile;
  std::string m_Output;  // output since the last fulfilled expectation

  Monkey m_Monkey;
  Stumbler m_Stumbler;

  std::filesystem::path m_Script;  // script, or the part of it that is being played
  VString m_Location;              // file and line of the current command
  bool m_HasFailed = false;
  bool m_HasGameEnded = false;
  bool m_PlaysOpening = false;
  int m_FilmInterval = 0;  // frames between two pictures; 0 if there is no film
  int m_FilmFrame = 0;
  VString m_FilmName;
  bool m_IsFrameFilmed = false;
  int m_IdleMarkFrames = 0;  // for which the player has seen a mark to which no leap leads
  bool m_WasDrawing = true;  // state before the filmed frame

  struct LaterLine
  {
    FrameCount left;
    VString line;
  };
  std::vector<LaterLine> m_LaterLines;
  int m_FramesOfMouseTurn = 0;              // remaining
  hkvVec2 m_MouseTurn;                      // counts in each of them
  std::optional<SoundRecorder> m_Recorder;  // exists while "record" is on
  std::optional<MomentRecorder> m_Moments;  // exists while "moments" is on
  int m_FramesWithoutControl = 0;           // frames of the play screen without control while the monkey plays
  int m_FramesInWall = 0;                   // the same for frames in which Ilan is in a wall
};
