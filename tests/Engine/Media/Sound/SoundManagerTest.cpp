/*
 * Checks the sound manager mainly by recording what it mixes and measuring the level at a
 * frequency, the balance between the sides and the largest step between samples. Many of the
 * events are sines of different pitch, so a test can tell from a recording which of several sounds
 * are heard. Recording also moves the manager's time on, so the lengths passed to it are the clock
 * of a test and the order of the calls matters. A fixture loads the events and keeps the handles.
 * The device tests at the end run in child processes instead and count updates without recording.
 */
#include "Engine/Base/Sync.h"
#include "tests/Support/HeardErrors.h"
#include "tests/Support/SoundProject.h"
#include "tests/Support/SoundRecording.h"

#include <set>

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

namespace
{
constexpr float kSilence = -90;  // dB
// The gap between the two limits is deliberate room: a remnant at -60 dB passes neither as silent
// nor as heard, so it fails both kinds of check.
constexpr float kHeard = -45;

constexpr const char* kEvents = R"(
  <environment name="hall" decay="2" gain="0.5"/>
  <folder path="sfx" min="100" max="1100">
    <event name="beep"><stage><sound wave="sine" freq="500" seconds="1"/></stage></event>
    <event name="hum" voices="100"><stage hold="true"><sound wave="sine" freq="500" seconds="0.5"/></stage></event>
    <event name="air" yields="true"><stage hold="true"><sound wave="sine" freq="3000" seconds="1"/></stage></event>
    <event name="siren" priority="5"><stage hold="true"><sound wave="sine" freq="900" seconds="1"/></stage></event>
    <event name="drag">
      <param name="velocity" default="1" volume="0:0 1:1"/><param name="strain" pitch="0:1 1:2"/>
      <param name="muffled" lowpass="0:1 1:0.1"/>
      <stage><sound wave="sine" freq="300" seconds="0.5"/></stage>
      <stage hold="true"><sound wave="sine" freq="6000" seconds="0.2"/></stage>
      <stage><sound wave="sine" freq="700" seconds="0.5"/></stage>
    </event>
    <event name="step" voices="2">
      <param name="velocity"/>
      <stage pick="random">
        <sound seconds="0.1" when="velocity 0 0.3"/>
        <sound seconds="0.2" when="velocity 0.3 1"/><sound seconds="0.3" when="velocity 0.3 1"/>
        <sound seconds="0.4" when="velocity 0.3 1"/>
      </stage>
    </event>
    <event name="scale"><stage pick="next"><sound seconds="0.1"/><sound seconds="0.2"/><sound seconds="0.3"/></stage></event>
    <event name="file"><stage hold="true"><sound file="sfx/file.wav"/></stage></event>
    <folder path="menu" space="2d" pause="never">
      <event name="tone"><stage hold="true"><sound wave="sine" freq="2000" seconds="1"/></stage></event>
    </folder>
  </folder>
  <folder path="music" category="music" space="2d">
    <event name="title"><stage hold="true"><sound wave="sine" freq="1200" seconds="1"/></stage></event>
    <event name="level">
      <param name="intensity"/>
      <stage hold="true">
        <sound wave="sine" freq="200" seconds="1" by="intensity 0:1 1:0"/>
        <sound wave="sine" freq="1600" seconds="1" by="intensity 0:0 1:1"/>
      </stage>
    </event>
  </folder>
  <event name="voice" category="dialogue" programmer="true"/>)";

// Returns a sine of 400 Hz in the first channel. The second channel is silent.
std::string MakeWavFile(float seconds, uint32_t channels = 1)
{
  constexpr uint32_t kRate = 22050;
  // The length is cut to whole frames before the channels multiply it, so a stereo file cannot end
  // in the middle of a frame.
  std::vector<int16_t> samples(channels * static_cast<size_t>(seconds * kRate));
  for (size_t i = 0; i < samples.size(); i += channels)
    samples[i] =
        static_cast<int16_t>(8000 * std::sin(2 * std::numbers::pi * 400 * static_cast<double>(i / channels) / kRate));
  const auto size = static_cast<uint32_t>(2 * samples.size());
  // Copies the words as they lie in memory. This gives the little-endian fields of a WAV file only
  // on a little-endian machine.
  const auto bytes = [](std::initializer_list<uint32_t> words) {
    return std::string(reinterpret_cast<const char*>(words.begin()), 4 * words.size());
  };
  // The header has 44 bytes, and the RIFF size leaves out the first 8, hence size + 36. Two 16-bit
  // fields share a word, the first in the low half: 1 | channels << 16 holds PCM and the channel
  // count, 2 * channels | 16 << 16 the bytes per frame and the bits per sample. A second of mono
  // takes 44100 bytes.
  return "RIFF" + bytes({size + 36}) + "WAVEfmt " +
         bytes({16, 1 | channels << 16, kRate, 2 * channels * kRate, 2 * channels | 16 << 16}) + "data" +
         bytes({size}) + std::string(reinterpret_cast<const char*>(samples.data()), size);
}

