#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/VString.h"

#include <map>
#include <utility>

// Watches what the game tells the player: finds lessons that vanish before they can be read and never come again, and
// people who speak while somebody else has a line of the story, or a line of their own.
class WordWatch : private IVisCallbackHandler_cl
{
public:
  static WordWatch& Get();

  void Start();                        // resets everything
  void Tell() { m_IsTelling = true; }  // from now on, prints each lesson and line
  void Report() const;

private:
  struct Line
  {
    VString speaker;
    VString text;
    bool isOfStory = false;  // has a subtitle
    float seconds = 0.0f;
  };

  WordWatch();
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;
  void FollowLesson(float seconds);
  void FollowLines(float seconds);
  void CompareLines(const Line& first, const Line& second, float seconds);

  bool m_IsOn = false;
  bool m_IsTelling = false;
  std::map<VString, float> m_Lessons;  // seconds for which each text was on the screen, in all
  VString m_LessonId;                  // text ID of the lesson on the screen; "" if there is none
  float m_LessonSeconds = 0.0f;
  std::map<const void*, Line> m_Lines;                      // that are being spoken, by the node or the guard
  std::map<std::pair<VString, VString>, float> m_Overlaps;  // seconds for each pair of lines
  int m_OverlapCount = 0;
};

void RegisterWordCommands();
