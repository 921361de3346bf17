/*
 * Drives the player through a leap: aiming, confirming and landing. LeapAt holds the Leap command
 * while it turns the view to the point, reports the mark and leaves the rest to LeapToMark, which
 * confirms with Use, lets go of the controls and waits for the landing. LeapToMark never presses
 * Leap itself, so its caller must already hold it.
 */
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Entities/Cover/CoverFinder.h"
#include "Game/World/VaelGame.h"
#include "tests/Drive/Driver.h"
#include "tests/Drive/PlayerHands.h"

// Leaps, if there is a mark, and waits until he has landed.
void Driver::LeapToMark()
{
  constexpr float kClick = 0.03f, kLongestLeap = 4.0f;  // seconds
  const Avatar& avatar = *VaelGame::Get()->m_Avatar;
  if (GetSelectionManager()->GetTeleportTarget() && GetSelectionManager()->IsOffered(kTeleportActions))
  {
    PlayerHands::Press(PlayerHands::Command::Use);
    RunSeconds(kClick);
  }
  // Also runs when there is no mark, so that a failed aim leaves no command held for the next
  // step.
  for (const auto command : {PlayerHands::Command::Use, PlayerHands::Command::Leap})
    PlayerHands::Release(command);
  PlayerHands::StopLooking();
  // The time limit keeps a leap that never ends from hanging the test.
  for (float time = 0.0f; time < kLongestLeap && (avatar.IsTeleporting() || avatar.IsUsingLedge());
       time += Vision::GetTimer()->GetTimeDifference())
    RunFrame();
}

// Aims a leap at a point of the scene, and tells where the mark is and where the player lands.
void Driver::LeapAt(const VString& pointAndPictures)
{
  constexpr float kTimeToAim = 1.2f, kTimeToLand = 1.0f;  // seconds
  const std::vector<VString> words = SplitString(pointAndPictures, ' ', true);
  hkvVec3 point;
  if (!ReadPlace(words, point))
    return Fail("\"" + pointAndPictures + "\" is no place");
  // An optional fourth word starts the file names: "100 200 0 roof" gives "roof-aim.png" and
  // "roof-landed.png".
  const auto takePicture = [&](const char* moment) {
    if (words.size() > 3)
      DrawAndSavePicture(words[3] + moment);
  };
  PlayerHands::Take(PlayerHands::Device::KeysAndMouse);
  PlayerHands::Press(PlayerHands::Command::Leap);
  for (float time = 0.0f; time < kTimeToAim && !m_HasGameEnded; time += Vision::GetTimer()->GetTimeDifference())
  {
    PlayerHands::LookAt(point);
    RunFrame();
  }
  takePicture("-aim.png");
  const CoverCandidate* mark = GetSelectionManager()->GetTeleportTarget();
  if (mark)
    ConsolePrint("the mark is at %.0f %.0f %.0f", mark->target.x, mark->target.y, mark->target.z);
  else
    ConsolePrint("there is no mark");
  LeapToMark();
  RunSeconds(kTimeToLand);
  const hkvVec3& end = VaelGame::Get()->m_Avatar->GetPosition();
  ConsolePrint("he is at %.0f %.0f %.0f", end.x, end.y, end.z);
  takePicture("-landed.png");
}