class SoundManagerTest : public testing::Test
{
protected:
  static SoundRecording Record(float seconds) { return SoundRecording::Record(seconds); }
  static SoundRecording Listen()  // waits until the last change has settled
  {
    // The first 0.1 s is thrown away. Each call thus uses up 0.3 s of whatever is playing, which
    // has to be counted when an event is short: a beep of 1 s lasts for three calls.
    Record(0.1f);
    return Record(0.2f);
  }
  // The start must succeed, because the instance is taken from the handle without a check. Tests
  // of failing starts call PlayEvent themselves. The handle stays in m_Handles as long as the
  // fixture lives.
  VSoundInstance& Play(const char* path, const VSoundStart& start = {})
  {
    return *m_Handles.emplace_back(m_Sound.PlayEvent(path, start))->GetInstance();
  }
  // Joins the heard texts, one per line, so a comparison with an empty string shows that nothing
  // was reported.
  std::string GetWarnings() const
  {
    std::string all;
    for (const VString& text : m_Errors.GetTexts())
      all += (text + "\n").View();
    return all;
  }

  // The order of these members counts. The errors exist before the project loads its events, and
  // as members are destroyed in reverse, the handles go before the project does.
  HeardErrors m_Errors;
  TestSoundProject m_Project{kEvents};
  VSoundManager& m_Sound = VSoundManager::GlobalManager();
  std::vector<VSoundObjectPtr> m_Handles;
};

// Events

TEST_F(SoundManagerTest, AnEventEndsOnTimeAndLeavesAnEmptyHandle)
{
  // Case and the kind of slash do not matter in a path: this finds "sfx/beep".
  const VSoundObjectPtr sound = m_Sound.PlayEvent("SFX\\Beep");
  VSoundInstance& beep = *sound->GetInstance();
  EXPECT_TRUE(beep.IsStarting());
  m_Sound.Update(0.25f);  // this time has passed before the event began
  EXPECT_FALSE(beep.IsStarting());

  EXPECT_GT(Record(0.9f).GetLevelAt(500), kHeard);
  EXPECT_EQ(beep.GetLength(), 1000);
  // The 0.25 s of the first update are not counted, or the position would be 1150 and the event
  // already over. Another 0.12 s then leads to 1.02 s, just past the end.
  EXPECT_EQ(beep.GetPosition(), 900);
  Record(0.12f);
  EXPECT_EQ(sound->GetInstance(), nullptr);
  EXPECT_LT(Listen().GetLevel(), kSilence);
  EXPECT_EQ(GetWarnings(), "");
}

TEST_F(SoundManagerTest, AKeyOffLeadsFromTheHoldStageToTheEnding)
{
  VSoundInstance& drag = Play("sfx/drag");
  EXPECT_GT(Listen().GetLevelAt(300), kHeard);
  // The first stage lasts 0.5 s and the hold stage repeats a sound of 0.2 s, so after 3.3 s the
  // event can only be heard at 6000 Hz if the stage loops.
  Record(3);
  EXPECT_GT(Listen().GetLevelAt(6000), kHeard);

  drag.KeyOff();
  const SoundRecording ending = Listen();
  EXPECT_GT(ending.GetLevelAt(700), kHeard);
  EXPECT_LT(ending.GetLevelAt(6000), -70);
  // Together with the 0.3 s of the ending recorded above, this makes 0.55 s, a little more than
  // the last stage has.
  Record(0.25f);
  EXPECT_FALSE(drag.IsPlaying());

  VSoundInstance& early = Play("sfx/drag");
  // A key-off in the first stage is remembered rather than lost. The first and the last stage play
  // for 0.5 s each and the hold stage between them is passed over, so 1.05 s is enough for the
  // whole event.
  early.KeyOff();
  EXPECT_LT(Record(1.05f).GetLevelAt(6000), -70);
  EXPECT_FALSE(early.IsPlaying());
}

