#include "Game/App/GameGlobals.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/GUI/Modes/BenchmarkMode.h"
#include "Game/GUI/Modes/VideoMode.h"
#include "Game/World/Saves/SaveGames.h"
#include "Game/World/VaelGame.h"

// Nodes that act on the game as a whole

// Requests a saved game when the node ends. It is written as soon as the player has control.
class SaveGameNode : public Node
{
  V_DECLARE_CLASS

public:
  void OnEnd() override
  {
    const Avatar* avatar = VaelGame::Get()->m_Avatar;
    if (GetCurrentGameMode<BenchmarkMode>() || (avatar && !avatar->IsAlive()))  // the game of a dead player isn't saved
      return;
    GameGlobals& globals = *GetGameGlobals();
    globals.m_SavesThisLevel = 0;
    SaveGames& saves = VaelGame::Get()->GetSaves();
    saves.RequestAutoSave(saves.GetAutoSaveSlot());
    if (globals.GetDifficultySetting() == "normal")
      GetGUIIngame()->m_Notices.ShowEventText(globals.GetTexts().GetText("ui_notice_autosave_normal"));
  }
};
V_DEFINE_NODE(SaveGameNode, Node);

// Plays a video. The world stands still until the video has ended.
class VideoNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&VideoNode::m_FileName>("FileName", "", "VideoFilename without Path");
    list.Add<&VideoNode::m_PlayerCanAbort>("PlayerCanAbort", "TRUE", "Allows Player to abort the video via key");
  }
  void OnStart() override
  {
    GameModeManager& modes = *GetGameModeManager();
    modes.SwitchMode(kGameMode_Video);
    auto* video = GetCurrentGameMode<VideoMode>();
    if (!video)
      return;
    video->m_IsSkippable = m_PlayerCanAbort;
    video->QueueVideo(m_FileName);
    video->PlayQueue();
    if (modes.GetCurrentMode() == video)  // the player may have quit meanwhile
      modes.SwitchMode(kGameMode_Play);
  }

private:
  VString m_FileName;
  bool m_PlayerCanAbort = true;
};
V_DEFINE_NODE(VideoNode, Node);
