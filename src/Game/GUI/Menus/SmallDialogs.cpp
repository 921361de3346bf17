// Small dialog classes that are only used by dialog files.

#include "Engine/Base/Files/Xml.h"
#include "Engine/Gui/Context.h"
#include "Engine/Gui/Controls/Controls.h"
#include "Game/App/GameModule.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Controls/MenuNavigator.h"
#include "Game/GUI/MenuHelpers.h"
#include "Game/GUI/Menus/MenuDialog.h"

#include <algorithm>

// The ring of answers in a conversation. HudConversation controls it.
class PlayerChoiceDialog : public VDialog
{
  V_DECLARE_CLASS

private:
  void OnTick(float seconds) override
  {
    VDialog::OnTick(seconds);
    for (const char* hint : {"confirm", "select"})
      SetItemVisible(*this, hint, !IsMouseActive(*this));
    SetItemVisible(*this, "keys", IsMouseActive(*this));
  }
};

V_DEFINE_CLASS(PlayerChoiceDialog, VDialog, GameModule);

// A letter that the player has found. The item "text" scrolls within the item "frame".
class PdaHintDialog : public MenuDialog
{
  V_DECLARE_CLASS

private:
  void OnMenuTick(float seconds) override
  {
    if (m_MaxScroll < 0.0f)  // the game mode sets the text after Build
      MeasureText();
    constexpr float kSpeed = 200.0f;  // units per second
    int dx = 0;
    int dy = 0;
    ReadMenuDirection(dx, dy);
    Scroll(static_cast<float>(dy) * seconds * kSpeed);
  }

  void MeasureText()
  {
    const float height = GetLabel().GetLineHeight() * static_cast<float>(std::max(GetLabel().GetNumLines(), 1));
    const float overflow = height - GetFrame().GetSize().y;
    m_MaxScroll = std::max(overflow, 0.0f);
    if (overflow < 0.0f)
    {
      SetItemVisible(*this, "scroll", false);
      ShortenSheet(-overflow);
    }
  }

  void ShortenSheet(float distance)
  {
    VDlgControlBase& sheet = Items().Require("sheet");
    sheet.SetSize(sheet.GetSize() - hkvVec2(0.0f, distance));
    for (VDlgControlBase* item : {&sheet, static_cast<VDlgControlBase*>(&GetFrame())})
      item->SetPosition(item->GetPosition() + hkvVec2(0.0f, 0.5f * distance));
  }

  void Scroll(float distance)
  {
    if (distance == 0.0f)
      return;
    m_ScrollOffset = std::clamp(m_ScrollOffset + distance, 0.0f, m_MaxScroll);
    GetLabel().SetPosition({0.0f, -m_ScrollOffset});
  }

  VItemContainer& GetFrame() { return Items().Require<VItemContainer>("frame"); }
  VTextLabel& GetLabel() { return GetFrame().Items().Require<VTextLabel>("text"); }

  float m_ScrollOffset = 0.0f;
  float m_MaxScroll = -1.0f;  // negative until the text's height is known
};

V_DEFINE_CLASS(PdaHintDialog, VDialog, GameModule);

// Fades out after the time in <timeUntilFadeOut time="seconds"/>. If it is hidden then, it fades out as soon as it is
// shown.
class AutoFadeOut : public VDialog
{
  V_DECLARE_CLASS

public:
  bool Build(TiXmlElement* element, const char* path, bool write) override
  {
    XMLHelper::Exchange_Float(XMLHelper::SubNode(element, "timeUntilFadeOut"), "time", m_RemainingSeconds, write);
    return VDialog::Build(element, path, write);
  }

  void OnTick(float seconds) override
  {
    VDialog::OnTick(seconds);
    m_RemainingSeconds -= seconds;
    if (m_RemainingSeconds < 0.0f && IsVisible())
      FadeOut();
  }

private:
  float m_RemainingSeconds = 1.0f;
};

V_DEFINE_CLASS(AutoFadeOut, VDialog, GameModule);
