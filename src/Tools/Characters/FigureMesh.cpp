#include "Tools/Characters/FigureMesh.h"

namespace
{
// Pushes the points around a centre apart, by the factor 1 + strength in the middle. The strength must stay below 2.2,
// otherwise the surface would fold.
hkvVec3 Bulge(const hkvVec3& p, const hkvVec3& center, float radius, float strength)
{
  return p + (p - center) * (strength * std::exp(-(p - center).GetLengthSquared() / (radius * radius)));
}

// Adds gentle waves, so that the simplification keeps some triangles in flat and straight regions. Limbs need these
// rings to bend.
hkvVec3 Ripple(const hkvVec3& p, float height, float wavelength)
{
  const hkvVec3 phase = p * (2 * kPi / wavelength);
  return p + hkvVec3(std::sin(phase.z) + std::sin(phase.y), std::sin(phase.z + 1.5f) + std::sin(phase.x),
                     std::sin(phase.x + 1.5f)) *
                 height;
}

hkvVec3 MagnifyHead(const Figure& figure, hkvVec3 p)
{
  if (figure.person.visor)
    return Ripple(p, 0.1f, 10);
  const hkvVec3 eye{9.4f, (p.y > 0 ? 3.37f : -3.37f) * figure.person.faceWidth, 170.6f};
  const hkvVec3 mouth{10.2f, 0, 168 + (162.6f - 168) * 1.07f * figure.person.faceLength};
  p += (Bulge(p, eye, 2, 1.3f) - p) * Rise(0, 1, std::abs(p.y)) + (Bulge(p, mouth, 3.2f, 1.1f) - p);
  return Ripple(Bulge(p, {11, 0, 167}, 12, 1.1f), 0.1f, 10);
}

hkvVec3 MagnifyBody(const Figure& figure, hkvVec3 p)
{
  const float side = p.y > 0 ? 1.0f : -1.0f;
  const hkvVec3 hand = figure.pose.GetMatrix(HumanoidRig::kLeftHand).TransformPoint({1, 81, 143.5f});
  const hkvVec3 elbow = figure.pose.GetMatrix(HumanoidRig::kLeftElbow).TransformPoint({0, 46, 146});
  p = Bulge(p, {2, 0, 150}, 11, 1.2f);  // enlarged, because the neckline must stay under the collar
  p = Bulge(p, {elbow.x, side * elbow.y, elbow.z}, 9, 1.1f);
  return Ripple(Bulge(p, {hand.x, side * hand.y, hand.z}, 14, 1.1f), 0.55f, 30);
}

Surface MakePartSurface(const Figure& figure, const PartDetail& detail)
{
  const bool isHead = detail.part == FigurePart::Head;
  const hkvAlignedBBox box =
      isHead ? hkvAlignedBBox({-27, -21, 138}, {24, 21, 204}) : hkvAlignedBBox({-36, -80, -2}, {32, 80, 170});
  Surface surface =
      ExtractSurface([&](const hkvVec3& p) { return figure.GetDistance(detail.part, p); }, box, detail.cellSize);
  if (isHead)
    RemoveTriangles(surface, [&](const hkvVec3& p) {
      return p.z < 150 && figure.body.Sample(p).distance < -0.9f * figure.clothThickness;
    });
  SimplifySurface(surface, detail.triangleCount,
                  [&](const hkvVec3& p) { return isHead ? MagnifyHead(figure, p) : MagnifyBody(figure, p); });
  return surface;
}

void AppendPart(FigureMesh& mesh, const Surface& surface, FigurePart part)
{
  for (const uint32_t index : surface.indices)
    mesh.surface.indices.push_back(index + static_cast<uint32_t>(mesh.parts.size()));
  mesh.surface.positions.insert(mesh.surface.positions.end(), surface.positions.begin(), surface.positions.end());
  mesh.parts.resize(mesh.surface.positions.size(), part);
}

// Returns the mean of the adjacent triangles' normals, weighted by their angles at the vertex.
std::vector<hkvVec3> GetVertexNormals(const Surface& surface)
{
  std::vector<hkvVec3> normals(surface.positions.size());
  for (size_t triangle = 0; triangle < surface.GetTriangleCount(); ++triangle)
    for (size_t corner = 0; corner < 3; ++corner)
    {
      const hkvVec3& p = surface.GetCorner(triangle, corner);
      const float angle = (surface.GetCorner(triangle, (corner + 1) % 3) - p)
                              .GetAngleBetween(surface.GetCorner(triangle, (corner + 2) % 3) - p);
      normals[surface.indices[3 * triangle + corner]] += surface.GetAreaNormal(triangle).GetNormalized() * angle;
    }
  for (hkvVec3& normal : normals)
    normal = normal.IsZero(1e-3f) ? hkvVec3(1, 0, 0) : normal.GetNormalized();
  return normals;
}

// Chooses how a triangle is laid flat. The face gets the most texels, the lining of a coat the fewest. Arms are laid
// flat along their own axes.
ChartWish GetChartWish(const Figure& figure, FigurePart part, const hkvVec3& p)
{
  enum Group
  {
    kTrunk,
    kLegs,
    kLining,
    kSkull,
    kFace,
    kCollar,
    kLeftArm,
    kRightArm,
    kLeftHand,
    kRightHand
  };
  constexpr std::array<hkvVec3, 3> kUpright{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
  constexpr hkvVec3 kSidesFirst{1, 1, 0.75f};
  if (part == FigurePart::Head)
  {
    const hkvVec3 face = figure.head.ToFace(p);
    if (face.x > 5 && face.z > 158 && face.z < 175.5f && face.y < 7)
      return {kFace, kUpright, {1.5f, 1, 0.75f}, 3.4f};
    return p.z < 155 ? ChartWish{kCollar, kUpright, kSidesFirst, 1.4f} : ChartWish{kSkull, kUpright, kSidesFirst, 1.6f};
  }

  const hkvVec3 arm = figure.pose.ToArm(MirrorToLeft(p));
  if (arm.y > 30 && std::abs(p.y) > 22 && Length(arm.x, arm.z - 146) < 13)
  {
    const int right = p.y < 0;
    const hkvMat3 frame = figure.pose.GetMatrix(HumanoidRig::kLeftArm + right).GetRotation();
    const bool isHand = arm.y > 71;
    return {(isHand ? kLeftHand : kLeftArm) + right, std::to_array(frame.columns), {1, 0.6f, 1}, isHand ? 1.3f : 1.0f};
  }
  const Material material = figure.body.Sample(p).material;
  if (material == Material::Lining)
    return {kLining, kUpright, kSidesFirst, 0.45f};
  // Legs need a group of their own: the coat in front of them faces the same way, and both would overlap in one chart.
  const bool isLeg = material == Material::Trousers || material == Material::Shoe;
  return {isLeg ? kLegs : kTrunk, kUpright, kSidesFirst, 1};
}
}

hkvVec3 FigureMesh::GetTangent(const Atlas::Vertex& vertex) const
{
  const hkvVec3& normal = normals[vertex.source];
  const hkvVec3 tangent = vertex.alongU - normal * normal.Dot(vertex.alongU);
  return (tangent.IsZero(1e-3f) ? normal.Cross({0.6f, 0.48f, 0.64f}) : tangent).GetNormalized();
}

FigureMesh MakeFigureMesh(const Figure& figure, std::span<const PartDetail> parts, int textureSize)
{
  FigureMesh mesh;
  for (const PartDetail& detail : parts)
    AppendPart(mesh, MakePartSurface(figure, detail), detail.part);
  mesh.normals = GetVertexNormals(mesh.surface);

  std::vector<ChartWish> wishes;
  for (size_t triangle = 0; triangle < mesh.surface.GetTriangleCount(); ++triangle)
    wishes.push_back(GetChartWish(figure, mesh.GetPartOfTriangle(triangle), mesh.surface.GetCenter(triangle)));
  mesh.atlas = MakeAtlas(mesh.surface, wishes, textureSize);
  mesh.textureSize = textureSize;
  return mesh;
}
