/*
 * Turns the triangles, glows, joints and collision geometry of a shape into mesh data. MakeMesh
 * and MakeSolidMesh each fill one MeshMaker and move its mesh out at the end. A submesh is a range
 * of the common index list, opened by StartSubmesh and measured by EndSubmesh, so its indices must
 * all be appended between these two calls. Vertices are shared by the submeshes of a mesh.
 */
#include "Tools/Places/Geometry/ShapeMesh.h"

#include "Tools/Textures/TextureMaker.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <tuple>
#include <unordered_map>

namespace
{
constexpr uint8_t kTransparency_Alpha = 2, kTransparency_AlphaTest = 4;
constexpr float kReachUnit = 500;

VSubmeshData MakeSubmesh(Finish finish, uint8_t reach)
{
  const FinishData& data = GetFinishData(finish);
  const std::string texture = GetTexturePath(data.texture);
  VSubmeshData submesh;
  submesh.surfaceName = data.surfaceName;
  submesh.userData = data.userData;
  submesh.diffuseTexture = texture + "_diff.zct";
  // Effects get the diffuse texture alone; the other two names keep their defaults.
  if (data.kind != FinishData::Effect)
  {
    submesh.normalTexture = texture + "_norm.zct";
    submesh.glossTexture = texture + "_gloss.zct";
  }
  // Cut-out finishes are alpha tested, opaque ones keep the default, and all other kinds, effects
  // included, are blended.
  if (data.kind == FinishData::CutOut)
    submesh.transparency = kTransparency_AlphaTest;
  else if (data.kind != FinishData::Opaque)
    submesh.transparency = kTransparency_Alpha;
  // A reach of 3 gives 1500, and 0 gives 0.
  submesh.farDistance = static_cast<float>(reach) * kReachUnit;
  return submesh;
}

// Adds the part of the name that selects the material of things that give way to the camera.
std::string MakeThinName(Finish finish)
{
  std::string name = GetFinishData(finish).surfaceName;
  // The part goes before the first underscore, so "a_b" becomes "a_thin_b". The name must have an
  // underscore, as insert throws when given npos.
  return name.insert(name.find('_'), "_thin");
}

class MeshMaker
{
public:
  explicit MeshMaker(const BakedLight* light) : m_Light(light) {}

  void Add(const Shape& shape, const std::vector<uint32_t>& triangles)
  {
    // Makes one submesh for each combination of finish, reach and whether it gives way.
    std::map<std::tuple<Finish, uint8_t, bool>, std::vector<uint32_t>> groups;
    for (const uint32_t number : triangles)
    {
      const ShapeTriangle& triangle = shape.triangles[number];
      groups[{triangle.finish, triangle.reach, triangle.givesWay}].push_back(number);
    }
    // Shared by all groups, so that a corner used by two finishes becomes one vertex. Corners that
    // no listed triangle uses are left out of the mesh.
    std::unordered_map<uint32_t, uint32_t> known;
    for (const auto& [group, members] : groups)
    {
      const auto& [finish, reach, givesWay] = group;
      StartSubmesh(finish, reach);
      if (givesWay)
        mesh.submeshes.back().surfaceName = MakeThinName(finish);
      for (const uint32_t number : members)
      {
        const uint32_t* corners = shape.triangles[number].vertices;
        for (const uint32_t corner : {corners[0], corners[2], corners[1]})  // files need clockwise triangles
        {
          // The number offered is the index that the vertex gets if it is new, so AddVertex must
          // follow at once. In an empty mesh, corners 7, 9 and 8 become 0, 1 and 2, and a later 7
          // finds 0 again.
          const auto [place, isNew] = known.emplace(corner, static_cast<uint32_t>(mesh.vertices.size()));
          if (isNew)
            AddVertex(shape.vertices[corner]);
          mesh.indices.push_back(place->second);
        }
      }
      EndSubmesh();
    }
  }

  // Adds the glows. Each has four corners at the same position. A special shader moves them apart by the radius, which
  // is stored in the tangent.
  void AddHalos(const Shape& shape)
  {
    if (shape.halos.empty())
      return;
    StartSubmesh(Finish::Halo, 0);
    // All glows share one submesh and so one colour, taken from the first bulb triangle. Without a
    // bulb, the data of the halo finish stays.
    const auto bulb = std::ranges::find_if(shape.triangles, IsBulb, &ShapeTriangle::finish);
    if (bulb != shape.triangles.end())
      mesh.submeshes.back().userData = GetFinishData(bulb->finish).userData;  // contains the colour of the glow
    for (const ShapeHalo& halo : shape.halos)
    {
      const uint32_t first = static_cast<uint32_t>(mesh.vertices.size());
      for (const hkvVec2& corner : {hkvVec2(0, 0), hkvVec2(1, 0), hkvVec2(1, 1), hkvVec2(0, 1)})
        mesh.vertices.push_back({halo.center, {0, 0, 1}, {halo.radius, 0, 0, 1}, corner});
      for (const uint32_t corner : {0, 1, 2, 0, 2, 3})
        mesh.indices.push_back(first + corner);
      // The four vertices lie at the centre, so the box must be widened by the radius to contain
      // the visible glow.
      const hkvVec3 reach(halo.radius, halo.radius, halo.radius);
      mesh.boundingBox.ExpandToInclude(hkvAlignedBBox(halo.center - reach, halo.center + reach));
    }
    EndSubmesh();
  }