TEST_F(SoundManagerTest, TenKeyOffsEndEveryEvent)
{
  std::string stages;
  // Hold stages with two sounds to pick from alternate with empty ones. There are twelve of them
  // against ten key-offs, so leaving one stage per key-off would not reach the end.
  for (int i = 0; i < 12; ++i)
    stages += i % 2 ? "<stage hold='true'/>" : "<stage hold='true' pick='random'><sound/><sound/></stage>";
  m_Project.Load("<event name='endless'>" + stages + "</event>");
  VSoundInstance& endless = Play("endless");
  Record(1);
  for (int i = 0; i < 10; ++i)
    endless.KeyOff();
  Record(0.5f);
  EXPECT_FALSE(endless.IsPlaying());
}

TEST_F(SoundManagerTest, ParametersSteerVolumePitchAndLowpass)
{
  VSoundInstance& drag = Play("sfx/drag");
  // Passes the first stage of 0.5 s, so that the tone of 6000 Hz is the one being measured.
  Record(1);
  const float full = Listen().GetLevelAt(6000);

  drag.SetParameter("Velocity", 0.5f);
  drag.SetParameter("unknown", 0.0f);
  // Half the amplitude is 20 * log10(0.5), about -6 dB. The unknown parameter must change nothing.
  EXPECT_NEAR(Listen().GetLevelAt(6000), full - 6, 0.3);
  drag.SetParameter("velocity", 7.0f);
  drag.SetInstanceVolume(0.25f);
  // A value of 7 is held at the end of the curve, where the volume is 1. What remains is the
  // instance volume of 0.25, or -12 dB; had the velocity stayed at 0.5, it would be -18 dB.
  EXPECT_NEAR(Listen().GetLevelAt(6000), full - 12, 0.3);
  drag.SetParameter("muffled", 1.0f);
  EXPECT_LT(Listen().GetLevelAt(6000), full - 22);
  drag.SetParameter("muffled", 0.0f);
  drag.SetParameter("strain", 0.5f);
  // A strain of 0.5 lies halfway between the pitches 1 and 2, so 6000 Hz becomes 9000 Hz. The
  // instance volume of 0.25 still applies.
  EXPECT_NEAR(Listen().GetLevelAt(9000), full - 12, 2);
}

TEST_F(SoundManagerTest, VariantsFollowTheirParameterAndNeverRepeat)
{
  const auto playLater = [&](const char* path, const VSoundStart& start) {
    // Begins a new frame without letting time pass. Without it, equal starts would share one
    // instance and the variant would not be picked anew.
    m_Sound.Update(0);
    return Play(path, start).GetLength();
  };
  EXPECT_EQ(playLater("sfx/step", {.parameters = {{{"velocity", 0.1f}}}}), 100);
  std::set<int> lengths;
  for (int i = 0, previous = 0; i < 40; ++i)
  {
    const int length = playLater("sfx/step", {.parameters = {{{"velocity", 0.8f}}}});
    // The exchange stores the new length and compares it with the one before. The initial 0 equals
    // no variant, so the first pick passes.
    EXPECT_NE(length, std::exchange(previous, length));
    lengths.insert(length);
  }
  EXPECT_THAT(lengths, ElementsAre(200, 300, 400));
  // No time has passed in any of the updates, so nothing has ended by itself. Only the limit of
  // two voices can have brought 41 starts down to two.
  EXPECT_EQ(m_Sound.GetPlayingEvents().size(), 2u) << "the oldest give way";
  EXPECT_TRUE(m_Handles.back()->GetInstance());

  // The next variant is remembered from one start to the next, and after the last it begins again
  // with the first.
  for (const int length : {100, 200, 300, 100})
    EXPECT_EQ(playLater("sfx/scale", {}), length);
}

