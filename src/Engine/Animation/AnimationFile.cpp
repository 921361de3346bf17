/*
 * Loads models, animations and character descriptions, and writes model and animation files. The
 * bytes come from an installed reader or else from the engine's file system. Content that starts
 * with "<" is parsed as character XML; anything else is split into chunks, which AddChunks turns
 * into entries of the file's info. Loading is all or nothing: one damaged part makes the result
 * null. The caller owns a returned file and releases it with GrannyFreeFile.
 */
#include "Engine/Animation/AnimationFile.h"

#include "Engine/Animation/AnimationChunks.h"
#include "Engine/Animation/StateMachine/CharacterInfo.h"
#include "Engine/Base/Error.h"
#include "Engine/Base/Files/ChunkFile.h"
#include "Engine/Scene/Meshes/Skeleton.h"

#include <algorithm>

namespace
{
constexpr const char* kModelChunkId = "MODL";

// Atomic, so it can be replaced while another thread loads a file.
constinit std::atomic<GrannyOpenFileReaderFunction> g_OpenFileReader{nullptr};

bool ReadThroughReader(GrannyFileReader* reader, std::vector<uint8_t>& bytes)
{
  if (!reader)
    return false;
  size_t size = 0;
  bool isComplete = reader->getSize(reader, size);
  if (isComplete)
  {
    bytes.resize(size);
    // A short read counts as a failure, but the reader is closed either way.
    isComplete = reader->readAtMost(reader, 0, size, bytes.data()) == size;
  }
  reader->close(reader);
  return isComplete;
}

bool ReadFileBytes(const char* path, std::vector<uint8_t>& bytes)
{
  // Loads the pointer once, so the function tested is also the one called.
  if (const GrannyOpenFileReaderFunction open = g_OpenFileReader)
    return ReadThroughReader(open(path), bytes);
  const VInStreamPtr stream = VOpenFileByPath(path);
  if (!stream)
    return false;
  bytes.resize(static_cast<size_t>(stream->GetSize()));
  return stream->Read(bytes.data(), bytes.size()) == bytes.size();
}

bool AddModel(const VChunk& chunk, GrannyFileInfo& info)
{
  VSkeletonData data;
  // NaN fails this comparison as well as negative errors.
  const auto hasSoundError = [](const VBoneData& bone) { return bone.levelOfDetailError >= 0.0f; };
  if (!ReadChunk(chunk, data) || data.bones.size() > kGrannyMaxBones || !std::ranges::all_of(data.bones, hasSoundError))
    return false;
  info.models.push_back(new GrannyModel(data));
  // Points into the model's own heap object, so it stays valid when the list of models grows, but
  // only as long as the model lives.
  info.skeletons.push_back(&info.models.back()->skeleton);
  return true;
}

bool AddChunks(std::span<const VChunk> chunks, GrannyFileInfo& info)
{
  // The latest animation read so far, to which the text chunks after it belong. Chunks with other
  // ids are skipped.
  GrannyAnimation* animation = nullptr;
  for (const VChunk& chunk : chunks)
  {
    if (chunk.Is(kModelChunkId) && !AddModel(chunk, info))
      return false;
    if (chunk.Is(GrannyAnimationChunk::kId))
    {
      animation = new GrannyAnimation;
      info.animations.push_back(animation);
      if (GrannyAnimationChunk content{*animation}; !ReadChunk(chunk, content))
        return false;
    }
    if (chunk.Is(GrannyTextChunk::kId))
    {
      // Text before the first animation has no owner and counts as damage.
      if (!animation)
        return false;
      // Group 0 exists here, because reading the animation chunk created it and a failed read has
      // already returned.
      if (GrannyTextChunk content{animation->trackGroups[0].textTracks.emplace_back()}; !ReadChunk(chunk, content))
        return false;
    }
  }
  return true;
}

bool ReadChunkFile(std::span<const uint8_t> bytes, const char* name, GrannyFileInfo& info)
{
  std::vector<VChunk> chunks;
  if (!ReadChunks(bytes, name, chunks))
    return false;
  if (AddChunks(chunks, info))
    return true;
  VisError_cl::Warning("GrannyReadEntireFile: %s holds a damaged model or animation and is not used", name);
  return false;
}

bool LooksLikeXml(std::string_view text)
{
  // Skips white space and the three bytes of a UTF-8 byte order mark. Text with nothing else in it
  // is not XML.
  const size_t first = text.find_first_not_of(" \t\r\n\xEF\xBB\xBF");
  return first != std::string_view::npos && text[first] == '<';
}
}

GrannyFile::GrannyFile() = default;
GrannyFile::~GrannyFile() = default;

GrannyFile* GrannyReadEntireFile(const char* path)
{
  std::vector<uint8_t> bytes;
  if (ReadFileBytes(path, bytes) && !bytes.empty())
    return GrannyReadEntireFileFromMemory(bytes.size(), bytes.data(), path);
  VisError_cl::Warning("GrannyReadEntireFile: %s is missing or empty", path);
  return nullptr;
}

GrannyFile* GrannyReadEntireFileFromMemory(size_t size, const void* bytes, const char* nameForWarnings)
{
  if (size == 0 || !bytes)
    return nullptr;
  // Held by a unique_ptr until reading succeeds, so each failure below frees the file and whatever
  // it already holds.
  auto file = std::make_unique<GrannyFile>();
  if (const std::string_view text(static_cast<const char*>(bytes), size); LooksLikeXml(text))
  {
    file->characterInfo = GStateCharacterInfo::Parse(text, nameForWarnings);
    return file->characterInfo ? file.release() : nullptr;
  }
  return ReadChunkFile({static_cast<const uint8_t*>(bytes), size}, nameForWarnings, file->info) ? file.release()
                                                                                                : nullptr;
}

GrannyFileInfo* GrannyGetFileInfo(GrannyFile* file)
{
  // Passes null through, so the result of a failed load can be handed in unchecked.
  return file ? &file->info : nullptr;
}

void GrannyFreeFile(GrannyFile* file)
{
  delete file;
}

void GrannyInitializeFileReader(GrannyFileReader::CloseFunction close, GrannyFileReader::ReadAtMostFunction readAtMost,
                                GrannyFileReader::GetSizeFunction getSize, GrannyFileReader& reader)
{
  reader = {close, readAtMost, getSize};
}

void GrannySetDefaultFileReaderOpenCallback(GrannyOpenFileReaderFunction open)
{
  g_OpenFileReader = open;
}

std::vector<uint8_t> MakeModelFile(const VSkeletonData& skeleton)
{
  // Serialize also reads, so it needs an object it may change.
  VSkeletonData copy = skeleton;
  const VChunk chunks[] = {MakeChunk(kModelChunkId, copy)};
  return WriteChunks(chunks);
}

std::vector<uint8_t> MakeAnimationFile(const GrannyAnimation& animation)
{
  // Saving normalizes the placement and may repeat a single rotation for every frame; the copy
  // keeps the caller's animation as it was.
  GrannyAnimation copy = animation;
  GrannyAnimationChunk content{copy};
  // Made before the loop below, as it also ensures that group 0 exists. It must come first in the
  // file too, because AddChunks attaches text to the animation before it.
  std::vector<VChunk> chunks = {MakeChunk(GrannyAnimationChunk::kId, content)};
  for (GrannyTextTrack& track : copy.trackGroups[0].textTracks)
  {
    GrannyTextChunk text{track};
    chunks.push_back(MakeChunk(GrannyTextChunk::kId, text));
  }
  return WriteChunks(chunks);
}
