#pragma once

#include "Engine/Scene/Meshes/MeshFile.h"

#include <map>
#include <vector>

// Simplifies a piece of a mesh. The shape is simplified without regard to edges at which normals, texture or baked
// light change abruptly. Each new triangle then takes these from the old patch that it lies in.
class MeshSimplifier
{
public:
  using Indices = std::vector<uint32_t>;  // three vertices of the mesh for each triangle

  MeshSimplifier(VMeshData& mesh, const Indices& piece);

  // The error is in centimetres. Bars and twigs that are thinner than the error keep their thickness. Adds vertices to
  // the mesh.
  Indices Simplify(float error);

private:
  using Place = uint32_t;  // index of a position

  struct Vertex
  {
    uint32_t index;  // index in the mesh
    // A vertex that represents its patch, which consists of all triangles that are connected by common vertices.
    uint32_t patch;
  };

  void AddCorners();
  void AddPatches();
  uint32_t FindRoot(uint32_t vertex);

  Indices SimplifyShape(float error) const;
  hkvVec3 GetNormalTimesArea(const Place* triangle) const;
  float GetSize(const Indices& triangles) const;

  void Dress(uint32_t* triangle, float error);
  uint32_t FindNearest(uint32_t patch, Place place, const hkvVec3& normal, float error) const;
  float GetMisfit(uint32_t vertex, Place place, const hkvVec3& normal, float error) const;
  uint32_t MoveTo(Place place, uint32_t index);

  VMeshData& m_Mesh;
  const Indices m_Piece;
  std::vector<hkvVec3> m_Positions;
  Indices m_Triangles;  // three positions for each triangle
  std::vector<Vertex> m_Vertices;
  Indices m_Corners;                  // vertices of the triangles
  std::vector<Indices> m_VerticesAt;  // the vertices at each position
  std::vector<Indices> m_Patches;     // vertices by patch
  std::map<std::pair<Place, uint32_t>, uint32_t> m_Moved;
};

// Splits the triangles into connected pieces. Triangles are connected by common positions, even if they have different
// vertices there.
std::vector<MeshSimplifier::Indices> SplitIntoPieces(const VMeshData& mesh, const MeshSimplifier::Indices& indices);
