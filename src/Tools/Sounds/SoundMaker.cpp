/*
 * Builds the sound files of the game from the source texts. Each of the three entry points first
 * reads its sources, then collects one job for each output file and lets RunJobs spread these over
 * the cores. The jobs hold references to the recipes, pieces or voices, so these have to stay
 * alive and unchanged until RunJobs returns. A mistake in the sources therefore shows up before
 * the first sound is rendered.
 */
#include "Tools/Sounds/SoundMaker.h"

#include "Engine/Base/Files/Files.h"
#include "Game/Console/Texts/ReadingTime.h"
#include "Tools/Common/Parallel.h"
#include "Tools/Sounds/Effects/EventFile.h"
#include "Tools/Sounds/Music/Performance.h"
#include "Tools/Sounds/SoundFiles.h"
#include "Tools/Sounds/Synthesis/Loudness.h"
#include "Tools/Sounds/Synthesis/Speech.h"

#include <algorithm>
#include <fstream>

namespace
{
constexpr double kVoiceQuality = 0.4;
constexpr double kMusicQuality = 0.7;  // enough to keep the seam of a loop below -60 dB

using SoundJobs = std::vector<std::function<void()>>;

// Runs all jobs. Throws the exception of the first job that has failed.
void RunJobs(const SoundJobs& jobs)
{
  // Each job has its own slot, so no lock is needed. A failure doesn't stop the other jobs, and
  // the one with the lowest index is reported, whichever happened first in time.
  std::vector<std::exception_ptr> failures(jobs.size());
  ForEachInParallel(static_cast<int>(jobs.size()), [&](int index) {
    try
    {
      jobs[static_cast<size_t>(index)]();
    }
    catch (const std::exception&)
    {
      failures[static_cast<size_t>(index)] = std::current_exception();
    }
  });
  for (const std::exception_ptr& failure : failures)
    if (failure)
      std::rethrow_exception(failure);
}

// A line with a subtitle lasts until the player has read it and looked at the speaker.
Wave SpeakLine(const RecipeBook& book, const std::string& textId, const std::string& text)
{
  constexpr float kLengthPerReadingTime = 1.2f;
  // Without a "}", find returns npos, and adding 1 wraps around to 0, which keeps the whole text.
  const std::string words = text.substr(text.find('}') + 1);  // without the text ID of the speaker's name
  const bool shouts = text.find('!') != text.npos;
  // The seed depends on the text ID alone, so a line sounds the same whatever other lines exist
  // and in whichever order the jobs run.
  SoundDice dice(SoundDice::GetSeed(textId));
  Wave wave = Speak(book.GetSpeaker(textId), Mutter(words), shouts ? 0.85f : 0.35f, shouts ? 1.25f : 1, dice);
  TrimSilence({&wave});
  SetLoudness({&wave}, shouts ? -13 : -16, LoudnessSpan::LoudestMoment);
  const float readingTime = textId.starts_with("dlg_") ? EstimateReadingTime(words) * kLengthPerReadingTime : 0;
  // The padding comes after TrimSilence, which would cut it off again. A reading time of 2 s asks
  // for at least 2.4 s; a "quip_" line gets only its rest.
  wave.resize(std::max(wave.size() + ToSamples(book.GetRest(textId)), ToSamples(readingTime)));
  return wave;
}
}

void MakeEffects(const std::string& sourceFolder, const std::string& dataFolder)
{
  const RecipeBook book(sourceFolder + "/sounds.txt");
  const std::string events = MakeEventFile(book, ReadScore(sourceFolder + "/music.txt"));
  SoundJobs jobs;
  // Parts get no file of their own, and cries are left to MakeVoices. The variant is copied into
  // the job because the loop goes on counting before the job runs.
  for (const SoundRecipe& recipe : book.GetRecipes())
    for (int variant = 0; variant < recipe.variantCount && !recipe.isPart && !recipe.IsCry(); ++variant)
      jobs.push_back([&, variant] {
        const Wave wave = book.Render(recipe, variant);
        WriteWavFile(dataFolder + '/' + recipe.GetEffectFile(variant), {&wave});
      });
  RunJobs(jobs);

  // Reached only if all jobs have succeeded, so a failed run leaves the old event file in place.
  const std::string folder = dataFolder + "/fmod", path = folder + "/vael.events.xml";
  if (!VFileHelper::MkDirRecursive(folder.c_str()) || !VReplaceFile(path.c_str(), events))
    throw std::runtime_error(path + ": the file can't be written");
}

void MakeMusic(const std::string& sourceFolder, const std::string& dataFolder)
{
  const std::vector<MusicPiece> pieces = ReadScore(sourceFolder + "/music.txt");
  SoundJobs jobs;
  for (const MusicPiece& piece : pieces)
    jobs.push_back([&] {
      const StereoWave wave = PerformPiece(piece);
      WriteOggFile(dataFolder + '/' + piece.GetFile(), {&wave.left, &wave.right}, kMusicQuality);
    });
  RunJobs(jobs);
}

void MakeVoices(const std::string& sourceFolder, const std::string& textFile, const std::string& voiceFolder)
{
  const RecipeBook book(sourceFolder + "/sounds.txt");
  std::ifstream texts(textFile);
  if (!texts)
    throw std::runtime_error(textFile + ": the file is missing");

  std::map<std::string, std::function<Wave()>> voices;  // indexed by text id; a cry replaces a mutter
  for (std::string row; std::getline(texts, row);)
    if (row.starts_with("quip_") || row.starts_with("dlg_"))
    {
      // Copies both parts, because the views point into the row, which the next getline
      // overwrites. Only the first comma splits, so the text may contain more of them.
      const std::pair<std::string, std::string> line(SplitAt(row, ','));
      voices[line.first] = [&book, line] { return SpeakLine(book, line.first, line.second); };
    }
  // Has to follow the text table, so that a cry takes the place of a mutter with the same ID. As
  // the map holds one entry for each ID, no two jobs write the same file.
  for (const SoundRecipe& recipe : book.GetRecipes())
    for (int variant = 0; variant < recipe.variantCount && recipe.IsCry(); ++variant)
      voices[recipe.GetVariantName(variant)] = [&, variant] { return book.Render(recipe, variant); };

  SoundJobs jobs;
  for (const auto& voice : voices)
    jobs.push_back([&] {
      const Wave wave = voice.second();
      WriteOggFile(voiceFolder + '/' + voice.first + ".ogg", {&wave}, kVoiceQuality);
    });
  RunJobs(jobs);
}
