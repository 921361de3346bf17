/*
 * Reads clip files line by line into a list of clips. Each line is split into words, and its first
 * word decides whether it changes the set, starts a pose or a clip, or adds keys to the current
 * one. The keys of a clip are gathered apart and merged over copied ones when the next "set",
 * "pose" or "clip" line or the end of the file finishes it. A clip or pose must therefore come
 * before the lines that refer to it. Errors are thrown as text and caught at the top, where they
 * become one warning with file and line.
 */
#include "Tools/Motion/ClipReader.h"

#include "Engine/Base/Error.h"

#include <algorithm>
#include <charconv>
#include <filesystem>
#include <fstream>
#include <sstream>

namespace Motion
{
namespace
{
constexpr const char* kBasePrefix = "pla_";  // prefix of the clips that replace missing ones in every set
constexpr std::string_view kFullNamePrefixes[] = {"pla_", "foe_", "gho_", "mut_", "ziv_", "face_"};
// The first file has depth 0. The limit also ends a file that includes itself, which would
// otherwise recurse without end.
constexpr int kDeepestInclude = 8;
// A fraction of the clip, like the times of the keys: in a clip of 2 s it is 0.2 ms.
constexpr float kSameTime = 1e-4f;
// Share of a gait's cycle at which the left foot stands under the hips and the right one swings.
constexpr float kFirstStep = 0.22f;

// The tables map words to members, so that a new option needs just a row here and its member.
constexpr std::pair<std::string_view, bool Clip::*> kClipFlags[] = {
    {"loop", &Clip::isLoop},   {"gait", &Clip::isGait}, {"whole", &Clip::isWhole}, {"reverse", &Clip::isReversed},
    {"still", &Clip::isStill}, {"free", &Clip::isFree}, {"limp", &Clip::isLimp},   {"face", &Clip::isFace},
};
constexpr std::pair<std::string_view, float Clip::*> kClipNumbers[] = {
    {"maxheel", &Clip::maxHeel}, {"life", &Clip::life},         {"px", &Clip::placementX},
    {"py", &Clip::placementY},   {"pyaw", &Clip::placementYaw}, {"floor", &Clip::floor},
};
constexpr std::pair<std::string_view, std::optional<float> Clip::*> kClipEnds[] = {
    {"ex", &Clip::endX}, {"ey", &Clip::endY}, {"eyaw", &Clip::endYaw}};
constexpr std::pair<std::string_view, float GaitNumbers::*> kGaitNumbers[] = {
    {"speed", &GaitNumbers::speed}, {"duty", &GaitNumbers::duty},     {"width", &GaitNumbers::width},
    {"lead", &GaitNumbers::lead},   {"push", &GaitNumbers::push},     {"strike", &GaitNumbers::strike},
    {"lift", &GaitNumbers::lift},   {"dir", &GaitNumbers::direction}, {"offset", &GaitNumbers::offset},
    {"phase", &GaitNumbers::phase},
};
constexpr std::pair<std::string_view, HandKey::Space> kHandSpaces[] = {
    {"free", HandKey::Space::Free}, {"body", HandKey::Space::Body},   {"ground", HandKey::Space::Ground},
    {"gun", HandKey::Space::Gun},   {"foe", HandKey::Space::Partner},
};

template <typename Value, size_t N>
std::optional<Value> LookUp(const std::pair<std::string_view, Value> (&table)[N], std::string_view name)
{
  const auto row = std::ranges::find(table, name, &std::pair<std::string_view, Value>::first);
  return row == std::end(table) ? std::nullopt : std::optional(row->second);
}

struct TextError
{
  std::string message;
};

std::optional<float> ToNumber(std::string_view word)
{
  float value = 0.0f;
  const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), value);
  // The whole word must be a number, so "12" passes and "12cm" does not. The conversion also
  // accepts "inf" and "nan", which the last test turns down.
  const bool isNumber = error == std::errc() && end == word.data() + word.size() && std::isfinite(value);
  return isNumber ? std::optional(value) : std::nullopt;
}

