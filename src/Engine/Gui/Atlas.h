#pragma once

#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"
#include "Engine/Gui/Rectangle.h"

#include <map>

class VTextureObject;
struct VImageState;

struct VAtlasImage
{
  VTextureObject* texture = nullptr;  // the whole atlas
  VRectanglef range;                  // texture coordinates of the image in it
};

// The small pictures of the interface in one texture, so that a dialog needs few draw calls.
class VaelTextureAtlas
{
public:
  VaelTextureAtlas();
  ~VaelTextureAtlas();

  void Load(const char* fileName);  // without the file the atlas is empty, and every picture a texture of its own
  void Unload();
  bool IsLoaded() const { return m_IsLoaded; }

  const VAtlasImage* FindGuiTexture(std::string_view name) const;  // folder, extension and case are ignored; or null
  void FixGuiImageState(VImageState& state) const;  // points the state into the atlas if its texture is an image here

private:
  VSmartPtr<VTextureObject> m_Texture;
  std::map<VString, VAtlasImage, VLessI> m_Images;
  bool m_IsLoaded = false;
};
