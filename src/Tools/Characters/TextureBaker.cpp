/*
 * Fills a figure's textures by looking up the figure's exact surface behind each texel of the
 * flattened mesh. The steps depend on their order: triangles first claim texels, then these are
 * sampled, sharp edges get more samples, the charts grow into the gaps, and the result is packed
 * into bytes. All steps work on one array of texels, in which a negative triangle marks a gap.
 * Sampling and smoothing run in parallel by rows, so there a texel may be written only by its own
 * call.
 */
#include "Tools/Characters/TextureBaker.h"

#include "Tools/Characters/Figure/Paint.h"
#include "Tools/Common/Parallel.h"

namespace
{
struct BakedTexel
{
  int triangle = -1;  // -1 between the charts
  // Negative inside the triangle. The initial 1 is also the limit: a triangle claims a texel only
  // if it is less than one texel away.
  float outside = 1;  // distance in texels from the texel's centre to the triangle
  hkvVec3 color;
  float gloss = 0;
  hkvVec2 slope;  // slope of the normal along the tangent and the bitangent
};

// A place on the mesh.
struct MeshPoint
{
  hkvVec3 position, normal, tangent;
};

float Cross2D(const hkvVec2& a, const hkvVec2& b)
{
  return a.x * b.y - a.y * b.x;
}

class Baker
{
public:
  Baker(const Figure& figure, const FigureMesh& mesh)
      : m_Figure(figure),
        m_Mesh(mesh),
        m_Size(mesh.textureSize),
        m_Texels(static_cast<size_t>(m_Size * m_Size))
  {}

  TexturePictures Bake()
  {
    // Runs one triangle after another, because neighbours compete for the texels along their
    // common edge.
    for (size_t triangle = 0; triangle < m_Mesh.surface.GetTriangleCount(); ++triangle)
      Rasterize(static_cast<int>(triangle));
    ForEachCoveredTexel([&](int x, int y) { At(x, y) = Sample(At(x, y).triangle, x, y, {0.5f, 0.5f}); });
    SmoothEdges();
    // Each round adds one texel, so a texture of 1024 texels gets a border of up to 18.
    for (int round = 0; round < m_Size / 64 + 2; ++round)
      SpreadIntoGaps();
    return MakePictures();
  }

private:
  BakedTexel& At(int x, int y) { return m_Texels[GetIndex(x, y)]; }
  size_t GetIndex(int x, int y) const
  {
    // Clamping lets callers ask for neighbours beyond the edge of the texture. They get the texel
    // at the edge.
    return static_cast<size_t>(std::clamp(y, 0, m_Size - 1) * m_Size + std::clamp(x, 0, m_Size - 1));
  }
  const Atlas::Vertex& GetVertex(int triangle, int corner) const
  {
    return m_Mesh.atlas.vertices[m_Mesh.atlas.indices[static_cast<size_t>(3 * triangle + corner % 3)]];
  }

  template <typename Function>
  void ForEachCoveredTexel(Function function)
  {
    ForEachInParallel(m_Size, [&](int y) {
      for (int x = 0; x < m_Size; ++x)
        if (At(x, y).triangle >= 0)
          function(x, y);
    });
  }

  // Marks the texels in the triangle and just around it as its own, so that even the smallest chart gets some.
  void Rasterize(int triangle)
  {
    const hkvVec2 corners[] = {GetVertex(triangle, 0).texel, GetVertex(triangle, 1).texel,
                               GetVertex(triangle, 2).texel};
    const auto [left, right] = std::minmax({corners[0].x, corners[1].x, corners[2].x});
    const auto [top, bottom] = std::minmax({corners[0].y, corners[1].y, corners[2].y});
    for (int y = static_cast<int>(top - 0.5f); y <= static_cast<int>(bottom + 0.5f); ++y)
      for (int x = static_cast<int>(left - 0.5f); x <= static_cast<int>(right + 0.5f); ++x)
      {
        const hkvVec2 center(static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f);
        float outside = -kFarAway;
        for (int i = 0; i < 3; ++i)
        {
          const hkvVec2 edge = corners[(i + 1) % 3] - corners[i];
          // Takes the largest signed distance to the three edges, which is negative only if the
          // centre is inside all of them. A texel 0.4 outside one triangle is claimed by it for
          // now, but goes to a neighbour that contains its centre. The small addend avoids a
          // division by zero for an edge without length.
          outside = Max(outside, Cross2D(center - corners[i], edge) / (edge.GetLength() + 1e-6f));
        }
        if (BakedTexel& texel = At(x, y); outside < texel.outside)
          std::tie(texel.triangle, texel.outside) = std::pair(triangle, outside);
      }
  }