float RequireNumber(std::string_view word)
{
  if (const std::optional<float> value = ToNumber(word))
    return *value;
  throw TextError{"'" + std::string(word) + "' is not a number"};
}

// The words of a line without its comment.
class Words
{
public:
  explicit Words(const std::string& line)
  {
    // A '#' starts a comment wherever it stands, even within a word. Without one, the whole line
    // is taken.
    std::istringstream stream(line.substr(0, line.find('#')));
    for (std::string word; stream >> word;)
      m_Words.push_back(word);
  }

  bool IsAtEnd() const { return m_Next == m_Words.size(); }
  bool HasNumber() const { return !IsAtEnd() && ToNumber(m_Words[m_Next]); }
  float TakeNumber() { return RequireNumber(Take()); }
  // Takes a word only if it is a number, so the name of the next channel stays for the caller.
  float TakeOptionalNumber() { return HasNumber() ? TakeNumber() : 0.0f; }
  // The reference points into this object and holds as long as the object lives.
  const std::string& Take()
  {
    if (IsAtEnd())
      throw TextError{"the line ends too early"};
    return m_Words[m_Next++];
  }

private:
  std::vector<std::string> m_Words;
  size_t m_Next = 0;
};

// Keeps the keys in time order. A key replaces an earlier one of the same time.
template <typename Key>
void PutKey(std::vector<Key>& keys, Key key, float time)
{
  key.time = time;
  // The search starts a little before the time, to find a key that differs just by rounding. With
  // a key at 0.5, a new one at 0.50005 replaces it, and one at 0.51 goes behind it.
  const auto next = std::ranges::lower_bound(keys, time - kSameTime, {}, &Key::time);
  if (next != keys.end() && next->time < time + kSameTime)
    *next = key;
  else
    keys.insert(next, key);
}

// Calls the function with each pair of corresponding key lists.
template <typename Function>
void ForEachKeyList(Keys& target, const Keys& source, Function function)
{
  // Events are not visited, since they have no key of the same time to replace. FinishClip handles
  // them itself.
  for (size_t channel = 0; channel < kChannelCount; ++channel)
    function(target.curves[channel], source.curves[channel]);
  for (const Side side : kSides)
  {
    function(target.feet[side], source.feet[side]);
    function(target.hands[side], source.hands[side]);
  }
}

// Holds the state that lines share: the finished clips and poses, the prefix of the set, the clip
// being read and the time of the current keys. A reader serves for one call of Read, which moves
// the clips out.
class ClipReader
{
public:
  std::optional<std::vector<Clip>> Read(const std::string& path)
  {
    try
    {
      m_Where = path;
      ReadFile(path, 0);
      return std::move(m_Clips);
    }
    catch (const TextError& error)
    {
      // One error discards the whole result, even the clips that were read before it.
      VisError_cl::Warning("%s: %s", m_Where.c_str(), error.message.c_str());
      return std::nullopt;
    }
  }

private:
  // Lines

  void ReadFile(const std::filesystem::path& path, int depth)
  {
    std::ifstream file(path);
    if (!file || depth > kDeepestInclude)
      throw TextError{path.string() + " cannot be read, or includes itself"};
    std::string line;
    for (int number = 1; std::getline(file, line); ++number)
    {
      // Set before the line is parsed, so that an error names this line. If an include fails to
      // open, it still names the line with the include.
      m_Where = path.string() + ":" + std::to_string(number);
      Words words(line);
      if (words.IsAtEnd())
        continue;
      const std::string command = words.Take();
      if (command == "include")
        ReadFile(path.parent_path() / words.Take(), depth + 1);
      else
        ReadLine(command, words);
    }
    // Ends the last clip with its file, so that the lines after an include can't add keys to it.
    FinishClip();
  }