// Several equal events would only be one louder sound.
TEST_F(SoundManagerTest, EventsOfOneFramePlayOnceOrApart)
{
  VSoundInstance& beep = Play("sfx/beep");
  // The second start in the same frame returns the instance of the first. After the update, the
  // same call gives a new one.
  EXPECT_EQ(&Play("sfx/beep"), &beep);
  EXPECT_EQ(m_Sound.GetPlayingEvents().size(), 1u);
  m_Sound.Update(0);
  EXPECT_NE(&Play("sfx/beep"), &beep);
  m_Sound.StopAll();

  VSoundInstance& left = Play("sfx/beep", {.position = hkvVec3(0, 50, 0)});
  VSoundInstance& right = Play("sfx/beep", {.position = hkvVec3(0, -50, 0)});
  VSoundInstance& lamp = Play("sfx/hum", {.position = hkvVec3(0, 50, 0)});
  VSoundInstance& otherLamp = Play("sfx/hum", {.position = hkvVec3(0, -50, 0)});
  Record(0.5f);
  // Equal sounds at different places do play twice, but the second one lags by more than 20 ms, so
  // their waves do not simply add up.
  EXPECT_GT(left.GetPosition(), right.GetPosition() + 20);
  // Loops are set further apart, and either may be ahead in its cycle, hence the absolute value.
  EXPECT_GT(std::abs(lamp.GetPosition() - otherLamp.GetPosition()), 50);
}

TEST_F(SoundManagerTest, LoopsAndStopsDoNotClick)
{
  for (const float seconds : {0.5f, 10.5f})  // one file is decoded, the other streamed
  {
    // Both lengths hold whole periods of 400 Hz, 200 and 4200 of them, so the end of the file
    // meets its beginning without a jump. A step larger than those of the sine itself must then
    // come from the playback.
    m_Project.GetFolder().Write("sfx/file.wav", MakeWavFile(seconds));
    VSoundInstance& loop = Play("sfx/file");
    const float usualStep = Listen().GetLargestStep();
    // This is longer than the file by more than a second, so at least one return to the beginning
    // falls into the recording.
    EXPECT_LT(Record(seconds + 1.005f).GetLargestStep(), usualStep * 1.1f);
    EXPECT_GT(Listen().GetLevelAt(400), kHeard);
    loop.Stop();
    // A sound cut off in the middle of a wave would show as one large step, so stopping has to
    // fade.
    EXPECT_LT(Record(0.2f).GetLargestStep(), usualStep * 1.2f);
    EXPECT_LT(Listen().GetLevel(), kSilence);
  }
}

// Space

TEST_F(SoundManagerTest, SoundsComeFromTheirSideAndFadeLinearlyWithDistance)
{
  VSoundInstance& hum = Play("sfx/hum", {.position = hkvVec3(50, 0, 0)});
  const auto listenAt = [&](const hkvVec3& position) {
    hum.Set3D(position, {});
    return Listen();
  };
  const SoundRecording near = listenAt({100, 0, 0});
  EXPECT_NEAR(near.GetBalance(), 0, 0.1);
  // Between min 100 and max 1100 the gain falls in a straight line: at 600 it is 500 / 1000, or -6
  // dB, and at 1000 it is 100 / 1000, or -20 dB. Beyond 1100 nothing is left.
  EXPECT_NEAR(listenAt({600, 0, 0}).GetLevel(), near.GetLevel() - 6, 0.3);
  EXPECT_NEAR(listenAt({1000, 0, 0}).GetLevel(), near.GetLevel() - 20, 0.3);
  EXPECT_LT(listenAt({1200, 0, 0}).GetLevel(), kSilence);
  // The listener looks along x with z up, so positive y is on the left, and a positive balance
  // means that the left is louder.
  EXPECT_GT(listenAt({0, 300, 0}).GetBalance(), 10);
  EXPECT_LT(listenAt({0, -300, 0}).GetBalance(), -10);

  m_Sound.SetListener({0, -600, 0}, {1, 0, 0}, {0, 0, 1});
  // The hum is still at y = -300, which is now 300 to the left of the listener. Turning the
  // listener round puts it on the right.
  EXPECT_GT(Listen().GetBalance(), 10);
  m_Sound.SetListener({0, -600, 0}, {-1, 0, 0}, {0, 0, 1});
  EXPECT_LT(Listen().GetBalance(), -10);
}