  MeshPoint Interpolate(int triangle, const hkvVec2& place) const
  {
    MeshPoint point;
    float sum = 0;
    for (int corner = 0; corner < 3; ++corner)
    {
      const float area =
          Cross2D(GetVertex(triangle, corner + 1).texel - place, GetVertex(triangle, corner + 2).texel - place);
      // The weight of a corner is the area of the triangle between the place and the other two
      // corners. Places just outside would get a negative weight. The lower limit holds them at
      // the border and keeps the sum above 0 even for a triangle without area.
      const float weight = Max(area, 1e-6f);
      const Atlas::Vertex& vertex = GetVertex(triangle, corner);
      point.position += m_Mesh.surface.positions[vertex.source] * weight;
      point.normal += m_Mesh.normals[vertex.source] * weight;
      point.tangent += m_Mesh.GetTangent(vertex) * weight;
      sum += weight;
    }
    return {point.position / sum, (point.normal / sum).GetNormalized(), (point.tangent / sum).GetNormalized()};
  }

  // Searches for the surface along the normal, from outside. The nearest surface would be wrong: it would show linings
  // through thin cloth.
  std::pair<hkvVec3, NearestLayer> FindSurface(FigurePart part, const MeshPoint& point) const
  {
    constexpr float kPrecision = 0.02f;  // cm
    // With a thickness of 1, the search starts at a height of 1, or 0.4 on the head, and gives up
    // below -1.3 or -0.52.
    const float reach = (part == FigurePart::Head ? 0.4f : 1.0f) * m_Figure.clothThickness;
    float height = reach;
    for (int step = 0; step < 12 && height > -1.3f * reach; ++step)
    {
      const hkvVec3 p = point.position + point.normal * height;
      const NearestLayer layer = m_Figure.Sample(part, p);
      // The last step takes a looser match, since a slightly wrong place is better than falling
      // back to the mesh.
      if (std::abs(layer.distance) < kPrecision || (step == 11 && layer.distance < 0.2f))
        return {p, layer};
      // A negative distance would drive the search further out, away from the wanted surface. So
      // it starts again closer to the mesh.
      if (step == 0 && layer.distance < 0)  // the start lies inside another volume
        height = reach / 4;
      else
        height -= layer.distance * (step < 4 ? 1.0f : 0.7f);
    }
    // Nothing was found, so the mesh's own point is used with the layer that is sampled there.
    return {point.position, m_Figure.Sample(part, point.position)};
  }

  hkvVec3 GetNormal(FigurePart part, const hkvVec3& p, const NearestLayer& layer) const
  {
    constexpr float kStep = 0.07f;  // cm
    // Subtracting the relief moves the surface outwards where it is positive. The material stays
    // that of the centre for all three differences, so that a border between materials doesn't
    // look like a step.
    const float center = layer.distance - GetRelief(m_Figure, part, p, layer.material);
    hkvVec3 normal;
    for (int axis = 0; axis < 3; ++axis)
    {
      hkvVec3 beside = p;
      beside[axis] += kStep;
      normal[axis] =
          (m_Figure.GetDistance(part, beside) - GetRelief(m_Figure, part, beside, layer.material) - center) / kStep;
    }
    normal.NormalizeIfNotZero();

    // Changes the normal under the nose, which would otherwise be a black triangle in the light of ceiling lamps.
    const hkvVec3 face = m_Figure.head.ToFace(p);
    const float underNose =
        Rise(2.2f, 1.2f, Length(face.y, (face.z - 165.5f) * 1.6f)) * Rise(9, 10, face.x) * Rise(-0.1f, -0.5f, normal.z);
    // At full strength, a normal of (0, 0, -1) becomes (1.1, 0, -0.65) before its length is
    // restored, so it turns towards +x.
    return (normal + hkvVec3(1.1f, 0, 0.35f) * underNose).GetNormalized();
  }

  // Returns the colour of ambient occlusion. Hollows get a warm tint instead of grey.
  hkvVec3 GetOcclusionTint(FigurePart part, const hkvVec3& p, const hkvVec3& normal, Material material) const
  {
    float blocked = 0;
    // In the open, the distance equals the height and nothing is blocked. A distance of 0.9 at
    // height 1.8 is half blocked and adds a sixth.
    for (const float height : {0.5f, 1.8f, 4.2f})
      blocked += Clamp01(1 - m_Figure.GetDistance(part, p + normal * height) / height) / 3;
    const bool isFace = part == FigurePart::Head && (material == Material::Skin || material == Material::Eye);
    // Even a fully blocked place keeps 0.35 on the face and 0.15 elsewhere. Glass isn't darkened.
    const float open = material == Material::Glass ? 1 : 1 - (isFace ? 0.65f : 0.85f) * blocked;
    return Mix({0.35f, 0.26f, 0.27f}, {1, 1, 1}, open);
  }

  BakedTexel Sample(int triangle, int x, int y, const hkvVec2& offset) const
  {
    constexpr float kSteepestSlope = 0.92f;
    const FigurePart part = m_Mesh.GetPartOfTriangle(static_cast<size_t>(triangle));
    const MeshPoint point = Interpolate(triangle, hkvVec2(static_cast<float>(x), static_cast<float>(y)) + offset);
    const auto [p, layer] = FindSurface(part, point);
    const hkvVec3 normal = GetNormal(part, p, layer);
    const Paint paint = GetPaint(m_Figure, part, p, layer.material);

    hkvVec2 slope(normal.Dot(point.tangent), normal.Dot(point.normal.Cross(point.tangent)));
    // Only two components of the unit normal are stored. The limit leaves at least 0.39 for the
    // third, the square root of 1 - 0.92².
    if (slope.GetLength() > kSteepestSlope)
      slope = slope * (kSteepestSlope / slope.GetLength());
    return {triangle, 0, Tint(paint.color, GetOcclusionTint(part, p, normal, layer.material)), paint.gloss, slope};
  }

