#pragma once

#include "Engine/Base/VString.h"

#include <cstdint>
#include <unordered_map>
#include <vector>

class VisBaseEntity_cl;

// Names and light pairings of all objects in the scene, including those of unloaded zones. Read on first use from
// "<scene>-shapeinfo.txt", which the build generates: one tab-separated line for each object, with its ID, shape name,
// Vael ID, child layer and the ID of its paired light.
class ShapeInfo
{
public:
  VString GetObjectName(int64_t id);
  VString GetObjectVaelID(int64_t id);
  VString GetObjectChildLayer(const VisBaseEntity_cl* entity);
  int64_t GetPairedLight(int64_t id);           // 0 for none
  int64_t GetPairedEntity(int64_t lightID);     // the reverse; 0 for none
  std::vector<VString> Load(const char* text);  // IDs of the shapes with that name or Vael ID, in file order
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
  bool AddLine(std::string_view line);  // false if the line is malformed
  const Shape& GetShape(int64_t id);    // an empty one for unknown IDs

  bool m_IsLoaded = false;
  std::vector<int64_t> m_Order;  // IDs in file order
  std::unordered_map<int64_t, Shape> m_Shapes;
};

ShapeInfo& GetShapeInfo();
