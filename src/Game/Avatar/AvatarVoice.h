#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/Ref.h"

class VSoundObject;
class VString;

// The avatar's voice: cries of pain, and lines that the level requests. A new line interrupts the last one.
class AvatarVoice
{
public:
  AvatarVoice();
  ~AvatarVoice();
  void Say(const VString& textId, const hkvVec3& position);  // says a random variant of the text
  void CryOut(const hkvVec3& position);  // does nothing while the avatar is speaking or shortly after a cry
  void Update(float seconds, const hkvVec3& position);
  void Stop();
  void ExchangeState();  // reads or writes the current save stream

private:
  VSmartPtr<VSoundObject> m_pQuipSound;
  float m_fQuipCooldown = 0.0f;  // seconds until the next cry is possible; only counts down while the avatar is silent
};
