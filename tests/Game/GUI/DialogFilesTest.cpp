// Tests the game's own dialog files and the loading screen.

#include "Engine/Gui/TextStates.h"
#include "Engine/Media/Sound/SoundManager.h"
#include "Engine/Render/Overlay/ScreenMask.h"
#include "Game/Cutscenes/Node.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/GUI/Hud/ScreenMaskHandle.h"
#include "tests/Game/GUI/MenuTest.h"
#include "tests/Support/ScreenTexts.h"

#include <filesystem>

namespace
{
using DialogFilesTest = MenuTest;

void ExpectTextsToFit(VWindowBase& window)
{
  // A window without text states skips the checks, but its items are still visited below.
  if (VTextStates* texts = window.GetTextStates())
  {
    const hkvVec2 size = texts->GetLayout(kState_Normal, window.GetSize().x).GetSize();
    const VString text = window.GetText();
    // A shift to either side uses up room, hence the absolute value: in a window 200 wide with an
    // offset of -10, the text may be 190 wide.
    EXPECT_LE(size.x + std::abs((*texts)[kState_Normal].offset.x), window.GetSize().x) << text.AsChar();
    // Tolerance, because a line is higher than its letters.
    EXPECT_LE(size.y, window.GetSize().y + 8.0f) << text.AsChar();
    EXPECT_FALSE(text.Contains("{")) << text.AsChar();
    // A text ID that yields no text fails, while a window that has neither ID nor text is fine.
    EXPECT_TRUE(texts->GetTextId().IsEmpty() || !text.IsEmpty()) << texts->GetTextId().AsChar();
  }
  if (const VMenuItemCollection* items = window.GetItems())
    for (VDlgControlBase* item : *items)
      ExpectTextsToFit(*item);
}
}

TEST_F(DialogFilesTest, EveryFileOpensWithoutAWarningAndItsTextsFit)
{
  // Without a game mode, no screen adds dialogs of its own to those that are checked.
  GetGameModeManager()->SwitchMode(kGameMode_None);
  Tap("PAD_X");  // hints with signs are laid out for the pad; the mouse has buttons instead
  const VSmartPtr<IVGUIContext> context = GetMainGUIContext();
  // Has to exist before the first dialog opens, since it gathers the errors that are read after
  // the loop.
  const HeardErrors errors;
  const std::filesystem::path data = GetGameGlobals()->GetDataDirectory().AsChar();
  for (const auto& entry : std::filesystem::directory_iterator(data / "GUI/Dialogs"))
  {
    const std::string name = entry.path().stem();
    SCOPED_TRACE(name);
    EXPECT_TRUE(context->ShowDialog(("GUI\\Dialogs\\" + name + ".xml").c_str()));
    for (VDialog* dialog : context->GetDialogs())
      ExpectTextsToFit(*dialog);
    // Leaves the context empty, so that the next round checks the dialogs of its own file.
    context->CloseAllDialogs();
  }
  for (const VString& error : errors.GetTexts())
    ADD_FAILURE() << error.AsChar();
}

TEST_F(DialogFilesTest, TheLoadingScreenStaysWhileItIsHeldAndStopsTheLevelsClock)
{
  // Removes the opening cutscene, which would end the hold itself.
  ReplaceFile("Museum/yard.zone", "<ZoneObjects version='1'/>");
  // Set before the load on purpose: a flag left over from earlier must not end the new hold, and
  // it is expected to be gone below.
  GetGameGlobals()->SetFlag("_StartLoadingScreenFade");
  ASSERT_TRUE(GetApp().LoadScene("Museum/Nocturne"));
  // The node in this cutscene holds the loading screen until the flag is set again.
  VaelGame::Get()
      ->SpawnEntity("Cutscene", "", {})
      ->AddComponent(static_cast<Node*>(Vision::CreateInstance("StartLoadingScreenFadeNode")));
  RunSeconds(1.0f);
  EXPECT_TRUE(GetApp().IsLoadingScreenShowing() && GetTextsOnScreen().Contains("Nocturne"));
  EXPECT_FALSE(GetGameGlobals()->IsFlagSet("_StartLoadingScreenFade"));
  EXPECT_EQ(GetGameGlobals()->m_LevelTime, 0.0f);

  GetGameGlobals()->SetFlag("_StartLoadingScreenFade");
  RunSeconds(0.25f);
  // The screen no longer counts as showing as soon as the fade begins, although it is still partly
  // visible.
  EXPECT_TRUE(!GetApp().IsLoadingScreenShowing() && GetApp().GetLoadingScreenFade() > 0.0f);
  RunSeconds(0.5f);
  EXPECT_EQ(GetApp().GetLoadingScreenFade(), 0.0f);
  // 0.75 seconds have run since the flag was set. More than 0.5 on the clock means that the level
  // already runs during the fade, not just after it.
  EXPECT_GT(GetGameGlobals()->m_LevelTime, 0.5f);
}

TEST_F(DialogFilesTest, TheLoadingScreenHoldsBackNeitherAClickSoundNorAMessageBox)
{
  const VSoundObjectPtr click = VSoundManager::GlobalManager().PlayEvent(kMenuSound_Confirm);
  // Also makes sure that the click has an instance, which the next line uses.
  ASSERT_TRUE(GetSoundInstance(click) && GetApp().LoadScene("Museum/Nocturne"));
  EXPECT_FALSE(click->GetInstance()->IsStarting());

  GetGUIIngame()->ShowMessageBox("ui_title");
  EXPECT_TRUE(GetApp().IsLoadingScreenShowing());
  EXPECT_TRUE(GetMainGUIContext()->GetFirstOpenDialog()->GetFileName().Contains("MessageBox"));
}

TEST_F(DialogFilesTest, ScreenMasksShowAtlasImagesAndPlainTextures)
{
  const VSmartPtr<ScreenMaskHandle> arrow = new ScreenMaskHandle("Textures/GUI/hit_direction.zct");
  EXPECT_TRUE(arrow->IsFromAtlas());
  EXPECT_EQ(arrow->GetMask().GetTargetSize(), hkvVec2(60, 160));
  const VSmartPtr<ScreenMaskHandle> ring = new ScreenMaskHandle("Textures/GUI/hud/awareness_ring.zct");
  EXPECT_TRUE(!ring->IsFromAtlas() && ring->GetWidth() == 520);

  // Counted while both handles exist, so that their own masks do not disturb the comparison.
  const size_t maskCount = VisScreenMask_cl::GetScreenMasks().size();
  // The same owner asks twice and then another one asks. Neither the repetition nor the change of
  // owner may add a second backdrop.
  for (const ScreenMaskHandle* owner : {arrow.Get(), arrow.Get(), ring.Get()})
    GetGUIIngame()->m_Lessons.ShowDebugHint(owner, "hint");
  EXPECT_EQ(VisScreenMask_cl::GetScreenMasks().size(), maskCount + 1) << "one backdrop";
  // An empty hint without an owner takes the backdrop away, whoever asked for it last.
  GetGUIIngame()->m_Lessons.ShowDebugHint(nullptr, "");
  EXPECT_EQ(VisScreenMask_cl::GetScreenMasks().size(), maskCount);
}