TEST_F(SoundManagerTest, AStereoFileKeepsItsSidesUnlessItIsPlaced)
{
  for (const float seconds : {1.0f, 11.0f})
  {
    m_Project.GetFolder().Write("sfx/file.wav", MakeWavFile(seconds, 2));
    Play("sfx/file");
    EXPECT_GT(Listen().GetBalance(), 40);
    m_Sound.StopAll();
    Play("sfx/file", {.position = hkvVec3(0, -200, 0)});
    // The file has its tone on the left only. Placed on the right, it must be heard there, so the
    // position replaces the sides of the file.
    EXPECT_LT(Listen().GetBalance(), -10);
    m_Sound.StopAll();
  }
}

TEST_F(SoundManagerTest, OnlyPlacedSoundsEchoInTheRoom)
{
  const auto getTail = [&](const VSoundStart& start) {
    Play("sfx/beep", start);
    // The beep takes 1 s, so what is measured after this can only be the echo.
    Record(1.1f);
    return Listen().GetLevel();
  };
  EXPECT_LT(getTail({.position = hkvVec3(200, 0, 0)}), kSilence);
  m_Sound.SetEnvironment("hall");
  EXPECT_LT(getTail({}), kSilence);
  const float near = getTail({.position = hkvVec3(200, 0, 0)});
  EXPECT_GT(near, -60);
  // Lets the echo of the last beep die away, as it would otherwise be added to the faint one.
  Record(4);
  EXPECT_LT(getTail({.position = hkvVec3(1050, 0, 0)}), near - 12) << "a sound at the edge of hearing has a faint echo";
}

// Mix

TEST_F(SoundManagerTest, GroupVolumesMultiplyWithTheMaster)
{
  Play("sfx/hum");
  m_Sound.SetMusic("music/title");
  const SoundRecording full = Listen();
  m_Sound.SetVolume(kSoundGroup_Master, 0.5f);
  m_Sound.SetVolume(kSoundGroup_Music, 0.5f);
  m_Sound.SetVolume(kSoundGroup_Dialogue, 0.0f);
  const SoundRecording lowered = Listen();
  // The hum gets the master volume alone, 0.5 or -6 dB. The music gets 0.5 * 0.5 = 0.25, or -12
  // dB. The dialogue volume of 0 must reach neither.
  EXPECT_NEAR(lowered.GetLevelAt(500), full.GetLevelAt(500) - 6, 0.2);
  EXPECT_NEAR(lowered.GetLevelAt(1200), full.GetLevelAt(1200) - 12, 0.2);
}

TEST_F(SoundManagerTest, SlowMotionLowersAndStretchesOnlyTheWorld)
{
  m_Sound.SetTimeScale(0.5f);
  VSoundInstance& beep = Play("sfx/beep");
  Play("sfx/menu/tone");
  m_Sound.SetMusic("music/title");
  const SoundRecording slow = Listen();
  // Only the beep drops, from 500 to 250 Hz. The menu tone and the music keep their pitch.
  for (const double frequency : {250, 2000, 1200})
    EXPECT_GT(slow.GetLevelAt(frequency), kHeard) << frequency;
  // At half speed the beep lasts 2 s. It still plays after 0.3 + 1.6 = 1.9 s and is over after 2.1
  // s.
  Record(1.6f);
  EXPECT_TRUE(beep.IsPlaying());
  Record(0.2f);
  EXPECT_FALSE(beep.IsPlaying());
}

TEST_F(SoundManagerTest, SoundsWithoutAVoiceGoOnSilentlyAndTheMixNeverClips)
{
  VSoundInstance& faint = Play("sfx/drag", {.position = hkvVec3(900, 0, 0)});
  std::vector<VSoundInstance*> crowd;
  for (int i = 0; i < 70; ++i)
    crowd.push_back(&Play("sfx/hum", {.position = hkvVec3(100, 0, 0)}));
  Play("sfx/siren", {.position = hkvVec3(950, 0, 0)});

  const SoundRecording crowded = Listen();
  EXPECT_EQ(m_Sound.GetVoiceCount(), VSoundManager::kMaxVoices);
  // The distance leaves the siren a gain of 0.15 and the drag 0.2, so by loudness alone the siren
  // would lose. Its priority of 5 wins it a voice.
  EXPECT_GT(crowded.GetLevelAt(900), crowded.GetLevelAt(300) + 15) << "priority comes before loudness";
  EXPECT_LE(Record(1).GetPeak(), 1.0001f);
  EXPECT_TRUE(faint.IsPlaying());

  std::ranges::for_each(crowd, &VSoundInstance::Stop);
  // The drag began with 300 Hz and had no voice in the crowd. To be heard at 6000 Hz now, its time
  // must have gone on while it was silent.
  Record(1);
  EXPECT_GT(Listen().GetLevelAt(6000), kHeard) << "it has reached its hold stage meanwhile";
}

