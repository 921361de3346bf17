/*
 * Checks the tool that makes sound effects and music from text sources: measured loudness,
 * recipes, scores, muttered speech and error messages. Tests that need source files write them to
 * a temporary folder first. The last test runs the build through MakeEffects, while the others
 * call one stage directly.
 */
#include "Tools/Sounds/Effects/RecipeBook.h"
#include "Tools/Sounds/Music/Score.h"
#include "Tools/Sounds/SoundMaker.h"
#include "Tools/Sounds/Synthesis/Loudness.h"
#include "Tools/Sounds/Synthesis/Speech.h"
#include "tests/Support/TempFolder.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

// The standard gives this reference: a full-scale sine of 997 Hz in one channel has a loudness of -3.01.
TEST(SoundMakerTest, LoudnessIsMeasuredAsTheStandardSays)
{
  // The sine fills the first half only, and the rest stays silent.
  Wave sine(ToSamples(20));
  for (size_t i = 0; i < sine.size() / 2; ++i)
    sine[i] = static_cast<float>(std::sin(double{kFullTurn} * 997 * static_cast<double>(i) / kSampleRate));
  EXPECT_NEAR(MeasureLoudness({&sine}, LoudnessSpan::LoudestMoment), -3.01, 0.05);
  // Two equal channels double the power, which adds 3.01 to -3.01 and gives 0. If the silent half
  // counted, the power would halve and the result would be near -3.
  EXPECT_NEAR(MeasureLoudness({&sine, &sine}, LoudnessSpan::Whole), 0, 0.2) << "silence does not count";
}

TEST(SoundMakerTest, RecipesExpandTheirWordsAndGiveRepeatableVariantsAtTheirLoudness)
{
  const TempFolder folder;
  const RecipeBook book(folder.Write("sounds.txt",
                                     "words BODY door pane\n"
                                     "part knock_BODY\n  hit BODY f=1~2  # a comment\n"
                                     "sound tap_BODY n=2 lufs=-33\n  use knock_BODY\n  room hall\n"));
  // BODY is replaced by its words, so tap_BODY yields tap_pane, which in turn uses knock_pane.
  const SoundRecipe& tap = *book.FindRecipe("tap_pane");
  const Wave first = book.Render(tap, 0);
  EXPECT_NEAR(MeasureLoudness({&first}, LoudnessSpan::LoudestMoment), -33, 0.1);
  EXPECT_EQ(first, book.Render(tap, 0));
  EXPECT_NE(first, book.Render(tap, 1));
  // Variants count from 0 in the code but from 1 in file names.
  EXPECT_EQ(tap.GetEffectFile(1), "sfx/tap_pane2.wav");
}

TEST(SoundMakerTest, TheScoreLeadsItsVoicesThroughTheChords)
{
  const TempFolder folder;
  const std::vector<MusicPiece> pieces = ReadScore(folder.Write("music.txt",
                                                                "harmony h Dm | A7/C#\npiece p harmony=h bars=3\n"
                                                                "play cello low=d3 : b! 1+2 _ | _ b . _ bb4 .\n"));
  // The steps of a bar share its 3 beats evenly: 1 beat each in the first bar, half a beat in the
  // second. "_" holds the chord from beat 1 across the bar line, for 1 + 1 + 0.5 = 2.5 beats. The
  // third bar starts the pattern again, and the end of the piece at beat 9 cuts that chord to 2.
  // With d3 (50) as the lowest key, the bass of A7/C# is 61, since 49 would be too low.
  std::vector<std::tuple<float, float, std::vector<int>>> notes;
  for (const ScoreNote& note : pieces.at(0).tracks.at(0).notes)
    notes.emplace_back(note.start, note.beats, note.keys);
  using testing::FieldsAre;
  EXPECT_THAT(notes, ElementsAre(FieldsAre(0, 1, ElementsAre(50)), FieldsAre(1, 2.5, ElementsAre(50, 53)),
                                 FieldsAre(3.5, 0.5, ElementsAre(61)), FieldsAre(5, 0.5, ElementsAre(70)),
                                 FieldsAre(6, 1, ElementsAre(50)), FieldsAre(7, 2, ElementsAre(50, 53))));
}

TEST(SoundMakerTest, AMutterFollowsTheSyllablesAndSignsOfItsLine)
{
  EXPECT_EQ(Mutter("Hello? Stop it!"), "hE^^novv.'O^'@v.");
  EXPECT_EQ(Mutter("..."), "");
}

TEST(SoundMakerTest, AMistakeStopsTheBuildWithFileAndLine)
{
  const struct
  {
    // An empty file raises no error, so each row fails by its one mistake. Line numbers start at 1
    // and include blank lines.
    const char* sounds;
    const char* music;
    const char* message;
  } cases[] = {{"sound a\n  hit cheese", "", "sounds.txt:2: \"hit\" knows no \"cheese\""},
               {"sound a\n  hit door sm=3", "", "sounds.txt:2: \"hit\" has no value \"sm\""},
               {"sound a\n  noise f=high", "", "sounds.txt:2: \"high\" is no number"},
               {"sound a\n  rub door rate=0", "", "sounds.txt:2: \"rate\" must be above 0"},
               {"sound a\n  use a", "", "sounds.txt:2: \"a\" uses itself"},
               {"sound a\n  push\n  loop", "", "sounds.txt:3: the sound is shorter"},
               {"\nevent x/y : nothing", "", "sounds.txt:2: \"nothing\" is neither"},
               {"", "harmony nocturne Dx", "music.txt:1: \"Dx\" is no chord"},
               {"", "harmony nocturne D\npiece p\nplay kazoo : 1", "music.txt:3: there is no instrument"},
               {"", "harmony nocturne D\npiece p\nplay box : 1 | | 2", "music.txt:3: a bar is empty"}};
  for (const auto& row : cases)
  {
    const TempFolder folder;
    folder.Write("sounds.txt", row.sounds);
    folder.Write("music.txt", row.music);
    EXPECT_THAT([&] { MakeEffects(folder.GetPath(), folder.GetPath()); },
                ThrowsMessage<SoundSourceError>(HasSubstr(row.message)));
  }
}
