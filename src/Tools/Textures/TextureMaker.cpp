/*
 * Turns a recipe's paint function into diffuse, normal and gloss pictures, and these into
 * compressed texture files. PaintTexture samples each pixel, keeps the heights as floats and
 * derives the normals from them once the rows are painted. WriteTextureFiles sends the pictures
 * through MakeLevels, which halves them down to 1 x 1, and encodes each level. Diffuse colours are
 * stored with a gamma, so averaging goes through ToLight and ToStored, whereas alpha, gloss and
 * normals are averaged as they are.
 */
#include "Tools/Textures/TextureMaker.h"

#include "Engine/Render/Images/CompressionHelper.h"
#include "Engine/Render/Images/TextureFile.h"
#include "Tools/Common/Parallel.h"
#include "Tools/Common/PictureFiles.h"

#include <array>
#include <atomic>

namespace
{
constexpr float kGamma = 2.2f;
constexpr size_t kPixelBytes = 4;

// Clamps, then rounds to the nearest byte: 0.5 gives 127.5 + 0.5 = 128. The cast alone would cut
// off the fraction.
uint8_t ToByte(float share)
{
  return static_cast<uint8_t>(Clamp01(share) * 255 + 0.5f);
}

float ToLight(uint8_t stored)
{
  // Built at the first call. C++ guarantees that this happens once, even if parallel tasks of
  // Halve arrive together.
  static const std::array<float, 256> kTable = [] {
    std::array<float, 256> table;
    for (size_t i = 0; i < table.size(); ++i)
      table[i] = std::pow(static_cast<float>(i) / 255, kGamma);
    return table;
  }();
  return kTable[stored];
}

uint8_t ToStored(float light)
{
  return ToByte(std::pow(Clamp01(light), 1 / kGamma));
}

// Uses the mean of two points on the pixel's diagonal, which smooths drawn edges.
Texel PaintPixel(const TextureRecipe& recipe, int x, int y)
{
  Texel mean{{}, 0, 0, 0};
  for (const float place : {0.25f, 0.75f})
  {
    Texel texel;
    recipe.paint(texel, (static_cast<float>(x) + place) / static_cast<float>(recipe.width),
                 (static_cast<float>(y) + place) / static_cast<float>(recipe.height));
    mean.color += texel.color * 0.5f;
    mean.height += texel.height * 0.5f;
    mean.gloss += texel.gloss * 0.5f;
    mean.alpha += texel.alpha * 0.5f;
  }
  return mean;
}

// Leaves out z, which LoadNormal rebuilds from the unit length. A component of 0 is stored as 128.
void StoreNormal(const hkvVec3& normal, uint8_t* pixel)
{
  pixel[0] = pixel[2] = 255;
  pixel[1] = ToByte(normal.y * 0.5f + 0.5f);
  pixel[3] = ToByte(normal.x * 0.5f + 0.5f);
}

hkvVec3 LoadNormal(const uint8_t* pixel)
{
  const float x = static_cast<float>(pixel[3]) / 127.5f - 1, y = static_cast<float>(pixel[1]) / 127.5f - 1;
  // Assumes that z is never negative. Rounded bytes such as 255 and 128 bring x * x + y * y above
  // 1, and the root of a negative number would be NaN.
  return {x, y, std::sqrt(std::max(0.0f, 1 - x * x - y * y))};
}

void PaintNormals(const TextureRecipe& recipe, const std::vector<float>& heights, std::vector<uint8_t>& normals)
{
  const int width = recipe.width, height = recipe.height;
  // Wraps at the borders, so that the slopes continue from one tile to the next.
  const auto at = [&](int x, int y) { return heights[static_cast<size_t>(Wrap(y, height) * width + Wrap(x, width))]; };
  // The differences below span two pixels. With 512 pixels on 256 cm the factor is 1, so a height
  // that falls by 1 from the left to the right neighbour gives (1, 0, 1) before normalization.
  const float perCmX = static_cast<float>(width) / (2 * recipe.tileSize.x),
              perCmY = static_cast<float>(height) / (2 * recipe.tileSize.y);
  ForEachInParallel(height, [&](int y) {
    for (int x = 0; x < width; ++x)
      StoreNormal(
          hkvVec3((at(x - 1, y) - at(x + 1, y)) * perCmX, (at(x, y - 1) - at(x, y + 1)) * perCmY, 1).GetNormalized(),
          &normals[static_cast<size_t>(y * width + x) * kPixelBytes]);
  });
}

// Returns the four pixels that one pixel of the next level covers.
std::array<size_t, 4> GetSources(const TexturePictures& from, int x, int y)
{
  // When a side is already 1 pixel long, the clamp names the same pixel twice, and the mean of
  // four still holds.
  const int x0 = std::min(2 * x, from.width - 1), x1 = std::min(2 * x + 1, from.width - 1);
  const int y0 = std::min(2 * y, from.height - 1), y1 = std::min(2 * y + 1, from.height - 1);
  const auto place = [&](int i, int j) { return static_cast<size_t>(j * from.width + i) * kPixelBytes; };
  return {place(x0, y0), place(x1, y0), place(x0, y1), place(x1, y1)};
}

void MeanDiffuse(const TexturePictures& from, const std::array<size_t, 4>& sources, uint8_t* target)
{
  // Low, so that the colour of transparent pixels counts only if there is nothing else.
  constexpr float kWeightOfHoles = 1 / 64.0f;
  hkvVec3 light;
  float weights = 0, alpha = 0;
  for (const size_t source : sources)
  {
    const uint8_t* pixel = &from.diffuse[source];
    // With one opaque pixel and three holes, the weights are 65/64 and three times 1/64, so the
    // holes make up 3/68 of the colour. Four holes still add up to 4/64, so the division below
    // never meets zero.
    const float share = static_cast<float>(pixel[3]) / 255, weight = share + kWeightOfHoles;
    light += hkvVec3(ToLight(pixel[0]), ToLight(pixel[1]), ToLight(pixel[2])) * weight;
    weights += weight;
    alpha += share / 4;
  }
  for (int i = 0; i < 3; ++i)
    target[i] = ToStored(light[i] / weights);
  target[3] = ToByte(alpha);
}

// Computes the mean normal. Where normals differ, the surface is rough, and its gloss becomes lower. Otherwise the
// highlight would flicker.
void MeanNormalAndGloss(const TexturePictures& from, const std::array<size_t, 4>& sources, uint8_t* normal,
                        uint8_t* gloss)
{
  constexpr float kExponent = 40;  // exponent of a typical highlight
  hkvVec3 sum;
  float shine = 0;
  for (const size_t source : sources)
  {
    sum += LoadNormal(&from.normal[source]) / 4;
    shine += static_cast<float>(from.gloss[source]) / 255 / 4;
  }
  // The mean of unit vectors gets shorter the more they differ; equal normals give 1. At 0.9, the
  // gloss is multiplied by 0.9 / (0.9 + 40 * 0.1) = 0.18. The limit keeps rounding errors from
  // raising the gloss.
  const float agreement = std::min(sum.GetLength(), 1.0f);
  StoreNormal(sum.GetNormalized(), normal);
  gloss[0] = gloss[1] = gloss[2] = ToByte(shine * agreement / (agreement + kExponent * (1 - agreement)));
  gloss[3] = 255;
}

TexturePictures Halve(const TexturePictures& from)
{
  TexturePictures level{std::max(from.width / 2, 1), std::max(from.height / 2, 1), {}, {}, {}};
  const size_t size = static_cast<size_t>(level.width * level.height) * kPixelBytes;
  for (std::vector<uint8_t>* picture : {&level.diffuse, &level.normal, &level.gloss})
    picture->resize(size);
  ForEachInParallel(level.height, [&](int y) {
    for (int x = 0; x < level.width; ++x)
    {
      const std::array<size_t, 4> sources = GetSources(from, x, y);
      const size_t target = static_cast<size_t>(y * level.width + x) * kPixelBytes;
      MeanDiffuse(from, sources, &level.diffuse[target]);
      MeanNormalAndGloss(from, sources, &level.normal[target], &level.gloss[target]);
    }
  });
  return level;
}

// Returns the share of pixels whose alpha, times the factor, exceeds half of 255. At factor 1,
// these are the bytes from 128 up.
float GetCoverage(const std::vector<uint8_t>& diffuse, float factor)
{
  constexpr float kThreshold = 127.5f;
  size_t covered = 0;
  for (size_t i = 3; i < diffuse.size(); i += kPixelBytes)
    covered += static_cast<float>(diffuse[i]) * factor > kThreshold;
  return static_cast<float>(covered * kPixelBytes) / static_cast<float>(diffuse.size());
}

// Raises the alpha until the leaves cover as much as in the full size. Otherwise they would thin out with distance.
void KeepCoverage(std::vector<uint8_t>& diffuse, float coverage)
{
  float low = 0.5f, high = 8;
  // Ten halvings narrow the range of 7.5 to less than 0.01. The upper end is applied because it is
  // the one that reached the coverage, or 8 if no tried factor did. It can end below 1 if the
  // level covers more than the full size.
  for (int round = 0; round < 10; ++round)
    (GetCoverage(diffuse, (low + high) / 2) < coverage ? low : high) = (low + high) / 2;
  for (size_t i = 3; i < diffuse.size(); i += kPixelBytes)
    diffuse[i] = ToByte(static_cast<float>(diffuse[i]) * high / 255);
}
}

