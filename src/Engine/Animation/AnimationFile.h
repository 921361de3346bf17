#pragma once

#include "Engine/Animation/Animation.h"
#include "Engine/Animation/Model.h"

#include <cstdint>

// Model and animation files (".gr2") and state-machine files (".gsf"). Reading is thread-safe. Formats:
// docs/animation.md.

class GStateCharacterInfo;

struct GrannyFileInfo
{
  GrannyArray<VSmartPtr<GrannyModel>> models;
  GrannyArray<GrannySkeleton*> skeletons;  // skeletons of the models, in the same order
  GrannyArray<VSmartPtr<const GrannyAnimation>> animations;
};

struct GrannyFile : GrannyAllocated
{
  GrannyFile();
  ~GrannyFile();

  GrannyFileInfo info;
  VSmartPtr<GStateCharacterInfo> characterInfo;  // state-machine files only
};

// Both return null after one warning when the file is missing or damaged. An empty buffer gives null silently.
GrannyFile* GrannyReadEntireFile(const char* path);
GrannyFile* GrannyReadEntireFileFromMemory(size_t size, const void* bytes, const char* nameForWarnings = "(memory)");
GrannyFileInfo* GrannyGetFileInfo(GrannyFile* file);  // lives as long as the file; null for null
void GrannyFreeFile(GrannyFile* file);                // models and animations that are in use outlive it

// The common part of all file readers. A reader's own record derives from it, or has it as its first member.
struct GrannyFileReader
{
  using CloseFunction = void (*)(GrannyFileReader* reader);  // also frees the reader
  using ReadAtMostFunction = size_t (*)(GrannyFileReader* reader, size_t position, size_t count, void* buffer);
  using GetSizeFunction = bool (*)(GrannyFileReader* reader, size_t& size);

  CloseFunction close = nullptr;
  ReadAtMostFunction readAtMost = nullptr;  // returns the number of bytes read
  GetSizeFunction getSize = nullptr;
};
void GrannyInitializeFileReader(GrannyFileReader::CloseFunction close, GrannyFileReader::ReadAtMostFunction readAtMost,
                                GrannyFileReader::GetSizeFunction getSize, GrannyFileReader& reader);

// How GrannyReadEntireFile opens files. Without a callback it reads them from the machine's own file system.
using GrannyOpenFileReaderFunction = GrannyFileReader* (*)(const char* path);  // null when there is no such file
void GrannySetDefaultFileReaderOpenCallback(GrannyOpenFileReaderFunction open);

// Whole ".gr2" files, for tools and tests.
std::vector<uint8_t> MakeModelFile(const VSkeletonData& skeleton);
std::vector<uint8_t> MakeAnimationFile(const GrannyAnimation& animation);
