#pragma once

#include "Engine/Media/Sound/SoundFile.h"

#include <set>

using VSoundFileSet = std::vector<std::vector<std::shared_ptr<VSoundFile>>>;  // of an event: by stage and sound

// The sound project and the files of its events. A file stays loaded while somebody holds it. Each missing thing costs
// one warning, however often it is asked for.
class VSoundLibrary
{
public:
  bool Load(const char* eventFileName);
  const VSoundProject& GetProject() const { return m_Project; }

  const VSoundEventDefinition* FindEvent(std::string_view path);
  const VSoundEnvironment* FindEnvironment(std::string_view name);
  std::optional<VSoundFileSet> LoadFiles(const VSoundEventDefinition& event, const VSoundStart& start);

  bool Preload(const VSoundEventDefinition& event);
  void ForgetPreloaded() { m_Preloaded.clear(); }

  int& GetLastPick(const VSoundStageDefinition& stage);  // index of the sound that played last; -1 at first

private:
  std::shared_ptr<VSoundFile> LoadSound(const VSoundDefinition& sound);
  std::shared_ptr<VSoundFile> LoadFile(const VString& name, const VString& namedBy, const VLoadingTask* loaded);
  bool CanSumLayers(const VSoundStageDefinition& stage, std::span<const std::shared_ptr<VSoundFile>> files);
  void WarnOnce(const VString& text);

  VSoundProject m_Project;
  bool m_IsLoaded = false;
  std::map<VString, std::weak_ptr<VSoundFile>, VLessI> m_Files;
  std::set<VString, VLessI> m_BadFiles;
  std::set<VString, VLessI> m_Warnings;
  std::map<const VSoundEventDefinition*, VSoundFileSet> m_Preloaded;
  std::map<const VSoundStageDefinition*, int> m_LastPicks;
};
