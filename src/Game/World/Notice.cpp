/*
 * Looks up a text by its id, logs it and shows it on the screen for a while. ShowNotice hands the
 * finished text to a single Notice, which registers for the callback at the end of the scene
 * update, prints itself each time it is called and deregisters when its time has run out.
 */
#include "Game/World/Notice.h"

#include "Engine/Base/Callback.h"
#include "Engine/Base/Error.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Render/Overlay/Draw2D.h"
#include "Game/App/GameGlobals.h"
#include "Game/Console/Texts/TextTable.h"

namespace
{
// Shows the last notice in every frame, whatever else runs, until its time is over.
class Notice : public IVisCallbackHandler_cl
{
public:
  void Show(const VString& text)
  {
    // A new notice replaces the one on show and starts the five seconds again.
    constexpr float kDuration = 5.0f;
    m_Text = text;
    m_SecondsLeft = kDuration;
    Vision::Callbacks.OnUpdateSceneFinished.RegisterCallback(this);
  }

private:
  void OnHandleCallback(IVisCallbackDataObject_cl*) override
  {
    // At 1920 by 1080, the text is printed at 192, 810. It is an argument of "%s", so percent
    // signs in it are not read as formats.
    VisMessage_cl::Print(1, VVideoDevice::GetWidth() / 10, VVideoDevice::GetHeight() * 3 / 4, "%s", m_Text.AsChar());
    m_SecondsLeft -= GetGameGlobals()->GetGameTimer().GetTimeDifference();
    if (m_SecondsLeft <= 0.0f)
      Vision::Callbacks.OnUpdateSceneFinished.DeregisterCallback(this);
  }

  VString m_Text;
  float m_SecondsLeft = 0.0f;
};
}

static VString Tell(const char* textId)
{
  const VString text = GetGameGlobals()->GetTexts().GetText(textId);
  VisError_cl::SystemMessage("%s", text.AsChar());
  return text;
}

void ShowNotice(const char* textId, const char* reasonId)
{
  // It must be static, because the callback keeps a pointer to it after this function has
  // returned.
  static Notice notice;
  VString text = Tell(textId);
  if (reasonId)
    text += "\n" + Tell(reasonId);
  notice.Show(text);
}