TexturePictures PaintTexture(const TextureRecipe& recipe)
{
  const size_t pixelCount = static_cast<size_t>(recipe.width) * static_cast<size_t>(recipe.height);
  TexturePictures pictures{recipe.width, recipe.height, {}, {}, {}};
  // The 255 remains in the alpha of the gloss picture, where the loop below writes only three
  // channels.
  for (std::vector<uint8_t>* picture : {&pictures.diffuse, &pictures.normal, &pictures.gloss})
    picture->resize(pixelCount * kPixelBytes, 255);
  std::vector<float> heights(pixelCount);
  ForEachInParallel(recipe.height, [&](int y) {
    for (int x = 0; x < recipe.width; ++x)
    {
      const size_t place = static_cast<size_t>(y * recipe.width + x);
      const Texel texel = PaintPixel(recipe, x, y);
      heights[place] = texel.height;
      const float channels[] = {texel.color.x, texel.color.y, texel.color.z, texel.alpha};
      for (size_t i = 0; i < kPixelBytes; ++i)
        pictures.diffuse[place * kPixelBytes + i] = ToByte(channels[i]);
      for (size_t i = 0; i < 3; ++i)
        pictures.gloss[place * kPixelBytes + i] = ToByte(texel.gloss);
    }
  });
  // Reads the heights of neighbouring rows, so it can't be merged into the loop above.
  PaintNormals(recipe, heights, pictures.normal);
  return pictures;
}