TEST_F(SoundManagerTest, MusicAndAmbienceMakeRoomWhileSomebodySpeaks)
{
  // The name ends in .ogg but the content is a WAV file, so the format has to be told from the
  // content. The event names it without the ending.
  m_Project.GetFolder().Write("quip_hello.ogg", MakeWavFile(1));
  m_Sound.SetMusic("music/title");
  Play("sfx/air");
  Play("sfx/siren");
  const SoundRecording before = Listen();
  Play("voice", {.soundName = "quip_hello"});
  // The line lasts 1 s. The measurement covers 0.3 to 0.5 s of it, after the others have been
  // lowered.
  Record(0.2f);
  const SoundRecording during = Listen();
  EXPECT_LT(during.GetLevelAt(1200), before.GetLevelAt(1200) - 8);
  EXPECT_LT(during.GetLevelAt(3000), before.GetLevelAt(3000) - 8);
  EXPECT_NEAR(during.GetLevelAt(900), before.GetLevelAt(900) - 4, 1) << "everything else, a little";
  Record(2);
  EXPECT_NEAR(Listen().GetLevelAt(1200), before.GetLevelAt(1200), 0.3);
}

// Pauses

TEST_F(SoundManagerTest, ThePauseFreezesWhatPlayedAndLetsLaterEventsSound)
{
  VSoundInstance& beep = Play("sfx/beep");
  Play("sfx/menu/tone");
  m_Sound.SetMusic("music/title");
  Record(0.5f);
  m_Sound.SetPaused(true);
  const int position = beep.GetPosition();
  Play("sfx/siren");
  Record(2);

  const SoundRecording paused = Listen();
  EXPECT_LT(paused.GetLevelAt(500), -70);
  // The siren began after the pause, the menu tone has pause="never", and the music ignores this
  // kind of pause.
  for (const double frequency : {900, 1200, 2000})
    EXPECT_GT(paused.GetLevelAt(frequency), kHeard) << frequency;
  EXPECT_EQ(beep.GetPosition(), position);

  m_Sound.SetPaused(false);
  EXPECT_GT(Listen().GetLevelAt(500), kHeard);
  m_Sound.SetPaused(true);
  m_Sound.StopAll();
  // Stopping everything during the pause ends the beep and the siren but spares the menu tone and
  // the music.
  EXPECT_THAT(m_Sound.GetPlayingEvents(), ElementsAre("sfx/menu/tone", "music/title"));
}

TEST_F(SoundManagerTest, TheGamePauseFreezesMusicAndLaterEventsToo)
{
  m_Sound.SetMusic("music/title");
  m_Sound.SetGamePaused(true);
  Play("sfx/beep");
  Record(2);
  EXPECT_LT(Listen().GetLevel(), kSilence);
  Play("sfx/menu/tone");
  EXPECT_GT(Listen().GetLevelAt(2000), kHeard);

  m_Sound.SetGamePaused(false);
  const SoundRecording resumed = Listen();
  // The beep was started during the pause and lasts 1 s. It is heard after more than 2 s because
  // its time did not begin until now.
  EXPECT_GT(resumed.GetLevelAt(500), kHeard);
  EXPECT_GT(resumed.GetLevelAt(1200), kHeard);
}

// Music

