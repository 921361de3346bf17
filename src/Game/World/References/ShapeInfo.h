#pragma once

#include "Engine/Base/VString.h"

#include <cstdint>
#include <unordered_map>
#include <vector>

class VisBaseEntity_cl;

// Names and pairs of all objects of the scene, those of zones that aren't loaded too. Read on first use from
// "<scene>-shapeinfo.txt", which the build makes from the zones' files: a line for each object with its ID, shape name,
// second text, child layer and the ID of the light that belongs to it, between tabs.
class ShapeInfo
{
public:
  VString GetObjectName(int64_t id);
  VString GetObjectVaelID(int64_t id);
  VString GetObjectChildLayer(const VisBaseEntity_cl* entity);
  int64_t GetPairedLight(int64_t id);           // 0 for none
  int64_t GetPairedEntity(int64_t lightID);     // the reverse; 0 for none
  std::vector<VString> Load(const char* text);  // IDs of the shapes with that name or second text; as in the file
  void Clear();                                 // at scene unload

private:
  struct Shape
  {
    VString name;
    VString vaelID;
    VString childLayer;
    int64_t light = 0;
  };
  void LoadOnce();
  bool AddLine(std::string_view line);  // false when it makes no sense
  const Shape& GetShape(int64_t id);    // an empty one for unknown IDs

  bool m_IsLoaded = false;
  std::vector<int64_t> m_Order;  // as in the file
  std::unordered_map<int64_t, Shape> m_Shapes;
};

ShapeInfo& GetShapeInfo();