std::vector<TexturePictures> MakeLevels(TexturePictures full, TextureRecipe::Kind kind)
{
  std::vector<TexturePictures> levels;
  levels.push_back(std::move(full));
  while (levels.back().width > 1 || levels.back().height > 1)
    levels.push_back(Halve(levels.back()));
  // Done after the whole chain is built, because Halve would otherwise average alpha that has
  // already been changed. Level 0 is the measure and stays as it is.
  if (kind == TextureRecipe::CutOut)
    for (size_t i = 1; i < levels.size(); ++i)
      KeepCoverage(levels[i].diffuse, GetCoverage(levels[0].diffuse, 1));
  return levels;
}

bool WriteTextureFiles(TexturePictures full, TextureRecipe::Kind kind, const std::string& path)
{
  // The normal picture always needs its alpha, since x is stored there; the diffuse one needs it
  // only for cut-outs.
  const struct
  {
    const char* ending;
    std::vector<uint8_t> TexturePictures::*picture;
    bool usesAlpha;
  } parts[] = {{"_diff.zct", &TexturePictures::diffuse, kind == TextureRecipe::CutOut},
               {"_norm.zct", &TexturePictures::normal, true},
               {"_gloss.zct", &TexturePictures::gloss, false}};

  const std::vector<TexturePictures> levels = MakeLevels(std::move(full), kind);
  // Atomic, because the files are written in parallel. A failure doesn't stop the others, so some
  // files may exist even if the result is false.
  std::atomic<bool> succeeded = true;
  ForEachInParallel(static_cast<int>(std::size(parts)), [&](int index) {
    const auto& part = parts[index];
    const auto encode = part.usesAlpha ? VCompressionHelper::EncodeDXT5 : VCompressionHelper::EncodeDXT1A;
    std::vector<std::vector<uint8_t>> blocks(levels.size());
    ForEachInParallel(static_cast<int>(levels.size()), [&](int i) {
      const TexturePictures& level = levels[static_cast<size_t>(i)];
      blocks[static_cast<size_t>(i)] = encode(level.*part.picture, level.width, level.height);
    });
    const VTextureFormat format = part.usesAlpha ? VTextureFormat::DXT5 : VTextureFormat::DXT1A;
    if (!WriteDataFile(path + part.ending, MakeZctFile(levels[0].width, levels[0].height, format, blocks)))
      succeeded = false;
  });
  return succeeded;
}

// Samples 24 x 24 points and returns linear light, not stored colour. Sample 25 falls into column
// 1 and row 1, with u = 1.5 / 24. The weighting by alpha keeps holes out of the mean.
hkvVec3 GetMeanLight(const TextureRecipe& recipe)
{
  constexpr int kSamples = 24;
  hkvVec3 sum;
  float weights = 0;
  for (int i = 0; i < kSamples * kSamples; ++i)
  {
    Texel texel;
    recipe.paint(texel, (static_cast<float>(i % kSamples) + 0.5f) / kSamples,
                 (static_cast<float>(i / kSamples) + Random(i)) / kSamples);
    for (int channel = 0; channel < 3; ++channel)
      sum[channel] += std::pow(Clamp01(texel.color[channel]), kGamma) * texel.alpha;
    weights += texel.alpha;
  }
  return weights > 0 ? sum / weights : hkvVec3();
}

// The folder is the part before the first underscore. Without one, the whole name serves as the
// folder: "oak" gives "Textures/oak/oak".
std::string GetTexturePath(std::string_view recipeName)
{
  const std::string name(recipeName);
  return "Textures/" + name.substr(0, name.find('_')) + "/" + name;
}