  void ReadLine(const std::string& command, Words& words)
  {
    // Must come first: the clip that ends here has to be in the list before a new head can refer
    // to it.
    if (command == "set" || command == "pose" || command == "clip")
      FinishClip();
    if (command == "set")
      m_Prefix = words.Take();
    else if (command == "pose")
      ReadPose(words);
    else if (command == "clip")
      ReadClipHead(words);
    else if (command == "+" && m_Keys)
      ReadChannels(words, *m_Keys);
    else if (!m_Clip)
      throw TextError{"'" + command + "' is outside a clip"};
    else if (command == "add")
      ReadOffsets(words);
    else
      ReadKeyLine(command, words);
  }

  void ReadPose(Words& words)
  {
    const std::string name = words.Take();
    Keys pose;  // separate keys, so that a pose can be redefined from its old version
    // The keys of a pose have no time of their own. UsePose gives them the time of the line that
    // uses them.
    m_Time = 0.0f;
    ReadChannels(words, pose);
    // The pointer lets "+" lines extend the pose. It stays valid when poses are added, because a
    // map doesn't move its elements.
    m_Keys = &(m_Poses[name] = std::move(pose));
  }

  void ReadKeyLine(std::string_view time, Words& words)
  {
    // Times are in percent or seconds and become fractions. In a clip of 2 s, "50%" and "1" both
    // give 0.5. The length must be known by now, which is why the head has to contain it.
    m_Time = time.ends_with('%') ? RequireNumber(time.substr(0, time.size() - 1)) / 100.0f
                                 : RequireNumber(time) / m_Clip->seconds;
    // The small tolerance lets through a time that rounding has put just past the end; it is then
    // cut to 1.
    if (!(m_Time >= 0.0f && m_Time <= 1.0f + kSameTime))
      throw TextError{"the time lies outside the clip"};
    m_Time = std::min(m_Time, 1.0f);
    ReadChannels(words, m_OwnKeys);
  }

  void ReadOffsets(Words& words)
  {
    Keys added;
    m_Time = 0.0f;
    ReadChannels(words, added);
    for (size_t channel = 0; channel < kChannelCount; ++channel)
    {
      Values& offset = m_Clip->offsets[channel];
      // Offsets add up over several "add" lines, and a copied clip starts with those of its
      // source. Just the curves of the line are used, not feet, hands or events.
      for (const CurveKey& key : added.curves[channel])
        std::ranges::transform(offset, key.values, offset.begin(), std::plus());
    }
  }

  // Clips

  static bool IsFullName(std::string_view name)
  {
    return std::ranges::any_of(kFullNamePrefixes, [&](std::string_view prefix) { return name.starts_with(prefix); });
  }

  // Finds a clip. A short name means the clip of the current set, or that of the base set if there is none.
  const Clip& RequireClip(const std::string& name) const
  {
    // With the set "foe_", "walk" is looked up as "walk", "foe_walk" and "pla_walk", in this
    // order. The result points into the list and holds until a clip is added, so callers copy what
    // they need.
    for (const std::string& fullName : {name, m_Prefix + name, kBasePrefix + name})
    {
      if (const Clip* clip = FindClip(m_Clips, fullName))
        return *clip;
    }
    throw TextError{"there is no earlier clip '" + name + "'"};
  }

  void ReadClipHead(Words& words)
  {
    const std::string shortName = words.Take();
    const std::string name = IsFullName(shortName) ? shortName : m_Prefix + shortName;
    if (FindClip(m_Clips, name))
      throw TextError{"there is a clip '" + name + "' already"};
    Clip clip;
    while (!words.IsAtEnd())
      ReadClipOption(words, clip);
    // Name and source are set after the options, because "like" and "mirror" overwrite the whole
    // clip, including these two.
    clip.name = name;
    clip.source = m_Where;
    if (!(clip.seconds > 0.0f))
      throw TextError{"the clip has no length"};
    if (clip.isGait && !(clip.gait.duty > 0.0f && clip.gait.duty < 1.0f))
      throw TextError{"duty must lie between 0 and 1"};
    // Times are fractions, so equal lengths make the same fraction the same moment in both clips.
    if (!clip.partner.empty() && RequireClip(clip.partner).seconds != clip.seconds)
      throw TextError{"the partner's clip has another length"};
    m_Clip = std::move(clip);
    m_Keys = &m_OwnKeys;
  }

