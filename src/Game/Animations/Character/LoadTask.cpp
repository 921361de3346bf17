/*
 * Moves state-machine files from the cache to a running character in three stages. The constructor
 * takes counted references to the raw bytes, Run parses and instantiates each file, and Take hands
 * the results to a LoadedStateMachine. Whatever is not taken is released with the task.
 */
#include "Game/Animations/Character/LoadTask.h"

#include "Game/Animations/Character/LoadedStateMachine.h"
#include "Game/Animations/Files/GrannyFileCache.h"

GrannyEntityLoadTask::MachineFile::MachineFile(const char* filePath)
    : path(filePath),
      bytes(filePath ? GrannyFileCache::GetRawFileData(path) : nullptr)
{
  // An empty file gives its reference back at once, so non-null bytes mean there is data to parse.
  if (!bytes || !bytes->empty())
    return;
  GrannyFileCache::ReleaseRawFileData(path);
  bytes = nullptr;
}

GrannyEntityLoadTask::MachineFile::~MachineFile()
{
  if (bytes)
    GrannyFileCache::ReleaseRawFileData(path);
}

GrannyEntityLoadTask::GrannyEntityLoadTask(const VString& animationSet, const char* bodyFile, const char* headFile,
                                           const GrannyModel* fileModel, const GrannyModel* model)
    : m_AnimationSet(animationSet),
      m_FileModel(fileModel),
      m_Model(model),
      m_Body(bodyFile),
      m_Head(headFile)
{}

GrannyEntityLoadTask::~GrannyEntityLoadTask()
{
  // Must wait here, before the members that Run uses are destroyed. A task without a body file is
  // never scheduled.
  if (GetState() != VTaskState::NeverScheduled)
    Vision::GetThreadManager()->WaitForTask(this);
}

void GrannyEntityLoadTask::Run()
{
  Load(m_Body);
  Load(m_Head);
}

void GrannyEntityLoadTask::Load(MachineFile& file) const
{
  if (!file.bytes)
    return;
  file.parsed.reset(GrannyReadEntireFileFromMemory(file.bytes->size(), file.bytes->data(), file.path.AsChar()));
  GStateCharacterInfo* info = file.parsed ? GStateGetCharacterInfo(file.parsed.get()) : nullptr;
  if (!info)
    return;
  // Without a set name, the index is -1: the references of all sets are bound, and the instance
  // starts with set 0.
  const int set = m_AnimationSet.IsEmpty() ? -1 : GStateGetIndexFromSetName(*info, m_AnimationSet);
  if (set >= 0)
    GStateBindCharacterFileReferencesForSetIdx(*info, set, GrannyFileCache::GetFileInfoFromPath, nullptr);
  else
    GStateBindCharacterFileReferences(*info, GrannyFileCache::GetFileInfoFromPath, nullptr);
  file.instance.reset(GStateInstantiateRetargetedCharacter(*info, 0.0f, std::max(set, 0), m_FileModel, m_Model));
}

// The cache takes over the parsed file together with its reference to the file's bytes.
void GrannyEntityLoadTask::Take(MachineFile& file, LoadedStateMachine& machine)
{
  if (!file.instance)
    return;
  GStateCharacterInfo* info = GStateGetCharacterInfo(file.parsed.get());
  machine.Set(std::move(file.instance), GrannyFileCache::LoadCharacterInfo(info, file.path, file.parsed.release()));
  // The cache now owns this reference, so the destructor must not release it again.
  file.bytes = nullptr;
}
