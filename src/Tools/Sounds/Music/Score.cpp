/*
 * Turns a score file into pieces whose tracks hold notes with absolute start beats and MIDI keys.
 * ScoreReader walks the lines in order, so a harmony has to stand above the piece that names it,
 * and a piece above its play lines. For each play line a TrackReader repeats the bars of the line
 * and uses the chord of the current bar to turn digits into keys. A mistake that is noticed ends
 * the reading with an exception, so no partial score is returned.
 */
#include "Tools/Sounds/Music/Score.h"

#include "Engine/Base/VString.h"
#include "Tools/Sounds/SourceLine.h"

#include <tuple>

namespace
{
constexpr int kOctave = 12;

// The tones of a chord as pitch classes, from 0 for C to 11 for B.
struct Chord
{
  std::vector<int> tones;
  int bass;
};
using Harmony = std::vector<Chord>;  // one chord for each bar

// Takes a letter and its accidental from the front of the text. Returns the pitch class; Cb is -1.
int TakeNoteName(const SourceLine& line, std::string_view& text)
{
  // The position of a letter is its pitch class, with blanks for the black keys: "f" stands at 5
  // and "b" at 11.
  constexpr std::string_view kLetters = "c d ef g a b";
  const size_t letter = text.empty() ? kLetters.npos : kLetters.find(VLowerAscii(text[0]));
  if (letter == kLetters.npos)
    line.Fail('"' + std::string(text) + "\" is no note");
  // Only the second character can be an accidental, so "bb" is B flat: 11 - 1 = 10.
  const int accidental = text.size() < 2 ? 0 : text[1] == '#' ? 1 : text[1] == 'b' ? -1 : 0;
  text.remove_prefix(accidental == 0 ? 1 : 2);
  return static_cast<int>(letter) + accidental;
}

// Reads a note such as "c#4" and returns its MIDI number, which is 61.
int ReadKey(const SourceLine& line, std::string_view text)
{
  const int note = TakeNoteName(line, text);
  return note + kOctave * (static_cast<int>(line.ToNumber(text)) + 1);
}

// Reads a chord such as "Dm/C#". It consists of the root, the kind and, after "/", another bass note.
Chord ReadChord(const SourceLine& line, std::string_view text)
{
  static const std::map<std::string_view, std::vector<int>> kKinds = {
      {"", {0, 4, 7}}, {"m", {0, 3, 7}}, {"4", {0, 5, 7}}, {"7", {0, 4, 7, 10}}, {"o", {0, 3, 6, 10}}};
  auto [kind, bass] = SplitAt(text, '/');
  // The extra octave keeps Cb from going negative before the remainders below: -1 + 12 = 11.
  // TakeNoteName also removes the root from the kind, so "Dm" leaves "m" for the lookup, and its
  // tones become 2, 5 and 9.
  const int root = TakeNoteName(line, kind) + kOctave;
  if (!kKinds.contains(kind))
    line.Fail('"' + std::string(text) + "\" is no chord");
  Chord chord{{}, (bass.empty() ? root : TakeNoteName(line, bass) + kOctave) % kOctave};
  for (const int interval : kKinds.at(kind))
    chord.tones.push_back((root + interval) % kOctave);
  return chord;
}

Harmony ReadHarmony(const SourceLine& line)
{
  Harmony harmony;
  // The first word is the harmony's name. Bar lines are only for the eye, because each chord fills
  // one bar.
  for (size_t i = 1; i < line.words.size(); ++i)
    if (line.words[i] != "|")
      harmony.push_back(ReadChord(line, line.words[i]));
  if (harmony.empty())
    line.Fail("a harmony needs chords");
  return harmony;
}

// Reads "from" or "from<separator>to".
std::pair<float, float> ReadRange(const SourceLine& line, std::string_view text, char separator)
{
  const auto [from, to] = SplitAt(text, separator);
  return {line.ToNumber(from), line.ToNumber(to.empty() ? from : to)};
}

// Reads a "play" line. Its bars are repeated for the whole length of the track.
class TrackReader
{
public:
  TrackReader(const SourceLine& line, const Harmony& harmony) : m_Line(line), m_Harmony(harmony), m_Bars(1)
  {
    for (const std::string& word : line.tail)
      if (word == "|")
        m_Bars.emplace_back();
      else
        m_Bars.back().push_back(word);
    // Each "|" opens a new bar, so a leading, trailing or doubled one leaves an empty bar. AddBar
    // divides by the number of words and must not get one.
    if (std::ranges::count(m_Bars, Bar()) > 0)
      line.Fail("a bar is empty; \".\" is a rest");
  }

