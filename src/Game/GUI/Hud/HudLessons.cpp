/*
 * Shows tutorial messages, the help for aiming a leap with the pad, and a debug text on a plain
 * backdrop. A message stays until HideTutorialMessage, and its ID tells whether it is still the
 * current one; hiding the HUD keeps the ID, so SetVisible can bring the message back. The leap
 * help follows the avatar's state in Update, whereas the debug text is drawn anew by each call of
 * ShowDebugHint.
 */
#include "Game/GUI/Hud/HudLessons.h"

#include "Engine/Render/Overlay/DebugDraw.h"
#include "Engine/Render/Overlay/ScreenMask.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Render/RenderLoop.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/GUI/Controls/MouseControllerAdaptableDialog.h"
#include "Game/GUI/Hud/ScreenMaskHandle.h"
#include "Game/World/VaelGame.h"

#include <utility>

// Defined here because the header only declares ScreenMaskHandle, and releasing m_DebugHintMask
// needs the full type.
HudLessons::HudLessons() = default;
HudLessons::~HudLessons() = default;

void HudLessons::Reset()
{
  HideTutorialMessage();
  CloseAndForget(m_LeapHelpDialog);
  ShowDebugHint(nullptr, "");
}

void HudLessons::SetVisible(bool visible)
{
  HudPart::SetVisible(visible);
  // The message returns only if its ID is not 0, that is, if it was not ended while the HUD was
  // hidden.
  if (!visible)
    FadeOutIfVisible(m_TutorialDialog);
  else if (m_TutorialMessageId != 0 && m_TutorialDialog)
    m_TutorialDialog->FadeIn();
  SetDialogVisible(m_LeapHelpDialog, visible);
}

int HudLessons::ShowTutorialMessage(const VString& textId, const VString& text)
{
  VDialog* dialog = OpenOnFirstNeed(m_TutorialDialog, "GUI\\Dialogs\\TutorialMessage.xml");
  if (!dialog)
    return m_TutorialMessageId;
  if (m_IsVisible)  // SetVisible shows the others
    dialog->FadeIn();
  dialog->Items().Require("TEXT").SetText(text);
  dialog->Items().Require("HINT").SetVisible(false);
  if (auto* adaptable = VCast<MouseControllerAdaptableDialog>(dialog))
    adaptable->ShowText(textId);
  // The counter keeps rising after a message is hidden, so a new message does not get the ID of an
  // earlier one. If the dialog cannot be opened, the current ID is returned unchanged.
  return m_TutorialMessageId = ++m_LastTutorialMessageId;
}

void HudLessons::HideTutorialMessage()
{
  m_TutorialMessageId = 0;
  FadeOutIfVisible(m_TutorialDialog);
}

// Shows help for the shadow leap while the player aims one. With the pad, he must hold a button, which needs an
// explanation.
void HudLessons::Update(float /*seconds*/)
{
  const Avatar& avatar = *VaelGame::Get()->m_Avatar;
  const Skill* leap = avatar.GetSkillManager().GetSkill("shadow_leap");
  const bool isNeeded = avatar.IsAimingLeap() && GetInputMap()->m_ActiveDevice == 1 && leap && leap->IsUsableNow() &&
                        leap->m_fCooldownLeft <= 0.0f;
  // Once the help is no longer needed, the reference is cleared before the fade. FadeOut is thus
  // called once, and aiming again opens a new dialog.
  if (isNeeded)
    OpenOnFirstNeed(m_LeapHelpDialog, "GUI\\Dialogs\\ShadowLeap_Help.xml");
  else if (VDialog* dialog = std::exchange(m_LeapHelpDialog, {}))
    dialog->FadeOut();
}

void HudLessons::ShowDebugHint(const void* owner, const VString& text)
{
  constexpr float kBackdropSize = 500.0f;  // pixels
  // Another owner gets a new backdrop; a null owner just loses the old one.
  if (std::exchange(m_DebugHintOwner, owner) != owner)
    m_DebugHintMask = nullptr;
  if (!owner)
    return;
  if (!m_DebugHintMask)
  {
    int width = 0;
    int height = 0;
    VisRenderContext_cl::GetMainContext()->GetSize(width, height);
    m_DebugHintMask = new ScreenMaskHandle("255,255,255,255.col");
    VisScreenMask_cl& mask = m_DebugHintMask->GetMask();
    mask.SetTargetSize(kBackdropSize, kBackdropSize);
    // Centres the backdrop: on a screen of 1920 x 1080, its corner is at (710, 290), where the
    // text starts.
    mask.SetPos((static_cast<float>(width) - kBackdropSize) * 0.5f,
                (static_cast<float>(height) - kBackdropSize) * 0.5f);
    mask.SetRenderOrder(kHook_Gui);
  }
  const hkvVec2 corner = m_DebugHintMask->GetMask().GetPos();
  DebugDraw2D::Text(corner.x, corner.y, text, {0, 0, 0});
}
