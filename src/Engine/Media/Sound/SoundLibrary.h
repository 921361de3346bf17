#pragma once

#include "Engine/Media/Sound/SoundFile.h"

#include <set>

using VSoundFileSet = std::vector<std::vector<std::shared_ptr<VSoundFile>>>;  // files of an event, by stage and sound

// The sound project and the files of its events. A file stays loaded while anything refers to it. Each missing event or
// file causes only one warning.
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

  int& GetLastPick(const VSoundStageDefinition& stage);  // index of the stage's last sound; -1 at first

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
