#pragma once

#include "Engine/Base/VString.h"

#include <cstdint>
#include <unordered_map>
#include <vector>

class VisBaseEntity_cl;

// Names and pairs of all objects of the scene, those of zones that aren't loaded too. Read on first use.
class ShapeInfo
{
public:
  VString GetObjectName(int64_t id);
  VString GetObjectVaelID(int64_t id);
  VString GetObjectChildLayer(const VisBaseEntity_cl* entity);
  int64_t GetPairedLight(int64_t id);           // 0 for none
  std::vector<VString> Load(const char* text);  // unique IDs of the shapes with that name or second text
  void Clear();                                 // at scene unload

private:
  struct Shape
  {
    VString name;
    VString vaelID;
    VString childLayer;
    int64_t light;
  };
  void LoadOnce();

  bool m_IsLoaded = false;
  std::vector<int64_t> m_Order;  // as in the file
  std::unordered_map<int64_t, Shape> m_Shapes;
};

ShapeInfo& GetShapeInfo();
