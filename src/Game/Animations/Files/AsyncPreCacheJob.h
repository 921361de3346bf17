#pragma once

#include "Engine/Animation/AnimationFile.h"
#include "Game/AI/World/Jobs/XaitAsyncManager.h"

#include <memory>

inline VString GetAnimationFilePath(std::string_view name)
{
  return VString("Granny\\") + name + ".gr2";
}

// Reads one animation file on a worker thread for the file cache. The job deletes the file unless somebody takes it.
class AsyncPreCacheJob : public XaitAsyncTask
{
public:
  AsyncPreCacheJob(const VString& fileName, uint32_t requesters) : m_FileName(fileName), m_Requesters(requesters) {}

  void Execute() override { m_File.reset(GrannyReadEntireFile(GetAnimationFilePath(m_FileName).AsChar())); }
  bool IsHighPriority() const override { return true; }
  VString GetName() const override { return "AsyncPreCacheJob"; }

  const VString m_FileName;
  uint32_t m_Requesters;               // main thread only
  std::unique_ptr<GrannyFile> m_File;  // may be read once the job is done; null if reading has failed
};