TEST_F(SoundManagerTest, MusicCrossFadesAndGoesOnWhenItIsSetAgain)
{
  m_Sound.SetMusic("music/title");
  const float full = Listen().GetLevelAt(1200);
  m_Sound.SetMusic("Music\\Title");
  EXPECT_THAT(m_Sound.GetPlayingEvents(), ElementsAre("music/title"));
  // The same music in another spelling neither starts a second time nor fades.
  EXPECT_NEAR(Listen().GetLevelAt(1200), full, 0.1);

  m_Sound.SetMusic("music/level");
  Record(0.4f);
  // This covers 0.4 to 0.6 s of a fade of 1 s. In the middle both pieces have half their
  // amplitude, or -6 dB.
  const SoundRecording halfway = Record(0.2f);
  EXPECT_NEAR(halfway.GetLevelAt(1200), full - 6, 1);
  EXPECT_NEAR(halfway.GetLevelAt(200), full - 6, 1);
  Record(0.5f);
  EXPECT_THAT(m_Sound.GetPlayingEvents(), ElementsAre("music/level"));

  m_Sound.SetMusic("");
  Record(1.1f);
  EXPECT_TRUE(m_Sound.GetPlayingEvents().empty());
}

TEST_F(SoundManagerTest, MusicWaitsForItsStingerUnlessTheAlarmIsRaised)
{
  m_Sound.SetMusic("music/title", "sfx/beep");
  Record(0.9f);
  EXPECT_THAT(m_Sound.GetPlayingEvents(), ElementsAre("sfx/beep"));
  Record(0.2f);
  EXPECT_THAT(m_Sound.GetPlayingEvents(), ElementsAre("music/title"));

  m_Sound.SetMusic("music/level", "sfx/beep");
  m_Sound.SetIntensity(1);
  Record(0.1f);
  // With the intensity raised, the new music does not wait for the second of the beep, so it
  // sounds together with the stinger and the old music that is fading out.
  EXPECT_THAT(m_Sound.GetPlayingEvents(), ElementsAre("music/title", "sfx/beep", "music/level"));
}

TEST_F(SoundManagerTest, LayersRiseWithinThreeSecondsAndCalmDownWithinThirteen)
{
  // Compares the two layers of the level music: 0 dB means that they are equally loud, halfway
  // between calm and alarm. Each call takes 0.2 s more than it is given, so the second one after a
  // change ends 0.4 s later than the sum of its arguments.
  const auto getAlarmAfter = [&](float seconds) {
    Record(seconds);
    const SoundRecording recording = Record(0.2f);
    return recording.GetLevelAt(1600) - recording.GetLevelAt(200);
  };
  m_Sound.SetMusic("music/level");
  EXPECT_LT(getAlarmAfter(1), -40);
  m_Sound.SetIntensity(1);
  EXPECT_NEAR(getAlarmAfter(1.8f), 0, 2);
  EXPECT_GT(getAlarmAfter(1.6f), 40);
  m_Sound.SetIntensity(0);
  EXPECT_NEAR(getAlarmAfter(6.5f), 0, 1);
  EXPECT_LT(getAlarmAfter(6.5f), -40);
}

// Files and bad input

TEST_F(SoundManagerTest, AProgrammerEventPlaysTheNamedOrTheLoadedFile)
{
  const std::string path = m_Project.GetFolder().Write("quip_hello.ogg", MakeWavFile(0.5f));
  EXPECT_EQ(Play("voice", {.soundName = "quip_hello"}).GetLength(), 500);
  m_Sound.StopAll();

  VSmartPtr<VLoadingTask> loaded = Vision::File.PrecacheFile("quip_hello.ogg");
  while (loaded->IsInProgress())
    VSleep(0);
  // With the file gone from the disk, the sound can only come from the loaded task.
  std::filesystem::remove(path);
  Play("voice", {.soundName = "quip_hello", .voiceFile = loaded});
  // Gives up the test's own reference while the sound plays, so the playback must not depend on
  // it.
  loaded = nullptr;
  EXPECT_GT(Listen().GetLevelAt(400), kHeard);
}

TEST_F(SoundManagerTest, ACutOffRecordingEndsWhereItsSamplesDo)
{
  // The header promises 30 s, but 22094 bytes are 44 of header and 22050 of samples, which is 0.5
  // s. The event must follow the samples.
  m_Project.GetFolder().Write("cut.ogg", MakeWavFile(30).substr(0, 22094));
  VSoundInstance& voice = Play("voice", {.soundName = "cut"});
  Record(0.6f);
  EXPECT_FALSE(voice.IsPlaying());
}