  void AddJoints(const Shape& shape)
  {
    for (const ShapeJoint& joint : shape.joints)
    {
      hkvMat3 axes;
      axes.setLookInDirectionMatrix(joint.direction);
      mesh.skeleton.bones.push_back({.name = joint.name, .position = joint.position, .orientation = axes.GetQuat()});
    }
  }

  void AddSolid(const Shape& shape, const std::function<std::string(const hkvVec3& point)>& getEcho)
  {
    constexpr float kNeverDrawn = 0.1f;
    std::map<std::pair<Finish, std::string>, std::vector<const ShapeTriangle*>> groups;
    for (const ShapeTriangle& triangle : shape.solidTriangles)
    {
      // The centre decides about the echo, so a triangle that spans two rooms counts as part of
      // the one where its middle lies.
      hkvVec3 center;
      for (const uint32_t vertex : triangle.vertices)
        center += shape.solidVertices[vertex] / 3;
      groups[{triangle.finish, getEcho(center)}].push_back(&triangle);
    }
    // All vertices are copied in their order, so the triangles' own vertex numbers serve as
    // indices. This holds because the mesh is still empty here.
    for (const hkvVec3& position : shape.solidVertices)
    {
      mesh.vertices.push_back({position, {0, 0, 1}, {1, 0, 0, 1}, {}});
      mesh.boundingBox.ExpandToInclude(position);
    }
    for (const auto& [group, triangles] : groups)
    {
      const auto& [finish, echo] = group;
      StartSubmesh(finish, 0);
      const std::string name = GetFinishData(finish).surfaceName;
      // Keeps the name up to the underscore and puts the echo after it. Without an underscore,
      // npos + 1 is 0 and the echo is the whole name.
      mesh.submeshes.back().surfaceName = name.substr(0, name.find('_') + 1) + echo;
      mesh.submeshes.back().farDistance = kNeverDrawn;
      for (const ShapeTriangle* triangle : triangles)
        mesh.indices.insert(mesh.indices.end(), {triangle->vertices[0], triangle->vertices[2], triangle->vertices[1]});
      EndSubmesh();
    }
  }

  VMeshData mesh;

private:
  // The new submesh stays the last one until the next call, and callers change its name or data
  // through back().
  void StartSubmesh(Finish finish, uint8_t reach)
  {
    mesh.submeshes.push_back(MakeSubmesh(finish, reach));
    mesh.submeshes.back().firstIndex = static_cast<uint32_t>(mesh.indices.size());
  }
  void EndSubmesh()
  {
    VSubmeshData& submesh = mesh.submeshes.back();
    submesh.indexCount = static_cast<uint32_t>(mesh.indices.size()) - submesh.firstIndex;
  }
  void AddVertex(const ShapeVertex& vertex)
  {
    mesh.vertices.push_back({vertex.position, vertex.normal, vertex.tangent, vertex.texCoord});
    mesh.boundingBox.ExpandToInclude(vertex.position);
    if (m_Light)
      mesh.lightmapCoords.push_back(m_Light->GetTexCoord(vertex));
  }

  // Not owned; if null, the mesh gets no lightmap coordinates.
  const BakedLight* m_Light;
};
}

VMeshData MakeMesh(const Shape& shape, const std::vector<uint32_t>* triangles, const BakedLight* light)
{
  std::vector<uint32_t> all;
  if (!triangles)
  {
    all.resize(shape.triangles.size());
    std::iota(all.begin(), all.end(), 0u);
  }
  MeshMaker maker(light);
  maker.Add(shape, triangles ? *triangles : all);
  // Glows and joints belong to the whole shape, so a mesh of listed triangles goes without them.
  if (!triangles)
  {
    maker.AddHalos(shape);
    maker.AddJoints(shape);
  }
  // A member of a local variable is not moved by itself; without the move, the whole mesh would be
  // copied.
  return std::move(maker.mesh);
}

VMeshData MakeSolidMesh(const Shape& shape, const std::function<std::string(const hkvVec3& point)>& getEcho)
{
  MeshMaker maker(nullptr);
  maker.AddSolid(shape, getEcho);
  return std::move(maker.mesh);
}
