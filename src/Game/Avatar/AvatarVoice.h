#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/Ref.h"

class VSoundObject;
class VString;

// The avatar's voice: cries of pain, and lines that the level asks for. He says one thing at a time.
class AvatarVoice
{
public:
  AvatarVoice();
  ~AvatarVoice();
  void Say(const VString& textId, const hkvVec3& position);  // one of the text's variants, instead of the last line
  void CryOut(const hkvVec3& position);                      // unless he is speaking, or has just cried out
  void Update(float seconds);
  void Stop();
  void ExchangeState();  // through the current save stream

private:
  VSmartPtr<VSoundObject> m_pQuipSound;
  float m_fQuipCooldown = 0.0f;  // seconds until he may cry out again; they pass while he is silent
};
