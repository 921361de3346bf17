/*
 * Keeps the subtitles of the current voice language in a table by video name and looks them up by
 * playing time. LoadSubtitles fills the table from XML through ReadVideoSubtitles, and GetSubtitle
 * searches it. The language is filtered while loading, so a change of language needs
 * UnloadSubtitles and then LoadSubtitles.
 */
#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Xml.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/GUI/Modes/VideoMode.h"

#include <map>

namespace
{
constexpr const char* kSubtitleFile = "Subtitles.xml";

struct VideoSubtitle
{
  VString textId;  // used if the text itself is empty
  VString text;
  float from;  // milliseconds
  float to;
};

// Subtitles of each video, in the order of the file.
std::map<VString, std::vector<VideoSubtitle>, VLessI> g_VideoSubtitles;

void WarnAboutSubtitles(int line, const VString& text)
{
  VisError_cl::Warning("VideoMode::LoadSubtitles: %s:%d: %s", kSubtitleFile, line, text.AsChar());
}

// A missing attribute silently gives the default; only text that can't be parsed causes a warning.
float ReadSubtitleTime(const TiXmlElement& element, const char* attribute, float defaultTime)
{
  const char* text = element.Attribute(attribute);
  float time = defaultTime;
  if (text && !ParseFloat(text, time, defaultTime))
    WarnAboutSubtitles(element.Row(),
                       FormatString("%s=\"%s\" is no number and counts as %g", attribute, text, defaultTime));
  return time;
}

void ReadVideoSubtitles(const TiXmlElement& video, const VString& audioLocale)
{
  const char* name = video.Attribute("name");
  const char* language = video.Attribute("language");
  if (!name || !language)
    return WarnAboutSubtitles(video.Row(), "a <video> without \"name\" or \"language\" is skipped");
  if (!audioLocale.EqualsI(language))
    return;
  for (const TiXmlElement* line = video.FirstChildElement("subtitle"); line;
       line = line->NextSiblingElement("subtitle"))
  {
    const float from = ReadSubtitleTime(*line, "from", 0.0f);
    // Several <video> elements with the same name and language add to one list. Without "to", the
    // end equals the start, so a line from 1500 matches only at exactly 1500 ms.
    g_VideoSubtitles[name].push_back(
        {line->Attribute("name"), line->Attribute("text"), from, ReadSubtitleTime(*line, "to", from)});
  }
}
}

void VideoMode::LoadSubtitles()
{
  // An empty table counts as not loaded, so the file is read again if no subtitle was stored last
  // time.
  if (!g_VideoSubtitles.empty())
    return;
  TiXmlDocument document;
  if (!LoadXml(document, kSubtitleFile))
    return WarnAboutSubtitles(document.ErrorRow(), VString(document.ErrorDesc()) + "; videos have no subtitles");

  const TiXmlNode* parent = document.RootElement();
  // Accepts <video> elements inside <root> as well as directly at the top level.
  if (!parent || VString(parent->Value()) != "root")
    parent = &document;
  const VString audioLocale = GetGameGlobals()->GetTexts().GetText("_audiolocale");
  for (const TiXmlElement* video = parent->FirstChildElement("video"); video;
       video = video->NextSiblingElement("video"))
    ReadVideoSubtitles(*video, audioLocale);
}

void VideoMode::UnloadSubtitles()
{
  g_VideoSubtitles.clear();
}

VString VideoMode::GetSubtitle(std::string_view videoName, float time)
{
  const auto found = g_VideoSubtitles.find(videoName);
  if (videoName.empty() || found == g_VideoSubtitles.end())
    return {};
  for (const VideoSubtitle& subtitle : found->second)
    if (subtitle.from <= time && time <= subtitle.to)
    {
      // Literal text takes precedence over the ID. If both are empty, the empty text is returned
      // without a lookup.
      const bool isLiteral = !subtitle.text.IsEmpty() || subtitle.textId.IsEmpty();
      return isLiteral ? subtitle.text : GetGameGlobals()->GetTexts().ResolveText(subtitle.textId);
    }
  return {};
}
