#include "Tools/Interface/AtlasPacker.h"

#include "Engine/Base/VString.h"

#include <algorithm>
#include <bit>

namespace
{
constexpr int kAtlasWidth = 1024;
constexpr int kLargestAtlasImage = 256;  // pixels on a side

// Even at the smallest mip level, an image has one pixel of padding and its own compression blocks.
constexpr int kPadding = 1 << (kInterfaceMipLevels - 1);
constexpr int kCellAlignment = 4 * kPadding;

struct AtlasCell
{
  std::string name;
  Canvas image;
  int x = 0;
  int y = 0;
};

int GetCellSide(int imageSide)
{
  return (imageSide + 2 * kPadding + kCellAlignment - 1) / kCellAlignment * kCellAlignment;
}

// Arranges the images in rows, the tallest first. Returns the height of all rows.
int ArrangeCells(std::vector<AtlasCell>& cells)
{
  std::ranges::stable_sort(cells, std::greater(), [](const AtlasCell& cell) { return cell.image.GetHeight(); });
  int x = kAtlasWidth;
  int rowTop = 0;
  int rowBottom = 0;
  for (AtlasCell& cell : cells)
  {
    if (x + GetCellSide(cell.image.GetWidth()) > kAtlasWidth)
    {
      x = 0;
      rowTop = rowBottom;
      rowBottom += GetCellSide(cell.image.GetHeight());
    }
    cell.x = x;
    cell.y = rowTop;
    x += GetCellSide(cell.image.GetWidth());
  }
  return rowBottom;
}

// Copies an image and its padding, which repeats the image's edge like a clamped sampler.
void CopyCell(const AtlasCell& cell, Canvas& atlas)
{
  for (int y = 0; y < GetCellSide(cell.image.GetHeight()); ++y)
    for (int x = 0; x < GetCellSide(cell.image.GetWidth()); ++x)
      atlas.At(cell.x + x, cell.y + y) = cell.image.AtClamped(x - kPadding, y - kPadding);
}
}

PackedAtlas PackAtlas(NamedCanvases& textures, const std::string& atlasTextureName)
{
  std::vector<AtlasCell> cells;
  for (const auto& [name, image] : textures)
    if (std::max(image.GetWidth(), image.GetHeight()) <= kLargestAtlasImage)
      cells.push_back({name, image});
  const int height = static_cast<int>(std::bit_ceil(static_cast<unsigned int>(ArrangeCells(cells))));

  PackedAtlas atlas{Canvas(kAtlasWidth, height), {}};
  atlas.description =
      FormatString("<root texture=\"%s\" width=\"%i\" height=\"%i\">\n", atlasTextureName.c_str(), kAtlasWidth, height)
          .View();
  for (const AtlasCell& cell : cells)
  {
    CopyCell(cell, atlas.texture);
    const int left = cell.x + kPadding;
    const int top = cell.y + kPadding;
    atlas.description += FormatString("  <image name=\"%s\" rect=\"%i,%i,%i,%i\"/>\n", cell.name.c_str(), left, top,
                                      left + cell.image.GetWidth(), top + cell.image.GetHeight());
    textures.erase(cell.name);
  }
  atlas.description += "</root>\n";
  return atlas;
}