TEST_F(SoundManagerTest, WhatIsMissingOrDamagedGivesNullAndWarnsOnce)
{
  m_Project.GetFolder().Write("garbage.ogg", "OggS and nothing that belongs behind it");
  const struct
  {
    const char* event;
    const char* soundName;
    const char* warning;
  } cases[] = {{"sfx/nothing", "", "has no event \"sfx/nothing\""},
               {"sfx/file", "", "test.events.xml:24: \"sfx/file.wav\" is missing"},
               {"voice", "garbage", "\"garbage.ogg\" is no mono or stereo WAV"}};
  for (const auto& row : cases)
  {
    m_Errors.Forget();
    // The second attempt fails like the first but must not warn again.
    for (int i = 0; i < 2; ++i)
      EXPECT_FALSE(m_Sound.PlayEvent(row.event, {.soundName = row.soundName}));
    EXPECT_EQ(m_Errors.GetTexts().size(), 1u);
    EXPECT_THAT(GetWarnings(), HasSubstr(row.warning));
  }
}

TEST_F(SoundManagerTest, ABadValueInTheEventFileCostsOneWarningWithItsLine)
{
  for (const char* element :
       {"<event name='e' volume='loud'/>", "<event name='e' pitch='nan'/>", "<event name='e' voices='0'/>",
        "<event name='e' space='4d'/>", "<event name='e' min='5000'/>", "<event name='e'/><event name='E'/>",
        "<event name='e'><param name='p' volume='1:1 0:0'/></event>", "<event name='e'><stag/></event>",
        "<event name='e'><stage><sound when='nobody 0 1'/></stage></event>",
        "<event name='e'><stage><sound wave='sine' seconds='1e9'/></stage></event>"})
  {
    m_Errors.Forget();
    EXPECT_TRUE(m_Project.Load(VString("\n") + element));
    EXPECT_TRUE(m_Sound.PlayEvent("e")) << element;
    EXPECT_EQ(m_Errors.GetTexts().size(), 1u) << element;
    EXPECT_THAT(GetWarnings(), HasSubstr("fmod/test.events.xml:2: ")) << element;
  }
}

TEST_F(SoundManagerTest, ADamagedEventFileMeansSilenceAfterOneWarning)
{
  const VSoundObjectPtr old = m_Sound.PlayEvent("sfx/hum");
  EXPECT_FALSE(m_Project.Load("\n<event name='e'>"));
  EXPECT_FALSE(m_Sound.PlayEvent("e"));
  m_Sound.SetMusic("music/title");
  EXPECT_LT(Listen().GetLevel(), kSilence);
  // The failed load also ends what was playing from the old events.
  EXPECT_EQ(old->GetInstance(), nullptr);
  // The start and the music asked for after the failed load add no warnings of their own.
  EXPECT_EQ(m_Errors.GetTexts().size(), 1u);
}

// Each test has its own process, because OpenAL reads its environment only once.
class SoundDeviceDeathTest : public testing::TestWithParam<const char*>
{};

TEST_P(SoundDeviceDeathTest, TheGameSeesTheSameWithAndWithoutADevice)
{
  const auto play = [](const char* driver) {
    // Must come before the project opens its device, since OpenAL Soft then chooses its driver.
    // "null" gives a device without sound, while "absent" names no driver and leaves none.
    setenv("ALSOFT_DRIVERS", driver, 1);
    const TestSoundProject project(kEvents, VSoundOutput::Device);
    VSoundManager& sound = VSoundManager::GlobalManager();
    sound.SetMusic("music/level");
    const VSoundObjectPtr beep = sound.PlayEvent("sfx/beep");
    int frames = 0;
    for (; beep->GetInstance(); ++frames)
      sound.Update(1.0f / 64);
    // The first update only starts the beep, and 64 more of 1/64 s make up its second, hence 65
    // frames with or without a device. The fraction is exact in binary, so no rounding can add a
    // frame.
    return frames == 65 && sound.HasDevice() == (VString(driver) == "null");
  };
  // In this style the child runs the test program afresh instead of going on from a copy of the
  // parent.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  EXPECT_EXIT(_exit(play(GetParam()) ? 0 : 1), testing::ExitedWithCode(0), "");
}
INSTANTIATE_TEST_SUITE_P(Drivers, SoundDeviceDeathTest, testing::Values("null", "absent"));
}
