/*
 * Turns the event names of a loaded project into definitions, and definitions into sound files
 * ready to play. Load comes first, because it replaces the project and with it everything gathered
 * from the old one. LoadFiles walks the stages of an event and fetches the sounds through a map of
 * weak references, so files in use are shared and unused ones are freed. Preload stores the same
 * result under the address of the event, which holds its files in memory.
 */
#include "Engine/Media/Sound/SoundLibrary.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"

bool VSoundLibrary::Load(const char* eventFileName)
{
  *this = {};
  return m_IsLoaded = m_Project.Load(eventFileName);
}

void VSoundLibrary::WarnOnce(const VString& text)
{
  // Without a loaded project the text is not stored either, so it can still be reported later.
  if (m_IsLoaded && m_Warnings.insert(text).second)
    VisError_cl::Warning("VSoundManager: %s", text.AsChar());
}

const VSoundEventDefinition* VSoundLibrary::FindEvent(std::string_view path)
{
  const VSoundEventDefinition* event = m_Project.FindEvent(path);
  if (!event && !path.empty())
    WarnOnce(m_Project.fileName + " has no event \"" + path + "\"; it stays silent");
  return event;
}

const VSoundEnvironment* VSoundLibrary::FindEnvironment(std::string_view name)
{
  const auto found = m_Project.environments.find(name);
  if (found != m_Project.environments.end())
    return &found->second;
  WarnOnce(m_Project.fileName + " has no environment \"" + name + "\"; the reverb stays as it is");
  return nullptr;
}

// Gives all files of the event or none: one failed sound or unsuitable stage discards what was
// gathered so far.
std::optional<VSoundFileSet> VSoundLibrary::LoadFiles(const VSoundEventDefinition& event, const VSoundStart& start)
{
  if (event.isProgrammerSound)
  {
    const auto file = LoadFile(VString(start.soundName) + ".ogg", event.path, start.voiceFile);
    return file ? std::optional(VSoundFileSet{{file}}) : std::nullopt;
  }
  VSoundFileSet files;
  for (const VSoundStageDefinition& stage : event.stages)
  {
    auto& stageFiles = files.emplace_back();
    for (const VSoundDefinition& sound : stage.sounds)
      if (!stageFiles.emplace_back(LoadSound(sound)))
        return std::nullopt;
    if (!CanSumLayers(stage, stageFiles))
      return std::nullopt;
  }
  return files;
}

std::shared_ptr<VSoundFile> VSoundLibrary::LoadSound(const VSoundDefinition& sound)
{
  if (!sound.file.IsEmpty())
    return LoadFile(sound.file, FormatString("%s:%d", m_Project.fileName.AsChar(), sound.line), nullptr);

  auto& cached = m_Files[FormatString("<wave %d %g %g>", static_cast<int>(sound.wave), sound.frequency, sound.seconds)];
  std::shared_ptr<VSoundFile> file = cached.lock();
  // An expired entry is treated like a new one, because the map alone keeps no sound alive.
  if (!file)
    cached = file = VSoundFile::Generate(sound.wave, sound.frequency, sound.seconds);
  return file;
}

std::shared_ptr<VSoundFile> VSoundLibrary::LoadFile(const VString& name, const VString& namedBy,
                                                    const VLoadingTask* loaded)
{
  if (m_BadFiles.contains(name))
    return nullptr;
  std::shared_ptr<VSoundFile> file = m_Files[name].lock();
  if (file)
    return file;

  // A voice file that is still loading is not waited for; the file is read by its name instead.
  const bool isAtHand = loaded && !loaded->IsInProgress();
  std::vector<uint8_t> bytes = isAtHand ? loaded->GetData() : Vision::File.ReadAll(name.AsChar());
  // Chosen now, because the bytes are moved away before the outcome is known.
  const char* fault = bytes.empty() ? "is missing" : "is no mono or stereo WAV or Ogg Vorbis file";
  m_Files[name] = file = VSoundFile::Decode(std::move(bytes));
  if (!file)
  {
    m_BadFiles.insert(name);
    WarnOnce(namedBy + ": \"" + name + "\" " + fault + "; the event stays silent");
  }
  return file;
}

bool VSoundLibrary::CanSumLayers(const VSoundStageDefinition& stage, std::span<const std::shared_ptr<VSoundFile>> files)
{
  int sampleRate = 0;
  for (size_t i = 0; i < files.size(); ++i)
  {
    if (stage.sounds[i].byParameter < 0)
      continue;
    // Rates of 44100, 44100 and 48000 pass at the second layer and fail at the third. A previous
    // rate of 0 means that no layer came before.
    const int previous = std::exchange(sampleRate, files[i]->GetSampleRate());
    if (previous == 0 || previous == sampleRate)
      continue;
    WarnOnce(FormatString("%s:%d: the layers of a stage differ in their sample rates; the event stays silent",
                          m_Project.fileName.AsChar(), stage.sounds[i].line));
    return false;
  }
  return true;
}

bool VSoundLibrary::Preload(const VSoundEventDefinition& event)
{
  // The file of a programmer sound is known only when it starts, so there is nothing to load and
  // that counts as success.
  if (event.isProgrammerSound || m_Preloaded.contains(&event))
    return true;
  std::optional<VSoundFileSet> files = LoadFiles(event, {});
  if (files)
    m_Preloaded.emplace(&event, std::move(*files));
  return files.has_value();
}

int& VSoundLibrary::GetLastPick(const VSoundStageDefinition& stage)
{
  // The caller stores its pick through this reference, which stays valid when other stages are
  // inserted.
  return m_LastPicks.try_emplace(&stage, -1).first->second;
}
