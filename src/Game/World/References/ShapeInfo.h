#pragma once

#include "Engine/Base/VString.h"

#include <cstdint>
#include <unordered_map>
#include <vector>

class VisBaseEntity_cl;

// Names and paired lights of all objects in the scene, including those in unloaded zones. The data is read on first use
// from "<scene>-shapeinfo.txt", which the build generates. The file has one line for each object, with tab-separated
// values: ID, shape name, Vael ID, child layer, and the ID of the paired light.
class ShapeInfo
{
public:
  VString GetObjectName(int64_t id);
  VString GetObjectVaelID(int64_t id);
  VString GetObjectChildLayer(const VisBaseEntity_cl* entity);
  int64_t GetPairedLight(int64_t id);        // 0 if there is none
  int64_t GetPairedEntity(int64_t lightID);  // 0 if there is none
  // Returns the IDs of all shapes with this name or Vael ID, in the order of the file.
  std::vector<VString> Load(const char* text);
  void Clear();  // called when the scene is unloaded

private:
  struct Shape
  {
    VString name;
    VString vaelID;
    VString childLayer;
    int64_t light = 0;
  };
  void LoadOnce();
  bool AddLine(std::string_view line);  // returns false if the line is malformed
  const Shape& GetShape(int64_t id);    // returns an empty shape for unknown IDs

  bool m_IsLoaded = false;
  std::vector<int64_t> m_Order;  // IDs in the order of the file
  std::unordered_map<int64_t, Shape> m_Shapes;
};

ShapeInfo& GetShapeInfo();
