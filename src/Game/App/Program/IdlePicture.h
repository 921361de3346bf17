#pragma once

#include "Engine/Render/Textures/Texture.h"

// What the window shows while there is neither a scene nor a game mode: a town at night and the program's name.
class IdlePicture
{
public:
  IdlePicture();  // with a window
  void Draw() const;

private:
  VSmartPtr<VTextureObject> m_Sky;
};