  void ReadClipOption(Words& words, Clip& clip) const
  {
    const std::string word = words.Take();
    const size_t equals = word.find('=');
    // "speed=140" splits into "speed" and "140". Without '=', the name is the whole word.
    const std::string name = word.substr(0, equals);
    const std::string value = equals == std::string::npos ? "" : word.substr(equals + 1);
    // The copy replaces everything, so "like" and "mirror" must stand before the options that
    // change it. Any option before them is lost.
    if (word == "like")
      clip = RequireClip(words.Take());
    else if (word == "mirror")
      clip = MirrorClip(RequireClip(words.Take()));
    else if (name == "with")
      clip.partner = RequireClip(value).name;
    else if (const auto flag = LookUp(kClipFlags, word))
    {
      clip.** flag = true;
      // A gait without a phase begins in mid-step. A phase that is already set, or copied with the
      // clip, is kept, and a later "phase=" overrides this one.
      if (clip.isGait && clip.gait.phase == 0.0f)
        clip.gait.phase = kFirstStep;
    }
    else if (const auto number = LookUp(kClipNumbers, name))
      clip.** number = RequireNumber(value);
    else if (const auto end = LookUp(kClipEnds, name))
      clip.** end = RequireNumber(value);
    else if (const auto gaitNumber = LookUp(kGaitNumbers, name))
      clip.gait.** gaitNumber = RequireNumber(value);
    else if (const auto seconds = ToNumber(word))
      clip.seconds = *seconds;
    else
      throw TextError{"'" + word + "' is not an option of a clip"};
  }

  // Finishes the current clip. If it is a copy, its own keys replace the copied ones of the same channel.
  void FinishClip()
  {
    // Cleared even if no clip is open, since it may point to a pose that a "+" line must no longer
    // extend.
    m_Keys = nullptr;
    if (!m_Clip)
      return;
    // Works by whole lists: one own key of "la" drops all copied keys of "la", while channels
    // without own keys keep the copied ones.
    const auto replace = [](auto& copied, const auto& own) { copied = own.empty() ? copied : own; };
    ForEachKeyList(m_Clip->keys, m_OwnKeys, replace);
    replace(m_Clip->keys.events, m_OwnKeys.events);
    m_Clips.push_back(*std::exchange(m_Clip, std::nullopt));
    // The next clip gathers its keys in the same place and must find it empty.
    m_OwnKeys = {};
  }

  // Channels

  void ReadChannels(Words& words, Keys& keys) const
  {
    while (!words.IsAtEnd())
    {
      const std::string word = words.Take();
      // Cuts off the step length, so that "lf:0.4" is found as "lf". Each branch takes the numbers
      // that belong to it, and the loop goes on with the next channel of the line.
      const std::string name = word.substr(0, word.find(':'));
      if (word == "use")
        UsePose(words.Take(), keys);
      else if (word.starts_with('!'))
        keys.events.push_back({m_Time, word.substr(1)});
      else if (name == "lf" || name == "rf")
        PutKey(keys.feet[name == "lf" ? kLeft : kRight], ReadFoot(word, words), m_Time);
      else if (word == "lh" || word == "rh")
        PutKey(keys.hands[word == "lh" ? kLeft : kRight], ReadHand(word, words), m_Time);
      else
        ReadCurveKey(word, words, keys);
    }
  }

  void UsePose(const std::string& name, Keys& keys) const
  {
    const auto pose = m_Poses.find(name);
    if (pose == m_Poses.end())
      throw TextError{"there is no pose '" + name + "'"};
    ForEachKeyList(keys, pose->second, [&](auto& target, const auto& source) {
      for (const auto& key : source)
        PutKey(target, key, m_Time);
    });
  }