  ScoreTrack Read(int pieceBarCount)
  {
    LineValues values(m_Line);
    const auto [firstBar, lastBar] =
        ReadRange(m_Line, values.GetText("bars", "1-" + std::to_string(pieceBarCount)), '-');
    const auto [startLevel, endLevel] = ReadRange(m_Line, values.GetText("g", "0"), '>');
    m_LowestKey = ReadKey(m_Line, values.GetText("low", "d3"));
    // The track gets the mean of both levels, while the notes carry only the difference: "-6>0"
    // gives -3 here and a span of 6 dB for the notes.
    ScoreTrack track{FindInstrument(m_Line.GetName()), (startLevel + endLevel) / 2, values.GetNumber("pan", 0), {}};
    // Has to follow the last value that is fetched, or a valid key would be reported as unknown.
    values.FailOnUnread();
    if (!track.instrument)
      m_Line.Fail("there is no instrument \"" + m_Line.GetName() + '"');
    if (firstBar < 1 || lastBar < firstBar || lastBar > static_cast<float>(pieceBarCount))
      m_Line.Fail("the bars lie outside the piece");

    // Bars count from 1 in the score and from 0 here: "5-8" gives first = 4 and count = 4.
    const auto first = static_cast<size_t>(firstBar) - 1, count = static_cast<size_t>(lastBar) - first;
    // The pattern starts with the track's first bar, but the chord depends on the bar's place in
    // the piece. The lower limit of 1 is for a track of a single bar.
    for (size_t i = 0; i < count; ++i)
      AddBar(track, m_Bars[i % m_Bars.size()], first + i,
             (endLevel - startLevel) * GetShare(i, std::max<size_t>(1, count - 1)));
    return track;
  }

private:
  using Bar = std::vector<std::string>;  // words of equal length

  void AddBar(ScoreTrack& track, const Bar& words, size_t bar, float level)
  {
    const float beats = MusicPiece::kBeatsPerBar / static_cast<float>(words.size());
    for (size_t i = 0; i < words.size(); ++i)
    {
      std::string_view word = words[i];
      // The state outlives the bar, so "_" at the start of a bar prolongs a note from the bar
      // before. After a rest it adds nothing, and the flag also ensures that there is a last note.
      if (word == "_" && m_IsSounding)
        track.notes.back().beats += beats;
      // The assignment is skipped for "_", which leaves the state as it was.
      if (word == "_" || !(m_IsSounding = word != "."))
        continue;
      const bool hasAccent = word.ends_with('!');
      word.remove_suffix(hasAccent);
      const float start = static_cast<float>(bar * MusicPiece::kBeatsPerBar) + static_cast<float>(i) * beats;
      track.notes.push_back(
          {ReadKeys(word, m_Harmony[bar % m_Harmony.size()]), start, beats, hasAccent, i == 0, level});
    }
  }

  // Reads notes that are joined by "+". "b" is the chord's bass. A digit counts the chord's tones upwards from the
  // lowest key.
  std::vector<int> ReadKeys(std::string_view word, const Chord& chord) const
  {
    std::vector<int> keys;
    for (std::string_view name; !word.empty();)
    {
      std::tie(name, word) = SplitAt(word, '+');
      // A lone "b" is taken here, so the note B needs its octave, as in "b3".
      if (name == "b")
        keys.push_back(FindKeyAbove({chord.bass}, 1));
      else if (name.size() == 1 && name[0] >= '1' && name[0] <= '9')
        keys.push_back(FindKeyAbove(chord.tones, name[0] - '0'));
      else
        keys.push_back(ReadKey(m_Line, name));
    }
    return keys;
  }

  int FindKeyAbove(const std::vector<int>& tones, int rank) const
  {
    // With the lowest key d3 = 50 and the tones 2, 5 and 9 of Dm, the ranks 1 to 4 give 50, 53, 57
    // and 62. The search ends because every pitch class returns within 12 keys.
    for (int key = std::max(m_LowestKey, 0);; ++key)
      if (std::ranges::count(tones, key % kOctave) > 0 && --rank == 0)
        return key;
  }

  // The reader keeps references only, so the line and the harmony must outlive it.
  const SourceLine& m_Line;
  const Harmony& m_Harmony;
  std::vector<Bar> m_Bars;
  int m_LowestKey = 0;
  bool m_IsSounding = false;  // "_" holds the last note, if no rest has ended it
};

class ScoreReader
{
public:
  std::vector<MusicPiece> Read(const std::string& path)
  {
    for (const SourceLine& line : SourceLine::ReadFile(path, ';'))
      if (line.kind == "harmony")
        m_Harmonies[line.GetName()] = ReadHarmony(line);
      else if (line.kind == "piece")
        StartPiece(line);
      else if (line.kind == "play" && !m_Pieces.empty())
        m_Pieces.back().tracks.push_back(TrackReader(line, m_Harmony).Read(m_Pieces.back().barCount));
      else
        line.Fail('"' + line.kind + "\" does not belong here");
    return m_Pieces;
  }

private:
  void StartPiece(const SourceLine& line)
  {
    LineValues values(line);
    const float tempo = values.GetNumber("tempo", 90);
    m_Pieces.push_back({line.GetName(),
                        static_cast<int>(values.GetNumber("bars", 32)),
                        values.GetNumber("lufs", -22),
                        60 / tempo,
                        values.GetNumber("wet", -9),
                        values.GetNumber("loop", 1) > 0,
                        {}});
    // An unknown name inserts an empty harmony, which the check below rejects. The piece's chords
    // are copied, so a later harmony line of the same name doesn't change them.
    m_Harmony = m_Harmonies[values.GetText("harmony", "nocturne")];
    values.FailOnUnread();
    if (m_Harmony.empty() || tempo <= 0 || m_Pieces.back().barCount < 1)
      line.Fail("a piece needs a known harmony, a tempo and bars");
  }

  std::map<std::string, Harmony> m_Harmonies;
  Harmony m_Harmony;  // chords of the last piece
  std::vector<MusicPiece> m_Pieces;
};
}

std::vector<MusicPiece> ReadScore(const std::string& path)
{
  return ScoreReader().Read(path);
}
