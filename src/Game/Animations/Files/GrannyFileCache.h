#pragma once

#include "Engine/Base/VString.h"

#include <cstdint>
#include <vector>

class GStateCharacterInfo;
struct GrannyFile;
struct GrannyFileInfo;
struct grp_collection;

// Animation data that characters share: the files of the catalogue "GrannyFiles.csv", each loaded at most once and kept
// while a zone needs it; the bytes of the state-machine files and the character infos parsed from them; and the ragdoll
// collection. Names are bare file names, without folder and extension, and case-sensitive.
//
// GetEntry, GetFileInfo, GetFileInfoFromPath, IsListed and IsLoaded may be called from any thread; everything else
// belongs to the main thread.
class GrannyFileCache
{
public:
  // Bits 0 to 29 of a requester mask are zone indices.
  static constexpr uint32_t kHeldWithoutRequester = 1u << 30;  // the file is kept until the scene is unloaded
  static constexpr uint32_t kPermanent = 1u << 31;

  struct Entry
  {
    GrannyFile* file = nullptr;  // null when it isn't loaded or couldn't be read
    GrannyFileInfo* info = nullptr;
    bool isLoaded = false;  // also true after a failed read, which is not repeated
    uint32_t requesters = 0;
  };

  // Life
  static void LoadCatalogue();
  static void SetPermanentMode(bool permanent);  // FreeUnused keeps the files that are loaded while this is on
  static void UpdatePendingJobs();               // called once a frame; takes over the files that have been read
  static void FreeUnused();                      // called after a scene is unloaded
  static void FreeAll();                         // called at shutdown; also clears the catalogue

  // Animation files. The first three functions load a listed file at once, and return null for a name that isn't
  // listed.
  static const Entry* GetEntry(std::string_view name);
  static GrannyFileInfo* GetFileInfo(std::string_view name);
  // Resolves the clips of a state machine. The path must contain a backslash; the other parameters are ignored.
  static GrannyFileInfo* GetFileInfoFromPath(GStateCharacterInfo* character, const char* path, void* userData);
  static bool IsListed(std::string_view name);
  static bool IsLoaded(std::string_view name);

  // Preloading for a requester, which is the index of a zone, or -1 for none
  static bool PreCache(int requester, const VString& name);
  static bool IsPreCachePending(std::string_view name);
  static void PreCacheFromPath(const char* path, int requester);                          // loads at once
  static void AddLoadedFile(const VString& name, GrannyFile* file, uint32_t requesters);  // takes ownership of the file
  static void AddRequester(std::string_view name, int requester);
  static void ReleaseRequester(int requester);  // frees the files that no other requester needs

  // Returns the bytes of a file and counts the reference. Null if the file can't be opened.
  static const std::vector<uint8_t>* GetRawFileData(const VString& path);
  static void ReleaseRawFileData(const VString& path);

  // Takes over a parsed state-machine file together with its reference to the bytes. Without an info or a file, it
  // parses the path.
  static GStateCharacterInfo* LoadCharacterInfo(GStateCharacterInfo* info, const VString& path, GrannyFile* file);
  static void ReleaseCharacterInfo(GStateCharacterInfo* info);

  static grp_collection* GetRagdollCollection();  // counts the reference; null if the file is missing or damaged
  static void ReleaseRagdollCollection(grp_collection* collection);

  static float GetGrannyMemoryMB();  // size of all files, poses and state machines
};