  FootKey ReadFoot(std::string_view word, Words& words) const
  {
    FootKey key;
    // The step length is written in seconds: "lf:0.5" in a clip of 2 s becomes 0.25. A pose
    // belongs to no clip and has no length to divide by, so its step length stays 0.
    if (const size_t colon = word.find(':'); colon != std::string_view::npos && m_Clip)
      key.stepLength = RequireNumber(word.substr(colon + 1)) / m_Clip->seconds;
    key.place.position.x = words.TakeNumber();
    key.place.position.y = words.TakeNumber();
    // The optional numbers go by position: turn, height, pitch. To give a height, the turn must be
    // written too.
    key.place.turn = words.TakeOptionalNumber();
    key.place.position.z = words.TakeOptionalNumber();
    key.place.pitch = words.TakeOptionalNumber();
    return key;
  }

  HandKey ReadHand(std::string_view channel, Words& words) const
  {
    const std::optional<HandKey::Space> space = LookUp(kHandSpaces, words.Take());
    if (!space || (space == HandKey::Space::Gun && channel == "rh"))
      throw TextError{"a hand is free, or at body, ground, foe or (the left one) gun"};
    HandKey key;
    key.space = *space;
    if (space == HandKey::Space::Partner)
      key.partnerBone = ReadPartnerBone(words.Take());
    // A free hand has no place, so no numbers follow its word.
    for (int axis = 0; axis < 3 && space != HandKey::Space::Free; ++axis)
      key.point[axis] = words.TakeNumber();
    return key;
  }

  int ReadPartnerBone(const std::string& name) const
  {
    // The test applies within a clip. A pose is read without one, so it may name a partner's bone
    // at any time.
    if (m_Clip && m_Clip->partner.empty())
      throw TextError{"the clip has no partner"};
    const auto joints = HumanoidRig::GetJoints();
    const auto joint = std::ranges::find_if(joints, [&](const auto& candidate) { return candidate.name == name; });
    if (joint == joints.end())
      throw TextError{"there is no bone '" + name + "'"};
    return static_cast<int>(joint - joints.begin());
  }

  void ReadCurveKey(const std::string& name, Words& words, Keys& keys) const
  {
    for (size_t channel = 0; channel < kChannelCount; ++channel)
    {
      const ChannelInfo& info = GetChannelInfo(static_cast<Channel>(channel));
      if (info.name != name)
        continue;
      CurveKey key;
      // Values beyond the channel's count stay 0. If too few numbers follow, taking the next word
      // throws.
      for (size_t i = 0; i < info.count; ++i)
        key.values[i] = words.TakeNumber();
      return PutKey(keys.curves[channel], key, m_Time);
    }
    throw TextError{"'" + name + "' is not a channel"};
  }

  std::vector<Clip> m_Clips;
  std::map<std::string, Keys> m_Poses;
  // Clips before the first "set" belong to the base set.
  std::string m_Prefix = kBasePrefix;
  std::string m_Where;

  std::optional<Clip> m_Clip;  // clip that is being read
  Keys m_OwnKeys;              // keys of that clip without the copied ones
  // Points to m_OwnKeys or to a pose in m_Poses, and is null between them.
  Keys* m_Keys = nullptr;      // target of the lines that begin with "+"
  // Fraction of the clip at which ReadChannels puts its keys; "+" lines reuse the last one.
  float m_Time = 0.0f;
};
}

std::optional<std::vector<Clip>> ReadClips(const std::string& path)
{
  return ClipReader().Read(path);
}

// Compares full names exactly. The pointer refers to an element of the list, so it is lost when
// the list grows; null means that there is no such clip.
const Clip* FindClip(const std::vector<Clip>& clips, std::string_view name)
{
  const auto clip = std::ranges::find(clips, name, &Clip::name);
  return clip == clips.end() ? nullptr : &*clip;
}
}