  // Takes four more samples in texels that differ much from a neighbour. This smooths seams, braids and lapels.
  void SmoothEdges()
  {
    // Other rows change their texels at the same time. Comparing with a copy makes the result
    // independent of their order.
    const std::vector<BakedTexel> rough = m_Texels;
    ForEachCoveredTexel([&](int x, int y) {
      BakedTexel& texel = At(x, y);
      const auto differs = [&](size_t index) {
        const BakedTexel& other = rough[index];
        // The contrast is relative to the brightness. Greys of 0.1 and 0.2 give 0.33 and count as
        // an edge, while 0.8 and 0.9 give only 0.06.
        const float contrast = other.color.GetDistanceTo(texel.color) / (other.color + texel.color).GetLength();
        return other.triangle >= 0 && (contrast > 0.25f || (other.slope - texel.slope).GetLength() > 0.7f);
      };
      if (!std::ranges::any_of(
              std::array{GetIndex(x - 1, y), GetIndex(x + 1, y), GetIndex(x, y - 1), GetIndex(x, y + 1)}, differs))
        return;
      // Starts at 1 for the sample at the centre, so all five samples end up with equal weight.
      float count = 1;
      for (const hkvVec2 offset :
           {hkvVec2(0.35f, 0.1f), hkvVec2(0.9f, 0.35f), hkvVec2(0.65f, 0.9f), hkvVec2(0.1f, 0.65f)})
        AddToMean(texel, Sample(texel.triangle, x, y, offset), ++count);
    });
  }

  // The count includes the new texel. A count of 1 replaces the mean completely, so it may start
  // out with default values.
  static void AddToMean(BakedTexel& mean, const BakedTexel& texel, float count)
  {
    mean.triangle = texel.triangle;
    mean.color = Mix(mean.color, texel.color, 1 / count);
    mean.gloss = Mix(mean.gloss, texel.gloss, 1 / count);
    mean.slope = mean.slope + (texel.slope - mean.slope) * (1 / count);
  }

  // Enlarges the charts by one texel, so that filtering and mip levels don't mix in the background.
  void SpreadIntoGaps()
  {
    // New texels are collected first and written after the scan. Otherwise one filled in this
    // round would feed the next, and the charts would grow further to the right and down.
    std::vector<std::pair<size_t, BakedTexel>> grown;
    for (int y = 0; y < m_Size; ++y)
      for (int x = 0; x < m_Size; ++x)
      {
        if (At(x, y).triangle >= 0)
          continue;
        BakedTexel mean;
        float count = 0;
        for (const BakedTexel* other : {&At(x - 1, y), &At(x + 1, y), &At(x, y - 1), &At(x, y + 1)})
          if (other->triangle >= 0)
            AddToMean(mean, *other, ++count);
        if (count > 0)
          grown.emplace_back(GetIndex(x, y), mean);
      }
    for (const auto& [index, texel] : grown)
      m_Texels[index] = texel;
  }

  TexturePictures MakePictures() const
  {
    const auto toByte = [](float share) { return static_cast<uint8_t>(Clamp01(share) * 255 + 0.5f); };
    // Converts linear light to gamma 2.2. The lower limit keeps negative light out of the power,
    // which would give NaN.
    const auto toStored = [&](float light) { return toByte(std::pow(Max(light, 0), 1 / 2.2f)); };
    TexturePictures pictures{m_Size, m_Size, {}, {}, {}};
    for (const BakedTexel& texel : m_Texels)
    {
      const hkvVec3 color = texel.triangle >= 0 ? texel.color : hkvVec3(0.02f, 0.02f, 0.02f);
      // Squaring pushes low gloss down: 0.5 becomes 0.35, or byte 89. Values above about 0.85
      // saturate.
      const uint8_t gloss = toByte(1.4f * texel.gloss * texel.gloss);
      pictures.diffuse.insert(pictures.diffuse.end(), {toStored(color.x), toStored(color.y), toStored(color.z), 255});
      // The slope along the bitangent goes to green and the one along the tangent to alpha. A
      // slope of 0 becomes 128.
      pictures.normal.insert(pictures.normal.end(),
                             {255, toByte(texel.slope.y / 2 + 0.5f), 255, toByte(texel.slope.x / 2 + 0.5f)});
      pictures.gloss.insert(pictures.gloss.end(), {gloss, gloss, gloss, 255});
    }
    return pictures;
  }

  const Figure& m_Figure;
  const FigureMesh& m_Mesh;
  // Must be declared before m_Texels, whose size the constructor calculates from it.
  int m_Size;
  std::vector<BakedTexel> m_Texels;
};
}

TexturePictures BakeTextures(const Figure& figure, const FigureMesh& mesh)
{
  return Baker(figure, mesh).Bake();
}
