#pragma once

#include "Tools/Characters/Figure/Head.h"

// Head and body have separate meshes from different grids. They overlap inside the collar, so no seam has to be joined.
enum class FigurePart : uint8_t
{
  Body,
  Head
};

// A person as a distance function with materials. It replaces a high-detail model: the meshes of all levels of detail
// are extracted from it, and their textures are baked from it.
class Figure
{
public:
  Figure(const Person& person, bool isMouthOpen, float clothThickness)
      : person(person),
        pose(isMouthOpen ? Head::GetJawDegrees(person) : 0),
        body(person, pose, clothThickness),
        head(person, body, isMouthOpen, clothThickness),
        clothThickness(clothThickness)
  {}
  Figure(const Figure&) = delete;
  Figure& operator=(const Figure&) = delete;

  NearestLayer Sample(FigurePart part, const hkvVec3& p) const
  {
    return part == FigurePart::Head ? head.Sample(p) : body.Sample(p);
  }
  float GetDistance(FigurePart part, const hkvVec3& p) const { return Sample(part, p).distance; }

  const Person& person;
  const ModellingPose pose;
  const Body body;
  const Head head;
  const float clothThickness;
};
